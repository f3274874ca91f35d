/*
 * Draws text on bitmaps and gives them a photo frame or a drop shadow. Polaroid and Shadow let
 * ImageMagick make the effect on a copy of the image, then have LayOnCanvas put the pieces on a
 * fresh canvas that replaces the original. With `opacityOnly` they lay the effect's opacity
 * channel on white instead of its colours on the canvas colour. Text and captions get their font
 * through FindFont, which looks for an installed one.
 */
#include "bitmapzor/image/magick/MagickTools.h"

#include <numbers>

using Magick::Image;

namespace {

constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;

/// The name of an installed font: that one, or else the first of its kin. Empty leaves the choice to ImageMagick.
std::string FindFont(const CString& font) {
    // Each name is tried as given and then with dashes for spaces, so "Liberation Sans" also finds
    // "Liberation-Sans". The wanted font comes first and the substitutes only when it is missing.
    for (const std::string& name : {ToUtf8(font), std::string("Liberation-Sans"), std::string("DejaVu-Sans")}) {
        const CMagickErrors errors;
        const MagickCore::TypeInfo* type = MagickCore::GetTypeInfo(name.c_str(), errors);
        std::string dashed = name;
        std::ranges::replace(dashed, ' ', '-');
        if (!type) type = MagickCore::GetTypeInfo(dashed.c_str(), errors);
        if (type && type->name) return type->name;
    }
    return {};
}

/// In a caption ImageMagick would read "@" as a file to load, and "%" as something to compute.
std::string QuoteCaption(const CString& caption) {
    std::string quoted;
    for (const char c : ToUtf8(caption)) {
        if (c == '@' || c == '%' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted;
}

// The image is held by reference and must outlive the LayOnCanvas call.
struct Sheet {
    const Image& image;
    CPoint place;
};

/// Replaces the image by a canvas with the sheets laid on it; a grey image stays grey.
void LayOnCanvas(Image& image, CSize size, uint32_t color, std::initializer_list<Sheet> sheets) {
    // The canvas is separate from the image because the image may itself be one of the sheets, as
    // in Shadow. It is overwritten only at the end, when all sheets have been laid.
    const std::unique_ptr<Image> canvas(
        magickBitmap::NewMagickImage({size_t(size.cx), size_t(size.cy)}, ToMagickColor(color)));
    // Later sheets cover earlier ones.
    for (const Sheet& sheet : sheets)
        canvas->composite(sheet.image, sheet.place.x, sheet.place.y, MagickCore::OverCompositeOp);
    if (IsGrayColorspace(image.colorSpace())) {
        canvas->image()->intensity = MagickCore::Rec601LumaPixelIntensityMethod;
        canvas->colorSpace(MagickCore::GRAYColorspace);
    }
    MagickCore::CloneImageProperties(canvas->image(), image.constImage());
    image = *canvas;
}

}

bool magickBitmap::Annotate(const CString& text, uint32_t color, uint8_t opacity, unsigned pointSize, CString& font,
                            CRect& box, float radians, MagickCore::GravityType gravity) {
    if (IsEmpty()) return false;
    // Font and box are also results: the caller gets back the defaults that were filled in.
    if (font.IsEmpty()) font = L"Arial";
    if (box.IsRectNull()) box = {0, 0, m_width, m_height};

    return ChangeColors(*this, [&](Image& image) {
        Magick::Color ink = ToMagickColor(color);
        // ImageMagick counts transparency here, so the opacity is turned round: 255 becomes 0,
        // which is solid ink.
        ink.alphaQuantum(WidenSample(255 - opacity));
        image.fillColor(ink);
        image.font(FindFont(font));
        image.fontPointsize(pointSize);
        // The text is measured at 10 points and scaled in proportion, with a tenth to spare. A
        // trial width of 90 gives 90 * 1.1 + 1 = 100, so a picture 600 wide gets 600 / 100 * 10 =
        // 60 points. The added 1 avoids dividing by zero for text without width, and the size does
        // not fall below 1 point.
        if (pointSize == kFitWidth) {
            constexpr double kTrialSize = 10, kMargin = 1.1;
            Magick::TypeMetric metrics;
            image.fontPointsize(kTrialSize);
            image.fontTypeMetricsMultiline(ToUtf8(text), &metrics);
            image.fontPointsize(std::max(m_width / (metrics.textWidth() * kMargin + 1) * kTrialSize, 1.0));
        }
        const CSize size = box.Normalized().Size();
        image.annotate(ToUtf8(text), Magick::Geometry(size_t(size.cx), size_t(size.cy)), gravity,
                       radians * 180 / std::numbers::pi);
    });
}

bool Bitmap::Polaroid(const CString& caption, float degrees, uint32_t background, uint32_t canvas, bool opacityOnly) {
    return ChangeOnBackground(*this, background, [&](Image& image) {
        // The pointer frees the drawing settings on every way out, also when ImageMagick throws.
        const std::unique_ptr<MagickCore::DrawInfo, decltype(&MagickCore::DestroyDrawInfo)> style(
            MagickCore::AcquireDrawInfo(), MagickCore::DestroyDrawInfo);
        style->gravity = MagickCore::SouthGravity; // centres the text; an alignment besides would push it off the photo
        if (const std::string font = FindFont(L"Arial"); !font.empty())
            MagickCore::CloneString(&style->font, font.c_str());

        Image photo = image;
        // Copies of a Magick++ image share their data until one is modified. This call separates
        // the photo, so that the caption set through the raw pointer does not land on the original
        // too.
        photo.modifyImage();
        MagickCore::SetImageProperty(photo.image(), "Caption", QuoteCaption(caption).c_str());
        Transform(photo, MagickCore::PolaroidImage, style.get(), degrees);
        if (opacityOnly) photo.channel(MagickCore::OpacityChannel);
        LayOnCanvas(image, {int(photo.columns()), int(photo.rows())}, opacityOnly ? kWhite : canvas, {{photo, {}}});
    });
}

bool Bitmap::Shadow(float opacityPercent, float blur, const CFSize& offset, uint32_t shadow, uint32_t canvas,
                    bool opacityOnly) {
    // Written this way round, the test refuses a blur that is not a number as well as a negative
    // one.
    if (!(blur >= 0)) return false;
    CFRect pictureBox = CRect(0, 0, m_width, m_height), shadowBox = pictureBox, canvasBox;
    shadowBox.InflateRect(blur, blur);
    shadowBox.OffsetRect(offset.cx, offset.cy);
    canvasBox.UnionRect(pictureBox, shadowBox);
    // Moves everything so that the canvas starts at 0, 0. A 100 by 80 picture with blur 4 and
    // offset (-10, -10) has its shadow from (-14, -14), so the picture moves to (14, 14) on a
    // canvas of 114 by 94. The canvas box must come last, as the shift is read from it.
    for (CFRect* box : {&pictureBox, &shadowBox, &canvasBox}) box->OffsetRect(-canvasBox.left, -canvasBox.top);

    return ChangeOnBackground(*this, opacityOnly ? kBlack : shadow, [&](Image& image) {
        Image cast = image;
        Transform(cast, MagickCore::ShadowImage, opacityPercent, blur * 0.5, 0, 0);
        if (opacityOnly) cast.channel(MagickCore::OpacityChannel);
        // The shadow goes down first and the picture over it.
        LayOnCanvas(image, CRect(canvasBox).Size(), opacityOnly ? kWhite : canvas,
                    {{cast, CRect(shadowBox).TopLeft()}, {image, CRect(pictureBox).TopLeft()}});
    });
}
