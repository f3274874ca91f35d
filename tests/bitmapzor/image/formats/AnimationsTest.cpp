#include "bitmapzor/image/io/ImageOptions.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

void AddFrames(CFrameBitmap& frames, int count, int width, int height) {
    for (int i = 0; i < count; i++) frames.AddTailFrame(MakeGradient(width, height, uint8_t(20 * i)).release());
}

}

TEST_F(ImageFileTest, MoviesGiveTheirFramesBackInAnyOrder) {
    const struct {
        const char* name;
        uint32_t compressor;
        int bits, tolerance;
    } cases[] = {{"full frames", 0, 24, 0},
                 {"palettes", 0, 8, 12},
                 {"Motion JPEG", "MJPG"_4cc, 24, 8},
                 {"Cinepak", "cvid"_4cc, 24, 9},
                 {"Video 1", "msvc"_4cc, 24, 16}};
    CFrameBitmap frames;
    AddFrames(frames, 9, 36, 32);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        CCustomData options;
        options.SetInt(OPTION_WIDTH, 36);
        options.SetInt(OPTION_HEIGHT, 32);
        options.SetInt(OPTION_BITS, c.bits);
        options.SetULong(OPTION_COMPRESSOR, c.compressor);
        options.SetLong(OPTION_KEY_FRAMES, 4);
        ASSERT_TRUE(Save("a.avi", frames, options)) << resultText;

        C2DIo io(CFileNameSpec(folder.File("a.avi"), 0), FILE_PARSER_LOADING | kQuiet);
        ASSERT_EQ(io.PrepareReading(), IO_BITMAP_READY);
        for (const int index : {6, 7, 0, 8, 3, 3}) {
            const Image image(io.Read(index));
            ASSERT_TRUE(image) << index;
            EXPECT_EQ(image->GetFileFrameNbr(), 9u);
            EXPECT_EQ(image->GetLayerType(0), c.bits == 8 ? BITMAP_INDEXED : BITMAP_RGB);
            EXPECT_LE(CompareBitmap(image->GetLayer(0), frames.GetFrame(index)->GetLayer(0)), c.tolerance) << index;
        }
        EXPECT_FALSE(io.Read(9));
    }
}

TEST_F(ImageFileTest, MovieFramesAreCroppedOrCentredAndAFailureKeepsTheOldFile) {
    CFrameBitmap frames;
    AddFrames(frames, 2, 40, 10);
    CCustomData options;
    options.SetInt(OPTION_WIDTH, 21);
    options.SetInt(OPTION_HEIGHT, 20);
    options.SetUInt(OPTION_KEEP_SIZE, 1);
    options.SetULong(OPTION_BACKGROUND, 0x030201);
    ASSERT_TRUE(Save("a.avi", frames, options));
    const Image image = Read("a.avi");
    ASSERT_TRUE(image);
    EXPECT_EQ(GetColor(*image, 0, 4), (rgbPixel{1, 2, 3}));
    EXPECT_EQ(GetColor(*image, 0, 5), GetColor(*frames.GetFrame(0), 9, 0));

    const std::string whole = folder.Read("a.avi");
    frames.AddTailFrame(new CLayerBitmap); // nothing to show
    EXPECT_FALSE(Save("a.avi", frames, options));
    EXPECT_EQ(result, IO_WRONG_OPTIONS);
    EXPECT_TRUE(folder.Read("a.avi") == whole);
    EXPECT_FALSE(Decode("list.avi", "#EXTM3U\n#EXTINF:1,\na.avi\n"));
    EXPECT_EQ(result, IO_BAD_FORMAT);
}

TEST_F(ImageFileTest, AnimatedGifsGetOneSizeAndKeepTimingAndTransparency) {
    CFrameBitmap frames;
    AddFrames(frames, 3, 64, 32);
    EXPECT_FALSE(Save("a.gif", frames)); // no size is set
    for (CLayerBitmap* frame : frames) {
        frame->GetCustomData().SetUInt(ATTRIBUTE_ANIMATION_DELAY, 7);
        frame->GetCustomData().SetUInt(ATTRIBUTE_ANIMATION_ITERATION, 5);
        frame->GetCustomData().SetUInt(ATTRIBUTE_GIF_DISPOSAL, 2); // else the frame before shows through
    }
    CTagValue key;
    key.SetColor(0xFF00FF);
    frames.GetFrame(1)->SetImageAttribute(ATTRIBUTE_BACKGROUND_COLOR, key);
    frames.GetFrame(1)->GetCustomData().SetUInt(ATTRIBUTE_ALPHA, kGifTransparent);
    CCustomData options;
    options.SetUInt(OPTION_WIDTH, 32);
    options.SetUInt(OPTION_HEIGHT, 32);
    options.SetULong(OPTION_BACKGROUND, 0xFF00FF);
    ASSERT_TRUE(Save("a.gif", frames, options)) << resultText;
    EXPECT_EQ(frames.GetFrame(0)->GetWidth(), 64);

    const Image image = Read("a.gif", 1);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetFileFrameNbr(), 3u);
    EXPECT_EQ(image->GetWidth(), 32);
    EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_DELAY, 0), 7u);
    EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_ITERATION, 0), 5u);
    ASSERT_TRUE(image->GetTransparency());
    EXPECT_EQ(GetBytes(image->GetTransparency()->As<alphaBitmap>().Get()),
              std::string(8 * 32, '\xFF') + std::string(16 * 32, '\0') + std::string(8 * 32, '\xFF'));
}

TEST_F(ImageFileTest, ASingleGifTakesTransparencyFromAlphaAndItsCanvasFromItsSize) {
    CLayerBitmap image;
    auto* colors = new rgbaBitmap(2, 1);
    colors->GetLine(0)[0] = {90, 90, 90, 40}; // nearly opaque
    colors->GetLine(0)[1] = {9, 9, 9, 255};
    image.AddLayer(colors);
    for (const uint32_t code : {ATTRIBUTE_PAGE_X, ATTRIBUTE_PAGE_Y}) image.GetCustomData().SetUInt(code, 0);
    for (const uint32_t code : {ATTRIBUTE_PAGE_WIDTH, ATTRIBUTE_PAGE_HEIGHT}) image.GetCustomData().SetUInt(code, 500);
    ASSERT_TRUE(Save("a.gif", image));
    EXPECT_EQ(folder.Read("a.gif").substr(6, 4), Bytes({2, 0, 1, 0}));
    EXPECT_EQ(GetBytes(Read("a.gif")->GetLayerByType(BITMAP_ALPHA)), Bytes({0, 255}));
}
