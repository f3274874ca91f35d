#pragma once

#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <stdexcept>
#include <utility>

/// As many items of a few nanoseconds' work each as are worth a thread.
constexpr size_t kLightGrain = 1 << 17;

/// Values by bucket: those of bucket b stand at first[b] .. first[b + 1], ascending.
template <class Value> struct CBuckets {
    CLargeArray<uint32_t> first;
    CLargeArray<Value> values;
};

/// Counting sort. `emit(item, put)` calls put(bucket, value) for every value of an item, twice the same.
template <class Value, class Emit> CBuckets<Value> SortIntoBuckets(size_t items, size_t buckets, Emit emit) {
    // On one core: with several, counting in shared counters costs what the others save.
    CBuckets<Value> sorted;
    CLargeArray<uint32_t>& first = sorted.first;
    first.resize(buckets + 1, 0);
    uint64_t total = 0;
    for (size_t i = 0; i < items; i++) {
        emit(i, [&](size_t bucket, const Value&) {
            first[bucket]++;
            total++;
        });
    }
    if (total > std::numeric_limits<uint32_t>::max()) throw std::length_error("more than 2^32 values to sort");
    uint32_t start = 0;
    for (uint32_t& count : first) start += std::exchange(count, start);

    sorted.values.resize(total);
    for (size_t i = 0; i < items; i++)
        emit(i, [&](size_t bucket, const Value& value) { sorted.values[first[bucket]++] = value; });
    // Each entry now tells where its bucket ends, which is where the next one starts.
    std::move_backward(first.begin(), first.end() - 1, first.end());
    first[0] = 0;

    ParallelForEach(buckets, kLightGrain, [&](size_t i) {
        const auto from = sorted.values.begin() + first[i], to = sorted.values.begin() + first[i + 1];
        if (!std::is_sorted(from, to)) std::sort(from, to);
    });
    return sorted;
}
