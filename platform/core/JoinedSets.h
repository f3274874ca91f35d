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
    /// Counts the sets and tells for each number the place of its set among them, in the order of their lowest numbers.
    size_t CountSets(std::vector<int>& places) {
        int count = 0;
        places.resize(m_lower.size());
        for (int number = 0; number < int(places.size()); number++)
            places[size_t(number)] = Find(number) == number ? count++ : places[size_t(Find(number))];
        return size_t(count);
    }

private:
    int& At(int number) { return m_lower[size_t(number)]; }

    std::vector<int> m_lower; ///< for each number one of the same set, itself for the lowest
};
