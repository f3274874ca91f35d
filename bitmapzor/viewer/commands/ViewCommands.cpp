/*
 * Moves, zooms and switches what the viewer shows. Two of the commands are tools that receive
 * mouse events from the view: one scrolls while dragging, the other zooms at a point or on a
 * rectangle. The rest act once when applied, mostly by a call to the viewer, which holds the
 * settings and flags; UpdateState reads these back to enable or check the command. Automatic
 * fitting and the locked zoom exclude each other, which Toggle sees to.
 */
#include "bitmapzor/viewer/commands/ViewerCommand.h"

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
#include <optional>

namespace {

// Zooms about the middle of the window. That point is turned from window into document coordinates
// first, because ZoomAndCenter is given a place in the document.
CommandResult ZoomOnCentre(C2DFrameViewer& viewer, bool in) {
    const CZorCoord& coord = viewer.GetView()->GetCoord(false);
    CPoint centre = coord.ClientCenter();
    coord.ClientToDoc(centre);
    viewer.ZoomAndCenter(coord.GetDefaultRatio(in), centre);
    return COMMAND_DONE;
}

/// Switches a setting, which excludes the other one; true when it is on now.
bool Toggle(C2DFrameViewer& viewer, Settings2DFrame setting, Settings2DFrame excluded) {
    // Both settings may be off afterwards, but not both on: switching one on clears the other,
    // while switching it off leaves the other as it was.
    const bool on = !viewer.IsSettingsFlagSet(setting);
    viewer.SetSettingsFlag(setting, on);
    if (on) viewer.SetSettingsFlag(excluded, false);
    return on;
}

/// The tool that drags the picture.
class C2DMoveCommand : public CViewerCommand {
public:
    C2DMoveCommand() : CViewerCommand(ViewerCommand::kMove) {}
    bool OnLButtonDown(unsigned, const CPoint& point) override {
        m_dragPoint = point;
        return true;
    }

    void OnMouseMove(unsigned flags, const CPoint& point) override {
        // There is no handler for the release of the button, so a drag ends at the first move
        // without it. Otherwise the next move would scroll from a stale point.
        if (!(flags & MK_LBUTTON)) m_dragPoint.reset();
        // Stores the new point and scrolls by the old one minus the new. A drag from (100, 80) to
        // (90, 85) gives Scroll (10, -5), and the next move counts from (90, 85). Without a press
        // before it, a move scrolls nothing.
        if (m_dragPoint) GetView()->Scroll(*std::exchange(m_dragPoint, point) - point);
    }

    bool SetCursor(const CPoint&) override {
        SetViewCursor(Qt::OpenHandCursor);
        return true;
    }

    void UpdateState() override {
        Enable(GetView()->CanScroll());
        // Checked as long as this is the viewer's current tool.
        SetState(STATE_CHECKED, Viewer().GetCurrentCommand() == this);
    }

private:
    std::optional<CPoint> m_dragPoint;
};

/// The tool that zooms in on a click or a dragged rectangle, and out on a right click.
class C2DZoomCommand : public CViewerCommand {
public:
    C2DZoomCommand() : CViewerCommand(ViewerCommand::kZoom) {}
    bool OnLButtonDown(unsigned, const CPoint& point) override {
        constexpr int kSlip = 5; // pixels
        if (!GetView()->GetBitmap()) return false;
        Viewer().CancelFastDrawMode();
        CRect band;
        // Follows the mouse until the drag is over, and the viewer may go away during that time.
        // Keep no view pointer across this call.
        const bool dragged = GetView()->GetCoord(false).DoRubberBandTracker(band, point, 0, 1);
        if (!GetView()) return true; // closed meanwhile
        // A plain click zooms in at its point. A dragged band needs one side above kSlip: 6 by 2
        // is zoomed on, while 5 by 5 is taken for a slip of the hand and does nothing.
        if (!dragged)
            GetView()->ZoomAt(point, true);
        else if (band.Width() > kSlip || band.Height() > kSlip)
            Viewer().ZoomOnRect(band);
        return true;
    }

    // Counts as handled even when there is no bitmap, unlike the left button.
    bool OnRButtonDown(unsigned, const CPoint& point) override {
        if (GetView()->GetBitmap()) GetView()->ZoomAt(point, false);
        return true;
    }

    // The second press of two quick ones arrives as a double click. Passing it on lets fast
    // clicking zoom at each press.
    bool OnLButtonDblClk(unsigned flags, const CPoint& point) override { return OnLButtonDown(flags, point); }
    bool OnRButtonDblClk(unsigned flags, const CPoint& point) override { return OnRButtonDown(flags, point); }
    bool OnMouseActivate(Qt::MouseButton /*button*/) override { return false; }
    bool SetCursor(const CPoint&) override {
        constexpr unsigned kLensCursor = 7131;
        constexpr int kSide = 24, kLensCentre = 10;
        // The hot spot is at (10, 10) and not in the middle of the 24 by 24 picture, so that the
        // click falls where the lens points.
        SetViewCursor(QCursor(QPixmap::fromImage(RenderPicture(kLensCursor, {kSide, kSide}, Qt::black)), kLensCentre,
                              kLensCentre));
        return true;
    }

    bool OnGetHelp(HelpInfo kind, CString& text) const override {
        // The base class answers for descriptions alone, so the keys are put together here: the
        // command's own help first, then a line on zooming.
        if (kind != HELP_KEYS) return CViewerCommand::OnGetHelp(kind, text);
        GetCommandHelp(kind, text);
        text = Join({text, LoadStringW(ViewerText::kZoomKeys)}, L"\n");
        return true;
    }
};

class C2DZoomInCommand2 : public CViewerCommand {
public:
    // Adds the '+' character to the VK_ADD key that the command table sets, so both work.
    C2DZoomInCommand2() : CViewerCommand(ViewerCommand::kZoomIn) { m_access.AddKeyAccess('+', 0); }
    CommandResult OnApplyCommand() override { return ZoomOnCentre(Viewer(), true); }
};

class C2DZoomOutCommand2 : public CViewerCommand {
public:
    C2DZoomOutCommand2() : CViewerCommand(ViewerCommand::kZoomOut) { m_access.AddKeyAccess('-', 0); }
    CommandResult OnApplyCommand() override { return ZoomOnCentre(Viewer(), false); }
};

/// Fits the picture once.
class C2DAutoZoom : public CViewerCommand {
public:
    C2DAutoZoom() : CViewerCommand(ViewerCommand::kFit) {}
    CommandResult OnApplyCommand() override {
        Viewer().AutoZoom(true);
        return COMMAND_DONE;
    }
};

class C2DResetZoomCommand : public CViewerCommand {
public:
    C2DResetZoomCommand() : CViewerCommand(ViewerCommand::kActualSize) {}
    CommandResult OnApplyCommand() override {
        GetView()->SetZoom(1);
        return COMMAND_DONE;
    }
};

class C2DFullScreenCommand : public CViewerCommand {
public:
    C2DFullScreenCommand() : CViewerCommand(ViewerCommand::kFullScreen) {}
    CommandResult OnApplyCommand() override {
        constexpr unsigned kEscapeNotice = 3000;
        Viewer().ToggleFullScreen();
        // Removed on every switch and added again below when full screen is on. This leaves no
        // callback behind after leaving it, and not two after entering it.
        Viewer().RemoveMessageCallback(C2DFrameViewer::CancelFullScreen);
        if (!Viewer().IsFullScreen()) return COMMAND_DONE;
        CNotifyDlg2::ShowDialog(NOTICE_WARNING, kEscapeNotice, LoadStringW(ViewerText::kEscapeKey),
                                LoadStringW(ViewerText::kEscapeFullScreen));
        Viewer().AddMessageCallback(C2DFrameViewer::CancelFullScreen);
        return COMMAND_DONE;
    }
};

// These switch something on and off, and are checked while it is on.
class C2DAutoZoomPrefsCommand : public CViewerCommand {
public:
    C2DAutoZoomPrefsCommand() : CViewerCommand(ViewerCommand::kAutoFit) {}
    CommandResult OnApplyCommand() override {
        // Fits at once when the setting goes on, so the user need not wait for the next picture.
        // Switching it off asks for no new zoom.
        if (Toggle(Viewer(), SETTINGS_AUTO_FIT, SETTINGS_ZOOM_LOCKED)) Viewer().AutoZoom(false);
        return COMMAND_DONE;
    }

    void UpdateState() override { SetState(STATE_CHECKED, Viewer().IsSettingsFlagSet(SETTINGS_AUTO_FIT)); }
};

class C2DLockZoom : public CViewerCommand {
public:
    C2DLockZoom() : CViewerCommand(ViewerCommand::kLockZoom) {}
    CommandResult OnApplyCommand() override {
        // The zoom to keep is the one in use at the moment of locking.
        if (Toggle(Viewer(), SETTINGS_ZOOM_LOCKED, SETTINGS_AUTO_FIT)) Viewer().SaveZoom();
        return COMMAND_DONE;
    }

    void UpdateState() override { SetState(STATE_CHECKED, Viewer().IsSettingsFlagSet(SETTINGS_ZOOM_LOCKED)); }
};

/// The list of images.
class C2DDisplayLayerCommand : public CViewerCommand {
public:
    C2DDisplayLayerCommand() : CViewerCommand(ViewerCommand::kImagesList) {}
    CommandResult OnApplyCommand() override {
        Viewer().ShowThumbnails(LEFTBAR_TOGGLE);
        // Must follow ShowThumbnails, as it reads whether the list is shown now. The automatic
        // display thus takes over the user's last choice.
        Viewer().SetFlag(FRAME_AUTO_THUMBNAILS, Viewer().IsFlagSet(FRAME_THUMBNAILS_SHOWN));
        return COMMAND_DONE;
    }

    void UpdateState() override { SetState(STATE_CHECKED, Viewer().IsFlagSet(FRAME_THUMBNAILS_SHOWN)); }
};

class C2DDisplayAlphaCommand : public CViewerCommand {
public:
    C2DDisplayAlphaCommand() : CViewerCommand(ViewerCommand::kShowAlpha) {}
    CommandResult OnApplyCommand() override {
        Viewer().ShowAlphaChannel(!Viewer().IsAlphaChannelShown());
        return COMMAND_DONE;
    }

    void UpdateState() override {
        Enable(Viewer().CanShowAlphaChannel());
        SetState(STATE_CHECKED, Viewer().IsAlphaChannelShown());
    }
};

class C2DPlayVideo : public CViewerCommand {
public:
    C2DPlayVideo() : CViewerCommand(ViewerCommand::kPlayVideo) {}
    CommandResult OnApplyCommand() override {
        // One command both starts and stops; which of them is decided by the state at the time of
        // the call.
        Viewer().IsPlayingVideo() ? Viewer().CloseVideo() : Viewer().OpenVideo(Viewer().GetCurrentBitmap());
        return COMMAND_DONE;
    }

    void UpdateState() override {
        Enable(Viewer().CanPlayVideo());
        SetState(STATE_CHECKED, Viewer().IsPlayingVideo());
    }
};

}

// The id of each class named here needs a row in the table of ViewerCommand.cpp, where the base
// constructor looks up its name, keys and places.
void AddViewCommands(CBitmapCommands& commands) {
    Append<C2DMoveCommand, C2DZoomCommand, C2DZoomInCommand2, C2DZoomOutCommand2, C2DAutoZoom, C2DLockZoom,
           C2DResetZoomCommand, C2DFullScreenCommand, C2DAutoZoomPrefsCommand, C2DDisplayLayerCommand,
           C2DDisplayAlphaCommand, C2DPlayVideo>(commands);
}
