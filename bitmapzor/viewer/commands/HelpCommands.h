#pragma once

#include "bitmapzor/viewer/commands/ViewerCommand.h"

// Both end in the frame's `HelpRequested`.

class C2DHelp : public CViewerCommand {
public:
    C2DHelp() : CViewerCommand(ViewerCommand::kHelp) {}
    CommandResult OnApplyCommand() override;
};

/// Asks for help on what the user clicks next.
class C2DHelpOn : public CViewerCommand {
public:
    C2DHelpOn() : CViewerCommand(ViewerCommand::kHelpOn) {}
    CommandResult OnApplyCommand() override;
};
