#pragma once

#include "platform/core/Text.h"

/// Whether a file is a picture or a movie that can serve as a texture, by its own name (a link's does not count) or by
/// its first bytes. Models name their textures, and whatever they name is copied and shown: nothing else may be.
bool fileIsPicture(const CString& path);
