#pragma once

#include "bitmapzor/viewer/commands/ViewerCommand.h"

class CUndoAction;

/// Takes one step out of the history and replays it.
class CHistoryCommand : public CViewerCommand {
public:
    /// Names that step too.
    CString GetMenuName(bool forMenu) const override;
    CommandResult OnApplyCommand() override;

protected:
    using CViewerCommand::CViewerCommand;
    void UpdateState() override { Enable(GetStep(false)); }

private:
    CUndoAction* GetStep(bool take) const;
};

class C2DUndo : public CHistoryCommand {
public:
    C2DUndo() : CHistoryCommand(ViewerCommand::kUndo) {}
};

class C2DRedo : public CHistoryCommand {
public:
    C2DRedo() : CHistoryCommand(ViewerCommand::kRedo) {}
};

class C2DCopy : public CViewerCommand {
public:
    C2DCopy() : CViewerCommand(ViewerCommand::kCopy) {}
    CommandResult OnApplyCommand() override;
};

/// Makes the clipboard's picture a new document.
class C2DPaste : public CViewerCommand {
public:
    C2DPaste() : CViewerCommand(ViewerCommand::kPaste) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

/// Opens the settings of the current tool.
class C2DCommandOptions : public CViewerCommand {
public:
    C2DCommandOptions() : CViewerCommand(ViewerCommand::kOptions) {}
    CString GetName() const override;
    bool OnGetHelp(HelpInfo kind, CString& text) const override;
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;

private:
    const CZorCommand* GetTool() const;
};
