/*
 * Carries out the frame's zoom actions on the view's coordinates and then has the status bar show
 * the new factor. Changes go through GetCoord(true), which ends the automatic fit. Actions that
 * are likely to come in quick succession also start the fast drawing mode, which is bound to a
 * timer.
 */
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "bitmapzor/viewer/frame/2DViewerStatusBar.h"
#include "platform/core/Settings.h"

#include <QEvent>

namespace {

constexpr wchar_t kLockedZoomEntry[] = L"zoomlock";

}

C2DView* C2DFrameViewer::GetView() const { return qobject_cast<C2DView*>(GetViewer()); }

CSize C2DFrameViewer::GetViewerSize() const { return FromQt(GetView()->size()); }

void C2DFrameViewer::AutoZoom(bool enlarge) {
    GetView()->GetCoord(true).AutoFit(true, enlarge);
    // Must come after GetCoord(true), which has just ended the fit; in the other order the flag
    // would be lost.
    SetSettingsFlag(SETTINGS_FIT_IN_FORCE, IsSettingsFlagSet(SETTINGS_AUTO_FIT));
    RedrawZoomFactor();
}

void C2DFrameViewer::ZoomAndCenter(float zoom, const CPoint& docPoint) {
    SetFastDrawMode();
    GetView()->GetCoord(true).SetZoomAndCenter(zoom, docPoint, true, GetView()->viewport()->underMouse());
    RedrawZoomFactor();
}

void C2DFrameViewer::ZoomOnRect(const CRect& docRect) {
    SetFastDrawMode();
    GetView()->GetCoord(true).SetVisDoc(docRect);
    RedrawZoomFactor();
}

void C2DFrameViewer::SaveZoom() const { WriteProfileFloat(kSection, kLockedZoomEntry, GetView()->GetZoom()); }

void C2DFrameViewer::RestoreZoom() {
    // Without a stored zoom, GetCoord(true) is not called either, so an automatic fit stays in
    // force.
    if (float zoom; GetProfileFloat(kSection, kLockedZoomEntry, zoom)) GetView()->GetCoord(true).SetZoom(zoom, false);
    RedrawZoomFactor();
}

void C2DFrameViewer::RedrawZoomFactor() {
    if (m_statusBar) m_statusBar->RedrawZoomFactor();
}

void C2DFrameViewer::SetFastDrawMode() {
    constexpr int kRestTime = 500; // milliseconds
    // Each call starts the half second anew, so it runs out after the last of a series. While the
    // alpha channel is shown, the timer is stopped instead.
    IsAlphaChannelShown() ? m_fastDrawTimer.stop() : m_fastDrawTimer.start(kRestTime);
}

void C2DFrameViewer::CancelFastDrawMode() {
    // Must be asked before the timer stops. The update is merely queued, so the painting itself
    // happens after the stop.
    if (IsFastDrawMode() && GetView()) GetView()->viewport()->update();
    m_fastDrawTimer.stop();
}

bool C2DFrameViewer::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) SetFastDrawMode();
    return CDocumentFrameWnd::event(event);
}

/// The view has its new size by now, but did not know why.
void C2DFrameViewer::resizeEvent(QResizeEvent* event) {
    CDocumentFrameWnd::resizeEvent(event);
    if (!GetView() || !isVisible()) return;
    SetFastDrawMode();
    // The flag is set just for this call, so that OnSize can tell a resized window from other
    // changes of the view's size.
    SetSettingsFlag(SETTINGS_SIZING, true);
    GetView()->OnSize();
    SetSettingsFlag(SETTINGS_SIZING, false);
}
