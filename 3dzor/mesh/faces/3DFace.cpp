/*
 * Measures one polygon from its corner indices and the positions in the bundle's source point
 * list. Positions are looked up on each call, so nothing is cached here and a moved point shows in
 * the next result. Sums and differences run in double although the points are float. Area,
 * compacity and plane read just the first three corners; the other measures take them all.
 */
#include "3dzor/mesh/faces/3DFace.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"

namespace {

std::span<const C3DTPoint<float>> GetPoints(const CGeomInfo* geom) { return geom->GetSrc3DPointList()->GetPoints(); }

}

double C3DFace::Area(const CGeomInfo* geom) const {
    if (GetSize() < 3) return 0;
    return GetPolygonAreaVector(GetCorners().first(3), GetPoints(geom)).Length() / 2;
}

void C3DFace::GetCenter(const CGeomInfo* geom, C3DTPoint<double>& center) const {
    C3DTPoint<double> sum;
    for (const int corner : GetCorners()) sum += C3DTPoint<double>(GetPoints(geom)[corner]);
    // A face without corners yields the untouched sum instead of dividing by zero.
    center = GetSize() > 0 ? sum / GetSize() : sum;
}

void C3DFace::GetCenter(const CGeomInfo* geom, C3DTPoint<float>& center) const {
    C3DTPoint<double> exact;
    GetCenter(geom, exact);
    center = C3DTPoint<float>(exact);
}

double C3DFace::GetCompacityFactor(const CGeomInfo* geom) const {
    if (GetSize() < 3) return 0;
    const auto points = GetPoints(geom);
    return ::GetCompacityFactor(points[GetAt(0)], points[GetAt(1)], points[GetAt(2)]);
}

void C3DFace::GetNormal(const CGeomInfo* geom, C3DTVector<float>& normal, bool unit) const {
    if (GetSize() >= 3) normal = GetPolygonNormal(GetCorners(), GetPoints(geom), unit);
}

C4DVector C3DFace::GetPlane(const CGeomInfo* geom) const {
    C4DVector plane;
    if (GetSize() < 3) return plane;
    const auto points = GetPoints(geom);
    const C3DTPoint<double> p(points[GetAt(0)]);
    plane.Normal(C4DVector(points[GetAt(0)], points[GetAt(1)]), C4DVector(points[GetAt(0)], points[GetAt(2)]));
    plane.Normalize();
    // Puts the first corner on the plane: normal (0, 0, 1) through (0, 0, 5) gives w = -5.
    plane.w = -(p.x * plane.x + p.y * plane.y + p.z * plane.z);
    return plane;
}

bool C3DFace::IsConvex(const CGeomInfo* geom) const {
    const int count = GetSize();
    if (count <= 3) return true;
    const auto points = GetPoints(geom);
    C3DTVector<double> first;
    // Running to `count` with the modulo tests corner 0 last; four corners go 1, 2, 3, 0.
    for (int i = 1; i <= count; i++) {
        const C3DTPoint<double> at(points[GetAt(i % count)]);
        const C3DTVector<double> before = at - C3DTPoint<double>(points[GetAt(i - 1)]),
                                 after = C3DTPoint<double>(points[GetAt((i + 1) % count)]) - at,
                                 turn = Cross(before, after);
        // The cross product's length is both side lengths times the sine of the turn, so the limit
        // does not depend on the polygon's size. Sides of zero length are skipped too.
        if (turn.Length() <= 1e-6 * before.Length() * after.Length()) continue; // straight
        if (first == C3DTVector<double>()) first = turn;
        if (Dot(turn, first) < 0) return false;
    }
    return true;
}

void C3DFace::Get2DCoordinates(const CGeomInfo* geom, C2DPointList& coordinates) const {
    coordinates.SetSize(GetSize());
    if (GetSize() < 2) return;
    const auto points = GetPoints(geom);
    const C3DTPoint<double> origin(points[GetAt(0)]);
    C3DTVector<double> u = C3DTPoint<double>(points[GetAt(1)]) - origin;
    u.Normalize();
    // Normal cross u keeps the order counter-clockwise: (0, 0, 1) cross (1, 0, 0) is (0, 1, 0).
    C3DTVector<double> v = Cross(C3DTVector<double>(GetPolygonNormal(GetCorners(), points, true)), u);
    v.Normalize();
    for (int i = 0; i < GetSize(); i++) {
        const C3DTPoint<double> p = C3DTPoint<double>(points[GetAt(i)]) - origin;
        coordinates.GetPoints()[i] = C2DTPoint<float>(Dot(p, u), Dot(p, v));
    }
}
