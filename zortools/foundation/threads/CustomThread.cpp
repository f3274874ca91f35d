#include "zortools/foundation/threads/CustomThread.h"

#include "zortools/foundation/threads/SignalStack.h"

#include <condition_variable>
#include <mutex>

namespace {

std::mutex lock;
std::condition_variable oneEnded;
uint32_t runningCount = 0;
std::atomic<bool> isProgramEnding = false;

} // namespace

CCustomThread::CCustomThread(std::function<void(const CCustomThread&)> work) {
    const std::scoped_lock guard(lock);
    m_thread = std::thread([this, work = std::move(work)] {
        InstallSignalStack();
        work(*this);
        const std::scoped_lock guard(lock);
        --runningCount;
        oneEnded.notify_all();
    });
    ++runningCount;
}

CCustomThread::~CCustomThread() {
    StopThread();
    m_thread.join();
}

bool CCustomThread::MustTerminate() const { return m_stopRequested || isProgramEnding; }

uint32_t CCustomThread::GetRunningThreadCount() {
    const std::scoped_lock guard(lock);
    return runningCount;
}

void CCustomThread::WaitEndOfThreads() {
    if (isProgramEnding.exchange(true)) return;
    std::unique_lock guard(lock);
    oneEnded.wait(guard, [] { return runningCount == 0; });
    isProgramEnding = false;
}
