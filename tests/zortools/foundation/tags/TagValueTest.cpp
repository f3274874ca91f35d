/*
 * Checks how a CTagValue changes in place: a setter gives it a value and a type,
 * HandleParametersAndConvertToType rewrites both, and a getter reads the result. Tag builds most
 * of the starting values. Where a conversion fails, the tests expect the old type or text to be
 * still there. Further tests pass values through a CCustomData record and back, and load them from
 * a plain address, where the type given along with it says how the memory is read.
 */
#include "zortools/foundation/tags/TagValue.h"

#include "tests/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// Value is deduced from the setter alone, since a parameter of type std::decay_t takes no part in
// deduction. That lets callers pass plain literals and brace lists, which then convert to what the
// setter wants.
template <class Value> CTagValue Tag(void (CTagValue::*set)(Value), std::decay_t<Value> value) {
    CTagValue tag;
    (tag.*set)(value);
    return tag;
}

}

TEST(TagValue, BecomesText) {
    // The numbers show the units: 3725 s is 1 * 3600 + 2 * 60 + 5, and a length of 1500 giving
    // 1.50 m means that lengths are in millimetres. The colour holds red in its lowest byte, so
    // 0x030201 reads 1 2 3. 4000000000 is beyond a signed 32-bit number and must not turn
    // negative.
    const struct {
        CTagValue value;
        const wchar_t* text;
    } cases[] = {
        {Tag(&CTagValue::SetUInt, 4000000000u), L"4000000000"},
        {Tag(&CTagValue::SetInt, -7), L"-7"},
        {Tag(&CTagValue::SetBool, true), L"True"},
        {Tag(&CTagValue::SetColor, 0x030201u), L"RGB: 1 2 3"},
        {Tag(&CTagValue::SetFloat, 0.5f), L"0.500"},
        {Tag(&CTagValue::SetDuration, 3725.f), L"01 h 02 mn 05 s"},
        {Tag(&CTagValue::SetDuration, 125.f), L"2:05 mn"},
        {Tag(&CTagValue::SetDuration, 42.5f), L"42.50 s"},
        {Tag(&CTagValue::SetLength, 1500.f), L"1.50 m"},
        {Tag(&CTagValue::SetLength, 250.f), L"25.00 cm"},
        {Tag(&CTagValue::SetStringArray, {L"a", L"b"}), L"a ; b ; "},
        {Tag(&CTagValue::SetUIntArray, {1, 2}), L"1; 2; "},
    };
    for (const auto& c : cases) {
        // The conversion overwrites the value it is called on, so it works on a copy of the
        // constant case.
        CTagValue value = c.value;
        EXPECT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_TEXT, {})) << ToUtf8(c.text);
        EXPECT_EQ(value.GetText(), c.text);
    }
    // A nested record has no text form: the call reports failure and the value keeps its type.
    CTagValue record;
    record.SetCustomData({});
    EXPECT_FALSE(record.HandleParametersAndConvertToType(TAGDATA_TEXT, {}));
    EXPECT_EQ(record.GetDataType(), TAGDATA_CUSTOMDATA);
    CTagValue bytes;
    // The three bytes are a, the control character 1 and b; the control character comes out as a
    // space.
    bytes.SetCustomInfo("a\1b", 3);
    EXPECT_TRUE(bytes.HandleParametersAndConvertToType(TAGDATA_TEXT, {}));
    EXPECT_EQ(bytes.GetText(), L"a b");
}

TEST(TagValue, IsReadFromText) {
    // The text ends with a separator, as the text made from an array does; this adds no empty
    // element at the end.
    CTagValue value = Tag<const CString&>(&CTagValue::SetText, L"1 ; 2 ; x ; 3 ; ");
    // Both array types are read from the same text, so one of them needs a copy. The number array
    // skips x, while the string array keeps it.
    CTagValue list = value;
    EXPECT_TRUE(list.HandleParametersAndConvertToType(TAGDATA_UINTARRAY, {}));
    EXPECT_THAT(list.GetUIntArray(), ElementsAre(1, 2, 3));
    // An array turned into a single number yields its first element.
    EXPECT_TRUE(list.HandleParametersAndConvertToType(TAGDATA_INT, {}));
    EXPECT_EQ(list.GetInt(), 1);
    EXPECT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_STRINGARRAY, {}));
    EXPECT_THAT(value.GetStringArray(), ElementsAre(L"1", L"2", L"x", L"3"));

    // A leading blank and the unit behind the number are accepted. -2.5 has an exact float form,
    // so the plain comparison holds.
    value.SetText(L" -2.5 mm");
    EXPECT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_LENGTH, {}));
    EXPECT_EQ(value.GetLength(), -2.5f);
    value.SetText(L"none");
    EXPECT_FALSE(value.HandleParametersAndConvertToType(TAGDATA_INT, {}));
    EXPECT_EQ(value.GetText(), L"none");
}

TEST(TagValue, AppliesTheParametersOfAFileName) {
    TemporaryFolder folder;
    const CString path = folder.Write("pictures/example.jpg", "12345");
    // Of nested parameters the innermost known one decides, so (path(topdir)) gives the folder's
    // name. An unknown inner one leaves the outer result, as in (name(foo)), but an unknown outer
    // one hides what it encloses, and (foo(name)) gives the whole path. The call succeeds in both
    // cases.
    const struct {
        const wchar_t* parameters;
        const wchar_t* text;
    } cases[] = {
        {L"", path},
        {L"(shortname)", L"example"},
        {L"(ext)", L".jpg"},
        {L"(name)", L"example.jpg"},
        {L"(topdir)", L"pictures"},
        {L"(path(topdir))", L"pictures"},
        {L"(size)", L"5 Bytes"},
        {L"(kind)", L"jpg file"},
        {L"(name(foo))", L"example.jpg"},
        {L"(foo(name))", path},
    };
    for (const auto& c : cases) {
        CTagValue value = Tag<const CString&>(&CTagValue::SetFilename, path);
        EXPECT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_TEXT, c.parameters)) << ToUtf8(c.parameters);
        EXPECT_EQ(value.GetText(), c.text);
    }
    CTagValue date = Tag<const CString&>(&CTagValue::SetFilename, path);
    EXPECT_TRUE(date.HandleParametersAndConvertToType(TAGDATA_TEXT, L"(lastwritedate(d))"));
    // The date is that of the test run, so just the length of its text can be checked.
    EXPECT_GT(date.GetText().GetLength(), 5);
    date.SetDate(CTime(2003, 9, 1, 10, 20, 30));
    // TAGDATA_EMPTY as the target asks for no particular type, and with empty parentheses the date
    // stays a date.
    EXPECT_TRUE(date.HandleParametersAndConvertToType(TAGDATA_EMPTY, L"()"));
    EXPECT_EQ(date.GetDataType(), TAGDATA_DATE);
    // The size has to come from the disk, so it fails for a file that does not exist, unlike the
    // parameters that just cut up the path.
    CTagValue missing = Tag<const CString&>(&CTagValue::SetFilename, folder.File("none"));
    EXPECT_FALSE(missing.HandleParametersAndConvertToType(TAGDATA_TEXT, L"(size)"));
}

TEST(TagValue, GoesThroughARecord) {
    CTagValue bytes;
    bytes.SetCustomInfo("raw", 3);
    const CTagValue values[] = {
        Tag<const CString&>(&CTagValue::SetText, L"text"),
        Tag(&CTagValue::SetInt, -7),
        Tag(&CTagValue::SetFloat, 0.5f),
        Tag(&CTagValue::SetDate, CTime(2003, 9, 1, 10, 20, 30)),
        Tag(&CTagValue::SetStringArray, {L"a", L"b"}),
        Tag(&CTagValue::SetFloatArray, {1.5f, 2.5f}),
        bytes,
    };
    for (const CTagValue& value : values) {
        CCustomData record;
        CTagValue read;
        // Reading an entry that the record does not hold must fail before the same read succeeds
        // below.
        EXPECT_FALSE(read.GetValueFromData(record, 1, value.GetDataType()));
        EXPECT_TRUE(value.SetValueToData(record, 1));
        EXPECT_TRUE(read.GetValueFromData(record, 1, value.GetDataType()));
        // Writing the value that was read into a second record and comparing the records checks
        // all types alike, without a getter for each.
        CCustomData again;
        read.SetValueToData(again, 1);
        EXPECT_TRUE(again.IsEqual(record)) << value.GetDataType();
    }
}

TEST(TagValue, StoresADateAsItsCalendarFields) {
    CCustomData record;
    Tag(&CTagValue::SetDate, CTime(2003, 9, 1, 10, 20, 30)).SetValueToData(record, 1);
    // The stored form is eight 16-bit fields: year, month, weekday, day, hour, minute, second and
    // milliseconds. The weekday is worked out from the date, as 1 September 2003 was a Monday.
    const uint16_t monday = 1, fields[8] = {2003, 9, monday, 1, 10, 20, 30, 0};
    uint16_t stored[8];
    ASSERT_TRUE(record.GetBinary(1, stored, sizeof stored));
    EXPECT_THAT(stored, testing::ElementsAreArray(fields));
}

TEST(TagValue, StartsFromATypeOrAnAddress) {
    CTagValue value;
    value.SetUIntArray({1, 2});
    // InitType drops the old elements: the text below holds -3 and neither 1 nor 2.
    value.InitType(TAGDATA_INTARRAY);
    value.AddInt(-3);
    ASSERT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_TEXT, {}));
    EXPECT_EQ(value.GetText(), L"-3; ");
    value.InitType(TAGDATA_UINT);
    EXPECT_TRUE(value.IsEmpty());

    const CString path = L"/no/a.jpg";
    ASSERT_TRUE(value.GetValueFromVoid(&path, TAGDATA_FILENAME));
    ASSERT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_TEXT, L"(ext)"));
    // The way through raw bytes and back must keep the text.
    ASSERT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_CUSTOMINFO, {}));
    ASSERT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_TEXT, {}));
    EXPECT_EQ(value.GetText(), L".jpg");
    const int32_t number = -7;
    ASSERT_TRUE(value.GetValueFromVoid(&number, TAGDATA_INT));
    EXPECT_EQ(value.GetInt(), -7);
    // This type is refused for an address, and the refusal also empties the value, so the -7 read
    // before is gone.
    EXPECT_FALSE(value.GetValueFromVoid(&number, TAGDATA_FLOAT));
    EXPECT_TRUE(value.IsEmpty());

    // The first number is above 2147483647, so reading it by way of a signed 32-bit integer would
    // spoil it.
    value.SetText(L"4000000000 ; 1");
    ASSERT_TRUE(value.HandleParametersAndConvertToType(TAGDATA_UINTARRAY, {}));
    EXPECT_THAT(value.GetUIntArray(), ElementsAre(4000000000u, 1u));
}
