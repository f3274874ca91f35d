/*
 * Answers questions about keys, windows and scroll positions for the program's frames and
 * controls, mostly by asking Qt afresh at each call. The one thing kept between calls is a table
 * of held keys: an event filter on the application fills it and IsKeyDown reads it. Mouse buttons
 * and modifiers bypass that table and come from Qt.
 */
#include "zortools/ui/frames/WindowTools.h"

#include "platform/ui/Controls.h"
#include "platform/ui/QtKeys.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>

#include <bitset>
#include <exception>

namespace {

std::bitset<256> keysDown;

/// Qt keeps the state of the modifiers only.
class CKeyWatcher : public QObject {
public:
    explicit CKeyWatcher(QObject* application) : QObject(application) { application->installEventFilter(this); }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) {
            const auto& key = *static_cast<QKeyEvent*>(event);
            // A held key repeats as pairs of release and press, so without this test it would
            // briefly count as up.
            if (!key.isAutoRepeat()) keysDown[ToVirtualKey(key)] = event->type() == QEvent::KeyPress;
        } else if (event->type() == QEvent::ApplicationDeactivate) {
            keysDown.reset(); // their release goes elsewhere
        }
        // False lets the event travel on to its receiver; the filter only watches.
        return false;
    }
};

void WatchKeys() { new CKeyWatcher(QCoreApplication::instance()); }

}

// Qt calls this while the application object is constructed, so the instance exists by then and,
// as parent, owns the watcher.
Q_COREAPP_STARTUP_FUNCTION(WatchKeys)

bool IsKeyDown(unsigned virtualKey, unsigned flags) {
    const unsigned held = ToKeyFlags(QGuiApplication::queryKeyboardModifiers());
    // What remains are modifiers asked for but not held: with Ctrl and Shift asked and only Ctrl
    // held, Shift remains and the answer is false. Additional held modifiers don't matter.
    if (flags & KEY_MODIFIERS & ~held) return false;
    switch (virtualKey) {
    case VK_LBUTTON: return QGuiApplication::mouseButtons() & Qt::LeftButton;
    case VK_RBUTTON: return QGuiApplication::mouseButtons() & Qt::RightButton;
    case VK_MBUTTON: return QGuiApplication::mouseButtons() & Qt::MiddleButton;
    case VK_SHIFT: return held & KEY_SHIFT;
    case VK_CONTROL: return held & KEY_CONTROL;
    case VK_MENU: return held & KEY_ALT;
    // The bitset's index operator checks no bounds, so the range is tested first.
    default: return virtualKey > 0 && virtualKey < keysDown.size() && keysDown[virtualKey];
    }
}

void ActivateWindow(CWnd* wnd, bool toggle, bool activate) {
    if (!wnd) return;
    wnd = wnd->window();
    const bool minimize = toggle ? wnd->isActiveWindow() && !wnd->isMinimized() : !activate;
    // Only the minimized flag changes, so a maximized window comes back maximized.
    wnd->setWindowState(wnd->windowState().setFlag(Qt::WindowMinimized, minimize));
    if (minimize) return;
    wnd->raise();
    wnd->activateWindow();
}

CWnd* FindMainThreadWindow() {
    for (QWidget* wnd : QApplication::topLevelWidgets())
        if (wnd->isVisible()) return wnd->parentWidget() ? wnd->parentWidget()->window() : wnd;
    return nullptr;
}

CWnd* FindWindowByClassName(const CString& className) {
    // Hidden windows count too, and the name must be that of the object's own class, not of a
    // base.
    for (QWidget* wnd : QApplication::topLevelWidgets())
        if (ToUtf8(className) == wnd->metaObject()->className()) return wnd;
    return nullptr;
}

CWnd* GetCursorWnd(bool whileLeftButtonDown) {
    return whileLeftButtonDown && !IsKeyDown(VK_LBUTTON) ? nullptr : QApplication::widgetAt(QCursor::pos());
}

// A null `ancestor` gives false, because the walk then ends on null.
bool IsDescendant(const CWnd* ancestor, const CWnd* wnd) {
    while (wnd && wnd != ancestor) wnd = wnd->parentWidget();
    return wnd;
}

COLORREF GetParentBackgroundColor(const CWnd* wnd, COLORREF defaultColor) {
    const QWidget* parent = wnd ? wnd->parentWidget() : nullptr;
    return parent ? ToColorRef(parent->palette().color(parent->backgroundRole())) : defaultColor;
}

CWnd* GetViewport(CWnd* wnd) {
    const auto* area = qobject_cast<QAbstractScrollArea*>(wnd);
    return area ? area->viewport() : wnd;
}

CPoint GetViewportOffset(const CWnd* wnd) {
    const auto* area = qobject_cast<const QAbstractScrollArea*>(wnd);
    return area ? CPoint(area->horizontalScrollBar()->value(), area->verticalScrollBar()->value()) : CPoint();
}

// `wnd` must not be null here, although the two helpers accept it.
CRect GetViewportRect(CWnd* wnd) { return {GetViewportOffset(wnd), FromQt(GetViewport(wnd)->size())}; }

bool RunGuarded(const std::function<void()>& work, const CString& caption) {
    try {
        work();
        return true;
    } catch (const std::exception& failure) {
        // Exceptions not derived from std::exception pass through to the caller.
        WarningBox(caption, FromUtf8(failure.what()));
        return false;
    }
}

unsigned GetControlHelpContext(const CWnd* wnd) {
    const unsigned id = GetControlId(wnd);
    // Control 5 gives 0x50005.
    return id ? kHelpOfControls + id : 0;
}
