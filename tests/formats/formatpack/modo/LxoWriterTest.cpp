/*
 * Checks written LXO files in two ways: CItemLister parses them again and turns each item into a
 * line of text, and raw bytes are compared where sizes, padding or numbers matter. Items without a
 * given id are numbered as they are written, so expected ids depend on the calls before. A new
 * file takes its materials and colour tags first, then StartFile, the contents and Finish, while
 * copies and updates are fed from existing bytes. Errors are kept in the writer's status.
 */
#include "formats/formatpack/modo/chunks/LxoCopy.h"
#include "tests/formats/formatpack/iff/IffTest.h"

using namespace iff;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// A line for each item: its id, type and name, its links, and its channels of texts and integers.
class CItemLister : public LxoReader {
public:
    // The status is asked after Finish, so errors in closing the file count too. Parse then fills
    // m_lines through the two callbacks below.
    static std::vector<std::string> List(LxoWriter& writer) {
        CItemLister lister(writer.Finish());
        EXPECT_EQ(writer.GetStatus(), LXO_OK);
        EXPECT_EQ(lister.Parse(), LXO_OK);
        return lister.m_lines;
    }

private:
    using LxoReader::LxoReader;

    // Opens the line to which OnItemSubChunk appends, so it has to run before the item's
    // sub-chunks.
    void OnItemBegin(std::string_view type, std::string_view name, uint32_t id) override {
        m_lines.push_back(std::to_string(id) + " " + std::string(type) + " '" + std::string(name) + "'");
    }
    // Links appear as name>id:index and channels as name=value. Other sub-chunks, such as CHNL,
    // leave no trace, so tests look for those in the bytes.
    LxoResult OnItemSubChunk(IffChunk& chunk) override {
        CByteReader& in = chunk.body;
        std::string_view name;
        // Starts as a float, a type that is not printed, so links and other sub-chunks pass both
        // checks at the end without adding a value.
        LxoValue value{LXO_FLOAT, 0, 0, {}};
        if (chunk.id == "CHAN"_4cc) ReadChannel(in, name, value);
        if (chunk.id == "CHNS"_4cc || chunk.id == "LINK"_4cc) name = ReadIffString(in);
        if (chunk.id == "CHNS"_4cc) ReadValue(in, LXO_STRING, value);
        const std::string head = " " + std::string(name);
        if (chunk.id == "LINK"_4cc) {
            // Each read moves on in the data, so the order of the two declarations matters.
            const int id = in.I32(), index = in.I32();
            m_lines.back() += head + ">" + std::to_string(id) + ":" + std::to_string(index);
        }
        if (value.type == LXO_STRING) m_lines.back() += head + "=" + std::string(value.text);
        if (value.type == LXO_INTEGER) m_lines.back() += head + "=" + std::to_string(value.integer);
        return LXO_OK;
    }

    std::vector<std::string> m_lines;
};

// z changes its sign on the way into the file, so 3 is expected as -3.
const IffVector kLine[] = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};

}

TEST(LxoWriter, ANewFileHasItsItemsInOrder) {
    LxoWriter writer;
    LXtMaterial wood{"Wood"};
    wood.textureLayers.push_back({.fileName = "maps/wood.jpeg", .projection = "uv"});
    writer.AddMaterial(wood);
    // The last byte is no part of the tag's name: 0xFF000080 gives "_SolidColor 0xff0000".
    writer.AddSolidColorTag(0xFF000080);
    writer.StartFile("ab");
    writer.WriteColorCurve(kLine, 0.35f, 0xFF000080);
    writer.WriteGroup("Group", {});
    writer.WriteScene();
    EXPECT_EQ(writer.GetMaterialByTagIndex(1)->name, "Wood");
    // The second number of a parent link counts that parent's children: below the renderer 6 come
    // the two outputs as 0 and 1, the shader as 2 and the masks as 3 and 4. An id of -1 means no
    // target.
    EXPECT_THAT(CItemLister::List(writer),
                ElementsAre("1 mesh 'Curve 1' curves=1", "2 groupLocator 'Group' parent>-1:0 particle>-1:0",
                            "3 translation 'Translation' xfrmCore>2:0 type=core",
                            "4 rotation 'Rotation' xfrmCore>2:0 type=core order=zxy",
                            "5 scale 'Scale' xfrmCore>2:0 type=core",
                            "6 polyRender '' shadeLoc>-1:0 resX=400 resY=400 globEnable=1",
                            "7 renderOutput 'renderOutFinal' parent>6:0 enable=1 clamp=0 effect=shade.color",
                            StartsWith("8 renderOutput 'renderOutAlpha' parent>6:1"), "9 scene '' timeSys=0",
                            StartsWith("10 environment"), "11 constant '' parent>10:0 effect=envColor blend=normal",
                            StartsWith("12 defaultShader 'DefaultShader' parent>6:2"),
                            "13 mask 'Wood' parent>6:3 ptag=Wood ptyp=Material effect=",
                            StartsWith("14 advancedMaterial 'Wood' parent>13:0 dblSided=1 reflRays"),
                            "15 videoStill '' filename=maps/wood.jpeg format=JPEG",
                            "16 txtrLocator '' projType=uv tileU=repeat tileV=repeat projAxis=2 uvMap=Wood_uv1",
                            StartsWith("17 imageMap '' parent>13:1 shadeLoc>16:0 shadeLoc>15:0 effect=diffColor"),
                            StartsWith("18 translation"), HasSubstr("xfrmCore>16:0 type=core order=yzx"),
                            StartsWith("20 scale"), StartsWith("21 defaultShader 'MatShader' parent>13:2"),
                            StartsWith("22 mask '_SolidColor 0xff0000' parent>6:4"), StartsWith("23 advancedMaterial"),
                            StartsWith("24 defaultShader")));
    const std::vector<std::string> chunks = SplitChunks(std::string(writer.Finish()));
    // Of the channel names only the count and the first three are compared. "default" takes tag 0
    // and Wood tag 1, so the curve's colour is tag 2 in the PTAG pair.
    EXPECT_THAT(std::vector(chunks.begin(), chunks.begin() + 7),
                ElementsAre(Chunk("VRSN", U4(2) + U4(1) + S0("ab")),
                            Chunk("TAGS", S0("default") + S0("Wood") + S0("_SolidColor 0xff0000")),
                            HasSubstr(U4(194) + S0("unknown") + S0("aa") + S0("aaFilter")),
                            Chunk("LAYR", U2s({1, 5}) + F4({0, 0, 0}) + S0("Curve 1") + U2(0xFFFF) +
                                              F4({2, 0.08726646}) + std::string(36, '\0') + U4(1) + U2s({16, 0, 0, 0})),
                            Chunk("PNTS", F4({1, 2, -3, 4, 5, -6, 7, 8, -9})),
                            Chunk("POLS", "CURV" + U2s({3, 0, 1, 2})), Chunk("PTAG", "MATR" + U2s({0, 2}))));
}

TEST(LxoWriter, EveryKindOfItemFindsItsChannels) {
    using Environment = LxoEnvironmentRecord;
    // List expects LXO_OK, which a channel that the writer cannot place would spoil, so writing
    // each kind of item is a check in itself and the lines below are samples.
    for (const auto& [kind, item] : {std::pair(Environment::SKY, "'Clear Sky Environment'"),
                                     {Environment::IMAGE, "filename=sky.hdr"},
                                     {Environment::TWO_COLORS, "type=grad2"},
                                     {Environment::FOUR_COLORS, "type=grad4"}}) {
        LxoWriter writer;
        LXtMaterial skin{"Skin"};
        skin.fur.enabled = skin.physical = skin.blursReflections = skin.sameSurface = true;
        // The first layer is empty and the second has the image, which is why the expected names
        // end in _uv2.
        skin.textureLayers = {{}, {.fileName = "a", .projection = "uv", .invertRgb = true}};
        writer.AddMaterial(skin);
        writer.StartFile("");
        writer.WriteCamera({}, "Eye");
        LxoLightRecord light;
        light.volumetric = true;
        light.translation = light.rotation = IffVector{};
        light.overcastAmount = 0.25f;
        // Covers the types from SPOT to CYLINDER. One more in between would shift the ids expected
        // below.
        for (int type = LxoLightRecord::SPOT; type <= LxoLightRecord::CYLINDER; type++) {
            light.type = LxoLightRecord::Type(type);
            writer.WriteLight(light);
        }
        const std::array<uint32_t, 3> triangle[] = {{0, 1, 2}};
        const std::array<float, 2> uvs[3] = {};
        for (int i = 0; i < 2; i++) writer.WriteTriangleSurface({kLine, kLine, triangle, uvs, &skin});
        // 36 is the id before that of the second surface, 37, and is written by hand, so it has to
        // follow when the camera or the lights take more or fewer items. The 27 floats are nine
        // for each point of kLine.
        writer.WriteReplicator(36, kLine, std::array<float, 27>{});
        writer.WriteMaterialSegments(kLine, 1, skin);
        LxoRenderRecord settings;
        settings.caustics = settings.bloom = settings.whiteLevel = true;
        settings.outputKind = LxoRenderRecord::Output(kind % 4);
        settings.environment.kind = kind;
        settings.environment.image.fileName = "sky.hdr";
        writer.WriteRenderSetup(settings, kIffNone, false);

        const std::vector<std::string> items = CItemLister::List(writer);
        // Light material 4 names light 5 as its parent, so the light's id is settled before its
        // material is written.
        for (const char* expected :
             {item, "3 translation 'Translation' xfrmCore>1:1", "4 lightMaterial 'Mat-' parent>5:0", "5 spotLight",
              "sunPos=1", "37 triSurf 'StaticMesh 37'", "38 replicator 'Replicate 36 -> 38' particle>36:0",
              "41 mesh 'Curve 41'", "aa=s8", "furMaterial 'Skin_Fur'", "ptag=Skin_uv2 ptyp=Part", "uvMap=Skin_uv2",
              "blueInv=1"})
            EXPECT_THAT(items, Contains(HasSubstr(expected)));
    }
}

TEST(LxoWriter, WritesPackagesReferencesAndColoredSegments) {
    LxoWriter writer;
    writer.AddSolidColorTag(0x00FF00FF);
    writer.StartFile("");
    writer.WriteItem("locator", "", {{"kit", LxoPackage{"data"}}, {"file", LxoReference{3, "item"}}});
    // Three points give two segments, each in a mesh of its own. The middle point ends the first
    // and begins the second.
    writer.WriteColorSegments(kLine, 1, 0x00FF00FF);
    EXPECT_THAT(CItemLister::List(writer),
                ElementsAre("1 locator ''", "2 mesh 'Curve 2' curves=1", StartsWith("3 mesh")));
    EXPECT_THAT(std::string(writer.Finish()),
                AllOf(HasSubstr(Sub("PAKG", S0("kit") + U4(4) + "data") + Sub("XREF", U4(3) + S0("file") + S0("item"))),
                      HasSubstr(Chunk("PNTS", F4({4, 5, -6, 7, 8, -9})) + Chunk("POLS", "CURV" + U2s({2, 0, 1})) +
                                Chunk("PTAG", "MATR" + U2s({0, 1})))));
}

TEST(LxoWriter, KeepsItsFirstFailure) {
    LxoWriter unknown, tooLong;
    // The status is asked after both channels, so the later one must not have cleared the failure.
    unknown.WriteItem("mesh", "", {{"nonsense", 1}, {"radius", 1.f}});
    EXPECT_EQ(unknown.GetStatus(), LXO_ERR_VALUE_TYPE);
    // 70000 characters exceed 65535, the most that the two-byte size of a sub-chunk can tell.
    tooLong.WriteItem("mask", "", {{"ptag", LxoText{std::string(70000, 'a')}}});
    EXPECT_EQ(tooLong.GetStatus(), LXO_ERR_WRITE);
}

TEST(LxoWriter, HangsAPresetBelowTheRenderer) {
    const TemporaryFolder folder;
    LxoWriter preset;
    preset.StartFile("");
    // The ids 70 and 80 count only within the preset. When it is inserted, 70 becomes 8 and then
    // 11, and links between its items follow. The parent 5, which the preset does not contain,
    // becomes the renderer 1.
    preset.BeginItem("mask", "Steel", 70);
    preset.Add({{"parent", LxoLink{5}}, {"shadeLoc", LxoLink{kIffNone}}, {"enable", 7}});
    preset.End();
    preset.BeginItem("txtrLocator", "", 80);
    preset.Add({{"parent", LxoLink{70, 4}},
                {"projType", LxoNamed{"uv"}},
                {"uvMap", LxoText{"Texture"}},
                {"ramp", LxoGradient{9, 0}}});
    preset.End();
    // The ramp above names envelope 9, so both have to get the same new number, 2.
    preset.WriteEnvelope(3, 9, "keys");

    LxoWriter writer;
    // The 2 makes the preset appear twice, as _uv1 and _uv2, each time with its uvMap renamed to
    // match.
    LXtMaterial& material =
        writer.AddMaterial({"Hull", {}, ToUtf8(folder.Write("steel.lxp", std::string(preset.Finish()))), 2});
    writer.StartFile("");
    writer.WriteScene();
    const std::vector<std::string> items = CItemLister::List(writer);
    // Skips the seven items of the render setup: renderer, two outputs, scene, environment, its
    // constant and the default shader.
    EXPECT_THAT(std::vector(items.begin() + 7, items.end()),
                ElementsAre("8 mask 'Steel_uv1' parent>1:3 ptag=Hull_uv1 ptyp=Part",
                            "9 txtrLocator '' parent>8:4 uvMap=Hull_uv1", "10 defaultShader 'LxpShader' parent>8:5",
                            "11 mask 'Steel_uv2' parent>1:4 ptag=Hull_uv2 ptyp=Part",
                            "12 txtrLocator '' parent>11:4 uvMap=Hull_uv2",
                            "13 defaultShader 'LxpShader' parent>11:5"));
    EXPECT_THAT(std::string(writer.Finish()), AllOf(HasSubstr(Sub("GRAD", S0("ramp") + U2(2) + U4(0))),
                                                    HasSubstr(Chunk("ENVL", U2(2) + U4(3) + "keys")),
                                                    HasSubstr(Sub("CHNL", S0("enable") + U2(1) + U4(7)))));
    // The reference still leads to the writer's own material, so the next WriteScene looks for a
    // file that does not exist.
    material.presetPath += "-gone";
    writer.WriteScene();
    EXPECT_EQ(writer.GetStatus(), LXO_ERR_NOT_OPEN);
}

TEST(LxoCopy, PutsTheItemsThatItTakesApartTogetherAgain) {
    // LxoCopy takes over whole chunks. Sending ITEM to the reader's OnChunk opens the item
    // instead, so that its parts pass through OnItemSubChunk one by one.
    struct CWithoutLinks : LxoCopy {
        using LxoCopy::LxoCopy;
        LxoResult OnChunk(IffChunk& chunk) override {
            return chunk.id == "ITEM"_4cc ? LxoReader::OnChunk(chunk) : LxoCopy::OnChunk(chunk);
        }
        LxoResult OnItemSubChunk(IffChunk& chunk) override {
            // Returning without the base call leaves the link out, and the sizes of item and form
            // have to shrink with it.
            return chunk.id == "LINK"_4cc ? LXO_OK : LxoCopy::OnItemSubChunk(chunk);
        }
    };
    const auto makeFile = [](const std::string& link) {
        // The body has 2 + 2 + 3 = 7 bytes, so a zero that its size does not count makes the
        // length even. A copy that lost or counted it would not match.
        const std::string padded = Sub("CHNC", S0("a") + S0("b") + "odd") + '\0';
        return Form("LXOB", Chunk("ITEM", S0("mesh") + S0("Box") + U4(0) + padded + link + Sub("UNIQ", S0("box"))) +
                                Chunk("WHAT", "odd"));
    };
    const std::string source = makeFile(Sub("LINK", S0("parent") + U4(1) + U4(0)));
    LxoWriter writer;
    // Adds no version, tags or channel names as StartFile does, so the result holds just the
    // copied chunks.
    writer.StartCopy();
    ASSERT_EQ(CWithoutLinks(source, writer).Run(), LXO_OK);
    EXPECT_EQ(writer.Finish(), makeFile(""));
}

TEST(LxoUpdater, MakesALayerOfATriangleSurface) {
    const std::string kept = Chunk("3GRP", U4(1) + U4(8) + U4(0)) + Chunk("VRTS", F4({1, 2, 3}));
    // The replacement's id 7 has to match 0x80000007, so the top bit is not part of the id. Group
    // 8 has no replacement and must stay as it is.
    const std::string source =
        Form("LXOB", Chunk("3GRP", U4(1) + U4(0x80000007) + U4(0)) + Chunk("VRTS", F4({1, 2, 3})) + kept);
    LXtGeomData geometry;
    geometry.id = 7;
    geometry.points = {{4, 5, 6}};
    LxoWriter writer;
    LxoUpdater updater(source, writer);
    updater.AddReplacement(geometry);
    ASSERT_EQ(updater.Run(), LXO_OK);
    // LAYR straight behind LXOB shows that the old group is gone, and the ending shows the new
    // points directly before the kept one.
    EXPECT_THAT(std::string(writer.Finish()),
                AllOf(HasSubstr("LXOBLAYR"),
                      testing::EndsWith(U4(7) + U2s({16, 0, 0, 0}) + Chunk("PNTS", F4({4, 5, -6})) + kept)));
}
