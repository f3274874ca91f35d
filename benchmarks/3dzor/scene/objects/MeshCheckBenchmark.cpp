/*
 * Times the checks and repairs of a mesh, and the preparation of a scene for export, on a flat
 * grid that needs no repair. So the figures show what it costs to look through a sound mesh. `Run`
 * builds the grid once and gives the same object to the operation in every pass.
 */
#include "3dzor/scene/objects/MeshCheck.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

/// About as many triangles as asked for, in a square grid.
CRef<C3DObject> MakeGrid(int64_t triangles) {
    // 10000 triangles become 70 fields a side, so 9800 triangles; small numbers still give one
    // field.
    const int size = std::max(1, int(std::sqrt(double(triangles) / 2)));
    auto* points = new C3DPointList;
    points->SetSize((size + 1) * (size + 1));
    // The remainder is the column and the quotient the row: with 70 fields a side, point 72 lies
    // at (1, 1).
    for (int i = 0; i < points->GetSize(); i++) points->GetPoints()[i] = {i % (size + 1), i / (size + 1), 0};
    auto* faces = new C3DFaceList;
    int* corner = faces->SetTriangles(size_t(size) * size * 2).data();
    for (int y = 0; y < size; y++)
        for (int x = 0; x < size; x++) {
            const int first = y * (size + 1) + x, above = first + size + 1;
            // Both triangles go round the same way and share the diagonal, so no face is doubled
            // and none is without area.
            for (const int point : {first, first + 1, above + 1, first, above + 1, above}) *corner++ = point;
        }
    return CRef(new C3DObject(points, faces, nullptr));
}

template <class Operation> void Run(benchmark::State& state, const Operation& operation) {
    const CRef<C3DObject> grid = MakeGrid(state.range(0));
    for (auto _ : state) operation(*grid);
    // Counts the faces the grid really has, not the number asked for.
    state.SetItemsProcessed(state.iterations() * grid->GetFaceNbr());
}

void BM_RepairMesh(benchmark::State& state) {
    Run(state, [](C3DObject& grid) { benchmark::DoNotOptimize(RepairMesh(grid).faces); });
}
void BM_RemoveDoubledFaces(benchmark::State& state) {
    Run(state, [](C3DObject& grid) { benchmark::DoNotOptimize(RemoveDoubledFaces(grid)); });
}
void BM_NeedsCleaning(benchmark::State& state) {
    Run(state, [](C3DObject& grid) { benchmark::DoNotOptimize(NeedsCleaning(grid)); });
}

/// What most writers ask for, on a scene that is already so.
void BM_InitExport(benchmark::State& state) {
    const CRef<C3DScene> scene(C3DScene::Create());
    auto* node = new C3DSceneNode;
    // `Detach` gives up the reference without releasing the object, which passes it on to the
    // node.
    node->SetObject(MakeGrid(state.range(0)).Detach());
    scene->AddNode(nullptr, node);
    for (auto _ : state) {
        // The options are made anew for each pass, while the scene stays the same.
        CSceneExportOptions options(EXPORT_TRIANGULATE | EXPORT_CONCATENATE | EXPORT_GLOBAL_COORDINATES);
        benchmark::DoNotOptimize(scene->InitExport(options));
    }
    state.SetItemsProcessed(state.iterations() * scene->GetFaceNbr());
}

}

// Wall clock time also covers work that an operation may give to other threads.
BENCHMARK(BM_RepairMesh)->RangeMultiplier(10)->Range(10'000, 10'000'000)->UseRealTime();
BENCHMARK(BM_RemoveDoubledFaces)->RangeMultiplier(10)->Range(10'000, 10'000'000)->UseRealTime();
BENCHMARK(BM_NeedsCleaning)->RangeMultiplier(10)->Range(10'000, 10'000'000)->UseRealTime();
BENCHMARK(BM_InitExport)->RangeMultiplier(10)->Range(10'000, 10'000'000)->UseRealTime();
