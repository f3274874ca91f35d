/*
 * Collects the folders that a directory browser in modo's configuration files remembers, and keeps
 * the list in the user's preferences. The first call in a process loads the stored list, scans the
 * .cfg files line by line and saves the result only if it differs from what was stored. Later
 * calls return the stored list without a search. One mutex covers the whole call, because the flag
 * and the preference record are shared between threads.
 */
#include "formats/formatpack/modo/ModoFolders.h"

#include "platform/core/Numbers.h"
#include "platform/core/UserFolder.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/records/CustomData.h"

#include <mutex>
#include <optional>

namespace {

// Searches for both delimiters behind the mark, so earlier ones in the line don't count:
// StateCurrentPath">/work/</atom> gives /work/. A known mark without its delimiters ends the
// search with no folder.
std::optional<CString> FindFolderIn(const CString& line) {
    constexpr struct {
        const wchar_t* mark;
        wchar_t opening, closing;
    } kForms[] = {{L"StateCurrentPath", L'>', L'<'}, {L"StatePathExpand", L'@', L'"'}, {L"ClientPath ", L'@', L'"'}};
    for (const auto& form : kForms) {
        const int mark = line.Find(form.mark);
        if (mark < 0) continue;
        const int opening = line.Find(form.opening, mark),
                  closing = opening < 0 ? -1 : line.Find(form.closing, opening);
        if (closing < 0) break;
        return line.Mid(opening + 1, closing - opening - 1);
    }
    return {};
}

void ReadFolders(const CString& path, CStringArray& folders) {
    IoFile file(IoFile::QUIET | IoFile::TEXT);
    if (fileIsSlashTerminated(path) || !file.OpenFile(path, true)) return;
    bool isInBrowser = false;
    for (CString line; file.ReadString(line);) {
        isInBrowser |= line.Find(L"type=\"DirBrowser") >= 0;
        if (!isInBrowser) continue;
        const std::optional<CString> folder = FindFolderIn(line);
        // An entry may close on its own line, so the closing tag ends the browser only where the
        // line gave no folder.
        if (!folder && line.Find(L"</atom>") >= 0) return;
        if (folder && !folder->IsEmpty() && fileDirectoryExists(*folder)) folders.Add(*folder);
    }
}

}

CStringArray FindModoFolders(const CString& configurationFolder) {
    CStringArray folders;
    for (const CString& path : fileFindFiles(configurationFolder, L"*.cfg")) ReadFolders(path, folders);
    return folders;
}

CStringArray GetModoFolders() {
    constexpr uint32_t kOwner = "MODO"_4cc, kRecord = "PATH"_4cc, kFolders = "DIRS"_4cc;
    constexpr const wchar_t* kFileName = L"modo.prefs";
    static std::mutex lock;
    static bool isSearched = false;
    const std::lock_guard guard(lock);

    CCustomData record;
    CStringArray stored;
    if (record.LoadFromPrefs(GetUserPreferencesPath(false) + kFileName, kOwner, kRecord))
        record.GetStringArray(kFolders, stored);
    // The flag is set before the search, so a search that finds nothing isn't repeated either.
    if (std::exchange(isSearched, true)) return stored;
    const CStringArray found = FindModoFolders(GetUserFolder("XDG_CONFIG_HOME", ".config") + L"Luxology/");
    if (found != stored) {
        record.SetStringArray(kFolders, found);
        record.SaveToPrefs(GetUserPreferencesPath(true) + kFileName, kOwner, kRecord);
    }
    return found;
}
