#include "3dzor/scene/objects/Patch.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "tests/engine/reduction/TestScene.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using FileUpdate = FormatTest;

TEST_F(FileUpdate, APatchThatCanBeReducedIsStillWrittenAsOne) {
    const CTestScene sheet{MakeSheet(2, [](float x, float y) { return x * y; })};
    auto* patch = new C3DPatch;
    C3DSceneNode& node = *sheet.scene->GetChildNode(nullptr);
    patch->SetPointList(CRef<C3DPointList>::Share(node.GetGeomObject()->GetPointList()).Detach());
    patch->SetFaceList(CRef<C3DFaceList>::Share(node.GetGeomObject()->GetFaceList()).Detach());
    node.SetObject(patch);
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    sheet.scene->ConvertToType(nullptr, &creator);
    ASSERT_TRUE(Save(*sheet.scene, folder.File("a.lwo")));
    EXPECT_THAT(folder.Read("a.lwo"), testing::HasSubstr("PTCH"));
}

TEST_F(FileUpdate, AReducedMeshFindsItsLayerAndKeepsTheNameOfItsMap) {
    CTestMesh sheet = MakeSheet(10, [](float x, float y) { return 0.2f * std::sin(3 * x) * y; });
    sheet.texture = [](const CPoint& p, int) { return CUVWPoint(p.x, p.y, 0); };
    const CTestScene original{sheet};
    C3DGeomObject& mesh = *original.scene->GetChildNode(nullptr)->GetGeomObject();
    mesh.GetChannelByIndex(0, CHANNEL_UVW)->GetCustomData().SetString(kLxoMapNameKey, L"Lightmap");
    ASSERT_TRUE(Save(*original.scene, folder.File("a.lxo")));
    const std::string unknownChunk = "MINE\0\0\0\2ab"s; // which only an update keeps
    const CString path = folder.Write("a.lxo", folder.Read("a.lxo") + unknownChunk);

    CSceneImportOptions keeping(IMPORT_KEEP_FOR_UPDATE);
    const CRef<C3DScene> scene(
        C3DIo(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT).Read(false, &keeping));
    ASSERT_TRUE(scene);
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene->ConvertToType(nullptr, &creator);
    CSceneOptimizer optimizer;
    optimizer.SetScene(*scene, false);
    optimizer.SetOptimizeMode(OPTIMIZE_KEEP_UV);
    bool cancelled = false;
    ASSERT_GT(optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO), 0);
    C3DScene* reduced = optimizer.GetScene(GETSCENE_APPLY);

    CSceneExportOptions updating(EXPORT_UPDATE);
    ASSERT_TRUE(C3DIo(CFileNameSpec(path, 0), FILE_PARSER_SILENT).Save(false, reduced, &updating));
    EXPECT_THAT(folder.Read("a.lxo"),
                testing::AllOf(testing::HasSubstr("TXUV\0\2Lightmap"s), testing::EndsWith(unknownChunk)));
    EXPECT_EQ(Read(path)->GetFaceNbr(), reduced->GetFaceNbr());
    EXPECT_LT(reduced->GetFaceNbr(), original.CountAll());
}

TEST_F(FileUpdate, AFileThatAnotherProgramSavedMeanwhileIsReplacedOnlyWhenAllowed) {
    const std::string old = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n", saved = old + "f 3 2 1\n";
    const CString path = folder.Write("a.obj", old);
    CSceneImportOptions log;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    ASSERT_TRUE(scene);
    folder.Write("a.obj", saved);
    CSceneExportOptions options;
    EXPECT_TRUE(WriteModel(folder.File("b.obj"), *scene, options, reason));
    EXPECT_FALSE(WriteModel(path, *scene, options, reason));
    EXPECT_THAT(ToUtf8(reason), testing::HasSubstr("Another program"));
    EXPECT_EQ(folder.Read("a.obj"), saved);
    options.m_replacesChangedFile = true;
    EXPECT_TRUE(WriteModel(path, *scene, options, reason));
    options.m_replacesChangedFile = false;
    EXPECT_TRUE(WriteModel(path, *scene, options, reason)) << "it is ours now";
}

TEST_F(FileUpdate, ASceneFileThatIsWrittenAnewLosesItsLights) {
    const std::string mesh = "Shape { geometry IndexedFaceSet { coord Coordinate { point [0 0 0, 1 0 0, 0 1 0] } "
                             "coordIndex [0 1 2 -1] } }";
    const CString path = folder.Write("a.wrl", "#VRML V2.0 utf8\nPointLight { }\n" + mesh);
    CSceneImportOptions log;
    CString reason;
    const CRef<C3DScene> scene = ReadModel(path, log, reason);
    ASSERT_TRUE(scene);
    EXPECT_THAT(ToUtf8(GetLossesOfReplacing(path, *scene, GetRemarks(log))), testing::HasSubstr("lights"));
    EXPECT_EQ(GetLossesOfReplacing(folder.File("b.wrl"), *scene, GetRemarks(log)), L"");
}
