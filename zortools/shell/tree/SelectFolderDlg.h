#pragma once

#include "platform/core/Array.h"
#include "zortools/ui/dialogs/ZorDialog.h"

class CShellTreeCtrl;

enum SelectFolderFlags : unsigned { SELECTFOLDER_RELATIVE = 4, SELECTFOLDER_SUBFOLDERS = 8 };

/// Lets the user choose a folder, in a tree or by typing. What is typed need not exist.
class CSelectFolderDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kTree = 5022, kInfo = 5067, kPath, kHint, kSubFolders, kNewFolder = 44018 };

    explicit CSelectFolderDlg(CWnd* parent = nullptr, unsigned flags = 0)
        : CZorDialog(nullptr, parent), m_options(flags) {
        SetFlags(DLG_ENTER_IN_EDIT, true);
    }

    void SetFolder(const CString& folder);
    /// Before it is shown: the numbers of an explanation and of the title.
    void SetInfo(unsigned textId) { m_infoId = textId; }
    void SetTitle(unsigned textId) { m_titleId = textId; }

    /// Ends with "/".
    const CString& GetFolder() const { return m_folder; }
    bool AddSubDir() const { return m_withSubFolders; }
    /// The folder, after its sub-folders if the user wants them; none when they shy from many. Returns their number.
    int GetFolders(CStringArray& folders) const;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void ExchangeData() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    class CSelectFolderTree;

    void OnTreeSelection(const CString& path);
    void OnPathChange();

    unsigned m_options;
    unsigned m_infoId = 0, m_titleId = 0;
    CString m_folder;
    bool m_withSubFolders = false;
    CShellTreeCtrl* m_tree = nullptr;
    bool m_isFollowingText = false;
};
