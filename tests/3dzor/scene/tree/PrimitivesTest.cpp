/*
 * Builds the basic shapes and checks their names, their counts of points and faces, their corner
 * indices and, for the cube and the finely divided shapes, their volume. A table drives the
 * checks, and GetVolume measures the finished mesh regardless of how it was made. A second test
 * covers the mapping from mesh points to texture points.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

#include <memory>
#include <numbers>

namespace {

/// What the faces enclose; positive when they face outward.
double GetVolume(const C3DGeomObject& mesh) {
    double volume = 0;
    // Works in double, because many small terms of either sign are added up.
    const auto at = [&](int i) { return C3DTPoint<double>(*mesh.GetPointList()->ElementAt(i)); };
    for (int i = 0; i < mesh.GetFaceNbr(); i++) {
        const auto corners = std::as_const(*mesh.GetFaceList()).GetCorners(i);
        // Cuts a face into a fan from its first corner, a quadrangle into (0, 1, 2) and (0, 2, 3).
        // Each triangle spans a signed tetrahedron with the origin, and in a closed mesh the parts
        // outside cancel, so the shape may lie anywhere.
        for (size_t j = 2; j < corners.size(); j++)
            volume += Dot(at(corners[0]), Cross(at(corners[j - 1]), at(corners[j]))) / 6;
    }
    return volume;
}

}

TEST(Primitives, HaveTheirShapes) {
    constexpr double pi = std::numbers::pi;
    const Position centre(1, 2, 3);
    const struct {
        const char* name;
        C3DSceneNode* node;
        // Point counts include the repeated column at the seam: a sphere of 2 by 4 has 3 * 5 = 15,
        // one of 60 by 100 has 61 * 101 = 6161.
        int points, faces;
        double volume; // of the smooth shape
    } cases[] = {
        {"Cube", CreateCube(centre, 2, 4, 6, true, 3, 1), 8, 6, 48},
        {"Sphere", CreateSphere(centre, 2, 2, 4, true, 3, 1), 15, 20, 0},
        {"Sphere", CreateSphere(centre, 2, 60, 100, true, 3, 1), 6161, 12120, 32 * pi / 3},
        {"Cylinder", CreateCylinder(centre, 1, 2, 8, 1, true, true, 3, 1), 38, 34, 0},
        {"Cylinder", CreateCylinder(centre, 1, 2, 8, 1, false, true, 3, 1), 18, 18, 0},
        {"Cylinder", CreateCylinder(centre, 1, 2, 200, 3, true, true, 3, 1), 1208, 1606, 2 * pi},
        {"Cone", CreateCone(centre, 1, 3, 8, 1, true, 3, 1), 28, 24, 0},
        {"Cone", CreateCone(centre, 1, 3, 200, 2, true, 3, 1), 805, 1000, pi},
        {"Plane", CreatePlane(centre, {0.0f, 2.0f, 0.0f}, 2, 2, 3, 4, true, 3, 1), 20, 12, 0},
        {"Capsule", CreateCapsule(centre, 1, 4, 8, 2, 1, 1, 3), 34, 40, 0},
        {"Capsule", CreateCapsule(centre, 1, 4, 200, 50, 3, 0, 3), 20402, 20600, 2 * pi + 4 * pi / 3},
    };
    for (const auto& c : cases) {
        // The nodes were all created with the table and are taken over one at a time. The loop
        // uses EXPECT throughout, since an ASSERT would return early and leave the later nodes
        // undeleted.
        const std::unique_ptr<C3DSceneNode> node(c.node);
        const C3DGeomObject& mesh = *node->GetGeomObject();
        EXPECT_EQ(ToUtf8(node->GetName()), c.name);
        EXPECT_EQ(mesh.GetPointNbr(), c.points) << c.name;
        EXPECT_EQ(mesh.GetFaceNbr(), c.faces) << c.name;
        EXPECT_TRUE(mesh.GetFaceList()->AreCornersBelow(c.points)) << c.name;
        EXPECT_EQ(mesh.GetMaterialsHashMap()->GetCount(), 1u) << c.name;
        const CChannel* texture = mesh.GetChannelByIndex(0, CHANNEL_UVW);
        EXPECT_TRUE(!texture || texture->GetFaceList()->AreCornersBelow(texture->GetPointList()->GetSize())) << c.name;
        // Zero marks a plane or a shape too coarse to compare with the smooth one.
        if (c.volume == 0) continue;
        // The tolerance is relative, 0.2 percent. A mesh turned inside out would give about -1 and
        // fail.
        EXPECT_NEAR(GetVolume(mesh) / c.volume, 1, 2e-3) << c.name;
    }
    EXPECT_EQ(CreateCapsule(centre, 1, 0, 8, 2, 1, 1, 3), nullptr);
}

TEST(Primitives, TellWhichTexturePointAPointUses) {
    const std::unique_ptr<C3DSceneNode> node(CreateSphere({}, 1, 4, 4, true, 0, 9));
    const std::vector<int> values = GetUVVertexFromUVFace(node->GetGeomObject(), 9);
    // Four by four parts make 5 * 5 points, one entry for each; the assertion protects the access
    // to entry 7.
    ASSERT_EQ(values.size(), 25u);
    EXPECT_EQ(values[7], 7);
    EXPECT_TRUE(GetUVVertexFromUVFace(node->GetGeomObject(), 8).empty());
}
