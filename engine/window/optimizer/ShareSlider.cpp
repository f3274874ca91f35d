/*
 * A slider for the share of a model, with a track that gives small shares more room. Positions run
 * from 0 to 1000, and the share is the square of the way along the track, rounded to two
 * significant digits. Painting and mouse handling use the same track geometry, so the handle lies
 * where the pointer puts it. Moves by mouse or keyboard end in `valueChanged` and are passed on as
 * shares, while a share set from outside moves the handle silently.
 */
#include "engine/window/optimizer/ShareSlider.h"

#include "engine/window/common/Fields.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr int kPositions = 1000;
// These must descend, because `paintEvent` places the numbers from right to left.
constexpr double kMarkedShares[] = {1, 0.75, 0.5, 0.25, 0.1, 0.05, 0.01};

// The clamp also keeps negative values from the square root. A share of 0.25 lies halfway, and
// 0.01 still lies a tenth of the way along.
double ToWay(double share) { return std::sqrt(std::clamp(share, 0.0, 1.0)); }
// Position 333 gives 0.110889, which becomes 0.11.
double ToShare(double way) { return QString::number(way * way, 'g', 2).toDouble(); }

}

QString FormatShare(double share) {
    return ToQString(FormatString(TEXT_PERCENT, FromQString(FormatNumber(100 * share, 2))));
}

CShareSlider::CShareSlider() : QSlider(Qt::Horizontal) {
    setAccessibleName(Text(TEXT_SLIDER));
    setToolTip(Text(TEXT_SLIDER + kTip));
    setFocusPolicy(Qt::StrongFocus);
    setRange(0, kPositions);
    setSingleStep(kPositions / 100);
    setPageStep(kPositions / 10);
    connect(this, &QSlider::valueChanged, this,
            [this](int position) { Q_EMIT Moved(ToShare(double(position) / kPositions)); });
}

void CShareSlider::SetShare(double share) {
    // Positions 704 to 710 all give 0.5, for which 707 would be computed. Without this test, a
    // handle dragged to 710 would jump back when its own share is set again.
    if (ToShare(double(value()) / kPositions) == share) return; // several places stand for one share
    // Otherwise `Moved` would report the caller's own value back as a move.
    const QSignalBlocker silence(this);
    setValue(int(std::lround(ToWay(share) * kPositions)));
}

QSize CShareSlider::sizeHint() const { return {fontMetrics().height() * 20, fontMetrics().height() * 3}; }

QLineF CShareSlider::GetTrack() const {
    // The track is centred in the height less one line, which leaves space below for marks and
    // numbers. With a line of 16 and a height of 48, it lies at 16.
    const double line = fontMetrics().height(), y = (height() - line) / 2;
    return {line, y, width() - 1.5 * line, y};
}

void CShareSlider::paintEvent(QPaintEvent*) {
    const double line = fontMetrics().height();
    const QLineF track = GetTrack();
    const QPointF handle = track.pointAt(double(value()) / kPositions);
    const QColor ink = palette().color(QPalette::WindowText);
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Fade(ink, 0.68f));
    double room = 2 * width(); // where the number to the right begins
    for (const double share : kMarkedShares) {
        const QPointF mark = track.pointAt(ToWay(share));
        painter.fillRect(QRectF(std::round(mark.x()), mark.y() + 0.45 * line, 1, 0.3 * line), Fade(ink, 0.4f));
        const QString number = FormatShare(share);
        const double half = fontMetrics().horizontalAdvance(number) / 2.0;
        // A number that would come too close to the one drawn before it is skipped, though its
        // mark stays. The initial `room` lies far to the right, so the first number always fits.
        if (mark.x() + half + 0.3 * line > room) continue;
        painter.drawText(QRectF(mark.x() - 2 * line, mark.y() + 0.8 * line, 4 * line, line), Qt::AlignCenter, number);
        room = mark.x() - half;
    }
    painter.setPen(QPen(Fade(ink, 0.2f), 0.4 * line, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(track);
    painter.setPen(QPen(accent, 0.4 * line, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(track.p1(), handle);
    if (hasFocus()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(Fade(accent, 0.25f));
        painter.drawEllipse(handle, 0.95 * line, 0.95 * line);
    }
    painter.setPen(QPen(accent, 0.18 * line));
    painter.setBrush(palette().color(QPalette::Active, QPalette::HighlightedText));
    painter.drawEllipse(handle, 0.58 * line, 0.58 * line);
}

void CShareSlider::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    // This must precede the call below, which moves the handle only while the slider is down. A
    // click therefore jumps straight to its place.
    setSliderDown(true);
    mouseMoveEvent(event);
}

void CShareSlider::mouseMoveEvent(QMouseEvent* event) {
    const QLineF track = GetTrack();
    // On a track from 16 to 296, a pointer at 156 gives position 500, a share of 0.25. Beyond the
    // ends, `setValue` limits the position to the range.
    if (isSliderDown()) setValue(int(std::lround((event->position().x() - track.x1()) / track.dx() * kPositions)));
}

void CShareSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) setSliderDown(false);
}
