#pragma once

#include "platform/core/Wnd.h"

#include <functional>

class QMouseEvent;

/// Gives a window the mouse and the keyboard, and hands every move and button to `onMouse` until that answers false or
/// the mouse is taken away. Windows go on painting meanwhile. False when the user cancels with Escape or the right
/// button, or the window is destroyed.
bool RunMouseLoop(CWnd* wnd, const std::function<bool(const QMouseEvent&)>& onMouse);
