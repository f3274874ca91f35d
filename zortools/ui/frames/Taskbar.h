#pragma once

#include "platform/core/Wnd.h"

#include <vector>

enum _TaskBarScrollerFlags {
    TASKBAR_REGISTER = 1,
    TASKBAR_VALUE = 2,
    TASKBAR_REMOVE = 4,
    TASKBAR_INDETERMINATE = 8,
    TASKBAR_NO_PROGRESS = 16,
};

/// Shows a job's progress on the taskbar button of the window's frame, or of the main frame without a window. `key`
/// names the job until it is removed; of a frame's jobs, the one that came last shows.
void TaskbarScroller(_TaskBarScrollerFlags request, unsigned key, unsigned completed = 0, unsigned total = 0,
                     CWnd* window = nullptr);

/// A frame's jobs, and what its taskbar button shows of them. The desktop finds the button by the program's desktop
/// file, so it learns of them once `QGuiApplication::setDesktopFileName` was called.
class CTaskbarProgress {
public:
    enum class State { None, Indeterminate, Normal };

    ~CTaskbarProgress();
    void Request(_TaskBarScrollerFlags request, unsigned key, unsigned completed, unsigned total);

    State GetState() const { return m_state; }
    int GetPercent() const { return m_percent; }

private:
    struct Job {
        unsigned key;
        int percent = 0;
    };
    void Show(State state, int percent);

    std::vector<Job> m_jobs;
    State m_state = State::None;
    int m_percent = 0;
};
