/*
 * Renders a scene through `C3DView` with four pixels for each one that is kept, then shrinks it.
 */
#include "3dzor/viewer/view/Thumbnail.h"

#include "3dzor/viewer/view/3DView.h"
#include "bitmapzor/image/pixels/Bitmap.h"

Bitmap* RenderThumbnail(C3DScene& scene, int width, int height, const _GlViewSettings* settings) {
    C3DView view;
    if (!view.CreateMemoryRendering(2 * width, 2 * height, 32)) return nullptr;
    if (settings) view.SetViewSettings(*settings);
    view.SetBackgroundColor(255, 255, 255);
    // The fit waits for `UpdateView` and so uses the direction set above.
    view.SetScene(&scene, true);
    view.UpdateView();
    Bitmap* const picture = view.CreateBitmapFromScene();
    if (picture) picture->Resize(width, height, true);
    return picture;
}
