#pragma once

#include "zortools/foundation/user/Notices.h"
#include "zortools/ui/dialogs/ZorDialog.h"

/// A notice or a question, with a check box that turns it off. Its text has the markup of `CCustomStatic`; flags and
/// answers are in Notices.h.
class CNotifyDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kIcon = 5046, kDoNotShow, kExplanation, kTitle, kMessage };

    /// Runs the dialog unless it is turned off, and returns the answer. The texts of buttons may be empty.
    static int ShowDialog(unsigned flags, unsigned notifyId, const CString& title, const CString& text,
                          const CString& okText = {}, const CString& cancelText = {});
    static bool DialogIsShown(unsigned notifyId) { return IsNoticeShown(notifyId); }
    static int GetDefaultAnswer(unsigned notifyId) { return GetNoticeAnswer(notifyId); }
    static void SetDefaultAnswer(unsigned notifyId, int answer) { SetNoticeAnswer(notifyId, answer); }

    /// Only its buttons end it, or Escape if there is but one.
    CNotifyDlg(unsigned flags, unsigned notifyId, const CString& title, const CString& text, const CString& okText,
               const CString& cancelText);
    /// For `Create`.
    CNotifyDlg(unsigned flags, const CString& title, const CString& text);

    /// Modeless; in a silent thread it stays hidden.
    bool Create();
    void SetInfo(const CString& title, const CString& text);
    void PumpMessages();

protected:
    /// `ShowDialog` for this object.
    int ShowDialog2();
    unsigned GetNoticeFlags() const { return m_noticeFlags; }
    /// Makes the control `kIcon`, left of the texts, which is hidden at start-up.
    virtual QWidget* CreateIcon();

    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

private:
    void ShowTexts();

    unsigned m_noticeFlags;
    unsigned m_notifyId = 0;
    CString m_title, m_text, m_okText, m_cancelText;
    NoticeAnswer m_entry;
};
