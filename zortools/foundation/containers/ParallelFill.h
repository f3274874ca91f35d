#pragma once

#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>

/// `array.resize(size, value)`, but all cores write the new elements of a big array: fresh memory takes its time.
template <class T> void ParallelResize(CLargeArray<T>& array, size_t size, T value) {
    constexpr size_t kGrain = 1 << 18;
    const size_t old = array.size();
    if (size < old + 2 * kGrain) return array.resize(size, value);
    array.resize(size); // leaves them unset
    ParallelFor(size - old, kGrain, [&](size_t begin, size_t end) {
        std::fill(array.data() + old + begin, array.data() + old + end, value);
    });
}
