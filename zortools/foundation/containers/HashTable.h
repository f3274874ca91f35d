#pragma once

#include "zortools/foundation/containers/HashEntries.h"

template <class T> struct CHashTableEntry { T key; };

/// A set that is walked in the order of insertion: `for (auto& [key] : set)`.
template <class Key> class CHashTable : public CHashEntries<CHashTableEntry<Key>> {
public:
    using CHashEntries<CHashTableEntry<Key>>::CHashEntries;

    /// False when the key is present already.
    bool Insert(const Key& key) {
        if (this->IsFound(key)) return false;
        this->Add({key});
        return true;
    }

    /// The key at a position, which moves on to the next one or to kNoPosition.
    const Key& GetNext(uint32_t& position) const { return this->Next(position).key; }
    void GetNext(uint32_t& position, Key& key) const { key = GetNext(position); }
};
