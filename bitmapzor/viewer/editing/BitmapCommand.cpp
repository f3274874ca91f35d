/*
 * Runs image commands on the image of the input record or, without one, on the viewer's current
 * image. Applying, previewing and scripted use share the subclass's `OnApplyCommand(input,
 * output)` and differ in where the image comes from and where the result goes. An applied result
 * is put into the output record, and into the viewer if the image came from there. A preview works
 * on a copy of one layer, with parameters that are put back afterwards. The functions at the end
 * drive a command from outside through its manager and read the result from its output record.
 */
#include "bitmapzor/viewer/editing/BitmapCommand.h"

#include "bitmapzor/dialogs/progress/MagickCommandMonitor.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/editing/BitmapDlg.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

void TellOfFailure(const CZorCommand& command, const CLayerBitmap& image) {
    CMessageBox(
        FormatString(ViewerText::kCannotApply, CleanText(command.GetName()), image.GetFilename().GetFileName()));
}

}

CBitmapCommand::CBitmapCommand() {
    SetInputDataFormat(COMMAND_DATA_IMAGE);
    SetOutputDataFormat(COMMAND_DATA_IMAGE);
}

// The cast gives null for a frame that is not a 2D viewer. The command still starts, but then
// works only on an image from its input record.
CommandResult CBitmapCommand::OnInitCommand(CCommandFrameWnd* frame) {
    m_viewer = qobject_cast<C2DFrameViewer*>(frame);
    return COMMAND_DONE;
}

C2DView* CBitmapCommand::GetView() const { return m_viewer ? m_viewer->GetView() : nullptr; }

CommandResult CBitmapCommand::OnApplyCommand() {
    const CExWaitCursor waiting;
    const bool inViewer = !GetInputImage();
    if (inViewer && !m_viewer) return COMMAND_NO_INPUT;
    CLayerBitmap* input = inViewer ? m_viewer->GetCurrentBitmap() : GetInputImage();
    if (!input) return COMMAND_FAILED;

    // Stays null when the subclass changes the input in place.
    CLayerBitmap* output = nullptr;
    // Runs on every exit before `dismiss`, exceptions included: it ends the viewer's preview and
    // frees a new image. The comparison protects the input, which a subclass may also hand back as
    // its output.
    auto discard = qScopeGuard([&] {
        if (inViewer) m_viewer->SetPreviewBitmap(nullptr);
        if (output != input) delete output;
    });
    const CMagickStopWatcher watcher;
    const CommandResult result = inViewer ? ApplyWithProgress(input, output) : OnApplyCommand(input, output);
    // Drops the image of the last run before the result is looked at, so that a failed run does
    // not leave the old pointer for a caller to find.
    m_outputData.SetPtr(kImageKey, nullptr);
    // Only a run in the viewer reports here, and not when the user stopped it. With an input
    // record the caller gets the result code and does the telling, as `ApplyBitmapCommand` does.
    if (result == COMMAND_FAILED && inViewer && !watcher.WasStopped()) TellOfFailure(*this, *input);
    if (result != COMMAND_DONE) return result;
    discard.dismiss();
    if (!output) output = input;
    if (inViewer) m_viewer->SetCurrentBitmap(output, C2DFrameViewer::kUnchanged);
    m_outputData.SetPtr(kImageKey, output);
    return COMMAND_DONE;
}

// The guard closes the progress window on each way out, also when the command throws. Runs on an
// image from the input record do not come through here.
CommandResult CBitmapCommand::ApplyWithProgress(CLayerBitmap* input, CLayerBitmap*& output) {
    StartMagickCommandMonitor(CleanText(GetName()), m_viewer);
    const auto stop = qScopeGuard(StopMagickCommandMonitor);
    SetIndeterminateProgress(GetState(STATE_INDETERMINATE));
    return OnApplyCommand(input, output);
}

// Uses the same order as applying: the input record first, then the viewer. Without an image the
// subclass is not asked and no dialog opens.
bool CBitmapCommand::OnOpenDialog() {
    CLayerBitmap* image = GetInputImage();
    if (!image && m_viewer) image = m_viewer->GetCurrentBitmap();
    return image && OnOpenDialog(image);
}

void CBitmapCommand::OnSetCurrentLayer(CLayerBitmap*, unsigned) {
    for (CCommandDlg* dialog : GetDialogs())
        if (auto* previewing = qobject_cast<CBitmapDlg*>(dialog)) previewing->InvalidatePreview();
}

// Starts from the command's own parameters and lets each open dialog with valid values write over
// them, in a copy. Only a successful result replaces the preview that is shown. `CBitmapDlg` uses
// the returned code to decide whether to try again.
CommandResult CBitmapCommand::Preview(bool remove) {
    if (!m_viewer) return COMMAND_NO_INPUT;
    if (remove) return m_viewer->SetPreviewBitmap(nullptr), COMMAND_DONE;
    const Bitmap* shown = m_viewer->GetCurrentLayerBitmap();
    CRef<Bitmap> layer(shown ? shown->Copy() : nullptr);
    if (!layer) return COMMAND_FAILED;
    CCustomData parameters = m_parameters;
    for (CCommandDlg* dialog : GetDialogs())
        if (dialog->AreParamsValid()) dialog->SaveData(parameters);
    const CommandResult result = ComputePreview(layer, parameters);
    if (result == COMMAND_DONE && layer) m_viewer->SetPreviewBitmap(layer.Get());
    return result;
}

// Runs the real command on an image made of this one layer. Both rollbacks and the guard put the
// mode, the parameters and the undo lock back, even after an exception.
CommandResult CBitmapCommand::ComputePreview(CRef<Bitmap>& layer, const CCustomData& parameters) {
    const CExWaitCursor waiting;
    const QScopedValueRollback previewing(m_isPreviewing, true);
    // Has to stand before `SetParameters`, because it keeps the values found at this point.
    const QScopedValueRollback keptParameters(m_parameters);
    SetParameters(parameters);
    CLayerBitmap input, *output = nullptr;
    input.AddLayer(CRef(layer).Detach());
    GetCommandMgr()->LockUndoRedo();
    const auto finish = qScopeGuard([&] {
        if (output != &input) delete output;
        GetCommandMgr()->UnlockUndoRedo();
    });
    const CommandResult result = OnApplyCommand(&input, output);
    // Takes its own reference to the resulting layer while `output` still exists; the guard
    // deletes that image on return.
    if (result == COMMAND_DONE) layer = CRef<Bitmap>::Share((output ? output : &input)->GetLayer(0));
    return result;
}

// Only the viewer knows a current layer or a selection, so it answers for its own image. For
// another image, `LAYERS_ALL` lists all layers and the other modes give layer 0 alone: with three
// layers, 0, 1, 2 or just 0. A preview image falls under this too.
int CBitmapCommand::GetLayers(CLayerBitmap* image, CUIntArray& layers, ActiveLayerMode mode) const {
    if (m_viewer && image == m_viewer->GetCurrentBitmap()) return m_viewer->GetLayers(layers, mode);
    layers.clear();
    const int count = mode == LAYERS_ALL ? image->GetLayersNumber(BITMAP_ALL_TYPES) : 1;
    for (int layer = 0; layer < count; ++layer) layers.push_back(unsigned(layer));
    return count;
}

void CBitmapCommand::ComputeBitmap(int layer, Bitmap* layerImage) { SetMagickCommandMonitorLayer(layer, layerImage); }

void CBitmapCommand::SetIndeterminateProgress(bool on) { SetMagickCommandMonitorIndeterminate(on); }

namespace {

// Without a manager it returns null silently; the message is only for an id that the manager does
// not know.
CZorCommand* FindOrComplain(const CCommandMgr* manager, uint32_t id) {
    CZorCommand* command = manager ? manager->GetCommandById(id) : nullptr;
    if (manager && !command) CMessageBox(ViewerText::kNoSuchCommand);
    return command;
}

/// Runs the command on the image, with `parameters` in and out, and leaves it as it was.
bool RunScripted(CZorCommand& command, const CLayerBitmap* image, CCustomData& parameters, CommandScriptMode mode) {
    CCommandMgr& manager = *command.GetCommandMgr();
    const QScopedValueRollback keptParameters(command.GetCustomData());
    command.SetParameters(parameters);
    CCustomData input;
    input.SetPtr(CBitmapCommand::kImageKey, image);
    command.SetInputData(input);
    manager.SetScriptMode(mode);
    const CommandResult result = manager.StackCommand(&command, mode == SCRIPT_APPLY ? unsigned(OPEN_APPLY) : 0);
    manager.SetScriptMode(SCRIPT_NONE);
    // An image left here would be taken by the next ordinary run in place of the viewer's, since
    // the input record comes first.
    command.SetInputData({});
    // Must be read before the function returns, when `keptParameters` brings the old ones back.
    command.GetParameters(parameters);
    return result == COMMAND_DONE;
}

}

CLayerBitmap* ApplyBitmapCommand(CCommandMgr* manager, uint32_t commandId, const CLayerBitmap* image,
                                 const CCustomData& parameters) {
    CZorCommand* command = FindOrComplain(manager, commandId);
    if (!command || !image) return nullptr;
    // `used` takes the parameters that the run hands back, so the caller's stay unchanged.
    // `output` stays empty if the command is open or fails, which leads to the message below.
    CCustomData used = parameters, output;
    // One that is open would not be run, and would still have its last output.
    if (command != manager->GetCurrentCommand() && RunScripted(*command, image, used, SCRIPT_APPLY))
        command->GetOutputData(output);
    auto* result = static_cast<CLayerBitmap*>(output.GetPtr(CBitmapCommand::kImageKey));
    if (!result) TellOfFailure(*command, *image);
    return result;
}

bool ShowBitmapCommandDialog(CCommandMgr* manager, uint32_t commandId, CCustomData& parameters) {
    CZorCommand* command = FindOrComplain(manager, commandId);
    if (!command) return false;
    // An empty image is enough for `OnOpenDialog`, which needs some image before it asks the
    // subclass. It also keeps the dialog off the viewer's image.
    const CLayerBitmap noImage;
    const bool shown = RunScripted(*command, &noImage, parameters, SCRIPT_PARAMETERS);
    if (!shown) CMessageBox(FormatString(ViewerText::kDialogFailed, CleanText(command->GetName())));
    return shown;
}
