/*
 * Reads handwritten .x files in text, binary and packed form, then saves scenes as .x and checks
 * the text or what a second read gives back. The helpers before the tests put together the bytes
 * of the binary and packed files. On the way in and out y and z change places and the corners of
 * faces are reversed, which explains many expected values. The tests look at GetLog and result
 * right after the Read they belong to.
 */
#include "tests/formats/BlockFormatTest.h"

using testing::HasSubstr;
using Point = C3DTPoint<float>;

namespace {

// kTriangle is the body of a Mesh without its braces: 3 points, then 1 face with 3 corners.
// Callers may put further blocks between it and the closing brace.
const std::string kText = "xof 0303txt 0032\n", kTriangle = "3; 0;0;0;, 1;0;0;, 0;1;2;; 1; 3;0,1,2;; ";

// Copies the value as it lies in memory, so its type sets the width and the machine sets the byte
// order.
template <class T> std::string Bytes(T value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }
std::string Token(uint16_t code) { return Bytes(code); }
template <class T> std::string List(uint16_t code, std::vector<T> values) {
    std::string bytes = Token(code) + Bytes(uint32_t(values.size()));
    for (const T value : values) bytes += Bytes(value);
    return bytes;
}

/// `kTriangle` in tokens.
template <class Real> std::string MakeBinaryMesh() {
    // A block named T comes before the mesh. Its 16 bytes of 11 equal the code that closes a
    // block, so a reader has to skip them by length. The integers 1, 3, 0, 1, 2 are one face with
    // three corners.
    return Token(31) + List<char>(1, {'T'}) + Token(10) + Token(5) + std::string(16, 11) + Token(41) + Token(11) +
           List<char>(1, {'M', 'e', 's', 'h'}) + Token(10) + Token(3) + Bytes(3) +
           List<Real>(7, {0, 0, 0, 1, 0, 0, 0, 1, 2}) + List<int>(6, {1, 3, 0, 1, 2}) + Token(11);
}

// The first size is the length after unpacking; the second is that of the packed bytes and
// includes the two letters CK.
std::string PackedBlock(size_t length, const std::string& stream) {
    return Bytes(uint16_t(length)) + Bytes(uint16_t(stream.size() + 2)) + "CK" + stream;
}
// Wraps the bytes in a stored deflate block: a byte 1 for last and uncompressed, the length, then
// its complement. For 9 bytes the stream takes 1 + 2 + 2 + 9 = 14, and the packed size in front
// becomes 16.
std::string StoredBlock(const std::string& bytes) {
    return PackedBlock(bytes.size(), "\1" + Bytes(uint16_t(bytes.size())) + Bytes(uint16_t(~bytes.size())) + bytes);
}

}

using DirectXIo = BlockFormatTest;

TEST_F(DirectXIo, AllFormsGiveTheSameTriangle) {
    const std::string binary = MakeBinaryMesh<float>(), text = "Mesh { " + kTriangle + "Extra {  {}";
    // Mesh and Extra are still open where the text ends. Their closing braces come from this
    // block, which copies a byte of the block before, so unpacking has to keep earlier output at
    // hand.
    const std::string closeAgain("\x03\x02\x00", 3); // the last byte of the block before, three more times
    // The size behind a packed header counts the 16 bytes of that header plus the unpacked data.
    // The cut after 9 bytes falls right behind the name T: 2 + 2 + 4 + 1.
    const std::string files[] = {
        kText + "Mesh { " + kTriangle + "}",
        "\xEF\xBB\xBF" + kText + "Mesh { " + kTriangle + "}",
        "xof 0303bin 0032" + binary,
        "xof 0303bin 0064" + MakeBinaryMesh<double>(),
        "xof 0303bzip0032" + Bytes(uint32_t(16 + binary.size())) + StoredBlock(binary.substr(0, 9)) +
            StoredBlock(binary.substr(9)),
        "xof 0303tzip0032" + Bytes(uint32_t(16 + text.size() + 3)) + StoredBlock(text) + PackedBlock(3, closeAgain),
    };
    for (const std::string& file : files) {
        SCOPED_TRACE(file.substr(0, 16));
        const CRef<C3DScene> scene = Read(folder.Write("a.x", file));
        ASSERT_TRUE(scene) << GetLog(255);
        const C3DGeomObject& object = *GetFirstMesh(*scene)->GetGeomObject();
        EXPECT_EQ(Outline(*scene), "a.x");
        // Swapping y and z mirrors the mesh, so the corners are reversed to keep the same side in
        // front: 0, 1, 2 becomes 2, 1, 0, as the point (0, 1, 2) becomes (0, 2, 1).
        EXPECT_EQ(GetFaces(object), (TinyFaces{{2, 1, 0}}));
        EXPECT_EQ(object.GetPointList()->GetPoints()[2], Point(0, 2, 1));
        EXPECT_EQ(scene->GetMaterialNumber(), 0);
    }
}

TEST_F(DirectXIo, ReadsMeshesWithTheirFramesMaterialsAndAttributes) {
    const CRef<C3DScene> scene = Read(folder.Write("a.x", GetSeed("directxport/samples/DirectXIo/everything")));
    ASSERT_TRUE(scene) << GetLog(255);
    EXPECT_EQ(Outline(*scene), "Outer(1st Shared)");
    const C3DGeomObject& object = *GetFirstMesh(*scene)->GetGeomObject();
    const C3DGeomObject& shared = *scene->GetRightNode(GetFirstMesh(*scene))->GetGeomObject();
    ASSERT_EQ(object.GetPointNbr(), 4);
    ASSERT_EQ(object.GetFaceNbr(), 2);
    EXPECT_EQ(object.GetPointList()->GetPoints()[1], Point(2, 14, 10));
    EXPECT_EQ(shared.GetPointList()->GetPoints()[1], Point(2, 0, 0));

    EXPECT_EQ(scene->GetMaterialNumber(), 2);
    EXPECT_EQ(shared.GetFaceList()->GetMaterials()[0], 0u); // the default one
    const C3DMaterial& red = *GetMaterial(*scene, 1);
    EXPECT_EQ(red.GetName(), L"Red paint");
    EXPECT_EQ(red.GetDiffuseColor(), CRGBColor(255, 0, 0));
    EXPECT_EQ(red.GetSpecularColor(), CRGBColor(0, 0, 255));
    EXPECT_EQ(red.GetSpecularFactor(), 0.25f);
    EXPECT_EQ(red.GetTransparencyFactor(), 0.5f);
    EXPECT_EQ(red.GetDiffuseMaps()->GetFileName(), L"maps\\red.png");

    EXPECT_EQ(GetValue<CUVWPoint>(object, CHANNEL_UVW, 0, 0), CUVWPoint(0, 0.25, 0));
    EXPECT_EQ(GetValue<CUVWPoint>(object, CHANNEL_UVW, 1, 0), CUVWPoint(0, 0, 1));
    EXPECT_EQ(object.GetGlobalUVWChannel(), object.GetChannelByIndex(0, CHANNEL_UVW)->GetChannelID());
    EXPECT_EQ(GetCorners(*object.GetChannelByIndex(0, CHANNEL_UVW)), GetFaces(object));
    EXPECT_EQ(GetValue<CVCPoint>(object, CHANNEL_VC, 0, 0).color, CRGBColor(255, 0, 0, 128));
    EXPECT_THAT(GetLog(IoLogInfo::warning), HasSubstr("left out: AnimationSet, SkinWeights, glow of materials"));
}

TEST_F(DirectXIo, MeshesWithoutANameTakeThatOfTheirFrame) {
    const std::string mesh = "Mesh {" + kTriangle + "}", named = "Mesh C {" + kTriangle + "}";
    // A frame with a single mesh becomes one object with the frame's name, even if the mesh has
    // its own. With several meshes directly in it, a named one keeps its name and the others take
    // the frame's. A frame without a name passes on the one above it.
    const std::pair<std::string, const char*> cases[] = {
        {"Frame A { " + mesh + "}", "A"},
        {"Frame A { " + named + "}", "A"},
        {"Frame A { " + mesh + "Frame B { " + mesh + "} }", "A(B)"},
        {"Frame A { " + mesh + mesh + named + "}", "A(A A C)"},
        {"Frame A { Frame { " + mesh + "} }", "A"},
    };
    for (const auto& [text, outline] : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("a.x", kText + text));
        ASSERT_TRUE(scene) << text;
        EXPECT_EQ(Outline(*scene), outline) << text;
    }
}

TEST_F(DirectXIo, KeepsOnlyAttributesThatFit) {
    // The triangle's 3 points and 1 face decide what fits. One texture coordinate is too few and
    // gives no channel, while colors for points 0 and 3 still give one, with a warning as there is
    // no point 3. A material index of 1 lies past a list of one.
    const struct {
        const char* block;
        int textureSets, colors;
        // Null means that the block must cause no warning at all.
        const char* leftOut = nullptr;
    } cases[] = {
        {"FVFData { 196864; 3; 0,0,0; }", 0, 0}, // one float
        {"DeclData { 3; 2;0;6;0;, 4;0;10;0;, 1;0;5;1;; 18; 0,0,0,0,0,0, 0,0,0,0,0,0, 0,0,0,0,0,0; }", 1, 1},
        {"DeclData { 1; 1;0;5;0;; 2; 0,0; }", 0, 0, "DeclData"},
        {"MeshTextureCoords { 1; 0;0;; }", 0, 0, "MeshTextureCoords"},
        {"MeshVertexColors { 2; 0;1;0;0;1;;, 3;1;0;0;1;;; }", 0, 1, "MeshVertexColors"},
        {"MeshMaterialList { 1; 1; 0; { Missing } }", 0, 0, "Material"},
        {"MeshMaterialList { 1; 1; 1; Material { 1;1;1;1;; 0; 0;0;0;; 0;0;0;; } }", 0, 0, "MeshMaterialList"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.block);
        const CRef<C3DScene> scene = Read(folder.Write("a.x", kText + "Mesh {" + kTriangle + c.block + "}"));
        ASSERT_TRUE(scene);
        const CDependentChannels& channels = *GetFirstMesh(*scene)->GetGeomObject()->GetChannels();
        EXPECT_EQ(channels.GetChannelsNumber(CHANNEL_UVW, true), c.textureSets);
        EXPECT_EQ(channels.GetChannelsNumber(CHANNEL_VC, true), c.colors);
        if (c.leftOut)
            EXPECT_THAT(GetLog(IoLogInfo::warning), HasSubstr(c.leftOut));
        else
            EXPECT_EQ(GetLog(IoLogInfo::warning), "");
    }
}

TEST_F(DirectXIo, PointsWithoutFacesAreACurveAndNothingIsNoScene) {
    const CRef<C3DScene> scene = Read(folder.Write("a.x", kText + "Mesh { 2; 0;0;0;, 1;1;1;; 0;; }"));
    ASSERT_TRUE(scene);
    // Points without faces come back as a curve, which the format cannot hold, so saving the scene
    // again fails.
    EXPECT_EQ(GetFirstMesh(*scene)->GetObjectKindOf(), OBJECT_CURVE);
    EXPECT_FALSE(Save(*scene, folder.File("b.x")));
    EXPECT_FALSE(Read(folder.Write("a.x", kText + "Frame { }")));
}

TEST_F(DirectXIo, RefusesDamagedFilesWithTheReason) {
    std::string deep = kText, doubling = kText + "Mesh f0 {" + kTriangle + "}";
    // Nesting this deep could use up the stack of a reader that calls itself for each frame.
    for (int i = 0; i < 20000; i++) deep += "Frame {";
    // f1 shows f0 twice, f2 four times, and so on up to 2^60 times in f60, from a file of under
    // two kilobytes. A reader that copies what is referred to needs a limit on the copies.
    for (int i = 0; i < 60; i++) {
        const std::string before = "{f" + std::to_string(i) + "}";
        doubling += "Frame f" + std::to_string(i + 1) + "{" + before + before + "}";
    }
    // The binary mesh cut at 90 bytes has a list of 9 floats that needs the 36 bytes from 57 to
    // 93, but 33 are there. In the case of bad packed data the sizes agree, 100 - 16 = 84, so the
    // stream itself is what gets refused.
    const std::pair<std::string, const char*> cases[] = {
        {"solid something else", "does not begin"},
        {kText + "Mesh {" + kTriangle, "ends too early"},
        {kText + "Mesh { 2000000000; 0;0;0;; }", "count before byte"},
        {kText + "Mesh { 1; 0;zero;0;; 0;; }", "missing or unreadable"},
        {kText + "Mesh { 1; 0;0;0;; 1; 3;0,0,-1;; }", "does not exist"},
        {"xof 0303bin 0032" + MakeBinaryMesh<float>().substr(0, 90), "count before byte"},
        {"xof 0303bzip0032" + Bytes(100000) + StoredBlock("x"), "ends too early"},
        {"xof 0303bzip0032" + Bytes(2000000000) + StoredBlock("x"), "far more than its size"},
        {"xof 0303bzip0032" + Bytes(100) + PackedBlock(84, "\xFF\xFF"), "packed data"},
        {deep, "too deeply"},
        {doubling, "out of all proportion"},
    };
    for (const auto& [file, reason] : cases) {
        EXPECT_FALSE(Read(folder.Write("a.x", file))) << reason;
        EXPECT_EQ(result, IO_BAD_FORMAT) << reason;
        EXPECT_THAT(GetLog(IoLogInfo::error), HasSubstr(reason));
    }
}

TEST_F(DirectXIo, WritesTextWithFacesSortedByMaterial) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Camera", new C3DCamera);
    C3DObject* square = MakeSquare();
    C3DMaterial& material = *scene->CreateNewMaterial();
    material.SetName(L"shiny red");
    material.SetDiffuseColor(0, {255, 0, 51});
    material.SetSpecularColor(0, {0, 0, 255});
    material.SetSpecularFactor(0, 0.5);
    material.AddMaterialMap(L"a\"b.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_UV);
    // Face 0 has no material, but the list in the file needs an index for it, so Default_material
    // is expected in front of the red one.
    square->GetFaceList()->GetMaterials()[0] = C3DFaceList::kNoMaterial;
    square->GetFaceList()->GetMaterials()[1] = material.GetMaterialID();
    AddChannel<CUVWChannel, CUVWPoint>(*square, {{0.5, 1e-7f, 0}}, {{0, 0, 0}, {0, 0, 0}});
    Move(AddNode(*scene, L"Square", square), 0, 0, 3);
    ASSERT_TRUE(Save(*scene, folder.File("a.x")));

    std::string text = folder.Read("a.x");
    EXPECT_THAT(text, testing::StartsWith(kText));
    // Drops the layout, so that the expected text depends on neither indents nor line breaks.
    std::erase_if(text, isspace);
    // The move by 3 along z appears as y = 3, and the tiny coordinate 1e-7 must be written without
    // an exponent.
    EXPECT_THAT(text, HasSubstr("FrameSquare{Mesh{4;0.0;3.0;0.0;,1.0;3.0;0.0;,1.0;3.0;1.0;,0.0;3.0;1.0;;"
                                "2;3;2,1,0;,3;3,2,0;;MeshTextureCoords{4;0.5;0.0000001;,"));
    EXPECT_THAT(text, HasSubstr("MeshMaterialList{2;2;0,1;MaterialDefault_material{"));
    // 51 / 255 gives 0.2, and the specular factor 0.5 is written as 500. The quote in the file
    // name becomes an underscore, as it would end the string too early.
    EXPECT_THAT(text, HasSubstr("Materialshiny_red{1.0;0.0;0.2;1.0;;500.0;0.0;0.0;1.0;;0.0;0.0;0.0;;"
                                "TextureFilename{\"a_b.png\";}}"));
}

TEST_F(DirectXIo, EightTextureSetsAndColoursComeBack) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DObject* square = MakeSquare();
    // Ten sets go in, of which eight are expected back. The number of the set is stored in u,
    // negative in the second value, so sets that change places would be noticed.
    for (float set = 0; set < 10; set++)
        AddChannel<CUVWChannel, CUVWPoint>(*square, {{set, 0.1f, 0}, {-set, 2, 0}}, {{0, 1, 0}, {0, 0, 0}});
    AddChannel<CVCChannel, CVCPoint>(*square, {CRGBColor(1, 127, 254, 33)}, {{0, 0, 0}, {0, 0, 0}});
    AddNode(*scene, L"Square", square);
    ASSERT_TRUE(Save(*scene, folder.File("a.x")));

    const CRef<C3DScene> back = Read(folder.File("a.x"));
    ASSERT_TRUE(back) << GetLog(255);
    const C3DGeomObject& object = *GetFirstMesh(*back)->GetGeomObject();
    EXPECT_EQ(GetFaces(object), GetFaces(*square));
    ASSERT_EQ(object.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 8);
    for (int set = 0; set < 8; set++)
        EXPECT_EQ(GetValue<CUVWPoint>(object, CHANNEL_UVW, set, 1), CUVWPoint(float(-set), 2, 0));
    EXPECT_EQ(GetValue<CVCPoint>(object, CHANNEL_VC, 0, 3).color, CRGBColor(1, 127, 254, 33));
}

TEST_F(DirectXIo, NormalsTurnWithTheirFramesWhereverTheyStand) {
    // The frame scales y by -2. Normals are divided by the scale where points are multiplied: (4,
    // -6, 0) turns into (4, 3, 0), at length 1 that is (0.8, 0.6, 0), and swapping y and z gives
    // the (0.8, 0, 0.6) expected below.
    const std::string frame = "Frame { FrameTransformMatrix { 1,0,0,0, 0,-2,0,0, 0,0,1,0, 0,0,0,1;; } Mesh {"
                              "4; 0;0;0;, 1;0;0;, 1;1;0;, 0;1;0;; 2; 3;0,1,2;, 3;0,2,3;; ";
    std::string words; // 0.8, -1.2 and 0 for each point
    for (int point = 0; point < 4; point++) words += " 1061997773, 3214514586, 0,";
    // Normal 0 has no length, so a face that uses it comes back without normals. The last block
    // lists one face where the mesh has two, so it is dropped whole and a warning is expected.
    const std::pair<std::string, std::vector<size_t>> cases[] = {
        // with the corners of each face that have one
        {"MeshNormals { 2; 0;0;0;, 4;-6;0;; 2; 3;1,1,1;, 3;1,1,1;; }", {3, 3}},
        {"MeshNormals { 2; 0;0;0;, 4;-6;0;; 2; 3;1,1,1;, 3;0,0,0;; }", {3, 0}},
        {"FVFData { 16; 12;" + words + "}", {3, 3}},
        {"DeclData { 1; 2;0;3;0;; 12;" + words + "}", {3, 3}},
        {"MeshNormals { 1; 4;-6;0;; 1; 3;0,0,0;; }", {}},
    };
    for (const auto& [block, corners] : cases) {
        SCOPED_TRACE(block);
        const CRef<C3DScene> scene = Read(folder.Write("a.x", kText + frame + block + "} }"));
        ASSERT_TRUE(scene) << GetLog(255);
        const C3DGeomObject& object = *GetFirstMesh(*scene)->GetGeomObject();
        const CChannel* normals = object.GetChannelByIndex(0, CHANNEL_SPEC_NORMAL);
        std::vector<size_t> found;
        // Without a channel this runs over no faces, and found stays empty as the last case
        // expects.
        for (const auto& face : normals ? GetCorners(*normals) : TinyFaces()) found.push_back(face.size());
        EXPECT_EQ(found, corners);
        EXPECT_EQ(GetLog(IoLogInfo::warning).empty(), !corners.empty());
        if (corners.empty()) continue;
        const C3DTVector<float>& normal =
            *static_cast<const C3DTVector<float>*>(normals->GetPointList()->ElementAt(GetCorners(*normals)[0][0]));
        EXPECT_LT((normal - C3DTVector<float>(0.8f, 0, 0.6f)).Length(), 1e-5);
    }
}

TEST_F(DirectXIo, WhatTheMeshesOfASceneLookLikeComesBack) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial& glass = *scene->CreateNewMaterial();
    glass.SetTransparencyFactor(0, 0.25);
    C3DObject* painted = MakeSquare();
    // The material names the second set, so these coordinates of (5, 5) must not come back as the
    // ones the mesh shows.
    AddChannel<CUVWChannel, CUVWPoint>(*painted, {{5, 5, 0}}, {{0, 0, 0}, {0, 0, 0}});
    // The second face has no corners in this channel. Its coordinates are expected back as 0, and
    // its normals, missing in the same way, as the (0, 0, 1) of the face itself.
    AddChannel<CUVWChannel, CUVWPoint>(*painted, {{0.5, 0.25, 0}}, {{0, 0, 0}, {}});
    AddChannel<CVCChannel, CVCPoint>(*painted, {CRGBColor(1, 2, 3)}, {{0, 0, 0}, {0, 0, 0}});
    AddChannel<CSpecNormalChannel, C3DTVector<float>>(*painted, {{0.6f, 0, 0.8f}}, {{0, 0, 0}, {}});
    glass.AddMaterialMap(L"a.png", painted->GetChannelByIndex(1, CHANNEL_UVW)->GetChannelID(), MAP_DIFFUSE,
                         PROJECTION_UV);
    std::ranges::fill(painted->GetFaceList()->GetMaterials(), glass.GetMaterialID());
    AddNode(*scene, L"Painted", painted);
    Move(AddNode(*scene, L"Plain", MakeSquare()), 5, 0, 0);
    ASSERT_TRUE(Save(*scene, folder.File("a.x")));

    const CRef<C3DScene> back = Read(folder.File("a.x"));
    ASSERT_TRUE(back) << GetLog(255);
    const C3DGeomObject& object = *GetFirstMesh(*back)->GetGeomObject();
    // The key is a text of a corner's values times 100, rounded, so the check does not depend on
    // the order of faces or points.
    std::map<std::string, int> looks; // of corners
    for (size_t face = 0; face < size_t(object.GetFaceNbr()); face++)
        for (size_t corner = 0; corner < 3; corner++) {
            std::string look;
            const auto add = [&](const CChannel* channel) {
                C4DPoint value;
                channel->GetPointList()->To4DPoint(std::as_const(*channel->GetFaceList()).GetCorners(face)[corner],
                                                   value);
                for (int i = 0; i < 3; i++) look += std::to_string(std::lround(value.v[i] * 100)) + ' ';
            };
            add(object.GetChannelByID(object.GetGlobalUVWChannel(), CHANNEL_UVW));
            add(object.GetChannelByIndex(0, CHANNEL_VC));
            add(object.GetChannelByIndex(0, CHANNEL_SPEC_NORMAL));
            look += std::to_string(std::lround(GetMaterial(*back, face)->GetTransparencyFactor() * 100));
            looks[look]++;
        }
    EXPECT_THAT(looks, testing::UnorderedElementsAre(testing::Pair("50 25 0 100 200 300 60 0 80 25", 3),
                                                     testing::Pair("0 0 0 100 200 300 0 0 100 25", 3)));
}

TEST_F(DirectXIo, ObjectsAndGroupsComeBackAndLostCurvesAreTold) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DSceneNode* car = AddNode(*scene, L"Car 1", new C3DGroup);
    // Names have to differ in the file, so the second Wheel comes back as Wheel0. Mesh is a word
    // of the format itself and becomes Mesh0.
    for (const wchar_t* name : {L"Mesh", L"Wheel", L"Wheel"}) AddNode(*scene, name, MakeSquare(), car);
    AddNode(*scene, L"Empty", new C3DGroup);
    auto* curve = new C3DCurve;
    curve->SetPointList(new C3DPointList);
    for (const float x : {0, 1}) curve->GetPointList()->Add({x, 9, 9});
    AddNode(*scene, L"Line", curve);
    CSceneExportOptions options;
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("a.x"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    EXPECT_THAT(ToUtf8(options.GetLogText(IoLogInfo::warning)), HasSubstr("can't hold curves"));
    EXPECT_EQ(Outline(*Read(folder.File("a.x"))), "Car_1(Mesh0 Wheel Wheel0)");

    const CRef<C3DScene> drawing(C3DScene::Create());
    // The first scene keeps its curve and this one gets a copy. As there is nothing else to save,
    // the loss that was a warning above is now an error and the save fails.
    AddNode(*drawing, L"Line", curve->Copy());
    CSceneExportOptions log;
    EXPECT_FALSE(C3DIo(CFileNameSpec(folder.File("b.x"), 0), FILE_PARSER_SILENT).Save(false, drawing.Get(), &log));
    EXPECT_THAT(ToUtf8(log.GetLogText(IoLogInfo::error)), HasSubstr("can't hold curves"));
}

TEST_F(DirectXIo, FailedSavesKeepTheOldFile) { ExpectFailedSavesToKeepTheOldFile("a.x"); }
