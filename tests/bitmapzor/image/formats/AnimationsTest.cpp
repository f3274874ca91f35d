/*
 * Writes movies and GIFs, reads frames back and compares pixels, timing, comments and transparency
 * with what went in. AddFrames makes frames that differ in blue, so a wrong frame shows as a wrong
 * colour. Where frames are read in mixed order, one C2DIo stays open over all reads, so what it
 * keeps from one read affects the next. The last test builds its GIF by hand to control how each
 * frame is disposed of, and reads it under a memory limit.
 */
#include "bitmapzor/image/io/ImageOptions.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"
#include "tests/bitmapzor/image/magick/MagickLimits.h"

namespace {

void AddFrames(CFrameBitmap& frames, int count, int width, int height) {
    // The list takes over each frame, hence the release. Blue goes up by 20, which fits a byte for
    // up to 13 frames.
    for (int i = 0; i < count; i++) frames.AddTailFrame(MakeGradient(width, height, uint8_t(20 * i)).release());
}

}

TEST_F(ImageFileTest, MoviesGiveTheirFramesBackInAnyOrder) {
    const struct {
        const char* name;
        uint32_t compressor;
        // The tolerance is the largest colour difference allowed: 0 where pixels are stored as
        // they are, more where a palette or a lossy codec changes them.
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
        // With key frames 4 apart, a frame between them may build on earlier ones. So 6 starts in
        // the middle of a group, 7 goes on from there, 0 goes back, 8 jumps ahead, and the second
        // 3 asks for the frame just read.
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
    // Frames of 40 by 10 in a movie of 21 by 20 lose (40 - 21) / 2 = 9 columns on the left and get
    // (20 - 10) / 2 = 5 rows of background on top. The background has red in its lowest byte, so
    // 0x030201 is {1, 2, 3}.
    EXPECT_EQ(GetColor(*image, 0, 4), (rgbPixel{1, 2, 3}));
    EXPECT_EQ(GetColor(*image, 0, 5), GetColor(*frames.GetFrame(0), 9, 0));

    // Kept to show that a save that fails leaves the good file of the same name untouched.
    const std::string whole = folder.Read("a.avi");
    frames.AddTailFrame(new CLayerBitmap); // nothing to show
    EXPECT_FALSE(Save("a.avi", frames, options));
    EXPECT_EQ(result, IO_WRONG_OPTIONS);
    EXPECT_TRUE(folder.Read("a.avi") == whole);
    // A playlist under the name of a movie is refused, even though a.avi, which it names, is there
    // and can be read.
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
    // The bars that fill up the new size take this colour, which is also the transparent one of
    // frame 1, so they become transparent there.
    options.SetULong(OPTION_BACKGROUND, 0xFF00FF);
    ASSERT_TRUE(Save("a.gif", frames, options)) << resultText;
    // Fitting the frames to the size of the file must not change the caller's own.
    EXPECT_EQ(frames.GetFrame(0)->GetWidth(), 64);

    const Image image = Read("a.gif", 1);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetFileFrameNbr(), 3u);
    EXPECT_EQ(image->GetWidth(), 32);
    EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_DELAY, 0), 7u);
    EXPECT_EQ(GetUIntOr(image->GetCustomData(), ATTRIBUTE_ANIMATION_ITERATION, 0), 5u);
    ASSERT_TRUE(image->GetTransparency());
    // 64 by 32 shrinks to 32 by 16, which leaves (32 - 16) / 2 = 8 transparent rows above and
    // below.
    EXPECT_EQ(GetBytes(image->GetTransparency()->As<alphaBitmap>().Get()),
              std::string(8 * 32, '\xFF') + std::string(16 * 32, '\0') + std::string(8 * 32, '\xFF'));
}

TEST_F(ImageFileTest, ASingleGifTakesTransparencyFromAlphaAndItsCanvasFromItsSize) {
    CLayerBitmap image;
    auto* colors = new rgbaBitmap(2, 1);
    // Alpha counts transparency, and a GIF pixel is either opaque or not: 40 is read back as 0 and
    // 255 stays 255.
    colors->GetLine(0)[0] = {90, 90, 90, 40}; // nearly opaque
    colors->GetLine(0)[1] = {9, 9, 9, 255};
    image.AddLayer(colors);
    for (const auto& [place, size] : {std::pair(0, 500), std::pair(48, 2)}) { // the second, on paper, is a TIFF's
        for (const uint32_t code : {ATTRIBUTE_PAGE_X, ATTRIBUTE_PAGE_Y})
            image.GetCustomData().SetUInt(code, uint32_t(place));
        for (const uint32_t code : {ATTRIBUTE_PAGE_WIDTH, ATTRIBUTE_PAGE_HEIGHT})
            image.GetCustomData().SetUInt(code, uint32_t(size));
        ASSERT_TRUE(Save("a.gif", image));
        // Bytes 6 to 9 hold the width and height of the canvas, low byte first: 2 by 1, the
        // picture's own size, whatever page the attributes claim.
        EXPECT_EQ(folder.Read("a.gif").substr(6, 4), Bytes({2, 0, 1, 0})) << place;
    }
    EXPECT_EQ(GetBytes(Read("a.gif")->GetLayerByType(BITMAP_ALPHA)), Bytes({0, 255}));
}

/// Each frame changes a column; some do so only for their own time. The first and every fifth one have a comment.
TEST_F(ImageFileTest, LongAnimationsNeedRoomForOneFrame) {
    constexpr int kSide = 100, kCount = 40;
    const auto makeFrame = [](int x, int width, int color, int disposal) {
        std::string codes; // of three bits, with the palette cleared before each pair
        uint64_t bits = 0;
        int used = 0;
        const auto put = [&](unsigned code) {
            // Codes fill each byte from its lowest bit. Full bytes leave at once, and what remains
            // goes out after the end code 5.
            bits |= uint64_t(code) << used;
            for (used += 3; used >= 8; used -= 8, bits >>= 8) codes += char(bits);
        };
        for (int i = 0; i < width * kSide; i++) {
            // Code 4 clears the table. Two colours after each clear add too little to it to need
            // wider codes, so three bits stay enough for the whole frame.
            if (i % 2 == 0) put(4);
            put(unsigned(color));
        }
        put(5);
        codes += char(bits);
        std::string blocks;
        // The data goes in blocks of at most 255 bytes, each with its length in front; the zero
        // byte added at the end closes the series.
        for (size_t at = 0; at < codes.size(); at += 255)
            blocks += char(std::min<size_t>(255, codes.size() - at)) + codes.substr(at, 255);
        return Bytes({'!', 0xF9, 4, disposal << 2, 3, 0, 0, 0, ','}) + Little(uint32_t(x), 2) + Little(0, 2) +
               Little(uint32_t(width), 2) + Little(kSide, 2) + Bytes({0, 2}) + blocks + '\0';
    };
    std::string file = "GIF89a" + Little(kSide, 2) + Little(kSide, 2) + Bytes({0x81, 0, 0}) +
                       Bytes({0, 0, 0, 90, 0, 0, 0, 90, 0, 0, 0, 90});
    for (int i = 0; i < kCount; i++) {
        if (i % 5 == 0) file += Bytes({'!', 0xFE, 1, 'A' + i, 0});
        // 1 leaves the frame in place, 2 clears its area to the background, and 3 brings back what
        // was there before it.
        const int disposal = i == 0 || i % 4 != 0 ? 1 : i % 8 == 0 ? 3 : 2; // every fourth goes again
        file += i == 0 ? makeFrame(0, kSide, 0, disposal) : makeFrame(i, 1, i % 3 + 1, disposal);
    }
    folder.Write("long.gif", file + ';');

    // At eight bytes a pixel this is ten frames' worth, a quarter of the 40 in the file, so
    // holding them all at once is no way to read it.
    const CMagickLimits limits(kSide * kSide * 10 * 8);
    for (const unsigned flags : {0u, unsigned(FILE_PARSER_PLAYING)}) {
        C2DIo io(CFileNameSpec(folder.File("long.gif"), 0), FILE_PARSER_LOADING | kQuiet | flags);
        ASSERT_EQ(io.PrepareReading(), IO_BITMAP_READY);
        // Asking for 8 after 39 makes the reader go back and build the picture again from earlier
        // frames.
        for (const int index : {0, 1, 4, 5, 39, 8, 9}) {
            const Image frame(io.Read(index));
            ASSERT_TRUE(frame) << index << ToUtf8(io.GetIoErrorTxt());
            EXPECT_EQ(frame->GetFileFrameNbr(), unsigned(kCount));
            CString comment;
            frame->GetCustomData().GetString(ATTRIBUTE_COMMENT, comment);
            // A frame without a comment gives an empty text and does not inherit the one before.
            EXPECT_EQ(ToUtf8(comment), index % 5 == 0 ? std::string(1, char('A' + index)) : "") << index;
            const auto colors = frame->GetLayer(0)->As<rgbBitmap>();
            constexpr rgbPixel kColors[] = {{0, 0, 0}, {90, 0, 0}, {0, 90, 0}, {0, 0, 90}};
            for (int x = 0; x < kSide; x++) {
                // At frame 5, columns 1, 2, 3 and 5 are coloured, while 4 is black again because
                // it lasted only for its own frame. Column 5 has colour 5 % 3 + 1 = 3, blue.
                const bool isSeen = x > 0 && x <= index && (x % 4 != 0 || x == index);
                EXPECT_EQ(colors->GetLine(50)[x], kColors[isSeen ? x % 3 + 1 : 0]) << index << ' ' << x;
            }
        }
    }
}
