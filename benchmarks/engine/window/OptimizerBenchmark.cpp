/*
 * Times the optimizer with a mesh of a million triangles and with scenes of up to ten thousand
 * objects. A common function builds the scenes. The change of level and the stopping work on the
 * level classes directly, without a window. Dragging, opening and scrolling use a real window,
 * which they operate through its controls; where they need a result, they process events until the
 * control or the picture is ready.
 */
#include "benchmarks/3dzor/mesh/TestMeshes.h"
#include "engine/window/OmbrevaxUi.h"
#include "engine/window/optimizer/LevelPanel.h"
#include "engine/window/optimizer/ModelView.h"
#include "engine/window/optimizer/PartsTree.h"
#include "platform/ui/Controls.h"

#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <QSlider>
#include <QTabWidget>
#include <benchmark/benchmark.h>

namespace {

constexpr int kMillion = 1000000;

/// Textured surfaces side by side, with so many triangles each.
CRef<C3DScene> MakeScene(int objects, int triangles, bool hasNormals) {
    CRef<C3DScene> scene(new C3DScene);
    C3DMaterial* const material = scene->CreateNewMaterial();
    for (int i = 0; i < objects; ++i) {
        CRef<C3DFaceList> faces;
        CRef<C3DPointList> points;
        MakeSurface(triangles, faces, points);
        std::ranges::fill(faces->GetMaterials(), material->GetMaterialID());
        // Gives a channel one value for each point, computed from that point by `make`, and the
        // same corners as the mesh. The channel can therefore be indexed with the numbers of the
        // points.
        const auto addValues = [&](CChannel* channel, auto& values, auto make) {
            values.SetSize(points->GetSize());
            std::ranges::transform(points->GetPoints(), values.GetPoints().begin(), make);
            int* corner = channel->GetFaceList()->SetTriangles(size_t(faces->GetSize())).data();
            for (size_t face = 0; face < size_t(faces->GetSize()); ++face)
                for (const int point : std::as_const(*faces).GetCorners(face)) *corner++ = point;
        };
        auto* const texture = new CUVWChannel;
        addValues(texture, *texture->GetUVWPointList(),
                  [](const auto& p) { return CUVWPoint(p.x / 700, p.y / 700, 0); });
        // The objects share one material, so the map is added once, with the first texture
        // channel.
        if (i == 0) material->AddMaterialMap(L"picture.png", texture->GetChannelID(), MAP_DIFFUSE, PROJECTION_UV);
        // Places the objects in rows of 100, 8 units apart: object 205 moves by 40 in x and 16 in
        // y. This comes after the texture coordinates are computed, so the shift does not enter
        // them.
        for (auto& point : points->GetPoints()) point = {point.x + i % 100 * 8, point.y + i / 100 * 8, point.z};
        // The object gets references detached from copies. The local ones have to stay valid,
        // because `addValues` reads the points and faces again for the normals.
        auto* const object = new C3DExtObject(CRef(points).Detach(), CRef(faces).Detach(), nullptr);
        object->AddChannel(texture);
        if (hasNormals) {
            auto* const normals = new CSpecNormalChannel;
            addValues(normals, *static_cast<C3DPointList*>(normals->GetPointList()),
                      [](const auto&) { return C3DTPoint<float>(0, 0, 1); });
            object->AddChannel(normals);
        }
        auto* const node = new C3DSceneNode;
        node->SetObject(object);
        scene->AddNode(nullptr, node);
    }
    return scene;
}

// Holds an optimizer window open for as long as the object lives. The two Get functions
// dereference what they find, so the part or control asked for has to exist in the window.
struct CWindow {
    explicit CWindow(CRef<C3DScene> scene) : info(InitOptimizer(scene.Detach(), {}, nullptr, 0)) {
        info->window->show();
        QApplication::processEvents();
    }
    ~CWindow() { StopOptimizer(info); }
    template <class Part> Part& Get() const { return *info->window->findChild<Part*>(); }
    template <class Control> Control& Get(unsigned id) const { return *FindControl<Control>(&Get<CLevelPanel>(), id); }
    // Visibility is tested again after each round of events; in between the thread sleeps until an
    // event arrives.
    void WaitFor(unsigned shown) const {
        while (!Get<QWidget>(shown).isVisible()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    // Waits in the same way until the model view has caught up with the latest change.
    void WaitForPicture() const {
        while (!Get<CModelView>().IsUpToDate()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    _OmbrevaxInfo* info;
};

/// From one share to another and back, until the mesh is ready to be drawn. Arguments: the shares in percent, whether
/// the file has normals, and the number of objects that share the million triangles.
void BM_ChangeLevel(benchmark::State& state) {
    // The million is divided among the objects: 10000 of them get 100 triangles each.
    CModelLevels levels(MakeScene(int(state.range(3)), kMillion / int(state.range(3)), state.range(2)));
    levels.Compute({});
    CDrawSceneMaker maker;
    int step = 0;
    const auto change = [&] { maker.Make(levels.ShowLevel({double(state.range(step++ % 2)) / 100}), true); };
    // Three untimed changes visit the first share, the second and the first again, so the timed
    // loop starts with a move to the second.
    for (int i = 0; i < 3; ++i) change();
    for (auto _ : state) change();
}

/// The window answers a stop at once; this is the longest time for which the computation goes on unseen.
void BM_StopComputing(benchmark::State& state) {
    struct CLooks {
        QElapsedTimer timer;
        qint64 longest = 0;
        // Measures the time since the previous look and starts the next span in the same call.
        void Add() { longest = std::max(longest, timer.restart()); }
    } looks;
    CModelLevels levels(MakeScene(1, kMillion, true));
    // The callback counts as a look at the stop request only when its message carries
    // PROGRESS_CANCEL.
    levels.GetOptimizer().SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo&, void* looks) {
            if (message & PROGRESS_CANCEL) static_cast<CLooks*>(looks)->Add();
            return false;
        },
        &looks);
    for (auto _ : state) {
        looks.timer.start();
        levels.Compute({});
        // The span from the last callback to the end of the computation counts too.
        looks.Add();
        // The timer gives milliseconds, while the benchmark expects seconds.
        state.SetIterationTime(double(looks.longest) / 1000);
    }
}

/// A hundred moves of the slider, one for each turn of the event loop, until the last one is on screen.
void BM_DragSlider(benchmark::State& state) {
    const CWindow window(MakeScene(1, kMillion, true));
    window.Get<QAbstractButton>(CLevelPanel::kCompute).click();
    window.WaitFor(CLevelPanel::kSlider);
    window.WaitForPicture();
    for (auto _ : state) {
        // Visits 900, 895 and so on down to 405, which makes a hundred positions.
        for (int position = 900; position > 400; position -= 5) {
            window.Get<QSlider>(CLevelPanel::kSlider).setValue(position);
            QApplication::processEvents();
        }
        window.WaitForPicture();
    }
}

void BM_OpenManyObjects(benchmark::State& state) {
    const CRef<C3DScene> scene = MakeScene(10000, 50, true);
    // The window is a temporary, so closing it is timed along with opening it. The copied
    // reference leaves `scene` usable for the next iteration.
    for (auto _ : state) CWindow(CRef(scene));
}

void BM_ScrollManyObjects(benchmark::State& state) {
    const CWindow window(MakeScene(10000, 50, true));
    window.Get<QTabWidget>().setCurrentIndex(1);
    window.WaitForPicture();
    CPartsTree& tree = window.Get<CPartsTree>();
    for (auto _ : state) {
        // Jumps far enough that new rows come into view, and wraps below 9000: 8973 is followed by
        // 970.
        tree.verticalScrollBar()->setValue((tree.verticalScrollBar()->value() + 997) % 9000);
        // repaint() draws at once, whereas update() would leave the drawing to the event loop,
        // outside this iteration.
        tree.viewport()->repaint();
    }
}

}

// The product gives four cases with a single object: 99 to 98 percent and 99 to 0 percent, each
// with and without normals. The line after it adds one case with 10000 objects.
BENCHMARK(BM_ChangeLevel)
    ->ArgsProduct({{99}, {98, 0}, {1, 0}, {1}})
    ->Args({99, 98, 1, 10000})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(10);
// One iteration, as `longest` is not reset between iterations.
BENCHMARK(BM_StopComputing)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
BENCHMARK(BM_DragSlider)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
BENCHMARK(BM_OpenManyObjects)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BM_ScrollManyObjects)->Unit(benchmark::kMillisecond)->UseRealTime();
