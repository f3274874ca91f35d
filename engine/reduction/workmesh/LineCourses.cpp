/*
 * Judges the leeway of a point from the shape of the line around it. A point with two line edges
 * walks up to four edges along one side and, if that sets no limit, along the other. Ends and
 * junctions follow their neighbours instead. Both methods only read the mesh and the courses.
 */
#include "engine/reduction/workmesh/LineCourses.h"

#include <algorithm>
#include <cmath>
#include <utility>

CLeeway CLineCourses::FindLeeway(uint32_t point) const {
    if (m_courses.empty() || m_courses[point].edges == 0) return CLeeway::None();
    const CCourse& course = m_courses[point];
    if (!course.RunsThrough()) {
        // Only neighbours that run through are asked, so the recursion ends after one level.
        const auto winds = [&](uint32_t other) {
            return m_courses[other].RunsThrough() && FindLeeway(other) == CLeeway::Any();
        };
        const bool isAnyWinding = winds(course.neighbours[0]) || (course.edges > 1 && winds(course.neighbours[1]));
        return isAnyWinding ? CLeeway::Any() : CLeeway::None();
    }
    const CLeeway one = FindLeewayTowards(point, course.neighbours[0]);
    // Any takes both sides; a plane or a refusal on the first side settles it.
    return one != CLeeway::Any() ? one : FindLeewayTowards(point, course.neighbours[1]);
}

/// What the next few edges on one side of a point tell.
CLeeway CLineCourses::FindLeewayTowards(uint32_t point, uint32_t neighbour) const {
    using CVector = TSmallVector<double>;
    constexpr size_t kEdges = 4, kEdgesForAPlane = 3; // fewer always lie in one
    constexpr double kStraight = 1e-4;                // a bulge, as a share of the chord
    constexpr double kPlane = 1e-3;                   // a distance from the plane, as a share of the bulge
    const CWorkPoint& start = m_mesh.points[point];
    const auto from = [&](uint32_t other) {
        const CWorkPoint& p = m_mesh.points[other];
        return CVector{double(p.x) - start.x, double(p.y) - start.y, double(p.z) - start.z};
    };
    // Taken before the walk, which overwrites point and neighbour.
    const CVector behind = from(m_courses[point].GetOther(neighbour));
    CVector run[kEdges] = {from(neighbour)};
    size_t edges = 1;
    for (; edges < kEdges && m_courses[neighbour].RunsThrough(); ++edges) {
        point = std::exchange(neighbour, m_courses[neighbour].GetOther(point));
        run[edges] = from(neighbour);
    }
    // The line ends or branches too soon to show a plane, so this side sets no limit.
    if (edges < kEdgesForAPlane) return CLeeway::Any();

    const CVector chord = run[edges - 1];
    CVector normal = {}; // as long as the chord times the bulge
    for (size_t i = 0; i + 1 < edges; ++i)
        if (const CVector other = Cross(chord, run[i]); Dot(other, other) > Dot(normal, normal)) normal = other;
    const double length = std::sqrt(Dot(chord, chord)), area = std::sqrt(Dot(normal, normal));
    // With a chord of 10, a bulge up to 0.001 counts as straight. A closed line of four edges
    // comes back to its start, so its chord and area are 0 and it ends here too.
    if (area <= kStraight * length * length) return CLeeway::None();
    // For a chord of 10 and a bulge of 2 the area is 20, and a point may lie 0.002 off the plane.
    const auto isInPlane = [&](const CVector& p) { return std::abs(Dot(normal, p)) * length <= kPlane * area * area; };
    if (!std::all_of(run, run + edges, isInPlane)) return CLeeway::Any();
    // If the edge behind leaves the plane of those ahead, the line turns a corner here and the
    // point must hold it.
    return isInPlane(behind) ? CLeeway::InPlane({normal.x, normal.y, normal.z}) : CLeeway::None();
}
