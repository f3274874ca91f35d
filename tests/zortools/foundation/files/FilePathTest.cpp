/*
 * Checks path handling in two layers: free functions that split, join, shorten, compare and match
 * paths as text, and CFileInfo, which builds on a path and a file class. Most cases stand in
 * tables and name files that need not exist. Only the last test touches the disk, as it asks what
 * a folder is and how relative paths resolve against the working directory.
 */
#include "zortools/foundation/files/FilePath.h"

#include "tests/TemporaryFolder.h"
#include "zortools/foundation/filetypes/FileInfo.h"

#include <gtest/gtest.h>

namespace {

TEST(FilePath, TakesPathsApart) {
    // The folder keeps its final slash, so folder and name together give the path again. The
    // extension starts at the last dot of the name, so dir.old has no say. Before .gz a further
    // ending can belong to it: a.b.WRL.gz has .WRL.gz, but a.tar.gz just .gz.
    const struct {
        const wchar_t *path, *folder, *name, *stem, *extension;
    } cases[] = {
        {L"/no/dir.old/file", L"/no/dir.old/", L"file", L"file", L""},
        {L"no/a.tar.gz", L"no/", L"a.tar.gz", L"a.tar", L".gz"},
        {L"no/a.b.WRL.gz", L"no/", L"a.b.WRL.gz", L"a.b", L".WRL.gz"},
        {L"a.obj", L"", L"a.obj", L"a", L".obj"},
        {L"/no/folder/", L"/no/folder/", L"", L"", L""},
        {L"/a", L"/", L"a", L"a", L""},
        {L"", L"", L"", L"", L""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(fileStripName(c.path), c.folder) << ToUtf8(c.path);
        EXPECT_EQ(fileStripPath(c.path), c.name) << ToUtf8(c.path);
        EXPECT_EQ(fileStripPathAndExtension(c.path), c.stem) << ToUtf8(c.path);
        EXPECT_EQ(fileGetExtension(c.path), c.extension) << ToUtf8(c.path);
        // Has to split each path exactly as the functions do.
        const CFileInfo info({c.path, 0});
        EXPECT_EQ(info.GetPath(), c.folder) << ToUtf8(c.path);
        EXPECT_EQ(info.GetName(), c.name) << ToUtf8(c.path);
        EXPECT_EQ(info.GetNameWithoutExt(), c.stem) << ToUtf8(c.path);
    }
    // The innermost folder is meant, dir and not no.
    EXPECT_EQ(fileTopDirectory(L"/no/dir/x"), L"dir");
    CString path = L"/no/dir/x";
    // Changes the path in place and skips the file's own folder: /no/dir/x becomes /no/ and then
    // the root, where the call fails and leaves the path alone.
    EXPECT_TRUE(fileGetParentDirectory(path));
    EXPECT_EQ(path, L"/no/");
    EXPECT_TRUE(fileGetParentDirectory(path));
    EXPECT_FALSE(fileGetParentDirectory(path));
    EXPECT_EQ(path, L"/");
}

TEST(FilePath, JoinsAndShortensPaths) {
    EXPECT_EQ(fileMakeAbsolutePath(L"/no/a/b", L"../c/./x.obj"), L"/no/a/c/x.obj");
    EXPECT_EQ(fileMakeAbsolutePath(L"/no/a/b", L"/x.obj"), L"/x.obj");
    // The result starts with ./ unless the third argument is true.
    EXPECT_EQ(fileMakeRelativePath(L"/no/a", L"/no/a/b/x.obj"), L"./b/x.obj");
    EXPECT_EQ(fileMakeRelativePath(L"/no/a", L"/no/a/b/x.obj", true), L"b/x.obj");
    EXPECT_EQ(fileMakeRelativePath(L"/no/a/", L"/no/a/x.obj", false, true), L"x.obj");
    // Whole folder names are compared: ab begins with a but does not lie in it, so the path stays
    // absolute.
    EXPECT_EQ(fileMakeRelativePath(L"/no/a", L"/no/ab/x.obj"), L"/no/ab/x.obj");
    EXPECT_EQ(fileMakeRelativePath(L"", L"/no/a/x.obj"), L"/no/a/x.obj");
    EXPECT_EQ(fileMakeRelativePath(L"", L"a/x.obj"), L"./a/x.obj");
    // Folders give way before the name: 28 characters shrink to 19. A path of exactly 16 fits into
    // 16, and at 10 even the name is cut.
    EXPECT_EQ(fileCompactPath(L"/home/user/models/statue.obj", 20), L"/home.../statue.obj");
    EXPECT_EQ(fileCompactPath(L"/home/statue.obj", 16), L"/home/statue.obj");
    EXPECT_EQ(fileCompactPath(L"/home/a-long-statue.obj", 10), L".../a-lon");
    // The limit covers name and extension but not the folder: 12 leaves eight characters and .obj.
    EXPECT_EQ(fileCutName(L"/no/0123456789abcdefghij.obj", 12), L"/no/01234567.obj");
    EXPECT_EQ(fileCutName(L"/no/0123456789abcdefghij.obj", 16), L"/no/0123456789ab.obj");
    EXPECT_EQ(fileCompareDirectory(L"/no/a", L"/no/a/"), DIR_SAME);
    // The answer describes the first folder in relation to the second; swapped, the two give
    // DIR_IS_INSIDE.
    EXPECT_EQ(fileCompareDirectory(L"/no/a", L"/no/a/b"), DIR_CONTAINS);
    EXPECT_EQ(fileCompareDirectory(L"/no/ab", L"/no/a"), DIR_DIFFERENT);
    EXPECT_EQ(fileCompareDirectory(L"/no/a/b", L"/no/a"), DIR_IS_INSIDE);
}

TEST(FilePath, MatchesWildcards) {
    // A pattern has to cover the whole name, so *iss fails on mississippi. A star may stand for
    // nothing, a question mark needs one character.
    const struct {
        const wchar_t *name, *pattern;
        bool matches;
    } cases[] = {
        {L"abc.TXT", L"*.txt", true},
        {L"abc.txt", L"*.tx", false},
        {L"abc", L"a?c", true},
        {L"abc", L"a?", false},
        {L"", L"", true},
        {L"", L"**", true},
        {L"", L"?", false},
        {L"aXbXc", L"*X*X*", true},
        {L"mississippi", L"*iss*ppi", true},
        {L"mississippi", L"*iss", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(fileMatchWilcards(c.name, c.pattern), c.matches) << ToUtf8(c.name) << ' ' << ToUtf8(c.pattern);
    // True makes case count, which the table above ignores.
    EXPECT_FALSE(fileMatchWilcards(L"abc.TXT", L"*.txt", true));
    // Without a b in the name the match must fail, and the eight letters between the stars could
    // be placed in a vast number of ways before that.
    const std::wstring many(5000, L'a');
    EXPECT_FALSE(fileMatchWilcards(many, L"*a*a*a*a*a*a*a*a*b")) << "must not try every way to share the letters";
}

TEST(FilePath, ChecksNamesThatUsersType) {
    // A slash is refused in a file name and accepted in a path, which must be absolute unless
    // NAME_MAY_BE_RELATIVE is given. Colons, spaces and quotes are valid.
    const struct {
        const wchar_t* name;
        unsigned rules;
        bool valid;
    } cases[] = {
        {L"", NAME_IS_FILE, false},        {L"", NAME_IS_FILE | NAME_MAY_BE_EMPTY, true},
        {L"a: \"b\"", NAME_IS_FILE, true}, {L"a/b", NAME_IS_FILE, false},
        {L"a/b", NAME_IS_PATH, false},     {L"a/b", NAME_IS_PATH | NAME_MAY_BE_RELATIVE, true},
        {L"/a/b", NAME_IS_PATH, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(fileIsValidFileName(c.name, c.rules | NAME_CHECK_IS_SILENT), c.valid)
            << ToUtf8(c.name) << ' ' << c.rules;
}

TEST(FileInfo, FindsTheNumberOfAFrame) {
    // The last run of digits before the extension counts: a1b22 gives 22, and the 3 of .3ds is
    // ignored. A star replaces the run in the sequence, the digits keep their zeros, and the value
    // is decimal in spite of them.
    const struct {
        const wchar_t* name;
        int value;
        const wchar_t *sequence, *digits;
    } cases[] = {
        {L"frame0012_final.png", 12, L"frame*_final", L"0012"},
        {L"0042", 42, L"*", L"0042"},
        {L"a1b22.obj", 22, L"a1b*", L"22"},
        {L"none.3ds", -1, L"none", L""},
    };
    for (const auto& c : cases) {
        CString sequence, digits;
        EXPECT_EQ(CFileInfo({c.name, 0}).GetDigitInfo(sequence, digits, true), c.value) << ToUtf8(c.name);
        EXPECT_EQ(sequence, c.sequence);
        EXPECT_EQ(digits, c.digits);
    }
}

TEST(FileInfo, FollowsTheDiskAndTheRegistry) {
    const TemporaryFolder folder;
    folder.Write("sub/a.wmv", "");
    CFileInfo directory({folder.File("sub"), 0});
    EXPECT_TRUE(directory.IsDirectory());
    // A path that is a folder on disk gains the final slash.
    EXPECT_EQ(directory.GetCompleteName(), folder.File("sub/"));
    EXPECT_EQ(directory.GetClass(), CFileInfo::kDirectoryClass);

    // The working directory belongs to the whole process, so it is set back below.
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    const CFileInfo relative({L"sub/a.wmv", 0});
    // Asks for the current path again, as its text can differ from folder.Path() when a symbolic
    // link leads there.
    EXPECT_EQ(relative.GetPath(), FromUtf8((std::filesystem::current_path() / "sub/").native()));
    EXPECT_EQ(CFileInfo({L"sub/a.wmv", 0}, FILEINFO_RELATIVE).GetPath(), L"sub/");
    EXPECT_TRUE(relative.IsSameFile(folder.File("sub/a.wmv")));
    EXPECT_TRUE(fileIsSameDir(L"sub/a.wmv", folder.File("sub/other")));
    EXPECT_FALSE(relative.IsSameFile(folder.File("sub/A.wmv")));
    std::filesystem::current_path(former);

    // Class 0 leaves the choice to the registered types. Two of them know .wmv, so MPG4 comes
    // first, WMV is the next try, and then none is left.
    CFileInfo film({L"a.wmv", 0});
    EXPECT_EQ(film.GetClass(), "MPG4"_4cc);
    ASSERT_TRUE(film.CanTryAnotherParser());
    film.TryNextParser();
    EXPECT_EQ(film.GetClass(), "WMV "_4cc);
    EXPECT_FALSE(film.CanTryAnotherParser());
    EXPECT_FALSE(CFileInfo({L"a.wmv", "WMV "_4cc}).CanTryAnotherParser()) << "the caller has chosen";
}

}
