/*
 * Checks the scene that InitExport prepares for a writer, according to the flags and limits in
 * CSceneExportOptions. The tests build small scenes, prepare them and compare outline, meshes,
 * materials and names with what is expected. They also look at the log and at m_losses, where the
 * options collect what the format can't hold. Several go back to the source scene afterwards,
 * because preparing works on another scene and must leave the caller's as it was.
 */
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/objects/Patch.h"
#include "tests/3dzor/scene/TinyScene.h"

#include <gtest/gtest.h>

namespace {

std::string LogText(const CIoOptions& options) { return ToUtf8(options.GetLogText(255)); }

// Gives the first object with geometry in the order of the nodes. The object still belongs to the
// scene.
C3DGeomObject* GetFirstMesh(const C3DScene& scene) {
    C3DGeomObject* object = nullptr;
    C3DNodePos pos = scene.GetFirstNode(OBJECT_GEOMETRY);
    scene.GetNextNode(object, pos);
    return object;
}

}

TEST(SceneExport, CopiesOnlyTheMeshesThatItChanges) {
    const struct {
        const char* name;
        unsigned flags;
        int swap;
        // Whether the prepared mesh still uses the very point and face lists of the source. In the
        // second case the steps find nothing to change: the square already consists of triangles,
        // hasn't been moved and is the only object.
        bool isShared;
    } cases[] = {
        {"nothing to do", 0, 0, true},
        {"one object of triangles in place", // what most simple formats ask for
         EXPORT_CONCATENATE | EXPORT_TRIANGULATE | EXPORT_GLOBAL_COORDINATES | EXPORT_REMOVE_GROUPS |
             EXPORT_GLOBAL_CHANNELS | EXPORT_UNIQUE_NAMES,
         0, true},
        {"other axes", 0, 0x44, false},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene(C3DScene::Create());
        const auto* square = AddNode(*scene, L"Square", MakeSquare())->GetGeomObject();
        CSceneExportOptions options(c.flags);
        options.m_swap = c.swap;
        const C3DScene* prepared = scene->InitExport(options);
        ASSERT_NE(prepared, nullptr) << c.name;
        // Even when nothing is changed, the prepared scene is one of its own; only the lists
        // within it may be shared.
        ASSERT_NE(prepared, scene.Get()) << c.name;
        const C3DGeomObject* mesh = GetFirstMesh(*prepared);
        // Compares the addresses of the lists, not their contents.
        EXPECT_EQ(mesh->GetPointList() == square->GetPointList(), c.isShared) << c.name;
        EXPECT_EQ(mesh->GetFaceList() == square->GetFaceList(), c.isShared) << c.name;
        EXPECT_EQ(*square->GetPointList()->ElementAt(2), (C3DTPoint<float>{1, 1, 0})) << c.name;
        // Sharing lists must not pull the source object into the new scene or turn it into an
        // instance.
        EXPECT_EQ(square->GetScene(), scene.Get()) << c.name;
        EXPECT_FALSE(square->IsInstanciated()) << c.name;
    }
}

TEST(SceneExport, ChangesTheCopyAlone) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // One unit of the scene is 2.54 cm, so in meters each coordinate is multiplied by 0.0254.
    scene->SetScaleFactor(2.54);
    auto* square = AddNode(*scene, L"Square", MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}}));
    Move(square, 10, 0, 0);
    CSceneExportOptions options(EXPORT_GLOBAL_COORDINATES | EXPORT_TRIANGULATE);
    options.m_unit = UNIT_METER;
    const C3DGeomObject* mesh = GetFirstMesh(*scene->InitExport(options));
    EXPECT_EQ(mesh->GetFaceNbr(), 2);
    // Point 1 lies at x = 1 and its node is moved by 10, which makes 11 units or 0.2794 m. Both
    // the position of the node and the unit have gone into the point.
    EXPECT_NEAR(mesh->GetPointList()->ElementAt(1)->x, 11 * 0.0254, 1e-6);
    EXPECT_EQ(square->GetGeomObject()->GetFaceNbr(), 1);
    EXPECT_EQ(GetFirstPoint(square), (C3DTPoint<float>{10, 0, 0}));
    // The source keeps its local coordinate, and the move stays in its node.
    EXPECT_EQ(square->GetGeomObject()->GetPointList()->ElementAt(1)->x, 1);
}

TEST(SceneExport, LeavesOutWhatTheFormatLacksButNotWhatHangsBelowIt) {
    const CRef<C3DScene> scene(C3DScene::Create());
    auto* hidden = AddNode(*scene, L"Hidden", MakeSquare());
    hidden->SetFlag(NODE_HIDDEN, true);
    Move(hidden, 5, 0, 0);
    // Hangs below the hidden node, so that node can't simply be left out: its place in the scene
    // would be lost for this one.
    AddNode(*scene, L"Shown", MakeSquare(), hidden);
    AddNode(*scene, L"Camera", new C3DCamera);
    auto* alone = AddNode(*scene, L"Alone", MakeSquare());
    alone->SetFlag(NODE_HIDDEN, true);

    CSceneExportOptions options;
    const C3DScene* prepared = scene->InitExport(options);
    // The node "Hidden" stays without its mesh because it carries a child. "Alone" has none and
    // disappears.
    EXPECT_EQ(Outline(*prepared), "Hidden(Shown) Camera");
    C3DGeomObject* object = nullptr;
    C3DNodePos pos = prepared->GetFirstNode(OBJECT_GEOMETRY);
    // The first geometry is now that of "Shown", which still gets its 5 from the node above it.
    EXPECT_EQ(GetFirstPoint(prepared->GetNextNode(object, pos)), (C3DTPoint<float>{5, 0, 0}));
    EXPECT_EQ(LogText(options), "Removing object Hidden\nRemoving object Alone\n");

    options.m_flags = EXPORT_HIDDEN_OBJECTS;
    EXPECT_EQ(Outline(*scene->InitExport(options)), "Hidden(Shown) Camera Alone");

    // A merged mesh has no object left that could be hidden by itself, so this counts as a loss
    // even though the hidden objects are written.
    options.m_flags |= EXPORT_CONCATENATE; // where nothing can be hidden alone
    ASSERT_TRUE(scene->InitExport(options));
    EXPECT_EQ(ToUtf8(options.m_losses.GetSentence(false)),
              "The format can't hold which objects are hidden (they are visible now)");
}

TEST(SceneExport, NamesTheCurvesThatTheFormatLacksButNotThoseTheUserLeavesOut) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    auto* curve = new C3DCurve;
    curve->SetPointList(new C3DPointList);
    for (const float x : {0.f, 1.f}) curve->GetPointList()->Add({x, 0, 0});
    AddNode(*scene, L"Line", curve);
    // The curves are removed both times. Only when the format forces it is that a loss to report;
    // otherwise it was the user's own wish.
    for (const unsigned forced : {0u, unsigned(EXPORT_REMOVE_CURVES)}) {
        CSceneExportOptions options(EXPORT_REMOVE_CURVES);
        options.m_forcedFlags = forced;
        EXPECT_EQ(Outline(*scene->InitExport(options)), "Square");
        EXPECT_EQ(ToUtf8(options.m_losses.GetSentence(false)), forced ? "The format can't hold curves" : "");
    }
    // Takes away the square, which was added first, and leaves only the curve.
    scene->RemoveNode(scene->GetChildNode(nullptr));
    CSceneExportOptions options(EXPORT_REMOVE_CURVES);
    options.m_forcedFlags = EXPORT_REMOVE_CURVES;
    // Nothing remains after the removal, so there is no scene to write. The log then gives the
    // loss as the reason.
    EXPECT_EQ(scene->InitExport(options), nullptr);
    EXPECT_EQ(LogText(options),
              "Removing object Line\nThe scene has no object to save. The format can't hold curves\n");
}

TEST(SceneExport, NamesOnceThatMeshesBecomeCoarseOrLoseWeights) {
    const CRef<C3DScene> scene(C3DScene::Create());
    for (const wchar_t* name : {L"Smooth", L"Smooth too"}) {
        C3DObject* square = MakeSquare();
        // A single subdivided face is enough to make the mesh count as a subdivision surface.
        square->GetFaceList()->SetFaceFlag(1, FACE_SUBDIVIDED, true);
        auto* weights = new CWeightChannel;
        // A weight channel runs parallel to the points, so it gets one entry for each of them.
        for (int i = 0; i < square->GetPointNbr(); i++) weights->GetWeightPointList()->Add(CWeightPoint(0.5f));
        square->AddChannel(weights);
        AddNode(*scene, name, square);
    }
    for (const bool isKept : {false, true}) {
        CSceneExportOptions options;
        options.m_keepsSubdivision = options.m_keepsWeights = isKept;
        ASSERT_TRUE(scene->InitExport(options));
        // Two meshes lose the same things, yet each loss appears once in the sentence.
        EXPECT_EQ(ToUtf8(options.m_losses.GetSentence(false)),
                  isKept ? ""
                         : "The format can't hold weights, "
                           "subdivision surfaces (only their coarse meshes are written)");
    }
}

TEST(SceneExport, PointsWithoutFacesAreNothingToSave) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Cloud", MakeMesh({{0, 0, 0}, {1, 0, 0}}, {}));
    // Has neither points nor faces, so its removal isn't worth a line in the log, unlike that of
    // the points in "Cloud".
    AddNode(*scene, L"Nothing", MakeMesh({}, {}));
    CSceneExportOptions options;
    EXPECT_EQ(scene->InitExport(options), nullptr);
    EXPECT_EQ(LogText(options), "Removing object Cloud\nThe scene has no object to save.\n");
    EXPECT_EQ(scene->GetPointNbr(), 2);
}

TEST(SceneExport, CutsOnlyTheFacesThatAreTooLarge) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Faces",
            MakeMesh({{0, 0, 0}, {2, 0, 0}, {3, 1, 0}, {1, 2, 0}, {0, 1, 0}, {0, 0, 1}, {2, 0, 1}},
                     {{0, 1, 2, 3, 4}, {0, 5, 6, 1}}));
    CSceneExportOptions options(EXPORT_QUADRANGULATE);
    const TinyFaces faces = GetFaces(*GetFirstMesh(*scene->InitExport(options)));
    // The pentagon is cut into three triangles and the quad stays whole, which makes four faces,
    // one of them with four corners.
    EXPECT_EQ(faces.size(), 4u);
    EXPECT_EQ(std::count_if(faces.begin(), faces.end(), [](const auto& face) { return face.size() == 4; }), 1);
}

TEST(SceneExport, CutsOfABentFaceMeltNoEdge) {
    for (const unsigned flag : {EXPORT_QUADRANGULATE, EXPORT_TRIANGULATE}) {
        const CRef<C3DScene> scene(C3DScene::Create());
        // The pentagon bends by 42 degrees from its side, and the part of it that is next to that by 19 or less.
        C3DObject* mesh = MakeMesh({{0, 0, -1}, {2, 0, 0}, {3, 1, 0}, {1, 2, 0}, {0, 1, 0}, {1, -1, -2}},
                                   {{0, 5, 1}, {0, 1, 2, 3, 4}});
        // 0.5 radians are about 28.6 degrees. The bend of 42 is a hard edge, but the 19 of the
        // nearest part would count as smooth if the normals were computed after the cut. So they
        // must be fixed before it.
        mesh->SetSmoothAngle(0.5f);
        AddNode(*scene, L"Mesh", mesh);
        CSceneExportOptions options(flag);
        const std::vector<float> leans = GetLeans(*GetFirstMesh(*scene->InitExport(options)));
        // Both flags cut the pentagon into three triangles. With the triangle beside it that makes
        // four faces of three corners each.
        ASSERT_EQ(leans.size(), 12u);
        // The first three values belong to the triangle, whose normals must still follow its own
        // face and not blend into the pentagon.
        EXPECT_GT(std::min({leans[0], leans[1], leans[2]}), 0.99f);
        options.m_flags |= EXPORT_REMOVE_NORMALS;
        EXPECT_TRUE(GetLeans(*GetFirstMesh(*scene->InitExport(options))).empty());
        // The normals were made for the copy; the source mesh still stores none.
        EXPECT_TRUE(GetLeans(*mesh).empty());
    }
}

TEST(SceneExport, MaterialsMatchTheFaces) {
    const CRef<C3DScene> scene(C3DScene::Create());
    auto* square = MakeSquare();
    const unsigned used = scene->CreateNewMaterial()->GetMaterialID();
    const unsigned unused = scene->CreateNewMaterial()->GetMaterialID();
    // An ID that no material of the scene has, though a face refers to it.
    const unsigned missing = unused + 1000;
    square->GetFaceList()->GetMaterials()[0] = used;
    square->GetFaceList()->GetMaterials()[1] = missing;
    AddNode(*scene, L"Square", square);
    CSceneExportOptions options;
    const C3DScene* prepared = scene->InitExport(options);
    EXPECT_NE(prepared->GetMaterialByID(used), nullptr);
    // A material is created for the missing ID, so each face of the prepared scene finds one. The
    // unused material is dropped from the copy, but not from the source.
    EXPECT_NE(prepared->GetMaterialByID(missing), nullptr);
    EXPECT_EQ(prepared->GetMaterialByID(unused), nullptr);
    EXPECT_NE(scene->GetMaterialByID(unused), nullptr);
    options.m_flags = EXPORT_KEEP_MATERIALS;
    EXPECT_NE(scene->InitExport(options)->GetMaterialByID(unused), nullptr);
}

TEST(SceneExport, NamesFollowTheFormatsRule) {
    const struct {
        const char* name;
        // The low bits hold the greatest length, where 0 sets no limit; the NAME_RULE flags are
        // added to it.
        unsigned rule;
        std::vector<const wchar_t*> names;
        // A name that is taken gets the first free number from 0. In the first case the third
        // object keeps its "Box1", so the fourth becomes "Box2". In the second, "a_b0" is reserved
        // for the object that comes later, and the earlier one takes "a_b1". Where the length is
        // limited, the number replaces the end of the name: "Wheel" becomes "Wh", then "W0" and
        // "W1".
        const char* changed;
        // Stays empty where changed names are not reported as a loss, such as when spaces become
        // underscores or a name is shortened.
        const char* lost = "";
    } cases[] = {
        {"unique", 0, {L"Box", L"Box", L"Box1", L"Box", L"Box"}, "Box Box0 Box1 Box2 Box3"},
        {"none that comes later", NAME_RULE_NO_SPACES, {L"a b", L"a b", L"a b0"}, "a_b a_b1 a_b0"},
        {"short identifiers", NAME_RULE_IDENTIFIER | 8, {L"my mesh #12", L"my mesh #13"}, "my_mesh_ my_mesh0"},
        {"other letters", NAME_RULE_IDENTIFIER, {L"é", L"b"}, "_ b", "The format can't hold some names (\"é\")"},
        {"no spaces", NAME_RULE_NO_SPACES, {L"a b", L"é ü"}, "a_b é_ü"},
        {"not empty", NAME_RULE_NOT_EMPTY | NAME_RULE_NO_SPACES, {L""}, "Polygonal_object"},
        {"numbers fit too", 2, {L"Wheel", L"Wheel", L"Wheel"}, "Wh W0 W1"},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene(C3DScene::Create());
        for (const wchar_t* name : c.names) AddNode(*scene, name, MakeSquare());
        CSceneExportOptions options(EXPORT_UNIQUE_NAMES);
        options.m_objectNameRule = c.rule;
        EXPECT_EQ(Outline(*scene->InitExport(options)), c.changed) << c.name;
        EXPECT_EQ(ToUtf8(options.m_losses.GetSentence(false)), c.lost) << c.name;
    }
}

TEST(SceneExport, MeshesKeepTheirNamesAndGroupsGiveWay) {
    const CRef<C3DScene> scene(C3DScene::Create());
    for (const wchar_t* name : {L"Wheel1", L"Wheel10", L"Wheel11"})
        AddNode(*scene, name, MakeSquare(), AddNode(*scene, name, new C3DGroup));
    C3DSceneNode* first = scene->GetChildNode(nullptr);
    // The move gives the first group a reason to stay although it holds one mesh. The second stays
    // because "Tyre" joins it. The third has neither and gives way to its mesh.
    Move(first, 5, 0, 0);
    AddNode(*scene, L"Tyre", MakeSquare(), scene->GetRightNode(first));
    CSceneExportOptions options(EXPORT_UNIQUE_NAMES);
    // Numbers are appended to the group's name until one is free. For "Wheel1", both "Wheel10" and
    // "Wheel11" belong to meshes, so it becomes "Wheel12"; "Wheel10" gets its 0 at once.
    EXPECT_EQ(Outline(*scene->InitExport(options)), "Wheel12(Wheel1) Wheel100(Wheel10 Tyre) Wheel11");
}

TEST(SceneExport, APatchBecomesWhatTheFormatCanHold) {
    const CRef<C3DScene> scene(C3DScene::Create());
    auto* patch = new C3DPatch;
    const CRef<C3DObject> square(MakeSquare());
    // Share takes a further reference and Detach passes it to the patch, so the square and the
    // patch each release their own.
    patch->SetPointList(CRef<C3DPointList>::Share(square->GetPointList()).Detach());
    patch->SetFaceList(CRef<C3DFaceList>::Share(square->GetFaceList()).Detach());
    auto* node = AddNode(*scene, L"Patch", patch);
    // A second node with the same patch, to see whether the conversion keeps instances together.
    AddNode(*scene, L"Again", scene->CreateObjectInstance(patch));
    for (const unsigned flag : {EXPORT_SUBDIVIDE_PATCHES, EXPORT_UNSUBDIVIDED_PATCHES}) {
        CSceneExportOptions options(flag);
        const C3DScene* prepared = scene->InitExport(options);
        ASSERT_NE(prepared, nullptr);
        EXPECT_EQ(prepared->GetNodeNbr(nullptr, OBJECT_POLYGON), 2);
        const C3DGeomObject* mesh = GetFirstMesh(*prepared);
        // The patch is converted once for both nodes, which go on sharing the resulting mesh.
        EXPECT_TRUE(mesh->IsInstanciated());
        // The square has two faces. Subdividing gives more, while the other flag writes the coarse
        // faces as they are.
        EXPECT_EQ(mesh->GetFaceNbr() > 2, flag == EXPORT_SUBDIVIDE_PATCHES);
    }
    EXPECT_EQ(node->GetObjectKindOf(), unsigned(OBJECT_PATCH));
}
