#pragma once

#include <array>
#include <cstddef>
#include <vector>

/// Numbers points, normals or texture coordinates in the order in which they are first met, for files that repeat them
/// at every corner. -0 equals 0.
class CTripleIndex {
public:
    using Triple = std::array<float, 3>;

    /// The number of the triple, which is the last when it is new.
    int Add(const Triple& triple);
    const std::vector<Triple>& GetTriples() const { return m_triples; }

private:
    /// The slot that holds the triple's number, or the free one where that belongs.
    int& FindSlot(const Triple& triple);

    std::vector<int> m_slots; // a power of two of them, at most half in use
    std::vector<Triple> m_triples;
};
