/*
 * Checks polygon lists over shared points: measuring faces, counting materials, sorting,
 * triangulating, merging flat neighbours and turning faces to one side, on small meshes whose
 * answers can be worked out by hand. The operations work through a CGeomInfo, which ties faces to
 * points and, where needed, to source and destination channels. For merging, CMerge keeps the
 * sources and the empty destinations together, so a test fills in points, faces and source
 * channels first, then calls Run and compares the returned number with the lists. Channels carry
 * corner lists of their own, which have to stay in step with the faces.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/channels/DependentChannels.h"
#include "tests/3dzor/mesh/TestMesh.h"
#include "zortools/foundation/threads/Progress.h"

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <numbers>

namespace {

// The copy has no bound of its own, so materials may not be longer than corners. With fewer
// entries the remaining faces keep the material that MakeFaces gave them.
CRef<C3DFaceList> MakeFacesWith(const Corners& corners, const std::vector<unsigned>& materials) {
    auto faces = MakeFaces<C3DFaceList>(corners);
    std::ranges::copy(materials, faces->GetMaterials().begin());
    return faces;
}

// Copies the counts into an ordered map, so that a comparison does not depend on the order in
// which the hash map yields them. The counts come from a map that the face list keeps between
// calls, so they can be older than the faces' flags.
std::map<unsigned, unsigned> CountMaterials(C3DFaceList& faces, bool backFaces = false) {
    std::map<unsigned, unsigned> counts;
    for (const auto& [material, count] : *faces.GetMaterialsHashMap(nullptr, backFaces)) counts[material] = count;
    return counts;
}

/// Faces that are merged, with the bundle that this takes.
struct CMerge {
    CRef<C3DFaceList> faces;
    CRef<C3DPointList> points;
    CRef<C3DFaceList> result{new C3DFaceList};
    CRef<CDependentChannels> from{new CDependentChannels}, to{new CDependentChannels};

    // Returns what MergeCoplanarFaces returns: the number of faces after merging, which is the old
    // number if nothing could be merged, or -1 after a cancel. The angle is in radians.
    int Run(double angle) {
        CGeomInfo geom(faces.Get(), points.Get());
        geom.SetFaceList(faces.Get(), result.Get(), 0);
        // The destination gets its channels from the source at this moment, so a test has to add
        // its channels to "from" before it calls Run.
        to->CopyChannels(*from, CDependentChannels::kAllTypes,
                         CDependentChannels::COPY_ID | CDependentChannels::COPY_NO_LISTS);
        geom.SetChannels(from.Get(), to.Get(), 0);
        return faces->MergeCoplanarFaces(&geom, angle);
    }
};

// Lays size x size quads over (size + 1) x (size + 1) points, face by face along each row, so face
// % size is the column. MakeGrid yields a plain CFaceList; its corners are copied into a
// C3DFaceList because only that has materials and merging here.
CMerge MakeFlatGrid(int size) {
    CMerge merge;
    CRef<CFaceList> grid;
    MakeGrid(size, grid, merge.points);
    merge.faces = MakeFaces<C3DFaceList>(GetCorners(*grid));
    return merge;
}

/// A strip of quads, each turned by an angle from the one before.
CMerge MakeStrip(int quads, double angle) {
    CMerge merge;
    merge.points = MakePoints({{0, 0, 0}, {0, 1, 0}});
    double x = 0, z = 0;
    Corners corners;
    // Each step has length 1 and the absolute heading i * angle, so quad i leans by i * angle
    // against the first one. It adds the points 2i + 2 and 2i + 3; the quad goes out along y = 0
    // and back along y = 1. Quad 1, for example, has the corners 2, 4, 5, 3.
    for (int i = 0; i < quads; i++) {
        x += std::cos(i * angle);
        z += std::sin(i * angle);
        merge.points->Add({x, 0, z});
        merge.points->Add({x, 1, z});
        corners.push_back({2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1});
    }
    merge.faces = MakeFaces<C3DFaceList>(corners);
    return merge;
}

}

TEST(C3DFace, Geometry) {
    const CRef points = MakePoints({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 0.5, 0}, {4, 0, 0}});
    // In order: a square, a quad with a dent at point 4, three points on one line, a face of only
    // two corners, and a dented face that begins with three points on a line.
    const CRef faces = MakeFaces<C3DFaceList>({{0, 1, 2, 3}, {0, 1, 2, 4}, {0, 1, 5}, {0, 1}, {0, 1, 5, 2, 4}});
    const CGeomInfo geom(faces.Get(), points.Get());
    C3DFace face;
    faces->GetFace(0, face);
    C3DTVector<float> normal;
    // The last argument decides about scaling to length 1. Without it the cross products around
    // the square add up: 0 + 4 + 4 + 0 = 8.
    face.GetNormal(&geom, normal, false);
    EXPECT_EQ(normal, (C3DTVector<float>(0, 0, 8)));
    EXPECT_EQ(face.Area(&geom), 2);
    EXPECT_TRUE(face.IsConvex(&geom));
    const C4DVector plane = face.GetPlane(&geom);
    EXPECT_EQ(plane.z, 1);
    EXPECT_EQ(plane.w, 0);
    C3DTPoint<double> center;
    face.GetCenter(&geom, center);
    EXPECT_EQ(center, (C3DTPoint<double>(1, 1, 0)));

    faces->GetFace(1, face);
    EXPECT_FALSE(face.IsConvex(&geom));
    faces->GetFace(2, face);
    face.GetNormal(&geom, normal, true);
    EXPECT_EQ(normal, (C3DTVector<float>(1, 0, 0))); // spans no plane
    faces->GetFace(3, face);
    // A face with two corners leaves the output as it was, which the preset 5 shows. A caller that
    // may meet such faces has to set the normal beforehand.
    normal = {5, 5, 5};
    face.GetNormal(&geom, normal, true);
    EXPECT_EQ(normal.x, 5);
    faces->GetFace(4, face);
    EXPECT_FALSE(face.IsConvex(&geom)); // though its first turn is straight
}

TEST(C3DFaceList, CountsMaterials) {
    // Four copies of one triangle will do, as only the materials count here.
    const Corners four(4, {0, 1, 2});
    const CRef faces = MakeFacesWith(four, {5, 5, 7, 5});
    using Counts = std::map<unsigned, unsigned>;
    EXPECT_EQ(CountMaterials(*faces), (Counts{{5, 3}, {7, 1}}));
    faces->SetFaceFlag(2, FACE_INVALID, true);
    EXPECT_EQ(CountMaterials(*faces), (Counts{{5, 3}, {7, 1}})); // until told
    // Changing a flag does not refresh the kept counts; dropping the map does. The next call
    // counts again and leaves out the invalid face 2, the only one with material 7.
    faces->DeleteMaterialsHashMap();
    EXPECT_EQ(CountMaterials(*faces), (Counts{{5, 3}}));

    const CRef twoSided = MakeFacesWith(four, {1, 1, 1, 1});
    EXPECT_EQ(CountMaterials(*twoSided, true), (Counts{{1, 4}}));
    // Setting one back face gives the other three kNoMaterial, and these are counted too: 4
    // fronts, 1 back with material 3 and 3 backs without. This change shows up without a call of
    // DeleteMaterialsHashMap.
    twoSided->SetBackFaceMaterial(0, 3);
    EXPECT_EQ(CountMaterials(*twoSided, true), (Counts{{1, 4}, {3, 1}, {C3DFaceList::kNoMaterial, 3}}));
    EXPECT_EQ(CountMaterials(*twoSided), (Counts{{1, 4}}));
    // The result tells whether a face had the old material. The second call finds none left.
    EXPECT_TRUE(twoSided->ReplaceMaterial(1, 2));
    EXPECT_FALSE(twoSided->ReplaceMaterial(1, 2));
    EXPECT_EQ(CountMaterials(*twoSided), (Counts{{2, 4}}));

    const CRef loaded(new C3DFaceList);
    Load(*loaded, Store(*twoSided));
    EXPECT_EQ(loaded->GetBackFaceMaterial(0), 3u);
    EXPECT_EQ(CountMaterials(*loaded), (Counts{{2, 4}}));
}

TEST(C3DFaceList, SortsWithItsChannels) {
    // The materials 3, 1, 2 put the faces into the order 1, 2, 0. The texture faces hold their old
    // face number at each corner, so their new order can be read off directly.
    const CRef faces = MakeFacesWith({{0, 1, 2}, {3, 4, 5}, {6, 7, 8}}, {3, 1, 2});
    const CRef points = MakePoints(9);
    const CRef channels(new CDependentChannels);
    auto* uv = new CUVWChannel;
    uv->SetFaceList(CHANNEL_UVW, MakeFaces<CUVWFaceList>({{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}).Detach());
    channels->AddChannel(uv);
    CGeomInfo geom(faces.Get(), points.Get());
    geom.SetChannels(channels.Get(), nullptr, 0);
    EXPECT_TRUE(faces->Sort(&geom, FACE_SORT_MATERIAL));
    EXPECT_EQ(GetCorners(*faces), (Corners{{3, 4, 5}, {6, 7, 8}, {0, 1, 2}}));
    EXPECT_EQ(GetCorners(*uv->GetFaceList()), (Corners{{1, 1, 1}, {2, 2, 2}, {0, 0, 0}}));
    // Faces that are in order already yield false.
    EXPECT_FALSE(faces->Sort(&geom, FACE_SORT_MATERIAL));

    // A flip reverses the whole corner list, so the last corner comes first, rather than keeping
    // the first corner in place.
    faces->Flip(&geom, 0);
    EXPECT_EQ(GetCorners(*faces)[0], (std::vector<int>{5, 4, 3}));
}

TEST(Triangulation, SplitsTheSelectedFaces) {
    const CRef points = MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}, {2, 1, 0}, {3, 0, 0}});
    const CRef faces = MakeFacesWith({{0, 1, 2, 3}, {1, 4, 5, 2}, {4, 6, 5}}, {7, 8, 9});
    const CRef channels(new CDependentChannels);
    auto *uv = new CUVWChannel, *partial = new CUVWChannel;
    // A value stands for its place: 10 * (face + 1) + corner, so 21 is corner 1 of face 1. A
    // triangle that takes a value from the wrong face or corner is thereby noticed.
    uv->SetFaceList(CHANNEL_UVW, MakeFaces<CUVWFaceList>({{10, 11, 12, 13}, {20, 21, 22, 23}, {30, 31, 32}}).Detach());
    // Face 0 has three corners here but four in the mesh, so its values cannot be assigned to the
    // triangles.
    partial->SetFaceList(CHANNEL_UVW, MakeFaces<CUVWFaceList>({{10, 11, 12}, {20, 21, 22, 23}, {30, 31, 32}}).Detach());
    channels->AddChannel(uv);
    channels->AddChannel(partial);
    channels->GetPointNormalChannel();

    _TriangularInfo info;
    // Two quads and a triangle make 2 + 2 + 1 = 5 triangles. With no property asked for, every
    // face is selected.
    EXPECT_EQ(faces->GetTriangularCount(&info, _FACE_PROPERTIES(0), true), 5);
    EXPECT_EQ(info, TRIANGULAR_SOME);
    {
        CGeomInfo geom(faces.Get(), points.Get());
        geom.SetChannels(channels.Get(), nullptr, 0);
        EXPECT_EQ(faces->Triangulate(&geom, CHANNEL_UVW, _FACE_PROPERTIES(0), true), 5);
        const C3DFaceList& triangles = *geom.GetDst3DFaceList();
        const CDependentChannels& newChannels = *geom.GetDstChannels();
        // Only uv and partial come out, in the order in which they were added; the point normal
        // channel requested above does not.
        ASSERT_EQ(newChannels.GetSize(), 2);
        EXPECT_EQ(newChannels.GetAt(0)->GetPointList(), uv->GetPointList());
        const Corners corners = GetCorners(triangles), uvCorners = GetCorners(*newChannels.GetAt(0)->GetFaceList());
        for (int i = 0; i < 5; i++) {
            // Triangles 0 and 1 come from face 0, 2 and 3 from face 1, and 4 from face 2, so
            // halving the index finds the source.
            const int face = i / 2;
            EXPECT_EQ(triangles.GetMaterials()[i], 7u + face);
            ASSERT_EQ(corners[i].size(), 3u);
            for (int j = 0; j < 3; j++) {
                const auto old = std::as_const(*faces).GetCorners(face);
                const auto at = std::ranges::find(old, corners[i][j]) - old.begin();
                EXPECT_EQ(uvCorners[i][j], 10 * (face + 1) + at);
            }
        }
        const CFaceList& partialFaces = *newChannels.GetAt(1)->GetFaceList();
        // Triangle 1 belongs to the quad with too few values, so it is invalid and empty in this
        // channel. Triangle 2 comes from face 1, whose four values fit.
        EXPECT_FALSE(partialFaces.IsValid(1));
        EXPECT_TRUE(partialFaces.GetCorners(1).empty());
        EXPECT_TRUE(partialFaces.IsValid(2));
    }

    // Now only face 0 is selected: its 2 triangles, the untouched quad and the old triangle make
    // 4, with the quad at index 2.
    faces->SetFaceFlag(0, FACE_BORDER, true);
    CGeomInfo some(faces.Get(), points.Get());
    EXPECT_EQ(faces->Triangulate(&some, 0, FACE_BORDER, true), 4);
    EXPECT_EQ(GetCorners(*some.GetDst3DFaceList())[2], (std::vector<int>{1, 4, 5, 2}));
    CGeomInfo none(faces.Get(), points.Get());
    // A face has to have all the flags asked for. Face 0 has only one of the two, so nothing is
    // split and the destination is the source list itself, not a copy.
    EXPECT_EQ(faces->Triangulate(&none, 0, _FACE_PROPERTIES(FACE_BORDER | FACE_SKIPPED), true), 3);
    EXPECT_EQ(none.GetDst3DFaceList(), faces.Get());
}

TEST(Triangulation, SingleFacesSizeTheirLists) {
    const CRef points = MakePoints({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    const CRef faces = MakeFaces<C3DFaceList>({{0, 1, 1, 2, 3}, {0, 1, 2}}), result(new C3DFaceList);
    CGeomInfo geom(faces.Get(), points.Get());
    geom.SetFaceList(faces.Get(), result.Get(), 0);
    C3DFace face;
    faces->GetFace(0, face);
    // Five corners would give three triangles, but the repeated point 1 leaves a quad and thus
    // two. The result list, empty before, grows to hold them.
    EXPECT_EQ(face.Triangulate(&geom, 0, -1), 2); // a point stands there twice
    EXPECT_EQ(result->GetSize(), 2);
    faces->GetFace(1, face);
    // This triangle ends up at index 1, which a triangle of the first face held until now.
    EXPECT_EQ(face.Triangulate(&geom, 1, 1), 1);
    EXPECT_EQ(GetCorners(*result)[1], (std::vector<int>{0, 1, 2}));
}

TEST(MergeCoplanarFaces, FlatGrids) {
    // The 3 x 3 faces are numbered row by row, with 4 in the middle. Points along a straight side
    // vanish unless other faces meet there. A group around a hole, or one that touches itself at a
    // point, has no simple outline and stays unmerged: in the last case faces 4 and 8 meet only at
    // a corner, so 7 + 2 = 9 faces remain.
    const struct {
        const char* name;
        std::vector<unsigned> materials;
        std::vector<unsigned> invalid;
        int faces;
        size_t corners; // of the first face
    } cases[] = {
        {"one material", {}, {}, 1, 4},
        {"first column of another", {1, 0, 0, 1, 0, 0, 1, 0, 0}, {}, 2, 4},
        {"two that meet at a third", {1, 1, 1, 2, 3, 3, 2, 3, 3}, {}, 3, 5}, // keeps the point where the others meet
        {"a hole", {}, {4}, 8, 4},
        {"a ring around another", {0, 0, 0, 0, 1, 0, 0, 0, 0}, {}, 9, 4},
        {"a corner missing", {}, {0}, 1, 6},
        {"touching itself", {0, 0, 0, 0, 1, 0, 0, 0, 1}, {}, 9, 4},
    };
    for (const auto& c : cases) {
        CMerge merge = MakeFlatGrid(3);
        std::ranges::copy(c.materials, merge.faces->GetMaterials().begin());
        for (const unsigned face : c.invalid) merge.faces->SetFaceFlag(face, FACE_INVALID, true);
        EXPECT_EQ(merge.Run(0), c.faces) << c.name;
        EXPECT_EQ(GetCorners(*merge.result)[0].size(), c.corners) << c.name;
        // Merging may drop points, so the corners have to fit the point list as it is afterwards.
        EXPECT_TRUE(merge.result->AreCornersBelow(merge.points->GetSize())) << c.name;
    }
}

TEST(MergeCoplanarFaces, ThinFacesDoNotDivide) {
    // Face 1 has no area; its normal tells nothing.
    CMerge merge;
    // Face 1 uses (0, 0), (2, 2) and (1, 1), which lie on one line. All four triangles still
    // become the square, and the inner point 4 disappears from it.
    merge.points = MakePoints({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 1, 0}});
    merge.faces = MakeFaces<C3DFaceList>({{0, 1, 2}, {0, 2, 4}, {0, 4, 3}, {4, 2, 3}});
    EXPECT_EQ(merge.Run(0), 1);
    EXPECT_EQ(GetCorners(*merge.result), (Corners{{0, 1, 2, 3}}));
}

TEST(MergeCoplanarFaces, BentSurfaces) {
    // The quads differ by 0.2, which is within 0.25 but not within 0.15. In the strip of six,
    // three quads span 0.2 and a fourth would make it 0.3, so two groups of three result.
    EXPECT_EQ(MakeStrip(2, 0.2).Run(0.25), 1);
    EXPECT_EQ(MakeStrip(2, 0.2).Run(0.15), 2);
    EXPECT_EQ(MakeStrip(6, 0.1).Run(0.25), 2); // each neighbour is near, all together are not

    // The sides of a prism close up.
    CMerge prism = MakeStrip(8, std::numbers::pi / 4);
    // Eight turns of 45 degrees lead back to the start, so points 16 and 17 lie on 0 and 1.
    // Mapping them there joins the last quad, 14, 16, 17, 15, to the first. The two points stay in
    // the list without a face, which is why 18 are expected below.
    const uint32_t last[] = {0, 1};
    std::vector<uint32_t> map(18, 0xFFFFFFFF);
    std::ranges::copy(last, map.begin() + 16);
    prism.faces->UpdateIndex(map.data(), 18, true);
    EXPECT_EQ(prism.Run(1.6), 8);
    EXPECT_EQ(prism.points->GetSize(), 18); // nothing merged, nothing touched
}

TEST(MergeCoplanarFaces, ClosedSurfacesStay) {
    // An octahedron, with a tolerance that lets every face go with every other
    CMerge merge;
    // Each edge belongs to two faces, so the surface has no border that could become the outline
    // of a merged polygon.
    merge.points = MakePoints({{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}});
    merge.faces = MakeFaces<C3DFaceList>(
        {{0, 2, 4}, {2, 1, 4}, {1, 3, 4}, {3, 0, 4}, {2, 0, 5}, {1, 2, 5}, {3, 1, 5}, {0, 3, 5}});
    EXPECT_EQ(merge.Run(3), 8);
}

TEST(MergeCoplanarFaces, SeamsDivide) {
    // The seam runs between the second and third column.
    const auto merge = [](auto addChannel) {
        CMerge grid = MakeFlatGrid(4);
        Corners values;
        // All corners of a face share one value index, 0 in columns 0 and 1 and 1 in columns 2 and
        // 3. Faces on either side of the seam thus share points but not values.
        for (int face = 0; face < 16; face++) values.push_back(std::vector<int>(4, face % 4 >= 2));
        CChannel* channel = addChannel();
        channel->SetFaceList(channel->GetType(), MakeFaces<CUVWFaceList>(values).Detach());
        grid.from->AddChannel(channel);
        const int faces = grid.Run(0);
        // The merged face is a rectangle, so its channel face has four corners too, each still
        // with value 0.
        EXPECT_EQ(GetCorners(*grid.to->GetAt(0)->GetFaceList())[0], std::vector<int>(4, 0));
        return faces;
    };
    EXPECT_EQ(merge([] {
                  auto* uv = new CUVWChannel;
                  for (const float u : {0.f, 0.5f}) uv->GetUVWPointList()->Add({u, 0, 0});
                  return uv;
              }),
              2);
    EXPECT_EQ(merge([] {
                  auto* colors = new CVCChannel;
                  for (const uint8_t red : {0, 9}) colors->GetVCPointList()->Add(CRGBColor{red, 0, 0, 255});
                  return colors;
              }),
              2);
    EXPECT_EQ(merge([] {
                  auto* normals = new CSpecNormalChannel;
                  // Gives the unit vectors (0, 0, 1) and (1, 0, 0), at right angles to each other.
                  for (const float x : {0.f, 1.f}) normals->GetNormalVectorList()->Add({x, 0, 1 - x});
                  return normals;
              }),
              2);
}

TEST(MergeCoplanarFaces, UnevenValuesDivide) {
    // What a channel has at x, on a grid of 8 x 8 faces
    const auto addUV = [](CDependentChannels& channels, double x) {
        static_cast<CUVWChannel*>(channels.GetAt(0))->GetUVWPointList()->Add({float(x), 0, 0});
    };
    const auto addNormal = [](CDependentChannels& channels, double x) {
        // Here x is an angle in radians from the z axis, which keeps the normal at length 1.
        static_cast<CSpecNormalChannel*>(channels.GetAt(0))->GetNormalVectorList()->Add({std::sin(x), 0, std::cos(x)});
    };
    const struct {
        const char* name;
        _Channel3DType type;
        void (*add)(CDependentChannels&, double);
        double (*map)(double x);
        int faces;
    } cases[] = {
        {"rounded to four digits", CHANNEL_UVW, addUV, [](double x) { return std::round(7123 * x) / 10000; }, 1},
        {"stretched", CHANNEL_UVW, addUV, [](double x) { return x * x; }, 8},
        {"bent once", CHANNEL_UVW, addUV, [](double x) { return std::max(x, 0.5); }, 2},
        {"stretched too little for neighbours", CHANNEL_UVW, addUV, [](double x) { return x + 0.02 * x * x; }, 64},
        {"normals that rise and fall", CHANNEL_SPEC_NORMAL, addNormal, [](double x) { return 1.2 * x * (1 - x); }, 64},
        {"normals that hardly turn", CHANNEL_SPEC_NORMAL, addNormal, [](double x) { return x * (1 - x) / 4; }, 1},
    };
    for (const auto& c : cases) {
        CMerge grid = MakeFlatGrid(8);
        CChannel* channel = CChannel::Create(c.type);
        // The add functions write into channel 0, so the channel has to be in place before the
        // points are gone through.
        grid.from->AddChannel(channel);
        for (const auto& point : grid.points->GetPoints()) c.add(*grid.from, c.map(double(point.x) / 8));
        // There is one value per point, in the order of the points, so the mesh's own corners
        // serve as value indices.
        channel->SetFaceList(c.type, MakeFaces<CUVWFaceList>(GetCorners(*grid.faces)).Detach());
        EXPECT_EQ(grid.Run(0), c.faces) << c.name;
    }
}

TEST(MergeCoplanarFaces, CancelLeavesTheMeshAlone) {
    CMerge merge = MakeFlatGrid(20);
    // Answers yes whenever it is asked whether to cancel. The callback has to be popped again, or
    // it would also cancel the work of later tests.
    progressPushCallback(
        [](uint32_t message, const ProcessProgressInfo&, void*) { return (message & progressAskCancel) != 0; },
        nullptr);
    EXPECT_EQ(merge.Run(0), -1);
    EXPECT_TRUE(progressPopCallback());
    EXPECT_EQ(merge.result->GetSize(), 0);
    EXPECT_EQ(merge.points->GetSize(), 21 * 21);
}

TEST(C3DFaceList, NobodyTrustsTheCornersOfFacesOutOfUse) {
    CMerge merge = MakeFlatGrid(1);
    const Corners corners = {{0, 1, 3, 2}, {7, 1 << 30, -5, 0, 3}, {}};
    merge.faces = MakeFaces<C3DFaceList>(corners);
    // Takes away FACE_INVALID from face 1 on, so that flag cannot be what protects the code. Face
    // 1 is merely skipped and has corners far outside the 4 points, even a negative one; face 2
    // has no corners at all.
    merge.faces->SetFacesFlags(1, 3, FACE_INVALID, false);
    merge.faces->SetFaceFlag(1, FACE_SKIPPED, true);
    EXPECT_EQ(merge.Run(0), 3);
    CGeomInfo geom(merge.faces.Get(), merge.points.Get());
    CBitArray flipped;
    EXPECT_TRUE(merge.faces->UnifyNormals(&geom, flipped));
    CFaceNormalChannel::GetNormalsOf(&geom);
    EXPECT_EQ(merge.faces->Triangulate(&geom, 0, _FACE_PROPERTIES(0), true), 6);
    EXPECT_TRUE(merge.faces->Clean(&geom));
}

TEST(UnifyNormals, TurnsFacesOutward) {
    const Corners cube = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    // Bit i says that face i starts out turned inward: none, only face 3, all but face 0, or all.
    // On a closed body the majority does not matter, only where the outside is. Reversing twice
    // restores the exact corner order, so the result can be compared with cube itself.
    for (const unsigned inward : {0u, 1u << 3, 0b111110u, 0b111111u}) {
        const CRef points =
            MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}});
        const CRef faces = MakeFaces<C3DFaceList>(cube);
        for (int i = 0; i < 6; i++)
            if (inward >> i & 1) std::ranges::reverse(faces->GetCorners(i));
        CGeomInfo geom(faces.Get(), points.Get());
        CBitArray flipped;
        EXPECT_TRUE(faces->UnifyNormals(&geom, flipped));
        EXPECT_EQ(GetCorners(*faces), cube) << inward;
        for (int i = 0; i < 6; i++) EXPECT_EQ(flipped[i], (inward >> i & 1) != 0) << inward;
    }
}

TEST(UnifyNormals, LeavesAFloorAsMostOfItLooks) {
    // A floor has no inside, so the majority decides: one reversed face is turned back to match
    // the other eight, whichever way these look.
    for (const bool looksDown : {false, true}) {
        CMerge floor = MakeFlatGrid(3);
        if (looksDown)
            for (int i = 0; i < 9; i++) std::ranges::reverse(floor.faces->GetCorners(i));
        const Corners before = GetCorners(*floor.faces);
        std::ranges::reverse(floor.faces->GetCorners(0));
        CGeomInfo geom(floor.faces.Get(), floor.points.Get());
        CBitArray flipped;
        floor.faces->UnifyNormals(&geom, flipped);
        EXPECT_EQ(GetCorners(*floor.faces), before) << looksDown;
    }
}

TEST(UnifyNormals, KnowsTheInsideOfARing) {
    // Of its slanting faces only those in the hole look along an axis.
    const CRef points = MakePoints(12);
    Corners ring;
    // Three rings of four points; i % 4 runs along the ring and i / 4 around its tube. Both
    // directions wrap: point 7 has 4 as next, and its quad is 7, 4, 8, 11. In the hole, outward
    // means towards the middle of the ring, so facing away from the centre is no usable test.
    for (int i = 0; i < 12; i++) {
        const double along = std::numbers::pi / 2 * (i % 4), around = 2 * std::numbers::pi / 3 * (i / 4),
                     radius = 3 + std::cos(around);
        *points->ElementAt(i) = {radius * std::cos(along), radius * std::sin(along), std::sin(around)};
        const int next = i / 4 * 4 + (i + 1) % 4;
        ring.push_back({i, next, (next + 4) % 12, (i + 4) % 12});
    }
    const CRef faces = MakeFaces<C3DFaceList>(ring);
    for (size_t i = 0; i < ring.size(); i++) std::ranges::reverse(faces->GetCorners(i));
    CGeomInfo geom(faces.Get(), points.Get());
    CBitArray flipped;
    faces->UnifyNormals(&geom, flipped);
    EXPECT_EQ(GetCorners(*faces), ring);
}

TEST(UnifyNormals, FacesThatShareOnlyPartOfAnEdge) {
    // Face 0's long side meets two faces, with which it has one point each in common.
    const CRef points =
        MakePoints({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}, {1, 0, 0}, {0, -1, 0}, {1, -1, 0}, {2, -1, 0}});
    // Face 0 runs along the common line from 0 to 1, and the others run the same way, 0 to 4 and 4
    // to 1. Faces that agree run opposite ways there, so either face 0 turns or both others do;
    // the test leaves open which.
    const CRef faces = MakeFaces<C3DFaceList>({{0, 1, 2, 3}, {0, 4, 6, 5}, {4, 1, 7, 6}});
    CGeomInfo geom(faces.Get(), points.Get());
    CBitArray flipped;
    faces->UnifyNormals(&geom, flipped);
    EXPECT_EQ(flipped[1], !flipped[0]);
    EXPECT_EQ(flipped[2], !flipped[0]);
}

TEST(Face3D, LiesFlatInItsOwnPlane) {
    const auto points = MakePoints({{7, 1, 1}, {7, 1, 3}, {7, 4, 3}, {7, 2, 1}}); // clockwise seen from +x
    const auto faces = MakeFaces<C3DFaceList>({{0, 1, 2, 3}});
    const CGeomInfo geom(faces.Get(), points.Get());
    C3DFace face;
    faces->GetFace(0, face);
    const CRef flat(new C2DPointList);
    face.Get2DCoordinates(&geom, *flat);
    // The first corner becomes the origin and the first edge the x axis, so (7, 4, 3) turns into
    // (2, 3): 2 along z and 3 along y.
    const std::vector<C2DTPoint<float>> expected = {{0, 0}, {2, 0}, {2, 3}, {0, 1}};
    EXPECT_TRUE(std::ranges::equal(flat->GetPoints(), expected));
}
