/*
 * Finds the mirror image of an edge through those of its two points; both must have one, and the
 * face list must contain the edge between them.
 */
#include "3dzor/mesh/points/PointSymetryMap.h"

#include "3dzor/mesh/faces/FaceList.h"

int C3DPointSymetryMap::GetCount() const {
    return int(m_mirror.size() - size_t(std::count(m_mirror.begin(), m_mirror.end(), -1)));
}

SymetricEdgeInfo C3DPointSymetryMap::GetSymetricEdge(const CFaceList* faces, const C3DEdge& edge, C3DEdge& mirror,
                                                     bool keepOrder) const {
    const int a = GetMirror(edge.first), b = GetMirror(edge.second);
    if (a < 0 || b < 0) return EDGE_WITHOUT_MIRROR;
    mirror = C3DEdge::Ordered(a, b);
    if (!faces->DoesEdgeExists(mirror)) return EDGE_WITHOUT_MIRROR;
    // Compared while `mirror` is still in order, so an edge whose ends swap is its own image: {2,
    // 5} with images 5 and 2 gives {2, 5}.
    if (mirror == edge) return EDGE_OWN_MIRROR;
    if (keepOrder) mirror = {a, b};
    return EDGE_MIRRORED;
}
