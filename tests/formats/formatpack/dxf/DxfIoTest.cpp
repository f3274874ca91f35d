/*
 * Checks the DXF reader and writer. For reading, drawings are spelt in a short notation of codes
 * and values, which MakeGroups turns into file text and MakeDrawing frames with sections; the
 * scene read from it is compared by outline, points, faces, colours or warnings. For writing,
 * scenes are saved, the text is searched for exact groups, and the file is read again. The fixture
 * keeps the log and the error of the latest read, so a test looks at them before it reads again.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

namespace {

/// "0 LINE|8 Wall|": a group code and a value each time.
std::string MakeGroups(std::string_view groups) {
    // "0 LINE|" gives a line with 0 behind two blanks and a line with LINE. The first blank splits
    // a group, so values may hold blanks but no '|', and the last group needs its '|' too, as the
    // loop moves on by what it finds there.
    std::string text;
    while (!groups.empty()) {
        const size_t blank = groups.find(' '), end = groups.find('|');
        text.append("  ").append(groups.substr(0, blank)).append("\r\n");
        text.append(groups.substr(blank + 1, end - blank - 1)).append("\r\n");
        groups.remove_prefix(end + 1);
    }
    return text;
}

std::string MakeDrawing(const std::string& entities, const std::string& blocks = "", const std::string& tables = "") {
    return MakeGroups("999 a comment|0 SECTION|2 TABLES|" + tables + "0 ENDSEC|0 SECTION|2 BLOCKS|" + blocks +
                      "0 ENDSEC|0 SECTION|2 ENTITIES|" + entities + "0 ENDSEC|0 EOF|");
}

// One group per coordinate, 10 apart: code 11 gives 11, 21 and 31.
std::string MakePoint(int code, float x, float y, float z) {
    std::string text;
    for (const float value : {x, y, z}) {
        text += std::to_string(code) + ' ' + FormatNumber(value) + '|';
        code += 10;
    }
    return text;
}

// Leaves out the fourth corner, code 13, which the next two add. It has to stand above them, as
// these constants are initialised from top to bottom.
const std::string kTriangle = MakePoint(10, 0, 0, 0) + MakePoint(11, 1, 0, 0) + MakePoint(12, 1, 1, 0);
const std::string kWallTriangle = "0 3DFACE|8 Wall|" + kTriangle + MakePoint(13, 1, 1, 0);
const std::string kWallQuad = "0 3DFACE|8 Wall|39 0|" + kTriangle + MakePoint(13, 0, 1, 0);

std::string MakeVertices(int count, const std::string& groups = "") {
    std::string text;
    for (int i = 0; i < count; i++) text += "0 VERTEX|8 Wall|" + groups + MakePoint(10, float(i), float(i * i), 0);
    return text;
}

std::vector<CRGBColor> GetFaceColors(const C3DScene& scene, const C3DGeomObject& object) {
    std::vector<CRGBColor> colors;
    for (const uint32_t id : std::as_const(*object.GetFaceList()).GetMaterials())
        colors.push_back(scene.GetMaterialByID(id)->GetDiffuseColor());
    return colors;
}

C3DGeomObject& GetFirstMesh(const C3DScene& scene) { return *WalkGeometry(scene).begin()->object; }

}

using DxfIo = FormatTest;

TEST_F(DxfIo, ReadsFacesLinesAndPolylines) {
    // The end at (1, 0, 0) joins `line` and `next` into one curve of 3 points. `apart` and `back`
    // share their second end (6, 5, 0), so one of them has to be turned round to give another 3,
    // which makes the 6 points of the case that isn't in order.
    const std::string line = "0 LINE|8 Wall|" + MakePoint(10, 0, 0, 0) + MakePoint(11, 1, 0, 0);
    const std::string next = "0 LINE|8 Wall|" + MakePoint(10, 1, 0, 0) + MakePoint(11, 2, 0, 0);
    const std::string apart = "0 LINE|8 Wall|" + MakePoint(10, 5, 5, 0) + MakePoint(11, 6, 5, 0);
    const std::string back = "0 LINE|8 Wall|" + MakePoint(10, 7, 7, 0) + MakePoint(11, 6, 5, 0);
    // 192 marks points of a mesh; its faces follow as vertices with 128, whose codes 71 to 74 hold
    // corners counted from 1. A minus hides an edge and 0 means no corner, so 1, -2, 3, 0 is the
    // face {0, 1, 2}. Corner 9 doesn't exist among 4 points, and its face is dropped.
    const std::string points = MakeVertices(4, "70 192|");
    // In the grid, 71 and 72 give 3 rows of 2 points, and 17 is 16 for a grid plus 1 for closing
    // it, so the last row 4, 5 joins the first as {4, 5, 1, 0}. In the mesh, 93 announces 10
    // numbers: 5 and five corners, then 3 and three. The 90s behind 94 and 95 belong to edges and
    // creases and must not turn into faces.
    const struct {
        const char* name;
        std::string entities;
        const char* nodes;
        int points;
        TinyFaces faces; // of the first object
    } cases[] = {
        {"triangle with its last corner twice", kWallTriangle, "WALL(WALL)", 3, {{0, 1, 2}}},
        {"neighbours share points", kWallTriangle + kWallQuad, "WALL(WALL)", 4, {{0, 1, 2}, {0, 1, 2, 3}}},
        {"face with a word for a number", kWallTriangle + "30 height|", "WALL(WALL)", 3, {{0, 1, 2}}},
        {"lines that meet", line + next, "WALL(WALL)", 3, {}},
        {"lines that meet, but not in order", next + apart + line + back, "WALL(WALL WALL)", 6, {}},
        {"line on a layer with faces", kWallTriangle + line, "WALL(WALL WALL)", 5, {{0, 1, 2}}},
        {"no layer", "0 3DFACE|" + kTriangle, "0(0)", 3, {{0, 1, 2}}},
        {"closed polyline", "0 POLYLINE|8 Wall|70 1|" + MakeVertices(4) + "0 SEQEND|", "WALL(WALL)", 5, {}},
        {"two polylines",
         "0 POLYLINE|8 Wall|" + MakeVertices(2) + "0 SEQEND|0 POLYLINE|8 Wall|" + MakeVertices(2) + "0 SEQEND|",
         "WALL(WALL) WALL-0(WALL-0)",
         4,
         {}},
        {"polyface mesh with hidden edges, and a face of points that are missing",
         "0 POLYLINE|8 Wall|70 64|" + points +
             "0 VERTEX|70 128|71 1|72 -2|73 3|74 0|0 VERTEX|70 128|71 1|72 2|73 3|74 -4|"
             "0 VERTEX|70 128|71 1|72 2|73 9|0 SEQEND|",
         "WALL(WALL)",
         4,
         {{0, 1, 2}, {0, 1, 2, 3}}},
        {"grid that closes in one direction",
         "0 POLYLINE|8 Wall|70 17|71 3|72 2|" + MakeVertices(6, "70 64|") + "0 SEQEND|",
         "WALL(WALL)",
         6,
         {{0, 1, 3, 2}, {2, 3, 5, 4}, {4, 5, 1, 0}}},
        {"mesh with a face of five corners",
         "0 MESH|8 Wall|91 0|92 5|" + MakePoint(10, 0, 0, 0) + MakePoint(10, 2, 0, 0) + MakePoint(10, 2, 2, 0) +
             MakePoint(10, 1, 3, 0) + MakePoint(10, 0, 2, 0) +
             "93 10|90 5|90 0|90 1|90 2|90 3|90 4|90 3|90 0|90 2|90 1|94 1|90 0|90 1|95 1|140 0|90 0|",
         "WALL(WALL)",
         5,
         {{0, 1, 2, 3, 4}, {0, 2, 1}}},
        {"name in an escape", "0 3DFACE|8 \\U+4E2D\\U+D83D\\U+DE00!|" + kTriangle, "中😀!(中😀!)", 3, {{0, 1, 2}}},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing(c.entities)));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        EXPECT_EQ(scene->GetPointNbr(), c.points) << c.name;
        EXPECT_EQ(GetFaces(GetFirstMesh(*scene)), c.faces) << c.name;
    }
}

TEST_F(DxfIo, ReadsFlatFacesRowByRowInTheirPlane) {
    // The normal (0, 0, -1) turns the plane's axes so that (x, y, z) becomes (-x, y, -z): (1, 0,
    // 5) ends at (-1, 0, -5). A solid lists its corners row by row, so the last two change places
    // to run round the face; otherwise it would cross itself like a bow tie.
    const std::string solid = "0 SOLID|230 -1|" + MakePoint(10, 0, 0, 5) + MakePoint(11, 1, 0, 5) +
                              MakePoint(12, 0, 1, 5) + MakePoint(13, 1, 1, 5);
    const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing(solid)));
    ASSERT_TRUE(scene);
    const C3DGeomObject& mesh = GetFirstMesh(*scene);
    std::vector<C3DTPoint<float>> corners;
    for (const int corner : std::as_const(*mesh.GetFaceList()).GetCorners(0))
        corners.push_back(*mesh.GetPointList()->ElementAt(corner));
    EXPECT_EQ(corners, (std::vector<C3DTPoint<float>>{{0, 0, -5}, {-1, 0, -5}, {-1, 1, -5}, {0, 1, -5}}));
}

TEST_F(DxfIo, FindsNothingWhereNothingIs) {
    const std::string lowerCase = CStringA(MakeDrawing(kWallQuad)).MakeLower().Str();
    for (const std::string& file : {MakeDrawing(""), lowerCase, std::string(), std::string("\x89PNG\r\n\x1a\n")}) {
        EXPECT_FALSE(Read(folder.Write("model.dxf", file)));
        EXPECT_EQ(result, IO_NO_INFORMATION);
    }
}

TEST_F(DxfIo, HeedsTheHeader) {
    // Built without MakeDrawing, which has no header. Code page 1251 turns C4 EE EC into Дом,
    // which has to be decoded before it is put in capitals; unit 4 is the millimetre, 0.1
    // centimetres.
    const std::string header = "0 SECTION|2 HEADER|9 $DWGCODEPAGE|3 ANSI_1251|9 $INSUNITS|70 4|0 ENDSEC|";
    const std::string face = "0 SECTION|2 ENTITIES|0 3DFACE|8 \xC4\xEE\xEC|" + kTriangle + "0 ENDSEC|0 EOF|";
    const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeGroups(header + face)));
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "ДОМ(ДОМ)");
    EXPECT_EQ(scene->GetUnit(), UNIT_MILLIMETER);
    EXPECT_EQ(scene->GetScaleFactor(), 0.1);
}

TEST_F(DxfIo, TakesColoursOfFacesAndLayers) {
    // The table's `wall` has to match the faces' Wall. A minus before the colour switches the
    // layer off but leaves it colour 5, which the quad takes as it has none of its own.
    const std::string layers = "0 TABLE|2 LAYER|70 1|0 LAYER|2 wall|70 0|62 -5|6 CONTINUOUS|0 ENDTAB|";
    const std::string red = "0 3DFACE|8 Wall|62 10|" + kTriangle, roof = "0 3DFACE|8 Roof|" + kTriangle;
    // 1193046 is 0x123456, and as a true colour it goes before the 10 in code 62.
    const std::string trueColor =
        "0 3DFACE|8 Wall|62 10|420 1193046|" + MakePoint(10, 5, 0, 0) + MakePoint(11, 6, 0, 0) + MakePoint(12, 6, 6, 0);
    const CRef<C3DScene> scene =
        Read(folder.Write("model.dxf", MakeDrawing(roof + kWallQuad + red + trueColor, "", layers)));
    ASSERT_TRUE(scene);
    ASSERT_EQ(Outline(*scene), "ROOF(ROOF) WALL(WALL)");
    const C3DSceneNode* wall = scene->GetRightNode(scene->GetChildNode());
    EXPECT_EQ(GetFaceColors(*scene, GetFirstMesh(*scene)), (std::vector<CRGBColor>{{0xFA, 0, 0}})) << "first free one";
    EXPECT_EQ(GetFaceColors(*scene, *scene->GetChildNode(wall)->GetGeomObject()),
              (std::vector<CRGBColor>{{0, 0, 0xFA}, {0xFF, 0, 0}, {0x12, 0x34, 0x56}}));
}

TEST_F(DxfIo, PlacesBlocks) {
    const std::string chair = "0 BLOCK|2 Chair|" + MakePoint(10, 1, 0, 0) + "0 3DFACE|8 Wood|" +
                              MakePoint(10, 2, 0, 0) + MakePoint(11, 3, 0, 0) + MakePoint(12, 3, 1, 0) + "0 ENDBLK|";
    const std::string room = "0 BLOCK|2 Room|0 INSERT|2 Chair|" + MakePoint(10, 0, 0, 7) + "0 INSERT|2 Room|0 ENDBLK|";
    // The chair's base (1, 0, 0) comes off first: its corner (2, 0, 0) becomes (1, 0, 0), is
    // doubled to (2, 0, 0), turned by 90 degrees to (0, 2, 0) and put at (10, 2, 0).
    const std::string turned = "0 INSERT|2 Chair|50 90|41 2|42 2|43 2|" + MakePoint(10, 10, 0, 0);
    // Two columns 5 apart: the second chair's corner is at 1 + 5 = 6.
    const std::string row = "0 INSERT|2 Chair|70 2|44 5|" + MakePoint(10, 0, 0, 0);
    const struct {
        const char* name;
        std::string entities;
        const char* nodes;
        C3DTPoint<float> lastNodesFirstPoint;
    } cases[] = {
        {"turned and scaled about its base", turned, "CHAIR(WOOD(WOOD))", {10, 2, 0}},
        {"row", row, "CHAIR(WOOD(WOOD)) CHAIR(WOOD(WOOD))", {6, 0, 0}},
        {"block in a block that contains itself", "0 INSERT|2 Room|", "ROOM(CHAIR(WOOD(WOOD)))", {1, 0, 7}},
        {"seen from behind", "0 INSERT|2 Chair|230 -1|", "CHAIR(WOOD(WOOD))", {-1, 0, 0}},
        {"beside a printed sheet", "0 INSERT|67 1|2 Room|" + turned, "CHAIR(WOOD(WOOD))", {10, 2, 0}},
        {"nothing but blocks", "", "WOOD(WOOD)", {2, 0, 0}},
    };
    for (const auto& c : cases) {
        // With no entities the reader falls back on the content of the blocks, where no base is
        // taken off, so the corner stays at (2, 0, 0). The room is left out of that case.
        const std::string blocks = *c.entities.c_str() ? chair + room : chair;
        const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing(c.entities, blocks)));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        const C3DSceneNode* last = nullptr;
        for (const auto& [node, object] : WalkNodes(*scene, OBJECT_GEOMETRY)) last = node;
        const C3DTPoint<float> point = GetFirstPoint(last);
        EXPECT_NEAR(point.x, c.lastNodesFirstPoint.x, 1e-5) << c.name;
        EXPECT_NEAR(point.y, c.lastNodesFirstPoint.y, 1e-5) << c.name;
        EXPECT_NEAR(point.z, c.lastNodesFirstPoint.z, 1e-5) << c.name;
    }
}

TEST_F(DxfIo, EndsSoonWhenBlocksMultiply) {
    // Each further block inserts the one before it twice in a grid of 30000 by 30000, 1.8 billion
    // times. B2 already stands for 3.24e18 quads and B3 for more than 64 bits can count, so the
    // test ends soon only if the reader gives up early.
    std::string blocks = "0 BLOCK|2 B0|" + kWallQuad + "0 ENDBLK|";
    for (int i = 1; i < 200; i++) {
        const std::string insert = "0 INSERT|2 B" + std::to_string(i - 1) + "|70 30000|71 30000|44 1|";
        blocks += "0 BLOCK|2 B" + std::to_string(i) + '|' + insert + insert + "0 ENDBLK|";
    }
    const CRef<C3DScene> scene =
        Read(folder.Write("model.dxf", MakeDrawing("0 INSERT|2 B199|0 INSERT|2 B50|", blocks)));
    EXPECT_FALSE(scene);
    EXPECT_NE(importLog.GetLogText(IoLogInfo::error).Find(L"out of all proportion"), -1);
}

TEST_F(DxfIo, ReadsManyInsertsWhole) {
    const std::string blocks =
        "0 BLOCK|2 Chair|" + kWallQuad + "0 ENDBLK|0 BLOCK|2 Row|0 INSERT|2 Chair|70 100|44 2|0 ENDBLK|";
    const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing("0 INSERT|2 Row|71 100|45 2|", blocks)));
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->GetFaceNbr(), 10'000);
    EXPECT_TRUE(importLog.GetLogText(IoLogInfo::warning).IsEmpty());
}

TEST_F(DxfIo, LendsTheColoursOfInserts) {
    const std::string layers =
        "0 TABLE|2 LAYER|70 3|0 LAYER|2 0|62 7|0 LAYER|2 Red|62 10|0 LAYER|2 Blue|62 170|0 ENDTAB|";
    const auto face = [](const char* groups, float x) {
        return std::string("0 3DFACE|") + groups + MakePoint(10, x, 0, 0) + MakePoint(11, x, 1, 0) +
               MakePoint(12, x, 0, 1);
    };
    // On layer 0 without a colour, a face takes that of the insert's layer; 62 0 takes the
    // insert's own colour; on Blue without one it stays blue; and 90 is green wherever it goes.
    // Colour 7, of layer 0 itself, must not show up.
    const std::string part = "0 BLOCK|2 Part|" + face("8 0|", 0) + face("8 0|62 0|", 1) + face("8 Blue|", 2) +
                             face("8 Blue|62 0|", 3) + face("8 0|62 90|", 4) + "0 ENDBLK|";
    // Layer 0 and colour 0 make the inner insert take what the outer one has, so Box has to give
    // the same colours as Part with Red and 50.
    const std::string box = "0 BLOCK|2 Box|0 INSERT|2 Part|8 0|62 0|0 ENDBLK|";
    const CRGBColor red(0xFF, 0, 0), green(0, 0xFF, 0), blue(0, 0, 0xFF), yellow(0xFF, 0xFF, 0);
    const struct {
        const char* insert;
        std::vector<CRGBColor> onLayer0, onBlue;
    } cases[] = {
        {"2 Box|8 Red|62 50|", {red, yellow, green}, {blue, yellow}},
        {"2 Part|8 Red|", {red, red, green}, {blue, red}},
        {"2 Part|8 Red|62 50|", {red, yellow, green}, {blue, yellow}},
    };
    std::string inserts;
    for (const auto& c : cases) inserts += std::string("0 INSERT|") + c.insert;
    const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing(inserts, part + box, layers)));
    ASSERT_TRUE(scene);
    // Each insert gives two meshes, that of layer 0 and then that of Blue, and the walk goes along
    // with the cases. The order of faces within a mesh is left open.
    auto meshes = WalkGeometry(*scene);
    auto mesh = meshes.begin();
    for (const auto& c : cases)
        for (const auto& colors : {c.onLayer0, c.onBlue}) {
            EXPECT_TRUE(std::ranges::is_permutation(GetFaceColors(*scene, *mesh->object), colors)) << c.insert;
            ++mesh;
        }
}

TEST_F(DxfIo, SaysWhenItReadsOnlyAPart) {
    const std::string whole = MakeDrawing(kWallQuad + kWallTriangle), block = "0 BLOCK|2 Bolt|" + kWallQuad;
    // MakeGroups puts two blanks before a code, which is what the cuts look for: the last "  0"
    // begins EOF, which can go without a warning; the last "  12" lies within the second face, so
    // one is left.
    const std::pair<std::string, const char*> cases[] = {
        {whole, ""},
        {whole.substr(0, whole.rfind("  0")), ""},
        {whole.substr(0, whole.rfind("  12")), "The file ends too early; only 1 faces could be read"},
        {MakeDrawing("0 INSERT|2 BOLT|", block + "0 INSERT|2 bolt|0 ENDBLK|"),
         "The model repeats its components too often; only a part of it was read"},
        {MakeDrawing(kWallQuad + "0 3DSOLID|1 data|0 CIRCLE|0 3DSOLID|0 SEQEND|"),
         "These parts of the file were left out: 3DSOLID, CIRCLE"},
        {MakeDrawing(kWallQuad + "0 INSERT|67 1|2 Frame|"), "These parts of the file were left out: *Paper_Space"},
        {MakeDrawing(kWallQuad + "0 VIEWPORT|67 1|"), ""},
    };
    for (const auto& [file, warning] : cases) {
        EXPECT_TRUE(Read(folder.Write("model.dxf", file))) << warning;
        // The whole log is compared, so an extra warning fails too, as would naming 3DSOLID twice.
        EXPECT_EQ(ToUtf8(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error).Trim()), warning);
    }
}

TEST_F(DxfIo, WritesWhatOthersCanRead) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* red = scene->CreateNewMaterial();
    red->SetDiffuseColor(0, CRGBColor{255, 0, 0});
    C3DObject* box = MakeMesh({{1.5f, -2, 0}, {1, 0, 1e-7f}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 1, 2, 3}});
    box->GetFaceList()->GetMaterials()[1] = red->GetMaterialID();
    AddNode(*scene, L"Bär\n1", box);
    AddNode(*scene, L"Lamp", new C3DLight);
    ASSERT_TRUE(Save(*scene, folder.File("box.dxf")));
    // A line break would upset the file's pairs of lines, so it turns into _; ä is the single byte
    // E4.
    const std::string file = folder.Read("box.dxf"), name = "B\xE4r_1\n";
    EXPECT_NE(file.find("0\nTABLE\n2\nLAYER\n70\n2\n0\nLAYER\n2\n" + name), file.npos) << file;
    EXPECT_NE(file.find("0\nPOLYLINE\n8\n" + name + "70\n64\n66\n1\n71\n4\n72\n2\n0\nVERTEX\n8\n" + name +
                        "70\n192\n10\n1.500000\n20\n-2.000000\n30\n0.000000\n"),
              file.npos);
    // Corners count from 1, so {0, 1, 2} is written as 1, 2, 3. The next vertex follows at once,
    // as a triangle has no code 74.
    EXPECT_NE(file.find("70\n128\n10\n0\n20\n0\n30\n0\n71\n1\n72\n2\n73\n3\n0\n"), file.npos);

    const CRef<C3DScene> copy = Read(folder.File("box.dxf"));
    ASSERT_TRUE(copy);
    EXPECT_EQ(Outline(*copy), "BÄR_1(BÄR_1)");
    const C3DGeomObject& mesh = GetFirstMesh(*copy);
    EXPECT_EQ(GetFaces(mesh), GetFaces(*box));
    EXPECT_EQ(GetFaceColors(*copy, mesh)[1], (CRGBColor{255, 0, 0}));
    // Six decimals would have made this height 0, so small numbers need another form than the
    // 1.500000 above.
    EXPECT_EQ(mesh.GetPointList()->GetPoints()[1], (C3DTPoint<float>(1, 0, 1e-7f)));
}

TEST_F(DxfIo, SaysInWhichLettersAndUnitItIs) {
    // Without a unit, or with one of 3 centimetres, for which there is no code, the header is left
    // out; 2.54 is the inch, code 1. Cyrillic goes into a code page of single bytes, 日Ö into UTF-8
    // under AC1021. The names are in capitals, as the reader changes others and the last
    // comparison would fail.
    const struct {
        const wchar_t* name;
        const char *start, *bytes;
        double centimetres = 0; // of the scene's unit
    } cases[] = {
        {L"BOX", "0\nSECTION\n2\nTABLES\n", "BOX"},
        {L"BOX", "0\nSECTION\n2\nTABLES\n", "BOX", 3},
        {L"BOX", "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1009\n9\n$INSUNITS\n70\n1\n0\nENDSEC\n", "BOX", 2.54},
        {L"КРУГ", "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1009\n9\n$DWGCODEPAGE\n3\nANSI_1251\n", "\xCA\xD0\xD3\xC3"},
        {L"日Ö", "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\nAC1021\n", "\xE6\x97\xA5\xC3\x96"},
    };
    for (const auto& [name, start, bytes, centimetres] : cases) {
        const CRef<C3DScene> scene(C3DScene::Create());
        scene->SetScaleFactor(centimetres);
        AddNode(*scene, name, MakeSquare());
        ASSERT_TRUE(Save(*scene, folder.File("a.dxf")));
        const std::string file = folder.Read("a.dxf");
        EXPECT_TRUE(file.starts_with(start)) << file.substr(0, 99);
        EXPECT_NE(file.find("0\nPOLYLINE\n8\n" + std::string(bytes) + '\n'), file.npos) << start;
        const CRef<C3DScene> copy = Read(folder.File("a.dxf"));
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->GetChildNode()->GetName(), name);
    }
}

TEST_F(DxfIo, WritesLayersThatOthersTake) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // The colon and the slash become _, and names that differ in case alone count as the same, so
    // A/b clashes with a:b and gets -0, and a_b gets -1.
    for (const wchar_t* name : {L"a:b", L"A/b", L"a_b"}) AddNode(*scene, name, MakeSquare());
    ASSERT_TRUE(Save(*scene, folder.File("a.dxf")));
    const std::string file = folder.Read("a.dxf");
    for (const char* name : {"a_b", "A_b-0", "a_b-1"})
        EXPECT_NE(file.find(std::string("LAYER\n2\n") + name + '\n'), file.npos) << name;
}

TEST_F(DxfIo, WritesMeshesWithMorePointsThanShortNumbersCount) {
    constexpr int kColumns = 200;
    std::vector<C3DTPoint<float>> points;
    TinyFaces faces;
    // 40,000 points are more than the 32,767 that a signed 16-bit corner number can reach, so no
    // polyline may carry them. Point i closes a quad with the row and column before it: 201 gives
    // {0, 1, 201, 200}. The first row and column have none, which leaves 199 * 199 = 39,601 faces.
    for (int i = 0; i < kColumns * kColumns; i++) {
        const int x = i % kColumns, y = i / kColumns;
        points.emplace_back(x, y, 0);
        if (x && y) faces.push_back({i - kColumns - 1, i - kColumns, i, i - 1});
    }
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"GRID", MakeMesh(points, faces));
    ASSERT_TRUE(Save(*scene, folder.File("a.dxf")));
    const CRef<C3DScene> copy = Read(folder.File("a.dxf"));
    ASSERT_TRUE(copy);
    EXPECT_EQ(Outline(*copy), "GRID(GRID)");
    EXPECT_EQ(copy->GetPointNbr(), points.size());
    EXPECT_EQ(copy->GetFaceNbr(), faces.size());
    EXPECT_EQ(folder.Read("a.dxf").find("POLYLINE"), std::string::npos);
}

TEST_F(DxfIo, WritesCurvesAsLinesInSpace) {
    const std::string line = "0 LINE|8 Rail|62 5|" + MakePoint(10, 0, 0, 1) + MakePoint(11, 1, 2, 3);
    const CRef<C3DScene> scene = Read(folder.Write("model.dxf", MakeDrawing(line)));
    ASSERT_TRUE(scene && Save(*scene, folder.File("copy.dxf")));
    const CRef<C3DScene> copy = Read(folder.File("copy.dxf"));
    ASSERT_TRUE(copy);
    const C3DCurve* curve = ObjectAs<C3DCurve>(&GetFirstMesh(*copy));
    ASSERT_TRUE(curve && curve->GetPointNbr() == 2);
    EXPECT_EQ(*curve->GetPointList()->ElementAt(1), C3DTPoint<float>(1, 2, 3));
    EXPECT_EQ(copy->GetMaterialByID(curve->GetMaterialID())->GetDiffuseColor(), CRGBColor(0, 0, 250));
}

TEST_F(DxfIo, ReadsTheBinaryForm) {
    for (const bool hasLongCodes : {false, true}) {
        // The length is given because the literal holds a zero, which would end it: 18 characters,
        // CR, LF, 1A and the zero are 22 bytes.
        std::string file("AutoCAD Binary DXF\r\n\x1A\0", 22);
        // Codes take one byte or two, low byte first; those used here are below 256, so the second
        // is 0.
        const auto addCode = [&](int code) { file.append({char(code), '\0'}, 0, hasLongCodes ? 2 : 1); };
        const auto addText = [&](int code, const char* text) {
            addCode(code);
            file.append(text, std::strlen(text) + 1);
        };
        addText(0, "SECTION");
        addText(2, "ENTITIES");
        addText(0, "3DFACE");
        addText(8, "Wall");
        addCode(62);
        file.append("\x05\0", 2);
        double x = 0;
        for (const int code : {10, 20, 30, 11, 21, 31, 12, 22, 32}) {
            addCode(code);
            // The doubles 1 to 9 go in as they lie in memory, so the machine has to store the low
            // byte first. The corners are (1, 2, 3), (4, 5, 6) and (7, 8, 9).
            file.append(reinterpret_cast<const char*>(&++x), sizeof x);
        }
        addText(0, "ENDSEC");
        addText(0, "EOF");
        const CRef<C3DScene> scene = Read(folder.Write("model.dxf", file));
        ASSERT_TRUE(scene);
        EXPECT_EQ(Outline(*scene), "WALL(WALL)");
    }
}
