/*
 * Checks the subdivision of patches: where new points land, how many faces and points come out,
 * what happens to materials and texture channels, and when a result is discarded. MakePatch turns
 * plain lists into a patch, and Subdivide sets a level and fetches the resulting mesh, which the
 * tests then compare with values worked out by hand.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

namespace {

// The mesh is a temporary source. The patch first gets lists of its own, then their contents are
// copied, so nothing is shared when the mesh is released on return.
CRef<C3DPatch> MakePatch(std::initializer_list<Position> points, const std::vector<std::vector<int>>& faces) {
    const CRef<C3DObject> mesh(MakeMesh(points, faces));
    CRef<C3DPatch> patch(new C3DPatch);
    patch->SetPointList(new C3DPointList);
    patch->SetFaceList(new C3DFaceList);
    *patch->GetPointList() = *mesh->GetPointList();
    *patch->GetFaceList() = *mesh->GetFaceList();
    return patch;
}

/// At a level that the user's preferences have no part in.
C3DObject& Subdivide(C3DPatch& patch, int level) {
    // The level has to be set before the final object is requested. The result is a plain
    // reference, so callers keep the patch alive while they read it.
    patch.SetLevel(level);
    return *ObjectAs<C3DObject>(patch.GetFinalObject());
}

const std::initializer_list<Position> kCubePoints = {{1, 1, 1},  {1, 1, -1},  {-1, 1, -1},  {-1, 1, 1},
                                                     {1, -1, 1}, {1, -1, -1}, {-1, -1, -1}, {-1, -1, 1}};

}

TEST(Patch, SmoothsTrianglesAndQuadrangles) {
    // Two triangles with five edges give 2 * 4 faces and 4 + 5 points. The inner edge joins (8, 0,
    // 0) and (0, 8, 0), so its new point has x = 3/8 * 8 + 1/8 * 8 = 4 and z = 1/8 * 8 = 1.
    const CRef<C3DPatch> pair = MakePatch({{0, 0, 0}, {8, 0, 0}, {0, 8, 0}, {8, 8, 8}}, {{0, 1, 2}, {1, 3, 2}});
    const C3DObject& divided = Subdivide(*pair, 1);
    EXPECT_EQ(divided.GetFaceNbr(), 8);
    EXPECT_EQ(divided.GetPointNbr(), 9);
    const auto points = std::as_const(*divided.GetPointList()).GetPoints();
    EXPECT_EQ(std::ranges::count(points, Position(4, 4, 1)),
              1); // on the inner edge: 3/8 of its ends, 1/8 of the others
    EXPECT_EQ(std::ranges::count(points, Position(4, 0, 0)), 1); // on the border
    // A border point that belongs to a single face stays where it is.
    EXPECT_EQ(std::ranges::count(points, Position(8, 8, 8)), 1);

    const CRef<C3DPatch> tetrahedron =
        MakePatch({{0, 0, 0}, {16, 0, 0}, {0, 16, 0}, {0, 0, 16}}, {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}});
    // Point 0 has three neighbours, each weighing 3/16, so every coordinate becomes 3/16 * 16 = 3.
    EXPECT_EQ(*Subdivide(*tetrahedron, 1).GetPointList()->ElementAt(0), Position(3, 3, 3));

    const CRef<C3DPatch> cube =
        MakePatch(kCubePoints, {{1, 2, 3, 0}, {4, 5, 1, 0}, {5, 6, 2, 1}, {6, 7, 3, 2}, {7, 4, 0, 3}, {5, 4, 7, 6}});
    const C3DObject& ball = Subdivide(*cube, 3);
    // Three levels split a quadrangle into 4 * 4 * 4 = 64. In a closed mesh of quadrangles shaped
    // like a ball, the points outnumber the faces by two.
    EXPECT_EQ(ball.GetFaceNbr(), 6 * 64);
    EXPECT_EQ(ball.GetPointNbr(), 6 * 64 + 2);
}

TEST(Patch, CarriesChannelsAndOtherFacesAlong) {
    const CRef<C3DPatch> patch =
        MakePatch({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}, {2, 1, 0}, {1.5f, 2, 0}},
                  {{0, 1, 2, 3}, {1, 4, 5, 6, 2}, {0, 1, 4}});
    patch->GetFaceList()->GetMaterials()[0] = 4;
    // Only the quadrangle has coordinates, in the second of two channels.
    for (const unsigned id : {7u, 8u}) {
        auto* channel = new CUVWChannel(id);
        // Walks round the unit square: (0, 0), (0, 1), (1, 1), (1, 0).
        for (int i = 0; i < 4; i++) channel->GetUVWPointList()->Add({float(i / 2), float((i + 1) / 2 % 2), 0});
        // The channel takes over the patch's face layout with every face skipped, then one face is
        // opened below. Nothing puts the CFace back, since its setters write through to the list.
        channel->GetFaceList()->SetSizeAndFlags(*patch->GetFaceList(), FACE_SKIPPED);
        CFace face;
        channel->GetFaceList()->GetFace(id == 7 ? 2 : 0, face);
        face.SetFlag(FACE_SKIPPED, false);
        if (id == 7)
            face.SetTriangle(0, 1, 2);
        else
            face.SetQuadrangle(0, 1, 2, 3);
        patch->AddChannel(channel);
    }
    const C3DObject& mesh = Subdivide(*patch, 1);
    const C3DFaceList& faces = *mesh.GetFaceList();
    // Triangles come first, then quadrangles, then faces that aren't divided: 0 to 3 from the
    // triangle, 4 to 7 from the quadrangle, and the pentagon whole as 8.
    ASSERT_EQ(faces.GetSize(), 9);
    EXPECT_EQ(faces.GetCorners(0).size(), 3u);
    EXPECT_EQ(faces.GetMaterials()[4], 4u);
    EXPECT_EQ(faces.GetCorners(8).size(), 5u);
    const auto* texture = static_cast<CUVWChannel*>(mesh.GetChannelByID(8, CHANNEL_UVW));
    ASSERT_TRUE(texture);
    // Four corners, four edge points and one centre.
    EXPECT_EQ(texture->GetPointList()->GetSize(), 9);
    EXPECT_TRUE(texture->GetFaceList()->IsValid(7));
    EXPECT_FALSE(texture->GetFaceList()->IsValid(0));
    EXPECT_TRUE(mesh.GetChannelByID(7, CHANNEL_UVW)->GetFaceList()->IsValid(0));
}

TEST(Patch, ForgetsTheSubdividedMeshWhenItChanges) {
    const CRef<C3DPatch> patch = MakePatch({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    patch->SetLevel(12);
    // A level that is too high is lowered to the limit, not refused.
    EXPECT_EQ(patch->GetLevel(), C3DPatch::kHighestLevel);
    EXPECT_EQ(Subdivide(*patch, 0).GetFaceNbr(), 1);
    Subdivide(*patch, 2);
    const CRef<C3DBaseObject> copy(patch->Copy());
    EXPECT_EQ(ObjectAs<C3DPatch>(copy.Get())->GetLevel(), 2);
    patch->Invalidate(INVALID_DISPLAY);
    EXPECT_EQ(patch->GetLevel(), 2);
    // Changed points make the subdivided mesh stale and reset the level to -1, whereas the display
    // change above leaves it at 2.
    patch->Invalidate(UPDATE_POINTS);
    EXPECT_EQ(patch->GetLevel(), -1);
    const CRef<C3DBaseObject> first(patch->GetFinalObject(true)), second(patch->GetFinalObject(true));
    EXPECT_NE(first, second);
    // Twenty levels multiply a face by 4^20, about 10^12, which no int can hold, so the estimate
    // stops at the largest one.
    EXPECT_EQ(C3DPatch::EstimateLevel(ObjectAs<C3DObject>(first.Get()), 20), 0x7FFFFFFF);

    const CRef<C3DPatch> empty = MakePatch({}, {});
    EXPECT_EQ(Subdivide(*empty, 1).GetFaceNbr(), 0);
}
