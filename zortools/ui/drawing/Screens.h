#pragma once

#include "platform/core/Wnd.h"
#include "zortools/foundation/graphics/RGBColor.h"
#include "zortools/foundation/graphics/Rect.h"

#include <functional>

// Monitors, in the desktop's coordinates. Their rectangles include the desktop's panels.

/// Whether some monitor holds the point.
bool CheckMonitor(const CPoint& point);
/// The monitor that shows most of the rectangle, or else the nearest.
CRect GetScreenRect(const CRect& rect);
inline CRect GetScreenRectFromMouse(const CPoint& point) { return GetScreenRect({point, point}); }
/// Around all monitors.
CRect GetVirtualScreenRect();

enum WindowInDisplayFlags : unsigned {
    DISPLAY_MOVE = 0x1,         ///< moves the window there
    DISPLAY_WHOLE = 0x2,        ///< all of it must show, not only a corner
    DISPLAY_KEEP_PLACE = 0x4,   ///< also a window without a frame stays near the place; else it is centred
    DISPLAY_BOTTOM_RIGHT = 0x8, ///< the place given is that of the bottom right corner
};
/// Corrects the place of a window's top left corner so that the user can reach the window.
void SetWindowInDisplay(CWnd* wnd, int& x, int& y, unsigned flags);

/// Lets the user pick a pixel of the screen, telling `onColor` of those that the pointer passes; it ends the picking by
/// answering false. False, and `color` as it was, after Escape or the right button, while another window holds the
/// mouse, and on desktops that don't give their pixels away.
bool PickColor(CWnd* wnd, COLORREF& color, const std::function<bool(COLORREF&)>& onColor = {});
