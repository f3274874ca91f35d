/*
 * Reads small Maya scenes, written inline or into a temporary folder, and checks the node graph
 * and the meshes that come out. CMayaFile::Read or Open fills the graph, Find picks a node by name
 * or path, and EvaluateMayaMesh follows the connections back from a mesh or surface to the nodes
 * that make it. Whatever could not be taken over is listed by kind in the graph's losses, so the
 * tests look at these after evaluating. Shapes are judged by counts and by signed volume, which
 * also reveals faces that are turned the wrong way.
 */
#include "platform/maya/MayaFile.h"

#include "platform/maya/MayaHistory.h"
#include "tests/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// For shapes that must have a mesh: value() throws when there is none, which fails the test. Tests
// that expect no mesh call EvaluateMayaMesh themselves.
CMayaMesh Evaluate(CMayaFile& file, const std::string& name) {
    return EvaluateMayaMesh(file.graph, *file.graph.Find(name).GetNode()).value().mesh;
}

// Cuts each face into a fan of triangles around its first corner and sums the signed volumes of
// the tetrahedra between these and the origin, each a sixth of a determinant. A face that looks
// away from the origin counts as positive. A unit cube around the origin has twelve triangles of
// 1/12 each, so it gives 1, and -1 when reversed. The sum is a true volume only for a closed mesh;
// a flat sheet through the origin gives 0.
double GetVolume(const CMayaMesh& mesh) {
    double volume = 0;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        for (uint32_t first = mesh.faceStarts[face], corner = first + 2; corner < mesh.GetFaceEnd(face); corner++) {
            CMayaMatrix rows;
            int row = 0;
            for (const uint32_t one : {first, corner - 1, corner})
                std::ranges::copy(mesh.points[mesh.GetPoint(one)], rows.m[row++]);
            volume += rows.GetDeterminant() / 6;
        }
    }
    return volume;
}

}

// Scale comes first, then shear, turn and shift, and the parent last. In the first case (1, 2, 3)
// is scaled to (2, 2, 3), turned about z to (-2, 2, 3), shifted to (-2, 2, 8) and moved by the
// parent to (98, 2, 8). In the pivot case the scale of 9 leaves x at 1 because the scale pivot has
// the same x, and half a turn about (1, 1) takes y from 2 to 0.
TEST(MayaFile, TransformsPlaceAPoint) {
    // The shear case gives x = 1 + 1 * 2 + 10 * 3 = 33 and y = 2 + 100 * 3 = 302, before the
    // parent adds its 100 to x.
    const struct {
        const char *name, *before, *attributes;
        MayaFloat3 expected; // of (1, 2, 3), below a parent that shifts x by 100
    } cases[] = {
        {"scale, turn, shift", "", R"(setAttr ".t" 0 0 5; setAttr ".r" 0 0 90; setAttr ".s" 2 1 1;)", {98, 2, 8}},
        {"x turns first", "", R"(setAttr ".r" -type "double3" 90 0 90;)", {103, 1, 2}},
        {"z turns first", "", R"(setAttr ".r" 90 0 90; setAttr ".ro" 5;)", {98, -3, 1}},
        {"pivots",
         "",
         R"(setAttr ".sp" 1 0 0; setAttr ".sx" 9; setAttr ".rp" 1 1 0; setAttr -av ".rz" 180;)",
         {101, 0, 3}},
        {"shear", "", R"(setAttr ".sh" 1 10 100;)", {133, 302, 3}},
        {"on its own", "", R"(setAttr ".it" no;)", {1, 2, 3}},
        {"units",
         "currentUnit -l meter -a radian;",
         R"(setAttr ".translate" 1 0 0; setAttr ".rz" 3.14159265;)",
         {199, -2, 3}},
    };
    for (const auto& c : cases) {
        CMayaFile file;
        // The parent is read before the case's own statements, so a change of units applies to the
        // child alone: the parent's 100 stays in centimeters while the child's shift of 1 meter
        // becomes 100. The half turn takes x to -1, hence 199 in all. The semicolon inside the
        // comment must not end a statement.
        file.Read(R"(createNode transform -n "p"; setAttr ".tx" 100; /* ; */)" + std::string(c.before) +
                      R"(createNode transform -n "c" -p "p";)" + c.attributes,
                  "");
        EXPECT_THAT(file.graph.Find("|p|c").GetWorldMatrix().Apply({1, 2, 3}), Pointwise(FloatNear(1e-4f), c.expected))
            << c.name;
    }
}

TEST(MayaFile, PrimitivesAreClosedAndLookOutwards) {
    // Few divisions keep the numbers easy to verify. A sphere with four sections and two rings is
    // an octahedron of volume 4/3. The divided cube has 2 * (2 * 3 + 3 * 4 + 2 * 4) = 52 faces,
    // and its sides share no normals, which makes 2 * (12 + 20 + 15) = 94. The last solid has 18
    // points for 32 triangles; its volume of 2.94 is well above the 4/3 of a plain octahedron
    // because the added points are moved out to the sphere.
    const struct {
        const char* node;
        size_t points, faces, normals;
        double volume;
    } cases[] = {
        {R"(polyCube -n "p"; setAttr ".w" 2; setAttr ".h" 3)", 8, 6, 24, 6},
        {R"(polySphere -n "p"; setAttr ".sa" 4; setAttr ".sh" 2)", 6, 8, 6, 4.0 / 3},
        {R"(polyCone -n "p"; setAttr ".sa" 4; setAttr ".ax" 1 0 0)", 5, 5, 9, 4.0 / 3},
        {R"(polyCylinder -n "p"; setAttr ".sa" 4; setAttr ".sc" 1; setAttr ".sh" 2)", 14, 16, 22, 4},
        {R"(polyCylinder -n "p"; setAttr ".sa" 4)", 8, 6, 16, 4},
        {R"(polyCube -n "p"; setAttr ".sw" 2; setAttr ".sh" 3; setAttr ".sd" 4; setAttr ".d" 5)", 54, 52, 94, 5},
        {R"(polyPyramid -n "p"; setAttr ".w" 3)", 5, 5, 16, 27 / std::sqrt(2.0) / 3},
        {R"(polyTorus -n "p"; setAttr ".sa" 4; setAttr ".sh" 4)", 16, 16, 16, 2},
        {R"(polyPipe -n "p"; setAttr ".sa" 4)", 16, 16, 32, 1.5},
        {R"(polyPlatonic -n "p")", 12, 20, 60, 2.5361507},
        {R"(polyPlatonic -n "p"; setAttr ".primitive" 2; setAttr ".subdivisions" 1)", 18, 32, 18, 2.94280904},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.node);
        CMayaFile file;
        // The node text of a case has no closing semicolon, so the text added here starts with
        // one.
        file.Read("createNode " + std::string(c.node) + R"(; createNode mesh -n "m"; connectAttr "p.out" "m.i";)", "");
        const CMayaMesh mesh = Evaluate(file, "m");
        EXPECT_EQ(mesh.points.size(), c.points);
        EXPECT_EQ(mesh.GetFaceCount(), c.faces);
        // In a closed mesh each edge belongs to two faces and so accounts for two corners. An open
        // border would leave fewer corners than that.
        EXPECT_EQ(mesh.GetCornerCount(), 2 * mesh.edges.size());
        // Normals are shared across smooth edges only: a cube needs 24 of them for 8 points, the
        // octahedral sphere just 6.
        EXPECT_EQ(mesh.GetNormals().values.size(), c.normals);
        EXPECT_NEAR(GetVolume(mesh), c.volume, 1e-5);
    }
}

TEST(MayaFile, HistoryIsFollowed) {
    // The plane is a row of three faces with eight points. It lies flat through the origin, so its
    // volume stays 0 unless a step lifts something out of it.
    const std::string row = R"(createNode polyPlane -n "p"; setAttr ".sw" 3; setAttr ".sh" 1;)",
                      cube = R"(createNode polyCube -n "p";)";
    // The group shows how face numbers move through a step. Deleting the first face leaves the
    // second one as face 0, and deleting the edge between the two leaves a single face that stands
    // for both. New faces inherit the group of the face they came from, so the four walls of an
    // extruded cube side, 6 to 9, belong to it as well.
    const struct {
        const char* name;
        std::string start, step; // its type, then its attributes
        size_t points, faces;
        double volume;
        std::vector<int> group; // the faces made of the first two
        const char* leftOut = "";
    } cases[] = {
        {"faces deleted",
         row,
         R"(deleteComponent -n "s"; setAttr ".dc" -type "componentList" 1 "f[0]";)",
         6,
         2,
         0,
         {0}},
        {"edge deleted", row, R"(deleteComponent -n "s"; setAttr ".dc" -type "componentList" 1 "e[3]";)", 8, 2, 0, {0}},
        {"point deleted",
         cube,
         R"(deleteComponent -n "s"; setAttr ".dc" -type "componentList" 1 "vtx[0]";)",
         7,
         4,
         2.0 / 3,
         {0, 1}},
        {"reversed", cube, R"(polyNormal -n "s"; setAttr ".ics" -type "componentList" 1 "f[*]";)", 8, 6, -1, {0, 1}},
        {"extruded",
         cube,
         R"(polyExtrudeFace -n "s"; setAttr ".ics" -type "componentList" 1 "f[1]"; setAttr ".ltz" 2;)",
         12,
         10,
         3,
         {0, 1, 6, 7, 8, 9}},
        {"extruded together",
         row,
         R"(polyExtrudeFace -n "s"; setAttr ".ics" -type "componentList" 1 "f[0:1]"; setAttr ".ls" 0.5 0.5 1;)",
         14,
         9,
         0,
         {0, 1, 3, 4, 5, 6, 7, 8}},
        {"extruded in an unknown way",
         cube,
         R"(polyExtrudeFace -n "s"; setAttr ".ics" -type "componentList" 1 "f[0]"; setAttr ".d" 4;)",
         8,
         6,
         1,
         {0, 1},
         "m (s)"},
        {"divided",
         cube,
         R"(polySubdFace -n "s"; setAttr ".ics" -type "componentList" 1 "f[*]"; setAttr ".dv" 2;)",
         98,
         96,
         1,
         {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
          16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31}},
        {"rounded in part",
         row,
         R"(polySmoothFace -n "s"; setAttr ".ics" -type "componentList" 1 "f[0]";)",
         13,
         6,
         0,
         {0, 1, 2, 3, 4}},
        {"unknown", cube, R"(polyBevel -n "s";)", 8, 6, 1, {0, 1}, "m (s)"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        CMayaFile file;
        // The connections run from the primitive through the group and the tested step to the
        // mesh. The group is attached before the step, so its faces have to be carried through
        // whatever the step does.
        file.Read(c.start + R"(createNode groupParts -n "g"; setAttr ".ic" -type "componentList" 1 "f[0:1]";
createNode groupId -n "id"; createNode mesh -n "m"; createNode )" +
                      c.step + R"(connectAttr "id.id" "g.gi";
connectAttr "p.out" "g.ig"; connectAttr "g.og" "s.ip"; connectAttr "s.out" "m.i";)",
                  "");
        // The shape is kept whole here because its groups are needed too. They are looked up by
        // the groupId node, not by the node that lists the faces.
        const auto shape = EvaluateMayaMesh(file.graph, *file.graph.Find("m").GetNode());
        ASSERT_TRUE(shape);
        EXPECT_EQ(shape->mesh.points.size(), c.points);
        EXPECT_EQ(shape->mesh.GetFaceCount(), c.faces);
        EXPECT_NEAR(GetVolume(shape->mesh), c.volume, 1e-5);
        EXPECT_EQ(shape->groups.at(file.graph.Find("id").GetNode()), c.group);
        // A step that cannot be followed is left out: the mesh passes through unchanged, and one
        // loss names the shape with the step in brackets. Without such a step there must be no
        // loss of any kind.
        for (const auto& [kind, names] : file.graph.losses) EXPECT_THAT(names, ElementsAre(c.leftOut));
        EXPECT_EQ(file.graph.losses.size(), *c.leftOut ? 1u : 0u);
    }
}

TEST(MayaFile, MeshesAreUnitedWhereTheyStand) {
    CMayaFile file;
    // The inputs of a union are taken by index, not in the order of connection, and each is placed
    // by the world matrix at the same index. The plane at 2 has no matrix and stays where it is.
    // One connection names "v" before that node exists and is made again afterwards, when it
    // closes the ring from "n" through "v" back to "n".
    file.Read(R"(createNode transform -n "t"; setAttr ".t" 5 0 0; createNode mesh -n "part" -p "t"; setAttr ".io" yes;
createNode polyCube -n "c"; createNode polyPlane -n "p"; setAttr ".sw" 1; setAttr ".sh" 1; createNode polyUnite -n "u";
createNode mesh -n "m"; connectAttr "c.out" "part.i"; connectAttr "part.o" "u.ip[10]"; connectAttr "part.wm" "u.im[10]";
connectAttr "p.out" "u.ip[2]"; connectAttr "u.out" "m.i"; createNode mesh -n "n"; connectAttr "n.o" "v.ip[0]";
createNode polyUnite -n "v"; connectAttr "v.out" "n.i"; connectAttr "n.o" "v.ip[0]"; createNode polyUnite -n "w";
createNode mesh -n "alone"; connectAttr "part.o" "w.ip[0]"; connectAttr "part.wm" "w.im[0]"; connectAttr "w.out" "alone.i";)",
              "");
    const CMayaMesh mesh = Evaluate(file, "m");
    EXPECT_EQ(mesh.GetFaceCount(), 7u);
    // The plane has points 0 to 3, so point 4 is the first of the cube: (-0.5, -0.5, 0.5) moved by
    // 5 along x.
    EXPECT_EQ(mesh.points.at(4), (MayaFloat3{4.5, -0.5, 0.5})) << "the plane's inputs come first";
    // A union of a single mesh still has to apply its matrix.
    EXPECT_EQ(Evaluate(file, "alone").points.at(0), (MayaFloat3{4.5, -0.5, 0.5}));
    EXPECT_FALSE(EvaluateMayaMesh(file.graph, *file.graph.Find("n").GetNode())) << "it is made of itself";
}

TEST(MayaFile, NormalsColoursAndCoordinatesAreChanged) {
    CMayaFile file;
    // Five steps follow one another, so each has to keep what the earlier ones changed. The last
    // one moves coordinate 99, which a cube does not have; it is left out and reported, and the
    // work of the other four remains.
    file.Read(R"(createNode polyCube -n "p"; createNode mesh -n "m"; createNode polySoftEdge -n "soft";
setAttr ".ics" -type "componentList" 1 "e[0:1]"; setAttr ".a" 180; createNode polyColorPerVertex -n "paint";
setAttr ".vclr[0].vxal" 1; setAttr ".vclr[0].vfcl[0].frgb" -type "float3" 1 0.5 0; setAttr ".vclr[7].vrgb" 0 0 1;
createNode polyNormalPerVertex -n "turn"; setAttr ".vn[3].nxyz" -type "float3" 0 2 0; createNode polyTweakUV -n "move";
setAttr ".uvtk[0:1]" -type "float2" 1 1 2 2; createNode polyTweakUV -n "far"; setAttr ".uvtk[99]" 1 1;
connectAttr "p.out" "soft.ip"; connectAttr "soft.out" "paint.ip"; connectAttr "paint.out" "turn.ip";
connectAttr "turn.out" "move.ip"; connectAttr "move.out" "far.ip"; connectAttr "far.out" "m.i";)",
              "");
    const CMayaMesh mesh = Evaluate(file, "m");
    EXPECT_THAT(file.graph.losses[MayaLoss::step], ElementsAre("m (far)"));
    EXPECT_EQ(std::ranges::count_if(mesh.edges, &CMayaMesh::Edge::isSmooth), 2);
    const CMayaColorSet& colors = mesh.colorSets.at(0);
    // The first colour belongs to one corner of point 0. The blue is given for the whole of point
    // 7 and is stored once for each of its three corners. Point 7 has no alpha of its own and gets
    // 1.
    EXPECT_THAT(colors.values, UnorderedElementsAre(ElementsAre(1, 0.5, 0, 1), ElementsAre(0, 0, 1, 1),
                                                    ElementsAre(0, 0, 1, 1), ElementsAre(0, 0, 1, 1)));
    const CMayaNormals normals = mesh.GetNormals();
    for (size_t corner = 0; corner < mesh.GetCornerCount(); corner++) {
        // A negative id marks a corner without colour. The other two corners of point 0 stay
        // without one, though the point has an alpha.
        EXPECT_EQ(colors.ids[corner] >= 0, mesh.GetPoint(corner) == 7 || corner == 0);
        if (mesh.GetPoint(corner) != 3) continue;
        // The given normal has length 2 and is expected at length 1 on each corner of point 3.
        EXPECT_THAT(normals.values[normals.ids[corner]], ElementsAre(0, 1, 0));
    }
    // The step adds to the coordinates and does not replace them: (0.625, 0) plus (2, 2).
    EXPECT_EQ(mesh.uvSets.at(0).values[1], (std::array{2.625f, 2.f}));
}

TEST(MayaFile, SurfacesBecomePolygons) {
    // A tube around y whose points go round, and a sheet with weights.
    std::string tube = R"(createNode nurbsSurface -n "tube"; setAttr ".cc" -type "nurbsSurface" 1 3 0 2 no
2 0 1 13 -2 -1 0 1 2 3 4 5 6 7 8 9 10 "TRIM" 22)";
    // Eleven points go round in steps of 45 degrees, so the last three repeat the first three, as
    // a closed surface of degree 3 needs. With 13 knots and degree 3 there are 13 - 3 + 1 = 11
    // points in that direction, and two rows of them make the 22 announced.
    for (const int y : {0, 2})
        for (int i = 0; i < 11; i++)
            tube += ' ' + std::to_string(std::cos(i * M_PI / 4)) + ' ' + std::to_string(y) + ' ' +
                    std::to_string(-std::sin(i * M_PI / 4));
    CMayaFile file;
    // The numbers after the tube's points stand for its trimming, which is reported and not
    // applied. The sheet has a fourth number per point, its weight. The third surface announces 16
    // points but gives three numbers, so it must yield no mesh.
    file.Read(tube + R"( 1 2 3; createNode nurbsSurface -n "sheet"; setAttr ".cc" -type "nurbsSurface" 2 1 0 0 yes
4 0 0 1 1 2 0 1 NOTRIM 6  1 0 0 1 1 0 1 1  1 1 0 0.70710678 1 1 1 0.70710678  0 1 0 1 0 1 1 1;
createNode nurbsSurface -n "bad"; setAttr ".cc" -type "nurbsSurface" 3 3 0 0 no 6 0 0 0 1 1 1 6 0 0 0 1 1 1 16 0 0 0;
createNode polyCube -n "c"; createNode polyToSubd -n "s"; connectAttr "c.out" "s.im"; createNode subdiv -n "round";
connectAttr "s.os" "round.cr"; createNode makeNurbSphere -n "ms"; createNode nurbsSurface -n "ball";
connectAttr "ms.os" "ball.cr";)",
              "");
    const CMayaMesh round = Evaluate(file, "tube");
    EXPECT_EQ(round.GetFaceCount(), 24u);
    // With a doubled seam there would be 25 points in each of the two rings, not 24.
    EXPECT_EQ(round.points.size(), 48u) << "it closes";
    EXPECT_GT(GetVolume(round), 0);
    EXPECT_THAT(file.graph.losses[MayaLoss::trim], ElementsAre("tube"));
    // The weights make the sheet an exact quarter of a circle. Without them its middle would lie
    // at (0.75, 0.75), 1.06 from the axis.
    for (const MayaFloat3& point : Evaluate(file, "sheet").points) EXPECT_NEAR(std::hypot(point[0], point[1]), 1, 1e-6);
    EXPECT_FALSE(EvaluateMayaMesh(file.graph, *file.graph.Find("bad").GetNode()));
    // One round of subdivision turns each of the six cube sides into four faces.
    EXPECT_EQ(Evaluate(file, "round").GetFaceCount(), 24u);
    // A ball of radius 1 holds about 4.19. Flat faces between points on its surface hold a little
    // less, hence the wide tolerance.
    EXPECT_NEAR(GetVolume(Evaluate(file, "ball")), 4, 0.1);
}

/// Files written by Maya, from "models" in the folder that OMBREVAX_SAMPLES names.
TEST(MayaFile, PrimitivesEqualTheirStoredCopies) {
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    const struct {
        const char *file, *made, *storedFile, *stored;
    } cases[] = {
        {"mb/AnimatedSpotlights.mb", "pPlaneShape1", "mb/AnimatedSpotlights.mb", "pPlaneShape2"},
        {"mb/AnimatedSpotlights.mb", "pConeShape1", "mb/AnimatedSpotlights.mb", "pConeShape2"},
        {"ma/InstancedShading.ma", "notInstancedShape", "mb/MaxSimultaneousLights.mb", ""},
        {"ma/InstancedShading.ma", "blueCubeShape", "ma/cube.ma", "pCubeShape1"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.made);
        CMayaFile first, second;
        first.Open(FromUtf8(std::string(samples) + "/models/" + c.file));
        second.Open(FromUtf8(std::string(samples) + "/models/" + c.storedFile));
        // A case without a stored name takes the first node that carries a mesh of its own.
        const auto anyStored =
            std::ranges::find_if(second.graph.GetNodes(), [](auto& node) { return bool(node.mesh); });
        const CMayaMesh made = Evaluate(first, c.made),
                        stored = Evaluate(second, *c.stored ? c.stored : anyStored->name);
        // The face starts are compared first and end the test if they differ, because the loop
        // below uses the corner numbers of one mesh for both. Ids must be equal exactly, while
        // positions and coordinates may differ by rounding.
        ASSERT_EQ(made.faceStarts, stored.faceStarts);
        EXPECT_EQ(made.uvSets.at(0).ids, stored.uvSets.at(0).ids);
        EXPECT_EQ(made.GetNormals().ids, stored.GetNormals().ids);
        for (size_t corner = 0; corner < made.GetCornerCount(); corner++) {
            const int point = made.GetPoint(corner), uv = made.uvSets.at(0).ids[corner];
            ASSERT_EQ(point, stored.GetPoint(corner));
            ASSERT_THAT(made.points[point], Pointwise(FloatNear(1e-5f), stored.points[point]));
            ASSERT_THAT(made.uvSets.at(0).values[uv], Pointwise(FloatNear(1e-5f), stored.uvSets.at(0).values[uv]));
        }
    }
}

TEST(MayaFile, ReferencesAreFoundAndEndAtCycles) {
    TemporaryFolder folder;
    // The part refers back to the scene that uses it. Reading has to stop there and list the
    // reference as a loss, otherwise the two would load each other without end. Its parent path
    // "|t" starts at the root and still has to end up inside the namespace.
    folder.Write("part.ma", R"(//Maya ASCII
file -r -ns "back" "scenes/whole.ma"; createNode transform -n "t"; createNode mesh -n "m" -p "|t";)");
    folder.Write("props/lamp.ma", "//Maya ASCII\ncreateNode mesh -n \"m\";");
    folder.Write("notes.ma", "createNode mesh -n \"noScene\";");
    CMayaFile file;
    // The same part is used under two namespaces, once with a copy number in braces that is no
    // part of the file name. The notes lack the first line of a Maya scene and the device is no
    // scene file, so both are lost. Of the path with a double slash, the piece after it is what
    // gets found.
    file.Open(folder.Write("scenes/whole.ma", R"(//Maya ASCII
file -rdi 1 -ns "a" "../part.ma"; file -r -ns "a" "../part.ma"; file -r -ns "b" "../part.ma{1}";
file -r -ns "c" "../notes.ma"; file -r -ns "d" "/dev/zero"; file -r -ns "e" "C:\\far//props/lamp.ma";)"));
    EXPECT_EQ(file.graph.Find("a:m").GetFullName(), "|a:t|a:m");
    EXPECT_EQ(file.graph.Find("b:m").GetFullName(), "|b:t|b:m");
    EXPECT_TRUE(file.graph.Find("e:m").GetNode()) << "found from the project's folder";
    // A file that is used twice is listed once, by its full path, whereas losses keep the path as
    // the scene wrote it.
    EXPECT_THAT(file.references, ElementsAre(folder.File("part.ma"), folder.File("props/lamp.ma")));
    EXPECT_THAT(file.graph.losses[MayaLoss::reference], ElementsAre("../notes.ma", "/dev/zero", "scenes/whole.ma"));
}

TEST(MayaFile, ReferencesStandWhereTheScenePutsThem) {
    TemporaryFolder folder;
    // The part uses meters, so its shift of 1 is 100 in the graph. Its unit must not leak into the
    // scene around it.
    folder.Write("part.ma", R"(//Maya ASCII
currentUnit -l meter; createNode transform -n "t"; setAttr ".t" 0 1 0; createNode mesh -n "m" -p "t";
connectAttr "m.iog" ":initialShadingGroup.dsm" -na;)");
    CMayaFile file;
    // The reference nodes hold edits to apply to the referenced nodes. Their order matters: the
    // second part is first moved below "group", and the later edits use the path it has from then
    // on. Connections to its nodes go through numbered placeholders, so "phl[1]" stands for the
    // mesh's shading output and "phl[2]" for the scale of its transform.
    file.Open(folder.Write("whole.ma", R"(//Maya ASCII
file -r -ns "a" -rfn "aRN" "part.ma"; file -r -ns "b" -rfn "bRN" "part.ma"; currentUnit -l centimeter -a degree;
createNode transform -n "group"; setAttr ".t" 0 0 7; createNode shadingEngine -n "red"; createNode reference -n "aRN";
setAttr ".ed" -type "dataReferenceEdits" "aRN" "aRN" 0 "aRN" 3 1 "|a:t" "extra" "ex" " -at \"bool\""
2 "|a:t" "translate" " -type \"double3\" 5 0 0" 2 "|a:t|a:m" "visibility" " -av 0"; createNode reference -n "bRN";
setAttr ".ed" -type "dataReferenceEdits" "bRN" "bRN" 5 0 "|b:t" "|group" "-s -r "
3 "|group|b:t|b:m.instObjGroups" ":initialShadingGroup.dagSetMembers" "-na"
5 3 "bRN" "|group|b:t|b:m.instObjGroups" "bRN.placeHolderList[1]" ""
5 4 "bRN" "|group|b:t.scale" "bRN.placeHolderList[2]" "" 99 "?"; createNode transform -n "x";
connectAttr "bRN.phl[1]" "red.dsm" -na; connectAttr "x.s" "bRN.phl[2]";)"));
    // The edit replaces the part's own shift, so nothing of the 100 along y is left.
    EXPECT_EQ(file.graph.Find("a:m").GetWorldMatrix().Apply({}), (MayaFloat3{5, 0, 0}));
    EXPECT_EQ(file.graph.Find("a:m").GetNode()->GetNumber("v", 1), 0);
    const CMayaPath moved = file.graph.Find("b:m");
    EXPECT_EQ(moved.GetWorldMatrix().Apply({}), (MayaFloat3{0, 100, 7}));
    // One output remains: the link to the initial shading group was cut by an edit and the one to
    // "red" took its place. Edits use long attribute names and the scene uses short ones, and both
    // must mean the same attribute.
    EXPECT_THAT(moved.GetNode()->outputs,
                ElementsAre(Pair("iog[0]", Field(&CMayaConnection::target, file.graph.Find("red").GetNode()))));
    EXPECT_EQ(file.graph.Find("b:t").GetNode()->GetSource("s"), file.graph.Find("x").GetNode());
    // The entry that starts with 99 is of no known kind. It is reported under its reference node,
    // and the edits before it still count.
    EXPECT_THAT(file.graph.losses, ElementsAre(Pair(MayaLoss::referenceEdits, ElementsAre("bRN"))));
}
