#include "zortools/foundation/threads/CustomThread.h"

#include "zortools/foundation/threads/SignalStack.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <condition_variable>
#include <mutex>
#include <vector>

namespace {

std::mutex lock;
std::condition_variable changed;
std::vector<CCustomThread*>& running = *new std::vector<CCustomThread*>; // outlives the workers of static objects
std::atomic<bool> isProgramEnding = false;

} // namespace

CCustomThread::CCustomThread(std::function<void(const CCustomThread&)> work) {
    const std::scoped_lock guard(lock);
    m_thread = std::thread([this, work = std::move(work)] {
        InstallSignalStack();
        std::unique_lock guard(lock);
        m_id = GetCurrentThreadId();
        changed.notify_all();
        guard.unlock();
        work(*this);
        guard.lock();
        std::erase(running, this);
        changed.notify_all();
    });
    running.push_back(this);
}

CCustomThread::~CCustomThread() {
    StopThread();
    m_thread.join();
}

bool CCustomThread::MustTerminate() const { return m_stopRequested || isProgramEnding; }

uint32_t CCustomThread::GetRunningThreadCount() {
    const std::scoped_lock guard(lock);
    return static_cast<uint32_t>(running.size());
}

unsigned long CCustomThread::GetRunningThreadID() {
    std::unique_lock guard(lock);
    changed.wait(guard, [] { return running.empty() || running.front()->m_id != kNoThread; });
    return running.empty() ? kNoThread : running.front()->m_id;
}

void CCustomThread::AskForThreadsEnd() {
    const std::scoped_lock guard(lock);
    for (CCustomThread* thread : running) thread->StopThread();
}

void CCustomThread::WaitEndOfThreads() {
    if (isProgramEnding.exchange(true)) return;
    std::unique_lock guard(lock);
    changed.wait(guard, [] { return running.empty(); });
    isProgramEnding = false;
}
