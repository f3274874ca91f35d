/*
 * Checks CCustomData, a record of values under four-character keys, each with a kind and a size.
 * The tests cover typed access, merging, the exact bytes of its stream, streams without kinds, and
 * preference files that hold records by pairs of numbers. Stored and Load carry a record to bytes
 * and back, and Bytes spells out the expected ones. A stream cut short must throw and leave the
 * record empty.
 */
#include "zortools/foundation/records/CustomData.h"

#include "tests/zortools/foundation/Streams.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

/// One value of every kind, and a nested record.
CCustomData Sample() {
    // Nine values in all, a number the stream test below expects in the header.
    CCustomData record, nested;
    nested.SetInt("INNR"_4cc, 7);
    record.SetBool("BOOL"_4cc, true);
    record.SetInt("INT "_4cc, -5);
    record.SetULongLong("BIG "_4cc, 1ull << 40);
    record.SetDouble("REAL"_4cc, 0.1);
    record.SetString("TEXT"_4cc, L"\u00e9\U0001F600");
    record.SetStringA("NARR"_4cc, "narrow");
    record.SetStringArray("LIST"_4cc, {L"a", L"", L"bc"});
    record.SetBinary("BYTE"_4cc, "\1\2\3", 3);
    record.SetCustomData("NEST"_4cc, nested);
    return record;
}

} // namespace

TEST(CustomData, GivesTheDefaultUnlessTheKindFits) {
    CCustomData record;
    record.SetInt("ABCD"_4cc, 5);
    int32_t number;
    uint32_t count;
    double real;
    EXPECT_TRUE(record.GetInt("ABCD"_4cc, number, 0));
    EXPECT_EQ(number, 5);
    // An int is not read as unsigned or real: the call returns false and hands out the default.
    EXPECT_FALSE(record.GetUInt("ABCD"_4cc, count, 7));
    EXPECT_EQ(count, 7u);
    EXPECT_FALSE(record.GetDouble("ABCD"_4cc, real, 0.5));
    EXPECT_EQ(real, 0.5);

    record.SetInt("LAST"_4cc, 1);
    record.SetDouble("ABCD"_4cc, 2.5); // another size: the value moves to the end
    uint32_t kind;
    EXPECT_EQ(record.GetIDByIndex(1, kind), "ABCD"_4cc);
    EXPECT_EQ(kind, "DOUB"_4cc);
    EXPECT_EQ(record.GetIDCount(), 2u);
    // An index past the end gives this value instead of a key.
    EXPECT_EQ(record.GetIDByIndex(2, kind), 0xFFFFFFFF);
    record.SetBinary("ABCD"_4cc, nullptr, 0);
    EXPECT_FALSE(record.HasData("ABCD"_4cc));
}

TEST(CustomData, KeepsTexts) {
    const CCustomData record = Sample();
    CString wide;
    CStringA narrow;
    CStringArray list;
    EXPECT_TRUE(record.GetString("TEXT"_4cc, wide));
    EXPECT_EQ(wide, L"\u00e9\U0001F600");
    // One unit for é, two for the emoji and one for the end make 4 units of 2 bytes.
    EXPECT_EQ(record.GetDataSize("TEXT"_4cc), 8u); // in UTF-16, with its end
    EXPECT_TRUE(record.GetString("NARR"_4cc, wide));
    EXPECT_EQ(wide, L"narrow");
    // The call returns true for the wide text, yet the default is what it hands out.
    EXPECT_TRUE(record.GetStringA("TEXT"_4cc, narrow, "default"));
    EXPECT_EQ(narrow, "default");
    EXPECT_EQ(record.GetStringArray("LIST"_4cc, list), 3);
    EXPECT_EQ(list, (CStringArray{L"a", L"", L"bc"}));
    EXPECT_EQ(record.GetStringArray("TEXT"_4cc, list), 0);
}

TEST(CustomData, MergesAndCompares) {
    CCustomData record, present, added, nested;
    present.SetInt("X   "_4cc, 1);
    added.SetInt("X   "_4cc, 2);
    added.SetInt("Y   "_4cc, 3);
    for (const bool keep : {true, false}) {
        record.SetCustomData("NEST"_4cc, present);
        // keep decides which value wins for X, which both records have; Y is added either way. The
        // nested record is set anew in each round.
        record.AddToCustomData("NEST"_4cc, added, keep);
        ASSERT_TRUE(record.GetCustomData("NEST"_4cc, nested));
        int x;
        nested.GetInt("X   "_4cc, x);
        EXPECT_EQ(x, keep ? 1 : 2);
        EXPECT_EQ(nested.IsEqual(added), !keep);
    }
    CCustomData reversed;
    // Copies in the order asked for and skips the absent key; the comparison does not mind the
    // order.
    EXPECT_EQ(reversed.CopyID(added, {"Y   "_4cc, "none"_4cc, "X   "_4cc}), 2);
    EXPECT_TRUE(reversed.IsEqual(added));
    EXPECT_TRUE(reversed.ChangeID("Y   "_4cc, "X   "_4cc));
    EXPECT_FALSE(reversed.ChangeID("Y   "_4cc, "X   "_4cc));
    EXPECT_FALSE(reversed.HasData());
}

TEST(CustomData, ComesBackFromItsStreamOrRefusesADamagedOne) {
    CCustomData record = Sample();
    const auto bytes = Stored(record);
    // The length leaves out the first 8 bytes, the tag and the length itself.
    EXPECT_EQ(std::vector(bytes.begin(), bytes.begin() + 16), Bytes({"CUS5"_4cc, uint32_t(bytes.size() - 8), 1u, 9u}));
    CCustomData loaded;
    Load(loaded, bytes);
    EXPECT_TRUE(std::ranges::equal(loaded.GetData(), record.GetData()));
    // The first round starts from a filled record, so the check for emptiness shows that a failed
    // load clears what was there.
    for (size_t length = 0; length < bytes.size(); ++length) {
        EXPECT_THROW(Load(loaded, std::span(bytes).first(length)), CFileException) << length;
        EXPECT_FALSE(loaded.HasData()) << length;
    }
    LoadDamaged<CCustomData>(bytes);
    CCustomData empty;
    EXPECT_EQ(Stored(empty), Bytes({"CUS5"_4cc, 0u}));
}

TEST(CustomData, HasItsStoredForm) {
    using namespace std::string_view_literals;
    CCustomData record;
    record.SetStringArray("LIST"_4cc, {L"a", L"bc"});
    record.SetInt("NUMB"_4cc, -1);
    // A value is stored as key, byte count, kind and data. The list takes 10 bytes: five UTF-16
    // units, with an end after each text.
    const auto chunks = Bytes({"LIST"_4cc, 10u, "USTR"_4cc, "a\0\0\0b\0c\0\0\0"sv, "NUMB"_4cc, 4u, " INT"_4cc, ~0u});
    EXPECT_TRUE(std::ranges::equal(record.GetData(), chunks));
    // 58 is five words of header, 20 bytes, plus chunks of 22 and 16. 2 counts the values, and 14
    // is the size of their data alone, 10 + 4.
    auto expected = Bytes({"CUS5"_4cc, 58u, 1u, 2u, 14u, 0u, 0u});
    expected.insert(expected.end(), chunks.begin(), chunks.end());
    EXPECT_EQ(Stored(record), expected);
}

TEST(CustomData, DropsPointersOnTheWayOut) {
    CCustomData record, nested;
    nested.SetPtr("ADDR"_4cc, &record);
    record.SetCustomData("NEST"_4cc, nested);
    ASSERT_TRUE(record.GetCustomData("NEST"_4cc, nested));
    EXPECT_EQ(nested.GetPtr("ADDR"_4cc), &record);
    auto bytes = Stored(record);
    // The pointer is the last thing stored, so these 8 bytes are its place, and it goes out as
    // zero. Changed by hand, it must still be read as null.
    EXPECT_EQ(std::vector(bytes.end() - 8, bytes.end()), std::vector<std::byte>(8));
    bytes.back() = std::byte(1); // a stream that brings one
    Load(record, bytes);
    ASSERT_TRUE(record.GetCustomData("NEST"_4cc, nested));
    EXPECT_EQ(nested.GetPtr("ADDR"_4cc), nullptr);
}

TEST(CustomData, ReadsTheUntypedStreams) {
    using namespace std::string_view_literals;
    // Each value is followed by 3 bytes of padding, each but the last announces the next.
    const auto narrow = Bytes({"CUST"_4cc, 17u, "TEXT"_4cc, 2u, 0u, "\xe9\0..."sv});
    // 35 is 19 bytes for the text and 16 for the number. The third word of a value is 1 if another
    // follows and 0 if not.
    const auto wide = Bytes({"CUSU"_4cc, 35u, "TEXT"_4cc, 4u, 1u, "a\0\0\0..."sv, "NUMB"_4cc, 4u, 0u, 9u});
    CCustomData record;
    CString text;
    int number;
    Load(record, narrow);
    EXPECT_TRUE(record.GetString("TEXT"_4cc, text));
    EXPECT_EQ(text, L"\u00e9");

    Load(record, wide);
    const auto again = Stored(record);
    Load(record, again); // still untyped
    EXPECT_TRUE(record.GetString("TEXT"_4cc, text));
    EXPECT_EQ(text, L"a");
    EXPECT_TRUE(record.GetInt("NUMB"_4cc, number));
    EXPECT_EQ(number, 9);
}

class PreferenceFile : public testing::Test {
protected:
    // Also called from within a test, to start over with an empty folder.
    void SetUp() override {
        std::filesystem::remove_all(m_folder);
        std::filesystem::create_directories(m_folder);
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }
    // Gives -1 for a pair that cannot be loaded and for a record without the number.
    static int Number(const CString& path, uint32_t key) {
        CCustomData record;
        int number = -1;
        if (record.LoadFromPrefs(path, key, 1)) record.GetInt("NUMB"_4cc, number);
        return number;
    }
    static bool Save(const CString& path, uint32_t key, int number) {
        CCustomData record;
        record.SetInt("NUMB"_4cc, number);
        return record.SaveToPrefs(path, key, 1);
    }

    // The process number keeps test runs going on at the same time apart.
    const std::filesystem::path m_folder =
        std::filesystem::temp_directory_path() / ("preferences-" + std::to_string(::getpid()));
    const CString m_path = (m_folder / "io.prefs").wstring();
};

TEST_F(PreferenceFile, HoldsTheLastRecordOfEachPair) {
    // 10 is saved twice; its old entry goes and the new one stands last.
    for (const uint32_t key : {10u, 20u, 30u, 10u}) EXPECT_TRUE(Save(m_path, key, int(key) + 1));
    for (const uint32_t key : {10u, 20u, 30u}) EXPECT_EQ(Number(m_path, key), int(key) + 1);
    EXPECT_EQ(Number(m_path, 40), -1);
    EXPECT_EQ(Number(m_path + L"x", 10), -1);

    // The first word counts the entries; each entry is the pair, then the record as in a stream.
    std::vector<std::byte> expected = Bytes({3u}), bytes(std::filesystem::file_size(ToUtf8(m_path)));
    for (const uint32_t key : {20u, 30u, 10u}) { // the pair saved last stands at the end
        const auto entry = Bytes({key, 1u, "CUS5"_4cc, 36u, 1u, 1u, 4u, 0u, 0u, "NUMB"_4cc, 4u, " INT"_4cc, key + 1});
        expected.insert(expected.end(), entry.begin(), entry.end());
    }
    CFile(m_path, CFile::modeRead).Read(bytes.data(), bytes.size());
    EXPECT_EQ(bytes, expected);
}

TEST_F(PreferenceFile, CanBeSavedAgainAfterAnyDamage) {
    for (const uint32_t key : {10u, 20u}) ASSERT_TRUE(Save(m_path, key, int(key)));
    const auto size = std::filesystem::file_size(ToUtf8(m_path));
    for (size_t length = 0; length < size; ++length) {
        SetUp();
        for (const uint32_t key : {10u, 20u}) Save(m_path, key, int(key));
        std::filesystem::resize_file(ToUtf8(m_path), length);
        EXPECT_EQ(Number(m_path, 20), -1) << length;
        EXPECT_TRUE(Save(m_path, 30, 30)) << length;
        EXPECT_EQ(Number(m_path, 30), 30) << length;
        // An entry takes 52 bytes, so the file has 4 + 2 * 52 = 108. From a length of 56 on the
        // entry for 10 is whole and survives the next save, while the one for 20 is cut at each
        // length tried.
        EXPECT_EQ(Number(m_path, 10), length < (size - 4) / 2 + 4 ? -1 : 10) << length; // what was whole stays
        EXPECT_EQ(std::filesystem::file_size(ToUtf8(m_path) + ".damaged"), length);
    }
}

TEST_F(PreferenceFile, GetsItsFolderButReplacesNone) {
    // Missing folders are made. After that m_path is a folder and the new file cannot serve as
    // one, so both saves below fail and the file keeps its value.
    EXPECT_TRUE(Save(m_path + L"/new/folder/file", 10, 1));
    EXPECT_FALSE(Save(m_path, 10, 1));
    EXPECT_FALSE(Save(m_path + L"/new/folder/file/below", 10, 1));
    EXPECT_EQ(Number(m_path + L"/new/folder/file", 10), 1);
}

TEST(CustomData, KeepsAnObjectOfAnyClass) {
    struct CCounter : CCustomDataClass {
        void SetDefaults() override { count = 1; }
        void WriteTo(CCustomData& record) const override { record.SetLongLong("CONT"_4cc, count); }
        bool ReadFrom(const CCustomData& record) override { return record.GetLongLong("CONT"_4cc, count); }
        // Lies outside 32 bits, so a narrower way of storing it would show.
        int64_t count = -5'000'000'000;
    };
    CCustomData record;
    CCounter counter;
    record.SetCustomClass("OBJE"_4cc, counter);
    EXPECT_EQ(record.GetDataKindOf("OBJE"_4cc), "CDA2"_4cc);
    // For a missing key the call returns false but still sets the defaults, hence the 1 below.
    EXPECT_FALSE(record.GetCustomClass("NONE"_4cc, counter));
    EXPECT_EQ(counter.count, 1);
    EXPECT_TRUE(record.GetCustomClass("OBJE"_4cc, counter));
    EXPECT_EQ(counter.count, -5'000'000'000);
}
