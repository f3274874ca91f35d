/*
 * Times the work on normals, texture seams, welding, triangulation and the merging of coplanar
 * faces. Most benchmarks build a `CMesh` before the timed loop and wrap its lists in a
 * `CGeomInfo`, through which the measured call finds them. The mesh reports the number of
 * processed faces when it is destroyed, after the loop.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <benchmark/benchmark.h>
#include <cmath>

// Items are source faces.

namespace {

/// A folded surface of quads or triangles with one texture channel. Flat tiles of 8 x 8 fields meet at the folds.
class CMesh {
public:
    CMesh(benchmark::State& state, bool triangles) : m_state(state) {
        // For 10000 this gives 70 fields a side and 9800 triangles, or 100 a side and 10000 quads.
        const int side = std::max(1, int(std::sqrt(double(state.range(0)) / (triangles ? 2 : 1))));
        const int points = (side + 1) * (side + 1);
        m_points->SetSize(points);
        // There is one texture point for each mesh point, under the same index. The texture faces
        // later take over the corners of the mesh, so faces that share an edge share its texture
        // points too.
        auto* uv = new CUVWChannel;
        uv->GetUVWPointList()->SetSize(points);
        // A zigzag from 8 at x = 0 down to 0 at 8 and up to 8 again at 16. Between two folds the
        // slope is constant, which makes the tiles flat.
        const auto fold = [](int x) { return std::abs(x % 16 - 8); };
        for (int i = 0; i < points; i++) {
            const int x = i % (side + 1), y = i / (side + 1);
            m_points->GetPoints()[i] = {x, y, 0.25 * fold(x) + 0.5 * fold(y)};
            uv->GetUVWPointList()->GetPoints()[i] = {float(x), float(y), 0};
        }
        // The counts come first, as they make the room that `GetCorners` hands out below.
        m_faces->SetCornerCounts(std::vector<uint32_t>(size_t(side) * side * (triangles ? 2 : 1), triangles ? 3 : 4));
        for (int i = 0; i < side * side; i++) {
            // With 100 fields a side, field 101 is the second of the second row and has the
            // corners 102, 103, 204 and 203.
            const int a = i / side * (side + 1) + i % side, b = a + 1, c = b + side + 1, d = c - 1;
            if (triangles) {
                std::ranges::copy(std::initializer_list<int>{a, b, c}, m_faces->GetCorners(2 * i).begin());
                std::ranges::copy(std::initializer_list<int>{a, c, d}, m_faces->GetCorners(2 * i + 1).begin());
            } else {
                std::ranges::copy(std::initializer_list<int>{a, b, c, d}, m_faces->GetCorners(i).begin());
            }
        }
        *uv->GetFaceList() = *m_faces;
        m_channels->AddChannel(uv);
    }
    // Uses the real number of faces, which can be below the one asked for.
    ~CMesh() { m_state.SetItemsProcessed(m_state.iterations() * m_faces->GetSize()); }

    CRef<C3DFaceList> m_faces{new C3DFaceList};
    CRef<C3DPointList> m_points{new C3DPointList};
    CRef<CDependentChannels> m_channels{new CDependentChannels};

private:
    benchmark::State& m_state;
};

CRef<C3DPointList> Copy(const C3DPointList& points) {
    CRef copy(new C3DPointList);
    *copy = points;
    return copy;
}

void FaceNormals(benchmark::State& state) {
    const CMesh mesh(state, true);
    const CGeomInfo geom(mesh.m_faces.Get(), mesh.m_points.Get());
    const CRef channel(new CFaceNormalChannel);
    for (auto _ : state) {
        // Raised again in every pass, so that each one asks for new normals and not only the
        // first.
        channel->SetFlag(CHANNEL_TO_RECOMPUTE, true);
        channel->InitNormals(&geom);
    }
}

void PointNormals(benchmark::State& state) {
    const CMesh mesh(state, true);
    const CGeomInfo geom(mesh.m_faces.Get(), mesh.m_points.Get());
    const CRef channel(new CPointNormalChannel);
    for (auto _ : state) {
        // Raised in every pass for the same reason as with the face normals.
        channel->SetFlag(CHANNEL_TO_RECOMPUTE, true);
        channel->InitNormals(&geom, 0.5f);
    }
}

void Seams(benchmark::State& state) {
    const CMesh mesh(state, true);
    const CGeomInfo geom(mesh.m_faces.Get(), mesh.m_points.Get());
    // The cast holds because the constructor of `CMesh` adds a single channel, a `CUVWChannel`.
    for (auto _ : state) static_cast<CUVWChannel*>(mesh.m_channels->GetAt(0))->InitShareUVFlag(&geom, 0, true);
}

void Weld(benchmark::State& state) {
    const CMesh mesh(state, true);
    const CGeomInfo geom(mesh.m_faces.Get(), mesh.m_points.Get());
    // Each texture point has a place of its own, (x, y, 0), so this measures a weld that meets no
    // equal points.
    for (auto _ : state) mesh.m_channels->Weld(&geom, 0, CHANNEL_UVW);
}

void TriangulateQuadrangles(benchmark::State& state) {
    const CMesh mesh(state, false);
    for (auto _ : state) {
        // Made anew for each pass, so its cost is part of the time.
        CGeomInfo geom(mesh.m_faces.Get(), mesh.m_points.Get());
        geom.SetChannels(mesh.m_channels.Get(), nullptr, 0);
        benchmark::DoNotOptimize(mesh.m_faces->Triangulate(&geom, CHANNEL_UVW, _FACE_PROPERTIES(0), true));
    }
}

/// One polygon with as many corners as there are items.
void TriangulatePolygon(benchmark::State& state) {
    const int count = int(state.range(0));
    const CRef points(new C3DPointList);
    const CRef faces(new C3DFaceList);
    points->SetSize(count);
    faces->SetCornerCounts(std::vector<uint32_t>{uint32_t(count)});
    for (int i = 0; i < count; i++) {
        // The radius climbs from 1000 to 1180 in steps of 30 and drops back after seven corners.
        // The corner after each drop points inward, so the polygon is concave; as the angle only
        // grows, its outline does not cross itself.
        const double angle = 2 * M_PI * i / count, radius = 1000 + i % 7 * 30;
        points->GetPoints()[i] = {radius * std::cos(angle), radius * std::sin(angle), 0};
        faces->GetCorners(0)[i] = i;
    }
    for (auto _ : state) {
        CGeomInfo geom(faces.Get(), points.Get());
        benchmark::DoNotOptimize(faces->Triangulate(&geom, 0, _FACE_PROPERTIES(0), true));
    }
    // No `CMesh` is used here, so the items are set by hand, and they are corners.
    state.SetItemsProcessed(state.iterations() * count);
}

// Each full tile offers 8 x 8 x 2 = 128 coplanar triangles to merge.
void MergeCoplanarFaces(benchmark::State& state) {
    const CMesh mesh(state, true);
    for (auto _ : state) {
        // The pass uses up its copy of the points and fills new lists, so these are prepared while
        // the clock stands still.
        state.PauseTiming();
        const CRef points = Copy(*mesh.m_points); // loses those inside the patches
        const CRef result(new C3DFaceList);
        const CRef channels(new CDependentChannels);
        channels->CopyChannels(*mesh.m_channels, CHANNEL_UVW,
                               CDependentChannels::COPY_ID | CDependentChannels::COPY_NO_LISTS);
        CGeomInfo geom(mesh.m_faces.Get(), points.Get());
        // The merged faces go to a list of their own, apart from the source that the next pass
        // starts from.
        geom.SetFaceList(mesh.m_faces.Get(), result.Get(), 0);
        geom.SetChannels(mesh.m_channels.Get(), channels.Get(), 0);
        // Drops face normals that the last pass may have left, so that all passes start alike.
        mesh.m_channels->Invalidate(CHANNEL_FACE_NORMAL);
        state.ResumeTiming();
        benchmark::DoNotOptimize(mesh.m_faces->MergeCoplanarFaces(&geom, 0));
    }
}

void Sizes(benchmark::internal::Benchmark* b) {
    // Gives four sizes: 10000, 100000, 1000000 and 10000000.
    b->RangeMultiplier(10)->Range(10000, 10000000)->Unit(benchmark::kMillisecond)->UseRealTime();
}

}

BENCHMARK(FaceNormals)->Apply(Sizes);
BENCHMARK(PointNormals)->Apply(Sizes);
BENCHMARK(Seams)->Apply(Sizes);
BENCHMARK(Weld)->Apply(Sizes);
BENCHMARK(TriangulateQuadrangles)->Apply(Sizes);
// Has its own range, as the number counts the corners of one polygon and not the faces of a mesh.
BENCHMARK(TriangulatePolygon)->RangeMultiplier(10)->Range(100, 1000000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(MergeCoplanarFaces)->Apply(Sizes);
