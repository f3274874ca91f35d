/*
 * Measures how long a list of 2000 JPEG files takes to load its thumbnails and how soon those in
 * view appear. An iteration builds a new list, hands it the files and runs a local event loop. A 5
 * ms timer in that loop watches the list, notes the times and quits once nothing is pending.
 */
#include "bitmapzor/commands/docframe/ImagesCtrl.h"

#include "bitmapzor/image/BitmapZor.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

constexpr int kFiles = 2000;

void BM_ThumbnailsOfJpegs(benchmark::State& state) {
    InitBitmapZor();
    QImage photo(640, 480, QImage::Format_RGB32);
    for (int y = 0; y < photo.height(); ++y)
        for (int x = 0; x < photo.width(); ++x) photo.setPixel(x, y, qRgb(x / 3, y / 2, x * y % 97));
    const QTemporaryDir folder;
    photo.save(folder.filePath("photo.jpg"));
    CArray<CFileNameSpec> files;
    for (int i = 0; i < kFiles; ++i) {
        const QString path = folder.filePath(QString("%1.jpg").arg(i));
        QFile::copy(folder.filePath("photo.jpg"), path);
        files.Add({FromQString(path), 0});
    }

    for (auto _ : state) {
        CImagesCtrl list;
        list.SetFlags(IMAGES_ITEM_PER_FILE);
        list.resize(900, 900); // shows 25
        list.show();
        QElapsedTimer clock, sinceTick;
        qint64 visible = 0, stall = 0;
        QEventLoop loop;
        QTimer tick;
        QObject::connect(&tick, &QTimer::timeout, [&] {
            // The tick runs in the same event loop as the list, so a gap far above 5 ms means that
            // something held the loop up.
            stall = std::max(stall, sinceTick.restart());
            // Index 24 is the last of the 25 in view; 0 stands for "not seen yet".
            if (!visible && list.GetThumbnail(24)) visible = clock.elapsed();
            if (!list.HasPendingThumbnails()) loop.quit();
        });
        clock.start();
        // Has to run before the first tick, as restart() needs a started timer.
        sinceTick.start();
        tick.start(5);
        list.SetFileList(&files, {150, 150});
        loop.exec();
        if (!list.GetThumbnail(kFiles - 1)) state.SkipWithError("the files were not read");
        state.counters["visible_ms"] = double(visible);
        state.counters["longest_stall_ms"] = double(stall);
    }
    state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(BM_ThumbnailsOfJpegs)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

}
