/*
 * Follows coordinates as large as those of maps, about 2600000 by 5412345, through reading and
 * writing. A float has steps of 0.25 at the first number and 0.5 at the second, so decimals
 * survive only if the large part is kept apart from the points. The tests write small files, read
 * them into a scene, save that again and look at the text, the places or the warnings. Where
 * decimals can't be kept, the log has to say so.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/scene/tree/UpAxis.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;

/// A pair of a group code and a value on each line.
std::string MakeDxf(const std::string& blocks, const std::string& entities) {
    // Each space turns into a line break, so names and values must not contain one and each piece
    // has to end with a line break; otherwise codes and values change places.
    std::string text =
        "0 SECTION\n2 BLOCKS\n" + blocks + "0 ENDSEC\n0 SECTION\n2 ENTITIES\n" + entities + "0 ENDSEC\n0 EOF\n";
    std::ranges::replace(text, ' ', '\n');
    return text;
}

// The whole parts come as text and get their decimals here, so no number is rounded on the way.
// "2600000" gives corners at 2600000.37 and 2600000.87; a minus sign works as well.
std::string MakeDxfFace(const std::string& keyword, const std::string& x, const std::string& y) {
    return "0 " + keyword + "\n8 Ground\n10 " + x + ".37\n20 " + y + ".68\n30 7.5\n11 " + x + ".87\n21 " + y +
           ".68\n31 7.5\n12 " + x + ".37\n22 " + y + ".93\n32 7.5\n";
}

std::string MakeInsert(const std::string& x, const std::string& y) {
    return "0 INSERT\n2 Tile\n10 " + x + "\n20 " + y + "\n30 0\n";
}

const std::string kFace = MakeDxfFace("3DFACE", "2600000", "5412345"), kLocalFace = MakeDxfFace("3DFACE", "0", "0");
const std::string kBlock = "0 BLOCK\n2 Tile\n", kBlockEnd = "0 ENDBLK\n";

const std::string kObj = "v 2600000.37 5412345.68 7.5\nv 2600000.87 5412345.68 7.5\nv 2600000.37 5412345.93 7.5\n"
                         "f 1 2 3\n";

}

class MapCoordinates : public FormatTest {
protected:
    /// What the save lacks, by its own account.
    std::string SaveAndTell(C3DScene& scene, const char* name) {
        // The log belongs to these options, so it holds the warnings of this one save.
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(folder.File(name), 0), FILE_PARSER_SILENT);
        EXPECT_TRUE(io.Save(false, &scene, &options)) << name;
        return ToUtf8(options.GetLogText(IoLogInfo::warning).Trim());
    }
    std::string GetObjText(C3DScene& scene) {
        EXPECT_EQ(SaveAndTell(scene, "result.obj"), "");
        return folder.Read("result.obj");
    }
};

TEST_F(MapCoordinates, KeepTheirDecimalsFromTextToText) {
    // The same triangle on different ways: large numbers in the points, in the insertion, or in a
    // block whose base takes away what the insertion adds. With the direction -1 the x axis is
    // mirrored, hence the negative x.
    const std::pair<const char*, std::string> cases[] = {
        {"a.obj", kObj},
        {"a.stl",
         "solid\nfacet normal 0 0 1\nouter loop\nvertex 2600000.37 5412345.68 7.5\nvertex 2600000.87 5412345.68 "
         "7.5\nvertex 2600000.37 5412345.93 7.5\nendloop\nendfacet\nendsolid\n"},
        {"face.dxf", MakeDxf("", kFace)},
        {"flat.dxf", MakeDxf("", MakeDxfFace("SOLID", "2600000", "5412345"))},
        {"from behind.dxf", MakeDxf("", MakeDxfFace("SOLID", "-2600000", "5412345") + "230 -1\n")},
        {"placed there.dxf", MakeDxf(kBlock + kLocalFace + kBlockEnd, MakeInsert("2600000", "5412345"))},
        {"drawn there.dxf", MakeDxf(kBlock + kFace + kBlockEnd, MakeInsert("0", "0"))},
        {"drawn there, from a base.dxf",
         MakeDxf(kBlock + "10 2600000.5\n20 5412345.25\n" + kFace + kBlockEnd, MakeInsert("2600000.5", "5412345.25"))},
        {"never placed.dxf", MakeDxf(kBlock + kFace + kBlockEnd, "")},
    };
    for (const auto& [name, text] : cases) {
        const CRef<C3DScene> scene = Read(folder.Write(name, text));
        ASSERT_TRUE(scene) << name;
        EXPECT_THAT(GetObjText(*scene), ContainsRegex("[ -]5412345[.]68[ \n]")) << name;
        // Looks into the file that the call above has just saved, so the order of the two matters.
        EXPECT_THAT(folder.Read("result.obj"), ContainsRegex("[ -]5412345[.]93[ \n]")) << name;
        EXPECT_EQ(SaveAndTell(*scene, "result.dxf").find("decimals"), std::string::npos) << name;
        EXPECT_THAT(folder.Read("result.dxf"), HasSubstr("\n5412345.680000\n")) << name;
    }
}

TEST_F(MapCoordinates, StayInPlaceWhateverTheFormat) {
    // The roof uses the points of the ground in reverse order, so both objects must have the same
    // least corner.
    const CRef<C3DScene> scene = Read(folder.Write("a.obj", "o ground\n" + kObj + "o roof\nf 1 3 2\n"));
    ASSERT_TRUE(scene);
    const struct {
        const char* name;
        double tolerance;
    } cases[] = {{"a.obj", 1e-6}, {"a.dxf", 1e-6}, {"a.wrl", 1e-4}, {"a.skp", 1e-4}, {"a.lxo", 1e-4}, {"a.c4d", 1e-4},
                 {"a.cob", 1e-4}, {"a.stl", 0.25}, {"a.3ds", 0.25}, {"a.lwo", 0.25}, {"a.x", 0.25},   {"a.xsi", 0.25}};
    for (const auto& [name, tolerance] : cases) {
        // The coarse tolerance doubles as the mark of formats that round and must admit it; the
        // others must not.
        const bool isTold =
            SaveAndTell(*scene, name).find("decimals of the coordinates (up to 0.") != std::string::npos;
        EXPECT_EQ(isTold, tolerance == 0.25) << name;
        const CRef<C3DScene> result = Read(folder.File(name));
        ASSERT_TRUE(result) << name;
        const unsigned format = result->GetFilename().GetClass();
        // The expected figures are in the axes of the first file, so formats with z up are turned
        // back before comparing.
        if (!HasYUp(format) && format != "STL "_4cc) result->SwapCoordinates(SWAP_Z_UP_TO_Y_UP);
        for (const auto& [node, object] : WalkGeometry(*result, OBJECT_POLYGON)) {
            C4x4TMatrix<float> matrix;
            node->GetNodeTM(0, matrix);
            C3DTPoint<double> least(1e9, 1e9, 1e9);
            for (const C3DTPoint<float>& point : std::as_const(*object->GetPointList()).GetPoints()) {
                // The sum of the node's offset and a small point has to be taken in double; as a
                // float 5412345.68 would become 5412345.5.
                C3DTPoint<double> place(point);
                place.MatrixTransform(matrix);
                for (int axis = 0; axis < 3; axis++) least[axis] = std::min(least[axis], place[axis]);
            }
            EXPECT_NEAR(least.x, 2600000.37, tolerance) << name;
            EXPECT_NEAR(least.y, 5412345.68, tolerance) << name;
            EXPECT_NEAR(least.z, 7.5, tolerance) << name;
        }
    }
}

TEST_F(MapCoordinates, AreRoundedAloudBesideWhatLiesElsewhere) {
    // The second object lies at the origin, so no common offset suits the file. The greatest error
    // is half of the step of 0.5.
    ASSERT_TRUE(Read(folder.Write("a.obj", "o ground\n" + kObj + "o frame\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 4 5 6\n")));
    EXPECT_THAT(ToUtf8(importLog.GetLogText(IoLogInfo::warning)),
                HasSubstr("These parts of the file were left out: decimals of the coordinates (up to 0.25)\n"));
}

TEST_F(MapCoordinates, AreWhatLiesFarOutForItsSize) {
    // Distance counts against size: 10000 for a width of 1 is near, 20000 is far, and 20000 for a
    // width of 10000 is near again. A point at zero keeps the mesh near, and 1e30 is beyond what
    // an offset could help.
    const std::pair<const char*, bool> cases[] = {
        {"v 0 0 0\nv 1 0 0\nv 0 1 0\n", false},
        {"v 10000 0 0\nv 10001 0 0\nv 10000 1 0\n", false},
        {"v 20000 0 0\nv 20001 0 0\nv 20000 1 0\n", true},
        {"v 20000 0 0\nv 30000 0 0\nv 20000 1 0\n", false},
        {"v 0 -5412345.68 0\nv 1 -5412345.68 0\nv 0 0 0\n", false},
        {"v 1e30 0 0\nv 1e30 1 0\nv 1e30 0 1\n", false},
    };
    for (const auto& [points, isFar] : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("a.obj", points + std::string("f 1 2 3\n")));
        ASSERT_TRUE(scene) << points;
        // A key on the node tells that the mesh was given an offset.
        EXPECT_EQ(scene->GetChildNode()->GetKeyNbr() > 0, isFar) << points;
    }
}
