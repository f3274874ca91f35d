#pragma once

#include "bitmapzor/viewer/commands/ViewerCommand.h"

class C2DOpen : public CViewerCommand {
public:
    C2DOpen() : CViewerCommand(ViewerCommand::kOpen) {}
    CommandResult OnApplyCommand() override;
};

/// Asks for another name where the format cannot be written, or the file may hold more frames than the one shown.
class C2DSave : public CViewerCommand {
public:
    C2DSave() : CViewerCommand(ViewerCommand::kSave) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

class C2DSaveAs : public CViewerCommand {
public:
    C2DSaveAs() : CViewerCommand(ViewerCommand::kSaveAs) {}
    CommandResult OnApplyCommand() override;
};

class C2DPrint : public CViewerCommand {
public:
    C2DPrint() : CViewerCommand(ViewerCommand::kPrint) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

class C2DCloseViewer : public CViewerCommand {
public:
    C2DCloseViewer() : CViewerCommand(ViewerCommand::kClose) {}
    /// Before the viewer is created.
    void SetNameAndKey(unsigned nameId, unsigned key, unsigned modifiers);
    CommandResult OnApplyCommand() override;
};
