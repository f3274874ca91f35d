/*
 * Draws a scene into memory and hands it out as a bitmap. The setters only change the description
 * of the frame; `UpdateView` draws it, so it has to come after them and before
 * `CreateBitmapFromScene`.
 */
#include "3dzor/viewer/view/3DView.h"

#include "bitmapzor/dialogs/display/QtImage.h"

#include <numbers>

C3DView::C3DView() {
    _GlViewSettings settings;
    C3DPreferences::Get3DPreferences().GetDefaultGLViewSettings(settings);
    SetViewSettings(settings);
}

int C3DView::CreateMemoryRendering(int width, int height, int) {
    m_frame.size = {width, height};
    // An empty size gets no renderer, so `UpdateView` returns before it divides by the height.
    m_renderer = m_frame.size.isEmpty() ? nullptr : CRenderer::Create();
    return bool(m_renderer);
}

void C3DView::DeleteMemoryRendering() {
    m_renderer = nullptr;
    m_picture = {};
}

void C3DView::SetViewSettings(const _GlViewSettings& settings) {
    // A named point of view wins over a matrix that is given as well.
    const bool namesPoint = settings.fields & GL_VIEW_POINT_OF_VIEW && settings.pointOfView != settings.kFromMatrix;
    if (namesPoint)
        m_frame.camera.SetDirection(std::numbers::pi / 4, C3DPreferences::Get3DPreferences().GetViewAngle());
    else if (settings.fields & GL_VIEW_MATRIX)
        m_frame.camera.SetDirection(settings.matrix);
}

void C3DView::SetBackgroundColor(uint8_t red, uint8_t green, uint8_t blue) {
    m_frame.topColor = m_frame.bottomColor = {red, green, blue};
}

void C3DView::SetScene(C3DScene* scene, bool initSettings) {
    if (initSettings) m_maker = {}; // it may be another model, in another place
    m_frame.scene = scene ? m_maker.Make(*scene) : nullptr;
    // A fit that still waits survives a second call; a null scene drops it, as there is nothing to
    // fit.
    m_mustFit = scene && (initSettings || m_mustFit);
}

void C3DView::UpdateView(unsigned) {
    if (!m_renderer) return;
    if (std::exchange(m_mustFit, false))
        m_frame.camera.Fit(*m_frame.scene, double(m_frame.size.width()) / m_frame.size.height());
    m_picture = m_renderer->Draw(m_frame);
}

Bitmap* C3DView::CreateBitmapFromScene() const { return FromQImage(m_picture); }
