#pragma once

#include "platform/core/Vector.h"

#include <array>
#include <optional>

using MayaVector = Vector;
using MayaFloat3 = std::array<float, 3>;

/// An affine transformation as scene files have it: points are rows on the left, so `a * b` applies `a` first.
struct CMayaMatrix {
    double m[4][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};

    static CMayaMatrix Shift(const MayaVector& by);
    static CMayaMatrix Scale(const MayaVector& by);
    static CMayaMatrix Shear(const MayaVector& by);
    /// Radians about x, y and z; the orders 0 to 5 are xyz, yzx, zxy, xzy, yxz, zyx.
    static CMayaMatrix Turn(const MayaVector& angles, int order = 0);
    /// The shortest turn that takes the y axis to a direction.
    static CMayaMatrix TurnYTo(const MayaVector& direction);

    CMayaMatrix operator*(const CMayaMatrix& next) const;
    double GetDeterminant() const;
    std::optional<CMayaMatrix> GetInverse() const;
    /// What keeps normals upright on the transformed surface, and on the same side of it; not their length.
    CMayaMatrix ForNormals() const;

    MayaFloat3 Apply(const MayaFloat3& point) const;
};

inline MayaVector ToVector(const MayaFloat3& p) { return {p[0], p[1], p[2]}; }
inline MayaFloat3 ToFloats(const MayaVector& v) { return {float(v.x), float(v.y), float(v.z)}; }
double GetDistance(const MayaVector& a, const MayaVector& b);
/// With the length 1, or 0 when it has none.
MayaFloat3 Normalized(const MayaVector& direction);
inline MayaFloat3 Normalized(const MayaFloat3& direction) { return Normalized(ToVector(direction)); }
