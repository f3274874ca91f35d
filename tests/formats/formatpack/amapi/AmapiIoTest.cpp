/*
 * Builds small big-endian model files in memory and checks what the reader makes of them: names,
 * counts, a colour, a hidden node, or the error for a refused file. The helpers nest from the
 * inside out: numbers go into blocks, blocks into a shape, and MakeFile puts the shape between two
 * blocks that the reader has to pass over. The tests write the bytes to a folder and read them
 * through the fixture.
 */
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <bit>

namespace {

// Highest byte first: 7 becomes 00 00 00 07.
std::string Number(uint32_t value) {
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8) bytes += char(value >> shift);
    return bytes;
}
std::string Numbers(std::initializer_list<uint32_t> values) {
    std::string bytes;
    for (const uint32_t value : values) bytes += Number(value);
    return bytes;
}
std::string Block(const std::string& kind, const std::string& content) {
    return "blok" + kind + Number(uint32_t(content.size())) + content;
}
std::string Name(std::string name) {
    // Names fill 20 bytes: Roof gets 16 zeros behind it, and an empty name is 20 zeros, for which
    // the reader makes up "Object 1".
    name.resize(20);
    return Block("name", name);
}

/// Points (0, 0, 0), (1, 1, 0), (2, 4, 0) ...
std::string Geometry(uint32_t points, uint32_t faces, const std::string& corners, char flags = 0, char isCurve = 0) {
    std::string bytes = {flags, isCurve, 1};
    // The fourth number counts the 4-byte values in `corners`: {3, 0, 1, 2} is one face, its
    // corner count and three indices, and gives 4.
    bytes += Numbers({points, 1, faces, uint32_t(corners.size() / 4), 0, 0, 0, 0, 0});
    for (uint32_t i = 0; i < points; i++)
        for (const float value : {float(i), float(i * i), 0.0f, 1.0f}) bytes += Number(std::bit_cast<uint32_t>(value));
    return Block("geom", bytes + std::string(8, 'x') + corners);
}

const std::string kEnd = "blokend " + Number(0);
const std::string kTriangle = Geometry(3, 1, Numbers({3, 0, 1, 2}));

std::string MakeFile(const std::string& shape) {
    const std::string other = "BLOKinfo" + Number(3) + "xyz";
    return "AMAP" + Number(7) + other + "BLOKSHAP" + Number(uint32_t(shape.size())) + shape + other;
}

}

using AmapiIo = FormatTest;

TEST_F(AmapiIo, ReadsShapes) {
    const struct {
        const char* name;
        std::string shape;
        const char* nodes;
        // Expected after reading. A closed curve of 4 points has 5, one more to close it; the face
        // with index 9 is dropped, as there are 3 points; and the number ahead of a group's
        // children isn't their count: 2 stands before one child, 9 before two.
        int points, faces;
    } cases[] = {
        {"mesh", Name("Roof") + kTriangle + kEnd, "Roof", 3, 1},
        {"other blocks", Block("misc", "abc") + Name("Roof") + kTriangle + kEnd, "Roof", 3, 1},
        {"no name", Name("") + kTriangle + kEnd, "Object 1", 3, 1},
        {"closed curve", Name("C") + Geometry(4, 0, "", 0, 1) + kEnd, "C", 5, 0},
        {"open curve", Name("C") + Geometry(4, 0, "", 1, 1) + kEnd, "C", 4, 0},
        {"group, whose children end at the first end mark",
         Name("G") + Block("grup", Number(2) + Name("A") + kTriangle + kEnd) + kEnd, "G(A)", 3, 1},
        {"group whose children end at another word",
         Name("G") + Block("grup", Number(9) + Name("A") + kTriangle + "stop" + Name("B") + kTriangle + "stop") + kEnd,
         "G(A B)", 6, 2},
        {"one shape that controls another", Block("ctrl", Name("A") + kTriangle + kEnd) + "..eof ", "A", 3, 1},
        {"face with a missing corner", Name("Roof") + Geometry(3, 2, Numbers({3, 0, 1, 2, 3, 0, 1, 9})) + kEnd, "Roof",
         3, 1},
        {"more faces than there are", Name("Roof") + Geometry(3, 9999, Numbers({3, 0, 1, 2})) + kEnd, "Roof", 3, 1},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("model.a3d", MakeFile(c.shape)));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Outline(*scene), c.nodes) << c.name;
        EXPECT_EQ(scene->GetPointNbr(), c.points) << c.name;
        EXPECT_EQ(scene->GetFaceNbr(), c.faces) << c.name;
    }
}

TEST_F(AmapiIo, ReadsColourAndVisibility) {
    // None of the three colour bytes may be 0, as the literal becomes a string that ends at its
    // first zero. The flag 8 is what hides the node.
    const CRef<C3DScene> scene = Read(folder.Write(
        "model.a3d", MakeFile(Block("colr", "\x10\x20\x30") + Geometry(3, 1, Numbers({3, 0, 1, 2}), 8) + kEnd)));
    ASSERT_TRUE(scene);
    const C3DSceneNode* node = scene->GetChildNode();
    EXPECT_TRUE(node->IsFlagSet(NODE_HIDDEN));
    const uint32_t material = node->GetGeomObject()->GetFaceList()->GetMaterials()[0];
    EXPECT_EQ(scene->GetMaterialByID(material)->GetDiffuseColor(), (CRGBColor{0x10, 0x20, 0x30}));
}

TEST_F(AmapiIo, RefusesWhatIsNoModel) {
    const struct {
        const char* name;
        std::string file;
        IO_FILE_RESULT result;
    } cases[] = {
        {"something else with this ending", "3DGeometry 10\n", IO_BAD_FORMAT},
        {"nothing in it", MakeFile(kEnd), IO_NO_INFORMATION},
        {"too many points", MakeFile(Block("geom", std::string(50, '\xFF')) + kEnd), IO_NO_INFORMATION},
    };
    // `result` belongs to the latest Read, so it is checked before the next one.
    for (const auto& c : cases) {
        EXPECT_FALSE(Read(folder.Write("model.a3d", c.file))) << c.name;
        EXPECT_EQ(result, c.result) << c.name;
    }
}
