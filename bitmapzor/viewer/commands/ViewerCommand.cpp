/*
 * Gives the viewer's commands their names, help, keys and places in menu and toolbar, and builds
 * the full list of them. All of this sits in one constant table with a row for each command id. A
 * command class passes its id to the CViewerCommand constructor, which finds the row and copies it
 * into the command. CreateViewerCommands calls the four Add functions in turn, and each appends
 * its group to the same list.
 */
#include "bitmapzor/viewer/commands/ViewerCommand.h"

#include "bitmapzor/viewer/Texts.h"
#include "platform/core/VirtualKeys.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>

namespace {

namespace Id = ViewerCommand;
namespace Text = ViewerText;

// What the constructor needs to know of one command. The last two fields may be left out for
// commands without a button.
struct Row {
    uint32_t id, category;
    unsigned nameId, helpId;
    unsigned key, modifiers;
    unsigned state;
    CommandPlacement menu;
    unsigned picture = 0; ///< those that have one have a button
    CommandPlacement toolbar = {};
};

// A fixed place, kept in the upper 16 bits: At(3, 1) has the value 3 << 16 = 196608 and the
// separator 1.
constexpr CommandPlacement At(int position, int separator = 0) { return {PLACE_AT, separator, position << 16}; }
// The rank is in the upper 16 bits and the group in the lower ones, so a group must stay below
// 65536. InGroup(3, 2) gives 2 << 16 | 3 = 131075.
constexpr CommandPlacement InGroup(int group, int rank = 0) { return {PLACE_IN_GROUP, 0, rank << 16 | group}; }

// The categories of the commands. Here kHelp is a category, and the command of that name has to be
// written Id::kHelp.
constexpr uint32_t kFile = "FILE"_4cc, kView = "VIEW"_4cc, kEdit = "EDIT"_4cc, kHelp = "HELP"_4cc;
// Sets of flags for the state column. The constructor also compares with kTool to recognise the
// interactive tools.
constexpr unsigned kTool = STATE_VIEW | STATE_REMEMBERED, kHistory = STATE_NAME_CHANGES | STATE_CANCELS_CURRENT;

// Ids must be unique, since the search stops at the first match. No two rows share both key and
// modifiers: 'O' with Control opens a file, and without it shows the options.
constexpr Row kRows[] = {
    {Id::kOpen, kFile, Text::kOpen, Text::kOpenHelp, 'O', KEY_CONTROL, 0, At(0), 7009, At(0)},
    {Id::kSave, kFile, Text::kSave, Text::kSaveHelp, 'S', KEY_CONTROL, 0, At(1), 7015, InGroup(0, 1)},
    {Id::kSaveAs, kFile, Text::kSaveAs, Text::kSaveAsHelp, 'S', KEY_CONTROL | KEY_SHIFT, 0, InGroup(1, 1)},
    {Id::kPrint, kFile, Text::kPrint, Text::kPrintHelp, 'P', KEY_CONTROL, 0, InGroup(2), 7014, InGroup(1)},
    {Id::kClose, kFile, Text::kClose, Text::kCloseHelp, VK_F4, KEY_ALT, 0, InGroup(4)},
    {Id::kMove, kView, Text::kMove, Text::kMoveHelp, 'M', 0, kTool, InGroup(2, 1), 7005},
    {Id::kZoom, kView, Text::kZoom, Text::kZoomHelp, VK_ADD, KEY_CONTROL, kTool, InGroup(3), 7018},
    {Id::kZoomIn, kView, Text::kZoomIn2, Text::kZoomIn2Help, VK_ADD, 0, STATE_VIEW, InGroup(3, 2)},
    {Id::kZoomOut, kView, Text::kZoomOut2, Text::kZoomOut2Help, VK_SUBTRACT, 0, STATE_VIEW, InGroup(3, 3)},
    {Id::kFit, kView, Text::kFit, Text::kFitHelp, VK_NUMPAD0, 0, STATE_VIEW, InGroup(4, 3)},
    {Id::kLockZoom, kView, Text::kLockZoom, Text::kLockZoomHelp, VK_DECIMAL, KEY_CONTROL, STATE_VIEW, InGroup(4, 1)},
    {Id::kActualSize, kView, Text::kActualSize, Text::kActualSizeHelp, VK_DECIMAL, 0, STATE_VIEW, InGroup(4, 2)},
    {Id::kFullScreen, kView, Text::kFullScreen, Text::kFullScreenHelp, VK_TAB, 0, STATE_VIEW, InGroup(6), 7004,
     InGroup(3, 1)},
    {Id::kAutoFit, kView, Text::kAutoFit, Text::kAutoFitHelp, VK_NUMPAD0, KEY_ALT, STATE_VIEW, InGroup(4)},
    {Id::kImagesList, kView, Text::kImagesList, Text::kImagesListHelp, 'L', 0, STATE_VIEW, InGroup(0), 7000,
     InGroup(2)},
    {Id::kShowAlpha, kView, Text::kShowAlpha, Text::kShowAlphaHelp, 'A', KEY_CONTROL, STATE_VIEW, InGroup(5), 7001,
     InGroup(1)},
    {Id::kPlayVideo, kView, Text::kPlay, Text::kPlayHelp, VK_SPACE, KEY_CONTROL, 0, InGroup(1, 2), 7010, InGroup(3)},
    {Id::kUndo, kEdit, Text::kUndo, Text::kUndoHelp, 'Z', KEY_CONTROL, kHistory, At(2)},
    {Id::kRedo, kEdit, Text::kRedo, Text::kRedoHelp, 'Y', KEY_CONTROL, kHistory, At(3, 1)},
    {Id::kCopy, kEdit, Text::kCopy, Text::kCopyHelp, 'C', KEY_CONTROL, STATE_CANCELS_CURRENT, At(5)},
    {Id::kPaste, kEdit, Text::kPaste, Text::kPasteHelp, 'V', KEY_CONTROL, STATE_CANCELS_CURRENT, At(6, 1)},
    {Id::kOptions, kEdit, Text::kOptions, Text::kOptionsHelp, 'O', 0, STATE_NAME_CHANGES | STATE_VIEW, At(0, 1), 7002,
     InGroup(0)},
    {Id::kHelp, kHelp, Text::kHelp, Text::kHelpHelp, VK_F1, 0, STATE_VIEW, At(0)},
    {Id::kHelpOn, kHelp, Text::kHelpOn, Text::kHelpOnHelp, VK_F1, KEY_SHIFT, 0, At(1)},
};

}

CViewerCommand::CViewerCommand(uint32_t id) {
    // The id must be in the table, as the row is used without a check for the end.
    const Row& row = *std::ranges::find(kRows, id, &Row::id);
    m_nameId = row.nameId;
    m_helpId = row.helpId;
    // Tests for exactly kTool. A tool whose row had one more flag would become a simple command.
    m_identity = {"BITM"_4cc, "BITM"_4cc, row.state == kTool ? COMMAND_INTERACTIVE : COMMAND_SIMPLE, row.category, id};
    SetState(row.state, true);
    // A picture number other than 0 is what brings a command to the toolbar.
    m_access.SetAccess(row.key, row.modifiers | KEY_VIRTUAL, row.picture ? unsigned(ACCESS_TOOLBAR) : 0);
    if (row.picture) m_access.SetBitmap(row.picture);
    m_access.SetMenuPosition(row.menu.kind, row.menu.value, row.menu.separator);
    // Rows without a toolbar place pass on the default one. Move and zoom are among them, though
    // they have a picture.
    m_access.SetToolbarPosition(row.toolbar.kind, row.toolbar.value, row.toolbar.separator);
}

// Loaded at each call, so a name id that is changed after construction, as C2DCloseViewer allows,
// takes effect.
CString CViewerCommand::GetName() const { return LoadStringW(m_nameId); }

// Other kinds of help are refused here; a command that offers them overrides this, as the zoom
// tool does for its keys.
bool CViewerCommand::OnGetHelp(HelpInfo kind, CString& text) const {
    return kind == HELP_DESCRIPTION && GetCommandHelp(kind, text, m_helpId);
}

CBitmapCommands CreateViewerCommands() {
    CBitmapCommands commands;
    // A new group of commands has to be added to this list to reach the viewer.
    for (const auto add : {AddFileCommands, AddViewCommands, AddEditCommands, AddHelpCommands}) add(commands);
    return commands;
}
