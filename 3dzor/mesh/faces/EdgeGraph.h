#pragma once

#include "3dzor/mesh/collections/Edge.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <cstddef>
#include <span>

class CFaceList;

/// Every edge of a face list's valid faces with the faces on it, in flat arrays ordered by the edges' points.
///     for (auto [edge, faces] : graph) ...
class CEdgeGraph {
public:
    struct CEntry {
        C3DEdge edge;
        std::span<const int> faces; // ascending; a face that runs through an edge twice stands there twice
    };

    void Build(const CFaceList& faces);
    void RemoveAll() { *this = {}; }

    /// Number of edges.
    uint32_t GetCount() const { return uint32_t(m_second.size()); }
    bool IsEmpty() const { return m_second.empty(); }
    CEntry operator[](uint32_t i) const;
    /// The edge's place, -1 when there is no such edge.
    int Find(C3DEdge edge) const;
    /// The faces on an edge given with its smaller point first; none when there is no such edge.
    std::span<const int> GetFaces(C3DEdge edge) const {
        const int i = Find(edge);
        return i < 0 ? std::span<const int>() : FacesAt(uint32_t(i));
    }

    class CIterator {
    public:
        CIterator(const CEdgeGraph* graph, uint32_t edge, int point) : m_graph(graph), m_edge(edge), m_point(point) {}
        CEntry operator*() const;
        CIterator& operator++() {
            m_edge++;
            return *this;
        }
        bool operator==(const CIterator& other) const { return m_edge == other.m_edge; }

    private:
        const CEdgeGraph* m_graph;
        uint32_t m_edge;
        mutable int m_point; // a point at or before the edge's first one
    };
    CIterator begin() const { return {this, 0, 0}; }
    CIterator end() const { return {this, GetCount(), 0}; }

private:
    std::span<const int> FacesAt(uint32_t edge) const {
        return {m_faces.data() + m_firstFace[edge], m_firstFace[edge + 1] - m_firstFace[edge]};
    }

    CLargeArray<uint32_t> m_firstEdge; // of the edges whose smaller point is the index; one more at the end
    CLargeArray<int> m_second;         // each edge's larger point
    CLargeArray<uint32_t> m_firstFace; // of each edge; one more at the end
    CLargeArray<int> m_faces;
};
