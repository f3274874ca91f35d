#pragma once

#include <algorithm>
#include <cstdint>

/// Two point indices. Graphs and sets hold edges with the smaller index first.
struct C3DEdge {
    int first = 0, second = 0;

    C3DEdge() = default;
    C3DEdge(int a, int b) : first(a), second(b) {}
    static C3DEdge Ordered(int a, int b) { return {std::min(a, b), std::max(a, b)}; }
    auto operator<=>(const C3DEdge&) const = default;
};

inline uint32_t HashKey(const C3DEdge& edge) { return uint32_t(edge.first) * 0x9E3779B1u + uint32_t(edge.second); }
