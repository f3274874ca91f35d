/*
 * Checks the reader and the writer of the XSI text format against whole files. Read loads a file
 * into a scene, leaving its status in result and its messages in the log that GetLog returns, and
 * Save goes the other way. The input is either a sample found through GetSeed or a short text put
 * together from kHeader and MakeModel. Tests of the writer that read their file back lean on the
 * reader being right.
 */
#include "tests/formats/BlockFormatTest.h"

using testing::HasSubstr;
using Point = C3DTPoint<float>;

namespace {

// The reader takes 0300 as version 3.0 and txt as the text form; the refusals below vary these two
// fields. The line break matters too: text put behind the header starts on the second line of the
// file.
const std::string kHeader = "xsi 0300txt 0032\n";

// Gives one mesh over the points 0, 1 and 2, so an index of 3 is already out of range. Arrays land
// inside SI_Shape behind the positions and must end with a comma; lists follow the closed shape
// within the same SI_Mesh.
std::string MakeModel(const std::string& arrays, const std::string& lists) {
    return "SI_Model MDL-m { SI_Mesh { SI_Shape { 1, \"ORDERED\", 3, \"POSITION\", 0,0,0, 1,0,0, 0,1,0, " + arrays +
           "}" + lists + "} }";
}

}

using Xsi = BlockFormatTest;

TEST_F(Xsi, ReadsTheOlderMeshAndMaterial) {
    const CRef<C3DScene> scene = Read(folder.Write("a.xsi", GetSeed("xsiport/samples/XsiPort/older")));
    ASSERT_TRUE(scene) << GetLog(255);
    EXPECT_EQ(Outline(*scene), "arm(hand)");
    const C3DSceneNode* node = GetFirstMesh(*scene);
    EXPECT_EQ(node->GetKeyNbr(), 0);
    EXPECT_LT(Distance(GetFirstPoint(node), Point(10, 20, 32)), 1e-5);

    const C3DGeomObject& object = *node->GetGeomObject();
    // The middle three triangles are what a strip over the points 0, 1, 2, 3, 4 gives: 0 1 2, then
    // 2 1 3 with its first two turned, then 2 3 4. Without that turn every second triangle of a
    // strip would face the other way.
    EXPECT_EQ(GetFaces(object), (TinyFaces{{3, 5, 4}, {0, 1, 2}, {2, 1, 3}, {2, 3, 4}, {0, 1, 5, 4}}));
    const CChannel& texture = *object.GetChannelByIndex(0, CHANNEL_UVW);
    EXPECT_EQ(texture.GetChannelID(), 1u);
    EXPECT_EQ(GetCorners(texture), (TinyFaces{{0, 1, 2}, {4, 3, 2}, {2, 3, 1}, {2, 1, 0}, {0, 1, 3, 4}}));
    EXPECT_EQ(GetValue<CUVWPoint>(object, CHANNEL_UVW, 0, 0), CUVWPoint(0, 0.75, 0));
    EXPECT_NE(object.GetChannelByIndex(1, CHANNEL_UVW)->GetChannelID(), 1u);
    EXPECT_EQ(GetCorners(*object.GetChannelByIndex(0, CHANNEL_SPEC_NORMAL))[4], (std::vector{1, 1, 1, 1}));
    EXPECT_FALSE(object.GetChannelByIndex(0, CHANNEL_VC)); // only one list has colours
    EXPECT_THAT(GetLog(IoLogInfo::warning), HasSubstr("left out: COLOR, SI_ShapeAnimation, SI_Texture2D.scale"));

    EXPECT_EQ(scene->GetMaterialNumber(), 1);
    const C3DMaterial& red = *GetMaterial(*scene, 0);
    EXPECT_EQ(&red, GetMaterial(*scene, 4));
    EXPECT_EQ(red.GetName(), L"Red");
    EXPECT_EQ(red.GetDiffuseColor(), CRGBColor(255, 0, 0));
    EXPECT_EQ(red.GetTransparencyFactor(), 0.5f);
    EXPECT_EQ(red.GetSpecularColor(), CRGBColor(0, 0, 255));
    EXPECT_EQ(red.GetAmbientColor(), CRGBColor(0, 255, 0));
    EXPECT_EQ(red.GetSpecularFactor(), 0.25f);
    EXPECT_EQ(red.GetDiffuseMaps()->GetFileName(), L"red.png");
    EXPECT_EQ(red.GetDiffuseMaps()->GetChannelID(), 1u);
}

TEST_F(Xsi, ReadsTheNewerMeshAndShaders) {
    const CRef<C3DScene> scene = Read(folder.Write("a.xsi", GetSeed("xsiport/samples/XsiPort/newer")));
    ASSERT_TRUE(scene) << GetLog(255);
    EXPECT_LT(Distance(GetFirstPoint(GetFirstMesh(*scene)), Point(1, 2, 4)), 1e-5);
    const C3DGeomObject& object = *GetFirstMesh(*scene)->GetGeomObject();
    EXPECT_EQ(GetFaces(object), (TinyFaces{{1, 4, 3}, {0, 1, 2}, {2, 1, 3}, {4, 3, 0}, {0, 4, 1, 2}}));
    EXPECT_EQ(GetValue<C3DTVector<float>>(object, CHANNEL_SPEC_NORMAL, 0, 0), C3DTVector<float>(0, 0, 1));
    EXPECT_EQ(object.GetChannelByIndex(0, CHANNEL_VC)->GetChannelID(), 2u);
    ASSERT_EQ(object.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 1);
    const CChannel& texture = *object.GetChannelByIndex(0, CHANNEL_UVW);
    EXPECT_EQ(texture.GetChannelID(), 1u);
    EXPECT_EQ(GetCorners(texture), (TinyFaces{{0, 1, 1}, {0, 1, 0}, {0, 1, 0}, {1, 1, 0}, {}}));
    // MatchesRegex has to cover the whole log, so exactly two warning lines pass and a third one
    // would fail the test.
    EXPECT_THAT(GetLog(IoLogInfo::warning), testing::MatchesRegex("[^\n]*left out: bad\n[^\n]*not found: 2[^\n]*\n"));

    const C3DMaterial &textured = *GetMaterial(*scene, 0), &both = *GetMaterial(*scene, 1),
                      &realtime = *GetMaterial(*scene, 4);
    EXPECT_EQ(textured.GetDiffuseColor(), CRGBColor(255, 0, C3DMaterial().GetDiffuseColor().b, 255));
    EXPECT_EQ(textured.GetSpecularFactor(), 0.25f);
    EXPECT_EQ(textured.GetDiffuseMaps()->GetFileName(), L"maps/wood.png");
    EXPECT_TRUE(textured.GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA));
    EXPECT_EQ(both.GetDiffuseColor().r, 51);
    EXPECT_EQ(both.GetDiffuseMaps()->GetFileName(), L"own.png");
    EXPECT_EQ(realtime.GetDiffuseColor().r, 102);
    EXPECT_EQ(realtime.GetSpecularFactor(), 0.75f);
    EXPECT_FALSE(realtime.GetDiffuseMaps());
}

TEST_F(Xsi, OldVersionsOfOneOriginatorHaveShiftedArrays) {
    // Each array has four entries, so the indices 0 to 3 are valid in all of them. The one face
    // uses 0 throughout for normals, 1 for colours, 2 and 3 for the texture sets. The index found
    // in a channel thus tells which run of the list the reader gave it.
    const std::string model = MakeModel(
        R"(4, "NORMAL", 0,0,1, 0,0,1, 0,0,1, 0,0,1, 4, "COLOR", 0,0,0,1, 0,0,0,1, 0,0,0,1, 0,0,0,1,
           4, "TEX_COORD_UV0", "", 0,0, 0,0, 0,0, 0,0, 4, "TEX_COORD_UV1", "", 0,0, 0,0, 0,0, 0,0,)",
        R"(SI_PolygonList { 1, "NORMAL|COLOR|TEX_COORD_UV0|TEX_COORD_UV1", 3, 3, 0,1,2, 0,0,0, 1,1,1, 2,2,2, 3,3,3, })");
    const auto from = [](const std::string& program) { return R"(SI_FileInfo { "", "", "", ")" + program + "\", }"; };
    const std::string remark = "// deep exploration version 5\n";
    const std::pair<std::string, bool> cases[] = {
        {from("Deep Exploration Version  6.5"), true},
        {from("Deep Exploration version 7"), false},
        {from("Deep Exploration"), false},
        {from("Other version 5") + remark, false},
        {std::string(18, '\n') + remark, true},
        {std::string(19, '\n') + remark, false},
    };
    for (const auto& [start, isShifted] : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("a.xsi", kHeader + start + model));
        ASSERT_TRUE(scene) << GetLog(255);
        const CDependentChannels& channels = *GetFirstMesh(*scene)->GetGeomObject()->GetChannels();
        std::vector<int> arrays; // of normals, colours and the two texture sets
        for (const CChannel* channel : WalkChannels(&channels)) arrays.push_back(GetCorners(*channel)[0][0]);
        // Shifted files hold colours, both texture sets and then normals, so the normals take the
        // last run, 3, and the others move up to 0, 1 and 2.
        EXPECT_EQ(arrays, (isShifted ? std::vector{3, 0, 1, 2} : std::vector{0, 1, 2, 3})) << start;
    }
}

TEST_F(Xsi, RefusesWhatItCannotReadWithTheReason) {
    std::string deep = kHeader;
    // The blocks are never closed, yet the depth has to be the reason given and not the early end,
    // so the reader must stop while it still descends.
    for (int i = 0; i < 20000; i++) deep += "SI_Model m {";
    const std::pair<std::string, const char*> cases[] = {
        {"", "does not begin"},
        {"xsi 0101txt 0032", "before 3.0"},
        {"xsi 0300bin 0032", "binary form"},
        {kHeader + "SI_FileInfo { \"open", "ends too early"},
        {kHeader + MakeModel("", "SI_TriangleList { 1, \"\", 0,1,3, }"), "does not exist"},
        {kHeader + MakeModel("", "SI_PolygonList { 1, \"\", 3, 4, 0,1,2,0, }"), "count before byte"},
        {kHeader + MakeModel("2000000000, \"NORMAL\",", ""), "count before byte"},
        {deep, "too deeply"},
    };
    for (const auto& [file, reason] : cases) {
        EXPECT_FALSE(Read(folder.Write("a.xsi", file))) << reason;
        EXPECT_EQ(result, IO_BAD_FORMAT) << reason;
        EXPECT_THAT(GetLog(IoLogInfo::error), HasSubstr(reason));
    }
}

TEST_F(Xsi, ACancelledReadGivesNoScene) {
    SetCancelThread(true);
    EXPECT_FALSE(Read(folder.Write("a.xsi", GetSeed("xsiport/samples/XsiPort/older"))));
    SetCancelThread(false);
    EXPECT_EQ(result, IO_CANCELLED);
}

TEST_F(Xsi, WritesListsByMaterialWithAnIndexForEveryCorner) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial& material = *scene->CreateNewMaterial();
    material.SetName(L"red paint");
    material.SetDiffuseColor(0, {255, 0, 0});
    material.SetSpecularColor(0, {0, 0, 255});
    material.SetAmbientColor(0, {0, 51, 0});
    material.SetSpecularFactor(0, 0.5);
    material.SetTransparencyFactor(0, 0.25);
    material.AddMaterialMap(L"caf\u00E9.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_UV);
    C3DObject* mesh = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {3, 2, 1, 0}, {0, 2, 3}});
    std::ranges::fill(mesh->GetFaceList()->GetMaterials(), material.GetMaterialID());
    AddChannel<CUVWChannel, CUVWPoint>(*mesh, {{0.5, 0.25, 0}}, {{}, {0, 0, 0, 0}, {0, 0, 0}});
    AddChannel<CSpecNormalChannel, C3DTVector<float>>(*mesh, {{0, 0, 1}}, {{0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0}});
    AddChannel<CVCChannel, CVCPoint>(*mesh, {CVCPoint({0, 0, 255})}, {{0, 0, 0}, {}, {0, 0, 0}});
    Move(AddNode(*scene, L"box", mesh), 0, 0, 3);
    ASSERT_TRUE(Save(*scene, folder.File("a.xsi")));

    std::string text = folder.Read("a.xsi");
    EXPECT_THAT(text, testing::StartsWith("xsi 0500txt 0032\n"));
    // Layout does not matter once blanks and line breaks are gone. As they would vanish from a
    // name too, the underscore in red_paint proves that the writer replaced the blank.
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
    // Values are converted on the way: 0.75 is 1 less the transparency 0.25, 500 is the specular
    // factor 0.5 times 1000, 0.2 is 51 of 255, and v = 0.25 becomes 1 - 0.25 = 0.75. Corners
    // without a coordinate get 0, 0, written as 0.0, 1.0; those without a colour get the red of
    // the material. Each corner lists point, texture, normal and colour, so 0,1,0,0 is point 0
    // with the added coordinate.
    for (const char* part : {
             R"(SI_FileInfo{"","","","Kalmivor",}SI_Scene{"FRAMES",0.0,)",
             "SI_Materialred_paint{1.0,0.0,0.0,0.75,500.0,0.0,0.0,1.0,0.0,0.0,0.0,2,0.0,0.2,0.0,SI_Texture2D{\"caf\xE9",
             R"(box-position{"POSITION","FLOAT3",4,0.0,0.0,3.0,)",
             R"(box-normal0{"NORMAL","FLOAT3",1,0.0,0.0,1.0,})",
             R"(box-texcoord0{"TEXCOORD","FLOAT2",2,0.5,0.75,0.0,1.0,})",
             R"(box-color0{"COLOR","FLOAT4",2,0.0,0.0,1.0,1.0,1.0,0.0,0.0,1.0,})",
             R"(XSI_VertexList{1,"box-position",4,0,1,2,3,})",
             R"(Listbox-Triangles{3,"box-texcoord0","box-normal0","box-color0","red_paint",)"
             "2,0,1,0,0,1,1,0,0,2,1,0,0,0,0,0,0,2,0,0,0,3,0,0,0,}",
             R"(Listbox-Polygons{3,"box-texcoord0","box-normal0","box-color0","red_paint",)"
             "4,1,4,3,0,0,1,2,0,0,1,1,0,0,1,0,0,0,1,}",
         })
        EXPECT_THAT(text, HasSubstr(part));

    const CRef<C3DScene> back = Read(folder.File("a.xsi"));
    ASSERT_TRUE(back) << GetLog(255);
    EXPECT_EQ(GetFaces(*GetFirstMesh(*back)->GetGeomObject()), (TinyFaces{{0, 1, 2}, {0, 2, 3}, {3, 2, 1, 0}}));
    EXPECT_EQ(GetMaterial(*back, 0)->GetDiffuseMaps()->GetFileName(), L"caf\u00E9.png");
}

TEST_F(Xsi, TexturesComeBackWithTheCoordinatesThatTheyWereShownWith) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject* square = MakeSquare();
    // No material uses these coordinates; if 5, 5 shows up at the end, the writer has taken the
    // first channel rather than the one the map names.
    AddChannel<CUVWChannel, CUVWPoint>(*square, {{5, 5, 0}}, {{0, 0, 0}, {0, 0, 0}});
    AddChannel<CUVWChannel, CUVWPoint>(*square, {{0.5, 0.25, 0}}, {{0, 0, 0}, {0, 0, 0}});
    const uint32_t second = square->GetChannelByIndex(1, CHANNEL_UVW)->GetChannelID();
    for (const MapProjection projection : {PROJECTION_UV, PROJECTION_PLANAR}) {
        C3DMaterial& material = *scene->CreateNewMaterial();
        material.AddMaterialMap(L"a.png", projection == PROJECTION_UV ? second : uint32_t(-1), MAP_DIFFUSE, projection)
            ->SetAxis(MAP_AXIS_Z);
        square->GetFaceList()->GetMaterials()[projection == PROJECTION_UV ? 0 : 1] = material.GetMaterialID();
    }
    AddNode(*scene, L"Square", square);
    ASSERT_TRUE(Save(*scene, folder.File("a.xsi")));

    const CRef<C3DScene> back = Read(folder.File("a.xsi"));
    ASSERT_TRUE(back) << GetLog(255);
    const C3DGeomObject& object = *GetFirstMesh(*back)->GetGeomObject();
    const uint32_t shown = GetMaterial(*back, 0)->GetDiffuseMaps()->GetChannelID();
    const auto& channel = static_cast<const CUVWChannel&>(*object.GetChannelByID(shown, CHANNEL_UVW));
    std::vector<std::pair<float, float>> places;
    for (const auto& face : GetCorners(channel))
        for (const int corner : face) {
            const CUVWPoint& value = *channel.GetUVWPointList()->ElementAt(corner);
            places.emplace_back(value.u, value.v);
        }
    using Places = std::vector<std::pair<float, float>>;
    // Three corners of each of the two faces: the first three hold the stored coordinate, the
    // others what the projection gives for corners of the square. Both have to arrive in one
    // channel.
    EXPECT_EQ(places, (Places{{0.5, 0.25}, {0.5, 0.25}, {0.5, 0.25}, {0.5, 0.5}, {1.5, -0.5}, {0.5, -0.5}}));
}

TEST_F(Xsi, WritesTheTreeOfMeshesAndGroups) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DSceneNode* group = AddNode(*scene, L"a", new C3DGroup);
    AddNode(*scene, L"b", MakeSquare(), group);
    AddNode(*scene, L"c", MakeSquare(), group)->SetFlag(NODE_HIDDEN, true);
    // The light is not written, so the mesh below it loses its parent and comes back at the top
    // level, not under a. Blanks in its name return as underscores and nothing is cut off.
    AddNode(*scene, L"d of more than twenty letters", MakeSquare(), AddNode(*scene, L"light", new C3DLight, group));
    CSceneExportOptions options(EXPORT_HIDDEN_OBJECTS);
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("a.xsi"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    // [^M]* lets no further MDL- stand between c and SI_Visibility, so the block has to be that of
    // the hidden mesh.
    EXPECT_THAT(folder.Read("a.xsi"), testing::ContainsRegex("MDL-b.*MDL-c[^M]*SI_Visibility .\\s*0,.*MDL-d"));
    const CRef<C3DScene> back = Read(folder.File("a.xsi"));
    EXPECT_EQ(Outline(*back), "a(b c) d_of_more_than_twenty_letters");
    const C3DSceneNode* shown = GetFirstMesh(*back);
    EXPECT_FALSE(shown->IsFlagSet(NODE_HIDDEN));
    EXPECT_TRUE(back->GetRightNode(shown)->IsFlagSet(NODE_HIDDEN));
}

TEST_F(Xsi, ATreeOfAnyDepthReadsBack) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DSceneNode* parent = nullptr;
    // Each level adds a square of two triangles, hence 600 faces. The limit on nesting that
    // refuses 20000 open blocks must leave room for this.
    for (int i = 0; i < 300; i++) parent = AddNode(*scene, L"n", MakeSquare(), parent);
    ASSERT_TRUE(Save(*scene, folder.File("a.xsi")));
    const CRef<C3DScene> back = Read(folder.File("a.xsi"));
    ASSERT_TRUE(back) << GetLog(255);
    EXPECT_EQ(back->GetFaceNbr(), 600);
}

TEST_F(Xsi, FailedSavesKeepTheOldFile) { ExpectFailedSavesToKeepTheOldFile("a.xsi"); }
