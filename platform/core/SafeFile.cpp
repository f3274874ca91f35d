#include "platform/core/SafeFile.h"

#include "platform/core/Lookup.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <limits>
#include <linux/limits.h>
#include <linux/magic.h>
#include <memory>
#include <mutex>
#include <set>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>

namespace {

/// The temporary files of all threads. They are made, renamed and removed under the lock.
struct CUnfinishedFiles {
    std::recursive_mutex lock;
    std::set<std::string> paths;
    std::set<std::pair<std::string, int>> lists;                          // of claimed names, with their descriptors
    std::atomic<std::chrono::seconds> patience{std::chrono::seconds(10)}; // with others who keep a folder: busy disks
};
CUnfinishedFiles& unfinished = *new CUnfinishedFiles; // lives as long as the process

thread_local CFilesOfOneSave* g_save = nullptr;

/// The model for which this thread has claimed a name last, and the extended attribute that tells it of a result.
thread_local std::string g_model;
constexpr const char* kModelNote = "user.ombrevax.model";

/// A hidden name beside a file, of several for those who write it at once. It comes from the file's, so that the next
/// save finds what a killed one has left, but does not grow with it: folders limit the length of names.
std::string GetHiddenName(const std::string& path, int number) {
    const size_t name = path.rfind('/') + 1;
    return path.substr(0, name) + ".ombrevax-" + std::to_string(std::hash<std::string>()(path.substr(name))) +
           (number ? '-' + std::to_string(number) : std::string());
}

/// Removes what killed processes have left of a file, from one of its hidden names on.
void RemoveLeftovers(const std::string& path, int number) {
    for (std::string name; name = GetHiddenName(path, number), ::access(name.c_str(), F_OK) == 0; ++number)
        CSafeFile::RemoveAbandoned(FromUtf8(name));
}

/// Gives 0, or the system's error: EEXIST when something has the new name.
int RenameToFree(const std::string& from, const std::string& to) {
    {
        const std::lock_guard lock(unfinished.lock);
        if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return 0;
        if (errno != EINVAL && errno != ENOSYS) return errno;
    }
    // Not every disk can see to that itself, so all who do the same there take turns.
    const CFolderTurn alone(to.substr(0, to.rfind('/') + 1));
    const std::lock_guard lock(unfinished.lock);
    struct stat info {};
    if (::lstat(to.c_str(), &info) == 0) return EEXIST;
    return ::rename(from.c_str(), to.c_str()) == 0 ? 0 : errno;
}

/// False when somebody has removed the file, or it has got its place and the name may be another one's.
bool HasName(int file, const std::string& path) {
    struct stat held {};
    struct stat named {};
    return ::fstat(file, &held) == 0 && ::lstat(path.c_str(), &named) == 0 && held.st_dev == named.st_dev &&
           held.st_ino == named.st_ino;
}

/// Makes a file that is held as long as its descriptor is open. Nobody holds what a killed process has left, so that
/// goes; where somebody does, the error is EEXIST.
int MakeHeldFile(const std::string& path, mode_t mode) {
    for (;;) {
        int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        const bool isNew = file >= 0;
        if (!isNew && errno != EEXIST) return -1;
        if (!isNew) file = ::open(path.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file < 0 && errno == ENOENT) continue; // it has just gone
        const bool isLocked = file >= 0 && ::flock(file, LOCK_EX | LOCK_NB) == 0;
        const bool isRefused = !isLocked && errno == EWOULDBLOCK; // some disks know no locks
        struct stat info {};
        const bool isThere = file >= 0 && ::fstat(file, &info) == 0 && info.st_nlink > 0;
        if (isNew && !isRefused && isThere) return file;
        const bool isRemoved = !isNew && isLocked && HasName(file, path) && ::unlink(path.c_str()) == 0;
        if (file >= 0) ::close(file);
        if (!isNew && !isRemoved) {
            errno = EEXIST;
            return -1;
        }
    }
}

/// Opens the list of a folder's claimed names. All who may write into the folder share it.
int OpenList(const std::string& path) {
    constexpr int kFlags = O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC;
    int file = ::open(path.c_str(), kFlags);
    if (file >= 0 || errno != ENOENT) return file;
    file = ::open(path.c_str(), kFlags | O_CREAT, 0666);
    if (file >= 0) ::fchmod(file, 0666);
    return file;
}

/// Locks bytes of a list, or all of it for a length of 0. False when somebody else has locked one; some disks know no
/// locks.
bool LockInList(int file, off_t start, off_t length, short type = F_WRLCK) {
    struct flock bytes {};
    bytes.l_type = type;
    bytes.l_whence = SEEK_SET;
    bytes.l_start = start;
    bytes.l_len = length;
    return ::fcntl(file, F_OFD_SETLK, &bytes) == 0 || (errno != EAGAIN && errno != EACCES);
}

/// The first of these bytes that somebody else has locked, or -1.
off_t FindLockedInList(int file, off_t start, off_t length) {
    struct flock bytes {};
    bytes.l_type = F_WRLCK;
    bytes.l_whence = SEEK_SET;
    bytes.l_start = start;
    bytes.l_len = length;
    return ::fcntl(file, F_OFD_GETLK, &bytes) == 0 && bytes.l_type != F_UNLCK ? bytes.l_start : -1;
}

/// Who leaves a list last removes it; of two at once, that is whoever asks after the other has given up its locks.
void LeaveList(const std::pair<std::string, int>& list) {
    LockInList(list.second, 0, 0, F_UNLCK);
    if (LockInList(list.second, 0, 0) && HasName(list.second, list.first)) ::unlink(list.first.c_str());
    ::close(list.second);
    unfinished.lists.erase(list);
}

/// Notes on a result which model it was made of; one that an earlier save has left would tell of another.
void NoteModel(int file) {
    if (g_save && !g_model.empty())
        ::fsetxattr(file, kModelNote, g_model.data(), g_model.size(), 0);
    else
        ::fremovexattr(file, kModelNote);
}

/// Gives a new file what users and their programs have noted on the old one, such as tags and where it comes from.
void TakeOverNotes(int file, const std::string& path) {
    std::vector<char> names(XATTR_LIST_MAX), value(XATTR_SIZE_MAX);
    const ssize_t size = ::listxattr(path.c_str(), names.data(), names.size());
    for (ssize_t at = 0; at < size; at += ssize_t(std::strlen(&names[size_t(at)])) + 1) {
        const char* const name = &names[size_t(at)];
        if (!std::string_view(name).starts_with("user.") || name == std::string_view(kModelNote)) continue;
        const ssize_t length = ::getxattr(path.c_str(), name, value.data(), value.size());
        if (length >= 0) ::fsetxattr(file, name, value.data(), size_t(length), 0);
    }
}

/// Gives a new file the owner, the group, the access list and the mode of an old one, where the system allows it.
bool TakeOverAccess(int file, const std::string& path, const struct stat& old) {
    constexpr const char* kList = "system.posix_acl_access";
    struct stat now {};
    if (::fstat(file, &now) != 0) return false;
    const bool isSameOwner = now.st_uid == old.st_uid && now.st_gid == old.st_gid;
    if (!isSameOwner && ::fchown(file, old.st_uid, old.st_gid) != 0) return false;
    std::vector<char> list(1 << 16);
    const ssize_t size = ::getxattr(path.c_str(), kList, list.data(), list.size());
    if (size > 0 && ::fsetxattr(file, kList, list.data(), size_t(size), 0) != 0) return false;
    if (size <= 0) ::fremovexattr(file, kList); // which the folder gave it
    return ::fchmod(file, old.st_mode & 07777) == 0 || ((now.st_mode ^ old.st_mode) & 07777) == 0;
}

}

std::string FollowLinks(std::string path) {
    constexpr int kMost = 40; // as the system allows
    for (int i = 0; i < kMost; ++i) {
        const std::unique_ptr<char, decltype(&std::free)> real(::realpath(path.c_str(), nullptr), &std::free);
        if (real) return real.get();
        struct stat unnamed {};
        if (::stat(path.c_str(), &unnamed) == 0) return path; // an open file or pipe below /proc, without a name
        std::string target(PATH_MAX, '\0');
        const ssize_t size = ::readlink(path.c_str(), target.data(), target.size());
        if (size <= 0) break;
        target.resize(size_t(size));
        path = target[0] == '/' ? target : path.substr(0, path.rfind('/') + 1) + target;
    }
    return path;
}

CSafeFile::CSafeFile(const CString& path) {
    CFileException reason(CFileException::none);
    if (!Create(path, &reason)) throw reason;
}

CSafeFile::~CSafeFile() { CSafeFile::Abort(); }

bool CSafeFile::Create(const CString& path, CFileException* reason, mode_t mode) {
    Abort();
    m_path = path;
    m_target = FollowLinks(ToUtf8(path));
    struct stat old {};
    const bool exists = ::stat(m_target.c_str(), &old) == 0;
    if (exists && !S_ISREG(old.st_mode)) {
        m_descriptor = ::open(m_target.c_str(), O_WRONLY | O_CLOEXEC);
    } else if (exists ? ::access(m_target.c_str(), W_OK) == 0 : errno == ENOENT) { // not a name that is too long
        const std::lock_guard lock(unfinished.lock);
        int number = 0;
        do {
            m_temporary = GetHiddenName(m_target, number++);
            m_descriptor = MakeHeldFile(m_temporary, exists ? 0600 : mode);
        } while (m_descriptor < 0 && errno == EEXIST);
        if (m_descriptor < 0) {
            m_temporary.clear();
        } else {
            unfinished.paths.insert(m_temporary);
            RemoveLeftovers(m_target, number);
        }
    }
    if (m_descriptor < 0) {
        if (reason) *reason = CFileException::FromSystem(errno, path);
        return false;
    }
    if (m_temporary.empty()) return true;
    m_lock = ::fcntl(m_descriptor, F_DUPFD_CLOEXEC, 0);
    m_replacesBytes = exists && old.st_size > 0;
    if (exists) TakeOverNotes(m_descriptor, m_target); // before its mode may forbid it
    NoteModel(m_descriptor);
    m_keepsOldFile = exists && !TakeOverAccess(m_descriptor, m_target, old);
    if (g_save) g_save->m_files[{m_temporary, m_target}] = false;
    return true;
}

/// Puts the bytes on the disk, and those of all files that belong to this one.
bool CSafeFile::Sync() const {
    if (!g_save) return ::fsync(m_descriptor) == 0;
    bool& isOnDisk = g_save->m_files[{m_temporary, m_target}];
    isOnDisk = isOnDisk || ::fsync(m_descriptor) == 0;
    return isOnDisk && g_save->Sync();
}

void CSafeFile::Commit() {
    Flush();
    // Else a power cut could leave neither the old bytes nor the new ones. A new name has nothing to lose.
    if (m_replacesBytes && !Sync()) throw CFileException::FromSystem(errno, m_path);
    Close();
    if (m_temporary.empty()) return;
    if (g_save) g_save->HoldFolder(m_temporary, m_target);
    std::optional<CFolderTurn> alone; // or two who write over a file at once would mix their bytes
    if (m_keepsOldFile && !(g_save && g_save->m_folder)) alone.emplace(m_target.substr(0, m_target.rfind('/') + 1));
    if (g_save) g_save->m_check(m_path);
    if (g_save && m_replacesBytes) g_save->HoldReplaced(m_target);
    {
        std::unique_lock lock(unfinished.lock);
        if (m_keepsOldFile ? !Overwrite() : ::rename(m_temporary.c_str(), m_target.c_str()) != 0)
            throw CFileException::FromSystem(errno, m_path);
        unfinished.paths.erase(std::exchange(m_temporary, {}));
        if (g_save) g_save->HoldWhole(std::move(lock));
    }
    Abort();
}

bool CSafeFile::CopyToFree(const CString& source, const CString& path) {
    struct stat info {};
    if (::lstat(ToUtf8(path).c_str(), &info) == 0) {
        RemoveLeftovers(ToUtf8(path), 0);
        return false;
    }
    CFile original(source, CFile::modeRead);
    ::stat(ToUtf8(source).c_str(), &info);
    CSafeFile copy;
    CFileException reason(CFileException::none);
    if (!copy.Create(path, &reason, (info.st_mode & 0777) | 0600)) throw reason;
    std::byte block[1 << 16];
    while (const size_t count = original.Read(block, sizeof block)) copy.Write(block, count);
    copy.Flush();
    copy.Close();
    const int failure = RenameToFree(copy.m_temporary, copy.m_target);
    if (failure == EEXIST) return false;
    if (failure != 0) throw CFileException::FromSystem(failure, path);
    const std::lock_guard lock(unfinished.lock);
    unfinished.paths.erase(std::exchange(copy.m_temporary, {}));
    return true;
}

/// Copies the whole new file into the old one, for which the disk has room then. Where that is cut off, the old file is
/// a mixture, so the new one meanwhile bears a name under which the user finds it and no save removes it.
bool CSafeFile::Overwrite() {
    struct stat info {};
    const int old = ::open(m_target.c_str(), O_WRONLY | O_CLOEXEC);
    bool isDone =
        old >= 0 && ::fstat(m_lock, &info) == 0 &&
        (info.st_size == 0 || ::fallocate(old, FALLOC_FL_KEEP_SIZE, 0, info.st_size) == 0 || errno == EOPNOTSUPP);
    std::string whole = m_target + ".new";
    for (int n = 2; isDone && ::access(whole.c_str(), F_OK) == 0; ++n) whole = m_target + ".new-" + std::to_string(n);
    isDone = isDone && ::rename(m_temporary.c_str(), whole.c_str()) == 0;
    if (isDone) unfinished.paths.erase(std::exchange(m_temporary, {}));
    isDone = isDone && ::fsync(m_lock) == 0;
    if (isDone) NoteModel(old);
    off_t at = 0;
    while (isDone && at < info.st_size) isDone = ::sendfile(old, m_lock, &at, size_t(info.st_size - at)) > 0;
    isDone = isDone && ::ftruncate(old, info.st_size) == 0 && ::fsync(old) == 0;
    const int failure = errno;
    if (isDone) ::unlink(whole.c_str());
    if (old >= 0) ::close(old);
    errno = failure;
    return isDone;
}

void CSafeFile::Abort() {
    CFile::Abort();
    if (!m_temporary.empty()) {
        const std::lock_guard lock(unfinished.lock);
        ::unlink(m_temporary.c_str());
        unfinished.paths.erase(std::exchange(m_temporary, {}));
    }
    if (m_lock >= 0) ::close(std::exchange(m_lock, -1));
}

void CSafeFile::RemoveAbandoned(const CString& filled) {
    const std::string path = ToUtf8(filled);
    const int file = ::open(path.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return;
    struct stat info {};
    const bool isPlain = ::fstat(file, &info) == 0 && S_ISREG(info.st_mode); // a pipe is the target itself
    if (isPlain && ::flock(file, LOCK_EX | LOCK_NB) == 0 && HasName(file, path)) ::unlink(path.c_str());
    ::close(file);
}

void CSafeFile::AbandonAll() {
    unfinished.lock.lock(); // for good
    for (const std::string& path : unfinished.paths) ::unlink(path.c_str());
    while (!unfinished.lists.empty()) LeaveList(std::pair(*unfinished.lists.begin()));
}

CFilesOfOneSave::CFilesOfOneSave(std::function<void(const CString&)> check)
    : m_outer(std::exchange(g_save, this)), m_check(std::move(check)) {}

CFilesOfOneSave::~CFilesOfOneSave() {
    if (m_replaced >= 0) ::close(m_replaced);
    g_save = m_outer;
}

/// To free a replaced file may take ext4 longer than all the rest, and a kill meanwhile would leave a new model with
/// its old materials. So the first stays until the save ends. (NFS would move an open file out of the way beforehand.)
void CFilesOfOneSave::HoldReplaced(const std::string& path) {
    struct statfs disk {};
    if (m_replaced < 0 && ::statfs(path.c_str(), &disk) == 0 && disk.f_type == EXT4_SUPER_MAGIC)
        m_replaced = ::open(path.c_str(), O_PATH | O_CLOEXEC);
}

bool CFilesOfOneSave::HasMore(const std::string& than) const {
    return std::ranges::any_of(m_files, [&](const auto& entry) {
        const std::string& temporary = entry.first.first;
        return temporary != than && unfinished.paths.contains(temporary);
    });
}

/// Another process that writes files of the same names could put one of them between ours. A save holds one folder at
/// most, and nothing else when it comes to that, so no two wait for each other.
void CFilesOfOneSave::HoldFolder(const std::string& temporary, const std::string& target) {
    std::unique_lock lock(unfinished.lock);
    if (m_folder || !HasMore(temporary)) return;
    lock.unlock();
    m_folder.emplace(target.substr(0, target.rfind('/') + 1));
}

/// To end the process now would leave a new model with its old materials, so the lock stays until the last of them.
void CFilesOfOneSave::HoldWhole(std::unique_lock<std::recursive_mutex> lock) {
    if (HasMore({})) {
        m_lock = std::move(lock);
    } else {
        m_lock = {};
        lock = {};
        m_folder.reset();
    }
}

/// Each file once, so that nothing takes time between the renames of two that belong together.
bool CFilesOfOneSave::Sync() {
    return std::ranges::all_of(m_files, [](auto& entry) {
        auto& [names, isOnDisk] = entry;
        if (isOnDisk) return true;
        int file = ::open(names.first.c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) file = ::open(names.second.c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) return true; // it was given up
        isOnDisk = ::fsync(file) == 0;
        const int failure = errno;
        ::close(file);
        errno = failure;
        return isOnDisk;
    });
}

/// By a name that the system lets only one process have; a script may hold a lock on the folder while it runs us.
CFolderTurn::CFolderTurn(const std::string& folder) : m_socket(::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
    struct stat info {};
    ::stat(folder.empty() ? "." : folder.c_str(), &info);
    const std::string name = "ombrevax-" + std::to_string(info.st_dev) + '-' + std::to_string(info.st_ino);
    sockaddr_un address{AF_UNIX, {}};
    name.copy(address.sun_path + 1, name.size()); // after a 0 it is no file's
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    constexpr std::chrono::milliseconds kPause(1);
    const auto start = std::chrono::steady_clock::now();
    while (::bind(m_socket, reinterpret_cast<const sockaddr*>(&address), size) != 0 && errno == EADDRINUSE) {
        if (std::chrono::steady_clock::now() - start >= unfinished.patience.load()) {
            // Whoever takes longer has been stopped, and would cost each file that time.
            unfinished.patience = std::chrono::seconds(0);
            break;
        }
        std::this_thread::sleep_for(kPause);
    }
}

CFolderTurn::~CFolderTurn() {
    if (m_socket >= 0) ::close(m_socket);
}

CNameClaims::~CNameClaims() {
    const std::lock_guard lock(unfinished.lock);
    for (const auto& list : m_lists) LeaveList(list);
    g_model.clear();
}

/// Without the file's number, which some disks change while it lies there.
CNameClaims::CState CNameClaims::GetState(const struct stat& file) {
    return {file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec};
}

bool CNameClaims::AllowToReplace(const CString& path) {
    struct stat info {};
    if (::stat(ToUtf8(path).c_str(), &info) != 0) return false;
    // The disk's clock may be another one, so this tells only of a run that was quicker than the start of this one.
    const auto sinceEpoch = std::chrono::seconds(info.st_ctim.tv_sec) + std::chrono::nanoseconds(info.st_ctim.tv_nsec);
    const std::chrono::system_clock::time_point named(sinceEpoch); // when it got its name, not its last byte
    if (named <= m_start || named > std::chrono::system_clock::now()) m_replaceable[ToUtf8(path)] = GetState(info);
    return true;
}

/// Gives a folder's list, or -1 where no file can be made; then nobody else makes one.
int CNameClaims::JoinList(const std::string& path) {
    constexpr size_t kMostLists = 200; // a process may not open many more files than that; the oldest goes
    auto list = std::ranges::find(m_lists, path, &std::pair<std::string, int>::first);
    if (list != m_lists.end() && HasName(list->second, path)) return list->second;
    if (list == m_lists.end() && m_lists.size() == kMostLists) list = m_lists.begin();
    if (list != m_lists.end()) {
        LeaveList(*list);
        m_lists.erase(list);
    }
    const int file = OpenList(path);
    if (file >= 0) unfinished.lists.insert(m_lists.emplace_back(path, file));
    return file;
}

bool CNameClaims::Take(const CString& path, const CString& model, bool isShared) {
    const std::string full = ToUtf8(path), folder = full.substr(0, full.rfind('/') + 1);
    const std::string spelling = full.substr(folder.size());
    const CFolderTurn alone(folder);
    const std::lock_guard lock(unfinished.lock);
    const std::string names = folder + ".ombrevax-names";
    int list = JoinList(names);
    const bool ignoresCase = ::access((folder + ".OMBREVAX-NAMES").c_str(), F_OK) == 0;
    const std::string name = ignoresCase ? ToUtf8(CString(FromUtf8(spelling)).MakeLower()) : spelling;
    const size_t modelHash = std::hash<std::string>()(FollowLinks(ToUtf8(model)));

    // Each name has a stretch of the list, in which only the byte of one model is locked.
    constexpr off_t kNames = off_t(1) << 40, kModels = off_t(1) << 22;
    const off_t start = off_t(std::hash<std::string>()(name) % kNames + 1) * kModels;
    const off_t own = start + off_t(modelHash % kModels);
    off_t locked = -1;
    constexpr int kMostTries = 1000; // as whoever leaves last locks the whole list, from 0 on, and removes it
    for (int i = 0; i < kMostTries && list >= 0; ++i) {
        locked = FindLockedInList(list, start, kModels);
        if (locked >= start && (locked != own || !isShared)) return false;
        if (locked != 0 && LockInList(list, own, 1, F_RDLCK) && HasName(list, names)) break;
        list = JoinList(names);
    }
    // Runs in two containers get no turns, so both may have found it free: then neither takes it.
    const off_t met = list >= 0 ? FindLockedInList(list, start, kModels) : -1;
    if (met >= start && (met != own || !isShared)) {
        LockInList(list, own, 1, F_UNLCK);
        return false;
    }
    g_model = std::to_string(modelHash);
    m_sharesNames = m_sharesNames || locked == own;

    struct stat info {};
    if (locked == own || ::stat(full.c_str(), &info) != 0) return true;
    const CState* const old = FindValue(m_replaceable, full);
    if (old && *old == GetState(info)) return true;
    char found[std::numeric_limits<size_t>::digits10 + 1];
    const ssize_t size = ::getxattr(full.c_str(), kModelNote, found, sizeof found);
    // On a disk without notes it will be of the run that has shared other names.
    return size < 0 ? errno == EOPNOTSUPP && m_sharesNames : std::string_view(found, size_t(size)) == g_model;
}
