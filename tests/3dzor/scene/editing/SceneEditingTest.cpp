/*
 * Restructures a small tree of groups and meshes and checks that what stays visible doesn't move,
 * then moves and lists the texture files of a scene. The tree is compared as text from Outline,
 * with children in brackets behind their parent. The fixture notes where the first points of both
 * wheels lie before a test changes anything, and ExpectSamePlaces compares them with the current
 * ones. The texture tests work on real files in a temporary folder, and tell copies apart by their
 * contents.
 */
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/files/FilePath.h"

#include <gtest/gtest.h>

namespace {

/// A car turned and moved as a whole, with an axle that carries two wheels.
class SceneEditing : public testing::Test {
protected:
    // Car turns by a quarter around z and moves by 100, Axle moves by 10 and Right by 1. A
    // transform that gets lost, or is applied in the wrong order, therefore puts a wheel visibly
    // elsewhere.
    SceneEditing() {
        car = AddNode(*scene, L"Car", new C3DGroup);
        Move(car, 100, 0, 0);
        car->AddKey(0, C3DRotateKey(1.5707964f, C3DTVector<float>(0, 0, 1)));
        axle = AddNode(*scene, L"Axle", new C3DGroup, car);
        Move(axle, 0, 10, 0);
        left = AddNode(*scene, L"Left", MakeSquare(), axle);
        right = AddNode(*scene, L"Right", MakeSquare(), axle);
        Move(right, 1, 0, 0);
        // The places are noted last, when the keys of all parents are set.
        places = {GetFirstPoint(left), GetFirstPoint(right)};
    }
    // Reads the nodes left and right, so it may only be called while both still exist. The
    // tolerance leaves room for transforms that were multiplied into one another.
    void ExpectSamePlaces() const {
        const C3DTPoint<float> now[] = {GetFirstPoint(left), GetFirstPoint(right)};
        for (int i = 0; i < 2; i++) EXPECT_LT(Distance(now[i], places[i]), 1e-4) << i;
    }

    CRef<C3DScene> scene{C3DScene::Create()};
    // Plain pointers into the tree of the scene. They don't keep a node alive, so one that an
    // operation removes must not be used afterwards.
    C3DSceneNode *car, *axle, *left, *right;
    std::vector<C3DTPoint<float>> places;
};

}

TEST_F(SceneEditing, DissolvedGroupsLeaveTheirChildrenInPlace) {
    scene->RemoveGroups();
    EXPECT_EQ(Outline(*scene), "Left Right");
    ExpectSamePlaces();
}

TEST_F(SceneEditing, DeletedNodesLeaveTheirChildrenInPlace) {
    class CByName : public C3DFilter {
        bool ProcessNode(const C3DSceneNode* node) const override { return node->GetName() == L"Axle"; }
    } isAxle;
    // Only Axle matches, so its wheels move up to Car and have to take over its shift by 10.
    scene->DeleteNodes(nullptr, &isAxle);
    // The children arrive under Car in reverse order, and the test holds on to that.
    EXPECT_EQ(Outline(*scene), "Car(Right Left)");
    ExpectSamePlaces();
}

TEST_F(SceneEditing, GroupsThatHoldNothingGo) {
    auto* mesh = AddNode(*scene, L"Mesh", MakeSquare());
    AddNode(*scene, L"Inner", new C3DGroup, AddNode(*scene, L"Outer", new C3DGroup, mesh));
    // Inner is empty and goes, which leaves Outer empty, so that goes as well.
    scene->CleanGroups(true);
    EXPECT_EQ(Outline(*scene), "Car(Axle(Left Right)) Mesh") << "the mesh stays, though nothing is left below it";
    // With false, groups around a single node are dissolved too. Car holds only Axle and goes,
    // while Axle holds two wheels and stays.
    scene->CleanGroups(false);
    EXPECT_EQ(Outline(*scene), "Axle(Left Right) Mesh") << "a group around a single node";
    ExpectSamePlaces();
}

TEST_F(SceneEditing, ChildrenOfMeshesGetGroupsOfTheirOwn) {
    auto* tyre = AddNode(*scene, L"Tyre", MakeSquare(), right);
    const C3DTPoint<float> place = GetFirstPoint(tyre);
    EXPECT_TRUE(scene->MakeGroupForChilds(nullptr));
    // Tyre leaves the mesh Right for a new group of its own name beside it. It has to keep its
    // place without Right as its parent.
    EXPECT_EQ(Outline(*scene), "Car(Axle(Left Right Tyre(Tyre)))");
    EXPECT_LT(Distance(GetFirstPoint(tyre), place), 1e-4);
    // No mesh has children any more, so a second call has nothing to do and says so.
    EXPECT_FALSE(scene->MakeGroupForChilds(nullptr));
}

TEST_F(SceneEditing, ConcatenatingKeepsEverythingWhereItIs) {
    // Without removal of the sources, the new node isn't part of the scene and belongs to the
    // caller, who deletes it.
    auto* copy = scene->Concatenate(nullptr, L"All", nullptr, false, nullptr, false);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy->GetGeomObject()->GetFaceNbr(), 4);
    delete copy;
    EXPECT_EQ(Outline(*scene), "Car(Axle(Left Right))");
    ExpectSamePlaces();

    // This time the sources go, and the groups they leave empty with them. The pointers left and
    // right are no longer valid, so the places are read from the new mesh.
    auto* all = scene->Concatenate(nullptr, L"All", nullptr, true, nullptr, false);
    EXPECT_EQ(Outline(*scene), "All");
    ASSERT_EQ(all->GetGeomObject()->GetPointNbr(), 8);
    EXPECT_LT(Distance(GetFirstPoint(all), places[0]), 1e-4);
    // The points are strung together without merging: 0 to 3 come from Left, 4 to 7 from Right.
    EXPECT_LT(Distance(*all->GetGeomObject()->GetPointList()->ElementAt(4), places[1]), 1e-4);
}

TEST_F(SceneEditing, OneObjectForEachMaterial) {
    const unsigned red = scene->CreateNewMaterial()->GetMaterialID();
    scene->GetMaterialByID(red)->SetName(L"Red");
    // One face of each square becomes red, the other gets the missing material. Both results
    // therefore draw on both squares, and sorting whole meshes wouldn't do.
    left->GetGeomObject()->GetFaceList()->GetMaterials()[0] = red;
    right->GetGeomObject()->GetFaceList()->GetMaterials()[1] = red;
    for (int i = 0; i < 2; i++) // a material that the table lacks
        (i ? left : right)->GetGeomObject()->GetFaceList()->GetMaterials()[i] = red + 50;
    EXPECT_EQ(scene->ConcatenateByMaterials(nullptr, true, nullptr), 2);
    // A material that isn't in the table still gets an object, named by its number.
    EXPECT_EQ(Outline(*scene), "Red Material " + std::to_string(red + 50));
    EXPECT_EQ(scene->GetFaceNbr(), 4);
}

TEST_F(SceneEditing, TurningBackRestoresTheScene) {
    for (const _UP_AXIS_MODE mode : {UP_AXIS_Z, UP_AXIS_X}) {
        scene->OrientScene(mode, true);
        // The scene must really have turned, or the way back would prove nothing.
        EXPECT_GT(Distance(GetFirstPoint(right), places[1]), 1);
        scene->OrientScene(mode, false);
        ExpectSamePlaces();
    }
    EXPECT_TRUE(scene->SwapCoordinates(0x44));
    EXPECT_NEAR(GetFirstPoint(left).z, -places[0].y, 1e-4);
    EXPECT_FALSE(scene->SwapCoordinates(0));
}

TEST(SceneTextures, CopiesNeverReplaceOtherFiles) {
    const TemporaryFolder folder;
    const CRef<C3DScene> scene(C3DScene::Create());
    // Two different pictures named wood.png, the first of them once more, one that doesn't exist,
    // and one named relative to the scene.
    const CString pictures[] = {folder.Write("a/wood.png", "oak"), folder.Write("b/wood.png", "pine"),
                                folder.Write("a/wood.png", "oak"), folder.File("gone.png"), L"Textures/steel.png"};
    folder.Write("out/Textures/steel.png", "steel");
    scene->SetFilename(CFileNameSpec(folder.File("out/model.obj"), 0));
    for (const CString& picture : pictures)
        scene->CreateNewMaterial()->AddMaterialMap(picture, unsigned(-1), MAP_DIFFUSE, PROJECTION_UV);
    CMaterialMap& glass = *(*WalkMaterials(*scene).begin())->GetDiffuseMaps();
    glass.SetAlphaFileName(folder.Write("a/holes.png", "holes"));
    // The name is already taken in the target folder by a file with other contents, so neither oak
    // nor pine may be stored under it.
    folder.Write("out/Textures/wood.png", "somebody's");

    CSceneExportOptions options;
    options.m_namedPictures |= 1; // that of the alpha, too
    EXPECT_TRUE(scene->MoveTextures(folder.File("out/model.obj"), L"./Textures/", &options));
    EXPECT_EQ(folder.Read("out/Textures/wood.png"), "somebody's");
    CStringArray files;
    scene->GetLinkedFiles(files);
    ASSERT_EQ(files.GetSize(), 5);
    const char* expected[] = {"oak", "pine", "oak"};
    for (int i = 0; i < 3; i++) {
        EXPECT_EQ(fileStripName(files[i]), folder.File("out/Textures/"));
        // The names of the copies are up to MoveTextures, so the contents tell whether the right
        // picture arrived.
        EXPECT_EQ(folder.Read("out/Textures/" + ToUtf8(fileStripPath(files[i]))), expected[i]) << ToUtf8(files[i]);
    }
    EXPECT_EQ(files[0], files[2]) << "one copy serves both materials";
    EXPECT_EQ(std::filesystem::status(ToUtf8(files[0])).permissions(),
              std::filesystem::status(ToUtf8(pictures[0])).permissions());
    // A picture that can't be found keeps its path, and the call still counts as a success.
    EXPECT_EQ(files[3], pictures[3]);
    EXPECT_EQ(files[4], pictures[4]) << "it lies there already";
    EXPECT_EQ(glass.GetAlphaFileName(), folder.File("out/Textures/holes.png"));

    // Where no folder or no file can be made.
    EXPECT_FALSE(scene->MoveTextures(folder.File("out/model.obj"), L"Textures/steel.png/below/", &options));
    EXPECT_THROW(scene->MoveTextures(folder.File("out/model.obj"), L"/proc/", &options), CFileException);
}

TEST(SceneTextures, FoldersAreListedOnce) {
    const TemporaryFolder folder;
    folder.Write("Pictures/x", "");
    const CRef<C3DScene> scene(C3DScene::Create());
    // The working directory belongs to the whole process, so it is put back before anything is
    // checked.
    const std::filesystem::path before = std::filesystem::current_path();
    current_path(folder.Path());
    EXPECT_TRUE(scene->AddTexturePath(L"Pictures"));
    current_path(before);
    // The folder was added by a relative name from another working directory. It is recognised
    // here only if its full path was stored.
    EXPECT_FALSE(scene->AddTexturePath(folder.File("Pictures/")));
    EXPECT_FALSE(scene->AddTexturePath(folder.File("Nothing")));
    CStringArray folders;
    ASSERT_EQ(scene->GetTexturePaths(folders, true), 1);
    EXPECT_TRUE(fileIsSameDir(folders[0], folder.File("Pictures/x"))) << ToUtf8(folders[0]);
    scene->SetSmoothMode(_NormalSmoothMode(3));
    EXPECT_EQ(scene->GetTexturePaths(folders, true), 1) << "other settings leave the list alone";
}
