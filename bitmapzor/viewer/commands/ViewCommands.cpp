#include "bitmapzor/viewer/commands/ViewCommands.h"

#include "bitmapzor/commands/docframe/NotifyDlg2.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "platform/ui/Pictures.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/Notices.h"

#include <QCursor>
#include <QPixmap>

namespace {

CommandResult ZoomOnCentre(C2DFrameViewer& viewer, bool in) {
    const CZorCoord& coord = viewer.GetView()->GetCoord(false);
    CPoint centre = coord.ClientCenter();
    coord.ClientToDoc(centre);
    viewer.ZoomAndCenter(coord.GetDefaultRatio(in), centre);
    return COMMAND_DONE;
}

/// Switches a setting, which excludes the other one; true when it is on now.
bool Toggle(C2DFrameViewer& viewer, Settings2DFrame setting, Settings2DFrame excluded) {
    const bool on = !viewer.IsSettingsFlagSet(setting);
    viewer.SetSettingsFlag(setting, on);
    if (on) viewer.SetSettingsFlag(excluded, false);
    return on;
}

}

void C2DMoveCommand::UpdateState() {
    Enable(GetView()->CanScroll());
    SetState(STATE_CHECKED, Viewer().GetCurrentCommand() == this);
}

bool C2DMoveCommand::OnLButtonDown(unsigned, const CPoint& point) {
    m_dragPoint = point;
    return true;
}

void C2DMoveCommand::OnMouseMove(unsigned flags, const CPoint& point) {
    if (!(flags & MK_LBUTTON)) m_dragPoint.reset();
    if (m_dragPoint) GetView()->Scroll(*std::exchange(m_dragPoint, point) - point);
}

bool C2DMoveCommand::SetCursor(const CPoint&) {
    SetViewCursor(Qt::OpenHandCursor);
    return true;
}

bool C2DZoomCommand::OnLButtonDown(unsigned, const CPoint& point) {
    constexpr int kSlip = 5; // pixels
    if (!GetView()->GetBitmap()) return false;
    Viewer().CancelFastDrawMode();
    CRect band;
    const bool dragged = GetView()->GetCoord(false).DoRubberBandTracker(band, point, 0, 1);
    if (!GetView()) return true; // closed meanwhile
    if (!dragged)
        GetView()->ZoomAt(point, true);
    else if (band.Width() > kSlip || band.Height() > kSlip)
        Viewer().ZoomOnRect(band);
    return true;
}

bool C2DZoomCommand::OnRButtonDown(unsigned, const CPoint& point) {
    if (GetView()->GetBitmap()) GetView()->ZoomAt(point, false);
    return true;
}

bool C2DZoomCommand::SetCursor(const CPoint&) {
    constexpr unsigned kLensCursor = 7131;
    constexpr int kSide = 24, kLensCentre = 10;
    SetViewCursor(
        QCursor(QPixmap::fromImage(RenderPicture(kLensCursor, {kSide, kSide}, Qt::black)), kLensCentre, kLensCentre));
    return true;
}

bool C2DZoomCommand::OnGetHelp(HelpInfo kind, CString& text) const {
    if (kind != HELP_KEYS) return CViewerCommand::OnGetHelp(kind, text);
    GetCommandHelp(kind, text);
    text = Join({text, LoadStringW(ViewerText::kZoomKeys)}, L"\n");
    return true;
}

CommandResult C2DZoomInCommand2::OnApplyCommand() { return ZoomOnCentre(Viewer(), true); }

CommandResult C2DZoomOutCommand2::OnApplyCommand() { return ZoomOnCentre(Viewer(), false); }

CommandResult C2DAutoZoom::OnApplyCommand() {
    Viewer().AutoZoom(true);
    return COMMAND_DONE;
}

CommandResult C2DResetZoomCommand::OnApplyCommand() {
    GetView()->SetZoom(1);
    return COMMAND_DONE;
}

CommandResult C2DFullScreenCommand::OnApplyCommand() {
    constexpr unsigned kEscapeNotice = 3000;
    Viewer().ToggleFullScreen();
    Viewer().RemoveMessageCallback(C2DFrameViewer::CancelFullScreen);
    if (!Viewer().IsFullScreen()) return COMMAND_DONE;
    CNotifyDlg2::ShowDialog(NOTICE_WARNING, kEscapeNotice, LoadStringW(ViewerText::kEscapeKey),
                            LoadStringW(ViewerText::kEscapeFullScreen));
    Viewer().AddMessageCallback(C2DFrameViewer::CancelFullScreen);
    return COMMAND_DONE;
}

void C2DAutoZoomPrefsCommand::UpdateState() { SetState(STATE_CHECKED, Viewer().IsSettingsFlagSet(SETTINGS_AUTO_FIT)); }

CommandResult C2DAutoZoomPrefsCommand::OnApplyCommand() {
    if (Toggle(Viewer(), SETTINGS_AUTO_FIT, SETTINGS_ZOOM_LOCKED)) Viewer().AutoZoom(false);
    return COMMAND_DONE;
}

void C2DLockZoom::UpdateState() { SetState(STATE_CHECKED, Viewer().IsSettingsFlagSet(SETTINGS_ZOOM_LOCKED)); }

CommandResult C2DLockZoom::OnApplyCommand() {
    if (Toggle(Viewer(), SETTINGS_ZOOM_LOCKED, SETTINGS_AUTO_FIT)) Viewer().SaveZoom();
    return COMMAND_DONE;
}

void C2DDisplayLayerCommand::UpdateState() { SetState(STATE_CHECKED, Viewer().IsFlagSet(FRAME_THUMBNAILS_SHOWN)); }

CommandResult C2DDisplayLayerCommand::OnApplyCommand() {
    Viewer().ShowThumbnails(LEFTBAR_TOGGLE);
    Viewer().SetFlag(FRAME_AUTO_THUMBNAILS, Viewer().IsFlagSet(FRAME_THUMBNAILS_SHOWN));
    return COMMAND_DONE;
}

void C2DDisplayAlphaCommand::UpdateState() {
    Enable(Viewer().CanShowAlphaChannel());
    SetState(STATE_CHECKED, Viewer().IsAlphaChannelShown());
}

CommandResult C2DDisplayAlphaCommand::OnApplyCommand() {
    Viewer().ShowAlphaChannel(!Viewer().IsAlphaChannelShown());
    return COMMAND_DONE;
}

void C2DPlayVideo::UpdateState() {
    Enable(Viewer().CanPlayVideo());
    SetState(STATE_CHECKED, Viewer().IsPlayingVideo());
}

CommandResult C2DPlayVideo::OnApplyCommand() {
    Viewer().IsPlayingVideo() ? Viewer().CloseVideo() : Viewer().OpenVideo(Viewer().GetCurrentBitmap());
    return COMMAND_DONE;
}
