/*
 * Answers questions about files and folders on disk, and creates, finds and removes them, through
 * std::filesystem with error codes and through POSIX calls for locks, access rights and time
 * stamps. Two pieces of state outlast a call. One is the process's temporary folder, made at the
 * first request for a temporary name and marked as in use by a lock. The other is a cache of
 * folder listings for each thread, which finds names in any letter case. The search for a name
 * runs from fileFindNamed through FindBelow and FindComponent, one component at a time, to
 * GetNames.
 */
#include "zortools/foundation/files/FileSystem.h"

#include "platform/core/Exceptions.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <linux/magic.h>
#include <map>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>
#include <unordered_map>

namespace fs = std::filesystem;

namespace {

fs::path ToNative(const CString& path) { return ToUtf8(path); }
CString FromNative(const fs::path& path) { return FromUtf8(path.native()); }

/// Opens a folder and holds it until that is closed; -1 when another process does, or on a disk without locks.
int HoldFolder(const fs::path& path) {
    // O_NOFOLLOW refuses a link under this name. The lock hangs on the open descriptor and so ends
    // with a killed process, too; O_CLOEXEC keeps programs started from here from holding it on.
    const int folder = ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    // The folder may have been removed between the opening and the lock, which then holds a folder
    // without a name. The second test notices that and leaves ENOENT in errno.
    if (folder < 0 || (::flock(folder, LOCK_EX | LOCK_NB) == 0 && ::access(path.c_str(), F_OK) == 0)) return folder;
    // The closing may change errno, by which the constructor below decides whether to try again.
    const int reason = errno;
    ::close(folder);
    errno = reason;
    return -1;
}

/// The process's own folder for temporary files; it goes with that or, if killed, with the next one of the same user.
class CTemporaryFolder {
public:
    // Set last in the constructor and reset first in the destructor, so that others can ask for
    // the folder without causing it to be made.
    static inline std::atomic<const CTemporaryFolder*> current = nullptr;

    CTemporaryFolder() {
        std::error_code failure;
        fs::path folder = fs::temp_directory_path(failure);
        if (failure) folder = "/tmp";
        const std::string start = "ombrevax-tmp-";
        for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end; entry.increment(failure)) {
            if (!entry->path().filename().native().starts_with(start)) continue;
            // The folder of a running process is locked, which gives -1 here and leaves it alone.
            const int abandoned = HoldFolder(entry->path());
            if (abandoned < 0) continue;
            struct stat info {};
            std::error_code ignored;
            // The lock is held during the removal, so that no other process works on the same
            // leftovers. Folders of other users stay.
            if (::fstat(abandoned, &info) == 0 && info.st_uid == ::geteuid()) fs::remove_all(entry->path(), ignored);
            ::close(abandoned);
        }
        // Stays open until the process ends, because closing it would give up the lock and make
        // the folder look abandoned.
        int held = -1;
        do { // again where another process has just taken it for abandoned
            std::string name = (folder / (start + "XXXXXX")).native();
            // Fills in the X characters in place and makes the folder with rights for its owner
            // only. If the first attempt fails, m_path stays empty and GetPath throws.
            if (!::mkdtemp(name.data())) break;
            m_path = name + '/';
            held = HoldFolder(name);
        } while (held < 0 && (errno == EWOULDBLOCK || errno == ENOENT));
        current = this;
    }
    ~CTemporaryFolder() {
        current = nullptr;
        Remove();
    }
    void Remove() const {
        std::error_code ignored;
        if (!m_path.empty() && m_owner == ::getpid()) fs::remove_all(m_path, ignored);
    }
    bool Contains(const fs::path& path) const {
        // Both texts end with "/", so the folder itself counts as inside and a longer name beside
        // it does not: for "/tmp/a/", the path "/tmp/a" becomes "/tmp/a/" and matches, while
        // "/tmp/ab" becomes "/tmp/ab/" and does not.
        const fs::path inner = path.lexically_normal() / "", folder = fs::path(m_path).lexically_normal();
        return !m_path.empty() && inner.native().starts_with(folder.native());
    }
    const std::string& GetPath() const {
        if (m_path.empty()) throw CFileException(CFileException::accessDenied, L"temporary folder");
        return m_path;
    }

private:
    std::string m_path;
    pid_t m_owner = ::getpid(); // a forked child leaves the folder alone
};

/// Where a temporary file or folder with the last component of `name` belongs.
CString GetTemporaryPath(CString name) {
    // Made by the first call, even when several threads arrive at once, and destroyed at a normal
    // exit.
    static const CTemporaryFolder folder;
    fileRemoveSlashTermination(name);
    // Without a "/" the search gives -1 and the whole name is taken; "a/b/" has lost its last "/"
    // and gives "b".
    return FromUtf8(folder.GetPath()) + name.Mid(name.ReverseFind(L'/') + 1);
}

/// The names in a folder by their spelling in lower case.
using FolderNames = std::unordered_map<std::wstring, fs::path>;

/// Names that are no UTF-8 were made under an older code page.
std::wstring GetLowerCase(const fs::path& name) { return FromNarrowText(name.native()).MakeLower().Str(); }

FolderNames ListNames(const fs::path& folder) {
    FolderNames names;
    std::error_code failure;
    for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end; entry.increment(failure)) {
        const fs::path name = entry->path().filename();
        const auto [known, isNew] = names.try_emplace(GetLowerCase(name), name);
        // Names that differ only in letter case share a key. The smaller one is kept, so that the
        // choice does not depend on the order in which the disk lists them: "WOOD.png" wins over
        // "Wood.png".
        if (!isNew && name < known->second) known->second = name;
    }
    return names;
}

/// Lists a folder again only when it has changed: models may name thousands of files that are not there. A large one
/// that changes all the time, as when the results go there, takes a small share of the time.
const FolderNames& GetNames(const fs::path& folder) {
    using Clock = std::chrono::steady_clock;
    struct Listing {
        std::optional<int64_t> time{}; // of the folder's last change
        Clock::time_point rest{};      // until then the names may be a moment old
        FolderNames names{};
    };
    constexpr size_t kMost = 64, kLarge = 1000;
    // One cache for each thread needs no lock. Device and inode as the key let different spellings
    // of a folder share a listing.
    static thread_local std::map<std::pair<dev_t, ino_t>, Listing> listings;
    const auto toNumber = [](const timespec& time) { return int64_t(time.tv_sec) * 1'000'000'000 + time.tv_nsec; };
    // The clock is read before the folder's time, and that before the listing, so a change in
    // between shows up as a newer time at the next call.
    timespec now{}; // as time stamps have it
    ::clock_gettime(CLOCK_REALTIME_COARSE, &now);
    struct stat info {};
    ::stat(folder.c_str(), &info);
    const int64_t time = toNumber(info.st_mtim);
    // At 64 folders the whole cache goes, before `listing` is taken from it. The reference
    // returned below is therefore good only until the same thread calls again.
    if (listings.size() == kMost) listings.clear();
    Listing& listing = listings[{info.st_dev, info.st_ino}];
    if (const auto start = Clock::now(); listing.time != time && start >= listing.rest) {
        listing.names = ListNames(folder);
        // A folder that took 5 ms to list is not listed again for about 100 ms, even if it
        // changes.
        if (listing.names.size() > kLarge) listing.rest = Clock::now() + 20 * (Clock::now() - start);
        listing.time.reset();
        // Stamps advance in ticks, so a file added in the same tick as the listing would not
        // change the folder's time. The time is kept only when it is older than the current tick;
        // without it the next call lists again, unless the folder rests.
        if (time < toNumber(now)) listing.time = time; // else it may change once more at that time
    }
    return listing.names;
}

/// Finds one component of a name, in exactly its letter case or in any.
std::optional<fs::path> FindComponent(const fs::path& folder, const fs::path& component) {
    std::error_code failure;
    // The exact name costs one look at the disk, so the listing is needed only when that fails.
    if (const fs::path exact = folder / component; fs::exists(exact, failure)) return exact;
    const fs::path* const found = FindValue(GetNames(folder), GetLowerCase(component));
    return found ? std::optional(folder / *found) : std::nullopt;
}

// Each step starts in the folder that the last one found, so every component may differ in letter
// case: "Maps/wood.PNG" can lead to "maps/Wood.png". `name` has to be relative, because joining an
// absolute path would replace the folder.
std::optional<fs::path> FindBelow(fs::path folder, const fs::path& name) {
    for (const fs::path& component : name) {
        const std::optional<fs::path> found = FindComponent(folder, component);
        if (!found) return {};
        folder = *found;
    }
    return folder;
}

/// Removes a folder's files, and its subfolders if wanted.
void EmptyFolder(const fs::path& folder, bool withSubfolders, const CStringArray& keepExtensions) {
    std::error_code failure;
    // The entries are gathered first, since removing them during the iteration leaves open what
    // the iterator still returns.
    std::vector<fs::directory_entry> entries;
    for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end; entry.increment(failure))
        entries.push_back(*entry);
    for (const fs::directory_entry& entry : entries) {
        // The entry's own type is asked, so a link to a folder is treated as a file and its target
        // is not entered.
        if (entry.symlink_status(failure).type() == fs::file_type::directory) {
            if (!withSubfolders) continue;
            EmptyFolder(entry.path(), true, keepExtensions);
        } else if (FindInStringArray(keepExtensions, fileGetExtension(FromNative(entry.path())), false) >= 0) {
            continue;
        }
        // A subfolder that still holds a kept file is not empty, so its removal fails and it
        // stays.
        fs::remove(entry.path(), failure);
    }
}

}

// Follows links: one that leads nowhere counts as missing.
bool fileExists(const CString& path) {
    std::error_code ignored;
    return fs::exists(ToNative(path), ignored);
}

bool fileIsPlainOrFree(const CString& path) {
    std::error_code ignored;
    const fs::file_status status = fs::symlink_status(ToNative(path), ignored);
    return fs::is_regular_file(status) || !fs::exists(status);
}

uint64_t fileGetSize(const CString& path) {
    std::error_code ignored;
    return fs::file_size(ToNative(path), ignored);
}

bool fileGetCreationDate(const CString& path, CTime& time) {
    struct statx info {};
    if (::statx(AT_FDCWD, ToUtf8(path).c_str(), 0, STATX_BTIME, &info) != 0) return false;
    // Where the disk records no time of creation, the bit is not set and the time becomes 0, still
    // with success.
    time = CTime(info.stx_mask & STATX_BTIME ? info.stx_btime.tv_sec : 0);
    return true;
}

bool fileGetLastWriteDate(const CString& path, CTime& time) {
    struct stat info {};
    if (::stat(ToUtf8(path).c_str(), &info) != 0) return false;
    time = CTime(info.st_mtime);
    return true;
}

bool fileSetLastWriteDate(const CString& path, const CTime& time) {
    // The first entry, the time of the last access, is left as it is.
    const timespec times[] = {{0, UTIME_OMIT}, {time.GetTime(), 0}};
    return ::utimensat(AT_FDCWD, ToUtf8(path).c_str(), times, 0) == 0;
}

bool fileIsOnNetworkDrive(const CString& path) {
    constexpr uint32_t kRemote[] = {NFS_SUPER_MAGIC,  SMB_SUPER_MAGIC, CIFS_SUPER_MAGIC, SMB2_SUPER_MAGIC,
                                    CEPH_SUPER_MAGIC, AFS_FS_MAGIC,    V9FS_MAGIC};
    struct statfs volume {};
    return ::statfs(ToUtf8(path).c_str(), &volume) == 0 && std::ranges::count(kRemote, uint32_t(volume.f_type)) > 0;
}

bool fileIsExecutable(const CString& path) {
    std::error_code ignored;
    // Folders carry the execute bit as well, hence the test for a regular file.
    return fs::is_regular_file(ToNative(path), ignored) && ::access(ToUtf8(path).c_str(), X_OK) == 0;
}

bool fileCheckAccess(const CString& path, unsigned access) {
    const auto allows = [](const CString& place, int mode) {
        // AT_EACCESS asks for the effective user, by whose rights files are opened, and not for
        // the real one.
        return ::faccessat(AT_FDCWD, ToUtf8(place).c_str(), mode, AT_EACCESS) == 0;
    };
    if (fileDirectoryExists(path)) return false;
    if (!(access & ACCESS_CREATE) || fileExists(path))
        return allows(path, (access & ACCESS_READ ? R_OK : 0) | (access & (ACCESS_WRITE | ACCESS_CREATE) ? W_OK : 0));
    // A missing file is judged by its folder, which must allow both new entries and passage. For
    // "a.txt" the folder part is empty, and "." is asked instead.
    const CString folder = fileStripName(path);
    return allows(folder.IsEmpty() ? L"." : folder, W_OK | X_OK);
}

CStringArray fileFindFiles(const CString& folder, const CString& pattern, CString* reason) {
    CString path = folder;
    fileSlashTerminate(path);
    CStringArray found;
    std::error_code failure;
    // An empty folder means the current one; "." is only what is listed, and the results have no
    // folder before their names.
    for (fs::directory_iterator entry(ToNative(path.IsEmpty() ? L"." : path), failure), end; !failure && entry != end;
         entry.increment(failure)) {
        const CString name = FromNative(entry->path().filename());
        std::error_code ignored;
        if (fileMatchWilcards(name, pattern)) found.Add(path + name + (entry->is_directory(ignored) ? L"/" : L""));
    }
    if (failure && reason) *reason = FromUtf8(failure.message());
    std::sort(found.begin(), found.end());
    return found;
}

CString fileFindNamed(const CString& folder, const CString& name, bool withFolders) {
    if (name.IsEmpty()) return {};
    const fs::path start = folder.IsEmpty() ? "." : ToNative(folder);
    std::optional<fs::path> found;
    if (!fileIsPathRelative(name) && fileExists(name)) found = ToNative(name);
    // The root is taken off, because joining an absolute path would drop `start`.
    if (!found) found = FindBelow(start, ToNative(name).relative_path()); // "\" is an ordinary character here
    if (!found) {
        CString local = name;
        local.Replace(L'\\', L'/');
        // "C:\tex\wood.png" has become "C:/tex/wood.png" and now "/tex/wood.png". It is looked for
        // as "tex/wood.png" below `start`, and then as "wood.png" in `start` itself.
        if (local.GetLength() > 1 && local[1] == L':') local.Delete(0, 2);
        found = FindBelow(start, ToNative(local).relative_path());
        if (!found && !withFolders) found = FindComponent(start, ToNative(local).filename());
    }
    std::error_code failure;
    const bool isPlain = found && (fs::is_regular_file(*found, failure) || fs::is_directory(*found, failure));
    return isPlain ? FromNative(*found) : CString(); // a device or a pipe may have no end
}

bool fileCreateDirectory(const CString& path, bool withParents) {
    std::error_code failure;
    const fs::path folder = ToNative(path);
    if (fs::is_directory(folder, failure)) return true;
    if (!withParents) return fs::create_directory(folder, failure);
    std::vector<fs::path> made;
    fs::path partial;
    for (const fs::path& component : folder) {
        partial /= component;
        // False without an error when the folder exists already, so `made` lists just those that
        // this call has made.
        if (fs::create_directory(partial, failure)) {
            made.push_back(partial);
        } else if (!fs::is_directory(partial, failure)) {
            // The innermost goes first, as only an empty folder can be removed.
            for (; !made.empty(); made.pop_back()) fs::remove(made.back(), failure);
            return false;
        }
    }
    return true;
}

bool fileRemoveDirectory(const CString& path, bool withSubfolders, bool withContent,
                         const CStringArray* keepExtensions) {
    CString folder = path;
    fileRemoveSlashTermination(folder); // with a "/" behind it, a link would be followed
    std::error_code failure;
    if (fs::symlink_status(ToNative(folder), failure).type() != fs::file_type::directory) return false;
    if (withContent) EmptyFolder(ToNative(folder), withSubfolders, keepExtensions ? *keepExtensions : CStringArray());
    // Refuses a folder that is not empty, so kept files or subfolders make the result false.
    return ::rmdir(ToUtf8(folder).c_str()) == 0;
}

CString fileCreateTmpFolder(const CString& name, bool create) {
    const CString wanted = GetTemporaryPath(name);
    std::error_code failure;
    // With `create`, making the folder is also the test, so two threads that want the same name
    // get different folders. A failure for another reason doesn't count as taken, or the loop
    // would not end.
    const auto isTaken = [&](const CString& folder) { // by another thread, perhaps just now
        return fileExists(folder) || (create && !fs::create_directory(ToNative(folder), failure) && fileExists(folder));
    };
    CString folder = wanted;
    for (int n = 1; isTaken(folder); n++) folder.Format(L"%s%d", wanted, n);
    return folder + L"/";
}

void fileRemoveTmpFolder() {
    if (const CTemporaryFolder* const folder = CTemporaryFolder::current) folder->Remove();
}

CString fileCreateTmpName(const CString& name) { return fileCreateUniqueName(GetTemporaryPath(name)); }

bool fileIsTemporary(const CString& path) {
    const CTemporaryFolder* const folder = CTemporaryFolder::current;
    return folder && folder->Contains(ToNative(path));
}

CString fileCreateUniqueName(const CString& path, bool parenthesised) {
    // The first test follows links and misses one that leads nowhere; the second sees the link
    // itself.
    const auto isFree = [](const CString& name) { return !fileExists(name) && fileIsPlainOrFree(name); };
    if (isFree(path)) return path;
    CString original = path;
    fileRemoveSlashTermination(original);
    const CString stem = fileRemoveExtension(original), extension = fileGetExtension(original);
    CString candidate;
    // The empty candidate starts the first round. The number goes before the last extension only:
    // "x.tar.gz" becomes "x.tar1.gz".
    for (int n = 1; candidate.IsEmpty() || !isFree(candidate); n++)
        candidate = FormatString(parenthesised ? L"%s (%d)%s" : L"%s%d%s", stem, n, extension);
    return candidate;
}

CString fileGetCurrentDirectory() {
    std::error_code ignored;
    CString folder = FromNative(fs::current_path(ignored));
    fileSlashTerminate(folder);
    return folder;
}

bool fileAskForReplace(const CString& path) {
    // "No" is the default button, so that a hasty Enter keeps the file.
    return CMessageBox(FormatString(TEXT_FILE_EXISTS, path), MB_YESNO | MB_DEFBUTTON2) == IDYES;
}
