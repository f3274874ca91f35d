#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

using WriterTools = FormatTest;

TEST_F(WriterTools, SaysWhatTheFormatCannotHold) {
    const CRef<C3DScene> scene = Read(folder.Write("model.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nvn 0 0 1\n"
                                                                "vn 0 0.6 0.8\nf 1/1/1 2/1/1 3/1/2\n"));
    ASSERT_TRUE(scene);
    const std::pair<const char*, const char*> cases[] = {
        {"model.obj", ""},
        {"model.ply", "The format can't hold specified normals"},
        {"model.stl", "The format can't hold texture coordinates, specified normals"},
    };
    for (const auto& [name, warning] : cases) {
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT);
        ASSERT_TRUE(io.Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning).Trim()), warning);
    }
}

TEST_F(WriterTools, SaysWhichTexturesAndTintsGetLost) {
    folder.Write("model.mtl", "newmtl paint\nKd 1 0.5 0\nmap_Kd a.png\nmap_Ka b.png\n");
    const CRef<C3DScene> scene =
        Read(folder.Write("model.obj", "mtllib model.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nusemtl paint\n"
                                       "f 1/1 2/1 3/1\n"));
    ASSERT_TRUE(scene);
    const std::pair<const char*, const char*> cases[] = {
        {"a.skp", "tints of textures"},
        {"a.lwo", "tints of textures"},
        {"a.lxo", "tints of textures"},
        {"a.c4d", "tints of textures"},
        {"a.c4d", "textures of the ambient color"},
    };
    for (const auto& [name, warning] : cases) {
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_GE(options.GetLogText(IoLogInfo::warning).Find(CString(FromUtf8(warning))), 0) << name;
    }
}

TEST_F(WriterTools, KeepsTheFirstTextureCoordinatesWhenNoMaterialNamesAny) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject* square = MakeSquare();
    for (const float u : {0.25f, 0.75f}) {
        auto* channel = new CUVWChannel;
        channel->GetUVWPointList()->Add({u, 0.5f, 0});
        channel->GetUVWFaceList()->SetTriangles(2);
        square->AddChannel(channel);
    }
    AddNode(*scene, L"Square", square);
    for (const char* name : {"a.obj", "a.3ds", "a.cob"}) {
        SCOPED_TRACE(name);
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(options.GetLogText(IoLogInfo::warning),
                  L"The format can't hold a second set of texture coordinates\n");
        const CRef<C3DScene> back = Read(folder.File(name));
        const C3DGeomObject& object = *back->GetChildNode()->GetGeomObject();
        ASSERT_EQ(object.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 1);
        const auto* channel = static_cast<const CUVWChannel*>(object.GetChannelByIndex(0, CHANNEL_UVW));
        EXPECT_EQ(channel->GetUVWPointList()->GetPoints()[0], CUVWPoint(0.25f, 0.5f, 0));
    }
}
