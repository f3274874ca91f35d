/*
 * Copies, moves, renames and deletes, arranged so that a failure on the way leaves the old state
 * or a whole new one for the item at hand. The public functions resolve their paths and give the
 * work to COperation::Run, which turns exceptions into false and a message. Transfer first tries
 * to rename; where that can't be done it copies into a CStage beside the target and renames the
 * whole copy into place. What gets replaced passes through Discard, and the source of a move goes
 * last. Items finished before a failure stay as they are.
 */
#include "zortools/shell/files/ShellOperations.h"

#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/shell/files/Gio.h"
#include "zortools/shell/files/Texts.h"

#include <array>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

/// Ends an operation; without a text because the user said so.
struct Stop {
    CString reason;
};

CString ToText(const fs::path& path) { return FromUtf8(path.native()); }

/// Its folders are resolved, but not the last name, which may be a link.
fs::path ToPath(CString text) {
    // With a closing slash the path would have an empty last name.
    fileRemoveSlashTermination(text);
    const fs::path path = fs::absolute(ToUtf8(text));
    // "." and ".." are no names of their own, so they are resolved whole. Otherwise, with
    // /home/link leading to /data, "/home/link/x" becomes "/data/x", even if x is a link itself.
    const bool isNamed = path.filename() != "." && path.filename() != "..";
    return isNamed ? fs::weakly_canonical(path.parent_path()) / path.filename() : fs::weakly_canonical(path);
}

// Looks at the link itself, so one that leads nowhere still counts as there.
bool Exists(const fs::path& path) { return fs::exists(fs::symlink_status(path)); }

// Compares name by name, so /a/bc is not within /a/b. A path is within itself.
bool IsWithin(const fs::path& path, const fs::path& folder) {
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

/// Changes when a file is written to or replaced; all folders have the same.
std::array<int64_t, 4> GetStamp(const fs::path& path) {
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return {};
    // RemoveCopied empties folders before it removes them, which changes their time; with the time
    // in the stamp they would no longer match.
    if (S_ISDIR(status.st_mode)) return {S_IFDIR};
    return {status.st_mode & S_IFMT, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

/// Waits until a file, or the entries of a folder, are on the disk. A full or failing one may say so only now.
void Sync(const fs::path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return sync(); // we may write what we may not read
    // errno is taken at once, as close may overwrite it.
    const int failure = fsync(file) == 0 ? 0 : errno;
    close(file);
    if (failure != 0 && failure != EINVAL) // some file systems can't be asked
        throw fs::filesystem_error("", path, {failure, std::generic_category()});
}

/// With all that it holds. Links are no more than entries.
void SyncAll(const fs::path& path) {
    const fs::file_status status = fs::symlink_status(path);
    if (fs::is_directory(status))
        for (const fs::path& child : fs::directory_iterator(path)) SyncAll(child);
    // Opening a link would follow it and sync its target instead.
    if (!fs::is_symlink(status)) Sync(path);
}

/// A hidden folder beside a target, in which its copy grows until it is whole.
class CStage {
public:
    // Being in the target's own folder puts the copy on the same volume, so the last step is a
    // mere rename. For /b/x the copy grows at a path like /b/.copy-k3Q9zA/copy; mkdtemp picks the
    // letters and lets none but the owner in.
    explicit CStage(const fs::path& target) {
        std::string name = target.parent_path() / ".copy-XXXXXX";
        if (!mkdtemp(name.data())) throw fs::filesystem_error("", target, {errno, std::generic_category()});
        m_folder = name;
    }
    // Clears away a partial copy on whatever way out; after success just the empty folder is left.
    // A destructor must not throw, so failures are passed over.
    ~CStage() {
        std::error_code ignored;
        fs::remove_all(m_folder, ignored);
    }
    fs::path GetPath() const { return m_folder / "copy"; }

private:
    fs::path m_folder;
};

/// All of it or, where something in it can't be deleted, no more than what lies before that.
void DeleteForGood(const fs::path& path) {
    const CStage aside(path); // from where we may not take it away, nothing of it goes
    fs::rename(path, aside.GetPath());
    std::error_code failure;
    fs::remove_all(aside.GetPath(), failure);
    if (!failure) return;
    // Has to come before the throw, because the destructor of `aside` deletes what still lies in
    // it.
    fs::rename(aside.GetPath(), path);
    throw fs::filesystem_error("", path, failure);
}

// Names up to eight items, folders with their path and files without; of ten, eight are listed and
// "..." follows, while the number given is still ten. "No" is the default button.
bool AskToDelete(const CStringArray& paths, unsigned question) {
    constexpr size_t kListed = 8;
    CString list;
    for (size_t i = 0; i < std::min(paths.size(), kListed); i++)
        list += (i > 0 ? L"\n" : L"") + (fileIsDirectory(paths[i], false) ? paths[i] : fileStripPath(paths[i]));
    if (paths.size() > kListed) list += L"\n...";
    return CMessageBox(FormatString(question, int(paths.size()), list), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) ==
           IDYES;
}

class COperation {
public:
    COperation(int flags, CWnd* owner, CNameMapping* mapping) : m_flags(flags), m_owner(owner), m_mapping(mapping) {
        if (mapping) *mapping = {};
    }

    // Work reports trouble by throwing. A Stop brings its own text or none, and a filesystem_error
    // names its first path, so whoever throws one must put the path to blame there. Other
    // exceptions pass through.
    template <class Work> bool Run(Work work) {
        CString reason;
        try {
            const CExWaitCursor wait;
            work();
            return true;
        } catch (const Stop& stop) {
            reason = stop.reason;
        } catch (const fs::filesystem_error& error) {
            reason = ToText(error.path1()) + L": " + CString(FromUtf8(error.code().message()));
        }
        // The progress window closes before the message opens.
        m_progress = nullptr;
        if (!reason.IsEmpty() && !(m_flags & SHELL_SILENT)) CMessageBox(reason, MB_OK | MB_ICONWARNING);
        return false;
    }

    /// Many a volume has no trash; there the user decides.
    void Discard(const CStringArray& paths) {
        // Whatever the trash refuses is gathered, so that the user is asked once for the lot. A
        // missing path ends the work, but what came before it is already in the trash.
        CStringArray left;
        for (const CString& path : paths) {
            if (!Exists(ToUtf8(path)))
                throw fs::filesystem_error("", ToUtf8(path),
                                           std::make_error_code(std::errc::no_such_file_or_directory));
            if (!g_file_trash(ToGFile(path).get(), nullptr, nullptr)) left.Add(path);
        }
        if (left.IsEmpty()) return;
        // A silent operation can't ask, so it fails without deleting anything for good.
        if (m_flags & SHELL_SILENT || !AskToDelete(left, TEXT_DELETE_FOR_GOOD)) throw Stop{};
        for (const CString& path : left) DeleteForGood(ToUtf8(path));
    }

    void Transfer(const fs::path& source, fs::path target, bool moves, bool renames) {
        if (!Exists(source))
            throw fs::filesystem_error("", source, std::make_error_code(std::errc::no_such_file_or_directory));
        // Must come before the checks below: a file copied into its own folder has another name
        // from here on, and is no longer taken for itself.
        if (renames && Exists(target)) target = MakeFreeName(target);
        // The same folder can be reached by two paths, as with a bind mount. Replacing the target
        // would then discard the source.
        const bool isMountedTwice =
            source.filename() == target.filename() && fs::equivalent(source.parent_path(), target.parent_path());
        // A folder copied into itself would keep growing. The other way round, moving /a/b/b to
        // /a/b would discard /a/b with the source still in it.
        if (isMountedTwice || IsWithin(target, source) || IsWithin(source, target))
            throw Stop{FormatString(TEXT_INTO_ITSELF, ToText(source))};
        const bool replaces = Exists(target);
        if (replaces && !fileAskForReplace(ToText(target))) throw Stop{};

        if (moves && MoveInPlace(source, target, replaces)) return;
        const CStage stage(target);
        // The list belongs to one source; left over entries would make RemoveCopied delete files
        // of an earlier one.
        m_copied.clear();
        Copy(source, stage.GetPath());
        // The source of a move is deleted below, so its copy has to be on the disk first.
        if (moves) SyncAll(stage.GetPath());
        // Looked up again, since copying can take long. Who has agreed to replace isn't asked
        // twice, and the old target goes only now that the new one is whole.
        if (Exists(target)) {
            if (!replaces && !fileAskForReplace(ToText(target))) throw Stop{}; // it came meanwhile
            Discard({ToText(target)});
        }
        fs::rename(stage.GetPath(), target);
        // Walks the source tree, so it has to come before RemoveCopied.
        CopyFolderRights(source, target);
        if (!moves) return;
        // The rename is an entry in the parent folder; until that is on the disk, a crash could
        // lose the new name after the source is gone.
        Sync(target.parent_path());
        RemoveCopied(source);
    }

private:
    /// Moves by renaming; false when that takes a copy. What is replaced goes only once the source has proved movable.
    bool MoveInPlace(const fs::path& source, const fs::path& target, bool replaces) {
        // When replacing, the source first moves to a free name beside the target. This shows that
        // it can be moved while the old target is still untouched.
        const fs::path first =
            replaces ? fs::path(ToUtf8(fileCreateUniqueName(ToText(target.parent_path() / ".moving"), true))) : target;
        std::error_code failure;
        fs::rename(source, first, failure);
        // Nothing has changed yet, so Transfer can go on with a copy.
        if (failure == std::errc::cross_device_link) return false;
        if (failure) throw fs::filesystem_error("", source, failure);
        if (first == target) return true;
        try {
            if (Exists(target))
                Discard({ToText(target)}); // where letter case doesn't count, it may have been the source
            fs::rename(first, target);
        } catch (...) {
            // If the user refuses or discarding fails, the source gets its old name back before
            // the exception goes on.
            fs::rename(first, source);
            throw;
        }
        return true;
    }

    fs::path MakeFreeName(const fs::path& taken) {
        const CString name = fileCreateUniqueName(ToText(taken), true);
        if (m_mapping) {
            m_mapping->oldPaths.Add(ToText(taken));
            m_mapping->newPaths.Add(name);
        }
        return ToUtf8(name);
    }

    void Copy(const fs::path& source, const fs::path& target) {
        // Opened with the first item that is really copied, so a move by renaming shows no window.
        if (!m_progress && !(m_flags & SHELL_SILENT)) {
            m_progress = GetUserInterface().OpenProgress(0, m_owner, {}, LoadStringW(TEXT_COPYING));
            m_progress->SetStep(1);
        }
        if (m_progress) m_progress->SetStatus(ToText(source.filename()));
        if (m_progress && m_progress->CheckCancelButton()) throw Stop{};
        // The stamp is taken before the content is read, so a write during the copy makes it
        // differ later.
        m_copied.emplace_back(source, GetStamp(source));
        if (fs::is_directory(fs::symlink_status(source))) {
            fs::create_directory(target);
            for (const fs::path& child : fs::directory_iterator(source)) Copy(child, target / child.filename());
            // Set after the children, as each new entry changes the folder's time.
            return fs::last_write_time(target, fs::last_write_time(source));
        }

        const GioPtr<GCancellable> cancel(g_cancellable_new());
        auto tell = [&](goffset done, goffset all) {
            if (!m_progress) return;
            // 50 of 200 bytes give 25. An empty file has a total of 0, which must not become the
            // divisor.
            m_progress->SetPos(int(100 * done / std::max<goffset>(all, 1)));
            if (m_progress->CheckCancelButton()) g_cancellable_cancel(cancel.get());
        };
        GError* error = nullptr;
        // Links are copied as links. GIO wants a plain C function, so the lambda captures nothing
        // and gets `tell` through the data pointer.
        g_file_copy(
            ToGFile(ToText(source)).get(), ToGFile(ToText(target)).get(),
            GFileCopyFlags(G_FILE_COPY_NOFOLLOW_SYMLINKS | G_FILE_COPY_ALL_METADATA), cancel.get(),
            [](goffset done, goffset all, void* data) { (*static_cast<decltype(tell)*>(data))(done, all); }, &tell,
            &error);
        const CString reason = error ? ToText(source) + L": " + CString(FromUtf8(error->message)) : CString();
        g_clear_error(&error);
        // Comes before the reason, so that a cancel isn't reported to the user as an error.
        if (g_cancellable_is_cancelled(cancel.get())) throw Stop{};
        if (!reason.IsEmpty()) throw Stop{reason};
    }

    /// What was made or written to during the copy has no whole copy, and stays.
    void RemoveCopied(const fs::path& source) {
        // Backwards, files go before the folder that holds them. A file whose stamp differs is
        // skipped, and its folder then fails as not empty, which is no error here.
        for (auto each = m_copied.rbegin(); each != m_copied.rend(); ++each) {
            std::error_code failure;
            if (GetStamp(each->first) == each->second) fs::remove(each->first, failure);
            if (failure && failure != std::errc::directory_not_empty)
                throw fs::filesystem_error("", each->first, failure);
        }
        // The copy stays too, so what changed exists twice and the user is told.
        if (Exists(source)) throw Stop{FormatString(TEXT_CHANGED_MEANWHILE, ToText(source))};
    }

    /// Last of all: a folder that can't be written could be neither filled nor cleared away.
    static void CopyFolderRights(const fs::path& source, const fs::path& target) {
        const fs::file_status status = fs::symlink_status(source);
        if (!fs::is_directory(status)) return;
        // Children first: once a folder has lost its rights, those below it could be out of reach.
        for (const fs::path& child : fs::directory_iterator(source)) CopyFolderRights(child, target / child.filename());
        std::error_code ignored; // some file systems know none
        fs::permissions(target, status.permissions(), ignored);
    }

    int m_flags;
    CWnd* m_owner;
    CNameMapping* m_mapping;
    std::unique_ptr<CProgressWindow> m_progress;
    std::vector<std::pair<fs::path, std::array<int64_t, 4>>> m_copied; // with their stamps, folders before their files
};

}

bool ShellCopyFiles(const CStringArray& sources, const CString& folder, int flags, CWnd* owner, CNameMapping* mapping) {
    if (sources.empty() || folder.IsEmpty()) return false;
    COperation operation(flags, owner, mapping);
    return operation.Run([&] {
        // Throws when the folder doesn't exist. Being inside Run, that becomes a message.
        const fs::path destination = fs::canonical(ToUtf8(folder));
        const bool moves = flags & SHELL_MOVE;
        // Looks at the whole list before anything is touched. Moving into the same folder, or
        // copying a folder beside itself, ends the operation without a message.
        for (const CString& source : sources)
            if (const fs::path path = ToPath(source); path.parent_path() == destination)
                if (moves || fs::is_directory(fs::symlink_status(path))) throw Stop{};
        for (const CString& source : sources) {
            const fs::path path = ToPath(source);
            // The last argument is true for a file copied into its own folder, which then gets a
            // free name instead of a question about replacing.
            operation.Transfer(path, destination / path.filename(), moves, path.parent_path() == destination);
        }
    });
}

bool ShellDeleteFiles(const CStringArray& paths, int flags, CWnd* owner) {
    if (paths.empty() || (!(flags & SHELL_SILENT) && !AskToDelete(paths, TEXT_DELETE_QUESTION))) return false;
    COperation operation(flags, owner, nullptr);
    return operation.Run([&] {
        CStringArray resolved;
        // ToPath takes off the closing slash, with which the system would follow a link to its
        // folder instead of treating the link itself.
        for (const CString& path : paths) resolved.Add(ToText(ToPath(path)));
        operation.Discard(resolved);
    });
}

bool ShellRenameFiles(const CStringArray& oldPaths, const CStringArray& newPaths, int flags, CWnd* owner,
                      CNameMapping* mapping) {
    if (oldPaths.size() != newPaths.size()) return false;
    COperation operation(flags, owner, mapping);
    // The pairs are done in order, so the result of one can be in the way of the next. A pair with
    // the same resolved path is skipped, as its source would stand in its own way.
    return operation.Run([&] {
        for (size_t i = 0; i < oldPaths.size(); i++)
            if (const fs::path from = ToPath(oldPaths[i]), to = ToPath(newPaths[i]); from != to)
                operation.Transfer(from, to, true, flags & SHELL_RENAME_ON_COLLISION);
    });
}

bool ShellRenameFiles(const CString& oldPath, const CString& newPath, int flags, CWnd* owner, CNameMapping* mapping) {
    return ShellRenameFiles(CStringArray{oldPath}, CStringArray{newPath}, flags, owner, mapping);
}
