/*
 * Checks the hash map by running it beside std::map through long random sequences, and then by
 * single rules: order of the walk, table sizes and independent copies. The table sizes rest on
 * NextPrime(), which has its own test. A last test covers the hash table of texts, which holds
 * keys without values.
 */
#include "zortools/foundation/containers/HashMap.h"

#include "platform/core/Text.h"
#include "zortools/foundation/containers/HashTable.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

template <class Map> std::vector<int> KeysOf(const Map& map) {
    std::vector<int> keys;
    for (const auto& entry : map) keys.push_back(entry.key);
    return keys;
}

} // namespace

TEST(NextPrime, GivesTheFirstPrimeFromANumberOn) {
    // 1 counts as a prime here. 9 and 121 are squares of primes, which a search for divisors that
    // stops too early would let pass.
    const std::pair<uint32_t, uint32_t> cases[] = {{0, 1},     {1, 2},     {2, 2},          {3, 3},
                                                   {9, 11},    {100, 101}, {101, 101},      {120, 127},
                                                   {121, 127}, {202, 211}, {1 << 16, 65537}};
    for (const auto& [number, prime] : cases) EXPECT_EQ(NextPrime(number), prime) << number;
}

TEST(HashMap, DoesWhatAnOrderedMapDoes) {
    for (const uint32_t spread : {1u, 16u, 1009u, 0x01000001u}) { // dense keys, and keys with a pattern
        std::mt19937 random(spread);
        CHashMap<uint32_t, int> map;
        std::map<uint32_t, int> expected;
        for (int i = 0; i < 200'000; ++i) {
            // The largest spread wraps around in 32 bits, but as it is odd, different numbers
            // still give different keys.
            const uint32_t key = random() % 3000 * spread;
            // Six of eight steps insert during the first 20,000, two of eight during the next, and
            // so on.
            if (random() % 8 < (i / 20'000 % 2 ? 2 : 6)) { // it grows and shrinks by turns
                ASSERT_EQ(map.Insert(key, i), expected.insert_or_assign(key, i).second);
            } else {
                // The second argument varies to show that it changes neither the result nor the
                // contents.
                ASSERT_EQ(map.Remove(key, i % 3 == 0), expected.erase(key) == 1);
            }
            if (i % 10'000 == 0) map.Minimize();
            ASSERT_EQ(map.GetCount(), expected.size());
        }
        std::map<uint32_t, int> found;
        for (const auto& [key, value] : map) found.emplace(key, value);
        EXPECT_EQ(found, expected);
        for (uint32_t key = 0; key < 3000; ++key) ASSERT_EQ(map.IsFound(key * spread), expected.contains(key * spread));
    }
}

TEST(HashMap, IsWalkedInTheOrderOfInsertion) {
    CIntMap map;
    for (int key = 300; key > 0; --key) map.Insert(key * 7919, key);
    std::vector<int> expected = KeysOf(map);
    EXPECT_TRUE(std::ranges::is_sorted(expected, std::greater()));

    // Removing on the way disturbs nothing.
    for (uint32_t position = map.GetFirst(); position != map.kNoPosition;) {
        int key, value;
        map.GetNext(position, key, value);
        if (value % 3) map.Remove(key);
    }
    // Key / 7919 is the value, so this keeps the same multiples of 3 as the loop.
    std::erase_if(expected, [](int key) { return key / 7919 % 3 != 0; });
    EXPECT_EQ(KeysOf(map), expected);
}

TEST(HashMap, KeepsTheTableSizesOfItsRules) {
    CIntMap map;
    EXPECT_EQ(map.GetHashTableSize(), 101u);
    EXPECT_EQ(map.GetFirst(), map.kNoPosition);
    for (int i = 0; i < 50; ++i) map.Insert(i, i);
    // 211 is the first prime from twice 101 on.
    EXPECT_EQ(map.GetHashTableSize(), 211u);
    map.InitHashTable(50); // as many as at first: the entries stay
    EXPECT_EQ(map.GetCount(), 50u);
    for (int i = 10; i < 50; ++i) map.Remove(i);
    map.Minimize();
    EXPECT_EQ(map.GetHashTableSize(), 101u);
    EXPECT_EQ(map.GetCount(), 10u);
    // A different size drops the entries; 127 is the first prime from 2 * 60 on.
    map.InitHashTable(60);
    EXPECT_EQ(map.GetHashTableSize(), 127u);
    EXPECT_TRUE(map.IsEmpty());
}

TEST(HashMap, CopiesStandAlone) {
    CIntMap map;
    for (int i = 0; i < 100; ++i) map[i] = i;
    CIntMap copy = map;
    copy[5] = 500;
    copy.Remove(6);
    EXPECT_EQ(*map.Find(5), 5);
    EXPECT_TRUE(map.IsFound(6));
    map.Clear();
    // One of the hundred was removed from the copy, and clearing the source takes nothing more.
    EXPECT_EQ(copy.GetCount(), 99u);
}

TEST(HashTable, TellsTextsApartByCase) {
    CHashTable<CString> names;
    EXPECT_TRUE(names.Insert(L"Abc"));
    EXPECT_FALSE(names.Insert(L"Abc"));
    EXPECT_FALSE(names.IsFound(L"abc"));
    EXPECT_EQ(HashKey(CString()), 0x811C9DC5u);
}
