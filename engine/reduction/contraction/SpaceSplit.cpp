/*
 * Builds a balanced tree of median cuts over the given points, then finds the block of a point by
 * walking down that tree. Points are turned into the split's own axes both before cutting and in
 * each search, so the two compare the same coordinates.
 */
#include "engine/reduction/contraction/SpaceSplit.h"

#include <algorithm>

CSpaceSplit::CSpaceSplit(std::vector<C3DTPoint<float>> points, unsigned levels, unsigned turn)
    : m_cuts(size_t(1) << levels) {
    static const C3DTPoint<float> kAxes[][3] = {
        {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
        {{0.6f, 0.8f, 0}, {-0.48f, 0.36f, 0.8f}, {0.64f, -0.48f, 0.6f}},
        {{0.36f, 0.48f, -0.8f}, {-0.8f, 0.6f, 0}, {0.48f, 0.64f, 0.6f}},
    };
    std::copy_n(kAxes[turn % std::size(kAxes)], 3, m_axes);
    for (C3DTPoint<float>& point : points) point = Turn(point);
    Cut(1, points.begin(), points.end());
}

C3DTPoint<float> CSpaceSplit::Turn(const C3DTPoint<float>& p) const {
    const auto along = [&](const C3DTPoint<float>& axis) { return axis.x * p.x + axis.y * p.y + axis.z * p.z; };
    return {along(m_axes[0]), along(m_axes[1]), along(m_axes[2])};
}

void CSpaceSplit::Cut(uint32_t node, CPoints begin, CPoints end) {
    // Nodes past the last cut are blocks and need none. An empty range keeps the default cut, so a
    // search through it still ends in a valid block.
    if (node >= m_cuts.size() || begin == end) return;
    C3DTPoint<float> min = *begin, max = min;
    for (CPoints p = begin; p != end; ++p)
        for (int axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], (*p)[axis]);
            max[axis] = std::max(max[axis], (*p)[axis]);
        }
    const C3DTPoint<float> extent = max - min;
    const int axis = extent.x >= extent.y && extent.x >= extent.z ? 0 : extent.y >= extent.z ? 1 : 2;
    const CPoints middle = begin + (end - begin) / 2;
    std::nth_element(begin, middle, end, [&](const auto& a, const auto& b) { return a[axis] < b[axis]; });
    m_cuts[node] = {axis, (*middle)[axis]};
    Cut(node * 2, begin, middle);
    Cut(node * 2 + 1, middle, end);
}

uint32_t CSpaceSplit::FindBlock(C3DTPoint<float> point) const {
    point = Turn(point);
    uint32_t node = 1;
    while (node < m_cuts.size()) node = node * 2 + (point[m_cuts[node].axis] >= m_cuts[node].at);
    // With two levels the cuts are nodes 1 to 3 of four, and a search ends at node 4 to 7, which
    // gives blocks 0 to 3.
    return node - GetBlockCount();
}
