/*
 * Keeps a rectangle that the mouse or the arrow keys move and resize, and draws its line, hatching
 * and handles. Handle numbers index kSides, which names the sides of the stored, possibly inverted
 * rectangle that a drag shifts; NormalizeHit turns them into the handles as shown. Track picks the
 * handle under the point and hands it to TrackHandle, whose mouse loop gets a new rectangle from
 * GetDragged at each move and stores it through SetRect, the one place that reports a change.
 * Track and TrackRubberBand must set m_allowInvert before the loop, because AdjustRect reads it.
 */
#include "zortools/ui/controls/ZorTracker.h"

#include "platform/core/VirtualKeys.h"
#include "zortools/ui/drawing/MouseLoop.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QPainter>
#include <qdrawutil.h>

namespace {

constexpr int kHandleSize = 9;
constexpr unsigned kLines = TRACKER_SOLID_LINE | TRACKER_DOTTED_LINE;
constexpr unsigned kHandles = TRACKER_HANDLES_INSIDE | TRACKER_HANDLES_OUTSIDE | TRACKER_HANDLES_CENTRED;

/// The sides that a handle moves: −1 left or top, 1 right or bottom, 0 none.
struct Sides {
    int x, y;
    bool operator==(const Sides&) const = default;
};
// Indexed by TrackerHit, so the order must follow that enum. The last entry, for HIT_MIDDLE, moves
// no side.
constexpr Sides kSides[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {0, -1}, {1, 0}, {0, 1}, {-1, 0}, {0, 0}};

CRect Grown(CRect rect, int by) {
    rect.InflateRect(by, by);
    return rect;
}

/// Moves one side so that the other is that far away.
void SetLength(int side, int& low, int& high, int length) {
    if (side < 0) low = high - length;
    if (side > 0) high = low + length;
}

/// True when the side had to move.
bool KeepMinimum(int side, int& low, int& high, int minimum, bool allowInvert) {
    const int length = high - low;
    if (side == 0 || (allowInvert ? std::abs(length) : length) >= minimum) return false;
    // With a minimum of 5 and the left side at 10, a right side dragged to 12 goes to 15. Dragged
    // across to 8, it goes to 5 if inversion is allowed and to 15 if not.
    SetLength(side, low, high, allowInvert && length < 0 ? -minimum : minimum);
    return true;
}

int GetHandleStart(int side, int low, int high, int size) {
    if (side == 0) return low + (high - low - size) / 2;
    return side < 0 ? low : high - size;
}

// Shifts without resizing. Right and bottom are corrected last, so a rectangle larger than the
// bounds sticks out at the left or top: 2 to 15 within 0 to 10 ends at -3 to 10.
void PushInside(CRect& rect, const CRect& bounds) {
    rect.OffsetRect(std::max(0, bounds.left - rect.left), std::max(0, bounds.top - rect.top));
    rect.OffsetRect(std::min(0, bounds.right - rect.right), std::min(0, bounds.bottom - rect.bottom));
}

}

// An equal rectangle is ignored, so listeners hear only of real changes. The value is stored
// before the hook and the callback run, and both can already read it through GetRect.
void CZorTracker::SetRect(const CRect& rect) {
    if (rect == m_rect) return;
    m_rect = rect;
    OnRectChanged(m_rect);
    OnTrackerCallback(TRACKER_RECT_CHANGED, m_rect);
}

void CZorTracker::OnTrackerCallback(_TRACKER_EVENT event, const CRect& rect) {
    if (m_callback) m_callback(event, rect, m_user);
}

CRect CZorTracker::GetTrueRect() const {
    // The parts add up: a line and outside handles take 1 + 8 = 9 pixels on each side, a line and
    // centred handles of full size 1 + 4 = 5.
    int margin = m_style & kLines ? 1 : 0;
    if (m_style & (TRACKER_HANDLES_OUTSIDE | TRACKER_HATCHED_BORDER)) margin += GetHandleSize() - 1;
    if (m_style & TRACKER_HANDLES_CENTRED) margin += GetHandleSize() / 2;
    return Grown(m_rect.Normalized(), margin);
}

unsigned CZorTracker::GetHandleMask() const {
    // The length must be at least 32, as 32 - 27 = 5 is the first result above 4. With a
    // constraint only corners are offered, because AdjustConstraint does nothing for the other
    // handles.
    const auto hasRoom = [&](int length) { return !HasConstraint() && std::abs(length) - 3 * kHandleSize > 4; };
    unsigned mask = 0x0F; // the corners
    if (hasRoom(m_rect.Width())) mask |= 1 << HIT_TOP | 1 << HIT_BOTTOM;
    if (hasRoom(m_rect.Height())) mask |= 1 << HIT_LEFT | 1 << HIT_RIGHT;
    return mask;
}

int CZorTracker::GetHandleSize(const CRect* rect) const {
    if (m_style & TRACKER_HANDLES_OUTSIDE) return kHandleSize;
    const CRect around = (rect ? *rect : m_rect).Normalized();
    // Half the shorter side, kept between 2 and 9: a shorter side of 10 gives 5, one of 3 gives 2.
    return std::min(kHandleSize, std::max(4, std::min(around.Width(), around.Height())) / 2);
}

// Flips the sides along each inverted axis and looks up the handle that has the result. With a
// negative width only, HIT_TOP_LEFT, {-1, -1}, becomes {1, -1}, which is HIT_TOP_RIGHT. Flipping
// twice leads back, so the mapping serves in both directions.
int CZorTracker::NormalizeHit(int handle) const {
    if (handle == HIT_NOTHING) return handle;
    const Sides mirrored{m_rect.Width() < 0 ? -kSides[handle].x : kSides[handle].x,
                         m_rect.Height() < 0 ? -kSides[handle].y : kSides[handle].y};
    return static_cast<int>(std::ranges::find(kSides, mirrored) - kSides);
}

CRect CZorTracker::GetHandleRect(int handle) const {
    const int size = GetHandleSize();
    int margin = m_style & kLines ? 1 : 0;
    if (m_style & TRACKER_HANDLES_OUTSIDE)
        margin += size - 1;
    else if (m_style & TRACKER_HANDLES_CENTRED)
        margin += size / 2;
    const CRect around = Grown(m_rect.Normalized(), margin);
    // `around` is normalised while the handle names stored sides, hence the mirroring. HIT_NOTHING
    // must not be passed, as it would index before kSides.
    const Sides sides = kSides[NormalizeHit(handle)];
    return {CPoint(GetHandleStart(sides.x, around.left, around.right, size),
                   GetHandleStart(sides.y, around.top, around.bottom, size)),
            CSize(size, size)};
}

int CZorTracker::HitTest(CPoint point) const {
    if (!GetTrueRect().PtInRect(point)) return HIT_NOTHING;
    return m_style & kHandles ? HitTestHandles(point) : HIT_MIDDLE;
}

int CZorTracker::HitTestHandles(CPoint point) const {
    if (!GetTrueRect().PtInRect(point)) return HIT_NOTHING;
    for (int handle = 0; handle < HIT_MIDDLE; handle++)
        if ((GetHandleMask() >> handle & 1) && GetHandleRect(handle).PtInRect(point)) return handle;
    // A hatched border can be gripped to move the rectangle. Without one, the gaps between outside
    // handles belong to nothing, and the extra pixel takes in the line.
    const bool inside = (m_style & TRACKER_HATCHED_BORDER) || Grown(m_rect.Normalized(), 1).PtInRect(point);
    return inside ? HIT_MIDDLE : HIT_NOTHING;
}

bool CZorTracker::SetCursor(CWnd* wnd) const {
    static constexpr Qt::CursorShape kCursors[] = {Qt::SizeFDiagCursor, Qt::SizeBDiagCursor, Qt::SizeFDiagCursor,
                                                   Qt::SizeBDiagCursor, Qt::SizeVerCursor,   Qt::SizeHorCursor,
                                                   Qt::SizeVerCursor,   Qt::SizeHorCursor,   Qt::SizeAllCursor};
    wnd = GetViewport(wnd);
    const int handle = NormalizeHit(HitTest(FromQt(wnd->mapFromGlobal(QCursor::pos()))));
    if (handle != HIT_NOTHING) wnd->setCursor(kCursors[handle]);
    return handle != HIT_NOTHING;
}

void CZorTracker::AdjustRect(int handle, CRect& rect) {
    const bool widened = KeepMinimum(kSides[handle].x, rect.left, rect.right, m_minSize.cx, m_allowInvert);
    const bool heightened = KeepMinimum(kSides[handle].y, rect.top, rect.bottom, m_minSize.cy, m_allowInvert);
    if (widened || heightened) AdjustConstraint(handle, rect);
}

// Moves a side on the handle's end, so the opposite corner stays. By default the shorter length
// follows from the longer, which keeps rounding errors small: width 100 at ratio 0.5 gives height
// 50, height 100 at ratio 2 gives width 50.
void CZorTracker::AdjustConstraint(int handle, CRect& rect, Derive derive) const {
    if (!HasConstraint() || handle >= HIT_TOP) return;
    if (derive == Derive::Height || (derive == Derive::ByRatio && m_ratio < 1))
        SetLength(kSides[handle].y, rect.top, rect.bottom, NearestInt(rect.Width() * m_ratio));
    else
        SetLength(kSides[handle].x, rect.left, rect.right, NearestInt(rect.Height() / m_ratio));
}

bool CZorTracker::Track(CWnd* wnd, CPoint point, bool allowInvert, CWnd* clipWnd) {
    const int handle = HitTest(point);
    if (handle == HIT_NOTHING) return false;
    m_allowInvert = allowInvert;
    return TrackHandle(handle, wnd, point, clipWnd);
}

bool CZorTracker::TrackRubberBand(CWnd* wnd, CPoint point, bool allowInvert) {
    m_allowInvert = allowInvert;
    CRect rect(point, point);
    SetRect(rect);
    // Grows the empty rectangle to the minimum size. TrackHandle takes this as its start, so a
    // cancelled drag leaves it at the point and doesn't bring back the earlier rectangle.
    AdjustRect(HIT_BOTTOM_RIGHT, rect);
    SetRect(rect);
    return TrackHandle(HIT_BOTTOM_RIGHT, wnd, m_rect.TopLeft(), nullptr);
}

// Works from the start rectangle and the whole distance, not from the previous step. Corrections
// therefore don't add up, and a side follows the pointer again once it is back within the limits.
CRect CZorTracker::GetDragged(int handle, const CRect& start, CSize by, Qt::KeyboardModifiers keys) {
    CRect rect = start;
    const auto [x, y] = kSides[handle];
    if (handle == HIT_MIDDLE) rect.OffsetRect(by);
    if (x) (x < 0 ? rect.left : rect.right) += by.cx;
    if (y) (y < 0 ? rect.top : rect.bottom) += by.cy;
    AdjustConstraint(handle, rect);
    AdjustRect(handle, rect);
    // Putting sides back would break a constrained ratio, and would keep a new rectangle that
    // started empty from ever opening.
    if (HasConstraint() || start.Normalized().IsRectEmpty()) return rect;
    if (keys & Qt::ShiftModifier) rect.left = start.left, rect.right = start.right;
    if (keys & Qt::ControlModifier) rect.top = start.top, rect.bottom = start.bottom;
    return rect;
}

bool CZorTracker::TrackHandle(int handle, CWnd* wnd, CPoint point, CWnd* clipWnd) {
    wnd = GetViewport(wnd);
    // The loop runs inside this call, so a callback could come back here; a second drag is refused
    // before TRACKER_STARTED is sent.
    if (m_tracking || (QWidget::mouseGrabber() && QWidget::mouseGrabber() != wnd)) return false;
    const CRect start = m_rect;
    m_tracking = true;
    OnTrackerCallback(TRACKER_STARTED, start);

    bool drawn = false;
    const bool accepted = RunMouseLoop(wnd, [&](const QMouseEvent& event) {
        const bool released = event.type() == QEvent::MouseButtonRelease && event.button() == Qt::LeftButton;
        if (!released && event.type() != QEvent::MouseMove) return true;
        const CRect before = m_rect;
        SetRect(GetDragged(handle, start, FromQt(event.position().toPoint()) - point, event.modifiers()));
        if (!released && m_rect != before) {
            DrawTrackerRect(m_rect, clipWnd, wnd, false);
            drawn = true;
        }
        return !released;
    });
    if (drawn) DrawTrackerRect(m_rect, nullptr, nullptr, true);
    // Also undoes a drag in which no move changed the rectangle, so a plain click can't leave a
    // size that GetDragged corrected at the release.
    if (!accepted || !drawn) SetRect(start);
    m_tracking = false;
    OnTrackerCallback(TRACKER_ENDED, m_rect);
    return m_rect != start;
}

void CZorTracker::DrawTrackerRect(const CRect& rect, CWnd* clipWnd, CWnd* wnd, bool finalErase) {
    CRect shown = Grown(rect.Normalized(), m_style & TRACKER_HATCHED_BORDER ? GetHandleSize(&rect) - 1 : 0);
    if (clipWnd) shown.OffsetRect(FromQt(clipWnd->mapFromGlobal(wnd->mapToGlobal(QPoint()))));
    OnTrackerCallback(TRACKER_BEFORE_DRAG_RECT, shown);
    if (finalErase) {
        // The QPointer becomes null with the deletion, so the next drag makes a new rubber band,
        // perhaps in another window.
        delete m_dragRect;
    } else if (!(m_flags & TRACKER_NO_DRAG_RECT)) {
        if (!m_dragRect) m_dragRect = new QRubberBand(QRubberBand::Rectangle, clipWnd ? clipWnd : wnd);
        m_dragRect->setGeometry(ToQt(shown));
        m_dragRect->show();
    }
    OnTrackerCallback(TRACKER_AFTER_DRAG_RECT, shown);
}

bool CZorTracker::OnKey(unsigned key, const CRect* bounds) {
    CRect rect = m_rect;
    if (!OnKey(key, rect, bounds)) return false;
    SetRect(rect);
    return true;
}

bool CZorTracker::OnKey(unsigned key, CRect& rect, const CRect* bounds) const {
    const int dx = (key == VK_RIGHT) - (key == VK_LEFT), dy = (key == VK_DOWN) - (key == VK_UP);
    if (!dx && !dy) return false;

    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    if (!(keys & (Qt::ShiftModifier | Qt::ControlModifier))) {
        rect.OffsetRect(dx, dy);
        if (bounds) PushInside(rect, *bounds);
        return true;
    }
    CRect resized = rect;
    if (keys & Qt::ShiftModifier)
        resized.left += dx, resized.top += dy;
    else
        resized.right += dx, resized.bottom += dy;
    // The length that the key changed must be the one that is kept. At ratio 0.5, Control and Down
    // turn 100 x 50 into height 51 and so width 102; ByRatio would set the height back to 50.
    AdjustConstraint(HIT_BOTTOM_RIGHT, resized, dx ? Derive::Height : Derive::Width);
    if (!bounds || bounds->Contains(resized.Normalized())) rect = resized;
    return true;
}

void CZorTracker::Draw(CDC* dc) {
    const QRect inside = ToQt(m_rect.Normalized());
    dc->save();
    dc->resetTransform();
    dc->setRenderHint(QPainter::Antialiasing, false);
    dc->setBackground(Qt::white); // between dots and hatches, so that they show on any picture

    const QBrush hatch(Qt::black, Qt::BDiagPattern);
    if (m_style & TRACKER_HATCHED_INSIDE) dc->fillRect(inside, hatch);
    // The inside is hatched before this switch, so a painter in its default transparent mode lets
    // the picture show between those hatches. The border and a dotted line get filled gaps.
    dc->setBackgroundMode(Qt::OpaqueMode);
    if (m_style & TRACKER_HATCHED_BORDER)
        for (const QRect& band : QRegion(ToQt(GetTrueRect())) - inside) dc->fillRect(band, hatch);
    if (m_style & kLines) {
        dc->setPen(QPen(m_style & TRACKER_RED_LINE ? Qt::red : Qt::black, 1,
                        m_style & TRACKER_DOTTED_LINE ? Qt::DotLine : Qt::SolidLine));
        dc->setBrush(Qt::NoBrush);
        // A one-pixel pen draws one pixel beyond the width and height, so this shift puts the line
        // just outside the rectangle on all four sides, in the margin that GetTrueRect counts.
        dc->drawRect(inside.adjusted(-1, -1, 0, 0));
    }

    QPalette edges;
    edges.setColor(QPalette::Light, Qt::white);
    edges.setColor(QPalette::Dark, Qt::darkGray);
    const QBrush black(Qt::black);
    for (int handle = 0; handle < HIT_MIDDLE && (m_style & kHandles); handle++)
        if (GetHandleMask() >> handle & 1) qDrawShadePanel(dc, ToQt(GetHandleRect(handle)), edges, false, 1, &black);
    dc->restore();
}
