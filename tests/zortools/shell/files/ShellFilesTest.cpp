/*
 * Exercises copying, moving, renaming and deleting, the context menu, type and thumbnail lookup,
 * and the jump list on real files in a temporary folder. A test builds a small tree, calls an
 * operation and reads the disk back with List and Read. Questions and messages to the user gather
 * in asked, while answer or a prompt hook settles them. Troubles that a healthy disk doesn't show
 * are forced: a replaced fsync, a limit on file size, and a second volume under /dev/shm where a
 * move can't be a mere rename.
 */
#include "platform/ui/QtText.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/shell/ShellTest.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/shell/files/CustomJumpList.h"
#include "zortools/shell/files/ShellContextMenu.h"
#include "zortools/shell/files/ShellInfo.h"
#include "zortools/shell/files/ShellOperations.h"

#include <QCryptographicHash>
#include <QGuiApplication>
#include <QMenu>
#include <QProcess>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

namespace {
// Picks by path the files whose sync fails; while it is empty, fsync works as usual. A test that
// sets it has to clear it, since it outlives the test.
std::function<bool(const fs::path&)> g_isLostOnDisk;
}

/// Stands in for the system's, to play a disk that takes bytes and later fails to keep them.
extern "C" int fsync(int file) {
    // A descriptor is all that fsync gets, so the link under /proc/self/fd gives back the path
    // that was opened. The comma sets errno before -1 is returned, as the real call would.
    if (g_isLostOnDisk && g_isLostOnDisk(fs::read_symlink("/proc/self/fd/" + std::to_string(file))))
        return errno = EIO, -1;
    // Goes to the kernel directly, because a call to fsync by name would land in this function
    // again.
    return int(syscall(SYS_fsync, file));
}

// The link in "a" points to its own parent, so a copy that followed it would never come to an end.
TEST_F(ShellTest, CopiesAndMovesWithoutFollowingLinks) {
    const std::string odd = kOddName;
    const CString file = folder.Write("a/" + odd, "one"), to = MakeFolder("to");
    fs::create_symlink("..", folder.Path() / "a/loop");
    // The slash at the end of the source makes no difference: the folder arrives as to/a, not as
    // its bare contents.
    EXPECT_TRUE(ShellCopyFiles({folder.File("a/")}, to, 0));
    EXPECT_THAT(List(folder.Path() / "to"), UnorderedElementsAre("a/" + odd, "a/loop"));
    EXPECT_EQ(fs::read_symlink(folder.Path() / "to/a/loop"), "..");

    CNameMapping mapping;
    // A copy into the file's own folder finds its name taken, gets " (1)" added, and reports the
    // new path through the mapping. A move to the same place is refused instead.
    EXPECT_TRUE(ShellCopyFiles({file}, folder.File("a/"), 0, nullptr, &mapping));
    EXPECT_THAT(mapping.newPaths, ElementsAre(folder.File("a/" + odd + " (1)")));
    EXPECT_FALSE(ShellCopyFiles({file}, folder.File("a/"), SHELL_MOVE)) << "it is there already";
    EXPECT_TRUE(ShellCopyFiles({file}, to, SHELL_MOVE));
    EXPECT_THAT(List(), UnorderedElementsAre("a/" + odd + " (1)", "a/loop", "to/" + odd, "to/a/" + odd, "to/a/loop"));
    EXPECT_THAT(asked, ElementsAre());
}

// Four impossible targets: a folder below the source, the same one reached through a link whose
// path hides that, a parent where a/a would have to replace the "a" that holds it, and a folder
// that doesn't exist. Each brings one message and changes nothing.
TEST_F(ShellTest, NothingGoesIntoItselfOrOverItsOwnFolder) {
    folder.Write("a/a/b/file", "");
    fs::create_symlink("a/a/b", folder.Path() / "link");
    const auto before = List();
    EXPECT_FALSE(ShellCopyFiles({folder.File("a")}, folder.File("a/a/b/"), 0));
    EXPECT_FALSE(ShellCopyFiles({folder.File("a")}, folder.File("link/"), SHELL_MOVE));
    EXPECT_FALSE(ShellCopyFiles({folder.File("a/a")}, folder.File(""), SHELL_MOVE));
    EXPECT_FALSE(ShellCopyFiles({folder.File("a")}, folder.File("vanished/"), 0));
    EXPECT_EQ(List(), before);
    EXPECT_EQ(asked.size(), 4u);
}

TEST_F(ShellTest, WhatIsReplacedOrDeletedIsAskedForAndLiesInTheTrash) {
    const CString fresh = folder.Write("new/f", "new"), old = folder.Write("f", "old");
    answer = IDNO;
    EXPECT_FALSE(ShellRenameFiles(fresh, old, 0));
    // Twelve times the same path: the question gives the full count but names eight items before
    // the dots.
    EXPECT_FALSE(ShellDeleteFiles(CStringArray(12, old), 0));
    EXPECT_THAT(asked.back(), HasSubstr("12 item(s) ?\n\nf\nf\nf\nf\nf\nf\nf\nf\n..."));
    EXPECT_EQ(folder.Read("f"), "old");

    answer = IDYES;
    // Renaming a file to its own name succeeds and must not send the file to the trash as its own
    // predecessor.
    EXPECT_TRUE(ShellRenameFiles(old, old, 0));
    EXPECT_TRUE(ShellRenameFiles(fresh, old, 0));
    EXPECT_EQ(folder.Read("f"), "new");
    // A link to f is deleted as a link, so f itself stays.
    fs::create_symlink("f", folder.Path() / kOddName);
    EXPECT_TRUE(ShellDeleteFiles({folder.File(kOddName)}, SHELL_SILENT));
    // List names a folder by itself when it is empty, as new is after its file was renamed away.
    EXPECT_THAT(List(), ElementsAre("f", "new"));
    EXPECT_THAT(List(Trash()), UnorderedElementsAre("f", kOddName));

    // With a plain file in place of the trash's parent folder, no trash can be created below it.
    fs::remove_all(Trash().parent_path());
    std::ofstream(Trash().parent_path()) << "no trash can be made here";
    folder.Write("new/f", "newer");
    // The hook agrees to everything except questions that mention the trash. The variable keeps
    // what SetPromptHook returns; putting that back below lets the same operations go through,
    // with answer still IDYES.
    const auto agreeUntilTrash = SetPromptHook([&](const Prompt& prompt) {
        asked.push_back(ToUtf8(prompt.text));
        return prompt.text.Find(L"trash") >= 0 ? IDNO : IDYES;
    });
    // Deleting, silently or not, and replacing by copy or by rename would each lose the old f for
    // good, so one refusal must stop them and leave both files as they were.
    EXPECT_FALSE(ShellDeleteFiles({old}, 0));
    EXPECT_FALSE(ShellDeleteFiles({old}, SHELL_SILENT));
    EXPECT_FALSE(ShellCopyFiles({fresh}, folder.File(""), 0));
    EXPECT_FALSE(ShellRenameFiles(fresh, old, 0));
    EXPECT_THAT(asked.back(), HasSubstr("for good?\n\nf"));
    EXPECT_THAT(List(), ElementsAre("f", "new/f"));
    EXPECT_EQ(folder.Read("f"), "new");

    SetPromptHook(agreeUntilTrash);
    EXPECT_TRUE(ShellCopyFiles({fresh}, folder.File(""), 0));
    EXPECT_EQ(folder.Read("f"), "newer");
    EXPECT_TRUE(ShellRenameFiles(fresh, old, 0));
    EXPECT_TRUE(ShellDeleteFiles({old, folder.File("new/")}, 0));
    EXPECT_THAT(List(), ElementsAre());
}

TEST_F(ShellTest, AMoveOntoAFullDiskLeavesSourceAndTargetWhole) {
    std::string other = "/dev/shm/test-XXXXXX"; // another volume, from which a move is a copy
    if (!mkdtemp(other.data())) GTEST_SKIP() << "no second volume";
    // Far more than the 4096 bytes allowed below, so the copy breaks off after it has begun to
    // write.
    const std::string bytes(100000, 'x');
    std::ofstream(other + "/f") << bytes;
    folder.Write("f", "old");

    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Lowers the soft limit alone; the hard one stays, or the process might not be able to raise
    // the limit again.
    const rlimit full = {4096, limit.rlim_max};
    // A write beyond the limit raises this signal, which by default ends the process. Ignored, it
    // lets the write fail with an error that the copy can handle.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    // The result is kept for later because the limit holds for the whole process and should be
    // lifted before the checks run.
    const bool isMoved = ShellCopyFiles({FromUtf8(other + "/f")}, folder.File(""), SHELL_MOVE);
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(isMoved);
    EXPECT_THAT(List(), ElementsAre("f"));
    EXPECT_EQ(folder.Read("f"), "old");

    EXPECT_TRUE(ShellCopyFiles({FromUtf8(other + "/f")}, folder.File(""), SHELL_MOVE));
    EXPECT_EQ(folder.Read("f"), bytes);
    // Counts what it removes: 1 is the bare folder, so the moved file had left it. With the file
    // still there it would be 2.
    EXPECT_EQ(fs::remove_all(other), 1u);
}

TEST_F(ShellTest, AMovedSourceStaysUntilItsCopyIsOnTheDisk) {
    std::string other = "/dev/shm/test-XXXXXX";
    if (!mkdtemp(other.data())) GTEST_SKIP() << "no second volume";
    fs::create_directory(other + "/inner");
    std::ofstream(other + "/inner/file") << "only here";
    // Fails the sync of the file, of the folder around it and of the target folder in turn. A new
    // name is on the disk once its folder is synced too, so after each of these failures the
    // source must still be there.
    for (const char* lost : {"file", "inner", "to"}) {
        g_isLostOnDisk = [lost](const fs::path& path) { return path.filename() == lost; };
        EXPECT_FALSE(ShellCopyFiles({FromUtf8(other)}, MakeFolder("to"), SHELL_MOVE)) << lost;
        EXPECT_THAT(List(other), ElementsAre("inner/file")) << lost;
    }
    g_isLostOnDisk = {};
    EXPECT_EQ(asked.size(), 3u);
    fs::remove_all(other);
}

// Three fates in one move: still/f stays as it was and goes over, log grows after it was copied,
// and late appears after the copy. Deleting the source folder as a whole would lose the last two.
TEST_F(ShellTest, AMoveLeavesWhatChangedDuringItsCopy) {
    std::string other = "/dev/shm/test-XXXXXX";
    if (!mkdtemp(other.data())) GTEST_SKIP() << "no second volume";
    fs::create_directory(other + "/still");
    for (const char* name : {"/log", "/still/f"}) std::ofstream(other + name) << "first";
    const CString to = MakeFolder("to");
    const fs::path target = folder.Path() / "to" / fs::path(other).filename();

    // The question whether to replace comes after the copy when the target appears during it.
    struct Intruder : CUserInterface {
        // Opening the progress window is the moment between the first look at the target and the
        // end of the copy, so the namesake is put there now.
        std::unique_ptr<CProgressWindow> OpenProgress(unsigned, CWnd*, const CString&, const CString&) override {
            std::ofstream{path} << "a namesake";
            return std::make_unique<CProgressWindow>();
        }
        fs::path path;
    } intruder;
    intruder.path = target;
    // The intruder lives on this test's stack, so the usual interface has to be back before the
    // test ends.
    CUserInterface& usual = GetUserInterface();
    SetUserInterface(&intruder);
    SetPromptHook([&](const Prompt& prompt) {
        asked.push_back(ToUtf8(prompt.text));
        // Runs while the question is open, when the copy is already made. Appending makes log
        // longer than its copy and creates late.
        for (const char* name : {"/log", "/late"}) std::ofstream(other + name, std::ios::app) << "more";
        return IDYES;
    });
    EXPECT_FALSE(ShellCopyFiles({FromUtf8(other)}, to, SHELL_MOVE));
    SetUserInterface(&usual);
    EXPECT_THAT(asked, ElementsAre(HasSubstr("replace"), HasSubstr("changed while")));
    EXPECT_THAT(List(target), UnorderedElementsAre("log", "still/f"));
    // The folder still is gone as well; left empty, it would be listed by its name.
    EXPECT_THAT(List(other), UnorderedElementsAre("log", "late"));
    fs::remove_all(other);
}

TEST_F(ShellTest, TheMenuOpensWithTheDesktopsPrograms) {
    const fs::path programs = fs::path(getenv("XDG_DATA_HOME")) / "applications";
    fs::create_directories(programs);
    MakeFolder("seen");
    // The program copies the file that it is given into seen, so the copy there proves both that
    // it ran and that it got the right path.
    std::ofstream(programs / "copier.desktop")
        << "[Desktop Entry]\nType=Application\nName=Copier\nExec=cp -t " << (folder.Path() / "seen") << " %f\n";
    std::ofstream(programs / "mimeapps.list") << "[Added Associations]\ntext/plain=copier.desktop;\n";
    QMenu menu;
    CShellContextMenu commands;
    // A command line put through a shell would expand $(a) and split the name at the space; the
    // file arrives under its name if the path is passed as one argument.
    ASSERT_TRUE(commands.CreateFromItem(CShellPidl(folder.Write("$(a) b.txt", "text")), &menu));
    EXPECT_FALSE(commands.FillMenu(menu, 0, 100, 101, 0)) << "too few numbers";
    EXPECT_FALSE(commands.IsMenuCommand(100));
    ASSERT_TRUE(commands.FillMenu(menu, 0, 100, 200, 0));
    // An action carries its command number as data, which is what InvokeCommand takes.
    for (const QAction* action : menu.findChildren<QAction*>())
        if (action->text() == "Copier") commands.InvokeCommand(action->data().toUInt());
    EXPECT_TRUE(WaitFor([&] { return folder.Read("seen/$(a) b.txt") == "text"; }));
    EXPECT_FALSE(commands.InvokeCommand(99));
    // After this failure the object stands for no item, so the delete below must not reach the
    // file of the earlier call.
    EXPECT_FALSE(commands.CreateFromItem(CShellPidl(folder.File("vanished")), &menu));
    EXPECT_FALSE(commands.InvokeCommand(L"delete"));
}

TEST_F(ShellTest, KnowsTypesAndThumbnails) {
    EXPECT_EQ(ShellGetType(L"/nowhere/a.png"), L"PNG image");
    EXPECT_FALSE(ShellGetIcon(L"/nowhere/").isNull());
    // An empty model has nothing to draw, so a picture for it can come from the desktop's
    // thumbnail cache alone.
    const CString model = folder.Write("a.obj", "");
    struct stat status;
    stat(ToUtf8(model).c_str(), &status);
    QImage picture(128, 64, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // A cached thumbnail counts as current if this text equals the file's modification time in
    // seconds.
    picture.setText("Thumb::MTime", QString::number(status.st_mtime));
    const fs::path cache = fs::path(getenv("XDG_CACHE_HOME")) / "thumbnails/normal/";
    fs::create_directories(cache);
    // The cache names a picture by the MD5 of the file's address, written in hex.
    picture.save(cache.c_str() +
                 QCryptographicHash::hash("file://" + ToQString(model).toUtf8(), QCryptographicHash::Md5).toHex() +
                 ".png");
    // 128 by 64 fits into 32 by 32 at a quarter of its size, which gives 32 by 16.
    EXPECT_EQ(ShellExtractThumbnail(model, {32, 32}).size(), QSize(32, 16));
    EXPECT_TRUE(ShellRefreshExplorerThumbnail(model));
    EXPECT_TRUE(ShellExtractThumbnail(model, {32, 32}).isNull());
}

// The system's entry is read from XDG_DATA_DIRS, and the extended copy goes to the user's
// XDG_DATA_HOME, where it takes precedence.
TEST_F(ShellTest, TheJumpListBecomesValidActionsOfTheUsersEntry) {
    QGuiApplication::setDesktopFileName("sample");
    setenv("XDG_DATA_DIRS", folder.Path().c_str(), 1);
    EXPECT_FALSE(CCustomJumpList().CommitList()) << "not installed";
    folder.Write("applications/sample.desktop", "[Desktop Entry]\nType=Application\nName=Sample\nExec=sample\n"
                                                "Actions=own;\n[Desktop Action own]\nName=Own\nExec=sample\n");
    CCustomJumpList().AddDestination(L"Recent", L"/bin/earlier", {}, L"Earlier");
    {
        // Nothing calls CommitList here; the entry is written when the list goes out of scope. It
        // replaces the destination of the list before, so numbering starts at jump-1 again.
        CCustomJumpList list;
        EXPECT_FALSE(list.AddDestination(L"Recent", L"/bin/sample", {}, {}));
        EXPECT_TRUE(list.AddDestination(L"Recent", L"/bin/sample", L"'a $(b) 5%f.obj'", L"Two\nExec=lines"));
    }
    unsetenv("XDG_DATA_DIRS");
    const std::string entry = std::string(getenv("XDG_DATA_HOME")) + "/applications/sample.desktop";
    EXPECT_EQ(QProcess::execute("desktop-file-validate", {entry.c_str()}), 0);
    const std::string text = folder.Read(entry);
    EXPECT_THAT(text, HasSubstr("Actions=own;jump-1;\n"));
    // The line break in the title becomes a backslash and n, so it can't start an Exec line of its
    // own. In the argument, $ gets a backslash for the quotes, doubled for the entry's own
    // escapes, and % is doubled so that %f isn't taken for a field.
    EXPECT_THAT(text, HasSubstr("Name=Two\\nExec=lines\nExec=\"/bin/sample\" \"a \\\\$(b) 5%%f.obj\"\n"));
    EXPECT_THAT(text, testing::Not(HasSubstr("earlier")));
}
