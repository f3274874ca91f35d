#pragma once

#include <bit>
#include <compare>
#include <cstdint>

/// What a contraction would do to the faces that stay. Better ones go first, whatever they cost.
enum class EVerdict : uint64_t { Good = 1, Thin = 2, Flipped = 3 };

/// A cost, which is never negative, as a number of the same order.
inline uint32_t ToSortable(float cost) { return std::bit_cast<uint32_t>(cost); }

/// An edge from a point to a neighbour, in one word that sorts by what is to be contracted first.
class CEdge {
public:
    /// What has been added to the cost, so that it isn't added again.
    enum EPenalty : uint64_t { BrokenFeature = 1 << 28, Pinch = 1 << 29 };

    CEdge() = default;
    CEdge(float cost, uint32_t neighbour) : CEdge(EVerdict::Good, cost, neighbour) {}
    /// Not to be contracted until its surroundings change; comes after all others.
    static CEdge StruckOff() { return CEdge(~0ull); }

    EVerdict GetVerdict() const { return EVerdict(m_bits >> kVerdictShift); }
    float GetCost() const { return std::bit_cast<float>(uint32_t(m_bits >> kCostShift)); }
    uint32_t GetNeighbour() const { return m_bits & kNeighbour; }
    bool Has(EPenalty penalty) const { return (m_bits & penalty) != 0; }

    void SetCost(float cost) { *this = CEdge(GetVerdict(), cost, m_bits & kBelowCost); }
    void SetVerdict(EVerdict verdict) { *this = CEdge(verdict, GetCost(), m_bits & kBelowCost); }
    void Add(EPenalty penalty, float cost) {
        *this = CEdge(GetVerdict(), GetCost() + cost, (m_bits & kBelowCost) | penalty);
    }

    auto operator<=>(const CEdge&) const = default;

private:
    friend class CQueueEntry;
    static constexpr unsigned kVerdictShift = 62, kCostShift = 30;
    static constexpr uint64_t kBelowCost = (1ull << kCostShift) - 1, kNeighbour = BrokenFeature - 1;

    explicit CEdge(uint64_t bits) : m_bits(bits) {}
    CEdge(EVerdict verdict, float cost, uint64_t rest)
        : m_bits(uint64_t(verdict) << kVerdictShift | uint64_t(ToSortable(cost)) << kCostShift | rest) {}

    uint64_t m_bits = 0;
};

/// A point that waits with its best edge: sorts like that edge, and of equal ones the younger point comes first.
class CQueueEntry {
public:
    CQueueEntry() = default; ///< equals no entry of a point
    /// The age is below 8.
    CQueueEntry(CEdge edge, uint32_t age, uint32_t point)
        : m_bits((edge.m_bits & ~CEdge::kBelowCost) | uint64_t(age) << kAgeShift | point) {}

    uint32_t GetPoint() const { return m_bits & ((1u << kAgeShift) - 1); }

    auto operator<=>(const CQueueEntry&) const = default;

private:
    static constexpr unsigned kAgeShift = 27;
    uint64_t m_bits = 0;
};
