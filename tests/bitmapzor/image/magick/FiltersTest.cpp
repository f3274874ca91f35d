/*
 * Tests the picture filters, the larger effects and the progress reports that can stop them. One
 * table runs every listed filter over three storages, first stopped and then freely, to see that a
 * stop leaves the pixels alone. A second table checks exact results on uniform pictures. The last
 * test covers the stack of progress handlers, on which the other tests rely to interrupt a filter.
 */
#include "../pixels/TestBitmaps.h"
#include "bitmapzor/image/magick/MagickProgress.h"

#include <thread>

namespace {

// The settings must alter the test pattern visibly, because the test demands different bytes
// afterwards. A new row with neutral settings, such as a turn by 0, would fail.
const struct {
    const char* name;
    bool (*apply)(Bitmap&);
} kFilters[] = {
    {"noise", [](Bitmap& b) { return b.AddNoise(NoiseType::Gaussian); }},
    {"blur", [](Bitmap& b) { return b.Blur(0, 2); }},
    {"charcoal", [](Bitmap& b) { return b.Charcoal(0, 1); }},
    {"contrast", [](Bitmap& b) { return b.Contrast(1); }},
    {"despeckle", [](Bitmap& b) { return b.Despeckle(); }},
    {"edge", [](Bitmap& b) { return b.Edge(1); }},
    {"emboss", [](Bitmap& b) { return b.Emboss(0, 1); }},
    {"enhance", [](Bitmap& b) { return b.Enhance(); }},
    {"equalize", [](Bitmap& b) { return b.Equalize(); }},
    {"gaussian", [](Bitmap& b) { return b.GaussianBlur(0, 2); }},
    {"implode", [](Bitmap& b) { return b.Implode(0.5); }},
    {"median", [](Bitmap& b) { return b.MedianFilter(1); }},
    {"modulate", [](Bitmap& b) { return b.Modulate(120, 100, 0); }},
    {"normalize", [](Bitmap& b) { return b.Normalize(); }},
    {"oil", [](Bitmap& b) { return b.OilPaint(2); }},
    {"polaroid", [](Bitmap& b) { return b.Polaroid(L"", 5, 0, 0xFFFFFF, false); }},
    {"raise", [](Bitmap& b) { return b.Raise(true); }},
    {"reduce noise", [](Bitmap& b) { return b.ReduceNoise(1); }},
    {"resize", [](Bitmap& b) { return b.Resize(9, 9, false); }},
    {"roll", [](Bitmap& b) { return b.Roll(1, 1); }},
    {"rotate", [](Bitmap& b) { return b.Rotate(10, 0, true, false); }},
    {"segment", [](Bitmap& b) { return b.Segment(1, 1.5); }},
    {"sepia", [](Bitmap& b) { return b.Sepia(200); }},
    {"shade", [](Bitmap& b) { return b.Shade(30, 30, true); }},
    {"shadow",
     [](Bitmap& b) {
         return b.Shadow(60, 2, {2, 2}, 0, 0xFFFFFF, false);
     }},
    {"sharpen", [](Bitmap& b) { return b.Sharpen(0, 1); }},
    {"sketch", [](Bitmap& b) { return b.Sketch(0, 2, 45); }},
    {"spread", [](Bitmap& b) { return b.Spread(3); }},
    {"stereo", [](Bitmap& b) { return b.Stereo(nullptr); }},
    {"swirl", [](Bitmap& b) { return b.Swirl(90); }},
    {"unsharp", [](Bitmap& b) { return b.UnsharpMask(0, 1, 200, 1); }},
    {"wave", [](Bitmap& b) { return b.Wave(2, 10, 0); }},
};

// Refusing the first report ends the operation at once.
bool Stop(const char*, int64_t, uint64_t, void*) { return false; }

}

TEST(Filters, ChangeThePictureUnlessStoppedAndNeverItsCopies) {
    setenv("MAGICK_THREAD_LIMIT", "1", true); // on a busy machine, threads wait far longer than these pictures take
    for (const auto type : {BITMAP_RGB, BITMAP_GA, BITMAP_MAGICK})
        for (const auto& filter : kFilters) {
            const auto original = MakePattern(type);
            const Bytes before = BytesOf(*original);
            // The original stays alive beside the copy, so pixels shared between the two and
            // written by a filter would show up in the last comparison with it.
            const CRef bitmap(original->Copy());
            {
                // The handler lasts for this block, and the same bitmap is then filtered without
                // it.
                const CMagickHandlerScope stop(Stop);
                EXPECT_FALSE(filter.apply(*bitmap)) << filter.name;
            }
            EXPECT_TRUE(BytesOf(*bitmap) == before) << filter.name;

            EXPECT_TRUE(filter.apply(*bitmap)) << filter.name;
            EXPECT_EQ(bitmap->GetType(), type);
            EXPECT_FALSE(BytesOf(*bitmap) == before) << filter.name << ", type " << type;
            EXPECT_TRUE(BytesOf(*original) == before) << filter.name;
            // A bitmap without pixels must be refused by each filter in the table.
            EXPECT_FALSE(filter.apply(*CRef(Bitmap::CreateBitmap(type, 0, 0)))) << filter.name;
        }
}

TEST(Filters, CountInLevelsOfAByte) {
    // Levels run from 0 to 255 whatever the filter uses inside. A threshold of 300 must not wrap
    // to 44, which would turn 200 white. Solarize(128) leaves 100 and makes 200 into 255 - 200 =
    // 55. Gamma 2 lifts 64 to 255 * sqrt(64 / 255), about 128, and gamma 0.5 lowers it to 16.
    const struct {
        const char* name;
        bool (*apply)(Bitmap&);
        // The last value is transparency, with 0 opaque. Colorize therefore weighs red by (255 -
        // 51) / 255 = 0.8, giving 204. Scaled matte is cut to a whole number, 101 * 1.5 = 151, and
        // capped at 255.
        rgbaPixel from, to;
    } cases[] = {
        {"at the threshold", [](Bitmap& b) { return b.Threshold(100.7); }, {100, 100, 100, 0}, {0, 0, 0, 0}},
        {"above it", [](Bitmap& b) { return b.Threshold(100.7); }, {101, 101, 101, 0}, {255, 255, 255, 0}},
        {"too high", [](Bitmap& b) { return b.Threshold(300); }, {200, 200, 200, 0}, {0, 0, 0, 0}},
        {"solarize", [](Bitmap& b) { return b.Solarize(128); }, {100, 200, 0, 0}, {100, 55, 0, 0}},
        {"sigmoid", [](Bitmap& b) { return b.SigmoidalContrast(true, 20, 128); }, {20, 240, 0, 0}, {0, 255, 0, 0}},
        {"invert", [](Bitmap& b) { return b.Invert(false); }, {1, 2, 3, 4}, {254, 253, 252, 4}},
        {"invert greys", [](Bitmap& b) { return b.Invert(true); }, {1, 2, 3, 4}, {1, 2, 3, 4}},
        {"gamma", [](Bitmap& b) { return b.Gamma(2, 1, 0.5); }, {64, 64, 64, 0}, {128, 64, 16, 0}},
        {"hue", [](Bitmap& b) { return b.Modulate(100, 100, -1 / 3.0); }, {200, 0, 0, 0}, {0, 0, 200, 0}},
        {"matte", [](Bitmap& b) { return b.ModulateMatte(1.5); }, {1, 2, 3, 101}, {1, 2, 3, 151}},
        {"matte too high", [](Bitmap& b) { return b.ModulateMatte(2); }, {1, 2, 3, 200}, {1, 2, 3, 255}},
        {"colorize", [](Bitmap& b) { return b.Colorize(0xFF, 1, nullptr); }, {0, 100, 0, 51}, {204, 19, 0, 51}},
        {"within 44", [](Bitmap& b) { return b.ReplaceColor(0, 0xFF00, 10); }, {43, 0, 0, 0}, {0, 255, 0, 0}},
        {"beyond 44", [](Bitmap& b) { return b.ReplaceColor(0, 0xFF00, 10); }, {46, 0, 0, 0}, {46, 0, 0, 0}},
        {"no edge", [](Bitmap& b) { return b.Edge(1); }, {90, 90, 90, 70}, {0, 0, 0, 70}},
    };
    for (const auto& c : cases) {
        // With equal pixels on all sides of the center, a neighborhood filter such as Edge finds
        // no difference there.
        const auto bitmap = MakeUniform<rgbaBitmap>(3, 3, c.from);
        EXPECT_TRUE(c.apply(*bitmap)) << c.name;
        EXPECT_EQ(ColorAt(*bitmap, 1, 1), c.to) << c.name;
    }

    const auto white = MakeUniform<rgbBitmap>(1, 1, {255, 255, 255});
    // RGB has no matte to scale. The two calls after it pass a 2 by 2 bitmap to a 1 by 1 picture
    // and are refused for the size.
    EXPECT_FALSE(white->ModulateMatte(1));
    EXPECT_FALSE(white->Colorize(0xFF, 0.5, CRef(new g8Bitmap(2, 2)).Get()));
    EXPECT_FALSE(white->Stereo(CRef(new g8Bitmap(2, 2)).Get()));
    EXPECT_TRUE(white->Colorize(0xFF, 0.5, nullptr));
    // The refused calls must have left the picture white for this to hold. Red is 254 and not 255,
    // as two halves of 127 add up.
    EXPECT_EQ(BytesOf(*white), (Bytes{254, 127, 127}));

    // A tolerance of 10 is a tenth of the distance from black to white, 255 * sqrt(3) / 10 = 44.2.
    // So 44 still matches black and 45 does not, while tolerance 0 takes exact matches alone.
    const auto reds = MakeBitmap<rgbBitmap>(3, {{0, 0, 0}, {44, 0, 0}, {45, 0, 0}});
    EXPECT_EQ(BytesOf(*CRef(reds->ExtractAlpha(0, 0))), (Bytes{255, 0, 0}));
    EXPECT_EQ(BytesOf(*CRef(reds->ExtractAlpha(0, 10))), (Bytes{255, 255, 0}));
}

TEST(Filters, WatermarkSurvivesInBytes) {
    const CRef picture(new rgbBitmap(4, 2));
    ASSERT_TRUE(picture->Watermark(MakeBitmap<g8Bitmap>(1, {{0b10110001}}).Get()));
    unsigned found = 0;
    // The bits of the mark lie in successive pixels, highest first, and move through the channels:
    // byte offsets 0, 4, 8, 9, 13 and so on. Whole bytes are or-ed in, so the picture must start
    // out black.
    for (size_t i = 0; i < 8; i++) found = found << 1 | BytesOf(*picture)[3 * i + i % 3];
    EXPECT_EQ(found, 0b10110001u);
}

TEST(Effects, ShadowGrowsTheCanvasWhereItFalls) {
    const auto picture = MakeUniform<rgbBitmap>(100, 100, {255, 0, 0});
    ASSERT_TRUE(picture->Shadow(60, 4, {5, 5}, 0, 0xFFFFFF, false));
    // 100 pixels, plus the offset of 5, plus 4 for the blur. The picture keeps its place at the
    // top left.
    EXPECT_EQ(SizeOf(*picture), CSize(109, 109));
    EXPECT_EQ(ColorAt(*picture, 99, 99), (rgbaPixel{255, 0, 0, 0}));
    // A shadow of 60 percent leaves 0.4 * 255 = 102 of the white, and the blur near the edge
    // lightens it a little.
    EXPECT_NEAR(ColorAt(*picture, 101, 50).g, 110, 15);
    EXPECT_GT(ColorAt(*picture, 108, 0).g, 250);

    ASSERT_TRUE(picture->Shadow(60, 4, {-20, -20}, 0, 0xFFFFFF, false));
    // The second shadow starts from the 109 pixels of the first: 109 + 20 + 4 = 133. It falls up
    // and left, so the picture moves by 24 both ways.
    EXPECT_EQ(SizeOf(*picture), CSize(133, 133));
    EXPECT_EQ(ColorAt(*picture, 24, 24), (rgbaPixel{255, 0, 0, 0}));
}

// ImageMagick can take a leading @ as the name of a file to read and %w as the picture's width.
// The caption must be drawn literally instead.
TEST(Effects, PolaroidShowsItsCaptionAsWritten) {
    const auto photo = [](const wchar_t* caption) {
        const auto picture = MakeUniform<g8Bitmap>(160, 40, {200});
        EXPECT_TRUE(picture->Polaroid(caption, 0, 0, 0xFFFFFF, false));
        return BytesOf(*picture);
    };
    EXPECT_FALSE(photo(L"@/etc/hostname") == photo(L" "));
    // The picture is 160 wide, so an expanded %w would draw exactly what the caption 160 draws.
    EXPECT_FALSE(photo(L"%w") == photo(L"160"));
}

TEST(MagickProgress, ReachesTheTopHandlerOnItsOwnThread) {
    struct Heard {
        // Set where the struct is created, which is the thread of the test.
        std::thread::id thread = std::this_thread::get_id();
        int reports = 0;
    } below, top;
    const MagickProgressHandler listen = [](const char*, int64_t, uint64_t, void* data) {
        Heard& heard = *static_cast<Heard*>(data);
        EXPECT_EQ(std::this_thread::get_id(), heard.thread);
        heard.reports++;
        // Runs a filter inside a report. If that filter reported to this handler again, the calls
        // would nest without end. Its success also tells the outer operation to go on.
        return MakePattern(BITMAP_G8, 2, 2)->Roll(1, 0); // reports to nobody
    };
    CRef<Bitmap> picture;
    // Made on another thread, so that reports tied to the thread that created the picture would be
    // noticed.
    std::thread([&] { picture = MakePattern(BITMAP_MAGICK, 600, 600); }).join();

    AddMagickHandler(listen, &below);
    AddMagickHandler(listen, &top);
    EXPECT_TRUE(picture->Blur(0, 1));
    EXPECT_GT(top.reports, 0);
    EXPECT_EQ(below.reports, 0);
    RemoveMagickHandler();
    // With the top handler removed, the one below hears this report, its first.
    ReportMagickProgress("", 0, 1);
    RemoveMagickHandler();
    // The stack is already empty here, and a surplus removal must do no harm. Without a handler a
    // report answers true, meaning go on.
    RemoveMagickHandler();
    EXPECT_TRUE(ReportMagickProgress("", 0, 1));
    EXPECT_EQ(below.reports, 1);
}
