#pragma once

#include <cstddef>
#include <cstdint>

/// BITMAPINFOHEADER, in the order of its bytes.
struct DibHeader {
    enum Compression : uint32_t { kRgb = 0, kRle8 = 1, kRle4 = 2, kBitFields = 3, kAlphaBitFields = 6 };

    uint32_t size = sizeof(DibHeader);
    int32_t width = 0;
    int32_t height = 0; ///< negative when the top row comes first
    uint16_t planes = 1;
    uint16_t bitCount = 0;
    Compression compression = kRgb;
    uint32_t sizeImage = 0;
    int32_t xPelsPerMeter = 0;
    int32_t yPelsPerMeter = 0;
    uint32_t clrUsed = 0;
    uint32_t clrImportant = 0;

    /// The entries of the colour table.
    uint32_t GetColorCount() const { return clrUsed ? clrUsed : bitCount <= 8 ? 1u << bitCount : 0; }
    size_t GetRowSize() const { return (size_t(width) * bitCount + 31) / 32 * 4; }
};
static_assert(sizeof(DibHeader) == 40);
