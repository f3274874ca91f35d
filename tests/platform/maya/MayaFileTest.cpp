#include "platform/maya/MayaFile.h"

#include "platform/maya/MayaHistory.h"
#include "tests/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

CMayaMesh Evaluate(CMayaFile& file, const std::string& name) {
    return EvaluateMayaMesh(file.graph, *file.graph.Find(name).GetNode()).value().mesh;
}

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

TEST(MayaFile, TransformsPlaceAPoint) {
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
        file.Read(R"(createNode transform -n "p"; setAttr ".tx" 100; /* ; */)" + std::string(c.before) +
                      R"(createNode transform -n "c" -p "p";)" + c.attributes,
                  "");
        EXPECT_THAT(file.graph.Find("|p|c").GetWorldMatrix().Apply({1, 2, 3}), Pointwise(FloatNear(1e-4f), c.expected))
            << c.name;
    }
}

TEST(MayaFile, PrimitivesAreClosedAndLookOutwards) {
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
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.node);
        CMayaFile file;
        file.Read("createNode " + std::string(c.node) + R"(; createNode mesh -n "m"; connectAttr "p.out" "m.i";)", "");
        const CMayaMesh mesh = Evaluate(file, "m");
        EXPECT_EQ(mesh.points.size(), c.points);
        EXPECT_EQ(mesh.GetFaceCount(), c.faces);
        EXPECT_EQ(mesh.GetCornerCount(), 2 * mesh.edges.size());
        EXPECT_EQ(mesh.GetNormals().values.size(), c.normals);
        EXPECT_NEAR(GetVolume(mesh), c.volume, 1e-5);
    }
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
        const auto anyStored =
            std::ranges::find_if(second.graph.GetNodes(), [](auto& node) { return bool(node.mesh); });
        const CMayaMesh made = Evaluate(first, c.made),
                        stored = Evaluate(second, *c.stored ? c.stored : anyStored->name);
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

TEST(MayaFile, ReferencesAreFoundBesideTheFileAndEndAtCycles) {
    TemporaryFolder folder;
    folder.Write("part.ma", R"(//Maya ASCII
file -r -ns "back" "whole.ma"; createNode transform -n "t"; createNode mesh -n "m" -p "|t";)");
    folder.Write("notes.ma", "createNode mesh -n \"noScene\";");
    CMayaFile file;
    file.Open(folder.Write("whole.ma", R"(//Maya ASCII
file -rdi 1 -ns "a" "part.ma"; file -r -ns "a" "C:\\far\\part.ma"; file -r -ns "b" "part.ma{1}";
file -r -ns "c" "notes.ma"; file -r -ns "d" "/dev/zero";
createNode reference -n "aRN"; setAttr ".ed" -type "dataReferenceEdits" "aRN" "aRN" 0;
createNode reference -n "bRN"; setAttr ".ed" -type "dataReferenceEdits" "bRN" "bRN" 1 2 "|b:t" "visibility" " 0";)"));
    EXPECT_EQ(file.graph.Find("a:m").GetFullName(), "|a:t|a:m");
    EXPECT_EQ(file.graph.Find("b:m").GetFullName(), "|b:t|b:m");
    EXPECT_THAT(file.references, ElementsAre(folder.File("part.ma")));
    EXPECT_THAT(file.graph.losses[MayaLoss::reference], ElementsAre("/dev/zero", "notes.ma", "whole.ma"));
    EXPECT_THAT(file.graph.losses[MayaLoss::referenceEdits], ElementsAre("bRN"));
}
