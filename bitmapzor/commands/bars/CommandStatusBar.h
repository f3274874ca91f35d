#pragma once

#include "bitmapzor/commands/core/CommandCodes.h"
#include "platform/core/Array.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QStatusBar>
#include <QTimer>

class CCommandFrameWnd;
class CCustomToolTip;
class CZorCommand;

enum _STATUSBAR_FLAGS : unsigned {
    STATUSBAR_TWO_LINES = 0x1,
    STATUSBAR_DROP_FILES = 0x4,
    STATUSBAR_TOOLTIPS = 0x8,
    STATUSBAR_WAS_HOVERED = 0x100,
    STATUSBAR_STATE_LOCKED = 0x200,
    STATUSBAR_HELP_STATE = 0x100000,
    STATUSBAR_MOUSE_OVER_STATE = 0x200000,
};

enum LockStateMode { STATE_SWITCH, STATE_SWITCH_AND_LOCK, STATE_UNLOCK_AND_SWITCH };

/// One field of the status bar.
struct StatusPane {
    static constexpr unsigned kHelpId = 0, kInfoId = 59216;
    /// The width of a pane that takes the room which the others leave.
    static constexpr int kStretch = -1;

    unsigned id = kHelpId;
    int width = kStretch;
    bool hasBorder = false;
    CString text = {};
};

/// Shows the current command's help, and whatever other panes a subclass lays out. While the pointer or a dragged file
/// is over it, it may show other panes.
class CCommandStatusBar : public QStatusBar {
    Q_OBJECT
public:
    /// `_STATUSBAR_FLAGS`.
    explicit CCommandStatusBar(unsigned flags);
    /// Becomes the frame's status bar, which the frame deletes unless it is gone before.
    bool Init(CCommandFrameWnd* frame);
    CCommandFrameWnd* GetFrame() const { return m_frame; }

    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(unsigned flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

    // Panes, from the left. Indices outside the list are ignored.

    /// A pane without text keeps that of the pane which had its id.
    void SetPanes(std::vector<StatusPane> panes);
    int GetCount() const { return int(m_panes.size()); }
    /// The first pane with that id, or −1.
    int CommandToIndex(unsigned id) const;
    CString GetPaneText(int index) const;
    void SetPaneText(int index, const CString& text);
    void SetPaneWidth(int index, int width);
    /// In the bar's coordinates.
    CRect GetItemRect(int index) const;
    void InvalidatePane(int index);
    /// The top of something of that height which is centred in the bar.
    int VCenter(int height) const { return (QWidget::height() - height) / 2; }

    // Help, in the text markup

    /// Shows the help of that command, or with null of the current one. A timer does this twice a second.
    void UpdateHelp(CZorCommand* command);
    /// Shows the current command's information: for `HELP_INFO` in its own pane, else in the help pane.
    void UpdateHelp(HelpInfo kind);
    /// An empty text changes nothing. With `hold` the timer leaves it for three seconds.
    void SetHelp(const CString& text, bool hold);
    /// Follows the command's help on a bar of two lines.
    void SetIdleHelp(const CString& text) { m_idleHelp = text; }
    void SetInfo(const CString& text);
    /// In pairs; between them the timer leaves the help alone.
    void LockCommandText();
    void UnlockCommandText();
    bool IsCommandTextLock() const { return m_textLocks > 0; }

    // The two states

    /// To `STATUSBAR_HELP_STATE` or `STATUSBAR_MOUSE_OVER_STATE`; true when it switched.
    bool TwoStateSwitch(unsigned state, LockStateMode mode = STATE_SWITCH);
    void LockTwoStateMode(bool lock) { SetFlag(STATUSBAR_STATE_LOCKED, lock); }
    /// As `GetSubItemID` names it; −1 for none.
    int GetOnMouseOverItem() const { return m_hoveredItem; }

protected:
    /// These lay out the panes of a state with `SetPanes`.
    virtual void SetHelpBar() = 0;
    virtual void SetOnMouseOverBar() {}
    virtual bool OnInit(CCommandFrameWnd* /*frame*/) { return true; }
    /// Of the text area.
    virtual int GetStatusBarHeight() const;
    /// `rect` is the pane's place, in the bar's coordinates as all points here are.
    virtual void OnDrawPane(CDC* dc, const StatusPane& pane, const CRect& rect);

    /// Lets a pane hold several items.
    virtual int GetSubItemID(int pane, const CPoint& /*point*/) { return pane; }
    virtual bool GetTooltipText(int /*item*/, CString& /*title*/, CString& /*text*/) { return false; }
    virtual void OnFirstTimeMouseOver() {}
    virtual void OnMouseOverItemChanged(int /*item*/, bool /*entered*/) {}
    virtual bool OnItemClick(int /*item*/, const CPoint& /*point*/) { return false; }
    virtual bool CanDropFiles(int /*item*/, Qt::DropAction& /*effect*/, const CPoint& /*point*/) { return false; }
    virtual bool OnDropFiles(int /*item*/, const CStringArray& /*files*/, Qt::DropAction& /*effect*/,
                             const CPoint& /*point*/) {
        return false;
    }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void UpdateHeight();
    bool HasPane(int index) const { return index >= 0 && index < GetCount(); }
    void OnHelpTimer();
    void ShowTwoLineHelp(const CZorCommand& command);
    void ShowNextHelp(const CZorCommand& command);
    CString GetIdleMessage() const;
    void UpdateOnMouseOverItem(const CPoint& point);
    void SetHoveredItem(int item);
    void OnDragEvent(QDropEvent& event);

    CCommandFrameWnd* m_frame = nullptr;
    unsigned m_flags;
    std::vector<StatusPane> m_panes;
    CCustomToolTip* m_toolTip = nullptr;
    int m_hoveredItem = -1;

    QTimer m_helpTimer;
    CString m_idleHelp;
    int m_helpPhase = 0, m_ticks = 0, m_heldTicks = 0, m_textLocks = 0;
};
