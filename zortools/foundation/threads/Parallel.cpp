#include "zortools/foundation/threads/Parallel.h"

#include "zortools/foundation/threads/SignalStack.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <sched.h>
#include <system_error>
#include <thread>
#include <vector>

namespace {

struct CLoop {
    const std::function<void(size_t, size_t)>& body;
    const size_t count, step;
    size_t wanted;      // helpers that may still join
    size_t helpers = 0; // at work on it
    std::atomic<size_t> next = 0;
    std::exception_ptr error = nullptr;
};

/// Threads that sleep until a loop wants help. A loop ends when its work is done and those who came are through; it
/// does not wait for threads that a busy machine has not let run yet.
class CHelpers {
public:
    void Run(CLoop& loop) {
        {
            const std::lock_guard lock(m_lock);
            try {
                while (m_threads.size() < loop.wanted)
                    m_threads.emplace_back([this](std::stop_token stop) { Help(stop); });
            } catch (const std::system_error&) {
                // No more threads to be had: those there are share the work.
            }
            m_loops.push_back(&loop);
        }
        m_wake.notify_all();
        Work(loop);
        std::unique_lock lock(m_lock);
        std::erase(m_loops, &loop);
        m_idle.wait(lock, [&] { return loop.helpers == 0; });
    }

private:
    void Help(const std::stop_token& stop) {
        InstallSignalStack();
        std::unique_lock lock(m_lock);
        while (m_wake.wait(lock, stop, [this] { return !m_loops.empty(); })) {
            CLoop& loop = *m_loops.back();
            if (--loop.wanted == 0) m_loops.pop_back();
            loop.helpers++;
            lock.unlock();
            Work(loop);
            lock.lock();
            if (--loop.helpers == 0) m_idle.notify_all();
        }
    }

    void Work(CLoop& loop) {
        try {
            for (size_t begin; (begin = loop.next.fetch_add(loop.step)) < loop.count;)
                loop.body(begin, std::min(loop.count, begin + loop.step));
        } catch (...) {
            loop.next = loop.count;
            const std::lock_guard lock(m_lock);
            if (!loop.error) loop.error = std::current_exception();
        }
    }

    std::mutex m_lock;
    std::condition_variable_any m_wake, m_idle;
    std::vector<CLoop*> m_loops; // that want more helpers; the newest last, since it may be part of an older one
    std::vector<std::jthread> m_threads;
};

}

unsigned GetCoreCount() {
    cpu_set_t cores;
    if (sched_getaffinity(0, sizeof(cores), &cores) == 0) return std::max(1, CPU_COUNT(&cores));
    return std::max(1u, std::thread::hardware_concurrency());
}

void ParallelFor(size_t count, size_t grain, const std::function<void(size_t begin, size_t end)>& body) {
    if (count == 0) return;
    grain = std::max<size_t>(grain, 1);
    const size_t grains = (count - 1) / grain + 1;
    const size_t cores = grains < 2 ? 1 : std::min<size_t>(GetCoreCount(), grains);
    if (cores == 1) return body(0, count);

    // A few ranges for each core even out their speed.
    const size_t step = std::max<size_t>(1, grains / (cores * 8)) * grain;
    static CHelpers helpers;
    CLoop loop{body, count, step, cores - 1};
    helpers.Run(loop);
    if (loop.error) std::rethrow_exception(loop.error);
}
