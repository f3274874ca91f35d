#pragma once

#include "zortools/foundation/containers/HashMap.h"

#include "platform/core/Text.h"

/// What a remembered folder is for; callers choose the values.
enum DirectoryType : unsigned {};

/// One remembered folder for each role.
class CCurrentDir {
public:
    /// Empty when none was set.
    CString GetDirectory(DirectoryType role) const {
        const CString* folder = m_folders.Find(role);
        return folder ? *folder : CString();
    }
    /// Returns the folder that was there.
    CString SetDirectory(const CString& folder, DirectoryType role) { return std::exchange(m_folders[role], folder); }

private:
    CHashMap<DirectoryType, CString> m_folders;
};

/// The process's folders.
inline CCurrentDir gCurrentDir;
