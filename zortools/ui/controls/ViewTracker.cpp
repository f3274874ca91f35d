/*
 * Keeps a selection twice, as document pixels in m_docRect and as client pixels in the base class,
 * and converts between them through the borrowed coordinate system. Outside a drag the document
 * rectangle leads, and FollowDocRect derives the client one from it. During a drag AdjustRect
 * snaps the proposed client rectangle to document pixels, and OnRectChanged takes the result over
 * into m_docRect.
 */
#include "zortools/ui/controls/ViewTracker.h"

#include "zortools/ui/controls/ZorCoord.h"
#include "zortools/ui/drawing/Drawing.h"

#include <QScopedValueRollback>

namespace {

/// A rectangle of that size, inverted if the size is, moved no further from `corner` than it must to lie inside.
CRect PlaceInside(CPoint corner, CSize size, const CRect& document) {
    CRect rect(corner, size);
    const CRect normal = rect.Normalized();
    // Assumes that the document starts at 0. With a width of 100, 90 to 120 moves by -20 to 70 to
    // 100, and -5 to 25 moves by 5. If the size is too large, the left and top edges win.
    rect.OffsetRect(std::max(-normal.left, std::min(0, document.right - normal.right)),
                    std::max(-normal.top, std::min(0, document.bottom - normal.bottom)));
    return rect;
}

}

// m_docRect is worked out through m_coord, which must therefore stay declared before it.
CViewTracker::CViewTracker(const CZorCoord& coord, const CRect& rect, COLORREF shade, uint8_t alpha, unsigned style,
                           unsigned flags)
    : CZorTracker(rect, style, flags | TRACKER_IN_DOCUMENT), m_coord(&coord), m_shade(shade), m_alpha(alpha),
      m_docRect(ToDoc(rect.Normalized(), true)) {}

CRect CViewTracker::GetDocument() const { return {CPoint(), m_coord->GetDocSize()}; }

CRect CViewTracker::ToDoc(CRect rect, bool clamp) const {
    m_coord->ClientToDoc(rect, true, false, clamp);
    return rect;
}

void CViewTracker::FollowDocRect() {
    // Keeps OnRectChanged from converting the client rectangle back, which would lose pixels at a
    // small zoom.
    const QScopedValueRollback following(m_following, true);
    CRect rect = m_docRect;
    m_coord->DocToPage(rect);
    SetRect(rect);
}

bool CViewTracker::SetDocRect(const CRect& docRect) {
    if (!GetDocument().Contains(docRect.Normalized())) return false;
    m_docRect = docRect.Normalized();
    FollowDocRect();
    m_coord->Invalidate();
    return true;
}

bool CViewTracker::Track(const CPoint& point) {
    FollowDocRect(); // the view may have scrolled since it was painted
    m_startDocRect = m_docRect;
    m_lastHandle = HIT_NOTHING;
    const QScopedValueRollback dragging(m_dragging, true);
    const bool changed = CZorTracker::Track(m_coord->GetWnd(), point, true);
    if (!changed) m_docRect = m_startDocRect; // at a small zoom, client pixels cannot tell it exactly
    m_coord->Invalidate();
    return changed;
}

void CViewTracker::Close() { m_coord->Invalidate(); }

void CViewTracker::OnRectChanged(const CRect& rect) {
    if (!m_following) m_docRect = ToDoc(rect.Normalized(), true);
}

void CViewTracker::OnTrackerCallback(_TRACKER_EVENT event, const CRect& rect) {
    // At zoom 1/4, document columns 1 to 11 become client 0 to 3, which would convert back to a
    // width of 12 instead of 10.
    if (m_dragging && m_lastHandle == HIT_MIDDLE) // rounding must not change the size of what only moves
        m_docRect = PlaceInside(m_docRect.TopLeft(), m_startDocRect.Size(), GetDocument());
    CZorTracker::OnTrackerCallback(event, rect);
}

void CViewTracker::AdjustRect(int handle, CRect& rect) {
    m_lastHandle = handle;
    CZorTracker::AdjustRect(handle, rect);
    const CRect wanted = ToDoc(rect, false);
    rect = ToDoc(rect, true);
    if (handle == HIT_MIDDLE) {
        // The size comes from the document rectangle; only its sign, for a rectangle turned inside
        // out, comes from the dragged one.
        const CSize size(wanted.Width() < 0 ? -m_docRect.Width() : m_docRect.Width(),
                         wanted.Height() < 0 ? -m_docRect.Height() : m_docRect.Height());
        rect = PlaceInside(wanted.TopLeft(), size, GetDocument());
    } else if (HasConstraint() && rect != wanted) {
        // Clamping may have broken the ratio, so one candidate keeps the width and the other the
        // height. The first is taken if it lies inside the document, otherwise the second.
        CRect byWidth = rect;
        AdjustConstraint(handle, byWidth, Derive::Height);
        AdjustConstraint(handle, rect, Derive::Width);
        if (GetDocument().Contains(byWidth.Normalized())) rect = byWidth;
    }
    m_coord->DocToPage(rect);
}

bool CViewTracker::OnKey(unsigned key, const CRect* bounds) {
    const CRect document = GetDocument();
    // The base class moves the document rectangle directly; the client one follows at the next
    // Draw.
    if (!CZorTracker::OnKey(key, m_docRect, bounds ? bounds : &document)) return false;
    m_docRect.NormalizeRect();
    m_coord->Invalidate();
    return true;
}

void CViewTracker::Draw(CDC* dc) {
    // One document pixel is the least that can be selected: 8 client pixels at zoom 8, but never
    // less than one.
    const int pixel = std::max(1, NearestInt(m_coord->GetZoom()));
    SetMinSize({pixel, pixel});
    if (!IsTracking()) FollowDocRect();

    CRect page;
    m_coord->GetVisClient(page, false);
    // The parts of a region do not overlap, so no pixel is shaded twice.
    for (const QRect& part : QRegion(ToQt(page)) - ToQt(GetRect().Normalized()))
        ShadeRect(dc, FromQt(part), m_shade, m_alpha);
    CZorTracker::Draw(dc);
}
