#pragma once

#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <cstring>
#include <gmock/gmock.h>

/// A bitmap of these pixels, row by row.
template <class T> CRef<T> MakeBitmap(int width, const std::vector<typename T::Pixel>& pixels) {
    CRef bitmap(new T(width, int(pixels.size()) / width));
    std::ranges::copy(pixels, bitmap->GetLine(0));
    return bitmap;
}

template <class T> CRef<T> MakeUniform(int width, int height, typename T::Pixel pixel) {
    return MakeBitmap<T>(width, std::vector(size_t(width * height), pixel));
}

/// Colours and transparency that change from each pixel to the next, with an edge in the middle.
inline CRef<Bitmap> MakePattern(BitmapType type, int width = 32, int height = 24) {
    std::vector<rgbaPixel> pixels;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            pixels.push_back({uint8_t(30 + 5 * x), uint8_t(40 + 6 * y + x * y % 5),
                              uint8_t((x < width / 2 ? 50 : 180) + x * y % 7), uint8_t(x)});
    return CRef(MakeBitmap<rgbaBitmap>(width, pixels)->CopyAsType(type));
}

/// How a pixel of any storage looks.
inline rgbaPixel ColorAt(const Bitmap& bitmap, int x, int y) { return bitmap.As<rgbaBitmap>()->GetLine(y)[x]; }

inline CSize SizeOf(const Bitmap& bitmap) { return {bitmap.GetWidth(), bitmap.GetHeight()}; }

inline std::vector<uint8_t> BytesOf(const Bitmap& bitmap) {
    if (bitmap.GetBaseClass() == BITMAP_MAGICK) return BytesOf(*bitmap.As<rgbaBitmap>());
    const auto* bytes = static_cast<const uint8_t*>(bitmap.GetLine(0));
    return {bytes, bytes + bitmap.GetMemorySize()};
}

using Bytes = std::vector<uint8_t>;
