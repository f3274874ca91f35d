#pragma once

#include "platform/core/File.h"

#include <array>
#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

/// The file that a name leads to over links, also where that is still to be written.
std::string FollowLinks(std::string path);

/// Writes a file that replaces the old one only when it is whole: the bytes go into a temporary file beside the
/// target, and `Commit` renames it. Without `Commit` the target stays as it was. The new file has the owner, the group,
/// the mode and the access list of the old one.
class CSafeFile : public CFile {
public:
    CSafeFile() = default;
    explicit CSafeFile(const CString& path);
    ~CSafeFile() override;

    /// A new file gets that mode, as far as the process's mask allows.
    bool Create(const CString& path, CFileException* reason = nullptr, mode_t mode = 0666);
    /// Where the bytes go until then, for another process that writes them.
    CString GetFilledPath() const { return FromUtf8(m_temporary.empty() ? m_target : m_temporary); }
    /// For that process: removes such a file if the one that made it was killed.
    static void RemoveAbandoned(const CString& filled);
    /// Throws when a byte could not be kept; the old file is whole then.
    void Commit();
    void Abort() override;

    /// Copies a file, and who may read it, to a name that is free. False when it isn't, be it only at the end.
    static bool CopyToFree(const CString& source, const CString& path);

    /// For a process that is about to end in the middle of its work: removes all temporary files, and from here on
    /// lets no other thread begin a file or put one in its place.
    static void AbandonAll();

private:
    bool Sync() const;
    bool Overwrite();

    std::string m_target;    // what the temporary file becomes; links are followed
    std::string m_temporary; // empty when the target is no plain file (a pipe, a device) and is written directly
    int m_lock = -1;         // holds the temporary file until it has its place
    bool m_replacesBytes = false;
    bool m_keepsOldFile = false; // which a new one cannot replace: only its owner could hand that over
};

/// Keeps a folder from all other processes and threads that ask for it in this way, as long as it lasts. It does not
/// wait for good, and where the system cannot see to that, all go on without.
class CFolderTurn {
public:
    /// With "/" at its end; empty for the current one.
    explicit CFolderTurn(const std::string& folder);
    ~CFolderTurn();
    CFolderTurn(const CFolderTurn&) = delete;
    CFolderTurn& operator=(const CFolderTurn&) = delete;

private:
    const int m_socket; // whose name is free when it closes
};

/// The files that this thread writes as long as it lasts belong together, as a model and its materials: none of them
/// replaces an old one before all are on the disk. What is still open then is whole and has been flushed, and until it
/// has its place, too, `AbandonAll` waits, and so does whoever else saves several files to that folder.
class CFilesOfOneSave {
public:
    /// `check` is called with each file just before it gets its place, and throws when that would cost what others have
    /// written meanwhile.
    explicit CFilesOfOneSave(std::function<void(const CString& path)> check);
    ~CFilesOfOneSave();
    CFilesOfOneSave(const CFilesOfOneSave&) = delete;
    CFilesOfOneSave& operator=(const CFilesOfOneSave&) = delete;

private:
    friend class CSafeFile;
    bool Sync();
    bool HasMore(const std::string& than) const;
    void HoldFolder(const std::string& temporary, const std::string& target);
    void HoldReplaced(const std::string& path);
    void HoldWhole(std::unique_lock<std::recursive_mutex> lock);

    CFilesOfOneSave* const m_outer;
    const std::function<void(const CString&)> m_check;
    // The temporary one, and what it becomes; whether its bytes are on the disk.
    std::map<std::pair<std::string, std::string>, bool> m_files;
    int m_replaced = -1;
    // Held while only some of the files have their places.
    std::optional<CFolderTurn> m_folder;
    std::unique_lock<std::recursive_mutex> m_lock;
};

/// Keeps names for the results of models from all other processes and threads, as long as it lasts. Only whoever makes
/// them of the same model may have the same names.
class CNameClaims {
public:
    explicit CNameClaims(std::chrono::system_clock::time_point start) : m_start(start) {}
    ~CNameClaims();
    CNameClaims(const CNameClaims&) = delete;
    CNameClaims& operator=(const CNameClaims&) = delete;

    /// Lets a name be taken although it has a file, as long as that stays as it is now; but not one written since the
    /// start. False when there is none.
    bool AllowToReplace(const CString& path);
    /// False when somebody else has claimed the name for another model, or for any if it isn't to be shared, or has
    /// written a file of that name that was not made of this one. Whether there is a file of that name can be trusted
    /// only afterwards. What this thread saves from then on tells that it was made of the model.
    bool Take(const CString& path, const CString& model, bool isShared = true);

private:
    using CState = std::array<int64_t, 3>; // size and time
    static CState GetState(const struct stat& file);
    int JoinList(const std::string& path);

    const std::chrono::system_clock::time_point m_start;
    std::map<std::string, CState> m_replaceable;
    bool m_sharesNames = false;                       // with another run over the same models
    std::vector<std::pair<std::string, int>> m_lists; // of the folders: a hidden file, in which each name locks a byte
};
