#pragma once

#include "zortools/ui/controls/ZorTracker.h"

class CZorCoord;

/// A tracker whose rectangle consists of whole pixels of a document and stays inside that; the rest of the page is
/// shaded. The coordinate system is borrowed, and must outlive it.
class CViewTracker : public CZorTracker {
public:
    /// `rect` is in client pixels.
    CViewTracker(const CZorCoord& coord, const CRect& rect, COLORREF shade, uint8_t alpha, unsigned style,
                 unsigned flags);
    ~CViewTracker() override { Close(); }

    const CRect& GetDocRect() const { return m_docRect; }
    /// False, and nothing changes, when it reaches out of the document.
    bool SetDocRect(const CRect& docRect);
    bool Track(const CPoint& point);
    /// Has the view painted again.
    void Close();

    /// Steps are document pixels, and the bounds are the document's unless given.
    bool OnKey(unsigned key, const CRect* bounds) override;
    void Draw(CDC* dc) override;

protected:
    void AdjustRect(int handle, CRect& rect) override;
    void OnRectChanged(const CRect& rect) override;
    void OnTrackerCallback(_TRACKER_EVENT event, const CRect& rect) override;

private:
    CRect GetDocument() const;
    CRect ToDoc(CRect rect, bool clamp) const;
    /// Sets the rectangle in client pixels from that in the document.
    void FollowDocRect();

    const CZorCoord* m_coord;
    COLORREF m_shade;
    uint8_t m_alpha;
    CRect m_docRect;
    CRect m_startDocRect; // of the running drag
    bool m_dragging = false, m_following = false;
    int m_lastHandle = HIT_NOTHING;
};
