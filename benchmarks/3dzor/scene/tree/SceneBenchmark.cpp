/*
 * Times the building, walking, copying, baking, storing and loading of scene trees with many small
 * nodes. `MakeScene` builds the tree, and `Run` lends one tree to all passes, so operations that
 * would change it work on a copy. Items are nodes.
 */
#include "3dzor/scene/tree/Primitives.h"
#include "3dzor/scene/tree/Scene.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

namespace {

/// Groups of ten cubes; every tenth cube is one that the others of its group show too.
CRef<C3DScene> MakeScene(int64_t nodes) {
    CRef<C3DScene> scene(new C3DScene);
    C3DSceneNode* group = nullptr;
    for (int64_t i = 0; i < nodes; i++) {
        // Nodes 0, 11, 22 and so on are groups, and the ten after each are its children. As node 0
        // is a group, `group` is set before the first cube needs it. 10000 nodes make 910 groups
        // and 9090 cubes; the last group stays empty.
        const bool isGroup = i % 11 == 0;
        C3DSceneNode* node = isGroup ? new C3DSceneNode : CreateCube({}, 1, 1, 1, false, 0, 0);
        if (isGroup) node->SetObject(C3DBaseObject::Create(OBJECT_GROUP));
        scene->AddNode(isGroup ? nullptr : group, node);
        // Every node gets a translation key, so copying, baking and storing have a key to handle
        // on each.
        static_cast<C3DVectorKey*>(node->CreateKey(0, kTranslationKey))->SetVector({1.0f, 0.0f, 0.0f});
        if (isGroup) group = node;
    }
    return scene;
}

void BM_MakeScene(benchmark::State& state) {
    for (auto _ : state) {
        const size_t before = mallinfo2().uordblks;
        const CRef<C3DScene> scene = MakeScene(state.range(0));
        // Read while the scene still exists. Its release at the end of the pass is part of the
        // time.
        state.counters["bytes/node"] = double(mallinfo2().uordblks - before) / double(state.range(0));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

template <class Operation> void Run(benchmark::State& state, Operation operation) {
    const CRef<C3DScene> scene = MakeScene(state.range(0));
    for (auto _ : state) operation(*scene);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void BM_Walk(benchmark::State& state) {
    Run(state, [](C3DScene& scene) { benchmark::DoNotOptimize(scene.GetNodeNbr()); });
}
void BM_Copy(benchmark::State& state) {
    // The temporary reference frees the copy at once, so this times copy and release together.
    Run(state, [](C3DScene& scene) { CRef(scene.Copy()); });
}
void BM_CopyAndBake(benchmark::State& state) {
    // Bakes a copy, as the next pass needs the scene with its local coordinates.
    Run(state, [](C3DScene& scene) { CRef(scene.Copy())->ConvertToGlobalCoordinates(); });
}
void BM_Store(benchmark::State& state) {
    Run(state, [](C3DScene& scene) {
        CMemFile file;
        CArchiveEx archive(&file, CArchive::store);
        scene.Serialize(archive);
        // Flushes the archive, so that all writing falls within the pass.
        archive.Close();
    });
}
void BM_Load(benchmark::State& state) {
    CMemFile file;
    CArchiveEx archive(&file, CArchive::store);
    // Stored once before the loop; the passes only read.
    MakeScene(state.range(0))->Serialize(archive);
    archive.Close();
    for (auto _ : state) {
        file.SeekToBegin();
        CArchiveEx loading(&file, CArchive::load);
        // Loads into a new scene each time, so nothing from the pass before is left in it.
        CRef(new C3DScene)->Serialize(loading);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

}

// Two sizes, ten times apart, show whether the cost of a node grows with the scene.
BENCHMARK(BM_MakeScene)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Walk)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Copy)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CopyAndBake)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Store)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Load)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
