#pragma once

#include "bitmapzor/commands/frame/CommandView.h"
#include "zortools/ui/controls/ZorCoord.h"

#include <QTimer>
#include <memory>

class C2DFrameViewer;
class CCommandMenu;
class NTBitmap;

/// Draws the viewer's picture at some zoom. While Shift or the space bar is held it runs the zoom or the move tool.
class C2DView : public CCommandView {
    Q_OBJECT

public:
    explicit C2DView(QWidget* parent = nullptr);
    ~C2DView() override;

    /// Null shows nothing. A picture that is not `owned` is borrowed.
    void SetBitmap(NTBitmap* picture, bool owned);
    NTBitmap* GetBitmap() const { return m_picture; }
    CSize GetBitmapSize() const { return m_coord.GetDocSize(); }

    /// Who is about to zoom or scroll says so, which ends the automatic fit.
    CZorCoord& GetCoord(bool toChange);
    float GetZoom() const { return m_coord.GetZoom(); }
    bool CanScroll() const { return !m_coord.IsDocFitInView(); }
    /// The picture's pixel under the pointer; false when that is outside.
    bool GetMouseCoord(CPoint& point) const;

    // These return whether something changed.
    bool Scroll(const CSize& offset);
    bool SetZoom(float zoom);
    /// To the next usual zoom; what lies at that point of the view stays there.
    bool ZoomAt(const CPoint& point, bool in);

    void SetFastKeyCommand();
    void DisplayMenu();
    /// Fits the picture again, if the automatic fit is in force.
    void OnSize();

protected:
    /// `point` lies in the view; one notch is 120.
    virtual bool OnMouseWheel(const CPoint& point, int delta);
    /// A new menu, whose first popup a right click opens.
    virtual CCommandMenu* GetMenu() { return nullptr; }

    void OnDraw(CDC* dc) override;
    void resizeEvent(QResizeEvent* /*event*/) override { OnSize(); }
    void wheelEvent(QWheelEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    C2DFrameViewer* Get2DFrame() const;
    void OnUserMovedPicture();

    CZorCoord m_coord;
    NTBitmap* m_picture = nullptr;
    std::unique_ptr<NTBitmap> m_ownedPicture;
    QTimer m_keyTimer;
    int m_wheelRest = 0; // touchpads turn by parts of a notch
};
