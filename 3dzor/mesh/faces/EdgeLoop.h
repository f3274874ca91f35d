#pragma once

#include "3dzor/mesh/faces/EdgeGraph.h"

/// Appends the edges round a face of the graph's list, each by its place e in the graph, or as -e - 1 where it is run
/// from its larger point to its smaller. A corner that the next one repeats begins no edge.
inline void AppendEdgeLoop(const CEdgeGraph& edges, std::span<const int> corners, std::vector<int>& loop) {
    for (size_t i = 0; i < corners.size(); i++) {
        const int from = corners[i], to = corners[i + 1 < corners.size() ? i + 1 : 0];
        if (from == to) continue;
        const int edge = edges.Find(C3DEdge::Ordered(from, to));
        loop.push_back(from < to ? edge : -edge - 1);
    }
}
