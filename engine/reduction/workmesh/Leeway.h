#pragma once

#include "engine/reduction/workmesh/SmallVector.h"

#include <array>
#include <cmath>
#include <cstdint>

/// How a point on a kept line may leave the line's chords when it merges, to fit the surface and the line better: not
/// at all, within the plane that the line runs in, or, where the line winds through space, as far as its walls let it.
/// Takes 16 bits.
class CLeeway {
public:
    static CLeeway None() { return CLeeway(0); }
    static CLeeway Any() { return CLeeway(1); }
    /// The normal need not be of unit length. It is kept to about half a degree, axes and diagonals exactly.
    static CLeeway InPlane(const std::array<double, 3>& normal);
    explicit CLeeway(uint32_t bits) : m_bits(bits) {}

    uint32_t GetBits() const { return m_bits; }
    bool IsInPlane() const { return m_bits >> kAxisShift != 0; }
    /// Two that span the plane.
    std::array<TSmallVector<double>, 2> GetDirections() const;

    bool operator==(const CLeeway&) const = default;

private:
    // Of a plane: 1 + the axis that is nearest to its normal, and the other two coordinates in steps.
    static constexpr unsigned kAxisShift = 14, kStepBits = 7;
    static constexpr int kSteps = 63;

    uint32_t m_bits;
};

inline CLeeway CLeeway::InPlane(const std::array<double, 3>& normal) {
    constexpr double kClearly = 1.001; // so that noise does not choose between the axes of a diagonal
    uint32_t axis = 0;
    for (uint32_t other = 1; other < 3; ++other)
        if (std::abs(normal[other]) > kClearly * std::abs(normal[axis])) axis = other;
    const auto steps = [&](uint32_t of) {
        return uint32_t(std::lround(normal[of % 3] / normal[axis] * kSteps) + kSteps);
    };
    return CLeeway((axis + 1) << kAxisShift | steps(axis + 1) << kStepBits | steps(axis + 2));
}

inline std::array<TSmallVector<double>, 2> CLeeway::GetDirections() const {
    const auto coordinate = [](uint32_t bits) { return (int(bits % (1u << kStepBits)) - kSteps) / double(kSteps); };
    const uint32_t axis = (m_bits >> kAxisShift) - 1;
    double u[3] = {}, v[3] = {};
    u[(axis + 1) % 3] = v[(axis + 2) % 3] = -1;
    u[axis] = coordinate(m_bits >> kStepBits);
    v[axis] = coordinate(m_bits);
    return {{{u[0], u[1], u[2]}, {v[0], v[1], v[2]}}};
}
