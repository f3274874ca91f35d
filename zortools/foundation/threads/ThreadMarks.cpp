/*
 * Keeps two sets of thread numbers, silent and cancelled, each behind its own mutex. A thread gets
 * its number from a counter when it first asks for it, and the thread-local object that holds the
 * number takes the thread out of both sets when the thread ends.
 */
#include "zortools/foundation/threads/ThreadMarks.h"

#include <atomic>
#include <mutex>
#include <set>

namespace {

class CThreadMarks {
public:
    void Set(bool on, unsigned long thread) {
        const std::lock_guard lock(m_lock);
        if (on)
            m_threads.insert(thread);
        else
            m_threads.erase(thread);
        // Has reads this count without the lock, so a query costs one atomic load as long as no
        // thread is marked.
        m_count = m_threads.size();
    }
    bool Has(unsigned long thread) {
        if (m_count == 0) return false;
        const std::lock_guard lock(m_lock);
        return m_threads.contains(thread);
    }

private:
    std::mutex m_lock;
    std::set<unsigned long> m_threads;
    std::atomic<size_t> m_count = 0;
};

// They live as long as the process: the last threads end after the static objects.
CThreadMarks& silentThreads = *new CThreadMarks;
CThreadMarks& cancelledThreads = *new CThreadMarks;

struct CThreadNumber {
    ~CThreadNumber() {
        silentThreads.Set(false, number);
        cancelledThreads.Set(false, number);
    }
    static inline std::atomic<unsigned long> last = 0;
    // The first number is 1, which leaves 0 free to mean the calling thread.
    const unsigned long number = ++last;
};

unsigned long ToNumber(unsigned long threadId) { return threadId ? threadId : GetCurrentThreadId(); }

}

unsigned long GetCurrentThreadId() {
    static thread_local const CThreadNumber current;
    return current.number;
}

void SetSilentThread(bool on, unsigned long threadId) { silentThreads.Set(on, ToNumber(threadId)); }
bool IsSilentThread(unsigned long threadId) { return silentThreads.Has(ToNumber(threadId)); }
void SetCancelThread(bool on, unsigned long threadId) { cancelledThreads.Set(on, ToNumber(threadId)); }
bool ShouldCancelThread(unsigned long threadId) { return cancelledThreads.Has(ToNumber(threadId)); }
