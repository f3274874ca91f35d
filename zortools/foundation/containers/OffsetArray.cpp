/*
 * Keeps 64-bit values in two runs, 4-byte entries in front and 8-byte entries behind, with one
 * index running through both. SplitArray moves the border down by widening entries; new entries
 * join the wide run while it has any, and the narrow one otherwise. Serialize stores the border
 * with the size, so that loading restores the same two runs.
 */
#include "zortools/foundation/containers/OffsetArray.h"

void COffsetArray::SetSize(uint32_t size, int growBy) {
    if (growBy >= 0) m_growBy = uint32_t(growBy);
    const size_t lowSize = m_low.size();
    // With 3 narrow and 2 wide entries, size 4 keeps one wide entry; size 3 drops both, and later
    // growth is narrow again.
    if (m_high.empty() || size <= lowSize) {
        m_low.resize(size);
        m_high.clear();
    } else {
        m_high.resize(size - lowSize);
    }
}

void COffsetArray::RemoveAt(uint32_t index) {
    if (index >= GetSize()) return;
    if (index < m_low.size())
        m_low.erase(m_low.begin() + index);
    else
        m_high.erase(m_high.begin() + ptrdiff_t(index - m_low.size()));
}

void COffsetArray::FreeExtra() {
    m_low.shrink_to_fit();
    m_high.shrink_to_fit();
}

uint32_t COffsetArray::SplitArray(uint32_t start) {
    if (start < m_low.size()) {
        // Goes in front of the entries that are wide already, and before the cut below, so each
        // value keeps its index.
        m_high.insert(m_high.begin(), m_low.begin() + start, m_low.end());
        m_low.resize(start);
    }
    return uint32_t(m_low.size());
}

void COffsetArray::Serialize(CArchiveEx& archive) {
    uint32_t size = GetSize(), split = uint32_t(m_low.size());
    if (archive.IsStoring()) {
        archive << size << split << m_growBy;
    } else {
        archive >> size >> split >> m_growBy;
        // Must come before size - split is formed, which would wrap to a huge count.
        if (split > size) throw CArchiveException(CArchiveException::badIndex);
        archive.CheckCount(uint64_t(split) * 4 + uint64_t(size - split) * 8);
        m_low.assign(split, 0);
        m_high.assign(size - split, 0);
    }
    if (archive.IsStoring()) {
        archive.Write(m_low.data(), m_low.size() * 4);
        archive.Write(m_high.data(), m_high.size() * 8);
    } else {
        archive.ReadExactly(m_low.data(), m_low.size() * 4);
        archive.ReadExactly(m_high.data(), m_high.size() * 8);
    }
}
