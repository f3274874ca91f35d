/*
 * Shows the progress of a frame's jobs on the desktop's taskbar over D-Bus. `TaskbarScroller`
 * finds the frame, whose `CTaskbarProgress` keeps jobs in order of arrival; the last one is what
 * reaches `Show`, which sends a message just when state or percent changes.
 */
#include "zortools/ui/frames/Taskbar.h"

#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QGuiApplication>

void TaskbarScroller(_TaskBarScrollerFlags request, unsigned key, unsigned completed, unsigned total, CWnd* window) {
    if (CCustomFrameWnd* frame = window ? CCustomFrameWnd::FindFrame(window) : CCustomFrameWnd::GetMainFrame())
        frame->GetTaskbarList().Request(request, key, completed, total);
}

CTaskbarProgress::~CTaskbarProgress() { Show(State::None, 0); }

void CTaskbarProgress::Request(_TaskBarScrollerFlags request, unsigned key, unsigned completed, unsigned total) {
    const auto job = std::ranges::find(m_jobs, key, &Job::key);
    // Worked out before `erase`, which invalidates `job`.
    const bool known = job != m_jobs.end(), onTop = known && job + 1 == m_jobs.end();
    if (request == TASKBAR_REMOVE) {
        if (known) m_jobs.erase(job);
        // When the top job goes, the one below comes up again with the percent it last had.
        if (m_jobs.empty())
            Show(State::None, 0);
        else if (onTop)
            Show(State::Normal, m_jobs.back().percent);
        return;
    }
    // A request other than removal registers an unknown key, so a value may come first.
    if (!known) {
        m_jobs.push_back({key});
        Show(State::Normal, 0);
    } else if (!onTop) {
        return;
    }

    int& percent = m_jobs.back().percent;
    if (request == TASKBAR_VALUE) {
        // 3 of 8 gives 37. `100ull` makes the product 64 bits wide, as 50,000,000 * 100 would
        // overflow `unsigned`.
        percent = total ? static_cast<int>(std::min(completed, total) * 100ull / total) : 0;
        Show(State::Normal, percent);
    } else if (request == TASKBAR_INDETERMINATE || request == TASKBAR_NO_PROGRESS) {
        Show(request == TASKBAR_INDETERMINATE ? State::Indeterminate : State::None, 0);
    }
}

void CTaskbarProgress::Show(State state, int percent) {
    if (state == m_state && percent == m_percent) return;
    // Stored before the desktop file is checked, so the getters hold without one.
    m_state = state;
    m_percent = percent;

    QString desktopFile = QGuiApplication::desktopFileName();
    if (desktopFile.isEmpty()) return;
    if (!desktopFile.endsWith(".desktop")) desktopFile += ".desktop";
    // The launcher protocol of docks and task managers. It knows no endless progress: that shows as an empty bar.
    auto update = QDBusMessage::createSignal("/launcher", "com.canonical.Unity.LauncherEntry", "Update");
    update << "application://" + desktopFile
           << QVariantMap{{"progress", percent / 100.0}, {"progress-visible", state != State::None}};
    QDBusConnection::sessionBus().send(update);
}
