/*
 * Finds equal triples through a hash table with linear probing, whose slots hold indices into the
 * list of triples.
 */
#include "formats/common/TripleIndex.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace {

constexpr int kFree = -1;

std::array<uint32_t, 3> GetBits(const CTripleIndex::Triple& t) {
    return std::bit_cast<std::array<uint32_t, 3>>(std::array{t[0] + 0.0f, t[1] + 0.0f, t[2] + 0.0f}); // -0 + 0 is 0
}

}

int& CTripleIndex::FindSlot(const Triple& triple) {
    const auto bits = GetBits(triple);
    uint64_t hash = 0;
    for (const uint32_t word : bits) hash = (hash ^ word ^ hash >> 29) * 0x9E3779B97F4A7C15;
    // The search ends because `Add` keeps at least half of the slots free.
    for (size_t place = hash >> 32;; place++) {
        int& slot = m_slots[place & (m_slots.size() - 1)];
        if (slot == kFree || GetBits(m_triples[size_t(slot)]) == bits) return slot;
    }
}

int CTripleIndex::Add(const Triple& triple) {
    // Eight triples in 16 slots make it grow to 64 before the next search. All numbers are then
    // entered anew, as their places depend on the table's size.
    if (2 * m_triples.size() >= m_slots.size()) {
        m_slots.assign(std::max<size_t>(4 * m_slots.size(), 16), kFree);
        for (size_t i = 0; i < m_triples.size(); i++) FindSlot(m_triples[i]) = int(i);
    }
    int& slot = FindSlot(triple);
    if (slot == kFree) {
        slot = int(m_triples.size());
        m_triples.push_back(triple);
    }
    return slot;
}
