#pragma once

#include "platform/core/Array.h"

/// One word of the command of a desktop entry, whatever it holds.
std::string QuoteDesktopArgument(std::string_view argument);

/// A desktop entry (".desktop") that stands for a file: a link, or a launcher of a program with an absolute path.
class CShortcut {
public:
    /// False when the file is no such entry; the object is empty then.
    bool Init(const CString& shortcutFile);
    /// Writes an entry: a launcher when the target is a program, else a link. An empty description stands for the
    /// target's name. The hot key (see Keys.h) is kept in the entry; the desktop does not act on it.
    static bool CreateShortcut(const CString& shortcutFile, const CString& target, const CString& arguments = {},
                               const CString& workingDirectory = {}, const CString& description = {},
                               uint16_t hotKey = 0);

    const CString& GetPath() const { return m_path; }
    const CString& GetLinkPath() const { return m_linkPath; }
    const CString& GetLinkArguments() const { return m_arguments; }
    const CString& GetLinkDescription() const { return m_description; }
    const CString& GetLinkWorkingDirectory() const { return m_workingDirectory; }
    uint16_t GetLinkHotKey() const { return m_hotKey; }
    /// "Ctrl+A", or that there is none.
    static CString GetLinkHotKeyString(uint16_t hotKey);
    /// The target's name without folder and extension.
    CString GetLinkName() const;
    bool TargetExists() const;

private:
    CString m_path, m_linkPath, m_arguments, m_description, m_workingDirectory;
    uint16_t m_hotKey = 0;
};

inline bool fileIsShortcut(const CString& path) { return CShortcut().Init(path); }

class CShortcutsArray : public CArray<CShortcut> {
public:
    /// Appends the shortcuts found in a folder and returns how many the array holds. With `removeDeadLinks`, those
    /// whose target is gone are deleted from the disk instead.
    int ReadShortcuts(const CString& folder, bool removeDeadLinks);
};
