#pragma once

#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"

class CViewTracker;
class QAbstractScrollArea;

enum EraseFlags : unsigned {
    ERASE_FRAME = 0x1,        ///< draws a frame around the page
    ERASE_CHECKERS = 0x2,     ///< grey squares in place of the colour
    ERASE_CLIP_TO_PAGE = 0x4, ///< leaves the painter clipped to the page
    ERASE_UNDER_PAGE = 0x8,
};

/// How a picture (the document) lies in a window at some zoom. "Client" pixels are the window's, or its viewport's if
/// it is a scroll area, whose bars this class then drives. The page is the part of the client area that the document
/// takes: all of it, or centred in it. "Viewport" pixels are client pixels plus the scroll position.
class CZorCoord {
public:
    static constexpr float kMinZoom = 1.f / 32, kMaxZoom = 32;

    CZorCoord() = default;
    CZorCoord(CWnd* wnd, const CSize& docSize) { Init(wnd, docSize); }
    virtual ~CZorCoord() = default;

    /// The window is borrowed. Without one, the client size is the last one reported.
    void Init(CWnd* wnd, const CSize& docSize);
    void ClientSizeChange(const CSize& size);

    CWnd* GetWnd() const { return m_wnd; }
    QAbstractScrollArea* GetView() const { return m_view; }
    CSize GetDocSize() const { return m_docSize; }
    float GetZoom() const { return m_zoom; }
    CSize GetScrollPos() const;
    CPoint ClientCenter() const { return CRect({}, GetClientSize()).CenterPoint(); }
    bool IsDocFitInView() const { return GetScrollRange(GetClientSize()) == CSize(); }

    // These return whether something changed. `snap` takes the nearest of the usual zooms.
    bool SetZoom(float zoom, bool snap);
    /// Puts the document's point under the pointer, or in the middle.
    bool SetZoomAndCenter(float zoom, const CPoint& docPoint, bool snap, bool atCursor);
    /// To the next of the usual zooms.
    bool Zoom(bool in);
    bool Scroll(const CSize& delta);

    float GetDefaultRatio(bool up) const;
    /// Shows the whole document; `shrink` leaves a margin.
    void AutoFit(bool shrink, bool allowEnlarge);
    /// Shows all of this part of the document, as large as it fits.
    void SetVisDoc(const CRect& docRect);

    /// What shows, in document pixels.
    void GetVisDoc(CRect& rect) const;
    /// The same pixels, in the viewport.
    void GetVisPage(CRect& rect) const;
    /// The page, moved by the scroll position if asked; true when it starts at the client area's corner.
    bool GetVisClient(CRect& rect, bool scrolled) const;

    /// False when the point had to be brought into the document.
    bool ClientToDoc(CPoint& point) const;
    /// `outward` takes in every pixel that is touched. Clamping ends at the last pixel, or with `exclusive` behind it.
    void ClientToDoc(CRect& rect, bool exclusive, bool outward, bool clamp) const;
    // To client pixels; these return whether the result lies in the page. Points give the middle of a document pixel,
    // those of polygons its corner.
    bool DocToPage(CPoint& point) const;
    bool DocToPage(CRect& rect, bool centre = false) const;
    bool DocToPageForPolygon(CPoint& point) const;
    // The same to viewport pixels.
    bool DocToViewport(const CPoint& point, CPoint& result) const;
    bool DocToViewport(const CRect& rect, CRect& result, bool centre = false) const;
    bool DocToViewportForPolygon(const CPoint& point, CPoint& result) const;

    /// Paints what the page leaves free of the client area, by `EraseFlags`.
    void EraseBackground(CDC* dc, COLORREF color, unsigned flags) const;

    /// Lets the user drag a rectangle from a client point; false when it holds no pixel of the document.
    bool DoRubberBandTracker(CRect& docRect, CPoint start, int constraint, float ratio) const;
    /// A tracker on a rectangle that the user drags first, or null. The caller gives it to `ReleaseTracker`.
    CViewTracker* InitTracker(const CPoint& start, int constraint, float ratio, COLORREF shade, uint8_t alpha,
                              unsigned style, unsigned flags) const;
    /// The same on a rectangle of the client area, whose shape a constraint keeps.
    CViewTracker* InitTracker(const CRect& rect, int constraint, COLORREF shade, uint8_t alpha, unsigned style,
                              unsigned flags) const;
    void ReleaseTracker(CViewTracker* tracker) const;
    void Invalidate() const;

protected:
    CPoint VerifyScrollPos(const CPoint& position) const;
    float VerifyZoom(float zoom, bool snap) const;
    // Snapped to whole document pixels, in the directions in which the page fills the client area.
    CPoint DiscretCoord(const CPoint& point) const;
    CSize DiscretSize(const CSize& size) const;

private:
    CSize GetClientSize() const;
    /// As it would be without scroll bars.
    CSize GetFullClientSize() const;
    CSize GetZoomedSize() const;
    CSize GetScrollRange(const CSize& client) const;
    CRect GetPage() const;
    CPoint ToViewport(const CPoint& docPoint, bool centre) const;
    void SetScrollPos(const CPoint& position);
    void ScrollUnder(const CPoint& anchor, float docX, float docY);
    void SetScrollRanges();
    void UpdateWindow();

    CWnd* m_wnd = nullptr;
    QAbstractScrollArea* m_view = nullptr;
    CSize m_docSize;
    CSize m_clientSize; // counts without a window
    CPoint m_scroll;    // counts without a scroll area
    float m_zoom = 1;
};
