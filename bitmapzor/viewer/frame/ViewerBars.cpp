/*
 * Ties the viewer's commands to its menu, toolbars and status bar. A command's four-letter
 * category picks its popup and its toolbar, through two separate tables, and UpdateState decides
 * whether it can be used at the moment. The status bar is optional, so the methods that pass news
 * on to it check for it first.
 */
#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/commands/bars/CustomToolbar.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/commands/ViewerCommand.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "bitmapzor/viewer/frame/2DViewerStatusBar.h"
#include "zortools/foundation/text/UserTexts.h"

using namespace ViewerText;

namespace {

/// The popup for a category of commands; null for a category that has none.
CCustomMenu* FindCategoryPopup(CCustomMenu* menu, uint32_t category) {
    // The titles form a path from the menu bar down, such as Edit, Filters, Blur.
    const auto popup = [menu](auto... titles) { return FindPopup(menu, true, {int(titles)...}); };
    switch (category) {
    case "FILE"_4cc: return popup(kFileMenu);
    case "EDIT"_4cc: return popup(kEditMenu);
    case "COLO"_4cc: return popup(kEditMenu, kModesMenu);
    case "MODI"_4cc: return popup(kEditMenu, kModifyMenu);
    case "FTSH"_4cc: return popup(kEditMenu, kFiltersMenu, kBlurMenu);
    case "FTNS"_4cc: return popup(kEditMenu, kFiltersMenu, kNoiseMenu);
    case "FTCL"_4cc: return popup(kEditMenu, kFiltersMenu, kColorsMenu);
    case "FTSP"_4cc: return popup(kEditMenu, kFiltersMenu, kEffectsMenu);
    case "FGEO"_4cc: return popup(kEditMenu, kFiltersMenu, kGeometryMenu);
    case "LSLS"_4cc: return popup(kEditMenu, kLosslessMenu);
    case "VIEW"_4cc: return popup(kViewMenu);
    case "HELP"_4cc: return popup(kHelpMenu);
    default: return nullptr;
    }
}

}

bool C2DFrameViewer::InitMenu(CCustomMenu* menu) {
    if (!CDocumentFrameWnd::InitMenu(menu)) return false;
    // The popups found are not used here; the calls are made for their effect on the menu. "EDIT"
    // can be left out, because the paths of several others lead through that menu.
    for (const uint32_t category : {"FILE"_4cc, "COLO"_4cc, "MODI"_4cc, "FTSH"_4cc, "FTNS"_4cc, "FTCL"_4cc, "FTSP"_4cc,
                                    "FGEO"_4cc, "LSLS"_4cc, "VIEW"_4cc})
        FindCategoryPopup(menu, category);
    return true;
}

// Without a help file to open, both help commands are inactive; other commands are active here,
// and UpdateState may still disable them.
_COMMANDMGR_ACTIVE_MODE C2DFrameViewer::IsActiveCommand(CZorCommand* command, uint32_t, uint32_t) {
    const bool asksForHelp = command->GetID() == ViewerCommand::kHelp || command->GetID() == ViewerCommand::kHelpOn;
    return asksForHelp && !HasHelp() ? COMMAND_INACTIVE : COMMAND_ACTIVE;
}

CCommandMenu* C2DFrameViewer::GetCommandMenu(CZorCommand* command) {
    // A category without a popup gives null, which the cast passes on.
    return qobject_cast<CCommandMenu*>(FindCategoryPopup(GetMenu(), command->GetCategory()));
}

C2DViewerStatusBar* C2DFrameViewer::CreateStatusBar() const { return new C2DViewerStatusBar; }

// Stops with false at the first bar that fails to initialise. Each flag leaves out its own kind of
// bar.
bool C2DFrameViewer::InitToolbars(QToolBar* before) {
    if (!IsFlagSet(VIEWER_NO_STATUS_BAR)) {
        m_statusBar = CreateStatusBar();
        if (!m_statusBar->Init(this)) return false;
    }
    if (IsFlagSet(VIEWER_NO_TOOLBARS)) return true;
    const auto add = [&](CCustomToolbar*& toolbar, unsigned id, unsigned titleId) {
        toolbar = new CCustomToolbar;
        if (!toolbar->InitToolbar(this, id, IsSettingsFlagSet(SETTINGS_LARGE_BUTTONS), LoadStringW(titleId)))
            return false;
        // Each toolbar goes directly in front of `before`, so they end up in the order in which
        // they are added: file, edit, view.
        if (before) insertToolBar(before, toolbar);
        return true;
    };
    constexpr unsigned kFileToolbar = 59434, kViewToolbar = 59435, kEditToolbar = 59436;
    return add(m_fileToolbar, kFileToolbar, kFileMenu) && add(m_editToolbar, kEditToolbar, kEditMenu) &&
           add(m_viewToolbar, kViewToolbar, kViewMenu);
}

// This grouping differs from that of the menu: "COLO" commands are under Edit there but on the
// view toolbar here, and "MODE" has a toolbar but no popup. Filters and lossless commands have no
// toolbar.
CCustomToolbar* C2DFrameViewer::GetCommandToolbar(CZorCommand* command) {
    switch (command->GetCategory()) {
    case "COLO"_4cc:
    case "MODE"_4cc:
    case "VIEW"_4cc: return m_viewToolbar;
    case "EDIT"_4cc:
    case "MODI"_4cc: return m_editToolbar;
    case "FILE"_4cc: return m_fileToolbar;
    default: return nullptr;
    }
}

bool C2DFrameViewer::UpdateState(CZorCommand* command) {
    namespace Id = ViewerCommand;
    const auto isOneOf = [id = command->GetID()](auto... ids) { return ((id == ids) || ...); };
    // The four commands named here skip this block and follow the usual rule below, even during
    // playback.
    if (IsPlayingVideo() && !isOneOf(Id::kPlayVideo, Id::kImagesList, Id::kClose, Id::kFullScreen)) {
        // An animation is drawn by the view itself, so its view commands still make sense. A
        // movie's window covers the view, and they are disabled.
        command->Enable(m_isAnimating && command->GetCategory() == "VIEW"_4cc);
        return true;
    }
    // Without a picture, just opening, pasting and closing remain. The result is false when the
    // command is enabled, and true when it is disabled.
    command->Enable((GetView() && GetView()->GetBitmap()) || isOneOf(Id::kOpen, Id::kPaste, Id::kClose));
    return !command->IsEnabled();
}

// Does not advertise a tool that is already running. During the zoom tool the caller's text is
// kept, and the hint about moving is added to it if the picture is larger than the view.
void C2DFrameViewer::GetIdleMessage(CString& text) const {
    const uint32_t tool = GetCurrentCommand() ? GetCurrentCommand()->GetID() : 0;
    if (tool != ViewerCommand::kZoom) text = LoadStringW(kZoomKey);
    if (tool != ViewerCommand::kMove && GetView() && GetView()->CanScroll()) text += L' ' + LoadStringW(kMoveKey);
}

void C2DFrameViewer::UpdateStatusBar(HelpInfo kind) {
    // Other kinds of help, and a viewer without this status bar, are left to the base class.
    if (kind != HELP_DOCUMENT || !m_statusBar) return CDocumentFrameWnd::UpdateStatusBar(kind);
    m_statusBar->LayerChanged(m_image.get(), m_layer);
    RedrawZoomFactor();
}

void C2DFrameViewer::OnCurrentLayerChanged(CLayerBitmap* image, unsigned layer) {
    // The image may be null, which empties the pane.
    if (m_statusBar) m_statusBar->LayerChanged(image, layer);
}
