#pragma once

#include "zortools/ui/drawing/QtGraphics.h"

#include <QImage>

#include <span>

class Bitmap;
class QCursor;
class QWidget;
struct rgbPixel;

enum DrawBitmapFlags : unsigned {
    DRAW_KEEP_ASPECT = 0x1,
    DRAW_CENTER = 0x2,
    DRAW_NEVER_ENLARGE = 0x4,
    DRAW_FAST = 0x8,       ///< the nearest pixel, instead of a smooth stretch
    DRAW_OWN_ALPHA = 0x10, ///< instead of a key colour
    DRAW_BLEND = 0x20,
    DRAW_CHECKERBOARD = 0x40,
};

/// A picture ready for screens and printers, in 8, 24 or 32 bits. It needs no display, and serves any one thread at a
/// time. An empty one draws nothing. Drawing on a widget is for that widget's paint event.
class NTBitmap {
public:
    NTBitmap() = default;
    explicit NTBitmap(const NTBitmap* source) { Attach(source); }
    NTBitmap(const Bitmap* bitmap, bool keepAlpha) { Attach(bitmap, keepAlpha, true); }
    explicit NTBitmap(const QImage& image) { ConvertFromCBitmap(image); }
    NTBitmap(const QImage& icon, bool keepAlpha);
    explicit NTBitmap(unsigned pictureId) { Attach(pictureId); }

    /// Null leaves this one empty.
    bool Attach(const NTBitmap* source);
    bool Attach(const Bitmap* bitmap, bool keepAlpha, bool premultiply);
    /// One of our numbered pictures; false for an unknown number.
    bool Attach(unsigned pictureId);
    /// Zeros of 8, 24 or 32 bits.
    bool Create(int width, int height, int bits);
    /// For 8 bits.
    void SetColorMap(std::span<const rgbPixel> colors);
    /// 32 bits for an image with alpha, else 24.
    bool ConvertFromCBitmap(const QImage& image);
    bool ConvertToCBitmap(QImage& image) const;
    void Detach() { m_image = {}; }
    QImage SafeDetach() { return std::exchange(m_image, {}); }

    const QImage& GetHandle() const { return m_image; }
    /// For painting into the picture.
    QImage& GetHandle() { return m_image; }
    int GetWidth() const { return m_image.width(); }
    int GetHeight() const { return m_image.height(); }
    /// 0 when empty.
    int GetDepthColor() const;
    bool HasAlpha() const { return m_image.hasAlphaChannel(); }

    /// A new picture of a part of a window, or without one of the screen, with a cursor that has a picture drawn where
    /// the pointer is. Empty where the desktop does not show its pixels.
    static NTBitmap* Capture(QWidget* window, const CRect& rect, const QCursor* cursor = nullptr);
    static NTBitmap* Capture(const CRect& rect, const QCursor* cursor = nullptr) {
        return Capture(nullptr, rect, cursor);
    }
    /// From centimetres to the device's pixels.
    static CSize GetPixelPrintSize(const CDC* dc, float width, float height);

    // These ignore alpha: what is transparent shows as it is stored, black when premultiplied. A source size of -1 is
    // the picture's.

    void Draw(CDC* dc, int x, int y, float zoom, unsigned flags) const;
    void Draw(QWidget* window, int x, int y, float zoom, unsigned flags) const;
    /// False when the painter is not active.
    bool Draw(CDC* dc, const CRect& rect, unsigned flags, int sourceWidth = -1, int sourceHeight = -1) const;
    void DrawToFit(CDC* dc, const CRect& rect, unsigned flags) const;
    void DrawToFit(QWidget* window) const;
    /// Where and how large DrawToFit draws.
    void DrawToFitInfo(int& x, int& y, float& zoom, const CRect& rect, unsigned flags) const;
    /// Blends only with DRAW_BLEND.
    void DrawInViewport(CDC* dc, const CRect& source, const CRect& destination, unsigned flags) const;
    void DrawInViewport(QWidget* window, const CRect& source, const CRect& destination, unsigned flags) const;

    // These blend, by the picture's alpha and an opacity from 0 to 1.

    void DrawAlpha(CDC* dc, const CRect& rect, float opacity, unsigned flags, int sourceWidth = -1,
                   int sourceHeight = -1) const;
    void AlphaDrawToFit(CDC* dc, const CRect& rect, float opacity, unsigned flags) const;
    void AlphaDrawInViewport(CDC* dc, const CRect& source, const CRect& destination, float opacity,
                             unsigned flags) const;

    // These leave out the pixels of a key colour, unless they are to use the picture's own alpha.

    void DrawTransparent(CDC* dc, int x, int y, COLORREF key, float opacity, int width, int height,
                         bool ownAlpha) const;
    void TransparentDrawToFit(CDC* dc, const CRect& rect, COLORREF key, float opacity, unsigned flags) const;

private:
    /// The last strong reduction. A window is painted again for whatever moves over it, such as a rubber band.
    struct Reduction {
        qint64 imageKey = 0;
        QRect part;
        QImage pixels;

        const QImage& Get(const QImage& image, const QRect& wanted, QSize size);
    };

    void Stretch(QPainter& painter, const QImage& image, const CRect& source, const CRect& destination, unsigned flags,
                 float opacity = 1) const;
    CRect GetSource(int width = -1, int height = -1) const;
    CRect GetZoomed(int x, int y, float zoom) const;
    CRect GetFitted(const CRect& rect, unsigned flags) const;

    QImage m_image;
    mutable Reduction m_reduction;
};
