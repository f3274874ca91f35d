#pragma once

#include <algorithm>

/// An interval of animation time, both ends included.
class CTimeRange {
public:
    constexpr CTimeRange() = default;
    constexpr CTimeRange(int start, int end) : m_start(start), m_end(end) {}

    int GetStart() const { return m_start; }
    int GetEnd() const { return m_end; }
    /// At least 1, so that it can divide.
    unsigned GetLength() const { return m_start == m_end ? 1u : unsigned(m_end) - unsigned(m_start); }
    bool IsInInterval(int t) const { return m_start <= t && t <= m_end; }
    /// The nearest time of the interval.
    int AdjustTime(int t) const { return t < m_start ? m_start : std::min(t, m_end); }

    CTimeRange& operator&=(const CTimeRange& other) {
        m_start = std::max(m_start, other.m_start);
        m_end = std::min(m_end, other.m_end);
        return *this;
    }
    CTimeRange& operator|=(const CTimeRange& other) {
        m_start = std::min(m_start, other.m_start);
        m_end = std::max(m_end, other.m_end);
        return *this;
    }
    bool operator==(const CTimeRange&) const = default;

private:
    int m_start = 0;
    int m_end = 0;
};
