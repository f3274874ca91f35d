#pragma once

#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

// Copying, moving and deleting as a file manager does it. Nothing is replaced unasked, and what is replaced or deleted
// goes to the trash; where there is none, the user is asked whether it may go for good, and a silent operation fails.
// Links are never followed. The user is told of a failure, which like a cancel or a "No" ends the operation with false.

enum ShellOperationFlags {
    SHELL_SILENT = 0x1, ///< no progress window and no word of a failure; deleting doesn't ask
    SHELL_MOVE = 0x2,
    SHELL_RENAME_ON_COLLISION = 0x4,
};

/// The paths that were asked for but taken, and those that were given in their place.
struct CNameMapping {
    CStringArray oldPaths, newPaths;
};

/// A file that is copied into its own folder gets a number. A moved source goes only when its copy is whole, and on the
/// disk.
bool ShellCopyFiles(const CStringArray& sources, const CString& folder, int flags, CWnd* owner = nullptr,
                    CNameMapping* mapping = nullptr);
bool ShellDeleteFiles(const CStringArray& paths, int flags, CWnd* owner = nullptr);
/// Each old path becomes the new one at the same index.
bool ShellRenameFiles(const CStringArray& oldPaths, const CStringArray& newPaths, int flags, CWnd* owner = nullptr,
                      CNameMapping* mapping = nullptr);
bool ShellRenameFiles(const CString& oldPath, const CString& newPath, int flags, CWnd* owner = nullptr,
                      CNameMapping* mapping = nullptr);
