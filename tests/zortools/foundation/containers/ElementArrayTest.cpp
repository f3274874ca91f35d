/*
 * Exercises arrays whose elements are handled through a CElementMethods object, which knows their
 * size, type, construction, copying and streaming. The method classes here describe plain ints,
 * pairs of ints and vectors that own memory; Fill() and Numbers() hide the difference, so that one
 * test body serves plain and owning elements. The other tests pin the stored bytes, the mixing of
 * kinds, and the separate offset and bit arrays.
 */
#include "zortools/foundation/containers/ElementArray.h"

#include "tests/zortools/foundation/Streams.h"
#include "zortools/foundation/containers/BitArray.h"
#include "zortools/foundation/containers/OffsetArray.h"

#include <gtest/gtest.h>
#include <numeric>
#include <string>

namespace {

// Plain ints. A constructed one is -1 and can so be told from zeroed memory.
class CNumberMethods : public CElementMethods {
    DECLARE_SERIAL(CNumberMethods)
public:
    size_t GetSizeof() const override { return sizeof(int); }
    uint32_t GetType() const override { return 1; }
    uint32_t GetBaseType() const override { return 1; }
    void ConstructElement(void* element) const override { *static_cast<int*>(element) = -1; }
};

// Pairs of ints with a type of their own, but with the base type 1 inherited from CNumberMethods,
// by which the two count as related. Both halves start as 7, so a half that a copy does not reach
// can be seen.
class CWideNumberMethods : public CNumberMethods {
    DECLARE_SERIAL(CWideNumberMethods)
public:
    size_t GetSizeof() const override { return 2 * sizeof(int); }
    uint32_t GetType() const override { return 2; }
    void ConstructElement(void* element) const override { std::fill_n(static_cast<int*>(element), 2, 7); }
};

/// Elements that own memory, so that a wrong copy or a missing end is seen by the sanitizers.
class CNameMethods : public CElementMethods {
    DECLARE_SERIAL(CNameMethods)
public:
    using Name = std::vector<int>;
    bool IsObject() const override { return true; }
    size_t GetSizeof() const override { return sizeof(Name); }
    uint32_t GetType() const override { return 3; }
    uint32_t GetBaseType() const override { return 3; }
    // Builds the vector in storage that the array provides. Its three ints make front() valid in
    // SerializeElement().
    void ConstructElement(void* element) const override { new (element) Name(3, 0); }
    void DestructElement(void* element) const override { static_cast<Name*>(element)->~Name(); }
    void CopyElement(void* to, const void* from) const override {
        *static_cast<Name*>(to) = *static_cast<const Name*>(from);
    }
    // Only the first int travels. Loading writes into an existing vector, so the element must be
    // constructed before.
    void SerializeElement(CArchiveEx& archive, void* element) const override {
        int& first = static_cast<Name*>(element)->front();
        if (archive.IsStoring())
            archive << first;
        else
            archive >> first;
    }
};

IMPLEMENT_SERIAL(CNumberMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CWideNumberMethods, CNumberMethods, 1)
IMPLEMENT_SERIAL(CNameMethods, CElementMethods, 1)

void Fill(CElementArray& array, int count) {
    array.SetSize(count);
    // An owning element takes its number in its first int, the one that Numbers() reads.
    if (array.GetTypeOfElement() == 3)
        for (int i = 0; i < count; ++i) array.Elements<CNameMethods::Name>()[i][0] = i;
    else
        std::iota(array.Elements<int>().begin(), array.Elements<int>().end(), 0);
}

std::vector<int> Numbers(const CElementArray& array) {
    std::vector<int> numbers;
    for (int i = 0; i < array.GetSize(); ++i)
        numbers.push_back(array.GetTypeOfElement() == 3 ? array.Elements<CNameMethods::Name>()[i][0]
                                                        : *static_cast<const int*>(array[i]));
    return numbers;
}

} // namespace

/// The same for plain elements and for objects.
class ElementArray : public testing::TestWithParam<int> {
protected:
    // The cast gives both branches a common type, as neither method class derives from the other.
    CElementArray array{GetParam() == 3 ? static_cast<CElementMethods*>(new CNameMethods) : new CNumberMethods};
};
INSTANTIATE_TEST_SUITE_P(Kinds, ElementArray, testing::Values(1, 3),
                         [](const auto& info) { return info.param == 3 ? "Objects" : "Plain"; });

TEST_P(ElementArray, EditsLikeAVector) {
    Fill(array, 4);
    array.Add(array[1]); // its own element, while the storage moves
    // The source lies behind the gap and moves while the gap opens: 0, 1, 2, 3, 1 must still
    // receive the old 3 twice.
    array.InsertAt(1, array[3], 2);
    EXPECT_EQ(Numbers(array), std::vector({0, 3, 3, 1, 2, 3, 1}));
    array.RemoveAt(1, 2);
    // The array goes into itself at its end, so just the five elements from before the call may be
    // read.
    array.InsertAt(5, array);
    EXPECT_EQ(Numbers(array), std::vector({0, 1, 2, 3, 1, 0, 1, 2, 3, 1}));
    EXPECT_EQ(array.ElementAt(10), nullptr);
    EXPECT_EQ(array.ElementAt(-1), nullptr);
    // With true a smaller size does not shrink the array, so ten elements stay; the plain call
    // below cuts it to five.
    array.SetSize(5, true);
    EXPECT_EQ(array.GetSize(), 10);
    array.SetSize(5);
    array.FreeExtra();
    EXPECT_EQ(Numbers(array), std::vector({0, 1, 2, 3, 1}));
    array.RemoveAll();
    EXPECT_EQ(array.GetSize(), 0);
}

TEST_P(ElementArray, Reorders) {
    const uint32_t order[] = {2, 0, 1};
    Fill(array, 3);
    // Place i receives element order[i], so 0, 1, 2 become 2, 0, 1.
    EXPECT_TRUE(array.Reorder(order, 3));
    EXPECT_EQ(Numbers(array), std::vector({2, 0, 1}));
    Fill(array, 3);
    // With true it is the inverse: element i goes to place order[i], so 0 lands at place 2, 1 at
    // place 0 and 2 at place 1.
    EXPECT_TRUE(array.Reorder(order, 3, true));
    EXPECT_EQ(Numbers(array), std::vector({1, 2, 0}));
    EXPECT_FALSE(array.Reorder(order, 2));
}

TEST_P(ElementArray, ComesBackFromItsStreamOrRefusesADamagedOne) {
    Fill(array, 100);
    array.SetGrowFactor(12);
    const auto bytes = Stored(array);
    // Every cut, from the empty stream to one that lacks a single byte, has to throw.
    for (size_t length = 0; length < bytes.size(); ++length) {
        CElementArray loaded;
        EXPECT_THROW(Load(loaded, std::span(bytes).first(length)), CArchiveException) << length;
    }
    // A changed byte may load or throw a std::runtime_error; another exception fails the test.
    LoadDamaged<CElementArray>(bytes);
    CElementArray loaded;
    Load(loaded, bytes);
    EXPECT_EQ(Numbers(loaded), Numbers(array));
    // SetGrowFactor() returns the former value, which shows that the 12 came through the stream.
    EXPECT_EQ(loaded.SetGrowFactor(-1), 12);
}

TEST(ElementArrayKinds, HaveTheirStoredForm) {
    CElementArray numbers(new CNumberMethods), names(new CNameMethods);
    Fill(numbers, 2);
    numbers.SetGrowFactor(12);
    names.SetSize(1);
    // Marks a class that the archive meets for the first time; its schema number, the length of
    // its name and the name follow.
    const uint16_t newClass = 0xFFFF;
    // Count and grow factor lead, then the class, then the elements: 0 and 1 here, and below a
    // single 0 for a vector of three.
    EXPECT_EQ(Stored(numbers),
              Bytes({uint16_t(2), 12u, newClass, uint16_t(1), uint16_t(14), "CNumberMethods", 0u, 1u}));
    EXPECT_EQ(Stored(names), Bytes({uint16_t(1), 0u, newClass, uint16_t(1), uint16_t(12), "CNameMethods", 0u}));
}

TEST(ElementArrayKinds, RelatedOnesCopyWhatTheyShare) {
    CElementArray numbers(new CNumberMethods), wide(new CWideNumberMethods), names(new CNameMethods);
    Fill(numbers, 2);
    names.SetSize(1);
    // Just the int that both kinds have is copied, so the second half of each pair keeps its 7.
    EXPECT_TRUE(wide.Copy(numbers));
    const auto pairs = wide.Elements<int>().data();
    EXPECT_EQ(std::vector(pairs, pairs + 4), std::vector({0, 7, 1, 7}));
    // The result is the index of the first added element, or -1 when the base types differ, and
    // then the target stays as it was.
    EXPECT_EQ(numbers.Append(wide), 2);
    EXPECT_EQ(Numbers(numbers), std::vector({0, 1, 0, 1}));
    EXPECT_EQ(names.Append(numbers), -1);
    EXPECT_FALSE(names.Copy(numbers));
    EXPECT_EQ(names.GetSize(), 1);
}

TEST(ElementArrayKinds, AnArrayOfOneKindRefusesTheStreamOfAnother) {
    CElementArray names(new CNameMethods), numbers(new CNumberMethods);
    // An array that has its methods does not change its kind for a stream, unlike the
    // default-constructed ones loaded above.
    EXPECT_THROW(Load(numbers, Stored(names)), CArchiveException);
}

TEST(OffsetArray, WidensOnlyWhatFollowsABigValue) {
    COffsetArray offsets;
    offsets.SetSize(10);
    for (uint32_t i = 0; i < 10; ++i) offsets.SetAt(i, i);
    // Needs more than 32 bits, so the elements 3 to 9 become wide: seven of them.
    offsets.SetAt(3, 0x100000000);
    EXPECT_EQ(offsets.GetSizetSize(), 7u);
    // Now 1 and 2 are wide too, the removal takes the last narrow element away, and growing to
    // index 10 leaves a 0 at index 9.
    offsets.SetAt(1, 0x200000000);
    offsets.RemoveAt(0);
    offsets.SetAtGrow(10, 99);

    const auto bytes = Stored(offsets); // all but the first take 8 bytes now
    // After 12 bytes of header come the values, low half first: 0x200000000 stands as 0, 2 and the
    // value 2 as 2, 0.
    EXPECT_EQ(std::vector(bytes.begin(), bytes.begin() + 28), Bytes({11u, 0u, 0u, 0u, 2u, 2u, 0u}));
    EXPECT_EQ(bytes.size(), 12u + 11 * 8);
    COffsetArray loaded;
    Load(loaded, bytes);
    // The last entry asks for index 11, one past the end, which reads as 0.
    const uint64_t expected[] = {0x200000000, 2, 0x100000000, 4, 5, 6, 7, 8, 9, 0, 99, 0};
    for (uint32_t i = 0; i < std::size(expected); ++i) EXPECT_EQ(loaded[i], expected[i]) << i;
}

TEST(BitArray, LooksAtItsOwnBitsOnly) {
    CBitArray bits;
    EXPECT_FALSE(bits.IsOneSet(false));
    // IsOneSet() tells whether some bit has the given value. These sizes lie around the ends of
    // 32-bit words, where spare bits of the last word must not count.
    for (const uint32_t size : {31u, 32u, 33u, 64u}) {
        bits.SetSize(size, true);
        EXPECT_FALSE(bits.IsOneSet(false)) << size;
        bits.SetAt(size - 1, false);
        EXPECT_TRUE(bits.IsOneSet(false)) << size;
        // Sets all bits anew and not just added ones, so no true bit is left.
        bits.SetSize(size);
        EXPECT_FALSE(bits.IsOneSet(true)) << size;
        bits.SetAt(size, true); // past the end
        EXPECT_FALSE(bits.IsOneSet(true)) << size;
    }
    // 64 bits take two words, so three are refused.
    EXPECT_FALSE(bits.SetBuffer({1, 2, 3}, 64));
    EXPECT_TRUE(bits.SetBuffer({1, 2}, 64));
    // Bits count from the lowest of each word: the 2 in the second word is bit 32 + 1.
    EXPECT_TRUE(bits[33]);
    EXPECT_EQ(bits.DetachBuffer().size(), 2u);
    EXPECT_EQ(bits.GetSize(), 0u);
}
