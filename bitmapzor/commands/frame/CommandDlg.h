#pragma once

#include "bitmapzor/commands/core/CommandCodes.h"

#include <QDialog>

class CZorCommand;

/// A dialog that belongs to a command.
class CCommandDlg : public QDialog {
    Q_OBJECT
public:
    bool IsOpen() const { return isVisible(); }
    bool IsModal() const { return m_mode & DIALOG_MODAL; }
    bool IsPanelOptions() const { return m_mode & DIALOG_OPTIONS_PANEL; }
    virtual bool ValidateData() = 0;
    virtual void UpdateOK(unsigned options) = 0;
    virtual void DestroyWindow() = 0;

    virtual void OnApplyCommand() {}
    virtual void OnCancelCommand() {}
    virtual void OnDialogExit(bool applied) {}
    virtual void OnCommandGetFocus(bool justOpened, CZorCommand* other, CommandResult result) {}
    virtual void OnCommandLooseFocus(bool closing, CZorCommand* other) {}

protected:
    unsigned m_mode = 0;
};
