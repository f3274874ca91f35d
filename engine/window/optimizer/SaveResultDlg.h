#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class CFormatCombo;
class QLineEdit;

/// Asks whether a result replaces its source or takes another name and format. It can be run again after a failure,
/// and then shows what was chosen.
class CSaveResultDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kCopy = 400, kName, kFormat, kFolder, kBrowse, kReplace, kShowOptions };

    /// The suffix follows the source's name in the one that is proposed. `canUpdate`: see `C3DIo::Foresee`.
    CSaveResultDlg(const CString& source, const CString& suffix, bool canUpdate, CWnd* parent);
    /// Before it is run again; a name that the user chose stays.
    void SetSuffix(const CString& suffix);

    /// A full path.
    CString GetFile() const;
    bool WantsOptions() const;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    bool IsChecked(Control id) const;
    bool Confirm();
    CString GetProposedName() const;

    CString m_source, m_suffix;
    bool m_canUpdate;
    QLineEdit *m_name = nullptr, *m_folder = nullptr;
    CFormatCombo* m_format = nullptr;
    CString m_chosenFormat; // the one of names without their own
};
