#pragma once

#include "zortools/foundation/containers/NextPrime.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

/// The hash of a key. A record used as a key brings its own `uint32_t HashKey(const Record&)`, declared beside it.
template <class Key> uint32_t HashKey(const Key& key) {
    if constexpr (std::is_pointer_v<Key>) {
        return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(key) >> 4);
    } else if constexpr (std::is_enum_v<Key> || std::is_integral_v<Key>) {
        if constexpr (sizeof(Key) > 4) return static_cast<uint32_t>(uint64_t(key) ^ uint64_t(key) >> 32);
        return static_cast<uint32_t>(key);
    } else if constexpr (std::is_convertible_v<const Key&, std::wstring_view>) {
        const std::wstring_view text = key;
        uint32_t hash = 0x811C9DC5;
        for (auto unit = text.rbegin(); unit != text.rend(); ++unit)
            hash = (hash ^ static_cast<uint32_t>(*unit)) * 16777619;
        return hash;
    } else {
        return static_cast<uint32_t>(std::hash<Key>()(key));
    }
}

/// What CHashMap and CHashTable share. The entries stand one after the other in the order they were inserted; once
/// they are more than a few, an open-addressed table of their positions finds them by key. So a walk costs what the
/// entries cost, and its order depends on neither hashes nor addresses.
///
/// A position stays valid until the next insertion; removing an entry moves no other.
template <class Entry> class CHashEntries {
public:
    using Key = decltype(Entry::key);
    static constexpr uint32_t kNoPosition = 0xFFFFFFFF;

    explicit CHashEntries(uint32_t tableSize = kMinTableSize)
        : m_initialSize(NextPrime(tableSize)), m_tableSize(m_initialSize) {}

    uint32_t GetCount() const { return GetOccupied() - m_removedCount; }
    bool IsEmpty() const { return GetCount() == 0; }
    uint32_t GetHashTableSize() const { return m_tableSize; }
    bool IsFound(const Key& key) const { return FindPosition(key) != kNoPosition; }

    /// False when the key is absent. With `shrink`, a big table that has become sparse gives memory back, which moves
    /// its entries.
    bool Remove(const Key& key, bool shrink = false) {
        const uint32_t position = FindPosition(key);
        if (position == kNoPosition) return false;
        if (!m_slots.empty()) m_slots[FindSlot(key)] = kRemoved;
        m_removed.resize(m_entries.size());
        m_removed[position] = true;
        m_entries[position] = Entry();
        ++m_removedCount;
        while (m_first < m_removed.size() && m_removed[m_first]) ++m_first;
        if (shrink && GetCount() > 1000 && GetCount() < GetOccupied() / 3) ReHash(GetCount() * 3);
        return true;
    }

    /// Forgets the entries and keeps the table's size.
    void Clear() {
        m_entries.clear();
        m_removed.clear();
        m_removedCount = m_first = 0;
        m_slots.clear();
    }

    /// Starts over with a small table, the memory given back.
    void Free() { *this = CHashEntries(); }

    /// Prepares for `count` entries. This empties the table, unless it was made for as many before.
    void InitHashTable(uint32_t count) {
        const uint32_t size = std::max(NextPrime(count * 2), kMinTableSize);
        if (size != m_initialSize) *this = CHashEntries(size);
    }

    /// Gives the memory of a sparse table back, which moves its entries.
    void Minimize() {
        if (uint64_t(GetCount()) * 5 / 2 < m_tableSize) ReHash(GetCount() * 2);
    }

    /// The position of the first entry, or kNoPosition.
    uint32_t GetFirst() const { return FindActiveElement(m_first); }

    /// The first entry at or after a position, or kNoPosition.
    uint32_t FindActiveElement(uint32_t position) const {
        if (m_removedCount > 0)
            while (IsRemoved(position)) ++position;
        return position < m_entries.size() ? position : kNoPosition;
    }

    template <class Owner, class Item> class CIterator {
    public:
        CIterator(Owner* owner, uint32_t position) : m_owner(owner), m_position(position) {}
        Item& operator*() const { return m_owner->m_entries[m_position]; }
        CIterator& operator++() {
            m_position = m_owner->FindActiveElement(m_position + 1);
            return *this;
        }
        bool operator==(const CIterator&) const = default;

    private:
        Owner* m_owner;
        uint32_t m_position;
    };
    auto begin() const { return CIterator<const CHashEntries, const Entry>(this, GetFirst()); }
    auto end() const { return CIterator<const CHashEntries, const Entry>(this, kNoPosition); }

protected:
    uint32_t FindPosition(const Key& key) const {
        if (!m_slots.empty()) return m_slots[FindSlot(key)];
        for (uint32_t position = 0; position < m_entries.size(); ++position)
            if (m_entries[position].key == key && !IsRemoved(position)) return position;
        return kNoPosition;
    }

    /// Adds an entry whose key is absent.
    Entry& Add(Entry entry) {
        if (GetOccupied() + 1 >= m_tableSize / 2) ReHash(std::min((GetCount() + 1) * 6, m_tableSize * 2));
        if (m_slots.empty() && GetOccupied() == kMostScanned) FillSlots();
        if (!m_slots.empty()) m_slots[FindSlot(entry.key)] = GetOccupied();
        return m_entries.emplace_back(std::move(entry));
    }

    const Entry& Next(uint32_t& position) const {
        const Entry& entry = m_entries[position];
        position = FindActiveElement(position + 1);
        return entry;
    }

    std::vector<Entry> m_entries;

private:
    static constexpr uint32_t kMinTableSize = 101;
    static constexpr uint32_t kMostScanned = 8; // so few entries are found faster without the table
    static constexpr uint32_t kEmpty = kNoPosition, kRemoved = 0xFFFFFFFE;

    uint32_t GetOccupied() const { return static_cast<uint32_t>(m_entries.size()); }
    bool IsRemoved(uint32_t position) const { return position < m_removed.size() && m_removed[position]; }

    /// The slot that holds the key's position, or the empty one where the search for it ends.
    uint32_t FindSlot(const Key& key) const {
        return Probe(key, [&](uint32_t position) { return position != kRemoved && m_entries[position].key == key; });
    }

    /// The first slot on the key's way that is empty or whose position is the wanted one. At most half of the slots
    /// are taken, so there is one.
    template <class Wanted> uint32_t Probe(const Key& key, Wanted isWanted) const {
        // Consecutive numbers take consecutive slots. A key whose slot is taken leaps, by a step of its own, so that
        // it leaves any such run at once.
        const uint32_t hash = HashKey(key);
        uint32_t slot = ModuloTableSize(hash);
        if (m_slots[slot] == kEmpty || isWanted(m_slots[slot])) return slot;
        const uint32_t step = 1 + static_cast<uint32_t>(uint64_t(hash * 0x9E3779B1) * (m_tableSize - 1) >> 32);
        do {
            slot += step;
            if (slot >= m_tableSize) slot -= m_tableSize;
        } while (m_slots[slot] != kEmpty && !isWanted(m_slots[slot]));
        return slot;
    }

    /// `hash % m_tableSize` without a division.
    uint32_t ModuloTableSize(uint32_t hash) const {
        const uint64_t fraction = m_tableInverse * hash;
        return static_cast<uint32_t>(static_cast<unsigned __int128>(fraction) * m_tableSize >> 64);
    }

    void ReHash(uint32_t tableSize) {
        const uint32_t size = std::max(NextPrime(tableSize), kMinTableSize);
        if (size == m_tableSize && GetOccupied() < m_tableSize / 2) return;
        uint32_t kept = 0;
        if (m_removedCount > 0) std::erase_if(m_entries, [&](const Entry&) { return IsRemoved(kept++); });
        m_removed.clear();
        m_removedCount = m_first = 0;
        m_tableSize = size;
        m_slots.clear();
        if (GetOccupied() > kMostScanned) FillSlots();
    }

    void FillSlots() {
        m_slots.assign(m_tableSize, kEmpty);
        m_tableInverse = UINT64_MAX / m_tableSize + 1;
        for (uint32_t position = 0; position < m_entries.size(); ++position)
            if (!IsRemoved(position))
                m_slots[Probe(m_entries[position].key, [](uint32_t) { return false; })] = position;
    }

    std::vector<uint32_t> m_slots; // positions of entries; none yet while the entries are few
    std::vector<bool> m_removed;   // of the entries up to the last removed one
    uint32_t m_removedCount = 0;
    uint32_t m_first = 0; // every entry before it is removed: a work list is emptied from its front
    uint32_t m_initialSize;
    uint32_t m_tableSize;
    uint64_t m_tableInverse = 0;
};
