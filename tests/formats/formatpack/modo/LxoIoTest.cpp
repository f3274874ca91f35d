/*
 * Builds small LXO files as strings of chunks, reads them into scenes, saves scenes again and
 * compares worlds, warnings or raw bytes. File wraps the chunks of a test with a tag list and a
 * channel name list, to which the other builders refer by number. The same builders also give the
 * bytes expected in saved files. The fixture's Update saves with the update flag and leaves
 * warnings and a face count behind for the assertions after it; the scenes it gets were read with
 * IMPORT_KEEP_FOR_UPDATE.
 */
#include "3dzor/scene/editing/SmoothNormals.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "formats/formatpack/modo/ModoFolders.h"
#include "platform/core/WriterName.h"
#include "tests/formats/formatpack/iff/IffTest.h"

#include <numbers>

using namespace iff;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The values are positions in the name list that File writes, where 0 is "unknown", so ORDER is 3
// because "order" is the fourth name. A new channel needs its name at the same place there, or
// Word and Real would address another one.
enum Channel { VISIBLE = 1, TYPE, ORDER, TRANSPARENCY, PROJECTION, SMOOTH_ANGLE, SMOOTHNESS, BUMP, RENDER };
constexpr double kQuarter = std::numbers::pi / 2;

// PTAG chunks name Glass as tag 0 and Bare as tag 1. The count 10 has to match the number of
// channel names behind it.
std::string File(const std::string& chunks) {
    return Form("LXOB",
                Chunk("TAGS", S0("Glass") + S0("Bare")) +
                    Chunk("CHNM", U4(10) + S0("unknown") + S0("visible") + S0("type") + S0("order") + S0("tranAmt") +
                                      S0("projType") + S0("smAngle") + S0("smooth") + S0("bump") + S0("render")) +
                    chunks);
}
// A layer ends with the id of the mesh item that shows it, so Layer(3) belongs to mesh 3. The 46
// zero bytes fill the fields between name and id, 2 + 8 + 36 bytes as spelled out in the LAYR
// chunk that the writer's tests expect.
std::string Layer(unsigned id) {
    return Chunk("LAYR", U2s({id, 5}) + F4({0, 0, 0}) + S0("") + std::string(46, '\0') + U4(id)) + kPoints;
}
std::string Item(const char* type, unsigned id, const std::string& rest, const char* name = "") {
    return Chunk("ITEM", S0(type) + S0(name) + U4(id) + rest);
}
std::string Link(const char* name, unsigned id) { return Sub("LINK", S0(name) + U4(id) + U4(0)); }
// Type 3 marks a text value and type 2, in Real, a float. The channel goes by its number here,
// while Text and Vector carry the name itself and need no entry in the name list.
std::string Word(Channel channel, const char* text) { return Sub("CHAN", U2s({channel, 3}) + S0(text)); }
std::string Real(Channel channel, double value) { return Sub("CHAN", U2s({channel, 2}) + F4({value})); }
std::string Text(const char* name, const char* text) { return Sub("CHNS", S0(name) + S0(text)); }
// The 2 is the float type again, and the 3 counts the pairs of name and value that follow.
std::string Vector(const char* name, double x, double y, double z) {
    return Sub("CHNV", S0(name) + U2s({2, 3}) + S0("X") + F4({x}) + S0("Y") + F4({y}) + S0("Z") + F4({z}));
}
// Gives u = 0, 1 and 2 to the points 0, 1 and 4, the corners of kTriangle, but the same v to each,
// so that v tells in a description which map was used.
std::string UvMap(const char* name, double v) {
    return Chunk("VMAP", "TXUV" + U2(2) + S0(name) + U2(0) + F4({0, v}) + U2(1) + F4({1, v}) + U2(4) + F4({2, v}));
}

const std::string kTriangle = Chunk("POLS", "FACE" + U2s({3, 0, 1, 4}));

class Modo : public iff::Test {
protected:
    // Returns a failure instead of asserting success, as one test expects a refusal. The options
    // die with the call, so what the assertions need is copied into members, which the next call
    // overwrites.
    bool Update(C3DScene& scene, const char* name) {
        CSceneExportOptions options(EXPORT_UPDATE | EXPORT_HIDDEN_OBJECTS);
        const bool saved = C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, &scene, &options);
        updateWarnings = ToUtf8(options.GetLogText(IoLogInfo::warning));
        writtenFaces = options.m_writtenFaces;
        return saved;
    }
    std::string updateWarnings;
    // Counted in triangles and for each node that shows a mesh: a quad and a triangle shown by two
    // nodes count 3 + 3.
    int64_t writtenFaces = 0;
};

}

TEST_F(Modo, TransformItemsPlaceTheirOwner) {
    const std::string owner = Link("xfrmCore", 0);
    // Turns by a quarter about x and y. With "xyz" the x turn leaves (1, 0, 0) alone and the y
    // turn takes it to (0, 0, -1). With "YXZ" the y turn comes first, and the x turn then takes
    // (0, 0, -1) to (0, 1, 0). So the letters apply from first to last, in capitals or not.
    const auto turn = [&](const char* order) {
        return Item("rotation", 2, owner + Vector("rot", kQuarter, kQuarter, 0) + Word(ORDER, order));
    };
    // In the "piv" case the point goes to 1 - 3 = -2, is doubled to -4 and moved back to -1. In
    // the last case item 1 has no position and takes that of its source 2, so 1 + 1 = 2. The two
    // items name each other as source, so following these links has to end.
    const struct {
        std::string items;
        const char* place; // of the point (1, 0, 0)
    } cases[] = {
        {Item("translation", 1, owner + Vector("pos", 0, -0.004, 2)), "1000,-4,2000"},
        {turn("xyz"), "0,0,-1000"},
        {turn("YXZ"), "0,1000,0"},
        {Item("translation", 1, owner + Word(TYPE, "piv") + Vector("pos", 3, 0, 0)) +
             Item("scale", 2, owner + Vector("scl", 2, 1, 1)),
         "-1000,0,0"},
        {Item("translation", 1, Link("source", 2) + owner) +
             Item("translation", 2, Link("source", 1) + Link("xfrmCore", 9) + Vector("pos", 1, 0, 0)),
         "2000,0,0"},
    };
    for (const auto& [items, place] : cases) {
        const auto scene = ReadPlain("a.lxo", File(Layer(0) + kTriangle + Item("mesh", 0, "", "Mesh") + items));
        ASSERT_TRUE(scene) << place;
        C4x4TMatrix<float> matrix;
        FindNode(*scene, L"Mesh")->GetNodeTM(0, matrix);
        // The text shows hundredths as whole numbers, so without the factor 10 the offset of
        // -0.004 would be lost; with it, it reads -4.
        const auto point = C3DTPoint<float>({1, 0, 0}, matrix) * 10;
        EXPECT_EQ(InWords({point.x, point.y, point.z}), place);
        EXPECT_EQ(GetWarnings(), "");
    }
    ReadPlain("a.lxo", File(Layer(0) + kTriangle + Item("mesh", 0, "", "Mesh") + turn("xyz") + turn("zyx")));
    EXPECT_THAT(GetWarnings(), HasSubstr("Mesh has several transforms"));
}

// Links join items by id whatever their order: A comes before its parent Inner, and Inner before
// Outer. Outer names itself as parent and has to end up at the top. The two curves of the mesh
// become child nodes with the name of their owner, hence Mesh(Mesh Mesh ...).
TEST_F(Modo, ItemsBecomeNodesWithTheirFacesAndCurves) {
    // The second PSUB polygon has a corner 77 beyond the points, which must be reported and leave
    // no face. 0x0C02 holds the number of points, 2, in its low ten bits and flags above them;
    // taken as a plain count it would run past the chunk.
    const auto scene = ReadPlain(
        "a.lxo", File(Layer(1) + Chunk("POLS", "PSUB" + U2s({3, 0, 1, 4, 3, 0, 1, 77})) +
                      Chunk("POLS", "CURV" + U2s({0x0C02, 0, 4, 2, 1, 2})) + Chunk("POLS", "TEXT" + U2s({1, 0})) +
                      Chunk("VMAP", "TXUV" + U2(1) + S0("Flat") + U2(0) + F4({1})) +
                      Item("mesh", 1, Link("meshInst", 2) + Link("meshInst", 3) + Word(VISIBLE, "off"), "Mesh") +
                      Item("meshInst", 2, Link("parent", 4), "A") + Item("meshInst", 3, Link("parent", 1), "B") +
                      Item("locator", 4, Link("parent", 5), "Inner") +
                      Item("groupLocator", 5, Link("parent", 5) + Word(VISIBLE, "allOff"), "Outer")));
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "Mesh(Mesh Mesh B(B B)) Outer(Inner(A(A A)))");
    EXPECT_EQ(FindNode(*scene, L"A")->GetBaseObject(), FindNode(*scene, L"B")->GetBaseObject());
    // "off" hides the item alone, so B below Mesh stays visible, while "allOff" at Outer reaches A
    // two levels down.
    EXPECT_TRUE(FindNode(*scene, L"Mesh")->IsFlagSet(NODE_HIDDEN));
    EXPECT_TRUE(FindNode(*scene, L"A")->IsFlagSet(NODE_HIDDEN));
    EXPECT_FALSE(FindNode(*scene, L"B")->IsFlagSet(NODE_HIDDEN));
    const auto world = DescribeWorld(*scene);
    // The set merges the equal descriptions of the three nodes that show this mesh, as none of
    // them is moved.
    EXPECT_THAT(std::set(world.begin(), world.end()),
                ElementsAre("0,0,-200 100,0,0 0,0,0", "0,0,0 to 0,0,-200", "100,0,0 to 100,100,0"));
    EXPECT_THAT(GetWarnings(), AllOf(HasSubstr("1 corners"), HasSubstr("type TEXT"), HasSubstr("type TXUV")));
}

TEST_F(Modo, MasksBecomeMaterials) {
    // Mask 6 ties the parts together: material and image name it as parent, and the image finds
    // its locator and its file through two shadeLoc links. Type 0x12 is the float type 2 with the
    // bit 0x10 added, which puts one more number, here 1, before the value. Ids from 7 on are free
    // for the additional items.
    const auto read = [&](const char* uvMap, const std::string& more = {}) {
        return ReadPlain("a.lxo", File(Layer(1) + UvMap("Front", 0.25) + UvMap("Back", 0.5) + kTriangle +
                                       Chunk("PTAG", "MATR" + U2s({0, 0, 0, 1})) + Item("mesh", 1, "") +
                                       Item("advancedMaterial", 2,
                                            Link("parent", 6) + Vector("diffCol", 1, 0.5, 2) +
                                                Sub("CHAN", U2s({TRANSPARENCY, 0x12, 1}) + F4({0.75}))) +
                                       Item("imageMap", 3,
                                            Link("parent", 6) + Link("shadeLoc", 4) + Link("shadeLoc", 5) +
                                                Text("effect", "diffColor")) +
                                       Item("txtrLocator", 4, Word(PROJECTION, "uv") + Text("uvMap", uvMap)) +
                                       Item("videoStill", 5, Text("filename", "asset:Textures/wood.png")) +
                                       Item("mask", 6, Text("ptag", "Glass")) + more));
    };
    folder.Write("Textures/wood.png", "");
    const auto scene = read("Front");
    ASSERT_TRUE(scene);
    ASSERT_EQ(scene->GetMaterialNumber(), 1);
    // Refers into the first scene, which has to stay alive while read makes further ones.
    const C3DMaterial& glass = *scene->GetMaterialByName(L"Glass");
    // 0.5 * 255 = 127.5 is cut to 127, and the 2 is limited to 255.
    EXPECT_EQ(glass.GetDiffuseColor(), CRGBColor(255, 127, 255));
    EXPECT_EQ(glass.GetTransparencyFactor(), 0.75f);
    EXPECT_EQ(glass.GetAmbientFactor(), 0);
    EXPECT_EQ(ToUtf8(glass.GetDiffuseMaps()->GetFileName()), "./Textures/wood.png");
    // v is turned upside down: 1 - 0.25 = 0.75, so 75 shows that the map Front was used.
    EXPECT_THAT(DescribeWorld(*scene), ElementsAre("0,0,-200/200,75 100,0,0/100,75 0,0,0/0,75"));
    // For a name that the mesh lacks, the map Back steps in, with 1 - 0.5 = 0.5, and the next
    // check wants no warning about it.
    EXPECT_THAT(DescribeWorld(*read("Gone")), ElementsAre(HasSubstr("/200,50")));
    EXPECT_EQ(GetWarnings(), "");
    EXPECT_TRUE(glass.GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA));
    // An image with the effect "stencil" makes the alpha of the picture count, so the flag has to
    // go.
    const auto cutOut = read("Front", Item("imageMap", 7, Link("parent", 6) + Text("effect", "stencil")));
    EXPECT_FALSE(cutOut->GetMaterialByName(L"Glass")->GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA));
    // The constant for the colour wins over the material's own, 0.2 * 255 = 51, while the one for
    // the bump must not touch it.
    const auto layered = read(
        "Front", Item("constant", 7, Link("parent", 6) + Text("effect", "diffColor") + Vector("color", 0, 0.2, 1)) +
                     Item("constant", 8, Link("parent", 6) + Text("effect", "bump") + Vector("color", 1, 1, 1)));
    EXPECT_EQ(layered->GetMaterialByName(L"Glass")->GetDiffuseColor(), CRGBColor(0, 51, 255));
    read("Front", Item("imageMap", 7, Link("parent", 6) + Text("effect", "bump")));
    EXPECT_THAT(GetWarnings(), HasSubstr("one colour image"));
}

TEST_F(Modo, MaterialsSayHowSmoothTheirFacesAre) {
    const std::string mask = Item("mask", 2, Text("ptag", "Glass")), renderer = Item("polyRender", 3, "");
    const auto material = [](unsigned parent, const std::string& rest) {
        return Item("advancedMaterial", 4, Link("parent", parent) + rest);
    };
    // The number is the expected angle, with -1 where the scene's own applies. A material that
    // states none gets 40 degrees, 0.6981317. A smoothness of 0 outweighs a stated angle of 1.5;
    // there the material also stands before its mask, so the order of items must not matter. A
    // material below the renderer serves faces whose tag no mask names.
    const std::tuple<const char*, std::string, float> cases[] = {
        {"unsaid", mask + material(2, ""), 0.6981317f},
        {"said", mask + material(2, Real(SMOOTH_ANGLE, 1.5) + Real(SMOOTHNESS, 0.5)), 1.5f},
        {"flat", material(2, Real(SMOOTHNESS, 0) + Real(SMOOTH_ANGLE, 1.5)) + mask, 0},
        {"by that of all", renderer + material(3, Real(SMOOTH_ANGLE, 0.5)), 0.5f},
        {"by none", renderer, -1},
    };
    // A scene kept for updates has to report the same angles as one read plainly.
    for (const auto& [name, items, angle] : cases)
        for (const unsigned flags : {0u, unsigned(IMPORT_KEEP_FOR_UPDATE)}) {
            SCOPED_TRACE(name);
            const auto scene = ReadPlain(
                "a.lxo", File(Layer(1) + kTriangle + Chunk("PTAG", "MATR" + U2s({0, 0})) + Item("mesh", 1, "") + items),
                flags);
            const C3DGeomObject& mesh = *scene->GetChildNode()->GetGeomObject();
            const C3DMaterial* const found = scene->GetMaterialByID(mesh.GetFaceList()->GetMaterials()[0]);
            // Flat counts as having no smooth angle here, although GetSmoothAngle still answers 0.
            EXPECT_EQ(HasSmoothAngle(mesh, *scene), angle > 0);
            EXPECT_FLOAT_EQ(GetSmoothAngle(mesh, found), angle < 0 ? scene->GetSmoothAngle() : angle);
        }
}

TEST_F(Modo, OnlyWhatIsSaidToBeFlatIsWrittenSo) {
    // -1 stands for an angle that was not said and 0 for flat. The square's own answer is the
    // measure, so the file has to keep the two cases apart.
    for (const float angle : {-1.0f, 0.0f}) {
        const CRef<C3DScene> scene(C3DScene::Create());
        C3DObject* square = MakeSquare();
        std::ranges::fill(square->GetFaceList()->GetMaterials(), scene->CreateNewMaterial()->GetMaterialID());
        square->SetSmoothAngle(angle);
        AddNode(*scene, L"Square", square);
        ASSERT_TRUE(Save(*scene, folder.File("a.lxo")));
        const CRef<C3DScene> back = Read(folder.File("a.lxo"));
        ASSERT_TRUE(back);
        EXPECT_FLOAT_EQ(GetSmoothAngle(*back->GetChildNode()->GetGeomObject(), *back), square->GetSmoothAngle());
    }
}

// TRIS has four-byte point numbers without a corner count, and TTGS names its material by text,
// not by tag number. VVEC lists two values for each of five points, so point 4 has (8, 9),
// described as 800 and, with 1 - 9 = -8, as -800.
TEST_F(Modo, ALayerMayListTrianglesAndAValueForEachPoint) {
    const auto scene = ReadPlain(
        "a.lxo",
        File(Layer(1) + Chunk("VVEC", "TXUV" + U4(2) + S0("Map") + F4({0, 1, 2, 3, 4, 5, 6, 7, 8, 9})) +
             Chunk("TRIS", U4(0) + U4(1) + U4(4)) + Chunk("TTGS", "MATR" + S0("Glass")) + Item("mesh", 1, "") +
             Item("mask", 2, Text("ptag", "Glass")) + Item("videoStill", 3, Text("filename", "a.png")) +
             Item("txtrLocator", 4, Word(PROJECTION, "uv") + Text("uvMap", "Map")) +
             Item("imageMap", 5,
                  Link("parent", 2) + Link("shadeLoc", 3) + Link("shadeLoc", 4) + Text("effect", "diffColor"))));
    ASSERT_TRUE(scene);
    EXPECT_THAT(DescribeWorld(*scene), ElementsAre("0,0,-200/800,-800 100,0,0/200,-200 0,0,0/0,0"));
}

TEST_F(Modo, RefusesWhatIsDamaged) {
    // The parent 7 does not exist, which alone is no reason to refuse the file.
    const std::string good = File(Layer(1) + kTriangle + Item("mesh", 1, Link("parent", 7)));
    // In turn: no form at all, a last chunk cut short by 3 bytes, half a chunk id behind the end,
    // a polygon that announces 3 corners and brings one, and a channel with the value type 5.
    for (const std::string& bytes :
         {std::string("text"), good.substr(0, good.size() - 3), good + "PN", good + Chunk("POLS", "FACE" + U2s({3, 0})),
          good + Item("mesh", 2, Sub("CHAN", U2s({VISIBLE, 5}) + U4(0)))}) {
        EXPECT_FALSE(ReadPlain("a.lxo", bytes));
        EXPECT_EQ(result, IO_BAD_FORMAT);
    }
    // A chunk that announces 100 bytes and brings none costs a warning here, unlike the shortened
    // item above.
    EXPECT_TRUE(ReadPlain("a.lxo", good + "PRVW" + U4(100)));
    EXPECT_THAT(GetWarnings(), HasSubstr("ends too early"));
}

// Gathers placements that one move, one turn and one scale cannot always express: Sheared turns
// below an uneven scale, which skews it, the instance is mirrored by -2, and Flat is scaled by 0,
// so its matrix has no inverse.
TEST_F(Modo, ReadsBackTheSameWorld) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DSceneNode* group = AddNode(*scene, L"Group", new C3DGroup);
    group->AddKey(0, C3DRotateKey(0.04f, {1, 0, 0})); // with the turn of the axes, nearly a right angle
    Move(group, 1, 2, 3);
    C3DSceneNode* light = AddNode(*scene, L"Light", new C3DLight, group);
    light->AddKey(0, C3DScaleKey({3, 1, 1}));
    C3DSceneNode* sheared = AddNode(*scene, L"Sheared", MakeSquare(), light);
    sheared->AddKey(0, C3DRotateKey(0.7f, {0, 1, 1}));
    // 1100 points are more than the 1023 that the ten low bits of a count in POLS can hold.
    C3DSceneNode* curve = AddNode(*scene, L"Curve", MakeCurve(1100), group);
    Move(curve, 0, 0, 7);
    AddNode(*scene, L"Instance", sheared->GetBaseObject()->Copy(COPY_INSTANCE), curve)
        ->AddKey(0, C3DScaleKey({-2, 1, 1}));
    AddNode(*scene, L"Below", MakeSquare(), sheared)->AddKey(0, C3DVectorKey(kPivotKey, {1, 1, 0}));
    AddNode(*scene, L"Flat", MakeSquare())->AddKey(0, C3DScaleKey({1, 2, 0}));
    // The nesting is checked apart, as a flat list of nodes could give the same world.
    EXPECT_THAT(Outline(*ExpectSameWorldAfterSaving(*scene, "a.lxo")),
                AllOf(HasSubstr("Group(Curve"), HasSubstr("Sheared(Below)")));
}

TEST_F(Modo, WhatIsRenderedIsNotHidden) {
    const auto item = [](unsigned id, const char* name, const std::string& rest) {
        return Item("mesh", id, rest, name) + Layer(id) + kTriangle;
    };
    // Shown says "on" and so escapes the "allOff" of its folder. Lit and Glow are switched off but
    // rendered, so they count as shown and get a mark. Hidden leaves rendering at its default and
    // stays hidden, and Guide is visible though not rendered.
    const std::string off = Word(VISIBLE, "off"), allOff = Word(VISIBLE, "allOff"), on = Word(VISIBLE, "on"),
                      below = Link("parent", 0);
    const auto scene = ReadPlain(
        "a.lxo", File(Item("groupLocator", 0, allOff, "Folder") + item(1, "Shown", below + on) +
                      item(2, "Lit", below + Word(RENDER, "on")) + item(3, "Glow", off + Word(RENDER, "on")) +
                      item(4, "Hidden", below + Word(RENDER, "default")) + item(5, "Guide", Word(RENDER, "off"))));
    ASSERT_TRUE(scene);
    CSceneExportOptions options(EXPORT_HIDDEN_OBJECTS);
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("b.lxo"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    // The scene as first read and the one saved and read again must agree, so the mark has to
    // travel through the file.
    for (const auto& each : {scene, Read(folder.File("b.lxo"))}) {
        std::set<CString> hidden, onlyRendered;
        for (const auto& [node, object] : WalkGeometry(*each)) {
            bool isOnlyRendered;
            node->GetCustomData().GetBool(kLxoOnlyRenderedKey, isOnlyRendered);
            if (isOnlyRendered) onlyRendered.insert(node->GetName());
            if (node->IsFlagSet(NODE_HIDDEN)) hidden.insert(node->GetName());
        }
        EXPECT_THAT(hidden, ElementsAre(L"Hidden"));
        EXPECT_THAT(onlyRendered, ElementsAre(L"Glow", L"Lit"));
    }
}

// The child of the hidden node is not hidden itself, so the parent's state must not be written in
// a way that spreads to what lies below.
TEST_F(Modo, HiddenNodesStayHidden) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DSceneNode* hidden = AddNode(*scene, L"Hidden", MakeSquare());
    hidden->SetFlag(NODE_HIDDEN, true);
    AddNode(*scene, L"Shown", MakeSquare(), hidden);
    AddNode(*scene, L"Line", MakeCurve(2))->SetFlag(NODE_HIDDEN, true);
    CSceneExportOptions options(EXPORT_HIDDEN_OBJECTS);
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("a.lxo"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));

    const auto again = Read(folder.File("a.lxo"));
    ASSERT_TRUE(again);
    EXPECT_TRUE(FindNode(*again, L"Hidden")->IsFlagSet(NODE_HIDDEN));
    EXPECT_FALSE(FindNode(*again, L"Shown")->IsFlagSet(NODE_HIDDEN));
    const C3DSceneNode* const curve = WalkNodes(*again, OBJECT_CURVE).begin()->node;
    EXPECT_TRUE(curve && curve->IsFlagSet(NODE_HIDDEN));
}

TEST_F(Modo, TexturesSurviveReadingBack) {
    // The function returns the scene it has read again, so nested calls make two saves in a row
    // and show losses that build up only in the second.
    ExpectSameWorldAfterSaving(*ExpectSameWorldAfterSaving(*MakeTexturedScene(), "a.lxo"), "b.lxo");
    EXPECT_THAT(folder.Read("b.lxo"), HasSubstr(Text("uvMap", "Wood_uv1")));
    for (const MapProjection projection : {PROJECTION_PLANAR, PROJECTION_CYLINDRICAL, PROJECTION_SPHERICAL})
        ExpectSameWorldAfterSaving(*ExpectSameWorldAfterSaving(*MakeProjectedScene(projection), "a.lwo"), "a.lxo");

    const auto sheared = MakeProjectedScene(PROJECTION_PLANAR);
    C4x4TMatrix<float> shear;
    // A skew cannot be told by one move, one turn and one scale, so the projection has to allow
    // for it in another way.
    shear.m[0][1] = 0.5f;
    FindNode(*sheared, L"Square")->AddKey(0, C3DMatrixKey(shear));
    ExpectSameWorldAfterSaving(*sheared, "a.lxo");

    // Two meshes whose maps have other names share a texture, which can name only one.
    const auto scene = MakeTexturedScene();
    // This custom value holds the name of the map.
    FindNode(*scene, L"Second")
        ->GetGeomObject()
        ->GetChannelByID(1, CHANNEL_UVW)
        ->GetCustomData()
        .SetString("ORNM"_4cc, L"Own");
    ExpectSameWorldAfterSaving(*scene, "a.lxo");
}

TEST_F(Modo, NormalsAndColorsSurviveReadingBack) {
    // VMAD gives values to corners, so each one follows the numbers of a point and a face.
    const auto map = [](const char* type, unsigned dimension, const char* name, const std::string& value) {
        return Chunk("VMAD",
                     type + U2(dimension) + S0(name) + U2s({0, 0}) + value + U2s({1, 0}) + value + U2s({2, 0}) + value);
    };
    // The normal has the length 1 (0.36 + 0.64), and 0.2 and 0.4 are 51 and 102 of 255, so neither
    // normalising nor colours kept in bytes would change the numbers.
    const std::string normals = map("NORM", 3, "Surface Normal", F4({0, 0.6, 0.8})),
                      colors = map("RGBA", 4, "Color", F4({1, 0.2, 0, 0.4}));
    const std::string triangle = Chunk("POLS", "FACE" + U2s({3, 0, 1, 2}));
    // The colours come before the normals here, but the saved file is expected to have the normals
    // first.
    const auto scene = Read(folder.Write("a.lxo", File(Layer(1) + triangle + colors + normals + Item("mesh", 1, ""))));
    ASSERT_TRUE(scene && Save(*scene, folder.File("b.lxo")));
    EXPECT_THAT(folder.Read("b.lxo"), HasSubstr(triangle + normals + colors));
}

TEST_F(Modo, SubdivisionPolygonsStaySo) {
    // A PTAG chunk counts the faces of the POLS chunk before it, so further polygons go behind it
    // and stay without a tag.
    const auto read = [&](const std::string& more) {
        return ReadPlain("a.lxo", File(Layer(1) + UvMap("Map", 0.5) + Chunk("POLS", "PSUB" + U2s({4, 0, 1, 2, 3})) +
                                       Chunk("PTAG", "MATR" + U2s({0, 0})) + more + Item("mesh", 1, "", "Mesh")));
    };
    // Works without EXPORT_UPDATE, so the file is made from the scene alone.
    const auto save = [&](C3DScene& scene, const char* name) {
        CSceneExportOptions options;
        EXPECT_TRUE(C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, &scene, &options));
        updateWarnings = ToUtf8(options.GetLogText(IoLogInfo::warning));
        return folder.Read(name);
    };
    const auto subdivided = read(""), mixed = read(kTriangle);
    ASSERT_TRUE(subdivided && mixed);
    EXPECT_THAT(save(*mixed, "b.lxo"), AllOf(HasSubstr(kTriangle), HasSubstr("PSUB" + U2s({4, 0, 1, 2, 3}))));
    EXPECT_EQ(DescribeWorld(*Read(folder.File("b.lxo"))), DescribeWorld(*mixed));
    // A mesh subdivided only in part goes to LWO as plain faces with a warning, while one that is
    // subdivided throughout becomes PTCH.
    EXPECT_THAT(save(*mixed, "b.lwo"), Not(HasSubstr("PTCH")));
    EXPECT_THAT(updateWarnings, HasSubstr("Mesh: its subdivision"));
    EXPECT_THAT(save(*subdivided, "c.lwo"), HasSubstr("PTCH"));
    EXPECT_THAT(save(*Read(folder.File("c.lwo")), "c.lxo"), HasSubstr("SUBD"));
}

TEST_F(Modo, AnUpdateChangesOnlyTheFaces) {
    // In the rewritten layer the 9 stays, but the points 3 and 4 are expected as 4 and 5, since
    // the points are numbered anew. In layer 2 the same chunk must stay as it is.
    const std::string curve = Chunk("POLS", "HCRV" + U2(2) + U4(9) + U2s({3, 4})) + Chunk("PTAG", "MATR" + U2s({0, 0}));
    // All of this has to come out byte for byte. The chunk "odd!" has one byte and no padding, so
    // the item behind it starts at an odd offset, and the camera has a sub-chunk with a strange
    // id.
    const std::string others = Layer(2) + curve + Layer(3) + kTriangle + "odd!" + U4(1) + "x" +
                               Item("mesh", 0, "", "Mesh") + Item("mesh", 2, "") +
                               Item("mesh", 3, Word(VISIBLE, "off")) + Item("camera", 4, Sub("????", "abc"));
    const auto scene =
        ReadPlain("a.lxo",
                  File(Layer(0) + Chunk("VMAP", "WGHT" + U2(1) + S0("W") + U2(0) + F4({1})) +
                       Chunk("POLS", "SUBD" + U2s({4, 0, 1, 2, 3})) + Chunk("PTAG", "MATR" + U2s({0, 1})) +
                       Chunk("PTAG", "PART" + U2s({0, 0})) + curve + others),
                  IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(scene);
    // The curve's node has the same name, so the kind is needed to get the faces.
    C3DGeomObject& mesh = *FindNode(*scene, L"Mesh", OBJECT_POLYGON)->GetGeomObject();
    mesh.Triangulate(CDependentChannels::kAllTypes);
    C3DMaterial* added = scene->CreateNewMaterial();
    added->SetName(L"New");
    // After Triangulate, face 1 is the second half of the former quad. The array is written
    // directly, so Invalidate follows to announce the change.
    mesh.GetFaceList()->GetMaterials()[1] = added->GetMaterialID();
    mesh.Invalidate(UPDATE_FACES);
    // Taken before Stranger is added, since an update does not take in a new node but only reports
    // it.
    const auto world = DescribeWorld(*scene);
    AddNode(*scene, L"Stranger", MakeSquare());

    ASSERT_TRUE(Update(*scene, "a.lxo"));
    EXPECT_THAT(updateWarnings,
                AllOf(Not(HasSubstr("SUBD")), HasSubstr("PART"), HasSubstr("WGHT"), HasSubstr("Stranger")));
    const std::string file = folder.Read("a.lxo");
    // The size in the header leaves out the 8 bytes of the form's id and of the size itself.
    EXPECT_EQ(file.substr(4, 4), U4(unsigned(file.size() - 8)));
    EXPECT_TRUE(file.ends_with(others));
    // New goes behind the old tags as number 2, so Glass and Bare keep 0 and 1 and the untouched
    // layers stay right. The pairs say that face 0 has Bare and face 1 has New.
    EXPECT_THAT(SplitChunks(file),
                AllOf(Contains(Chunk("TAGS", S0("Glass") + S0("Bare") + S0("New"))),
                      Contains(Chunk("PTAG", "MATR" + U2s({0, 1, 1, 2}))),
                      Contains(Chunk("POLS", "HCRV" + U2(2) + U4(9) + U2s({4, 5}))), Not(Contains(HasSubstr("WGHT")))));
    EXPECT_EQ(DescribeWorld(*Read(folder.File("a.lxo"))), world);

    mesh.GetFaceList()->GetMaterials()[1] = 0; // a copy with a new material would be no update
    mesh.Invalidate(UPDATE_FACES);
    scene->GetMaterialTable().RemoveMaterial(added->GetMaterialID());
    ASSERT_TRUE(Update(*scene, "a.lxo"));
    const std::string plain = folder.Read("a.lxo");
    ASSERT_TRUE(Update(*scene, "b.lxo"));
    EXPECT_EQ(folder.Read("b.lxo"), plain);
    std::filesystem::remove(folder.Path() / "a.lxo"); // each update starts from what was read
    ASSERT_TRUE(Update(*scene, "b.lxo"));
    EXPECT_EQ(folder.Read("b.lxo"), plain);
}

TEST_F(Modo, AnUpdateKeepsWhatNobodyReduced) {
    const std::string weights = Chunk("VMAP", "WGHT" + U2(1) + S0("W") + U2(0) + F4({1}));
    const std::string other = Layer(2) + weights + kTriangle;
    // The quad and the triangle of layer 1 make 3 triangles, shown by Mesh and by Instance; the
    // hidden mesh 2 adds one.
    const std::string file = File(Layer(1) + weights + Chunk("POLS", "FACE" + U2s({4, 0, 1, 2, 3, 3, 0, 1, 4})) +
                                  other + Item("mesh", 1, Link("meshInst", 3), "Mesh") +
                                  Item("mesh", 2, Word(VISIBLE, "off")) + Item("meshInst", 3, "", "Instance"));
    const auto scene = ReadPlain("a.lxo", file, IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(scene);
    // Splits the faces first, so the number is one of triangles, of which Mesh and Instance have 3
    // each.
    const auto reduce = [&](const wchar_t* name, int faces) {
        C3DGeomObject& mesh = *FindNode(*scene, name)->GetGeomObject();
        mesh.Triangulate(CDependentChannels::kAllTypes);
        mesh.GetFaceList()->SetSize(faces, 3);
        mesh.Invalidate(UPDATE_FACES);
    };
    ASSERT_TRUE(Update(*scene, "a.lxo"));
    EXPECT_EQ(folder.Read("a.lxo"), file);
    reduce(L"Mesh", 1);
    ASSERT_TRUE(Update(*scene, "a.lxo")); // its instance still shows it whole
    EXPECT_EQ(folder.Read("a.lxo"), file);
    EXPECT_EQ(writtenFaces, 3 + 3 + 1) << "in triangles";
    EXPECT_THAT(updateWarnings, HasSubstr("share the mesh of Instance"));

    // Now both users of the mesh are reduced, to 1 and to 2 triangles. The larger rest is written
    // for both, so 2 + 2 + 1 faces are read back.
    reduce(L"Instance", 2);
    ASSERT_TRUE(Update(*scene, "a.lxo"));
    EXPECT_THAT(folder.Read("a.lxo"), HasSubstr(other));
    EXPECT_EQ(Read(folder.File("a.lxo"))->GetFaceNbr(), 2 + 2 + 1);
    EXPECT_EQ(writtenFaces, 2 + 2 + 1);

    // An update has to refuse a target with foreign content and leave it untouched.
    folder.Write("a.lxo", "somebody else's");
    EXPECT_FALSE(Update(*scene, "a.lxo"));
    EXPECT_EQ(folder.Read("a.lxo"), "somebody else's");
}

TEST_F(Modo, ACopyDiffersInItsMakerAndItsPictures) {
    for (const char* name : {"pictures/wood.png", "scenes/leaf.png"}) folder.Write(name, "\x89PNG");
    // The light has a filename too, which has to stay, as only that of a videoStill is adapted. No
    // file missing.png exists, so its name stays as well.
    const auto makeFile = [](const char* maker, const char* wood, const char* leaf) {
        const auto still = [](unsigned id, const char* name) {
            return Item("videoStill", id, Text("filename", name) + Text("format", "PNG"));
        };
        return File(Chunk("VRSN", U4(10) + U4(1) + S0(maker)) + Layer(1) + kTriangle + Item("mesh", 1, "", "Mesh") +
                    Item("sunLight", 2, Text("filename", "leaf.png"), "Sun") + still(3, wood) + still(4, leaf) +
                    still(5, "missing.png"));
    };
    // The original lies one folder deeper than the copy. So ../pictures/wood.png turns into
    // pictures/wood.png, and asset:leaf.png, found beside the original, into scenes/leaf.png.
    folder.Write("scenes/a.lxo", makeFile("nexus", "../pictures/wood.png", "asset:leaf.png"));
    CSceneImportOptions options(IMPORT_KEEP_FOR_UPDATE);
    C3DIo io(CFileNameSpec(folder.File("scenes/a.lxo"), 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    const CRef<C3DScene> scene(io.Read(false, &options));
    ASSERT_TRUE(scene);
    // The addition may appear only once, also after the second save.
    const std::string maker = "nexus, changed by " WRITER_NAME;
    for (const char* copy : {"a.lxo", "a.lxo"}) { // the second time it is the scene's own
        ASSERT_TRUE(Update(*scene, copy));
        EXPECT_EQ(folder.Read(copy), makeFile(maker.c_str(), "pictures/wood.png", "scenes/leaf.png"));
        EXPECT_EQ(updateWarnings, "");
    }
}

TEST_F(Modo, ACopyLosesItsLightsOnlyWithAWarning) {
    const auto scene =
        ReadPlain("a.lxo", File(Layer(1) + kTriangle + Item("mesh", 1, "", "Mesh") + Item("sunLight", 2, "", "Sun")),
                  IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(scene);
    // A material that no face uses must not cause a warning in an update.
    scene->CreateNewMaterial()->SetName(L"Unused");
    for (const char* copy : {"b.lxo", "c.lxo"}) {
        ASSERT_TRUE(Update(*scene, copy));
        EXPECT_THAT(folder.Read(copy), HasSubstr("sunLight"));
        EXPECT_EQ(updateWarnings, "");
    }
    CSceneExportOptions anew;
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("c.lxo"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &anew));
    EXPECT_THAT(ToUtf8(anew.GetLogText(IoLogInfo::warning)), HasSubstr("such as lights"));
}

TEST_F(Modo, AnUpdateOfMovedMeshesSavesAllAnew) {
    const std::string file = File(Layer(1) + kTriangle + Item("mesh", 1, "", "Mesh") +
                                  Item("translation", 2, Link("xfrmCore", 1) + Vector("pos", 1, 2, 3)));
    const auto scene = ReadPlain("a.lxo", file, IMPORT_KEEP_FOR_UPDATE);
    ASSERT_TRUE(scene);
    ASSERT_TRUE(Update(*scene, "a.lxo"));
    EXPECT_EQ(folder.Read("a.lxo"), file);
    const auto world = DescribeWorld(*scene);
    // From here on the nodes no longer match the translation item in the file. Replacing just the
    // faces would apply the move twice, so the update has to give up the old bytes.
    scene->ConvertToGlobalCoordinates();
    ASSERT_TRUE(Update(*scene, "a.lxo"));
    EXPECT_THAT(updateWarnings, HasSubstr("written anew"));
    EXPECT_EQ(DescribeWorld(*Read(folder.File("a.lxo"))), world);
}

TEST_F(Modo, OnlyACopyShowsChangesThatNoUpdateCanSay) {
    const std::string file =
        File(Layer(1) + kTriangle + Chunk("PTAG", "MATR" + U2s({0, 0})) + Item("mesh", 1, "", "Mesh") +
             Item("mask", 2, Text("ptag", "Glass")) +
             Item("advancedMaterial", 3, Link("parent", 2) + Real(BUMP, -666))); // as newer files have it
    // Each change lies outside the faces. Updating the scene's own file has to leave its bytes
    // alone and warn, while a copy has to show the change.
    const std::function<void(C3DScene&)> changes[] = {
        [](C3DScene& scene) { scene.GetMaterialByName(L"Glass")->SetBumpFactor(0, 0.5f); },
        [](C3DScene& scene) { scene.GetMaterialByName(L"Glass")->SetSmoothAngle(0, 0.25f); },
        [](C3DScene& scene) { scene.GetChildNode()->SetName(L"Other"); },
        [](C3DScene& scene) { scene.GetChildNode()->SetFlag(NODE_HIDDEN, true); },
    };
    const auto describe = [](C3DScene& scene) {
        const C3DMaterial& glass = *scene.GetMaterialByName(L"Glass");
        return std::tuple(glass.GetBumpFactor(), glass.GetSmoothAngle(), scene.GetChildNode()->GetName(),
                          scene.GetChildNode()->IsFlagSet(NODE_HIDDEN));
    };
    for (const auto& change : changes) {
        // The distance between the pointers is the number of the change, as the functions have no
        // names to show.
        SCOPED_TRACE(&change - changes);
        const auto scene = ReadPlain("a.lxo", file, IMPORT_KEEP_FOR_UPDATE);
        ASSERT_TRUE(scene);
        // The -666 must not reach the scene as a strength.
        EXPECT_EQ(scene->GetMaterialByName(L"Glass")->GetBumpFactor(), 1);
        change(*scene);
        ASSERT_TRUE(Update(*scene, "a.lxo"));
        EXPECT_EQ(folder.Read("a.lxo"), file);
        EXPECT_THAT(updateWarnings, HasSubstr("such as"));
        for (const char* copy : {"b.lxo", "b.lxo"}) { // the second time it is the scene's own
            ASSERT_TRUE(Update(*scene, copy));
            EXPECT_EQ(describe(*Read(folder.File(copy))), describe(*scene));
        }
    }
}

TEST_F(Modo, FoldersComeFromTheFirstDirectoryBrowser) {
    // The comma first writes a file, which brings the folder into being, and then yields the
    // folder's path.
    const auto make = [&](const std::string& name) { return folder.Write(name + "/x", ""), ToUtf8(folder.File(name)); };
    // The folder early stands before the DirBrowser element and late behind its end, so neither
    // counts, and /nowhere lies inside but does not exist. The part of a key up to the @ is
    // dropped.
    folder.Write("modo.cfg", "<a type=\"StateCurrentPath\">" + make("early") + "</a>\n<atom type=\"DirBrowser\">\n" +
                                 "<atom type=\"StateCurrentPath\">" + make("maps") + "</atom>\n<b ClientPath key=\"p@" +
                                 make("tex") +
                                 "\"/>\n<b StatePathExpand key=\"p@/nowhere\"/>\n</atom>\n<b StatePathExpand key=\"p@" +
                                 make("late") + "\"/>\n");
    EXPECT_THAT(FindModoFolders(folder.File("")), ElementsAre(folder.File("maps"), folder.File("tex")));
}
