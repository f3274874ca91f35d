/*
 * Checks the matrix of a plane by hand-made numbers: the error it gives, its entries, its
 * arithmetic and its two products with a point.
 */
#include "engine/reduction/workmesh/SymMatrix.h"

#include <gtest/gtest.h>

TEST(SymMatrix, HoldsTheSquaredDistanceToItsPlanes) {
    C4DVector plane(0, 0.6, 0.8);
    plane.w = -2;
    CSymMatrix one;
    one.ComputeErrorQuadric(plane);
    // The distance is 0.6 * 3 + 0.8 * 4 - 2 = 3, and its square 9.
    EXPECT_NEAR(QuadricError<double>(one.q, 7, 3, 4), 9, 1e-12);
    const double entries[] = {plane.x, plane.y, plane.z, plane.w};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) EXPECT_EQ(one(row, column), entries[row] * entries[column]);
    // Indices outside the four rows and columns give 0.
    EXPECT_EQ(one(4, 1), 0);
    EXPECT_EQ(one(1, -1), 0);

    CSymMatrix two = one;
    EXPECT_FALSE((two *= 2) == one);
    EXPECT_TRUE((two -= one) == one);

    C3DTVector<double> product;
    // Leaves the fourth column out: 0.8 * (1.8 + 3.2) = 4.
    one.Mult(product, {7, 3, 4});
    EXPECT_NEAR(product.z, 4, 1e-12);
    C3DTVector<float> projected;
    one.OldMult(projected, {7, 3, 4}); // the last row gives -6
    // A negative last row divides nothing: 4 - 1.6 = 2.4.
    EXPECT_FLOAT_EQ(projected.z, 2.4f);
    one.OldMult(projected, {0, -3, -4}); // and here 14
    // Only the part without the fourth column is divided by 14.
    EXPECT_FLOAT_EQ(projected.z, 0.8f * (-5.0f / 14 - 2));
}
