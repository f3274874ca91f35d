/*
 * Draws the stored QImage through a painter in three ways: with its colours taken as opaque,
 * blended by its alpha, or with a key colour left out. The methods differ in how they work out the
 * source and destination rectangles and prepare the pixels, and then hand over to Stretch, which
 * does the painting. The widget variants open a painter on the widget and call their painter
 * counterpart. Strong smooth reductions are kept in m_reduction, which these const methods change.
 */
#include "bitmapzor/dialogs/display/NTBitmap.h"

#include <QPainter>
#include <QWidget>
#include <algorithm>

namespace {

/// Shares the image's pixels where it can, and then must not outlive them.
QImage GetPart(const QImage& image, const QRect& rect) {
    // Wraps the memory of 32-bit pixels without copying: with a left edge of 10 the part begins 40
    // bytes into its first row and keeps the stride of the whole image. The rectangle must
    // therefore lie inside the image. Other depths are copied, as their pixels are not the size of
    // QRgb.
    if (image.depth() != 32) return image.copy(rect);
    return {image.constScanLine(rect.top()) + rect.left() * sizeof(QRgb), rect.width(), rect.height(),
            image.bytesPerLine(), image.format()};
}

/// The stored colours, all opaque.
QImage WithoutAlpha(QImage image) {
    if (!image.hasAlphaChannel()) return image;
    // Half-transparent red is stored as 128 when premultiplied, and a normal conversion would
    // divide it back to 255. The image is a parameter by value, so the caller's format does not
    // change.
    image.reinterpretAsFormat(QImage::Format_ARGB32); // so that the conversion divides by no alpha
    return std::move(image).convertToFormat(QImage::Format_RGB32);
}

QImage WithoutColor(const QImage& image, COLORREF key) {
    QImage keyed = WithoutAlpha(image).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    // WithoutAlpha has made each pixel opaque, so premultiplying changed no colour and the key,
    // also opaque, can be compared as a whole QRgb. Just exact matches become transparent. This
    // happens before scaling, which would mix the key with its neighbours.
    for (int y = 0; y < keyed.height(); y++)
        std::ranges::replace(std::span(reinterpret_cast<QRgb*>(keyed.scanLine(y)), size_t(keyed.width())),
                             ToQColor(key).rgb(), QRgb(0));
    return keyed;
}

void DrawCheckerboard(QPainter& painter, const CRect& rect) {
    constexpr int kSide = 16;
    QImage tile(2 * kSide, 2 * kSide, QImage::Format_RGB32);
    // Squares of 16 pixels: (20, 5) gives 1 + 0, odd and light, while (20, 20) gives 1 + 1, even
    // and dark. The tile holds two squares each way, so it repeats without a seam.
    for (int y = 0; y < tile.height(); y++)
        for (int x = 0; x < tile.width(); x++)
            tile.setPixel(x, y, (x / kSide + y / kSide) % 2 ? qRgb(192, 192, 192) : qRgb(128, 128, 128));
    painter.fillRect(ToQt(rect), QBrush(tile));
}

}

void NTBitmap::Stretch(QPainter& painter, const QImage& image, const CRect& source, const CRect& destination,
                       unsigned flags, float opacity) const {
    // Callers rely on this for an empty picture and for a zoom that leaves no pixels.
    if (image.isNull() || source.IsRectEmpty() || destination.IsRectEmpty()) return;
    const bool smooth = !(flags & DRAW_FAST);
    painter.save();
    // Multiplies with what the painter already has: 0.5 on a painter at 0.5 draws at 0.25. The
    // restore below gives the painter its own values back.
    painter.setOpacity(painter.opacity() * opacity);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);

    // The painter mixes only four neighbours, which would let fine patterns flicker through a strong reduction.
    const QRect part = ToQt(source);
    // The size in device pixels, so that a scaled painter counts too, and at least 1 by 1 for a
    // destination that shrinks to nothing.
    const QSize dots = painter.deviceTransform().mapRect(ToQt(destination)).size().expandedTo({1, 1});
    // A part 1000 wide is reduced beforehand for 300 dots, as 1000 > 600, but not for 600. The
    // size is bounded by the part, so a side that grows is left to the painter: 1000 by 10 for 300
    // by 40 dots is kept as 300 by 10. The contains check protects GetPart, which computes
    // addresses from the rectangle.
    if (smooth && (part.width() > 2 * dots.width() || part.height() > 2 * dots.height()) && image.rect().contains(part))
        painter.drawImage(ToQt(destination), m_reduction.Get(image, part, dots.boundedTo(part.size())));
    else
        painter.drawImage(ToQt(destination), image, part);
    painter.restore();
}

const QImage& NTBitmap::Reduction::Get(const QImage& image, const QRect& wanted, QSize size) {
    // The cache key changes when the image's pixels are altered, so painting into the picture
    // makes this reduction stale. Stretch asks for a size smaller than the part in at least one
    // direction. That matters because scaled returns the same pixels for an equal size, and those
    // may be borrowed from the image by GetPart.
    if (imageKey != image.cacheKey() || part != wanted || pixels.size() != size)
        *this = {image.cacheKey(), wanted,
                 GetPart(image, wanted).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)};
    return pixels;
}

CRect NTBitmap::GetSource(int width, int height) const {
    return {0, 0, width == -1 ? GetWidth() : width, height == -1 ? GetHeight() : height};
}

CRect NTBitmap::GetZoomed(int x, int y, float zoom) const {
    // Fractions are cut off: a width of 101 at a zoom of 0.5 becomes 50.
    return {CPoint(x, y), CSize(int(float(GetWidth()) * zoom), int(float(GetHeight()) * zoom))};
}

CRect NTBitmap::GetFitted(const CRect& rect, unsigned flags) const {
    int x, y;
    float zoom;
    DrawToFitInfo(x, y, zoom, rect, flags);
    return GetZoomed(x, y, zoom);
}

void NTBitmap::DrawToFitInfo(int& x, int& y, float& zoom, const CRect& rect, unsigned flags) const {
    const float width = float(GetWidth()), height = float(GetHeight());
    // The tighter side decides: 400 by 200 in a square of 200 gives min(0.5, 1) = 0.5, so 200 by
    // 100, and centring moves it down by 50. An empty picture gets 1 instead of a division by
    // zero.
    zoom = m_image.isNull() ? 1 : std::min(float(rect.Width()) / width, float(rect.Height()) / height);
    if (flags & DRAW_NEVER_ENLARGE) zoom = std::min(zoom, 1.f);
    x = rect.left;
    y = rect.top;
    if (!(flags & DRAW_CENTER)) return;
    x += int(float(rect.Width()) - width * zoom) / 2;
    y += int(float(rect.Height()) - height * zoom) / 2;
}

void NTBitmap::Draw(CDC* dc, int x, int y, float zoom, unsigned flags) const {
    Stretch(*dc, WithoutAlpha(m_image), GetSource(), GetZoomed(x, y, zoom), flags);
}

void NTBitmap::Draw(QWidget* window, int x, int y, float zoom, unsigned flags) const {
    QPainter painter(window);
    Draw(&painter, x, y, zoom, flags);
}

bool NTBitmap::Draw(CDC* dc, const CRect& rect, unsigned flags, int sourceWidth, int sourceHeight) const {
    if (!dc->isActive()) return false;
    const CRect source = GetSource(sourceWidth, sourceHeight);
    CRect destination = rect;
    if (flags & DRAW_KEEP_ASPECT) {
        // The proportions are those of the source size asked for, which need not be the picture's:
        // 400 by 200 in a square of 100 becomes 100 by 50, and centring moves it down by 25.
        destination = {rect.TopLeft(), FromQt(ToQt(source.Size()).scaled(ToQt(rect.Size()), Qt::KeepAspectRatio))};
        if (flags & DRAW_CENTER)
            destination.OffsetRect((rect.Width() - destination.Width()) / 2,
                                   (rect.Height() - destination.Height()) / 2);
    }
    Stretch(*dc, WithoutAlpha(m_image), source, destination, flags);
    return true;
}

void NTBitmap::DrawToFit(CDC* dc, const CRect& rect, unsigned flags) const {
    Stretch(*dc, WithoutAlpha(m_image), GetSource(), GetFitted(rect, flags), flags);
}

void NTBitmap::DrawToFit(QWidget* window) const {
    QPainter painter(window);
    DrawToFit(&painter, FromQt(window->rect()), DRAW_CENTER);
}

void NTBitmap::DrawInViewport(CDC* dc, const CRect& source, const CRect& destination, unsigned flags) const {
    // Both the flag and an alpha channel are needed; otherwise the stored colours are drawn as
    // opaque.
    if (flags & DRAW_BLEND && HasAlpha()) return AlphaDrawInViewport(dc, source, destination, 1, flags);
    Stretch(*dc, WithoutAlpha(m_image), source, destination, flags);
}

void NTBitmap::DrawInViewport(QWidget* window, const CRect& source, const CRect& destination, unsigned flags) const {
    QPainter painter(window);
    DrawInViewport(&painter, source, destination, flags);
}

void NTBitmap::DrawAlpha(CDC* dc, const CRect& rect, float opacity, unsigned flags, int sourceWidth,
                         int sourceHeight) const {
    if (opacity == 1 && !HasAlpha())
        Draw(dc, rect, flags, sourceWidth, sourceHeight);
    else
        Stretch(*dc, m_image, GetSource(sourceWidth, sourceHeight), rect, flags, opacity);
}

void NTBitmap::AlphaDrawToFit(CDC* dc, const CRect& rect, float opacity, unsigned flags) const {
    Stretch(*dc, m_image, GetSource(), GetFitted(rect, flags), flags, opacity);
}

void NTBitmap::AlphaDrawInViewport(CDC* dc, const CRect& source, const CRect& destination, float opacity,
                                   unsigned flags) const {
    // Drawn first, so that the picture lies over it, and left out when an opaque picture would
    // cover it anyway.
    if (flags & DRAW_CHECKERBOARD && !m_image.isNull() && (HasAlpha() || opacity < 1))
        DrawCheckerboard(*dc, destination);
    Stretch(*dc, m_image, source, destination, flags, opacity);
}

void NTBitmap::DrawTransparent(CDC* dc, int x, int y, COLORREF key, float opacity, int width, int height,
                               bool ownAlpha) const {
    // The whole picture is the source; width and height give the size on the device, where -1
    // means the picture's own.
    Stretch(*dc, ownAlpha ? m_image : WithoutColor(m_image, key), GetSource(),
            {CPoint(x, y), GetSource(width, height).Size()}, 0, opacity);
}

void NTBitmap::TransparentDrawToFit(CDC* dc, const CRect& rect, COLORREF key, float opacity, unsigned flags) const {
    const CRect fitted = GetFitted(rect, flags);
    DrawTransparent(dc, fitted.left, fitted.top, key, opacity, fitted.Width(), fitted.Height(), flags & DRAW_OWN_ALPHA);
}
