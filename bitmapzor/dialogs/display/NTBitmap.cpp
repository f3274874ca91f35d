/*
 * Holds a picture as a `QImage` and fills it from bitmaps, icons, numbered pictures, the screen or
 * a widget. Each way of filling replaces `m_image` entirely, and a null image stands for an empty
 * bitmap. The pixel format carries the meaning: indexed with a colour table, 32 bits without
 * alpha, or premultiplied alpha.
 */
#include "bitmapzor/dialogs/display/NTBitmap.h"

#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/ui/Pictures.h"

#include <QCursor>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QWidget>

// The temporary reference keeps the converted bitmap until the other constructor has finished with
// it.
NTBitmap::NTBitmap(const QImage& icon, bool keepAlpha) : NTBitmap(CRef(BitmapFromHIcon(icon)).Get(), keepAlpha) {}

bool NTBitmap::Attach(const NTBitmap* source) {
    // Both share the pixels until one of them is written to, when Qt makes a copy.
    m_image = source ? source->m_image : QImage();
    return true;
}

bool NTBitmap::Attach(const Bitmap* bitmap, bool keepAlpha, bool premultiply) {
    m_image = bitmap ? ToQImage(*bitmap, keepAlpha, premultiply) : QImage();
    // Null and empty bitmaps succeed and leave this one empty; false means that a bitmap with
    // content could not be converted.
    return !bitmap || bitmap->IsEmpty() || !m_image.isNull();
}

bool NTBitmap::Attach(unsigned pictureId) { return ConvertFromCBitmap(RenderPicture(pictureId)); }

bool NTBitmap::Create(int width, int height, int bits) {
    // Up to 8 bits gives 256 indexed colours, 32 gives alpha, and 16 or 24 are stored as 32 bits
    // without alpha.
    m_image = QImage(width, height,
                     bits <= 8    ? QImage::Format_Indexed8
                     : bits == 32 ? QImage::Format_ARGB32_Premultiplied
                                  : QImage::Format_RGB32);
    if (m_image.isNull()) return false;
    if (bits <= 8) m_image.setColorTable(QList<QRgb>(256, qRgb(0, 0, 0)));
    // Zero is palette entry 0, which is black, or with alpha a transparent pixel.
    m_image.fill(0u);
    return true;
}

void NTBitmap::SetColorMap(std::span<const rgbPixel> colors) {
    // Surplus colours are ignored and entries without a new colour keep theirs: 16 colours change
    // entries 0 to 15 of 256. An image without a colour table isn't changed.
    for (size_t i = 0; i < std::min(colors.size(), size_t(m_image.colorCount())); i++)
        m_image.setColor(int(i), qRgb(colors[i].r, colors[i].g, colors[i].b));
}

bool NTBitmap::ConvertFromCBitmap(const QImage& image) {
    m_image =
        image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    return !m_image.isNull();
}

bool NTBitmap::ConvertToCBitmap(QImage& image) const {
    image = m_image;
    return !image.isNull();
}

int NTBitmap::GetDepthColor() const {
    // Pixels without alpha take 32 bits but count as 24; an indexed image gives 8 and an empty one
    // 0.
    return m_image.isNull() || HasAlpha() ? m_image.depth() : std::min(m_image.depth(), 24);
}

// `rect` is in the window's coordinates, or without a window in those of the desktop. The caller
// owns the result, which is an empty bitmap and not null when no screen contains the centre of
// `rect`.
NTBitmap* NTBitmap::Capture(QWidget* window, const CRect& rect, const QCursor* cursor) {
    QPixmap pixels;
    if (window) {
        pixels = window->grab(ToQt(rect));
    } else if (QScreen* screen = QGuiApplication::screenAt(ToQt(rect.CenterPoint()))) {
        // `grabWindow` counts from the screen's own corner: x = 2000 on a screen that starts at
        // 1920 becomes 80.
        const QPoint corner = ToQt(rect.TopLeft()) - screen->geometry().topLeft();
        pixels = screen->grabWindow(0, corner.x(), corner.y(), rect.Width(), rect.Height());
    }
    if (cursor && !pixels.isNull()) {
        const QPoint pointer = window ? window->mapFromGlobal(QCursor::pos()) : QCursor::pos();
        // With the pointer at x = 110, `rect` from 100 and a hot spot at 4, the cursor is drawn at
        // 6.
        QPainter(&pixels).drawPixmap(pointer - ToQt(rect.TopLeft()) - cursor->hotSpot(), cursor->pixmap());
    }
    return new NTBitmap(pixels.toImage());
}

// Takes centimetres and rounds down: 10 cm at 300 dots per inch is 1181 pixels.
CSize NTBitmap::GetPixelPrintSize(const CDC* dc, float width, float height) {
    constexpr float kCentimetresPerInch = 2.54f;
    return {int(float(dc->device()->logicalDpiX()) * (width / kCentimetresPerInch)),
            int(float(dc->device()->logicalDpiY()) * (height / kCentimetresPerInch))};
}
