/*
 * Times the face graphs, the cleaning, the search for near points and the storing of large meshes,
 * and for some of them reports memory too. Each benchmark builds its `CMesh` before the timed
 * loop; the destructor reports the faces processed. Memory is the difference between two readings
 * of the heap. What a pass builds it also takes down, so the next one starts from the same state.
 */
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/CoordMap.h"
#include "benchmarks/3dzor/mesh/TestMeshes.h"
#include "zortools/foundation/containers/ArchiveEx.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <memory>
#include <random>

// Items are faces. `bytes/face` is what stays allocated for the result.

namespace {

size_t GetAllocatedBytes() {
    const struct mallinfo2 info = mallinfo2();
    // glibc counts blocks that it maps directly apart from the others. Large arrays are often such
    // blocks, so both numbers are needed.
    return info.uordblks + info.hblkhd;
}

class CMesh {
public:
    explicit CMesh(benchmark::State& state) : m_state(state) {
        // Read around the building of the surface alone; the geometry info is filled afterwards
        // and does not count.
        const size_t before = GetAllocatedBytes();
        MakeSurface(state.range(0), faces, points);
        meshBytes = GetAllocatedBytes() - before;
        info.SetFaceList(faces.Get(), nullptr, 0);
        info.SetPointList(points.Get(), nullptr, 0);
    }
    ~CMesh() { m_state.SetItemsProcessed(m_state.iterations() * faces->GetSize()); }
    void SetBytes(size_t bytes) { m_state.counters["bytes/face"] = double(bytes) / faces->GetSize(); }

    CRef<C3DFaceList> faces;
    CRef<C3DPointList> points;
    // Declared after the lists it refers to, so it is destroyed before them.
    CGeomInfo info;
    size_t meshBytes;

private:
    benchmark::State& m_state;
};

void PointToFaceGraph(benchmark::State& state) {
    CMesh mesh(state);
    size_t bytes = 0;
    for (auto _ : state) {
        const size_t before = GetAllocatedBytes();
        mesh.faces->InitPointToFaceGraph(&mesh.info);
        // Read before the graph is deleted, or the difference would miss it. The value of the last
        // pass is the one reported.
        bytes = GetAllocatedBytes() - before;
        // Without this the next pass would find a graph that is already there. The deletion is
        // part of the time.
        mesh.faces->DeletePointToFaceGraph();
    }
    mesh.SetBytes(bytes);
}

void EdgeToFaceGraph(benchmark::State& state) {
    CMesh mesh(state);
    size_t bytes = 0;
    for (auto _ : state) {
        const size_t before = GetAllocatedBytes();
        mesh.faces->InitEdgeToFaceGraph(&mesh.info);
        bytes = GetAllocatedBytes() - before;
        // Deleted within the pass, as with the point graph, and so timed as well.
        mesh.faces->DeleteEdgeToFaceGraph();
    }
    mesh.SetBytes(bytes);
}

/// One face in ten is invalid, and so are the points that only such faces use.
void Clean(benchmark::State& state) {
    CMesh mesh(state);
    mesh.SetBytes(mesh.meshBytes); // points, corners, flags and materials
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass cleans fresh copies, since the cleaning changes the lists; the copying is not
        // timed.
        C3DFaceList* faces = C3DFaceList::Create();
        C3DPointList* points = C3DPointList::Create();
        *faces = *mesh.faces;
        *points = *mesh.points;
        // Marks runs of eight faces: 0 to 7, 80 to 87, 160 to 167 and so on.
        for (int i = 0; i < faces->GetSize(); i++)
            if (i / 8 % 10 == 0) faces->SetFaceFlag(unsigned(i), FACE_INVALID, true);
        CGeomInfo info;
        // `OWN_SOURCE` hands both lists over to `info`, which is why nothing here frees them.
        info.SetFaceList(faces, nullptr, CGeomInfo::OWN_SOURCE);
        info.SetPointList(points, nullptr, CGeomInfo::OWN_SOURCE);
        state.ResumeTiming();
        benchmark::DoNotOptimize(faces->Clean(&info));
    }
}

/// What the reduction does to the graph for each contracted edge; items are edges.
void ContractGraph(benchmark::State& state) {
    CMesh mesh(state);
    int64_t edges = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // The loop below takes the graph apart, so every pass needs a new one, built outside the
        // time.
        mesh.faces->InitPointToFaceGraph(&mesh.info);
        CFaceGraphHelper helper;
        std::vector<int> shared;
        std::vector<bool> gone(size_t(mesh.points->GetSize()));
        state.ResumeTiming();
        // Takes the pairs 0-1, 2-3 and so on. No point is in two pairs, so one that was merged
        // away is not met again; a last odd point is left out.
        for (int point = 0; point + 1 < mesh.points->GetSize(); point += 2) {
            int count;
            const int* faces = mesh.faces->GetFacesConnectedToPoints(helper, point, point + 1, CONNECTION_BOTH, count);
            // Only an inner edge has two faces. With 71 points a row, 0-1 lies on the border and
            // has one, 70-71 joins the end of a row to the start of the next and has none, while
            // 72-73 has two.
            if (count != 2) continue;
            // Both faces vanish with the edge, so they leave the graph before the two points are
            // merged.
            for (int i = 0; i < 2; i++) mesh.faces->GraphRemoveFaceReference(&mesh.info, faces[i], false);
            benchmark::DoNotOptimize(mesh.faces->GraphMergePointConnectivity(point, point + 1));
            edges++;
        }
        state.PauseTiming();
        mesh.faces->DeletePointToFaceGraph();
        state.ResumeTiming();
    }
    // The edges of all passes, divided by the measured time.
    state.counters["edges/s"] = benchmark::Counter(double(edges), benchmark::Counter::kIsRate);
}

void ProximityGrid(benchmark::State& state) {
    CMesh mesh(state);
    for (auto _ : state) {
        // The map belongs to the caller, so its release is timed too. Points of the surface are at
        // least 1 apart in x or y.
        const std::unique_ptr<CIntCoordMap> map(mesh.points->InitIntCoordMap(0.5, true));
        benchmark::DoNotOptimize(mesh.points->Get3DProximityPoints(*map));
    }
}

void StoreAndLoad(benchmark::State& state) {
    CMesh mesh(state);
    for (auto _ : state) {
        CMemFile file;
        CArchiveEx out(&file, CArchive::store);
        mesh.faces->Serialize(out);
        mesh.points->Serialize(out);
        // Writes out what the archive still buffers; without it the file could end too early for
        // the reading below.
        out.Close();
        file.SeekToBegin();
        CArchiveEx in(&file, CArchive::load);
        // Loads into the lists just stored, so the next pass stores what this one read.
        mesh.faces->Serialize(in);
        mesh.points->Serialize(in);
    }
}

}

// One macro gives all of them the same four sizes, from 10000 to 10000000 triangles, and wall
// clock time.
#define MESH_BENCHMARK(Function) BENCHMARK(Function)->RangeMultiplier(10)->Range(10000, 10000000)->UseRealTime()
MESH_BENCHMARK(PointToFaceGraph);
MESH_BENCHMARK(EdgeToFaceGraph);
MESH_BENCHMARK(Clean);
MESH_BENCHMARK(ContractGraph);
MESH_BENCHMARK(ProximityGrid);
MESH_BENCHMARK(StoreAndLoad);
