/*
 * Packs a bitmap into one block of memory that holds header, colour table and rows. GetDibDepth
 * settles the format, and everything else follows from it: the row size, the table and the bitmap
 * type the source is converted to. AppendRows is shared by the three depths, which differ in the
 * bytes their lambda returns for a pixel.
 */
#include "bitmapzor/image/dib/Dib.h"

#include "bitmapzor/image/dib/DibHeader.h"
#include "bitmapzor/image/magick/MagickBitmap.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"

#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "the header is written as it lies in memory");

namespace {

template <class Source, class Encode>
void AppendRows(std::vector<std::byte>& dib, size_t rowSize, const Source& source, Encode encode) {
    for (int y = source.GetHeight() - 1; y >= 0; y--) {
        // New bytes are 0, which supplies the padding: three pixels of 24 bits fill 9 of 12 bytes.
        // The pointer is taken afterwards because growing may move the block.
        dib.resize(dib.size() + rowSize);
        std::byte* out = &dib[dib.size() - rowSize];
        for (const auto& pixel : std::span(source.GetLine(y), size_t(source.GetWidth())))
            for (const uint8_t byte : encode(pixel)) *out++ = std::byte{byte};
    }
}

}

int GetDibDepth(const Bitmap& bitmap, bool keepAlpha) {
    if (keepAlpha && bitmap.HasAlpha()) return 32;
    const auto* held = dynamic_cast<const magickBitmap*>(&bitmap);
    // An indexed ImageMagick image can have more colours than a byte can number; it is then
    // written with 24 bits.
    const bool hasPalette = held ? held->IsIndexedBitmap() && held->GetConstImage()->colors <= indexedBitmap::kMaxColors
                                 : bitmap.GetBaseClass() == BITMAP_INDEXED;
    return hasPalette ? 8 : 24;
}

std::vector<std::byte> MakePackedDib(const Bitmap& bitmap, bool keepAlpha, bool premultiply) {
    if (bitmap.IsEmpty()) return {};
    DibHeader header{
        .width = bitmap.GetWidth(), .height = bitmap.GetHeight(), .bitCount = uint16_t(GetDibDepth(bitmap, keepAlpha))};
    const size_t rowSize = header.GetRowSize();
    header.sizeImage = uint32_t(rowSize * size_t(header.height));
    // clrUsed is still 0 at this point, so 8 bits give 256 and the higher depths 0. The loop below
    // therefore reads 256 entries from the palette, however many colours are in use.
    header.clrUsed = header.clrImportant = header.GetColorCount();

    std::vector<std::byte> dib(sizeof header);
    dib.reserve(sizeof header + 4 * header.clrUsed + header.sizeImage);
    std::memcpy(dib.data(), &header, sizeof header);
    if (header.bitCount == 8) {
        const auto indexed = bitmap.As<indexedBitmap>();
        for (const rgbPixel entry : std::span(indexed->GetLut(), header.clrUsed))
            for (const uint8_t byte : {entry.b, entry.g, entry.r, uint8_t(0)}) dib.push_back(std::byte{byte});
        AppendRows(dib, rowSize, *indexed, [](indexedPixel p) { return std::array{p.index}; });
    } else if (header.bitCount == 24) {
        AppendRows(dib, rowSize, *bitmap.As<rgbBitmap>(), [](rgbPixel p) { return std::array{p.b, p.g, p.r}; });
    } else {
        AppendRows(dib, rowSize, *bitmap.As<rgbaBitmap>(), [=](rgbaPixel p) {
            // p.a is a transparency, so a value of 55 is stored as the opacity 200. A fade of 0
            // stands for colours that are to stay as they are.
            const uint8_t fade = premultiply ? p.a : 0;
            return std::array{Premultiply(p.b, fade), Premultiply(p.g, fade), Premultiply(p.r, fade),
                              uint8_t(255 - p.a)};
        });
    }
    return dib;
}
