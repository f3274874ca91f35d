#pragma once

#include "3dzor/mesh/math/Point.h"

#include <algorithm>
#include <span>
#include <utility>

/// The box around some points; (0, 0, 0) with flags 0 without any. A point that is nowhere, as broken files have them,
/// doesn't count.
struct CBoundingBox {
    C3DTPoint<float> min, max; // with the flags of the first point
    bool isEmpty = true;

    void Add(const C3DTPoint<float>& p) {
        if (!std::isfinite(double(p.x) + p.y + p.z)) return;
        if (std::exchange(isEmpty, false)) min = max = p;
        min.x = std::min(min.x, p.x), min.y = std::min(min.y, p.y), min.z = std::min(min.z, p.z);
        max.x = std::max(max.x, p.x), max.y = std::max(max.y, p.y), max.z = std::max(max.z, p.z);
    }
};

/// Decodes an axis-swap code: bits 0x7 exchange two axes (1 x with y, 2 x with z, 4 y with z), then bits 0x70 negate
/// one (0x10 x, 0x20 y, 0x40 z). Axes are 0 to 2, -1 for none. False for code 0 and for several bits of one kind.
bool GetXYZSwap(unsigned code, int& first, int& second, int& negated);

/// Shape of a triangle: 1 when equilateral, 0 when degenerate.
double GetCompacityFactor(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2);
/// Squared radius of the triangle's circumscribed circle; infinite for a degenerate triangle.
double GetCompacityFactor2(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2);

/// Whether q, a point of the triangle's plane, lies inside it.
bool IsInTriangle(const C3DTPoint<float>& q, const C3DTPoint<float>& p0, const C3DTPoint<float>& p1,
                  const C3DTPoint<float>& p2);

/// A sine wave of the point's offset from the origin, one value for each axis; 0 for axes the wave does not run along.
C3DTPoint<float> NoisyWaveFunc(const C3DTPoint<float>& point, const C3DTPoint<float>& origin,
                               const C3DTVector<float>& wave, double amplitude, double frequency, double phase);

/// Normal of a polygon with any number of corners, concave or not (Newell's sum), outward for corners that run
/// counter-clockwise seen from outside; its length is twice the area. Zero when the polygon spans no plane. Every
/// corner must be a point.
C3DTVector<double> GetPolygonAreaVector(std::span<const int> corners, std::span<const C3DTPoint<float>> points);
/// The same with length 1 when `unit`, and (1, 0, 0) when the polygon spans no plane.
C3DTVector<float> GetPolygonNormal(std::span<const int> corners, std::span<const C3DTPoint<float>> points, bool unit);
