/*
 * Checks the conversions between wide text, UTF-8, UTF-16 and Windows code page 1252, the text
 * class with its formatting, and number parsing that takes no notice of the locale. The tests
 * share no state and compare results with literals. Several inputs are malformed or out of range
 * on purpose: such bytes must survive a round trip, and such numbers must give a limit, a zero or
 * no value.
 */
#include "platform/core/Text.h"
#include "platform/core/Numbers.h"

#include <gtest/gtest.h>

TEST(Text, EveryByteSequenceSurvivesTheRoundTripThroughWideText) {
    // Apart from valid text there are a lone 0xE9, a sequence cut after 0xC3, an encoded
    // surrogate, a value above U+10FFFF and an overlong null. The explicit length 3 keeps the null
    // inside the text, which would otherwise end after "a".
    const std::string cases[] = {
        "plain",        "gr\xC3\xBC\xC3\x9F", "\xE6\xBC\xA2\xF0\x9F\x8E\xA8", "caf\xE9.obj",     "\xC3",
        "\xED\xA0\x80", "\xF5\x80\x80\x80",   std::string("a\0b", 3),         "\xC0\x80\xFF\xFE"};
    for (const auto& bytes : cases) EXPECT_EQ(ToUtf8(FromUtf8(bytes)), bytes);
    EXPECT_EQ(FromUtf8("\xF0\x9F\x8E\xA8"), L"\U0001F3A8");
    EXPECT_FALSE(IsValidUtf8("caf\xE9"));
    EXPECT_TRUE(IsValidUtf8("caf\xC3\xA9"));
}

TEST(Text, OtherEncodings) {
    EXPECT_EQ(ToUtf16(L"\U0001F3A8"), u"\xD83C\xDFA8");
    EXPECT_EQ(FromUtf16(u"\xD83C\xDFA8"), L"\U0001F3A8");
    EXPECT_EQ(FromCodePage1252("\x80\xE9"), L"\u20AC\u00E9");
    EXPECT_EQ(ToCodePage1252(L"\u20AC\u00E9\u6F22"), "\x80\xE9?");
}

TEST(Text, FormatsWhatItIsGivenAndNothingElse) {
    // Each format gets the same three arguments. Specifiers beyond the third print nothing, so the
    // fifth case ends in two bare spaces, and a lone % at the end vanishes.
    const struct {
        const wchar_t* format;
        const wchar_t* expected;
    } cases[] = {
        {L"%s has %d faces", L"cow has 12 faces"}, {L"%s %5d|", L"cow    12|"}, {L"%s %-5d|", L"cow 12   |"},
        {L"%s %05d %.2f%%", L"cow 00012 0.50%"},   {L"%d %s", L"cow 12"}, // wrong kinds show plainly
        {L"%s %d %g %s %d", L"cow 12 0.5  "},      {L"%ls %ld %", L"cow 12 "},
    };
    for (const auto& c : cases) {
        CString text;
        text.Format(c.format, CString(L"cow"), 12, 0.5);
        EXPECT_EQ(text, c.expected);
    }
    CStringA narrow;
    narrow.Format("%08X %s", 0xBEEFu, "\xC3\xA9");
    EXPECT_EQ(narrow, "0000BEEF \xC3\xA9");
}

TEST(Text, CustomaryMembers) {
    CString text = L"  One/Two/Three ";
    // Trim changes the text itself, which is why Right(3) below gives "ree" and not "ee ".
    EXPECT_EQ(text.Trim(), L"One/Two/Three");
    EXPECT_EQ(text.Mid(text.ReverseFind('/') + 1), L"Three");
    EXPECT_EQ(text.Left(3) + L"-" + text.Right(3), L"One-ree");
    EXPECT_EQ(text.Right(99), text);
    EXPECT_EQ(text.Find(L"Four"), -1);
    EXPECT_EQ(text.Replace(L"/", L", "), 2);
    EXPECT_EQ(text, L"One, Two, Three");
    EXPECT_EQ(CString(L"\u00C9T\u00C9").CompareNoCase(L"\u00E9t\u00E9"), 0);
    int at = 0, parts = 0;
    // Both characters of ", " separate and a run of them counts once. The call that finds no
    // further part sets the position to -1, so it is tested before counting.
    for (CString part = text.Tokenize(L", ", at); at != -1; part = text.Tokenize(L", ", at)) parts++;
    EXPECT_EQ(parts, 3);
}

TEST(Text, SortsByItsCharacters) {
    std::vector<CString> texts{L"c", L"a", L"d", L"b", L"f", L"e"};
    std::ranges::sort(texts);
    EXPECT_EQ(texts, (std::vector<CString>{L"a", L"b", L"c", L"d", L"e", L"f"}));
}

TEST(Numbers, ReadAndWriteWithoutALocale) {
    EXPECT_EQ(ParseDouble(" +1.5e2 "), 150.0);
    EXPECT_EQ(ParseDouble("1e999"), std::numeric_limits<double>::infinity());
    EXPECT_EQ(ParseFloat("-1e-99"), -0.0f);
    EXPECT_EQ(ParseFloat("0.00000000000000000000000000000000000000000000000000001"), 0.0f);
    for (const char* text : {"", "+", "+-1", "1,5", "abc", "1.5x"}) EXPECT_FALSE(ParseDouble(text)) << text;
    EXPECT_EQ(ParseInt("99999999999"), std::numeric_limits<int>::max());
    EXPECT_EQ(FormatNumber(0.1f), "0.1");
    EXPECT_EQ(ToInt(3.99), 3);
    EXPECT_EQ(ToInt(1e300), std::numeric_limits<int>::max());
    EXPECT_EQ(ToInt(std::numeric_limits<double>::quiet_NaN()), 0);
    // The first letter lands in the highest byte: P is 0x50.
    EXPECT_EQ("PATH"_4cc, 0x50415448u);
}

TEST(Text, NarrowTextComesBackAsItWas) {
    const struct {
        const wchar_t* text;
        const char* bytes;
    } cases[] = {
        {L"café €", "caf\xE9 \x80"},
        {L"é漢", "é漢"}, // more than the code page holds
        {L"Ã©", "Ã©"},   // its bytes in the code page would be taken for "é"
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ToNarrowText(c.text), c.bytes);
        EXPECT_EQ(FromNarrowText(c.bytes), c.text);
    }
}
