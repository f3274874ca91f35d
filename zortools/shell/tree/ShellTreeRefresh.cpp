// How the folder tree follows the disk, and tells of the chosen folder.

#include "platform/core/Exceptions.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/shell/tree/ShellTreeCtrl.h"

void CShellTreeCtrl::Refresh(HTREEITEM item) {
    const CExWaitCursor wait;
    if (item) RefreshFolder(item);
    for (HTREEITEM child = GetChildItem(item); child; child = GetNextSiblingItem(child))
        if (GetChildItem(child)) Refresh(child);
}

void CShellTreeCtrl::RefreshFolder(HTREEITEM item) {
    if (!GetData(item) || (GetData(item)->pidl.IsInArchive() && GetData(item)->pidl.IsArchive())) return;
    if (GetChildItem(item) && !PopulateItem(item)) DeleteItems(GetChildItem(item));
    if (!GetChildItem(item)) Expand(item, false); // to be filled when it is opened again
    FillItem(item, kLateParts);
}

bool CShellTreeCtrl::AddRefreshNotification(HTREEITEM item) {
    TVITEMDATA* const data = GetData(item);
    if (!data) return false;
    const int watch = m_watcher.Add(data->pidl.GetKey());
    if (watch == data->watch) return watch >= 0;
    RemoveRefreshNotification(item); // another folder has taken its name
    data->watch = watch;
    if (watch >= 0) m_watched.emplace(watch, item);
    return watch >= 0;
}

void CShellTreeCtrl::RemoveRefreshNotification(HTREEITEM item) {
    const int watch = GetData(item) ? std::exchange(GetData(item)->watch, -1) : -1;
    m_watched.erase({watch, item});
    const auto next = m_watched.lower_bound({watch, nullptr});
    if (watch >= 0 && (next == m_watched.end() || next->first != watch)) m_watcher.Remove(watch);
}

bool CShellTreeCtrl::CheckRefreshNotification(bool refresh) {
    if (m_refreshLock > 0) return false;
    const CPopValue lock(m_refreshLock); // the owner hears of a selection that goes, and may call back
    const std::set<int> changes = m_watcher.TakeChanges();
    const bool isAllChanged = std::exchange(m_hasMountChanged, false) || changes.contains(CFolderWatcher::kAll);
    if (!refresh) return false;
    if (isAllChanged) {
        Refresh();
        return true;
    }
    std::vector<std::pair<int, HTREEITEM>> changed;
    std::ranges::copy_if(m_watched, std::back_inserter(changed),
                         [&](const auto& watched) { return changes.contains(watched.first); });
    for (const auto& watched : changed)
        if (m_watched.contains(watched)) RefreshFolder(watched.second); // unless it went with its parent
    return !changed.empty();
}

void CShellTreeCtrl::UnlockRefreshNotification(bool refresh, bool lockDirectoryChanges) {
    if (--m_refreshLock > 0) return;
    m_directoryLock += lockDirectoryChanges;
    CheckRefreshNotification(refresh);
    m_directoryLock -= lockDirectoryChanges;
}

void CShellTreeCtrl::OnDeviceChange() {
    m_hasMountChanged = true;
    m_refreshTimer.start();
}

void CShellTreeCtrl::NotifyDirectoryChange(HTREEITEM item) {
    if (IsMultiSelecting() || m_directoryLock > 0 || !GetData(item)) return;
    const CShellPidl pidl = GetItemIDList(item);
    if (pidl.IsInArchive() && pidl.IsArchive()) {
        const CString extracted = ExtractInnerArchive(pidl);
        if (extracted.IsEmpty()) return;
        // Its copy opens below the entry, so that the user stays where they are.
        DeleteItems(GetChildItem(item));
        EnumFolderItems(item, CShellPidl(extracted), GetData(item)->flags);
        Expand(item, true);
        return NotifyDirectoryChange(item, extracted, InsideArchive);
    }
    const auto isInside = [&](const CString& folder) { return pidl.IsWithin(CShellPidl(folder)); };
    if (std::ranges::none_of(m_temporaryFolders, isInside)) RemoveTemporaryFolders();
    const _ChangeDirInfo kind = pidl.IsInArchive()                       ? InsideArchive
                                : HasAttributes(item, SHELL_FILE_SYSTEM) ? FileSystemFolder
                                                                         : VirtualItem;
    NotifyDirectoryChange(item, pidl.GetPath(), kind);
}

/// The path of a temporary copy; empty when there is none to be had.
CString CShellTreeCtrl::ExtractInnerArchive(const CShellPidl& archive) try {
    CZip outer;
    outer.Open(archive.GetArchivePath());
    const CString folder = fileCreateTmpFolder(L"tmpzip", true),
                  name = L"inner" + fileGetExtension(archive.GetInnerPath());
    if (folder.IsEmpty()) return {};
    m_temporaryFolders.Add(folder);
    const int index = outer.FindFile(archive.GetInnerPath(), CZip::CASE_SENSITIVE);
    return index >= 0 && outer.ExtractFile(index, folder, false, name) ? folder + name : CString();
} catch (const CFileException&) {
    return {};
}

/// With the items that show what they held.
void CShellTreeCtrl::RemoveTemporaryFolders() {
    if (m_temporaryFolders.empty()) return;
    for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item))
        if (const CShellPidl pidl = GetItemIDList(item); pidl.IsInArchive() && pidl.IsArchive())
            DeleteItems(GetChildItem(item));
    for (const CString& folder : std::exchange(m_temporaryFolders, {})) fileRemoveDirectory(folder, true, true);
}
