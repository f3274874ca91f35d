#include "platform/core/PolygonOutline.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

/// A corner as seen from the side where the outline runs counter-clockwise.
struct Corner {
    double x, y;
    uint32_t position; // among the caller's corners
};
using Loop = std::vector<Corner>;

/// Twice the area of a triangle, positive when it runs counter-clockwise.
double Turn(const Corner& a, const Corner& b, const Corner& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

double GetDoubleArea(const Loop& loop) {
    double area = 0;
    for (size_t i = 2; i < loop.size(); i++) area += Turn(loop[0], loop[i - 1], loop[i]);
    return area;
}

/// Lets a hole run clockwise from its rightmost corner.
void ArrangeHole(Loop& hole) {
    if (GetDoubleArea(hole) > 0) std::ranges::reverse(hole);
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

std::vector<uint32_t> JoinHoles(std::span<const std::array<float, 3>> corners, std::span<const uint32_t> holeStarts) {
    const auto endOf = [&](size_t loop) { return loop < holeStarts.size() ? holeStarts[loop] : corners.size(); };
    const auto project = [&](size_t first, size_t last, int x, int y) {
        const auto finite = [](float value) { return std::isfinite(value) ? value : 0; };
        Loop loop;
        for (size_t i = first; i < last; i++)
            loop.push_back({finite(corners[i][x]), finite(corners[i][y]), uint32_t(i)});
        return loop;
    };

    // Leaving out an axis keeps the coordinates exact.
    int x = 0, y = 1;
    double largest = 0;
    for (int a = 0; a < 3; a++) {
        const int b = (a + 1) % 3;
        const double area = GetDoubleArea(project(0, endOf(0), a, b));
        if (std::abs(area) <= largest) continue;
        largest = std::abs(area);
        x = area > 0 ? a : b;
        y = area > 0 ? b : a;
    }

    Loop outline = project(0, endOf(0), x, y);
    std::vector<Loop> holes;
    for (size_t i = 0; i < holeStarts.size(); i++)
        if (endOf(i + 1) >= endOf(i) + 3) ArrangeHole(holes.emplace_back(project(endOf(i), endOf(i + 1), x, y)));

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

    std::vector<uint32_t> positions;
    for (const Corner& corner : outline) positions.push_back(corner.position);
    return positions;
}
