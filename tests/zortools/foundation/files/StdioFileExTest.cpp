#include "zortools/foundation/files/StdioFileEx.h"

#include "platform/core/Array.h"
#include "tests/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

CStringArray ReadLines(CStdioFileEx& file) {
    CStringArray lines;
    for (CString line; file.ReadString(line);) lines.Add(line);
    return lines;
}

CStringArray ReadLines(const CString& path) {
    CStdioFileEx file(path, CFile::modeRead | CStdioFileEx::typeText);
    return ReadLines(file);
}

TEST(StdioFileEx, ReadsEveryKindOfText) {
    using namespace std::string_literals;
    const CStringArray lines = {L"é", L"", L"x\u20AC"};
    const struct {
        const char* name;
        std::string bytes;
    } cases[] = {
        {"UTF-8", "é\n\nx€\n"},
        {"UTF-8 with mark, no last line end", "\xEF\xBB\xBFé\r\n\r\nx€"},
        {"Windows-1252", "\xE9\r\n\r\nx\x80\r\n"},
        {"UTF-16 little-endian", "\xFF\xFE\xE9\0\r\0\n\0\n\0x\0\xAC\x20"s},
        {"UTF-16 big-endian", "\xFE\xFF\0\xE9\0\n\0\n\0x\x20\xAC"s},
    };
    const TemporaryFolder folder;
    for (const auto& c : cases) {
        const CString path = folder.Write("text", c.bytes);
        EXPECT_EQ(ReadLines(path), lines) << c.name;
        CStdioFileEx file(path, CFile::modeRead | CStdioFileEx::typeText);
        file.SkipLines(2, true);
        EXPECT_EQ(file.Decode(file.ReadAll()).Left(2), lines[2]) << c.name;
        file.SkipLines(0, false);
        EXPECT_EQ(ReadLines(file), lines) << c.name << ", from the start again";
    }
    EXPECT_TRUE(CStdioFileEx::IsFileUnicode(folder.Write("text", "\xFF\xFE")));
    EXPECT_FALSE(CStdioFileEx::IsFileUnicode(folder.Write("text", "\xFF")));
    EXPECT_FALSE(CStdioFileEx::IsFileUnicode(folder.File("missing")));
}

TEST(StdioFileEx, LinesMayBeLongerThanItsBuffer) {
    std::string text;
    for (const size_t length : {0, 100, 262143, 262144, 1000000, 3})
        text += std::string(length, 'a' + length % 7) + '\n';
    const TemporaryFolder folder;
    std::string joined;
    for (const CString& line : ReadLines(folder.Write("text", text))) joined += ToUtf8(line) + '\n';
    EXPECT_TRUE(joined == text);
}

TEST(StdioFileEx, WritesWhatItReads) {
    const TemporaryFolder folder;
    const CString path = folder.File("text");
    const auto write = [&](uint32_t flags, unsigned codePage) {
        CStdioFileEx file(path, CFile::modeCreate | CFile::modeWrite | flags);
        file.SetCodePage(codePage);
        file.WriteString(L"é\n");
        file.WriteString(L"\u0416\n");
        file.Close();
        return folder.Read("text");
    };
    EXPECT_EQ(write(0, 0), "é\nЖ\n");
    EXPECT_EQ(write(0, CStdioFileEx::kWindows1252), "\xE9\n#\n");
    EXPECT_EQ(write(CStdioFileEx::writeUtf16, 0), std::string("\xFF\xFE\xE9\0\n\0\x16\x04\n\0", 10));
    EXPECT_EQ(ReadLines(path), (CStringArray{L"é", L"\u0416"}));
}

TEST(StdioFileEx, ReadsAndWritesAnywhere) {
    // The same steps on a plain string say what the file must hold; positions lie around the buffer's edges.
    const TemporaryFolder folder;
    std::string expected;
    CStdioFileEx file(folder.File("data"), CFile::modeCreate | CFile::modeReadWrite);
    uint32_t random = 1;
    const auto next = [&](uint32_t limit) { return (random = random * 1664525 + 1013904223) / 2 % limit; };
    for (int step = 0; step < 300; step++) {
        const size_t at = next(static_cast<uint32_t>(expected.size()) + 1), count = next(4) ? next(5000) : next(600000);
        file.Seek(static_cast<int64_t>(at), CFile::begin);
        std::string part(count, static_cast<char>(step));
        if (next(2)) {
            file.Write(part.data(), count);
            if (expected.size() < at + count) expected.resize(at + count);
            expected.replace(at, count, part);
        } else {
            part.resize(file.Read(part.data(), count));
            ASSERT_TRUE(part == expected.substr(at, count)) << step;
        }
        ASSERT_EQ(file.GetLength(), expected.size()) << step;
    }
    EXPECT_FALSE(std::filesystem::exists(folder.Path() / "data")) << "nothing is in place before the file is whole";
    file.Close();
    EXPECT_TRUE(folder.Read("data") == expected);
}

TEST(StdioFileEx, ScansFields) {
    const TemporaryFolder folder;
    CStdioFileEx file(folder.Write("text", "v 1.5 -2,x\n  name 7"), CFile::modeRead);
    float x = 0;
    int32_t y = 0;
    CString word;
    EXPECT_EQ(file.FScanfS("v %f %d,x", x, y), 2);
    EXPECT_EQ(x, 1.5f);
    EXPECT_EQ(y, -2);
    EXPECT_EQ(file.FScanfS("%s %d %d", word, y, x), 2);
    EXPECT_EQ(word, L"name");
    EXPECT_EQ(y, 7);
    EXPECT_EQ(file.FScanfS("%d", y), -1) << "at the end of the file";
    EXPECT_EQ(SScanFS(L"x", "%d", y), 0);
}

TEST(StdioFileEx, ScansNumbersAcrossItsBuffersEdge) {
    std::string numbers;
    for (int i = 0; i < 30000; i++) numbers += "-1.25e-05\n";
    const TemporaryFolder folder;
    for (size_t shift = 0; shift < 10; shift++) {
        CStdioFileEx file(folder.Write("text", std::string(shift, ' ') + numbers), CFile::modeRead);
        int count = 0;
        for (float x; file.FScanfS("%f", x) == 1; count++) ASSERT_EQ(x, -1.25e-05f) << shift;
        EXPECT_EQ(count, 30000) << shift;
    }
}

}

TEST(StdioFileEx, SpeaksOtherCodePages) {
    const TemporaryFolder folder;
    const struct {
        unsigned codePage;
        const wchar_t* text;
        const char* bytes;
        const wchar_t* readBack;
    } cases[] = {
        {1251, L"Да漢!", "\xC4\xE0#!", L"Да#!"},
        {932, L"漢a",
         "\x8A\xBF"
         "a",
         L"漢a"},
        {1258, L"da", "da", L"da"}, // holds each letter back for an accent
        {7, L"é", "é", L"é"},       // there is none of that number
    };
    for (const auto& c : cases) {
        CStdioFileEx file(folder.File("text"), CFile::modeCreate | CFile::modeWrite);
        file.SetCodePage(c.codePage);
        file.WriteString(c.text);
        file.Close();
        EXPECT_EQ(folder.Read("text"), c.bytes);
        ASSERT_TRUE(file.Open(folder.File("text"), CFile::modeRead | CStdioFileEx::typeText));
        EXPECT_EQ(ReadLines(file), CStringArray{c.readBack}) << c.codePage;
    }
}

TEST(StdioFileEx, AClosedFileThrows) {
    CStdioFileEx file;
    char byte = 0;
    EXPECT_THROW(file.Read(&byte, 1), CFileException);
    EXPECT_THROW(file.Write(&byte, 1), CFileException);
    EXPECT_THROW(file.GetLength(), CFileException);
}

TEST(StdioFileEx, ChangesALongFileAnywhere) {
    const TemporaryFolder folder;
    std::string expected(600'000, 'a'); // more than it keeps in memory
    CStdioFileEx file(folder.File("long"), CFile::modeCreate | CFile::modeReadWrite);
    file.Write(expected.data(), expected.size());
    for (const size_t place : {size_t(1), expected.size() - 1, size_t(300'000)}) { // as lengths that are known late
        file.Seek(int64_t(place), CFile::begin);
        file.Write("b", 1);
        expected[place] = 'b';
    }
    file.Close();
    EXPECT_TRUE(folder.Read("long") == expected);
}
