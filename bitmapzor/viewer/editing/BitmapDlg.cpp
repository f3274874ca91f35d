/*
 * Keeps previews in step with the values of an image command's dialog. `SetDataToDialog` sets them
 * off: it tells the visible preview controls and, if switched on, schedules a preview in the
 * viewer. The schedule then calls the command's `Preview`. Applying or leaving the dialog switches
 * both kinds off.
 */
#include "bitmapzor/viewer/editing/BitmapDlg.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/editing/BitmapCommand.h"
#include "bitmapzor/viewer/editing/PreviewBitmapControl.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"

// Only `COMMAND_NOT_FINISHED`, or a dialog not yet created, makes the callback return false. A
// preview that failed counts as done.
CBitmapDlg::CBitmapDlg(CBitmapCommand* command, CLayerBitmap* image)
    : CCommandDlg(command), m_bitmapCommand(command), m_image(image),
      m_schedule([this] { return IsCreated() && m_bitmapCommand->Preview(false) != COMMAND_NOT_FINISHED; }) {}

void CBitmapDlg::EnablePreview(bool on, unsigned delay) {
    constexpr int kShortestDelay = 100;
    m_previewsInViewer = on;
    if (!on) return m_schedule.Stop();
    const int wait = std::max(int(delay), kShortestDelay);
    m_schedule.Start(m_bitmapCommand->GetCustomData(), wait, wait / 2);
}

// The viewer's preview is touched only if it is on. Once switched off here, it needs
// `EnablePreview` to come back.
void CBitmapDlg::EnablePreviews(bool on, unsigned delay) {
    if (m_previewsInViewer) EnablePreview(on, delay);
    for (CPreviewBitmapControl* control : GetPreviewControls()) control->EnablePreview(on);
}

void CBitmapDlg::InvalidatePreview() {
    m_schedule.Invalidate();
    // Controls that already show the right source are not bound again.
    for (CPreviewBitmapControl* control : GetPreviewControls())
        if (control->GetSource() != GetPreviewSource()) control->Init(this, m_bitmapCommand, GetPreviewSource());
}

void CBitmapDlg::ParametersModified() {
    m_schedule.Modify([this](CCustomData& parameters) { SaveData(parameters); });
}

QList<CPreviewBitmapControl*> CBitmapDlg::GetPreviewControls() const {
    auto controls = findChildren<CPreviewBitmapControl*>();
    // `isVisibleTo` asks whether a control would show once the dialog does, so this also works
    // before the dialog is on screen.
    controls.removeIf([this](const QWidget* control) { return !control->isVisibleTo(this); });
    return controls;
}

const Bitmap* CBitmapDlg::GetPreviewSource() const {
    if (const C2DFrameViewer* viewer = m_bitmapCommand->Get2DFrameWnd()) return viewer->GetCurrentLayerBitmap();
    return m_image ? m_image->GetLayer(0) : nullptr;
}

void CBitmapDlg::CheckPreviewControl() {
    // Both `OnInitDialog` and `SetDataToDialog` call this; the first call binds and later ones
    // return here.
    if (std::exchange(m_controlsAreBound, true)) return;
    for (CPreviewBitmapControl* control : GetPreviewControls())
        control->Init(this, m_bitmapCommand, GetPreviewSource());
}

void CBitmapDlg::OnInitDialog() {
    CCommandDlg::OnInitDialog();
    CheckPreviewControl();
}

void CBitmapDlg::SetDataToDialog() {
    CCommandDlg::SetDataToDialog();
    CheckPreviewControl();
    for (CPreviewBitmapControl* control : GetPreviewControls()) control->ParametersModified();
    if (m_previewsInViewer) ParametersModified();
}

void CBitmapDlg::OnApplyCommand() {
    // Stops the schedule first, so that no delayed preview falls into the run.
    EnablePreviews(false, 0);
    CCommandDlg::OnApplyCommand();
}

void CBitmapDlg::OnDialogExit(bool applied) {
    // Has to come before `EnablePreviews`, which clears `m_previewsInViewer`.
    if (!applied && m_previewsInViewer) m_bitmapCommand->Preview(true);
    EnablePreviews(false, 0); // the dialog may outlive its command until it is deleted
    CCommandDlg::OnDialogExit(applied);
}
