/*
 * Checks the text helpers: comparing, sorting, naming, joining and cleaning strings, then the
 * texts shown to users and the reading of dates. Most tests call a function with literals and
 * compare the result. The user texts depend on a language set for the whole program, so the test
 * that changes it also sets it back.
 */
#include "zortools/foundation/text/StringTools.h"

#include "platform/core/TextTable.h"
#include "zortools/foundation/text/Units.h"
#include "zortools/foundation/text/UserTexts.h"

#include <gtest/gtest.h>

namespace {

TEST(StringTools, ComparesAndFinds) {
    EXPECT_EQ(StringCompare(L"ÉTÉ", L"été", false), 0);
    EXPECT_EQ(StringCompare(L"b", L"a", true), 1);
    EXPECT_EQ(StringFindNoCase(L"Image", L"MAGE"), 1);
    EXPECT_EQ(StringFindNoCase(L"Image", L"MAGE", true), -1);
    CString text = L"Image";
    EXPECT_TRUE(StringRemoveNoCase(text, L"MA"));
    EXPECT_EQ(text, L"Ige");
    EXPECT_EQ(FindInStringArray({L"a", L"B"}, L"b", false), 1);
    EXPECT_EQ(FindInStringArray({L"a", L"B"}, L"b", true), -1);
    CapitalizeText(text = L"éTÉ");
    EXPECT_EQ(text, L"Été");
    EXPECT_EQ(DText(CText(L"Some text é")), L"Some text é");
}

TEST(StringTools, SortsNumberedFiles) {
    CStringArray names = {L"img2147483647.png", L"img10.png", L"b.png", L"IMG9.png", L"a.png", L"img10b.png"};
    const CStringArray sorted = {L"a.png", L"b.png", L"IMG9.png", L"img10.png", L"img10b.png", L"img2147483647.png"};
    SortStringArray(names, COMPARE_FILE_NUMBERS);
    EXPECT_EQ(names, sorted);
    SortStringArray(names, COMPARE_EXACT);
    EXPECT_EQ(names[0], L"IMG9.png");
}

TEST(StringTools, FindsUniqueNames) {
    CHashTable<CString> used;
    for (const wchar_t* name : {L"Box", L"Box-0"}) used.Insert(name);
    // Each name returned is also entered in used, so the next call for Box goes on to the next
    // number. Box-0 is taken, which makes this Box-1; the loop below uses up Box-2 to Box-99999.
    EXPECT_EQ(GetUniqueName(used, L"Box"), L"Box-1");
    EXPECT_EQ(GetUniqueName(used, L"Box", 0, true), L"Box0");
    // With a limit of 4 the name is shortened to make room for the number.
    EXPECT_EQ(GetUniqueName(used, L"Box", 4), L"Bo-0");
    EXPECT_EQ(GetUniqueName(used, L""), L"-0");
    for (int i = 2; i < 100000; i++) GetUniqueName(used, L"Box"); // quadratic work would take minutes
    EXPECT_EQ(GetUniqueName(used, L"Box"), L"Box-100000");
}

TEST(StringTools, JoinsAndSplitsTexts) {
    EXPECT_EQ(Join(std::set<CString>{}), L"");
    EXPECT_EQ(Join({L"", L"a", L"", L"b"}), L"a, b");
    // Both words and the separator are 3 + 1 + 3 = 7 characters and just fit. With a limit of 6
    // the text is cut there, and the dots come on top of the limit.
    EXPECT_EQ(Join(CStringArray{L"one", L"two"}, L"\n", 7), L"one\ntwo");
    EXPECT_EQ(Join(CStringArray{L"one", L"two"}, L"\n", 6), L"one\ntw...");
    EXPECT_EQ(Join(Split(L"|a||b|", L"|")), L"a, b");
    EXPECT_TRUE(Split(L"", L"|").IsEmpty());
}

TEST(StringTools, RemovesMarkup) {
    EXPECT_EQ(CleanEnhancedText(L"Press <k>F1</k> for help"), L"Press F1 for help");
    // A bracket that opens no tag is ordinary text and stays.
    EXPECT_EQ(CleanEnhancedText(L"a < b"), L"a < b");
    EXPECT_EQ(CleanText(L"&Open && close"), L"Open  close");
}

TEST(UserTexts, ShowsValues) {
    SetTextLanguage(TextLanguage::English);
    const struct {
        int64_t size;
        const wchar_t* text;
    } sizes[] = {{1024, L"1024 Bytes"}, {1025, L"1.00 Kb"}, {1048577, L"1.00 Mb"}, {3'221'225'472, L"3.00 Gb"}};
    for (const auto& c : sizes) EXPECT_EQ(GetFileSizeString(c.size), c.text);
    EXPECT_EQ(ExtractString(5328, 1), L"cm");
    EXPECT_EQ(ExtractString(5328, 2), L"");
    CStringArray parts;
    // The empty part in the middle counts, but the separator at the end adds no fourth part.
    EXPECT_EQ(ExtractString(L"a||b|", parts), 3);
    EXPECT_EQ(GetUnitText(UNIT_INCH, false), L"Inches");
    EXPECT_EQ(YesNoString(5359, true), L"Yes: Yes");
    EXPECT_EQ(YesNoString(5351, false), L"File access failed No");
    EXPECT_EQ(Key2String('A', KEY_CONTROL | KEY_SHIFT), L"Ctrl+Shift+A");
    EXPECT_EQ(Key2String(0x22, 0), L"Page down");
    // No text has this number, so the fallback is returned.
    EXPECT_EQ(LoadStringW(1, L"none"), L"none");
    SetTextLanguage(TextLanguage::French);
    EXPECT_EQ(YesNoString(5359, true), L"Oui : Oui");
    EXPECT_EQ(GetFileSizeString(1536), L"1,50 Ko");
    // Later tests in the same process expect English texts.
    SetTextLanguage(TextLanguage::English);
}

TEST(UserTexts, ReadsDates) {
    CTime time;
    EXPECT_TRUE(ConvertText2Time(L"2003:9:1 10:0:0", time));
    EXPECT_EQ(time, CTime(2003, 9, 1, 10, 0, 0));
    EXPECT_EQ(GetFileDateString(time, false, true, false), L" 10:00");
    // The year 1850 is not refused: the call succeeds and gives the present time, hence the
    // tolerance of 5 seconds.
    EXPECT_TRUE(ConvertText2Time(L"1850:1:1 0:0:0", time));
    EXPECT_NEAR(double(time.GetTime()), double(std::time(nullptr)), 5);
}

}
