#pragma once

#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <optional>
#include <vector>

class CByteReader;

// Device-independent bitmaps: a header, a colour table and rows that are padded to four bytes, as BMP files, icons and
// scanners hold them. Their alpha is an opacity.

/// Reads the DIB at the position of a little-endian reader: any header from the one of 12 bytes on, 1 to 32 bits, bit
/// fields and runs. `pixelsAt` is the reader's position of the rows, where they need not follow the colour table.
/// BITMAP_NONE chooses the type: indexed up to 8 bits, RGBA for 32 bits or with a field of alpha, else RGB. An alpha
/// that is 0 everywhere means none. Null for bad data, and the reader says why.
Bitmap* ReadDib(CByteReader& in, BitmapType type = BITMAP_NONE, std::optional<size_t> pixelsAt = {});

/// Reads the DIB of an icon or cursor, whose header counts the rows of its mask too. RGBA, or RGB when nothing is
/// transparent; null for bad data.
Bitmap* ReadIconDib(CByteReader& in);

/// ReadDib for a block of memory.
Bitmap* ConvertNTBitmap(BitmapType type, std::span<const std::byte> packedDib);

/// From bare rows of blue, green and red, the lowest first; null without pixels, or with too few bytes.
rgbBitmap* Convert24BitNTBitmap(unsigned width, unsigned height, std::span<const std::byte> rows);

/// The bits that a pixel of the bitmap takes in a DIB or on the screen: 32 with alpha that is to be kept, 8 with a
/// palette, else 24.
int GetDibDepth(const Bitmap& bitmap, bool keepAlpha);

/// An uncompressed DIB of that depth, the lowest row first; nothing for a bitmap without pixels.
std::vector<std::byte> MakePackedDib(const Bitmap& bitmap, bool keepAlpha, bool premultiply);
