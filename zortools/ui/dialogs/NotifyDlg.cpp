/*
 * Shows a notice or question and hands its answer to the store of notices. `ShowDialog2` passes a
 * callback to `AnswerNotice`; the callback runs the dialog with the stored entry, which sets the
 * check box and the default button, and writes back what the user chose. The flags decide on
 * buttons, their texts and the check box when the controls are built. `Create` and `SetInfo` serve
 * the modeless use, where the caller pumps messages through this class.
 */
#include "zortools/ui/dialogs/NotifyDlg.h"

#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/ui/controls/CustomStatic.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/Texts.h"

#include <QCoreApplication>
#include <QPushButton>
#include <QShortcut>

namespace {

/// 0 for no check box.
unsigned GetCheckBoxText(unsigned flags, bool question) {
    // The first match wins, and these three flags count for questions only.
    if (question && flags & NOTICE_ALWAYS_YES) return kAlwaysYesText;
    if (question && flags & NOTICE_ALWAYS_NO) return kAlwaysNoText;
    if (question && flags & NOTICE_ALWAYS_CHOICE) return kAlwaysChoiceText;
    return flags & (NOTICE_NO_BUTTONS | NOTICE_ALWAYS_SHOWN) ? 0 : +kDoNotShowText;
}

}

int CNotifyDlg::ShowDialog(unsigned flags, unsigned notifyId, const CString& title, const CString& text,
                           const CString& okText, const CString& cancelText) {
    return CNotifyDlg(flags, notifyId, title, text, okText, cancelText).ShowDialog2();
}

CNotifyDlg::CNotifyDlg(unsigned flags, unsigned notifyId, const CString& title, const CString& text,
                       const CString& okText, const CString& cancelText)
    : CNotifyDlg(flags, title, text) {
    m_notifyId = notifyId;
    m_okText = okText;
    m_cancelText = cancelText;
    SetFlags(DLG_NO_CANCEL, true);
}

CNotifyDlg::CNotifyDlg(unsigned flags, const CString& title, const CString& text)
    : CZorDialog(nullptr, GetDialogOwner()), m_noticeFlags(flags), m_title(title), m_text(text) {
    // With these hints the title bar has no close button.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
}

int CNotifyDlg::ShowDialog2() {
    return AnswerNotice(m_noticeFlags, m_notifyId, [this](NoticeAnswer& entry) {
        m_entry = entry;
        if (m_noticeFlags & NOTICE_NO_BUTTONS) // nothing could end it
            m_noticeFlags = (m_noticeFlags & ~NOTICE_NO_BUTTONS) | NOTICE_WARNING | NOTICE_ALWAYS_SHOWN;
        const int answer = DoModal();
        if (answer != NOTICE_OK && answer != NOTICE_CANCEL) { // the application ends
            entry.answer = NOTICE_CANCEL;
            return false;
        }
        entry = {m_entry.doNotShow, answer};
        return true;
    });
}

bool CNotifyDlg::Create() {
    IsSilentThread() ? StartUp() : show();
    // Lets the window paint before the caller goes on with its work.
    PumpMessages();
    return IsCreated();
}

void CNotifyDlg::SetInfo(const CString& title, const CString& text) {
    m_title = title;
    m_text = text;
    // Before creation the texts are just kept; `OnInitDialog` shows them later.
    if (!IsCreated()) return;
    ShowTexts();
    Refit();
    PumpMessages();
}

void CNotifyDlg::PumpMessages() { QCoreApplication::processEvents(); }

QWidget* CNotifyDlg::CreateIcon() { return new QLabel; }

void CNotifyDlg::BuildDialog(CDialogBuilder& b) {
    const bool notice = m_noticeFlags & (NOTICE_WARNING | NOTICE_ERROR | NOTICE_NO_BUTTONS);
    // Notice flags win over `NOTICE_QUESTION` if both are set.
    const bool question = !notice && m_noticeFlags & NOTICE_QUESTION;
    b.Columns().Add(kIcon, CreateIcon()).Hidden();
    b.NextColumn().Paragraph({}, kTitle).Bold();
    b.Row().Add(kMessage, new CCustomStatic).MinSize(55).Grow();
    if (const unsigned text = GetCheckBoxText(m_noticeFlags, question)) b.Row().Check(kDoNotShow, text);
    if (m_noticeFlags & NOTICE_EXPLAIN) b.Row().Paragraph(kAdjustLaterText, kExplanation);
    b.EndColumns();

    // A text given by the caller replaces the usual one, which is yes or no for a question.
    const auto add = [&](int answer, const CString& own, unsigned usual, CDialogBuilder::ButtonRole role) {
        const CString text = question ? YesNoString(answer == NOTICE_OK) : LoadStringW(usual);
        b.BottomButton(answer, own.IsEmpty() ? text : own, role);
    };
    // A notice gets OK only, `NOTICE_NO_BUTTONS` gets neither button, and anything else gets both.
    if (!(m_noticeFlags & NOTICE_NO_BUTTONS)) add(NOTICE_OK, m_okText, kDialogOkText, b.accepting);
    if (!notice) add(NOTICE_CANCEL, m_cancelText, kDialogCancelText, b.rejecting);
    // A notice has no cancel button for Escape to press, so Escape clicks OK. Without buttons
    // there is no OK either, and no shortcut is made.
    if (auto* ok = notice ? GetDlgItem<QPushButton>(NOTICE_OK) : nullptr) // there is nothing to decide
        connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, ok, &QPushButton::click);
}

void CNotifyDlg::OnInitDialog() {
    ShowTexts();
    CZorDialog::OnInitDialog();
    // The stored answer may belong to a button that this dialog lacks, such as cancel in a notice;
    // OK then takes its place.
    PostDefaultButton(GetDlgItem(m_entry.answer) ? m_entry.answer : NOTICE_OK);
}

void CNotifyDlg::ShowTexts() {
    SetText(kTitle, m_title);
    SetText(kMessage, m_text);
}

void CNotifyDlg::ExchangeData() { ExchangeBool(kDoNotShow, m_entry.doNotShow); }

bool CNotifyDlg::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    // The id of the button becomes the result of `DoModal`, which `ShowDialog2` compares with the
    // same two constants.
    if (ctrlId == NOTICE_OK || ctrlId == NOTICE_CANCEL) PostEnd(static_cast<int>(ctrlId));
    return CZorDialog::VerifyData(ctrlId, notifyCode);
}
