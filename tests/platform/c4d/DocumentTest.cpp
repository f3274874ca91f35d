/*
 * Checks how documents are read, queried and written back, and how a matrix splits into placement
 * and remainder. Bytes come from literals, sample files or token trees that the small builders put
 * together. They go through Load into a document, whose nodes are asked for lists, tags and
 * meshes, and Save must return the bytes that were read. A refused input shows as an empty
 * pointer.
 */
#include "platform/c4d/Document.h"
#include "platform/c4d/Object.h"
#include "platform/c4d/Tags.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>

using namespace c4d;
using namespace std::string_literals;

namespace {

std::unique_ptr<Document> Load(const std::string& bytes) {
    size_t faultAt;
    return Document::Load(bytes, faultAt);
}

double Distance(const Vector& a, const Vector& b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

Token Floats(Token::Kind kind, std::initializer_list<float> values) {
    Token token{kind};
    for (const float value : values) token.Put(value);
    return token;
}

// The holder's first item is the list itself, so a test can add to the list through items.front().
Token List(int32_t holder, Token first) { return Chunk(holder, 0, Chunk(CHUNK_LIST, 0, std::move(first))); }

}

TEST(C4dPlacement, TurnsByHeadingPitchAndBank) {
    // 0.7854 is an eighth of a turn, which takes x to (cos, 0, sin) = (0.7071, 0, 0.7071). The
    // pitch has sine -0.333 and cosine 0.943, so z gets the height -0.333 and level parts of 0.943
    // * 0.7071 = 0.6668.
    const Matrix matrix = Placement{{}, {1, 1, 1}, {0.7854, -0.3395, 0}}.ToMatrix();
    EXPECT_LT(Distance(matrix.x, {0.7071, 0, 0.7071}), 1e-3);
    EXPECT_LT(Distance(matrix.z, {-0.6668, -0.333, 0.6668}), 1e-3);
    EXPECT_LT(Distance(Placement{{}, {2, 1, 1}, {0, 0, M_PI / 2}}.ToMatrix().x, {0, -2, 0}), 1e-9);
}

TEST(C4dPlacement, GivesBackEveryMatrix) {
    const struct {
        const char* name;
        Matrix matrix;
        bool shears = false;
    } cases[] = {
        {"turned", Placement{{1, 2, 3}, {2, 3, 4}, {2.5, -0.4, 1.9}}.ToMatrix()},
        {"mirrored", Placement{{}, {-1, 1, 1}, {0.3, 0.2, 0.1}}.ToMatrix()},
        {"looking up", Placement{{}, {1, 1, 1}, {0.3, M_PI / 2, 0.9}}.ToMatrix()},
        {"looking down", Placement{{}, {1, 1, 1}, {0.3, -M_PI / 2, 0.9}}.ToMatrix()},
        {"flat", Placement{{}, {0, 1, 2}, {0.3, 0.2, 0.1}}.ToMatrix()},
        {"a point", {{1, 1, 1}, {}, {}, {}}},
        {"sheared", {{1, 2, 3}, {1, 0, 0}, {1, 1, 0}, {0, 2, -1}}, true},
        {"a line", {{}, {0, 1, 0}, {0, 2, 0}, {0, 3, 0}}, true},
    };
    // Angles are not compared, since at a pitch of a quarter turn heading and bank turn about one
    // axis and many pairs give the same matrix. Axes that no placement yields, such as x (1, 0, 0)
    // beside y (1, 1, 0), leave a remainder, and the product must restore the matrix.
    for (const auto& c : cases) {
        std::optional<Matrix> remainder;
        const Placement placement = Placement::Of(c.matrix, remainder);
        EXPECT_EQ(remainder.has_value(), c.shears) << c.name;
        const Matrix back = placement.ToMatrix() * remainder.value_or(Matrix());
        for (const auto column : {&Matrix::offset, &Matrix::x, &Matrix::y, &Matrix::z})
            EXPECT_LT(Distance(back.*column, c.matrix.*column), 1e-9) << c.name;
    }
}

TEST(C4dDocument, RefusesDamagedFiles) {
    const std::string header = "QC4DC4D6\0\0\x32\xC8\0"s, open = "\x01\0\x01\xAD\xEB\0\0\0\0"s;
    // The sound file comes first, so that the refusals below are due to the damage and not to the
    // header.
    ASSERT_TRUE(Load(header + open + "\x02"));
    std::string deep;
    // The last case closes every one of these blocks, so nothing but the depth is wrong. A reader
    // that recursed without a limit would run out of stack.
    for (int i = 0; i < 100'000; i++) deep += open;
    const std::pair<const char*, std::string> cases[] = {
        {"another format", "solid cube"},
        {"no document", header},
        {"no end", header + open},
        {"two ends", header + open + "\x02\x02"},
        {"unknown token", header + open + "\x7F\x02"},
        {"block longer than the file", header + open + "\x80\xFF\xFF\xFF\xFF\x02"},
        {"nested without limit", header + deep + std::string(100'000, '\x02')},
    };
    for (const auto& [name, bytes] : cases) EXPECT_FALSE(Load(bytes)) << name;
}

TEST(C4dDocument, ReadsRelease11AndListsWithinLists) {
    const auto node = [](int32_t id, const wchar_t* name) { return Chunk(id, 0, Chunk(CHUNK_HEAD, 6, Text(name))); };
    Token indices{Token::OLD_INDICES};
    indices.Put(uint32_t(1));
    // 40000 does not fit a signed 16-bit number and would come back as -25536 if read as one.
    for (const uint16_t index : {0, 1, 40000, 40000}) indices.Put(index);
    Token tags = List(CHUNK_TAGS, node(TAG_POLYGONS, L"").Add(Chunk(TAG_POLYGONS, 0, indices)));
    // Puts a second list inside the first. Its points tag must turn up beside the polygon tag,
    // which makes the two tags expected below.
    tags.items.front().Add(
        Chunk(CHUNK_HEAD_EXTRA),
        Chunk(CHUNK_LIST, 0, node(TAG_POINTS, L"").Add(Chunk(TAG_POINTS, 0, Floats(Token::OLD_FLOATS, {1, 2, 3})))));
    const Token ones = Floats(Token::VECTOR, {1, 1, 1}), zeros = Floats(Token::VECTOR, {0, 0, 0});
    const Token object =
        node(TYPE_POLYGON, L"Old").Add(tags, Chunk(CHUNK_PLACEMENT, 5, Floats(Token::VECTOR, {4, 5, 6}), ones, zeros));
    std::string bytes = "XC4DC4D6";
    WriteTokens(Chunk(0, 0, Chunk(CHUNK_DOCUMENT, 0, List(CHUNK_OBJECTS, object))), bytes);

    const auto document = Load(bytes);
    ASSERT_TRUE(document);
    const Node& read = *document->GetRoot().GetList(CHILDREN).at(0);
    EXPECT_EQ(GetMatrix(read).offset, (Vector{4, 5, 6}));
    ASSERT_EQ(read.GetList(TAGS).size(), 2u);
    EXPECT_EQ(GetPoints(*read.FindTag(TAG_POINTS)), (std::vector<Vector>{{1, 2, 3}}));
    EXPECT_EQ(GetPolygons(*read.FindTag(TAG_POLYGONS)), (std::vector<Polygon>{{0, 1, 40000, 40000}}));
    EXPECT_FALSE(document->CanChangeMeshes());
    EXPECT_EQ(document->Save(), bytes);
}

TEST(C4dDocument, CountsAreCheckedAndSelectionsOrdered) {
    const auto document = Document::Create();
    Node& object = AddObject(document->GetRoot(), TYPE_POLYGON, L"");
    AddPoints(object, std::vector<Vector>(3));
    Node& points = *object.FindTag(TAG_POINTS);
    // Three points are stored, so each of these counts contradicts the data.
    for (const int32_t count : {-1, 2, INT32_MAX}) {
        points.GetChunk().Find(TAG_POINTS)->items.front() = Int(count);
        EXPECT_FALSE(GetPoints(points)) << count;
    }
    Node& selection = object.Append(TAGS, TAG_POLYGON_SELECTION);
    // Ranges come back sorted, cut off at 0 and joined: {-5, 2} and {1, 4} make {0, 4}, while {7,
    // 6} ends before it starts and is dropped.
    SetPolygonSelection(selection, std::vector<Range>{{9, INT32_MAX}, {-5, 2}, {1, 4}, {7, 6}});
    EXPECT_EQ(GetSelection(selection), (std::vector<Range>{{0, 4}, {9, INT32_MAX}}));
}

TEST(C4dDocument, RealFilesComeBackByteForByte) {
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    for (const auto& entry : std::filesystem::directory_iterator(samples + "/models/c4d"s)) {
        std::ifstream in(entry.path(), std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(in), {}};
        const auto document = Load(bytes);
        ASSERT_TRUE(document) << entry;
        // EXPECT_EQ would print both files in full on a mismatch.
        EXPECT_TRUE(document->Save() == bytes) << entry;
    }
}
