#pragma once

#include "zortools/foundation/user/UserInterface.h"
#include "zortools/ui/dialogs/TopInfoWnd.h"

#include <QElapsedTimer>

/// One or two bars with a title, a status and a Cancel button. The main bar also shows on the taskbar. Whatever
/// changes the window pumps messages.
class CProgressDlg : public CTopInfoWnd, public CProgressWindow {
    Q_OBJECT
public:
    enum Control : unsigned { kMainLabel = 5056, kSecondLabel, kMainBar, kSecondBar, kStatus, kTitle, kSecondCaption };

    /// `mode` adds `ProgressMode` values.
    explicit CProgressDlg(unsigned mode = 0) { SetProgressDlgMode(mode); }
    ~CProgressDlg() override;
    /// Before `Create`.
    void SetProgressDlgMode(unsigned mode);
    bool Create(CWnd* parent) override { return Create(parent, {}); }
    /// Without a title it has the program's name.
    bool Create(CWnd* parent, const UiText& status, const UiText& title = {});

    void SetTitle(const CString& title) override { SetItem(kTitle, title); }
    void SetStatus(const CString& status) override { SetItem(kStatus, status); }
    void SetCancel(const CString& text) { SetItem(IDCANCEL, text); }
    void SetItem(unsigned id, const CString& text);
    void EnableCancel(bool enable) { EnableControl(IDCANCEL, enable); }

    /// Starts the bar, and its time, anew. A maximum of 0 counts as 1.
    void SetRange(int min, int max, bool mainBar = true) override;
    /// The bar moves by so many percent at a time, 10 at first; so a loop may report every item.
    void SetStep(int step, bool mainBar = true) override;
    bool SetPos(int position, bool mainBar = true) override;
    bool OffsetPos(int delta, bool mainBar = true);
    void SetIndeterminate(bool on, bool mainBar = true) override;
    bool IsIndeterminate(bool mainBar = true) const { return m_bars[!mainBar].indeterminate; }
    bool CheckCancelButton() override;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;
    void OnDestroy() override;

private:
    struct Bar {
        int min = 0, max = 100, step = 10;
        int64_t position = 0;
        bool indeterminate = false;
        QElapsedTimer time;

        int GetPercent() const;
    };

    bool MoveTo(int64_t position, bool mainBar);
    void ShowBar(bool mainBar);

    unsigned m_mode = 0;
    Bar m_bars[2]; // the main one first
    bool m_cancelled = false;
    QPointer<QWidget> m_frame;
};
