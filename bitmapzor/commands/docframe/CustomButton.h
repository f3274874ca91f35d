#pragma once

#include "bitmapzor/dialogs/display/NTBitmap.h"

#include <QPushButton>
#include <functional>

/// Without one of the first three, the button shows its text, which may hold markup.
enum CUSTOM_BUTTON_DRAW : unsigned {
    BUTTON_FILL = 0x01,        ///< with the background colour
    BUTTON_FIT_IMAGE = 0x02,   ///< fitted and centred
    BUTTON_TRANSPARENT = 0x04, ///< the image at its size, at the top left
    BUTTON_CONTENT_MASK = 0xFF,
    BUTTON_EDGE = 0x100,
    BUTTON_NO_ERASE = 0x200,      ///< the content covers the whole button
    BUTTON_CENTER = 0x400,        ///< the transparent image
    BUTTON_SIZE_TO_IMAGE = 0x800, ///< when an image is set
    BUTTON_STRETCH_IMAGE = 0x1000,
};

/// A button that shows a picture, a colour, or a text with markup. The setters of pictures replace the flags.
class CCustomButton : public QPushButton {
    Q_OBJECT
public:
    explicit CCustomButton(QWidget* parent = nullptr) : QPushButton(parent) {}

    void SetBitmap(const QImage& image, unsigned flags) { SetImage(image, flags | BUTTON_FIT_IMAGE); }
    void SetBitmap(unsigned pictureId, unsigned flags) { SetBitmap(Render(pictureId), flags); }
    /// These copy the picture; null shows the text again.
    void SetBitmap(const Bitmap* image, unsigned flags);
    void SetBitmap(const NTBitmap* image, unsigned flags);
    /// The parent shows through the picture's pixels of that colour.
    void SetTransparentBitmap(unsigned pictureId, const QColor& transparent, unsigned flags);
    /// The parent shows through where the mask is white; without a mask (0), by the picture's own alpha.
    void SetTransparentBitmap(unsigned pictureId, unsigned flags, unsigned maskId = 0);
    const NTBitmap* GetBitmap() const { return &m_image; }

    void SetBackgroundColor(COLORREF color);
    COLORREF GetBackgroundColor() const { return m_background; }
    /// Draws over the picture or the colour.
    void SetDrawingCallback(std::function<void(CDC&)> callback);
    /// Of the text; with `wrap` it may take several lines.
    void SetTextAlignment(Qt::Alignment alignment, bool wrap);

    void SetFlags(unsigned flags);
    void SetFlag(unsigned flags, bool on) { SetFlags(on ? m_flags | flags : m_flags & ~flags); }
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void Draw(CDC& dc, const QRect& content, bool disabled);
    /// Where the content goes.
    QRect GetUsefulRect() const { return rect() - GetBorder(); }
    /// Around that much content, keeping the centre.
    void ResizeButton(const QSize& content);
    void paintEvent(QPaintEvent* event) override;

private:
    QMargins GetBorder() const;
    unsigned GetTextFlags() const;
    QImage Render(unsigned pictureId) const;
    void SetImage(const QImage& image, unsigned flags);

    NTBitmap m_image;
    COLORREF m_background = 0;
    std::function<void(CDC&)> m_callback;
    unsigned m_flags = BUTTON_EDGE;
    Qt::Alignment m_alignment = Qt::AlignCenter;
    bool m_wrap = false;
};
