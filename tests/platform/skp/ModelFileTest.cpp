/*
 * Builds SketchUp files in memory, reads them with ReadModel and checks the model and the outcome.
 * The newer form, a header followed by a zip, is put together record by record by the helpers
 * below, which allows broken links and cut records. The older form comes from WriteModel, so those
 * tests cover writer and reader together. In the zip form things refer to each other by id, and in
 * the model that is read by index. The last tests leave files aside and check how edges are joined
 * into curves and how a picture's bytes tell of transparency.
 */
#include "platform/skp/ModelFile.h"
#include "platform/skp/Picture.h"
#include "tests/TemporaryFolder.h"
#include "tests/platform/skp/ModelMaker.h"
#include "zortools/foundation/filetypes/Zip.h"

#include <gmock/gmock.h>

using namespace skp;
using namespace std::literals;
using testing::ElementsAre;

namespace {

// Each text is stored as a three-byte mark, its length in one byte and two bytes per character,
// the second of them zero. That suffices for short ASCII texts only.
std::string Header(std::string_view version) {
    std::string bytes;
    for (const std::string_view text : {"SketchUp Model"sv, version}) {
        bytes += "\xFF\xFE\xFF"s + char(text.size());
        for (const char c : text) bytes += {c, 0};
    }
    return bytes;
}

template <class T> std::string Bytes(const T& value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

/// A record of the zip form, inside those of the tags before the last.
std::string Record(std::initializer_list<uint16_t> path, std::string content) {
    // Going from the last tag to the first wraps the content from the inside out. A level adds a
    // tag of two bytes and a size of four, so one byte below two tags becomes a record of 7 bytes
    // inside one of 13.
    for (auto tag = std::rbegin(path); tag != std::rend(path); ++tag)
        content = Bytes(*tag) + Bytes(uint32_t(content.size())) + content;
    return content;
}
// The id takes a single byte, so the ids in these tests stay small.
std::string Link(uint16_t tag, int id) { return Record({tag}, {char(id)}); }
std::string Id(int id) { return Record({1500}, Link(1502, id)); }

// The archive has to be closed before its bytes are read back, as closing completes it.
std::string ZipFile(const std::map<std::string, std::string>& entries) {
    TemporaryFolder folder;
    CZip zip;
    zip.Open(folder.File("zip"), CZip::CREATE);
    for (const auto& [name, bytes] : entries) zip.AddNewFile(folder.Write(name, bytes), FromUtf8(name).c_str());
    zip.Close();
    return Header("{21.0.1}") + "VFF0123456789" + folder.Read("zip");
}

std::string Instance(int definition) { return Record({5004, 6500}, Record({6501}, "Shown") + Link(6503, definition)); }

/// The model shows definition 40, that shows 41, and that holds a triangle and whatever is given.
std::string ZipModel(const std::string& more = {}, int firstEdge = 10) {
    // The vertices have ids 1 to 3, the edges 10 to 12. The face goes through the edges 10, 12 and
    // 11 against their direction, which leads from vertex 2 to 1, 3 and back to 2. That is why its
    // first corner starts at (1, 0, 0). Another first edge id breaks this link on purpose.
    std::string vertices, edges, uses;
    for (int i = 0; i < 3; i++) {
        vertices += Record({2500}, Id(1 + i) + Record({2501}, Bytes(Vector{double(i == 1), double(i == 2), 0})));
        edges += Record({3000}, Record({2000}, Id(10 + i) + Link(2003, i == 0 ? 1 + 8 + 16 : 6)) + Link(3001, 1 + i) +
                                    Link(3002, 1 + (i + 1) % 3));
        uses += Record({4000}, Link(4001, i == 0 ? firstEdge : 12 - (i - 1)) + Link(4002, 1));
    }
    const std::string face = Record({2000}, Link(2001, 30) + Link(2002, 32)) + Record({3502, 4500, 4501}, uses);
    const std::string triangle = Record({5001}, vertices) + Record({5002}, edges) + Record({5003, 3500}, face);
    // Definition 40 comes first in the file although it needs 41, so the link points to something
    // not yet read, and the order for use is the reverse.
    const std::string definitions = Record({5500, 5000}, Record({2000}, Id(40)) + Instance(41)) +
                                    Record({5500, 5000}, Record({2000}, Id(41)) + triangle + more);
    const std::string unit = Record({25005}, "LengthUnit") + Record({14500}, Link(14503, 4));
    return Record(
        {500}, Record({777}, "unknown") + Record({502, 5000}, Instance(40)) + Record({505, 6000, 6001}, definitions) +
                   Record({503, 12500, 12501, 13000}, Id(30) + Record({13004}, "Gl_ss")) +
                   Record({504, 15000, 15001}, Record({15500}, Id(31)) + Record({15500}, Id(32) + Link(15502, 1))) +
                   Record({512, 25000, 25001, 25002}, Record({25003}, "UnitsOptions") + Record({25004}, unit)));
}

// The name differs from the folder, which has an underscore for the slash. The link must therefore
// go by the name in the model record, while the material keeps the name given here.
const std::string kMaterial = R"(<materialDocument><mat:material name="Gl/ss" type="2" colorRed="1" colorGreen="2"
    colorBlue="3" trans="0.25" useTrans="1" hasTexture="1"><mat:texture textureFilename="C:\a.png" xScale="3" yScale="4">
    <mat:images><mat:image path="./b.png"/></mat:images></mat:texture></mat:material></materialDocument>)";

}

TEST(SkpFile, ZipFormIsReadWithItsLinksResolved) {
    Model model;
    const ReadResult result = ReadModel(
        ZipFile(
            {{"model.dat", ZipModel()}, {"materials/Gl_ss/material.xml", kMaterial}, {"materials/Gl_ss/b.png", "P"}}),
        model);
    ASSERT_EQ(result.outcome, ReadResult::DONE) << result.reason;
    EXPECT_EQ(result.damagedElements + model.lostMaterials, 0u);
    EXPECT_EQ(model.unit, METERS);
    EXPECT_THAT(OrderDefinitions(model).value(), ElementsAre(1, 0));
    const Face& face = model.faces.at(model.definitions[1].entities.faces.at(0));
    EXPECT_EQ(model.vertices[model.GetStart(face.corners.at(0))], (Vector{1, 0, 0}));
    EXPECT_TRUE(model.IsHidden(face, true));
    // The flags 25 of the first edge come back as hidden and smooth, the 6 of the others as
    // neither.
    EXPECT_TRUE(model.edges.at(0).hidden && model.edges[0].smooth);
    EXPECT_FALSE(model.edges.at(1).hidden || model.edges[1].smooth);
    const Material& material = model.materials.at(face.material);
    EXPECT_EQ(material.name, L"Gl/ss");
    EXPECT_EQ(material.color, (Color{1, 2, 3, 255}));
    // The file gives a transparency of 0.25, the model keeps the opacity.
    EXPECT_EQ(material.opacity, 0.75);
    EXPECT_EQ(material.texture.value().height, 4);
    EXPECT_EQ(*material.texture->picture, "P");
}

TEST(SkpFile, DrawnThingsInAnyListOfTheZipFormAreCounted) {
    // Two guides, one text and one more element make four. The further lists hold other things and
    // must not be counted, and the content that is no record at all must not stop the reading.
    const std::string element = Record({2000}, Id(50)), guide = Record({17001, 17000}, element);
    const std::string drawn = Record({5009}, guide + guide) + Record({5011, 111}, element + Record({112}, "A text")) +
                              Record({5012, 222, 223}, element);
    const std::string others = Record({5006}, "\1\x1C") + Record({5014, 19000}, Id(51)) + Record({5023}, "no records");
    Model model;
    ASSERT_EQ(ReadModel(ZipFile({{"model.dat", ZipModel(drawn + others)}}), model).outcome, ReadResult::DONE);
    EXPECT_EQ(model.definitions[1].entities.annotations, 4u);
    EXPECT_EQ(model.entities.annotations, 0u);
}

TEST(SkpFile, FaultsAreNamed) {
    const auto zip = [](const std::string& records) { return ZipFile({{"model.dat", records}}); };
    // The replaced letter keeps the length of the name, so the class name is the only thing wrong
    // with the file.
    std::string unknownClass = WriteModel({}).value();
    unknownClass[unknownClass.find("CCamera")] = 'X';
    // The 19 is the length of the class name, so the file is cut right behind it. The repeated
    // pair then nests ever deeper, and the reader has to refuse it before its stack runs out.
    std::string endlessAttributes = unknownClass.substr(0, unknownClass.find("CAttributeContainer") + 19);
    for (int i = 0; i < 100000; i++) endlessAttributes += "\x03\x80";
    // A broken link inside a readable file is no failure: the missing definition 99 and the
    // missing edge 99 count as two damaged elements and the rest is kept. Definition 41 showing
    // 40, which shows 41, does fail, since it could never be unfolded.
    const struct {
        std::string file;
        ReadResult::Outcome outcome;
        const char* reason = "";
        size_t damaged = 0;
    } cases[] = {
        {"solid", ReadResult::NO_MODEL},
        {Header("{5.0.149}"), ReadResult::TOO_OLD},
        {unknownClass, ReadResult::DAMAGED, "XCamera"},
        {endlessAttributes, ReadResult::DAMAGED, "too deeply"},
        {Header("{21.0.1}") + "VFF", ReadResult::DAMAGED, "no readable model"},
        {zip(ZipModel().substr(0, 100)), ReadResult::DAMAGED, "record longer"},
        {zip(std::string(1000000, 0)), ReadResult::DAMAGED, "credible"},
        {zip(ZipModel(Instance(40))), ReadResult::ENDLESS_NESTING},
        {zip(ZipModel(Instance(99), 99)), ReadResult::DONE, "", 2},
    };
    for (const auto& c : cases) {
        Model model;
        const ReadResult result = ReadModel(c.file, model);
        EXPECT_EQ(result.outcome, c.outcome) << &c - cases;
        EXPECT_THAT(result.reason, testing::HasSubstr(c.reason));
        EXPECT_EQ(result.damagedElements, c.damaged);
    }
}

TEST(SkpFile, LargeModelsAndLongNamesComeBack) {
    ModelMaker maker;
    constexpr int kFaces = 5000; // more objects than a short pointer can number
    CGeometryInput input(maker.model, maker.model.entities);
    for (int i = 0; i < kFaces; i++) input.AddFace(ModelMaker::Square(i, 0, 1), {}, false);
    for (const size_t length : {254, 255, 65535}) maker.AddGroup(maker.model.entities, std::wstring(length, L'é'));

    Model model;
    ASSERT_EQ(ReadModel(WriteModel(maker.model).value(), model).outcome, ReadResult::DONE);
    ASSERT_EQ(model.entities.faces.size(), size_t(kFaces));
    // Neighbouring squares share an edge. Each adds three edges and two vertices to those of the
    // one before, and the first needs one edge and two vertices more.
    EXPECT_EQ(model.edges.size(), 3u * kFaces + 1);
    EXPECT_EQ(model.vertices.size(), 2u * kFaces + 2);
    EXPECT_EQ(model.vertices[model.GetStart(model.faces.back().corners[3])], (Vector{kFaces - 1, 1, 0}));
    // The lengths lie where a length of one byte, and then one of two, is used up. A plain
    // comparison keeps 65535 characters out of the failure message.
    for (size_t i = 0; i < 3; i++) EXPECT_TRUE(model.placements.at(i).name == maker.model.placements[i].name);
}

TEST(SkpFile, NoCutInTheModelGoesUnnoticed) {
    ModelMaker maker;
    maker.AddFace(maker.AddGroup(maker.model.entities), ModelMaker::Square(), maker.AddTexture(L"T", L"t", "\xFF\xD8"));
    const std::string file = WriteModel(maker.model).value();
    // A cut is made at every seventh byte, up to shortly after the last group in the file.
    for (size_t length = 0; length < file.rfind("CGroup") + 130; length += 7) {
        Model model;
        EXPECT_NE(ReadModel(file.substr(0, length), model).outcome, ReadResult::DONE) << length;
    }
}

TEST(SkpModel, FreeEdgesOfCurvesAreChainedAndTurned) {
    Model model;
    // Curve 7 gives its edges out of order and partly backwards, yet they join into 0 to 4. Curve
    // 9 closes, so its first vertex comes again at the end. Edge 8 would lengthen curve 7 to
    // vertex 8, but a face uses it, so it is not free. Edge 4 is free and in no curve, which makes
    // it the one loose edge.
    model.edges = {{{}, 1, 2, 7}, {{}, 4, 3, 7}, {{}, 5, 6, 9}, {{}, 1, 0, 7}, {{}, 8, 9},
                   {{}, 2, 3, 7}, {{}, 7, 6, 9}, {{}, 7, 5, 9}, {{}, 4, 8, 7}, {{}, 8, 4}};
    model.faces.resize(1);
    model.faces[0].corners = {{8}, {9}};
    model.entities = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, {0}, {}};
    const std::vector<Index> edges = GetFreeEdges(model, model.entities);
    EXPECT_THAT(GetCurves(model, edges), ElementsAre(ElementsAre(0, 1, 2, 3, 4), ElementsAre(5, 6, 7, 5)));
    EXPECT_EQ(CountLooseEdges(model, edges), 1u);
}

TEST(SkpPicture, AlphaIsToldFromTheBytes) {
    // Just enough of a PNG: the signature, a header chunk with the given colour type and the name
    // of the next chunk. The suffix s keeps the zero bytes, which would end a plain literal.
    const auto png = [](char colorType, std::string_view chunk) {
        return "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR12345678\x08"s + colorType + "000crc.\0\0\0\0"s + std::string(chunk);
    };
    EXPECT_FALSE(MayUseAlpha(png(2, "IDAT")));
    EXPECT_TRUE(MayUseAlpha(png(6, "IDAT")));
    EXPECT_TRUE(MayUseAlpha(png(3, "tRNS")));
    EXPECT_FALSE(MayUseAlpha("\xFF\xD8"));
}
