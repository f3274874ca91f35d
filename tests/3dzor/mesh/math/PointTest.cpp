/*
 * Checks points, planes, triangle measures, quaternions and 4x4 matrices against values worked out
 * by hand and by round trips. Rotations and matrices are taken apart, put together again and
 * compared within a tolerance. Many cases sit where a formula could divide by zero or lose
 * precision, such as flat triangles, near half turns and singular matrices.
 */
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/math/MatrixDecomposition.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

namespace {

constexpr double kPi = std::numbers::pi;

void ExpectNear(const C4x4TMatrix<float>& a, const C4x4TMatrix<float>& b, double tolerance, const char* what) {
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++) EXPECT_NEAR(a[r][c], b[r][c], tolerance) << what << ", element " << r << c;
}

// Fills the matrix row by row from one run of values, relying on the rows lying next to each other
// in memory. No more than sixteen may be given.
C4x4TMatrix<float> MakeMatrix(std::initializer_list<float> rows) {
    C4x4TMatrix<float> m;
    std::copy(rows.begin(), rows.end(), m[0]);
    return m;
}

}

TEST(Point, IsStoredAsFlagsAndCoordinates) {
    C3DTPoint<float> point(1, -2, 0.5);
    point.SetFlags(0x11, true);
    const auto bytes = Store(point);
    // Four bytes of flags and three coordinates of four bytes, in the same order as in memory.
    // With doubles it is 4 + 3 * 8 = 28, without padding.
    ASSERT_EQ(bytes.size(), 16u);
    EXPECT_EQ(std::memcmp(bytes.data(), &point, 16), 0); // lists are stored as they are in memory
    C3DTPoint<float> loaded;
    Load(loaded, bytes);
    EXPECT_EQ(loaded, point);
    EXPECT_EQ(loaded.GetFlags(), 0x11u);

    C3DTPoint<double> exact(0.1, 0.2, 0.3);
    EXPECT_EQ(Store(exact).size(), 28u);
    C2DTPoint<float> flat(1, 2);
    EXPECT_EQ(Store(flat).size(), 12u);
}

TEST(Point, SwapsAxesByCode) {
    // The low digit picks the two axes to swap, the high one the axis to negate afterwards. 0x44
    // swaps y and z of 1, 2, 3 and then negates z, giving 1, 3, -2. Two bits in one digit, or no
    // bit at all, are refused and leave the point as it was.
    const struct {
        unsigned code;
        bool valid;
        C3DTPoint<float> result;
    } cases[] = {{0x44, true, {1, 3, -2}}, {0x11, true, {-2, 1, 3}}, {0x40, true, {1, 2, -3}},
                 {0x2, true, {3, 2, 1}},   {0, false, {1, 2, 3}},    {3, false, {1, 2, 3}},
                 {0x30, false, {1, 2, 3}}, {0x13, false, {1, 2, 3}}};
    for (const auto& c : cases) {
        C3DTPoint<float> point(1, 2, 3);
        EXPECT_EQ(point.SwapCoordinates(c.code), c.valid) << c.code;
        EXPECT_EQ(point, c.result) << c.code;
    }
}

TEST(Point, IsAUnitWithinRounding) {
    // The squared lengths are about 1.003, 1.006 and 0.994; only the first is near enough to 1.
    EXPECT_TRUE(C3DTVector<float>(0.6, 0, -0.802).IsUnit());
    EXPECT_FALSE(C3DTVector<float>(0.6, 0, -0.804).IsUnit());
    EXPECT_FALSE(C3DTVector<float>(0.6, 0, -0.796).IsUnit());
    EXPECT_FALSE(C3DTVector<float>().IsUnit());
}

TEST(Point, PlaneThroughThreePoints) {
    C4DVector plane;
    plane.GetPlaneVector({0, 0, 2}, {1, 0, 2}, {0, 1, 2});
    EXPECT_DOUBLE_EQ(plane.z, 1);
    EXPECT_DOUBLE_EQ(plane.w, -2);
    plane.GetPlaneVector({0, 0, 0}, {1e-9f, 0, 0}, {0, 1e-9f, 0}); // tiny is not flat
    EXPECT_DOUBLE_EQ(plane.z, 1);
    // Equal points define no plane, so the normal falls back to the x axis, and w = -3 still puts
    // the plane through the point.
    plane.GetPlaneVector({3, 1, 1}, {3, 1, 1}, {3, 1, 1});
    EXPECT_DOUBLE_EQ(plane.x, 1);
    EXPECT_DOUBLE_EQ(plane.w, -3);
}

TEST(Geometry, TriangleShapes) {
    EXPECT_NEAR(GetCompacityFactor({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), std::sqrt(3) / 2, 1e-12);
    EXPECT_EQ(GetCompacityFactor({0, 0, 0}, {1, 1, 1}, {2, 2, 2}), 0);
    EXPECT_EQ(GetCompacityFactor({1, 1, 1}, {1, 1, 1}, {1, 1, 1}), 0);
    EXPECT_NEAR(GetCompacityFactor2({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 0.5, 1e-12);

    const C3DTPoint<float> triangle[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    EXPECT_TRUE(IsInTriangle({0.25, 0.25, 0}, triangle[0], triangle[1], triangle[2]));
    EXPECT_TRUE(IsInTriangle({0.25, 0.25, 0}, triangle[0], triangle[2], triangle[1]));
    EXPECT_FALSE(IsInTriangle({0.75, 0.75, 0}, triangle[0], triangle[1], triangle[2]));
    EXPECT_FALSE(IsInTriangle({2, 0, 0}, triangle[0], triangle[1], triangle[2]));
    EXPECT_TRUE(IsInTriangle({0.5, 0, 0}, triangle[0], triangle[2], triangle[1])); // on a side
    const C3DTPoint<float> tilted[] = {{0.1, 0.7, 0.3}, {0.9, 0.7, 0.3}, {0.1, 0.1, 0.9}};
    EXPECT_TRUE(IsInTriangle({0.3f, 0.53f, 0.47f}, tilted[0], tilted[1], tilted[2]));
}

TEST(Geometry, WaveRunsAlongItsAxesOnly) {
    const auto p = NoisyWaveFunc({1, 0, 0}, {0, 0, 0}, {1, 1, 1}, 1, 0.25, 0);
    EXPECT_NEAR(p.z, std::sqrt(3), 1e-6);
    EXPECT_EQ(NoisyWaveFunc({1, 1, 1}, {0, 0, 0}, {0, 0, 0}, 1, 1, 0.25), C3DTPoint<float>());
}

TEST(Geometry, PolygonNormals) {
    // So far from the origin, products of coordinates are near 1e12, where floats are 65536 apart,
    // so the sum must be formed from differences. The unscaled normal is twice the area: the
    // concave outline covers 2, giving 4.
    const std::vector<C3DTPoint<float>> points = {{1e6f, 1e6f, 0},     {1e6f + 2, 1e6f, 0}, {1e6f + 2, 1e6f + 2, 0},
                                                  {1e6f + 1, 1e6f, 0}, {1e6f, 1e6f + 2, 0}, {1e6f + 1, 1e6f, 0}};
    const int concave[] = {0, 1, 2, 3, 4}, flat[] = {0, 3, 1};
    EXPECT_EQ(GetPolygonNormal(concave, points, true), C3DTVector<float>(0, 0, 1));
    EXPECT_EQ(GetPolygonNormal(concave, points, false), C3DTVector<float>(0, 0, 4));
    EXPECT_EQ(GetPolygonNormal(flat, points, true), C3DTVector<float>(1, 0, 0));
}

TEST(Quaternion, AnglesAndAxesComeBack) {
    for (double h : {-2.0, 0.3, 3.0})
        for (double p : {-1.2, 0.0, 0.7})
            for (double b : {-3.0, 0.1, 1.5}) {
                double heading, pitch, bank;
                CQuaternion(h, p, b).GetHPBAngles(heading, pitch, bank);
                EXPECT_NEAR(heading, h, 1e-5);
                EXPECT_NEAR(pitch, p, 1e-5);
                EXPECT_NEAR(bank, b, 1e-5);
            }
    double heading, pitch, bank;
    // With the pitch at a quarter turn, heading and bank turn about the same axis, so the whole
    // turn is reported as heading and bank is 0.
    CQuaternion(0.4, kPi / 2, 0).GetHPBAngles(heading, pitch, bank);
    EXPECT_NEAR(heading, 0.4, 1e-3);
    EXPECT_DOUBLE_EQ(pitch, kPi / 2);
    EXPECT_EQ(bank, 0);

    C3DTVector<float> axis;
    double angle;
    EXPECT_FALSE(CQuaternion().GetAxisAngle(axis, angle));
    EXPECT_EQ(axis, C3DTVector<float>(1, 0, 0));
    EXPECT_TRUE(CQuaternion({0, 2, 0}, kPi).GetAxisAngle(axis, angle));
    EXPECT_EQ(axis, C3DTVector<float>(0, 1, 0));
    EXPECT_NEAR(angle, kPi, 1e-6);
}

TEST(Quaternion, TakesTheRotationOfAnyMatrix) {
    // At 3.1 radians the trace is close to -1 and w is only about 0.02, too small to divide by
    // with good precision. Which of x, y and z is largest then depends on the axis.
    for (double angle : {0.3, 1.9, 3.1}) {
        for (const C3DTVector<float>& axis : {C3DTVector<float>(1, 0, 0), {0, 1, 0}, {0, 0, 1}, {1, -2, 0.5}}) {
            C4x4TMatrix<float> rotation;
            rotation.SetRotation(angle, axis);
            ExpectNear(C4x4TMatrix<float>(CQuaternion(axis, angle)), rotation, 1e-6, "from the quaternion");
            for (double scale : {2.0, 1 / std::sqrt(3)}) { // the second gives a scale vector of length 1
                C4x4TMatrix<float> scaled = rotation;
                scaled.Scale(scale, scale, scale);
                ExpectNear(C4x4TMatrix<float>(CQuaternion(scaled)), rotation, 1e-5, "from the matrix");
            }
        }
    }
}

TEST(Quaternion, SlerpTakesTheShorterArc) {
    // A quarter of the way from 0.2 to 1.0 is 0.4. A quaternion and its negative are the same
    // rotation, so the far end is negated where that gives the shorter arc.
    const CQuaternion a({0, 0, 1}, 0.2), b({0, 0, 1}, 1.0);
    EXPECT_EQ(CQuaternion::Slerp(a, b, 0.25), CQuaternion({0, 0, 1}, 0.4));
    EXPECT_EQ(CQuaternion::Slerp(a, a * -1.0, 0.7f), a);
    EXPECT_EQ(CQuaternion::Slerp(a, b * -1.0, 1), b);
    // The dot product of these two is 1, yet they differ.
    EXPECT_FALSE(CQuaternion(0, 0, 0, 1) == CQuaternion(0.5, 0, 0, 1));
}

TEST(Matrix, InverseUndoes) {
    C4x4TMatrix<float> m, inverse;
    m.SetTranslation(1, 2, 3);
    m.Rotate(1, 1, 2, 3);
    m.Scale(2, 0.1, -5);
    ASSERT_TRUE(m.GetInverse(inverse));
    ExpectNear(m * inverse, C4x4TMatrix<float>(), 1e-5, "product");
    EXPECT_LT(m.Determinant(), 0);
    // Scaling by zero makes the matrix singular; a failed inversion must leave the output as it
    // was.
    m.Scale(0, 1, 1);
    const C4x4TMatrix<float> before = inverse;
    EXPECT_FALSE(m.GetInverse(inverse));
    EXPECT_EQ(inverse, before);
}

TEST(Matrix, DecomposesAndRecomposes) {
    std::mt19937 random(5);
    std::uniform_real_distribution<float> value(-3, 3);
    for (int i = 0; i < 200; i++) {
        C4x4TMatrix<float> m;
        for (int r = 0; r < 3; r++)
            for (int c = 0; c < 4; c++) m[r][c] = value(random);
        if (i % 4 == 1) m.Scale(1, 0, 1);               // flattened
        if (i % 4 == 2) m.Scale(0, 0, 1);               // to a line
        if (i % 4 == 3) m.SetColumn(0, m.GetColumn(1)); // singular without zeros
        _MatrixDecomposition parts;
        Decompose(m, parts);
        ExpectNear(Recompose(parts), m, 2e-5, "recomposed");
        EXPECT_GE(parts.scale.x, 0);
        // Only the matrices of full rank may report a negative sign; for the singular ones
        // rounding must not decide it.
        EXPECT_EQ(parts.determinantSign < 0, i % 4 == 0 && m.Determinant() < 0);
    }
}

TEST(Matrix, DecompositionIsSimpleForSimpleMatrices) {
    C4x4TMatrix<float> m;
    m.SetTranslation(5, 6, 7);
    _MatrixDecomposition parts;
    Decompose(m, parts);
    EXPECT_EQ(parts.translation, C3DTVector<float>(5, 6, 7));
    EXPECT_EQ(parts.scale, C3DTVector<float>(1, 1, 1));
    EXPECT_EQ(parts.rotation, CQuaternion());
    EXPECT_EQ(parts.scaleRotation, CQuaternion());

    m.SetRotation(0.8, 1, 2, -1);
    const CQuaternion rotation(m);
    C4x4TMatrix<float> scale;
    // Two equal scales leave the scale axes free to turn about y; the result must pick the
    // identity and keep the scales in place.
    scale.SetScale(2, 3, 2);
    Decompose(scale * m, parts);
    EXPECT_NEAR(parts.scale.x, 2, 1e-5);
    EXPECT_NEAR(parts.scale.y, 3, 1e-5);
    EXPECT_NEAR(parts.scale.z, 2, 1e-5);
    EXPECT_EQ(parts.scaleRotation, CQuaternion());
    ExpectNear(C4x4TMatrix<float>(parts.rotation), C4x4TMatrix<float>(rotation), 1e-5, "rotation");
}

TEST(Matrix, SwapsAxes) {
    const auto m = MakeMatrix({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 0, 0, 0, 1});
    // In the swapped frame the matrix does to swapped points what it did before.
    for (unsigned code : {0x1u, 0x2u, 0x4u, 0x10u, 0x44u, 0x21u}) {
        C3DTPoint<float> moved(0.5, -1, 2), swapped = moved;
        moved.MatrixTransform(m);
        moved.SwapCoordinates(code);
        swapped.SwapCoordinates(code);
        swapped.MatrixTransform(AdjustMatrix(code, m));
        EXPECT_EQ(swapped, moved) << code;
    }
    // AdjustMatrix ignores the bad low digit and acts as for 0x10, while SwapMatrix refuses the
    // whole code. With 0x21, each row and the translation are swapped like points: 4, 8, 12
    // becomes 8, -4, 12.
    EXPECT_EQ(AdjustMatrix(0x13, m), AdjustMatrix(0x10, m));
    EXPECT_EQ(SwapMatrix(0x13, m), m);
    EXPECT_EQ(SwapMatrix(0x21, m), MakeMatrix({2, -1, 3, 8, 6, -5, 7, -4, 10, -9, 11, 12, 0, 0, 0, 1}));
}
