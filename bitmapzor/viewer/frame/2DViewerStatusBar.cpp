/*
 * Fills the status bar's first two panes, one with the number, size and type of the viewer's layer
 * and one with its zoom, and draws both itself. Text enters through ShowText, which stores it in
 * the pane and makes room for it. OnDrawPane asks the viewer for the lock and fit flags at the
 * time of painting, so the icon beside the zoom is not kept anywhere here.
 */
#include "bitmapzor/viewer/frame/2DViewerStatusBar.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/drawing/EnhancedText.h"

#include <QPainter>

namespace {

constexpr unsigned kLayerId = 59184, kZoomId = 59186;
constexpr unsigned kAutoFitPicture = 7145, kLockedPicture = 7146;
constexpr int kLayerWidth = 160, kZoomWidth = 85, kIconSide = 16, kGap = 5; // pixels

}

C2DFrameViewer* C2DViewerStatusBar::GetViewer() const { return qobject_cast<C2DFrameViewer*>(GetFrame()); }

void C2DViewerStatusBar::SetHelpBar() {
    // The order matters: ShowText addresses panes by the position in enum Pane, while OnDrawPane
    // knows them by id.
    SetPanes({{kLayerId, kLayerWidth},
              {kZoomId, kZoomWidth, true},
              {StatusPane::kInfoId, 0},
              {StatusPane::kHelpId, StatusPane::kStretch, true}});
    if (const C2DFrameViewer* viewer = GetViewer()) LayerChanged(viewer->GetCurrentBitmap(), viewer->GetCurrentLayer());
    RedrawZoomFactor();
}

void C2DViewerStatusBar::ShowText(Pane pane, const CString& text, int indent) {
    SetPaneText(pane, text);
    // The pane never gets narrower here. A zoom text 40 pixels wide needs 16 + 40 + 15 = 71, so
    // the pane stays at its 85.
    SetPaneWidth(
        pane, std::max(GetItemRect(pane).Width(), indent + fontMetrics().size(0, ToQString(text)).width() + 3 * kGap));
}

void C2DViewerStatusBar::LayerChanged(const CLayerBitmap* image, unsigned layer) {
    if (!image || !image->GetLayer(layer)) return ShowText(kLayerPane, {}, 0);
    CString type;
    image->GetLayer(layer)->GetTypeName(type);
    ShowText(kLayerPane, FormatString(ViewerText::kLayerInfo, int(layer), image->GetWidth(), image->GetHeight(), type),
             0);
}

void C2DViewerStatusBar::RedrawZoomFactor() {
    if (const C2DView* view = GetViewer() ? GetViewer()->GetView() : nullptr)
        ShowText(kZoomPane, FormatString(ViewerText::kZoomFactor, int(view->GetZoom() * 100)), kIconSide);
}

void C2DViewerStatusBar::OnDrawPane(CDC* dc, const StatusPane& pane, const CRect& rect) {
    if (pane.id == kLayerId) {
        DrawEnhancedText(dc, pane.text, rect.left + kGap, rect.top + 2, rect.Width() - kGap, rect.Height(),
                         TEXT_MULTILINE);
        return;
    }
    if (pane.id != kZoomId || !GetViewer()) return CCommandStatusBar::OnDrawPane(dc, pane, rect);
    QRect text = ToQt(rect).adjusted(kGap, 0, 0, 0);
    const bool locked = GetViewer()->IsSettingsFlagSet(SETTINGS_ZOOM_LOCKED);
    // The lock wins when both flags are set, as there is room for one icon.
    if (locked || GetViewer()->IsSettingsFlagSet(SETTINGS_AUTO_FIT)) {
        LoadPicture(locked ? kLockedPicture : kAutoFitPicture)
            .paint(dc, text.left(), VCenter(kIconSide), kIconSide, kIconSide);
        text.adjust(kIconSide + kGap, 0, 0, 0);
    }
    dc->drawText(text, Qt::AlignVCenter, ToQString(pane.text));
    CCommandStatusBar::OnDrawPane(dc, {pane.id, pane.width, pane.hasBorder}, rect); // the border alone
}
