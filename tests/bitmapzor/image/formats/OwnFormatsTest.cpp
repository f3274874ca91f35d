/*
 * Feeds small files, built byte by byte in memory, to the readers and compares each layer that
 * comes out with the expected bytes. The helpers at the top each put a format's header before the
 * given rows, so a case shows little more than its pixel data. One test walks the table of cases,
 * where an empty list of layers stands for a refusal, and then cuts the good files short. The
 * others cover half-brite palettes, IFF files written and read back, runs of depths, and depth
 * files without a header, whose size the caller has to give.
 */
#include "bitmapzor/image/formats/iff/IffIo.h"
#include "bitmapzor/image/formats/rla/RlaIo.h"
#include "bitmapzor/image/formats/softimage/ZPicIo.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"

#include <cmath>

namespace {

// Copies the floats as they lie in memory, so the result is in the byte order of the machine that
// runs the test.
std::string Floats(std::initializer_list<float> values) {
    return {reinterpret_cast<const char*>(values.begin()), 4 * values.size()};
}

// The packets begin at byte 104. In the runs of type 2, a count above 128 repeats a colour count -
// 127 times: 129 gives 2 pixels, and 130 gives 3, too many for a row of 2. After 128 the count is
// in the next two bytes, which may be 0.
std::string Pic(int width, int height, const std::string& packetsAndRows) {
    return Big(0x5380F634, 4) + std::string(84, '\0') + "PICT" + Big(width, 2) + Big(height, 2) + std::string(8, '\0') +
           packetsAndRows;
}

// The mantissas are scaled by 2 to the power of the fourth byte less 128: 255, 128, 1 with 129
// doubles to 510, 256, 2 and is clamped to 255, 255, 2. An old repeat 1, 1, 1, n directly after
// another counts n * 256, so 2 and 1 repeat 2 + 256 pixels.
std::string Hdr(int width, int height, const std::string& rows) {
    return "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y " + std::to_string(height) + " +X " + std::to_string(width) +
           "\n" + rows;
}

// The stored length leaves out the byte that fills up odd data: 5 bytes of data make a chunk of
// 14, yet say 5.
std::string Chunk(const char* name, const std::string& data) {
    return name + Big(uint32_t(data.size()), 4) + data + std::string(data.size() % 2, '\0');
}

// Rows take whole 16-bit words in each plane, so 17 pixels need 4 bytes. The first plane holds the
// lowest bit: 0xC0 and 0x40 in two planes make the values 1 and 3.
std::string Iff(int width, int height, int planes, int compression, const std::string& chunks) {
    // Twenty bytes, with the planes at 8, the masking at 9 and the compression at 10.
    const std::string header =
        Big(width, 2) + Big(height, 2) + Big(0, 4) + Bytes({planes, 0, compression}) + std::string(9, '\0');
    return Chunk("FORM", "ILBM" + Chunk("BMHD", header) + chunks);
}

// The length in front counts the bytes of the record without itself.
std::string Record(std::initializer_list<int> bytes) { return Big(uint32_t(bytes.size()), 2) + Bytes(bytes); }

/// Of one scanline.
std::string Rla(int width, int colors, int mattes, int bits, const std::string& program, const std::string& scanline) {
    // The table of row offsets follows at 740 and has one entry, so the scanline starts at 744.
    std::string file(740, '\0');
    // Byte 10 holds the last column, not the width, and the rows stay 0 to 0, which is one row.
    file.replace(10, 2, Big(width - 1, 2)).replace(20, 4, Big(colors, 2) + Big(mattes, 2));
    file.replace(400, program.size(), program).replace(658, 2, Big(bits, 2)).replace(662, 2, Big(8, 2));
    return file + Big(744, 4) + scanline;
}

// Each row is a count of stored floats and then the floats. A -0.01 starts a run, followed by its
// length and its value: 5, -0.01, 3, 7 is four floats and gives 5, 7, 7, 7.
std::string Depths(int width, int height, const std::string& rows) {
    return Little(1, 4) + Little(1, 4) + Little(width, 4) + Little(height, 4) + rows;
}

// The picture lies at 22, after 6 bytes of directory and one entry of 16.
std::string Icon(const std::string& image) {
    return Bytes({0, 0, 1, 0, 1, 0}) + std::string(8, '\0') + Little(uint32_t(image.size()), 4) + Little(22, 4) + image;
}

// The height of 2 counts the row of colours and the row of the mask, so the picture is 2 x 1. The
// mask 0x40 hides the second pixel, whose alpha becomes 255, since alpha here means transparency.
// With Icon's 22 bytes it makes 74, the length given in the animated case.
const std::string kIconDib = Little(40, 4) + Little(2, 4) + Little(2, 4) + Bytes({1, 0, 24, 0}) +
                             std::string(24, '\0') + Bytes({3, 2, 1, 6, 5, 4, 0, 0}) + Bytes({0x40, 0, 0, 0});

struct Case {
    const char* name;
    std::string file;
    std::vector<std::pair<BitmapType, std::string>> layers; // none: it is refused
};

// Alpha is turned around on reading: a matte of 55 becomes 200. Values with more than 8 bits come
// as a record of high bytes before one of low bytes, or in one record: 3, 2 and 255, 0 make 1023
// and 512 of 10 bits, so 255 and 128. Floats are clamped, and 0.25 becomes 64. In channels.rla a
// stored depth of -2 comes out as 2.
const Case kCases[] = {
    {"raw.pic", Pic(2, 1, Bytes({0, 8, 0, 0xE0, 1, 2, 3, 4, 5, 6})), {{BITMAP_RGB, Bytes({1, 2, 3, 4, 5, 6})}}},
    {"pure-runs.pic", Pic(2, 1, Bytes({0, 8, 1, 0xE0, 2, 1, 2, 3})), {{BITMAP_RGB, Bytes({1, 2, 3, 1, 2, 3})}}},
    {"matte.pic",
     Pic(2, 1, Bytes({1, 8, 2, 0xE0, 0, 8, 2, 0x10, 128, 0, 0, 9, 9, 9, 129, 1, 2, 3, 1, 255, 55})),
     {{BITMAP_RGB, Bytes({1, 2, 3, 1, 2, 3})}, {BITMAP_ALPHA, Bytes({0, 200})}}},
    {"run-too-long.pic", Pic(2, 1, Bytes({0, 8, 2, 0xE0, 130, 1, 2, 3})), {}},
    {"no-colours.pic", Pic(1, 1, Bytes({0, 8, 0, 0xF0, 1, 2, 3, 4})), {}},
    {"huge.pic", Pic(65535, 65535, Bytes({0, 8, 2, 0xE0}) + std::string(400000, '\x80')), {}},

    {"exponents.hdr",
     Hdr(3, 1, Bytes({255, 128, 0, 128, 255, 128, 1, 129, 9, 9, 9, 0})),
     {{BITMAP_RGB, Bytes({255, 128, 0, 255, 255, 2, 0, 0, 0})}}},
    {"repeats.hdr",
     Hdr(259, 1, Bytes({7, 7, 7, 128, 1, 1, 1, 2, 1, 1, 1, 1})),
     {{BITMAP_RGB, std::string(259 * 3, 7)}}},
    {"planes.hdr",
     Hdr(8, 1, Bytes({2, 2, 0, 8, 136, 8, 1, 8, 135, 8, 136, 8, 136, 127})),
     {{BITMAP_RGB, std::string(24, 4)}}},
    {"other-width.hdr", Hdr(8, 1, Bytes({2, 2, 0, 9, 136, 8, 136, 8, 136, 8, 136, 127})), {}},
    {"huge.hdr", Hdr(2000000000, 1, Bytes({7, 7, 7, 128})), {}},

    {"greys.iff", Iff(2, 1, 2, 0, Chunk("BODY", Bytes({0xC0, 0, 0x40, 0}))), {{BITMAP_G8, Bytes({63, 191})}}},
    {"runs.iff",
     Iff(17, 1, 1, 1, Chunk("CMAP", "abcdef") + Chunk("BODY", Bytes({128, 255, 255, 1, 0, 0}))),
     {{BITMAP_INDEXED, std::string(16, 1) + '\0'}}},
    {"ham.iff",
     Iff(2, 1, 6, 0,
         Chunk("CAMG", Big(0x800, 4)) + Chunk("CMAP", Bytes({1, 2, 3})) +
             Chunk("BODY", Bytes({64, 0, 64, 0, 64, 0, 64, 0, 0, 0, 64, 0}))),
     {{BITMAP_RGB, Bytes({1, 2, 3, 255, 2, 3})}}},
    {"run-too-long.iff", Iff(8, 1, 1, 1, Chunk("BODY", Bytes({254, 1}))), {}},

    {"grey-10-bits.rla",
     Rla(2, 1, 0, 10, "", Record({254, 3, 2, 254, 255, 0})),
     {{BITMAP_RGB, Bytes({255, 255, 255, 128, 128, 128})}, {BITMAP_ALPHA, Bytes({0, 0})}}},
    {"floats.rla",
     Rla(1, 1, 1, 32, "", Record({0x40, 0, 0, 0}) + Record({0x3E, 0x80, 0, 0})),
     {{BITMAP_RGB, Bytes({255, 255, 255})}, {BITMAP_ALPHA, Bytes({191})}}},
    {"little-floats.rla",
     Rla(1, 1, 0, 32, "", Record({0, 0, 0x80, 0x3E})),
     {{BITMAP_RGB, Bytes({64, 64, 64})}, {BITMAP_ALPHA, Bytes({0})}}},
    {"channels.rla",
     Rla(1, 3, 1, 8, "Zed (IeZOL)",
         Record({5, 1}) + Record({0, 2}) + Record({0, 3}) + Record({0, 255}) + Record({0, 0xC0}) + Record({0, 0}) +
             Record({0, 0}) + Record({0, 0}) + Record({0, 1}) + Record({0, 2}) + Record({0, 3}) + Record({0, 4}) +
             Little(0, 4)),
     {{BITMAP_RGB, Bytes({1, 2, 3})},
      {BITMAP_ALPHA, Bytes({0})},
      {BITMAP_Z, Floats({2})},
      {BITMAP_OBJECT, Bytes({2, 1})},
      {BITMAP_OBJECT, Bytes({4, 3})}}},
    {"short-record.rla", Rla(3, 1, 0, 8, "", Record({1, 7}) + "more"), {}},

    {"runs.zor", Depths(4, 1, Little(4, 4) + Floats({5, -0.01f, 3, 7})), {{BITMAP_Z, Floats({5, 7, 7, 7})}}},
    {"run-too-long.zor", Depths(4, 1, Little(3, 4) + Floats({-0.01f, 5, 7})), {}},
    {"row-too-short.zor", Depths(4, 1, Little(1, 4) + Floats({1})), {}},

    {"masked.ico", Icon(kIconDib), {{BITMAP_RGBA, Bytes({1, 2, 3, 0, 4, 5, 6, 255})}}},
    {"animated.ani",
     "RIFF" + Little(0, 4) + "ACONanih" + Little(1, 4) + "x_LIST" + Little(0, 4) + "framicon" + Little(74, 4) +
         Icon(kIconDib),
     {{BITMAP_RGBA, Bytes({1, 2, 3, 0, 4, 5, 6, 255})}}},
};

}

TEST_F(ImageFileTest, OwnReadersGiveTheirLayersOrRefuse) {
    for (const Case& c : kCases) {
        SCOPED_TRACE(c.name);
        const Image image = Decode(c.name, c.file);
        EXPECT_EQ(result, c.layers.empty() ? IO_BAD_FORMAT : IO_SUCCESS);
        std::vector<std::pair<BitmapType, std::string>> layers;
        // A refused file adds nothing here, which equals its empty list in the table.
        for (unsigned i = 0; image && i < image->size(); i++)
            layers.emplace_back(image->GetLayerType(i), GetBytes(image->GetLayer(i)));
        EXPECT_EQ(layers, c.layers);
        // At least five bytes are missing from each beginning. Shorter cuts are not tried, since
        // some files end in filling, like the last three bytes of the icon's mask.
        for (size_t length = 0; image && length + 4 < c.file.size(); length += 3)
            EXPECT_FALSE(Decode(std::string("cut-") + c.name, c.file.substr(0, length))) << length;
    }
    // Reads the file that the loop left in the folder. The cut ones got names of their own and did
    // not replace it.
    EXPECT_TRUE(rlaIO::HasChannels(folder.File("channels.rla"), BITMAP_Z | BITMAP_OBJECT));
    EXPECT_FALSE(rlaIO::HasChannels(folder.File("channels.rla"), BITMAP_Z | BITMAP_MATERIAL));
}

TEST_F(ImageFileTest, HalfBriteDoublesThePalette) {
    // Six planes of two bytes. The bit in the last plane makes the value 32, which means colour 0
    // at half brightness: 100 becomes 50. The 96 bytes of palette are 32 colours, doubled to 64.
    const std::string body = std::string(10, '\0') + Bytes({0x80, 0});
    const Image image =
        Decode("a.iff", Iff(1, 1, 6, 0,
                            Chunk("CAMG", Big(0x80, 4)) + Chunk("CMAP", std::string(96, 100)) + Chunk("BODY", body)));
    ASSERT_TRUE(image);
    EXPECT_EQ(static_cast<indexedBitmap*>(image->GetLayer(0))->GetColorNbr(), 64);
    EXPECT_EQ(GetColor(*image, 0, 0), (rgbPixel{50, 50, 50}));
}

TEST_F(ImageFileTest, IffGivesBackWhatItWrote) {
    const Image source = MakeGradient(2100, 3);
    for (int x = 0; x < 1200; x++)
        static_cast<rgbPixel*>(source->GetLayer(0)->GetLine(1))[x].b = uint8_t(x * x / 7); // long literals
    for (const BitmapType type : {BITMAP_RGB, BITMAP_G8, BITMAP_INDEXED}) {
        CLayerBitmap image;
        image.AddLayer(source->GetLayer(0)->CopyAsType(type));
        C2DIo io("IFF "_4cc, kQuiet);
        ASSERT_TRUE(iffIO(io).Save(folder.File("a.iff"), image, 0));
        const std::string file = folder.Read("a.iff"), size = Big(2100, 2) + Big(3, 2);
        // The size stands twice, first for the picture and at the end for the page; 1, 1 is the
        // aspect of a pixel.
        const std::string header = size + Big(0, 4) + Bytes({type == BITMAP_RGB ? 24 : 8, 0, 1, 0, 0, 0, 1, 1}) + size;
        // The length in FORM leaves out the first 8 bytes of the file.
        EXPECT_TRUE(file.starts_with("FORM" + Big(uint32_t(file.size() - 8), 4) + "ILBM" + Chunk("BMHD", header)));
        const Image back = Read("a.iff");
        ASSERT_TRUE(back);
        EXPECT_EQ(back->GetLayerType(0), type);
        EXPECT_TRUE(GetBytes(back->GetLayer(0)->As<rgbBitmap>().Get()) ==
                    GetBytes(image.GetLayer(0)->As<rgbBitmap>().Get()));
    }
}

TEST_F(ImageFileTest, DepthsAreStoredInRuns) {
    CLayerBitmap image;
    image.AddLayer(new zBitmap(8, 1));
    Floats({1, 1, 2, 2, 2, -0.01f, NAN, 3}).copy(static_cast<char*>(image.GetLayer(0)->GetLine(0)), 32);
    ASSERT_TRUE(Save("a.zor", image));
    // A depth equal to the mark of a run would be read as one, so the nearest float towards zero
    // is stored in its place.
    const float beside = std::nextafter(-0.01f, 0.0f);
    // The pair of ones stays as it is, since a run takes three floats itself. The three twos
    // become one, and the row still has 8 floats.
    EXPECT_EQ(folder.Read("a.zor"), Depths(8, 1, Little(8, 4) + Floats({1, 1, -0.01f, 3, 2, beside, NAN, 3})));
    EXPECT_EQ(GetBytes(Read("a.zor")->GetLayer(0)), Floats({1, 1, 2, 2, 2, beside, NAN, 3}));
}

TEST_F(ImageFileTest, SoftimageDepthsTakeTheirSizeFromTheCaller) {
    // Has to come before StoreZPicOptions, so that settings kept under this folder do not touch
    // the user's own.
    setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
    const CString path = folder.Write("a.zpic", Floats({-1, -3, 2, 0}));
    EXPECT_FALSE(ReadPath(path));
    EXPECT_FALSE(ReadPath(path, 0, 0, {3, 2})); // ends inside a row
    // Four floats are two rows of 2, more than the caller asks for. Too few whole rows are
    // accepted below.
    EXPECT_FALSE(ReadPath(path, 0, 0, {2, 1}));

    StoreZPicOptions(ZPIC_LITTLE_ENDIAN | ZPIC_CONVERT | ZPIC_DELETE);
    const Image image = ReadPath(path, 0, 0, {2, 3});
    StoreZPicOptions(ZPIC_LITTLE_ENDIAN);
    ASSERT_TRUE(image);
    // Negative depths count as background and get the greatest distance found, here 3 from the -3,
    // and so does the third row, for which the file has no data. All depths are moved by 0.01.
    const float farthest = 3 + 0.01f;
    EXPECT_EQ(GetBytes(image->GetLayer(0)), Floats({farthest, farthest, 2 + 0.01f, 0.01f, farthest, farthest}));
    EXPECT_FALSE(exists(folder.Path() / "a.zpic"));
    // Converting wrote the same depths beside the source, which was then deleted.
    EXPECT_EQ(GetBytes(Read("a.zor")->GetLayer(0)), GetBytes(image->GetLayer(0)));
}
