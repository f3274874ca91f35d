#pragma once

#include <string_view>

namespace skp {

/// False when the picture is known to be opaque.
bool MayUseAlpha(std::string_view picture);

/// Whether the picture is of a kind that is written into models: PNG or JPEG.
bool CanBeStored(std::string_view picture);

}
