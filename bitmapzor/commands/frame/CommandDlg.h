#pragma once

#include "bitmapzor/commands/core/CommandCodes.h"
#include "zortools/ui/dialogs/ZorDialog.h"

class CCommandFrameWnd;
class CZorCommand;

/// A dialog over a command's parameters. Its OK and Cancel end the command, or only the dialog, as its mode says, and
/// the frame's shortcuts go on working while it has the focus.
class CCommandDlg : public CZorDialog {
    Q_OBJECT
public:
    explicit CCommandDlg(CZorCommand* command);

    /// Shows a dialog that was made with `new`, and waits if it is modal, as it always is under a script mode. From
    /// here on it deletes itself. `mode` holds `CommandDialogMode` bits; `id` names it to its command.
    bool OpenDialog(unsigned id, unsigned mode);
    CZorCommand* GetCommand() const { return m_command; }
    unsigned GetDlgID() const { return m_id; }
    /// −1 until a modal dialog has ended; then `IDOK` if its command was applied, else `IDCANCEL`.
    int GetModalResult() const { return m_modalResult; }
    bool IsModal() const { return m_mode & DIALOG_MODAL; }
    bool IsPanelOptions() const { return m_mode & DIALOG_OPTIONS_PANEL; }
    /// Enables OK when `options` holds `OPTION_RETURN` and the values are valid.
    void UpdateOK(unsigned options);

    /// These end the whole command, from the event loop.
    virtual void ValidateCommand() { PostValidation(VALIDATION_APPLY); }
    virtual void CancelCommand() { PostValidation(VALIDATION_CANCEL); }

    // What the command tells its dialogs

    /// Just before it applies.
    virtual void OnApplyCommand() {}
    virtual void OnCancelCommand() {}
    virtual void OnDialogExit(bool /*applied*/) {}
    virtual void OnCommandGetFocus(bool /*justOpened*/, CZorCommand* /*other*/, CommandResult /*result*/) {}
    virtual void OnCommandLooseFocus(bool /*closing*/, CZorCommand* /*other*/) {}

    bool DialogChange(unsigned ctrlId, bool fromControl, unsigned notifyCode) override;
    void done(int result) override;

protected:
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;
    void OnHelp() override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void PostValidation(CommandValidation validation);
    void Leave();

    CZorCommand* m_command;
    CCommandFrameWnd* m_frame;
    unsigned m_id = 0, m_mode = 0;
    int m_modalResult = -1;
    bool m_locksFrame = false;
};
