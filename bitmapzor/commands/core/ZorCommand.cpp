#include "bitmapzor/commands/core/ZorCommand.h"

#include "bitmapzor/commands/core/CommandPictures.h"
#include "bitmapzor/commands/frame/CommandDlg.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "bitmapzor/commands/frame/CommandView.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QPointer>

QImage CZorCommand::GetBitmap(const CSize& size) const {
    return HasBitmap() ? RenderMaskedPicture(m_access.GetBitmapID(), m_access.GetBitmapMaskID(), ToQt(size)) : QImage();
}

unsigned CZorCommand::GetOptions() const {
    return GetClass() == COMMAND_DIALOG ? OPTION_RETURN | OPTION_ESCAPE : unsigned(OPTION_ESCAPE);
}

void CZorCommand::StampParameters() {
    const CCommandID identity = GetCommandID();
    m_parameters.SetBinary(kIdentityKey, &identity, sizeof identity);
    m_parameters.SetUInt(kGroupKey, identity.GetGroup());
}

bool CZorCommand::AreParametersValid(const CCustomData& parameters) const {
    if (!parameters.HasData()) return true;
    CCommandID identity;
    uint32_t group = 0;
    parameters.GetBinary(kIdentityKey, &identity, sizeof identity);
    parameters.GetUInt(kGroupKey, group);
    return identity == GetCommandID() && group == GetGroup();
}

bool CZorCommand::SetParameters(const CCustomData& parameters) {
    if (!AreParametersValid(parameters)) return false;
    m_parameters = parameters;
    if (!m_parameters.HasData()) StampParameters();
    return true;
}

unsigned CZorCommand::GetInputDataFormat(unsigned& subFormat) const {
    subFormat = m_inputSubFormat;
    return m_inputFormat;
}

void CZorCommand::SetInputDataFormat(unsigned format, unsigned subFormat) {
    m_inputFormat = format;
    m_inputSubFormat = subFormat;
}

bool CZorCommand::IsScripting() const { return m_manager && m_manager->IsScripting(); }
void CZorCommand::SetTimer(unsigned id, unsigned period, bool keep) { m_manager->AddTimer(this, id, period, keep); }
void CZorCommand::CloseTimer(unsigned id) { m_manager->RemoveTimer(this, id); }
void CZorCommand::CloseAllTimer() { m_manager->RemoveAllTimers(this); }
bool CZorCommand::IsTimerEnabled(unsigned id) const { return m_manager && m_manager->IsTimerEnabled(this, id); }

void CZorCommand::SetViewCursor(const QCursor& cursor) {
    if (CCommandView* view = m_frame->GetViewer()) view->viewport()->setCursor(cursor);
}

/// Visiting may close dialogs and open others.
template <class Visit> void CZorCommand::ForEachDialog(Visit visit) {
    for (const auto& [id, info] : std::map(m_dialogs))
        if (GetDialog(id) == info.dialog && info.dialog->IsCreated()) visit(*info.dialog, id);
}

CommandResult CZorCommand::InitCommand(CCommandFrameWnd* frame) {
    m_frame = frame;
    StampParameters();
    return OnInitCommand(frame);
}

CommandResult CZorCommand::OpenCommand(unsigned& flags, void* data) {
    SetState(STATE_APPLIED, false);
    SetCursor(FromQt(QCursor::pos()));
    m_frame->OnOpenCommand(this);
    return OnOpenCommand(flags, data);
}

CommandResult CZorCommand::ApplyCommand() {
    m_outputData.RemoveAll();
    if (m_manager->GetScriptMode() == SCRIPT_PARAMETERS) return COMMAND_DONE;
    if (!m_frame->OnApplyCommand(this)) {
        OnCancelCommand();
        return COMMAND_REFUSED;
    }
    std::vector<QPointer<CCommandDlg>> disabled;
    ForEachDialog([&](CCommandDlg& dialog, unsigned) {
        if (dialog.IsModal() && dialog.isEnabled()) disabled.emplace_back(&dialog)->setEnabled(false);
        dialog.OnApplyCommand();
    });

    const bool wasApplying = m_manager->IsFlagSet(MANAGER_APPLYING);
    m_manager->SetFlag(MANAGER_APPLYING, true);
    CommandResult result = COMMAND_CANCELLED;
    RunGuarded([&] { result = OnApplyCommand(); }, CleanText(GetName()));
    SetState(STATE_APPLIED, result == COMMAND_DONE);
    m_inputData.RemoveAll();
    m_manager->SetFlag(MANAGER_APPLYING, wasApplying);

    for (const auto& dialog : disabled)
        if (dialog) dialog->setEnabled(true);
    return result;
}

CommandResult CZorCommand::CancelWithDialogs() {
    ValidateDialogs(DIALOG_CANCEL);
    return CancelCommand();
}

CommandResult CZorCommand::ValidateCommand(CommandValidation validation) {
    const unsigned options = m_manager->GetOptions(this);
    if (validation == VALIDATION_CANCEL) return options & OPTION_ESCAPE ? CancelWithDialogs() : COMMAND_STAYS_OPEN;
    if (validation == VALIDATION_ASK_YES_NO_CANCEL || validation == VALIDATION_ASK_YES_NO) {
        if (!(options & OPTION_RETURN)) return CancelWithDialogs();
        CString question;
        AskForValidation(question);
        const int answer = CMessageBox(question, validation == VALIDATION_ASK_YES_NO ? MB_YESNO : MB_YESNOCANCEL);
        if (answer == IDCANCEL) return COMMAND_STAYS_OPEN;
        if (answer == IDNO) return CancelWithDialogs();
    }
    if (!(options & OPTION_RETURN) || !ValidateDialogs(DIALOG_VALIDATE)) return COMMAND_STAYS_OPEN;
    const CommandResult result = OnValidateCommand();
    return result == COMMAND_DONE ? ApplyCommand() : result;
}

CommandResult CZorCommand::UserValidateCommand(CommandValidation validation) {
    return m_manager->CloseCurrentCommand(validation);
}

CommandResult CZorCommand::CancelCommand() {
    m_frame->OnCancelCommand(this);
    ForEachDialog([](CCommandDlg& dialog, unsigned) { dialog.OnCancelCommand(); });
    return OnCancelCommand();
}

CommandResult CZorCommand::CloseCommand() {
    const CommandResult result = OnCloseCommand();
    bool panelIsShown = false;
    ForEachDialog(
        [&](CCommandDlg& dialog, unsigned) { panelIsShown |= dialog.IsPanelOptions() && dialog.isVisible(); });
    m_parameters.SetBool(kShowPanelKey, panelIsShown);
    ForEachDialog([](CCommandDlg& dialog, unsigned) { dialog.DestroyWindow(); });
    if (result == COMMAND_STAYS_OPEN) return result;
    CloseAllTimer();
    m_frame->OnCloseCommand(this);
    return result;
}

void CZorCommand::GetFocus(bool justOpened, CZorCommand* other, CommandResult result) {
    SetCursor(FromQt(QCursor::pos()));
    OnGetFocus(justOpened, other, result);
    ForEachDialog([&](CCommandDlg& dialog, unsigned) { dialog.OnCommandGetFocus(justOpened, other, result); });
}

void CZorCommand::LooseFocus(bool closing, CZorCommand* other) {
    ForEachDialog([&](CCommandDlg& dialog, unsigned) { dialog.OnCommandLooseFocus(closing, other); });
    OnLooseFocus(closing, other);
    if (!other) SetViewCursor(Qt::ArrowCursor);
}

bool CZorCommand::OnKey(unsigned key) {
    if (key == VK_RETURN || key == VK_ESCAPE) {
        if (GetState(STATE_VIEW)) return false;
        UserValidateCommand(key == VK_RETURN ? VALIDATION_APPLY : VALIDATION_CANCEL);
        return true;
    }
    if ((key != 'O' && key != 'o') || !(GetOptions() & OPTION_DIALOG)) return false;
    if (HasDialogWithMode(DIALOG_OPTIONS_PANEL))
        UserValidateDialog(DIALOG_VALIDATE, kPanelDialogId);
    else
        OnOpenDialog();
    return true;
}

bool CZorCommand::HasDialogWithMode(unsigned mode) const {
    return std::ranges::any_of(m_dialogs, [&](const auto& entry) { return entry.second.mode & mode; });
}

std::vector<CCommandDlg*> CZorCommand::GetDialogs() const {
    std::vector<CCommandDlg*> dialogs;
    for (const auto& [id, entry] : m_dialogs) dialogs.push_back(entry.dialog);
    return dialogs;
}

void CZorCommand::AddDialog(CCommandDlg* dialog, unsigned id, unsigned mode) {
    if (CCommandDlg* replaced = GetDialog(id); replaced && replaced != dialog) replaced->DestroyWindow();
    m_dialogs[id] = {dialog, mode};
    SetState(STATE_MODAL, HasDialogWithMode(DIALOG_MODAL));
}

void CZorCommand::RemoveDialog(CCommandDlg* dialog) {
    const unsigned id = GetDialogID(dialog);
    if (!dialog || GetDialog(id) != dialog) return;
    DialogClosed(id);
    std::erase_if(m_dialogs, [&](const auto& entry) { return entry.second.dialog == dialog; });
    SetState(STATE_MODAL, HasDialogWithMode(DIALOG_MODAL));
}

void CZorCommand::DialogClosed(unsigned id) {
    if (CCommandDlg* dialog = GetDialog(id)) dialog->OnDialogExit(GetState(STATE_APPLIED));
    OnCloseDialog(id);
}

CCommandDlg* CZorCommand::GetDialog(unsigned id) const { return GetValueOr(m_dialogs, id, {}).dialog; }

unsigned CZorCommand::GetDialogMode(unsigned id) const { return GetValueOr(m_dialogs, id, {}).mode; }

unsigned CZorCommand::GetDialogID(const CCommandDlg* dialog) const {
    for (const auto& [id, info] : m_dialogs)
        if (info.dialog == dialog) return id;
    return ~0u;
}

bool CZorCommand::ValidateDialog(DialogValidation validation, unsigned id) {
    CCommandDlg* dialog = GetDialog(id);
    if (!dialog) return false;
    if (validation == DIALOG_VALIDATE) return dialog->ValidateDialog(true) && OnValidateDialog(id);
    return validation == DIALOG_CANCEL && OnCancelDialog(id);
}

bool CZorCommand::ValidateDialogs(DialogValidation validation) {
    bool valid = true;
    ForEachDialog([&](CCommandDlg&, unsigned id) { valid = valid && ValidateDialog(validation, id); });
    return valid;
}

bool CZorCommand::UserValidateDialog(DialogValidation validation, unsigned id) {
    if (!GetDialog(id) || (validation != DIALOG_VALIDATE && validation != DIALOG_CANCEL)) return false;
    const bool validates = validation == DIALOG_VALIDATE;
    if (!(GetDialogMode(id) & (validates ? DIALOG_VALIDATES_ITSELF : DIALOG_CANCELS_ITSELF)))
        return validates ? UserValidateCommand(VALIDATION_APPLY) == COMMAND_DONE
                         : UserValidateCommand(VALIDATION_CANCEL) == COMMAND_CANCELLED;
    if (!ValidateDialog(validation, id)) return false;
    if (CCommandDlg* dialog = GetDialog(id)) dialog->DestroyWindow();
    return true;
}

void CZorCommand::UpdateOK(unsigned options) {
    ForEachDialog([&](CCommandDlg& dialog, unsigned) { dialog.UpdateOK(options); });
}
