/*
 * Puts the ImageMagick-backed bitmap through copying, alpha, layers, floats, fills, text and
 * statistics, and compares the outcome with known pixels. Hold turns an ordinary bitmap, with or
 * without a mask, into a magickBitmap. BytesOf reads such a bitmap back through an rgbaBitmap, so
 * a picture inside ImageMagick can be compared byte for byte with one outside. Alpha counts
 * transparency here: 0 is opaque and 255 is clear.
 */
#include "bitmapzor/image/magick/MagickBitmap.h"
#include "../pixels/TestBitmaps.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"

namespace {

// Given a magickBitmap as source, this yields a second one with the same content, which the copy
// test relies on.
CRef<magickBitmap> Hold(const Bitmap& source, const g8Bitmap* mask = nullptr) {
    return CRef(new magickBitmap(magickBitmap::ConvertFromBitmap(&source, mask, true)));
}

CRef<Bitmap> Palette(rgbPixel first, rgbPixel second) {
    // The two colours are laid out as RGB first, and the conversion then builds the palette from
    // them.
    return CRef(MakeBitmap<rgbBitmap>(2, {first, second})->CopyAsType(BITMAP_INDEXED));
}

}

TEST(MagickBitmap, CopiesAreNotWrittenThrough) {
    const auto original = Hold(*MakePattern(BITMAP_RGBA, 4, 4));
    // The one-byte profile gives DeleteExtraInfo something to remove.
    original->GetMagickImage()->profile("app9", Magick::Blob("x", 1));
    const Bytes before = BytesOf(*original);
    // The lambdas capture nothing, so they convert to plain function pointers and fit into one
    // array.
    void (*const changes[])(magickBitmap&) = {
        [](magickBitmap& b) { b.KeepChannel(MagickCore::RedChannel); },
        [](magickBitmap& b) { b.DeleteExtraInfo(); },
        [](magickBitmap& b) { b.SetColorSpace(MagickCore::LabColorspace); },
        [](magickBitmap& b) { b.SetAlpha(true, MakeUniform<g8Bitmap>(4, 4, {9}).Get()); },
        [](magickBitmap& b) { b.InvertAlpha(); },
        [](magickBitmap& b) { b.GetLine(0)->red = 0, b.ReleaseLine(); },
    };
    for (const auto change : changes) {
        const auto copy = Hold(*original);
        change(*copy);
        // A change may show in the pixels or, as with DeleteExtraInfo, in the lost profile, so
        // either one is accepted as proof that it happened.
        EXPECT_TRUE(BytesOf(*copy) != before || copy->GetMagickImage()->profile("app9").length() == 0);
        // ImageMagick images share their pixels between copies until one is modified. A method
        // that wrote without first making the image its own would change the original too.
        EXPECT_EQ(BytesOf(*original), before);
        EXPECT_EQ(original->GetMagickImage()->profile("app9").length(), 1u);
    }
}

TEST(MagickBitmap, KeepsAlphaAndProperties) {
    const CRef red(new magickBitmap(4, 3, 0xFF));
    // Without an alpha channel the picture does not even count as opaque, and the two operations
    // on alpha report failure.
    EXPECT_FALSE(red->IsFullyOpaque() || red->InvertAlpha() || red->FillMatte(0));
    // The 1x1 mask does not fit the 4x3 picture. Alpha is switched on all the same, and the pixels
    // count as opaque.
    red->SetAlpha(true, CRef(new g8Bitmap(1, 1)).Get());
    EXPECT_TRUE(red->IsFullyOpaque());
    EXPECT_TRUE(red->InvertAlpha() && red->IsFullyTransparent());
    EXPECT_TRUE(red->FillMatte(0xFF00));
    // FillMatte took 0xFF00 as green, since red is the lowest byte, and left the alpha at 255 from
    // the inversion before it.
    EXPECT_EQ(ColorAt(*red, 3, 2), (rgbaPixel{0, 255, 0, 255}));

    red->SetBackgroundColor(0x123456);
    red->SetFuzz(0.25);
    EXPECT_TRUE(red->Rotate(10, 0, false, false) && red->ReplaceColor(0, 1, 5));
    // The fuzz set above has to outlast the operations in between, and likewise the background
    // colour has to outlast Polaroid.
    EXPECT_EQ(red->GetFuzz(), 0.25);
    EXPECT_TRUE(red->Polaroid(L"a", 1, 0, 0, false));
    EXPECT_EQ(red->GetBackgroundColor(), 0x123456u);
    // The text given to Polaroid must not stay behind as an attribute of the image.
    EXPECT_EQ(red->GetMagickImage()->attribute("Caption"), "");

    // A width of zero leaves no ImageMagick image at all. Copy and ConvertToLayer then answer
    // null.
    red->InitBitmap(0, 10, 0xFF);
    EXPECT_EQ(red->GetMagickImage(), nullptr);
    EXPECT_EQ(red->Copy(), nullptr);
    EXPECT_EQ(red->ConvertToLayer(true), nullptr);
}

TEST(MagickBitmap, BecomesLayersThatLoseNoTransparency) {
    const auto mask = MakeBitmap<g8Bitmap>(2, {{0}, {255}});
    const auto rgb = MakePattern(BITMAP_RGB, 2, 1), gray = MakePattern(BITMAP_G8, 2, 1);
    const auto ycc = Hold(*rgb);
    ycc->GetMagickImage()->colorSpace(MagickCore::YCCColorspace);
    // With separateAlpha, RGB and a mask become two layers, otherwise one RGBA layer. A coloured
    // palette has no room for alpha, so its mask becomes a second layer even when none was asked
    // for. Pure black and white becomes monochrome, and CMYK and YCC pictures arrive as RGB.
    const struct {
        CRef<magickBitmap> image;
        bool separateAlpha;
        uint32_t types;
    } cases[] = {
        {Hold(*rgb), true, BITMAP_RGB},
        {Hold(*rgb, mask.Get()), false, BITMAP_RGBA},
        {Hold(*rgb, mask.Get()), true, BITMAP_RGB | BITMAP_ALPHA},
        {Hold(*gray, mask.Get()), false, BITMAP_GA},
        {Hold(*gray, mask.Get()), true, BITMAP_G8 | BITMAP_ALPHA},
        {Hold(*Palette({255, 255, 255}, {0, 0, 0})), false, BITMAP_MONOCHROME},
        {Hold(*Palette({255, 0, 0}, {0, 0, 0}), mask.Get()), false, BITMAP_INDEXED | BITMAP_ALPHA},
        {Hold(*rgb->As<cmykBitmap>()), false, BITMAP_RGB},
        {ycc, false, BITMAP_RGB},
    };
    for (const auto& c : cases) {
        const std::unique_ptr<CLayerBitmap> layers(c.image->ConvertToLayer(c.separateAlpha));
        EXPECT_TRUE(layers->HasNeededLayers(LAYERS_NEED_ALL | c.types)) << c.types;
        // Each type is one bit, so the number of set bits is the number of layers: RGB with alpha
        // gives 2.
        EXPECT_EQ(layers->GetSize(), std::popcount(c.types));
        EXPECT_EQ(layers->MakeRGBALayer(false) || layers->GetLayer(0)->HasAlpha(), c.image->HasAlpha());
        EXPECT_EQ(BytesOf(*layers->GetStandardLayer(false)->As<rgbaBitmap>()), BytesOf(*c.image)) << c.types;
    }

    const Bytes shown = BytesOf(*ycc);
    // Converting back to sRGB must not alter what was read while the image was still in YCC, so
    // reading has to take the colour space into account.
    ycc->GetMagickImage()->colorSpace(MagickCore::sRGBColorspace);
    EXPECT_EQ(BytesOf(*ycc), shown);
}

TEST(MagickBitmap, CarriesFloatsThroughAChange) {
    // One value is tiny and negative, the other huge. Neither would survive a passage through
    // integer pixels.
    const auto depths = MakeBitmap<zBitmap>(2, {{-1.2345e-7f}, {3e20f}});
    magickBitmap* working = magickBitmap::PrepareChanges(depths.Get(), nullptr);
    // The rectangle is left, top, right, bottom with the last two exclusive, so only the second
    // pixel, 3e20, remains.
    ASSERT_TRUE(working->Crop({1, 0, 2, 1}, 0));
    // The result goes back into the caller's bitmap, which takes on the new size. The test does
    // not touch the working pointer after this call.
    EXPECT_EQ(working->ReleaseChanges(depths.Get(), working, false), depths.Get());
    EXPECT_EQ(SizeOf(*depths), CSize(1, 1));
    EXPECT_EQ(depths->GetPixelDepth(0, 0), 3e20f);
}

TEST(MagickBitmap, FillsRegions) {
    const auto grays = [] { return Hold(*MakeBitmap<g8Bitmap>(5, {{10}, {20}, {90}, {255}, {10}})->As<rgbBitmap>()); };
    const auto texture = MakeUniform<rgbBitmap>(1, 1, {0, 0, 0});
    for (const bool toBorder : {false, true}) {
        // From 10, a tolerance of 0.1 * 255 = 25.5 takes in 20 but not 90. Filling up to a border
        // ignores that difference and stops only at the white pixel. The last 10 stays in both
        // cases because the fill cannot get past 255.
        const Bytes expected{0, 0, uint8_t(toBorder ? 0 : 90), 255, 10};
        const auto colored = grays(), textured = grays();
        EXPECT_TRUE(colored->Fill({0, 0}, 0u, 0.1f, toBorder, 0xFFFFFF));
        EXPECT_TRUE(textured->Fill({0, 0}, texture.Get(), 0.1f, toBorder, 0xFFFFFF));
        EXPECT_EQ(BytesOf(*colored->As<g8Bitmap>()), expected);
        EXPECT_EQ(BytesOf(*textured->As<g8Bitmap>()), expected);
    }
    // The row is 5 pixels wide, so x = 5 is already outside.
    EXPECT_FALSE(grays()->Fill({5, 0}, 0u, 0, false, 0));
}

TEST(MagickBitmap, AnnotatesAcrossThePicture) {
    const CRef picture(new magickBitmap(200, 80, 0xFFFFFF));
    CString font;
    CRect box, ink;
    // Font and box go in unset and come back filled: the font that was used and the whole picture
    // as the box.
    ASSERT_TRUE(
        picture->Annotate(L"Wide text", 0, 255, magickBitmap::kFitWidth, font, box, 0, MagickCore::CenterGravity));
    EXPECT_EQ(font, L"Arial");
    EXPECT_EQ(box, CRect(0, 0, 200, 80));
    picture->GetAutoCropRect(ink, AUTOCROP_COLOR, 0xFFFFFF);
    // The ink is measured against the white ground. The margins are wide, 160 to 196 pixels, as
    // glyph widths depend on the font that is installed.
    EXPECT_NEAR(ink.Width(), 178, 18);
    EXPECT_NEAR(ink.CenterPoint().x, 100, 6);
}

TEST(MagickBitmap, MeasuresInLevels) {
    Magick::Image::ImageStatistics a, b;
    ASSERT_TRUE(Hold(*MakeBitmap<rgbBitmap>(2, {{10, 0, 0}, {30, 0, 0}}))->GetStats(a));
    // Statistics come in levels from 0 to 255 and not in ImageMagick's own quantum range: (10 +
    // 30) / 2 = 20.
    EXPECT_DOUBLE_EQ(a.red.mean, 20);
    EXPECT_DOUBLE_EQ(a.red.maximum, 30);
    b = a;
    b.red.mean += 0.04;
    EXPECT_TRUE(CompareImageStats(a, b, 0));
    // This adds to the difference in the mean, which is still in b. The first alone was tolerated.
    b.blue.skewness += 0.04;
    EXPECT_FALSE(CompareImageStats(a, b, 0));

    const auto dot = Hold(*MakeBitmap<g8Bitmap>(4, {{0}, {255}, {0}, {0}}));
    const auto dilate = [&](const wchar_t* kernel) {
        return MagickMorphology(dot->GetImage(), kernel, MagickCore::DefaultChannels, MagickCore::DilateMorphology, 1);
    };
    // A kernel that cannot be understood gives no image to take over. The dot must survive that,
    // since the next call dilates it again.
    EXPECT_FALSE(dot->ReplaceImage(dilate(L"no kernel")));
    EXPECT_TRUE(dot->ReplaceImage(dilate(L"Square:1")));
    // A square of radius 1 reaches one pixel to either side, so 255 spreads from x = 1 to 0 and 2
    // but not to 3.
    EXPECT_EQ(BytesOf(*dot->As<g8Bitmap>()), (Bytes{255, 255, 255, 0}));
}
