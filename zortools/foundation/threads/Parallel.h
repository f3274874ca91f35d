#pragma once

#include <cstddef>
#include <functional>

/// The number of cores this process may run on.
unsigned GetCoreCount();

/// Calls body(begin, end) for ranges that together cover 0 .. count once, on all cores when there are at least two
/// grains of work. The ranges are multiples of the grain and run in any order, so the body must give the same result
/// for any split. The first exception thrown by a range is thrown again here, after all ranges have ended.
void ParallelFor(size_t count, size_t grain, const std::function<void(size_t begin, size_t end)>& body);

/// The same for a body that takes one item at a time.
template <class Body> void ParallelForEach(size_t count, size_t grain, const Body& body) {
    ParallelFor(count, grain, [&body](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) body(i);
    });
}
