/*
 * Reduces small pictures with known colours to a palette and checks the palette, the indices and
 * the refusals. Reduce passes the flags on to indexedBitmap::Create and holds the result, which is
 * null when the flags do not allow a reduction. Dithered and plain quantizing choose their colours
 * differently, so several tests run both.
 */
#include "bitmapzor/image/palette/IndexedBitmap.h"

#include "../pixels/TestBitmaps.h"

namespace {

constexpr unsigned kDithered = INDEXED_QUANTIZE | INDEXED_DITHER;
// Exact colours are tried first, and quantizing with dithering is the way out when there are too
// many.
constexpr unsigned kBest = INDEXED_TRY_EXACT | kDithered;

CRef<indexedBitmap> Reduce(const CRef<Bitmap>& source, int colors, unsigned flags) {
    return CRef(indexedBitmap::Create(source.Get(), false, colors, flags));
}

std::vector<rgbPixel> PaletteOf(const indexedBitmap& bitmap) {
    return {bitmap.GetLut(), bitmap.GetLut() + bitmap.GetColorNbr()};
}

}

TEST(IndexedBitmap, KeepsFewColorsExactlyFromDarkToBright) {
    const auto few = Reduce(MakeBitmap<rgbBitmap>(4, {{0, 200, 0}, {200, 0, 0}, {0, 0, 100}, {0, 200, 0}}), 256, kBest);
    // Blue at 100 is the darkest and comes first, although it appears last in the picture. The
    // indices follow the sorted palette, so the first pixel, green, is 1.
    EXPECT_EQ(PaletteOf(*few), (std::vector<rgbPixel>{{0, 0, 100}, {0, 200, 0}, {200, 0, 0}}));
    EXPECT_EQ(BytesOf(*few), (Bytes{1, 2, 0, 1}));
    EXPECT_EQ(few->GetIndexedMode(), INDEXED_EXACT_ONLY);
    uint8_t bits;
    EXPECT_EQ(few->GetFormatedColorNbr(bits), 2);
    // Three colours already fit the limit, so the same object comes back when the second argument
    // is true.
    EXPECT_EQ(indexedBitmap::Create(few.Get(), true, 3, INDEXED_QUANTIZE), few.Get());
    EXPECT_EQ(PaletteOf(*Reduce(few, 3, INDEXED_QUANTIZE)), PaletteOf(*few));

    const auto one = Reduce(MakeUniform<rgbBitmap>(2, 2, {10, 200, 30}), 256, INDEXED_EXACT_ONLY);
    // The palette has at least two entries, so a single colour gets a companion, here 255 - 10 =
    // 245 in the three channels.
    EXPECT_EQ(PaletteOf(*one), (std::vector<rgbPixel>{{10, 200, 30}, {245, 245, 245}}));
}

TEST(IndexedBitmap, RefusesWhatTheFlagsRuleOut) {
    const auto many = MakePattern(BITMAP_RGB);
    // The 768 pixels of the pattern differ from one another. With true as the second argument that
    // is too many, and the answer is -1.
    EXPECT_EQ(indexedBitmap::GetColorNbr(many.Get(), false), 32 * 24);
    EXPECT_EQ(indexedBitmap::GetColorNbr(many.Get(), true), -1);
    // INDEXED_EXACT_ONLY outweighs INDEXED_QUANTIZE. INDEXED_TRY_EXACT on its own has nothing to
    // fall back on, and 257 colours are more than a byte can index. One colour, however, is raised
    // to two.
    EXPECT_FALSE(Reduce(many, 256, INDEXED_EXACT_ONLY | INDEXED_QUANTIZE));
    EXPECT_FALSE(Reduce(many, 256, INDEXED_TRY_EXACT));
    EXPECT_FALSE(Reduce(many, 257, kBest));
    EXPECT_EQ(Reduce(many, 1, kBest)->GetColorNbr(), 2);
}

TEST(IndexedBitmap, MonochromeMakesTheDarkerColorBlack) {
    for (const unsigned flags : {kBest, kDithered, unsigned(INDEXED_QUANTIZE)}) {
        // The 9 colours asked for do not matter, as monochrome has two. Red at 255 is the brighter
        // and becomes white.
        const auto two = Reduce(MakeBitmap<rgbBitmap>(2, {{255, 0, 0}, {0, 0, 100}}), 9, flags | INDEXED_MONOCHROME);
        EXPECT_EQ(two->GetType(), BITMAP_MONOCHROME);
        EXPECT_EQ(BytesOf(*two->As<g8Bitmap>()), (Bytes{255, 0})) << flags;
        const auto white = Reduce(MakeUniform<rgbBitmap>(1, 1, {255, 255, 255}), 2, flags | INDEXED_MONOCHROME);
        // A lone white must not turn black just because it takes the first entry.
        EXPECT_EQ(ColorAt(*white, 0, 0).r, 255) << flags;
    }
}

TEST(Quantizers, ComeNearerWithMoreColors) {
    const auto picture = MakePattern(BITMAP_RGB);
    for (const unsigned flags : {kDithered, unsigned(INDEXED_QUANTIZE)}) {
        EXPECT_LT(CompareBitmap(picture.Get(), Reduce(picture, 16, flags).Get()), 15) << flags;
        EXPECT_LT(CompareBitmap(picture.Get(), Reduce(picture, 256, flags).Get()), 4) << flags;
    }
}

TEST(Quantizers, MedianCutTakesCellCentersAndDithersARamp) {
    // The colour is the middle of its histogram cell and not the average of the pixels, so 128 in
    // green and blue comes out as 130.
    EXPECT_EQ(ColorAt(*Reduce(MakeUniform<rgbBitmap>(3, 3, {128, 128, 128}), 16, kDithered), 2, 2),
              (rgbaPixel{128, 130, 130, 0}));

    const CRef ramp(new g8Bitmap(256, 16));
    // The counter wraps at 256, which is also the width, so each row runs from 0 to 255.
    for (size_t i = 0; g8Pixel & pixel : ramp->GetPixels()) pixel.g = uint8_t(i++);
    const auto dithered = Reduce(ramp, 2, kDithered);
    // Index 1 is the light colour, so the sum over 16 x 16 = 256 pixels, divided by 256, is the
    // share of light ones.
    const auto shareOfLight = [&](int from) {
        int sum = 0;
        for (int y = 0; y < 16; y++)
            for (int x = from; x < from + 16; x++) sum += dithered->GetLine(y)[x].index;
        return sum / 256.0;
    };
    EXPECT_EQ(shareOfLight(0), 0);
    // The windows at 104 and 136 lie equally far from the middle of the ramp, so their shares add
    // up to 1.
    EXPECT_NEAR(shareOfLight(104), 0.37, 0.1);
    EXPECT_NEAR(shareOfLight(136), 0.63, 0.1);
    EXPECT_EQ(shareOfLight(240), 1);
}

TEST(Quantizers, MomentsAverageCellsWithoutOverflow) {
    const auto near = Reduce(MakeBitmap<rgbBitmap>(3, {{0, 0, 0}, {7, 6, 2}, {255, 255, 255}}), 4, INDEXED_QUANTIZE);
    // The first two colours share a cell and become their average, cut down to whole numbers: 7 /
    // 2 gives 3. White stays apart.
    EXPECT_EQ(BytesOf(*near->As<rgbBitmap>()), (Bytes{3, 3, 1, 3, 3, 1, 255, 255, 255}));

    // 4200 * 4200 * 254 is 4,480,560,000, and 32 bits end at 4,294,967,295.
    const CRef huge(new rgbBitmap(4200, 4200)); // its sums pass 32 bits
    std::memset(huge->GetLine(0), 254, huge->GetMemorySize());
    for (const unsigned flags : {kDithered, unsigned(INDEXED_QUANTIZE)})
        EXPECT_EQ(Reduce(huge, 2, flags)->GetLut()[0], (rgbPixel{254, 254, 254}));
}
