/*
 * Ties a dialog to its command, which receives the user's edits, OK and Cancel and decides what
 * follows. `OpenDialog` creates the window, then either shows it or locks the frame and waits.
 * `done` unlocks the frame and takes the dialog off the command, and `Leave` destroys the window
 * and schedules the deletion. `m_locksFrame` marks a lock still to be undone, so whichever of the
 * two comes first undoes it, once.
 */
#include "bitmapzor/commands/frame/CommandDlg.h"

#include "bitmapzor/commands/frame/CommandFrameWnd.h"

#include <QCoreApplication>
#include <QKeyEvent>

CCommandDlg::CCommandDlg(CZorCommand* command)
    : CZorDialog(&command->GetCustomData(), command->GetCommandFrameWnd()), m_command(command),
      m_frame(command->GetCommandFrameWnd()) {}

bool CCommandDlg::OpenDialog(unsigned id, unsigned mode) {
    // A script needs the call to return only after the dialog has ended, whatever mode was asked
    // for.
    if (m_command->IsScripting()) mode = (mode & ~(DIALOG_VALIDATES_ITSELF | DIALOG_CANCELS_ITSELF)) | DIALOG_MODAL;
    m_id = id;
    m_mode = mode;
    m_modalResult = -1;
    StartUp();
    if (!IsCreated()) {
        Leave();
        return false;
    }
    if (!IsModal()) {
        show();
        return true;
    }

    setProperty(CCustomFrameWnd::kNeverModal, true); // for this one locking
    m_frame->BeginModalState();
    setProperty(CCustomFrameWnd::kNeverModal, false);
    m_locksFrame = true;
    setWindowModality(Qt::WindowModal);
    // The dialog may be deleted during the nested event loop, and then no member may be touched.
    const QPointer<CCommandDlg> alive = this;
    DoModal();
    if (alive) Leave();
    return true;
}

void CCommandDlg::OnInitDialog() {
    CZorDialog::OnInitDialog();
    m_command->AddDialog(this, m_id, m_mode);
}

void CCommandDlg::done(int result) {
    if (!IsCreated()) return CZorDialog::done(result);
    // The caller's result is replaced: a modal dialog reports whether the command was applied, not
    // which button closed it.
    if (IsModal()) result = m_modalResult = m_command->GetState(STATE_APPLIED) ? IDOK : IDCANCEL;
    if (std::exchange(m_locksFrame, false)) m_frame->EndModalState();
    CZorDialog::done(result);
    m_command->RemoveDialog(this);
    // A modal dialog is still inside `DoModal` here, so `OpenDialog` calls `Leave` after it
    // returns.
    if (!IsModal()) Leave();
}

void CCommandDlg::Leave() {
    if (std::exchange(m_locksFrame, false)) m_frame->EndModalState(); // the application has ended the loop
    if (IsCreated()) DestroyWindow();
    deleteLater(); // one of its own handlers may be running
}

void CCommandDlg::UpdateOK(unsigned options) { EnableControl(IDOK, options & OPTION_RETURN && AreParamsValid()); }

void CCommandDlg::PostValidation(CommandValidation validation) {
    const auto validate = [this, validation] {
        if (IsCreated()) m_command->UserValidateCommand(validation);
    };
    // Queued so that the calling handler can finish first. The window may be destroyed by then,
    // hence the test in `validate`.
    QMetaObject::invokeMethod(this, validate, Qt::QueuedConnection);
}

void CCommandDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (notifyCode != BN_CLICKED || (ctrlId != IDOK && ctrlId != IDCANCEL))
        CZorDialog::OnCommand(ctrlId, notifyCode);
    else if (ctrlId == IDOK || !IsFlagSet(DLG_NO_CANCEL))
        m_command->UserValidateDialog(ctrlId == IDOK ? DIALOG_VALIDATE : DIALOG_CANCEL, m_id);
}

bool CCommandDlg::DialogChange(unsigned ctrlId, bool fromControl, unsigned notifyCode) {
    const bool accepted = CZorDialog::DialogChange(ctrlId, fromControl, notifyCode);
    // Values set during initialisation or within another change are not reported to the command.
    if (accepted && !IsChanging() && !IsInitialising()) m_command->OnUpdateFromDialog(m_id);
    return accepted;
}

void CCommandDlg::OnHelp() { Q_EMIT m_frame->HelpRequested(m_command->GetID()); }

/// Gets the keys that the control with the focus has no use for.
void CCommandDlg::keyPressEvent(QKeyEvent* event) {
    bool forFrame;
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: forFrame = !GetDlgItem(IDOK); break;
    case Qt::Key_Escape: forFrame = !GetDlgItem(IDCANCEL); break;
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down: forFrame = false; break;
    default: forFrame = !CCommandFrameWnd::IsEditField(focusWidget());
    }
    if (forFrame)
        QCoreApplication::postEvent(m_frame, event->clone());
    else
        CZorDialog::keyPressEvent(event);
}
