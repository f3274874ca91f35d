/*
 * Checks the error messages, stored options and numbered file sequences of CFileIo. The fixture
 * moves the preferences into a temporary folder and answers each prompt with OK, keeping its text
 * so that a test can compare what the user would have seen.
 */
#include "zortools/foundation/io/FileIo.h"

#include "platform/core/Prompt.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class FileIo : public testing::Test {
protected:
    // Both settings outlive the object, and the hook holds this, so the destructor has to take
    // them back.
    FileIo() {
        SetUserPreferencesPath(m_folder.File("preferences"));
        SetPromptHook([this](const Prompt& prompt) {
            m_shown.push_back(prompt.text);
            return IDOK;
        });
    }
    ~FileIo() override {
        SetPromptHook({});
        SetUserPreferencesPath({});
    }
    TemporaryFolder m_folder;
    std::vector<CString> m_shown;
};

}

TEST_F(FileIo, SaysWhatHappenedInTheUsersWords) {
    // The message names the file without its folder, and an unknown code such as 77 shares the
    // text of IO_EXCEPTION.
    const struct {
        int code;
        const wchar_t* text;
    } cases[] = {
        {IO_SUCCESS, L"File successfully loaded"},
        {IO_CANNOT_OPEN, L"Can't open the file b.obj.\nFile might be already opened in another process?"},
        {IO_DISK_FULL, L"Disk full"},
        {IO_EXCEPTION, L"An unknown error occurs during file access"},
        {77, L"An unknown error occurs during file access"},
    };
    for (const auto& c : cases) EXPECT_EQ(CFileIo::GetIoErrorTxtFromCode(true, c.code, L"/a/b.obj"), c.text);
    EXPECT_EQ(CFileIo::GetIoErrorTxtFromCode(false, IO_SUCCESS, L""), L"File successfully saved");
}

TEST_F(FileIo, ReportsFailuresOnce) {
    CFileIo io(CFileNameSpec(L"a.obj", 0), FILE_PARSER_LOADING);
    CIoOptions log(true);
    io.ReportIoError(&log, 6);
    EXPECT_THAT(m_shown, IsEmpty()) << "nothing has failed";

    io.SetIoError(IO_BAD_FORMAT, &log);
    log.AddLogInfo(IoLogInfo::information, L"3 points");
    log.AddLogInfo(IoLogInfo::warning, L"no faces");
    io.ReportIoError(&log, IoLogInfo::warning | IoLogInfo::error);
    io.SetIoError(L"line 3 is odd");
    io.ReportIoError(&log, 6);
    // The two reports before this show the current error. With the flag the text comes from the
    // log instead: the code was logged, the custom text was not, and "3 points" is filtered out as
    // information.
    io.SetFlag(FILE_PARSER_SHOW_LOG, true);
    io.ReportIoError(&log, 6);
    EXPECT_THAT(m_shown, ElementsAre(L"Bad file format", L"line 3 is odd", L"Bad file format\nno faces\n"));
    EXPECT_EQ(io.GetIoError(), IO_CUSTOM_TEXT);

    m_shown.clear();
    io.SetSilentMode(true);
    io.ReportIoError(&log, 6);
    // Silent mode suppresses the prompt but still records the text.
    io.ReportIoError(L"hush");
    EXPECT_THAT(m_shown, IsEmpty());
    EXPECT_EQ(io.GetIoErrorTxt(), L"hush");
}

TEST_F(FileIo, KeepsOptionsForEachFormatAndDirection) {
    CFileIo io(CFileNameSpec(L"a.obj", 0), 0);
    CCustomData options;
    options.SetInt("FLAG"_4cc, 5);
    EXPECT_TRUE(io.SaveIoParameters(true, options, "WAVF"_4cc));

    CCustomData loaded;
    int32_t flag;
    // Options saved for one direction are not found for the other.
    EXPECT_FALSE(io.LoadIoParameters(false, loaded, "WAVF"_4cc));
    EXPECT_TRUE(io.LoadIoParameters(true, loaded, "WAVF"_4cc));
    EXPECT_TRUE(loaded.GetInt("FLAG"_4cc, flag));
    EXPECT_EQ(flag, 5);

    // With this flag loading succeeds but leaves the saved options out, so the record emptied here
    // stays empty.
    io.SetFlag(FILE_PARSER_DEFAULT_OPTIONS, true);
    loaded.RemoveAll();
    EXPECT_TRUE(io.LoadIoParameters(true, loaded, "WAVF"_4cc));
    EXPECT_FALSE(loaded.HasData());
}

TEST_F(FileIo, FindsNumberedSequences) {
    for (const char* name : {"img10.png", "img9.PNG", "img007.png", "img7.jpg", "imgs7.png", "other.png"})
        m_folder.Write(name, "");
    CString found;
    // The star stands for digits compared by value, so 007 matches 7; "imgs7.png" has a letter
    // there and "img7.jpg" another extension.
    EXPECT_TRUE(CFileIo::FindMatchingFile(found, m_folder.File("img*.png"), 7));
    EXPECT_EQ(found, m_folder.File("img007.png"));
    EXPECT_FALSE(CFileIo::FindMatchingFile(found, m_folder.File("img*.png"), 8));
    // Without a star the number plays no part, and the file just has to exist.
    EXPECT_TRUE(CFileIo::FindMatchingFile(found, m_folder.File("other.png"), 8));
    EXPECT_FALSE(CFileIo::FindMatchingFile(found, m_folder.File("none.png"), 8));

    CStringArray files;
    const CFileIo io(CFileNameSpec(m_folder.File("img10.png"), 0), 0);
    EXPECT_TRUE(io.GetFileList(files, {}, true));
    // Sorted by number, where plain text order would put img10 before img9; the case of the
    // extension is ignored.
    EXPECT_THAT(files, ElementsAre(L"img007.png", L"img9.PNG", L"img10.png"));
    EXPECT_FALSE(io.GetFileList(
        files, [](const CString&) { return false; }, false));
}
