#include "zortools/foundation/application/Application.h"

#include "platform/core/Settings.h"
#include "platform/core/Time.h"
#include "platform/core/UserFolder.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <dlfcn.h>
#include <filesystem>
#include <mutex>
#include <sys/utsname.h>

namespace {

std::mutex identityLock;
CString productName;
CString preferencesFolder;

CString UserDataFolder(const CString& product) {
    return GetUserFolder("XDG_DATA_HOME", ".local/share") + L"Brindlex/" +
           (product.IsEmpty() ? GetInternalProductName() : product) + L"/";
}

}

CString GetApplicationPath(bool folderOnly) {
    std::error_code none;
    const CString path = FromUtf8(std::filesystem::read_symlink("/proc/self/exe", none).native());
    return folderOnly ? fileStripName(path) : path;
}

CString GetApplicationName(bool withoutExtension) { return fileStripPath(GetApplicationPath(false), withoutExtension); }

CString GetLibraryPath() {
    Dl_info library;
    return dladdr(reinterpret_cast<void*>(&GetLibraryPath), &library) ? FromUtf8(library.dli_fname) : CString();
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

CString GetUserPreferencesPath(bool create) {
    CString folder;
    {
        const std::scoped_lock lock(identityLock);
        folder = preferencesFolder;
    }
    if (folder.IsEmpty()) folder = UserDataFolder({}) + L"Preferences/";
    if (create) fileCreateDirectory(folder, true);
    return folder;
}

void SetUserPreferencesPath(const CString& folder) {
    const std::scoped_lock lock(identityLock);
    preferencesFolder = folder;
    fileSlashTerminate(preferencesFolder);
}

CString GetPreferencesFile() { return GetUserPreferencesPath(false) + GetInternalProductName() + L".prefs"; }

bool IsFirstLaunch(int* major, int* minor) {
    CTime built;
    fileGetLastWriteDate(GetLibraryPath(), built);
    const CString stamp = FromUtf8(std::to_string(built.GetTime()));
    if (GetProfileString(L"settings", L"currentVersionDate") == stamp) return false;

    WriteProfileString(L"settings", L"currentVersionDate", stamp);
    const auto exchange = [](const wchar_t* entry, int* number) {
        if (!number) return;
        const int before = GetProfileInt(L"settings", entry, -1);
        WriteProfileInt(L"settings", entry, *number);
        *number = before;
    };
    exchange(L"currentVersionMajor", major);
    exchange(L"currentVersionMinor", minor);
    return true;
}

CString GetProductInformationText(const CString& versionText) {
    const CString line(L'-', 42);
    utsname system{};
    uname(&system);
    return FormatString(L"%s\r\nProduct information\r\n%s\r\n%s %s (%s)\r\n%s %s\r\n%s\r\n", line, line, system.sysname,
                        system.release, system.machine, GetInternalProductName(), versionText, line);
}
