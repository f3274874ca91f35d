/*
 * Paints a push button as a rounded card whose measures are counted in heights of a text line, so
 * that it grows with the font. The constructor leaves picture, title and sentence in the icon,
 * text and accessible description that Qt keeps anyway, and paintEvent reads them back from there.
 */
#include "frontends/desktop/RoadButton.h"

#include "engine/window/common/Fields.h"
#include "platform/ui/Pictures.h"

#include <QPainter>

namespace {

// In lines of text
constexpr double kWidth = 18, kMargin = 1.5, kPictureSize = 6, kTitleHeight = 3, kSentenceHeight = 3.2;

}

CRoadButton::CRoadButton(unsigned picture, unsigned title, unsigned sentence)
    : QPushButton(LoadPicture(picture), Text(title)) {
    setAccessibleDescription(Text(sentence));
    setAutoDefault(true); // Return presses it while it has the focus
    // Makes Qt repaint when the mouse comes or goes, which the marks in paintEvent depend on.
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::PointingHandCursor);
}

QSize CRoadButton::sizeHint() const {
    return (fontMetrics().height() * QSizeF(kWidth, 1.5 * kMargin + kPictureSize + kTitleHeight + kSentenceHeight))
        .toSize();
}

void CRoadButton::paintEvent(QPaintEvent*) {
    const double line = fontMetrics().height();
    const QColor ink = palette().color(QPalette::Text), accent = palette().color(QPalette::Active, QPalette::Highlight);
    const bool isMarked = isEnabled() && (underMouse() || hasFocus());

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // A pixel inwards, or the edge would cut the wider pen.
    const QRectF card = QRectF(rect()).adjusted(1, 1, -1, -1);
    painter.setPen(isMarked ? QPen(accent, 2) : QPen(Fade(ink, 0.2f), 1));
    painter.setBrush(palette().base());
    painter.drawRoundedRect(card, 0.6 * line, 0.6 * line);
    if (isEnabled() && underMouse()) {
        painter.setBrush(Fade(accent, isDown() ? 0.2f : 0.08f));
        painter.drawRoundedRect(card, 0.6 * line, 0.6 * line);
    }

    QRectF place(line, kMargin * line, width() - 2 * line, kPictureSize * line);
    icon().paint(&painter, place.toRect(), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
    place = {place.bottomLeft(), QSizeF(place.width(), kTitleHeight * line)};
    QFont large = font();
    // QFontInfo gives points even for a font set in pixels, whose own pointSizeF() is -1.
    large.setPointSizeF(QFontInfo(large).pointSizeF() * 1.3);
    large.setBold(true);
    painter.setFont(large);
    painter.setPen(ink);
    painter.drawText(place, Qt::AlignCenter | Qt::TextShowMnemonic, text());
    place = {place.bottomLeft(), QSizeF(place.width(), kSentenceHeight * line)};
    painter.setFont(font());
    painter.setPen(Fade(ink, 0.68f));
    painter.drawText(place, Qt::AlignHCenter | Qt::TextWordWrap, accessibleDescription());
}
