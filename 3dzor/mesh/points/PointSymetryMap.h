#pragma once

#include "3dzor/mesh/collections/Edge.h"
#include "zortools/foundation/containers/InstanciatedObject.h"

#include <algorithm>
#include <vector>

class CFaceList;

/// The axis across which a mesh is mirrored.
enum _AXIS_INFO : int { AXIS_X = 0, AXIS_Y = 1, AXIS_Z = 2 };

enum SymetricEdgeInfo { EDGE_WITHOUT_MIRROR = 0, EDGE_MIRRORED = 1, EDGE_OWN_MIRROR = 2 };

/// Each point's mirror image among the points of the list. A point on the mirror plane may be its own.
class C3DPointSymetryMap : public CInstanciatedObject {
public:
    C3DPointSymetryMap() = default;
    explicit C3DPointSymetryMap(size_t points) : m_mirror(points, -1) {}

    /// -1 when there is none.
    int GetMirror(int point) const { return unsigned(point) < m_mirror.size() ? m_mirror[point] : -1; }
    /// Stores the pair both ways.
    void Insert(int point, int mirror) {
        m_mirror[point] = mirror;
        m_mirror[mirror] = point;
    }
    /// Points that have a mirror image.
    int GetCount() const {
        return int(std::ranges::count_if(m_mirror, [](int mirror) { return mirror >= 0; }));
    }

    /// The mirror image of an edge given with its smaller point first, if the list has such an edge (its point-to-face
    /// graph must be in use). It comes smaller point first too, or with `keepOrder` as the images of the edge's points.
    SymetricEdgeInfo GetSymetricEdge(const CFaceList* faces, const C3DEdge& edge, C3DEdge& mirror,
                                     bool keepOrder) const;

private:
    std::vector<int> m_mirror;
};
