/*
 * Checks how edges are counted at which faces touch although they do not form a simple surface
 * there, first on small meshes built by hand and then through the optimizer. The optimizer is to
 * report only the edges that its reduction has added. Both scene tests ask twice, after a direct
 * reduction and after a level chosen from computed ones, and expect the same answer.
 */
#include "engine/reduction/scene/OpenBorders.h"

#include "tests/engine/reduction/TestScene.h"

#include <gtest/gtest.h>

namespace {

/// A pyramid of four faces over the points from `first` on, of which the first two lie on the z axis.
void AddPyramid(CTestMesh& mesh, float side) {
    // Indices of faces count from here, so several pyramids can stand in one mesh without sharing
    // points, even where these lie at the same place.
    const int first = int(mesh.points.size());
    for (const CPoint& p : {CPoint(0, 0, 0), CPoint(0, 0, 1), CPoint(side, 0, 0), CPoint(side, side, 0)})
        mesh.points.push_back(p);
    // Each of the six edges belongs to exactly two faces, so a pyramid alone has no touching edge.
    for (const auto& [a, b, c] : {std::array{0, 1, 2}, {0, 3, 1}, {0, 2, 3}, {1, 3, 2}})
        mesh.faces.push_back({first + a, first + b, first + c});
}

}

TEST(OpenBorders, EdgesTouchAsOtherProgramsSeeThem) {
    CTestMesh pyramid;
    AddPyramid(pyramid, 1);
    const struct {
        const char* name;
        std::vector<std::array<int, 3>> faces; ///< beside the pyramid, whose points are 0 to 3
        size_t touching;
    } cases[] = {
        {"none", {}, 0},
        {"a third face at an edge", {{0, 1, 4}}, 1},
        {"two faces on the same corners", {{4, 5, 6}, {6, 5, 4}}, 3},
        {"an edge at the place of another", {{7, 8, 4}}, 1},
        {"two corners at one place", {{0, 7, 1}}, 0},
    };
    for (const auto& c : cases) {
        CTestMesh mesh = pyramid;
        // These become points 4 to 8. Points 7 and 8 lie where 0 and 1 are, so a face on 7 and 8
        // meets the pyramid's edge by place and not by index, while {0, 7, 1} has two corners at
        // one place and adds nothing.
        mesh.points.insert(mesh.points.end(), {{5, 0, 0}, {6, 0, 0}, {5, 1, 0}, {0, 0, 0}, {0, 0, 1}});
        mesh.faces.insert(mesh.faces.end(), c.faces.begin(), c.faces.end());
        const auto object = mesh.Make();
        EXPECT_EQ(CountTouchingEdges(*object->GetPointList(), *object->GetFaceList()), c.touching) << c.name;
    }
}

TEST(OpenBorders, WhatTouchedBeforeIsNoNews) {
    CTestMesh mesh = MakeBall(8);
    // Moves the ball away from the pyramids, which stand at the origin.
    for (CPoint& p : mesh.points) p = p + CPoint(9, 0, 0);
    // The pyramids lie on opposite sides of the z axis and have just the edge from (0, 0, 0) to
    // (0, 0, 1) in common.
    for (const float side : {2.0f, -2.0f}) AddPyramid(mesh, side);
    CTestScene test{mesh};
    bool cancelled;
    test.optimizer.Optimize(0.2, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    const C3DExtObject& object = *FindObjects<C3DExtObject>(test.scene.Get())[0].object;
    // The old touching edge must still be there, or a count of no new ones would prove nothing.
    ASSERT_EQ(CountTouchingEdges(*object.GetPointList(), *object.GetFaceList()), 1u);
    EXPECT_EQ(test.optimizer.CountNewTouchingEdges(), 0u);

    test.optimizer.ComputeLevels();
    test.optimizer.SetMultiresolutionRatio(0.2, 0, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_EQ(test.optimizer.CountNewTouchingEdges(), 0u);
}

TEST(OpenBorders, WhatTouchedBeforeMayTouchMore) {
    CTestMesh mesh;
    for (const float side : {2.0f, -2.0f}) AddPyramid(mesh, side);
    // Points 4 and 5 are the axis points of the second pyramid. Its faces now use 0 and 1, so the
    // pyramids meet by index and not just by place.
    for (auto& face : mesh.faces)
        for (int& point : face)
            if (point == 4 || point == 5) point -= 4; // so that one edge has four faces
    for (const bool isAlone : {true, false}) {
        CTestScene test{mesh, isAlone ? CTestMesh() : mesh};
        // Shows the first object a second time, so a scene of two full meshes has three nodes to
        // count.
        auto* const again = new C3DSceneNode;
        again->SetObject(CRef<C3DExtObject>::Share(FindObjects<C3DExtObject>(test.scene.Get())[0].object).Detach());
        test.scene->AddNode(nullptr, again);
        // Of 8 faces a quarter is 2. Two faces on the same corners touch at three edges, one of
        // which did so before. Two new ones at each of three nodes make 6.
        const size_t touching = isAlone ? 0 : 6; // where two faces are left, at two edges more than before
        bool cancelled;
        test.optimizer.Optimize(0.25, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        EXPECT_EQ(test.optimizer.CountNewTouchingEdges(), touching);

        test.optimizer.ComputeLevels();
        test.optimizer.SetMultiresolutionRatio(0, 0, SIZE_FACES | SIZE_BY_RATIO);
        EXPECT_EQ(test.optimizer.CountNewTouchingEdges(), touching);
    }
}
