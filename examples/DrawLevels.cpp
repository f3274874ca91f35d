// draw-levels MODEL PICTURE: the model at several levels, as the command line gives them, side by side. This makes
// docs/levels.png.

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/SceneImportOptions.h"
#include "3dzor/viewer/view/3DView.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/reduction/scene/SceneOptimizer.h"

#include <QPainter>

#include <cstdio>

int main(int count, char** arguments) {
    constexpr double kLevels[] = {1, 0.25, 0.1, 0.03};
    constexpr int kWidth = 440, kHeight = 440;
    // The comma operator prints the usage first and then makes 2 the exit code; the later failures
    // return 1.
    if (count != 3) return std::fputs("usage: draw-levels MODEL PICTURE\n", stderr), 2;
    InitBitmapZor(0);
    Init3DZor(0);
    CSceneImportOptions log;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(FromUtf8(arguments[1]), log, reason);
    C3DView view;
    if (!scene || !view.CreateMemoryRendering(kWidth, kHeight, 32)) return 1;
    view.SetBackgroundColor(255, 255, 255);

    CSceneOptimizer optimizer;
    optimizer.SetScene(*scene, false);
    MergeBefore(optimizer, {}, true);
    ApplySettings(optimizer, {});

    // Four levels of 440 pixels each make a picture 1760 pixels wide.
    QImage picture(kWidth * std::size(kLevels), kHeight, QImage::Format_RGB32);
    // x is the left edge of the current panel: 0, 440, 880, 1320. It also marks the first round,
    // the full model, which is drawn without edges and alone passes true to SetScene.
    for (int x = 0; const double level : kLevels) {
        bool cancelled;
        optimizer.Optimize(level, cancelled, SIZE_FACES | SIZE_BY_RATIO | SIZE_OF_SCENE);
        view.SetScene(optimizer.GetScene(0), x == 0);
        view.ShowEdges(x > 0);
        view.UpdateView();
        const CRef<Bitmap> drawn(view.CreateBitmapFromScene());
        if (!drawn) return 1;
        // std::exchange hands over the old x and moves x on to the next panel. The painter is a
        // temporary, so it has finished with the picture by the end of this statement, before the
        // picture is saved.
        QPainter(&picture).drawImage(std::exchange(x, x + kWidth), 0, ToQImage(*drawn));
        std::printf("%lld faces\n", static_cast<long long>(scene->GetFaceNbr()));
    }
    return picture.save(arguments[2]) ? 0 : 1;
}
