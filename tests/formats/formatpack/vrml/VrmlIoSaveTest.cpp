/*
 * Builds small scenes in memory, saves them as VRML 1.0 text and checks the text or the scene that
 * comes back from it. Each round trip starts with nodes added to `source`. SaveAndRead then writes
 * the file, keeps the export's warnings and reads the file into `scene`, which the getters of
 * VrmlTest look at. So a test has to fill `source` before that call and look at `scene` after it.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/formats/formatpack/vrml/VrmlTest.h"

using testing::HasSubstr;

namespace {

class VrmlSave : public VrmlTest {
protected:
    /// Returns the text; `scene` is what it reads back as.
    std::string SaveAndRead() {
        CSceneExportOptions options;
        EXPECT_TRUE(
            C3DIo(CFileNameSpec(folder.File("a.wrl"), 0), FILE_PARSER_SILENT).Save(false, source.Get(), &options));
        // These are the export's warnings. The import has a log of its own, which must stay empty:
        // a file just written has to be read without complaint.
        warnings = ToUtf8(options.GetLogText(IoLogInfo::warning));
        scene = Read(folder.File("a.wrl"));
        EXPECT_EQ(GetLog(), "");
        return folder.Read("a.wrl");
    }
    /// A fan of triangles, each with its material.
    C3DObject& AddFan(const std::vector<uint32_t>& materials) {
        // Point 0 is the hub and the others form the rim. Two materials give the rim (0,1), (1,1),
        // (2,1) and the faces {0, 2, 1} and {0, 3, 2}, so the last corner of a face is its index
        // plus one. Tests can tell by it which face they have, even if the order changed.
        std::vector<C3DTPoint<float>> points = {{0, 0, 0}, {0, 1, 0}};
        TinyFaces faces;
        for (int i = 1; i <= int(materials.size()); i++) {
            points.emplace_back(i, 1, 0);
            faces.push_back({0, i + 1, i});
        }
        C3DObject* mesh = MakeMesh(points, faces);
        // There is one face for each material, so the copy fills the face list's materials
        // exactly.
        std::ranges::copy(materials, mesh->GetFaceList()->GetMaterials().begin());
        AddNode(*source, L"Fan", mesh);
        return *mesh;
    }

    CRef<C3DScene> source{C3DScene::Create()};
    std::string warnings;
};

}

TEST_F(VrmlSave, WritesThisText) {
    C3DObject* square = MakeSquare();
    square->SetSmoothAngle(0.5f);
    // The node's shift of 2 has to show up in the points themselves, as "0 0 2", because the text
    // is expected to hold world coordinates.
    Move(AddNode(*source, L"Box01", square, AddNode(*source, L"Group", new C3DGroup)), 0, 0, 2);
    std::string text = SaveAndRead();
    EXPECT_THAT(
        text,
        testing::StartsWith(
            "#VRML V1.0 ascii\nSeparator { # Scene beginning\n\tWWWAnchor {\n\t\tname \"Scene\"\n\t}\n\tInfo {\n"));
    EXPECT_THAT(text, testing::EndsWith("\t\t\t0, 2, 3, -1,\n\t\t\t]\n\t\t}\n\t} # Box01 end\n} # scene end\n"));
    // The indentation was checked at both ends above; without tabs the long middle part is easier
    // to compare.
    std::erase(text, '\t');
    EXPECT_THAT(
        text,
        HasSubstr(
            "DEF Box01 Separator { # Box01 beginning\nWWWAnchor {\nname \"Box01\"\n}\nShapeHints {\ncreaseAngle 0.5\n"
            "vertexOrdering UNKNOWN_ORDERING\nfaceType UNKNOWN_FACE_TYPE\n}\nCoordinate3 {\npoint [\n0 0 2,\n1 0 "
            "2,\n1 1 2,\n0 1 2,\n]\n}\n"
            "MaterialBinding {\nvalue OVERALL\n}\nMaterial {\ndiffuseColor [\n"));
    // One material for the whole object needs no index per face, and the group leaves no trace in
    // the text.
    EXPECT_THAT(text, testing::Not(testing::AnyOf(HasSubstr("materialIndex"), HasSubstr("Group"))));
}

TEST_F(VrmlSave, NumbersNamesAndCurvesComeBack) {
    // A leading digit gets an underscore in front, and the line end and the brace become one each,
    // hence "_12__". The tiny coordinates must come back exactly, so they need enough digits.
    AddNode(*source, L"12\n}", MakeMesh({{1e-7f, 0, 0}, {0, 1 / 3e6f, 0}, {0, 0, 1.2345678e-5f}}, {{0, 1, 2}}));
    auto* curve = new C3DCurve;
    curve->SetPointList(new C3DPointList);
    // Only the curve has negative x, so the -3 in the box proves that its points came back too.
    for (const float x : {-1.f, -2.f, -3.f}) curve->GetPointList()->Add(C3DTPoint<float>(x, 0, 0));
    AddNode(*source, L"USE", curve);
    const std::string text = SaveAndRead();
    EXPECT_THAT(text, testing::AllOf(HasSubstr("DEF _12__ "), HasSubstr("DEF USE_ "), HasSubstr("0, 1, 2, -1,")));
    EXPECT_EQ(GetBox(), (Numbers{-3, 0, 0, 1e-7f, 1 / 3e6f, 1.2345678e-5f}));
    EXPECT_EQ(scene->GetNodeNbr(nullptr, OBJECT_CURVE), 1);
}

TEST_F(VrmlSave, OnlyAUnitOfTheSourceChangesNumbers) {
    AddNode(*source, L"Square", MakeSquare());
    // One inch is 0.0254 m, so the side of 1 is read back as 0.0254.
    source->SetScaleFactor(C3DScene::GetUnitFactor(UNIT_INCH));
    SaveAndRead();
    EXPECT_EQ(GetBox(), (Numbers{0, 0, 0, 0.0254f, 0.0254f, 0}));
    // Once the unit is uncertain, the numbers go out unscaled and the side is 1 again.
    source->SetUnitUncertain();
    SaveAndRead();
    EXPECT_EQ(GetBox(), (Numbers{0, 0, 0, 1, 1, 0}));
}

TEST_F(VrmlSave, NamesStayDistinct) {
    // "a.b" and "a+b" both turn into "a_b", so the second gets a 0 behind it. The empty name
    // becomes "Object".
    const wchar_t* const names[] = {L"rad11", L"rad12", L"Größe", L"a.b", L"a+b", L"", L"Wheel (2|3)"};
    for (const wchar_t* name : names) AddNode(*source, name, MakeSquare());
    SaveAndRead();
    std::vector<std::string> read;
    for (const auto& [node, object] : WalkNodes(*scene, OBJECT_GEOMETRY)) read.push_back(ToUtf8(node->GetName()));
    EXPECT_THAT(read, testing::UnorderedElementsAre("rad11", "rad12", "Größe", "a_b", "a_b0", "Object", "Wheel__2_3_"));
}

TEST_F(VrmlSave, ConcaveFacesBeginWhereTheyCanBeCut) {
    // Point 2 at (1, 1) is the inward corner. A fan from corner 0 or 2 stays inside the outline,
    // but one from corner 1 would cut along 1-3, which lies outside. So "Turned" has to be written
    // from 2 on, while "Arrow" may stay as it is.
    const std::vector<C3DTPoint<float>> arrow = {{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 4, 0}};
    AddNode(*source, L"Arrow", MakeMesh(arrow, {{0, 1, 2, 3}}));
    AddNode(*source, L"Turned", MakeMesh(arrow, {{1, 2, 3, 0}}));
    EXPECT_THAT(SaveAndRead(), testing::AllOf(HasSubstr("\t0, 1, 2, 3, -1,"), HasSubstr("\t2, 3, 0, 1, -1,")));
}

TEST_F(VrmlSave, EveryFaceKeepsItsColorInOneObject) {
    std::vector<uint32_t> materials;
    for (int red = 0; red < 256; red++) {
        C3DMaterial* material = source->CreateNewMaterial();
        material->SetDiffuseColor(0, {red, 0, 0});
        materials.push_back(material->GetMaterialID());
    }
    auto* unused = new CUVWChannel(1); // no picture shows it
    unused->GetUVWPointList()->Add(CUVWPoint(0.25, 0.75, 0));
    unused->GetFaceList()->SetTriangles(256);
    AddFan(materials).AddChannel(unused);
    SaveAndRead();
    EXPECT_THAT(warnings, HasSubstr("Texture coordinates that no texture uses"));
    ASSERT_EQ(GetObjects().size(), 1u);
    const TinyFaces faces = GetFaces(GetObject());
    ASSERT_EQ(faces.size(), 256u);
    // Face f was given the red f and the last corner f + 1, so the two must still match whatever
    // order the faces have now.
    for (size_t face = 0; face < faces.size(); face++)
        EXPECT_EQ(GetMaterial(face).GetDiffuseColor().r, faces[face][2] - 1);
}

TEST_F(VrmlSave, RunsInheritNoTextureAndLoseNoCoordinates) {
    C3DMaterial *textured = source->CreateNewMaterial(), *plain = source->CreateNewMaterial();
    folder.Write("a \"b\".png", "");
    textured->AddMaterialMap(L"a \"b\".png", 7, MAP_DIFFUSE, PROJECTION_UV);
    C3DObject& fan = AddFan({textured->GetMaterialID(), plain->GetMaterialID(), textured->GetMaterialID()});
    auto* channel = new CUVWChannel(7);
    channel->GetUVWPointList()->Add(CUVWPoint(0.25, 0.75, 0));
    channel->GetFaceList()->SetTriangles(3);
    // The first face has a texture but no coordinates, the second coordinates but no texture, and
    // only the third has both.
    channel->GetFaceList()->GetFlags()[0] = FACE_SKIPPED;
    fan.AddChannel(channel);
    fan.SetGlobalUVWChannel(7);
    SaveAndRead();
    EXPECT_THAT(warnings, HasSubstr("Texture coordinates that no texture uses"));

    // A multiset, because the order of the objects does not matter but two equal ones would count
    // twice.
    std::multiset<std::pair<std::string, Numbers>> faces;
    for (const C3DGeomObject* object : GetObjects()) {
        const CMaterialMap* map = scene->GetMaterialByID(object->GetFaceList()->GetMaterials()[0])->GetDiffuseMaps();
        faces.emplace(map ? ToUtf8(map->GetFileName()) : "", GetUVs(*object, 0));
    }
    EXPECT_EQ(faces,
              (decltype(faces){{"", {}}, {"a \"b\".png", {}}, {"a \"b\".png", {0.25, 0.75, 0.25, 0.75, 0.25, 0.75}}}));
}

TEST_F(VrmlSave, FailsWithoutAFolder) {
    AddFan({0});
    // Nothing creates the folder "none", so the file cannot be opened.
    EXPECT_FALSE(Save(*source, folder.File("none/a.wrl")));
    EXPECT_EQ(result, IO_CANNOT_OPEN);
}
