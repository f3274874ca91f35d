/*
 * Tries out file saving on a real disk: replacing, copying, claiming names, and what stays behind
 * when a process is killed, cut off or short of rights. The tests of the fixture work in a
 * temporary folder and judge by the contents and the number of files in it. Work that must die or
 * give up root runs in a child process, and the parent looks at the folder afterwards. Three
 * system calls are replaced, to count syncs, to make renameat2 fail and to slip work in before a
 * lock. Two short tests of a memory file and a byte reader come last.
 */
#include "platform/core/ByteReader.h"
#include "platform/core/SafeFile.h"

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <grp.h>
#include <gtest/gtest.h>
#include <optional>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>

namespace {

int g_syncs = 0;
bool g_renamesOnlyOver = false; // as on disks that cannot spare what has the new name
// Runs once, right before the next lock is asked for, to bring about a race at a known moment.
std::function<void()> g_beforeLock;

class SafeFile : public testing::Test {
protected:
    SafeFile() { std::filesystem::create_directories(m_folder); }
    // Forked children have to leave by _Exit or a signal. If one returned through the test, this
    // would remove the folder while the parent still needs it.
    ~SafeFile() override { std::filesystem::remove_all(m_folder); }
    std::string Content() const {
        std::ifstream in(m_target, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    size_t FilesInFolder() const {
        // Counts hidden files as well, so leftovers of a save and the notes about claimed names
        // show up here.
        return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(m_folder), {}));
    }
    // The process number is taken before a test forks, so parent and child mean the same folder.
    const std::filesystem::path m_folder =
        std::filesystem::path(testing::TempDir()) / ("safefile" + std::to_string(getpid()));
    const std::filesystem::path m_target = m_folder / "model\xE9.obj"; // a name that is no UTF-8
    // Built from m_target, which must stay declared above it. The odd byte has to survive this
    // conversion and the way back, or saves would miss the file that Content reads.
    const CString m_path = FromUtf8(m_target.string());
};

} // namespace

/// In place of the system's, which this calls.
extern "C" int fsync(int file) {
    ++g_syncs;
    // Calling fsync by name would end up in this function again, hence the bare system call.
    return int(::syscall(SYS_fsync, file));
}

extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
    if (!g_renamesOnlyOver) return int(::syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
    // Linux gives this error where a file system does not support the flags of a rename.
    errno = EINVAL;
    return -1;
}

extern "C" int flock(int file, int operation) noexcept {
    // The hook is emptied before it runs, because it may save files itself, and their locks would
    // call it again without end.
    if (g_beforeLock) std::exchange(g_beforeLock, {})();
    return int(::syscall(SYS_flock, file, operation));
}

TEST_F(SafeFile, ReplacesTheOldFileOnlyWhenWhole) {
    std::ofstream(m_target) << "old";
    {
        // Leaves the block without Commit, so the destructor has to throw the new bytes away.
        CSafeFile file(m_path);
        file.Write("new", 3);
        EXPECT_EQ(Content(), "old");
    }
    EXPECT_EQ(Content(), "old");
    // Looking through the folder takes a descriptor of its own, but it does so in both counts and
    // cancels out.
    const auto countOpenFiles = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };
    const auto open = countOpenFiles();
    CSafeFile file(m_path);
    file.Write("new", 3);
    file.Commit();
    EXPECT_EQ(Content(), "new");
    EXPECT_EQ(FilesInFolder(), 1u);
    // The file object is still alive here, so Commit itself must have closed everything.
    EXPECT_EQ(countOpenFiles(), open) << "a run may write thousands";

    // A new file has no predecessor to take its access from and must get what an ordinary
    // program's file gets, as m_target did from the stream.
    CSafeFile(m_path + L"2").Commit();
    EXPECT_EQ(status(m_folder / "model\xE9.obj2").permissions(), status(m_target).permissions()) << "as of any program";
}

TEST_F(SafeFile, AProcessThatIsCutOffLeavesOnlyTheOldFile) {
    std::ofstream(m_target) << "old";
    const auto cutOff = [&] {
        CSafeFile file(m_path);
        file.Write("new", 3);
        CNameClaims claims(std::chrono::system_clock::now());
        claims.Take(m_path + L"2", L"car.stl");
        // No destructor runs after _Exit, so this call alone has to remove the half-written file
        // and the note about the claimed name.
        CSafeFile::AbandonAll();
        std::_Exit(0);
    };
    EXPECT_EXIT(cutOff(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(Content(), "old");
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(SafeFile, AFullDiskIsReportedAndKeepsTheOldFile) {
    std::ofstream(m_target) << "old";
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Lowers the soft limit and keeps the hard one, so that the old limit can be set again below.
    const rlimit small{4096, before.rlim_max};
    // Passing the limit raises this signal, which would end the process. Ignored, it leaves write
    // to fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    CSafeFile file(m_path);
    const std::string large(100000, 'x');
    EXPECT_THROW(file.Write(large.data(), large.size()), CFileException);
    setrlimit(RLIMIT_FSIZE, &before);
    file.Abort();
    EXPECT_EQ(Content(), "old");
    EXPECT_EQ(FilesInFolder(), 1u);

    // A device cannot be replaced by a new file, so the bytes go straight into it, and a single
    // one must already fail in Write rather than wait for Commit.
    CSafeFile device(L"/dev/full");
    EXPECT_THROW(device.Write("x", 1), CFileException);
}

TEST_F(SafeFile, TheNextSaveRemovesWhatAKilledOneLeft) {
    const auto getKilled = [&] {
        CSafeFile file(m_path);
        file.Write("new", 3);
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(getKilled(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_EQ(FilesInFolder(), 1u);
    CSafeFile file(m_path), another(m_path); // which is no leftover
    // Both are open for the same target at once and finish in the opposite order. Neither may
    // disturb the other, and the leftover of the killed process has to be gone at the end.
    for (CSafeFile* each : {&another, &file}) {
        each->Write("whole", 5);
        each->Commit();
    }
    EXPECT_EQ(Content(), "whole");
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(SafeFile, ALeftoverThatMayNotBeRemovedStopsNoSave) {
    if (getuid() != 0) GTEST_SKIP() << "only root can give files away";
    using std::filesystem::perms;
    // In a folder with the sticky bit, a file can be removed by its owner, the folder's owner or
    // root. The user below is none of them.
    std::filesystem::permissions(m_folder, perms::all | perms::sticky_bit);
    // The unnamed object is gone at the end of this line, which leaves its name free for the file
    // of root that is put there.
    const std::string left = ToUtf8(CSafeFile(m_path).GetFilledPath());
    std::ofstream(left) << "of root";
    std::filesystem::permissions(left, perms(0666));
    const auto save = [&] {
        // The group goes first, since after setuid the process may no longer change it.
        if (setgid(4001) != 0 || setuid(4001) != 0) std::_Exit(2);
        // Ends a save that keeps trying for the same name, so that the test fails instead of
        // hanging.
        alarm(10);
        CSafeFile(m_path).Commit();
        std::_Exit(0);
    };
    EXPECT_EXIT(save(), testing::ExitedWithCode(0), "");
}

TEST_F(SafeFile, FilesOfOneSaveGetTheirPlacesOneRightAfterTheOther) {
    const CString library = m_path + L".mtl";
    for (const CString& path : {m_path, library}) std::ofstream(ToUtf8(path)) << "old";
    std::vector<int> syncs; // by the time each file gets its place
    g_syncs = 0;
    {
        // Stands before the files, so that it outlives them, and the list it writes to outlives
        // it.
        const CFilesOfOneSave save([&](const CString&) { syncs.push_back(g_syncs); });
        CSafeFile model(m_path), materials(library);
        for (CSafeFile* file : {&model, &materials}) file->Write("new", 3);
        for (CSafeFile* file : {&model, &materials}) file->Commit();
        CSafeFile later(m_path + L".png");
        later.Commit();
        std::ofstream(m_target) << "another";
        CSafeFile again(m_path);
        again.Write("newer", 5);
        again.Commit();
    }
    // The first file gets its place after two syncs, so model and materials are both on the disk
    // by then, and no sync comes between the first three places.
    EXPECT_EQ(syncs, (std::vector{2, 2, 2, 4})) << "a kill in between would mix new and old";
    EXPECT_EQ(Content(), "newer");
    EXPECT_EQ(FilesInFolder(), 3u);
}

TEST_F(SafeFile, ASaveThatHasReplacedItsFirstFileIsNotCutOff) {
    const CString library = m_path + L".mtl";
    for (const CString& path : {m_path, library}) std::ofstream(ToUtf8(path)) << "old";
    const auto cutOff = [&] {
        const CFilesOfOneSave save([](const CString&) {});
        CSafeFile model(m_path), materials(library);
        for (CSafeFile* file : {&model, &materials}) file->Write("new", 3);
        model.Commit();
        // AbandonAll arrives between the two commits. It has to wait until the second file is in
        // its place, or the folder would keep a new model with old materials.
        std::thread([] {
            CSafeFile::AbandonAll();
            std::_Exit(0);
        }).detach();
        // Gives the other thread time to reach AbandonAll before the save goes on.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        materials.Commit();
        // This thread never ends the process. The exit code 0 can come from the other thread
        // alone, once AbandonAll has returned.
        for (;;) pause();
    };
    EXPECT_EXIT(cutOff(), testing::ExitedWithCode(0), "");
    for (const char* ending : {"", ".mtl"}) {
        std::ifstream in(m_target.string() + ending);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(in), {}), "new") << ending;
    }
}

TEST_F(SafeFile, SavesOfSeveralFilesToOneFolderTakeTurns) {
    const auto save = [&](int pause) {
        const CFilesOfOneSave files([](const CString&) {});
        CSafeFile model(m_path), materials(m_path + L".mtl");
        // Each process writes its own pause as the content, which tells later whose files are in
        // the folder.
        for (CSafeFile* file : {&model, &materials}) file->Write(&pause, sizeof pause);
        model.Commit();
        std::this_thread::sleep_for(std::chrono::milliseconds(pause));
        materials.Commit();
    };
    // This lock stays held while the processes run, and their saves may not depend on getting it.
    // The pauses add up to 150 ms, so ten seconds mean that one got stuck.
    const int locked = open(m_folder.c_str(), O_RDONLY | O_CLOEXEC); // as by a script that runs one at a time
    ASSERT_EQ(flock(locked, LOCK_EX), 0);
    const auto start = std::chrono::steady_clock::now();
    std::vector<pid_t> processes;
    for (const int pause : {100, 50, 0}) { // so that the first would put its materials over those of the last
        processes.push_back(fork());
        // The parent goes on to the next fork, and the child falls through to its save.
        if (processes.back() != 0) continue;
        save(pause);
        std::_Exit(0);
    }
    for (const pid_t process : processes) waitpid(process, nullptr, 0);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    close(locked);
    std::ifstream materials(m_target.string() + ".mtl");
    // Without turns all models would be placed at once and the materials in the order 0, 50, 100,
    // so the materials of the first could end up beside the model of another.
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(materials), {}), Content());
    EXPECT_EQ(FilesInFolder(), 2u);
}

TEST_F(SafeFile, ACopyTakesOnlyAFreeNameAndClearsWhatAKilledOneLeft) {
    const CString source = m_path + L".png";
    std::ofstream(ToUtf8(source)) << "picture";
    std::filesystem::permissions(ToUtf8(source), std::filesystem::perms(0600));
    const auto getKilled = [&] {
        CSafeFile first(m_path), second(m_path); // of two runs
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(getKilled(), testing::KilledBySignal(SIGKILL), "");
    // The picture and one unfinished file of each of the two saves.
    EXPECT_EQ(FilesInFolder(), 3u);
    EXPECT_TRUE(CSafeFile::CopyToFree(source, m_path));
    EXPECT_EQ(Content(), "picture");
    EXPECT_EQ(status(m_target).permissions(), std::filesystem::perms(0600));
    // The picture and its copy: the copy has cleared away both leftovers.
    EXPECT_EQ(FilesInFolder(), 2u);

    EXPECT_EXIT(getKilled(), testing::KilledBySignal(SIGKILL), "");
    std::ofstream(m_target) << "of somebody";
    EXPECT_FALSE(CSafeFile::CopyToFree(source, m_path));
    EXPECT_EQ(Content(), "of somebody");
    // The link leads nowhere, so a check that follows it would call the name free, although it is
    // taken.
    std::filesystem::create_symlink("nowhere", m_folder / "link");
    EXPECT_FALSE(CSafeFile::CopyToFree(source, FromUtf8((m_folder / "link").string())));
    // The picture, the file of somebody and the link. The leftovers are gone even though the
    // copies were refused.
    EXPECT_EQ(FilesInFolder(), 3u);
}

TEST_F(SafeFile, CopiesTakeTurnsWhereTheDiskCannotSpareAName) {
    const CString source = m_path + L".png";
    std::ofstream(ToUtf8(source)) << "picture";
    // Without a rename that spares the new name, looking for it and taking it are two steps, and
    // the folder's turn has to hold them together.
    g_renamesOnlyOver = true;
    std::optional<CFolderTurn> turn(m_folder.string() + '/');
    std::thread other([&] { EXPECT_FALSE(CSafeFile::CopyToFree(source, m_path)); });
    // Lets the copy get as far as waiting for the turn. If it looked at the name before that, it
    // would replace the file that appears next.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    std::ofstream(m_target) << "of another run";
    turn.reset();
    other.join();
    EXPECT_EQ(Content(), "of another run");
    EXPECT_TRUE(CSafeFile::CopyToFree(source, m_path + L"1"));
    // The switch is shared by all tests of the process and would spoil the later ones.
    g_renamesOnlyOver = false;
    EXPECT_EQ(FilesInFolder(), 3u);
}

TEST_F(SafeFile, NothingThatIsInUseIsTakenForALeftover) {
    const CString pipe = m_path + L".pipe";
    // Opening a pipe without anyone at its other end can block for good, so the search for
    // leftovers must neither hang on it nor remove it.
    ASSERT_EQ(mkfifo(ToUtf8(pipe).c_str(), 0600), 0);
    CSafeFile file(m_path);
    file.Write("new", 3);
    for (const CString& path : {file.GetFilledPath(), pipe}) CSafeFile::RemoveAbandoned(path);
    file.Commit();
    EXPECT_EQ(Content(), "new");
    EXPECT_EQ(FilesInFolder(), 2u);
}

TEST_F(SafeFile, ANameThatHasGoneToAnotherSaveIsLeftToIt) {
    for (const bool isSave : {true, false}) {
        CSafeFile first(m_path), next;
        const CString name = first.GetFilledPath();
        // Runs between the moment when the unfinished file is opened and the moment when it is
        // locked. By then the opened file has moved to the target and the name belongs to the next
        // save, so a lock on the opened file says nothing about the name any more.
        g_beforeLock = [&] {
            first.Commit();
            next.Create(m_path);
            EXPECT_EQ(next.GetFilledPath(), name);
        };
        // Both ways look for leftovers, and both must notice that the name has changed hands.
        // Otherwise they would remove the file of the next save, whose Commit would then fail.
        if (isSave)
            CSafeFile(m_path).Abort();
        else
            CSafeFile::RemoveAbandoned(name);
        EXPECT_NO_THROW(next.Commit()) << isSave;
    }
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(SafeFile, WritesIntoAPipeAsItIs) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // The path leads to a pipe, which no rename can replace, so the bytes have to be written into
    // it directly.
    CSafeFile file(FromUtf8("/proc/self/fd/" + std::to_string(ends[1]))); // as /dev/stdout leads to
    file.Write("new", 3);
    file.Commit();
    char bytes[3] = {};
    EXPECT_EQ(read(ends[0], bytes, sizeof bytes), 3);
    for (const int end : ends) close(end);
}

TEST_F(SafeFile, RefusesAtOnceWhatItCannotPutInItsPlace) {
    std::ofstream(m_target) << "old";
    std::filesystem::permissions(m_target, std::filesystem::perms::owner_read);
    const struct {
        std::filesystem::path path;
        CFileException::Cause cause;
    } cases[] = {
        {m_target, CFileException::accessDenied}, // which the folder alone would not keep from being replaced
        {m_folder, CFileException::genericException},
        {m_folder / "missing/model.obj", CFileException::fileNotFound},
        {m_folder / std::string(300, 'x'), CFileException::genericException},
        {m_folder / "closed/model.obj", CFileException::accessDenied},
    };
    create_directory(m_folder / "closed");
    std::filesystem::permissions(m_folder / "closed", std::filesystem::perms(0555));
    const auto tryAll = [&] {
        if (getuid() == 0 && setuid(4001) != 0) std::_Exit(100); // root may replace everything
        for (const auto& c : cases) {
            // Starts with a cause that no case expects, so a refusal without a reason counts as a
            // failure.
            CFileException reason(CFileException::none);
            if (CSafeFile().Create(FromUtf8(c.path.string()), &reason) || reason.m_cause != c.cause)
                std::_Exit(1 + int(&c - cases));
        }
        std::_Exit(0);
    };
    EXPECT_EXIT(tryAll(), testing::ExitedWithCode(0), "") << "the code counts the cases";
}

TEST_F(SafeFile, LeavesTheOwnerAndTheAccessAsTheyWere) {
    if (getuid() != 0) GTEST_SKIP() << "only root can give files away";
    constexpr uid_t kAnn = 4001, kBob = 4002;
    constexpr gid_t kTeam = 4000;
    std::ofstream(m_target) << "old";
    // The other users have to be able to create their unfinished files here.
    std::filesystem::permissions(m_folder, std::filesystem::perms::all);
    ASSERT_EQ(chown(m_target.c_str(), kAnn, kTeam), 0);
    ASSERT_EQ(chmod(m_target.c_str(), 0660), 0);
    // Not every disk holds notes and access lists. This one lets one more user read.
    const bool holdsNotes = setxattr(m_target.c_str(), "user.rating", "5", 1, 0) == 0;
    constexpr const char* kList = "system.posix_acl_access";
    constexpr uint16_t kNone = 0xFFFF, kCat = 4003;
    const uint16_t list[] = {2, 0,     1,     6,  kNone, kNone, 2,     4,  kCat, 0,     4,
                             6, kNone, kNone, 16, 6,     kNone, kNone, 32, 0,    kNone, kNone};
    const bool holdsList = setxattr(m_target.c_str(), kList, list, sizeof list, 0) == 0;
    const auto save = [&](uid_t user) {
        // Groups, then group, then user: each step needs the rights that the last one gives up.
        if (setgroups(1, &kTeam) != 0 || setgid(user) != 0 || setuid(user) != 0) std::_Exit(2);
        CSafeFile file(m_path);
        file.Write("by", 2);
        file.Commit();
        std::_Exit(0);
    };
    // Root may give a new file to its old owner. Bob may not, he can merely write as a member of
    // the team, so his bytes have to go into the old file itself for it to stay Ann's.
    for (const uid_t user : {uid_t(0), kAnn, kBob}) {
        EXPECT_EXIT(save(user), testing::ExitedWithCode(0), "") << user;
        struct stat info {};
        stat(m_target.c_str(), &info);
        EXPECT_EQ(info.st_uid, kAnn) << user;
        EXPECT_EQ(info.st_gid, kTeam) << user;
        EXPECT_EQ(info.st_mode & 07777, 0660u) << user;
        char rating = 0;
        EXPECT_TRUE(!holdsNotes || getxattr(m_target.c_str(), "user.rating", &rating, 1) == 1) << user;
        EXPECT_TRUE(!holdsList || getxattr(m_target.c_str(), kList, nullptr, 0) == sizeof list) << user;
        EXPECT_EQ(Content(), "by") << user;
        // The next save writes two bytes, so one that writes in place must also cut off the rest
        // of this text.
        std::ofstream(m_target) << "longer than before";
    }
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(SafeFile, ACopyThatIsCutOffLeavesTheWholeNewFile) {
    if (getuid() != 0) GTEST_SKIP() << "only root can give files away";
    std::ofstream(m_target) << "old";
    std::filesystem::permissions(m_folder, std::filesystem::perms::all);
    std::filesystem::permissions(m_target, std::filesystem::perms::all);
    const std::string bytes(100000, 'x');
    const auto save = [&] {
        if (setgid(4001) != 0 || setuid(4001) != 0) std::_Exit(2);
        CSafeFile file(m_path);
        file.Write(bytes.data(), bytes.size());
        std::signal(SIGXFSZ, SIG_IGN);
        // Set after Write, so the new file is already whole and it is the copying over the old
        // one, in Commit, that breaks off after 4096 bytes.
        const rlimit small{4096, 4096};
        setrlimit(RLIMIT_FSIZE, &small);
        EXPECT_THROW(file.Commit(), CFileException);
        std::_Exit(0);
    };
    // The second run finds .new taken and must choose another name, or it would destroy the bytes
    // that the first one kept.
    for (const char* name : {".new", ".new-2"}) {
        EXPECT_EXIT(save(), testing::ExitedWithCode(0), "");
        if (Content() == "old") GTEST_SKIP() << "a disk in memory refuses before anything is lost";
        EXPECT_EQ(std::filesystem::file_size(m_target.string() + name), bytes.size());
    }
    EXPECT_EQ(FilesInFolder(), 3u);
}

TEST_F(SafeFile, WhoeverWritesOverAFileInPlaceWaitsForTheirTurn) {
    if (getuid() != 0) GTEST_SKIP() << "only root can give files away";
    std::filesystem::permissions(m_folder, std::filesystem::perms::all);
    for (const bool isOneSave : {true, false}) {
        std::ofstream(m_target) << "old";
        std::filesystem::permissions(m_target, std::filesystem::perms(0666));
        std::optional<CFolderTurn> turn(m_folder.string() + '/');
        const pid_t process = fork();
        if (process == 0) {
            // The fork gave the child a copy of the turn. Dropping it must not end the parent's,
            // or the content would no longer be "old" at the check below.
            turn.reset(); // the parent's goes on
            if (setgid(4001) != 0 || setuid(4001) != 0) std::_Exit(2);
            std::optional<CFilesOfOneSave> save;
            if (isOneSave) save.emplace([](const CString&) {});
            CSafeFile file(m_path);
            file.Write("new", 3);
            // _Exit follows without destructors, so the file must have its place when Commit
            // returns, even as part of a joint save.
            file.Commit();
            std::_Exit(0);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        EXPECT_EQ(Content(), "old") << isOneSave;
        turn.reset();
        waitpid(process, nullptr, 0);
        EXPECT_EQ(Content(), "new") << isOneSave;
    }
}

TEST_F(SafeFile, ANameIsClaimedForAModelUntilTheWorkEnds) {
    std::ofstream(m_target) << "of an earlier run";
    const auto start = std::chrono::system_clock::now();
    constexpr std::chrono::milliseconds kTickOfDisks(20);
    const CString car = L"a/car.stl", other = L"b/car.stl";
    {
        std::optional<CNameClaims> first(start);
        CNameClaims second(start), same(start);
        // All three find the file there and get a yes. For the name ending in 2 there is no file
        // yet, and the answer is no.
        for (CNameClaims* claims : {&*first, &second, &same}) EXPECT_TRUE(claims->AllowToReplace(m_path));
        EXPECT_FALSE(second.AllowToReplace(m_path + L"2"));
        EXPECT_TRUE(first->Take(m_path, car));
        EXPECT_TRUE(first->Take(m_path + L"2", car));
        EXPECT_FALSE(second.Take(m_path, other));
        EXPECT_TRUE(second.Take(m_path + L"3", other));
        EXPECT_TRUE(same.Take(m_path, car)) << "another run over the same models";
        {
            const CFilesOfOneSave save([](const CString&) {});
            CSafeFile(m_path).Commit();
        }
        first.reset();
        // The first claim is gone, but the same name is still held for the other model's rival,
        // and its file was written after the start. The name ending in 2 has neither a claim nor a
        // file left and is free again.
        EXPECT_FALSE(second.Take(m_path, other));
        EXPECT_TRUE(second.Take(m_path + L"2", other));
        EXPECT_FALSE(CNameClaims(start).Take(m_path + L"3", car));

        // File times move in ticks, so without a pause the new file might seem no younger than the
        // start of the run.
        std::this_thread::sleep_for(kTickOfDisks);
        const CString quick = m_path + L"4"; // which nobody claims any more
        std::ofstream(ToUtf8(quick)) << "of a quick one";
        CNameClaims late(start);
        EXPECT_TRUE(late.AllowToReplace(quick));
        EXPECT_FALSE(late.Take(quick, car));
        EXPECT_EQ(status(m_folder / ".ombrevax-names").permissions(), std::filesystem::perms(0666))
            << "other users claim names there, too";
    }
    char note = 0;
    const bool holdsNotes = setxattr(m_target.c_str(), "user.rating", "5", 1, 0) == 0;
    EXPECT_EQ(CNameClaims(start).Take(m_path, car), holdsNotes) << "the file tells what it was made of";
    EXPECT_FALSE(CNameClaims(start).Take(m_path, other));
    CSafeFile(m_path).Commit();
    EXPECT_FALSE(CNameClaims(start).Take(m_path, car)) << "which is not true of one that a user has saved there";
    EXPECT_TRUE(!holdsNotes || getxattr(m_target.c_str(), "user.rating", &note, 1) == 1);
    // The saved file and the quick one. The note about claimed names went with the last claim.
    EXPECT_EQ(FilesInFolder(), 2u);

    // With this file the folder looks like such a disk, so .OBJ and .obj have to count as one
    // name.
    std::ofstream(m_folder / ".OMBREVAX-NAMES"); // found by that name only on a disk without letter case
    CNameClaims first(start), second(start);
    EXPECT_TRUE(first.Take(m_path + L".OBJ", car));
    EXPECT_FALSE(second.Take(m_path + L".obj", other));
}

TEST_F(SafeFile, RunsInTwoContainersClaimNoNameBoth) {
    if (getuid() != 0) GTEST_SKIP() << "only root can make containers";
    constexpr int kNames = 300;
    // Lies a little ahead, so that both processes are ready and ask for name i at the same moment,
    // i ms after it.
    const auto start = std::chrono::system_clock::now() + std::chrono::milliseconds(20);
    // The processes share no memory, so they report each name they got by a file.
    const auto getNote = [&](int run, int name) {
        return m_folder / ("run" + std::to_string(run) + '-' + std::to_string(name));
    };
    const auto claimAll = [&](int run) {
        // A network namespace of its own hides abstract sockets of the other process, so claims
        // have to work through the folder they share.
        if (::unshare(CLONE_NEWNET) != 0) return 1;
        CNameClaims claims(start);
        for (int i = 0; i < kNames; i++) {
            std::this_thread::sleep_until(start + i * std::chrono::milliseconds(1));
            if (claims.Take(m_path + FromUtf8(std::to_string(i)), run == 0 ? L"a/car.obj" : L"b/car.obj"))
                std::ofstream(getNote(run, i)) << "taken";
        }
        std::ofstream(getNote(run, kNames)) << "done";
        // A claim ends with its owner. If the faster run left at once, the slower one could
        // rightly take its names, and the count below would be wrong. The wait is bounded, in case
        // the other run died.
        for (int i = 0; i < 10000 && !exists(getNote(1 - run, kNames)); i++) ::usleep(1000);
        return 0;
    };
    pid_t runs[2];
    for (int run = 0; run < 2; run++)
        if (runs[run] = ::fork(); runs[run] == 0) ::_exit(claimAll(run));
    for (const pid_t run : runs) {
        int status = 0;
        ::waitpid(run, &status, 0);
        if (WIFEXITED(status) && WEXITSTATUS(status) == 1) GTEST_SKIP() << "the system makes no containers";
        ASSERT_EQ(status, 0);
    }
    int both = 0;
    for (int i = 0; i < kNames; i++) both += exists(getNote(0, i)) && exists(getNote(1, i));
    // No file is ever saved under these names, so nothing but the claims can keep the runs apart.
    EXPECT_EQ(both, 0);
}

TEST_F(SafeFile, AFileThatIsWrittenOverInPlaceTellsItsModel) {
    if (getuid() != 0) GTEST_SKIP() << "only root can give files away";
    std::ofstream(m_target) << "old";
    std::filesystem::permissions(m_folder, std::filesystem::perms::all);
    std::filesystem::permissions(m_target, std::filesystem::perms(0666));
    if (setxattr(m_target.c_str(), "user.rating", "5", 1, 0) != 0) GTEST_SKIP() << "the disk holds no notes";
    const auto start = std::chrono::system_clock::now();
    const auto save = [&](const CString& model) {
        if (setgid(4001) != 0 || setuid(4001) != 0) std::_Exit(2);
        std::optional<CNameClaims> claims(start);
        // The file is older than the start of this run, which is allowed here to write over it.
        claims->AllowToReplace(m_path);
        if (!model.IsEmpty() && !claims->Take(m_path, model)) std::_Exit(3);
        {
            const CFilesOfOneSave files([](const CString&) {});
            CSafeFile(m_path).Commit();
        }
        // Ended by hand, because _Exit would skip the destructor.
        claims.reset();
        std::_Exit(0);
    };
    EXPECT_EXIT(save(L"a/car.stl"), testing::ExitedWithCode(0), "");
    EXPECT_TRUE(CNameClaims(start).Take(m_path, L"a/car.stl")) << "another run that began before";
    // Saves without any claim. What the file tells about its model has to go, although the old
    // file itself stays and is written over.
    EXPECT_EXIT(save({}), testing::ExitedWithCode(0), "");
    EXPECT_FALSE(CNameClaims(start).Take(m_path, L"a/car.stl")) << "a user has saved there";
}

TEST_F(SafeFile, NamesAreClaimedInAnyNumberOfFolders) {
    constexpr int kFolders = 202; // more than are kept open
    {
        CNameClaims claims(std::chrono::system_clock::now());
        for (int i = 0; i < kFolders; i++) {
            const std::filesystem::path folder = m_folder / std::to_string(i);
            create_directory(folder);
            EXPECT_TRUE(claims.Take(FromUtf8((folder / "a.obj").string()), L"a.stl"));
        }
    }
    // An empty folder shows that the notes were removed everywhere, also where the folder had been
    // closed in between.
    for (int i = 0; i < kFolders; i++) EXPECT_TRUE(is_empty(m_folder / std::to_string(i))) << i;
}

TEST(MemFile, ChangesACopyOfTheCallersBytes) {
    const auto text = [](const CMemFile& file) {
        return std::string_view(reinterpret_cast<const char*>(file.GetBytes().data()), file.GetBytes().size());
    };
    const std::string bytes(100, 'x');
    CMemFile file(std::as_bytes(std::span(bytes)));
    file.SetLength(4);
    file.Seek(2, CFile::begin);
    file.Write("abc", 3);
    EXPECT_EQ(text(file), "xxabc");
    // One past the end of five bytes is position 6. The gap at 5 is filled with a zero, and the d
    // makes seven bytes.
    file.Seek(1, CFile::end);
    file.Write("d", 1);
    EXPECT_EQ(text(file), std::string_view("xxabc\0d", 7));
    EXPECT_EQ(bytes, std::string(100, 'x'));
    // From position 7 this would lead to -1.
    EXPECT_THROW(file.Seek(-8, CFile::current), CFileException);
}

TEST(ByteReader, FailsOnceAndForGood) {
    CByteReader in(std::string_view("\x01\x02\x03\x04\x05", 5), std::endian::big);
    EXPECT_EQ(in.U16(), 0x0102);
    // The count times 12 exceeds 64 bits, which must not let it pass. From this failure on, reads
    // give 0 although three bytes are left, and the first reason stays.
    EXPECT_FALSE(in.CheckCount(0xFFFFFFFFFFFFFFFF, 12));
    EXPECT_EQ(in.U8(), 0);
    EXPECT_EQ(in.BytesLeft(), 0u);
    EXPECT_EQ(in.Reason(), "count exceeds the data at byte 2");

    CByteReader outer(std::string_view("ab\0cd", 5));
    outer.Skip(1);
    // Takes "b" and the zero out of the outer reader, which goes on at "cd". The inner one fails
    // by itself, and it names places in the whole data: 1 skipped + 2 = byte 3.
    CByteReader inner = outer.Sub(2);
    EXPECT_EQ(inner.ZeroEnded(), "b");
    inner.U8();
    EXPECT_EQ(inner.Reason(), "data ends too early at byte 3");
    EXPECT_EQ(outer.Text(2), "cd");
}
