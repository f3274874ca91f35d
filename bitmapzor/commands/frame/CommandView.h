#pragma once

#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>

class CCommandFrameWnd;
class CZorCommand;

/// Where a frame shows its document. It hands painting and the mouse to the frame's commands, and opens the frame's
/// menu on a right click that none of them uses.
class CCommandView : public QAbstractScrollArea {
    Q_OBJECT
public:
    explicit CCommandView(QWidget* parent = nullptr);

    CCommandFrameWnd* GetFrame() const { return m_frame; }
    void SetFrame(CCommandFrameWnd* frame) { m_frame = frame; }
    COLORREF GetBackgroundColor() const { return m_background; }
    void SetBackgroundColor(COLORREF color);

    /// What `OnDraw` draws, on the background colour.
    CRef<rgbBitmap> DrawInBitmap(const CSize& size);

protected:
    /// A subclass draws its document and then calls these, which let the open commands draw.
    virtual void OnDraw(CDC* dc);
    virtual void OnEraseBkgnd(CDC* dc);

    /// Runs a tool on top of the current one; null closes it again.
    void SetVolatileCommand(CZorCommand* command);
    bool IsVolatileCommandRunning() const { return m_runsVolatileCommand; }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    bool IsActivatingClick();
    void ShowContextMenu(const QPoint& screenPoint);

    CCommandFrameWnd* m_frame = nullptr;
    COLORREF m_background = RGB(128, 128, 128);
    bool m_runsVolatileCommand = false;
    QElapsedTimer m_sinceActivation;
    Qt::MouseButtons m_swallowedButtons;
};
