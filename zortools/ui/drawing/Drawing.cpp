/*
 * Draws text, images and see-through shapes with a `QPainter`, whose state is put back after each
 * call. The image functions all end in `AlphaBlendU`: `AlphaBlendCK` first makes the key's colour
 * transparent, `TransparentBltU` is the same at full opacity, and `DrawTransparentCBitmap` picks
 * one of the two.
 */
#include "zortools/ui/drawing/Drawing.h"

#include "platform/ui/QtText.h"

#include <QPainter>

void DrawCenteredText(CDC* dc, const CString& text, const CRect& rect, COLORREF textColor, COLORREF backColor,
                      const QFont* font) {
    dc->save();
    if (font) dc->setFont(*font);
    dc->setPen(ToQColor(textColor));
    const int options = Qt::AlignCenter | Qt::TextSingleLine | Qt::TextDontClip;
    // Fills only the extent of the text, not the whole of `rect`.
    if (backColor != CLR_NONE)
        dc->fillRect(dc->boundingRect(ToQt(rect), options, ToQString(text)), ToQColor(backColor));
    dc->drawText(ToQt(rect), options, ToQString(text));
    dc->restore();
}

bool AlphaBlendU(CDC* dc, const CRect& target, const QImage& image, const CRect& source, int alpha) {
    if (target.IsRectEmpty() || source.IsRectEmpty() || image.isNull()) return false;
    const qreal opacity = dc->opacity();
    // Multiplies with the opacity the painter already has: 0.5 and an alpha of 51 give 0.1.
    dc->setOpacity(opacity * alpha / 255);
    dc->drawImage(ToQt(target), image, ToQt(source));
    dc->setOpacity(opacity);
    return true;
}

bool AlphaBlendCK(CDC* dc, const CRect& target, const QImage& image, const CRect& source, int alpha, COLORREF key) {
    // The format has 32 bits per pixel and no padding between rows, so the pixels can be treated
    // as one array. `bits` detaches the copy, which leaves the caller's image as it was.
    QImage keyed = image.convertToFormat(QImage::Format_ARGB32);
    auto* pixels = reinterpret_cast<QRgb*>(keyed.bits());
    // `rgb` gives the key full alpha, so only opaque pixels of exactly that colour vanish; a
    // half-transparent one stays.
    std::replace(pixels, pixels + keyed.sizeInBytes() / sizeof(QRgb), ToQColor(key).rgb(), QRgb(0));
    return AlphaBlendU(dc, target, keyed, source, alpha);
}

bool TransparentBltU(CDC* dc, const CRect& target, const QImage& image, const CRect& source, COLORREF key) {
    return AlphaBlendCK(dc, target, image, source, 255, key);
}

void DrawTransparentCBitmap(CDC* dc, const QImage& image, int x, int y, COLORREF key, float opacity, int cx, int cy,
                            bool blendWithoutKey) {
    if (!dc) return;
    const CRect target(CPoint(x, y), CSize(cx == -1 ? image.width() : cx, cy == -1 ? image.height() : cy));
    const int alpha = CRGBColor::ToByte(opacity * 255);
    if (blendWithoutKey)
        AlphaBlendU(dc, target, image, FromQt(image.rect()), alpha);
    else
        AlphaBlendCK(dc, target, image, FromQt(image.rect()), alpha, key);
}

void ShadeRect(CDC* dc, const CRect& rect, COLORREF color, uint8_t alpha) {
    // The corners go round the rectangle; in a crossed order the polygon would be an hourglass.
    // `ShadeRgn` overwrites this local array, not the caller's rectangle.
    CPoint corners[] = {rect.TopLeft(), {rect.left, rect.bottom}, rect.BottomRight(), {rect.right, rect.top}};
    ShadeRgn(dc, corners, color, alpha);
}

void ShadeRgn(CDC* dc, std::span<CPoint> points, COLORREF color, uint8_t alpha) {
    // Taken before `resetTransform`, which would leave nothing to invert. With a painter moved by
    // (10, 20), the device point (15, 25) is shaded where it is and comes back as (5, 5).
    const QTransform toLogical = dc->worldTransform().inverted();
    QPolygon polygon;
    for (CPoint& point : points) {
        polygon.append(ToQt(point));
        point = FromQt(toLogical.map(ToQt(point)));
    }
    QColor shade = ToQColor(color);
    shade.setAlpha(alpha);
    dc->save();
    dc->resetTransform();
    dc->setRenderHint(QPainter::Antialiasing);
    dc->setPen(Qt::NoPen);
    dc->setBrush(shade);
    dc->drawPolygon(polygon);
    dc->restore();
}
