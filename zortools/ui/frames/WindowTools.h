#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"
#include "zortools/foundation/graphics/RGBColor.h"
#include "zortools/foundation/graphics/Rect.h"
#include <functional>

/// Whether a key or mouse button is down now, and with it the `KeyModifiers` given. Keys count while one of our
/// windows has the keyboard.
bool IsKeyDown(unsigned virtualKey, unsigned flags = 0);

/// Restores the window or brings it to the front. It is minimized instead when `toggle` finds it in front already, or
/// when neither `toggle` nor `activate` is set.
void ActivateWindow(CWnd* wnd, bool toggle, bool activate);
/// A visible window of the program, or the window that it belongs to. All windows are the main thread's.
CWnd* FindMainThreadWindow();
/// A window of the program, by the name of its class.
CWnd* FindWindowByClassName(const CString& className);
/// Our window under the pointer.
CWnd* GetCursorWnd(bool whileLeftButtonDown);
/// Whether `wnd` is `ancestor`, lies in it, or belongs to it as a dialog does.
bool IsDescendant(const CWnd* ancestor, const CWnd* wnd);
COLORREF GetParentBackgroundColor(const CWnd* wnd, COLORREF defaultColor);

/// Where a window's content shows: a scroll area's viewport, or else the window itself.
CWnd* GetViewport(CWnd* wnd);
/// The scroll position; (0, 0) for a window that doesn't scroll.
CPoint GetViewportOffset(const CWnd* wnd);
/// The part of the content that shows.
CRect GetViewportRect(CWnd* wnd);

/// For what the event loop starts. A failure is told to the user, and gives false: in the loop it would end the
/// program, and with it what is not saved.
bool RunGuarded(const std::function<void()>& work, const CString& caption = {});

/// The help topics of controls and tools are their numbers plus this.
constexpr unsigned kHelpOfControls = 0x50000;
/// 0 for a window without a number.
unsigned GetControlHelpContext(const CWnd* wnd);
