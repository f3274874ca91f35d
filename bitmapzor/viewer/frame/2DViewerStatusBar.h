#pragma once

#include "bitmapzor/commands/bars/CommandStatusBar.h"

class C2DFrameViewer;
class CLayerBitmap;

/// The size and type of the viewer's layer, and its zoom, before the help.
class C2DViewerStatusBar : public CCommandStatusBar {
    Q_OBJECT

public:
    enum Pane { kLayerPane, kZoomPane };

    C2DViewerStatusBar() : CCommandStatusBar(STATUSBAR_TWO_LINES) {}

    void LayerChanged(const CLayerBitmap* image, unsigned layer);
    void RedrawZoomFactor();

protected:
    void SetHelpBar() override;
    void OnDrawPane(CDC* dc, const StatusPane& pane, const CRect& rect) override;

private:
    C2DFrameViewer* GetViewer() const;
    /// Widens the pane if the text needs that.
    void ShowText(Pane pane, const CString& text, int indent);
};
