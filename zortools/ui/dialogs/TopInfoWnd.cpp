/*
 * Keeps the window of a long operation hidden until the operation has lasted a while. `Create`
 * builds the controls and starts a timer, `OnDelayOver` or a direct `ShowWindow` permits the
 * showing, and `setVisible` enforces that permission. The timer only fires while events are
 * processed, so the operation has to call `PumpMessages`.
 */
#include "zortools/ui/dialogs/TopInfoWnd.h"

#include "platform/ui/Windows.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/ui/dialogs/MessageWindow.h"

#include <QApplication>
#include <QWindow>

namespace {

constexpr int kDelay = 200; // milliseconds
constexpr uint32_t kDialogs = "DLGP"_4cc;

}

CTopInfoWnd::CTopInfoWnd(bool showAtOnce) : m_showAtOnce(showAtOnce) {
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    setWindowModality(Qt::WindowModal);
    // Otherwise Qt could end the program when this is the last window to close.
    setAttribute(Qt::WA_QuitOnClose, false);
    m_delay.setTimerType(Qt::PreciseTimer);
    connect(&m_delay, &QTimer::timeout, this, &CTopInfoWnd::OnDelayOver);
}

// Overrides in derived classes no longer run from here; only this class's `OnDestroy` does.
CTopInfoWnd::~CTopInfoWnd() { CZorDialog::DestroyWindow(); }

bool CTopInfoWnd::Create(CWnd* parent) {
    if (IsCreated()) return false;
    m_parent = parent ? parent->window() : GetDialogOwner();
    m_modalAtStart = QApplication::activeModalWidget();
    GetCustomData()->RemoveAll();
    if (m_settingsKey) GetCustomData()->LoadFromPrefs(GetPreferencesFile(), kDialogs, m_settingsKey);
    StartUp();
    if (m_showAtOnce) {
        ShowWindow(true);
        PumpMessages();
    } else if (!IsSilentThread()) {
        m_delay.start(kDelay);
    }
    return true;
}

void CTopInfoWnd::OnDelayOver() {
    const QWidget* modal = QApplication::activeModalWidget();
    // A modal window that was already there at `Create`, or another progress window, is no
    // question of the operation.
    const bool asking = modal && modal != m_modalAtStart && !qobject_cast<const CTopInfoWnd*>(modal);
    if (!asking && !IsSilentThread()) ShowWindow(true); // it would lock the operation's own question
}

void CTopInfoWnd::ShowWindow(bool show) {
    m_delay.stop();
    m_mayShow = IsCreated() && !IsSilentThread();
    setVisible(show);
}

void CTopInfoWnd::setVisible(bool visible) {
    // A plain `show` does nothing until `ShowWindow` has set `m_mayShow`, which it never does in a
    // silent thread.
    if (visible && (!m_mayShow || isVisible())) return;
    if (visible) {
        m_focus = std::make_unique<CFocusKeeper>();
        // Without a native window `windowHandle` would be null.
        create();
        windowHandle()->setTransientParent(m_parent ? m_parent->windowHandle() : nullptr);
        // Centres it unless a place was loaded. A parent at (100, 100) of 800 × 600 has its centre
        // at (499, 399); a window of 300 × 100 then moves to (350, 350).
        if (m_parent && !GetCustomData()->HasData()) move(m_parent->geometry().center() - rect().center());
    }
    CZorDialog::setVisible(visible);
    if (!visible) m_focus.reset();
}

void CTopInfoWnd::PumpMessages() {
    if (IsCreated())
        QApplication::processEvents(isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
}

void CTopInfoWnd::OnDestroy() {
    m_delay.stop();
    m_focus.reset();
    // The exchange lets one showing save its place once; a window that was never allowed to show
    // saves none.
    if (!std::exchange(m_mayShow, false) || !m_settingsKey) return;
    GetCustomData()->SaveToPrefs(GetPreferencesFile(), kDialogs, m_settingsKey);
}
