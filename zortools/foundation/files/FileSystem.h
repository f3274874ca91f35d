#pragma once

#include "platform/core/Array.h"
#include "platform/core/Time.h"
#include "zortools/foundation/files/FilePath.h"

// Files and folders on disk. Functions that return bool report success.

bool fileExists(const CString& path);
/// Whether a file may be written under a name that nobody gave: a link, a folder or a pipe belongs to somebody.
bool fileIsPlainOrFree(const CString& path);
/// All bits set when there is no such file.
uint64_t fileGetSize(const CString& path);
bool fileGetCreationDate(const CString& path, CTime& time);
bool fileGetLastWriteDate(const CString& path, CTime& time);
bool fileSetLastWriteDate(const CString& path, const CTime& time);
/// Whether the file lies on a share of another machine (NFS, SMB and their like).
bool fileIsOnNetworkDrive(const CString& path);
bool fileIsExecutable(const CString& path);

enum FileAccess : unsigned {
    ACCESS_READ = 1,
    ACCESS_WRITE = 2,
    ACCESS_CREATE = 0x10, ///< the file can be written, or made when it is missing
};
bool fileCheckAccess(const CString& path, unsigned access);

/// The entries of a folder that match a pattern such as "*.obj", in the order of their names; folders end with "/".
/// `reason` says why some are missing, when the folder could not be read.
CStringArray fileFindFiles(const CString& folder, const CString& pattern = L"*", CString* reason = nullptr);
/// The file or folder in `folder` that a name found in some file means, empty when there is none. Such a name may come
/// from another system: "\" separates too, a drive letter is dropped, and where no exact match exists letter case is
/// ignored. A name whose folders are missing here is looked for in `folder` itself, unless `withFolders` forbids it.
/// Devices and pipes are not found.
CString fileFindNamed(const CString& folder, const CString& name, bool withFolders = false);

/// True also when the folder exists already. When a folder can't be made, the parents made for it are removed again.
bool fileCreateDirectory(const CString& path, bool withParents);
/// Without `withContent` only an empty folder goes. Files with one of the extensions to keep stay, and then so does
/// their folder, which is reported as false. Links are removed, never followed.
bool fileRemoveDirectory(const CString& path, bool withSubfolders, bool withContent,
                         const CStringArray* keepExtensions = nullptr);

/// Temporary files and folders lie in a folder that only this user can enter, and which is removed when the process
/// ends. The names are free: a number is appended when the wanted one is taken.
CString fileCreateTmpFolder(const CString& name, bool create);
CString fileCreateTmpName(const CString& name);
/// Whether the file or folder lies there, and so won't last.
bool fileIsTemporary(const CString& path);
/// For a process that is about to end without its destructors.
void fileRemoveTmpFolder();
/// The path itself when nothing exists there, else with a number behind its name: "x1.txt", or "x (1).txt".
CString fileCreateUniqueName(const CString& path, bool parenthesised = false);

CString fileGetCurrentDirectory();
/// Asks the user whether an existing file may be replaced; false when nobody can be asked.
bool fileAskForReplace(const CString& path);
