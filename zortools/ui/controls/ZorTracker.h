#pragma once

#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QPointer>
#include <QRubberBand>

/// What a point of a tracker takes hold of.
enum TrackerHit : int {
    HIT_NOTHING = -1,
    HIT_TOP_LEFT,
    HIT_TOP_RIGHT,
    HIT_BOTTOM_RIGHT,
    HIT_BOTTOM_LEFT,
    HIT_TOP,
    HIT_RIGHT,
    HIT_BOTTOM,
    HIT_LEFT,
    HIT_MIDDLE,
};

enum TrackerStyle : unsigned {
    TRACKER_SOLID_LINE = 0x01,
    TRACKER_DOTTED_LINE = 0x02,
    TRACKER_HATCHED_BORDER = 0x04,
    TRACKER_HANDLES_INSIDE = 0x08,
    TRACKER_HANDLES_OUTSIDE = 0x10,
    TRACKER_HANDLES_CENTRED = 0x20,
    TRACKER_HATCHED_INSIDE = 0x40,
    TRACKER_RED_LINE = 0x80,
};

enum TrackerFlags : unsigned {
    TRACKER_NO_DRAG_RECT = 0x01, ///< the owner shows the drag itself
    TRACKER_IN_DOCUMENT = 0x100, ///< set in every `CViewTracker`
};

enum _TRACKER_EVENT {
    TRACKER_RECT_CHANGED = 1,
    TRACKER_STARTED = 2,
    TRACKER_ENDED = 4,
    TRACKER_BEFORE_DRAG_RECT = 5,
    TRACKER_AFTER_DRAG_RECT = 6,
};

/// A rectangle in a window that the user draws, moves and resizes with the mouse or the arrow keys. It may be inverted.
/// In a scroll area, coordinates are those of the viewport.
class CZorTracker {
public:
    using Callback = void (*)(_TRACKER_EVENT event, const CRect& rect, void* user);

    CZorTracker(const CRect& rect, unsigned style, unsigned flags = 0) : m_rect(rect), m_style(style), m_flags(flags) {}
    virtual ~CZorTracker() = default;

    const CRect& GetRect() const { return m_rect; }
    void SetRect(const CRect& rect);
    /// Normalised, and with all that is drawn around it.
    CRect GetTrueRect() const;
    /// Returns the style before.
    unsigned SetStyle(unsigned style) { return std::exchange(m_style, style); }
    void SetMinSize(const CSize& size) { m_minSize = size; }
    void SetCallback(Callback callback, void* user) { m_callback = callback, m_user = user; }
    /// With a mode other than 0, the height stays `ratio` times the width.
    void SetConstraint(int mode, float ratio) { m_constraint = mode, m_ratio = ratio == 0 ? 0.01f : ratio; }
    int GetConstraint(float& ratio) const { return ratio = m_ratio, m_constraint; }

    int HitTest(CPoint point) const;
    /// The handle as it shows when the rectangle is inverted.
    int NormalizeHit(int handle) const;
    /// Gives the window the cursor for what lies under the pointer; false over nothing.
    bool SetCursor(CWnd* wnd) const;

    /// Called when the left button goes down; returns once it is up, with whether the rectangle changed. Escape and the
    /// right button cancel; Shift keeps the horizontal sides, Control the vertical ones. The drag shows in `clipWnd`.
    bool Track(CWnd* wnd, CPoint point, bool allowInvert, CWnd* clipWnd = nullptr);
    /// The same for a new rectangle that starts at the point.
    bool TrackRubberBand(CWnd* wnd, CPoint point, bool allowInvert);
    bool IsTracking() const { return m_tracking; }

    /// An arrow key moves by one pixel; with Shift it moves the left or top side, with Control the other. False for
    /// other keys.
    virtual bool OnKey(unsigned key, const CRect* bounds);
    /// From a paint event. The painter's transformation doesn't count.
    virtual void Draw(CDC* dc);

    /// A bit for each handle that is offered.
    virtual unsigned GetHandleMask() const;
    virtual int GetHandleSize(const CRect* rect = nullptr) const;

protected:
    enum class Derive { ByRatio, Height, Width };

    /// Corrects a rectangle whose handle was just moved.
    virtual void AdjustRect(int handle, CRect& rect);
    virtual void OnRectChanged(const CRect& /*rect*/) {}
    virtual void OnTrackerCallback(_TRACKER_EVENT event, const CRect& rect);
    /// Shows the drag at that place, or for the last time takes it away.
    virtual void DrawTrackerRect(const CRect& rect, CWnd* clipWnd, CWnd* wnd, bool finalErase);

    void AdjustConstraint(int handle, CRect& rect, Derive derive = Derive::ByRatio) const;
    bool OnKey(unsigned key, CRect& rect, const CRect* bounds) const;
    int HitTestHandles(CPoint point) const;
    CRect GetHandleRect(int handle) const;
    bool TrackHandle(int handle, CWnd* wnd, CPoint point, CWnd* clipWnd);
    bool HasConstraint() const { return m_constraint != 0; }

private:
    CRect GetDragged(int handle, const CRect& start, CSize by, Qt::KeyboardModifiers keys);

    CRect m_rect;
    unsigned m_style, m_flags;
    CSize m_minSize;
    int m_constraint = 0;
    float m_ratio = 1;
    bool m_tracking = false, m_allowInvert = false;
    Callback m_callback = nullptr;
    void* m_user = nullptr;
    QPointer<QRubberBand> m_dragRect;
};
