/*
 * Gives each face of a mesh as one closed run of corner numbers, also where it has holes. Faces
 * with a single loop are copied as they are. For the others `Flatten` projects the loops onto two
 * axes and sets their directions, and `JoinHoles` ties each hole to the outline by a bridge that
 * is walked both ways. `CanBridge` relies on those directions, so flattening has to come first.
 */
#include "platform/maya/MayaMesh.h"

#include <cmath>
#include <numeric>

namespace {

struct Corner {
    double x, y;
    uint32_t index;
};
using Loop = std::vector<Corner>;

/// Positive when c lies left of the line from a to b.
double GetSide(const Corner& a, const Corner& b, const Corner& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Twice the signed area, positive when the loop runs left round; fewer than three corners give 0.
double GetArea(const Loop& loop) {
    double area = 0;
    for (size_t i = 2; i < loop.size(); i++) area += GetSide(loop[0], loop[i - 1], loop[i]);
    return area;
}

/// The face's loops as seen from its front: the outline runs left round and the holes right round.
std::vector<Loop> Flatten(const CMayaMesh& mesh, const std::vector<uint32_t>& limits) {
    const auto project = [&](size_t loop, int x, int y) {
        Loop corners;
        for (uint32_t corner = limits[loop]; corner < limits[loop + 1]; corner++) {
            const MayaFloat3& point = mesh.points[mesh.GetPoint(corner)];
            // A NaN would break the ordering that the sorts in `JoinHoles` need.
            const auto finite = [](float value) { return std::isfinite(value) ? value : 0; };
            corners.push_back({finite(point[x]), finite(point[y]), corner});
        }
        return corners;
    };
    // Swapping the axes flips the sign of the area, so the largest is positive unless all are 0,
    // and the outline then runs left round. A face that looks along -z ends up with (y, x).
    int x = 0, y = 1;
    for (int a = 0; a < 3; a++)
        for (int b = 0; b < 3; b++)
            if (GetArea(project(0, a, b)) > GetArea(project(0, x, y))) x = a, y = b;
    std::vector<Loop> loops;
    for (size_t i = 0; i + 1 < limits.size(); i++) {
        Loop loop = project(i, x, y);
        if (i > 0 && GetArea(loop) > 0) std::ranges::reverse(loop);
        if (i == 0 || loop.size() > 2) loops.push_back(std::move(loop));
    }
    return loops;
}

/// Whether a bridge from the hole can end at that corner of the outline.
bool CanBridge(const Loop& outline, size_t at, const Corner& from) {
    const size_t size = outline.size();
    const Corner &before = outline[(at + size - 1) % size], &to = outline[at], &after = outline[(at + 1) % size];
    // At a convex corner the hole must lie left of both sides, at a reflex one left of at least
    // one, or the bridge would start outside the face.
    const bool first = GetSide(before, to, from) > 0, second = GetSide(to, after, from) > 0;
    if (GetSide(before, to, after) >= 0 ? !(first && second) : !(first || second)) return false;
    for (size_t i = 0; i < size; i++) {
        const Corner &a = outline[i], &b = outline[(i + 1) % size];
        // A side that merely touches the bridge gives a product of 0 and does not block it; the
        // two sides that meet in `to` are such.
        if (GetSide(from, to, a) * GetSide(from, to, b) < 0 && GetSide(a, b, from) * GetSide(a, b, to) < 0)
            return false;
    }
    return true;
}

/// From right to left, each hole from its rightmost corner further right: no hole still to come is in the way.
Loop JoinHoles(std::vector<Loop> loops, CMayaBudget& budget) {
    Loop outline = std::move(loops.front());
    loops.erase(loops.begin());
    for (Loop& hole : loops) std::ranges::rotate(hole, std::ranges::max_element(hole, {}, &Corner::x));
    std::ranges::stable_sort(loops, std::greater(), [](const Loop& hole) { return hole[0].x; });
    std::vector<size_t> candidates;
    for (Loop& hole : loops) {
        const Corner from = hole[0];
        // Corners that are not left of the hole come first, then the nearest; the index settles
        // ties.
        const auto rank = [&](size_t i) {
            const double x = outline[i].x - from.x, y = outline[i].y - from.y;
            return std::tuple(x < 0, x * x + y * y, i);
        };
        candidates.resize(outline.size());
        std::iota(candidates.begin(), candidates.end(), size_t(0));
        std::ranges::sort(candidates, {}, rank);
        const auto found = std::ranges::find_if(candidates, [&](size_t at) {
            budget.Spend(outline.size() / 4);
            return CanBridge(outline, at, from);
        });
        // When no corner passes, the best ranked one is taken, so that the hole is joined all the
        // same.
        const size_t at = found == candidates.end() ? candidates[0] : *found;
        // Both ends of the bridge are repeated: an outline of 4 corners and a hole of 3 give 4 + 3
        // + 2 = 9.
        hole.insert(hole.end(), {from, outline[at]});
        outline.insert(outline.begin() + ptrdiff_t(at) + 1, hole.begin(), hole.end());
    }
    return outline;
}

}

CMayaOutlines CMayaMesh::GetOutlines(CMayaBudget& budget) const {
    CMayaOutlines outlines;
    outlines.corners.reserve(GetCornerCount());
    std::vector<uint32_t> limits;
    for (size_t face = 0; face < GetFaceCount(); face++) {
        const size_t before = outlines.corners.size();
        GetLoops(face, limits);
        if (limits.size() == 2) {
            for (uint32_t corner = limits[0]; corner < limits[1]; corner++) outlines.corners.push_back(corner);
        } else {
            for (const Corner& corner : JoinHoles(Flatten(*this, limits), budget))
                outlines.corners.push_back(corner.index);
            outlines.facesWithHoles.push_back(uint32_t(face));
        }
        outlines.sizes.push_back(uint32_t(outlines.corners.size() - before));
    }
    return outlines;
}
