#pragma once

#include "platform/core/Text.h"

// Names of files and folders as texts. The separator is "/", folders are returned with one at their end, and the
// letter case of a path counts. Extensions begin with their dot and are compared without regard to case.

/// From the last dot of the last component to the end; empty when there is none.
CString fileGetExtension(const CString& path);
CString fileRemoveExtension(const CString& path);
/// The folder part; the path itself when it is a folder (it ends with "/" or is one on disk).
CString fileStripName(const CString& path);
/// The last component; empty when the path is a folder.
CString fileStripPath(const CString& path, bool removeExtension = false);
CString fileStripPathAndExtension(const CString& path);
/// "/" for an absolute path, else empty.
CString fileGetRoot(const CString& path);

/// Adds the "/" that ends a folder's path. An empty path, the current folder, stays empty.
void fileSlashTerminate(CString& path);
/// Removes one "/" at the end, but not the root.
void fileRemoveSlashTermination(CString& path);
bool fileIsSlashTerminated(const CString& path);
bool fileIsPathRelative(const CString& path);
bool fileDirectoryExists(const CString& path);
/// A path that ends with "/" is a folder, unless `checkDisk` asks for an existing one.
bool fileIsDirectory(const CString& path, bool checkDisk);

/// True when both names lead to the same file or folder on disk, or are equal.
bool fileIsSameFile(const CString& a, const CString& b);
/// The same for the folders that two files lie in.
bool fileIsSameDir(const CString& a, const CString& b);

enum DirCompare { DIR_DIFFERENT, DIR_SAME, DIR_CONTAINS, DIR_IS_INSIDE };
/// How folder `a` relates to folder `b`, by their texts.
DirCompare fileCompareDirectory(CString a, CString b);

/// A relative path is appended to the folder `base`, and "." and ".." are resolved.
CString fileMakeAbsolutePath(const CString& base, const CString& path);
/// A path below `base` loses it and begins with "./" instead, unless `noPrefix`; a `plainFile` right in `base` is just
/// its name. Any other path is returned unchanged.
CString fileMakeRelativePath(const CString& base, const CString& path, bool noPrefix = false, bool plainFile = false);
/// Shortens a path for display to fewer than `maxChars` characters, with "..." before its name.
CString fileCompactPath(const CString& path, int maxChars);

/// "*" stands for any characters, "?" for one.
bool fileMatchWilcards(std::wstring_view name, std::wstring_view pattern, bool caseSensitive = false);

enum FileNameRules : unsigned {
    NAME_IS_FILE = 1,         ///< a plain file name
    NAME_IS_PATH = 2,         ///< a path
    NAME_MAY_BE_RELATIVE = 4, ///< of the path
    NAME_MAY_BE_EMPTY = 8,
    NAME_CHECK_IS_SILENT = 16, ///< otherwise the user is told what is wrong
};
bool fileIsValidFileName(const CString& name, unsigned rules);
