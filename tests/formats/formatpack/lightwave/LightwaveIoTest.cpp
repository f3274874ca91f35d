/*
 * Builds LightWave object files byte by byte, reads them and compares the scenes, then saves
 * scenes and compares the chunks or what is read back. ReadPlain leaves its outcome in result and
 * in GetWarnings, so these are checked right after the read they belong to. DescribeWorld and
 * InWords print numbers times 100, so 0.25 appears as 25. Where a scene would hide the value in
 * question, LoadLwoObject and ComputeLwoNormals are called directly.
 */
#include "3dzor/scene/objects/Patch.h"
#include "formats/formatpack/lightwave/LwoObject.h"
#include "platform/core/Numbers.h"
#include "tests/formats/formatpack/iff/IffTest.h"
#include "zortools/foundation/threads/ThreadMarks.h"

using namespace iff;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using LightwaveObject = iff::Test;

const std::string kTriangle = Chunk("POLS", "FACE" + U2s({3, 0, 1, 2}));

// The parent 0xFFFF means none. The fields must stay in this order, because LAYR has no tags
// inside that could tell them apart.
std::string Layer(unsigned number, const std::string& name, unsigned parent = 0xFFFF, unsigned flags = 0,
                  double pivot = 0) {
    return Chunk("LAYR", U2s({number, flags}) + F4({pivot, 0, 0}) + S0(name) + U2(parent));
}

// The ordinal is a string that ranks the block among the others, whatever its place in the file.
// The clip is the number that a CLIP chunk begins with, not its position.
std::string ImageBlock(const std::string& ordinal, unsigned clip, const std::string& rest) {
    return Sub("BLOK", Sub("IMAP", S0(ordinal) + Sub("CHAN", "COLR")) + Sub("IMAG", U2(clip)) + rest);
}

}

TEST_F(LightwaveObject, RunsOfPolygonsBecomeObjects) {
    // In 0x0403 the low ten bits are the number of corners, 3, and the rest are flags. The pair
    // 0xFF00, 2 is a single four-byte index for point 2. Point 99 doesn't exist, so its corner is
    // dropped and a triangle remains, while the polygon of two corners makes no face. The unknown
    // chunk has one byte and a pad byte, which must be skipped together.
    const auto scene = ReadPlain(
        "a.lwo",
        Form("LWO2", Layer(3, "") + kPoints + "odd!" + U4(1) + "x_" +
                         Chunk("POLS", "FACE" + U2s({0x0403, 4, 1, 3, 2, 0, 1, 4, 0, 1, 0xFF00, 2, 99})) +
                         Chunk("POLS", "CURV" + U2s({2, 0, 4})) + kPoints + Chunk("POLS", "PACH" + U2s({3, 0, 1, 4}))) +
            "behind the form");
    ASSERT_TRUE(scene);
    // The three lists differ in kind or in their points, so each becomes an object of its own
    // below the layer's node. The layer has no name and is called after its number.
    EXPECT_EQ(Outline(*scene), "Layer 3(Layer 3 Layer 3 Layer 3)");
    // Points are numbered by first use and corners are reversed. Polygon 4, 1, 3 takes the new
    // numbers 0, 1, 2 and becomes 2, 1, 0; polygon 0, 1, 2 then takes 3, 1, 4 and becomes 4, 1, 3.
    EXPECT_EQ(GetFaces(*FindNode(*scene, L"Layer 3")->GetGeomObject()), (TinyFaces{{2, 1, 0}, {4, 1, 3}}));
    EXPECT_EQ(scene->GetNodeNbr(nullptr, OBJECT_PATCH), 1);
    EXPECT_THAT(DescribeWorld(*scene), ElementsAre("0,0,0 0,0,200 100,0,0", "0,0,0 100,100,0 100,0,0",
                                                   "0,0,0 to 0,0,200", "0,0,200 0,100,0 100,0,0"));
    EXPECT_THAT(GetWarnings(), AllOf(HasSubstr("1 corners name points"), HasSubstr("1 polygons that are mere")));
}

TEST_F(LightwaveObject, ParentsComeFirstWhateverTheirNumbers) {
    std::string layers;
    // Layer 1 hangs below 2 and 2 below 7, though both come before their parents in the file.
    // Layers 4 and 5 name each other, so the circle must be broken at one of them, here 5. Layer 6
    // names a parent that doesn't exist and goes to the top; it is also the one with the hidden
    // flag.
    for (const auto& [number, parent] : {std::pair(1u, 2u), {2, 7}, {7, 0xFFFF}, {4, 5}, {5, 4}, {6, 99}})
        layers += Layer(number, "L" + std::to_string(number), parent, number == 6) + kPoints + kTriangle;
    const auto scene = ReadPlain("a.lwo", Form("LWO2", layers));
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "L7(L7 L2(L2 L1(L1))) L5(L5 L4(L4)) L6(L6)");
    EXPECT_TRUE(FindNode(*scene, L"L6")->IsFlagSet(NODE_HIDDEN));
    EXPECT_FALSE(FindNode(*scene, L"L1")->IsFlagSet(NODE_HIDDEN));
}

TEST_F(LightwaveObject, SurfacesChooseTheirImagesAndVertexMaps) {
    std::string uvs, colors;
    for (unsigned point = 0; point < 4; point++) {
        uvs += U2(point) + F4({point * 0.25, 0.75});
        colors += U2(point) + F4({1.5, 0.5, -1});
    }
    // VMAD replaces the value of point 2 in polygon 0 alone: 9, 8 comes out as 900,-700, since v
    // is turned into 1 - v. PTAG gives polygon 1 the second tag, whose byte E9 must be read as é.
    // Polygon 0 has no entry there and still gets Wood, the first tag.
    const auto scene = ReadPlain(
        "a.lwo",
        Form("LWO2", Chunk("TAGS", S0("Wood") + S0("Caf\xE9")) + kPoints +
                         Chunk("VMAP", "TXUV" + U2(2) + S0("UVMap") + uvs) +
                         Chunk("VMAP", "TXUV" + U2(2) + S0("Spare") + uvs) +
                         Chunk("VMAP", "RGB " + U2(3) + S0("Paint") + colors) +
                         Chunk("VMAP", "NORM" + U2(3) + S0("Smooth") + colors) +
                         Chunk("POLS", "FACE" + U2s({3, 0, 1, 2, 3, 0, 2, 3, 3, 0, 1, 4})) +
                         Chunk("PTAG", "SURF" + U2s({1, 1})) +
                         Chunk("VMAD", "TXUV" + U2(2) + S0("UVMap") + U2s({2, 0}) + F4({9, 8})) +
                         Chunk("CLIP", U4(1) + Sub("STIL", S0("C:maps/late.tga"))) +
                         Chunk("CLIP", U4(2) + Sub("STIL", S0("Images\\wood.tga"))) +
                         Chunk("SURF", S0("Wood") + S0("") + Sub("COLR", F4({0.5, 0.25, 1}) + U2(0)) +
                                           Sub("TRAN", F4({0.25}) + U2(0)) +
                                           Sub("VCOL", F4({0.5}) + U2(0) + "RGB " + S0("Paint")) +
                                           ImageBlock("\x80", 1, "") + ImageBlock("\x10", 0, "") +
                                           ImageBlock("\x40", 2, Sub("PROJ", U2(5)) + Sub("VMAP", S0("UVMap"))))));
    ASSERT_TRUE(scene);
    const C3DMaterial& wood = *scene->GetMaterialByName(L"Wood");
    // Fractions are cut, not rounded: 0.25 * 255 = 63.75 gives 63.
    EXPECT_EQ(wood.GetDiffuseColor(), CRGBColor(127, 63, 255));
    EXPECT_EQ(wood.GetTransparencyFactor(), 0.25f);
    // Clip 2 wins although the block with clip 1 stands first in the file, because the ordinal
    // 0x40 sorts before 0x80. The block at 0x10 would come even earlier, but it names clip 0,
    // which no CLIP chunk defines.
    EXPECT_EQ(ToUtf8(wood.GetDiffuseMaps()->GetFileName()), "./Images/wood.tga");
    EXPECT_TRUE(wood.GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA));
    EXPECT_TRUE(scene->GetMaterialByName(L"Café"));
    // The last face has a corner without a value.
    EXPECT_THAT(DescribeWorld(*scene), ElementsAre("0,0,0 0,0,200 100,0,0", "0,0,0 0,100,0 100,100,0",
                                                   "0,0,0/0,25 100,100,0/900,-700 100,0,0/25,25"));
    float intensity = 0;
    CVCFaceList* faces = nullptr;
    CVCPointList* values = nullptr;
    const CDependentChannels& channels = *FindNode(*scene, L"Layer 0")->GetGeomObject()->GetChannels();
    ASSERT_TRUE(channels.GetVCChannelByID(wood.GetVertexColor(0, intensity), faces, values));
    EXPECT_EQ(intensity, 0.5f);
    // Values outside 0 to 1 are clamped, so 1.5 gives 255 and -1 gives 0. The map has three
    // numbers per point, hence the full alpha.
    EXPECT_EQ(values->GetFirst()->color, CRGBColor(255, 127, 0, 255));
    EXPECT_THAT(GetWarnings(), AllOf(HasSubstr("UV map Spare"), HasSubstr("normal map Smooth"),
                                     HasSubstr("one colour image"), Not(HasSubstr("UVMap"))));
}

// Files count polygons from the latest list; some from the layer's first, which shows where the points don't fit.
TEST_F(LightwaveObject, FindsThePolygonsOfCornerMaps) {
    std::string uvs;
    for (unsigned point = 0; point < 4; point++) uvs += U2(point) + F4({0, 0});
    // Both numbers must reach the second list's polygon 0, 2, 3. Number 0 is the first polygon of
    // the latest list. Number 1 lies behind the end of that list, so it is counted from the
    // layer's first polygon and arrives at the same one.
    for (const unsigned polygon : {0, 1}) {
        const auto scene = ReadPlain(
            "a.lwo",
            Form("LWO2", Chunk("TAGS", S0("Wood")) + kPoints + Chunk("VMAP", "TXUV" + U2(2) + S0("UVMap") + uvs) +
                             Chunk("POLS", "FACE" + U2s({3, 0, 1, 2})) + Chunk("POLS", "FACE" + U2s({3, 0, 2, 3})) +
                             Chunk("VMAD", "TXUV" + U2(2) + S0("UVMap") + U2s({2, polygon}) + F4({9, 8})) +
                             Chunk("CLIP", U4(1) + Sub("STIL", S0("wood.tga"))) +
                             Chunk("SURF", S0("Wood") + S0("") +
                                               ImageBlock("\x40", 1, Sub("PROJ", U2(5)) + Sub("VMAP", S0("UVMap"))))));
        ASSERT_TRUE(scene);
        EXPECT_THAT(DescribeWorld(*scene), ElementsAre("0,0,0/0,100 0,100,0/0,100 100,100,0/900,-700",
                                                       "0,0,0/0,100 100,100,0/0,100 100,0,0/0,100"))
            << polygon;
    }
}

TEST_F(LightwaveObject, ReadsTheOldForm) {
    // Surface numbers start at 1 here and follow the corners of each polygon. 0xFFFE is -2:
    // surface 2, Wall, with the sign telling that a count of detail polygons follows. The 1 behind
    // it is that count and must not be taken for a number of corners; the detail polygon 0, 1, 4
    // has surface 1, Detail.
    const auto scene = ReadPlain(
        "a.lwo",
        Form("LWOB", kPoints + Chunk("SRFS", S0("Detail") + S0("Wall")) +
                         Chunk("POLS", U2s({4, 0, 1, 2, 3, 0xFFFE, 1, 3, 0, 1, 4, 1})) +
                         Chunk("SURF", S0("Wall") + Sub("COLR", U4(0xFF800000)) + Sub("FLAG", U2(0x104)) +
                                           Sub("DIFF", U2(128)) + Sub("GLOS", U2(1024)) +
                                           Sub("CTEX", S0("Spherical Image Map")) + Sub("TIMG", S0("D:sky.iff")) +
                                           Sub("TFLG", U2(3)) + Sub("TTEX", S0("Crumple")) + Sub("TFLG", U2(4)))));
    ASSERT_TRUE(scene);
    const C3DMaterial& wall = *scene->GetMaterialByName(L"Wall");
    const auto materials = FindNode(*scene, L"Layer 0")->GetGeomObject()->GetFaceList()->GetMaterials();
    EXPECT_THAT(std::vector(materials.begin(), materials.end()),
                ElementsAre(wall.GetMaterialID(), scene->GetMaterialID(L"Detail")));
    EXPECT_EQ(wall.GetDiffuseColor(), CRGBColor(255, 128, 0));
    EXPECT_EQ(InWords({wall.GetDiffuseFactor(), wall.GetSpecularFactor(), wall.GetSmoothAngle()}), "50,33,156");
    EXPECT_EQ(ToUtf8(wall.GetDiffuseMaps()->GetFileName()), "D:/sky.iff");
    EXPECT_EQ(wall.GetDiffuseMaps()->GetProjection(), PROJECTION_SPHERICAL);
    // TIMG and TFLG belong to the texture named last before them. The second TFLG follows TTEX and
    // so must leave the axis of the colour map alone.
    EXPECT_EQ(wall.GetDiffuseMaps()->GetAxis(), MAP_AXIS_Y);
    C3DTVector<float> repeats;
    wall.GetDiffuseMaps()->GetTile(0, repeats);
    EXPECT_EQ(InWords({repeats.x, repeats.y}), "100,100");
    EXPECT_FALSE(wall.GetDiffuseMaps()->IsFlagSet(MAP_IGNORE_ALPHA)) << "with an opacity texture";
}

TEST_F(LightwaveObject, RefusesWhatIsDamaged) {
    const std::string good = Form("LWO2", kPoints + kTriangle), tags = Chunk("TAGS", S0("A"));
    // The form's header takes 12 bytes, so 11 are too few. The two cuts leave a form that is
    // shorter than its header says, even where the cut falls between chunks. In the tag case
    // polygon 0 asks for tag 1 while tag 0 is the only one, and the last colour has 4 bytes in
    // place of three floats.
    const std::pair<const char*, std::string> cases[] = {
        {"no header", good.substr(0, 11)},
        {"cut in a chunk", good.substr(0, good.size() - 2)},
        {"cut behind a chunk", good.substr(0, good.size() - kTriangle.size())},
        {"short layer", Form("LWO2", Chunk("LAYR", U4(0)) + kPoints + kTriangle)},
        {"missing tag", Form("LWO2", tags + kPoints + kTriangle + Chunk("PTAG", "SURF" + U2s({0, 1})))},
        {"short colour", Form("LWO2", kPoints + kTriangle + Chunk("SURF", S0("A") + S0("") + Sub("COLR", U4(0))))},
    };
    for (const auto& [name, bytes] : cases) {
        EXPECT_FALSE(ReadPlain("a.lwo", bytes)) << name;
        EXPECT_EQ(result, IO_BAD_FORMAT) << name;
    }
    EXPECT_FALSE(ReadPlain("a.lwo", Form("LWO3", kPoints + kTriangle)));
    EXPECT_THAT(GetWarnings(), HasSubstr("LWO3"));
    // The second polygon announces three corners and the list ends after one. Unlike the cases
    // above this costs a warning but not the scene, since the first polygon is whole.
    EXPECT_TRUE(ReadPlain("a.lwo", Form("LWO2", kPoints + Chunk("POLS", "FACE" + U2s({3, 0, 1, 2, 3, 0})))));
    EXPECT_THAT(GetWarnings(), HasSubstr("damaged"));

    // The mark stays set until it is cleared, so it must be taken back or the reads of later tests
    // would be cancelled too.
    SetCancelThread(true);
    EXPECT_FALSE(ReadPlain("a.lwo", good));
    SetCancelThread(false);
    EXPECT_EQ(result, IO_CANCELLED);
}

TEST(LwoNormals, FollowTheSmoothingAngle) {
    // The two faces share the edge from point 0 to point 1, and their normals are pi / 2, about
    // 1.571, apart. An angle of 1.562 keeps them separate and the first normal stays 0,0,1; 1.6
    // joins them, and the sum of 0,0,1 and 0,1,0 at length 1 is 0,0.71,0.71.
    const auto getFirstNormal = [](double angle) { // of two faces at a right angle
        const auto object = LoadLwoObject(Form("LWO2", Chunk("TAGS", S0("A")) + kPoints +
                                                           Chunk("POLS", "FACE" + U2s({3, 0, 1, 2, 3, 0, 4, 1})) +
                                                           Chunk("SURF", S0("A") + S0("") + Sub("SMAN", F4({angle})))));
        const IffVector normal = ComputeLwoNormals(object.value(), object->layers[0])[0];
        return InWords({normal[0], normal[1], normal[2]});
    };
    EXPECT_EQ(getFirstNormal(1.562), "0,0,100");
    EXPECT_EQ(getFirstNormal(1.6), "0,71,71");
}

TEST_F(LightwaveObject, WritesTheChunksOfAQuadrangle) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* material = AddMaterial(*scene, L"Wood", PROJECTION_UV, 1);
    material->SetDiffuseColor(0, {255, 0, 51});
    material->SetSmoothAngle(0, 1);
    C3DObject* mesh = Paint(MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}}), {material});
    AddUV(*mesh, 1, 0);
    AddNode(*scene, L"Quad", mesh);
    ASSERT_TRUE(Save(*scene, folder.File("a.lwo")));
    const std::string file = folder.Read("a.lwo");
    // The length in the header counts neither the word FORM nor itself, hence the 8.
    EXPECT_EQ(file.substr(0, 12), "FORM" + U4(unsigned(file.size() - 8)) + "LWO2");
    // The matchers stand in the order of the file. On the way out y and z change places, so the
    // point 0,1,0 becomes 0,0,1, and the corners run backwards to keep the front of the face in
    // front. PTAG counts tags from 0, while IMAG names clip 1, the first.
    EXPECT_THAT(
        SplitChunks(file),
        ElementsAre(Chunk("TAGS", S0("Wood")), Chunk("CLIP", U4(1) + Sub("STIL", S0("Images/wood.png"))),
                    Layer(0, "Quad"), Chunk("PNTS", F4({0, 0, 0, 1, 0, 0, 1, 0, 1, 0, 0, 1})),
                    Chunk("POLS", "FACE" + U2s({4, 3, 2, 1, 0})), Chunk("PTAG", "SURF" + U2s({0, 0})),
                    AllOf(HasSubstr("TXUV" + U2(2) + S0("UV Texture 0")), HasSubstr(U2s({2, 0}) + F4({0.5, 0.75}))),
                    AllOf(HasSubstr(Sub("COLR", F4({1, 0, 0.2}) + U2(0))), HasSubstr(Sub("SMAN", F4({1}) + U2(0))),
                          HasSubstr(Sub("IMAG", U2(1)) + Sub("VMAP", S0("UV Texture 0"))))));
}

// From the first and the last edge.
TEST_F(LightwaveObject, EveryReaderFindsTheNormalsOfConcavePolygons) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // The dart has its dent at point 0, and each round starts the polygon at another corner. A
    // normal taken from the edges at the first corner points the wrong way if that corner is the
    // dent, so all four starts must give the same upward normal.
    for (int first = 0; first < 4; first++)
        AddNode(*scene, L"Dart",
                MakeMesh({{0, 0, 0}, {2, -1, 0}, {0, 3, 0}, {-2, -1, 0}},
                         {{first, (first + 1) % 4, (first + 2) % 4, (first + 3) % 4}}));
    ASSERT_TRUE(Save(*scene, folder.File("a.lwo")));
    const std::string file = folder.Read("a.lwo");
    const auto object = LoadLwoObject(file);
    ASSERT_EQ(object.value().layers.size(), 4u);
    for (const LwoLayer& layer : object->layers) {
        const auto [x, y, z] = ComputeLwoNormals(*object, layer)[0];
        EXPECT_EQ(InWords({x, y, z}), "0,100,0");
    }
}

TEST_F(LightwaveObject, MeshesShareTheSurfaceOfTheirMaterial) {
    const CRef<C3DScene> scene(C3DScene::Create());
    const C3DMaterial* wood = AddMaterial(*scene, L"Wood", PROJECTION_UV, 1);
    // The shift gives each square other texture coordinates and another height, so a mix-up
    // between meshes that share the surface would change the world.
    for (const float shift : {0, 1, 2}) {
        C3DObject* square = Paint(MakeSquare(), {wood, wood});
        AddUV(*square, 1, shift);
        Move(AddNode(*scene, L"Square", square), 0, 0, shift);
    }
    ExpectSameWorldAfterSaving(*scene, "a.lwo");
    const auto chunks = SplitChunks(folder.Read("a.lwo"));
    EXPECT_EQ(std::ranges::count_if(chunks, [](const std::string& chunk) { return chunk.starts_with("SURF"); }), 1);
}

TEST_F(LightwaveObject, OtherFormatsGetTheColorThatIsSeen) {
    const auto read = [&](double diffuse, double luminosity) {
        return ReadPlain(
            "a.lwo", Form("LWO2", Chunk("TAGS", S0("A")) + kPoints + kTriangle +
                                      Chunk("SURF", S0("A") + S0("") + Sub("COLR", F4({1, 0.4, 0})) +
                                                        Sub("DIFF", F4({diffuse})) + Sub("LUMI", F4({luminosity})))));
    };
    // Diffuse 0.5 without luminosity halves 255, 102 to 127, 51. With full luminosity the colour
    // stays as it is even when diffuse is 0, where scaling by diffuse alone would give black.
    const struct {
        double diffuse, luminosity;
        CRGBColor seen;
    } cases[] = {{1, 0.5, {255, 102, 0}}, {0.5, 0, {127, 51, 0}}, {0, 1, {255, 102, 0}}};
    for (const auto& [diffuse, luminosity, seen] : cases) {
        const auto scene = read(diffuse, luminosity);
        for (const char* name : {"a.wrl", "a.obj"}) {
            ASSERT_TRUE(scene && Save(*scene, folder.File(name)));
            const auto materials = Read(folder.File(name));
            EXPECT_EQ((*WalkMaterials(*materials).begin())->GetDiffuseColor(), seen) << name << diffuse;
        }
        ASSERT_TRUE(Save(*scene, folder.File("b.lwo")));
        // LightWave files have a place for the diffuse share, so there it must survive as it is
        // and not be multiplied into the colour.
        EXPECT_THAT(folder.Read("b.lwo"), HasSubstr(Sub("DIFF", F4({diffuse}) + U2(0))));
    }
}

TEST_F(LightwaveObject, ReadsBackTheSameWorld) {
    const auto scene = MakeTexturedScene();
    auto* patch = new C3DPatch;
    const CRef<C3DObject> square(Paint(MakeSquare(), {scene->CreateNewMaterial(), scene->CreateNewMaterial()}));
    // The patch shares both lists with the square. Share adds a reference and Detach hands it over
    // to the patch, so the lists survive when either owner goes first.
    patch->SetPointList(CRef<C3DPointList>::Share(square->GetPointList()).Detach());
    patch->SetFaceList(CRef<C3DFaceList>::Share(square->GetFaceList()).Detach());
    C3DSceneNode* group = AddNode(*scene, L"Group", new C3DGroup, FindNode(*scene, L"Second"));
    // The negative scale mirrors the patch, which turns its faces around unless the writer makes
    // up for it.
    AddNode(*scene, L"Patch", patch, group)->AddKey(0, C3DScaleKey({-2, 1, 1}));
    // The number 70000 lies beyond 0xFF00, from where point indexes take four bytes in the file
    // instead of two.
    AddNode(*scene, L"Long", MakeCurve(70000));
    AddNode(*scene, L"Short", MakeCurve(2));

    const auto again = ExpectSameWorldAfterSaving(*scene, "a.lwo");
    // The group has no mesh and gets no layer, so the patch moves up to the node above it.
    EXPECT_THAT(Outline(*again), HasSubstr("Second(Patch(Patch) Second)"));
    EXPECT_THAT(folder.Read("a.lwo"), HasSubstr("PTCH"));
    // The second saving starts from what was read, so it also shows that a projection survives the
    // reader's own form of it.
    for (const MapProjection projection : {PROJECTION_PLANAR, PROJECTION_CYLINDRICAL, PROJECTION_SPHERICAL})
        ExpectSameWorldAfterSaving(*ExpectSameWorldAfterSaving(*MakeProjectedScene(projection), "b.lwo"), "c.lwo");
}

TEST_F(LightwaveObject, LayersKeepTheirNumbers) {
    // The numbers have gaps and don't rise, and parents are named by them, so renumbering one
    // layer would break the links to it.
    const std::vector<std::string> layers = {Layer(7, "Top", 0xFFFF, 0, 3), Layer(0, "Smooth", 7), Layer(2, "Last", 0)};
    const auto scene = ReadPlain("a.lwo", Form("LWO2", layers[0] + kPoints + kTriangle + layers[1] + kPoints +
                                                           Chunk("POLS", "PTCH" + U2s({3, 0, 1, 2})) + layers[2] +
                                                           kPoints + kTriangle));
    ASSERT_TRUE(scene);
    AddNode(*scene, L"New", MakeSquare());
    ASSERT_TRUE(Save(*scene, folder.File("b.lwo")));
    const std::vector<std::string> chunks = SplitChunks(folder.Read("b.lwo"));
    for (const std::string& layer : layers) EXPECT_THAT(chunks, Contains(layer));
    // The new node takes the lowest free number: 0 is in use, 1 is not.
    EXPECT_THAT(chunks, Contains(Layer(1, "New")));
}

TEST_F(LightwaveObject, SurfacesKeepAttributesThatScenesHaveNoPlaceFor) {
    // REFL and SIDE must come back byte by byte. RIND refers to envelope 1, which isn't written
    // again, so its value stays and the reference turns to 0.
    const std::string plain = Sub("REFL", F4({0.25}) + U2(0)) + Sub("SIDE", U2(1)), animated = F4({0.5}) + U2(1);
    const auto scene =
        ReadPlain("a.lwo", Form("LWO2", Chunk("TAGS", S0("Lamp")) + kPoints + kTriangle +
                                            Chunk("SURF", S0("Lamp") + S0("") + plain + Sub("RIND", animated))));
    ASSERT_TRUE(Save(*scene, folder.File("b.lwo")));
    const std::string file = folder.Read("b.lwo");
    EXPECT_THAT(file, AllOf(HasSubstr(plain), HasSubstr(Sub("RIND", F4({0.5}) + U2(0))))); // without its envelope
    // The first and last place are equal only if SIDE was written once, not both kept and made
    // anew.
    EXPECT_EQ(file.find("SIDE"), file.rfind("SIDE"));
}

TEST_F(LightwaveObject, OnlyLuminosityGlows) {
    const auto save = [&](C3DScene& scene, const char* name) {
        EXPECT_TRUE(Save(scene, folder.File(name)));
        return Read(folder.File(name));
    };
    const auto lumi = [](double value) { return HasSubstr(Sub("LUMI", F4({value}) + U2(0))); };
    // The scene passes through both formats, since ambient light could turn into luminosity at
    // either step.
    const auto plain = save(*save(*MakeTexturedScene(), "a.lwo"), "a.lxo"); // its ambient light is full
    save(*plain, "b.lwo");
    EXPECT_THAT(folder.Read("a.lwo"), lumi(0));
    EXPECT_THAT(folder.Read("b.lwo"), lumi(0));

    const auto glowing =
        ReadPlain("a.lwo", Form("LWO2", Chunk("TAGS", S0("Lamp")) + kPoints + kTriangle +
                                            Chunk("SURF", S0("Lamp") + S0("") + Sub("LUMI", F4({0.5}) + U2(0)))));
    save(*save(*glowing, "a.lxo"), "b.lwo");
    EXPECT_THAT(folder.Read("b.lwo"), lumi(0.5));
}

TEST_F(LightwaveObject, AProjectedTextureFollowsItsNodeIntoTheWorld) {
    const auto scene = MakeProjectedScene(PROJECTION_PLANAR);
    ASSERT_TRUE(Save(*scene, folder.File("a.lwo")));
    EXPECT_THAT(folder.Read("a.lwo"), HasSubstr("TMAP")); // what doesn't move stays projected

    C3DSceneNode* square = FindNode(*scene, L"Square");
    scene->GetMaterialByName(L"Map")->GetDiffuseMaps()->SetScale(0, {2, 2, 2});
    square->AddKey(0, C3DRotateKey(0.7f, {0, 1, 1}));
    square->AddKey(0, C3DTranslateKey({1, -2, 3}));
    // The turn, the shift and the scale of the map must all be worked into the written projection,
    // because the points are saved where the node puts them.
    ExpectSameWorldAfterSaving(*scene, "b.lwo");
    EXPECT_THAT(folder.Read("b.lwo"), HasSubstr("TMAP"));
    EXPECT_THAT(DescribeWorld(*ExpectSameWorldAfterSaving(*ExpectSameWorldAfterSaving(*scene, "a.lxo"), "b.lwo")),
                DescribeWorld(*scene));
    EXPECT_THAT(folder.Read("b.lwo"), HasSubstr("TMAP"));

    // Two nodes now share one material but stand in different places, so a single projection in
    // world space can't fit both. TMAP is no longer asked for, just the same look, and the last
    // check shows that saving left the scene's own map as it was.
    Move(AddNode(*scene, L"Instance", square->GetBaseObject()->Copy(COPY_INSTANCE)), 1, 2, 3);
    ExpectSameWorldAfterSaving(*scene, "b.lwo");
    ExpectSameWorldAfterSaving(*scene, "b.wrl");
    EXPECT_EQ(scene->GetMaterialByName(L"Map")->GetDiffuseMaps()->GetProjection(), PROJECTION_PLANAR);
}

TEST_F(LightwaveObject, AProjectedTextureStaysInPlaceWhenItsSceneIsRebuilt) {
    const auto scene = MakeProjectedScene(PROJECTION_PLANAR);
    Move(FindNode(*scene, L"Square"), 1, 2, 3);
    ASSERT_TRUE(Save(*scene, folder.File("a.lxo")));
    // These flags change or join the nodes while reading, so a projection that is tied to its node
    // has to move along with the points.
    for (const unsigned flag : {IMPORT_GLOBAL_COORDINATES, IMPORT_CONCATENATE, IMPORT_CONCATENATE_BY_MATERIAL})
        EXPECT_EQ(DescribeWorld(*ReadPlain("b.lxo", folder.Read("a.lxo"), flag)), DescribeWorld(*scene)) << flag;

    CSceneExportOptions options(EXPORT_CONCATENATE);
    // Joining on export is the same problem on the way out; C3DIo is called directly because the
    // options have to be passed.
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("c.lxo"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    EXPECT_EQ(DescribeWorld(*Read(folder.File("c.lxo"))), DescribeWorld(*scene));
}

TEST_F(LightwaveObject, WritersTellOfTheTexturesThatTheyLeaveOut) {
    const auto scene = MakeTexturedScene();
    // The order matters: the bump map stays in the scene once it is added, so the round without it
    // has to come first.
    for (const bool hasBumps : {false, true}) {
        if (hasBumps) scene->GetMaterialByName(L"Wood")->AddMaterialMap(L"bumps.png", 1, MAP_BUMP, PROJECTION_UV);
        for (const char* name : {"a.lwo", "a.lxo", "a.wrl"}) {
            // Each file gets fresh options, otherwise a warning from the file before would still
            // be in the log.
            CSceneExportOptions options;
            ASSERT_TRUE(
                C3DIo(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
            EXPECT_EQ(options.GetLogText(IoLogInfo::warning).Find(L"colour") >= 0, hasBumps) << name;
        }
    }
}

TEST_F(LightwaveObject, CutsFacesOfTooManyCorners) {
    std::vector<C3DTPoint<float>> points;
    TinyFaces faces(1);
    for (int i = 0; i < 1024; i++) {
        // The last angle is 1023 / 163, about 6.276 and just below a full turn of 6.283, so the
        // outline never overlaps itself.
        points.push_back({std::cos(i / 163.0), std::sin(i / 163.0), 0});
        faces[0].push_back(i);
    }
    // Backwards and without point 0 this face has 1023 corners, the largest number that ten bits
    // can hold, and may stay whole. The first face has one more and is cut into 1024 - 2
    // triangles.
    faces.emplace_back(faces[0].rbegin(), faces[0].rend() - 1);
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Disc", MakeMesh(points, faces));
    ASSERT_TRUE(Save(*scene, folder.File("a.lwo")));
    // Cutting must happen on the way to the file, so the scene still has its two faces.
    EXPECT_EQ(scene->GetFaceNbr(), 2);
    EXPECT_EQ(Read(folder.File("a.lwo"))->GetFaceNbr(), 1022 + 1);
}
