/*
 * Keeps a path field and a folder tree in step while the user chooses a folder. A choice in the
 * tree writes its path into the field, and a change of the field leads the tree to that folder,
 * with m_isFollowingText stopping the second from setting off the first. SetFolder may come before
 * the dialog is built: the folder is then just kept, and OnInitDialog shows it once the tree
 * exists. GetFolders afterwards turns the result into a list, with the sub-folders if they are
 * wanted.
 */
#include "zortools/shell/tree/SelectFolderDlg.h"

#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/shell/files/Texts.h"
#include "zortools/shell/tree/ShellTreeCtrl.h"
#include "zortools/shell/tree/SubFolders.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <QScopedValueRollback>

class CSelectFolderDlg::CSelectFolderTree : public CShellTreeCtrl {
public:
    explicit CSelectFolderTree(CSelectFolderDlg& dialog) : m_dialog(dialog) {}

private:
    void SelectionChange(HTREEITEM item, bool) override { m_dialog.OnTreeSelection(GetPath(item)); }

    CSelectFolderDlg& m_dialog;
};

void CSelectFolderDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(m_titleId ? m_titleId : unsigned(TEXT_BROWSE));
    if (m_infoId) b.Row().Paragraph(m_infoId, kInfo);
    b.Row().Add(kTree, m_tree = new CSelectFolderTree(*this)).Name(TEXT_FOLDERS).Grow().Tall().MinSize(56, 18);
    if (m_options & SELECTFOLDER_RELATIVE) b.Row().Paragraph(TEXT_RELATIVE_HINT, kHint);
    b.Row(TEXT_PATH).Edit(kPath);
    if (m_options & SELECTFOLDER_SUBFOLDERS) b.Row().Check(kSubFolders, TEXT_WITH_SUBFOLDERS);
    b.BottomButton(kNewFolder, TEXT_NEW_BUTTON).Disabled().OkCancel();
    m_tree->SetMode(TreeSingleSelection, true, true);
    m_tree->SetShellOwner(this);
    m_tree->Init(SHELLTREE_HIDDEN | SHELLTREE_FILE_SYSTEM_ONLY);
}

void CSelectFolderDlg::OnInitDialog() {
    CZorDialog::OnInitDialog();
    m_tree->Expand(m_tree->GetRootItem(), true);
    SetFolder(m_folder);
    // Once more when the tree has its size.
    QMetaObject::invokeMethod(
        this, [this] { m_tree->scrollToItem(m_tree->GetCaretItem(), QTreeView::PositionAtCenter); },
        Qt::QueuedConnection);
}

void CSelectFolderDlg::ExchangeData() {
    ExchangeString(kPath, m_folder);
    ExchangeBool(kSubFolders, m_withSubFolders);
}

void CSelectFolderDlg::SetFolder(const CString& folder) {
    m_folder = folder;
    if (!m_tree) return;
    SetText(kPath, m_folder);
    SlideText(kPath, -1);
    OnPathChange();
}

void CSelectFolderDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (ctrlId == kNewFolder)
        return void(m_tree->CreateDirectoryW(m_tree->GetPath(m_tree->GetFirstSelectedItem()), true, false));
    if (ctrlId == IDOK) {
        CString folder = ExpandHome(GetText(kPath));
        // An empty path keeps the dialog open, unless relative paths are allowed, where it can
        // mean the base folder itself.
        if (folder.IsEmpty() && !(m_options & SELECTFOLDER_RELATIVE)) return;
        fileSlashTerminate(folder);
        // Written back before the base class handles OK, so that the field holds the expanded path
        // with its final slash.
        SetText(kPath, folder);
    }
    CZorDialog::OnCommand(ctrlId, notifyCode);
    if (ctrlId == kPath && notifyCode == EN_CHANGE) OnPathChange();
}

void CSelectFolderDlg::OnTreeSelection(const CString& path) {
    EnableControl(kNewFolder, CShellTreeCtrl::CanCreateDirectory(path));
    // While OnPathChange moves the tree, the new selection must not overwrite what the user is
    // typing. A path that names the same folder in another spelling also stays as it was typed.
    if (m_isFollowingText || fileIsSameFile(GetText(kPath), path)) return; // typing is not disturbed
    SetText(kPath, m_folder = path);
    EnableControl(kSubFolders, fileDirectoryExists(path));
}

void CSelectFolderDlg::OnPathChange() {
    const CString path = ExpandHome(GetText(kPath));
    const bool isAbsolute = !fileIsPathRelative(path);
    EnableControl(kSubFolders, isAbsolute && fileDirectoryExists(path));
    const QScopedValueRollback following(m_isFollowingText, true);
    // ExpandToPath changes the selection, which comes back through OnTreeSelection while the flag
    // above is still set. A relative path, or one that is no folder yet, leaves the tree where it
    // is.
    if (isAbsolute && fileIsDirectory(path, false)) m_tree->ExpandToPath(path);
}

int CSelectFolderDlg::GetFolders(CStringArray& folders) const {
    constexpr size_t kMany = 30;
    folders = {m_folder};
    if (!m_withSubFolders || fileIsPathRelative(m_folder)) return 1;
    const CExWaitCursor wait;
    // The chosen folder counts too, so the question comes with the 29th sub-folder, when the list
    // reaches 30. The test is for equality, so at 31 and beyond it isn't asked again.
    const bool isWhole = VisitSubFolders(m_folder, true, [&](const CString& folder) {
        folders.Add(folder);
        return folders.size() != kMany ||
               CMessageBox(TEXT_MANY_SUBFOLDERS, MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
    });
    if (!isWhole) folders.clear();
    // The chosen folder was put in first and so ends up last, behind its sub-folders. An emptied
    // list stays empty and gives 0.
    std::ranges::reverse(folders);
    return int(folders.size());
}
