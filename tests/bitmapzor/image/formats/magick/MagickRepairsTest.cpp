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
