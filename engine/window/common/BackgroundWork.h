#pragma once

#include "platform/core/Text.h"

#include <QObject>

#include <atomic>
#include <functional>
#include <thread>

/// One long job at a time on a silent thread of its own, so that windows stay alive meanwhile.
class CBackgroundWork : public QObject {
    Q_OBJECT
public:
    /// Cancels the job and waits for it; its `end` is not called.
    ~CBackgroundWork() override { Abandon(); }

    /// `end` follows from the event loop, with the text of what `work` threw, if anything.
    void Start(std::function<void()> work, std::function<void(const CString& failure)> end);
    bool IsRunning() const { return m_thread.joinable(); }
    /// The job learns of it from `IsCancelled` and from `ShouldCancelThread`.
    void Cancel();
    bool IsCancelled() const { return m_isCancelled; }
    /// As the destructor.
    void Abandon();

private:
    std::thread m_thread;
    std::atomic<unsigned long> m_threadId = 0;
    std::atomic<bool> m_isCancelled = false;
};
