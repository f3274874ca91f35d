#pragma once

#include "bitmapzor/commands/bars/CustomToolbar.h"

#include <QDeadlineTimer>
#include <QPropertyAnimation>
#include <QTimer>

class QGraphicsOpacityEffect;

/// A toolbar that lies over the view in full screen, and fades as the pointer moves away from it.
class CTransparentToolbar : public CCustomToolbar {
    Q_OBJECT
public:
    CTransparentToolbar();

    /// Fades in at that point of its owner, and stays for a while wherever the pointer is.
    void Show(const CPoint& point);
    double GetOpacity() const;
    /// 1 over the rectangle, falling to 0 at a hundred pixels from it.
    static double GetOpacityAt(const CPoint& pointer, const CRect& rect);

private:
    void UpdateTransparency();

    QGraphicsOpacityEffect* m_effect;
    QPropertyAnimation m_fade;
    QTimer m_timer;
    QDeadlineTimer m_startPeriod;
};
