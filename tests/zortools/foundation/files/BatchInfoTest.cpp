/*
 * Checks where a batch run puts its results and how it describes this, along with remembered
 * folders, the search for a process and the registry-like settings. Most batch cases only compute
 * paths, which need not exist; a temporary folder serves where something is really created. The
 * destination kind decides what a relative entry is resolved against, and the kind of source
 * decides whether subfolders are kept.
 */
#include "zortools/foundation/files/BatchInfo.h"

#include "platform/core/TextTable.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/ProcessTools.h"
#include "zortools/foundation/application/RegUtil.h"
#include "zortools/foundation/files/CurrentDir.h"

#include <gtest/gtest.h>

namespace {

TEST(BatchInfo, FindsTheFolderOfEachResult) {
    SetTextLanguage(TextLanguage::English);
    BatchInfo batch;
    batch.m_srcFolder = L"/no/src/";
    // ONE_FOLDER resolves the entry against the source folder and repeats the file's subfolders
    // below it, so x/y/ follows Results/; a file from elsewhere goes into the folder itself.
    // SUB_FOLDER starts from the file's own folder, so ../Out beside /no/a/b/ is /no/a/Out/, and
    // an absolute entry gives way to Results.
    const struct {
        int destination;
        const wchar_t *entry, *file, *folder;
    } cases[] = {
        {BatchInfo::ONE_FOLDER, L"./Results", L"/no/src/x/y/f.obj", L"/no/src/Results/x/y/"},
        {BatchInfo::ONE_FOLDER, L"./Results", L"", L"/no/src/Results/"},
        {BatchInfo::ONE_FOLDER, L"/no/out", L"/no/src/x/f.obj", L"/no/out/x/"},
        {BatchInfo::ONE_FOLDER, L"/no/out", L"/elsewhere/f.obj", L"/no/out/"},
        {BatchInfo::SUB_FOLDER, L"../Out", L"/no/a/b/f.obj", L"/no/a/Out/"},
        {BatchInfo::SUB_FOLDER, L"/absolute", L"/no/a/f.obj", L"/no/a/Results/"},
        {BatchInfo::SOURCE_FOLDER, L"", L"/no/a/f.obj", L"/no/a/"},
    };
    for (const auto& c : cases) {
        batch.m_destination = c.destination;
        batch.m_dstFolder = c.entry;
        EXPECT_EQ(batch.GetDstFolder(c.file), c.folder) << ToUtf8(c.entry) << ' ' << ToUtf8(c.file);
    }
    EXPECT_EQ(BatchInfo().m_dstFolder, L"./Results");
}

TEST(BatchInfo, SaysWhereResultsGo) {
    SetTextLanguage(TextLanguage::English);
    BatchInfo batch;
    batch.m_srcFolder = L"/no/src/";
    EXPECT_EQ(batch.GetInformation(),
              L"Files are created in <b>/no/src/Results/</b> directory. Source directories tree is "
              L"recreated in this directory.");
    batch.m_source = BatchInfo::SELECTED_FILES;
    batch.m_destination = BatchInfo::SOURCE_FOLDER;
    // Two source folders leave no single one to name, so the message stays general; with one
    // common folder it gives the path.
    batch.SetSelFiles({L"/no/a/x.obj", L"/no/b/y.obj"});
    EXPECT_EQ(batch.GetInformation(), L"Files are created in the source files directories .");
    batch.SetSelFiles({L"/no/a/x.obj", L"/no/a/y.obj"});
    EXPECT_EQ(batch.GetInformation(), L"Files are created in <b>/no/a/</b> directory.");
    // The message holds markup, so angle brackets in a folder's name must be escaped to show as
    // text.
    batch.SetSelFiles({L"/no/<i>/x.obj"});
    EXPECT_EQ(batch.GetInformation(), L"Files are created in <b>/no/&lt;i&gt;/</b> directory.");
    batch.m_destination = BatchInfo::SUB_FOLDER;
    // A subfolder cannot be absolute, so the check refuses what GetDstFolder() would replace by
    // Results.
    batch.m_dstFolder = L"/absolute";
    EXPECT_FALSE(batch.CheckDstFolder(false));
    const TemporaryFolder folder;
    batch.m_dstFolder = L"out/low";
    // Creates both levels below the folder of the file, which itself does not exist.
    EXPECT_TRUE(batch.CreateDstFolder(folder.File("x.obj")));
    EXPECT_TRUE(std::filesystem::is_directory(folder.Path() / "out/low"));
}

TEST(CurrentDir, RemembersAFolderForEachRole) {
    CCurrentDir folders;
    // Returns the role's former folder, which is empty at first.
    EXPECT_EQ(folders.SetDirectory(L"/a/", DirectoryType(1)), L"");
    EXPECT_EQ(folders.SetDirectory(L"/b/", DirectoryType(1)), L"/a/");
    EXPECT_EQ(folders.GetDirectory(DirectoryType(1)), L"/b/");
    EXPECT_EQ(folders.GetDirectory(DirectoryType(2)), L"");
}

TEST(ProcessTools, FindsARunningProgram) {
    // Finds this test program itself, so folder, case and the .exe ending do not count.
    EXPECT_TRUE(IsProcessExists(L"/somewhere/TEST-zortools-foundation.exe"));
    EXPECT_FALSE(IsProcessExists(L"no-such-program"));
}

TEST(RegUtil, WorksInTheUsersSettings) {
    const TemporaryFolder folder;
    setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1); // before the first use in this process
    CRegUtil key;
    // With false a missing key is not created, so the same path fails here and succeeds with true.
    EXPECT_FALSE(key.SetPath(L"HKEY_CURRENT_USER\\Software\\Maker\\One", false));
    EXPECT_TRUE(key.SetPath(L"HKEY_CURRENT_USER\\Software\\Maker\\One", true));
    EXPECT_TRUE(key.WriteKeyInt(L"x", 7));
    EXPECT_TRUE(key.WriteSubKeyString(L"Sub", L"y", L"text"));
    // Written as y and found as Y: case does not matter in names of values.
    EXPECT_EQ(key.GetSubKeyString(L"Sub", L"Y"), L"text");
    EXPECT_EQ(key.GetKeyString(L"x"), L"") << "a number is no text";
    EXPECT_EQ(key.GetSubKeyInt(L"None", L"x", -1), -1);
    // Without a name nothing is deleted, even with true; One and its Sub are still there below.
    EXPECT_FALSE(key.DeleteKey({}, true));
    // Goes up to Maker and creates a sibling of One. The dot in front of Two is part of the name
    // and no step in the path.
    EXPECT_TRUE(key.SetRelPath(L"..\\.Two", true));
    EXPECT_TRUE(key.SetRelPath(L"..", false));
    EXPECT_EQ(key.GetSubKeyNames(), (CStringArray{L".Two", L"One"}));
    EXPECT_FALSE(key.DeleteKey(L"One", false)) << "Sub lies below";
    EXPECT_TRUE(key.DeleteKey(L"One", true));

    SetProfileName(L"Maker", L"Program");
    float zoom = 0;
    EXPECT_TRUE(WriteProfileFloat(L"view", L"zoom", 1.5f));
    EXPECT_TRUE(GetProfileFloat(L"view", L"zoom", zoom));
    EXPECT_EQ(zoom, 1.5f);
    // A missing number is reported by the result, while GetProfileInt() hands back the given
    // default.
    EXPECT_FALSE(GetProfileFloat(L"view", L"none", zoom));
    EXPECT_EQ(GetProfileInt(L"view", L"none", 3), 3);
}

}

TEST(BatchInfo, AnAlbumHasNoTreeAndPerhapsNoFolder) {
    BatchInfo batch;
    batch.SetAlbumFiles({L"/no/a/x.obj", L"/no/a/y.obj"}, L"/no/album/");
    EXPECT_FALSE(batch.CanRecurseFolder(true));
    // Results lie below the album's folder, and the subfolder low is not repeated.
    EXPECT_EQ(batch.GetDstFolder(L"/no/album/low/x.obj"), L"/no/album/Results/");
    batch.m_destination = BatchInfo::SOURCE_FOLDER;
    EXPECT_EQ(batch.GetDstFolder(), L"/no/a/");
    batch.SetAlbumFiles({L"/no/a/x.obj", L"/no/b/y.obj"}, L"/no/album/");
    // The files come from two folders now, so there is no common answer; asking for one file still
    // gives its folder.
    EXPECT_EQ(batch.GetDstFolder(), L"");
    EXPECT_EQ(batch.GetDstFolder(L"/no/b/y.obj"), L"/no/b/");
}
