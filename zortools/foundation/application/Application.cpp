/*
 * Works out the program's name, its folders and its preference file, and detects the first run of
 * a new build. Folders and name can be overridden; an empty setting falls back to a value derived
 * from the running executable or the user's data folder. The overrides are shared by all threads
 * and are read and written under one lock. Since the product name enters the default paths, set it
 * before asking for them.
 */
#include "zortools/foundation/application/Application.h"

#include "platform/core/Settings.h"
#include "platform/core/UserFolder.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/text/UserTexts.h"

#include <dlfcn.h>
#include <filesystem>
#include <mutex>
#include <sys/utsname.h>
#include <utility>

namespace {

// Recursive because GetInternalProductName holds it while GetApplicationName reaches GetFolder,
// which locks again.
std::recursive_mutex identityLock;
CString productName;
CString applicationFolder, userPreferencesFolder, commonPreferencesFolder; // empty unless they were set

CString UserDataFolder(const CString& product) {
    return GetUserFolder("XDG_DATA_HOME", ".local/share") + L"Brindlex/" +
           (product.IsEmpty() ? GetInternalProductName() : product) + L"/";
}

// Takes the setting by reference and copies it under the lock, so callers go on with a string that
// no other thread can change.
CString GetFolder(const CString& setting) {
    const std::scoped_lock lock(identityLock);
    return setting;
}

void SetFolder(CString& setting, const CString& folder) {
    const std::scoped_lock lock(identityLock);
    setting = folder;
    fileSlashTerminate(setting);
}

CString GetPreferencesPath(const CString& setting, bool create) {
    CString folder = GetFolder(setting);
    if (folder.IsEmpty()) folder = UserDataFolder({}) + L"Preferences/";
    if (create) fileCreateDirectory(folder, true);
    return folder;
}

/// What is remembered of the build that ran last.
struct CBuild {
    CString date, time; // as in "Mar  7 2026" and "09:05:00"
    // −1 stands for a version that was never remembered.
    int major = -1, minor = -1;

    void ReadSettings() {
        date = GetProfileString(L"settings", L"currentVersionDate");
        time = GetProfileString(L"settings", L"currentVersionTime");
        major = GetProfileInt(L"settings", L"currentVersionMajor", -1);
        minor = GetProfileInt(L"settings", L"currentVersionMinor", -1);
    }
    void WriteSettings() const {
        WriteProfileString(L"settings", L"currentVersionDate", date);
        WriteProfileString(L"settings", L"currentVersionTime", time);
        WriteProfileInt(L"settings", L"currentVersionMajor", major);
        WriteProfileInt(L"settings", L"currentVersionMinor", minor);
    }
    void ReadPreferences() {
        CCustomData record;
        // The tags here must match those in WritePreferences, or every run would look like a first
        // launch.
        record.LoadFromPrefs(GetPreferencesFile(), "SE64"_4cc, "1STL"_4cc);
        record.GetString("DATE"_4cc, date);
        record.GetString("TIME"_4cc, time);
        record.GetInt("VERM"_4cc, major, -1);
        record.GetInt("VERN"_4cc, minor, -1);
    }
    void WritePreferences() const {
        CCustomData record;
        record.SetString("DATE"_4cc, date);
        record.SetString("TIME"_4cc, time);
        record.SetInt("VERM"_4cc, major);
        record.SetInt("VERN"_4cc, minor);
        record.SaveToPrefs(GetPreferencesFile(), "SE64"_4cc, "1STL"_4cc);
    }
};

}

CString GetApplicationPath(bool folderOnly) {
    std::error_code none;
    // With an error code, a failed read does not throw but leaves the path empty.
    const CString path = FromUtf8(std::filesystem::read_symlink("/proc/self/exe", none).native());
    CString folder = GetFolder(applicationFolder);
    if (folder.IsEmpty()) folder = fileStripName(path);
    // Only the folder can be overridden; the file name stays the real one. "/usr/bin/tool" with
    // the folder "/opt/x/" gives "/opt/x/tool".
    return folderOnly ? folder : folder + fileStripPath(path);
}

void SetApplicationPath(const CString& folder) {
    // A folder that does not exist is ignored without notice, and the earlier setting stays.
    if (fileDirectoryExists(folder)) SetFolder(applicationFolder, folder);
}

CString GetApplicationName(bool withoutExtension) { return fileStripPath(GetApplicationPath(false), withoutExtension); }

CString GetLibraryPath(const void* function) {
    // Without an argument this function's own address leads to the library it was linked into.
    if (!function) function = reinterpret_cast<void*>(&GetLibraryPath);
    Dl_info library;
    // dladdr returns 0 when no loaded library contains the address, and the result is then empty.
    return dladdr(function, &library) ? FromUtf8(library.dli_fname) : CString();
}

CString GetInternalProductName() {
    const std::scoped_lock lock(identityLock);
    return productName.IsEmpty() ? GetApplicationName(true) : productName;
}

void SetInternalProductName(const CString& name) {
    const std::scoped_lock lock(identityLock);
    productName = name;
}

CString GetUserApplicationDataPath(const CString& product) {
    const CString folder = UserDataFolder(product);
    fileCreateDirectory(folder, true);
    return folder;
}

CString GetUserPreferencesPath(bool create) { return GetPreferencesPath(userPreferencesFolder, create); }
CString GetCommonPreferencesPath(bool create) { return GetPreferencesPath(commonPreferencesFolder, create); }
void SetUserPreferencesPath(const CString& folder) { SetFolder(userPreferencesFolder, folder); }
void SetCommonPreferencesPath(const CString& folder) { SetFolder(commonPreferencesFolder, folder); }

CString GetPreferencesFile() { return GetUserPreferencesPath(false) + GetInternalProductName() + L".prefs"; }

bool IsFirstLaunch(int* major, int* minor, unsigned flags) {
    const bool isInFile = flags & FIRST_LAUNCH_PREFERENCES_FILE;
    CBuild last;
    isInFile ? last.ReadPreferences() : last.ReadSettings();
    // Starts as a copy, so version numbers the caller does not pass are written back as they were
    // remembered.
    CBuild running = last;
    GetBuildTime(running.date, running.time);
    // Only build date and time decide, so a rebuild with the same version is also new. On this
    // path the caller's numbers stay untouched.
    if (running.date == last.date && running.time == last.time) return false;

    // Must come after reading the last build and before writing the new one, or the fresh record
    // would be deleted along with the settings.
    if (flags & FIRST_LAUNCH_DELETE_SETTINGS) CSettings::GetUserSettings().RemoveKey(GetProfileKey({}).TrimRight(L'/'));
    // Swaps the numbers: if the caller passes 3 and 2 was remembered, 3 gets stored and the caller
    // receives 2.
    if (major) running.major = std::exchange(*major, last.major);
    if (minor) running.minor = std::exchange(*minor, last.minor);
    isInFile ? running.WritePreferences() : running.WriteSettings();
    return true;
}

CString GetProductInformationText(const CString& versionText) {
    const CString line(L'-', 42);
    // Zeroed first, so the fields are empty strings should uname fail.
    utsname system{};
    uname(&system);
    return FormatString(L"%s\r\nProduct information\r\n%s\r\n%s %s (%s)\r\n%s %s\r\n%s\r\n", line, line, system.sysname,
                        system.release, system.machine, GetInternalProductName(), versionText, line);
}
