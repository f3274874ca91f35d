/*
 * Tests operations that move, crop, turn and resize pictures, across many storage types. The first
 * test follows single pixels and demands identical bytes, and the second checks the resulting size
 * or an unchanged one after a refusal. The others look at fill colors and at values that
 * resampling could spoil. Several tests repeat their cases on a copy held as BITMAP_MAGICK, so
 * both ways of storing a picture must agree.
 */
#include "../pixels/TestBitmaps.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"

#include <climits>

TEST(Geometry, MovesThePixelsOfEveryStorageBitForBit) {
    // Marks a result pixel that has no source; its value is not compared.
    constexpr int kFill = -1;
    const struct {
        const char* name;
        bool (*move)(Bitmap&);
        int width;
        // Entry i names the source pixel of result pixel i, and the height follows from the count
        // divided by the width. Roll by -4 on a width of 3 equals 2 to the right: the lower row 3
        // 4 5 moves to the top as 4 5 3.
        std::vector<int> origins; // among 0 1 2 over 3 4 5
    } cases[] = {
        {"mirror", [](Bitmap& b) { return b.Reverse(true, false); }, 3, {2, 1, 0, 5, 4, 3}},
        {"flip", [](Bitmap& b) { return b.Reverse(false, true); }, 3, {3, 4, 5, 0, 1, 2}},
        {"roll", [](Bitmap& b) { return b.Roll(-4, 1); }, 3, {4, 5, 3, 1, 2, 0}},
        {"right", [](Bitmap& b) { return b.Rotate(450, 0, true, true); }, 2, {3, 0, 4, 1, 5, 2}},
        {"left", [](Bitmap& b) { return b.Rotate(-90, 0, false, false); }, 2, {2, 5, 1, 4, 0, 3}},
        {"half", [](Bitmap& b) { return b.Rotate(180, 0, false, false); }, 3, {5, 4, 3, 2, 1, 0}},
        {"crop twice",
         [](Bitmap& b) {
             // The first rectangle is given backwards and keeps columns 1 and 2, that is 1 2 over
             // 4 5. The second keeps the right column of that result, 2 and 5.
             return b.Crop({3, 2, 1, 0}, 0) && b.Crop({1, 0, 2, 2}, 0);
         },
         1,
         {2, 5}},
        {"pushed in",
         [](Bitmap& b) {
             // The rectangle lies partly outside. It keeps its size of 2 by 1 and is shifted to
             // start at column 1, row 0.
             return b.Crop({2, -1, 4, 0}, CROP_KEEP_SIZE);
         },
         2,
         {1, 2}},
        {"point",
         [](Bitmap& b) {
             // An empty rectangle still yields the one pixel at its corner.
             return b.Crop({1, 1, 1, 1}, 0);
         },
         1,
         {4}},
        {"canvas", [](Bitmap& b) { return b.ModifySize(4, 1, CANVAS_RIGHT | CANVAS_BOTTOM, 0); }, 4, {kFill, 3, 4, 5}},
        {"zoom", [](Bitmap& b) { return b.FastZoom(6, 1, false); }, 6, {3, 3, 4, 4, 5, 5}},
    };
    for (const auto type : {BITMAP_RGB, BITMAP_GA, BITMAP_INDEXED, BITMAP_CMYK, BITMAP_G16, BITMAP_UV, BITMAP_Z})
        for (const bool held : {false, true})
            for (const auto& c : cases) {
                if (held && type & (BITMAP_G16 | BITMAP_UV | BITMAP_Z)) continue;
                auto bitmap = MakePattern(type, 3, 2);
                const Bytes before = BytesOf(*bitmap);
                if (held) bitmap = CRef(bitmap->CopyAsType(BITMAP_MAGICK));
                // Both checks must end the test on failure, since the comparison below indexes the
                // result by the expected size.
                ASSERT_TRUE(c.move(*bitmap)) << c.name;
                ASSERT_EQ(SizeOf(*bitmap), CSize(c.width, int(c.origins.size()) / c.width)) << c.name;
                const Bytes after = BytesOf(*CRef(bitmap->CopyAsType(type)));
                // The pattern has 6 pixels, so this is the number of bytes in one.
                const size_t size = before.size() / 6;
                for (size_t i = 0; i < c.origins.size(); i++)
                    EXPECT_TRUE(c.origins[i] == kFill ||
                                !std::memcmp(&after[i * size], &before[c.origins[i] * size], size))
                        << c.name << ", type " << type << ", held " << held << ", pixel " << i;
            }
}

TEST(Geometry, ReachesTheSizeAskedForOrChangesNothing) {
    // Stands for a refusal in the table, so no case can ask for this size as a result.
    constexpr CSize kRefused;
    const struct {
        bool (*change)(Bitmap&);
        // Starting from 40 by 20. A width of 0 is worked out from the height when proportions are
        // kept, 40 * 10 / 20 = 20; Resize refuses it otherwise, and Scale refuses it even then.
        // Scale to 1 by 9 would give half a pixel of height, which is raised to 1.
        CSize size;
    } cases[] = {
        {[](Bitmap& b) { return b.Resize(0, 10, true); }, {20, 10}},
        {[](Bitmap& b) { return b.Resize(0, 10, false); }, kRefused},
        {[](Bitmap& b) { return b.Resize(40, 20, true); }, {40, 20}},
        {[](Bitmap& b) { return b.Resize(100, 100, true); }, {100, 50}},
        {[](Bitmap& b) { return b.Scale(0, 10, true); }, kRefused},
        {[](Bitmap& b) { return b.Scale(1, 9, true); }, {1, 1}},
        {[](Bitmap& b) { return b.LiquidResize(30, 20, 1, 0, false); }, {30, 20}},
        {[](Bitmap& b) { return b.Scale(1, 20, false) && b.LiquidResize(30, 9, 1, 0, false); }, {30, 9}},
        {[](Bitmap& b) { return b.Scale(40, 1, false) && b.LiquidResize(30, 9, 1, 0, false); }, {30, 9}},
        {[](Bitmap& b) {
             return b.Crop({-5, -5, 10, 10}, 0);
         },
         kRefused},
        {[](Bitmap& b) {
             // The same rectangle is shifted to 0, 0 instead of being refused, and keeps its 15 by
             // 15.
             return b.Crop({-5, -5, 10, 10}, CROP_KEEP_SIZE);
         },
         {15, 15}},
        {[](Bitmap& b) {
             // Right minus left does not fit an int here, so the size cannot simply be subtracted.
             // The whole picture is expected.
             return b.Crop({INT_MIN, INT_MIN, INT_MAX, INT_MAX}, 0);
         },
         {40, 20}},
        {[](Bitmap& b) { return b.ModifySize(-1, 5, 0, 0); }, kRefused},
        {[](Bitmap& b) { return b.Rotate(45, 0, true, false); }, {40, 20}},
        {[](Bitmap& b) { return b.Rotate(80, 0, true, true); }, {20, 40}},
        {[](Bitmap& b) { return b.Rotate(NAN, 0, false, false); }, kRefused},
    };
    for (const auto type : {BITMAP_RGBA, BITMAP_MAGICK, BITMAP_Z})
        for (const auto& c : cases) {
            const auto bitmap = MakePattern(type, 40, 20);
            // The number printed on failure is the position of the case in the table.
            EXPECT_EQ(c.change(*bitmap), c.size != kRefused) << &c - cases;
            EXPECT_EQ(SizeOf(*bitmap), c.size == kRefused ? CSize(40, 20) : c.size) << &c - cases;
        }
}

TEST(Geometry, FillsTheCanvasInEachStorage) {
    // Red turned to gray is 0.299 * 255, about 76.
    constexpr rgbaPixel kRed{255, 0, 0, 0}, kGray{76, 76, 76, 0};
    for (const auto type : {BITMAP_RGB, BITMAP_RGBA, BITMAP_CMYK, BITMAP_INDEXED, BITMAP_G8, BITMAP_G16})
        for (const bool held : {false, true}) {
            auto bitmap = MakePattern(type, 4, 4);
            if (held) bitmap = CRef(bitmap->CopyAsType(BITMAP_MAGICK));
            const rgbaPixel corner = ColorAt(*bitmap, 0, 0);
            ASSERT_TRUE(bitmap->CenterBitmap(10, 8, 0xFF));
            // The 4 by 4 picture starts at column (10 - 4) / 2 = 3 and row (8 - 4) / 2 = 2. Column
            // 2 is thus the last filled one, and column 3 holds the old corner.
            EXPECT_EQ(ColorAt(*bitmap, 2, 2), type & (BITMAP_G8 | BITMAP_G16) ? kGray : kRed) << type;
            EXPECT_EQ(ColorAt(*bitmap, 3, 2), corner) << type;
        }

    const CRef palette(MakeBitmap<rgbBitmap>(2, {{0, 0, 0}, {200, 0, 0}})->CopyAsType(BITMAP_INDEXED));
    // The held copy is made before the loop starts, so changing it does not touch the palette
    // bitmap used in the second round.
    for (const auto& bitmap : {CRef(palette->CopyAsType(BITMAP_MAGICK)), palette}) {
        ASSERT_TRUE(bitmap->ModifySize(3, 1, CANVAS_LEFT, 0xFF));
        // The palette has just 0 and 200 as reds, so a fill of 255 takes the entry 200.
        EXPECT_EQ(ColorAt(*bitmap, 2, 0), (rgbaPixel{200, 0, 0, 0})) << "the nearest entry";
    }
}

TEST(Geometry, ResamplingKeepsHiddenColorsDeepGraysAndDepths) {
    // Transparency 255 hides these pixels completely. Weighing colors by opacity while resampling
    // would lose them.
    const auto hidden = MakeUniform<rgbaBitmap>(8, 8, {200, 100, 50, 255});
    ASSERT_TRUE(hidden->Resize(3, 3, false));
    EXPECT_EQ(ColorAt(*hidden, 1, 1), (rgbaPixel{200, 100, 50, 255}));

    // Both bytes differ, so a detour through 8 bits would be noticed.
    const auto deep = MakeUniform<g16Bitmap>(8, 8, {0x1234});
    ASSERT_TRUE(deep->Resize(3, 3, false));
    EXPECT_EQ(deep->GetLine(1)[1].g, 0x1234);

    const auto depths = MakeBitmap<zBitmap>(2, {{1.5f}, {1e6f}});
    ASSERT_TRUE(depths->Resize(20, 20, false) && depths->Rotate(80, 0, true, false));
    // The near half was on the left and turns to the top. Exact values show that depths are picked
    // and not averaged, as a mean of near and far would be a depth found in neither.
    EXPECT_EQ(depths->GetPixelDepth(10, 5), 1.5f);
    EXPECT_EQ(depths->GetPixelDepth(10, 15), 1e6f);
}
