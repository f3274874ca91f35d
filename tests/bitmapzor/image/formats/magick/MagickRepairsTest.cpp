/*
 * Checks Targa, Sun raster, TIFF and PICT files whose layout is easy to get wrong. Most tests
 * build the same small picture in several encodings and expect the same pixels from each, then
 * decode many cut beginnings of one file to see that the reader still returns. The PICT test goes
 * the other way: it saves pictures and walks through the written bytes to find the end mark where
 * it belongs.
 */
#include "platform/core/ByteReader.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

class MagickRepairsTest : public ImageFileTest {
protected:
    /// Each may fail, but must return.
    void DecodeBeginnings(const std::string& name, const std::string& file) {
        // At most about a hundred beginnings are tried, and the added 1 keeps the step from being
        // 0 for files under 100 bytes. A file of 250 bytes has a step of 3 and 83 beginnings.
        const size_t step = file.size() / 100 + 1;
        for (size_t length = step; length < file.size(); length += step) Decode(name, file.substr(0, length));
    }
};

}

TEST_F(MagickRepairsTest, GreysOfTargaFilesKeepTheirAlpha) {
    // Kind 3 holds plain greys and 11 holds runs. The last header byte gives 8 bits of alpha, and
    // 0x20 says that the top row comes first; the 4 at the start is the length of "name".
    const auto makeFile = [](int kind, int fromTheTop, const std::string& pixels) {
        return Bytes({4, 0, kind, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 2, 0, 16, 8 | fromTheTop}) + "name" + pixels;
    };
    // Pairs of grey and alpha for the upper and the lower row.
    const std::string first = Bytes({10, 255, 10, 255, 200, 100}), second = Bytes({0, 0, 255, 255, 7, 1});
    // In the third file 0x81 repeats a pixel twice, and 3 announces four single pixels, of which
    // one ends the upper row and three fill the lower.
    const std::string files[] = {
        makeFile(3, 0x20, first + second), makeFile(3, 0, second + first),
        makeFile(11, 0x20, Bytes({0x81, 10, 255, 3, 200, 100}) + second), // runs may go on in the next row
        makeFile(11, 0, Bytes({2}) + second + Bytes({0x81, 10, 255, 0, 200, 100}))};
    for (const std::string& file : files) {
        const Image image = Decode("a.tga", file);
        // The difference of the pointers is the index of the file, to tell which encoding failed.
        ASSERT_TRUE(image) << &file - files << resultText;
        ASSERT_EQ(image->GetLayerType(0), BITMAP_GA) << &file - files;
        EXPECT_EQ(GetBytes(image->GetLayer(0)->As<g8Bitmap>().Get()), Bytes({10, 10, 200, 0, 255, 7})) << &file - files;
        // Alpha in the file is opacity and here it is transparency, so 100 becomes 155 and 1
        // becomes 254.
        EXPECT_EQ(GetBytes(image->GetTransparency()->As<alphaBitmap>().Get()), Bytes({0, 0, 155, 255, 0, 254}))
            << &file - files;
    }
    DecodeBeginnings("a.tga", files[2]);
}

TEST_F(MagickRepairsTest, SunRastersMeanTheSameInRuns) {
    // Eight numbers of 4 bytes come before the palette. Type 1 is plain, type 2 has runs, and type
    // 3 stores red first.
    const auto makeFile = [](int bits, int type, const std::string& palette, const std::string& pixels) {
        return Big(0x59A66A95, 4) + Big(3, 4) + Big(2, 4) + Big(bits, 4) + Big(uint32_t(pixels.size()), 4) +
               Big(type, 4) + Big(!palette.empty(), 4) + Big(uint32_t(palette.size()), 4) + palette + pixels;
    };
    // Blue, green and red; rows are filled up to an even length, and 128 starts a run.
    const std::string row = Bytes({0, 0, 255, 0, 255, 0, 128, 0, 0, 0}),
                      rowInRuns = Bytes({0, 0, 255, 0, 255, 0, 128, 0, 128, 2, 0}),
                      turned = Bytes({255, 0, 0, 0, 255, 0, 0, 0, 128, 0}),
                      spaced = Bytes({0, 0, 0, 255, 0, 0, 255, 0, 0, 128, 0, 0}),
                      spacedInRuns = Bytes({128, 2, 0, 255, 0, 0, 255, 0, 0, 128, 0, 0, 0});
    const std::string colors = Bytes({255, 0, 0, 0, 255, 0, 0, 0, 128}); // of the palette: reds, greens, blues
    // In runs 128, 0 means a single 128, and 128, 2, 0 means three zeros: rowInRuns thus unpacks
    // to the ten bytes of row, the last of which is filling. The pixels of 32 bits have an unused
    // byte in front.
    const std::string files[] = {makeFile(24, 1, "", row + row),
                                 makeFile(24, 2, "", rowInRuns + rowInRuns),
                                 makeFile(24, 3, "", turned + turned),
                                 makeFile(32, 1, "", spaced + spaced),
                                 makeFile(32, 2, "", spacedInRuns + spacedInRuns),
                                 makeFile(8, 2, colors, Bytes({0, 1, 2, 0, 0, 1, 2, 0}))};
    for (const std::string& file : files) {
        const Image image = Decode("a.ras", file);
        ASSERT_TRUE(image) << &file - files << resultText;
        // The unused byte of 32-bit pixels is 0 and must not be taken for alpha.
        EXPECT_FALSE(image->GetTransparency()) << &file - files;
        for (int y = 0; y < 2; y++) {
            const auto pixels = image->GetLayer(0)->As<rgbBitmap>();
            EXPECT_EQ(pixels->GetLine(y)[0], (rgbPixel{255, 0, 0})) << &file - files;
            EXPECT_EQ(pixels->GetLine(y)[1], (rgbPixel{0, 255, 0})) << &file - files;
            EXPECT_EQ(pixels->GetLine(y)[2], (rgbPixel{0, 0, 128})) << &file - files;
        }
    }
    for (const int type : {1, 2}) { // of two colours, the second is that of the bits that are set
        // The palette holds red as colour 0 and blue as colour 1. The byte 64 sets the bit of the
        // second pixel alone, so a row is red, then blue.
        const Image image = Decode("a.ras", makeFile(1, type, Bytes({255, 0, 0, 0, 0, 255}), Bytes({64, 0, 64, 0})));
        ASSERT_TRUE(image) << type << resultText;
        const auto pixels = image->GetLayer(0)->As<rgbBitmap>();
        EXPECT_EQ(pixels->GetLine(1)[0], (rgbPixel{255, 0, 0})) << type;
        EXPECT_EQ(pixels->GetLine(1)[1], (rgbPixel{0, 0, 255})) << type;
    }
    DecodeBeginnings("a.ras", files[4]);
    // Overwrites width and height, which lie at bytes 4 to 11, and leaves the few bytes of pixels
    // as they are.
    EXPECT_FALSE(Decode("a.ras", makeFile(32, 2, "", rowInRuns).replace(4, 8, Big(60000, 4) + Big(60000, 4))));
    EXPECT_EQ(result, IO_BAD_FORMAT) << "not unpacked, since so little cannot fill so large a picture";
}

/// They may leave out how many rows lie in one piece, which then are all.
TEST_F(MagickRepairsTest, TiffPagesMayLieInOnePiece) {
    for (const bool isBigEndian : {false, true}) {
        const auto number = isBigEndian ? Big : Little;
        // The first directory lies at 108: after the 8 bytes of the header come 96 of palette and
        // 4 of pixels.
        std::string file = (isBigEndian ? "MM" : "II") + number(42, 2) + number(8 + 100, 4);
        for (const int firstColor : {1, 2}) {
            const size_t start = file.size();
            for (int i = 0; i < 3 * 16; i++) // a palette of reds, greens and blues: red is 1, and green is 2
                file += number(i == 1 || i == 16 + 2 ? 0xFFFF : 0, 2);
            // A 0 announces one plain byte. The picture is one pixel wide with 4 bits each, so the
            // upper nibble is the row's colour: firstColor above, and 2, green, below.
            file += Bytes({0, firstColor << 4, 0, 0x20}); // two rows in runs
            // Tag 278, the rows in a piece, is left out on purpose, and 259 says that the rows are
            // packed. The entries must stay in rising order of their tags.
            const std::array<uint32_t, 3> entries[] = {{256, 1, 1}, {257, 1, 2},
                                                       {258, 1, 4}, {259, 1, 32773},
                                                       {262, 1, 3}, {273, 1, uint32_t(start) + 96},
                                                       {279, 1, 4}, {320, 48, uint32_t(start)}};
            file += number(std::size(entries), 2);
            // The palette has 48 values of type 3, two bytes each, so its entry holds an offset.
            // The single values are of type 4 and fit into the entry itself.
            for (const auto& [tag, count, value] : entries)
                file += number(tag, 2) + number(count > 1 ? 3 : 4, 2) + number(count, 4) + number(value, 4);
            // Leads to the second directory, past these 4 bytes and the 100 bytes of the second
            // page's palette and pixels. A 0 ends the chain.
            file += number(firstColor == 1 ? uint32_t(file.size()) + 4 + 100 : 0, 4);
        }
        for (const int page : {0, 1}) {
            const Image image = ReadPath(folder.Write("a.tif", file), page);
            ASSERT_TRUE(image) << isBigEndian << page << resultText;
            const auto pixels = image->GetLayer(0)->As<rgbBitmap>();
            EXPECT_EQ(pixels->GetLine(0)[0], page == 0 ? (rgbPixel{255, 0, 0}) : (rgbPixel{0, 255, 0})) << isBigEndian;
            EXPECT_EQ(pixels->GetLine(1)[0], (rgbPixel{0, 255, 0})) << isBigEndian << page;
        }
        DecodeBeginnings("a.tif", file);
    }
}

TEST_F(MagickRepairsTest, PictFilesOfEveryWidthAreSound) {
    // Places of two low bytes in the files written here: the code that says whether a palette
    // follows, and the number of the palette's last colour, one less than its count.
    constexpr size_t kCodeAt = 565, kLastColorAt = 619;
    // The widths lie on both sides of 250 bytes a row, where the length before each row grows from
    // one byte to two: 55 and 64 at four bytes a pixel, 220 and 300 with a palette.
    for (const int width : {8, 55, 64, 100, 220, 300}) {
        for (const BitmapType type : {BITMAP_RGB, BITMAP_RGBA, BITMAP_INDEXED}) {
            CLayerBitmap image;
            image.AddLayer(MakeGradient(width, 3)->GetLayer(0)->CopyAsType(type));
            ASSERT_TRUE(Save("a.pct", image)) << width << resultText;
            const std::string file = folder.Read("a.pct");
            const bool hasPalette = file[kCodeAt] == '\x98';
            // The palette starts at 620 with 8 bytes for each colour, and 18 bytes follow it
            // before the rows. For 256 colours that is 646 + 8 * 255 = 2686.
            const size_t runs = hasPalette ? 646 + 8 * size_t(uint8_t(file[kLastColorAt])) : 634;
            const int rowSize = hasPalette ? width : 4 * width;
            CByteReader in(file, std::endian::big);
            in.Seek(runs);
            // Each row tells its packed length first. A wrong one would lead the walk away from
            // the end mark expected below.
            for (int y = 0; y < 3; y++) in.Skip(rowSize > 250 ? in.U16() : in.U8());
            // Codes begin at even places, so one byte of filling may follow the rows.
            in.Skip(in.Position() % 2);
            EXPECT_EQ(in.U16(), 0xFF) << width << ' ' << type; // the end
            const Image back = Read("a.pct");
            ASSERT_TRUE(back) << width << ' ' << type << resultText;
            EXPECT_LT(CompareBitmap(back->GetLayer(0), image.GetLayer(0)), 1) << width << ' ' << type;
        }
    }
    // Bytes 518 to 521 hold the bottom and right edges of the picture, so height comes before
    // width.
    const auto getStoredSize = [&](int width, int height) {
        EXPECT_TRUE(Save("large.pct", *MakeGradient(width, height))) << resultText;
        return folder.Read("large.pct").substr(518, 4);
    };
    // A width of 8190 is halved to 4095, and the height with it. A height of 5000 stays, so the
    // limit is one of width.
    EXPECT_EQ(getStoredSize(8190, 4), Big(2, 2) + Big(4095, 2)); // of wider ones others cannot read the colours
    EXPECT_EQ(getStoredSize(8, 5000), Big(5000, 2) + Big(8, 2));
    // Narrower than 8 pixels, for which the next test gives the reason from the reader's side.
    EXPECT_FALSE(Save("line.pct", *MakeGradient(7, 9)));
}

TEST_F(MagickRepairsTest, NarrowPictFilesAreRefused) {
    // One row of palette indices, all 1, which is red; colour 0 is black.
    const auto makeFile = [](int width) {
        const std::string area = Big(0, 4) + Big(1, 2) + Big(width, 2), noSize(18, '\0');
        const std::string format = noSize + Big(8, 2) + Big(1, 2) + Big(8, 2) + std::string(12, '\0');
        const std::string colors =
            std::string(6, '\0') + Big(1, 2) + std::string(8, '\0') + Big(1, 2) + Big(0xFFFF, 2) + Big(0, 4);
        // Rows of fewer than 8 bytes are stored unpacked. From 8 on they are packed: 2 is the
        // length, 1 - 8 = -7 repeats the next byte 8 times, and the last 0 makes the length even.
        const std::string row = width < 8 ? std::string(6, 1) : Bytes({2, 1 - width, 1, 0});
        // 512 empty bytes and a size of 2 come first. The high bit added to the width marks a row
        // of a picture with a palette.
        return std::string(514, '\0') + area + Big(0x1102FF, 4) + Big(0x98, 2) + Big(0x8000 | width, 2) + area +
               format + colors + area + area + Big(0, 2) + row + Big(0xFF, 2);
    };
    EXPECT_FALSE(Decode("a.pct", makeFile(6)));
    const Image image = Decode("a.pct", makeFile(8));
    ASSERT_TRUE(image) << resultText;
    // The last pixel of the row shows that the run was unpacked to its full length.
    EXPECT_EQ(GetColor(*image, 7, 0), (rgbPixel{255, 0, 0}));
}
