/*
 * Splits a loop into ranges that the calling thread and its helpers draw from a shared counter
 * until none are left. The body must tolerate concurrent calls and any order of ranges.
 */
#include "zortools/foundation/Parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <sched.h>
#include <system_error>
#include <thread>
#include <vector>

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
    // For 1000 items, grain 10 and 4 cores, step is 30: ranges begin at 0, 30 and so on, and the
    // last is 990 to 1000.
    std::atomic<size_t> next = 0;
    std::mutex errorLock;
    std::exception_ptr error;
    const auto work = [&] {
        try {
            for (size_t begin; (begin = next.fetch_add(step)) < count;) body(begin, std::min(count, begin + step));
        } catch (...) {
            // Stops further ranges from being handed out; those already running finish, and the
            // first stored exception is kept.
            next = count;
            const std::lock_guard lock(errorLock);
            if (!error) error = std::current_exception();
        }
    };
    {
        // The threads join when this block ends, so error is read only after all have finished.
        std::vector<std::jthread> workers;
        workers.reserve(cores - 1);
        try {
            while (workers.size() + 1 < cores) workers.emplace_back(work);
        } catch (const std::system_error&) {
            // No more threads to be had: those that run share the work.
        }
        work();
    }
    if (error) std::rethrow_exception(error);
}
