/*
 * Carries out undo, redo, copy, paste and the opening of a tool's settings for the viewer. Undo
 * and redo share one class and differ by their command id, which decides whether the step comes
 * from the undo or the redo side of the command manager. The same lookup serves the menu name and
 * the enabled state, where the step is left in place, and the run itself, where it is taken. Copy
 * and paste trade pictures with the system clipboard as QImage. AddEditCommands puts all five into
 * the viewer's command list.
 */
#include "bitmapzor/viewer/commands/ViewerCommand.h"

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

namespace {

/// Takes one step out of the history and replays it.
class CHistoryCommand : public CViewerCommand {
public:
    /// Names that step too.
    CString GetMenuName(bool) const override {
        // Passes false because a menu may be drawn without the command being run. Without a step
        // the text is just the name and the key.
        const CUndoAction* step = GetStep(false);
        return GetName() + (step ? L' ' + CleanText(step->GetName()) : CString()) + L'\t' + GetKeyAccess();
    }

    CommandResult OnApplyCommand() override {
        const CExWaitCursor waiting;
        const CUndoAction* step = GetStep(true);
        CCommandMgr& manager = *GetCommandMgr();
        manager.LockUndoRedo();
        // Runs on each way out, including the early return below, where ReplayCommand has finished
        // before the lock is lifted.
        const auto unlock = qScopeGuard([&] { manager.UnlockUndoRedo(); });
        // The type of the step decides how it is replayed. A null step fails all three casts, so
        // an empty history ends in COMMAND_DONE with nothing changed.
        if (const auto* shown = dynamic_cast<const C2DFrameUndo*>(step)) {
            Viewer().LoadCurrentBitmap(shown->GetFilePath().GetFileName(), shown->GetLayer(), shown->GetFrame());
            Viewer().CloseVideo(); // or the animation would leave that frame at once
        } else if (const auto* command = dynamic_cast<const CCommandUndo*>(step)) {
            return manager.ReplayCommand(*command);
        } else if (const auto* layers = dynamic_cast<const CLayerUndo*>(step)) {
            // The layers are put back into the bitmap the viewer already holds, so the viewer has
            // to be told afterwards that it changed.
            layers->RestoreBitmap(Viewer().GetCurrentBitmap());
            Viewer().InvalidateCurrentBitmap();
        }
        return COMMAND_DONE;
    }

protected:
    using CViewerCommand::CViewerCommand;
    void UpdateState() override { Enable(GetStep(false)); }

private:
    // Null without a command manager, which UpdateState turns into a disabled command. An id other
    // than kUndo counts as redo.
    CUndoAction* GetStep(bool take) const {
        CCommandMgr* manager = GetCommandMgr();
        if (!manager) return nullptr;
        return GetID() == ViewerCommand::kUndo ? manager->GetUndo(take) : manager->GetRedo(take);
    }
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
    CommandResult OnApplyCommand() override {
        const Bitmap* layer = Viewer().GetCurrentLayerBitmap();
        if (!layer) return COMMAND_FAILED;
        // Takes the layer as GetSeen gives it, not its stored pixels.
        QGuiApplication::clipboard()->setImage(ToQImage(*Viewer().GetCurrentBitmap()->GetSeen(*layer)));
        return COMMAND_DONE;
    }
};

/// Makes the clipboard's picture a new document.
class C2DPaste : public CViewerCommand {
public:
    C2DPaste() : CViewerCommand(ViewerCommand::kPaste) {}
    CommandResult OnApplyCommand() override {
        auto image = std::make_unique<CLayerBitmap>();
        // A negative index means that no layer was added; the unique_ptr then frees the image.
        if (image->AddLayer(FromQImage(QGuiApplication::clipboard()->image())) < 0) return COMMAND_FAILED;
        const CString name = Viewer().GetFileList()->GetUniqueFileName(LoadStringW(ViewerText::kPastedName));
        // The pointer is only lent until the insertion has succeeded. Releasing it earlier would
        // leak the image when InsertFile refuses.
        if (!Viewer().InsertFile({name, 0}, true, image.get())) return COMMAND_FAILED;
        std::ignore = image.release(); // the list's now
        // C2DSave does nothing for an unmodified document, so the pasted picture must be marked
        // before it can be saved.
        Viewer().SetModifiedFlag(true);
        return COMMAND_DONE;
    }

    void UpdateState() override {
        // Asks which kinds of data are offered and leaves the picture itself unread, as this is
        // just for the enabled state.
        const QMimeData* offered = QGuiApplication::clipboard()->mimeData();
        Enable(offered && offered->hasImage());
    }
};

/// Opens the settings of the current tool.
class C2DCommandOptions : public CViewerCommand {
public:
    C2DCommandOptions() : CViewerCommand(ViewerCommand::kOptions) {}
    CString GetName() const override {
        const CZorCommand* tool = GetTool();
        // This command can be the current one itself. Asking it for its name would then call this
        // method again without end.
        if (tool == this) return {};
        return tool ? FormatString(m_nameId, CleanText(tool->GetName())) : LoadStringW(ViewerText::kNoOptions);
    }

    // Answers for descriptions alone, and fills in an empty name when there is no tool.
    bool OnGetHelp(HelpInfo kind, CString& text) const override {
        if (kind != HELP_DESCRIPTION) return false;
        text = FormatString(m_helpId, GetTool() ? CleanText(GetTool()->GetName()) : CString());
        return true;
    }

    CommandResult OnApplyCommand() override {
        // Looks on the command stack instead of using GetTool, which may return this very command.
        // The tool opens its settings itself, on receiving the key 'o'.
        CZorCommand* tool = GetCommandMgr()->GetStackedCommand(-1);
        if (tool && tool->GetOptions() & OPTION_DIALOG) tool->OnKey('o');
        return COMMAND_DONE;
    }

    void UpdateState() override { Enable(GetTool() && GetTool()->GetOptions() & OPTION_DIALOG); }

private:
    const CZorCommand* GetTool() const { return GetCommandMgr() ? GetCommandMgr()->GetCurrentCommand() : nullptr; }
};

}

void AddEditCommands(CBitmapCommands& commands) {
    Append<C2DUndo, C2DRedo, C2DPaste, C2DCopy, C2DCommandOptions>(commands);
}
