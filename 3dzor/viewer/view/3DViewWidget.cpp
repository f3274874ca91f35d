/*
 * Shows a scene in a widget while a worker thread draws the pictures. Input changes the camera and
 * calls `Invalidate`, which queues `StartFrame`; that sends a copy of the frame to the worker, and
 * the picture returns through `ReceiveFrame` to be painted. One picture at a time is in work:
 * changes that come meanwhile only set `m_isStale`, and together they lead to one more picture.
 */
#include "3dzor/viewer/view/3DViewWidget.h"

#include "platform/ui/PostCall.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/SignalStack.h"

#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPainter>

#include <future>

namespace {

enum : unsigned { TEXT_VIEW_NAME = 9900, TEXT_NO_OPENGL = 9901, TEXT_CANNOT_DRAW = 9902, TEXT_NO_FACES = 9903 };

// A drag over the full height turns the scene by 4 radians, about 229 degrees.
constexpr double kTurnPerHeight = 4;  // radians
constexpr double kZoomPerStep = 1.2;  // of the wheel or a key
constexpr double kWayPerKey = 0.05;   // heights
constexpr int kSlowMilliseconds = 40; // slower pictures go without antialiasing while they are dragged

}

C3DViewWidget::C3DViewWidget(QWidget* parent) : QWidget(parent) {
    setAccessibleName(ToQString(LoadStringW(TEXT_VIEW_NAME)));
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    m_worker.moveToThread(&m_thread);
    m_thread.start();
    PostCall(&m_worker, [] { InstallSignalStack(); });
}

C3DViewWidget::~C3DViewWidget() {
    // The renderer is destroyed on the thread that draws with it. The wait keeps the members alive
    // until that is done. A packaged task can only be moved, so the shared pointer makes the
    // lambda one that can be copied.
    const auto release = std::make_shared<std::packaged_task<void()>>([this] { m_renderer.reset(); });
    const std::future<void> released = release->get_future();
    PostCall(&m_worker, [release] { (*release)(); });
    released.wait();
    m_thread.quit();
    m_thread.wait();
}

void C3DViewWidget::ShowScene(SceneSource source) {
    // A source that has not been asked yet is replaced and is then never called.
    m_source = std::move(source);
    Invalidate();
}

void C3DViewWidget::ShowEdges(bool show) {
    m_showsEdges = show;
    Invalidate();
}

void C3DViewWidget::ShowMarks(bool show) {
    m_frame.showsMarks = show;
    Invalidate();
}

void C3DViewWidget::Fit() {
    m_keepsFitted = m_mustFit = true;
    Invalidate();
}

void C3DViewWidget::Invalidate() {
    // Queued, so that all input that waits is seen first.
    if (!std::exchange(m_isStale, true) && !m_isDrawing)
        QMetaObject::invokeMethod(this, &C3DViewWidget::StartFrame, Qt::QueuedConnection);
}

void C3DViewWidget::StartFrame() {
    m_isDrawing = true;
    // Both flags are set before the source is asked, so an `Invalidate` from inside it only marks
    // the picture as stale.
    m_isStale = false;
    // Emptied by the exchange, so each source is asked once and later frames keep its scene.
    if (m_source) m_frame.scene = std::exchange(m_source, {})();
    if (m_frame.scene && m_frame.scene->vertices.empty()) return ReceiveFrame({}, TEXT_NO_FACES, false);
    // Counted in device pixels: 720 x 600 at a ratio of 1.5 gives 1080 x 900. At least one pixel
    // each way keeps the height from being zero in the division below.
    m_frame.size = (size() * devicePixelRatioF()).expandedTo({1, 1});
    // Without a scene the exchange is not reached, so the wish to fit waits for the first one.
    if (m_frame.scene && std::exchange(m_mustFit, false))
        m_frame.camera.Fit(*m_frame.scene, double(m_frame.size.width()) / m_frame.size.height());
    const bool isDark = palette().color(QPalette::Window).lightness() < 128;
    m_frame.topColor = isDark ? CRGBColor{74, 80, 90} : CRGBColor{226, 232, 240};
    m_frame.bottomColor = isDark ? CRGBColor{36, 38, 43} : CRGBColor{164, 173, 186};
    m_frame.edgeWidth = m_showsEdges ? float(devicePixelRatioF()) : 0;
    m_frame.isAntialiased = !(m_isDragging && m_isSlow);

    // The lambda has its own copy of the frame, so the camera can move on while the worker draws.
    PostCall(&m_worker, [this, frame = m_frame] {
        // An empty optional means not tried yet, a null pointer in it that creation failed. So a
        // failure is not tried again for every frame.
        if (!m_renderer) m_renderer = CRenderer::Create();
        // Started after the renderer exists, so the time to create it does not make the first
        // picture count as slow.
        QElapsedTimer timer;
        timer.start();
        const QImage picture = *m_renderer ? (*m_renderer)->Draw(frame) : QImage();
        const unsigned problem = !*m_renderer ? TEXT_NO_OPENGL : picture.isNull() ? TEXT_CANNOT_DRAW : 0u;
        const bool wasSlow = timer.elapsed() > kSlowMilliseconds;
        PostCall(this, [=, this] { ReceiveFrame(picture, problem, wasSlow); });
    });
}

void C3DViewWidget::ReceiveFrame(const QImage& picture, unsigned problem, bool wasSlow) {
    m_picture = picture;
    m_problem = problem;
    // Only antialiased pictures are judged. A quick plain one would otherwise clear the flag, and
    // a drag would switch between both kinds.
    if (m_frame.isAntialiased) m_isSlow = wasSlow;
    m_isDrawing = false;
    update();
    // Cleared first, because `Invalidate` queues nothing while the flag is set.
    if (std::exchange(m_isStale, false)) Invalidate();
}

void C3DViewWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // Stretched to the widget, so after a resize the last picture fills it until the new one
    // comes.
    if (!m_picture.isNull()) return painter.drawImage(rect(), m_picture);
    painter.fillRect(rect(), palette().base());
    if (m_problem) painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap, ToQString(LoadStringW(m_problem)));
}

void C3DViewWidget::resizeEvent(QResizeEvent*) {
    m_mustFit = m_keepsFitted;
    Invalidate();
}

void C3DViewWidget::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange) Invalidate();
    QWidget::changeEvent(event);
}

void C3DViewWidget::mousePressEvent(QMouseEvent* event) {
    m_mouse = event->position();
    m_isDragging = event->buttons() & (Qt::LeftButton | Qt::MiddleButton);
}

void C3DViewWidget::mouseMoveEvent(QMouseEvent* event) {
    if (!m_isDragging) return;
    // The way since the last event, in heights: 60 pixels in a view 600 high are 0.1.
    const QPointF way = event->position() - std::exchange(m_mouse, event->position());
    Drag(way / height(), event->buttons() & Qt::MiddleButton || event->modifiers() & Qt::ShiftModifier);
}

void C3DViewWidget::mouseReleaseEvent(QMouseEvent* event) {
    m_isDragging = event->buttons() & (Qt::LeftButton | Qt::MiddleButton);
    // If the last frame went without antialiasing, the resting view is drawn once more with it.
    if (!m_frame.isAntialiased) Invalidate();
}

void C3DViewWidget::wheelEvent(QWheelEvent* event) {
    // Measured from the centre in heights, with y turned upwards for the camera. The top right
    // corner of a 720 x 600 view becomes (0.6, 0.5).
    const QPointF place = (event->position() - QRectF(rect()).center()) / height();
    // A usual notch of 120 is one step. Finer wheels give fractions: 60 is half a step and zooms
    // by about 1.095.
    const double steps = double(event->angleDelta().y()) / int(QWheelEvent::DefaultDeltasPerStep);
    m_frame.camera.Zoom(std::pow(kZoomPerStep, steps), place.x(), -place.y());
    CameraMoved();
}

void C3DViewWidget::keyPressEvent(QKeyEvent* event) {
    const bool pans = event->modifiers() & Qt::ShiftModifier;
    switch (event->key()) {
    case Qt::Key_Left: return Drag({-kWayPerKey, 0}, pans);
    case Qt::Key_Right: return Drag({kWayPerKey, 0}, pans);
    case Qt::Key_Up: return Drag({0, -kWayPerKey}, pans);
    case Qt::Key_Down: return Drag({0, kWayPerKey}, pans);
    case Qt::Key_Plus: m_frame.camera.Zoom(kZoomPerStep, 0, 0); return CameraMoved();
    case Qt::Key_Minus: m_frame.camera.Zoom(1 / kZoomPerStep, 0, 0); return CameraMoved();
    // The base class ignores other keys, so they go on to the parent.
    default: QWidget::keyPressEvent(event);
    }
}

// Serves mouse and keys alike. An arrow key goes 0.05 heights, which turns by 0.2 radians, about
// 11 degrees.
void C3DViewWidget::Drag(QPointF way, bool pans) {
    if (pans)
        m_frame.camera.Pan(way.x(), -way.y());
    else
        m_frame.camera.Turn(-way.x() * kTurnPerHeight, way.y() * kTurnPerHeight);
    CameraMoved();
}

void C3DViewWidget::CameraMoved() {
    // From now on a resize keeps the user's viewpoint, until `Fit` is called.
    m_keepsFitted = false;
    Invalidate();
}
