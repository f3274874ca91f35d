/*
 * Declares a dialog that works on two arrays of its caller: it lists one and appends the picks to
 * the other.
 */
#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class QListWidget;

/// The dialog of `fileMultipleFilesDialog`.
class CMultipleFilesDialog : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kList = 5041, kSelectAll = 5066, kUnselectAll = 5080 };

    explicit CMultipleFilesDialog(CWnd* parent) : CZorDialog(nullptr, parent) {}
    /// Both arrays are borrowed.
    void SetFiles(CStringArray* chosen, const CStringArray* files, const CString& preselected);

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData&) override;
    void SaveData(CCustomData&) override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    // SetFiles has to supply both arrays before the dialog runs, and they must outlive it, because
    // InitData and SaveData use them directly.
    CStringArray* m_chosen = nullptr;
    const CStringArray* m_files = nullptr;
    CString m_preselected;
    QListWidget* m_list = nullptr;
};
