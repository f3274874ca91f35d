/*
 * Converts between document pixels and client pixels, and keeps the zoom and the scroll position
 * in range. A document coordinate is multiplied by the zoom, moved by the page's corner and
 * reduced by the scroll position; ClientToDoc goes the opposite way. Page and scroll range are not
 * stored but worked out from document size, zoom and client size when needed. A scroll area's bars
 * hold the position, and without one m_scroll does. A change of zoom goes through UpdateWindow
 * before anything is scrolled, because bars that come or go alter the client size.
 */
#include "zortools/ui/controls/ZorCoord.h"

#include "zortools/ui/controls/ViewTracker.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QPainter>
#include <QScrollBar>

namespace {

// Must stay in ascending order for the binary search, with kMinZoom and kMaxZoom at its ends.
constexpr float kPresets[] = {1.f / 32, 1.f / 16, 1.f / 8, 1.f / 6, 1.f / 5, 1.f / 4, 1.f / 3, 1.f / 2, 2.f / 3, 1,
                              2,        3,        4,       5,       6,       8,       16,      24,      32};

/// The upper of the first two neighbouring presets that have the zoom between them.
const float* FindUpperPreset(float zoom) { return std::lower_bound(kPresets + 1, std::end(kPresets) - 1, zoom); }

int Floor(float x) { return static_cast<int>(std::floor(x)); }
int Ceil(float x) { return static_cast<int>(std::ceil(x)); }
// The lower limit wins: a last of -1, as for an empty document, gives 0.
int Within(int value, int last) { return std::max(0, std::min(value, last)); }

float GetFit(const CSize& content, const CSize& room) {
    // The smaller ratio lets both sides fit: 200 by 100 in a room of 100 by 100 gives 0.5. An
    // empty side counts as 1, to avoid a division by zero.
    return std::min(float(room.cx) / std::max(content.cx, 1), float(room.cy) / std::max(content.cy, 1));
}

QBrush MakeCheckers() {
    constexpr int kSquare = 16;
    QImage tile(2, 2, QImage::Format_RGB32);
    tile.fill(QColor(128, 128, 128));
    // The two pixels on the diagonal become light squares when the tile is enlarged, and the brush
    // repeats it.
    for (const int i : {0, 1}) tile.setPixelColor(i, i, QColor(192, 192, 192));
    return tile.scaled(2 * kSquare, 2 * kSquare);
}

}

void CZorCoord::Init(CWnd* wnd, const CSize& docSize) {
    m_wnd = wnd;
    // Null if the window is no scroll area; the other methods then use m_scroll and leave bars
    // alone.
    m_view = qobject_cast<QAbstractScrollArea*>(wnd);
    m_docSize = docSize;
    UpdateWindow();
}

void CZorCoord::ClientSizeChange(const CSize& size) {
    m_clientSize = size;
    SetScrollRanges();
}

CSize CZorCoord::GetClientSize() const { return m_wnd ? FromQt(GetViewport(m_wnd)->size()) : m_clientSize; }
CSize CZorCoord::GetFullClientSize() const { return m_view ? FromQt(m_view->maximumViewportSize()) : GetClientSize(); }

CSize CZorCoord::GetZoomedSize() const {
    // Thin ones show, too.
    const auto zoomed = [&](int side) { return std::max(int(side * m_zoom), std::min(side, 1)); };
    // A side of 1 at zoom 1/4 would be cut to 0 and is raised to 1, while a side of 0 stays 0.
    return {zoomed(m_docSize.cx), zoomed(m_docSize.cy)};
}

CSize CZorCoord::GetScrollRange(const CSize& client) const {
    const CSize excess = GetZoomedSize() - client;
    return {std::max(excess.cx, 0), std::max(excess.cy, 0)};
}

CPoint CZorCoord::VerifyScrollPos(const CPoint& position) const {
    const CSize range = GetScrollRange(GetClientSize());
    return {Within(position.x, range.cx), Within(position.y, range.cy)};
}

CSize CZorCoord::GetScrollPos() const {
    // Verified at each call, since the stored position may lie beyond the range after a change of
    // zoom or size.
    return VerifyScrollPos(m_view ? GetViewportOffset(m_view) : m_scroll) - CPoint();
}

void CZorCoord::SetScrollPos(const CPoint& position) {
    const CPoint verified = m_scroll = VerifyScrollPos(position);
    if (!m_view) return Invalidate();
    // A bar limits the value to its own range, so SetScrollRanges must have run for the current
    // zoom.
    m_view->horizontalScrollBar()->setValue(verified.x);
    m_view->verticalScrollBar()->setValue(verified.y);
}

void CZorCoord::SetScrollRanges() {
    if (!m_view) return;
    // Bars that are needed only because of one another must go.
    const CSize client = GetClientSize();
    // A zoomed size of 500 by 500 fits a full area of 500 by 500. With both bars showing, the
    // client area might be only 485 by 485, and each bar would seem needed.
    const CSize range = GetScrollRange(GetFullClientSize()) == CSize() ? CSize() : GetScrollRange(client);
    const auto setBar = [](QScrollBar* bar, int last, int page) {
        bar->setRange(0, last);
        bar->setPageStep(page);
        bar->setSingleStep(std::max(page / 20, 1));
    };
    setBar(m_view->horizontalScrollBar(), range.cx, client.cx);
    setBar(m_view->verticalScrollBar(), range.cy, client.cy);
}

void CZorCoord::UpdateWindow() {
    // Qt would show and hide the bars later, but the client size is needed now; one bar may call for the other.
    for (int pass = 0; m_view && pass < 3; pass++) {
        // The first pass may bring up one bar, whose space makes the other necessary in the
        // second; the third sets the ranges for the final size. Sending the layout request
        // directly resizes the viewport before the next pass measures it.
        SetScrollRanges();
        QEvent layOut(QEvent::LayoutRequest);
        QCoreApplication::sendEvent(m_view, &layOut);
    }
    m_scroll = CPoint() + GetScrollPos();
    Invalidate();
}

void CZorCoord::Invalidate() const {
    if (m_wnd) GetViewport(m_wnd)->update();
}

CRect CZorCoord::GetPage() const {
    const CSize client = GetClientSize(), zoomed = GetZoomedSize();
    // A zoomed width of 100 in a client width of 300 starts at 100; one of 500 starts at 0 and is
    // cut to 300.
    const CSize size(std::min(zoomed.cx, client.cx), std::min(zoomed.cy, client.cy));
    return {CPoint((client.cx - size.cx) / 2, (client.cy - size.cy) / 2), size};
}

float CZorCoord::VerifyZoom(float zoom, bool snap) const {
    // Written so that a zoom that is not a number also ends up as kMinZoom.
    zoom = zoom > kMinZoom ? std::min(zoom, kMaxZoom) : kMinZoom;
    if (!snap) return zoom;
    const float* upper = FindUpperPreset(zoom);
    // The plain distance decides, and a tie goes up: 1.4 becomes 1, and 1.5 becomes 2.
    return upper[0] - zoom > zoom - upper[-1] ? upper[-1] : upper[0];
}

float CZorCoord::GetDefaultRatio(bool up) const {
    // From 2.5 this goes up to 3 or down to 2. From exactly 2 the upper preset is 2 itself, so
    // going up needs the one after it; the tolerance does the same for a zoom just below a preset.
    // The test against kMaxZoom keeps upper[1] inside the table.
    const float* upper = FindUpperPreset(m_zoom);
    if (!up) return upper[-1];
    return upper[0] - m_zoom < 0.001f && upper[0] < kMaxZoom ? upper[1] : upper[0];
}

bool CZorCoord::SetZoom(float zoom, bool snap) {
    zoom = VerifyZoom(zoom, snap);
    // Compared after the limits apply, so zooming in further at kMaxZoom reports no change.
    if (zoom == m_zoom) return false;
    m_zoom = zoom;
    UpdateWindow();
    return true;
}

void CZorCoord::ScrollUnder(const CPoint& anchor, float docX, float docY) {
    // Document x 100 at zoom 4 lies at 400; to show it at client x 150, the view scrolls to 250.
    // Near the document's edges the scroll range stops it short of the anchor.
    SetScrollPos({int(docX * m_zoom - anchor.x), int(docY * m_zoom - anchor.y)});
}

bool CZorCoord::SetZoomAndCenter(float zoom, const CPoint& docPoint, bool snap, bool atCursor) {
    if (!SetZoom(zoom, snap)) return false;
    // Taken only after the zoom has changed, since scroll bars may have altered the viewport and
    // its centre.
    const CPoint anchor =
        atCursor && m_wnd ? FromQt(GetViewport(m_wnd)->mapFromGlobal(QCursor::pos())) : ClientCenter();
    ScrollUnder(anchor, docPoint.x, docPoint.y);
    return true;
}

bool CZorCoord::Zoom(bool in) {
    CRect visible;
    // The centre has to be read at the old zoom, before SetZoomAndCenter changes what is visible.
    GetVisDoc(visible);
    return SetZoomAndCenter(GetDefaultRatio(in), visible.CenterPoint(), true, false);
}

bool CZorCoord::Scroll(const CSize& delta) {
    const CSize before = GetScrollPos();
    SetScrollPos(CPoint() + before + delta);
    // Compares the positions after limiting, so a scroll against the end of the range returns
    // false.
    return GetScrollPos() != before;
}

void CZorCoord::AutoFit(bool shrink, bool allowEnlarge) {
    const float fit = GetFit(m_docSize, GetFullClientSize());
    // Where enlarging is not allowed, a smaller document gets exactly 1, without the margin.
    SetZoom(fit > 1 && !allowEnlarge ? 1 : fit * (shrink ? 0.98f : 1), false);
}

void CZorCoord::SetVisDoc(const CRect& docRect) {
    const CRect rect = docRect.Normalized();
    const auto fit = [&](const CSize& room) { return rect.Size() == CSize() ? kMaxZoom : GetFit(rect.Size(), room); };
    SetZoom(fit(GetFullClientSize()), false);
    SetZoom(fit(GetClientSize()), false); // scroll bars may have taken some of the room
    // Halves are kept, because at zoom 32 half a document pixel is 16 client pixels.
    ScrollUnder(ClientCenter(), (rect.left + rect.right) / 2.f, (rect.top + rect.bottom) / 2.f);
}

CPoint CZorCoord::DiscretCoord(const CPoint& point) const {
    const CSize free = GetClientSize() - GetPage().Size();
    // At zoom 3 a coordinate of 10 goes down to 9, the start of its document pixel. With free room
    // around the page the value is left as it is.
    const auto snap = [&](int v, int room) { return room > 0 ? v : int(Floor(v / m_zoom) * m_zoom); };
    return {snap(point.x, free.cx), snap(point.y, free.cy)};
}

CSize CZorCoord::DiscretSize(const CSize& size) const {
    const CSize free = GetClientSize() - GetPage().Size();
    // Rounds up where DiscretCoord rounds down: at zoom 3 a size of 10 becomes 12.
    const auto snap = [&](int v, int room) { return room > 0 ? v : int(Ceil(v / m_zoom) * m_zoom); };
    return {snap(size.cx, free.cx), snap(size.cy, free.cy)};
}

void CZorCoord::GetVisDoc(CRect& rect) const {
    // Right and bottom are exclusive and rather too large than too small. In a document 100 wide
    // at zoom 4, scrolled by 10 in a client width of 50, the size snaps to 52, the end is 62, and
    // columns 2 to 17 result.
    const CSize scroll = GetScrollPos(), end = scroll + DiscretSize(GetPage().Size()), last = m_docSize - CSize(1, 1);
    rect = {Within(Floor(scroll.cx / m_zoom), last.cx), Within(Floor(scroll.cy / m_zoom), last.cy),
            Within(Ceil(end.cx / m_zoom), last.cx) + 1, Within(Ceil(end.cy / m_zoom), last.cy) + 1};
    // A document that fits shows whole, even if its zoomed size has lost a fraction.
    const CSize range = GetScrollRange(GetClientSize());
    if (scroll.cx == range.cx) rect.right = m_docSize.cx;
    if (scroll.cy == range.cy) rect.bottom = m_docSize.cy;
}

void CZorCoord::GetVisPage(CRect& rect) const {
    GetVisDoc(rect);
    const int left = int(rect.left * m_zoom), top = int(rect.top * m_zoom);
    // At a small zoom both edges can fall on the same pixel, so at least one pixel is kept each
    // way.
    rect = {left, top, std::max(int(rect.right * m_zoom), left + 1), std::max(int(rect.bottom * m_zoom), top + 1)};
    rect.OffsetRect(GetPage().TopLeft());
}

bool CZorCoord::GetVisClient(CRect& rect, bool scrolled) const {
    rect = GetPage();
    // Tested before the scroll position is added, which would move the corner.
    const bool atCorner = rect.TopLeft() == CPoint();
    if (scrolled) rect.OffsetRect(GetScrollPos());
    return atCorner;
}

bool CZorCoord::ClientToDoc(CPoint& point) const {
    // DocToPage in reverse: page corner and scroll position are taken out first, and only then is
    // the zoom divided out.
    const CSize zoomed = point - GetPage().TopLeft() + GetScrollPos();
    const CPoint exact(int(zoomed.cx / m_zoom), int(zoomed.cy / m_zoom));
    point = {Within(exact.x, m_docSize.cx - 1), Within(exact.y, m_docSize.cy - 1)};
    return point == exact;
}

void CZorCoord::ClientToDoc(CRect& rect, bool exclusive, bool outward, bool clamp) const {
    rect.OffsetRect(-GetPage().TopLeft() + GetScrollPos());
    // At zoom 4, sides 7 and 9 give 1.75 and 2.25: outward they become 1 and 3, while rounding to
    // the nearest makes both 2, an empty range. Left and top go down and right and bottom up, so
    // `outward` needs a normalized rectangle.
    const auto convert = [&](int side, int (*roundOutward)(float), int size) {
        const int result = (outward ? roundOutward : NearestInt)(side / m_zoom);
        return clamp ? Within(result, exclusive ? size : size - 1) : result;
    };
    rect = {convert(rect.left, Floor, m_docSize.cx), convert(rect.top, Floor, m_docSize.cy),
            convert(rect.right, Ceil, m_docSize.cx), convert(rect.bottom, Ceil, m_docSize.cy)};
}

CPoint CZorCoord::ToViewport(const CPoint& docPoint, bool centre) const {
    const float inset = centre ? m_zoom / 2 : 0;
    const CSize zoomed = GetZoomedSize();
    const auto convert = [&](int at, int size, int end) {
        // Document pixel 3 at zoom 4 starts at 12, and its middle is at 14.
        const int result = NearestInt(at * m_zoom + inset);
        // In a document 1 pixel high at zoom 1/8, the bottom edge would round to 0; it is raised
        // to the zoomed height of 1.
        return at == size ? std::max(result, end) : result; // or nothing of a thin document could be selected
    };
    return GetPage().TopLeft() +
           CSize(convert(docPoint.x, m_docSize.cx, zoomed.cx), convert(docPoint.y, m_docSize.cy, zoomed.cy));
}

bool CZorCoord::DocToPage(CPoint& point) const {
    point = ToViewport(point, true) - GetScrollPos();
    return GetPage().PtInRect(point);
}

bool CZorCoord::DocToPageForPolygon(CPoint& point) const {
    point = ToViewport(point, false) - GetScrollPos();
    return GetPage().PtInRect(point);
}

bool CZorCoord::DocToPage(CRect& rect, bool centre) const {
    // The same rectangle can serve as source and result, as it is assigned only after both corners
    // have been converted.
    DocToViewport(rect, rect, centre);
    rect.OffsetRect(-GetScrollPos());
    return GetPage().Contains(rect.Normalized());
}

bool CZorCoord::DocToViewport(const CPoint& point, CPoint& result) const {
    return GetPage().PtInRect(result = ToViewport(point, true));
}

bool CZorCoord::DocToViewportForPolygon(const CPoint& point, CPoint& result) const {
    return GetPage().PtInRect(result = ToViewport(point, false));
}

bool CZorCoord::DocToViewport(const CRect& rect, CRect& result, bool centre) const {
    result = {ToViewport(rect.TopLeft(), centre), ToViewport(rect.BottomRight(), centre)};
    return GetPage().Contains(result.Normalized());
}

void CZorCoord::EraseBackground(CDC* dc, COLORREF color, unsigned flags) const {
    const QRect client(QPoint(), ToQt(GetClientSize())), page = ToQt(GetPage());
    const QBrush brush = flags & ERASE_CHECKERS ? MakeCheckers() : QBrush(ToQColor(color));
    for (const QRect& part : QRegion(client) - (flags & ERASE_UNDER_PAGE ? QRect() : page)) dc->fillRect(part, brush);
    if (flags & ERASE_FRAME) {
        const QRect outer = page.adjusted(-1, -1, 1, 1);
        // Paints all four sides dark first; the next loop paints the top and left ones white,
        // without the pixel at their far ends.
        for (const QRect& side : QRegion(outer) - page) dc->fillRect(side, Qt::darkGray);
        for (const QRect& side : QRegion(outer.adjusted(0, 0, -1, -1)) - page) dc->fillRect(side, Qt::white);
    }
    // Comes last, as the frame lies outside the page and would be clipped away. A clip that is
    // already set is narrowed, not replaced.
    if (flags & ERASE_CLIP_TO_PAGE) dc->setClipRect(page, dc->hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
}

bool CZorCoord::DoRubberBandTracker(CRect& docRect, CPoint start, int constraint, float ratio) const {
    CViewTracker tracker(*this, {}, RGB(0, 0, 0), 192, TRACKER_DOTTED_LINE, 0);
    tracker.SetConstraint(constraint, ratio);
    tracker.TrackRubberBand(m_wnd, start, true);
    // The rectangle alone decides on success, and one dragged up or to the left is put in order
    // first.
    docRect = tracker.GetDocRect().Normalized();
    return !docRect.IsRectEmpty();
}

CViewTracker* CZorCoord::InitTracker(const CPoint& start, int constraint, float ratio, COLORREF shade, uint8_t alpha,
                                     unsigned style, unsigned flags) const {
    CRect docRect;
    if (!DoRubberBandTracker(docRect, start, constraint, ratio)) return nullptr;
    // Starts empty and gets the rectangle in document pixels, so the selection is not rounded by a
    // detour through client pixels.
    auto* tracker = new CViewTracker(*this, {}, shade, alpha, style, flags);
    tracker->SetConstraint(constraint, ratio);
    tracker->SetDocRect(docRect);
    return tracker;
}

CViewTracker* CZorCoord::InitTracker(const CRect& rect, int constraint, COLORREF shade, uint8_t alpha, unsigned style,
                                     unsigned flags) const {
    auto* tracker = new CViewTracker(*this, rect, shade, alpha, style, flags);
    // The ratio is height to width, 0.5 for 200 by 100; a width of 0 counts as 1.
    if (constraint) tracker->SetConstraint(constraint, float(rect.Height()) / (rect.Width() ? rect.Width() : 1));
    return tracker;
}

// Takes the null that InitTracker may return. The tracker's destructor has the view repainted
// through this object, so release it while this object still exists.
void CZorCoord::ReleaseTracker(CViewTracker* tracker) const { delete tracker; }
