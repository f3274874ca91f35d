/*
 * Checks that ParallelFor hands out each index exactly once, passes an exception on to its caller
 * and can be nested.
 */
#include "zortools/foundation/threads/Parallel.h"

#include <gtest/gtest.h>
#include <stdexcept>
#include <vector>

TEST(Parallel, EveryIndexIsVisitedOnce) {
    // The sizes lie around the block argument of 100: nothing, one index, just below, equal, just
    // above and many.
    for (const size_t count : {0, 1, 99, 100, 101, 12345}) {
        std::vector<int> visits(count);
        ParallelFor(count, 100, [&](size_t begin, size_t end) {
            // No lock is needed as long as no index is given to two threads.
            for (size_t i = begin; i < end; ++i) ++visits[i];
        });
        EXPECT_EQ(visits, std::vector<int>(count, 1)) << count;
    }
}

TEST(Parallel, ExceptionsReachTheCaller) {
    const auto fail = [](size_t begin, size_t end) {
        // The range that holds index 500 is the one that throws, whatever the split.
        if (begin <= 500 && 500 < end) throw std::runtime_error("stop");
    };
    EXPECT_THROW(ParallelFor(1000, 10, fail), std::runtime_error);
}

TEST(Parallel, LoopsMayStandInLoops) {
    std::vector<int> visits(64 * 64);
    // Inner loops start while outer ones occupy the threads; the repetition gives a deadlock or a
    // lost index many chances to show.
    for (int round = 0; round < 100; ++round) {
        ParallelFor(64, 1, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                ParallelFor(64, 8, [&](size_t from, size_t to) {
                    for (size_t k = from; k < to; ++k) ++visits[i * 64 + k];
                });
        });
    }
    EXPECT_EQ(visits, std::vector<int>(64 * 64, 100));
}
