/*
 * Turns the polygons of a face list into a sorted index from edges to faces. Build files each side
 * under its smaller point, sorts the uses and merges equal neighbours into one edge. Two arrays of
 * start positions then lead from a point to its edges and from an edge to its faces, and the
 * lookups and the iterator read only these. The index is a snapshot, so a changed face list needs
 * another Build.
 */
#include "3dzor/mesh/faces/EdgeGraph.h"

#include "3dzor/mesh/collections/BucketSort.h"
#include "3dzor/mesh/faces/FaceList.h"

#include <atomic>

namespace {

struct CEdgeUse { // of an edge that starts at the bucket's point
    int second, face;
    // Compares the second point before the face, which brings the uses of one edge together with
    // their faces ascending.
    auto operator<=>(const CEdgeUse&) const = default;
};

int GetHighestCorner(const CFaceList& faces) {
    std::atomic<int> highest = -1;
    ParallelFor(size_t(faces.GetSize()), kLightGrain, [&](size_t begin, size_t end) {
        int most = -1;
        for (size_t i = begin; i < end; i++)
            if (faces.IsValid(i))
                for (int corner : faces.GetCorners(i)) most = std::max(most, corner);
        // A failed exchange reloads `seen`, so the loop ends once this maximum is stored or a
        // larger one is there.
        for (int seen = highest; most > seen && !highest.compare_exchange_weak(seen, most);) {
        }
    });
    return highest;
}

}

void CEdgeGraph::Build(const CFaceList& faces) {
    *this = {};
    const size_t points = size_t(GetHighestCorner(faces) + 1);
    if (points == 0) return;

    auto uses = SortIntoBuckets<CEdgeUse>(size_t(faces.GetSize()), points, [&](size_t face, auto put) {
        if (!faces.IsValid(face)) return;
        const std::span<const int> corners = faces.GetCorners(face);
        if (corners.empty()) return;
        // Starting at the last corner includes the closing side: corners 4, 7, 9 give edges 4-9,
        // 4-7 and 7-9.
        int from = corners.back();
        for (int to : corners) {
            const C3DEdge edge = C3DEdge::Ordered(from, to);
            put(size_t(edge.first), CEdgeUse{edge.second, int(face)});
            from = to;
        }
    });

    // The uses of one edge stand side by side now.
    m_firstEdge.resize(points + 1, 0);
    const auto forAllEdges = [&](size_t point, auto body) {
        const uint32_t begin = uses.first[point], end = uses.first[point + 1];
        for (uint32_t i = begin; i < end; i++)
            if (i == begin || uses.values[i].second != uses.values[i - 1].second) body(i);
    };
    ParallelForEach(points, kLightGrain,
                    [&](size_t point) { forAllEdges(point, [&](uint32_t) { m_firstEdge[point]++; }); });
    uint32_t edges = 0;
    // Turns counts into start positions: 2, 0, 1 and the spare 0 become 0, 2, 2, 3.
    for (uint32_t& first : m_firstEdge) {
        const uint32_t count = first;
        first = edges;
        edges += count;
    }
    m_second.resize(edges);
    m_firstFace.resize(edges + 1);
    m_firstFace[edges] = uint32_t(uses.values.size());
    m_faces.resize(uses.values.size());
    // Each point writes only its own ranges of the arrays, so the threads need no locks.
    ParallelForEach(points, kLightGrain, [&](size_t point) {
        uint32_t edge = m_firstEdge[point];
        forAllEdges(point, [&](uint32_t use) {
            m_second[edge] = uses.values[use].second;
            m_firstFace[edge++] = use;
        });
        for (uint32_t i = uses.first[point]; i < uses.first[point + 1]; i++) m_faces[i] = uses.values[i].face;
    });
}

int CEdgeGraph::Find(C3DEdge edge) const {
    // The empty test comes first because the size less 1 would wrap round. The cast makes a
    // negative point too large to pass.
    if (m_second.empty() || unsigned(edge.first) >= m_firstEdge.size() - 1) return -1;
    const auto begin = m_second.begin() + m_firstEdge[edge.first], end = m_second.begin() + m_firstEdge[edge.first + 1];
    const auto found = std::lower_bound(begin, end, edge.second);
    return found != end && *found == edge.second ? int(found - m_second.begin()) : -1;
}

CEdgeGraph::CEntry CEdgeGraph::operator[](uint32_t i) const {
    // Steps back from the first start beyond i, which passes over points without edges: in 0, 2,
    // 2, 3 edge 2 belongs to point 2.
    const auto next = std::upper_bound(m_firstEdge.begin(), m_firstEdge.end(), i);
    return {C3DEdge(int(next - m_firstEdge.begin()) - 1, m_second[i]), FacesAt(i)};
}

CEdgeGraph::CEntry CEdgeGraph::CIterator::operator*() const {
    while (m_graph->m_firstEdge[m_point + 1] <= m_edge) m_point++;
    return {C3DEdge(m_point, m_graph->m_second[m_edge]), m_graph->FacesAt(m_edge)};
}
