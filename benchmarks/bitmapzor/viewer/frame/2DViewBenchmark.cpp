#include "bitmapzor/viewer/frame/2DView.h"

#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QCoreApplication>
#include <QImage>
#include <QScopeGuard>
#include <benchmark/benchmark.h>

namespace {

constexpr int kSide = 10'000;

CLayerBitmap* MakePicture() {
    auto* colors = new rgbBitmap(kSide, kSide);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) colors->GetLine(y)[x] = {uint8_t(x), uint8_t(y), uint8_t(x ^ y)};
    auto* image = new CLayerBitmap;
    image->AddLayer(colors);
    return image;
}

/// One frame of 100 megapixels in a window of 1920 by 1080, at a zoom in percent: while it is moved, or at rest.
void BM_DrawLargePicture(benchmark::State& state) {
    const CZorToolsUiScope windows;
    InitBitmapZor();
    InitBitmapZorUi();
    const auto close = qScopeGuard([] {
        CloseBitmapZorUi();
        CloseBitmapZor();
    });
    C2DFrameViewer viewer;
    if (!viewer.Create() || !viewer.InsertFile({L"large", 0}, true, MakePicture()))
        return state.SkipWithError("the picture is not shown");
    viewer.show();
    viewer.resize(1920, 1080);
    QCoreApplication::processEvents();
    C2DView& view = *viewer.GetView();
    view.SetZoom(float(state.range(0)) / 100);
    QImage frame(view.viewport()->size(), QImage::Format_RGB32);

    int step = 20;
    for (auto _ : state) {
        view.Scroll(CSize(step, step));
        step = -step;
        state.range(1) ? viewer.SetFastDrawMode() : viewer.CancelFastDrawMode();
        view.viewport()->render(&frame);
    }
}
BENCHMARK(BM_DrawLargePicture)
    ->ArgNames({"zoom", "moving"})
    ->ArgsProduct({{9, 25, 100, 400}, {1, 0}})
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();

}
