/*
 * Declares the commands that move, zoom and switch the viewer's display. The move and zoom tools
 * override mouse handlers, while the others do their work in OnApplyCommand. Apart from the point
 * of a running drag they add no data of their own: settings and flags stay in the viewer, and
 * UpdateState fetches them for the enabled and checked states.
 */
#pragma once

#include "bitmapzor/viewer/commands/ViewerCommand.h"

#include <optional>

/// The tool that drags the picture.
class C2DMoveCommand : public CViewerCommand {
public:
    C2DMoveCommand() : CViewerCommand(ViewerCommand::kMove) {}
    // Just remembers where the drag starts; the scrolling is done by OnMouseMove.
    bool OnLButtonDown(unsigned flags, const CPoint& point) override;
    void OnMouseMove(unsigned flags, const CPoint& point) override;
    bool SetCursor(const CPoint& point) override;

protected:
    void UpdateState() override;

private:
    // The last mouse position of a drag, empty when there is none. It may outlast the release of
    // the button until the next move clears it.
    std::optional<CPoint> m_dragPoint;
};

/// The tool that zooms in on a click or a dragged rectangle, and out on a right click.
class C2DZoomCommand : public CViewerCommand {
public:
    C2DZoomCommand() : CViewerCommand(ViewerCommand::kZoom) {}
    // False when the view has no bitmap, which leaves the press unhandled. May return after the
    // viewer was closed during the drag.
    bool OnLButtonDown(unsigned flags, const CPoint& point) override;
    bool OnRButtonDown(unsigned flags, const CPoint& point) override;
    bool OnLButtonDblClk(unsigned flags, const CPoint& point) override { return OnLButtonDown(flags, point); }
    bool OnRButtonDblClk(unsigned flags, const CPoint& point) override { return OnRButtonDown(flags, point); }
    bool OnMouseActivate(Qt::MouseButton /*button*/) override { return false; }
    bool SetCursor(const CPoint& point) override;
    // Adds the zoom keys to the help on keys, and leaves other kinds to the base class.
    bool OnGetHelp(HelpInfo kind, CString& text) const override;
};

// Zooms in about the middle of the window, wherever the mouse is.
class C2DZoomInCommand2 : public CViewerCommand {
public:
    C2DZoomInCommand2() : CViewerCommand(ViewerCommand::kZoomIn) { m_access.AddKeyAccess('+', 0); }
    CommandResult OnApplyCommand() override;
};

// The counterpart of C2DZoomInCommand2, with the same centre and the opposite direction.
class C2DZoomOutCommand2 : public CViewerCommand {
public:
    C2DZoomOutCommand2() : CViewerCommand(ViewerCommand::kZoomOut) { m_access.AddKeyAccess('-', 0); }
    CommandResult OnApplyCommand() override;
};

/// Fits the picture once.
class C2DAutoZoom : public CViewerCommand {
public:
    C2DAutoZoom() : CViewerCommand(ViewerCommand::kFit) {}
    CommandResult OnApplyCommand() override;
};

// Sets the zoom ratio to 1, whatever it was before.
class C2DResetZoomCommand : public CViewerCommand {
public:
    C2DResetZoomCommand() : CViewerCommand(ViewerCommand::kActualSize) {}
    CommandResult OnApplyCommand() override;
};

// Enters full screen or leaves it. On entering, a notice tells of the Escape key and a message
// callback is installed that can cancel the mode.
class C2DFullScreenCommand : public CViewerCommand {
public:
    C2DFullScreenCommand() : CViewerCommand(ViewerCommand::kFullScreen) {}
    CommandResult OnApplyCommand() override;
};

// These switch something on and off, and are checked while it is on.

class C2DAutoZoomPrefsCommand : public CViewerCommand {
public:
    C2DAutoZoomPrefsCommand() : CViewerCommand(ViewerCommand::kAutoFit) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

// Saves the current zoom when switched on, and switches automatic fitting off.
class C2DLockZoom : public CViewerCommand {
public:
    C2DLockZoom() : CViewerCommand(ViewerCommand::kLockZoom) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

/// The list of images.
class C2DDisplayLayerCommand : public CViewerCommand {
public:
    C2DDisplayLayerCommand() : CViewerCommand(ViewerCommand::kImagesList) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

// Disabled where the viewer cannot show an alpha channel; the check mark is set independently of
// that.
class C2DDisplayAlphaCommand : public CViewerCommand {
public:
    C2DDisplayAlphaCommand() : CViewerCommand(ViewerCommand::kShowAlpha) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};

// Stops a running video, or opens one from the current bitmap.
class C2DPlayVideo : public CViewerCommand {
public:
    C2DPlayVideo() : CViewerCommand(ViewerCommand::kPlayVideo) {}
    CommandResult OnApplyCommand() override;

protected:
    void UpdateState() override;
};
