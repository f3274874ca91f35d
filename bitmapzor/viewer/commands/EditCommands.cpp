#include "bitmapzor/viewer/commands/EditCommands.h"

#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/editing/ImageUndo.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QScopeGuard>
#include <tuple>

CUndoAction* CHistoryCommand::GetStep(bool take) const {
    CCommandMgr* manager = GetCommandMgr();
    if (!manager) return nullptr;
    return GetID() == ViewerCommand::kUndo ? manager->GetUndo(take) : manager->GetRedo(take);
}

CString CHistoryCommand::GetMenuName(bool) const {
    const CUndoAction* step = GetStep(false);
    return GetName() + (step ? L' ' + CleanText(step->GetName()) : CString()) + L'\t' + GetKeyAccess();
}

CommandResult CHistoryCommand::OnApplyCommand() {
    const CExWaitCursor waiting;
    const CUndoAction* step = GetStep(true);
    CCommandMgr& manager = *GetCommandMgr();
    manager.LockUndoRedo();
    const auto unlock = qScopeGuard([&] { manager.UnlockUndoRedo(); });
    if (const auto* shown = dynamic_cast<const C2DFrameUndo*>(step)) {
        Viewer().LoadCurrentBitmap(shown->GetFilePath().GetFileName(), shown->GetLayer(), shown->GetFrame());
        Viewer().CloseVideo(); // or the animation would leave that frame at once
    } else if (const auto* command = dynamic_cast<const CCommandUndo*>(step)) {
        return manager.ReplayCommand(*command);
    } else if (const auto* layers = dynamic_cast<const CLayerUndo*>(step)) {
        layers->RestoreBitmap(Viewer().GetCurrentBitmap());
        Viewer().InvalidateCurrentBitmap();
    }
    return COMMAND_DONE;
}

CommandResult C2DCopy::OnApplyCommand() {
    const Bitmap* layer = Viewer().GetCurrentLayerBitmap();
    if (!layer) return COMMAND_FAILED;
    QGuiApplication::clipboard()->setImage(ToQImage(*Viewer().GetCurrentBitmap()->GetSeen(*layer)));
    return COMMAND_DONE;
}

void C2DPaste::UpdateState() {
    const QMimeData* offered = QGuiApplication::clipboard()->mimeData();
    Enable(offered && offered->hasImage());
}

CommandResult C2DPaste::OnApplyCommand() {
    auto image = std::make_unique<CLayerBitmap>();
    if (image->AddLayer(FromQImage(QGuiApplication::clipboard()->image())) < 0) return COMMAND_FAILED;
    const CString name = Viewer().GetFileList()->GetUniqueFileName(LoadStringW(ViewerText::kPastedName));
    if (!Viewer().InsertFile({name, 0}, true, image.get())) return COMMAND_FAILED;
    std::ignore = image.release(); // the list's now
    Viewer().SetModifiedFlag(true);
    return COMMAND_DONE;
}

const CZorCommand* C2DCommandOptions::GetTool() const {
    return GetCommandMgr() ? GetCommandMgr()->GetCurrentCommand() : nullptr;
}

CString C2DCommandOptions::GetName() const {
    const CZorCommand* tool = GetTool();
    if (tool == this) return {};
    return tool ? FormatString(m_nameId, CleanText(tool->GetName())) : LoadStringW(ViewerText::kNoOptions);
}

bool C2DCommandOptions::OnGetHelp(HelpInfo kind, CString& text) const {
    if (kind != HELP_DESCRIPTION) return false;
    text = FormatString(m_helpId, GetTool() ? CleanText(GetTool()->GetName()) : CString());
    return true;
}

void C2DCommandOptions::UpdateState() { Enable(GetTool() && GetTool()->GetOptions() & OPTION_DIALOG); }

CommandResult C2DCommandOptions::OnApplyCommand() {
    CZorCommand* tool = GetCommandMgr()->GetStackedCommand(-1);
    if (tool && tool->GetOptions() & OPTION_DIALOG) tool->OnKey('o');
    return COMMAND_DONE;
}
