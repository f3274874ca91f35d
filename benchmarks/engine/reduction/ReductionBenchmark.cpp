/*
 * Times the reduction of a triangle mesh to the ratio 0.1, with and without the flag that keeps
 * texture coordinates, and the moves between the levels of a mesh already reduced. The input is a
 * square grid bent into waves, with a texture channel indexed like its points. Both reductions
 * share one routine and differ in the mode alone; the replay computes its levels once, before the
 * timed loop.
 */
#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/ExtObject.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

/// A wavy sheet of 2 * cells * cells triangles with texture coordinates.
CRef<C3DExtObject> MakeSheet(int cells) {
    auto* points = new C3DPointList;
    points->SetSize((cells + 1) * (cells + 1));
    auto* texture = new CUVWChannel;
    texture->GetUVWPointList()->SetSize(points->GetSize());
    for (int i = 0; i < points->GetSize(); ++i) {
        // The points lie row by row: with 100 cells a row has 101 points, so point 205 is column 3
        // of row 2, at x = 0.03 and y = 0.02.
        const double x = double(i % (cells + 1)) / cells, y = double(i / (cells + 1)) / cells;
        points->GetPoints()[size_t(i)] = {x, y,
                                          0.1 * std::sin(20 * x) * std::cos(15 * y) + 0.001 * std::sin(400 * x * y)};
        texture->GetUVWPointList()->GetPoints()[size_t(i)] = {float(x), float(y), 0};
    }
    auto* faces = new C3DFaceList;
    // Points and texture coordinates are numbered alike, so both lists get the same corners.
    for (CFaceList* list : {static_cast<CFaceList*>(faces), texture->GetFaceList()}) {
        int* corner = list->SetTriangles(size_t(2 * cells * cells)).data();
        for (int j = 0; j < cells; ++j)
            for (int i = 0; i < cells; ++i) {
                // `a` and `c` are opposite corners of the cell. With 100 cells the first one has a
                // = 0 and c = 102, which gives the triangles 0, 1, 102 and 0, 102, 101, both
                // turning the same way.
                const int a = j * (cells + 1) + i, c = a + cells + 2;
                for (const int p : {a, a + 1, c, a, c, c - 1}) *corner++ = p;
            }
    }
    CRef<C3DExtObject> sheet(new C3DExtObject(points, faces, nullptr));
    sheet->AddChannel(texture);
    return sheet;
}

constexpr int kMode = OPTIMIZE_PROTECT_BORDERS | OPTIMIZE_COMPACT_FACES | OPTIMIZE_PREVENT_FLIP;

void Reduce(benchmark::State& state, int mode) {
    const CRef<C3DExtObject> sheet = MakeSheet(int(state.range(0)));
    sheet->SetOptimizeMode(mode);
    // Counted before the first reduction, so the rate refers to the triangles of the input.
    const int faces = sheet->GetFaceNbr();
    for (auto _ : state) {
        bool cancelled;
        sheet->Optimize(0.1, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        // Lets the next iteration compute the reduction anew; its own cost is within the time.
        sheet->InvalidateOptimization();
    }
    state.SetItemsProcessed(state.iterations() * faces);
}
void BM_Reduce(benchmark::State& state) { Reduce(state, kMode); }
void BM_ReduceTextured(benchmark::State& state) { Reduce(state, kMode | OPTIMIZE_KEEP_UV); }

/// From the finest level to the coarsest and back.
void BM_ReplayLevels(benchmark::State& state) {
    const CRef<C3DExtObject> sheet = MakeSheet(int(state.range(0)));
    sheet->SetOptimizeMode(kMode | OPTIMIZE_KEEP_UV);
    bool cancelled;
    sheet->Optimize(0, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    const CRef<CMultiresolutionObject> levels(sheet->GetMultiresolutionObject(cancelled));
    for (auto _ : state)
        for (const double ratio : {0.0, 1.0}) levels->SetObjectRatio(ratio, 0, SIZE_FACES | SIZE_BY_RATIO);
    // An iteration crosses the range of removable faces twice, down and up.
    state.SetItemsProcessed(state.iterations() * 2 * levels->GetRemovableFaceNbr());
}

}

// The argument is the number of cells along a side: 100 gives 20,000 triangles and 700 gives
// 980,000.
BENCHMARK(BM_Reduce)->Arg(100)->Arg(700)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BM_ReduceTextured)->Arg(100)->Arg(700)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BM_ReplayLevels)->Arg(100)->Arg(700)->Unit(benchmark::kMillisecond)->UseRealTime();
