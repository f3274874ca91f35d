#pragma once

#include "zortools/foundation/LargeArray.h"
#include "zortools/foundation/Parallel.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <limits>
#include <stdexcept>

/// As many items of a few nanoseconds' work each as are worth a thread.
constexpr size_t kLightGrain = 1 << 17;

/// Values by bucket: those of bucket b stand at first[b] .. first[b + 1], ascending.
template <class Value> struct CBuckets {
    CLargeArray<uint32_t> first;
    CLargeArray<Value> values;
};

/// Counting sort on all cores. `emit(item, put)` calls put(bucket, value) for every value of an item, twice the same.
/// The result does not depend on the number of cores.
template <class Value, class Emit> CBuckets<Value> SortIntoBuckets(size_t items, size_t buckets, Emit emit) {
    const bool shared = items > kLightGrain && GetCoreCount() > 1;
    const auto next = [shared](uint32_t& counter) {
        return shared ? std::atomic_ref(counter).fetch_add(1, std::memory_order_relaxed) : counter++;
    };

    CBuckets<Value> sorted;
    CLargeArray<uint32_t>& first = sorted.first;
    first.resize(buckets + 1, 0);
    ParallelFor(items, kLightGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) emit(i, [&](size_t bucket, const Value&) { next(first[bucket]); });
    });
    uint64_t total = 0;
    for (uint32_t& count : first) {
        const uint32_t values = count;
        count = uint32_t(total);
        total += values;
    }
    if (total > std::numeric_limits<uint32_t>::max()) throw std::length_error("more than 2^32 values to sort");

    sorted.values.resize(total);
    ParallelFor(items, kLightGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++)
            emit(i, [&](size_t bucket, const Value& value) { sorted.values[next(first[bucket])] = value; });
    });
    // Each entry now tells where its bucket ends, which is where the next one starts.
    std::move_backward(first.begin(), first.end() - 1, first.end());
    first[0] = 0;

    ParallelFor(buckets, kLightGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) {
            const auto from = sorted.values.begin() + first[i], to = sorted.values.begin() + first[i + 1];
            if (!std::is_sorted(from, to)) std::sort(from, to);
        }
    });
    return sorted;
}
