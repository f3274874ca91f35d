/*
 * Turns faces given as lists of points into corners and edges, joining neighbours that run along
 * the same edge in opposite directions.
 */
#include "platform/maya/MayaFaceBuilder.h"

void CMayaFaceBuilder::AddFace(const std::vector<int>& points, int side) {
    m_mesh.faceStarts.push_back(uint32_t(m_mesh.GetCornerCount()));
    for (size_t i = 0; i < points.size(); i++) {
        const int from = points[i], to = points[(i + 1) % points.size()];
        // The key is swapped, as the neighbour ran from `to` to `from`. Extracting it means that
        // an edge joins two faces at most; a third starts a new edge. Edges without a neighbour
        // stay hard.
        if (const auto open = m_openEdges.extract(uint64_t(to) << 32 | uint64_t(from))) {
            m_mesh.edges[open.mapped().first].isSmooth = open.mapped().second == side;
            m_mesh.cornerEdges.push_back(~open.mapped().first);
        } else {
            m_mesh.cornerEdges.push_back(int(m_mesh.edges.size()));
            m_openEdges[uint64_t(from) << 32 | uint64_t(to)] = {m_mesh.cornerEdges.back(), side};
            m_mesh.edges.push_back({from, to, false});
        }
    }
}
