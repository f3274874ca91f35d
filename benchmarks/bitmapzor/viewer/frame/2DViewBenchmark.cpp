/*
 * Times the drawing of a picture of 10,000 by 10,000 pixels and the playing of a short animation
 * and a movie. Both benchmarks open the libraries, make their pictures with the same helper and
 * let a viewer settle by processing events before they measure. Drawing renders the viewport into
 * an image in memory, with the fast draw mode switched on or off before the frame. Playing saves
 * the frames to a file, opens it and follows the number of the current frame.
 */
#include "bitmapzor/viewer/frame/2DView.h"

#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "platform/ui/QtText.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QCoreApplication>
#include <QImage>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <string>

namespace {

// The colors repeat after 256 pixels, as they are cut to a byte: the pixel at x = 300, y = 5 gets
// 44, 5 and 41.
CLayerBitmap* MakePicture(int width, int height) {
    auto* colors = new rgbBitmap(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) colors->GetLine(y)[x] = {uint8_t(x), uint8_t(y), uint8_t(x ^ y)};
    auto* image = new CLayerBitmap;
    image->AddLayer(colors);
    return image;
}

// Keeps the libraries open for the length of a benchmark and closes them in reverse order. The
// benchmarks declare it before their viewers and frames, which are therefore destroyed while the
// libraries are still open.
struct Libraries {
    Libraries() {
        InitBitmapZor();
        InitBitmapZorUi();
    }
    ~Libraries() {
        CloseBitmapZorUi();
        CloseBitmapZor();
    }

    // As a member it is constructed before the body of the constructor runs and destroyed after
    // that of the destructor, so it encloses both libraries.
    CZorToolsUiScope windows;
};

enum Frame { kMoving, kComingToRest, kRepainted, kScaledByQt };

/// One frame of 100 megapixels in a window of 1920 by 1080, at a zoom in percent. `kScaledByQt` is the measure for
/// `kComingToRest`: the plain reduction of as many pixels, with nothing drawn.
void BM_DrawLargePicture(benchmark::State& state, Frame kind) {
    const Libraries libraries;
    C2DFrameViewer viewer;
    if (!viewer.Create() || !viewer.InsertFile({L"large", 0}, true, MakePicture(10'000, 10'000)))
        return state.SkipWithError("the picture is not shown");
    viewer.show();
    QCoreApplication::processEvents();
    viewer.showNormal();
    viewer.resize(1920, 1080);
    // The new size has to reach the viewport before the frame and the visible part are taken from
    // it.
    QCoreApplication::processEvents();
    C2DView& view = *viewer.GetView();
    const float zoom = float(state.range(0)) / 100;
    view.SetZoom(zoom);
    QImage frame(view.viewport()->size(), QImage::Format_RGB32);
    CRect visible;
    view.GetCoord(false).GetVisDoc(visible);
    // Copied once ahead of the loop, so the cost of cutting out the part is not in the time of the
    // scaling.
    const QImage part = view.GetBitmap()->GetHandle().copy(ToQt(visible));
    viewer.CancelFastDrawMode();
    // One frame in full quality is drawn untimed, so that work done for the first drawing alone is
    // not measured.
    view.viewport()->render(&frame);
    state.SetLabel(std::to_string(frame.width()) + " by " + std::to_string(frame.height()));

    int step = 20;
    for (auto _ : state) {
        if (kind == kScaledByQt) {
            // Multiplying by the zoom brings the part back to about the size of the viewport: at
            // 25 percent, 7600 pixels become 1900.
            benchmark::DoNotOptimize(part.scaled(part.size() * zoom, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
            continue;
        }
        // A repaint keeps zoom and position. The other two kinds change both: one frame goes to 99
        // percent of the zoom and scrolls by 20, the next returns to the zoom and scrolls by -20,
        // so two successive frames differ.
        if (kind != kRepainted) {
            view.SetZoom(step > 0 ? zoom * 0.99f : zoom);
            view.Scroll(CSize(step, step));
            step = -step;
        }
        kind == kMoving ? viewer.SetFastDrawMode() : viewer.CancelFastDrawMode();
        view.viewport()->render(&frame);
    }
}

void AtSomeZooms(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgName("zoom")->ArgsProduct({{9, 25, 100, 400}});
    benchmark->Iterations(20)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}
BENCHMARK_CAPTURE(BM_DrawLargePicture, moving, kMoving)->Apply(AtSomeZooms);
BENCHMARK_CAPTURE(BM_DrawLargePicture, coming_to_rest, kComingToRest)->Apply(AtSomeZooms);
BENCHMARK_CAPTURE(BM_DrawLargePicture, repainted, kRepainted)->Apply(AtSomeZooms);
// Takes just the zooms below 100, since it is the measure for a reduction.
BENCHMARK_CAPTURE(BM_DrawLargePicture, scaled_by_qt, kScaledByQt)
    ->ArgName("zoom")
    ->ArgsProduct({{9, 25}})
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime();

/// Fifty frames of 640 by 480 pixels and 40 ms: two seconds, if they keep their time.
void BM_Play(benchmark::State& state, const char* name) {
    constexpr unsigned kFrames = 50, kHundredths = 4;
    const Libraries libraries;
    CFrameBitmap frames;
    for (unsigned i = 0; i < kFrames; ++i) {
        frames.AddTailFrame(MakePicture(640, 480));
        // Rolled by its own index, 0 to 49, so that the frames differ from one another.
        frames.back()->GetLayer(0)->Roll(int(i), 0);
        frames.back()->GetCustomData().SetUInt(ATTRIBUTE_ANIMATION_DELAY, kHundredths);
    }
    const QTemporaryDir folder;
    const CFileNameSpec file(FromQString(folder.filePath(name)), 0);
    C2DIo io(file, FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    io.GetCustomData().SetUInt(OPTION_WIDTH, 640);
    io.GetCustomData().SetUInt(OPTION_HEIGHT, 480);
    C2DFrameViewer viewer;
    // The order matters: the file has to be complete before the viewer opens it, and the first
    // step that fails skips the rest.
    if (io.PrepareSaving(frames, kFrames) != IO_BITMAP_READY || !io.Save(frames, 0) || !viewer.Create() ||
        viewer.OpenFile(file, 0) == viewer.kNoFile)
        return state.SkipWithError("the file is not shown");
    viewer.show();
    QCoreApplication::processEvents();
    viewer.OpenVideo(viewer.GetCurrentBitmap());

    // `shown` is the last frame seen. The inner loop goes on while the number stays or grows; a
    // step from 49 back to 0 ends it for an animation, and the end of playing ends it for a movie.
    for (auto _ : state) // a movie ends, an animation starts again
        for (unsigned shown = 0; viewer.IsPlayingVideo() && viewer.GetCurrentFrame() >= shown;) {
            shown = viewer.GetCurrentFrame();
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
}
// One iteration, because playing is started ahead of the timed loop and is not started again
// inside it.
BENCHMARK_CAPTURE(BM_Play, animation, "loop.gif")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_Play, movie, "movie.avi")->Iterations(1)->Unit(benchmark::kMillisecond);

}
