/*
 * Checks how integer and float rectangles and points round, intersect and unite, and where the two
 * kinds differ.
 */
#include "zortools/foundation/graphics/FloatRect.h"

#include <gtest/gtest.h>

namespace {

TEST(Rect, EachTypeRoundsItsOwnWay) {
    // A half goes down here, so -2.5 gives -3. The rectangle below sends halves away from zero
    // (-1.5 to -2), and the point sends them up (-1.5 to -1).
    EXPECT_EQ(NearestInt(2.5f), 2);
    EXPECT_EQ(NearestInt(2.6f), 3);
    EXPECT_EQ(NearestInt(-2.5f), -3);
    EXPECT_EQ(CRect(CFRect(-1.5f, 2.5f, 3, 4)), CRect(-2, 3, 3, 4));
    EXPECT_EQ(CPoint(CFPoint(-1.5f, 2.5f)), CPoint(-1, 3));
    EXPECT_FLOAT_EQ(MMToInch(InchToMM(CFRect(1, 2, 3, 4)) / CFSize(2, 4)).right, 1.5f);
}

TEST(Rect, TouchingAndEmptyRectanglesCountOnlyAmongReals) {
    CFRect real;
    EXPECT_FALSE(real.IntersectRect({0, 0, 10, 10}, {20, 20, 30, 30}));
    // A shared edge counts as an intersection of width 0 here, but as none for CRect below.
    EXPECT_TRUE(real.IntersectRect({0, 0, 10, 10}, {10, 2, 20, 12}));
    EXPECT_EQ(real, CFRect(10, 2, 10, 10));
    // The empty rectangle counts as the point 0, 0 here, while CRect leaves it out of the union.
    real.UnionRect(real, {});
    EXPECT_EQ(real, CFRect(0, 0, 10, 10));

    CRect whole;
    EXPECT_FALSE(whole.IntersectRect({0, 0, 10, 10}, {10, 2, 20, 12}));
    EXPECT_TRUE(whole.UnionRect({5, 5, 10, 10}, {}));
    EXPECT_EQ(whole, CRect(5, 5, 10, 10));
}

}
