/*
 * Small measures and tests on points, triangles and polygons, none of which keeps state between
 * calls. Positions come in as floats, while cross products are taken in double to limit rounding.
 * The two shape factors share one triangle measure, and the polygon normal is the area vector
 * brought to the wanted length.
 */
#include "3dzor/mesh/math/Geometry.h"

#include <algorithm>
#include <limits>
#include <numbers>

#include "3dzor/mesh/math/AxisSwap.h"

namespace {

struct CTriangleMeasure {
    double edges[3]; // squared lengths
    double doubleArea;

    CTriangleMeasure(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2) {
        const C3DTPoint<double> e1(p1 - p0), e2(p2 - p0);
        edges[0] = e1.LengthSquared(), edges[1] = e2.LengthSquared(), edges[2] = (p2 - p1).LengthSquared();
        doubleArea = Cross(e1, e2).Length();
    }
};

}

// Use the axes only after true: code 0 leaves them untouched, and other refusals may set some.
// Code 0x24 gives first 1, second 2, negated 1.
bool GetXYZSwap(unsigned code, int& first, int& second, int& negated) {
    if (code == 0) return false;
    first = second = negated = -1;
    switch (code & (SWAP_NEGATE_X | SWAP_NEGATE_Y | SWAP_NEGATE_Z)) {
    case 0: break;
    case SWAP_NEGATE_X: negated = 0; break;
    case SWAP_NEGATE_Y: negated = 1; break;
    case SWAP_NEGATE_Z: negated = 2; break;
    default: return false;
    }
    switch (code & (SWAP_XY | SWAP_XZ | SWAP_YZ)) {
    case 0: return true;
    case SWAP_XY: first = 0, second = 1; return true;
    case SWAP_XZ: first = 0, second = 2; return true;
    case SWAP_YZ: first = 1, second = 2; return true;
    default: return false;
    }
}

double GetCompacityFactor(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2) {
    const CTriangleMeasure t(p0, p1, p2);
    const double sum = t.edges[0] + t.edges[1] + t.edges[2];
    // An equilateral triangle of side 1 has doubleArea sqrt(3) / 2 and sum 3, which gives 1. The
    // test avoids 0 / 0 when all three points coincide.
    return sum > 0 ? 2 * std::numbers::sqrt3 * t.doubleArea / sum : 0;
}

double GetCompacityFactor2(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2) {
    const CTriangleMeasure t(p0, p1, p2);
    if (t.doubleArea == 0) return std::numeric_limits<double>::infinity();
    // The radius is the product of the edges over four times the area. Edges 3, 4, 5 give 3600 /
    // (4 * 144) = 6.25, the square of 2.5.
    return t.edges[0] * t.edges[1] * t.edges[2] / (4 * t.doubleArea * t.doubleArea);
}

bool IsInTriangle(const C3DTPoint<float>& q, const C3DTPoint<float>& p0, const C3DTPoint<float>& p1,
                  const C3DTPoint<float>& p2) {
    // When the triangle has collapsed to a line, the cross products below vanish for points on
    // that line; the box then rejects those beyond its ends.
    for (int axis = 0; axis < 3; axis++) {
        const auto [low, high] = std::minmax({p0[axis], p1[axis], p2[axis]});
        if (q[axis] < low || q[axis] > high) return false;
    }
    const auto side = [&](const C3DTPoint<float>& start, const C3DTPoint<float>& end) {
        return Cross(C3DTPoint<double>(end - start), C3DTPoint<double>(q - start));
    };
    const auto a = side(p0, p1), b = side(p1, p2), c = side(p2, p0);
    // The sides are compared with each other, so either winding works. Zero passes, so edges and
    // corners count as inside.
    return Dot(a, b) >= 0 && Dot(b, c) >= 0 && Dot(c, a) >= 0;
}

C3DTPoint<float> NoisyWaveFunc(const C3DTPoint<float>& point, const C3DTPoint<float>& origin,
                               const C3DTVector<float>& wave, double amplitude, double frequency, double phase) {
    const C3DTPoint<float> offset = point - origin;
    const double height = amplitude * wave.Length();
    const auto value = [&](int axis) {
        if (wave[axis] == 0) return 0.0;
        return height * std::sin(2 * std::numbers::pi * (offset[axis] * frequency / wave[axis] + phase));
    };
    // Each axis is moved by the wave along the next one, so a wave along x displaces z. Wave (2,
    // 0, 0), amplitude 0.5, frequency 1, phase 0 and an x offset of 0.5 give (0, 0, 1).
    return {value(1), value(2), value(0)};
}

C3DTVector<double> GetPolygonAreaVector(std::span<const int> corners, std::span<const C3DTPoint<float>> points) {
    // Relative to the first corner: far from the origin, products of positions would lose the polygon in rounding.
    C3DTPoint<double> sum, from;
    double size = 0;
    for (size_t i = 1; i < corners.size(); i++) {
        const C3DTPoint<double> to =
            C3DTPoint<double>(points[size_t(corners[i])]) - C3DTPoint<double>(points[size_t(corners[0])]);
        // Adds a fan of triangles around the first corner; those of a concave part count
        // negatively and cancel. A unit square adds 1 twice, making 2.
        sum += Cross(from, to);
        size += to.LengthSquared();
        from = to;
    }
    // Both sides are squared lengths, so the limit holds at any scale. Returning an exact zero
    // lets GetPolygonNormal compare with 0.
    return sum.Length() > 1e-12 * size ? sum : C3DTVector<double>();
}

C3DTVector<float> GetPolygonNormal(std::span<const int> corners, std::span<const C3DTPoint<float>> points, bool unit) {
    const C3DTVector<double> area = GetPolygonAreaVector(corners, points);
    const double length = area.Length();
    if (length == 0) return {1, 0, 0};
    return C3DTVector<float>(unit ? area / length : area);
}
