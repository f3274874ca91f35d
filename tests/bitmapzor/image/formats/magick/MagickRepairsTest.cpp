#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

class MagickRepairsTest : public ImageFileTest {
protected:
    /// Each may fail, but must return.
    void DecodeBeginnings(const std::string& name, const std::string& file) {
        const size_t step = file.size() / 100 + 1;
        for (size_t length = step; length < file.size(); length += step) Decode(name, file.substr(0, length));
    }
};

}

TEST_F(MagickRepairsTest, GreysOfTargaFilesKeepTheirAlpha) {
    const auto makeFile = [](int kind, int fromTheTop, const std::string& pixels) {
        return Bytes({4, 0, kind, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 2, 0, 16, 8 | fromTheTop}) + "name" + pixels;
    };
    const std::string first = Bytes({10, 255, 10, 255, 200, 100}), second = Bytes({0, 0, 255, 255, 7, 1});
    const std::string files[] = {
        makeFile(3, 0x20, first + second), makeFile(3, 0, second + first),
        makeFile(11, 0x20, Bytes({0x81, 10, 255, 3, 200, 100}) + second), // runs may go on in the next row
        makeFile(11, 0, Bytes({2}) + second + Bytes({0x81, 10, 255, 0, 200, 100}))};
    for (const std::string& file : files) {
        const Image image = Decode("a.tga", file);
        ASSERT_TRUE(image) << &file - files << resultText;
        ASSERT_EQ(image->GetLayerType(0), BITMAP_GA) << &file - files;
        EXPECT_EQ(GetBytes(image->GetLayer(0)->As<g8Bitmap>().Get()), Bytes({10, 10, 200, 0, 255, 7})) << &file - files;
        EXPECT_EQ(GetBytes(image->GetTransparency()->As<alphaBitmap>().Get()), Bytes({0, 0, 155, 255, 0, 254}))
            << &file - files;
    }
    DecodeBeginnings("a.tga", files[2]);
}

TEST_F(MagickRepairsTest, SunRastersMeanTheSameInRuns) {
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
    const std::string files[] = {makeFile(24, 1, "", row + row),
                                 makeFile(24, 2, "", rowInRuns + rowInRuns),
                                 makeFile(24, 3, "", turned + turned),
                                 makeFile(32, 1, "", spaced + spaced),
                                 makeFile(32, 2, "", spacedInRuns + spacedInRuns),
                                 makeFile(8, 2, colors, Bytes({0, 1, 2, 0, 0, 1, 2, 0}))};
    for (const std::string& file : files) {
        const Image image = Decode("a.ras", file);
        ASSERT_TRUE(image) << &file - files << resultText;
        EXPECT_FALSE(image->GetTransparency()) << &file - files;
        for (int y = 0; y < 2; y++) {
            const auto pixels = image->GetLayer(0)->As<rgbBitmap>();
            EXPECT_EQ(pixels->GetLine(y)[0], (rgbPixel{255, 0, 0})) << &file - files;
            EXPECT_EQ(pixels->GetLine(y)[1], (rgbPixel{0, 255, 0})) << &file - files;
            EXPECT_EQ(pixels->GetLine(y)[2], (rgbPixel{0, 0, 128})) << &file - files;
        }
    }
    for (const int type : {1, 2}) { // of two colours, the second is that of the bits that are set
        const Image image = Decode("a.ras", makeFile(1, type, Bytes({255, 0, 0, 0, 0, 255}), Bytes({64, 0, 64, 0})));
        ASSERT_TRUE(image) << type << resultText;
        const auto pixels = image->GetLayer(0)->As<rgbBitmap>();
        EXPECT_EQ(pixels->GetLine(1)[0], (rgbPixel{255, 0, 0})) << type;
        EXPECT_EQ(pixels->GetLine(1)[1], (rgbPixel{0, 0, 255})) << type;
    }
    DecodeBeginnings("a.ras", files[4]);
}
