#pragma once

#include "zortools/foundation/containers/LargeArray.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <span>
#include <stdexcept>

/// Many short lists of values in one block, 8 bytes of overhead each. A list that grows moves to the end of the block,
/// which is packed once most of it is gaps; so pointers and spans last only until another list changes its size.
template <class T> class CSimpleCollection {
public:
    struct CRun {
        uint32_t first = 0, count = 0;
    };

    CSimpleCollection() = default;
    /// The lists are runs of the values.
    CSimpleCollection(CLargeArray<T> values, CLargeArray<CRun> runs)
        : m_values(std::move(values)), m_runs(std::move(runs)) {
        for (const CRun& run : m_runs) m_used += run.count;
    }

    int GetSize() const { return int(m_runs.size()); }
    bool IsEmpty() const { return m_runs.empty(); }
    /// Values in all lists together.
    size_t GetValueCount() const { return m_used; }

    std::span<T> operator[](size_t list) { return {m_values.data() + m_runs[list].first, m_runs[list].count}; }
    std::span<const T> operator[](size_t list) const {
        return {m_values.data() + m_runs[list].first, m_runs[list].count};
    }
    /// Null and 0 past the end and for an empty list.
    const T* GetElement(int list, int& count) const {
        count = unsigned(list) < m_runs.size() ? int(m_runs[list].count) : 0;
        return count ? m_values.data() + m_runs[list].first : nullptr;
    }

    /// New lists are empty.
    void SetSize(size_t lists) {
        for (size_t i = lists; i < m_runs.size(); i++) m_used -= m_runs[i].count;
        m_runs.resize(lists);
    }
    /// Starts over with lists of these lengths, all values T().
    void SetSizes(std::span<const uint32_t> counts) {
        *this = {};
        m_runs.resize(counts.size());
        for (size_t i = 0; i < counts.size(); i++) {
            m_runs[i] = {uint32_t(m_used), counts[i]};
            m_used += counts[i];
        }
        CheckRoom(m_used);
        m_values.resize(m_used, T());
    }
    void Reserve(size_t lists, size_t values) {
        m_runs.reserve(lists);
        m_values.reserve(values);
    }
    void RemoveAll() { *this = {}; }

    int AddElement() {
        m_runs.emplace_back();
        return GetSize() - 1;
    }
    void Append(size_t list, const T& value) {
        const T copy = value; // may stand in the block that moves
        SetElementSize(list, m_runs[list].count + 1).back() = copy;
    }
    /// Keeps the values there are; new ones are T().
    std::span<T> SetElementSize(size_t list, size_t count) {
        const uint32_t old = m_runs[list].count;
        if (count > old) {
            MakeRoom(list, count);
            std::fill_n(m_values.begin() + m_runs[list].first + old, count - old, T());
        }
        m_used += count - old;
        m_runs[list].count = uint32_t(count);
        return (*this)[list];
    }
    void RemoveAt(size_t list, size_t position) {
        const std::span<T> values = (*this)[list];
        std::move(values.begin() + position + 1, values.end(), values.begin() + position);
        m_runs[list].count--;
        m_used--;
    }

    /// Gives one list the values of another, which becomes empty.
    void Move(size_t to, size_t from) {
        m_used -= m_runs[to].count;
        m_runs[to] = m_runs[from];
        m_runs[from].count = 0;
    }
    /// Puts list `order[i]` at i.
    void Reorder(std::span<const uint32_t> order) {
        CLargeArray<CRun> runs(order.size());
        for (size_t i = 0; i < order.size(); i++) runs[i] = m_runs[order[i]];
        m_runs = std::move(runs);
        Pack(m_used);
    }

    /// Closes the gaps and gives spare memory back.
    void FreeExtra() {
        if (m_used != m_values.size() || m_values.capacity() != m_values.size()) Pack(m_used);
        m_runs.shrink_to_fit();
    }

private:
    static void CheckRoom(size_t values) {
        if (values > std::numeric_limits<uint32_t>::max()) throw std::length_error("more than 2^32 list values");
    }

    /// Places the list so that `count` values fit; the last one of the block grows where it is.
    void MakeRoom(size_t list, size_t count) {
        CRun& run = m_runs[list];
        if (run.count == 0 || size_t(run.first) + run.count != m_values.size()) {
            if (m_values.size() > 2 * (m_used + count) + 1024) Pack(m_used + count + m_used / 4);
            const size_t first = m_values.size();
            CheckRoom(first + count);
            m_values.resize(first + count);
            std::copy_n(m_values.begin() + run.first, run.count, m_values.begin() + first);
            run.first = uint32_t(first);
        } else {
            CheckRoom(run.first + count);
            m_values.resize(run.first + count);
        }
    }

    void Pack(size_t capacity) {
        CLargeArray<T> packed;
        packed.reserve(capacity);
        for (CRun& run : m_runs) {
            const auto from = m_values.begin() + run.first;
            run.first = uint32_t(packed.size());
            packed.insert(packed.end(), from, from + run.count);
        }
        m_values = std::move(packed);
    }

    CLargeArray<T> m_values;
    CLargeArray<CRun> m_runs;
    size_t m_used = 0;
};
