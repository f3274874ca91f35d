#pragma once

#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/viewer/render/DrawSceneMaker.h"
#include "3dzor/viewer/render/Renderer.h"

class Bitmap;

/// Pictures of a scene in memory; this needs no display. `C3DViewWidget` shows the same in a window.
///
///     C3DView view;
///     if (!view.CreateMemoryRendering(320, 240, 32)) return nullptr;
///     view.SetScene(scene, true);
///     view.UpdateView();
///     return view.CreateBitmapFromScene();
class C3DView {
public:
    /// Starts with the default view settings of the preferences.
    C3DView();

    /// 0 without OpenGL or without a size. Pictures have 24 bits or more, whatever is asked.
    int CreateMemoryRendering(int width, int height, int bits);
    void DeleteMemoryRendering();

    /// Takes the direction: the matrix's, or for every other point of view one from the front, the right and above.
    void SetViewSettings(const _GlViewSettings& settings);
    void SetBackgroundColor(uint8_t red, uint8_t green, uint8_t blue);
    void ShowEdges(bool show) { m_frame.edgeWidth = show ? 1 : 0; }
    /// Takes the scene as it is now. With `initSettings` all of it comes into view, otherwise the viewpoint stays.
    void SetScene(C3DScene* scene, bool initSettings);

    /// Draws the picture.
    void UpdateView(unsigned flags = 0);
    /// A new RGB bitmap of the last picture; null when none could be drawn.
    Bitmap* CreateBitmapFromScene() const;

private:
    std::unique_ptr<CRenderer> m_renderer;
    CDrawSceneMaker m_maker;
    CViewFrame m_frame;
    bool m_mustFit = false;
    QImage m_picture;
};
