/*
 * Finds where meshes have open borders, closes tiny gaps along them, and counts edges at which
 * surfaces touch. Border points are found first, from sums over the corners around each point, and
 * narrow down the edges and points that the slower steps have to sort. Seam alignment then sweeps
 * the border points along a line, while the search for a shared border compares hashed edge
 * positions of different nodes. The count of touching edges works apart from this, on points
 * merged by place.
 */
#include "engine/reduction/scene/OpenBorders.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/EqualPoints.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

namespace {

// Visits the sides of valid faces in their direction, beginning with the closing one: corners 4,
// 7, 9 give 9-4, 4-7, 7-9.
template <class Visit> void ForEachEdge(const C3DGeomObject& object, const Visit& visit) {
    const C3DFaceList& faces = *object.GetFaceList();
    for (int face = 0, count = faces.GetSize(); face < count; ++face) {
        const std::span<const int> corners = faces.GetCorners(face);
        if (corners.empty() || !faces.IsValid(size_t(face))) continue;
        int from = corners.back();
        for (const int to : corners) visit(uint32_t(std::exchange(from, to)), uint32_t(to));
    }
}

/// For each point whether the surface ends there: its faces close no ring.
std::vector<bool> FindBorderPoints(const C3DGeomObject& object) {
    struct CNeighbours {
        uint32_t balance = 0; ///< of next and previous corners: 0 in a ring, and where each face is there twice, turned
        uint32_t pairs = 0;   ///< a mixture of both corners of each face: 0 only in the latter case
        uint32_t side = 0;    ///< 0 if one of these sides is a ring
    };
    std::vector<CNeighbours> points(size_t(object.GetPointNbr()));
    const C3DFaceList& faces = *object.GetFaceList();
    for (int face = 0, count = faces.GetSize(); face < count; ++face) {
        const std::span<const int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < corners.size(); ++i) {
            const uint32_t previous = uint32_t(corners[i > 0 ? i - 1 : corners.size() - 1]);
            const uint32_t next = uint32_t(corners[i + 1 < corners.size() ? i + 1 : 0]);
            CNeighbours& point = points[size_t(corners[i])];
            // In a closed ring each neighbour is once the next and once the previous corner, so
            // the sum cancels, also when it wraps around. Faces P-5-6 and P-6-7 leave 5 - 7, which
            // is not 0; P-7-5 closes the ring and brings it back to 0.
            point.balance += next - previous;
            point.pairs ^= (std::min(previous, next) * 0x9E3779B9 ^ std::max(previous, next)) * 0x85EBCA6B;
            // Of a face and its turned copy just one passes this test, so a doubled surface is
            // judged by a single layer. With P-5-6, P-6-7 and their turned copies the balance is
            // 0, but 5^6^6^7 leaves 2, and P is a border point.
            if (previous < next) point.side ^= previous ^ next;
        }
    }
    std::vector<bool> isBorder(points.size());
    std::transform(points.begin(), points.end(), isBorder.begin(), [](const CNeighbours& point) {
        return point.balance != 0 || (point.pairs == 0 && point.side != 0);
    });
    return isBorder;
}

using CEdge = std::pair<uint32_t, uint32_t>;

std::vector<CEdge> GetOpenEdges(const C3DGeomObject& object) {
    const std::vector<bool> isBorder = FindBorderPoints(object);
    std::vector<CEdge> edges, open;
    ForEachEdge(object, [&](uint32_t from, uint32_t to) {
        if (isBorder[from] && isBorder[to]) edges.push_back(std::minmax(from, to));
    });
    std::ranges::sort(edges);
    // Two border points can also be joined by an inner edge. That one occurs twice and so has an
    // equal neighbour in the sorted list; an edge that occurs once is open.
    for (size_t i = 0; i < edges.size(); ++i)
        if ((i == 0 || edges[i - 1] != edges[i]) && (i + 1 == edges.size() || edges[i + 1] != edges[i]))
            open.push_back(edges[i]);
    return open;
}

}

bool AlignTornSeams(C3DGeomObject& object, const std::function<bool(int)>& isFrozen) {
    const std::span<const C3DTPoint<float>> points = object.GetPointList()->GetPoints();
    const std::vector<bool> isBorder = FindBorderPoints(object);

    // What lies close together does so on any line, too; on a slanting one few other points do.
    std::vector<std::pair<double, uint32_t>> border;
    for (uint32_t i = 0; i < points.size(); ++i) {
        // The weights form a vector just under 1 long, so points are no further apart on the line
        // than in space. That lets the sweep below stop at the first place beyond reach.
        const double place = 0.5477 * points[i].x + 0.6133 * points[i].y + 0.5690 * points[i].z;
        // A NaN would break the order that sorting relies on.
        if (isBorder[i] && std::isfinite(place)) border.push_back({place, i});
    }
    // Rounding moves points by far less than most edges are long, whatever lies far away from the rest.
    std::vector<double> lengths;
    ForEachEdge(object, [&](uint32_t from, uint32_t to) {
        if (isBorder[from] && isBorder[to]) lengths.push_back(Distance(points[from], points[to]));
    });
    if (lengths.empty()) return false;
    const auto median = lengths.begin() + ptrdiff_t(lengths.size() / 2);
    std::ranges::nth_element(lengths, median);
    C3DTPoint<float> min, max;
    object.GetPointList()->GetBoundingBox(min, max);
    // With a diagonal of 100 and a median edge of 0.02, reach is the smaller of 0.0001 and
    // 0.00002.
    const double reach = std::min<double>(1e-6 * Distance(min, max), 1e-3 * *median);

    std::ranges::sort(border);
    std::vector<std::pair<uint32_t, uint32_t>> moves;
    std::vector<bool> isJoined(border.size());
    bool isTorn = false;
    for (size_t i = 0; i < border.size(); ++i) {
        // A joined point does not become a target for others. Targets therefore stay where they
        // are, and the moves can be applied in sequence without reading a position that has
        // already changed.
        if (isJoined[i]) continue;
        const auto& [place, point] = border[i];
        for (size_t j = i + 1; j < border.size() && border[j].first - place <= reach; ++j) {
            const uint32_t other = border[j].second;
            if (Distance(points[point], points[other]) > reach) continue;
            // This counts as torn even if the points coincide already or the other one is frozen,
            // so the result can be true with nothing moved.
            isTorn = isJoined[j] = true;
            if (points[point] != points[other] && !isFrozen(int(other))) moves.push_back({other, point});
        }
    }
    if (moves.empty()) return isTorn;
    object.OwnContent();
    // The list is fetched again because OwnContent may have put another in its place.
    const std::span<C3DTPoint<float>> moved = object.GetPointList()->GetPoints();
    for (const auto& [from, to] : moves)
        moved[from].x = moved[to].x, moved[from].y = moved[to].y, moved[from].z = moved[to].z;
    return true;
}

size_t CountTouchingEdges(const C3DPointList& points, const C3DFaceList& faces, bool isPinched) {
    const CUIntArray places = FindEqualPoints(points.GetPoints());
    // If each point is its own representative, no two share a place, and without pinched edges
    // there is nothing to count.
    if (!isPinched && std::ranges::equal(places, std::views::iota(size_t(0), places.size()))) return 0;
    struct CSide { // of a face, at its edge's lower end
        uint32_t end;
        uint32_t face; ///< the same for triangles with the same corners
        auto operator<=>(const CSide&) const = default;
    };
    const auto forEachSide = [&](auto visit) {
        for (uint32_t face = 0, count = uint32_t(faces.GetSize()); face < count; ++face) {
            const std::span<const int> corners = faces.GetCorners(face);
            if (corners.empty() || !faces.IsValid(face)) continue;
            const auto at = [&](size_t i) { return places[size_t(corners[i % corners.size()])]; };
            const bool isTriangle = corners.size() == 3;
            // Merging places can collapse a triangle to a line, which has no sides worth counting.
            if (isTriangle && (at(0) == at(1) || at(1) == at(2) || at(2) == at(0))) continue;
            // A side is filed under its lower end. Triangle 2, 5, 9 files side 2-5 under 2, with
            // end 5 and the opposite corner 9 as its face.
            for (size_t i = 0; i < corners.size(); ++i)
                visit(std::min(at(i), at(i + 1)), CSide{std::max(at(i), at(i + 1)), isTriangle ? at(i + 2) : ~face});
        }
    };
    // The offset of 2 makes this a counting sort without a second index array. Counts 2, 0, 1
    // become 0, 0, 2, 2, 3 after summing; filling advances the entry at point + 1 and leaves 0, 2,
    // 2, 3, 3, so that starts[point] and starts[point + 1] enclose the sides of a point. Both
    // passes must visit the same sides.
    std::vector<uint32_t> starts(places.size() + 2);
    forEachSide([&](uint32_t point, const CSide&) { ++starts[point + 2]; });
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<CSide> sides(starts.back());
    forEachSide([&](uint32_t point, const CSide& side) { sides[starts[point + 1]++] = side; });

    size_t touching = 0;
    for (size_t point = 0; point < places.size(); ++point) {
        const auto own = std::span(sides).subspan(starts[point], starts[point + 1] - starts[point]);
        std::ranges::sort(own);
        for (size_t i = 0, next; i < own.size(); i = next) {
            for (next = i + 1; next < own.size() && own[next].end == own[i].end;) ++next;
            // An edge adds at most 1, however many faces meet there. Two triangles on the same
            // three corners add 3, one for each side.
            touching += next - i > 2 || (next - i == 2 && own[i] == own[i + 1]);
        }
    }
    return touching;
}

std::optional<std::pair<const C3DSceneNode*, const C3DSceneNode*>>
FindSharedBorder(const C3DScene& scene, bool withHidden,
                 const std::function<bool(const C3DGeomObject&, int)>& isFrozen) {
    C3DTPoint<float> min, max;
    if (scene.GetNodeNbr(nullptr, OBJECT_POLYGON) < 2 || !scene.GetRoot()->GetBoundingBox(0, min, max, BOX_POINTS))
        return {};
    // Places count in cells, since each node's transformation rounds in its own way.
    const double cell = 1e-6 * Distance(min, max);
    // Written this way the test also rejects NaN, and it keeps the divisions by cell below from
    // dividing by 0.
    if (!(cell > 0)) return {};
    struct CPlacedEdge {
        uint64_t ends; ///< a hash of their cells
        const C3DSceneNode* node;
        bool isFrozen;
    };
    std::vector<CPlacedEdge> edges;
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON)) {
        if (!object->GetPointList() || !object->GetFaceList()) continue;
        if (node->IsFlagSet(NODE_HIDDEN) && !withHidden) continue;
        C4x4TMatrix<float> toScene;
        node->GetNodeTM(0, toScene);
        const auto getCell = [&](uint32_t point) {
            C3DTPoint<double> place(object->GetPointList()->GetPoints()[point]); // exact also far from the origin
            place.MatrixTransform(toScene);
            uint64_t hash = 0;
            for (const double length : {place.x - min.x, place.y - min.y, place.z - min.z}) {
                hash = (hash + uint32_t(ToInt<int32_t>(length / cell + 0.5)) + 1) * 0x9E3779B97F4A7C15;
                hash ^= hash >> 32;
            }
            return hash;
        };
        // The sum of both hashes is the same in either direction, as neighbouring meshes may run
        // along the edge in opposite ways. An edge that lies within one cell is dropped.
        for (const auto& [from, to] : GetOpenEdges(*object))
            if (const uint64_t a = getCell(from), b = getCell(to); a != b)
                edges.push_back({a + b, node, isFrozen(*object, int(from)) && isFrozen(*object, int(to))});
    }
    // Stable sorting keeps edges of equal hash in the order of the walk, so those of one node stay
    // together and a change of node shows up between neighbours.
    std::ranges::stable_sort(edges, {}, &CPlacedEdge::ends);
    const auto found = std::ranges::adjacent_find(edges, [](const CPlacedEdge& a, const CPlacedEdge& b) {
        return a.ends == b.ends && a.node != b.node && !(a.isFrozen && b.isFrozen);
    });
    if (found == edges.end()) return {};
    return std::pair(found[0].node, found[1].node);
}
