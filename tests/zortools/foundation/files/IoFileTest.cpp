#include "zortools/foundation/files/IoFile.h"

#include "platform/core/Prompt.h"
#include "platform/core/TextTable.h"
#include "tests/TemporaryFolder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

TEST(IoFile, ReadsValuesOfEitherByteOrder) {
    const TemporaryFolder folder;
    const CString path = folder.Write("data", std::string("\x3F\x80\0\0\0\1\0\2\xFF", 9));
    {
        IoFile file;
        ASSERT_TRUE(file.OpenFile(path, true));
        float one = 0;
        uint16_t numbers[2] = {};
        EXPECT_TRUE(file.FileReverseRead(&one, sizeof one));
        EXPECT_EQ(one, 1.0f);
        EXPECT_TRUE(file.FileReverseRead(numbers, 2, sizeof numbers[0]));
        EXPECT_EQ(numbers[1], 2);
        EXPECT_EQ(file.GetBytes().size(), 1u);
        EXPECT_FALSE(file.FileRead(&one, sizeof one)) << "one byte left";
        file.FileSeek(-1, CFile::end);
        EXPECT_EQ(file.GetText(), "\xFF");
    }
    IoFile strict(IoFile::STRICT | IoFile::QUIET);
    ASSERT_TRUE(strict.OpenFile(path, true));
    char bytes[10];
    EXPECT_THROW(strict.FileRead(bytes, sizeof bytes), CFileException);
}

TEST(IoFile, WritesWholeFilesOnly) {
    const TemporaryFolder folder;
    const CString path = folder.Write("data", "old");
    const auto write = [&](IoFile& file) {
        ASSERT_TRUE(file.OpenFile(path, false));
        const uint16_t value = 0x4142;
        file.FileReverseWrite(&value, sizeof value);
        file.WriteUShort(value);
        file.FileSeek(1);
        file.WriteChar('x');
    };
    {
        IoFile dropped;
        write(dropped);
    }
    EXPECT_EQ(folder.Read("data"), "old");
    IoFile file;
    write(file);
    EXPECT_TRUE(file.CloseFile());
    EXPECT_EQ(folder.Read("data"), "AxBA");
}

TEST(IoFile, FullDiskKeepsTheOldFileAndIsReported) {
    const TemporaryFolder folder;
    const CString path = folder.Write("data", "old");
    SetTextLanguage(TextLanguage::English);
    CString told;
    const PromptHook former = SetPromptHook([&](const Prompt& prompt) {
        told = prompt.text;
        return IDOK;
    });
    CFileException reason(CFileException::none);
    {
        rlimit old{};
        getrlimit(RLIMIT_FSIZE, &old);
        const rlimit small{1000, old.rlim_max};
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        IoFile file(0u);
        EXPECT_TRUE(file.OpenFile(path, false));
        const std::string bytes(2000, 'x');
        file.FileWrite(bytes.data(), bytes.size());
        EXPECT_FALSE(file.CloseFile(&reason));
        setrlimit(RLIMIT_FSIZE, &old);
    }
    EXPECT_EQ(reason.m_cause, CFileException::diskFull);
    EXPECT_EQ(told, L"The disk is full: the file " + path + L" was not saved.");
    EXPECT_EQ(folder.Read("data"), "old");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1) << "no temporary file stays";

    IoFile full;
    ASSERT_TRUE(full.OpenFile(L"/dev/full", false));
    full.WriteFloat(1);
    EXPECT_FALSE(full.CloseFile(&reason));
    EXPECT_EQ(reason.m_cause, CFileException::diskFull);

    IoFile missing(0u);
    EXPECT_FALSE(missing.OpenFile(folder.File("missing"), true, &reason));
    EXPECT_EQ(reason.m_cause, CFileException::fileNotFound);
    EXPECT_EQ(told, L"The file " + folder.File("missing") + L" was not found.");
    SetPromptHook(former);
}

}

TEST(IoFile, DeletesWhatItHasOpen) {
    const TemporaryFolder folder;
    const CString path = folder.Write("data", "old");
    IoFile file;
    ASSERT_TRUE(file.OpenFile(path, false));
    file.WriteInt(1);
    file.Flush();
    file.CloseAndDeleteFile();
    EXPECT_EQ(folder.Read("data"), "old");
    ASSERT_TRUE(file.OpenFile(path, true));
    file.CloseAndDeleteFile();
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}
