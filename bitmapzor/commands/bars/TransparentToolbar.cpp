/*
 * A timer started by `Show` looks at the pointer every 200 ms and fades the opacity towards a
 * target that depends on the pointer's distance.
 */
#include "bitmapzor/commands/bars/TransparentToolbar.h"

#include <QGraphicsOpacityEffect>

using namespace std::chrono_literals;

CTransparentToolbar::CTransparentToolbar() : m_effect(new QGraphicsOpacityEffect(this)), m_fade(m_effect, "opacity") {
    SetCreationFlag(TOOLBAR_VISIBLE | TOOLBAR_DOCKED | TOOLBAR_MOVABLE, false);
    setAutoFillBackground(true);
    setGraphicsEffect(m_effect);
    m_effect->setOpacity(0);
    m_timer.callOnTimeout(this, &CTransparentToolbar::UpdateTransparency);
}

void CTransparentToolbar::Show(const CPoint& point) {
    if (!isHidden()) return;
    m_startPeriod.setRemainingTime(2500ms);
    m_timer.start(200ms);
    move(ToQt(point));
    OnFirstDisplay();
    show();
    raise();
}

double CTransparentToolbar::GetOpacity() const { return m_effect->opacity(); }

double CTransparentToolbar::GetOpacityAt(const CPoint& pointer, const CRect& rect) {
    constexpr double kReach = 100;
    // The larger of the horizontal and vertical gaps counts, not the diagonal: a pointer 30 to the
    // left and 40 above gives 40, an opacity of 0.6.
    const int distance =
        std::max({0, rect.left - pointer.x, pointer.x - rect.right, rect.top - pointer.y, pointer.y - rect.bottom});
    return std::max(kReach - distance, 0.0) / kReach;
}

void CTransparentToolbar::UpdateTransparency() {
    constexpr int kFullFadeMilliseconds = 200;
    // A running fade finishes first; a later tick takes up the pointer's new position.
    if (!isVisible() || m_fade.state() == QAbstractAnimation::Running) return;
    const double target =
        m_startPeriod.hasExpired() ? GetOpacityAt(FromQt(mapFromGlobal(QCursor::pos())), FromQt(rect())) : 1;
    if (target == GetOpacity()) return;
    // Keeps the speed constant: from 1 to 0.6 takes about 80 ms.
    m_fade.setDuration(int(std::abs(target - GetOpacity()) * kFullFadeMilliseconds));
    m_fade.setStartValue(GetOpacity());
    m_fade.setEndValue(target);
    m_fade.start();
}
