#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

/// Numbers from 0 on, each in a set of its own until sets are joined. A set is known by its lowest number.
class CJoinedSets {
public:
    explicit CJoinedSets(size_t count) : m_lower(count) { std::iota(m_lower.begin(), m_lower.end(), 0); }

    int Find(int number) {
        while (At(number) != number) number = At(number) = At(At(number));
        return number;
    }
    void Join(int a, int b) {
        a = Find(a), b = Find(b);
        At(std::max(a, b)) = std::min(a, b);
    }

private:
    int& At(int number) { return m_lower[size_t(number)]; }

    std::vector<int> m_lower; ///< for each number one of the same set, itself for the lowest
};
