/*
 * Answers questions about monitors, corrects window positions and picks colours off the screen.
 * GetScreenRect is the centre of the first two: it ranks the monitors by Remoteness, and
 * SetWindowInDisplay fits the window into the one it returns. PickColor runs a mouse loop that
 * reads the pixel under the pointer at each move or press.
 */
#include "zortools/ui/drawing/Screens.h"

#include "zortools/ui/drawing/MouseLoop.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QWidget>

namespace {

/// Lower is nearer: the square of the gap between them, or minus the area that they share.
double Remoteness(const CRect& a, const CRect& b) {
    // A negative gap is an overlap. Spans 0 to 100 and 90 to 200 give 90 - 100 = -10. Doubles keep
    // the products from overflowing an int.
    const double gapX = double(std::max(a.left, b.left)) - std::min(a.right, b.right);
    const double gapY = double(std::max(a.top, b.top)) - std::min(a.bottom, b.bottom);
    // Any shared area is below zero, touching edges give 0 and distance is positive, so one number
    // ranks all three cases.
    if (gapX < 0 && gapY < 0) return -gapX * gapY;
    return std::pow(std::max(gapX, 0.), 2) + std::pow(std::max(gapY, 0.), 2);
}

bool ReadScreenPixel(const QPoint& point, COLORREF& color) {
    QScreen* screen = QGuiApplication::screenAt(point);
    if (!screen) return false;
    // grabWindow counts from the corner of its screen, while the point is in desktop coordinates.
    const QPoint local = point - screen->geometry().topLeft();
    const QImage pixel = screen->grabWindow(0, local.x(), local.y(), 1, 1).toImage();
    if (pixel.isNull()) return false;
    color = ToColorRef(pixel.pixelColor(0, 0));
    return true;
}

}

bool CheckMonitor(const CPoint& point) { return QGuiApplication::screenAt(ToQt(point)); }

CRect GetScreenRect(const CRect& rect) {
    CRect area = rect.Normalized();
    // An empty rectangle shares no area with any monitor. With monitors at 0 to 1920 and 1920 to
    // 3840, the point x = 1920 would score 0 on both and go to the first; one pixel wide, it
    // scores -1 on the second.
    if (area.IsRectEmpty()) area = {area.TopLeft(), CSize(1, 1)};
    const QList<QScreen*> screens = QGuiApplication::screens();
    const auto nearest = std::ranges::min_element(
        screens, {}, [&](const QScreen* screen) { return Remoteness(area, FromQt(screen->geometry())); });
    return nearest == screens.end() ? CRect() : FromQt((*nearest)->geometry());
}

CRect GetVirtualScreenRect() {
    QRect all;
    // Monitors of different sizes leave corners in this rectangle that no monitor shows;
    // CheckMonitor tells whether a point is on one.
    for (const QScreen* screen : QGuiApplication::screens()) all |= screen->geometry();
    return FromQt(all);
}

// Both coordinates are corrected in place even without DISPLAY_MOVE. With a null window they stay
// as they are.
void SetWindowInDisplay(CWnd* wnd, int& x, int& y, unsigned flags) {
    if (!wnd) return;
    const CSize size = FromQt(wnd->frameSize());
    if ((flags & DISPLAY_KEEP_PLACE) || !wnd->windowFlags().testFlag(Qt::FramelessWindowHint)) {
        if (flags & DISPLAY_BOTTOM_RIGHT) x -= size.cx, y -= size.cy;
        const CRect screen = GetScreenRect({CPoint(x, y), size});
        // What must remain visible, measured from the top left corner. On a screen ending at 1920,
        // x = 1900 becomes 1880; with DISPLAY_WHOLE and a width of 800 it becomes 1110.
        const CSize showing = flags & DISPLAY_WHOLE ? size + CSize(10, 10) : CSize(40, 40);
        // The top left corner comes last: a window larger than the screen must keep its title in reach.
        x = std::min(x, screen.right - showing.cx);
        y = std::min(y, screen.bottom - showing.cy);
        if (x < screen.left) x = screen.left + 1;
        if (y < screen.top) y = screen.top + 1;
    } else {
        // A frameless window is centred on the monitor of the program's active window; the given
        // place only chooses the monitor when no window is active.
        const QWidget* active = QApplication::activeWindow();
        const CRect screen = GetScreenRect(active ? FromQt(active->frameGeometry()) : CRect(CPoint(x, y), size));
        x = screen.left + (screen.Width() - size.cx) / 2;
        y = screen.top + (screen.Height() - size.cy) / 2;
    }
    if (flags & DISPLAY_MOVE) wnd->move(x, y);
}

bool PickColor(CWnd* wnd, COLORREF& color, const std::function<bool(COLORREF&)>& onColor) {
    if (!wnd || QWidget::mouseGrabber()) return false;
    COLORREF current = color;
    bool readable = true;
    QGuiApplication::setOverrideCursor(Qt::CrossCursor);
    const bool picked = RunMouseLoop(wnd, [&](const QMouseEvent& event) {
        // A release must not end the loop, since its button() can be the left one too, for
        // instance when the click that started the picking is let go.
        if (event.type() == QEvent::MouseButtonRelease) return true;
        readable = ReadScreenPixel(event.globalPosition().toPoint(), current);
        // The left press is read and reported like a move before it ends the loop. onColor gets a
        // reference, so what it writes there is the colour that is returned if the picking ends on
        // it.
        return readable && (!onColor || onColor(current)) && event.button() != Qt::LeftButton;
    });
    QGuiApplication::restoreOverrideCursor();
    if (picked && readable) color = current;
    return picked && readable;
}
