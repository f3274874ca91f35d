/*
 * Builds device-independent bitmaps byte by byte, reads them and compares the pixels with small
 * sketches, then writes bitmaps and reads them back. Header makes the fixed part, to which
 * palette, masks and pixels are appended with +. Read turns the bytes into a bitmap and checks
 * that the reader has failed exactly when there is none, and Sketch makes the result comparable as
 * text. False headers and data cut short must give null.
 */
#include "bitmapzor/image/dib/Dib.h"

#include "../pixels/TestBitmaps.h"
#include "bitmapzor/image/dib/DibHeader.h"
#include "platform/core/ByteReader.h"

namespace {

Bytes operator+(Bytes a, const Bytes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// Fields not named here keep their defaults. Up to 8 bits the header claims two palette entries,
// which is what kBlackAndRed holds.
Bytes Header(int width, int height, uint16_t bits, DibHeader::Compression compression = DibHeader::kRgb) {
    const DibHeader header{
        .width = width, .height = height, .bitCount = bits, .compression = compression, .clrUsed = bits <= 8 ? 2u : 0};
    const auto raw = std::bit_cast<std::array<uint8_t, sizeof header>>(header);
    return {raw.begin(), raw.end()};
}

// Four bytes an entry, in the order blue, green, red and unused, so index 0 is black and index 1
// is red.
const Bytes kBlackAndRed{0, 0, 0, 0, 0, 0, 255, 0};

CRef<Bitmap> Read(const Bytes& dib, bool icon = false) {
    CByteReader in(std::as_bytes(std::span(dib)));
    CRef bitmap(icon ? ReadIconDib(in) : ReadDib(in));
    EXPECT_EQ(in.Failed(), !bitmap);
    return bitmap;
}

/// "#" for red, "." for black and " " for what is transparent.
std::string Sketch(const Bitmap& bitmap) {
    std::string sketch;
    // Alpha counts transparency here, so 255 is see-through, while in a DIB 255 is opaque. A
    // colour that no case expects becomes a question mark.
    for (const auto rgba = bitmap.As<rgbaBitmap>(); const rgbaPixel pixel : rgba->GetPixels())
        sketch += pixel.a == 255 ? ' ' : pixel == rgbaPixel{255, 0, 0, 0} ? '#' : pixel == rgbaPixel{} ? '.' : '?';
    return sketch;
}

}

TEST(Dib, ReadsEveryEncodingAndNoPartOfOne) {
    // Rows start at the bottom unless the height is negative, and are padded to four bytes: in the
    // first case 0x80 is the lower row "#." and 0x40 the upper row ".#", which gives ".##.". In
    // the runs of 8, the bytes 0, 2, 1, 1 move one pixel right and one row up, so the row between
    // stays black.
    const struct {
        const char* name;
        Bytes dib;
        BitmapType type;
        const char* sketch;
        // The height of an icon counts the colours and the mask together, so 2 stands for one row.
        // In the monochrome icon, mask byte 0x20 has its third bit set and makes the third pixel
        // transparent.
        bool icon = false;
    } cases[] = {
        {"1 bit", Header(2, 2, 1) + kBlackAndRed + Bytes{0x80, 0, 0, 0, 0x40, 0, 0, 0}, BITMAP_INDEXED, ".##."},
        {"top down", Header(2, -2, 4) + kBlackAndRed + Bytes{0x10, 0, 0, 0, 0x01, 0, 0, 0}, BITMAP_INDEXED, "#..#"},
        {"index beyond the table", Header(2, 1, 8) + kBlackAndRed + Bytes{1, 200, 0, 0}, BITMAP_INDEXED, "#."},
        {"core header", Bytes{12, 0, 0, 0, 2, 0, 1, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0, 255, 0x80, 0, 0, 0}, BITMAP_INDEXED,
         "#."},
        {"runs of 4", Header(5, 1, 4, DibHeader::kRle4) + kBlackAndRed + Bytes{2, 0x10, 0, 3, 0x11, 0}, BITMAP_INDEXED,
         "#.##."},
        {"runs of 8", Header(3, 3, 8, DibHeader::kRle8) + kBlackAndRed + Bytes{3, 1, 0, 0, 0, 2, 1, 1, 1, 1, 0, 1},
         BITMAP_INDEXED, ".#....###"},
        {"16 bits", Header(2, 1, 16) + Bytes{0, 0x7C, 0, 0}, BITMAP_RGB, "#."},
        {"fields",
         Header(2, 1, 16, DibHeader::kBitFields) + Bytes{0x1F, 0, 0, 0, 0xE0, 7, 0, 0, 0, 0xF8, 0, 0, 0x1F, 0, 0, 0},
         BITMAP_RGB, "#."},
        {"alpha", Header(2, 1, 32) + Bytes{0, 0, 255, 255, 0, 0, 0, 0}, BITMAP_RGBA, "# "},
        {"unused alpha", Header(2, 1, 32) + Bytes{0, 0, 255, 0, 0, 0, 0, 0}, BITMAP_RGBA, "#."},
        {"monochrome icon", Header(3, 2, 1) + kBlackAndRed + Bytes{0x80, 0, 0, 0, 0x20, 0, 0, 0}, BITMAP_RGBA, "#. ",
         true},
        {"opaque icon", Header(1, 2, 24) + Bytes{0, 0, 255, 0, 0, 0, 0, 0}, BITMAP_RGB, "#", true},
        {"icon with alpha", Header(2, 2, 32) + Bytes{0, 0, 255, 255, 0, 0, 0, 0}, BITMAP_RGBA, "# ", true},
        {"icon with unused alpha", Header(2, 2, 32) + Bytes{0, 0, 255, 0, 0, 0, 0, 0, 0x40, 0, 0, 0}, BITMAP_RGBA, "# ",
         true},
    };
    for (const auto& c : cases) {
        const auto bitmap = Read(c.dib, c.icon);
        ASSERT_TRUE(bitmap) << c.name;
        EXPECT_EQ(bitmap->GetType(), c.type) << c.name;
        EXPECT_EQ(Sketch(*bitmap), c.sketch) << c.name;
        // The ends run from zero bytes to one short of the whole. A DIB cut at any of them must
        // give null, not a partly filled picture.
        for (auto end = c.dib.begin(); end != c.dib.end(); end++)
            EXPECT_FALSE(Read({c.dib.begin(), end}, c.icon)) << c.name << " cut at " << end - c.dib.begin();
    }
}

TEST(Dib, RefusesFalseClaims) {
    // After the palette comes a run of nine pixels, too long for the row of two in the third
    // header. The other headers claim sizes far beyond the data, a height that cannot be negated,
    // a negative width, no bits at all, or runs of 4 in 24 bits.
    const Bytes rest = kBlackAndRed + Bytes{9, 1, 0, 1};
    for (const Bytes& header :
         {Header(1 << 30, 1 << 30, 32), Header(50000, 50000, 8, DibHeader::kRle8), Header(2, 1, 8, DibHeader::kRle8),
          Header(1, INT32_MIN, 24), Header(-1, 1, 24), Header(1, 1, 0), Header(1, 1, 24, DibHeader::kRle4)})
        EXPECT_FALSE(Read(header + rest));
}

TEST(Dib, WritesWhatItReads) {
    for (const auto type : {BITMAP_RGB, BITMAP_RGBA, BITMAP_GA, BITMAP_INDEXED, BITMAP_MONOCHROME, BITMAP_MAGICK}) {
        const auto bitmap = MakePattern(type, 5, 2);
        const CRef back(ConvertNTBitmap(BITMAP_RGBA, MakePackedDib(*bitmap, true, false)));
        EXPECT_EQ(BytesOf(*back), BytesOf(*bitmap->As<rgbaBitmap>())) << type;
    }

    const auto faint = MakeBitmap<rgbaBitmap>(1, {{200, 100, 50, 128}});
    // The opacity is 255 - 128 = 127, and premultiplying rounds down: 50 * 127 / 255 = 24.9
    // becomes 24. Without alpha the colours stay as they are, and the row of three bytes is padded
    // to four.
    const auto premultiplied = MakePackedDib(*faint, true, true), opaque = MakePackedDib(*faint, false, true);
    EXPECT_THAT(std::vector(premultiplied.begin() + sizeof(DibHeader), premultiplied.end()),
                testing::ElementsAre(std::byte{24}, std::byte{49}, std::byte{99}, std::byte{127}));
    EXPECT_EQ(BytesOf(*CRef(Convert24BitNTBitmap(1, 1, std::span(opaque).last(4)))), (Bytes{200, 100, 50}));
}
