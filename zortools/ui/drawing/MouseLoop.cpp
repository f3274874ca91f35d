#include "zortools/ui/drawing/MouseLoop.h"

#include <QEventLoop>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

namespace {

class CMouseLoop : public QEventLoop {
public:
    enum Result { kDone, kCancelled };

    CMouseLoop(CWnd* wnd, const std::function<bool(const QMouseEvent&)>& onMouse) : m_wnd(wnd), m_onMouse(onMouse) {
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
        case QEvent::ShortcutOverride: event->accept(); return true;
        case QEvent::Hide:
        case QEvent::WindowDeactivate: End(kDone); return false;
        default:
            if (QWidget::mouseGrabber() != m_wnd) End(kDone);
            return false;
        }
    }

    void OnMouse(const QMouseEvent& event) {
        if (event.button() == Qt::RightButton && event.type() != QEvent::MouseButtonRelease)
            End(kCancelled);
        else if (!m_onMouse(event))
            End(kDone);
    }

    void End(Result result) {
        m_ended = true;
        exit(result);
    }

    CWnd* m_wnd;
    const std::function<bool(const QMouseEvent&)>& m_onMouse;
    bool m_ended = false;
};

}

bool RunMouseLoop(CWnd* wnd, const std::function<bool(const QMouseEvent&)>& onMouse) {
    if (!wnd->isVisible()) return false; // no input would ever come
    const QPointer<QWidget> alive(wnd);
    const bool hadMouse = QWidget::mouseGrabber() == wnd, wasTracking = wnd->hasMouseTracking();
    wnd->setMouseTracking(true);
    wnd->grabMouse();
    wnd->grabKeyboard();
    const bool done = CMouseLoop(wnd, onMouse).exec() == CMouseLoop::kDone;
    if (!alive) return false;
    wnd->releaseKeyboard();
    if (!hadMouse) wnd->releaseMouse();
    wnd->setMouseTracking(wasTracking);
    return done;
}
