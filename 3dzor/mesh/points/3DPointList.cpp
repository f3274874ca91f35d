/*
 * Moves and measures points and turns vectors. Points take a matrix as it is; vectors take one
 * derived from it, which keeps them perpendicular to the moved surface, and then get their old
 * length back. Assigning, changing or emptying the point list also drops the materials gathered
 * around its points, as they belong to the old ones.
 */
#include "3dzor/mesh/points/3DPointList.h"

#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/math/Matrix.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>

IMPLEMENT_SERIAL(C3DPointMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(C3DVectorMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(C2DPointMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(C3DPointList, CObjectEx, 1)
IMPLEMENT_SERIAL(C3DVectorList, CObjectEx, 1)
IMPLEMENT_SERIAL(C2DPointList, CObjectEx, 1)

namespace {

constexpr size_t kGrain = 1 << 16;

void TransformAll(std::span<C3DTPoint<float>> points, const C4x4TMatrix<float>& m) {
    ParallelForEach(points.size(), kGrain, [&](size_t i) { points[i].MatrixTransform(m); });
}

// The code is tested once before the loop, so an invalid one leaves every point as it was; the
// three outputs serve only that test.
bool SwapAll(std::span<C3DTPoint<float>> points, unsigned code) {
    int first, second, negated;
    if (!GetXYZSwap(code, first, second, negated)) return false;
    for (C3DTPoint<float>& point : points) point.SwapCoordinates(code);
    return true;
}

}

C3DPointList& C3DPointList::operator=(const CPointList& other) {
    CPointList::operator=(other);
    // Only the contents go: m_materialUsers stays, so each user still has its
    // DeletePointMaterialGraph to call.
    m_materials.RemoveAll();
    return *this;
}

bool C3DPointList::UpdateList(const CGeomInfo* info) {
    const bool changed = CPointList::UpdateList(info);
    if (changed) m_materials.RemoveAll();
    return changed;
}

void C3DPointList::RemoveAll() {
    m_materials.RemoveAll();
    CPointList::RemoveAll();
}

void C3DPointList::GetBoundingBox(C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mask, bool value) const {
    if (GetSize() == 0) return;
    CBoundingBox box;
    for (const C3DTPoint<float>& p : GetPoints())
        if (mask == 0 || p.IsOneFlagSet(mask) == value) box.Add(p);
    min = box.min;
    max = box.max;
}

C3DTPoint<float> C3DPointList::GetCenterOfBoudingBox() const {
    C3DTPoint<float> min, max;
    GetBoundingBox(min, max);
    // Added in double, since two floats such as 2e38 would sum to 4e38, beyond the float range.
    return C3DTPoint<float>((C3DTPoint<double>(min) + C3DTPoint<double>(max)) / 2);
}

bool C3DPointList::MatrixTransform(const C4x4TMatrix<float>& m) {
    if (m == C4x4TMatrix<float>()) return false;
    TransformAll(GetPoints(), m);
    return true;
}

bool C3DPointList::SwapCoordinates(unsigned code) { return SwapAll(GetPoints(), code); }

void C3DPointList::NoisyWaveFunc(const C3DTPoint<float>& centre, const C3DTVector<float>& direction, double amplitude,
                                 double frequency, double phase, _POINT_PROPERTIES mask, bool value) {
    for (C3DTPoint<float>& p : GetPoints())
        if (p.IsFlagSet(mask) == value) p = ::NoisyWaveFunc(p, centre, direction, amplitude, frequency, phase);
}

bool C3DVectorList::MatrixTransform(const C4x4TMatrix<float>& m) {
    C3DTVector<float> scale;
    GetMatrixScale(m, scale);
    // Dividing by the largest scale lets an even scaling drop out: for a plain scaling by 2, turn
    // becomes the identity and the vectors stay untouched.
    const double size = std::max({scale.x, scale.y, scale.z}), side = m.Determinant() < 0 ? -1 : 1;
    if (size == 0) return false;
    const auto getAxis = [&](int axis) { return m.GetColumn(axis % 3) / size; };
    // What stretches the surface shrinks its normals, so that they stay upright on it.
    C4x4TMatrix<float> turn;
    // Cross products of the columns give the inverse transpose up to a positive factor; side
    // corrects the sign for mirroring matrices. A stretch of 2 along x puts 0.25, 0.5, 0.5 on the
    // diagonal of turn, so the normal (1, 1, 0) leans to (0.25, 0.5, 0), upright on the stretched
    // direction (2, -1, 0).
    for (int axis = 0; axis < 3; axis++) turn.SetColumn(axis, Cross(getAxis(axis + 1), getAxis(axis + 2)) * side);
    if (turn == C4x4TMatrix<float>()) return false;
    ParallelFor(GetPoints().size(), kGrain, [&, vectors = GetPoints()](size_t begin, size_t end) {
        for (C3DTVector<float>& vector : vectors.subspan(begin, end - begin)) {
            const double length = vector.Length();
            vector.MatrixTransform(turn);
            // On a surface that was pressed flat, those that lay in its plane have no direction any more.
            if (vector.Length() <= 1e-15) vector.SetFlag(POINT_UNSET, true);
            vector.Normalize();
            vector *= length;
        }
    });
    return true;
}

bool C3DVectorList::SwapCoordinates(unsigned code) { return SwapAll(GetPoints(), code); }
