#pragma once

#include <string_view>

/// The extension, with its dot, that the first bytes of a picture file call for; empty for an unknown kind.
std::wstring_view GetPictureExtension(std::string_view picture);
