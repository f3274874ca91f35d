/*
 * Builds scenes in memory, copies, joins, converts or bakes them, and checks the result against
 * the source. Where a whole scene has to stay the same, its text from CSceneDescription is taken
 * before the operation and compared afterwards, so a change in anything described shows up. Other
 * tests walk the nodes to list their names with their depth, or compare node matrices at given
 * times. The creators that some calls take decide which objects the new nodes show, and the
 * creator defined here brings in a class that the scene code doesn't know.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

/// Stands for an object kind that a program brings.
class CSpecialObject : public C3DObject {
public:
    CSpecialObject(C3DPointList* points, C3DFaceList* faces, CDependentChannels* channels)
        : C3DObject(points, faces, channels) {}
};

// Replaces meshes by CSpecialObject and leaves other kinds to the base class. The conversion test
// recognises its work by a dynamic_cast to that class.
class CSpecialCreator : public C3DObjectCreator {
public:
    // Returns a new object that stands on the same points, faces and channels as the old mesh. An
    // object that is no C3DObject gets whatever the plain creator decides.
    C3DBaseObject* ConvertToType(const C3DSceneNode* node, const C3DBaseObject* object) override {
        const auto* mesh = ObjectAs<C3DObject>(object);
        if (!mesh) return C3DObjectCreator::ConvertToType(node, object);
        // The lists are shared, not copied, so each needs one more reference for the new object.
        // Without it, two objects would hold a list that counts only one of them, and the list
        // would go while still in use.
        mesh->GetPointList()->AddRef();
        mesh->GetFaceList()->AddRef();
        mesh->GetChannels()->AddRef();
        auto* special = new CSpecialObject(mesh->GetPointList(), mesh->GetFaceList(), mesh->GetChannels());
        // The constructor gets only the three lists, so the flags of the old object have to be
        // carried over separately.
        special->InheritFlags(*object);
        return special;
    }
};

// Gives the first node of that name in walk order, or null. The tests use the result without a
// check, so they may only ask for names that the scene holds.
C3DSceneNode* Find(const C3DScene& scene, const wchar_t* name) {
    for (const auto& [node, object] : WalkNodes(scene))
        if (node->GetName() == name) return node;
    return nullptr;
}

// Puts one dot before a name for each level of depth, so a flat list of strings shows the tree: a
// Cube inside a top-level Group reads ".Cube", the Group itself "Group".
std::vector<std::string> GetNames(const C3DScene& scene) {
    std::vector<std::string> names;
    for (const auto& [node, object] : WalkNodes(scene))
        names.push_back(std::string(scene.GetNodeDepth(node), '.') + ToUtf8(node->GetName()));
    return names;
}

using Names = std::vector<std::string>;

}

TEST(SceneCopy, KeepsEverything) {
    const CRef<C3DScene> scene = MakeFullScene();
    const std::string before = CSceneDescription::Of(*scene);
    const CRef<C3DScene> copy(scene->Copy());
    ASSERT_TRUE(copy);
    EXPECT_EQ(CSceneDescription::Of(*copy), before);
    // The source is described a second time, because copying must not alter it either.
    EXPECT_EQ(CSceneDescription::Of(*scene), before);
    // Nodes keep their IDs in the copy, so an ID taken from the source finds its counterpart
    // there.
    EXPECT_EQ(Find(*copy, L"Cube")->GetNodeID(), Find(*scene, L"Cube")->GetNodeID());
    // What happens to the copy stays there.
    copy->ConvertToGlobalCoordinates();
    // Baking changes the copy's nodes and geometry, and the new name one of its materials. If the
    // two scenes shared any of these, the source's description would no longer match.
    copy->GetMaterialByName(L"Wood")->SetName(L"Oak");
    EXPECT_EQ(CSceneDescription::Of(*scene), before);
}

// Both scenes come from the same function, so the names in the second one are already taken in the
// first. The nodes double nonetheless: none is merged or dropped. A null scene is refused with
// false.
TEST(SceneCopy, JoinsAnotherScene) {
    const CRef<C3DScene> scene = MakeFullScene(), other = MakeFullScene();
    const int nodes = scene->GetNodeNbr();
    ASSERT_TRUE(scene->AddScene(0, other.Get()));
    EXPECT_EQ(scene->GetNodeNbr(), 2 * nodes);
    EXPECT_EQ(scene->GetMaterialNumber(), 4);
    EXPECT_FALSE(scene->AddScene(0, nullptr));
}

// Joins a scene in inches to one in metres. The joined nodes have to be scaled to the target's
// unit, and the relative texture names, which are the same in both scenes, have to lead to the
// files of the scene they came from.
TEST(SceneCopy, JoinsASceneOfAnotherUnit) {
    const TemporaryFolder folder;
    const auto make = [&](const char* name, double centimetres) {
        // Both folders get files of the same names, so a texture looked up from the wrong folder
        // would still be found. Only the full paths checked at the end tell them apart.
        folder.Write(std::string(name) + "/own.txt", name);
        folder.Write(std::string(name) + "/color.txt", name);
        CRef<C3DScene> scene(new C3DScene);
        scene->SetScaleFactor(centimetres);
        // Relative texture names are looked up from the folder of this file name. The scene file
        // itself isn't written.
        scene->SetFilename(CFileNameSpec(folder.File(std::string(name) + "/scene.obj"), 0));
        for (const wchar_t* texture : {L"color.txt", L"own.txt"})
            scene->CreateNewMaterial()->AddMaterialMap(texture, 0, MAP_DIFFUSE, PROJECTION_UV);
        AddNode(*scene, nullptr, new C3DDummy, L"Dummy")
            ->CreateKey<C3DVectorKey>(0, kTranslationKey)
            .SetVector({1.0f, 2.0f, 3.0f});
        return scene;
    };
    const CRef<C3DScene> metres = make("a", 100), inches = make("b", 2.54);
    ASSERT_TRUE(metres->AddScene(0, inches.Get()));
    // The target keeps its unit, and the nodes that join it adapt.
    EXPECT_EQ(metres->GetScaleFactor(), 100);
    C4x4TMatrix<float> matrix;
    // The first child is the target's own dummy, which must not be scaled along with the new one.
    metres->GetChildNode()->GetNodeTM(0, matrix);
    EXPECT_LT(Distance(matrix.GetColumn(3), C3DTVector<float>(1.0f, 2.0f, 3.0f)), 1e-6);
    metres->GetRightNode(metres->GetChildNode())->GetNodeTM(0, matrix);
    // The joined dummy stands to the right of the first. One inch is 2.54 cm and the target's unit
    // 100 cm, so 1, 2 and 3 inches become 0.0254, 0.0508 and 0.0762.
    EXPECT_LT(Distance(matrix.GetColumn(3), C3DTVector<float>(0.0254f, 0.0508f, 0.0762f)), 1e-6);
    std::vector<std::string> textures;
    for (const C3DMaterial* material : WalkMaterials(*metres))
        textures.push_back(ToUtf8(material->GetDiffuseMaps()->GetFilePath(metres.Get())));
    const auto path = [&](const char* name) { return ToUtf8(folder.File(name)); };
    EXPECT_EQ(textures, (Names{path("a/color.txt"), path("a/own.txt"), path("b/color.txt"), path("b/own.txt")}));
}

// Takes a material with a relative texture from a scene in folder a to one in folder b, in four
// ways. The picture exists only in a, so the name "wood.txt" would lead nowhere if it arrived
// unchanged.
TEST(SceneCopy, TexturesAreFoundFromAnotherFolder) {
    const TemporaryFolder folder;
    folder.Write("a/wood.txt", "");
    folder.Write("b/scene.obj", "");
    const CFileNameSpec elsewhere(folder.File("b/scene.obj"), 0);
    const struct {
        const char* name;
        void (*go)(C3DScene& source, C3DScene& target);
    } ways[] = {
        {"children", [](C3DScene& source, C3DScene& target) { source.CopyChilds(&target, nullptr, nullptr, 0); }},
        {"a node",
         [](C3DScene& source, C3DScene& target) { source.CopyNode(&target, nullptr, source.GetChildNode(), 0); }},
        {"a moved node",
         [](C3DScene& source, C3DScene& target) { source.Move(&target, target.GetRoot(), source.GetChildNode(), 0); }},
        {"the scene",
         [](C3DScene& source, C3DScene& target) {
             // The source first moves to the target's file name and then joins it. The texture
             // must survive the move, since from then on both scenes look from the same folder.
             source.MoveToFile(target.GetFilename());
             target.AddScene(COPY_NO_SETTINGS, &source);
         }},
    };
    for (const auto& way : ways) {
        const CRef<C3DScene> source(new C3DScene), target(new C3DScene);
        source->SetFilename(CFileNameSpec(folder.File("a/scene.obj"), 0));
        target->SetFilename(elsewhere);
        source->CreateNewMaterial()->AddMaterialMap(L"wood.txt", 0, MAP_DIFFUSE, PROJECTION_UV);
        // Nothing here assigns the material to the dummy, so the copied or moved node has to bring
        // along a material that it doesn't use.
        AddNode(*source, nullptr, new C3DDummy, L"Dummy");
        way.go(*source, *target);
        const C3DMaterial* const material = *WalkMaterials(*target).begin();
        ASSERT_TRUE(material) << way.name;
        EXPECT_EQ(material->GetDiffuseMaps()->GetFilePath(target.Get()), folder.File("a/wood.txt")) << way.name;
    }
}

// Copies the same scene with different flags and compares the outline of what is left, then checks
// that the remaining nodes didn't move.
TEST(SceneCopy, LeavesOutWhatFlagsSay) {
    const CRef<C3DScene> scene = MakeFullScene();
    // The nodes are listed in walk order with their depth. COPY_NO_GROUPS alone drops Group with
    // Cube, Curve and Camera in it, while COPY_FLAT beside it saves these three and brings them to
    // the top level.
    const struct {
        const char* name;
        int flags;
        Names nodes;
    } cases[] = {
        {"hidden", COPY_NO_HIDDEN, {"Group", ".Cube", ".Curve", ".Camera", "Patch", "Dummy", "Light"}},
        {"groups with all below", COPY_NO_GROUPS, {"Instance", "Patch", "Dummy", "Light"}},
        {"curves and patches",
         COPY_NO_CURVES | COPY_NO_PATCHES,
         {"Group", ".Cube", ".Camera", "Instance", "Dummy", "Light"}},
        {"groups alone",
         COPY_NO_GROUPS | COPY_FLAT,
         {"Cube", "Curve", "Camera", "Instance", "Patch", "Dummy", "Light"}},
        {"all but the selection", COPY_ONLY_SELECTED, {"Light"}},
        {"children", COPY_NO_CHILDREN, {"Group", "Instance", "Patch", "Dummy", "Light"}},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> copy(scene->Copy(c.flags));
        ASSERT_TRUE(copy) << c.name;
        EXPECT_EQ(GetNames(*copy), c.nodes) << c.name;
        // Whoever remains stays in place.
        for (const auto& [node, object] : WalkNodes(*copy)) {
            // A node that lost its group must have taken over the group's share of its placement.
            // Therefore the full node matrices are compared at time 0, column by column, with room
            // for rounding.
            C4x4TMatrix<float> matrix, expected;
            node->GetNodeTM(0, matrix);
            Find(*scene, node->GetName())->GetNodeTM(0, expected);
            for (int column = 0; column < 4; column++)
                EXPECT_LT(Distance(matrix.GetColumn(column), expected.GetColumn(column)), 1e-5) << c.name;
        }
    }
    // Only Cube is selected now, not the Group around it. The copy leaves the group out and puts
    // Cube at the top level, hence the name without a dot.
    scene->SelectNone();
    Find(*scene, L"Cube")->SetFlag(NODE_SELECTED, true);
    EXPECT_EQ(GetNames(*CRef(scene->Copy(COPY_ONLY_SELECTED))), Names{"Cube"});
    // Dummy has no nodes below it, so a copy that starts there gives null instead of an empty
    // scene.
    EXPECT_EQ(scene->Copy(0, Find(*scene, L"Dummy")), nullptr);
}

// Cube and Instance show one object in the source. Copied by two separate calls, they still share
// one if both calls get the same creator, which remembers what it made. Without a creator, each
// call makes an object of its own.
TEST(SceneCopy, SharesObjectsWithinOneFactory) {
    const CRef<C3DScene> scene = MakeFullScene();
    // Copies both nodes one after the other and tells whether the copies show the same object.
    const auto copyBoth = [&](C3DScene& destination, C3DObjectCreator* creator) {
        for (const wchar_t* name : {L"Cube", L"Instance"})
            scene->CopyNode(&destination, nullptr, Find(*scene, name), COPY_SOURCE_NODES, creator);
        return Find(destination, L"Cube")->GetBaseObject() == Find(destination, L"Instance")->GetBaseObject();
    };
    C3DObjectCreator creator;
    for (int i = 0; i < 2; i++) { // also into a second scene, when the first is gone
        const CRef<C3DScene> shared(new C3DScene);
        EXPECT_TRUE(copyBoth(*shared, &creator));
        // The count is 2 in the second round as well. The creator must not hand out the first
        // scene's object again in a way that still counts the nodes there.
        EXPECT_EQ(Find(*shared, L"Cube")->GetBaseObject()->GetInstanceCount(), 2);
        // COPY_SOURCE_NODES lets a copied node lead back to the node it was made from.
        EXPECT_EQ(C3DScene::GetSourceNode(Find(*shared, L"Cube")), Find(*scene, L"Cube"));
    }
    const CRef<C3DScene> separate(new C3DScene);
    EXPECT_FALSE(copyBoth(*separate, nullptr));

    C3DMeshObjectCreator meshes; // makes one of everything but the curve, even of the camera
    EXPECT_EQ(CRef(scene->Copy(0, nullptr, &meshes))->GetNodeNbr(nullptr, OBJECT_POLYGON), scene->GetNodeNbr() - 1);
}

TEST(SceneConversion, ReplacesObjectsWhereverTheyAreShown) {
    const CRef<C3DScene> scene = MakeFullScene();
    const std::string before = CSceneDescription::Of(*scene);
    C3DObjectCreator plain;
    // The plain creator finds nothing to replace, so the result counts real replacements and not
    // the objects looked at.
    EXPECT_EQ(scene->ConvertToType(nullptr, &plain), 0);
    CSpecialCreator creator;
    EXPECT_EQ(scene->ConvertToType(nullptr, &creator), 2);
    // Instance must show the new object too. Otherwise it would go on showing the old one, and the
    // description alone might not tell.
    EXPECT_NE(dynamic_cast<CSpecialObject*>(Find(*scene, L"Instance")->GetBaseObject()), nullptr);
    EXPECT_EQ(CSceneDescription::Of(*scene), before);
}

// Baking moves the transforms of nodes into the geometry. The root is scaled by 2 first, so that
// its matrix has to reach everything below it as well.
TEST(SceneBaking, MovesNothing) {
    const CRef<C3DScene> scene = MakeFullScene();
    C4x4TMatrix<float> scale;
    scale.SetScale(2, 2, 2);
    scene->GetRoot()->CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(scale);
    const std::string before = CSceneDescription::Of(*scene, true);

    // At first only the part at Group is baked, which takes the keys from Cube while the rest of
    // the scene stays as it was.
    scene->ConvertToGlobalCoordinates(Find(*scene, L"Group"));
    EXPECT_EQ(Find(*scene, L"Cube")->GetKeyNbr(), 0);
    EXPECT_EQ(CSceneDescription::Of(*scene, true), before);
    // The second round meets a scene that is already baked and must change nothing; a transform
    // applied twice would show in the description.
    for (int i = 0; i < 2; i++) {
        scene->ConvertToGlobalCoordinates();
        EXPECT_EQ(scene->GetRoot()->GetKeyNbr() + Find(*scene, L"Group")->GetKeyNbr(), 0);
        EXPECT_EQ(CSceneDescription::Of(*scene, true), before);
    }
}

// A move that is small in absolute terms but twice the size of the cube must not be taken for no
// move at all.
TEST(SceneBaking, KeepsTinyMoves) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DSceneNode* cube = CreateCube({}, 0.002, 0.002, 0.002, false, 0, 0);
    scene->AddNode(nullptr, cube);
    cube->CreateKey<C3DVectorKey>(0, kTranslationKey).SetVector({0.004f, 0.0f, 0.0f});
    scene->ConvertToGlobalCoordinates();
    // The corner lies half an edge from the middle, at 0.001, and the move adds 0.004. If the move
    // were dropped, x would stay 0.001.
    EXPECT_FLOAT_EQ(cube->GetGeomObject()->GetPointList()->ElementAt(0)->x, 0.005f);
}

// Compares a child's matrices before and after it leaves a turned parent, at times between its two
// keys and also at 11, past the last one.
TEST(SceneBaking, LetsAChildLeaveItsParent) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DSceneNode* parent = AddNode(*scene, nullptr, new C3DGroup, L"Parent");
    C3DSceneNode* child = AddNode(*scene, parent, new C3DDummy, L"Child");
    parent->CreateKey<C3DRotateKey>(0, kRotationKey).SetRotation(1, {0.0f, 1.0f, 0.0f});
    parent->CreateKey<C3DVectorKey>(0, kPivotKey).SetVector({5.0f, 0.0f, 0.0f}); // its own alone
    child->CreateKey<C3DVectorKey>(0, kTranslationKey).SetVector({1.0f, 0.0f, 0.0f});
    child->CreateKey<C3DVectorKey>(10, kTranslationKey).SetVector({3.0f, 0.0f, 0.0f});
    std::vector<C4x4TMatrix<float>> before(12);
    for (int t = 0; t < 12; t++) child->GetNodeTM(t, before[t]);
    // The parent's transform has to go into the child's keys while the child still hangs below it.
    // Moving the child first would lose the turn.
    scene->MergeMatrixKeyframes(parent, child);
    scene->MoveNode(child, scene->GetRoot());
    for (int t = 0; t < 12; t++) {
        C4x4TMatrix<float> after;
        child->GetNodeTM(t, after);
        for (int column = 0; column < 4; column++)
            EXPECT_LT(Distance(after.GetColumn(column), before[t].GetColumn(column)), 1e-6) << t;
    }
}

// A chain of 50000 nodes, one below another, and as many at the top level. Code that calls itself
// once per level could run out of stack here, and code that searches all nodes for each node would
// take far too long.
TEST(Scene, HandlesManyNodes) {
    constexpr int kNodes = 100000;
    const CRef<C3DScene> scene(new C3DScene);
    C3DBaseObject* shared = new C3DDummy;
    C3DSceneNode* chain = AddNode(*scene, nullptr, shared, L"");
    for (int i = 1; i < kNodes; i++) { // half side by side, half below one another, all sharing a few objects
        C3DSceneNode* node =
            AddNode(*scene, i % 2 ? nullptr : chain, i % 100 ? scene->CreateObjectInstance(shared) : new C3DDummy, L"");
        // Later instances refer to the newest object, so each object ends up with a run of 100
        // nodes that show it.
        shared = node->GetBaseObject();
        node->CreateKey<C3DVectorKey>(0, kTranslationKey).SetVector({0.5f, 0.0f, 0.0f});
        if (i % 2 == 0) chain = node;
    }
    const CRef<C3DScene> copy(scene->Copy());
    const CRef<C3DScene> loaded = LoadScene(Stored(*copy));
    EXPECT_EQ(loaded->GetNodeNbr(), kNodes);
    C3DObjectCreator creator;
    loaded->ConvertToType(nullptr, &creator);
    loaded->ConvertToGlobalCoordinates();
    // There are 1000 objects with 100 nodes each. One node of each can keep its object and 99 need
    // their own, which makes 99000 new ones.
    EXPECT_EQ(copy->DeleteInstanciation(), kNodes - kNodes / 100);
    loaded->RemoveAllNodes();
    EXPECT_EQ(loaded->GetNodeNbr(), 0);
}
