/*
 * Checks how scene nodes place their objects, measure their subtrees, centre their pivots and
 * share objects. The fixture hangs a cube below a group, and the tests set keys at time 0 and read
 * positions back at the same time through Place. Expected coordinates follow from the cube's
 * extent, which runs from 0 to 2 on every axis.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

namespace {

void Move(C3DSceneNode* node, float x, float y, float z) {
    node->CreateKey<C3DVectorKey>(0, kTranslationKey).SetVector({x, y, z});
}

class SceneNode : public testing::Test {
protected:
    const CRef<C3DScene> scene{new C3DScene};
    // The initialisers build on one another: the parent needs the scene, and the cube needs both,
    // so the order of these members matters.
    C3DSceneNode* parent = AddNode(*scene, nullptr, new C3DGroup, L"Parent");
    C3DSceneNode* cube = AddCube();

    C3DSceneNode* AddCube() {
        C3DSceneNode* node = CreateCube({1.0f, 1.0f, 1.0f}, 2, 2, 2, false, 0, 0);
        scene->AddNode(parent, node);
        return node;
    }
    static Position Place(const C3DSceneNode* node, Position point, bool inParent = false) {
        C4x4TMatrix<float> matrix;
        if (inParent)
            node->GetNodeLocalTM(0, matrix);
        else
            node->GetNodeTM(0, matrix);
        return Position(point, matrix);
    }
};

}

TEST_F(SceneNode, ScalesThenTurnsThenMoves) {
    Move(cube, 1, 2, 3);
    cube->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({2.0f, 2.0f, 2.0f});
    // Scaling gives (2, 0, 0), and moving then gives (3, 2, 3). The other way round it would be
    // (4, 4, 6).
    EXPECT_EQ(Place(cube, {1, 0, 0}), Position(3, 2, 3));
    Move(parent, 10, 0, 0);
    parent->CreateKey<C3DVectorKey>(0, kPivotKey).SetVector({100.0f, 0.0f, 0.0f}); // moves the parent's object alone
    cube->CreateKey<C3DVectorKey>(0, kPivotKey).SetVector({1.0f, 0.0f, 0.0f});
    // The cube's pivot shifts the point to (1, 0, 0), the scale makes it (2, 0, 0), the move (3,
    // 2, 3), and the parent's move adds 10. The parent's pivot of 100 has no part in it.
    EXPECT_EQ(Place(cube, {0, 0, 0}), Position(13, 2, 3));
    // The way through the parent's object leads to the same place.
    EXPECT_EQ(Place(parent, Place(cube, {1, 1, 1}, true)), Place(cube, {1, 1, 1}));
}

TEST_F(SceneNode, BoxesAndCentresSpanTheSubtree) {
    Move(cube, 2, 0, 0);
    C3DSceneNode* hidden = AddCube();
    hidden->SetFlag(NODE_HIDDEN, true);
    Position min, max;
    // The moved cube covers x from 2 to 4 and the hidden one 0 to 2, so together they reach from 0
    // to 4. Skipping the hidden one raises the minimum to 2.
    ASSERT_TRUE(parent->GetBoundingBox(0, min, max, BOX_POINTS));
    EXPECT_EQ(min, Position(0, 0, 0));
    EXPECT_EQ(max, Position(4, 2, 2));
    ASSERT_TRUE(parent->GetBoundingBox(0, min, max, BOX_FACES | BOX_SKIP_HIDDEN));
    EXPECT_EQ(min, Position(2, 0, 0));
    EXPECT_FALSE(parent->GetBoundingBox(0, min, max, BOX_POINTS | BOX_ONLY_SELECTED));
    // With nothing selected there is no box, and the corners are reset instead of keeping old
    // values.
    EXPECT_EQ(max, Position(0, 0, 0));
    ASSERT_TRUE(parent->GetCG(0, min));
    EXPECT_EQ(min, Position(2, 1, 1));
}

TEST_F(SceneNode, CentringThePivotMovesNothing) {
    C3DSceneNode* other = AddNode(*scene, nullptr, scene->CreateObjectInstance(cube->GetBaseObject()), L"Other");
    cube->CreateKey<C3DVectorKey>(0, kPivotKey).SetVector({5.0f, 0.0f, 0.0f});
    const auto first = [](C3DSceneNode* node) {
        return Place(node, *node->GetGeomObject()->GetPointList()->ElementAt(0));
    };
    // The second round starts from a centred pivot and must change nothing.
    for (int i = 0; i < 2; i++) {
        cube->CenterPivotOnCG({0.5f, 0.5f, 0.5f}, {});
        // The shared mesh itself moves by -1 on each axis, from (2, 2, 2) to (1, 1, 1) at this
        // point. The pivots of both nodes have to make up for it, the cube's going from (5, 0, 0)
        // to (6, 1, 1), so that neither appears to move.
        EXPECT_EQ(*cube->GetGeomObject()->GetPointList()->ElementAt(0), Position(1, 1, 1));
        EXPECT_EQ(first(cube), Position(7, 2, 2));
        EXPECT_EQ(first(other), Position(2, 2, 2));
    }
}

TEST_F(SceneNode, SharesObjectsUntilItNeedsItsOwn) {
    C3DBaseObject* object = cube->GetBaseObject();
    C3DSceneNode* other = AddNode(*scene, nullptr, scene->CreateObjectInstance(object), L"Other");
    EXPECT_EQ(object->GetInstanceCount(), 2);
    EXPECT_TRUE(*other == *cube);
    EXPECT_TRUE(other->DeleteInstanciation());
    // The first call gave the node an object of its own, so there is nothing left to separate.
    EXPECT_FALSE(other->DeleteInstanciation());
    EXPECT_NE(other->GetBaseObject(), object);
    EXPECT_EQ(object->GetInstanceCount(), 1);
    // Keeps the object alive when its last node goes; the remaining count of 1 is this reference,
    // which DeleteMe gives up at the end.
    object->AddRef(); // a holder that is no node
    scene->RemoveNode(cube);
    EXPECT_EQ(object->GetRefCount(), 1);
    DeleteMe(object);
}
