/*
 * Builds Caligari files from chunks, in binary or as text, and checks the scene that import makes
 * of them and the bytes that export writes. For binary files, Place, Face and similar helpers make
 * the content, Chunk puts a head before it and MakeFile adds the file header and the end chunk.
 * Chunks refer to their parent by id, which ties meshes to groups and materials to meshes. Between
 * file and scene the corners of a face change direction, v becomes 1 - v and alpha becomes 1 -
 * transparency, so expected values often differ from those written.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <array>
#include <cstring>
#include <numbers>

namespace {

// Copies the value as it lies in memory, so it must be a plain type without padding. The file
// header says LH, which fits only a little-endian machine.
template <class T> std::string Bytes(T value) {
    return std::string(reinterpret_cast<const char*>(&value), sizeof value);
}
std::string Floats(std::initializer_list<float> values) {
    std::string bytes;
    for (const float value : values) bytes += Bytes(value);
    return bytes;
}
// The 16-bit length stands in front and no terminator follows.
std::string Text(const std::string& text) { return Bytes(uint16_t(text.size())) + text; }

// The head takes 20 bytes: type 4, major and minor version 2 each, id, parent and size 4 each. The
// size thus lies at offset 16. A type needs exactly four characters, hence the space in "END ".
// Mind that minor comes before major in the parameters, but after it in the bytes.
std::string Chunk(const std::string& type, int id, int parent, const std::string& content, int minor = 8,
                  int major = 0) {
    return type + Bytes(int16_t(major)) + Bytes(int16_t(minor)) + Bytes(id) + Bytes(parent) +
           Bytes(int(content.size())) + content;
}

/// A place that scales by `scale`, then moves along x.
std::string Place(const std::string& name, float x, float scale = 1) {
    // A 16-bit number and the name come first, then four triples of floats and three matrix rows
    // of four. The shift along x is the fourth value of the first row.
    return Bytes(int16_t(0)) + Text(name) + Floats({0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1}) +
           Floats({scale, 0, 0, x, 0, scale, 0, 0, 0, 0, scale, 0});
}

std::string Face(std::initializer_list<int> corners, uint16_t material = 0) {
    std::string face = Bytes(char(0)) + Bytes(uint16_t(corners.size())) + Bytes(material);
    // A corner is a pair of point index and texture index. Both get the same number here, although
    // kCorners has a single texture value, so only texture index 0 exists there.
    for (const int corner : corners) face += Bytes(corner) + Bytes(corner);
    return face;
}

const std::string kCorners = Bytes(3) + Floats({0, 0, 0, 1, 0, 0, 0, 1, 0}) + Bytes(1) + Floats({0.25f, 0.75f});
// The flag 8 marks a hole. Its two corners take 16 bytes, and unlike a face it has no material
// number, so a reader that treats it as a face loses its place.
const std::string kHole = Bytes(char(8)) + Bytes(uint16_t(2)) + std::string(16, '\0');

std::string MakeFile(const std::string& chunks, bool hasEnd = true) {
    // The header is 18 + 13 + 1 = 32 bytes long, with the byte order at offsets 16 and 17.
    return "Caligari V00.01BLH" + std::string(13, ' ') + '\n' + chunks + (hasEnd ? Chunk("END ", 0, 0, "") : "");
}

std::string MakeLooks(uint16_t number, float red) {
    // The 90 is the smoothing angle in degrees. The floats start with the colour, then comes
    // alpha, so 0.75 is read as a transparency of 0.25.
    return Bytes(number) + 'p' + 'a' + char(90) + Floats({red, 0, 0, 0.75f, 0.5f, 1, 0.25f, 1});
}

C3DGeomObject& GetMesh(const C3DSceneNode* node) { return *node->GetGeomObject(); }

}

using TruespaceIo = FormatTest;

// Places in the file are relative to the scene and not to the parent. With G at 3 and scaled by 2,
// the point of A has to be seen at 5; taken as relative to G it would be at 2 * 5 + 3 = 13. A
// scale of 0 can't be inverted to find a place within the group, so A then ends up beside G.
TEST_F(TruespaceIo, ReadsObjectsInTheirPlaces) {
    const std::string one = Bytes(1) + Face({0, 1, 2});
    const struct {
        const char* name;
        std::string chunks;
        const char* nodes;
        // In {7, 2, 1} the 7 lies beyond the three points and becomes 0, and {0, 2, 1} turned
        // round is {1, 2, 0}.
        TinyFaces faces; // of the last node
        float x;         // where its first point is seen
    } cases[] = {
        {"corners run the other way round", Chunk("PolH", 1, 0, Place("A", 5) + kCorners + one), "A", {{2, 1, 0}}, 5},
        {"places are those in the scene",
         Chunk("Grou", 1, 0, Place("G", 3, 2)) + Chunk("PolH", 2, 1, Place("A", 5) + kCorners + one),
         "G(A)",
         {{2, 1, 0}},
         5},
        {"below a group without a size",
         Chunk("Grou", 1, 0, Place("G", 3, 0)) + Chunk("PolH", 2, 1, Place("A", 5) + kCorners + one),
         "A G",
         {{2, 1, 0}},
         5},
        {"below the scene",
         Chunk("Scen", 7, 0, "") + Chunk("PolH", 2, 7, Place("A", 5) + kCorners + one),
         "A",
         {{2, 1, 0}},
         5},
        {"holes are no faces, and unknown points the first one",
         Chunk("PolH", 1, 0, Place("A", 0) + kCorners + Bytes(3) + Face({0, 1, 2}) + kHole + Face({7, 2, 1})),
         "A",
         {{2, 1, 0}, {1, 2, 0}},
         0},
        {"points alone", Chunk("PolH", 1, 0, Place("A", 5) + kCorners + Bytes(0)), "A", {}, 5},
        {"other chunks",
         Chunk("Unit", 4, 0, "ab") + Chunk("PolH", 1, 0, Place("A", 5) + kCorners + one),
         "A",
         {{2, 1, 0}},
         5},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.cob", MakeFile(c.chunks)));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        const C3DSceneNode* node = nullptr;
        // Ends with the last mesh of the walk. Without a mesh, node would stay null, and GetMesh
        // follows it unchecked.
        for (const auto& [each, object] : WalkNodes(*scene, OBJECT_GEOMETRY)) node = each;
        EXPECT_EQ(GetFaces(GetMesh(node)), c.faces) << c.name;
        EXPECT_EQ(GetFirstPoint(node).x, c.x) << c.name;
    }
}

TEST_F(TruespaceIo, ReadsLooks) {
    // The faces ask for materials 4 and 5, but no Mat1 chunk has number 5. Numbers belong to an
    // object: A and B each bring their own Mat1 as a child chunk.
    const std::string shape = kCorners + Bytes(2) + Face({0, 1, 2}, 4) + Face({2, 1, 0}, 5);
    const std::string picture = "t:" + Bytes(char(0)) + Text("C:\\wood.jpg") + Floats({0.5f, 0, 2, 3});
    const CRef<C3DScene> scene = Read(folder.Write(
        "model.scn",
        MakeFile(Chunk("PolH", 1, 0, Place("A", 0) + shape) + Chunk("Mat1", 2, 1, MakeLooks(4, 1) + picture) +
                 Chunk("PolH", 3, 0, Place("B", 0) + shape) + Chunk("Mat1", 4, 3, MakeLooks(4, 1) + picture) +
                 Chunk("Hidn", 5, 3, Bytes(uint16_t(8))))));
    ASSERT_TRUE(scene);
    const C3DSceneNode* first = scene->GetChildNode();
    // The Hidn chunk has id 3 as its parent, which is B, so the second node is the hidden one.
    EXPECT_TRUE(scene->GetRightNode(first)->IsFlagSet(NODE_HIDDEN));
    const auto materials = std::as_const(*GetMesh(first).GetFaceList()).GetMaterials();
    EXPECT_EQ(materials[0], 0u) << "not in the file";
    // Both Mat1 chunks have the same content, so the two objects have to share one material
    // instead of getting a copy each.
    EXPECT_EQ(GetMesh(scene->GetRightNode(first)).GetFaceList()->GetMaterials()[1], materials[1]) << "equal ones";
    const C3DMaterial& material = *scene->GetMaterialByID(materials[1]);
    EXPECT_EQ(material.GetName(), L"Mat 4");
    EXPECT_EQ(material.GetDiffuseColor(), (CRGBColor{255, 0, 0}));
    EXPECT_EQ(material.GetTransparencyFactor(), 0.25f);
    EXPECT_NEAR(material.GetSmoothAngle(), std::numbers::pi / 2, 1e-6);
    const CMaterialMap* map = material.GetDiffuseMaps();
    ASSERT_TRUE(map);
    C3DTVector<float> repeats;
    map->GetScale(0, repeats);
    EXPECT_EQ(repeats.y, 3);
    CUVWFaceList* faces = nullptr;
    CUVWPointList* values = nullptr;
    ASSERT_TRUE(GetMesh(first).GetChannels()->GetUVWChannelByID(map->GetChannelID(), faces, values));
    // The file has 0.75 here, and 1 - 0.75 = 0.25.
    EXPECT_EQ(values->GetFirst()->v, 0.25f);
}

TEST_F(TruespaceIo, ReadsTheTextForm) {
    // The sizes in these heads are not the true lengths, so the next chunk can't be found by
    // counting bytes. The lines also mix both line ends, and a hole has to be passed over.
    const std::string text = "Caligari V00.01ALH             \n"
                             "PolH V0.06 Id 8 Parent 0 Size 00000001\r\nName Big Box,1\r\ncenter 0 0 0\r\n"
                             "Transform\n1 0 0 5\n0 1 0 0\n0 0 1 0\n0 0 0 1\nWorld Vertices 3\n0 0 0\n1 0 0\n1 1e0 0\n"
                             "Texture Vertices 1\n0.25 0.75\nFaces 2\nFace verts 3 flags 0 mat 2\n<0,0> <1,0> <2,0>\n"
                             "Hole verts 3 flags 8\n<0,0> <1,0> <2,0>\n"
                             "Mat1 V0.06 Id 9 Parent 8 Size 1\nmat# 2\nshader: phong  facet: auto90\nrgb 0,0.2,1\n"
                             "alpha 0.5  ka 0.25  ks 0.4  exp 0.1  ior 1\ntexture: my wood.jpg\n"
                             "offset 0,0  repeats 2,2  flags 0\n";
    // Kept apart so that the last check can read the same text without it: a file that doesn't
    // reach its end chunk is refused, even if all objects are whole.
    const std::string end = "END  V1.00 Id 0 Parent 0 Size        0\n";
    const CRef<C3DScene> scene = Read(folder.Write("model.cob", text + end));
    ASSERT_TRUE(scene);
    const C3DSceneNode* node = scene->GetChildNode();
    EXPECT_EQ(Outline(*scene), "Big Box");
    EXPECT_EQ(GetFaces(GetMesh(node)), (TinyFaces{{2, 1, 0}}));
    EXPECT_EQ(GetFirstPoint(node).x, 5);
    const C3DMaterial* material = scene->GetMaterialByID(GetMesh(node).GetFaceList()->GetMaterials()[0]);
    ASSERT_TRUE(material);
    // The middle value is 0.2 * 255 = 51.
    EXPECT_EQ(material->GetDiffuseColor(), (CRGBColor{0, 51, 255}));
    EXPECT_EQ(material->GetDiffuseMaps()->GetFileName(), L"my wood.jpg");
    EXPECT_FALSE(Read(folder.Write("model.cob", text)));
}

TEST_F(TruespaceIo, FindsTexturesAmongTheShadersOfTheTextForm) {
    // The byte-order mark needs a literal of its own, because the C of the next word is a
    // hexadecimal digit and would be taken into the last escape.
    const std::string text = "\xEF\xBB\xBF"
                             "Caligari V00.01ALH             \n"
                             "PolH V0.06 Id 8 Parent 0 Size 1\nName Box,1\nWorld Vertices 3\n0 0 0\n1 0 0\n1 1 0\n"
                             "Faces 1\nFace verts 3 flags 0 mat 0\n<0,0> <1,0> <2,0>\n"
                             "Mat1 V0.08 Id 9 Parent 8 Size 1\nmat# 0\nrgb 1,1,1\n"
                             "ShBx V0.04 Id 10 Parent 9 Size 1\nShader class: color\n"
                             "Shader name: \"texture map\" (caligari texture)\nNumber of parameters: 3\n"
                             "file name: string \"my wood.jpg\"\nS repeat: float 2\nT offset: float 0.25\nFlags: 3\n"
                             "Shader class: displacement\nfile name: string \"bumps.jpg\"\nS repeat: float 5\n"
                             "END  V1.00 Id 0 Parent 0 Size        0\n";
    const CRef<C3DScene> scene = Read(folder.Write("model.cob", text));
    ASSERT_TRUE(scene);
    const uint32_t id = GetMesh(scene->GetChildNode()).GetFaceList()->GetMaterials()[0];
    const CMaterialMap* map = scene->GetMaterialByID(id)->GetDiffuseMaps();
    ASSERT_TRUE(map);
    EXPECT_EQ(map->GetFileName(), L"my wood.jpg");
    C3DTVector<float> repeats, offset;
    map->GetScale(0, repeats);
    map->GetTranslation(0, offset);
    // The displacement shader has a repeat of 5 and a file name of its own, which must not replace
    // those of the colour shader.
    EXPECT_EQ(repeats.x, 2);
    // As v runs against the file's direction, an offset of 0.25 changes its sign.
    EXPECT_EQ(offset.y, -0.25f);
}

TEST_F(TruespaceIo, TakesThePoseFromTheFirstKeyOfEachChannel) {
    const auto channel = [](const char* scope, const char* kind, const std::string& value) {
        return Chunk("Chan", 2, 1,
                     Text(scope) + Text(kind) + Bytes(int16_t(0)) + Bytes(int16_t(1)) + Floats({0.9f, 0, 0, 0, 0}) +
                         value);
    };
    // Read as floats these bytes are NaN, which would fail each comparison. The scale key holds
    // its three values apart, each with 16 such bytes behind it that have to be skipped.
    const std::string passedOver(16, '\xFF');
    const std::string scale = Floats({2}) + passedOver + Floats({3}) + passedOver + Floats({4}) + passedOver;
    const struct {
        const char* name;
        std::string channel;
        // A move by (1, 2, 3) takes (1, 1, 1) to (2, -1, -2), so y and z change sign on the way
        // in. The rotation is a quaternion with the real part first: (0, 1, 0, 0) is half a turn
        // about x. All zeros give no axis and so no turn. Channels of another scope, or with two
        // of three values, leave the pose alone.
        std::array<float, 3> point; // where (1, 1, 1) goes
    } cases[] = {
        {"move", channel("Global", "MOVE", Floats({1, 2, 3})), {2, -1, -2}},
        {"scale", channel("global", "scale", scale), {2, 3, 4}},
        {"half a turn about x", channel("global", "rotate", Floats({0, 1, 0, 0})), {1, -1, -1}},
        {"turn without an axis", channel("global", "rotate", Floats({0, 0, 0, 0})), {1, 1, 1}},
        {"other scope", channel("local", "move", Floats({1, 2, 3})), {1, 1, 1}},
        {"cut key", channel("global", "move", Floats({1, 2})), {1, 1, 1}},
    };
    const std::string shape = Chunk("PolH", 1, 0, Place("A", 0) + kCorners + Bytes(1) + Face({0, 1, 2}));
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.cob", MakeFile(shape + c.channel)));
        ASSERT_TRUE(scene) << c.name;
        C4x4TMatrix<float> matrix;
        scene->GetChildNode()->GetNodeTM(0, matrix);
        const C3DTPoint<float> point(C3DTPoint<float>(1, 1, 1), matrix);
        for (int axis = 0; axis < 3; axis++) EXPECT_NEAR(point[axis], c.point[axis], 1e-5) << c.name;
    }
}

TEST_F(TruespaceIo, TellsLongIdsOfTheTextFormApart) {
    // As 32-bit floats both long ids would round to 456788992, and the box could land in the wrong
    // group. They have to be read as whole numbers.
    const std::string text =
        "Caligari V00.01ALH             \n"
        "Grou V0.01 Id 456789001 Parent 0 Size 1\nName First,1\n"
        "Grou V0.01 Id 456789002 Parent 0 Size 1\nName Second,1\n"
        "PolH V0.06 Id 8 Parent 456789001 Size 1\nName Box,1\nWorld Vertices 3\n0 0 0\n1 0 0\n1 1 0\n"
        "Faces 1\nFace verts 3 flags 0 mat 2\n<0,0> <1,0> <2,0>\n"
        "END  V1.00 Id 0 Parent 0 Size        0\n";
    const CRef<C3DScene> scene = Read(folder.Write("model.cob", text));
    ASSERT_TRUE(scene);
    EXPECT_TRUE(Outline(*scene).starts_with("First(Box)")) << Outline(*scene);
}

TEST_F(TruespaceIo, RefusesAFaceWhoseCornersItCannotCount) {
    std::vector<C3DTPoint<float>> parabola;
    TinyFaces faces(1);
    // The loop includes UINT16_MAX, so the face has 65536 corners, one more than the 16-bit count
    // in the file can hold.
    for (int i = 0; i <= UINT16_MAX; i++) {
        // The product is formed in double because 65535 * 65535 doesn't fit into an int.
        parabola.emplace_back(i, double(i) * i, 0);
        faces[0].push_back(i);
    }
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Round", MakeMesh(parabola, faces));
    // The path comes from writing "old" first. Export has to find the problem before it touches
    // the file, as the next check shows.
    EXPECT_FALSE(Save(*scene, folder.Write("model.cob", "old")));
    EXPECT_EQ(folder.Read("model.cob"), "old");
}

TEST_F(TruespaceIo, RefusesOrRepairsWhatIsDamaged) {
    const std::string good = Chunk("PolH", 1, 0, Place("A", 0) + kCorners + Bytes(1) + Face({0, 1, 2}));
    // A count of -1 must fail only this object. The good one behind it is still read, so the size
    // in the chunk's head has to lead past the damage.
    const std::string huge = Chunk("PolH", 2, 0, Place("B", 0) + Bytes(-1) + kCorners);
    std::string endless = good;
    // Overwrites the size field in the chunk's head with -1.
    std::memset(endless.data() + 16, 0xFF, 4);
    const struct {
        const char* name;
        std::string file;
        IO_FILE_RESULT result;
    } cases[] = {
        {"no end", MakeFile(good, false), IO_BAD_FORMAT},
        {"cut within a chunk", MakeFile(good, false).substr(0, 200), IO_BAD_FORMAT},
        {"chunk of a negative size", MakeFile(endless), IO_BAD_FORMAT},
        {"something else", std::string(100, 'x'), IO_BAD_FORMAT},
        {"empty", "", IO_BAD_FORMAT},
        {"other byte order", MakeFile(good).replace(16, 2, "HL"), IO_BAD_FORMAT},
        {"one object with too many points", MakeFile(huge + good), IO_SUCCESS},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.cob", c.file));
        EXPECT_EQ(result, c.result) << c.name;
        // Damage must never pass silently: either there is no scene, or the log holds a warning or
        // error.
        EXPECT_NE(scene.Get() && importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error).IsEmpty(), true) << c.name;
    }
}

TEST_F(TruespaceIo, WritesChunksOneAfterAnother) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* wood = scene->CreateNewMaterial(0);
    wood->SetDiffuseColor(0, CRGBColor{255, 0, 51});
    wood->SetTransparencyFactor(0, 0.25f);
    wood->SetAmbientFactor(0, 0.5f);
    wood->SetSpecularColor(0, CRGBColor{0, 51, 0});
    wood->SetSpecularFactor(0, 0.125f);
    wood->AddMaterialMap(L"wood.jpg", 1, MAP_DIFFUSE, PROJECTION_UV);
    auto* group = AddNode(*scene, L"G", new C3DGroup);
    Move(group, 3, 0, 0);
    C3DObject* mesh = MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    mesh->SetSmoothAngle(0.5f);
    auto* channel = new CUVWChannel(1);
    for (const float v : {0.25f, 0.5f, 0.75f}) channel->GetUVWPointList()->Add({1, v, 0});
    // The texture indices run against the point indices, so that a mix-up of the two in the
    // written pairs would show.
    std::ranges::copy(std::array{2, 1, 0}, channel->GetUVWFaceList()->SetTriangles(1).begin());
    mesh->AddChannel(channel);
    mesh->SetGlobalUVWChannel(1);
    AddNode(*scene, L"A", mesh, group);
    ASSERT_TRUE(Save(*scene, folder.File("model.cob")));

    // Puts another number in place of the first two bytes of Place. Both places get x = 3, because
    // the mesh lies at its group's origin and the file wants its place in the scene.
    const auto place = [](int16_t number, const char* name) { return Bytes(number) + Place(name, 3).substr(2); };
    // The texture values keep their order with v turned into 1 - v. The corners are written
    // backwards as pairs of point and texture index: (2, 0), (1, 1), (0, 2).
    const std::string shape = Bytes(3) + Floats({0, 0, 0, 1, 0, 0, 0, 1, 0}) + Bytes(3) +
                              Floats({1, 0.75f, 1, 0.5f, 1, 0.25f}) + Bytes(1) + Bytes(char(0)) + Bytes(uint16_t(3)) +
                              Bytes(uint16_t(1)) + Bytes(std::array{2, 0, 1, 1, 0, 2});
    // An angle of 0.5 is 28.6 degrees and is cut to 28. Colour parts of 51 become 51 / 255 = 0.2,
    // and the transparency of 0.25 becomes an alpha of 0.75.
    const std::string looks = Bytes(uint16_t(1)) + "pa" + char(28) +
                              Floats({1, 0, 0.2f, 0.75f, 0.5f, 0.2f, 0.125f, 1}) + "t:" + char(2) + Text("wood.jpg") +
                              Floats({0, 0, 1, 1});
    // Ids count up over all chunks, the end chunk included, and a material comes after the mesh it
    // belongs to.
    EXPECT_EQ(folder.Read("model.cob"), "Caligari V00.01BLH" + std::string(13, '\0') + '\n' +
                                            Chunk("Grou", 1, 0, place(1, "G"), 1) +
                                            Chunk("PolH", 2, 1, place(2, "A") + shape, 4) +
                                            Chunk("Mat1", 3, 2, looks, 6) + Chunk("END ", 4, 0, "", 0, 1));
}

TEST_F(TruespaceIo, GivesMeshesWithoutTexturesTheOneThatOthersNeed) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    ASSERT_TRUE(Save(*scene, folder.File("model.cob")));
    // Looks for a single texture value (0, 0), followed by the count of two faces and the first
    // face's flag.
    EXPECT_NE(folder.Read("model.cob").find(Bytes(1) + Floats({0, 0}) + Bytes(2) + char(0)), std::string::npos);
    const CRef<C3DScene> copy = Read(folder.File("model.cob"));
    ASSERT_TRUE(copy);
    // The filler value must not come back as a texture channel.
    EXPECT_EQ(GetMesh(copy->GetChildNode()).GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 0);
}

TEST_F(TruespaceIo, WritesWhatItReads) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* wood = scene->CreateNewMaterial();
    wood->SetDiffuseColor(0, CRGBColor{10, 200, 30});
    wood->AddMaterialMap(L"wood.jpg", 1, MAP_DIFFUSE, PROJECTION_UV);
    auto* group = AddNode(*scene, L"中", new C3DGroup);
    Move(group, 0, 0, 7);
    C3DObject* box = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 2, 2}}, {{0, 1, 2, 3, 4}, {0, 2, 1}});
    box->GetFaceList()->GetMaterials()[1] = wood->GetMaterialID();
    box->SetSmoothAngle(0.5f);
    auto* channel = new CUVWChannel(1);
    channel->GetUVWPointList()->Add({0.25f, 0.75f, 0});
    // The counts have to match the mesh, which has a face of five corners and one of three.
    channel->GetUVWFaceList()->SetCornerCounts(std::vector<uint32_t>{5, 3});
    box->AddChannel(channel);
    box->SetGlobalUVWChannel(1);
    AddNode(*scene, L"Bär", box, group);
    AddNode(*scene, L"Lamp", new C3DLight);
    ASSERT_TRUE(Save(*scene, folder.File("model.cob")));

    const CRef<C3DScene> copy = Read(folder.File("model.cob"));
    ASSERT_TRUE(copy);
    // The lamp is not written, while names beyond ASCII have to survive.
    EXPECT_EQ(Outline(*copy), "中(Bär)");
    const C3DSceneNode* node = copy->GetChildNode(copy->GetChildNode());
    C3DGeomObject& mesh = GetMesh(node);
    // Export and import each turn the corners round, so the faces come back as they were, the one
    // with five corners still whole.
    EXPECT_EQ(GetFaces(mesh), GetFaces(*box));
    EXPECT_EQ(GetFirstPoint(node).z, 7);
    const C3DMaterial& material = *copy->GetMaterialByID(mesh.GetFaceList()->GetMaterials()[1]);
    EXPECT_EQ(material.GetDiffuseColor(), wood->GetDiffuseColor());
    // The file holds whole degrees, so 0.5 comes back as 28 degrees, about 0.489.
    EXPECT_NEAR(material.GetSmoothAngle(), 28 * std::numbers::pi / 180, 1e-6);
    EXPECT_EQ(*material.GetDiffuseMaps(), *wood->GetDiffuseMaps());
    CUVWFaceList* faces = nullptr;
    CUVWPointList* values = nullptr;
    ASSERT_TRUE(mesh.GetChannels()->GetUVWChannelByIndex(0, faces, values));
    EXPECT_EQ(*values->GetFirst(), (CUVWPoint{0.25f, 0.75f, 0}));
}
