/*
 * Checks what a scene does as a whole with its nodes, objects and materials: limits of time,
 * units, smoothing, patch levels, copies, the default material and the moving of nodes. Each test
 * builds a small scene with AddNode, changes it through C3DScene and then reads the effect at a
 * node, an object or the scene's totals.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/objects/Patch.h"
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

#include <tuple>

TEST(Scene, TimeStaysWithinTheKeysOfAllNodes) {
    const CRef<C3DScene> scene(new C3DScene);
    AddNode(*scene, nullptr, new C3DDummy, L"early")->CreateKey(4, kTranslationKey);
    AddNode(*scene, nullptr, new C3DDummy, L"late")->CreateKey(10, kScaleKey);
    EXPECT_EQ(scene->GetKeyTime(0, KEY_AFTER, 0), 4);
    EXPECT_EQ(scene->GetKeyTime(20, KEY_BEFORE, 0), 10);
    // With 0 as id a key of either kind counts; asking for scale keys passes over the translation
    // key at 4.
    EXPECT_EQ(scene->GetKeyTime(0, KEY_AFTER, kScaleKey), 10);
    // A time behind the last key is cut to that key, 10. The 11 below is cut to 10 too, which is
    // already the current time, so nothing changes and the answer is false.
    EXPECT_TRUE(scene->SetCurrentTime(99));
    EXPECT_EQ(scene->GetTickCount(), 10);
    EXPECT_FALSE(scene->SetCurrentTime(11));
}

TEST(Scene, ConvertsLengthsToItsUnit) {
    const CRef<C3DScene> scene(new C3DScene);
    scene->SetScaleFactor(0);
    EXPECT_FALSE(scene->IsUnitDefined());
    scene->SetScaleFactor(2.54);
    scene->SetUnit(UNIT_METER);
    // 100 units of 2.54 centimetres are 254 centimetres, or 2.54 metres.
    EXPECT_DOUBLE_EQ(scene->ConvertToUnit(100), 2.54);
}

TEST(Scene, SmoothingReachesTheNormalsOfObjectsThatHaveNoneOfTheirOwn) {
    const CRef<C3DScene> scene(new C3DScene);
    const auto addFold = [&] {
        // Two triangles that share the edge from point 0 to point 1 and stand at a right angle,
        // about 1.57. An angle of 2 smooths that edge, one of 0.1 does not.
        C3DObject* fold = MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 1, 2}, {1, 0, 3}});
        AddNode(*scene, nullptr, fold, L"fold");
        return fold;
    };
    const auto isSmooth = [](C3DObject* fold) {
        const CFaceList& faces = *fold->GetPointNormalChannel()->GetFaceList();
        // Both corners are point 0. The edge is smooth if they use the same normal.
        return faces.GetCorners(0)[0] == faces.GetCorners(1)[1];
    };
    C3DObject *following = addFold(), *own = addFold();
    own->SetSmoothAngle(0.1f);
    EXPECT_FALSE(isSmooth(following));
    scene->SetSmoothAngle(2);
    scene->SetSmoothAngle(4); // more than half a turn
    EXPECT_NEAR(scene->GetSmoothAngle(), 2, 1e-6);
    EXPECT_TRUE(isSmooth(following));
    EXPECT_FALSE(isSmooth(own));
}

TEST(Scene, SetsTheLevelOfAllItsPatches) {
    const CRef<C3DScene> scene(new C3DScene);
    const CRef<C3DObject> triangle(MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}));
    C3DPatch* patch = C3DObjectCreator().GetNewPatchObject();
    ASSERT_TRUE(patch->Concatenate(scene.Get(), {triangle.Get()}));
    AddNode(*scene, AddNode(*scene, nullptr, patch, L"first"), patch->Copy(COPY_INSTANCE), L"second");
    scene->SetPatchLevel(3);
    // Each level splits a triangle into four, so level 3 gives 4 * 4 * 4 = 64 faces, and the
    // instance counts once more.
    EXPECT_EQ(scene->GetFaceNbr(), 2 * 64);
}

TEST(Scene, ACopiedCameraKeepsItsLensAndLooksAtTheCopyOfItsTarget) {
    const CRef<C3DScene> scene(new C3DScene);
    auto* camera = new C3DCamera;
    const C3DSceneNode* eye = AddNode(*scene, nullptr, camera, L"eye");
    const C3DSceneNode* target = AddNode(*scene, nullptr, new C3DDummy, L"target");
    camera->SetTarget(target->GetBaseObject());
    camera->SetFov(0.8, 0.6);
    camera->SetNearClip(2);

    const CRef<C3DScene> copy(scene->Copy());
    // A copy keeps the ids of the nodes, which is how the counterparts are found. The nodes
    // themselves are new, as the last check shows.
    const auto& copied = *ObjectAs<C3DCamera>(copy->GetNodeByID(eye->GetNodeID())->GetBaseObject());
    EXPECT_EQ(copied.GetTarget(), copy->GetNodeByID(target->GetNodeID())->GetBaseObject());
    EXPECT_EQ(std::tuple(copied.GetFovx(), copied.GetFovy(), copied.GetNearClip(), copied.GetFarClip()),
              std::tuple(0.8, 0.6, 2.0, 1000.0));
    EXPECT_TRUE(scene->IsNodeInScene(target));
    EXPECT_FALSE(copy->IsNodeInScene(target));
}

TEST(Scene, TheDefaultMaterialIsFoundByWhatItWasGiven) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DMaterial look;
    // The second round matters: the lookup must no longer go by the first colour. The default
    // material is replaced, not joined by another, so one material remains.
    for (const CRGBColor color : {CRGBColor{200, 0, 0}, CRGBColor{0, 200, 0}}) { // made first, then changed
        look.SetDiffuseColor(0, color);
        EXPECT_EQ(scene->FindMaterial(look, false), nullptr);
        scene->GetMaterialTable().SetDefaultMaterial(look);
        EXPECT_EQ(scene->FindMaterialID(look, false), 0u);
    }
    EXPECT_EQ(scene->GetMaterialNumber(), 1);
}

TEST(Scene, CleansMovesAndStillsItsNodes) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DSceneNode* group = AddNode(*scene, nullptr, C3DBaseObject::Create(OBJECT_GROUP), L"group");
    C3DSceneNode* mesh =
        AddNode(*scene, nullptr, MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}}, {{0, 1, 2}}), L"mesh");
    group->AddKey(0, C3DTranslateKey(C3DTVector<float>(5, 0, 0)));
    const auto getRightmost = [&] {
        Position min, max;
        scene->GetRoot()->GetBoundingBox(0, min, max, BOX_POINTS);
        return max.x;
    };
    scene->Clean();
    EXPECT_EQ(getRightmost(), 1) << "the point that no face uses is gone";
    // Under the group the mesh is shifted by the group's key: 1 + 5 = 6. Without keys it is back
    // at 1.
    scene->Move(scene.Get(), group, mesh, 0);
    EXPECT_EQ(getRightmost(), 6);
    scene->DeleteAllKeys();
    EXPECT_EQ(getRightmost(), 1);
}
