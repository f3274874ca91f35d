/*
 * Checks how bitmaps are turned into Qt images and back, and where and how they are drawn. Most
 * drawing tests paint on a blue canvas of 100 by 100 and look at single pixels or at the rectangle
 * that is no longer blue. In these bitmaps alpha means transparency: 0 is opaque and 255 lets the
 * ground show through.
 */
#include "bitmapzor/dialogs/display/NTBitmap.h"

#include "../../image/pixels/TestBitmaps.h"
#include "bitmapzor/dialogs/display/QtImage.h"

#include <QPainter>
#include <QWidget>

namespace {

constexpr QRgb kGround = qRgb(0, 0, 255), kRed = qRgb(255, 0, 0);

template <class Draw> QImage Paint(Draw draw) {
    QImage canvas(100, 100, QImage::Format_RGB32);
    canvas.fill(kGround);
    QPainter painter(&canvas);
    draw(&painter);
    // The painter must let go of the canvas before the image is handed out; it would otherwise
    // still be active during the return.
    painter.end();
    return canvas;
}

template <class Draw> CRect FindPainted(Draw draw) {
    CRect rect;
    // The colour to crop is written with blue in the high byte, so 0xFF0000 is the blue of kGround
    // and the rest is what was painted.
    CRef(FromQImage(Paint(draw)))->GetAutoCropRect(rect, AUTOCROP_COLOR, 0xFF0000);
    return rect;
}

}

TEST(QtImage, TakesPicturesThereAndBack) {
    // Type, depth and the type that comes back. Some types have no counterpart in Qt and return as
    // RGB or RGBA, so the pixels are compared after converting both sides to RGBA.
    for (const auto& [type, depth, back] : {std::tuple{BITMAP_RGB, 24, BITMAP_RGB},
                                            {BITMAP_GA, 32, BITMAP_RGBA},
                                            {BITMAP_INDEXED, 8, BITMAP_INDEXED},
                                            {BITMAP_UV, 24, BITMAP_RGB},
                                            {BITMAP_MAGICK, 32, BITMAP_RGBA}}) {
        const auto bitmap = MakePattern(type, 5, 3);
        EXPECT_EQ(NTBitmap(bitmap.Get(), true).GetDepthColor(), depth);
        const CRef returned(FromQImage(ToQImage(*bitmap)));
        EXPECT_EQ(returned->GetType(), back);
        EXPECT_EQ(BytesOf(*returned->As<rgbaBitmap>()), BytesOf(*bitmap->As<rgbaBitmap>())) << type;
    }

    const auto faint = MakeBitmap<rgbaBitmap>(1, {{200, 100, 50, 128}});
    // A transparency of 128 is an opacity of 127, and the colours are multiplied by it: 200 * 127
    // / 255 gives 99. Without alpha the colours stay as they are.
    EXPECT_EQ(NTBitmap(faint.Get(), true).GetHandle().pixel(0, 0), qRgba(99, 49, 24, 127));
    EXPECT_EQ(NTBitmap(faint.Get(), false).GetHandle().pixel(0, 0), qRgb(200, 100, 50));

    QImage icon(40, 20, QImage::Format_ARGB32);
    icon.fill(kRed);
    EXPECT_EQ(CRef(BitmapFromHIcon(icon))->GetType(), BITMAP_RGB);
    EXPECT_TRUE(StretchCBitmap(icon, 10, 10));
    // The box is 10 by 10, but the proportions of 40 by 20 are kept.
    EXPECT_EQ(icon.size(), QSize(10, 5));
}

TEST(NTBitmap, IsCreatedInEachDepthAndItsCopyKeepsItsOwnColours) {
    NTBitmap picture;
    EXPECT_FALSE(picture.Create(0, 2, 24));
    for (const int bits : {32, 24, 8}) {
        ASSERT_TRUE(picture.Create(3, 2, bits));
        EXPECT_EQ(picture.GetDepthColor(), bits);
        EXPECT_EQ(picture.HasAlpha(), bits == 32);
    }
    // Copied while the picture has 8 bits. The new palette turns index 0 red in the original, and
    // the copy must go on drawing it black.
    const NTBitmap copy(&picture);
    const rgbPixel colors[] = {{255, 0, 0}};
    picture.SetColorMap(colors);
    EXPECT_EQ(Paint([&](CDC* dc) { picture.Draw(dc, 0, 0, 1, 0); }).pixel(2, 1), kRed);
    EXPECT_EQ(Paint([&](CDC* dc) { copy.Draw(dc, 0, 0, 1, 0); }).pixel(2, 1), qRgb(0, 0, 0));
}

TEST(NTBitmap, DrawsWhereItIsTold) {
    const NTBitmap red(MakeUniform<rgbBitmap>(40, 20, {255, 0, 0}).Get(), true);
    const CRect all(0, 0, 100, 100);
    // A quarter of 40 by 20 is 10 by 5, which placed at 3, 4 ends at 13, 9.
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.Draw(dc, 3, 4, 0.25f, 0); }), CRect(3, 4, 13, 9));
    // Fitted to a width of 100 the picture is 50 high, and centring leaves 25 above and below.
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.Draw(dc, all, DRAW_KEEP_ASPECT | DRAW_CENTER); }), CRect(0, 25, 100, 75));
    // The proportions come from the given 10 by 20 and not from the picture, hence 50 by 100.
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.Draw(dc, all, DRAW_KEEP_ASPECT, 10, 20); }), CRect(0, 0, 50, 100));
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.DrawToFit(dc, all, DRAW_CENTER | DRAW_NEVER_ENLARGE); }),
              CRect(30, 40, 70, 60));
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.AlphaDrawToFit(dc, all, 0.5, 0); }), CRect(0, 0, 100, 50));
    EXPECT_EQ(FindPainted([&](CDC* dc) { red.TransparentDrawToFit(dc, all, 0, 1, DRAW_CENTER); }),
              CRect(0, 25, 100, 75));
    EXPECT_TRUE(FindPainted([&](CDC* dc) { NTBitmap().DrawToFit(dc, all, DRAW_CENTER); }).IsRectEmpty());
}

TEST(NTBitmap, BlendsOnlyWhenAsked) {
    const NTBitmap half(MakeBitmap<rgbaBitmap>(2, {{255, 0, 0, 0}, {9, 9, 9, 255}}).Get(), true);
    const auto view = [&](unsigned flags) {
        // Shows just the second pixel, which is fully transparent. Unblended it comes out black,
        // since its colour was multiplied by an opacity of zero.
        return Paint([&](CDC* dc) { half.DrawInViewport(dc, {1, 0, 2, 1}, {8, 8, 40, 40}, flags); });
    };
    EXPECT_EQ(view(0).pixel(20, 10), qRgb(0, 0, 0));
    EXPECT_EQ(view(DRAW_BLEND).pixel(20, 10), kGround);
    const QImage checkered = view(DRAW_BLEND | DRAW_CHECKERBOARD);
    EXPECT_EQ(checkered.pixel(15, 10), qRgb(128, 128, 128));
    // A square of the checkerboard ends between 15 and 16. The pixel at 7 lies just outside the
    // viewport and must stay untouched.
    EXPECT_EQ(checkered.pixel(16, 10), qRgb(192, 192, 192));
    EXPECT_EQ(checkered.pixel(7, 10), kGround);

    // The key 0xFF is red in this byte order, so the first pixel is left out and the second is
    // drawn.
    const QImage keyed = Paint([&](CDC* dc) { half.DrawTransparent(dc, 0, 0, 0xFF, 1, -1, -1, false); });
    EXPECT_EQ(keyed.pixel(0, 0), kGround);
    EXPECT_EQ(keyed.pixel(1, 0), qRgb(0, 0, 0));
    EXPECT_NEAR(qRed(Paint([&](CDC* dc) { half.DrawAlpha(dc, {0, 0, 2, 1}, 0.5, 0); }).pixel(0, 0)), 127, 1);
}

TEST(NTBitmap, AveragesWhatItReducesStrongly) {
    const CRef lines(new g8Bitmap(80, 80));
    for (int y = 0; y < 80; y += 8) std::fill_n(lines->GetLine(y), 80, g8Pixel{240});
    NTBitmap picture(lines.Get(), false);
    const auto reduce = [&](const CRect& part) {
        return qRed(Paint([&](CDC* dc) { picture.DrawInViewport(dc, part, {0, 0, 10, 1}, 0); }).pixel(5, 0));
    };
    // One line in eight is 240 and the others are 0, so the average is 240 / 8 = 30. Picking
    // single lines would give 0 or 240.
    EXPECT_NEAR(reduce({0, 0, 80, 80}), 30, 3);
    // Rows 1 to 7 contain none of the bright lines. A reduced picture kept from the call before
    // must not be used again, neither for another part nor, below, after the pixels were changed
    // through the handle.
    EXPECT_EQ(reduce({0, 1, 80, 8}), 0) << "another part";
    picture.GetHandle().fill(Qt::white);
    EXPECT_EQ(reduce({0, 1, 80, 8}), 255) << "other pixels";
}

TEST(NTBitmap, CapturesAWindow) {
    QWidget window;
    window.setPalette(QPalette(Qt::red, Qt::red));
    // The window is never shown, so its content cannot be taken from the screen.
    const std::unique_ptr<NTBitmap> part(NTBitmap::Capture(&window, {5, 5, 25, 15}));
    EXPECT_EQ(part->GetHandle().size(), QSize(20, 10));
    EXPECT_EQ(part->GetHandle().pixel(3, 3), kRed);
}
