/*
 * Checks what becomes of Maya scenes when they are turned into a C3DScene and back, either
 * directly with ReadMayaFile, WriteMayaFile and UpdateMayaFile or through the Read and Save of the
 * format layer. Small scenes are joined from pieces of Maya text, and results are mostly compared
 * through Describe, which does not depend on the order of faces or points. Expected numbers
 * reflect the change of axes: a Maya point (x, y, z) arrives as (x, -z, y), and v becomes 1 - v.
 * The fixture's log is replaced by each of its direct reads, so a check of it has to follow the
 * read it is about.
 */
#include "mayaconverter/conversion/MayaConverter.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "mayaconverter/conversion/MayaFiles.h"
#include "platform/maya/MayaFile.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"
#include "tests/support/SourceFolder.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

using namespace testing;

namespace {

/// The square (0, 0, 0) to (1, 1, 0) as two triangles.
std::string Square(const std::string& name, const std::string& parent, const std::string& first = "",
                   const std::string& second = "") {
    // A negative number in a face is an edge walked backwards: -5 is edge 4, since -n - 1 gives 4.
    // So the first triangle has the corners 0, 1, 2 and the second, from edges 4, 2, 3, the
    // corners 0, 2, 3. The arguments first and second go right behind their face, where UV (mu)
    // and colour (mc) indices belong.
    return "createNode mesh -n \"" + name + "\" -p \"" + parent + R"(";
setAttr ".vt[0:1]" 0 0 0 1 0 0; setAttr ".vt[2:3]" 1 1 0 0 1 0; setAttr ".ed[0:4]" 0 1 0 1 2 0 2 3 0 3 0 0 0 2 1;
setAttr -s 2 -ch 6 ".fc[0:1]" -type "polyFaces" f 3 0 1 -5 )" +
           first + " f 3 4 2 3 " + second + ";\n";
}
// A createNode makes its node the current one, so a setAttr ".x" appended to this text applies to
// this transform until another node is created.
std::string Transform(const std::string& name, const std::string& parent = "") {
    return "createNode transform -n \"" + name + (parent.empty() ? "" : "\" -p \"" + parent) + "\";\n";
}

std::vector<C3DSceneNode*> GetMeshes(const C3DScene& scene) {
    std::vector<C3DSceneNode*> nodes;
    // Hidden nodes are included, which the tests of visibility rely on.
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON)) nodes.push_back(node);
    return nodes;
}
// An index beyond the meshes throws and fails the test. The reference is into the scene, which has
// to outlive it.
C3DGeomObject& GetMesh(const C3DScene& scene, size_t index = 0) { return *GetMeshes(scene).at(index)->GetGeomObject(); }

/// Each corner of each face with all that is said of it, whatever the order of the lists.
std::multiset<std::string> Describe(const C3DScene& scene) {
    std::multiset<std::string> corners;
    for (const C3DSceneNode* node : GetMeshes(scene)) {
        const C3DGeomObject& object = *node->GetGeomObject();
        for (int face = 0; face < object.GetFaceNbr(); face++) {
            for (size_t k = 0; k < object.GetFaceList()->GetCorners(face).size(); k++) {
                std::string text;
                const auto add = [&](const CPointList& values, const CFaceList& faces) {
                    C4DPoint value;
                    // Where a channel says nothing about this face, only the bar is added, so the
                    // columns behind it keep their places.
                    if (faces.IsValid(face)) values.To4DPoint(faces.GetCorners(face)[k], value);
                    // Values are rounded to hundredths, which hides small float errors of a round
                    // trip. A full colour component of 255 shows as 25500.
                    for (int i = 0; i < value.count; i++) text += std::to_string(std::lround(value.v[i] * 100)) + ' ';
                    text += "| ";
                };
                add(*object.GetPointList(), *object.GetFaceList());
                for (const _Channel3DType type : {CHANNEL_UVW, CHANNEL_VC, CHANNEL_SPEC_NORMAL})
                    for (const CChannel* channel : WalkChannels(object.GetChannels(), type))
                        add(*channel->GetPointList(), *channel->GetFaceList());
                // Faces without a material have the scene's plain grey one, which is written like any other.
                const C3DMaterial* material = scene.GetMaterialByID(object.GetFaceList()->GetMaterials()[face]);
                if (material->GetDiffuseMaps() || material->GetDiffuseColor() != CRGBColor(192, 192, 192)) {
                    text += ToUtf8(material->GetDiffuseColor().GetRGBString());
                    // The index of the UV channel follows the file name, so a texture that moves
                    // to another UV set changes the text, while a mere change of channel ids does
                    // not.
                    if (const CMaterialMap* map = material->GetDiffuseMaps())
                        text += ToUtf8(map->GetFileName()) + std::to_string(object.GetChannels()->GetChannelIndex(
                                                                 map->GetChannelID(), CHANNEL_UVW, true));
                }
                corners.insert(text);
            }
        }
    }
    return corners;
}

/// Two UV sets, one of them on one face only; colours on part of a face; a material for each face, one textured.
const std::string kRich =
    Transform("t") + Square("s", "t", "mu 0 3 0 1 2 mu 2 3 0 0 1 mc 0 3 0 -1 0", "mu 0 3 0 2 1") + R"(
setAttr ".uvst[0].uvsn" -type "string" "map1"; setAttr ".uvst[0].uvsp[0:2]" -type "float2" 0 0 1 0 1 0.25;
setAttr ".uvst[1].uvsn" -type "string" "empty";
setAttr ".uvst[2].uvsn" -type "string" "detail"; setAttr ".uvst[2].uvsp[0:1]" -type "float2" 5 5 6 6;
setAttr ".clst[0].clsn" -type "string" "paint"; setAttr ".clst[0].rprt" 1; setAttr ".clst[0].clsp[0]" 0.5;
setAttr ".n[0:5]" -type "float3" 0.6 0 0.8 1e20 1e20 1e20 0 0 1 0 0 1 0 0 1 0 0 1;
setAttr ".iog[0].og[0].gcl" -type "componentList" 1 "f[0]"; setAttr ".iog[0].og[1].gcl" -type "componentList" 1 "f[1]";
createNode blinn -n "b"; setAttr ".it" -type "float3" 0.25 0.5 0.75; createNode shadingEngine -n "bSG";
createNode phong -n "p"; setAttr ".c" -type "float3" 1 0 0.5; createNode shadingEngine -n "pSG";
createNode file -n "f"; setAttr ".ftn" -type "string" ("a \"b\"" + ";%.png");
createNode gammaCorrect -n "g"; createNode place2dTexture -n "place"; createNode uvChooser -n "choose";
connectAttr "f.oc" "g.v"; connectAttr "g.o" "b.c"; connectAttr "place.o" "f.uv"; connectAttr "choose.ouv" "place.uv";
connectAttr "s.uvst[2].uvsn" "choose.uvs[0]"; connectAttr "b.oc" "bSG.ss"; connectAttr "p.oc" "pSG.ss";
connectAttr "s.iog.og[0]" "bSG.dsm" -na; connectAttr "s.iog.og[1]" "pSG.dsm" -na;
)";

class MayaConverter : public FormatTest {
protected:
    // The same file is overwritten by each call, so a scene whose source text is needed later has
    // to be written under another name.
    CRef<C3DScene> ReadText(const std::string& text) { return ReadFile(folder.Write("in.ma", text)); }
    CRef<C3DScene> ReadFile(const CString& path) { return CRef(ReadMayaFile(path, log = CIoOptions(true))); }
    std::string GetLog() const { return ToUtf8(log.GetLogText(255)); }

    CIoOptions log{true};
};

}

TEST_F(MayaConverter, BuildsGroupsOfWhatIsVisible) {
    // There are three ways of not being seen here: "input" is an intermediate object, "two" is
    // hidden by its own transform, and "unseen" by a transform further up. The first is dropped,
    // the second is kept as a hidden node, and the third is left out and named in the log.
    const CRef<C3DScene> scene =
        ReadText(Transform("outer") + "setAttr \".t\" 1 2 3;" + Transform("inner", "outer") + Transform("a", "inner") +
                 Square("one", "a") + Square("input", "a") + "setAttr \".io\" yes;" + Transform("b", "inner") +
                 "setAttr \".v\" no;" + Square("two", "b") + Transform("off") + "setAttr \".v\" no;" +
                 Transform("c", "off") + Square("unseen", "c") + Transform("d", "off"));
    ASSERT_TRUE(scene);
    ASSERT_EQ(GetMeshes(*scene).size(), 2u);
    // These are the group "inner" and the two meshes. The transform "outer" has a single child and
    // gets no node of its own; its translation ends up in the points.
    EXPECT_EQ(scene->GetNodeNbr(), 3);
    C3DSceneNode* const one = GetMeshes(*scene)[0];
    EXPECT_EQ(scene->GetParent(one)->GetName(), L"inner");
    CString path;
    one->GetCustomData().GetString(kMayaDagPath, path);
    EXPECT_EQ(path, L"|outer|inner|a|one");
    // The corner at the origin moves by (1, 2, 3), which is (1, -3, 2) in the axes of the scene.
    EXPECT_EQ(GetFirstPoint(one), C3DTPoint<float>(1, -3, 2));
    EXPECT_FALSE(one->IsFlagSet(NODE_HIDDEN));
    EXPECT_TRUE(GetMeshes(*scene)[1]->IsFlagSet(NODE_HIDDEN)) << "as its own transform";
    EXPECT_THAT(GetLog(), StartsWith("Hidden meshes are left out: unseen."));
}

TEST_F(MayaConverter, ShowsWhatAnInstancerRepeats) {
    const CRef<C3DScene> scene = ReadText(Transform("leaf") + "setAttr \".v\" no;" + Square("s", "leaf") +
                                          "createNode instancer -n \"tree\"; connectAttr \"leaf.m\" \"tree.inh[0]\";");
    ASSERT_TRUE(scene);
    // The transform itself is switched off, but its connection to the instancer makes it count as
    // visible.
    EXPECT_FALSE(GetMeshes(*scene)[0]->IsFlagSet(NODE_HIDDEN));
}

TEST_F(MayaConverter, CallsMeshesAfterTheirTransformsAndTellsThatThoseGo) {
    // The second round adds a rotate pivot, which cannot be kept on saving; only then may the
    // warning appear.
    for (const std::string pivot : {"", "setAttr \".rp\" 1 0 0;"}) {
        const CString file = folder.Write("in.ma", "//Maya ASCII 2018 scene\n" + Transform("wheel") + pivot +
                                                       Square("wheelShape", "wheel") + Transform("pair") +
                                                       Square("one", "pair") + Square("two", "pair"));
        const CRef<C3DScene> scene = Read(file);
        ASSERT_TRUE(scene);
        // A mesh alone under its transform takes the transform's name. Two under one transform
        // keep their own and get a group named after it.
        EXPECT_EQ(Outline(*scene), "pair(one two) wheel");
        CSceneExportOptions options;
        // Saves over the file that was read, through C3DIo so that the options with their log can
        // be looked at afterwards.
        ASSERT_TRUE(C3DIo(CFileNameSpec(file, 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(options.GetLogText(IoLogInfo::warning).Find(L"pivots and transformations") >= 0, !pivot.empty());
        // The scene calls the mesh "wheel", but the shape in the file must keep its old name.
        EXPECT_THAT(folder.Read("in.ma"), HasSubstr("mesh -n \"wheelShape\""));
    }
}

TEST_F(MayaConverter, ReadsSetsNormalsAndMaterials) {
    const CRef<C3DScene> scene = ReadText(kRich);
    ASSERT_TRUE(scene);
    const std::string textured = "RGB: 192 192 192a \"b\";%.png1", plain = "| | 0 -100 0 | RGB: 255 0 127";
    // The columns are point, UV set "map1", UV set "detail", colour, normal and material; the set
    // "empty" has no coordinates and gets no column. Corner two of the first face has colour index
    // -1, so it is opaque white, and the normal 1e20, which stands for none, so it gets that of
    // the face. The second face has neither "detail" nor colours, hence its two lone bars.
    EXPECT_THAT(Describe(*scene),
                UnorderedElementsAre(
                    "0 0 0 | 0 100 0 | 500 -400 0 | 25500 25500 25500 12700 | 60 -80 0 | " + textured,
                    "100 0 0 | 100 100 0 | 500 -400 0 | 25500 25500 25500 25500 | 0 -100 0 | " + textured,
                    "100 0 100 | 100 75 0 | 600 -500 0 | 25500 25500 25500 12700 | 0 -100 0 | " + textured,
                    "0 0 0 | 0 100 0 | " + plain, "100 0 100 | 100 75 0 | " + plain, "0 0 100 | 100 100 0 | " + plain));
    // Materials are named after the shading group, not the shader. The blinn's transparency (0.25,
    // 0.5, 0.75) is reduced to a single factor, 0.5.
    EXPECT_NEAR(scene->GetMaterialByName(L"bSG")->GetSpecularFactor(), 0.706, 1e-6);
    EXPECT_NEAR(scene->GetMaterialByName(L"bSG")->GetTransparencyFactor(), 0.5, 1e-6);
    EXPECT_NEAR(scene->GetMaterialByName(L"pSG")->GetSpecularFactor(), 0.2, 1e-6);
}

TEST_F(MayaConverter, InstancesHaveTheirOwnPlaceAndMaterialInBothKindsOfBinaryFiles) {
    for (const char* name : {"binary4", "binary8"}) {
        const CRef<C3DScene> scene =
            ReadFile(FromUtf8((SourceFolder() / "fuzz/mayaconverter/samples/MayaFiles" / name).native()));
        ASSERT_TRUE(scene) << GetLog();
        EXPECT_EQ(Describe(*scene).size(), 6u);
        // The same corner has to turn up twice: at x = 12 in red and at x = 2 without a colour.
        EXPECT_THAT(Describe(*scene), IsSupersetOf({"1200 0 0 | 100 100 0 | 0 -100 0 | RGB: 255 0 0",
                                                    "200 0 0 | 100 100 0 | 0 -100 0 | "}));
    }
}

TEST_F(MayaConverter, HolesStayOpenAndMirroredFacesLookOutwards) {
    const CRef<C3DScene> scene = ReadText(Transform("t") + R"(setAttr ".sx" -1; createNode mesh -n "m" -p "t";
setAttr ".vt[0:9]" 0 0 0 10 0 0 10 10 0 0 10 0  2 2 0 2 4 0 4 2 0  6 2 0 8 2 0 6 4 0;
setAttr ".ed[0:9]" 0 1 0 1 2 0 2 3 0 3 0 0  4 5 0 5 6 0 6 4 0  7 8 0 8 9 0 9 7 0;
setAttr ".fc[0:1]" -type "polyFaces" f 3 -7 -6 -5 f 4 0 1 2 3 h 3 4 5 6 h 3 7 8 9;)");
    ASSERT_TRUE(scene);
    const C3DGeomObject& mesh = GetMesh(*scene);
    const auto points = mesh.GetPointList()->GetPoints();
    double area = 0;
    for (const std::vector<int>& face : GetFaces(mesh)) {
        ASSERT_EQ(face.size(), 3u);
        // The cross product of a triangle that looks outwards points along -y, so its part is
        // positive. One turned the wrong way by the mirroring would come out negative.
        const double part = -Cross(points[face[1]] - points[face[0]], points[face[2]] - points[face[0]]).y / 2;
        EXPECT_GE(part, 0);
        area += part;
    }
    // The square has 100 units, and each of the two triangular holes takes 2 away. The first face
    // runs along the edges 6, 5 and 4 backwards and so fills the first hole again: 100 - 2 - 2 + 2
    // = 98.
    EXPECT_EQ(area, 98) << "one of the holes is filled by a face of its own";
    EXPECT_THAT(Describe(*scene), Each(EndsWith("| 0 -100 0 | ")));
}

TEST_F(MayaConverter, FollowsHistory) {
    const CRef<C3DScene> scene = ReadText(Transform("t") + R"(createNode mesh -n "m" -p "t"; setAttr ".pt[0].px" 100;
createNode polyPlane -n "p"; setAttr ".sw" 2; setAttr ".sh" 1; createNode polyTweak -n "w"; setAttr ".tk[0]" 1 0 0;
createNode transformGeometry -n "g"; setAttr ".txf" -type "matrix" 10 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1;
createNode groupParts -n "parts"; setAttr ".ic" -type "componentList" 1 "f[1]"; createNode groupId -n "id";
createNode skinCluster -n "k"; connectAttr "p.out" "w.ip"; connectAttr "w.out" "g.ig"; connectAttr "g.og" "parts.ig";
connectAttr "parts.og" "k.ip[1].ig"; connectAttr "k.og[1]" "m.i"; connectAttr "id.id" "parts.gi";
connectAttr "id.id" "m.iog.og[0].gid"; connectAttr "m.iog.og[0]" ":initialShadingGroup.dsm" -na;)");
    ASSERT_TRUE(scene);
    // The first point of the plane has x = -0.5. The tweak adds 1, the matrix scales by 10 and the
    // mesh's own .pt adds 100: (-0.5 + 1) * 10 + 100 = 105. Another order of the steps would give
    // another number.
    EXPECT_EQ(GetFirstPoint(GetMeshes(*scene)[0]), C3DTPoint<float>(105, -0.5, 0));
    // The groupParts node picks face 1, so just its four corners have the grey of the initial
    // shading group, 0.5 * 255 cut to 127.
    EXPECT_THAT(Describe(*scene), Contains(EndsWith("RGB: 127 127 127")).Times(4));
    // The skinCluster is not computed; its input is passed on and the mesh is named in the log.
    EXPECT_THAT(GetLog(), HasSubstr("undeformed: m."));
}

TEST_F(MayaConverter, MaterialsFollowTheFacesThroughHistory) {
    const CRef<C3DScene> scene = ReadText(Transform("t") + R"(createNode mesh -n "m" -p "t";
createNode polyPlane -n "p"; setAttr ".sw" 4; setAttr ".sh" 1; createNode groupId -n "id"; createNode groupParts -n "g";
setAttr ".ic" -type "componentList" 1 "f[2]"; createNode deleteComponent -n "d"; setAttr ".dc" -type "componentList" 1 "f[0]";
createNode lambert -n "red"; setAttr ".c" 1 0 0; createNode shadingEngine -n "redSG"; connectAttr "red.oc" "redSG.ss";
connectAttr "p.out" "g.ig"; connectAttr "id.id" "g.gi"; connectAttr "g.og" "d.ig"; connectAttr "d.og" "m.i";
connectAttr "id.id" "m.iog.og[0].gid"; connectAttr "m.iog.og[0]" "redSG.dsm" -na; createNode nurbsSurface -n "s" -p "t";
setAttr ".cc" -type "nurbsSurface" 1 1 0 0 no 2 0 1 2 0 1 4 0 0 9 0 1 9 1 0 9 1 1 9; connectAttr "s.iog" "redSG.dsm" -na;)");
    ASSERT_TRUE(scene) << GetLog();
    EXPECT_EQ(GetLog(), "");
    const std::multiset<std::string> corners = Describe(*scene);
    // Four corners belong to the plane's face 2 and four to the flat NURBS patch, which has the
    // same shading group.
    EXPECT_EQ(std::ranges::count_if(corners, [](auto& corner) { return corner.ends_with("RGB: 255 0 0"); }), 8);
    // Deleting face 0 makes face 2 the second face. The red must move with it and stay between x =
    // 0 and x = 0.25; kept by number, it would land one face further on.
    EXPECT_THAT(corners, Contains(AllOf(StartsWith("25 50 0 "), EndsWith("RGB: 255 0 0"))));
    EXPECT_THAT(corners, Contains(AllOf(StartsWith("100 -900 100 "), EndsWith("RGB: 255 0 0"))));
}

TEST_F(MayaConverter, NamesWhatItLeavesOut) {
    std::string doubling = Transform("n0");
    for (int i = 1; i < 40; i++) {
        const std::string above = "n" + std::to_string(i - 1), next = "n" + std::to_string(i);
        // The next node gets two parents, so the number of paths doubles with each round and
        // reaches 2^39 for the last node. Following them one by one would not end in useful time.
        doubling += Transform("l" + next, above) + Transform("r" + next, above) + Transform(next, "l" + next) +
                    "parent -add " + next + " r" + next + ";";
    }
    // A mesh without geometry of its own. Most cases below give it a source or data that cannot be
    // used.
    const std::string lost = Transform("u") + R"(createNode mesh -n "lost" -p "u";)";
    // The cases cover history that is not computed, a loop in the connections, edge numbers and
    // counts beyond the data, and indices so large that they must be refused before memory is
    // reserved for them. A problem in one mesh costs just that mesh, whereas excessive size costs
    // the whole scene.
    const struct {
        std::string text;
        const char* told;
        bool keepsTheRest = true;
    } cases[] = {
        {lost + R"(createNode polyBevel -n "b"; connectAttr "b.out" "lost.i";)", "convert to polygons in Maya): lost."},
        {lost +
             R"(setAttr ".pt[99]" 1 0 0; createNode polyCube -n "c"; createNode polyBevel -n "b"; connectAttr "c.out" "b.ip";
connectAttr "b.out" "lost.i";)",
         "convert to polygons in Maya): lost."},
        {lost + R"(createNode groupParts -n "b"; connectAttr "b.og" "lost.i"; connectAttr "lost.o" "b.ig";)",
         "Damaged"},
        {lost + R"(createNode polyPlatonic -n "b"; setAttr ".primitive" 1; connectAttr "b.output" "lost.i";)",
         "convert to polygons in Maya): lost."},
        {Transform("u") + R"(createNode nurbsSurface -n "lost" -p "u";)", "convert to polygons in Maya): lost."},
        {Square("lost", "t", "f 3 0 1 77"), "Damaged meshes are left out: lost."},
        {Square("lost", "t", "f 2000000000 0 1"), "Damaged meshes are left out: lost."},
        {R"(curve -n "line" -d 1 -p 0 0 0 -p 1 0 0;)", "Curves are left out: line."},
        {lost + R"(setAttr ".vt[0:9]" 1 2)", "Cut short"},
        {"parent -add t s; parent -add t t;", ""},
        {lost + R"(setAttr ".vt[2000000000]" 1 2 3;)", "far more geometry", false},
        {lost + R"(createNode polySphere -n "b"; setAttr ".sa" 1e9; connectAttr "b.out" "lost.i";)", "far more", false},
        {doubling, "far more geometry", false},
        {R"(select -ne s; setAttr ".v" 0;)", "no visible polygon mesh", false},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = ReadText(Transform("t") + Square("s", "t") + c.text);
        EXPECT_EQ(scene ? scene->GetFaceNbr() : 0, c.keepsTheRest ? 2 : 0) << c.text;
        // An empty text is found in any log, so the case with a node parented to itself checks
        // only that the square survives.
        EXPECT_THAT(GetLog(), HasSubstr(c.told));
    }
}

TEST_F(MayaConverter, CopesWithFilesCutAnywhere) {
    for (const auto& sample :
         std::filesystem::directory_iterator(SourceFolder() / "fuzz/mayaconverter/samples/MayaFiles")) {
        std::ifstream in(sample.path(), std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(in), {}};
        // Cutting at steps of 7 bytes ends the file inside numbers, strings and binary chunks
        // alike. Either a scene or a message must come of it; a failure without a word is what
        // this catches.
        for (size_t length = 0; length < bytes.size(); length += 7)
            EXPECT_TRUE(ReadText(bytes.substr(0, length)) || !GetLog().empty()) << sample << length;
    }
}

TEST_F(MayaConverter, WhatGoesThroughTheProgramComesBackTheSame) {
    // The extra parent makes a second instance of the mesh, so the scene has four faces while the
    // file's own mesh has two.
    const CRef<C3DScene> scene = Read(folder.Write("in.ma", kRich + Transform("u") + "parent -add s u;"));
    ASSERT_TRUE(scene);
    // The folder ends in .mb on purpose: the format has to follow from the name of the file, not
    // from the rest of the path.
    ASSERT_TRUE(Save(*scene, folder.Write("a.mb/out.ma", "old")));
    const CRef<C3DScene> back = Read(folder.File("a.mb/out.ma"));
    ASSERT_TRUE(back);
    EXPECT_EQ(Describe(*back), Describe(*scene));
    // The counts show that the mesh is written compactly: 2 faces with 6 corners need 5 edges,
    // because the diagonal is shared.
    EXPECT_THAT(folder.Read("a.mb/out.ma"), AllOf(HasSubstr("\"detail\""), HasSubstr("-s 2 -ch 6 \".fc[0:1]\""),
                                                  HasSubstr("-s 5 \".ed[0:4]\""), HasSubstr("-s 6 \".n[0:5]\"")));

    // Binary files are not written, whatever the case of the extension, and the file already there
    // must stay as it was.
    EXPECT_FALSE(Save(*scene, folder.Write("out.MB", "old")));
    EXPECT_EQ(result, IO_WRONG_OPTIONS);
    EXPECT_EQ(folder.Read("out.MB"), "old");
    EXPECT_FALSE(Save(*scene, folder.File("missing/out.ma")));

    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("plain.ma"), "MYAS"_4cc), FILE_PARSER_SILENT)
                    .Save(false, scene.Get(), nullptr));
    EXPECT_EQ(Read(folder.File("plain.ma"))->GetFaceNbr(), 4);
}

TEST_F(MayaConverter, MaterialsAndTheLieOfTheirTexturesSurvive) {
    const CRef<C3DScene> scene = ReadText(Transform("t") + Square("s", "t", "mu 0 3 0 1 2", "mu 0 3 0 2 1") + R"(
setAttr ".uvst[0].uvsn" -type "string" "map1"; setAttr ".uvst[0].uvsp[0:2]" -type "float2" 0 0 1 0 1 0.25;
setAttr ".iog[0].og[0].gcl" -type "componentList" 1 "f[0]"; setAttr ".iog[0].og[1].gcl" -type "componentList" 1 "f[1]";
createNode lambert -n "b"; createNode shadingEngine -n "bSG"; createNode file -n "f"; setAttr ".ftn" -type "string" "a";
createNode place2dTexture -n "p"; setAttr ".re" -type "float2" 2.5 3; setAttr ".of" -type "float2" 0.1 0.2;
setAttr ".r" 90; createNode lambert -n "k"; setAttr ".c" -type "float3" 0 0 0; createNode shadingEngine -n "kSG";
connectAttr "f.oc" "b.c"; connectAttr "p.o" "f.uv"; connectAttr "b.oc" "bSG.ss"; connectAttr "k.oc" "kSG.ss";
connectAttr "s.iog.og[0]" "bSG.dsm" -na; connectAttr "s.iog.og[1]" "kSG.dsm" -na;)");
    ASSERT_TRUE(scene);
    const auto getMaterial = [](const C3DScene& of, size_t face) {
        return of.GetMaterialByID(std::as_const(*GetMesh(of).GetFaceList()).GetMaterials()[face]);
    };
    // In hundredths, and without whole pictures.
    const auto getPlaces = [&](const C3DScene& of) {
        const CMaterialMap& map = *getMaterial(of, 0)->GetDiffuseMaps();
        const CChannel& channel = *GetMesh(of).GetChannelByID(map.GetChannelID(), CHANNEL_UVW);
        std::vector<std::pair<long, long>> places;
        for (const int corner : std::as_const(*channel.GetFaceList()).GetCorners(0)) {
            const auto& uv = *static_cast<const CUVWPoint*>(channel.GetPointList()->ElementAt(corner));
            const C3DTPoint<float> place({uv.u, uv.v, 0}, GetTextureMatrix(map, 0));
            // Adding 1e4, a hundred whole pictures, keeps the sum positive, as % would give a
            // negative remainder otherwise. A place of -0.1 becomes 9990 and then 90.
            places.emplace_back(std::lround(place.x * 100 + 1e4) % 100, std::lround(place.y * 100 + 1e4) % 100);
        }
        return places;
    };
    // (1, 0) becomes (2.6, 0.2), which a quarter turn about (0.5, 0.5) takes to (0.8, 2.6), and v points down here.
    EXPECT_THAT(getPlaces(*scene), ElementsAre(Pair(80, 90), Pair(80, 40), Pair(5, 40)));
    // The second round skews the texture, which a place2dTexture cannot express.
    for (const bool isAskew : {false, true}) {
        C4x4TMatrix<float> matrix;
        matrix[0][1] = 0.32f;
        if (isAskew) getMaterial(*scene, 0)->GetDiffuseMaps()->SetMatrix(0, matrix);
        ASSERT_TRUE(Save(*scene, folder.File("out.ma")));
        const CRef<C3DScene> back = Read(folder.File("out.ma"));
        // Taken from the scene after the matrix was set, so the skewed placement is what has to
        // come back.
        EXPECT_EQ(getPlaces(*back), getPlaces(*scene));
        // A plain placement returns as a matrix of the map. A skewed one returns without any, so
        // it must have gone into the UV coordinates themselves.
        EXPECT_EQ(getMaterial(*back, 0)->GetDiffuseMaps()->GetKeyNbr() > 0, !isAskew);
        // Black was set explicitly in the source and must not turn into a default colour on the
        // way.
        EXPECT_EQ(getMaterial(*back, 1)->GetDiffuseColor(), CRGBColor(0, 0, 0));
    }
}

TEST_F(MayaConverter, ProjectedTexturesGetCoordinates) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial& material = *scene->CreateNewMaterial();
    // The map has no UV channel but a planar projection, and a file can carry that only as
    // coordinates worked out for the corners.
    material.AddMaterialMap(L"a.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_PLANAR)->SetAxis(MAP_AXIS_Z);
    C3DObject* const square = MakeSquare();
    std::ranges::fill(square->GetFaceList()->GetMaterials(), material.GetMaterialID());
    AddNode(*scene, L"Square", square);
    ASSERT_TRUE(Save(*scene, folder.File("out.ma")));
    // The corner (1, 1, 0) belongs to both triangles and must get u = 1.5 and v = -0.5 in each.
    EXPECT_THAT(Describe(*Read(folder.File("out.ma"))), Contains(HasSubstr("100 100 0 | 150 -50 0 | ")).Times(2));
}

TEST_F(MayaConverter, WritesLegalNamesUnnamedChannelsAndAnyNumberOfUsers) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* const material = scene->CreateNewMaterial();
    material->SetDiffuseColor(0, {1, 2, 3});
    // Quote and semicolon would end the string and the command in the file. Each illegal character
    // becomes an underscore and a leading digit gets a prefix, which gives "Mat1___quit_".
    material->SetName(L"1\"; quit;");
    // The objects share one name, so the writer has to number them, and all of them use the same
    // material.
    for (int i = 0; i < 120; i++) {
        C3DObject* const object =
            MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 1}}, {{0, 1, 3}, {0, 1, 2}, {1, 3, 2}});
        // Skipped faces are not written. Of the three faces two remain, which makes the 6 corners
        // per object expected below.
        object->GetFaceList()->SetFaceFlags(0, FACE_SKIPPED, true);
        object->GetFaceList()->GetMaterials()[2] = material->GetMaterialID();
        // Two channels without names, told apart by u = 1 and u = 2. The writer has to call them
        // "map1" and "map2" and keep their order.
        for (const float u : {1, 2}) {
            auto* const channel = new CUVWChannel;
            channel->GetUVWPointList()->Add({u, 0, 0});
            channel->GetFaceList()->SetTriangles(3);
            object->AddChannel(channel);
        }
        AddNode(*scene, L"3 boxes", object);
    }
    ASSERT_EQ(WriteMayaFile(folder.File("out.ma"), *scene, log), IO_SUCCESS);
    EXPECT_THAT(folder.Read("out.ma"), AllOf(HasSubstr("-n \"Obj3_boxes119\""), HasSubstr("phong -n \"Mat1___quit_\""),
                                             HasSubstr("\"map1\""), HasSubstr("\"map2\"")));
    const auto corners = Describe(*ReadFile(folder.File("out.ma")));
    EXPECT_THAT(corners, AllOf(SizeIs(120 * 6), Each(HasSubstr("| 100 0 0 | 200 0 0 |")),
                               Contains(HasSubstr("RGB: 1 2 3")).Times(120 * 3)));
}

TEST_F(MayaConverter, MaterialsStayAsManyAndKeepTheirNames) {
    CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial& glass = *scene->CreateNewMaterial();
    glass.SetName(L"Glass");
    glass.AddMaterialMap(L"a.png", 7, MAP_DIFFUSE, PROJECTION_UV);
    // One object is called like the material, so their names compete in the file. Neither that nor
    // the two users may split or rename the material.
    for (const wchar_t* name : {L"Glass", L"Window"}) {
        C3DObject* const square = MakeSquare();
        std::ranges::fill(square->GetFaceList()->GetMaterials(), glass.GetMaterialID());
        auto* const channel = new CUVWChannel(7);
        channel->GetUVWPointList()->Add({0, 0, 0});
        channel->GetFaceList()->SetTriangles(square->GetFaceNbr());
        square->AddChannel(channel);
        AddNode(*scene, name, square);
    }
    // Repeated because a small change may add up: a suffix attached at each pass would show as
    // "GlassSGSG" in the second one.
    for (int i = 0; i < 3; i++) {
        ASSERT_EQ(WriteMayaFile(folder.File("out.ma"), *scene, log), IO_SUCCESS);
        scene = ReadFile(folder.File("out.ma"));
        EXPECT_EQ(scene->GetMaterialNumber(), 1) << i;
        EXPECT_TRUE(scene->GetMaterialByName(L"GlassSG")) << i;
        for (const C3DSceneNode* node : GetMeshes(*scene)) {
            const C3DGeomObject& mesh = *node->GetGeomObject();
            const C3DMaterial* const material = scene->GetMaterialByID(mesh.GetFaceList()->GetMaterials()[0]);
            // The material's channel id has to be found in both meshes, or the texture would be
            // lost on one of them.
            EXPECT_TRUE(mesh.GetChannelByID(material->GetDiffuseMaps()->GetChannelID(), CHANNEL_UVW)) << i;
        }
    }
}

TEST_F(MayaConverter, WritesGroupsWithTheirVisibility) {
    const CRef<C3DScene> scene =
        ReadText(Transform("g") + Transform("a", "g") + Square("one", "a") + Transform("b", "g") + Square("two", "b"));
    C3DSceneNode* const group = scene->GetParent(GetMeshes(*scene).at(0));
    group->SetName(L"3 boxes");
    group->SetFlag(NODE_HIDDEN, true);
    ASSERT_EQ(WriteMayaFile(folder.File("out.ma"), *scene, log), IO_SUCCESS);
    CMayaFile file;
    file.Open(folder.File("out.ma"));
    // The path leads through the group, a transform for the mesh and its shape; the group's
    // leading digit gets a prefix as the names of objects do.
    const CMayaPath path = file.graph.Find("|Group3_boxes|b|bShape");
    ASSERT_EQ(path.nodes.size(), 3u);
    EXPECT_EQ(path.nodes[0]->children.size(), 2u);
    EXPECT_EQ(path.nodes[0]->GetNumber("v", 1), 0);
    EXPECT_EQ(path.GetNode()->GetNumber("v", 1), 1) << "the meshes keep their own";

    // Now the other way round: the group is shown and one mesh in it hidden. Such a mesh has to
    // come back as a hidden node instead of being left out.
    group->SetFlag(NODE_HIDDEN, false);
    GetMeshes(*scene)[1]->SetFlag(NODE_HIDDEN, true);
    ASSERT_EQ(WriteMayaFile(folder.File("out.ma"), *scene, log), IO_SUCCESS);
    const CRef<C3DScene> again = ReadFile(folder.File("out.ma"));
    ASSERT_EQ(GetMeshes(*again).size(), 2u) << "a hidden mesh is not lost";
    EXPECT_TRUE(GetMeshes(*again)[1]->IsFlagSet(NODE_HIDDEN));
}

TEST_F(MayaConverter, UpdateReplacesMeshesAndKeepsTheRest) {
    // A comment and a string with a semicolon in it, both of which have to be copied to the new
    // file as they stand.
    const std::string kept = "// mine\ncreateNode script -n \"x\";\n\tsetAttr \".b\" -type \"string\" \"a;b\";\n";
    // Millimetres, a rotation and a mirroring scale all lie between the points of "made" and the
    // scene. The mesh also has tweaks and history, which must not be applied on top of the new
    // points.
    const CString source = folder.Write("in.ma", "currentUnit -l mm;" + kRich + kept + Transform("u") + R"(
setAttr ".t" 10 20 30; setAttr ".r" 0 90 0; setAttr ".s" -2 1 3; createNode mesh -n "made" -p "u"; setAttr ".pt[0]" 1 1 1;
createNode polyCube -n "cube"; connectAttr "cube.out" "made.i";
// End
)");
    const CRef<C3DScene> scene = ReadFile(source);
    GetMesh(*scene).Triangulate(0xFFFF);
    GetMesh(*scene, 1).GetPointList()->GetPoints()[0].x = 7;
    // Described after both edits but before the swap of coordinates, so the updated file must
    // contain the edits and come out in the usual axes.
    const auto expected = Describe(*scene);
    scene->SwapCoordinates(0x44);
    ASSERT_EQ(UpdateMayaFile(folder.File("out.ma"), source, *scene, log), IO_SUCCESS);
    // The cube node stays in the file, but its connection to the mesh has to go, or history would
    // replace the new points again.
    EXPECT_THAT(folder.Read("out.ma"),
                AllOf(HasSubstr(kept), HasSubstr("polyCube"), Not(HasSubstr("made.i\"")), EndsWith("// End\n")));
    EXPECT_EQ(Describe(*ReadFile(folder.File("out.ma"))), expected);
}

TEST_F(MayaConverter, SelectionsLimitsAndObjectGroupsOfSingleMeshes) {
    CMayaFile file;
    file.Read(Transform("t") + Square("s", "t") + Transform("u") + Square("other", "u"), "");
    CMayaGraph& graph = file.graph;
    // The selection names the transform though it is meant for the mesh below it, and 99 lies
    // beyond the four points and has to be ignored.
    graph.selection = {{graph.Find("t"), CMayaSelected::points, {2, 99}}};
    CMayaConverter converter(graph, MAYA_POINT_SELECTION | MAYA_INVERT_SELECTION | MAYA_OBJECT_GROUPS, log);
    converter.ReadDag();
    const CRef<C3DScene> scene(converter.TakeScene());
    C3DGeomObject& object = GetMesh(*scene);
    // The selection is inverted: with point 2 selected, the other three are marked. The second
    // mesh is not selected at all and gets no marks.
    EXPECT_EQ(object.GetPointList()->GetNumberOfPoints(kMayaMarkedPoint, true), 3);
    EXPECT_EQ(GetMesh(*scene, 1).GetPointList()->GetNumberOfPoints(kMayaMarkedPoint, true), 0);
    // The scene was taken away above, so the converter fills another one, which holds just the
    // selected mesh.
    converter.ReadSelection();
    EXPECT_EQ(converter.GetScene()->GetNodeNbr(), 1);

    object.GetFaceList()->GetMaterials()[0] = 7;
    // The same object is refused with the limits 3 and -1; with 3 and 1 a mesh with one of its two
    // faces is made.
    converter.SetLimits(3, -1);
    EXPECT_FALSE(converter.CreateMesh(object, graph.Create("transform", "v")));
    converter.SetLimits(3, 1);
    CMayaNode* const made = converter.CreateMesh(object, graph.Create("transform", "w"));
    ASSERT_TRUE(made);
    // CreateMesh also moves the selection to the new node. Index 2 is the one unmarked point, so
    // the inversion is undone on the way back, and 99 is gone.
    EXPECT_EQ(graph.selection.at(0).path.GetNode(), made);
    EXPECT_THAT(graph.selection.at(0).indices, ElementsAre(2));
    const CRef<C3DObject> back(new C3DObject);
    ASSERT_TRUE(converter.ReadMesh(*made, *back));
    // The value 7 has to survive the way into the graph and back.
    EXPECT_THAT(std::vector(back->GetFaceList()->GetMaterials().begin(), back->GetFaceList()->GetMaterials().end()),
                ElementsAre(7u));
}

TEST_F(MayaConverter, WhatIsNoSceneIsRefusedWithoutWaiting) {
    EXPECT_FALSE(ReadText("some words"));
    EXPECT_THAT(GetLog(), StartsWith("The file is no Maya scene"));

    // Opening a pipe that has no writer would block for good, so it has to be refused without
    // waiting for one.
    const CString pipe = folder.File("pipe.ma");
    ASSERT_EQ(mkfifo(ToUtf8(pipe).c_str(), S_IRWXU), 0);
    EXPECT_FALSE(ReadFile(pipe));
    EXPECT_THAT(GetLog(), Not(HasSubstr("pipe.ma"))) << "whoever asked names the file as the user did";
}

TEST_F(MayaConverter, TheExtensionThatDialogsProposeCanBeWritten) {
    EXPECT_EQ(fileFindParser(L"a.ma", FILE_WRITABLE), "MAYA"_4cc);
    // Saving as .MB is refused in an earlier test, so the extension proposed for the class of a.mb
    // must be one that can be written.
    for (const wchar_t* source : {L"a.ma", L"a.mb"})
        EXPECT_TRUE(Save(*ReadText(kRich), folder.File("out") + fileGetMainExtension(fileGetClass(source))));
}

TEST_F(MayaConverter, ZeroNormalsAreWrittenAsZeros) {
    // In the first face one of three normals is zero; in the second all three are.
    const CRef<C3DScene> scene = ReadText(Transform("t") + Square("s", "t") +
                                          R"(setAttr ".n[0:5]" -type "float3" 0 0 1 0 0 0 0 0 1 0 0 0 0 0 0 0 0 0;)");
    ASSERT_EQ(WriteMayaFile(folder.File("out.ma"), *scene, log), IO_SUCCESS);
    CMayaFile file;
    file.Open(folder.File("out.ma"));
    const std::optional<CMayaShape> shape = EvaluateMayaMesh(file.graph, *file.graph.Find("|t|tShape").GetNode());
    // The normal (0, 0, 1) of the source is (0, -1, 0) in the axes of the scene. A zero next to
    // real normals stays a zero, while a face of nothing but zeros is written without normals.
    const MayaFloat3 front{0, -1, 0}, zero{}, none{CMayaMesh::kNoNormal, CMayaMesh::kNoNormal, CMayaMesh::kNoNormal};
    EXPECT_THAT(shape->mesh.normals, ElementsAre(front, zero, front, none, none, none)) << "the second face has none";
}

TEST_F(MayaConverter, FaceSetsOfAMeshWithHistoryGoThroughGroupParts) {
    CMayaFile file;
    file.Read(R"(createNode mesh -n "m"; createNode polyCube -n "c"; connectAttr "c.out" "m.i";)", "");
    CMayaConverter converter(file.graph, MAYA_WHOLE_FILE, log);
    CMayaNode& mesh = *file.graph.Find("m").GetNode();
    // The mesh gets its faces from the polyCube, so the choice of faces 1 and 4 has to become part
    // of its history.
    converter.AssignFacesToSet(*converter.FindShadingGroup(converter.CreateShader(L"red")), mesh, 0, {1, 4});
    // A new node now sits between cube and mesh. The evaluation below also shows that the cube
    // still comes through it, as value() would throw without a shape.
    EXPECT_EQ(mesh.GetSource("i")->type, "groupParts");
    const std::vector<CMayaMembership> sets =
        GetMayaSets(file.graph, mesh, EvaluateMayaMesh(file.graph, mesh).value(), 0);
    ASSERT_EQ(sets.size(), 1u);
    EXPECT_THAT(sets[0].faces, ElementsAre(1, 4));
}
