/*
 * Finds equal points in one pass over an open-addressing hash table that holds point indices. The
 * first point at a place claims a slot, and a later one that compares equal gets that first index,
 * so `merged[i] <= i`.
 */
#include "3dzor/mesh/points/EqualPoints.h"

#include <bit>
#include <vector>

CUIntArray FindEqualPoints(std::span<const C3DTPoint<float>> points,
                           const std::function<bool(uint32_t)>& isCancelledAt) {
    const auto hash = [](const C3DTPoint<float>& p) {
        // Adding 0 makes the two zeros one.
        const auto bits = [](float f) { return uint64_t(std::bit_cast<uint32_t>(f + 0.0f)); };
        uint64_t mixed = (bits(p.x) << 32 | bits(p.y)) * 0x9E3779B97F4A7C15;
        mixed = (mixed ^ mixed >> 32 ^ bits(p.z)) * 0x9E3779B97F4A7C15;
        return size_t(mixed ^ mixed >> 32);
    };
    constexpr uint32_t kFree = ~0u;
    // More than twice as many slots as points, so a free one is left and every probe ends. The
    // power of two lets `last` serve as a mask: 5 points give bit_ceil(11) = 16 slots and mask 15.
    std::vector<uint32_t> firsts(std::bit_ceil(2 * points.size() + 1), kFree); // each at its hash or soon behind
    const size_t last = firsts.size() - 1;
    CUIntArray merged;
    merged.reserve(points.size());
    for (uint32_t i = 0; i < points.size(); i++) {
        if (isCancelledAt && isCancelledAt(i)) return {};
        size_t place = hash(points[i]) & last;
        while (firsts[place] != kFree && points[firsts[place]] != points[i]) place = (place + 1) & last;
        if (firsts[place] == kFree) firsts[place] = i;
        merged.push_back(firsts[place]);
    }
    return merged;
}
