/*
 * Tests reading and writing of Wavefront OBJ files and their MTL libraries. Reading tests write a
 * text into the test's folder, read it as a scene and compare meshes, corner values, materials,
 * the result code and the import log. Writing tests save a scene, built by hand or just read, and
 * check the text or read it once more. The free functions at the top find a mesh and turn its
 * channels into plain arrays, so that both sides of a comparison look alike.
 */
#include "3dzor/scene/io/FileGaps.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

#include <array>
#include <numbers>
#include <sstream>

namespace {

// These points take the numbers 1 to 3, so points in text behind it start at 4 unless others stand
// in front.
const std::string kTriangle = "v 0 0 0\nv 1 0 0\nv 0 1 0\n";

// Returns the first node of that name. It throws when there is none, so that a test fails with an
// exception instead of following a null pointer.
C3DGeomObject& GetMesh(const C3DScene& scene, const wchar_t* name) {
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_GEOMETRY); pos;)
        if (scene.GetNextNode(object, pos)->GetName() == name) return *object;
    throw std::out_of_range("no such node");
}

// For scenes whose first child is the mesh itself.
C3DGeomObject& GetMesh(const C3DScene& scene) { return *scene.GetChildNode()->GetGeomObject(); }

/// The values of a face's corners in a channel, empty for a face without any.
template <class Values> auto GetCornerValues(const CFaceList& faces, const Values& values, size_t face) {
    std::vector<std::array<float, 3>> found;
    if (faces.IsValid(face))
        for (const int corner : faces.GetCorners(face)) {
            // To4DPoint gives texture coordinates, normals and colours the same form, which lets
            // one template serve all three. Colours come out as 0 to 255.
            C4DPoint value;
            values.To4DPoint(corner, value);
            found.push_back({float(value.v[0]), float(value.v[1]), float(value.v[2])});
        }
    return found;
}
using Corners = std::vector<std::array<float, 3>>;

Corners GetTextures(const C3DGeomObject& object, size_t face) {
    CUVWFaceList* faces;
    CUVWPointList* values;
    // A mesh without this channel gives the same empty result as a face without values, so tests
    // need not tell the two apart.
    if (!object.GetChannels()->GetUVWChannelByID(object.GetGlobalUVWChannel(), faces, values)) return {};
    return GetCornerValues(*faces, *values, face);
}

Corners GetNormals(const C3DGeomObject& object, size_t face) {
    CNormalFaceList* faces;
    C3DVectorList* values;
    if (!object.GetChannels()->GetSpecNormalChannel(faces, values)) return {};
    return GetCornerValues(*faces, *values, face);
}

Corners GetColors(const C3DGeomObject& object, size_t face) {
    CVCFaceList* faces;
    CVCPointList* values;
    if (!object.GetChannels()->GetVCChannelByIndex(0, faces, values)) return {};
    return GetCornerValues(*faces, *values, face);
}

}

class WavefrontIo : public FormatTest {
protected:
    // The name is the same each time, so a read replaces the file of the one before. Libraries
    // that a test wrote into the folder lie next to it and are found by their plain names. The
    // result is null when the file is refused.
    CRef<C3DScene> ReadText(const std::string& text) { return Read(folder.Write("model.obj", text)); }
    const C3DMaterial& GetMaterial(const C3DScene& scene, const wchar_t* mesh, size_t face = 0) {
        return *scene.GetMaterialByID(GetMesh(scene, mesh).GetFaceList()->GetMaterials()[face]);
    }
};

TEST_F(WavefrontIo, ReadsEveryFormThatIsAround) {
    // Big-endian UTF-16: the byte order mark FE FF, then a zero byte in front of each character.
    // The letter E9 must come out as the UTF-8 pair C3 A9 in the node's name.
    const std::string utf16 = "\xFE\xFF" + [] {
        std::string text;
        for (const char c : kTriangle + "g \xE9t\xE9\nf 1 2 3\n") text += {'\0', c};
        return text;
    }();
    // `nodes` is the expected outline of the scene, `firstFaces` belongs to the first mesh and
    // `points` counts those of the whole scene. Each mesh gets its own copy of the points it uses:
    // the groups A and B share three points in the file but make six. Points that no face uses are
    // dropped, so "f 2 3 4" behind an unused point becomes {0, 1, 2}.
    const struct {
        const char* name;
        std::string text;
        const char* nodes;
        TinyFaces firstFaces;
        int points = 3;
    } cases[] = {
        {"plain", kTriangle + "f 1 2 3\n", "default", {{0, 1, 2}}},
        {"no line end at the end", kTriangle + "f 1 2 3", "default", {{0, 1, 2}}},
        {"numbers that count back", kTriangle + "f -3 -2 -1\nv 9 9 9\n", "default", {{0, 1, 2}}},
        {"capitals, tabs, blanks", "  V 0 0 0\nV\t1 0 0 \nV  0 1 0\n\tF  1 2  3 \n", "default", {{0, 1, 2}}},
        {"points behind their faces", "f 1 2 3\n" + kTriangle, "default", {{0, 1, 2}}},
        {"Windows line ends", "v 0 0 0\r\nv 1 0 0\r\nv 0 1 0\r\ng A\r\nf 1 2 3\r\n", "A", {{0, 1, 2}}},
        {"old Mac line ends", "v 0 0 0\rv 1 0 0\rv 0 1 0\rg A\rf 1 2 3\r", "A", {{0, 1, 2}}},
        {"UTF-16", utf16, "\xC3\xA9t\xC3\xA9", {{0, 1, 2}}},
        {"polygons", kTriangle + "v 1 1 0\nf 1 2 4 3\nf 1 2 3\n", "default", {{0, 1, 3, 2}, {0, 1, 2}}, 4},
        {"joined lines",
         kTriangle + "v 1 1 0\nf 1 2 \\\n4 \\\r\n 3\nf 1\\\n 2 3\n",
         "default",
         {{0, 1, 3, 2}, {0, 1, 2}},
         4},
        {"a comment joins nothing", "# C:\\models\\\n" + kTriangle + "f 1 2 3 # f 4\n", "default", {{0, 1, 2}}},
        {"unused points", "v 5 5 5\n" + kTriangle + "v 6 6 6\nf 2 3 4\n", "default", {{0, 1, 2}}},
        {"long unknown lines",
         "xyz " + std::string(5000, 'x') + '\n' + kTriangle + "f 1 2 3\n",
         "default",
         {{0, 1, 2}}},
        {"a face without its third point",
         kTriangle + "f 1 2 7\nf 1 2 0\nf 1 2 -4\nf 1 2 x\nf 3 2 1\n",
         "default",
         {{2, 1, 0}}},
        {"a group in two parts",
         kTriangle + "g A\nf 1 2 3\ng B\nf 1 3 2\ng A\nf 3 2 1\n",
         "A B",
         {{0, 1, 2}, {2, 1, 0}},
         6},
        {"objects", kTriangle + "o One\nf 1 2 3\no Two\nf 1 2 3\n", "One Two", {{0, 1, 2}}, 6},
        {"groups of objects",
         kTriangle + "o One\ng default\nf 1 2 3\ng in\nf 1 2 3\no Two\ng in\nf 1 2 3\n",
         "in in One",
         {{0, 1, 2}},
         9},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = ReadText(c.text);
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        // Only the first and the last face are compared, so a case lists just these when that is
        // enough.
        EXPECT_EQ(GetFaces(GetMesh(*scene)).front(), c.firstFaces.front()) << c.name;
        EXPECT_EQ(GetFaces(GetMesh(*scene)).back(), c.firstFaces.back()) << c.name;
        EXPECT_EQ(scene->GetPointNbr(), c.points) << c.name;
        // Point 1 is the same in every case, which shows that the points keep their order and that
        // unused ones leave no gap.
        EXPECT_EQ(GetMesh(*scene).GetPointList()->GetPoints()[1], C3DTPoint<float>(1, 0, 0)) << c.name;
    }
}

TEST_F(WavefrontIo, RefusesWhatIsNoModel) {
    // Points without faces, faces without points, neither of them, and bytes that are no text: all
    // of them must end in the same result code.
    const std::string cases[] = {"", "v 0 0 0\nv 1 0 0\n", "f 1 2 3\n", "# nothing\n",
                                 "\x89PNG\r\n\x1A\n" + std::string(9999, '\xFF')};
    for (const std::string& text : cases) {
        EXPECT_FALSE(ReadText(text)) << text;
        EXPECT_EQ(result, IO_NO_INFORMATION) << text;
    }
}

TEST_F(WavefrontIo, TellsWhenTheLastLineHasNoEnd) {
    const std::string whole = kTriangle + "f 1 2 3\n";
    // The flag tells whether a warning is expected. The length 2 is given because the text would
    // otherwise end at its zero byte. A lone "\r" is a proper end only in a file that uses it
    // throughout; behind lines that end in "\n" it looks like half of one.
    const std::pair<std::string, bool> cases[] = {
        {whole, false},
        {whole + "# End of File", false},
        {whole + std::string(" \0", 2), false},
        {"v 0 0 0\rv 1 0 0\rv 0 1 0\rf 1 2 3\r", false},
        {whole + "f 1 2 3\r", true}, // where "\n" should follow
        {whole + "f 1 2", true},
        {whole + "# End of", true},
        {kTriangle + "v 1", true},
    };
    for (const auto& [text, isTold] : cases) {
        // The returned scene is ignored on purpose: the last case has no face at all, and only the
        // warning counts here.
        ReadText(text);
        EXPECT_EQ(importLog.GetLogText(IoLogInfo::warning).Find(L"cut short") >= 0, isTold) << text;
    }
}

TEST_F(WavefrontIo, ReadsWhatCornersAndPointsCarry) {
    // Indices start at 1 and negative ones count back from the latest value. With four vt lines,
    // -3 means the second, so the first two faces have the same textures. With two vn lines, -1
    // means the second normal.
    const CRef<C3DScene> scene = ReadText("v 0 0 0 1 0 0\nv 1 0 0 0 1 0\nv 0 1 0 0 0 1\nv 1 1 0\n"
                                          "vt 9 9\nvt 0.25 0.5\nvt 1 0 0\nvt 0 1\nvn 0 0 1\nvn 0 1 0\n"
                                          "f 1/2/1 2/3/2 3/4/1\n"
                                          "f 1/-3 2/-2 4/-1\n"
                                          "f 1//1 3//-1 4//2\n"
                                          "f 2/2/1 3/3 4\n");
    ASSERT_TRUE(scene);
    EXPECT_EQ(importLog.GetLogText(IoLogInfo::warning), L"");
    const C3DGeomObject& mesh = GetMesh(*scene);
    // v is turned upside down while reading: "vt 1 0" becomes (1, 1) and "vt 0 1" becomes (0, 0).
    // The third number that one of the vt lines has changes nothing.
    const Corners textures = {{0.25f, 0.5f, 0}, {1, 1, 0}, {0, 0, 0}};
    EXPECT_EQ(GetTextures(mesh, 0), textures);
    EXPECT_EQ(GetTextures(mesh, 1), textures);
    EXPECT_EQ(GetTextures(mesh, 2), Corners());
    EXPECT_EQ(GetTextures(mesh, 3), Corners()) << "one corner has none";
    EXPECT_EQ(GetNormals(mesh, 0), (Corners{{0, 0, 1}, {0, 1, 0}, {0, 0, 1}}));
    // A face without any normal in the file has none in the channel either.
    EXPECT_EQ(GetNormals(mesh, 1), Corners());
    EXPECT_EQ(GetNormals(mesh, 2), (Corners{{0, 0, 1}, {0, 1, 0}, {0, 1, 0}}));
    // The second face uses the points 1, 2 and 4. Point 4 has no colour of its own and counts as
    // white, since others have one.
    EXPECT_EQ(GetColors(mesh, 1), (Corners{{255, 0, 0}, {0, 255, 0}, {255, 255, 255}}));
}

TEST_F(WavefrontIo, TellsWhatItLeavesOut) {
    // The number counts faces, not corners: the third case has three corners with a normal that
    // does not exist, but still reports 1.
    const wchar_t* const invalid = L"Repairing default: 1 invalid texture coordinates, colours or normals removed\n";
    const std::pair<const char*, const wchar_t*> cases[] = {
        {"f 1/1 2/2 3/1\n", invalid},
        {"f 1/1 2/-2 3/1\n", invalid},
        {"f 1//1 2//1 3//1\n", invalid},
        {"f 1 2 3\nl 1 2\nl 2 3\np 3\n", L"These parts of the file were left out: lines, points\n"},
        {"l 1 2\n", L"These parts of the file were left out: lines\n"},
        {"f 1 2 3\nmtllib none.mtl\n",
         L"These parts of the file were left out: the materials of none.mtl, which is missing\n"},
    };
    for (const auto& [text, warning] : cases) {
        // Only the text that starts with "l" has no face and gives no scene. Its warning must be
        // there all the same.
        EXPECT_EQ(bool(ReadText(kTriangle + "vt 0 0\n" + text)), *text == 'f');
        EXPECT_EQ(importLog.GetLogText(IoLogInfo::warning), warning);
    }
}

TEST_F(WavefrontIo, TurnsSmoothingGroupsIntoNormals) {
    // The first two triangles lie in one plane and the third slopes down behind the edge between
    // points 3 and 4. Smoothing can therefore bend normals only at these two points.
    const std::string roof = "v 0 0 0\nv 1 0 0\nv 1 1 0.5\nv 0 1 0.5\nv 0 2 0\n"; // three triangles, one ridge
    // In "a flat face" both triangles at the ridge share group 7, so two corners of each are bent,
    // which makes 4. One group for everything is kept as an angle of 135 degrees instead, without
    // bent normals. Normals given in the file win over groups: (0, 0, 1) fits none of the sloping
    // faces, so all 9 corners differ.
    const struct {
        const char* name;
        std::string faces;
        int bent;         ///< corners whose normals are not those of their faces
        float angle = -1; ///< in degrees, where that says it all
    } cases[] = {
        {"none", "f 1 2 3\nf 1 3 4\nf 4 3 5\n", 0},
        {"off", "s off\nf 1 2 3\nf 1 3 4\nf 4 3 5\n", 0},
        {"one for all", "s 1\nf 1 2 3\ng other\ng default\nusemtl a\nf 1 3 4\nf 4 3 5\n", 0, 135},
        {"a flat face", "s 7\nf 1 3 4\nf 4 3 5\ns 0\nf 1 2 3\n", 4},
        {"a group each", "s 1\nf 1 2 3\ns 2\nf 1 3 4\ns 3\nf 4 3 5\n", 0},
        {"with normals", "vn 0 0 1\ns 1\nf 1//1 2//1 3//1\ns 2\nf 1//1 3//1 4//1\nf 4//1 3//1 5//1\n", 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const CRef<C3DScene> scene = ReadText(roof + c.faces);
        const C3DGeomObject& mesh = GetMesh(*scene);
        EXPECT_EQ(CountBent(mesh), c.bent);
        bool isInherited;
        const float angle = mesh.GetSmoothAngle(&isInherited);
        // An inherited angle is not the object's own, so it counts as the -1 that cases have by
        // default. Others are in radians and are converted.
        EXPECT_NEAR(isInherited ? -1 : angle * 180 / std::numbers::pi, c.angle, 1e-3);
        EXPECT_TRUE(importLog.GetLogText(IoLogInfo::warning).IsEmpty());
    }
}

TEST_F(WavefrontIo, ReadsLargeFilesInOnePiece) {
    // Several megabytes: groups, materials and numbers that count back reach across the parts that cores share.
    constexpr int kStrips = 60000;
    std::string text = "o Start\nusemtl red\n";
    for (int i = 0; i < kStrips; i++) {
        const std::string x = std::to_string(i);
        // Each strip adds three points and one texture coordinate. Seen from strip i, -6 and -5
        // are the points (i-1, 0, 0) and (i-1, 1, 0) of the strip before, while -3 and -2 are (i,
        // 0, 0) and (i, 1, 0) of its own.
        text += "v " + x + " 0 0\nv " + x + " 1 0\nv " + x + " 1 1\nvt 0 " + x + "\n";
        // The object changes in front of the strip's face, so face 0 of "End" is that of strip
        // 30000 and reaches back to points written under "Start".
        if (i == kStrips / 2) text += "o End\n";
        // Strip 0 has nothing to join to, which leaves one face less than strips. Every thousandth
        // face is a triangle, so corners cannot be found by multiplying the face number by four.
        if (i > 0) text += i % 1000 ? "f -6/-2 -5/-2 -2/-1 -3/-1\n" : "f -6/-2 -5/-2 -2/-1\n";
    }
    const CRef<C3DScene> scene = ReadText(text);
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "End Start");
    EXPECT_EQ(scene->GetFaceNbr(), kStrips - 1);
    // usemtl stands only once, in front of everything, and must still hold for the second object.
    EXPECT_EQ(GetMaterial(*scene, L"End").GetName(), L"red");
    const C3DGeomObject& mesh = GetMesh(*scene, L"End");
    // The first face of the object and its last two. The first is a triangle, the others have four
    // corners.
    for (const int strip : {kStrips / 2, kStrips - 2, kStrips - 1}) {
        const size_t face = size_t(strip - kStrips / 2);
        const auto corners = std::as_const(*mesh.GetFaceList()).GetCorners(face);
        ASSERT_EQ(corners.size(), strip % 1000 ? 4u : 3u) << strip;
        EXPECT_EQ(mesh.GetPointList()->GetPoints()[corners[0]], C3DTPoint<float>(strip - 1, 0, 0)) << strip;
        EXPECT_EQ(mesh.GetPointList()->GetPoints()[corners[2]], C3DTPoint<float>(strip, 1, 0)) << strip;
        // Corner 2 uses the strip's own coordinate, whose v is the strip's number turned upside
        // down.
        EXPECT_EQ(GetTextures(mesh, face)[2][1], 1 - float(strip)) << strip;
    }
}

TEST_F(WavefrontIo, ReadsMaterials) {
    // The colour in front of the first newmtl goes to a material called "default". "Dark  Red" has
    // two blanks that must survive. Its map line has options first, and what follows them is the
    // file name, blank included.
    folder.Write("my colours.mtl",
                 "Kd 0 0 1\n"
                 "newmtl Dark  Red\r\nKa 0.1 0.1 0.1\r\nKd 0.8 0 0\r\nKs 0.5\r\nNs 200\r\nd 0.5\r\nTr 0.4\r\n"
                 "map_Kd -s 2 2 1 -clamp on wood 2.png\r\nbump .\\bumps.png\r\n"
                 "newmtl glass\nTr 0.4\n"
                 "newmtl solid\nTr 0\n");
    // The model asks for "more.mat": neither the case of the letters nor the other extension may
    // keep the library from being found.
    folder.Write("MORE.mtl", "newmtl Gr\xFCn\nKd 0 1 0\n");
    // One line may name several libraries, a backslash keeps a blank inside a name, and a missing
    // library must not stop those behind it.
    const CRef<C3DScene> scene = ReadText("mtllib missing.mtl my\\ colours.mtl # two\nmtllib more.mat\n" + kTriangle +
                                          "g plain\nf 1 2 3\n"
                                          "g red\nusemtl Dark  Red\nf 1 2 3\n"
                                          "g glass\nusemtl glass\nf 1 2 3\n"
                                          "g solid\nusemtl solid\nf 1 2 3\n"
                                          "g green\nusemtl Gr\xFCn\nf 1 2 3\n"
                                          "g first\nusemtl default\nf 1 2 3\n"
                                          "g unknown\nusemtl unknown\nf 1 2 3\n");
    ASSERT_TRUE(scene);
    const C3DMaterial& red = GetMaterial(*scene, L"red");
    EXPECT_EQ(red.GetName(), L"Dark  Red");
    // 0.1 of 255 is 25.5 and is rounded up to 26.
    EXPECT_EQ(red.GetAmbientColor(), (CRGBColor{26, 26, 26}));
    EXPECT_EQ(red.GetDiffuseColor(), (CRGBColor{204, 0, 0}));
    // A single number stands for all three parts: 0.5 of 255 is 127.5, rounded to 128.
    EXPECT_EQ(red.GetSpecularColor(), (CRGBColor{128, 128, 128}));
    // Ns runs up to 1000 here, so 200 gives 0.2.
    EXPECT_FLOAT_EQ(red.GetSpecularFactor(), 0.2f);
    // d is an opacity and wins over the Tr behind it, which would have given 0.6.
    EXPECT_FLOAT_EQ(red.GetTransparencyFactor(), 0.5f);
    EXPECT_EQ(red.GetDiffuseMaps()->GetFileName(), L"wood 2.png");
    EXPECT_EQ(red.GetBumpMaps()->GetFileName(), L".\\bumps.png");
    // Tr alone is taken as an opacity as well: 1 - 0.4 is 0.6.
    EXPECT_FLOAT_EQ(GetMaterial(*scene, L"glass").GetTransparencyFactor(), 0.6f);
    // By the same rule Tr 0 would make the material invisible, so zero is taken as solid.
    EXPECT_EQ(GetMaterial(*scene, L"solid").GetTransparencyFactor(), 0);
    EXPECT_EQ(GetMaterial(*scene, L"green").GetDiffuseColor(), (CRGBColor{0, 255, 0}));
    EXPECT_EQ(GetMaterial(*scene, L"first").GetDiffuseColor(), (CRGBColor{0, 0, 255}));
    // A name that no library defines still gets a material, so the name is not lost.
    EXPECT_EQ(GetMaterial(*scene, L"unknown").GetName(), L"unknown");
    // Faces in front of the first usemtl have the material number 0.
    EXPECT_EQ(GetMesh(*scene, L"plain").GetFaceList()->GetMaterials()[0], 0u);
}

TEST_F(WavefrontIo, WorksInTheCurrentFolder) {
    folder.Write("wood.png", "");
    folder.Write("model.mtl", "newmtl red\nKd 1 0 0\nmap_Kd wood.png\n");
    // Both lines mean the same library, which must not give the material twice.
    folder.Write("model.obj", "mtllib model.mtl\nmtllib ./model.mtl\n" + kTriangle + "usemtl red\nf 1 2 3\n");
    const std::filesystem::path before = std::filesystem::current_path();
    // The current folder belongs to the whole process. It is set back before the first ASSERT,
    // because a failing one leaves the test at once and later tests would run in the wrong folder.
    current_path(folder.Path());
    const CRef<C3DScene> scene = Read(L"model.obj");
    const bool isSaved = scene && Save(*scene, L"copy.obj");
    current_path(before);
    ASSERT_TRUE(isSaved);
    EXPECT_NE(folder.Read("copy.mtl").find("\nmap_Kd wood.png\n"), std::string::npos);
    EXPECT_EQ(scene->GetMaterialNumber(), 1);
    EXPECT_EQ(GetMaterial(*scene, L"default").GetDiffuseColor(), (CRGBColor{255, 0, 0}));
}

TEST_F(WavefrontIo, WritesMeshesOneAfterAnother) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* red = scene->CreateNewMaterial();
    red->SetName(L"dark red");
    red->SetDiffuseColor(0, {204, 0, 0});
    red->SetSpecularFactor(0, 0.2f);
    red->SetTransparencyFactor(0, 0.25f);
    red->AddMaterialMap(L"maps\\wood.png", 1, MAP_DIFFUSE, PROJECTION_UV);
    C3DObject* square = MakeSquare();
    square->GetFaceList()->GetMaterials()[0] = red->GetMaterialID();
    // The small shift must appear in the text as "1e-07", neither lost nor rounded to zero.
    Move(AddNode(*scene, L"A square", square), 0, 0, 1e-7f);
    AddNode(*scene, L"\x4E09\n角", MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{2, 1, 0}}));
    ASSERT_TRUE(Save(*scene, folder.File("two.obj")));

    const std::string text = folder.Read("two.obj");
    // What stands in front of the mtllib line is not compared. Faces are sorted by material, so
    // the square's second face with the default material comes before its red one. Point numbers
    // run on through the file: behind the square's four points, {2, 1, 0} becomes "7 6 5".
    EXPECT_EQ(
        text.substr(text.find("\nmtllib")),
        "\nmtllib two.mtl\n"
        "\n# Coordinates\nv 0 0 1e-07\nv 1 0 1e-07\nv 1 1 1e-07\nv 0 1 1e-07\n"
        "\n# UV Coordinates\n"
        "\n# Faces\no A_square\ng A_square\nusemtl Default_material\nf 1 3 4 \n"
        "\ng A_square\nusemtl dark_red\nf 1 2 3 \n\n"
        "\n# Coordinates\nv 0 0 0\nv 1 0 0\nv 0 1 0\n"
        "\n# UV Coordinates\n"
        "\n# Faces\no \xE4\xB8\x89_\xE8\xA7\x92\ng \xE4\xB8\x89_\xE8\xA7\x92\nusemtl Default_material\nf 7 6 5 \n\n");
    const std::string library = folder.Read("two.mtl");
    // The values are those of reading, turned round: the transparency 0.25 gives d 0.75, the
    // factor 0.2 gives Ns 200, and 204 of 255 gives 0.8. Backslashes in the path become slashes.
    EXPECT_EQ(library.substr(library.find("newmtl dark_red")),
              "newmtl dark_red\nKa 0.117647 0.117647 0.117647\n"
              "Kd 0.800000 0.000000 0.000000\nKs 0.752941 0.752941 0.752941\n"
              "d 0.750000\nNs 200.000000\nmap_Kd maps/wood.png\n\n");
}

TEST_F(WavefrontIo, SaysWhichObjectsAreSmooth) {
    const CRef<C3DScene> scene =
        ReadText(kTriangle + "vn 0 0 1\no A\nf 1//1 2//1 3//1\no B\nf 1 2 3\no C\nf 1 2 3\no D\nf 1//1 2//1 3//1\n");
    ASSERT_TRUE(Save(*scene, folder.File("smooth.obj")));
    std::string lines;
    std::istringstream text(folder.Read("smooth.obj"));
    for (std::string line; std::getline(text, line);)
        if (line.starts_with("o ") || line.starts_with("s ")) lines += line + '\n';
    // A smoothing state holds until the next "s" line, so C needs none behind the "s off" of B,
    // while D has to switch it on again.
    EXPECT_EQ(lines, "o A\ns 1\no B\ns off\no C\no D\ns 1\n");
}

TEST_F(WavefrontIo, WritesWhatItRead) {
    folder.Write("in/model.mtl", "newmtl red\nKd 0.1 0.2 0.3\nmap_Kd wood.png\n");
    folder.Write("in/wood.png", "");
    // The numbers are chosen to show lost digits, such as 1e-9 and 123456.79. The colour 0.2 0.4
    // 0.6 falls on the whole values 51, 102 and 153. The faces mix corners with textures, with
    // normals, with both and with neither.
    const std::string text =
        "mtllib model.mtl\nv 0.1 0 0 1 0 0\nv 1 1e-9 0 0 1 0\nv 0 1 123456.79 0 0 1\nv 1 1 0 0.2 0.4 0.6\n"
        "vt 0.1 0.9\nvt 1 0\nvt 0 1\nvn 0 0 1\nvn 0.6 0 0.8\n"
        "o One\nf 1/1/1 2/2/2 4/3/1 3/1/2\nusemtl red\nf 1/3 2/2 3/1\nf 1//1 2//2 4//2\nf 2 3 4\n"
        "o Two_whose_name_goes_on_beyond_32_letters\nf 4/3/2 3/2/2 2/2/1\n";
    CRef<C3DScene> scene = Read(folder.Write("in/model.obj", text));
    ASSERT_TRUE(scene);
    create_directory(folder.Path() / "out");
    ASSERT_TRUE(Save(*scene, folder.File("out/copy.obj")));
    const CRef<C3DScene> copy = Read(folder.File("out/copy.obj"));
    ASSERT_TRUE(copy);
    EXPECT_EQ(Outline(*copy), "One Two_whose_name_goes_on_beyond_32_letters");
    // One of the names has 40 letters, and still no loss of names may be reported.
    EXPECT_FALSE(CFileGaps::Of(*copy).parts->contains(L"names of objects and materials"));
    for (const wchar_t* name : {L"One", L"Two_whose_name_goes_on_beyond_32_letters"}) {
        const C3DGeomObject &before = GetMesh(*scene, name), &after = GetMesh(*copy, name);
        // Compared without a tolerance: the points must come back bit for bit as equal numbers.
        EXPECT_TRUE(std::ranges::equal(before.GetPointList()->GetPoints(), after.GetPointList()->GetPoints()));
        EXPECT_EQ(GetFaces(before), GetFaces(after));
        for (size_t face = 0; face < size_t(before.GetFaceNbr()); face++) {
            EXPECT_EQ(GetTextures(before, face), GetTextures(after, face)) << face;
            EXPECT_EQ(GetNormals(before, face), GetNormals(after, face)) << face;
            EXPECT_EQ(GetColors(before, face), GetColors(after, face)) << face;
        }
    }
    // Face 3 of "One" comes after its usemtl, so it is a red one.
    EXPECT_EQ(GetMaterial(*copy, L"One", 3).GetDiffuseColor(), GetMaterial(*scene, L"One", 3).GetDiffuseColor());
    EXPECT_EQ(GetMaterial(*copy, L"One", 3).GetDiffuseMaps()->GetFileName(), L"../in/wood.png")
        << "the library lies elsewhere";
}

TEST_F(WavefrontIo, ColorsOfOtherPointsLeaveTexturesAsTheyAre) {
    // Neither material sets a colour. The picture of the first exists, that of the second does
    // not.
    folder.Write("model.mtl", "newmtl a\nmap_Kd a.png\nnewmtl b\nmap_Kd missing.png\n"); // without a colour
    folder.Write("a.png", "");
    const CRef<C3DScene> scene = ReadText("mtllib model.mtl\n" + kTriangle +
                                          "v 0 0 1 1 0 0\nv 1 0 1 1 0 0\nv 0 1 1 1 0 0\n"
                                          "g A\nusemtl a\nf 1 2 3\ng B\nusemtl b\nf 1 2 3\ng C\nf 4 5 6\n");
    ASSERT_TRUE(scene && Save(*scene, folder.File("copy.obj")));
    const std::string text = folder.Read("copy.obj");
    // Points of C have colours, so the others are written with one as well. Under a picture that
    // exists it is white, which leaves the picture as it is.
    EXPECT_THAT(text, testing::HasSubstr("v 1 0 0 1 1 1\n"));
    // Without its picture, B shows the plain colour of its material, here 0.8.
    EXPECT_THAT(text, testing::HasSubstr("v 1 0 0 0.8 0.8 0.8\n"));
    EXPECT_THAT(text, testing::HasSubstr("v 1 0 1 1 0 0\n"));
}

TEST_F(WavefrontIo, TakesAnotherLibraryThanWhatIsInTheWay) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    // Writing a file below "model.mtl" makes that name a folder, so no library can be written
    // there.
    folder.Write("model.mtl/in the way", "");
    CSceneExportOptions options;
    C3DIo io(CFileNameSpec(folder.File("model.obj"), 0), FILE_PARSER_SILENT);
    EXPECT_TRUE(io.Save(false, scene.Get(), &options));
    // The model has to name the library that was really written.
    EXPECT_NE(folder.Read("model.obj").find("mtllib model.obj.mtl\n"), std::string::npos);
    EXPECT_TRUE(exists(folder.Path() / "model.obj.mtl"));
}

TEST_F(WavefrontIo, KeepsItsLibraryWhenItIsSavedInPlace) {
    folder.Write("model.mtl", "newmtl red\nKd 1 0 0\n"); // not ours
    folder.Write("model.obj", "mtllib model.mtl\n" + kTriangle + "usemtl red\nf 1 2 3\n");
    // The first save has to spare model.mtl, which came with the model, and takes model.obj.mtl.
    // From then on the model names that library, so the later saves must use it again instead of
    // moving on to a numbered one.
    for (int i = 0; i < 3; i++) {
        ASSERT_TRUE(Save(*Read(folder.File("model.obj")), folder.File("model.obj")));
        EXPECT_NE(folder.Read("model.obj").find("mtllib model.obj.mtl\n"), std::string::npos) << i;
    }
    EXPECT_FALSE(exists(folder.Path() / "model.obj-2.mtl"));
}

TEST_F(WavefrontIo, KeepsHowTexturesLie) {
    // The folder's name looks like an option of the map line. The "./" in front marks where the
    // options end, and it has to be there again when the line is written.
    folder.Write("-s 2 2 2/a.png", "");
    folder.Write("model.mtl", "newmtl red\nmap_Kd -clamp on -s 2 3 1 -o 0.1 0.2 0 ./-s 2 2 2/a.png\n");
    const CRef<C3DScene> scene =
        ReadText("mtllib model.mtl\n" + kTriangle + "vt 0 0\nvt 0.5 0.25\nusemtl red\nf 1/1 2/2 3/1\n");
    ASSERT_TRUE(scene);
    ASSERT_TRUE(Save(*scene, folder.File("copy.obj")));
    // The options come back in an order of the writer's own, with the same values.
    EXPECT_THAT(folder.Read("copy.mtl"),
                testing::HasSubstr("\nmap_Kd -clamp on -o 0.1 0.2 0 -s 2 3 1 ./-s 2 2 2/a.png\n"));
    // The coordinates stay as they were, since the options already carry scale and offset;
    // applying both would scale twice.
    EXPECT_THAT(folder.Read("copy.obj"), testing::HasSubstr("\nvt 0.5 0.25\n"));

    CSceneExportOptions options; // of a format without such options
    // Where a format cannot write such options, the export scene has them worked into its
    // coordinates.
    C3DScene& baked = *scene->InitExport(options);
    const auto& uvs =
        *static_cast<const CUVWChannel*>(
             static_cast<C3DSceneNode*>(baked.GetChildNode())->GetGeomObject()->GetChannelByIndex(0, CHANNEL_UVW))
             ->GetUVWPointList();
    // 0.5 times the scale 2.
    EXPECT_FLOAT_EQ(uvs[1]->u - uvs[0]->u, 1);
    // 0.25 times the scale 3, negative because v is stored upside down.
    EXPECT_FLOAT_EQ(uvs[1]->v - uvs[0]->v, -0.75);
    // The offset 0.2 becomes 0.8 in the stored direction. Only the fraction is compared, so whole
    // steps do not matter.
    EXPECT_NEAR(uvs[0]->v - std::floor(uvs[0]->v), 0.8, 1e-6); // upwards 0.2
}

TEST_F(WavefrontIo, NamesItsLibrariesWithoutBeingRead) {
    const CString library = folder.Write("paint.mtl", "newmtl red\n");
    // The mtllib line stands behind the points, so the search must not stop at the first of them.
    const CStringArray files =
        C3DIo::GetCompanionFiles(folder.Write("model.obj", kTriangle + "mtllib missing.mtl paint.mtl\nf 1 2 3\n"));
    // Only libraries that exist are listed, and the one found comes with its full path.
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(files[0], library);
}
