#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <thread>

/// A worker thread that the program can ask to end and wait for. Nothing kills a thread: its work polls MustTerminate
/// and returns when that is true.
class CCustomThread {
public:
    static constexpr unsigned long kNoThread = 0xFFFFFFFF;

    explicit CCustomThread(std::function<void(const CCustomThread&)> work);
    CCustomThread(const CCustomThread&) = delete;
    CCustomThread& operator=(const CCustomThread&) = delete;
    /// Asks the work to end and waits for it.
    ~CCustomThread();

    bool MustTerminate() const;
    void StopThread() { m_stopRequested = true; }

    static uint32_t GetRunningThreadCount();
    /// The number (see ThreadMarks.h) of the oldest thread at work; `kNoThread` when there is none.
    static unsigned long GetRunningThreadID();
    /// Asks those that are at work now to end, without waiting.
    static void AskForThreadsEnd();
    /// Asks every worker to end and returns when none is at work; for the end of the program. A call during another one
    /// returns at once.
    static void WaitEndOfThreads();

private:
    std::atomic<bool> m_stopRequested = false;
    unsigned long m_id = kNoThread; // until the thread has started
    std::thread m_thread;
};
