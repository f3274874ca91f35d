#include "3dzor/mesh/math/PolygonHoles.h"
#include "3dzor/mesh/math/Geometry.h"

#include <limits>

namespace {

/// A corner as seen from the side where the outline runs counter-clockwise.
struct Corner {
    double x, y;
    int position; // among the caller's corners
};
using Loop = std::vector<Corner>;

/// Twice the area of a triangle, positive when it runs counter-clockwise.
double Turn(const Corner& a, const Corner& b, const Corner& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

/// Lets a hole run clockwise from its rightmost corner.
void ArrangeHole(Loop& hole) {
    double area = 0;
    for (size_t i = 2; i < hole.size(); i++) area += Turn(hole[0], hole[i - 1], hole[i]);
    if (area > 0) std::ranges::reverse(hole);
    std::ranges::rotate(hole, std::ranges::max_element(hole, {}, &Corner::x));
}

/// Whether the way from a corner to a place begins inside the polygon. This tells apart the corners at the two sides
/// of an earlier bridge.
bool OpensTowards(const Loop& outline, size_t i, const Corner& place) {
    const Corner& corner = outline[i];
    const Corner &prev = outline[(i + outline.size() - 1) % outline.size()], &next = outline[(i + 1) % outline.size()];
    const bool leftOfPrev = Turn(prev, corner, place) >= 0, leftOfNext = Turn(corner, next, place) >= 0;
    return Turn(prev, corner, next) > 0 ? leftOfPrev && leftOfNext : leftOfPrev || leftOfNext;
}

/// A corner of the outline that can be seen from the start of a hole; -1 when the hole lies outside.
int FindBridgeEnd(const Loop& outline, const Loop& hole) {
    // A ray to the right meets an edge first.
    const Corner& start = hole[0];
    Corner hit{std::numeric_limits<double>::infinity(), start.y, 0};
    int best = -1;
    for (size_t i = 0; i < outline.size(); i++) {
        const size_t next = i + 1 < outline.size() ? i + 1 : 0;
        const Corner &a = outline[i], &b = outline[next];
        if (a.x == start.x && a.y == start.y && OpensTowards(outline, i, hole[1])) return int(i); // they touch
        if (a.y > start.y || b.y < start.y || a.y == b.y) continue;
        const double x = b.y == start.y ? b.x : a.x + (start.y - a.y) / (b.y - a.y) * (b.x - a.x);
        if (x < start.x || x >= hit.x) continue;
        hit.x = x;
        best = int(a.y == start.y || (b.y != start.y && a.x > b.x) ? i : next);
    }
    if (best < 0) return -1;

    // That edge's end may lie behind other corners; of those, the one nearest to the ray is in sight.
    const Corner end = outline[best];
    const double side = end.y < start.y ? -1 : 1;
    std::pair least(std::numeric_limits<double>::infinity(), 0.0);
    for (size_t i = 0; i < outline.size(); i++) {
        const Corner& corner = outline[i];
        const double rise = side * (corner.y - start.y), run = corner.x - start.x;
        if (run <= 0 || corner.x > std::max(end.x, hit.x) || rise < 0) continue;
        if (side * Turn(hit, end, corner) < 0 || side * Turn(end, start, corner) < 0) continue;
        const std::pair slopeAndDistance(rise / run, run);
        if (slopeAndDistance >= least || !OpensTowards(outline, i, start)) continue;
        least = slopeAndDistance;
        best = int(i);
    }
    return best;
}

}

std::vector<CPolygonTriangulator::Triangle> TriangulateWithHoles(std::span<const int> corners,
                                                                 std::span<const uint32_t> holeStarts,
                                                                 std::span<const C3DTPoint<float>> points) {
    const auto endOf = [&](size_t loop) { return loop < holeStarts.size() ? holeStarts[loop] : corners.size(); };
    if (endOf(0) < 3) return {};
    const C3DTVector<float> normal = GetPolygonNormal(corners.first(endOf(0)), points, true);
    int z = std::abs(normal.x) > std::abs(normal.y) ? 0 : 1;
    if (std::abs(normal.z) >= std::abs(normal[z])) z = 2;
    int x = (z + 1) % 3, y = (z + 2) % 3;
    if (normal[z] < 0) std::swap(x, y);
    const auto getLoop = [&](size_t first, size_t last) {
        Loop loop;
        for (size_t i = first; i < last; i++) loop.push_back({points[corners[i]][x], points[corners[i]][y], int(i)});
        return loop;
    };

    Loop outline = getLoop(0, endOf(0));
    std::vector<Loop> holes;
    for (size_t i = 0; i < holeStarts.size(); i++)
        if (endOf(i + 1) >= endOf(i) + 3) ArrangeHole(holes.emplace_back(getLoop(endOf(i), endOf(i + 1))));

    // From right to left, so that no bridge crosses a hole that is still to come.
    std::ranges::stable_sort(holes, std::greater(), [](const Loop& hole) { return hole[0].x; });
    for (Loop& hole : holes) {
        const int end = FindBridgeEnd(outline, hole);
        if (end < 0) continue;
        const Corner start = hole[0];
        if (start.x != outline[end].x || start.y != outline[end].y) {
            hole.insert(hole.end(), {start, outline[end]});
        } else {
            std::ranges::rotate(hole, hole.begin() + 1); // a bridge without length needs no corners
        }
        outline.insert(outline.begin() + end + 1, hole.begin(), hole.end());
    }

    std::vector<int> polygon;
    for (const Corner& corner : outline) polygon.push_back(corners[corner.position]);
    CPolygonTriangulator triangulator;
    std::vector<CPolygonTriangulator::Triangle> triangles;
    for (const auto& [a, b, c] : triangulator.Triangulate(polygon, points))
        triangles.push_back({outline[a].position, outline[b].position, outline[c].position});
    return triangles;
}
