#pragma once

#include <QAbstractScrollArea>

class CPrintGenericHandler;

/// The handler's preview page on grey, to be zoomed and dragged.
class CPrintPreviewButton : public QAbstractScrollArea {
    Q_OBJECT

public:
    /// The handler is borrowed.
    explicit CPrintPreviewButton(CPrintGenericHandler* handler);

    /// By a factor of two, around that point; from 1/32 to 8 times the fit.
    void Zoom(bool in, const QPoint& point);
    void ZoomToFit();
    /// 1 when the page just fits.
    double GetZoom() const { return m_zoom; }
    /// In the viewport.
    QRect GetPageRect() const;

    QSize minimumSizeHint() const override { return {200, 200}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* /*event*/) override { UpdateScrollBars(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QSize GetPageSize() const;
    void UpdateScrollBars();

    CPrintGenericHandler* m_handler;
    double m_zoom = 1;
    QPoint m_dragPoint;
};
