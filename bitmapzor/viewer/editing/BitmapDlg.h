#pragma once

#include "bitmapzor/commands/frame/CommandDlg.h"
#include "bitmapzor/viewer/editing/PreviewSchedule.h"

class Bitmap;
class CBitmapCommand;
class CLayerBitmap;
class CPreviewBitmapControl;

/// The dialog of an image command. A while after the last change it previews its values: in the viewer, after
/// `EnablePreview`, and in every `CPreviewBitmapControl` that it shows.
class CBitmapDlg : public CCommandDlg {
    Q_OBJECT

public:
    /// Both are borrowed.
    CBitmapDlg(CBitmapCommand* command, CLayerBitmap* image);

    /// The delay is at least 100 milliseconds.
    void EnablePreview(bool on, unsigned delay = 1000);
    void InvalidatePreview();

    void SetDataToDialog() override;
    void OnApplyCommand() override;
    void OnDialogExit(bool applied) override;

protected:
    void OnInitDialog() override;
    /// The viewer's, if that is on, and the controls'.
    void EnablePreviews(bool on, unsigned delay);
    void ParametersModified();
    void UpdatePreview() { m_schedule.Update(); }
    /// Binds the preview controls, the first time.
    void CheckPreviewControl();

private:
    QList<CPreviewBitmapControl*> GetPreviewControls() const;
    const Bitmap* GetPreviewSource() const;

    CBitmapCommand* m_bitmapCommand;
    CLayerBitmap* m_image;
    CPreviewSchedule m_schedule;
    bool m_previewsInViewer = false, m_controlsAreBound = false;
};
