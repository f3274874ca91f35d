#pragma once

#include "bitmapzor/viewer/editing/BitmapCommand.h"

#include <memory>
#include <vector>

/// The ids of the viewer's own commands.
namespace ViewerCommand {
enum : uint32_t {
    kOpen = "OPEN"_4cc,
    kSave = "SAVE"_4cc,
    kSaveAs = "SAVA"_4cc,
    kPrint = "PRNT"_4cc,
    kClose = "CLOS"_4cc,
    kMove = "MOVE"_4cc,
    kZoom = "ZOOM"_4cc,
    kZoomIn = "ZOI2"_4cc,
    kZoomOut = "ZOO2"_4cc,
    kFit = "ZOAU"_4cc,
    kLockZoom = "ZOLK"_4cc,
    kActualSize = "ZORS"_4cc,
    kFullScreen = "FULL"_4cc,
    kAutoFit = "ZOAP"_4cc,
    kImagesList = "DSLY"_4cc,
    kShowAlpha = "SWAH"_4cc,
    kPlayVideo = "PLVD"_4cc,
    kUndo = "UNDO"_4cc,
    kRedo = "REDO"_4cc,
    kCopy = "COPY"_4cc,
    kPaste = "PAST"_4cc,
    kOptions = "OPTI"_4cc,
    kHelp = "2HLP"_4cc,
    kHelpOn = "2HPO"_4cc,
};
}

/// One of the viewer's own commands. Its texts, keys, picture and places stand in one table, under its id.
class CViewerCommand : public CBitmapCommand {
public:
    CString GetName() const override;
    CCommandID GetCommandID() const override { return m_identity; }
    bool OnGetHelp(HelpInfo kind, CString& text) const override;

protected:
    explicit CViewerCommand(uint32_t id);
    C2DFrameViewer& Viewer() const { return *Get2DFrameWnd(); }

    unsigned m_nameId, m_helpId;

private:
    CCommandID m_identity;
};

class C2DCloseViewer : public CViewerCommand {
public:
    C2DCloseViewer() : CViewerCommand(ViewerCommand::kClose) {}
    /// Before the viewer is created.
    void SetNameAndKey(unsigned nameId, unsigned key, unsigned modifiers);
    CommandResult OnApplyCommand() override;
};

using CBitmapCommands = std::vector<std::unique_ptr<CBitmapCommand>>;

/// All of them, in the order in which they take their places in menus and toolbars.
CBitmapCommands CreateViewerCommands();

// Its parts, each of which stands with its commands.
void AddFileCommands(CBitmapCommands& commands);
void AddViewCommands(CBitmapCommands& commands);
void AddEditCommands(CBitmapCommands& commands);
void AddHelpCommands(CBitmapCommands& commands);

template <class... Commands> void Append(CBitmapCommands& commands) {
    (commands.push_back(std::make_unique<Commands>()), ...);
}
