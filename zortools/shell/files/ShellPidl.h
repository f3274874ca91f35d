#pragma once

#include "platform/core/Text.h"

#include <optional>
#include <vector>

enum ShellAttributes : unsigned {
    SHELL_CAN_COPY = 0x1,
    SHELL_CAN_MOVE = 0x2,
    SHELL_CAN_RENAME = 0x10,
    SHELL_CAN_DELETE = 0x20,
    SHELL_SLOW = 0x4000, ///< on a network or a disc
    SHELL_LINK = 0x10000,
    SHELL_READ_ONLY = 0x40000,
    SHELL_HIDDEN = 0x80000,
    SHELL_FILE_SYSTEM_ANCESTOR = 0x10000000,
    SHELL_FOLDER = 0x20000000,
    SHELL_FILE_SYSTEM = 0x40000000,
};

struct CShellEntry;

/// Names something that a file manager shows: the root of all, which holds the user's home, the file system and the
/// mounted volumes; a file or folder; or an entry of a zip archive.
class CShellPidl {
public:
    /// Names nothing.
    CShellPidl() = default;
    /// A path may run through an archive. Names nothing unless it exists.
    explicit CShellPidl(const CString& path);
    static CShellPidl Root();

    bool IsValid() const { return m_isValid; }
    bool IsRoot() const { return m_isValid && m_path.IsEmpty(); }
    bool IsArchive() const;
    bool IsInArchive() const { return !m_inner.IsEmpty(); }
    /// The archive that it lies in.
    const CString& GetArchivePath() const { return m_path; }
    const CString& GetInnerPath() const { return m_inner; }

    /// Folders end with "/"; empty for the root.
    CString GetPath() const;
    /// For the user: within its folder.
    CString GetDisplayName() const;
    CString GetTypeName() const;
    /// `ShellAttributes`; none for what has vanished.
    unsigned GetAttributes() const;

    /// Whether it is the other one or lies below it, by their names.
    bool IsWithin(const CShellPidl& folder) const;
    /// What the folder or archive holds, folders first and in the order of a reader; nothing when it can't be read.
    std::optional<std::vector<CShellEntry>> GetChildren() const;
    /// Whether a folder on disk holds a folder or, if asked, an archive. It reads only as far as it must.
    bool HoldsFolder(bool hidden, bool orArchive) const;

    bool operator==(const CShellPidl&) const = default;
    /// The same for equal ones, and only for them.
    CString GetKey() const { return IsInArchive() ? m_path + L'/' + m_inner : m_path; }

private:
    CShellPidl(const CString& path, const CString& inner) : m_path(path), m_inner(inner), m_isValid(true) {}
    std::optional<std::vector<CShellEntry>> ReadFolder() const;
    std::optional<std::vector<CShellEntry>> ReadArchive() const;

    CString m_path;  // absolute, and without a "/" at its end but for "/" itself
    CString m_inner; // inside the archive at that path; folders end with "/"
    bool m_isValid = false;
};

/// An item as its folder lists it.
struct CShellEntry {
    CShellPidl item;
    bool isFolder = true, isHidden = false;
};
