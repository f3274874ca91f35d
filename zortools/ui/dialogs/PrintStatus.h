#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

/// Shown, from its making, while a document is printed. Cancel hides it.
class CPrintStatus : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kAnimation = 5053, kText, kProgress };

    explicit CPrintStatus(CWnd* parent = nullptr);

    void SetText(const CString& text) { CZorDialog::SetText(kText, text); }
    /// Pumps messages; true from the press of Cancel on.
    bool CheckCancelButton();
    void PumpMessages();

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    bool m_cancelled = false;
};
