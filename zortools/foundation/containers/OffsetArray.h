#pragma once

#include "zortools/foundation/containers/ArchiveEx.h"

#include <cstdint>
#include <vector>

/// Unsigned 64-bit values that take 4 bytes each until one needs more: from that one on, all take 8.
class COffsetArray {
public:
    uint32_t GetSize() const { return uint32_t(m_low.size() + m_high.size()); }
    /// How many entries take 8 bytes.
    uint32_t GetSizetSize() const { return uint32_t(m_high.size()); }

    /// 0 past the end.
    uint64_t GetAt(uint32_t index) const {
        if (index < m_low.size()) return m_low[index];
        const size_t high = index - m_low.size();
        return high < m_high.size() ? m_high[high] : 0;
    }
    uint64_t operator[](uint32_t index) const { return GetAt(index); }
    /// Does nothing past the end.
    void SetAt(uint32_t index, uint64_t value) {
        if (value > 0xFFFFFFFF) SplitArray(index);
        if (index < m_low.size())
            m_low[index] = uint32_t(value);
        else if (index < GetSize())
            m_high[index - m_low.size()] = value;
    }
    void SetAtGrow(uint32_t index, uint64_t value) {
        if (index >= GetSize()) SetSize(index + 1);
        SetAt(index, value);
    }

    /// New entries are 0. A `growBy` from 0 on is kept for the stream.
    void SetSize(uint32_t size, int growBy = -1);
    void RemoveAll() { SetSize(0); }
    void RemoveAt(uint32_t index);
    void FreeExtra();
    /// Lets the entries from `start` on take 8 bytes each; returns the first that does.
    uint32_t SplitArray(uint32_t start);

    void Serialize(CArchiveEx& archive);

private:
    std::vector<uint32_t> m_low;
    std::vector<uint64_t> m_high; // the entries after those of m_low
    uint32_t m_growBy = 0;
};
