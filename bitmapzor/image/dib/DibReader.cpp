/*
 * Turns DIB data into indexed, RGB or RGBA bitmaps. Header, colour masks, colour table and rows
 * are read in that order from one reader, whose position links the steps, while a Layout carries
 * what they learn. ReadPixels compares the claimed size with the bytes left before a bitmap is
 * allocated, then passes on to ReadIndices or ReadColors. Failures are recorded in the reader and
 * come back as false or null. Opacity in the data becomes transparency in the pixels, so 0 means
 * opaque there.
 */
#include "bitmapzor/image/dib/Dib.h"

#include "bitmapzor/image/dib/BitField.h"
#include "bitmapzor/image/dib/DibHeader.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "platform/core/ByteReader.h"

namespace {

constexpr uint32_t kCoreHeaderSize = 12, kOs2HeaderSize = 64;

struct Layout : DibHeader { // with the height made positive
    bool topDown = false;
    CBitField red, green, blue, alpha;
    std::vector<rgbPixel> palette;

    bool HasRuns() const { return compression == kRle8 || compression == kRle4; }
    bool HasFields() const { return compression == kBitFields || compression == kAlphaBitFields; }
    int LineOf(int row) const { return topDown ? row : height - 1 - row; }
};

bool IsKnownEncoding(const Layout& dib) {
    if (dib.HasRuns()) return dib.bitCount == (dib.compression == DibHeader::kRle8 ? 8 : 4);
    // In the OS/2 header the value of kBitFields denotes a different compression, hence the
    // exclusion.
    if (dib.HasFields()) return (dib.bitCount == 16 || dib.bitCount == 32) && dib.size != kOs2HeaderSize;
    return dib.compression == DibHeader::kRgb && dib.bitCount <= 32 &&
           (std::has_single_bit(dib.bitCount) || dib.bitCount == 24);
}

// The masks that hold when the data bring none. ReadColors depends on them for plain 16, 24 and 32
// bits too.
void SetUsualFields(Layout& dib) {
    const bool fiveBits = dib.bitCount == 16;
    dib.red = fiveBits ? 0x7C00 : 0xFF0000;
    dib.green = fiveBits ? 0x3E0 : 0xFF00;
    dib.blue = fiveBits ? 0x1F : 0xFF;
    dib.alpha = dib.bitCount == 32 ? 0xFF000000 : 0;
}

bool ReadHeader(CByteReader& in, Layout& dib) {
    dib.size = in.U32();
    if (dib.size < kCoreHeaderSize) return in.Fail("bitmap header too short");
    // A reader of its own confines the fields to the declared size, while `in` goes on behind the
    // header. A 12-byte header ends after bitCount, so its compression reads as 0, which is kRgb.
    CByteReader header = in.Sub(dib.size - sizeof dib.size);
    const bool core = dib.size == kCoreHeaderSize;
    dib.width = core ? header.U16() : header.I32();
    dib.height = core ? header.U16() : header.I32();
    dib.planes = header.U16();
    dib.bitCount = header.U16();
    dib.compression = header.Read<DibHeader::Compression>(); // what a short header lacks reads as 0
    header.Skip(12);                                         // size of the rows, resolution
    dib.clrUsed = header.U32();
    dib.clrImportant = header.U32();

    // INT32_MIN has no positive counterpart, so std::abs below could not represent the result.
    if (dib.width <= 0 || dib.height == 0 || dib.height == INT32_MIN) return in.Fail("bitmap without pixels");
    if (!IsKnownEncoding(dib)) return in.Fail("unknown encoding of a bitmap");
    dib.topDown = dib.height < 0;
    dib.height = std::abs(dib.height);

    SetUsualFields(dib);
    if (dib.HasFields()) {
        // A header of more than 40 bytes contains the masks; otherwise they follow it and are
        // taken from `in`.
        const bool inHeader = dib.size > sizeof(DibHeader);
        CByteReader& masks = inHeader ? header : in;
        for (CBitField* field : {&dib.red, &dib.green, &dib.blue}) *field = masks.U32();
        // A 40-byte header with kBitFields is followed by three masks. Reading a fourth would
        // swallow four bytes of the table or the rows.
        dib.alpha = inHeader || dib.compression == DibHeader::kAlphaBitFields ? masks.U32() : 0;
    }
    return !in.Failed();
}

/// The table ends where the rows begin, if that is known, even when it should have more entries.
bool ReadPalette(CByteReader& in, Layout& dib, std::optional<size_t> pixelsAt) {
    const size_t entrySize = dib.size == kCoreHeaderSize ? 3 : 4;
    size_t count = dib.GetColorCount();
    if (pixelsAt && *pixelsAt < in.Position()) pixelsAt.reset(); // some programs leave it 0
    // With the table at 54, the rows at 1030 and entries of 4 bytes, 256 entries shrink to 976 / 4
    // = 244.
    if (pixelsAt) count = std::min(count, (*pixelsAt - in.Position()) / entrySize);
    if (!in.CheckCount(count, entrySize, "colour table exceeds the data")) return false;
    for (size_t i = 0; i < count; i++) {
        const auto entry = in.Bytes(entrySize);
        // Surplus entries are still read, to move the reader past them. The bytes lie as blue,
        // green, red.
        if (i < indexedBitmap::kMaxColors)
            dib.palette.push_back({uint8_t(entry[2]), uint8_t(entry[1]), uint8_t(entry[0])});
    }
    return !pixelsAt || in.Seek(*pixelsAt);
}

/// The leftmost pixel has the highest bits.
uint8_t IndexAt(std::span<const std::byte> row, size_t x, unsigned bits) {
    // For x = 5 at 2 bits, the pixel starts at bit 10: byte 1, offset 2. Shifting right by 8 - 2 -
    // 2 = 4 and masking with 3 isolates it.
    const size_t bit = x * bits;
    return uint8_t(unsigned(row[bit / 8]) >> (8 - bits - bit % 8) & ((1u << bits) - 1));
}

bool ReadRuns(CByteReader& in, const Layout& dib, indexedBitmap& bitmap) {
    enum Escape { kEndOfLine, kEndOfBitmap, kDelta };
    // Five pixels of 4 bits fill a row of 4 bytes, which has room for 8. A run may reach column 8,
    // but only the first five pixels are stored.
    const size_t width = size_t(dib.width), paddedWidth = dib.GetRowSize() * 8 / dib.bitCount;
    size_t x = 0;
    int row = 0;
    // The bytes repeat. A run may spill into the padding, as some programs write it.
    const auto put = [&](size_t count, std::span<const std::byte> bytes) {
        if (in.Failed() || x + count > paddedWidth) return in.Fail("run leaves the picture");
        indexedPixel* line = bitmap.GetLine(dib.LineOf(row));
        // One byte holds two pixels at 4 bits, so a run alternates between two indices; at 8 bits
        // it repeats one.
        const size_t period = bytes.size() * 8 / dib.bitCount;
        for (size_t i = 0; i < count && x + i < width; i++)
            line[x + i].index = IndexAt(bytes, i % period, dib.bitCount);
        x += count;
        return true;
    };
    // Ends with the last pixel too, without waiting for an end marker. The result of put can be
    // ignored because its failure shows in the reader.
    while (row < dib.height && !(row == dib.height - 1 && x >= width) && !in.Failed()) {
        if (const uint8_t count = in.U8()) {
            put(count, in.Bytes(1));
            continue;
        }
        switch (const uint8_t escape = in.U8()) {
        case kEndOfLine: x = 0, row++; break;
        case kEndOfBitmap: return !in.Failed();
        case kDelta:
            // Moves the position without writing. A column too far right is caught by put at the
            // next run, and the row is held at the height, which ends the loop.
            x += in.U8();
            row += std::min<int>(in.U8(), dib.height - row);
            break;
        // Here the escape is a number of literal pixels, padded to 16 bits: 5 pixels at 4 bits
        // take (20 + 15) / 16 * 2 = 4 bytes.
        default: put(escape, in.Bytes((size_t(escape) * dib.bitCount + 15) / 16 * 2));
        }
    }
    return !in.Failed();
}

CRef<Bitmap> ReadIndices(CByteReader& in, const Layout& dib) {
    CRef bitmap(new indexedBitmap(dib.width, dib.height));
    bitmap->SetLut(dib.palette.data(), int(dib.palette.size()));
    if (dib.HasRuns()) {
        if (!ReadRuns(in, dib, *bitmap)) return {};
    } else {
        for (int row = 0; row < dib.height; row++) {
            const auto bytes = in.Bytes(dib.GetRowSize());
            indexedPixel* line = bitmap->GetLine(dib.LineOf(row));
            for (size_t x = 0; x < size_t(dib.width); x++) line[x].index = IndexAt(bytes, x, dib.bitCount);
        }
    }
    // Keeps each index inside the palette: a highest index of 20 with 16 entries raises the number
    // of colours to 21.
    const int highest = std::ranges::max(bitmap->GetPixels(), {}, &indexedPixel::index).index;
    if (highest >= bitmap->GetColorNbr()) bitmap->SetColorNbr(uint16_t(highest + 1)); // such pixels are black
    return bitmap;
}

template <class Result> CRef<Result> ReadColors(CByteReader& in, const Layout& dib) {
    CRef bitmap(new Result(dib.width, dib.height));
    const size_t pixelSize = dib.bitCount / 8u;
    for (int row = 0; row < dib.height; row++) {
        const std::byte* bytes = in.Bytes(dib.GetRowSize()).data();
        for (auto& pixel : std::span(bitmap->GetLine(dib.LineOf(row)), size_t(dib.width))) {
            uint32_t value = 0;
            // The first byte becomes the lowest, so blue of a 24-bit pixel falls under the mask
            // 0xFF. Padding is skipped because each row takes its full size from the reader.
            for (size_t i = 0; i < pixelSize; i++) value |= uint32_t(*bytes++) << 8 * i;
            pixel.r = dib.red.Read(value);
            pixel.g = dib.green.Read(value);
            pixel.b = dib.blue.Read(value);
            if constexpr (Result::kType == BITMAP_RGBA) pixel.a = 255 - dib.alpha.Read(value);
        }
    }
    return bitmap;
}

/// An alpha that is not used comes out fully transparent.
CRef<Bitmap> ReadPixels(CByteReader& in, const Layout& dib) {
    // Runs can skip pixels, but no sound file is much emptier than its longest runs would make it.
    constexpr uint64_t kPixelsPerByte = 256, kFreePixels = 1 << 22;
    // Dividing the bytes left by the row size avoids a product that might overflow. For runs, 1000
    // bytes allow 4194304 + 256000 pixels.
    const bool fits = dib.HasRuns()
                          ? uint64_t(dib.width) * uint64_t(dib.height) <= kFreePixels + kPixelsPerByte * in.BytesLeft()
                          : size_t(dib.height) <= in.BytesLeft() / dib.GetRowSize();
    if (!fits) return in.Fail("bitmap size exceeds the data"), CRef<Bitmap>();

    if (dib.bitCount <= 8) return ReadIndices(in, dib);
    if (dib.bitCount == 32 || dib.alpha.Exists()) return ReadColors<rgbaBitmap>(in, dib);
    return ReadColors<rgbBitmap>(in, dib);
}

bool LacksAlpha(const Bitmap& bitmap) {
    // HasAlpha has to be asked first, as the cast is valid just for a bitmap of the RGBA type.
    return !bitmap.HasAlpha() || static_cast<const rgbaBitmap&>(bitmap).IsFullyTransparent();
}

}

Bitmap* ReadDib(CByteReader& in, BitmapType type, std::optional<size_t> pixelsAt) {
    Layout dib;
    if (!ReadHeader(in, dib) || !ReadPalette(in, dib, pixelsAt)) return nullptr;
    CRef<Bitmap> bitmap = ReadPixels(in, dib);
    if (!bitmap) return nullptr;
    // An unused alpha has made all pixels transparent; inverting it shows the picture as opaque.
    if (LacksAlpha(*bitmap)) bitmap->InvertAlpha();
    return type == BITMAP_NONE || type == bitmap->GetType() ? bitmap.Detach() : bitmap->CopyAsType(type);
}

Bitmap* ReadIconDib(CByteReader& in) {
    Layout dib;
    if (!ReadHeader(in, dib) || !ReadPalette(in, dib, {})) return nullptr;
    // A header that says 64 describes 32 rows of colours and 32 of mask. Halved here, the height
    // lets ReadPixels stop where the mask begins.
    dib.height /= 2;
    if (dib.height == 0 || dib.HasRuns()) return in.Fail("no picture of an icon"), nullptr;
    const CRef<Bitmap> colors = ReadPixels(in, dib);
    if (!colors) return nullptr;

    CRef icon(static_cast<rgbaBitmap*>(colors->CopyAsType(BITMAP_RGBA)));
    if (LacksAlpha(*colors)) {
        // The same layout now describes the mask, with its own row size: 48 pixels take 8 bytes.
        // ReadIndices does not check the size itself, hence CheckCount before it.
        dib.bitCount = 1;
        const CRef<Bitmap> mask = in.CheckCount(size_t(dib.height), dib.GetRowSize(), "icon without its mask")
                                      ? ReadIndices(in, dib)
                                      : CRef<Bitmap>();
        if (!mask) return nullptr;
        // Walks both bitmaps in step, one index byte per pixel. A set mask bit makes the pixel
        // fully transparent.
        const auto* hidden = static_cast<const uint8_t*>(mask->GetLine(0));
        for (rgbaPixel& pixel : icon->GetPixels()) pixel.a = *hidden++ ? 255 : 0;
    }
    return icon->IsFullyOpaque() ? icon->CopyAsType(BITMAP_RGB) : icon.Detach();
}

Bitmap* ConvertNTBitmap(BitmapType type, std::span<const std::byte> packedDib) {
    CByteReader in(packedDib);
    return ReadDib(in, type);
}

rgbBitmap* Convert24BitNTBitmap(unsigned width, unsigned height, std::span<const std::byte> rows) {
    Layout dib;
    dib.width = int32_t(width);
    dib.height = int32_t(height);
    dib.bitCount = 24;
    // A width or height above INT32_MAX turns negative in the conversion and is refused here as
    // well.
    if (dib.width <= 0 || dib.height <= 0) return nullptr;
    // No header is read on this path, so the masks must be set by hand; without alpha, 24 bits
    // yield the rgbBitmap that the cast below expects.
    SetUsualFields(dib);
    CByteReader in(rows);
    return static_cast<rgbBitmap*>(ReadPixels(in, dib).Detach());
}
