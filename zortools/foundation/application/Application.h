#pragma once
#include "platform/core/Text.h"

// Who the process is, and where it keeps what it remembers. Folders end with "/". Every function may be called from
// any thread.

/// The program's file, or its folder.
CString GetApplicationPath(bool folderOnly);
/// Lets the program count as lying in another folder, if that exists.
void SetApplicationPath(const CString& folder);
CString GetApplicationName(bool withoutExtension);
/// The file of the library that a function lies in; without one, of the library that holds these services.
CString GetLibraryPath(const void* function = nullptr);

/// Names the folders and preference files; the program's name until it is set.
CString GetInternalProductName();
void SetInternalProductName(const CString& name);

/// Where the user's data of a product (this one without a name) is kept; the folder is created.
CString GetUserApplicationDataPath(const CString& product = {});
/// Where preference files are kept; `create` makes the folder.
CString GetUserPreferencesPath(bool create);
/// Only an administrator could write to a folder that all users share, so these are the user's own.
inline CString GetCommonApplicationDataPath(const CString& product = {}) { return GetUserApplicationDataPath(product); }
CString GetCommonPreferencesPath(bool create);
/// An empty folder brings the usual one back.
void SetUserPreferencesPath(const CString& folder);
void SetCommonPreferencesPath(const CString& folder);
CString GetPreferencesFile();

enum FIRST_LAUNCH_FLAGS : unsigned {
    FIRST_LAUNCH_DELETE_SETTINGS = 0x1,  ///< a new build starts without the program's settings
    FIRST_LAUNCH_PREFERENCES_FILE = 0x2, ///< the build is remembered in the preferences file, not in the settings
};

/// True on the first run of a new build, which is then remembered. With `major` and `minor`, their values are
/// remembered too, and they receive those of the build before (−1 when there was none).
bool IsFirstLaunch(int* major = nullptr, int* minor = nullptr, unsigned flags = 0);

/// What a report to the makers says of system and program.
CString GetProductInformationText(const CString& versionText);
