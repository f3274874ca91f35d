/*
 * Covers the bitmap storages: how they are made, copied, converted, joined with a mask, compared
 * and cropped, and how SPix carries a pixel between them. Pictures are built from literal pixels
 * and compared as raw bytes, so the expected values show the layout in memory too. Many
 * expectations hang on alpha meaning transparency, with 255 for clear. Conversions either leave,
 * reuse or consume their source, and one test follows the reference counts for that.
 */
#include "TestBitmaps.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"

#include <cfloat>
#include <set>

TEST(Bitmap, EveryTypeIsMadeCopiedAndConvertedToEveryOther) {
    std::set<CString> names;
    // A type is a single bit, so doubling walks through them one at a time.
    for (uint32_t bit = 1; bit < BITMAP_ALL_TYPES; bit <<= 1) {
        const auto type = BitmapType(bit);
        const auto bitmap = MakePattern(type, 5, 3);
        // The bits in 0xE00 and BITMAP_FLOAT cannot be created. For them null is the right answer,
        // and the loop moves on.
        ASSERT_EQ(bool(bitmap), !(bit & (0xE00 | BITMAP_FLOAT))) << bit;
        if (!bitmap) continue;
        EXPECT_EQ(bitmap->GetType(), type);
        EXPECT_EQ(bitmap->GetBaseClass(), Bitmap::GetBaseClass(type));
        // A 1x1 bitmap of the same type occupies exactly one pixel, which gives the size to
        // compare with.
        EXPECT_EQ(bitmap->GetPixelMemorySize(), CRef(Bitmap::CreateFrom(bitmap.Get(), 1, 1))->GetMemorySize());
        EXPECT_EQ(bitmap->GetLine(0) == nullptr, type == BITMAP_MAGICK);
        CString name;
        bitmap->GetTypeName(name);
        // Inserting into the set fails for a name that was seen before, so this also proves the
        // names distinct.
        EXPECT_TRUE(type == BITMAP_MAGICK || (!name.IsEmpty() && names.insert(name).second)) << bit;

        const CRef copy(bitmap->Copy());
        EXPECT_EQ(typeid(*copy.Get()), typeid(*bitmap.Get()));
        EXPECT_EQ(BytesOf(*copy), BytesOf(*bitmap));
        for (uint32_t other = 1; other < BITMAP_ALL_TYPES; other <<= 1) {
            const CRef converted(bitmap->CopyAsType(BitmapType(other)));
            // Some pairs have no conversion and give null. Where there is one, type and size must
            // be right.
            EXPECT_TRUE(!converted || (converted->GetType() == other && SizeOf(*converted) == CSize(5, 3)));
        }
    }
    // 3 has two bits set and so is no type. A width of zero is allowed and takes no memory, while
    // a negative one throws.
    EXPECT_EQ(Bitmap::CreateBitmap(BitmapType(3), 1, 1), nullptr);
    EXPECT_EQ(CRef(Bitmap::CreateBitmap(BITMAP_RGB, 0, 5))->GetMemorySize(), 0u);
    EXPECT_THROW(Bitmap::CreateBitmap(BITMAP_RGB, -1, 5), std::bad_alloc);
}

TEST(Bitmap, ConvertsColorsDirectlyAsThroughImageMagick) {
    // Gray is 0.299 * 200 + 0.587 * 100 + 0.114 * 50 = 124. In CMYK, black is 255 - 200 = 55 and
    // magenta (200 - 100) / 200 * 255 = 128. The short pixel has 6 bits of red above 5 of green
    // and 5 of blue: 50, 12 and 6 make 0xC986, low byte first. BITMAP_Z takes over the four bytes
    // unchanged.
    const struct {
        BitmapType type;
        Bytes expected;
    } cases[] = {
        {BITMAP_RGB, {200, 100, 50}},
        {BITMAP_RGBA, {200, 100, 50, 40}},
        {BITMAP_G8, {124}},
        {BITMAP_GA, {124, 40}},
        {BITMAP_ALPHA, {40}},
        {BITMAP_COVERAGE, {124}},
        {BITMAP_RGBSHORT, {0x86, 0xC9}},
        {BITMAP_CMYK, {0, 128, 191, 55}},
        {BITMAP_Z, {200, 100, 50, 40}},
    };
    const auto source = MakeBitmap<rgbaBitmap>(1, {{200, 100, 50, 40}});
    const CRef held(source->CopyAsType(BITMAP_MAGICK));
    for (const auto& c : cases) {
        EXPECT_EQ(BytesOf(*CRef(source->CopyAsType(c.type))), c.expected) << c.type;
        // The way through ImageMagick has to give the same bytes as the direct one, rounding
        // included.
        EXPECT_EQ(BytesOf(*CRef(held->CopyAsType(c.type))), c.expected) << c.type;
    }

    // The second pixel has some of each ink. Going through RGB would bring its cyan to 0, so the
    // comparison of bytes below shows that ImageMagick holds the inks themselves.
    const auto inks = MakeBitmap<cmykBitmap>(2, {{0, 128, 191, 55}, {10, 20, 30, 40}});
    const CRef heldInks(inks->CopyAsType(BITMAP_MAGICK));
    EXPECT_EQ(ColorAt(*inks, 0, 0), (rgbaPixel{200, 100, 50, 0}));
    EXPECT_EQ(ColorAt(*heldInks, 0, 0), (rgbaPixel{200, 100, 50, 0}));
    EXPECT_EQ(BytesOf(*heldInks->As<cmykBitmap>()), BytesOf(*inks));
    // Only the high byte counts: 0x12FF becomes 0x12 and is not rounded up to 0x13.
    EXPECT_EQ(ColorAt(*MakeBitmap<g16Bitmap>(1, {{0x12FF}}), 0, 0), (rgbaPixel{0x12, 0x12, 0x12, 0}));
}

TEST(Bitmap, ConversionsSayWhoKeepsTheSource) {
    const CRef background(Bitmap::CreateBitmap(BITMAP_BACKGROUND, 2, 2));
    // With false the source stays, so both objects have to be held.
    const CRef copy(background->ConvertToType(BITMAP_RGB, false));
    EXPECT_NE(copy.Get(), background.Get());
    EXPECT_EQ(background->GetType(), BITMAP_RGB) << "the same storage is retyped";
    EXPECT_EQ(background->ConvertToType(BITMAP_WEIGHT, true), background.Get());
    // The failed conversion must leave the source alive, as the following lines go on using it.
    EXPECT_EQ(background->ConvertToType(BitmapType(3), true), nullptr);

    bool converted;
    // The bitmap is RGB already, so converted is false and nothing is deleted. The gray one below
    // is a new object, which DeleteIfNeeded disposes of.
    EXPECT_FALSE(background->ConvertIfNeeded(BITMAP_RGB, converted)->DeleteIfNeeded(converted));
    Bitmap* gray = background->ConvertIfNeeded(BITMAP_G8, converted);
    EXPECT_TRUE(gray->DeleteIfNeeded(converted));

    // The cast takes one reference from its source. Without this extra one it would take the
    // reference that background itself relies on.
    background->AddRef();
    const CRef material(static_cast<materialBitmap*>(*background));
    EXPECT_EQ(background->GetRefCount(), 1) << "a cast consumes";
    material->AddRef();
    const CRef alpha(static_cast<alphaBitmap*>(static_cast<Bitmap&>(*material)));
    EXPECT_EQ(typeid(*alpha.Get()), typeid(alphaBitmap));
    EXPECT_EQ(material->GetRefCount(), 1);
}

TEST(Bitmap, JoinsColorsAndMask) {
    const auto color = MakeBitmap<rgbBitmap>(2, {{1, 2, 3}, {4, 5, 6}});
    // The last argument inverts the mask: 0 becomes 255 and 55 becomes 200.
    const CRef joined(rgbaBitmap::CreateRGBABitmap(color.Get(), MakeBitmap<alphaBitmap>(2, {{0}, {55}}).Get(), true));
    EXPECT_EQ(BytesOf(*joined), (Bytes{1, 2, 3, 255, 4, 5, 6, 200}));
    EXPECT_FALSE(joined->IsFullyTransparent() || joined->IsFullyOpaque());
    EXPECT_TRUE(joined->InvertAlpha());
    EXPECT_EQ(ColorAt(*joined, 1, 0).a, 55);
    EXPECT_FALSE(color->InvertAlpha());
    // A coverage bitmap is refused as a mask although its size fits. The alpha bitmap after it has
    // the right number of pixels but the wrong shape, 1x2 for 2x1.
    EXPECT_EQ(rgbaBitmap::CreateRGBABitmap(color.Get(), CRef(new coverageBitmap(2, 1)).Get(), false), nullptr);
    EXPECT_EQ(rgbaBitmap::CreateRGBABitmap(color.Get(), CRef(new alphaBitmap(1, 2)).Get(), false), nullptr);
}

TEST(Bitmap, ComparesAndFindsTheContent) {
    const auto white = MakeUniform<rgbBitmap>(10, 12, {255, 255, 255});
    // A new bitmap is black, so the difference from white is the greatest possible, 255. Different
    // sizes cannot be compared and give FLT_MAX.
    EXPECT_EQ(CompareBitmap(white.Get(), CRef(new g8Bitmap(10, 12)).Get()), 255);
    EXPECT_EQ(CompareBitmap(white.Get(), CRef(new g8Bitmap(10, 11)).Get()), FLT_MAX);

    const auto content = [](const Bitmap& bitmap, AutoCropMode mode, uint32_t color = 0) {
        CRect rect;
        EXPECT_TRUE(bitmap.GetAutoCropRect(rect, mode, color));
        return rect;
    };
    // A picture without content still succeeds, with an empty rectangle at its lower right corner.
    EXPECT_EQ(content(*white, AUTOCROP_CORNERS), CRect(10, 12, 10, 12));
    white->GetLine(7)[5] = white->GetLine(8)[7] = {};
    // The black pixels are at (5, 7) and (7, 8). Right and bottom are exclusive, hence 8 and 9.
    EXPECT_EQ(content(*white, AUTOCROP_COLOR, 0xFFFFFF), CRect(5, 7, 8, 9));
    EXPECT_EQ(content(*white, AUTOCROP_CORNERS), CRect(5, 7, 8, 9));
    // 0xFF is red, which occurs nowhere, so the whole picture is content. The same goes for
    // transparency in a picture without alpha.
    EXPECT_EQ(content(*white, AUTOCROP_COLOR, 0xFF), CRect(0, 0, 10, 12));
    EXPECT_EQ(content(*white, AUTOCROP_TRANSPARENCY), CRect(0, 0, 10, 12));
    const auto clear = MakeUniform<rgbaBitmap>(4, 4, {9, 9, 9, 255});
    clear->GetLine(2)[1] = {0, 0, 0, 0};
    EXPECT_EQ(content(*clear, AUTOCROP_TRANSPARENCY), CRect(1, 2, 2, 3));
}

TEST(SPix, ChangesScaleOnTheWayBetweenStorages) {
    const rgba64Pixel deep{0x1234, 0, 0xFFFF, 0x8000};
    EXPECT_EQ(SPix(&deep).operator rgba64Pixel(), deep);
    const rgbaFloatPixel floats{-0.5f, 1.5f, 0.25f, NAN};
    // Values outside 0 to 1 are clamped, 0.25 * 255 = 63.75 is rounded to 64, and NAN becomes 0.
    EXPECT_EQ(SPix(&floats).operator rgbaPixel(), (rgbaPixel{0, 255, 64, 0}));
    const rgbShortPixel packed = SPix(0xFFFFFFu);
    // White loses its low bits: 63 * 4 = 252 for the 6 bits of red, and 31 * 8 = 248 for the 5
    // bits of green and blue.
    EXPECT_EQ(SPix(&packed).operator rgbPixel(), (rgbPixel{252, 248, 248}));
    const cmykPixel inks = SPix(200, 100, 50);
    EXPECT_EQ(SPix(&inks).operator rgbPixel(), (rgbPixel{200, 100, 50}));

    SPix sum = SPix(10, 20, 30) * 2 + SPix(2, 2, 2) / 2;
    EXPECT_EQ(sum.kind, 0);
    EXPECT_EQ(sum.operator rgbPixel(), (rgbPixel{21, 41, 61}));
    SPix gray(200, 200, 200, 7);
    // With this flag the gray value is taken from the alpha, 7, and not from the colour.
    gray.kind |= SPix::kGrayIsAlpha;
    EXPECT_EQ(gray.operator g8Pixel().g, 7);

    SPix white(uint8_t{255});
    const auto wide = MakeBitmap<g16Bitmap>(1, {{0}});
    wide->FromSPixel(white, wide->GetLine(0));
    // The level goes into the high byte and the low one stays 0, so white is 0xFF00 and not
    // 0xFFFF.
    EXPECT_EQ(wide->GetLine(0)->g, 0xFF00);
    const auto rgba = MakeBitmap<rgbaBitmap>(1, {{0, 0, 0, 9}});
    rgba->FromSPixel(white, rgba->GetLine(0));
    EXPECT_EQ(BytesOf(*rgba), (Bytes{255, 255, 255, 9})) << "a value without alpha leaves the pixel's";
}

TEST(FloatBitmap, SetsTheBackgroundApartAndFollowsItsPixels) {
    const auto depths = MakeBitmap<zBitmap>(4, {{2}, {5}, {7}, {100}});
    const auto range = [&] {
        return std::array{depths->GetMinDepth(), depths->GetMaxDepth(), depths->GetBackgroundDepth()};
    };
    // The largest value, 100, counts as background, so the maximum is the next one, 7.
    EXPECT_THAT(range(), testing::ElementsAre(2, 7, 100));
    // (5 - 2) / (7 - 2) = 0.6 gives 153. With the exponent 0.5 in the next line it is the root of
    // 0.6, 0.775, and gives 197. The background is 255 both times.
    EXPECT_EQ(BytesOf(*CRef(depths->GetFloatBitmap(BITMAP_G8, true, 0))), (Bytes{0, 153, 255, 255}));
    EXPECT_EQ(BytesOf(*CRef(depths->GetFloatBitmap(BITMAP_G8, false, 0.5))), (Bytes{0, 197, 255, 255}));
    EXPECT_EQ(ColorAt(*depths, 3, 0), (rgbaPixel{255, 255, 255, 0}));
    EXPECT_EQ(depths->GetFloatBitmap(BITMAP_RGBA, true, 1), nullptr);
    // Both ends belong to the interval, so 5 and 7 are marked with 0.
    EXPECT_EQ(BytesOf(*CRef(depths->GetBitmapInterval(5, 7))), (Bytes{255, 0, 0, 255}));
    EXPECT_EQ(depths->GetPixelNumberInDepthInterval(5, 7), 2u);
    EXPECT_EQ(depths->GetPixelDepth(4, 0), 0);

    depths->ReplaceBackgroundDepth(7.5);
    EXPECT_THAT(range(), testing::ElementsAre(2, 7, 7.5));
    // Written straight into the line, so the range has to be worked out again from the pixels.
    depths->GetLine(0)[0].value = -1;
    EXPECT_THAT(range(), testing::ElementsAre(-1, 7.5, 7.5));
    depths->CleanFloatBuffer();
    // The signs were turned: -1, 5, 7, 7.5 became 1, -5, -7, -7.5, and the 1 is now the
    // background. A second call must not turn them back.
    EXPECT_THAT(range(), testing::ElementsAre(-7.5, -5, 1));
    depths->CleanFloatBuffer();
    EXPECT_EQ(depths->GetPixelDepth(0, 0), 1);
    ASSERT_TRUE(depths->Crop({1, 0, 2, 1}, 0));
    // Only -5 is left after the crop, and it serves as minimum, maximum and background at once.
    EXPECT_THAT(range(), testing::ElementsAre(-5, -5, -5));

    const auto white = MakeUniform<rgbBitmap>(1, 1, {255, 255, 255});
    EXPECT_EQ(CRef(zBitmap::CreateZBitmap(white.Get(), false))->GetPixelDepth(0, 0), 256);
    EXPECT_EQ(CRef(zBitmap::CreateZBitmap(white.Get(), true))->GetPixelDepth(0, 0), 1);
    const auto uv = MakeBitmap<uvBitmap>(3, {{0, 0.5}, {0.5, 0.5}, {1, 0.5}});
    EXPECT_EQ(BytesOf(*uv->As<rgbBitmap>()), (Bytes{0, 0, 0, 127, 0, 0, 255, 0, 0}));
}
