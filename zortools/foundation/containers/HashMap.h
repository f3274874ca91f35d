#pragma once

#include "zortools/foundation/containers/HashEntries.h"

template <class Key, class Value> struct CHashMapEntry {
    Key key;
    Value value;
};

/// A map that is walked in the order of insertion: `for (auto& [key, value] : map)`.
template <class Key, class Value> class CHashMap : public CHashEntries<CHashMapEntry<Key, Value>> {
    using Entry = CHashMapEntry<Key, Value>;
    using Entries = CHashEntries<Entry>;

public:
    using Entries::Entries;

    /// Sets the value of a key; false when it replaced another.
    bool Insert(const Key& key, Value value) {
        if (Value* present = Find(key)) {
            *present = std::move(value);
            return false;
        }
        this->Add({key, std::move(value)});
        return true;
    }

    /// The value of a key, or null. It stays in place until the next insertion.
    const Value* Find(const Key& key) const {
        const uint32_t position = this->FindPosition(key);
        return position != Entries::kNoPosition ? &this->m_entries[position].value : nullptr;
    }
    Value* Find(const Key& key) { return const_cast<Value*>(std::as_const(*this).Find(key)); }

    /// Copies the value out when the key is present.
    bool Find(const Key& key, Value& value) const {
        const Value* present = Find(key);
        if (present) value = *present;
        return present != nullptr;
    }

    /// The value of a key, made first when the key is new.
    Value& operator[](const Key& key) {
        Value* present = Find(key);
        return present ? *present : this->Add({key, Value()}).value;
    }

    /// The entry at a position, which moves on to the next one or to kNoPosition.
    void GetNext(uint32_t& position, Key& key, Value& value) const {
        const Entry& entry = this->Next(position);
        key = entry.key;
        value = entry.value;
    }
    const Key& GetNext(uint32_t& position, Value& value) const {
        const Entry& entry = this->Next(position);
        value = entry.value;
        return entry.key;
    }

    using Entries::begin, Entries::end;
    auto begin() { return typename Entries::template CIterator<CHashMap, Entry>(this, this->GetFirst()); }
    auto end() { return typename Entries::template CIterator<CHashMap, Entry>(this, Entries::kNoPosition); }
};

using CIntMap = CHashMap<int, int>;
