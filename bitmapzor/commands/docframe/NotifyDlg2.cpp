/*
 * Puts a picture beside a notice, chosen from the notice's flags alone. The choice is made twice,
 * when the icon button is created and again at initialisation, where it decides whether the icon
 * shows at all.
 */
#include "bitmapzor/commands/docframe/NotifyDlg2.h"

#include "bitmapzor/commands/docframe/CustomButton.h"

namespace {

enum Picture : unsigned { kNoPicture = 0, kStopPicture = 7006, kQuestionPicture, kExclamationPicture };

// The order of the tests ranks the flags: `NOTICE_WARNING | NOTICE_QUESTION` gives
// `kExclamationPicture`, because a question counts only when nothing stronger is set.
Picture ChoosePicture(unsigned flags) {
    if (flags & NOTICE_ERROR) return kStopPicture;
    if (flags & (NOTICE_WARNING | NOTICE_NO_BUTTONS)) return kExclamationPicture;
    return flags & NOTICE_QUESTION ? kQuestionPicture : kNoPicture;
}

}

int CNotifyDlg2::ShowDialog(unsigned flags, unsigned notifyId, const CString& title, const CString& text,
                            const CString& okText, const CString& cancelText) {
    return CNotifyDlg2(flags, notifyId, title, text, okText, cancelText).ShowDialog2();
}

QWidget* CNotifyDlg2::CreateIcon() {
    auto* const icon = new CCustomButton;
    icon->SetTransparentBitmap(ChoosePicture(GetNoticeFlags()), BUTTON_SIZE_TO_IMAGE);
    icon->setFocusPolicy(Qt::NoFocus);
    icon->setAutoDefault(false);
    icon->setAttribute(Qt::WA_TransparentForMouseEvents);
    return icon;
}

void CNotifyDlg2::OnInitDialog() {
    CNotifyDlg::OnInitDialog();
    ShowControls(ChoosePicture(GetNoticeFlags()) != kNoPicture, {kIcon});
    Refit();
}
