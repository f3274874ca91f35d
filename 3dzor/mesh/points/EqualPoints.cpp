#include "3dzor/mesh/points/EqualPoints.h"

#include <bit>
#include <unordered_map>

CUIntArray FindEqualPoints(std::span<const C3DTPoint<float>> points,
                           const std::function<bool(uint32_t)>& isCancelledAt) {
    struct CHash {
        size_t operator()(const C3DTPoint<float>& p) const {
            // Adding 0 makes the two zeros one.
            const auto bits = [](float f) { return uint64_t(std::bit_cast<uint32_t>(f + 0.0f)); };
            uint64_t hash = (bits(p.x) << 32 | bits(p.y)) * 0x9E3779B97F4A7C15;
            hash = (hash ^ hash >> 32 ^ bits(p.z)) * 0x9E3779B97F4A7C15;
            return hash ^ hash >> 32;
        }
    };
    std::unordered_map<C3DTPoint<float>, uint32_t, CHash> firsts(points.size());
    CUIntArray merged;
    merged.reserve(points.size());
    for (uint32_t i = 0; i < points.size(); i++) {
        if (isCancelledAt && isCancelledAt(i)) return {};
        merged.push_back(firsts.try_emplace(points[i], i).first->second);
    }
    return merged;
}
