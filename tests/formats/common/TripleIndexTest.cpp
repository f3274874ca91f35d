/*
 * Adds 1000 different triples twice, expecting the second round to find the numbers of the first,
 * negative zero to match zero and NaN to match itself.
 */
#include "formats/common/TripleIndex.h"

#include <gtest/gtest.h>
#include <limits>

TEST(TripleIndex, KeepsItsNumbersWhileItGrows) {
    CTripleIndex index;
    for (int round = 0; round < 2; round++)
        for (int i = 0; i < 1000; i++) ASSERT_EQ(index.Add({float(i % 10), float(i / 10), 0}), i);
    EXPECT_EQ(index.Add({-0.0f, 0, -0.0f}), 0);

    const float noNumber = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(index.Add({noNumber, 0, 0}), 1000);
    EXPECT_EQ(index.Add({noNumber, 0, 0}), 1000);
}
