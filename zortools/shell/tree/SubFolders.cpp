#include "zortools/shell/tree/SubFolders.h"

#include "zortools/shell/files/ShellPidl.h"

bool VisitSubFolders(const CString& folder, bool recursive, const std::function<bool(const CString&)>& visit) {
    for (const CShellEntry& entry : CShellPidl(folder).GetChildren().value_or(std::vector<CShellEntry>())) {
        if (!entry.isFolder || entry.item.GetAttributes() & SHELL_LINK) continue;
        const CString path = entry.item.GetPath();
        if (!visit(path) || (recursive && !VisitSubFolders(path, true, visit))) return false;
    }
    return true;
}
