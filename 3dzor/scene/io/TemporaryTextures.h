#pragma once

#include "platform/core/Text.h"

/// Where a texture is still found when the program has ended. One that a reader unpacked among the temporary files is
/// copied into the folder for that, where it replaces no other file; a failed copy throws `CFileException`.
CString GetLastingTexturePath(const CString& texture, const CString& folder);
