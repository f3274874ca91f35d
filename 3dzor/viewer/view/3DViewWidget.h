#pragma once

#include "3dzor/viewer/render/Renderer.h"

#include <QThread>
#include <QWidget>

#include <functional>

/// Shows a scene. Dragging turns it, with the middle button or Shift it pans, the wheel zooms; the arrow keys, "+" and
/// "−" do the same. Pictures are drawn on a thread of their own, so a slow one holds up no input.
class C3DViewWidget : public QWidget {
    Q_OBJECT
public:
    using SceneSource = std::function<std::shared_ptr<const CDrawScene>()>;

    explicit C3DViewWidget(QWidget* parent = nullptr);
    ~C3DViewWidget() override;

    /// Shows what the source gives, from the same viewpoint; the first scene is fitted. The source is asked on this
    /// thread as soon as no picture is being drawn, and of those that come meanwhile only the last one is.
    void ShowScene(SceneSource source);
    void ShowEdges(bool show);
    /// Of the faces that are left out.
    void ShowMarks(bool show);
    /// Brings all of the scene into view.
    void Fit();

    /// Whether the picture shows all that was asked for.
    bool IsUpToDate() const { return !m_isDrawing && !m_isStale; }
    QSize sizeHint() const override { return {720, 600}; }
    QSize minimumSizeHint() const override { return {200, 150}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    /// `way` counts in heights of the view.
    void Drag(QPointF way, bool pans);
    void CameraMoved();
    void Invalidate();
    void StartFrame();
    void ReceiveFrame(const QImage& picture, unsigned problem, bool wasSlow);

    CViewFrame m_frame;
    SceneSource m_source;
    QImage m_picture;
    unsigned m_problem = 0; // the number of the text that stands in the picture's place
    QPointF m_mouse;
    bool m_showsEdges = false;
    bool m_keepsFitted = true; // until the user moves the camera
    bool m_mustFit = true;
    bool m_isDragging = false, m_isSlow = false;
    bool m_isStale = false, m_isDrawing = false;

    QThread m_thread;
    QObject m_worker;                                     // lives on that thread,
    std::optional<std::unique_ptr<CRenderer>> m_renderer; // which alone uses this
};
