/*
 * Paints the content of a push button itself: a picture, a fill colour or text with markup. The
 * setters store their image or colour and go through SetFlags, which renews the size hint and the
 * painting; the low flag bits then decide which branch Draw takes. An image carries its device
 * pixel ratio, so layout is reckoned in logical pixels while transparency is worked out on
 * physical ones. One border serves the painting, the size hint and the resizing, so these must
 * keep using the same margins.
 */
#include "bitmapzor/commands/docframe/CustomButton.h"

#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/ui/drawing/EnhancedText.h"

#include <QStyleOptionButton>
#include <QStylePainter>

namespace {

constexpr int kMargin = 2;
constexpr double kDisabledOpacity = 0.1;

// Scales each pixel's alpha by what the callback leaves of it: alpha 200 with transparency 51
// becomes 200 * 204 / 255 = 160. ARGB32 is not premultiplied, so the colour bits can stay as they
// are. The callback is asked before its pixel is overwritten, which lets it read the same image.
void MakeTransparent(QImage& image, const std::function<int(int x, int y)>& transparency) {
    image.convertTo(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            image.setPixel(x, y, (pixel & RGB_MASK) | QRgb(qAlpha(pixel) * (255 - transparency(x, y)) / 255) << 24);
        }
    }
}

}

// At a ratio of 2, a 16 x 16 picture is drawn with 32 x 32 pixels, and the ratio set afterwards
// makes it count as 16 x 16 again.
QImage CCustomButton::Render(unsigned pictureId) const {
    QImage image = RenderPicture(pictureId, GetPictureSize(pictureId) * devicePixelRatio());
    image.setDevicePixelRatio(devicePixelRatio());
    return image;
}

void CCustomButton::SetImage(const QImage& image, unsigned flags) {
    m_image.GetHandle() = image;
    // A null image ignores `flags` and drops just the content bits, so the text returns and the
    // edge stays as it was.
    SetFlags(image.isNull() ? m_flags & ~BUTTON_CONTENT_MASK : flags);
    if (!image.isNull() && IsFlagSet(BUTTON_SIZE_TO_IMAGE)) ResizeButton(image.deviceIndependentSize().toSize());
}

void CCustomButton::SetBitmap(const Bitmap* image, unsigned flags) {
    SetBitmap(NTBitmap(image, true).GetHandle(), flags);
}

void CCustomButton::SetBitmap(const NTBitmap* image, unsigned flags) {
    SetBitmap(image ? image->GetHandle() : QImage(), flags);
}

void CCustomButton::SetTransparentBitmap(unsigned pictureId, const QColor& transparent, unsigned flags) {
    QImage image = Render(pictureId);
    if (image.isNull()) return;
    // `rgb()` has alpha 255, so a pixel must be fully opaque to match.
    MakeTransparent(image, [&](int x, int y) { return image.pixel(x, y) == transparent.rgb() ? 255 : 0; });
    SetImage(image, flags | BUTTON_TRANSPARENT);
}

void CCustomButton::SetTransparentBitmap(unsigned pictureId, unsigned flags, unsigned maskId) {
    QImage image = Render(pictureId);
    if (image.isNull() || (maskId && !HasPicture(maskId))) return;
    if (maskId) {
        // Rendered at the image's physical size, so that both share pixel coordinates. Grey 255
        // clears a pixel, 0 keeps its alpha.
        const QImage mask = RenderPicture(maskId, image.size());
        MakeTransparent(image, [&](int x, int y) { return qGray(mask.pixel(x, y)); });
    }
    SetImage(image, flags | BUTTON_TRANSPARENT);
}

void CCustomButton::SetBackgroundColor(COLORREF color) {
    m_background = color;
    // The fill is a content bit, so the text is no longer drawn.
    SetFlag(BUTTON_FILL | BUTTON_EDGE, true);
}

void CCustomButton::SetDrawingCallback(std::function<void(CDC&)> callback) {
    m_callback = std::move(callback);
    update();
}

void CCustomButton::SetTextAlignment(Qt::Alignment alignment, bool wrap) {
    m_alignment = alignment;
    m_wrap = wrap;
    update();
}

void CCustomButton::SetFlags(unsigned flags) {
    m_flags = flags;
    // Qt then skips erasing, and pixels that the painting leaves out would keep old content.
    setAttribute(Qt::WA_OpaquePaintEvent, IsFlagSet(BUTTON_NO_ERASE));
    updateGeometry();
    update();
}

QMargins CCustomButton::GetBorder() const {
    return QMargins() + (style()->pixelMetric(QStyle::PM_DefaultFrameWidth, nullptr, this) + kMargin);
}

unsigned CCustomButton::GetTextFlags() const { return TEXT_MNEMONIC | (m_wrap ? unsigned(TEXT_MULTILINE) : 0); }

QSize CCustomButton::sizeHint() const {
    if (IsFlagSet(BUTTON_SIZE_TO_IMAGE) && m_image.GetWidth() > 0)
        return m_image.GetHandle().deviceIndependentSize().toSize().grownBy(GetBorder());
    QStyleOptionButton option;
    initStyleOption(&option);
    const QSize line = fontMetrics().size(0, "XXXX");
    if (m_flags & BUTTON_CONTENT_MASK) return line.grownBy(GetBorder() + kMargin);
    // Wrapped text is measured at the present width, so the hint changes with it.
    const int room = m_wrap ? GetUsefulRect().width() : QWIDGETSIZE_MAX;
    const CSize size = DrawEnhancedText(nullptr, FromQString(text()), 0, 0, room, -1, GetTextFlags());
    return style()->sizeFromContents(QStyle::CT_PushButton, &option, ToQt(size).expandedTo(line), this);
}

// With a border of 4, content of 32 x 32 gives a button of 40 x 40. The fixed policy keeps a
// layout from stretching it.
void CCustomButton::ResizeButton(const QSize& content) {
    QRect place({}, content.grownBy(GetBorder()));
    place.moveCenter(geometry().center());
    setGeometry(place);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CCustomButton::paintEvent(QPaintEvent*) {
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    if (IsFlagSet(BUTTON_EDGE)) painter.drawControl(QStyle::CE_PushButtonBevel, option);
    // Draw sets a clip that would cut off the focus frame along the button's edge.
    painter.save();
    Draw(painter, GetUsefulRect(), !isEnabled());
    painter.restore();
    if (!hasFocus()) return;
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    painter.drawPrimitive(QStyle::PE_FrameFocusRect, focus);
}

void CCustomButton::Draw(CDC& dc, const QRect& content, bool disabled) {
    dc.setClipRect(content);
    if (!(m_flags & BUTTON_CONTENT_MASK)) {
        const CString label = FromQString(text());
        const CSize size = DrawEnhancedText(nullptr, label, 0, 0, content.width(), -1, GetTextFlags());
        const QRect place = QStyle::alignedRect(Qt::LeftToRight, m_alignment, ToQt(size), content);
        dc.setPen(palette().color(QPalette::ButtonText));
        DrawEnhancedText(&dc, label, place.left(), place.top(), content.width(), -1, GetTextFlags());
        return;
    }
    if (IsFlagSet(BUTTON_FILL)) dc.fillRect(content, ToQColor(m_background));
    if (const QImage& image = m_image.GetHandle(); m_flags & (BUTTON_FIT_IMAGE | BUTTON_TRANSPARENT)) {
        QSize size = image.deviceIndependentSize().toSize();
        // In an area of 40 x 40, an image of 64 x 32 shrinks to 40 x 20, while one of 16 x 16
        // grows only if fitted or stretched.
        if ((m_flags & (BUTTON_FIT_IMAGE | BUTTON_STRETCH_IMAGE)) || size.boundedTo(content.size()) != size)
            size.scale(content.size(), Qt::KeepAspectRatio);
        const bool centred = m_flags & (BUTTON_FIT_IMAGE | BUTTON_CENTER);
        dc.setOpacity(disabled ? kDisabledOpacity : 1);
        dc.setRenderHint(QPainter::SmoothPixmapTransform);
        dc.drawImage(centred ? QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, content)
                             : QRect(content.topLeft(), size),
                     image);
        // The callback draws at full strength even on a disabled button.
        dc.setOpacity(1);
    }
    if (m_callback) m_callback(dc);
}
