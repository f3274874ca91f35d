/*
 * Checks what happens when a scene is saved over the file it was read from, or to a copy: whether
 * the old file is updated, written anew or left alone, and which losses are named to the user. The
 * usual path is ReadModel, an edit of the scene, then WriteModel, or TryWriting, which only tells
 * the losses. The scene carries what is known of its source file, so the order of reading, outside
 * changes and saving decides the result. Remarks come back in the options object and the cause of
 * a failure in the reason string.
 */
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/batch/BatchSources.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/engine/reduction/TestScene.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using FileUpdate = FormatTest;

TEST_F(FileUpdate, APatchThatCanBeReducedIsStillWrittenAsOne) {
    const CTestScene sheet{MakeSheet(2, [](float x, float y) { return x * y; })};
    auto* patch = new C3DPatch;
    C3DSceneNode& node = *sheet.scene->GetChildNode(nullptr);
    // The lists are fetched through the node, so this has to be done before SetObject puts the
    // patch in place of the mesh.
    patch->SetPointList(CRef<C3DPointList>::Share(node.GetGeomObject()->GetPointList()).Detach());
    patch->SetFaceList(CRef<C3DFaceList>::Share(node.GetGeomObject()->GetFaceList()).Detach());
    node.SetObject(patch);
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    // The conversion exchanges the objects for ones that can be reduced. That this one was a patch
    // has to survive it.
    sheet.scene->ConvertToType(nullptr, &creator);
    ASSERT_TRUE(Save(*sheet.scene, folder.File("a.lwo")));
    // LWO marks each list of polygons with a type of four letters, PTCH for patches and FACE for
    // plain faces.
    EXPECT_THAT(folder.Read("a.lwo"), testing::HasSubstr("PTCH"));
}

TEST_F(FileUpdate, AReducedMeshFindsItsLayerAndKeepsTheNameOfItsMap) {
    CTestMesh sheet = MakeSheet(10, [](float x, float y) { return 0.2f * std::sin(3 * x) * y; });
    sheet.texture = [](const CPoint& p, int) { return CUVWPoint(p.x, p.y, 0); };
    const CTestScene original{sheet};
    C3DGeomObject& mesh = *original.scene->GetChildNode(nullptr)->GetGeomObject();
    mesh.GetChannelByIndex(0, CHANNEL_UVW)->GetCustomData().SetString(kLxoMapNameKey, L"Lightmap");
    ASSERT_TRUE(Save(*original.scene, folder.File("a.lxo")));
    // A chunk in IFF style: four letters, a length of four bytes, here 2, and the content ab. The
    // suffix s keeps the zero bytes, at which a plain literal would end after MINE.
    const std::string unknownChunk = "MINE\0\0\0\2ab"s; // which only an update keeps
    const CString path = folder.Write("a.lxo", folder.Read("a.lxo") + unknownChunk);

    // The update below needs what this option keeps of the file while reading.
    CSceneImportOptions keeping(IMPORT_KEEP_FOR_UPDATE);
    const CRef<C3DScene> scene(
        C3DIo(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT).Read(false, &keeping));
    ASSERT_TRUE(scene);
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    // The nodes get other objects here, and the optimizer replaces the geometry once more, yet the
    // update must still find the layer in the file that belongs to the mesh.
    scene->ConvertToType(nullptr, &creator);
    CSceneOptimizer optimizer;
    optimizer.SetScene(*scene, false);
    optimizer.SetOptimizeMode(OPTIMIZE_KEEP_UV);
    bool cancelled = false;
    ASSERT_GT(optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO), 0);
    C3DScene* reduced = optimizer.GetScene(GETSCENE_APPLY);

    CSceneExportOptions updating(EXPORT_UPDATE);
    ASSERT_TRUE(C3DIo(CFileNameSpec(path, 0), FILE_PARSER_SILENT).Save(false, reduced, &updating));
    // In the file the type TXUV is followed by the dimension 2 in two bytes and then the name, so
    // this finds the name in its own map. The chunk at the end proves that the file was updated
    // and not written anew.
    EXPECT_THAT(folder.Read("a.lxo"),
                testing::AllOf(testing::HasSubstr("TXUV\0\2Lightmap"s), testing::EndsWith(unknownChunk)));
    // Reading the file again shows that the reduced faces arrived and that the old ones did not
    // stay beside them.
    EXPECT_EQ(Read(path)->GetFaceNbr(), reduced->GetFaceNbr());
    EXPECT_LT(reduced->GetFaceNbr(), original.CountAll());
}

// The only sign of a new file is this phrase among the remarks, so the test depends on its
// wording. Find gives -1 when it is missing.
bool IsWrittenAnew(const CIoOptions& log) { return GetRemarks(log).Find(L"written anew") >= 0; }

TEST_F(FileUpdate, ACopyIsAnUpdateUnlessMoreIsAskedFor) {
    const CRef<C3DScene> original(C3DScene::Create());
    AddNode(*original, L"Shown", MakeSquare());
    AddNode(*original, L"Hidden", MakeSquare())->SetFlag(NODE_HIDDEN, true);
    const struct {
        // Leaving out EXPORT_HIDDEN_OBJECTS drops the hidden square, so the last case has one
        // object and, like the removal of UVs and the merging, cannot be an update.
        unsigned flags;
        bool isAnew;
        int objects;
    } cases[] = {
        {EXPORT_HIDDEN_OBJECTS, false, 2},
        {EXPORT_HIDDEN_OBJECTS | EXPORT_MOVE_TEXTURES | EXPORT_REMOVE_NORMALS, false, 2},
        {EXPORT_HIDDEN_OBJECTS | EXPORT_REMOVE_UV, true, 2},
        {EXPORT_HIDDEN_OBJECTS | EXPORT_CONCATENATE, true, 1},
        {0, true, 1},
    };
    for (const char* file : {"a.lxo", "a.c4d"}) {
        CSceneExportOptions all(EXPORT_HIDDEN_OBJECTS);
        CString reason;
        ASSERT_TRUE(WriteModel(folder.File(file), *original, all, reason));
        const CRef<C3DScene> scene = ReadModel(folder.File(file), all, reason);
        ASSERT_TRUE(scene);
        // The moved point makes the scene differ from what was read, so the copy has a change to
        // take in.
        WalkGeometry(*scene).begin()->object->GetPointList()->GetPoints()[0].x += 1;
        // The source on disk is now useless, so a copy can only succeed from what the scene itself
        // has kept.
        folder.Write(file, "what another program has saved meanwhile");
        const CString copy = folder.File("copy-"s + file);
        for (const auto& [flags, isAnew, objects] : cases) {
            SCOPED_TRACE(file + (" " + std::to_string(flags)));
            // New options for every case, as the remarks of this save are read from them
            // afterwards.
            CSceneExportOptions options(flags);
            ASSERT_TRUE(WriteModel(copy, *scene, options, reason)) << ToUtf8(reason);
            EXPECT_EQ(IsWrittenAnew(options), isAnew);
            EXPECT_EQ(Read(copy)->GetNodeNbr(nullptr, OBJECT_POLYGON), objects);
        }
    }
}

TEST_F(FileUpdate, EditsThatAnUpdateCannotHoldAreNamed) {
    const CRef<C3DScene> original(C3DScene::Create());
    C3DMaterial& paint = *original->CreateNewMaterial();
    paint.SetName(L"Paint");
    // Both squares use Paint. The edits below touch only the node called Removed, so Kept still
    // has faces and a use for the material after each of them.
    for (const wchar_t* name : {L"Kept", L"Removed"}) {
        C3DObject* square = MakeSquare();
        std::ranges::fill(square->GetFaceList()->GetMaterials(), paint.GetMaterialID());
        AddNode(*original, name, square);
    }
    const struct {
        const char* name;
        std::function<void(C3DScene&, C3DSceneNode&)> edit;
        // Part of the remark expected when the scene is saved over its file, or an empty string if
        // the update holds the edit and has nothing to say.
        const char* remark;
        // Flags for the copy only; the save over the file uses the options it was read with.
        unsigned copyFlags = EXPORT_HIDDEN_OBJECTS;
        bool isInC4d = false; // whose updates hold it
    } edits[] = {
        {"none", [](auto&, auto&) {}, ""},
        {"none, and nothing is hidden", [](auto&, auto&) {}, "", 0},
        {"hidden", [](auto&, auto& node) { node.SetFlag(NODE_HIDDEN, true); }, "only the meshes", EXPORT_HIDDEN_OBJECTS,
         true},
        {"called otherwise", [](auto&, auto& node) { node.SetName(L"Other"); }, "only the meshes",
         EXPORT_HIDDEN_OBJECTS, true},
        {"removed", [](auto& scene, auto& node) { scene.RemoveNode(&node); }, "can't remove objects"},
        {"painted",
         [](auto& scene, auto&) {
             scene.GetMaterialByName(L"Paint")->SetDiffuseColor(0, {9, 8, 7});
         },
         "leaves its materials as they were"},
        {"made transparent",
         [](auto& scene, auto&) { scene.GetMaterialByName(L"Paint")->SetTransparencyFactor(0, 0.5f); },
         "leaves its materials as they were"},
        {"renamed", [](auto& scene, auto&) { scene.GetMaterialByName(L"Paint")->SetName(L"Wood"); },
         "leaves its materials as they were"},
        {"papered",
         [](auto& scene, auto&) {
             scene.GetMaterialByName(L"Paint")->AddMaterialMap(L"wood.png", 1, MAP_DIFFUSE, PROJECTION_UV);
         },
         "leaves its materials as they were"},
        {"emptied", [](auto&, auto& node) { node.GetGeomObject()->GetFaceList()->SetTriangles(0); },
         "can't remove objects"},
    };
    for (const char* file : {"a.lxo", "a.c4d"})
        for (const auto& edit : edits) {
            SCOPED_TRACE(std::string(file) + ", " + edit.name);
            // The suffix s compares the text; between two plain literals == would compare
            // addresses.
            const char* const remark = edit.isInC4d && file == "a.c4d"s ? "" : edit.remark;
            std::filesystem::remove(folder.Path() / file); // the last one is not this scene's any more
            ASSERT_TRUE(Save(*original, folder.File(file)));
            CSceneExportOptions options;
            CString reason;
            const CRef<C3DScene> scene = ReadModel(folder.File(file), options, reason);
            ASSERT_TRUE(scene);
            // Asked before the edit, so the answer is about the state of the file, not about
            // whether the update can hold what follows.
            EXPECT_EQ(C3DIo::Foresee(folder.File(file), *scene), ESaving::Update);
            C3DSceneNode* node = nullptr;
            for (const auto& [each, object] : WalkNodes(*scene, OBJECT_POLYGON))
                if (each->GetName() == L"Removed") node = each;
            ASSERT_TRUE(node);
            edit.edit(*scene, *node);
            // The copy is free to be written from the scene, so an edit that an update cannot hold
            // turns it into a new file, while the save over the old file below stays an update and
            // names what it leaves out.
            CSceneExportOptions ofCopy(edit.copyFlags);
            ASSERT_TRUE(WriteModel(folder.File("copy-"s + file), *scene, ofCopy, reason));
            EXPECT_EQ(IsWrittenAnew(ofCopy), *remark != 0) << "a copy shows all edits";
            ASSERT_TRUE(WriteModel(folder.File(file), *scene, options, reason));
            const std::string remarks = ToUtf8(GetRemarks(options));
            EXPECT_THAT(remarks, testing::HasSubstr(remark));
            // An empty remark is a part of every string, so the line above proves nothing for
            // edits that are held. This one demands silence for them, and some words for the
            // others.
            EXPECT_EQ(remarks.empty(), !*remark) << remarks;

            if (!*remark) continue;
            // The same file is saved once more, now without EXPORT_UPDATE. Since the save before
            // was an update, the file still has content that the scene does not hold, and the log
            // must warn of it.
            CSceneExportOptions anew(EXPORT_HIDDEN_OBJECTS);
            ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(file), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &anew));
            EXPECT_THAT(ToUtf8(GetRemarks(anew)), testing::HasSubstr("lights and cameras")) << "the update kept them";
        }
}

TEST_F(FileUpdate, AFileThatAnotherProgramSavedMeanwhileIsReplacedOnlyWhenAllowed) {
    // The foreign version has one face more, so the two can be told apart when the file is read
    // back.
    const std::string old = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n", saved = old + "f 3 2 1\n";
    const CString path = folder.Write("a.obj", old);
    CSceneImportOptions log;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    ASSERT_TRUE(scene);
    folder.Write("a.obj", saved);
    EXPECT_EQ(C3DIo::Foresee(path, *scene), ESaving::ChangedMeanwhile);
    // The refusal has to come from the library too, not only from WriteModel.
    EXPECT_FALSE(Save(*scene, path)) << "nor by those who call the library themselves";
    CSceneExportOptions options;
    // Another path is not affected by the change of the source.
    EXPECT_TRUE(WriteModel(folder.File("b.obj"), *scene, options, reason));
    EXPECT_FALSE(WriteModel(path, *scene, options, reason));
    EXPECT_THAT(ToUtf8(reason), testing::HasSubstr("Another program"));
    EXPECT_EQ(folder.Read("a.obj"), saved);
    options.m_replacesChangedFile = true;
    EXPECT_TRUE(WriteModel(path, *scene, options, reason));
    options.m_replacesChangedFile = false;
    // The save before has made the new content the known state, so the same scene can be saved
    // again without permission.
    EXPECT_TRUE(WriteModel(path, *scene, options, reason)) << "it is ours now";

    scene->CreateNewMaterial();
    // The callback runs inside WriteModel and puts the foreign version in place in the middle of
    // the save. Returning true lets the save go on, so it must notice the change by itself, give
    // up and leave the foreign file as it is.
    options.m_claimName = [&](const CString&) { // while the new file is being written
        folder.Write("a.obj", saved);
        return true;
    };
    EXPECT_FALSE(WriteModel(path, *scene, options, reason));
    EXPECT_EQ(folder.Read("a.obj"), saved);
}

/// What reading `path` and saving over it would cost.
std::string GetLosses(const CString& path) {
    CSceneImportOptions log;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    // An empty result means that nothing is lost. The prefix keeps a file that could not be read
    // apart from one with losses.
    return scene ? ToUtf8(TryWriting(path, *scene, EXPORT_HIDDEN_OBJECTS)) : "not read: " + ToUtf8(reason);
}

TEST_F(FileUpdate, WhatAReaderPassedOverIsNamedWhenItsFileIsReplaced) {
    const std::string points = "v 0 0 0\nv 1 0 0\nv 0 1 0\n", triangle = points + "f 1 2 3\n";
    const std::string facet = "facet normal 0 0 1 outer loop vertex 0 0 0 vertex 1 0 0 vertex 0 1 0 endloop endfacet\n";
    // Both describe the triangle 0 0 0, 1 0 0, 0 1 0. xMesh is left open, so each case adds the
    // closing brace and can put it inside a frame; in VRML the -1 ends the face.
    const std::string xHead = "xof 0303txt 0032\n", xMesh = "{ 3; 0;0;0;, 1;0;0;, 0;1;0;; 1; 3;0,1,2;; ",
                      vrmlMesh = "Coordinate3 { point [0 0 0, 1 0 0, 0 1 0] } IndexedFaceSet { coordIndex [0,1,2,-1] }";
    // DXF is made of pairs of lines, a code and its value. Codes 10, 20 and 30 are x, y and z of
    // the first corner, 11 to 13 begin the others. A 3DFACE has four corners, so the triangle
    // repeats its third one.
    const std::string face = "0\nSECTION\n2\nENTITIES\n0\n3DFACE\n8\nA\n10\n0\n20\n0\n30\n0\n11\n1\n21\n0\n31\n0\n"
                             "12\n0\n22\n1\n32\n0\n13\n0\n23\n1\n33\n0\n0\nENDSEC\n0\nEOF\n";
    const struct {
        const char* name;
        std::string content;
        std::vector<const char*> lost; // none: the file is replaced without a word
    } cases[] = {
        {"a.obj", "# by hand\no A\n" + triangle + "s off\n", {}},
        {"a.obj", "mtllib gone.mtl\n" + points + "o Car\ng Wheel\nf 1 2 3\n", {"gone.mtl", "names"}},
        {"a.obj", triangle + "l 1 2\np 3\ncstype bezier\ncurv 0 1 1 2\n", {"lines", "points", "curves"}},
        // Where single precision has no quarters.
        {"a.obj", "v 4500000.25 0 0\nv 4500010 0 0\nv 4500000 10 0\nf 1 2 3\n", {}},
        {"a.stl", "solid a\n" + facet + "endsolid\n", {}},
        {"a.stl", "solid a\n" + facet + "endsolid\nsolid b\n" + facet + "endsolid\n", {"objects"}},
        {"a.dxf", face, {}},
        {"a.dxf", "0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n6\n0\nENDSEC\n" + face, {"unit"}},
        {"a.x", xHead + "Mesh " + xMesh + "}", {}},
        {"a.x", xHead + "Frame Door { Mesh " + xMesh + "} Steps { 1; } }", {"Steps"}},
        {"a.x",
         xHead + "Frame Door { FrameTransformMatrix { 1,0,0,0, 0,1,0,0, 0,0,1,0, 5,0,0,1;; } Mesh " + xMesh + "} }",
         {"pivots"}},
        {"a.x", xHead + "Frame Wheel { Mesh " + xMesh + "} } Frame Wheel { Mesh " + xMesh + "} }", {"names"}},
        {"a.wrl", "#VRML V1.0 ascii\nSeparator { " + vrmlMesh + " }", {}},
        {"a.wrl", "#VRML V1.0 ascii\nSeparator { Translation { translation 5 0 0 } " + vrmlMesh + " }", {"pivots"}},
        {"a.wrl", "#VRML V1.0 ascii\nSeparator { PointLight { } " + vrmlMesh + " }", {"PointLight"}},
    };
    // Cases of one name overwrite each other's file, each being read and judged before the next is
    // written.
    for (const auto& c : cases) {
        const std::string losses = GetLosses(folder.Write(c.name, c.content));
        // Cases without losses have to be exactly silent. For the others it is enough that each
        // word occurs, wherever it stands in the sentence.
        if (c.lost.empty()) {
            EXPECT_EQ(losses, "") << c.content;
        }
        for (const char* const name : c.lost) EXPECT_THAT(losses, testing::HasSubstr(name)) << c.content;
    }

    // Sentences of the reader fit into no list.
    EXPECT_EQ(GetLosses(folder.Write("a.wrl",
                                     "#VRML V1.0 ascii\nSeparator { PointLight { } AsciiText { } " + vrmlMesh + " }")),
              "Not in the new file: PointLight\nLost already when the old file was read: AsciiText nodes are left out");

    // Where nobody keeps an account of that, anything may be missing.
    const CRef<C3DScene> read = Read(folder.File("a.obj"));
    // a.obj still holds the last case of that name. Saved as .lxo and read back, it comes from a
    // reader that gives no list of what it passed over, so the general warning is expected, though
    // this file has no lights.
    ASSERT_TRUE(Save(*read, folder.File("a.lxo")));
    const CRef<C3DScene> unaccounted = Read(folder.File("a.lxo"));
    EXPECT_THAT(ToUtf8(TryWriting(folder.File("a.lxo"), *unaccounted, 0)), testing::HasSubstr("lights and cameras"));
}

TEST_F(FileUpdate, TheReasonOfAnUnreadFileTellsWhatToDo) {
    const std::string noFace = "there is no face, curve or patch in the file";
    // The whole sentence is compared, so a change of wording has to be made here as well. Several
    // contents bear a wrong extension on purpose: the advice goes by the content, such as the MM
    // with which a .3ds file starts under the name a.lwo.
    const std::tuple<const char*, std::string, std::string> cases[] = {
        {"a.3ds", "", "Bad file format; the file is empty"},
        {"a.3ds", "no model", "Bad file format; the file is damaged, cut short or misnamed: copy or export it again"},
        {"a.lwo", "MM\x10\0\0\0\2\0\x0A\0\0\0"s, "Bad file format; by its content it is a .3ds file"},
        {"a.obj", "version https://git-lfs.github.com/", noFace + "; by its content it is a Git LFS pointer file"},
        {"a.obj", "\x89PNG\r\n\x1A\n", noFace + "; by its content it is a .png file"},
        {"a.obj", "v 0 0 0\n",
         noFace + "; if it should hold some, export it again from the program that it comes from"},
        {"a.wrl", "#VRML V1.0 ascii\n", "The file holds nothing but its header; export it again, or in another format"},
    };
    for (const auto& [name, content, reason] : cases)
        EXPECT_EQ(GetLosses(folder.Write(name, content)), "not read: " + reason);
}

TEST_F(FileUpdate, WhatWasLostIsNotToldAgain) {
    // The line element l 1 2 is what the scene does not hold, and so the loss that is expected
    // below.
    const CString path = folder.Write("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\no A\nf 1 2 3\no B\nf 3 2 1\nl 1 2\n");
    CSceneImportOptions log;
    CSceneExportOptions options;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    // Saving a copy must not settle the account of a.obj, whose line is still in the file.
    ASSERT_TRUE(WriteModel(folder.File("b.obj"), *scene, options, reason));
    for (const char* trial : {"first", "second"}) // which is no save
        EXPECT_NE(TryWriting(path, *scene, EXPORT_HIDDEN_OBJECTS), L"") << trial;
    // b.obj was written from this scene, so it has nothing that a further save could lose.
    EXPECT_EQ(TryWriting(folder.File("b.obj"), *scene, EXPORT_HIDDEN_OBJECTS), L"");
    ASSERT_TRUE(WriteModel(path, *scene, options, reason));
    // After a real save the line is gone from a.obj as well, and there is nothing left to warn of.
    EXPECT_EQ(TryWriting(path, *scene, EXPORT_HIDDEN_OBJECTS), L"");
    WalkNodes(*scene, OBJECT_GEOMETRY).begin()->node->SetFlag(NODE_HIDDEN, true);
    // With the flag the hidden object is written, but its being hidden is not. Without it, as in
    // the last check, the object itself stays out, which is another loss with its own sentence.
    EXPECT_EQ(TryWriting(path, *scene, EXPORT_HIDDEN_OBJECTS),
              L"Not in the new file: which objects are hidden (they are visible now)");
    EXPECT_EQ(TryWriting(path, *scene, 0), L"Not in the new file: hidden objects");
}

TEST_F(FileUpdate, AFileThatCouldOnlyBeReadInPartIsNotReplaced) {
    const std::string facet = "facet normal 0 0 1 outer loop vertex 0 0 0 vertex 1 0 0 vertex 0 1 0 endloop endfacet\n";
    // The second facet breaks off after the first number of a vertex, so only the first triangle
    // can be read.
    const std::string cut = "solid a\n" + facet + "facet normal 0 0 1 outer loop vertex 5";
    const CString path = folder.Write("a.stl", cut);
    CSceneImportOptions log;
    CSceneExportOptions options;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    // A partial file still gives a scene, which may be saved under another name, as the end of
    // this test does.
    ASSERT_TRUE(scene);
    EXPECT_EQ(C3DIo::Foresee(path, *scene), ESaving::ReadInPart);
    EXPECT_FALSE(WriteModel(path, *scene, options, reason));
    EXPECT_THAT(ToUtf8(reason), testing::HasSubstr("ends too early"));
    // The same string is passed in again with the old reason in it, so a failure has to replace
    // the text and not add to it.
    EXPECT_FALSE(WriteModel(folder.File("b.unknown"), *scene, options, reason));
    EXPECT_THAT(ToUtf8(reason), testing::Not(testing::HasSubstr("ends too early"))) << "which was the reason before";
    // Neither refused save may have touched the damaged file, which can still hold more than the
    // scene does.
    EXPECT_EQ(folder.Read("a.stl"), cut);
    EXPECT_TRUE(WriteModel(folder.File("b.stl"), *scene, options, reason));
}

TEST_F(FileUpdate, ABatchTakesNoEarlierResultsWhenOthersAreToGoElsewhere) {
    // One file lies in the source folder itself, the other in the subfolder that is first the
    // target of the batch.
    for (const char* name : {"a.obj", "light/a.obj"}) folder.Write(name, "v 0 0 0\n");
    CBatchSettings settings;
    settings.sourceFolder = folder.File("");
    settings.withSubfolders = true;
    settings.folder = L"light";
    CBatchSources sources(settings, {}, [](const CString&) { return true; });
    // With subfolders both files would be found, but light/a.obj lies in the target folder and
    // counts as an earlier result.
    EXPECT_EQ(sources.GetFiles().GetSize(), 1);
    // With another target, light is no longer the folder of the results. What was left out before
    // must not come back as a source, or the batch would take its own output as input.
    settings.folder = L"other";
    sources.LeaveOutResults(settings);
    EXPECT_EQ(sources.GetFiles().GetSize(), 1);
}
