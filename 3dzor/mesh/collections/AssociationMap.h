/*
 * Maps each key to a growing list of values by way of a number: the hash map holds the number of
 * the key's list, and the collection holds the lists under those numbers. Pairs can come one at a
 * time through Add, or be gathered in a collector and laid out at once by Build, which replaces
 * what the map held. Both ways keep the values of a key in the order they came.
 */
#pragma once

#include "3dzor/mesh/collections/SimpleCollection.h"
#include "zortools/foundation/containers/HashMap.h"

#include <utility>

/// Pairs gathered for CAssociationMap::Build, which then gives every key's list its exact room.
template <class Key, class Value> class CAssociationCollector {
public:
    explicit CAssociationCollector(size_t expected = 0) { m_pairs.reserve(expected); }
    void Add(const Key& key, const Value& value) { m_pairs.emplace_back(key, value); }

private:
    template <class, class> friend class CAssociationMap;
    std::vector<std::pair<Key, Value>> m_pairs;
};

/// A map from keys to lists of values, kept in the order they were added.
template <class Key, class Value> class CAssociationMap {
public:
    uint32_t GetCount() const { return m_lists.GetCount(); }
    bool IsEmpty() const { return m_lists.IsEmpty(); }
    bool IsFound(const Key& key) const { return m_lists.IsFound(key); }

    void Add(const Key& key, const Value& value) {
        const uint32_t* list = m_lists.Find(key);
        // The number is copied out before Insert, which may move the map's entries.
        const uint32_t at = list ? *list : uint32_t(m_values.AddElement());
        if (!list) m_lists.Insert(key, at);
        m_values.Append(at, value);
    }
    /// Null and 0 when the key is absent.
    const Value* GetValues(const Key& key, int& count) const {
        const uint32_t* list = m_lists.Find(key);
        // -1 stands for no list and yields null and a count of 0.
        return m_values.GetElement(list ? int(*list) : -1, count);
    }
    std::span<const Value> GetValues(const Key& key) const {
        int count;
        const Value* values = GetValues(key, count);
        return {values, size_t(count)};
    }
    bool RemoveKey(const Key& key, bool shrink = false) {
        // The list is emptied but its slot stays, since taking it out would shift the numbers that
        // other keys hold. A key added again later gets a new list.
        if (const uint32_t* list = m_lists.Find(key)) m_values.SetElementSize(*list, 0);
        return m_lists.Remove(key, shrink);
    }
    void RemoveAll() { *this = {}; }
    void FreeExtra() {
        m_lists.Minimize();
        m_values.FreeExtra();
    }

    /// Starts over with the collected pairs and empties the collector.
    void Build(CAssociationCollector<Key, Value>& collector) {
        RemoveAll();
        const auto pairs = std::exchange(collector.m_pairs, {});
        std::vector<uint32_t> counts, list(pairs.size());
        // First pass: numbers the keys as they first appear and counts their values. Pairs (a,1),
        // (b,2), (a,3) give list = 0, 1, 0 and counts = 2, 1.
        for (size_t i = 0; i < pairs.size(); i++) {
            const uint32_t next = uint32_t(counts.size());
            const uint32_t* known = m_lists.Find(pairs[i].first);
            list[i] = known ? *known : next;
            if (!known) {
                m_lists.Insert(pairs[i].first, next);
                counts.push_back(0);
            }
            counts[list[i]]++;
        }
        m_values.SetSizes(counts);
        // Second pass, backwards, with each count serving as the place to fill next. In the
        // example 3 goes to slot 1 of list 0, 2 to slot 0 of list 1, and 1 to slot 0 of list 0, so
        // a's values stay 1, 3.
        for (size_t i = pairs.size(); i-- > 0;) m_values[list[i]][--counts[list[i]]] = pairs[i].second;
    }

    /// for (auto [key, values] : map), in the order in which the keys came.
    class CIterator {
    public:
        CIterator(const CAssociationMap* map, uint32_t position) : m_map(map), m_position(position) {}
        std::pair<Key, std::span<const Value>> operator*() const {
            // GetNext changes the position it is given, so it works on a copy and the iterator
            // stays where it is.
            uint32_t position = m_position, list;
            const Key& key = m_map->m_lists.GetNext(position, list);
            return {key, m_map->m_values[list]};
        }
        CIterator& operator++() {
            m_position = m_map->m_lists.FindActiveElement(m_position + 1);
            return *this;
        }
        bool operator==(const CIterator&) const = default;

    private:
        const CAssociationMap* m_map;
        uint32_t m_position;
    };
    CIterator begin() const { return {this, m_lists.GetFirst()}; }
    CIterator end() const { return {this, CHashMap<Key, uint32_t>::kNoPosition}; }

private:
    CHashMap<Key, uint32_t> m_lists;
    CSimpleCollection<Value> m_values;
};
