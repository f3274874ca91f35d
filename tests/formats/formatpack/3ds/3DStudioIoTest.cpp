/*
 * Checks reading and writing of .3ds files, mostly with bytes that the tests put together
 * themselves. Small builders nest: Values gives raw bytes, Chunk puts a header before them, and
 * functions such as Object, Tag and File wrap chunks in chunks until a whole file stands in a
 * string. A test writes that string to its folder, reads it as a scene and looks at nodes,
 * materials or normals, or saves the scene and checks the bytes or a second reading. The fixture's
 * `result` and `importLog` are looked at right after the call they belong to.
 */
#include "3dzor/scene/io/FileGaps.h"
#include "platform/core/TextTable.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <set>

namespace {

using Matrix = C4x4TMatrix<float>;
using Point = C3DTPoint<float>;

// Appends the memory of each argument, so the type of an argument fixes its width in the file:
// `3u` gives four bytes, `uint16_t(3)` two, and an array all its elements. A bare literal where a
// field has 16 bits would shift what follows it.
template <class... T> std::string Values(const T&... values) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
}
// The zero is part of the field: it marks where the name ends and the next field starts, and Find
// relies on it.
std::string Text(std::string text) { return text + '\0'; }

// The length counts the header too, two bytes of id and four of length: a body of one byte gives
// 7, an empty one 6. It is taken from the finished body, so chunks are built from the inside out.
std::string Chunk(uint16_t id, const std::string& body) { return Values(id, uint32_t(body.size() + 6)) + body; }

// The count has 16 bits and would wrap around beyond 65535 points. Each point takes 12 bytes, so
// the chunk for kCorners has 6 + 2 + 48 = 56.
std::string PointArray(const std::vector<Point>& points) {
    std::string body = Values(uint16_t(points.size()));
    for (const Point& point : points) body += Values(point.x, point.y, point.z);
    return Chunk(0x4110, body);
}

// The first corner is the origin, so the first point of a mesh built from these is also the offset
// that was added to its points.
const std::vector<Point> kCorners = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// `groups` goes inside the chunk, behind the faces, and counts in its length. The corners run so
// that normals point out of the tetrahedron: 0, 2, 1 gives (0, 0, -1). The fourth number of a face
// is no corner; CutsPolygonsIntoTriangles shows how it changes where an edge comes from a cut.
std::string FaceArray(const std::string& groups = "") {
    const uint16_t faces[][4] = {{0, 2, 1, 7}, {0, 1, 3, 7}, {0, 3, 2, 7}, {1, 2, 3, 7}};
    return Chunk(0x4120, Values(uint16_t(4), faces) + groups);
}

// The faces are indices into the face array. They aren't checked here, so a test can name a face
// that doesn't exist.
std::string MaterialGroup(const std::string& name, std::vector<uint16_t> faces) {
    std::string body = Text(name) + Values(uint16_t(faces.size()));
    for (const uint16_t face : faces) body += Values(face);
    return Chunk(0x4130, body);
}

std::string Axes(const Matrix& matrix) {
    std::string body;
    // Goes column by column through the three upper rows, which makes 12 floats; the last row
    // isn't written. With the loops swapped the chunk would keep its size but hold the numbers in
    // the wrong order.
    for (int column = 0; column < 4; column++)
        for (int row = 0; row < 3; row++) body += Values(matrix[row][column]);
    return Chunk(0x4160, body);
}

// The name stands before the mesh chunk without a header of its own, which is why Find has to step
// over it.
std::string Object(const std::string& name, const std::string& mesh) {
    return Chunk(0x4000, Text(name) + Chunk(0x4100, mesh));
}

/// A tetrahedron that the editor shows at `place`; `matrix` says where its own axes are.
std::string Tetrahedron(const std::string& name, const Point& place, const Matrix& matrix = Matrix()) {
    // The points are stored where the object is shown. `matrix` isn't applied to them, so the two
    // can disagree, which some cases of ShowsObjectsWhereTheyBelong need.
    std::vector<Point> points = kCorners;
    for (Point& point : points) point += place;
    return Object(name, PointArray(points) + FaceArray() + Axes(matrix));
}

Matrix Shift(const Point& place) {
    Matrix matrix;
    matrix.SetTranslation(place);
    return matrix;
}

// Writes 14 bytes with the number of keys at their end, then for each key its frame, two zero
// bytes and its values. How many values a key has isn't stored, so the caller must pass what the
// kind of track needs: three for Position, four for a turn.
std::string Track(uint16_t id, const std::vector<std::pair<uint32_t, std::vector<float>>>& keys) {
    std::string body = Values(uint16_t(0), 0u, 0u, uint32_t(keys.size()));
    for (const auto& [frame, values] : keys) {
        body += Values(frame, uint16_t(0));
        for (const float value : values) body += Values(value);
    }
    return Chunk(id, body);
}
std::string Position(float x, float y, float z) { return Track(0xB020, {{0, {x, y, z}}}); }
// Unlike Position this has no keys, so a tag has one pivot for all times.
std::string Pivot(float x, float y, float z) { return Chunk(0xB013, Values(x, y, z)); }

// Marks a tag at the top level. The ids that tags get here stay clear of it, or their children
// would count as roots.
constexpr uint16_t kNoParent = 0xFFFF;

// `parent` is the id in the other tag's 0xB030 chunk and not its position in the file, so a child
// may come before its parent. `object` ties the tag by name to a mesh of the editor part, and
// `more` takes name, pivot and tracks.
std::string Tag(uint16_t id, const std::string& object, uint16_t parent, const std::string& more,
                uint16_t kind = 0xB002) {
    return Chunk(kind, Chunk(0xB030, Values(id)) +
                           Chunk(0xB010, Text(object) + Values(uint16_t(0), uint16_t(0), parent)) + more);
}

// Without a keyframer its chunk is left out instead of written empty.
std::string File(const std::string& editor, const std::string& keyframer = "") {
    return Chunk(0x4D4D, Chunk(0x0002, Values(3u)) + Chunk(0x3D3D, editor) +
                             (keyframer.empty() ? "" : Chunk(0xB000, keyframer)));
}

// With nothing in `more` the material has only a name, and a test sees the values that the reader
// starts from.
std::string ColorMaterial(const std::string& name, const std::string& more = "") {
    return Chunk(0xAFFF, Chunk(0xA000, Text(name)) + more);
}

/// The contents of the first chunk at the end of a path.
std::string Find(std::string_view bytes, std::initializer_list<uint16_t> path) {
    // Each round narrows `bytes` to the body of the chunk it found, so the next id is looked for
    // only among the direct children. A plain search for the id could hit the same two bytes
    // inside other data.
    for (const uint16_t wanted : path) {
        // Some chunks have fields before the chunks in them.
        const size_t start = wanted == 0x4100 ? bytes.find('\0') + 1 : 0;
        for (bytes.remove_prefix(start);;) {
            uint16_t id;
            uint32_t length;
            // Failures come back as words, so a comparison in a test fails with a readable text.
            if (bytes.size() < 6) return "nothing";
            std::memcpy(&id, bytes.data(), sizeof id);
            std::memcpy(&length, bytes.data() + 2, sizeof length);
            // A length of 0 would keep the loop at the same place forever, and one beyond the rest
            // of the bytes would lead past their end.
            if (length < 6 || length > bytes.size()) return "bad length";
            if (id == wanted) {
                bytes = bytes.substr(6, length - 6);
                break;
            }
            bytes.remove_prefix(length);
        }
    }
    return std::string(bytes);
}

/// "Box(Wheel@1,0,0)@0,0,0": where the scene shows each mesh's first point.
/// Of the first face as the scene shows it, not normalized.
Point GetFirstNormal(const C3DGeomObject& object, const Matrix& place) {
    const auto corners = std::as_const(*object.GetFaceList()).GetCorners(0);
    const auto get = [&](size_t i) { return Point(*object.GetPointList()->ElementAt(corners[i]), place); };
    // A mirroring matrix reverses the way the corners run and with it the cross product. The sign
    // undoes this, so a mirror in the matrix and one worked into the points give the same normal.
    return Cross(get(1) - get(0), get(2) - get(0)) * (place.Determinant() < 0 ? -1.0f : 1.0f);
}

// Goes through the siblings and calls itself for the children of each, so the brackets follow the
// tree. Nodes without geometry show only their name, as the group in "G(A@8,0,0)".
std::string Places(const C3DScene& scene, const C3DSceneNode* parent = nullptr) {
    std::string text;
    for (const C3DSceneNode* node = scene.GetChildNode(parent); node; node = scene.GetRightNode(node)) {
        text += (text.empty() ? "" : " ") + ToUtf8(node->GetName());
        if (scene.GetChildNode(node)) text += '(' + Places(scene, node) + ')';
        if (!node->IsGeomObject()) continue;
        const Point place = GetFirstPoint(node);
        // Rounding to thousandths hides float noise, and adding 0.0 turns a negative zero into a
        // plain one: -0.0001 would otherwise show as "-0".
        for (int axis = 0; axis < 3; axis++)
            text += (axis ? "," : "@") + FormatNumber(std::round(place[axis] * 1000.0) / 1000 + 0.0);
    }
    return text;
}

}

using StudioIo = FormatTest;

TEST_F(StudioIo, ReadsMeshesWithTheirMaterials) {
    // Reading turns v around, so 0.75 becomes 0.25. The 2e10 can't be meant as a coordinate and is
    // taken as 0, which gives v = 1.
    const float coordinates[][2] = {{0, 0}, {1, 0}, {0.25f, 0.75f}, {0, 2e10f}};
    // There is no face 4 and no material Nobody. Both are passed over without a message, and face
    // 2 ends up with material 0, like face 0, which is in no group.
    const std::string faces = FaceArray(MaterialGroup("Gold", {1, 3, 4}) + MaterialGroup("Nobody", {2}));
    const std::string mesh =
        PointArray(kCorners) + faces + Chunk(0x4140, Values(uint16_t(4), coordinates)) + Chunk(0x4111, "?");
    // The name is split after \xFC because the c behind it is a hex digit too and would be read as
    // part of the escape. The single byte has to arrive as the letter ü.
    const CRef<C3DScene> scene =
        Read(folder.Write("a.3DS", File(Object("B\xFC"
                                               "chse",
                                               mesh) +
                                        ColorMaterial("Gold") + Chunk(0x0100, Values(39.370079f)))));
    ASSERT_TRUE(scene);
    EXPECT_EQ(Outline(*scene), "Büchse");
    EXPECT_EQ(importLog.GetLogText(6), L"");
    // 39.370079 is the number of inches in a metre, which is how the reader can tell the unit.
    EXPECT_EQ(scene->GetUnit(), UNIT_METER);
    EXPECT_EQ(scene->GetScaleFactor(), 100);
    const CRef<C3DScene> plain = Read(folder.Write("b.3ds", File(Object("A", mesh) + Chunk(0x0100, Values(1.0f)))));
    ASSERT_TRUE(plain);
    EXPECT_FALSE(plain->IsUnitDefined()) << "programs that know no unit write that";
    // A scale that is set after reading has to reach the file, although the file it came from
    // named no unit.
    plain->SetScaleFactor(C3DScene::GetUnitFactor(UNIT_INCH));
    ASSERT_TRUE(Save(*plain, folder.File("c.3ds")));
    EXPECT_EQ(Read(folder.File("c.3ds"))->GetScaleFactor(), C3DScene::GetUnitFactor(UNIT_INCH));
    const C3DGeomObject& object = *scene->GetChildNode()->GetGeomObject();
    const unsigned gold = scene->GetMaterialID(L"Gold");
    CUVWFaceList* uvFaces;
    CUVWPointList* uvs;
    ASSERT_TRUE(object.GetChannels()->GetUVWChannelByID(object.GetGlobalUVWChannel(), uvFaces, uvs));
    // Faces 0 and 2 come first and the golden 1 and 3 after them. As their order has changed, the
    // coordinates are looked up by the point at each corner and not by the number of the face.
    for (size_t face = 0; face < 4; face++) { // sorted by material
        const auto corners = std::as_const(*object.GetFaceList()).GetCorners(face);
        EXPECT_EQ(object.GetFaceList()->GetMaterials()[face], face < 2 ? 0 : gold);
        for (size_t i = 0; i < 3; i++) {
            const int point = corners[i];
            const CUVWPoint& uv = *uvs->ElementAt(std::as_const(*uvFaces).GetCorners(face)[i]);
            EXPECT_EQ(uv.u, coordinates[point][0]);
            EXPECT_EQ(uv.v, point == 3 ? 1 : 1 - coordinates[point][1]);
        }
    }
}

TEST_F(StudioIo, ReadsWhatMaterialsHold) {
    const auto color = [](uint16_t id, uint16_t kind, uint8_t value) {
        return Chunk(id, Chunk(kind, Values(value, value, value)));
    };
    const auto map = [](uint16_t tiling, float angle) {
        return Chunk(0xA200,
                     Chunk(0xA300, Text("WOOD.JPG")) + Chunk(0xA351, Values(tiling)) + Chunk(0xA35C, Values(angle)));
    };
    // Both holds its colour twice, 150 in 0x0011 and 128 in 0x0012, and the 150 has to win. Glass
    // has one fraction as a float, 0.25, and one as a whole percentage, where 80 becomes 0.8.
    const std::string editor =
        ColorMaterial("Plain") + ColorMaterial("Grey", color(0xA020, 0x0011, 128)) +
        ColorMaterial("Both", Chunk(0xA020, Chunk(0x0011, "\x96\x96\x96") + Chunk(0x0012, "\x80\x80\x80"))) +
        ColorMaterial("Glass",
                      Chunk(0xA050, Chunk(0x0031, Values(0.25f))) + Chunk(0xA040, Chunk(0x0030, Values(int16_t(80))))) +
        ColorMaterial("Fence", Chunk(0xA210, Chunk(0xA300, Text("HOLES.JPG")))) + ColorMaterial("Wood", map(0, 0)) +
        ColorMaterial("Tilted", map(0x12, 45));
    // The contents are only zeros: the camera has to be reported as left out, while the rest of
    // the file is read.
    const std::string camera = Chunk(0x4000, Text("Camera") + Chunk(0x4700, std::string(32, '\0')));
    const CRef<C3DScene> scene = Read(folder.Write("a.3ds", File(editor + Tetrahedron("A", {0, 0, 0}) + camera)));
    ASSERT_TRUE(scene);
    // Wood and Tilted name the same picture, so the missing ones are counted by name and not by
    // use: WOOD.JPG and HOLES.JPG make 2.
    EXPECT_EQ(importLog.GetLogText(IoLogInfo::warning),
              L"These parts of the file were left out: lights and cameras\n"
              L"Pictures of textures that were not found: 2, such as HOLES.JPG\n");
    const auto get = [&](const wchar_t* name) -> const C3DMaterial& { return *scene->GetMaterialByName(name); };
    EXPECT_EQ(get(L"Plain").GetDiffuseColor(), (CRGBColor{0, 0, 0}));
    EXPECT_FLOAT_EQ(get(L"Plain").GetSpecularFactor(), 0.5f);
    EXPECT_EQ(get(L"Grey").GetDiffuseColor(), (CRGBColor{128, 128, 128}));
    EXPECT_EQ(get(L"Both").GetDiffuseColor(), (CRGBColor{150, 150, 150}));
    EXPECT_EQ(get(L"Fence").GetTransparencyMaps()->GetProjection(), PROJECTION_NONE);
    EXPECT_FLOAT_EQ(get(L"Glass").GetTransparencyFactor(), 0.25f);
    EXPECT_FLOAT_EQ(get(L"Glass").GetSpecularFactor(), 0.8f);

    C3DTVector<float> scale, move;
    const CMaterialMap *wood = get(L"Wood").GetDiffuseMaps(), *tilted = get(L"Tilted").GetDiffuseMaps();
    EXPECT_EQ(wood->GetFileName(), L"WOOD.JPG");
    EXPECT_TRUE(wood->IsFlagSet(MAP_IGNORE_ALPHA)) << "without an opacity map";
    wood->GetScale(0, scale), wood->GetTranslation(0, move);
    EXPECT_EQ(scale, C3DTVector<float>(1, 1, 0));
    EXPECT_EQ(move, C3DTVector<float>(0, 0, 0));
    tilted->GetScale(0, scale);
    EXPECT_EQ(scale, C3DTVector<float>(2, 2, 0));
    EXPECT_TRUE(tilted->IsFlagSet(MAP_NO_TILING_U | MAP_NO_TILING_V));
    Matrix turn;
    // The middle of the picture is the one point that a turn about it leaves in place. A turn by
    // 45 degrees about the corner (0, 0) would move it.
    tilted->GetMatrix(0, turn);
    EXPECT_NEAR(Distance(Point(Point(0.5, 0.5, 0), turn), Point(0.5, 0.5, 0)), 0, 1e-6) << "the middle stays";
}

TEST_F(StudioIo, ShowsObjectsWhereTheyBelong) {
    // Points and axes both lie at 5, so seen from its axes the object starts at 0, and the
    // position of a track is directly the place that shows.
    const std::string at5 = Tetrahedron("A", {5, 0, 0}, Shift({5, 0, 0}));
    Matrix mirrored = Shift({5, 0, 0});
    mirrored.Scale(-1, 1, 1);
    // The camera doesn't come into the scene, but its place still counts for what hangs on it: 100
    // - 95 leaves the object at 5.
    const std::string camera = Tag(7, "Camera", kNoParent, Position(100, 0, 0), 0xB003);
    // Positions add up along the parents, so a group at 1 and a track at 7 give 8. A pivot is
    // taken off: 5,2,0 less 0,2,0 is 5,0,0. Where it counts from the middle, the box of the points
    // has its middle at 5.5,0.5,0.5. The first point is -0.5,-0.5,-0.5 from there, and less the
    // pivot plus the position this is 5,0,0 again. With axes that are none, the track to 9 has no
    // effect. In the circle, DUMMY becomes the root and A stays its child.
    const struct {
        const char* name;
        std::string editor, keyframer, places;
    } cases[] = {
        {"no keyframer", at5, "", "A@5,0,0"},
        {"moved by its track", at5, Tag(0, "A", kNoParent, Position(7, 0, 0)), "A@7,0,0"},
        {"tag without tracks", at5, Tag(0, "A", kNoParent, ""), "A@5,0,0"},
        {"in a moved group", at5,
         Tag(0, "$$$DUMMY", kNoParent, Chunk(0xB011, Text("G")) + Position(1, 0, 0)) +
             Tag(1, "A", 0, Position(7, 0, 0)),
         "G(A@8,0,0)"},
        {"before its group", at5,
         Tag(1, "A", 0, Position(7, 0, 0)) +
             Tag(0, "$$$DUMMY", kNoParent, Chunk(0xB011, Text("G")) + Position(1, 0, 0)),
         "G(A@8,0,0)"},
        {"below a camera", at5, camera + Tag(1, "A", 7, Position(-95, 0, 0)), "A@5,0,0"},
        {"pivot", at5, Tag(0, "A", kNoParent, Pivot(0, 2, 0) + Position(5, 2, 0)), "A@5,0,0"},
        {"pivot that counts from the middle", Tetrahedron("A", {5, 0, 0}),
         Tag(0, "A", kNoParent, Pivot(0, 2, 0) + Position(5.5, 2.5, 0.5)), "A@5,0,0"},
        {"mirrored axes", Tetrahedron("A", {5, 0, 0}, mirrored), Tag(0, "A", kNoParent, Position(5, 0, 0)), "A@5,0,0"},
        {"axes that are none", Tetrahedron("A", {5, 0, 0}, Matrix(false)), Tag(0, "A", kNoParent, Position(9, 0, 0)),
         "A@5,0,0"},
        {"shown twice", at5, Tag(0, "A", kNoParent, Position(5, 0, 0)) + Tag(1, "A", 0, Position(0, 0, 3)),
         "A(A@5,0,3)@5,0,0"},
        {"unknown object", at5, Tag(0, "B", kNoParent, Position(1, 0, 0)) + Tag(1, "A", 0, Position(7, 0, 0)),
         "B(A@8,0,0)"},
        {"parents in a circle", at5, Tag(0, "A", 1, Position(7, 0, 0)) + Tag(1, "DUMMY", 0, Position(1, 0, 0)),
         "DUMMY(A@8,0,0)"},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene = Read(folder.Write("a.3ds", File(c.editor, c.keyframer)));
        ASSERT_TRUE(scene) << c.name;
        EXPECT_EQ(Places(*scene), c.places) << c.name;
    }
}

TEST_F(StudioIo, TurnsFurtherWithEachKey) {
    // The values of a key are an angle and an axis, and each turn starts from the key before. Two
    // quarters make a half turn at 20, which takes (1, 0, 0) to (-1, 0, 0); read as absolute
    // angles they would leave it at (0, -1, 0) from 10 on.
    const float quarter = std::numbers::pi_v<float> / 2;
    const std::string turns =
        Track(0xB021, {{0, {0, 0, 0, 0}}, {10, {quarter, 0, 0, 1}}, {20, {quarter, 0, 0, 1}}}) + Position(0, 0, 0);
    const CRef<C3DScene> scene =
        Read(folder.Write("a.3ds", File(Tetrahedron("A", {0, 0, 0}), Tag(0, "A", kNoParent, turns))));
    ASSERT_TRUE(scene);
    ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
    // The saved file has to pass the same check, so the writer must turn the summed rotation back
    // into steps.
    for (const CRef<C3DScene>& read : {scene, Read(folder.File("b.3ds"))}) {
        for (const auto& [time, x, y] : {std::tuple(0, 1, 0), {10, 0, -1}, {20, -1, 0}}) {
            Matrix matrix;
            read->GetChildNode()->GetNodeTM(time, matrix);
            EXPECT_NEAR(Distance(Point(Point(1, 0, 0), matrix), Point(x, y, 0)), 0, 1e-6) << time;
        }
    }
}

TEST_F(StudioIo, ReadsLines) {
    const auto point = [](float x, float y, uint16_t flags) {
        return Values(x, y) + std::string(28, '\0') + Values(flags);
    };
    // The first point equals the origin given in 0x5020, which is taken off the others too: (2, 2)
    // becomes (1, 1, 0).
    const std::string polygon = Chunk(0x5000, Values(uint16_t(3)) + point(1, 1, 0) + point(2, 1, 1) + point(2, 2, 0));
    const CRef<C3DScene> scene =
        Read(folder.Write("a.3ds", Chunk(0xC23D, Chunk(0x2D2D, Chunk(0x5020, Values(1.0f, 1.0f)) + polygon))));
    ASSERT_TRUE(scene);
    const C3DGeomObject& curve = *scene->GetChildNode()->GetGeomObject();
    EXPECT_EQ(curve.GetKindOf(), OBJECT_CURVE);
    // Three points give four, because a closed line repeats its first point at the end.
    ASSERT_EQ(curve.GetPointNbr(), 4);
    EXPECT_EQ(*curve.GetPointList()->ElementAt(2), Point(1, 1, 0));
    EXPECT_EQ(*curve.GetPointList()->ElementAt(3), Point(0, 0, 0));
}

TEST_F(StudioIo, GivesBackWhatScenesHaveNoPlaceFor) {
    // Chunks that a scene can't express are kept as they were and written back to the same format
    // byte for byte. They must not turn up in the .mtl file of another format.
    const std::string others = Chunk(0xA041, Chunk(0x0030, Values(uint16_t(70)))) + Chunk(0xA081, "");
    const std::string mesh = Object("A", PointArray(kCorners) + FaceArray(MaterialGroup("Gold", {0, 1, 2, 3})));
    const auto scene = Read(folder.Write("a.3ds", File(ColorMaterial("Gold", others) + mesh)));
    ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
    EXPECT_NE(folder.Read("b.3ds").find(others), std::string::npos);
    ASSERT_TRUE(Save(*scene, folder.File("b.obj")));
    EXPECT_EQ(folder.Read("b.mtl").find(others), std::string::npos);
}

TEST_F(StudioIo, NotesTheAnimationOfWhatHangsOnACamera) {
    const std::string moves = Track(0xB020, {{0, {0, 0, 0}}, {10, {1, 0, 0}}});
    // Parent 0 is the camera and kNoParent the top level. The same track counts as a gap only
    // below the camera.
    for (const uint16_t parent : {uint16_t(0), kNoParent}) {
        const auto scene =
            Read(folder.Write("a.3ds", File(Tetrahedron("A", {0, 0, 0}),
                                            Tag(0, "Camera", kNoParent, "", 0xB003) + Tag(1, "A", parent, moves))));
        EXPECT_EQ(CFileGaps::Of(*scene).parts->contains(L"animations"), parent == 0);
    }
}

TEST_F(StudioIo, KeepsWhatADamagedFileStillHas) {
    const std::string good = File(ColorMaterial("Gold") + Tetrahedron("A", {0, 0, 0}) + Tetrahedron("B", {5, 0, 0}),
                                  Tag(0, "A", kNoParent, Position(0, 0, 0)));
    size_t read = 0;
    // The loop ends before the full size, so each file is really cut short somewhere, often in the
    // middle of a header or a number. Each has to leave a message, and a scene only together with
    // success.
    for (size_t length = 0; length < good.size(); length += 5) {
        const CRef<C3DScene> scene = Read(folder.Write("a.3ds", good.substr(0, length)));
        EXPECT_NE(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error), L"") << length;
        EXPECT_EQ(bool(scene), result == IO_SUCCESS) << length;
        if (!scene) continue;
        EXPECT_GT(scene->GetFaceNbr(), 0) << length << ": points whose faces are missing are no line";
        read++;
    }
    // About good.size() / 5 lengths are tried, so more than half of them have to give a scene.
    // Without this the test would also pass if the reader gave up on each file.
    EXPECT_GT(read, good.size() / 10);
    // A sound file inside a chunk of an unknown kind is no .3ds file: the outermost id decides.
    EXPECT_FALSE(Read(folder.Write("a.3ds", Chunk(0x3DAA, good))));
    EXPECT_EQ(result, IO_BAD_FORMAT);
}

TEST_F(StudioIo, WritesChunksInTheOrderThatOthersExpect) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* gold = scene->CreateNewMaterial(0);
    gold->SetName(L"Gold");
    gold->SetAmbientColor(0, {1, 2, 3});
    gold->SetDiffuseColor(0, {4, 5, 6});
    gold->SetSpecularColor(0, {7, 8, 9});
    gold->SetSpecularFactor(0, 0.5f);
    gold->SetTransparencyFactor(0, 0.25f);
    // The object is moved by 5 inside a group that stays at the origin, so the file has to hold 5
    // in the points, the axes and the object's own track, but 0 for the group.
    auto* group = AddNode(*scene, L"G", new C3DGroup);
    Move(AddNode(*scene, L"A", MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}), group), 5, 0, 0);
    ASSERT_TRUE(Save(*scene, folder.File("a.3ds")));

    const auto color = [](uint16_t id, uint8_t first) {
        return Chunk(id, Chunk(0x0011, Values(first, uint8_t(first + 1), uint8_t(first + 2))));
    };
    const auto fraction = [](uint16_t id, float value) { return Chunk(id, Chunk(0x0031, Values(value))); };
    const std::string material =
        ColorMaterial("Gold", color(0xA010, 1) + color(0xA020, 4) + color(0xA030, 7) + fraction(0xA040, 0.5f) +
                                  fraction(0xA050, 0.25f) + fraction(0xA041, 1) + Chunk(0xA100, Values(uint16_t(3))));
    // One face, then its three corners and the 7 that goes with a triangle whose edges are all
    // real.
    const uint16_t triangle[] = {1, 0, 1, 2, 7};
    const std::string mesh = Object("A", PointArray({{5, 0, 0}, {6, 0, 0}, {5, 1, 0}}) + Axes(Shift({5, 0, 0})) +
                                             Chunk(0x4120, Values(triangle) + MaterialGroup("Gold", {0})));
    // The name of a dummy stands between pivot and position. For a mesh it is empty, and then no
    // chunk is written for it.
    const auto node = [](uint16_t id, const char* object, uint16_t parent, const std::string& name, float x) {
        return Chunk(0xB030, Values(id)) + Chunk(0xB010, Text(object) + Values(uint16_t(0x4000), uint16_t(0), parent)) +
               Pivot(0, 0, 0) + name + Position(x, 0, 0) + Track(0xB021, {{0, {0, 1, 0, 0}}}) +
               Track(0xB022, {{0, {1, 1, 1}}});
    };
    // The corners of the box around what is in the group, here the points of the triangle from (5,
    // 0, 0) to (6, 1, 0).
    const std::string box = Chunk(0xB014, Values(5.0f, 0.0f, 0.0f, 6.0f, 1.0f, 0.0f));
    const std::string keyframer = Chunk(0xB00A, Values(uint16_t(5)) + Text("") + Values(100u)) +
                                  Chunk(0xB008, Values(0u, 100u)) + Chunk(0xB009, Values(0u)) +
                                  Chunk(0xB002, node(0, "$$$DUMMY", kNoParent, Chunk(0xB011, Text("G")), 0) + box) +
                                  Chunk(0xB002, node(1, "A", 0, "", 5));
    // Compares the whole file, so an added chunk, another order or a changed default fails here
    // and has to be entered above on purpose.
    EXPECT_EQ(folder.Read("a.3ds"),
              File(Chunk(0x3D3E, Values(3u)) + material + Chunk(0x0100, Values(1.0f)) + mesh, keyframer));
}

TEST_F(StudioIo, CutsPolygonsIntoTriangles) {
    const CRef<C3DScene> scene(C3DScene::Create());
    C3DMaterial* gold = scene->CreateNewMaterial();
    gold->SetName(L"A name of gold and silver");
    const struct {
        const char* name;
        Point last;
        // The 6 instead of 7 marks the edge from the third corner back to the first as a cut
        // inside the polygon. The square is cut from 2 to 0. With the notch at point 3 that line
        // would run outside, so the cut has to go from 3 to 1.
        std::vector<std::array<uint16_t, 4>> triangles;
    } cases[] = {
        {"square", {0, 1, 0}, {{0, 1, 2, 6}, {2, 3, 0, 6}}},
        {"quadrangle with a notch", {0.9, 0.1, 0}, {{1, 2, 3, 6}, {3, 0, 1, 6}}},
    };
    for (const auto& c : cases) {
        scene->RemoveAllNodes();
        C3DObject* object = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, c.last, {0, 0, 1}}, {{0, 1, 2, 3}, {0, 1, 4}});
        object->GetFaceList()->GetMaterials()[0] = gold->GetMaterialID();
        AddNode(*scene, L"A long object name", object);
        ASSERT_TRUE(Save(*scene, folder.File("a.3ds")));
        const std::string bytes = folder.Read("a.3ds");
        // Names of objects keep 10 characters, with the zero 11 bytes.
        EXPECT_EQ(Find(bytes, {0x4D4D, 0x3D3D, 0x4000}).substr(0, 11), Text("A long obj"));
        const std::string faces = Find(bytes, {0x4D4D, 0x3D3D, 0x4000, 0x4100, 0x4120});
        // A set, because the order of the two halves doesn't matter.
        std::set<std::array<uint16_t, 4>> written;
        for (size_t i = 0; i < 3; i++) {
            std::array<uint16_t, 4> triangle;
            // The 2 skips the count in front of the triangles, which take 8 bytes each.
            std::memcpy(&triangle, faces.data() + 2 + i * sizeof triangle, sizeof triangle);
            written.insert(triangle);
        }
        std::set<std::array<uint16_t, 4>> expected(c.triangles.begin(), c.triangles.end());
        expected.insert({0, 1, 4, 7});
        EXPECT_EQ(written, expected) << c.name;
        // Both halves of the polygon inherit its material, so the group names two faces for one.
        // The name of the material is cut to 16 characters, not 10.
        EXPECT_NE(faces.find(MaterialGroup("A name of gold a", {0, 1})), faces.npos) << c.name;
    }
}

TEST_F(StudioIo, KeepsPlacesThatTracksCannotHold) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // A mirror, unequal scales and a slant can't all be split into the position, turn and scale of
    // tracks. The writer may store them in another way, as long as each mesh shows up at the same
    // place.
    Matrix mirror = Shift({0, 3, 0}), slant;
    mirror.Scale(-1, 2, 1);
    slant[0][1] = 0.5;
    auto* group = AddNode(*scene, L"Mirror", new C3DGroup);
    group->AddKey(0, C3DMatrixKey(mirror));
    auto* slanted = AddNode(*scene, L"Slant", MakeMesh(kCorners, {{0, 1, 2}, {0, 1, 3}}), group);
    slanted->AddKey(0, C3DMatrixKey(slant));
    slanted->AddKey(0, C3DVectorKey(kPivotKey, {0, 0, 1}));
    auto* dummy = AddNode(*scene, L"Dummy", new C3DDummy, slanted);
    Move(dummy, 1, 0, 0);
    AddNode(*scene, L"Last", MakeMesh(kCorners, {{0, 1, 2}, {0, 1, 3}}), dummy);

    ASSERT_TRUE(Save(*scene, folder.File("a.3ds")));
    const CRef<C3DScene> copy = Read(folder.File("a.3ds"));
    ASSERT_TRUE(copy);
    // The dummy is gone after the round trip, and Last hangs on Slant directly. The dummy's move
    // by 1 must not get lost with it.
    EXPECT_EQ(Outline(*copy), "Mirror(Slant(Last))");
    C3DNodePos from = scene->GetFirstNode(OBJECT_POLYGON), to = copy->GetFirstNode(OBJECT_POLYGON);
    // GetNextNode moves `from` and `to` on and fills `a` and `b`, so both scenes are walked in
    // step. This works because their meshes come in the same order.
    for (C3DGeomObject *a, *b; from && to;) {
        Matrix placeOfA, placeOfB;
        scene->GetNextNode(a, from)->GetNodeTM(0, placeOfA);
        copy->GetNextNode(b, to)->GetNodeTM(0, placeOfB);
        // Points at the right places aren't enough: a mirror could still leave the faces inside
        // out.
        EXPECT_NEAR(Distance(GetFirstNormal(*a, placeOfA), GetFirstNormal(*b, placeOfB)), 0, 1e-5);
        for (int i = 0; i < 4; i++)
            EXPECT_NEAR(Distance(Point(*a->GetPointList()->ElementAt(i), placeOfA),
                                 Point(*b->GetPointList()->ElementAt(i), placeOfB)),
                        0, 1e-5);
    }
}

TEST_F(StudioIo, WritesNothingThatHasNoRoom) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // Cut into triangles, 40000 faces with four corners become 80000, more than the 65535 that the
    // 16-bit count can hold. Saving has to fail before it touches the old file.
    AddNode(*scene, L"A", MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, TinyFaces(40000, {0, 1, 2, 3})));
    folder.Write("a.3ds", "old");
    EXPECT_FALSE(Save(*scene, folder.File("a.3ds")));
    EXPECT_EQ(result, IO_WRONG_OPTIONS);
    EXPECT_EQ(folder.Read("a.3ds"), "old");
}

TEST_F(StudioIo, KeepsPivots) {
    const std::string tag = Tag(0, "A", kNoParent, Pivot(0, 2, 0) + Position(5, 2, 0));
    const CRef<C3DScene> scene = Read(folder.Write("a.3ds", File(Tetrahedron("A", {5, 0, 0}, Shift({5, 0, 0})), tag)));
    ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
    const std::string bytes = folder.Read("b.3ds");
    // The place alone could also be right with the pivot worked into the position, so pivot and
    // axes are looked for in the bytes as well.
    EXPECT_EQ(Find(bytes, {0x4D4D, 0xB000, 0xB002, 0xB013}), Values(0.0f, 2.0f, 0.0f));
    EXPECT_NE(bytes.find(Axes(Shift({5, 0, 0}))), bytes.npos);
    EXPECT_EQ(Places(*Read(folder.File("b.3ds"))), "A@5,0,0");
}

TEST_F(StudioIo, TurnsSmoothingGroupsIntoNormalsAndBack) {
    // The same four faces as in `whole`, but each with three points of its own, so that no two
    // faces share an index.
    std::vector<Point> torn;
    for (const int corner : {0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3}) torn.push_back(kCorners[size_t(corner)]);
    const auto faces = [](const std::vector<std::array<uint16_t, 3>>& corners) {
        std::string body = Values(uint16_t(corners.size()));
        for (const auto& face : corners) body += Values(face, uint16_t(7));
        return body;
    };
    const std::string tornFaces = faces({{0, 1, 2}, {3, 4, 5}, {6, 7, 8}, {9, 10, 11}});
    const std::string whole = faces({{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}});
    const struct {
        const char* name;
        // One 32-bit number for each face; faces with a bit in common are smoothed where they
        // meet. With 0, 0, 4, 4 the last two faces share the points 2 and 3, which bends two
        // corners in each, 4 in all. Doubled points are joined by their place, so all 12 corners
        // bend. Two sides of one triangle cancel each other out and stay flat.
        std::string points, faces, groups;
        bool isBeside;       ///< the groups beside the face array
        int bent, bentAgain; ///< corners whose normals are not those of their faces, also once they were written
    } cases[] = {
        {"none", PointArray(kCorners), whole, Values(0u, 0u, 0u, 0u), false, 0, 0},
        {"two faces", PointArray(kCorners), whole, Values(0u, 0u, 4u, 4u), false, 4, 4},
        {"beside the faces", PointArray(kCorners), whole, Values(0u, 0u, 4u, 4u), true, 4, 4},
        {"several groups of a face", PointArray(kCorners), whole, Values(1u, 3u, 2u, 0u), false, 7, 0},
        {"points doubled", PointArray(torn), tornFaces, Values(1u, 1u, 1u, 1u), false, 12, 12},
        {"both sides in one group", PointArray(kCorners), faces({{0, 2, 1}, {0, 1, 2}, {1, 2, 3}}), Values(1u, 1u, 2u),
         false, 0, 0},
        {"a normal from behind", PointArray(kCorners), faces({{0, 2, 1}, {1, 2, 3}, {1, 2, 3}, {0, 1, 3}}),
         Values(1u, 1u, 1u, 2u), false, 2, 0},
        {"groups of missing faces", PointArray(kCorners), whole, Values(1u, 1u), false, 4, 4},
        {"points that are missing", PointArray(kCorners), faces({{0, 2, 1}, {0, 1, 3}, {0, 3, 900}}),
         Values(1u, 1u, 2u), false, 4, 0}, // then one angle says it all
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string groups = Chunk(0x4150, c.groups);
        const std::string mesh = c.isBeside ? Chunk(0x4120, c.faces) + groups : Chunk(0x4120, c.faces + groups);
        const CRef<C3DScene> scene = Read(folder.Write("a.3ds", File(Object("A", c.points + mesh))));
        ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
        const auto countBent = [](const C3DScene& read) {
            // Written as a negation so that a cosine that isn't a number counts as bent too,
            // instead of slipping through.
            return std::ranges::count_if(GetLeans(*read.GetChildNode()->GetGeomObject()),
                                         [](float cosine) { return !(cosine > 0.99f); });
        };
        EXPECT_EQ(countBent(*scene), c.bent);
        EXPECT_EQ(countBent(*Read(folder.File("b.3ds"))), c.bentAgain);
    }
}

TEST_F(StudioIo, FacesWithoutNormalsStayFlat) {
    const std::string mesh = PointArray(kCorners) + FaceArray(Chunk(0x4150, Values(0u, 0u, 4u, 4u)));
    const CRef<C3DScene> scene = Read(folder.Write("a.3ds", File(Object("A", mesh))));
    CNormalFaceList& normals =
        *scene->GetChildNode()->GetGeomObject()->GetChannels()->GetSpecNormalChannel()->GetNormalFaceList();
    // These two faces lose their normals, although they are flat anyway; the other two keep the
    // bent ones at the points they share.
    for (const size_t face : {0, 1}) normals.GetFlags()[face] |= FACE_SKIPPED;
    ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
    EXPECT_EQ(CountBent(*Read(folder.File("b.3ds"))->GetChildNode()->GetGeomObject()), 4) << "at the other two";
    const std::string file = folder.Read("b.3ds");
    // Looks for id and length together: 22 is the header of 6 and four groups of 4 bytes.
    const size_t groups = file.find(Values(uint16_t(0x4150), 22u));
    ASSERT_NE(groups, std::string::npos);
    for (size_t face = 0; face < 4; face++)
        EXPECT_NE(file.substr(groups + 6 + 4 * face, 4), Values(0u)) << "some programs would smooth it";
}

TEST_F(StudioIo, ManyFlatFacesAtOnePointLeaveAGroupToSmoothOnes) {
    // More than the 32 bits of a group number, so the flat faces at the tip can't each have a bit
    // of their own, and some bit must remain for the smooth sides.
    constexpr int kSides = 40; // of a pencil, whose tip comes first and has no normals
    std::string points = "v 0 1 0\n", tip, body;
    for (int i = 0; i < kSides; i++) {
        const double angle = 2 * std::numbers::pi * i / kSides;
        const std::string x = std::to_string(std::cos(angle)) + " ", z = " " + std::to_string(std::sin(angle)) + "\n";
        points += "v " + x + "0" + z + "v " + x + "-1" + z + "vn " + x + "0" + z;
        // Point 1 is the tip, so side i has its upper point at 2i + 2 and its lower one at 2i + 3.
        // The remainder joins the last side to the first.
        const auto corner = [&](int side, int point) {
            return " " + std::to_string(2 * (side % kSides) + point) + "//" + std::to_string(side % kSides + 1);
        };
        tip += "f 1 " + std::to_string(2 * ((i + 1) % kSides) + 2) + " " + std::to_string(2 * i + 2) + "\n";
        body += "f" + corner(i, 2) + corner(i + 1, 2) + corner(i + 1, 3) + corner(i, 3) + "\n";
    }
    const CRef<C3DScene> scene = Read(folder.Write("a.obj", points + tip + body));
    ASSERT_TRUE(Save(*scene, folder.File("b.3ds")));
    const std::vector<float> leans = GetLeans(*Read(folder.File("b.3ds"))->GetChildNode()->GetGeomObject());
    // The normals at the edges lean 180 / 40 = 4.5 degrees from the faces, a cosine of about
    // 0.997, hence the narrow limit. Each side is cut into two triangles with three bent corners
    // each, 240 in all; the flat tip must add none.
    EXPECT_EQ(std::ranges::count_if(leans, [](float cosine) { return cosine < 0.999f; }), 2 * 3 * kSides);
}

TEST_F(StudioIo, CutsOnlyNamesThatLeadToNoTexture) {
    folder.Write("in/stonewall_big.jpeg", "a picture");
    // Both results have 12 characters. The ending is shortened only where no picture exists; the
    // other name gives up a letter more to keep .jpeg, since its picture can be found.
    const std::pair<const char*, const char*> cases[] = {{"brickwall_big.jpeg", "brickwal.jpe"},
                                                         {"stonewall_big.jpeg", "stonewa.jpeg"}};
    for (const auto& [name, written] : cases) {
        const std::string editor = ColorMaterial("Wall", Chunk(0xA200, Chunk(0xA300, Text(name)))) +
                                   Object("A", PointArray(kCorners) + FaceArray(MaterialGroup("Wall", {0, 1, 2, 3})));
        ASSERT_TRUE(Save(*Read(folder.Write("in/a.3ds", File(editor))), folder.File("b.3ds")));
        EXPECT_NE(folder.Read("b.3ds").find(Chunk(0xA300, Text(written))), std::string::npos) << name;
    }
}

TEST_F(StudioIo, AMissingTextureDoesNotTakeTheNameOfAnother) {
    folder.Write("in/building_roof.png", "a picture");
    std::string editor;
    // All three names are the same in their first eight letters, and only the roof has a picture.
    // It comes second, so names given out in the order of the materials would hand building.png to
    // the wall.
    for (const std::string part : {"wall", "roof", "door"})
        editor += ColorMaterial(part + " 01", Chunk(0xA200, Chunk(0xA300, Text("building_" + part + ".png")))) +
                  Object(part, PointArray(kCorners) + FaceArray(MaterialGroup(part + " 01", {0, 1, 2, 3})));
    ASSERT_TRUE(Save(*Read(folder.Write("in/a.3ds", File(editor))), folder.File("b.3ds")));
    const CRef<C3DScene> scene = Read(folder.File("b.3ds"));
    const auto getTexture = [&](const wchar_t* material) {
        return ToUtf8(scene->GetMaterialByName(material)->GetDiffuseMaps()->GetFileName());
    };
    EXPECT_EQ(getTexture(L"roof 01"), "building.png");
    EXPECT_EQ(getTexture(L"wall 01"), "buildin1.png");
    EXPECT_EQ(getTexture(L"door 01"), "buildin2.png");
}

TEST_F(StudioIo, SaysOnceThatNamesAreCut) {
    const CRef<C3DScene> scene(C3DScene::Create());
    // Both long names are the same after 10 characters. The first becomes FrontWheel and the
    // second has to give way to FrontWhe-0, yet there is one message for both.
    for (const wchar_t* name : {L"Short", L"FrontWheel1", L"FrontWheel2"}) AddNode(*scene, name, MakeSquare());
    CSceneExportOptions options;
    ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File("a.3ds"), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    EXPECT_EQ(
        ToUtf8(options.GetLogText(IoLogInfo::warning)),
        "Names of objects and materials are cut to the format's length, the first from FrontWheel1 to FrontWheel\n");
    EXPECT_EQ(Outline(*Read(folder.File("a.3ds"))), "FrontWhe-0 FrontWheel Short");
}

TEST_F(StudioIo, NamesThatTheProgramMakesUpAreTheSameInEveryLanguage) {
    // The language is shared by the whole program and has to be set back at the end. The checks in
    // between are EXPECT and not ASSERT, so a failure doesn't leave the test before that.
    SetTextLanguage(TextLanguage::French); // whose accents these formats can't hold
    const CRef<C3DScene> scene(C3DScene::Create());
    scene->CreateNewMaterial(0);
    C3DObject* const square = MakeSquare();
    scene->CreateNewMaterial(5);
    square->GetFaceList()->GetMaterials()[0] = 5;
    AddNode(*scene, L"", square);
    CSceneImportOptions import;
    scene->CheckoutImport(import);
    EXPECT_EQ(Outline(*scene), "Polygonal object 1");
    // The number counts the materials and isn't the ID, which is 5.
    EXPECT_EQ(ToUtf8(scene->GetMaterialByID(5)->GetName()), "Material 2");
    for (const char* file : {"a.3ds", "a.ma"}) {
        CSceneExportOptions options;
        EXPECT_TRUE(C3DIo(CFileNameSpec(folder.File(file), 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
        EXPECT_EQ(ToUtf8(options.GetLogText(IoLogInfo::warning)), "") << file;
    }
    SetTextLanguage(TextLanguage::English);
}
