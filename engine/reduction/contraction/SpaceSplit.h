#pragma once

#include "3dzor/mesh/math/Point.h"

#include <cstdint>
#include <vector>

/// Divides space into blocks that hold about as many of the given points each.
class CSpaceSplit {
public:
    /// Makes 2^levels blocks. Splits of different turns cut in different directions.
    CSpaceSplit(std::vector<C3DTPoint<float>> points, unsigned levels, unsigned turn);

    uint32_t GetBlockCount() const { return uint32_t(m_cuts.size()); }
    uint32_t FindBlock(C3DTPoint<float> point) const;

private:
    struct CCut {
        int axis = 0;
        float at = 0;
    };
    using CPoints = std::vector<C3DTPoint<float>>::iterator;
    void Cut(uint32_t node, CPoints begin, CPoints end);
    C3DTPoint<float> Turn(const C3DTPoint<float>& point) const;

    C3DTPoint<float> m_axes[3];
    std::vector<CCut> m_cuts; ///< a binary tree: cut i has the cuts 2i and 2i + 1 below it
};
