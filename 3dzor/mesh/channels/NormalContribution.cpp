/*
 * Weighs face normals for sums taken around a mesh point. The constructor measures the faces in
 * parallel; GetContribution then scales a face's unit normal by the chosen mode, and
 * GetContributionAt finds the corner first.
 */
#include "3dzor/mesh/channels/NormalContribution.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <cmath>

CFaceNormalContributionInfo::CFaceNormalContributionInfo(const CGeomInfo* geom,
                                                         std::span<const C3DTVector<float>> unitNormals)
    : m_faces(*geom->GetSrcFaceList()), m_points(geom->GetSrc3DPointList()->GetPoints()), m_unitNormals(unitNormals),
      m_areas(m_faces.GetSize(), 0), m_mode(geom->GetSmoothMode()) {
    ParallelForEach(m_areas.size(), 20000, [&](size_t i) {
        // Invalid faces keep 0 and thus count as degenerate.
        if (m_faces.IsValid(i)) m_areas[i] = float(GetPolygonAreaVector(m_faces.GetCorners(i), m_points).Length());
    });
}

C3DTVector<double> CFaceNormalContributionInfo::GetContribution(int face, int corner) const {
    const double area = m_areas[face];
    if (area == 0) return {};
    const C3DTVector<double> normal(m_unitNormals[face]);
    if (m_mode == NORMAL_SMOOTH_UNWEIGHT) return normal;
    if (m_mode != NORMAL_SMOOTH_EDGE && m_mode != NORMAL_SMOOTH_ANGLE) return normal * area;

    const std::span<const int> corners = m_faces.GetCorners(face);
    const int last = int(corners.size()) - 1;
    const C3DTPoint<double> point(m_points[corners[corner]]);
    // Neighbours wrap round the face: corner 0 of a quad lies between corners 3 and 1.
    const auto toPrev = C3DTPoint<double>(m_points[corners[corner > 0 ? corner - 1 : last]]) - point;
    const auto toNext = C3DTPoint<double>(m_points[corners[corner < last ? corner + 1 : 0]]) - point;
    const double squares = toPrev.LengthSquared() * toNext.LengthSquared();
    // Small faces weigh more here: a right-angled triangle with sides 3 and 4 gets 12 / (9 * 16) =
    // 0.083, one twice as long 48 / (36 * 64) = 0.021.
    if (m_mode == NORMAL_SMOOTH_EDGE) return squares > 0 ? normal * (area / squares) : C3DTVector<double>();
    // Edges too short to measure count as a right angle. The clamp below keeps rounding from
    // pushing acos out of its range, which would give NaN.
    const double cosine = squares > 1e-30 ? Dot(toPrev, toNext) / std::sqrt(squares) : 0;
    return normal * std::acos(std::clamp(cosine, -1.0, 1.0));
}

C3DTVector<double> CFaceNormalContributionInfo::GetContributionAt(int face, int point) const {
    const std::span<const int> corners = m_faces.GetCorners(face);
    const auto corner = std::ranges::find(corners, point);
    return corner == corners.end() ? C3DTVector<double>() : GetContribution(face, int(corner - corners.begin()));
}
