/*
 * Checks how CZip builds, searches, extracts, changes and refuses archives. The fixture writes
 * archives whose entries hold their own names, so the text of an extracted file tells which entry
 * it came from. One CZip object is reused within a test, so it has to be closed before another
 * Open can take effect.
 */
#include "zortools/foundation/filetypes/Zip.h"

#include "platform/core/Exceptions.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/files/FileSystem.h"

#include <gtest/gtest.h>

namespace {

class ZipTest : public testing::Test {
protected:
    /// An archive of the entries named, each holding its own name.
    void MakeArchive(const std::vector<std::string>& names) {
        zip.Open(path, CZip::CREATE);
        // Sources get numbers as names because an entry name may hold slashes or "..". They must
        // exist until Close, which reads them.
        for (size_t i = 0; i < names.size(); i++)
            ASSERT_TRUE(
                zip.AddNewFile(folder.Write("source" + std::to_string(i), names[i]), FromUtf8(names[i]).c_str()));
        zip.Close();
    }

    TemporaryFolder folder;
    // Built from folder, which therefore has to be declared first.
    const CString path = folder.File("a.zip");
    CZip zip;
};

TEST_F(ZipTest, FindsAndExtractsEntries) {
    MakeArchive({"dir/Modèle.obj", "dir/sub\\wood.png", "model.obj", "empty/"});
    const CTime date(2017, 1, 1, 12, 0, 0);
    fileSetLastWriteDate(folder.File("source0"), date);
    zip.Open(path, CZip::OPEN);
    // Adding under a present name replaces the entry: the count stays 4 and index 0 has the new
    // date.
    ASSERT_TRUE(zip.AddNewFile(folder.File("source0"), L"dir/Modèle.obj", 0));
    zip.Close(true);
    zip.Open(path);
    zip.Open(L"/no/such/archive.zip"); // one is open
    EXPECT_EQ(zip.GetArchivePath(), path);
    EXPECT_TRUE(zip.IsReadOnly());
    EXPECT_EQ(zip.GetCount(), 4);
    EXPECT_EQ(zip.GetCount(true), 3);
    EXPECT_EQ(zip.FindFile(L"MODEL.OBJ"), 2);
    EXPECT_EQ(zip.FindFile(L"MODEL.OBJ", CZip::CASE_SENSITIVE), -1);
    // True compares the file name without its folders, and the backslash counts as a separator.
    EXPECT_EQ(zip.FindFile(L"wood.png", CZip::CASE_ANY, true), 1);
    CArray<int> found;
    // With false the pattern meets bare file names and fits both models; with true it meets whole
    // paths, and "dir/" does not begin with "mod".
    EXPECT_EQ(zip.FindMatchingFiles(found, L"mod*.obj", false), 2);
    EXPECT_EQ(zip.FindMatchingFiles(found, L"mod*.obj", true), 1);
    CZipHeader header;
    ASSERT_TRUE(zip.GetFileInfo(header, 0));
    EXPECT_EQ(header.GetTime(), date);
    // The name has 14 characters, but è takes two bytes in UTF-8.
    EXPECT_EQ(header.GetUncompressedSize(), 15u);
    EXPECT_FALSE(zip.GetFileInfo(header, 4));

    EXPECT_TRUE(zip.ExtractFile(0, folder.File("out"), true));
    EXPECT_TRUE(zip.ExtractFile(1, folder.File("out"), true));
    EXPECT_TRUE(zip.ExtractFile(1, folder.File("out"), false, L"oak.png"));
    EXPECT_TRUE(zip.ExtractFile(3, folder.File("out"), true));
    EXPECT_EQ(folder.Read("out/dir/Modèle.obj"), "dir/Modèle.obj");
    EXPECT_EQ(folder.Read("out/dir/sub/wood.png"), "dir/sub\\wood.png");
    EXPECT_EQ(folder.Read("out/oak.png"), "dir/sub\\wood.png");
    EXPECT_TRUE(fileDirectoryExists(folder.File("out/empty")));
    EXPECT_FALSE(zip.ExtractFile(9, folder.File("out"), true));
}

TEST_F(ZipTest, EntriesCannotLeaveTheFolder) {
    const std::vector<std::string> names = {"../up.txt",   "a/../../up2.txt", "/tmp/up3.txt",
                                            "..\\up4.txt", "C:\\up5.txt",     ".."};
    MakeArchive(names);
    zip.Open(path);
    // Roots and ".." parts are dropped, not resolved: "a/../../up2.txt" becomes "a/up2.txt". Of
    // the last name nothing is left, so it fails.
    for (int i = 0; i < 5; i++) EXPECT_TRUE(zip.ExtractFile(i, folder.File("out"), true)) << names[i];
    EXPECT_FALSE(zip.ExtractFile(5, folder.File("out"), true));
    EXPECT_TRUE(zip.ExtractFile(0, folder.File("out"), false, L"../../renamed.txt"));
    zip.Close();
    for (const char* inside : {"up.txt", "a/up2.txt", "tmp/up3.txt", "up4.txt", "C:/up5.txt", "renamed.txt"})
        EXPECT_TRUE(fileExists(folder.File(std::string("out/") + inside))) << inside;
    // Six sources, the archive and "out" make 8; an entry that got out into this folder would add
    // to that.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), int(names.size()) + 2);
}

TEST_F(ZipTest, RenamesAndDeletes) {
    MakeArchive({"a/x", "a/y", "b/z"});
    zip.Open(path, CZip::OPEN);
    CStringArray from = {L"a/x", L"a/y", L"b/z", L"missing"}, to = {L"b/x", L"a/new", L"b/z", L"other"};
    // The lists shrink to the pairs renamed: a/x would change its folder, b/z keeps its name and
    // "missing" is not in the archive.
    EXPECT_TRUE(zip.RenameFiles(from, to));
    EXPECT_EQ(from, CStringArray{L"a/y"});
    EXPECT_EQ(to, CStringArray{L"a/new"});
    zip.DeleteFiles({L"a/x", L"b/z", L"missing"});
    EXPECT_EQ(zip.GetCount(), 1);
    EXPECT_EQ(zip.FindFile(L"a/new"), 0);
    zip.Close();
    EXPECT_TRUE(zip.IsClosed());
}

TEST_F(ZipTest, FailuresAreTold) {
    EXPECT_THROW(zip.Open(path), CFileException);
    folder.Write("a.zip", "PK\x03\x04 no archive");
    EXPECT_THROW(zip.Open(path), CFileException);
    EXPECT_TRUE(zip.IsClosed());
    std::filesystem::remove(folder.Path() / "a.zip");
    MakeArchive({"x"});
    std::string bytes = folder.Read("a.zip");
    // The local header takes 30 bytes and the name one, so the data starts at offset 31, and the
    // checksum must fail.
    bytes[31] ^= 0x40; // in the entry's data
    folder.Write("a.zip", bytes);
    zip.Open(path);
    EXPECT_FALSE(zip.ExtractFile(0, folder.File("out"), true));
    EXPECT_FALSE(fileExists(folder.File("out/x")));
    zip.Close();
    zip.Open(path, CZip::OPEN);
    EXPECT_FALSE(zip.AddNewFile(folder.File("missing"), L"y"));
    EXPECT_TRUE(zip.AddNewFile(folder.Write("gone", ""), L"y"));
    std::filesystem::remove(folder.Path() / "gone");
    // Close finds the accepted source gone, and the old archive has to survive unchanged.
    EXPECT_THROW(zip.Close(), CFileException);
    EXPECT_EQ(folder.Read("a.zip"), bytes);
}

TEST(Zip, SplitsPathsThroughArchives) {
    const struct {
        const wchar_t *path, *archive, *inner;
    } cases[] = {
        {L"/a/b.ZIP/x/y.3ds", L"/a/b.ZIP", L"x/y.3ds"},
        {L"/a/b.zip", L"/a/b.zip", L""},
        {L"/a/b.zipper", nullptr, nullptr},
        {L"/a.zipped/b.zip/c", L"/a.zipped/b.zip", L"c"},
        {L"/a/b.obj", nullptr, nullptr},
    };
    for (const auto& c : cases) {
        CString path = c.path, inner;
        // path is input and output: it is cut after the name ending in .zip, in any case, and
        // inner gets the rest.
        ASSERT_EQ(CZip::ExtractDirInfo(path, inner, false), c.archive != nullptr) << ToUtf8(c.path);
        if (!c.archive) continue;
        EXPECT_EQ(path, c.archive);
        EXPECT_EQ(inner, c.inner);
    }
}

}
