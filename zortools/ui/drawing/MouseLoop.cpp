/*
 * Follows the mouse for a drag or a similar gesture and returns only when it is over. The loop
 * grabs mouse and keyboard for the window and filters its events, handing mouse events to the
 * callback until that returns false. Escape, the right button or the window's destruction cancel;
 * losing the window's activation or the grab ends it as done.
 */
#include "zortools/ui/drawing/MouseLoop.h"

#include <QEventLoop>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

namespace {

/// Holds mouse and keyboard only until it is told to end: a message box may have opened meanwhile, which keeps `exec`
/// from returning and needs both.
class CMouseLoop : public QEventLoop {
public:
    enum Result { kDone, kCancelled };

    // The callback is held by reference, so it must outlive the loop. An earlier grab and the
    // tracking state are noted here for `End` to restore.
    CMouseLoop(CWnd* wnd, const std::function<bool(const QMouseEvent&)>& onMouse)
        : m_wnd(wnd), m_onMouse(onMouse), m_hadMouse(QWidget::mouseGrabber() == wnd),
          m_wasTracking(wnd->hasMouseTracking()) {
        // Lets moves arrive with no button pressed.
        wnd->setMouseTracking(true);
        wnd->grabMouse();
        wnd->grabKeyboard();
        wnd->installEventFilter(this);
        connect(wnd, &QObject::destroyed, this, [this] { End(kCancelled); });
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (m_ended) return false;
        switch (event->type()) {
        case QEvent::MouseMove:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseButtonRelease: OnMouse(*static_cast<QMouseEvent*>(event)); return true;
        case QEvent::KeyPress:
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) End(kCancelled);
            return true;
        // Accepting it makes Qt deliver the key as a `KeyPress` rather than trigger a shortcut.
        case QEvent::ShortcutOverride: event->accept(); return true;
        case QEvent::Hide:
        case QEvent::WindowBlocked:
        case QEvent::WindowDeactivate: End(kDone); return false;
        default:
            // Other events serve as a check whether someone else has taken the mouse meanwhile.
            if (QWidget::mouseGrabber() != m_wnd) End(kDone);
            return false;
        }
    }

    void OnMouse(const QMouseEvent& event) {
        // Pressing the right button cancels; its release goes to the callback like any other
        // event.
        if (event.button() == Qt::RightButton && event.type() != QEvent::MouseButtonRelease)
            End(kCancelled);
        else if (!m_onMouse(event))
            End(kDone);
    }

    void End(Result result) {
        // Set first, because releasing the grabs may send events through the filter again.
        m_ended = true;
        // Null when called from `destroyed`, when there is nothing left to release.
        if (m_wnd) {
            m_wnd->releaseKeyboard();
            if (!m_hadMouse) m_wnd->releaseMouse();
            m_wnd->setMouseTracking(m_wasTracking);
        }
        exit(result);
    }

    const QPointer<QWidget> m_wnd;
    const std::function<bool(const QMouseEvent&)>& m_onMouse;
    const bool m_hadMouse, m_wasTracking;
    bool m_ended = false;
};

}

bool RunMouseLoop(CWnd* wnd, const std::function<bool(const QMouseEvent&)>& onMouse) {
    if (!wnd->isVisible()) return false; // no input would ever come
    const QPointer<QWidget> alive(wnd);
    // `exec` may return well after `End`, if a nested loop holds it up, so the window is checked
    // once more.
    return CMouseLoop(wnd, onMouse).exec() == CMouseLoop::kDone && alive;
}
