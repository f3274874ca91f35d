/*
 * Builds small STL models in memory, as binary through MakeBinary or as text in literals, and runs
 * them through import and export. The tests write a file into the fixture's folder, read it from
 * there and compare nodes, counts, colours, normals or lengths; others start from a scene and look
 * at the file it gives. The fixture's importLog and result are checked right after the Read they
 * belong to. Offsets and sizes rest on a layout of 84 leading bytes and 50 bytes per facet.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <cstring>

namespace {

struct Facet {
    C3DTPoint<float> corners[3];
    uint16_t color = 0;
    C3DTVector<float> normal{0, 0, 1};
};

// Values go out in the machine's own byte order, so the files are valid STL only on a
// little-endian machine.
template <class T> void Append(std::string& bytes, T value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// Lays out an 80-byte header, a 32-bit count and, per facet, twelve floats and a 16-bit colour:
// two facets make 84 + 2 * 50 = 184 bytes. The text may have at most 80 characters, since 80 -
// text.size() is unsigned and would wrap round to a huge length.
std::string MakeBinary(const std::vector<Facet>& facets, std::string text = "") {
    std::string bytes = text + std::string(80 - text.size(), '\0');
    Append(bytes, uint32_t(facets.size()));
    for (const Facet& facet : facets) {
        // The values are appended one by one because the file wants the normal first, while a
        // Facet holds its corners first and may have padding after the colour.
        for (const auto& point : {facet.normal, facet.corners[0], facet.corners[1], facet.corners[2]})
            for (const float value : {point.x, point.y, point.z}) Append(bytes, value);
        Append(bytes, facet.color);
    }
    return bytes;
}

// The facets share the diagonal from (0, 0, 0) to (1, 1, 0), so their six corners make four
// different points.
const std::vector<Facet> kSquare = {{{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}}, {{{0, 0, 0}, {1, 1, 0}, {0, 1, 0}}}};

/// Two tetrahedra with a common corner.
std::vector<Facet> MakeHourglass() {
    std::vector<Facet> facets;
    // A size of -1 mirrors each point through the common corner o. The eight facets have seven
    // different positions, but import has to give eight points, one o for each surface.
    for (const float size : {1.0f, -1.0f}) {
        const C3DTPoint<float> o(0, 0, 0), x(size, 0, 0), y(0, size, 0), z(0, 0, size);
        facets.insert(facets.end(), {{{o, y, x}}, {{o, x, z}}, {{o, z, y}}, {{x, y, z}}});
    }
    return facets;
}

// The first 60 characters end within the third vertex line, which the case of a text cut within a
// facet relies on.
constexpr const char* kFacet =
    "facet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 0 1 0\nendloop\nendfacet\n";

// Follows the scene's first child node unchecked, so that node has to exist and hold a mesh.
C3DGeomObject& GetMesh(const C3DScene& scene) { return *scene.GetChildNode()->GetGeomObject(); }

}

using StlIo = FormatTest;

TEST_F(StlIo, ReadsEveryFormThatIsAround) {
    const std::string square = MakeBinary(kSquare), solid = MakeBinary(kSquare, "solid as a rock");
    const std::string facet = kFacet;
    const struct {
        const char* name;
        std::string bytes;
        const char* nodes;
        // Equal corners count once within a solid but not across solids: the two text solids keep
        // 3 + 3 = 6 points. A facet with four vertices becomes two triangles.
        int faces, points;
        // False where import has to succeed and still log a warning or error. Without its last ten
        // bytes the square has 40 of the second facet's 50, so only the first facet is kept.
        bool isComplete = true;
    } cases[] = {
        {"binary", square, "Object", 2, 4},
        {"binary that begins like text", solid, "Object", 2, 4},
        {"binary with a padded end", square + std::string(20, '\0'), "Object", 2, 4},
        {"binary cut within a facet", square.substr(0, square.size() - 10), "Object", 1, 3, false},
        {"surfaces that touch in a point", MakeBinary(MakeHourglass()), "Object", 8, 8},
        {"text", "solid Ding\n" + facet + "endsolid Ding\n", "Ding", 1, 3},
        {"text with a byte-order mark", "\xEF\xBB\xBFsolid Ding\n" + facet + "endsolid Ding\n", "Ding", 1, 3},
        {"binary that begins like one", MakeBinary(kSquare, "\xFF\xFE"), "Object", 2, 4},
        {"text without a name", "solid\n" + facet + "endsolid", "Object", 1, 3},
        {"text in capitals, other line ends",
         "SOLID Ding an sich\r\nFACET NORMAL 0 0 1\r\nOUTER LOOP\r\nVERTEX 0 0 0\r\n"
         "VERTEX 1 0 0\r\nVERTEX 0 1e0 +0\r\nENDLOOP\r\nENDFACET\r\nENDSOLID\r\n",
         "Ding an sich", 1, 3},
        {"text with comments",
         "# by hand\nsolid Ding # a solid\nfacet normal 0 0 1 # one facet\nouter loop\nvertex 0 0 0 # first vertex\n"
         "vertex 1 0 0#second\nvertex 0 1 0\nendloop# done\nendfacet\nendsolid # of the solid",
         "Ding", 1, 3},
        {"text with two solids", "solid a\n" + facet + "endsolid a\nsolid b\n" + facet + "endsolid b\n", "a b", 2, 6},
        {"text cut within a facet", "solid a\n" + facet + facet.substr(0, 60), "a", 1, 3, false},
        {"text with decimal commas",
         "solid a\nfacet\nouter loop\nvertex 0 0 0\nvertex 1,5 0 0\nvertex 0 1,5 0\nendloop\nendfacet\nendsolid", "a",
         1, 3, false},
        {"text without normals",
         "solid a\nfacet\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 1 1 0\nvertex 0 1 0\n"
         "endloop\nendfacet\nendsolid",
         "a", 2, 4},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.stl", c.bytes));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        EXPECT_EQ(scene->GetFaceNbr(), c.faces) << c.name;
        EXPECT_EQ(scene->GetPointNbr(), c.points) << c.name;
        EXPECT_EQ(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error).IsEmpty(), c.isComplete) << c.name;
        EXPECT_EQ(GetFaces(GetMesh(*scene))[0], (std::vector<int>{0, 1, 2})) << c.name;
    }
}

TEST_F(StlIo, RefusesWhatIsNoModel) {
    // A readable form without facets gives IO_NO_INFORMATION, and bytes of neither form give
    // IO_BAD_FORMAT. In the last case bytes 80 to 83 are all 0x55, which as a count would claim
    // 1431655765 facets in a file of 1008 bytes.
    const struct {
        const char* name;
        std::string bytes;
        IO_FILE_RESULT result;
    } cases[] = {
        {"empty file", "", IO_BAD_FORMAT},
        {"no facets", MakeBinary({}), IO_NO_INFORMATION},
        {"text without facets", "solid a\nendsolid a\n", IO_NO_INFORMATION},
        {"something else", std::string("\x89PNG\r\n\x1a\n") + std::string(1000, '\x55'), IO_BAD_FORMAT},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(Read(folder.Write("model.stl", c.bytes))) << c.name;
        EXPECT_EQ(result, c.result) << c.name;
    }
}

TEST_F(StlIo, WritesWhatItRead) {
    std::vector<Facet> facets = kSquare;
    facets[0].color = 0x801F; // red
    facets[1].color = 0x83E0; // green
    const std::string bytes = MakeBinary(facets, "Created by Kalmivor");
    const CRef<C3DScene> scene = Read(folder.Write("model.stl", bytes));
    ASSERT_TRUE(scene);
    EXPECT_TRUE(Save(*scene, folder.File("copy.stl")));
    // The header is left out because export writes its own. All else has to match to the byte,
    // including the order of facets and corners.
    EXPECT_EQ(folder.Read("copy.stl").substr(80), bytes.substr(80));
    // "COLOR=" has six characters and four bytes of colour follow, hence 10. If both words were
    // missing, npos + 10 would wrap to 9 and differ from npos, so the check would fail then too.
    EXPECT_EQ(folder.Read("copy.stl").find(",MATERIAL="), folder.Read("copy.stl").find("COLOR=") + 10) << "for others";
}

TEST_F(StlIo, KnowsEveryConventionOfColours) {
    // The header decides how the 16 bits are read. With an empty one, bits 0 to 4 are blue; in the
    // other cases they are red. After a header that is just COLOR=, a set bit 15 means the colour
    // given in the header, so 0x8000 gives a, b, c, and a clear one means the facet's own. In the
    // other cases bit 15 is set and the facet's own colour counts.
    const struct {
        const char* text;
        uint16_t bits;
        CRGBColor color;
    } cases[] = {
        {"Created by Kalmivor", 0x801F, {255, 0, 0}},  {"Created by Kalmivor COLOR=abcd", 0x801F, {255, 0, 0}},
        {"COLOR=abcd", 0x001F, {255, 0, 0}},           {"COLOR=abcd", 0x8000, {'a', 'b', 'c'}},
        {"COLOR=abcd MATERIAL=", 0x801F, {255, 0, 0}}, {"", 0x801F, {0, 0, 255}},
    };
    Facet facet = kSquare[0];
    for (const auto& [text, bits, color] : cases) {
        facet.color = bits;
        const CRef<C3DScene> scene = Read(folder.Write("model.stl", MakeBinary({facet}, text)));
        ASSERT_TRUE(scene);
        CVCFaceList* faces;
        CVCPointList* colors;
        ASSERT_TRUE(GetMesh(*scene).GetChannels()->GetVCChannelByIndex(0, faces, colors));
        EXPECT_EQ(colors->GetPoints()[0].color, color) << text << " " << bits;
    }
}

TEST_F(StlIo, GivesFacetsTheirNormalsUnlessTheCallerWantsNone) {
    std::vector<Facet> facets = kSquare;
    // This normal has length 1 but is not at right angles to the facet, so it can't be mistaken
    // for a computed one, which would be (0, 0, 1). A zero normal, or none in the text form, calls
    // for the computed one.
    facets[0].normal = {0, 0.6, 0.8};
    facets[1].normal = {0, 0, 0};
    facets[0].color = facets[1].color = 0x83E0;
    const CString binary = folder.Write("binary.stl", MakeBinary(facets));
    const CString text = folder.Write(
        "text.stl", "solid\nfacet normal 0 0.6 0.8\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 1 1 0\nendloop\n"
                    "facet\nouter loop\nvertex 0 0 0\nvertex 1 1 0\nvertex 0 1 0\nendloop\n");
    for (const CString& file : {binary, text}) {
        const CRef<C3DScene> scene = Read(file);
        CNormalFaceList* faces;
        C3DVectorList* normals;
        ASSERT_TRUE(GetMesh(*scene).GetChannels()->GetSpecNormalChannel(faces, normals));
        // The point (1, 1, 0) belongs to both facets, so normals have to be kept per corner of a
        // face and not per point.
        EXPECT_EQ(normals->GetPoints()[faces->GetCorners(0)[2]], facets[0].normal);
        EXPECT_EQ(normals->GetPoints()[faces->GetCorners(1)[0]], C3DTVector<float>(0, 0, 1)) << "the face's own";
    }

    // With the channels left out, the colour has to survive in the material: the five set bits of
    // 0x83E0 become a green of 255.
    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS);
    const CRef<C3DScene> lean(C3DIo({binary, 0}, FILE_PARSER_LOADING).Read(false, &options));
    EXPECT_EQ(GetMesh(*lean).GetChannels()->GetChannelsNumber(CHANNEL_VC | CHANNEL_SPEC_NORMAL, true), 0);
    EXPECT_EQ(lean->GetMaterialByID(GetMesh(*lean).GetFaceList()->GetMaterials()[0])->GetDiffuseColor(),
              (CRGBColor{0, 255, 0}));
}

TEST_F(StlIo, TellsWhenTheCornersOfAFacetLoseTheirColours) {
    // A v line holds a position and then a colour. STL has one colour per facet, so three red
    // corners pass silently, while a blue one among them has to be reported.
    const std::pair<const char*, bool> cases[] = {{"1 0 0", false}, {"0 0 1", true}};
    for (const auto& [last, isLost] : cases) {
        const std::string text = std::string("v 0 0 0 1 0 0\nv 1 0 0 1 0 0\nv 0 1 0 ") + last + "\nf 1 2 3\n";
        const CRef<C3DScene> scene = Read(folder.Write("model.obj", text));
        CSceneExportOptions options;
        ASSERT_TRUE(C3DIo({folder.File("model.stl"), 0}, FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(options.GetLogText(IoLogInfo::warning).IsEmpty(), !isLost) << last;
    }
}

TEST_F(StlIo, LengthsThatAreKnownBecomeMillimetres) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    // Saves anew at each call, so that a change of the scene's unit reaches the file before the
    // width is measured.
    const auto getWidth = [&] {
        EXPECT_TRUE(Save(*scene, folder.File("scene.stl")));
        C3DTPoint<float> min, max;
        Read(folder.File("scene.stl"))->GetRoot()->GetBoundingBox(0, min, max, 0);
        return max.x - min.x;
    };
    const float own = getWidth();
    // The factor counts centimetres per unit and STL gets millimetres, so the width grows by 2.54
    // * 10 = 25.4. With an uncertain unit the numbers go out unchanged.
    scene->SetScaleFactor(2.54);
    EXPECT_FLOAT_EQ(getWidth(), float(own * 25.4));
    scene->SetUnitUncertain();
    EXPECT_EQ(getWidth(), own);
}

TEST_F(StlIo, LengthsComeBackFromFormatsWithAndWithoutAUnit) {
    const CRef<C3DScene> scene(C3DScene::Create());
    AddNode(*scene, L"Square", MakeSquare());
    ASSERT_TRUE(Save(*scene, folder.File("scene.stl")));
    const auto getWidth = [&](const std::string& name) {
        C3DTPoint<float> min, max;
        Read(folder.File(name))->GetRoot()->GetBoundingBox(0, min, max, 0);
        return max.x - min.x;
    };
    const float width = getWidth("scene.stl");
    // Each number is the width read from that format divided by the width in STL: a width of 1
    // comes back as 0.001 where the format counts in metres.
    const std::pair<const char*, double> cases[] = {{"lwo", 0.001}, {"lxo", 0.001}, {"wrl", 1}, {"3ds", 1}, {"obj", 1}};
    for (const auto& [format, scale] : cases) {
        const std::string name = std::string("scene.") + format;
        ASSERT_TRUE(Save(*Read(folder.File("scene.stl")), folder.File(name))) << format;
        EXPECT_FLOAT_EQ(getWidth(name), float(width * scale)) << format;
        // Export has to undo the factor, so 0.001 from lwo becomes 1 again. That works only if
        // import has noted the format's unit in the scene.
        ASSERT_TRUE(Save(*Read(folder.File(name)), folder.File("back.stl"))) << format;
        EXPECT_FLOAT_EQ(getWidth("back.stl"), width) << format;
    }
}

TEST_F(StlIo, WritesTheWholeSceneAsTrianglesInPlace) {
    const CRef<C3DScene> scene(C3DScene::Create());
    auto* group = AddNode(*scene, L"Group", new C3DGroup);
    Move(group, 0, 0, 7);
    AddNode(*scene, L"Quad", MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}}), group);
    AddNode(*scene, L"Square", MakeSquare());
    ASSERT_TRUE(Save(*scene, folder.File("scene.stl")));
    const std::string bytes = folder.Read("scene.stl");
    // The quad gives two triangles and the square two more. A wrong size ends the test here,
    // before 48 bytes are copied from offset 84.
    ASSERT_EQ(bytes.size(), 84u + 4 * 50);
    float firstFacet[12];
    std::memcpy(firstFacet, bytes.data() + 84, sizeof firstFacet);
    EXPECT_EQ(firstFacet[2], 1) << "normal";
    // Floats 3 to 5 are the first corner, so this is its z: 0 in the mesh, raised to 7 by the
    // group.
    EXPECT_EQ(firstFacet[5], 7) << "height of the first corner";
    // The file is flat, but saving must leave the scene's own tree as it was.
    EXPECT_EQ(Outline(*scene), "Group(Quad) Square");
}
