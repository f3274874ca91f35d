#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class CFocusKeeper;

enum SearchFileFlags : unsigned { SEARCH_SECOND_ANIMATION = 0x2, SEARCH_NO_CANCEL = 0x100 };

/// Shown, from `Create` on, while folders are searched. The search keeps it alive with `PumpMessages`.
class CSearchFileInfo : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kText = 5032, kAnimation = 5065 };

    explicit CSearchFileInfo(CWnd* parent = nullptr);
    ~CSearchFileInfo() override;

    /// Before `Create`. With `blockInput`, as at first, the program's other windows take no input meanwhile.
    void SetSearchInformation(bool blockInput, const CString& title, const CString& text, unsigned flags);
    void SetText(const CString& text);
    void PumpMessages();
    /// After Cancel, which also closes the window.
    bool UserCancel() const { return m_cancelled; }
    void Close();

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    CString m_text;
    unsigned m_searchFlags = 0;
    bool m_cancelled = false;
    std::unique_ptr<CFocusKeeper> m_focus;
};
