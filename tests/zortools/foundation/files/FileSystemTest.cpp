#include "zortools/foundation/files/FileSystem.h"

#include "platform/core/Prompt.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/files/FileStamp.h"
#include "zortools/foundation/files/Shortcut.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <csignal>
#include <gtest/gtest.h>
#include <set>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

TEST(FileSystem, FindsFilesByNamesFromElsewhere) {
    const TemporaryFolder folder;
    folder.Write("Maps/Wood.PNG", "");
    folder.Write("Maps/wood2.png", "");
    folder.Write("back\\slash.png", "");
    folder.Write("\xC9T\xC9.png", ""); // as an old archive left it: no valid UTF-8
    folder.Write("Ма́ска/Текстура.jpg", "");
    const struct {
        const wchar_t* name;
        const char* found;
    } cases[] = {
        {L"maps/wood.png", "Maps/Wood.PNG"},
        {L"C:\\Work\\Maps\\WOOD.png", ""},
        {L"C:maps\\WOOD.png", "Maps/Wood.PNG"},
        {L"\\\\server\\share\\BACK\\slash.png", ""},
        {L"D:\\textures\\back\\slash.png", ""},
        {L"back\\slash.png", "back\\slash.png"},
        {L"D:\\textures\\été.png", "\xC9T\xC9.png"},
        {L"/home/ann/été.png", "\xC9T\xC9.png"},
        {L"МА́СКА\\текстура.JPG", "Ма́ска/Текстура.jpg"},
        {L"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(fileFindNamed(folder.File(""), c.name), *c.found ? folder.File(c.found) : CString())
            << ToUtf8(c.name);
    EXPECT_EQ(fileFindNamed(folder.File("Maps"), L"C:\\Work\\Maps\\WOOD.png"), folder.File("Maps/Wood.PNG"));
    EXPECT_EQ(fileFindNamed(L"/", folder.File("Maps/wood2.png")), folder.File("Maps/wood2.png"));
    for (const char* name : {"Maps/A.png", "Maps/B.png"}) { // the folder is known by now
        const CString added = folder.Write(name, "");
        EXPECT_EQ(fileFindNamed(folder.File(""), CString(FromUtf8(name)).MakeLower()), added);
    }
    EXPECT_EQ(fileFindNamed(folder.File(""), L"/dev/zero"), L"") << "reading it would never end";
    const fs::path former = fs::current_path();
    fs::current_path(folder.Path() / "Maps");
    EXPECT_EQ(fileFindNamed(folder.File(""), L"A.png"), L"") << "which lies where the program was started";
    fs::current_path(former);
}

TEST(FileSystem, StampNoticesOtherWriters) {
    const TemporaryFolder folder;
    const CString path = folder.Write("a.c4d", "old");
    const CFileStamp stamp(path);
    EXPECT_FALSE(stamp.IsOutdated());
    folder.Write("b.c4d", "new");
    fs::last_write_time(folder.Path() / "b.c4d", fs::last_write_time(folder.Path() / "a.c4d"));
    fs::rename(folder.Path() / "b.c4d", folder.Path() / "a.c4d");
    EXPECT_TRUE(stamp.IsOutdated()) << "same size and time, another file";
    fs::remove(folder.Path() / "a.c4d");
    EXPECT_FALSE(stamp.IsOutdated()) << "nothing to lose";
}

TEST(FileSystem, MakesFoldersOrNone) {
    const TemporaryFolder folder;
    EXPECT_FALSE(fileCreateDirectory(folder.File("a/b/c/"), false));
    EXPECT_TRUE(fileCreateDirectory(folder.File("a/b/c/"), true));
    EXPECT_TRUE(fileDirectoryExists(folder.File("a/b/c")));
    EXPECT_FALSE(fileCreateDirectory(folder.File("x/y/" + std::string(300, 'z')), true));
    EXPECT_FALSE(fileExists(folder.File("x"))) << "what was made for the failed folder goes";
}

TEST(FileSystem, RemovesFoldersButNothingBehindLinks) {
    const TemporaryFolder folder;
    folder.Write("outside/precious", "");
    folder.Write("a/x.txt", "");
    folder.Write("a/b/y.TXT", "");
    folder.Write("a/b/io.prefs", "");
    fs::create_directory_symlink(folder.Path() / "outside", folder.Path() / "a/link");
    fs::create_directory_symlink(folder.Path() / "outside", folder.Path() / "link");

    EXPECT_FALSE(fileRemoveDirectory(folder.File("a"), true, false)) << "not empty";
    EXPECT_FALSE(fileRemoveDirectory(folder.File("link/"), true, true)) << "a link is no folder to remove";
    const CStringArray keep = {L".Prefs"};
    EXPECT_FALSE(fileRemoveDirectory(folder.File("a"), true, true, &keep));
    EXPECT_TRUE(fileExists(folder.File("a/b/io.prefs")));
    EXPECT_FALSE(fileExists(folder.File("a/b/y.TXT")));
    EXPECT_FALSE(fileExists(folder.File("a/link")));
    EXPECT_TRUE(fileRemoveDirectory(folder.File("a/"), true, true));
    EXPECT_FALSE(fileExists(folder.File("a")));
    EXPECT_TRUE(fileExists(folder.File("outside/precious")));
}

TEST(FileSystem, GivesFreeNames) {
    const TemporaryFolder folder;
    folder.Write("x.txt", "");
    folder.Write("x1.txt", "");
    fs::create_symlink("elsewhere", folder.Path() / "x2.txt"); // which would be written through it
    EXPECT_EQ(fileCreateUniqueName(folder.File("x.txt")), folder.File("x3.txt"));
    EXPECT_EQ(fileCreateUniqueName(folder.File("x.txt"), true), folder.File("x (1).txt"));
    EXPECT_EQ(fileCreateUniqueName(folder.File("y.txt")), folder.File("y.txt"));

    const CString work = fileCreateTmpFolder(L"unpacked", true), work1 = fileCreateTmpFolder(L"unpacked", true);
    EXPECT_TRUE(work.Str().ends_with(L"/unpacked/"));
    EXPECT_TRUE(work1.Str().ends_with(L"/unpacked1/"));
    EXPECT_TRUE(fileDirectoryExists(work1));
    EXPECT_TRUE(fileCreateTmpFolder(L"below/mesh/", true).Str().ends_with(L"/mesh/"));
    const fs::path home = fs::path(ToUtf8(work)).parent_path().parent_path();
    EXPECT_EQ(fs::status(home).permissions(), fs::perms::owner_all) << "no one else may enter";
    EXPECT_EQ(fs::path(ToUtf8(fileCreateTmpName(L"/some/where/a.png"))), home / "a.png");

    const auto endChild = [] {
        fileRemoveTmpFolder();
        std::_Exit(0);
    };
    EXPECT_EXIT(endChild(), testing::ExitedWithCode(0), "");
    EXPECT_TRUE(fs::exists(home)) << "it is still this process's";
}

TEST(FileSystem, TemporaryFilesGoWithTheirProcess) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a new process, which has no temporary folder yet
    const TemporaryFolder folder;
    setenv("TMPDIR", folder.Path().c_str(), 1);
    const auto endBy = [&](int signal) {
        const fs::path temporary = folder.Path().parent_path(); // this process's folder, not the new one's own
        setenv("TMPDIR", temporary.c_str(), 1);
        const fs::path others = temporary / "ombrevax-tmp-others";
        fs::create_directory(others);
        if (::chown(others.c_str(), 1, 1) != 0) fs::remove(others); // only root can give it away
        std::ofstream(ToUtf8(fileCreateTmpFolder(L"unpacked", true) + L"wood.png")) << "a picture";
        if (signal) std::raise(signal);
        std::exit(0);
    };
    EXPECT_EXIT(endBy(SIGKILL), testing::KilledBySignal(SIGKILL), "");
    EXPECT_EXIT(endBy(0), testing::ExitedWithCode(0), "") << "takes along what the killed one has left";
    GTEST_FLAG_SET(death_test_style, "fast");
    setenv("TMPDIR", folder.Path().parent_path().c_str(), 1);
    EXPECT_EQ(fs::remove(folder.Path() / "ombrevax-tmp-others"), ::geteuid() == 0) << "another user's folder stays";
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder.Path()))
        EXPECT_FALSE(entry.path().filename().native().starts_with("ombrevax-")) << entry;
}

TEST(FileSystem, GivesEachThreadItsOwnTemporaryFolder) {
    std::vector<CString> folders(200);
    std::vector<std::thread> threads;
    for (size_t first = 0; first < 4; first++)
        threads.emplace_back([&, first] {
            for (size_t i = first; i < folders.size(); i += 4) folders[i] = fileCreateTmpFolder(L"shared", true);
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(std::set<CString>(folders.begin(), folders.end()).size(), folders.size());
}

TEST(FileSystem, TellsWhatFilesAre) {
    const TemporaryFolder folder;
    const CString path = folder.Write("undecodable \xFF name", "12345");
    EXPECT_EQ(fileFindFiles(folder.File(""), L"*NAME"), CStringArray{path});
    EXPECT_EQ(fileGetSize(path), 5u);
    EXPECT_EQ(fileGetSize(folder.File("missing")), ~uint64_t(0));
    const CTime date(2003, 9, 1, 10, 0, 0);
    CTime read;
    EXPECT_TRUE(fileSetLastWriteDate(path, date));
    EXPECT_TRUE(fileGetLastWriteDate(path, read));
    EXPECT_EQ(read, date);
    EXPECT_TRUE(fileGetCreationDate(path, read));
    EXPECT_FALSE(fileGetLastWriteDate(folder.File("missing"), read));
    EXPECT_TRUE(fileCheckAccess(path, ACCESS_READ | ACCESS_WRITE));
    EXPECT_TRUE(fileCheckAccess(folder.File("new"), ACCESS_CREATE));
    EXPECT_FALSE(fileExists(folder.File("new")));
    EXPECT_FALSE(fileCheckAccess(folder.File("new"), ACCESS_READ));
    EXPECT_FALSE(fileCheckAccess(folder.File("missing/new"), ACCESS_CREATE));
    EXPECT_FALSE(fileIsExecutable(path));
}

TEST(FileSystem, ReplacesNothingUnasked) {
    SetSilentThread(true);
    EXPECT_FALSE(fileAskForReplace(L"x"));
    SetSilentThread(false);
    const PromptHook former = SetPromptHook([](const Prompt&) { return IDYES; });
    EXPECT_TRUE(fileAskForReplace(L"x"));
    SetPromptHook(former);
}

TEST(ThreadMarks, EndWithTheirThread) {
    unsigned long first = 0, second = 0;
    bool wasMarked = false;
    std::thread([&] {
        first = GetCurrentThreadId();
        SetCancelThread(true);
        wasMarked = ShouldCancelThread();
    }).join();
    EXPECT_TRUE(wasMarked);
    EXPECT_FALSE(ShouldCancelThread(first));
    std::thread([&] { second = GetCurrentThreadId(); }).join();
    EXPECT_NE(first, second);
    SetCancelThread(true, GetCurrentThreadId());
    EXPECT_TRUE(ShouldCancelThread());
    SetCancelThread(false);
    EXPECT_FALSE(ShouldCancelThread());
}

TEST(Shortcut, StandsForAFileOrAProgram) {
    const TemporaryFolder folder;
    const CString model = folder.Write("a \"b\" \\ %41 $é\xFF.obj", "");
    const CString program = folder.Write("do `it` \"now\" \\", "");
    fs::permissions(ToUtf8(program), fs::perms::owner_all);
    CShortcut shortcut;
    ASSERT_TRUE(CShortcut::CreateShortcut(folder.File("model.desktop"), model));
    ASSERT_TRUE(shortcut.Init(folder.File("model.desktop")));
    EXPECT_EQ(shortcut.GetLinkPath(), model);
    ASSERT_TRUE(CShortcut::CreateShortcut(folder.File("do.desktop"), program, L"--x \"a b\" \\", L"/tmp",
                                          L"What\nit does", 0x0241));
    ASSERT_TRUE(shortcut.Init(folder.File("do.desktop")));
    EXPECT_EQ(shortcut.GetLinkPath(), program);
    EXPECT_EQ(shortcut.GetLinkArguments(), L"--x \"a b\" \\");
    EXPECT_EQ(shortcut.GetLinkWorkingDirectory(), L"/tmp");
    EXPECT_EQ(CShortcut::GetLinkHotKeyString(shortcut.GetLinkHotKey()), L"Ctrl+A");
    EXPECT_EQ(shortcut.GetLinkDescription(), L"What\nit does");

    folder.Write("browser.desktop", "[Desktop Entry]\nExec=browser %u\n");
    EXPECT_FALSE(shortcut.Init(folder.File("browser.desktop"))) << "names no file";
    fs::remove(ToUtf8(model));
    CShortcutsArray shortcuts;
    EXPECT_EQ(shortcuts.ReadShortcuts(folder.File(""), false), 2);
    shortcuts.RemoveAll();
    EXPECT_EQ(shortcuts.ReadShortcuts(folder.File(""), true), 1);
    EXPECT_FALSE(fileExists(folder.File("model.desktop")));
    EXPECT_TRUE(fileExists(folder.File("browser.desktop")));
}

}
