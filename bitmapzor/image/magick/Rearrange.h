#pragma once

#include "zortools/foundation/graphics/Rect.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>

class Bitmap;

/// Stands for a pixel that comes from nowhere.
constexpr ptrdiff_t kOutside = -1;

/// Says for each pixel of a new row which one it was, counted row by row through the old picture.
using RowOrigins = std::function<void(int y, std::span<ptrdiff_t> origins)>;

/// Gives a bitmap of any storage a new size and moves its pixels there, bit for bit. Those from outside take the fill
/// colour, as near as the storage can; floats become 0. `step` names the work to the progress handler. False, with the
/// bitmap as it was, for an empty size, without memory, and when stopped.
bool Rearrange(Bitmap& bitmap, CSize size, const char* step, const RowOrigins& findOrigins,
               std::optional<uint32_t> fillColor = {});
