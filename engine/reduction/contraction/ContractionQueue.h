#pragma once

#include <algorithm>
#include <bit>
#include <cassert>
#include <compare>
#include <cstdint>
#include <vector>

/// What a contraction would do to the faces that stay. Edges with better ones go first, whatever they cost.
enum class EVerdict : uint64_t { Good = 1, Thin = 2, Flipped = 3 };

/// A cost, which is never negative, as a number of the same order.
inline uint32_t ToSortable(float cost) { return std::bit_cast<uint32_t>(cost); }

/// An edge from a point to a neighbour, in one word that sorts by what is to be contracted first.
class CEdge {
public:
    static constexpr unsigned kPointBits = 27;
    static constexpr size_t kMostPoints = size_t(1) << kPointBits; ///< whose numbers have room in an edge
    /// What has been added to the cost, so that it isn't added again.
    enum EPenalty : uint64_t { ThinFace = 1 << kPointBits, BrokenFeature = 2 * ThinFace, Pinch = 4 * ThinFace };

    CEdge() = default;
    CEdge(float cost, uint32_t neighbour) : CEdge(EVerdict::Good, cost, neighbour) { assert(neighbour < kMostPoints); }
    /// Not to be contracted until its surroundings change; comes after all others.
    static CEdge StruckOff() { return CEdge(~0ull); }

    EVerdict GetVerdict() const { return EVerdict(m_bits >> kVerdictShift); }
    float GetCost() const { return std::bit_cast<float>(uint32_t(m_bits >> kCostShift)); }
    uint32_t GetNeighbour() const { return m_bits & kNeighbour; }
    /// An edge to another point that has to wait for as long. Whoever is struck off needs none.
    CEdge WithNeighbour(uint32_t neighbour) const {
        return *this == StruckOff() ? *this : CEdge((m_bits & ~kNeighbour) | neighbour);
    }
    bool Has(EPenalty penalty) const { return (m_bits & penalty) != 0; }

    void SetCost(float cost) { *this = CEdge(GetVerdict(), cost, m_bits & kBelowCost); }
    void SetVerdict(EVerdict verdict) { *this = CEdge(verdict, GetCost(), m_bits & kBelowCost); }
    void Add(EPenalty penalty, float cost) {
        *this = CEdge(GetVerdict(), GetCost() + cost, (m_bits & kBelowCost) | penalty);
    }

    auto operator<=>(const CEdge&) const = default;
    /// Puts the lower of two edges first, without a branch that no processor could foresee.
    static void Sort(CEdge& first, CEdge& second) {
        const uint64_t one = first.m_bits, other = second.m_bits;
        first.m_bits = std::min(one, other);
        second.m_bits = one ^ other ^ first.m_bits;
    }

private:
    friend class CQueueEntry;
    static constexpr unsigned kVerdictShift = 62, kCostShift = 30;
    static constexpr uint64_t kBelowCost = (1ull << kCostShift) - 1, kNeighbour = ThinFace - 1;

    explicit CEdge(uint64_t bits) : m_bits(bits) {}
    CEdge(EVerdict verdict, float cost, uint64_t rest)
        : m_bits(uint64_t(verdict) << kVerdictShift | uint64_t(ToSortable(cost)) << kCostShift | rest) {}

    uint64_t m_bits = 0;
};

/// A point that waits with its best edge: sorts like that edge, and of equal ones the younger point comes first. Of
/// equal parts those on one side must not go first, so groups of neighbours come up scattered, each as a whole.
class CQueueEntry {
public:
    CQueueEntry() = default; ///< of a point that does not wait: comes after all others
    /// The age is below 8.
    CQueueEntry(CEdge edge, uint32_t age, uint32_t point)
        : m_bits((edge.m_bits & ~CEdge::kBelowCost) | uint64_t(age) << kAgeShift | Scatter(point, kFactor)) {}

    bool Waits() const { return m_bits != kNever; }
    uint32_t GetPoint() const { return Scatter(m_bits & ((1u << kAgeShift) - 1), kInverse); }

    auto operator<=>(const CQueueEntry&) const = default;
    static CQueueEntry GetFirst(CQueueEntry one, CQueueEntry other) {
        one.m_bits = std::min(one.m_bits, other.m_bits); // of numbers, which takes no branch
        return one;
    }

private:
    static constexpr unsigned kAgeShift = CEdge::kPointBits, kGroupShift = 4, kGroupBits = kAgeShift - kGroupShift;
    static constexpr uint32_t kFactor = 0x9E3779B1, kInverse = 0x0E8B2F51;
    static_assert(kFactor * kInverse == 1);
    static constexpr uint64_t kNever = ~0ull;

    /// Its own inverse with the inverse factor.
    static constexpr uint32_t Scatter(uint32_t point, uint32_t factor) {
        constexpr uint32_t kGroups = (1u << kGroupBits) - 1;
        uint32_t group = (point >> kGroupShift) * factor & kGroups;
        group ^= group >> (kGroupBits + 1) / 2;
        return (group * factor & kGroups) << kGroupShift | (point & ((1u << kGroupShift) - 1));
    }

    uint64_t m_bits = kNever;
};

/// The entries of all points, of which it knows the first. They are the leaves of a tree in which every node repeats
/// the better of the two below it, so that a change takes the same few steps each time: sorting a heap costs several
/// times as much, as no processor can guess which way an entry goes.
class CContractionQueue {
public:
    /// No point waits.
    void Reset(size_t points) {
        m_points = points;
        m_tree.assign(std::max<size_t>(2 * points, 2), {});
    }
    /// Sets entries one after the other; then Build has to follow.
    void Place(uint32_t point, CQueueEntry entry) { m_tree[m_points + point] = entry; }
    void Build() {
        for (size_t node = m_points; node-- > 1;)
            m_tree[node] = CQueueEntry::GetFirst(m_tree[2 * node], m_tree[2 * node + 1]);
    }
    void Change(uint32_t point, CQueueEntry entry) {
        CQueueEntry* const tree = m_tree.data();
        size_t node = m_points + point;
        for (tree[node] = entry; node > 1; tree[node] = entry) {
            entry = CQueueEntry::GetFirst(entry, tree[node ^ 1]);
            node /= 2;
        }
    }
    CQueueEntry GetFirst() const { return m_tree[1]; }

private:
    size_t m_points = 0;
    std::vector<CQueueEntry> m_tree; ///< the root is 1, and below each node n are 2n and 2n + 1
};
