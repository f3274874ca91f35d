/*
 * Builds small meshes in code, reduces them in place with Reduce and measures what is left against
 * geometry that is known beforehand. A CTestMesh holds points, faces, materials and functions that
 * give a texture, colour or normal per corner; Make turns it into an object, modes are set on that
 * object, and Reduce then changes it. The helpers at the top read the result back face by face as
 * area, volume, distance from a surface, faces per edge or channel values. Where one object is
 * reduced several times, the size asked for is a share of the original and not of the last result.
 * Tests share no objects, but one of them narrows the set of cores it runs on and has to restore
 * it.
 */
#include "3dzor/scene/editing/SmoothNormals.h"
#include "tests/engine/reduction/TestMeshes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>
#include <sched.h>
#include <set>

using testing::Each;
using testing::Truly;

namespace {

// The constant overload of the list is chosen by std::as_const. The span owns nothing and views
// the object's list, so take it anew after a Reduce instead of keeping it.
std::span<const CPoint> GetPoints(const C3DGeomObject& object) {
    return std::as_const(*object.GetPointList()).GetPoints();
}

/// Calls visit(point, value, face) for every corner of a channel.
template <class Channel, class Visitor>
void VisitCorners(const C3DGeomObject& object, const Channel& channel, Visitor visit) {
    // Face f of the channel belongs to face f of the object, corner by corner, so both lists must
    // run in step. What the visitor gets as its value is an index into the channel's own point
    // list, which it has to look up itself.
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f)
        for (size_t i = 0; i < 3; ++i)
            visit(GetPoints(object)[size_t(faces.GetCorners(f)[i])],
                  std::as_const(*channel.GetFaceList()).GetCorners(f)[i], int(f));
}

// Sums the faces whose index passes isWanted, so a test can measure a single material or region.
// Faces count as positive whichever way they are turned; a fold therefore adds area and does not
// cancel out.
double GetArea(
    const C3DGeomObject& object, const std::function<bool(size_t)>& isWanted = [](size_t) { return true; }) {
    double area = 0;
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        const std::span<const int> c = faces.GetCorners(f);
        const std::span<const CPoint> p = GetPoints(object);
        // Half the length of the cross product of two sides: legs of 1 and 1 at a right angle give
        // 0.5.
        if (isWanted(f))
            area += Cross(p[size_t(c[1])] - p[size_t(c[0])], p[size_t(c[2])] - p[size_t(c[0])]).Length() / 2;
    }
    return area;
}

/// For each edge the third corners of its faces.
std::map<std::pair<int, int>, std::vector<int>> FindFacesOfEdges(const C3DGeomObject& object) {
    std::map<std::pair<int, int>, std::vector<int>> edges;
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        const std::span<const int> c = faces.GetCorners(f);
        // std::minmax sorts the two ends, so neighbours that run along an edge in opposite
        // directions meet under one key. A face 4, 2, 7 adds 7 to edge (2, 4), 4 to edge (2, 7)
        // and 2 to edge (4, 7). A border edge ends up with one entry, an edge inside a plain
        // surface with two.
        for (size_t i = 0; i < 3; ++i) edges[std::minmax(c[i], c[(i + 1) % 3])].push_back(c[(i + 2) % 3]);
    }
    return edges;
}

// Adds the signed volumes of the tetrahedra between the origin and the faces. For a closed surface
// turned outwards the parts beyond it cancel, wherever the origin lies. The face (1, 0, 0), (0, 1,
// 0), (0, 0, 1) gives 1 before the division and 1/6 after it.
double GetVolume(const C3DGeomObject& object) {
    double sum = 0;
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        const auto at = [&](size_t i) { return GetPoints(object)[size_t(faces.GetCorners(f)[i])]; };
        const auto a = at(0), b = at(1), c = at(2);
        sum += a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) + a.z * (b.x * c.y - b.y * c.x);
    }
    return sum / 6;
}

// Stays within 0.2 of zero. It is odd in x and even in y, so a sheet that has to be symmetric
// about x = 0 must pass the absolute value of x.
float Waves(float x, float y) { return 0.2f * std::sin(4 * x) * std::cos(3 * y); }

/// How far the middle of a face lies from a surface, on average.
double GetOffset(const C3DGeomObject& object, const std::function<double(const CPoint&)>& getDistance) {
    double sum = 0;
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        CPoint centre{0, 0, 0};
        for (const int corner : faces.GetCorners(f)) centre = centre + GetPoints(object)[size_t(corner)] / 3;
        sum += std::abs(getDistance(centre));
    }
    // A plain mean in which a small face weighs as much as a large one. Without faces it would be
    // NaN, and comparisons with NaN fail the test.
    return sum / faces.GetSize();
}

}

TEST(Reduction, ReachesTheAskedSize) {
    // A zero under faces or points means that this number is not checked for the case.
    const struct {
        const char* name;
        double size;
        unsigned mode;
        int faces, points;
    } cases[] = {
        {"half of the faces", 0.5, SIZE_FACES | SIZE_BY_RATIO, 1536, 0},
        {"few faces", 100, SIZE_FACES | SIZE_BY_COUNT, 100, 0},
        {"a tenth of the points", 0.1, SIZE_POINTS | SIZE_BY_RATIO, 0, 153},
        {"few points", 20, SIZE_POINTS | SIZE_BY_COUNT, 0, 20},
        {"more than there are", 9999, SIZE_FACES | SIZE_BY_COUNT, 3072, 1538},
    };
    // Each side of a cube with 16 by 16 squares gives 12 * 16 * 16 = 3072 faces and 6 * 16 * 16 +
    // 2 = 1538 points. All cases reduce this one ball, and the last expects all 3072 faces back
    // after the case before has left 20 points: sizes refer to the original, and a reduction can
    // be undone by asking for more.
    const auto ball = MakeBall(16).Make();
    for (const auto& c : cases) {
        const int removed = Reduce(*ball, c.size, c.mode);
        // The return value counts what is missing from the original, in points or in faces as the
        // mode says, and not what the last call took away.
        EXPECT_EQ(removed, c.mode & SIZE_POINTS ? 1538 - ball->GetPointNbr() : 3072 - ball->GetFaceNbr()) << c.name;
        if (c.faces) {
            // Joining the ends of an edge inside a surface takes two faces but one point, hence
            // some play for faces and none for points.
            EXPECT_NEAR(ball->GetFaceNbr(), c.faces, 2) << c.name;
        }
        if (c.points) {
            EXPECT_EQ(ball->GetPointNbr(), c.points) << c.name;
        }
    }
    // Nothing is asked to remain, yet a closed solid needs four faces, so the ball may shrink to a
    // tetrahedron but must not vanish.
    Reduce(*ball, 0);
    EXPECT_GT(ball->GetFaceNbr(), 0);
    EXPECT_LE(ball->GetFaceNbr(), 4);
}

TEST(Reduction, StaysNearTheSurface) {
    const auto ball = MakeBall(24).Make();
    Reduce(*ball, 0.1);
    EXPECT_THAT(GetPoints(*ball), Each(Truly([](const CPoint& p) { return std::abs(p.Length() - 1) < 0.01; })));
    // Points near the sphere say nothing about the faces between them. The area, close to 12.57,
    // also shows holes and folds.
    EXPECT_NEAR(GetArea(*ball), 4 * std::numbers::pi, 0.15);
}

TEST(Reduction, KeepsBordersInPlace) {
    const auto sheet = MakeSheet(40, Waves).Make();
    Reduce(*sheet, 0.05);
    // A sheet of 40 by 40 squares has 3200 faces, of which a twentieth is 160.
    EXPECT_NEAR(sheet->GetFaceNbr(), 160, 2);
    int corners = 0;
    for (const CPoint& p : GetPoints(*sheet)) {
        EXPECT_LE(std::max(std::abs(p.x), std::abs(p.y)), 1.00001f);
        // The comparison adds 1 for a point at one of the four corners of the square from -1 to 1,
        // so a lost corner and a doubled one both change the count.
        corners += std::abs(p.x) > 0.9999f && std::abs(p.y) > 0.9999f;
    }
    EXPECT_EQ(corners, 4);
    double projected = 0; // a border that crept inwards would leave less
    const C3DFaceList& faces = *sheet->GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        const std::span<const int> c = faces.GetCorners(f);
        const CPoint a = GetPoints(*sheet)[size_t(c[0])], b = GetPoints(*sheet)[size_t(c[1])],
                     d = GetPoints(*sheet)[size_t(c[2])];
        // The signed area seen from above, in which a face that has turned over subtracts. The sum
        // depends on the outline alone and not on the height of the waves: a square of side 2
        // gives 4.
        projected += double((b.x - a.x) * (d.y - a.y) - (b.y - a.y) * (d.x - a.x)) / 2;
    }
    EXPECT_NEAR(projected, 4, 0.001);
}

TEST(Reduction, LinesInsideLeaveTheOutlineAlone) {
    CTestMesh mesh = MakeSheet(16);
    for (size_t f = 0; f < mesh.faces.size(); ++f) {
        const CPoint centre = mesh.GetCentre(f);
        // The squares are 1/8 wide, so both triangles of a square get the same pair of whole
        // numbers, and the lowest bit of the sum makes a chessboard. It works for negative sums as
        // well: -1 & 1 is 1.
        mesh.materials.push_back(int(std::floor(8 * centre.x) + std::floor(8 * centre.y)) & 1);
    }
    const auto board = mesh.Make();
    for (const double ratio : {0.98, 0.5, 0.1}) {
        Reduce(*board, ratio);
        // The board is flat, so its area stays 4 as long as the outline does. A border point drawn
        // inwards along one of the material lines that end there would lower it.
        EXPECT_NEAR(GetArea(*board), 4, 1e-5) << ratio;
    }
}

/// A wavy sheet with an island in another material, texture and colour.
class Features : public testing::Test {
protected:
    static bool IsIsland(const CPoint& p) { return std::hypot(p.x, p.y) < 0.5; }
    // Two linear maps with their axes swapped, so the texture jumps along the island's outline.
    // Being linear, each gives the right value at any place on its side, which lets the test
    // recompute it wherever a point has moved.
    static CUVWPoint GetTexture(const CPoint& p, bool island) {
        return island ? CUVWPoint(p.x / 4 + 0.75f, p.y / 4, 0) : CUVWPoint(p.y / 8, p.x / 8 + 0.25f, 0);
    }
    Features() {
        mesh = MakeSheet(60, Waves);
        // The functions below read this list through the fixture when they are called, so it has
        // to be filled before the mesh is made. Sixty squares a side give 7200 faces.
        for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(IsIsland(mesh.GetCentre(f)) ? 7 : 3);
        mesh.texture = [&](const CPoint& p, int f) { return GetTexture(p, mesh.materials[size_t(f)] == 7); };
        mesh.colour = [&](const CPoint& p, int f) {
            // Blue runs from 0 at x = -1 to 200 at x = 1 and so fits a byte. Red and alpha are
            // constant on either side and tell exactly which side a value came from.
            return mesh.materials[size_t(f)] == 7 ? CRGBColor{200, 0, 0, 255}
                                                  : CRGBColor{0, 0, uint8_t(100 + 100 * p.x), 90};
        };
    }
    CTestMesh mesh;
};

TEST_F(Features, StayWhereTheyAre) {
    const auto sheet = mesh.Make();
    // Fetches the materials at each call, because Reduce changes the face list and a span taken
    // before it would no longer describe the object.
    const auto islandArea = [&] {
        const std::span<const uint32_t> materials = std::as_const(*sheet->GetFaceList()).GetMaterials();
        return GetArea(*sheet, [&](size_t f) { return materials[f] == 7; });
    };
    const double area = islandArea();
    for (const double ratio : {0.5, 0.1, 0.03}) {
        Reduce(*sheet, ratio);
        EXPECT_NEAR(sheet->GetFaceNbr(), 7200 * ratio, 2);
        EXPECT_NEAR(islandArea(), area, area * 0.02) << ratio;

        const std::span<const uint32_t> materials = std::as_const(*sheet->GetFaceList()).GetMaterials();
        CUVWFaceList* faces;
        CUVWPointList* values;
        // The call that finds the channel also sets faces and values. The visitor captures values
        // by reference and runs after all arguments are evaluated, so it reads the pointer once it
        // is set.
        VisitCorners(*sheet, *sheet->GetChannels()->GetUVWChannelByIndex(0, faces, values),
                     [&](const CPoint& p, int value, int f) {
                         // The value is compared with the texture at the place where the corner
                         // now lies, so a point that moved must have taken a matching value along.
                         // The material of the face chooses the map, since a point on the outline
                         // has a value for either side.
                         const CUVWPoint off = std::as_const(*values).GetPoints()[size_t(value)] -
                                               GetTexture(p, materials[size_t(f)] == 7);
                         EXPECT_LT(std::hypot(off.u, off.v), 0.004) << ratio;
                     });
        CVCFaceList* colourFaces;
        CVCPointList* colours;
        VisitCorners(*sheet, *sheet->GetChannels()->GetVCChannelByIndex(0, colourFaces, colours),
                     [&](const CPoint& p, int value, int f) {
                         const CRGBColor colour = std::as_const(*colours).GetPoints()[size_t(value)].color;
                         // Compared exactly, because a mixture across the outline would give a red
                         // between 0 and 200 or an alpha between 90 and 255.
                         EXPECT_EQ(colour.r, materials[size_t(f)] == 7 ? 200 : 0);
                         EXPECT_EQ(colour.a, materials[size_t(f)] == 7 ? 255 : 90);
                         if (colour.r == 0) {
                             EXPECT_NEAR(colour.b, 100 + 100 * p.x, 4);
                         }
                     });
    }
}

TEST_F(Features, GoWithTheirBit) {
    const auto sheet = mesh.Make();
    // Without this bit the texture no longer counts among the channels after the reduction, while
    // the colours, whose mode is untouched, still do.
    sheet->SetOptimizeMode(OPTIMIZE_KEEP_UV, false);
    Reduce(*sheet, 0.5);
    EXPECT_EQ(sheet->GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 0);
    EXPECT_EQ(sheet->GetChannels()->GetChannelsNumber(CHANNEL_VC, true), 1);
}

TEST_F(Features, ExcludedMaterialsAndSelectionsAreLeftAlone) {
    const auto before = GetShape(*mesh.Make());
    const auto sheet = mesh.Make();
    sheet->SelectMaterial(7, false);
    sheet->SetOptimizeMode(OPTIMIZE_FREEZE_SELECTION, true);
    for (CPoint& p : sheet->GetPointList()->GetPoints()) p.SetFlags(1, p.x > 0.7f);
    const auto isFrozen = [](const std::vector<float>& face, size_t step) {
        // GetShape gives three corners of step floats each: the coordinates come first, so x is at
        // 0, step and 2 * step, and the colour takes the last four, so the red of the first corner
        // is at step - 4. One corner is enough for the colour, as an island face is red at all
        // three. By its points a face is frozen when all three lie beyond 0.7.
        return (face[0] > 0.7f && face[step] > 0.7f && face[2 * step] > 0.7f) || face[step - 4] == 200; // red
    };
    Reduce(*sheet, 0);
    const auto after = GetShape(*sheet);
    size_t frozen = 0;
    for (const auto& face : before) {
        if (!isFrozen(face, face.size() / 3)) continue;
        ++frozen;
        // Faces are looked up with all their floats, so a frozen face must come through without
        // the slightest change to its places or channel values.
        EXPECT_TRUE(after.contains(face));
    }
    // Guards against a predicate that finds nothing, with which the loop above would pass without
    // a check.
    EXPECT_GT(frozen, 1000u);
    EXPECT_LT(after.size(), frozen + 400);

    Reduce(*sheet, 1); // of what may go: all stays
    EXPECT_EQ(sheet->GetFaceNbr(), 7200);
}

TEST(Reduction, CreasesKeepTheirNormals) {
    const auto side = [](float x) {
        // The unit normals of a roof that falls by 1 over 2: (1, 0, 2) divided by the square root
        // of 5, and its mirror image.
        return x < 0 ? CPoint(-0.4472136f, 0, 0.8944272f) : CPoint(0.4472136f, 0, 0.8944272f);
    };
    for (const bool isRounded : {false, true}) { // by a strip along the ridge, which goes
        // With 30 squares a line of points lies on the ridge at x = 0. With 31 the middle column
        // runs from -1/31 to 1/31 and makes a narrow strip there.
        CTestMesh roof = MakeSheet(isRounded ? 31 : 30, [](float x, float) { return -std::abs(x) / 2; });
        // On the sharp roof the face decides, so a ridge point has two normals. On the rounded one
        // the point decides, so a point has one normal and the faces of the strip carry both.
        roof.normal = [&](const CPoint& p, int f) { return side(isRounded ? p.x : roof.GetCentre(size_t(f)).x); };
        const auto object = roof.Make();
        // Two rectangles of two triangles each are the least that can show both slopes, so nothing
        // may be left of the strip.
        Reduce(*object, 4, SIZE_FACES);
        CNormalFaceList* faces;
        C3DVectorList* normals;
        const CSpecNormalChannel* channel = object->GetChannels()->GetSpecNormalChannel(faces, normals);
        VisitCorners(*object, *channel, [&](const CPoint&, int value, int f) {
            // The sign of the sum of the three x tells the slope a face lies on; a division by 3
            // would not change it.
            float x = 0;
            for (const int corner : object->GetFaceList()->GetCorners(size_t(f)))
                x += object->GetPointList()->GetPoints()[size_t(corner)].x;
            EXPECT_EQ(std::as_const(*normals).GetPoints()[size_t(value)], side(x)) << isRounded;
        });
        EXPECT_EQ(normals->GetSize(), 2); // values that did not change are still shared
    }
}

TEST(Reduction, FineFacetsStayFlat) {
    for (const int size : {1, 2}) { // in triangles
        SCOPED_TRACE(size);
        CTestMesh mesh = MakeBall(16);
        mesh.normal = [&](const CPoint&, int f) {
            // With a size of 1 both terms are the face itself. With 2 they are the faces of a
            // pair: face 7 takes 6 and 7, and so does face 6, so both get the same normal.
            CPoint normal = mesh.GetCentre(size_t(f - f % size)) + mesh.GetCentre(size_t(f - f % size + size - 1));
            normal.Normalize();
            return normal;
        };
        const auto ball = mesh.Make();
        if (size > 1) SetSaysOnlyAngle(*ball->GetChannels()->GetSpecNormalChannel());
        Reduce(*ball, 0.5);
        CNormalFaceList* faces;
        C3DVectorList* normals;
        std::map<int, std::set<int>> found;
        VisitCorners(*ball, *ball->GetChannels()->GetSpecNormalChannel(faces, normals),
                     [&](const CPoint&, int value, int f) { found[f].insert(value); });
        // The sets hold indices and not normals, so a face is flat here when its three corners
        // share one entry of the list.
        for (const auto& [face, own] : found) EXPECT_EQ(own.size(), 1u) << face;
    }
}

TEST(Reduction, CurvatureMakesNoHardEdges) {
    // Collects the different normals at each point by value, so equal normals stored twice count
    // once. Points are told apart by their address in the object's list, which holds because
    // nothing changes the list meanwhile.
    const auto countNormals = [](const C3DGeomObject& object, const std::function<void(const CPoint&, size_t)>& check) {
        CNormalFaceList* faces;
        C3DVectorList* normals;
        std::map<const CPoint*, std::set<std::array<float, 3>>> found;
        VisitCorners(object, *object.GetChannels()->GetSpecNormalChannel(faces, normals),
                     [&](const CPoint& p, int value, int) {
                         const CPoint n = std::as_const(*normals).GetPoints()[size_t(value)];
                         found[&p].insert({n.x, n.y, n.z});
                     });
        for (const auto& [point, own] : found) check(*point, own.size());
    };
    CTestMesh mesh = MakeBall(8);
    mesh.normal = [](const CPoint& p, int) { return p; };
    const auto ball = mesh.Make();
    Reduce(*ball, 0.15);
    countNormals(*ball, [](const CPoint&, size_t count) { EXPECT_EQ(count, 1u); });

    // A dome on a flat floor keeps the crease around it, and gets no other.
    for (CPoint& p : mesh.points) p.z = std::max(p.z, 0.0f);
    mesh.normal = [&](const CPoint& p, int f) {
        const auto isUp = [&](int corner) { return mesh.points[size_t(corner)].z > 0; };
        // A face that touches the dome anywhere takes the direction from the origin, the others
        // point down. Points on the rim thus get two normals, a level one from the dome and one
        // from the floor.
        return std::ranges::any_of(mesh.faces[size_t(f)], isUp) ? p : CPoint(0, 0, -1);
    };
    const auto dome = mesh.Make();
    Reduce(*dome, 0.1);
    // Two normals are expected wherever a point is low, so the points inside the flat floor, which
    // have one, must all have gone as well.
    countNormals(*dome, [](const CPoint& p, size_t count) { EXPECT_EQ(count, p.z < 0.05f ? 2u : 1u) << p.z; });
}

TEST(Reduction, KeptLinesHoldTheirCourse) {
    // Signed offsets, negative on the left. Both lines run along edges of the sheet, whose squares
    // are 1/30 wide: 0.2 is six of them. The diagonal offset is the square root of 2 times the
    // distance, which matters little against a limit near zero.
    const std::pair<const char*, std::function<float(const CPoint&)>> lines[] = {
        {"along an axis", [](const CPoint& p) { return p.x - 0.2f; }},
        {"diagonal", [](const CPoint& p) { return p.x - p.y - 0.2f; }}};
    for (const auto& [name, getOffset] : lines)
        for (const _Channel3DType kind : {CHANNEL_NONE, CHANNEL_UVW, CHANNEL_VC, CHANNEL_SPEC_NORMAL}) {
            CTestMesh mesh = MakeSheet(60, Waves);
            for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(getOffset(mesh.GetCentre(f)) < 0);
            const auto isLeft = [&](int face) { return mesh.materials[size_t(face)] != 0; };
            if (kind == CHANNEL_UVW)
                mesh.texture = [&](const CPoint& p, int f) { return CUVWPoint(p.x + isLeft(f), p.y, 0); };
            if (kind == CHANNEL_VC)
                mesh.colour = [&](const CPoint&, int f) { return CRGBColor{uint8_t(200 * isLeft(f)), 0, 0, 255}; };
            if (kind == CHANNEL_SPEC_NORMAL)
                mesh.normal = [&](const CPoint&, int f) { return CPoint(isLeft(f) ? 0.6 : -0.6, 0, 0.8); };
            const auto sheet = mesh.Make();
            sheet->SetOptimizeMode(OPTIMIZE_KEEP_MATERIALS, kind == CHANNEL_NONE); // else they only tell the sides
            Reduce(*sheet, 0.02);
            const C3DFaceList& faces = *sheet->GetFaceList();
            // The farthest that a face reaches over the line. A left face with a corner at 0.01
            // gives 0.01 and fails; a right face with a corner at 0.3 gives -0.3 and does not
            // count.
            float over = 0;
            for (size_t f = 0; f < size_t(faces.GetSize()); ++f)
                for (const int corner : faces.GetCorners(f))
                    over = std::max(over,
                                    getOffset(GetPoints(*sheet)[size_t(corner)]) * (faces.GetMaterials()[f] ? 1 : -1));
            EXPECT_LT(over, 1e-5) << name << ' ' << kind;
        }
}

TEST(Reduction, NarrowStripesKeepTheirWidth) {
    constexpr int kCells = 20;
    // Numbers the columns from 0 to 19 and takes 2, 7, 12 and 17. For x = -0.75 the product is
    // 2.5, hence column 2, which reaches from -0.8 to -0.7.
    const auto isStripe = [](float x) { return int(std::floor((x + 1) / 2 * kCells)) % 5 == 2; };
    for (const char* const kind : {"material", "texture", "colour", "paint", "border"}) {
        CTestMesh mesh = MakeSheet(kCells);
        const auto is = [&](const char* name) { return std::string_view(kind) == name; };
        if (is("border"))
            std::erase_if(mesh.faces, [&](const auto& f) { // each stripe is a strip of its own
                return !isStripe(
                    (mesh.points[size_t(f[0])].x + mesh.points[size_t(f[1])].x + mesh.points[size_t(f[2])].x) / 3);
            });
        // Has to follow the removal above, since materials go by face number and the removal
        // renumbers the faces.
        for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(isStripe(mesh.GetCentre(f).x));
        const auto isIn = [&](int face) { return mesh.materials[size_t(face)] != 0; };
        if (is("texture")) mesh.texture = [&](const CPoint& p, int f) { return CUVWPoint(p.x + isIn(f), p.y, 0); };
        if (is("colour"))
            mesh.colour = [&](const CPoint&, int f) { return CRGBColor{uint8_t(200 * isIn(f)), 0, 0, 255}; };
        if (is("paint")) // one colour at each point
            mesh.colour = [&](const CPoint& p, int) {
                // Looks a little to either side, because the points lie exactly between two
                // columns. Both edges of a stripe are coloured this way: at -0.8 the right
                // neighbour is column 2, at -0.7 the left one.
                return CRGBColor{uint8_t(200 * (isStripe(p.x - 0.01f) || isStripe(p.x + 0.01f))), 0, 0, 255};
            };
        const auto sheet = mesh.Make();
        sheet->SetOptimizeMode(OPTIMIZE_KEEP_MATERIALS, is("material")); // else they only tell the stripes
        Reduce(*sheet, is("border") ? 0.25 : 0.1);
        const auto area = GetArea(*sheet, [&](size_t f) { return sheet->GetFaceList()->GetMaterials()[f] != 0; });
        // Four stripes, each 0.1 wide and 2 long. One that narrowed, widened or lost an end would
        // change the sum.
        EXPECT_NEAR(area, 0.8, 1e-4) << kind;
    }
}

TEST(Reduction, ASheetWithTwoSidesBendsLikeOne) {
    const auto getOffset = [](const C3DGeomObject& object) {
        return GetOffset(object, [](const CPoint& p) { return p.z - Waves(p.x, p.y); });
    };
    const CTestMesh single = MakeSheet(40, Waves);
    const int faces = int(single.faces.size());
    const auto sheet = single.Make();
    Reduce(*sheet, 0.1);
    for (const char* const kind : {"material", "texture", "normal", "striped"}) {
        const auto is = [&](const char* name) { return std::string_view(kind) == name; };
        CTestMesh mesh = single;
        // The back uses the same points with the corners in reverse order, so an edge inside the
        // sheet now has four faces instead of two. Face f of the front has its back at f + faces.
        for (const auto& [a, b, c] : single.faces) mesh.faces.push_back({c, b, a});
        const auto isBack = [&](int face) { return face >= faces; };
        const auto isStripe = [&](int face) { return !isBack(face) && mesh.GetCentre(size_t(face)).x > 0.2f; };
        for (int f = 0; f < 2 * faces; ++f)
            mesh.materials.push_back(is("material") ? isBack(f) : is("striped") ? isBack(f) + 2 * isStripe(f) : 0);
        if (is("texture")) mesh.texture = [&](const CPoint& p, int f) { return CUVWPoint(p.x + isBack(f), p.y, 0); };
        if (is("normal")) mesh.normal = [&](const CPoint&, int f) { return CPoint(0, 0, isBack(f) ? -1 : 1); };
        const auto both = mesh.Make();
        Reduce(*both, 0.1);
        // A tenth of twice the faces leaves each side about as many as the single sheet has, which
        // makes the two offsets comparable.
        EXPECT_LT(getOffset(*both), 1.5 * getOffset(*sheet)) << kind;
        if (is("striped")) { // which holds its course as on a single sheet
            EXPECT_NEAR(GetArea(*both, [&](size_t f) { return both->GetFaceList()->GetMaterials()[f] == 2; }),
                        GetArea(*mesh.Make(), [&](size_t f) { return mesh.materials[f] == 2; }), 0.01);
        }
    }
}

TEST(Reduction, ATwoSidedBallShrinksNoMoreThanASingleOne) {
    CTestMesh mesh = MakeBall(16);
    // Makes the ball from the mesh as it is at the time of the call, so the same lambda measures
    // first the single ball and then the one with two sides.
    const auto getOffset = [&] {
        const auto ball = mesh.Make();
        Reduce(*ball, 0.1);
        return GetOffset(*ball, [](const CPoint& p) { return p.Length() - 1; });
    };
    const double single = getOffset();
    // A copy, because the loop appends to mesh.faces, and growing that list while running over it
    // would invalidate the iterators.
    const auto front = mesh.faces;
    for (const auto& [a, b, c] : front) mesh.faces.push_back({c, b, a});
    EXPECT_LT(getOffset(), 1.1 * single);
}

TEST(Reduction, ATextureInPiecesDoesNotHoldEveryPoint) {
    CTestMesh mesh = MakeBall(16);
    // Each call starts from a new ball with the texture the mesh has at that moment: none for the
    // first result, one piece per face for the others.
    const auto reduce = [&](OPTIMIZE_MODE level) {
        const auto ball = mesh.Make();
        ball->SetOptimizeMode(level, true);
        Reduce(*ball, 0.1);
        return ball;
    };
    const auto getOffset = [](const C3DGeomObject& ball) {
        return GetOffset(ball, [](const CPoint& p) { return p.Length() - 1; });
    };
    const double plain = getOffset(*reduce(OPTIMIZE_KEEP_UV));
    // Adding the face number moves u by 1 from one face to the next, so practically all edges are
    // seams. Reduction has to go on nevertheless, except where the texture is protected, which
    // then leaves all faces.
    mesh.texture = [](const CPoint& p, int f) { return CUVWPoint(p.x + float(f), p.y, 0); };
    EXPECT_LT(getOffset(*reduce(OPTIMIZE_KEEP_UV)), 1.2 * plain);
    EXPECT_EQ(reduce(OPTIMIZE_PROTECT_UV)->GetFaceNbr(), int(mesh.faces.size()));

    CTestMesh flat = MakeSheet(10);
    flat.texture = mesh.texture;
    const auto sheet = flat.Make();
    Reduce(*sheet, 0.3);
    const auto& texture = *static_cast<const CUVWChannel*>(sheet->GetChannels()->GetAt(0));
    VisitCorners(*sheet, texture, [&](const CPoint& p, int value, int face) { // each shows what it showed there
        if (std::abs(p.y) < 1) {
            // In all pieces v was equal to y, so this holds for any piece a corner may belong to.
            // The u still contains the number of a face of the full mesh and is left out, as are
            // points on the upper and lower border.
            EXPECT_NEAR(texture.GetUVWPointList()->ElementAt(value)->v, p.y, 1e-5) << face;
        }
    });
}

TEST(Reduction, ATextureInNarrowStripsKeepsItsSeams) { // though they run through every point
    CTestMesh mesh = MakeSheet(40, Waves);
    mesh.texture = [&](const CPoint& p, int f) {
        // The factor 20 makes strips as wide as one square, 2/40, so each column of points inside
        // lies on a seam where u jumps by 10.
        return CUVWPoint(p.x + 10 * std::floor(20 * mesh.GetCentre(size_t(f)).x), p.y, 0);
    };
    const auto sheet = mesh.Make();
    Reduce(*sheet, 0.5);
    double slip = 0;
    CUVWFaceList* faces;
    CUVWPointList* values;
    VisitCorners(*sheet, *sheet->GetChannels()->GetUVWChannelByIndex(0, faces, values),
                 [&](const CPoint& p, int value, int) {
                     const CUVWPoint& place = std::as_const(*values).GetPoints()[size_t(value)];
                     // The remainder removes the jumps and leaves what the texture has slipped: u
                     // = 30.42 at x = 0.4 differs by 30.02 and counts 0.02. The divisor is the
                     // number of corners, which makes the sum a mean.
                     slip += std::abs(std::remainder(place.u - p.x, 10)) / (3 * sheet->GetFaceNbr());
                 });
    EXPECT_LT(slip, 0.001);
}

TEST(Reduction, AMirroredTextureKeepsItsFold) {
    CTestMesh mesh = MakeSheet(40, Waves);
    for (size_t f = 0; f < mesh.faces.size(); f += 2) { // the two triangles of a square, mirrored as well
        // Taken as copies, since both faces are overwritten below. The square a, b, c, d is cut
        // from a to c at first; left of the middle it is cut from b to d instead, the mirror image
        // of the right half.
        const auto [a, b, c] = mesh.faces[f];
        const int d = mesh.faces[f + 1][2];
        if (mesh.GetCentre(f).x < 0) mesh.faces[f] = {a, b, d}, mesh.faces[f + 1] = {b, c, d};
    }
    mesh.texture = [](const CPoint& p, int) { return CUVWPoint(std::abs(p.x), p.y, 0); };
    const auto sheet = mesh.Make();
    Reduce(*sheet, 0.2);
    for (const std::vector<float>& face : GetShape(*sheet)) { // three corners of three coordinates and a texture's
        const auto [left, right] = std::minmax({face[0], face[face.size() / 3], face[face.size() / 3 * 2]});
        // Measures how far a face reaches to the lesser side of the fold at x = 0. One from -0.3
        // to 0.005 gives 0.005 and passes; one wholly on the right gives a negative number.
        EXPECT_LT(std::min(-left, right), 0.01f);
    }
}

TEST(Reduction, AFlatLidKeepsTheMiddleOfItsPicture) {
    CTestMesh mesh = MakeSheet(10);
    // The second coordinate is the distance from the middle, a cone with its tip there. The sheet
    // is flat, so its shape gives no reason to keep that point; the picture alone does.
    mesh.texture = [](const CPoint& p, int) { return CUVWPoint(p.x / 4, std::hypot(p.x, p.y), 0); };
    const auto sheet = mesh.Make();
    Reduce(*sheet, 0.1);
    EXPECT_TRUE(std::ranges::any_of(GetPoints(*sheet), [](const CPoint& p) { return std::hypot(p.x, p.y) < 1e-3f; }));
}

TEST(Reduction, ABallKeepsItsVolume) {
    CTestMesh mesh = MakeBall(24);
    for (const bool hasFacets : {false, true}) {
        if (hasFacets) // with normals a few degrees off their own, as an earlier reduction leaves them
            mesh.normal = [&](const CPoint&, int f) {
                CPoint normal = mesh.GetCentre(size_t(f)) + CPoint(0.16f, 0, 0);
                normal.Normalize();
                return normal;
            };
        const auto ball = mesh.Make();
        const double before = GetVolume(*ball);
        Reduce(*ball, 0.05);
        // Compared with the mesh before and not with the true ball. Fewer faces with all points
        // left on the sphere would enclose less, so the points have to make up for it.
        EXPECT_NEAR(GetVolume(*ball) / before, 1, hasFacets ? 0.02 : 0.01);
    }
}

TEST(Reduction, ASmallSolidStaysOne) {
    for (const int which : {0, 1, 2, 3, 4, 5, 6, 7}) {
        // The bits of which make all eight combinations: 5, for example, is a plate with a
        // coloured side but without symmetry.
        const bool isPlate = which & 1, isMirrored = which & 2, hasColouredSide = which & 4;
        // One square a side makes a cube of 12 faces. A tenth of them is about one, so the demand
        // goes below what a solid can have, and the reduction has to stop at four.
        CTestMesh mesh = MakeBall(1);
        for (CPoint& p : mesh.points) p.z *= isPlate ? 0.01f : 1;
        for (size_t f = 0; f < mesh.faces.size(); ++f)
            mesh.materials.push_back(hasColouredSide && mesh.GetCentre(f).y > 0.5f);
        const auto solid = mesh.Make();
        solid->SetOptimizeMode(OPTIMIZE_SYMETRY_YZ, isMirrored);
        const double before = GetVolume(*solid);
        Reduce(*solid, 0.1);
        EXPECT_EQ(solid->GetFaceNbr(), 4) << which;
        // Four faces could also lie folded on each other. A remaining volume shows that they still
        // enclose something.
        EXPECT_GT(GetVolume(*solid), before / 20) << which;
    }
}

TEST(Reduction, AKeptSeamMakesNoGroove) {
    CTestMesh mesh = MakeBall(24);
    // Adds 1 to u above the equator, which makes the equator a seam without changing the shape.
    mesh.texture = [&](const CPoint& p, int f) { return CUVWPoint(p.x + (mesh.GetCentre(size_t(f)).z > 0), p.y, 0); };
    const auto getMeanRadius = [&](OPTIMIZE_MODE level) { // of the points on the equator
        const auto ball = mesh.Make();
        ball->SetOptimizeMode(level, true);
        Reduce(*ball, 0.03);
        double sum = 0, count = 0;
        for (const CPoint& p : GetPoints(*ball))
            if (p.z == 0) sum += p.Length(), ++count;
        // With few points left the mean would say little about the seam as a whole.
        EXPECT_GE(count, 12);
        return sum / count;
    };
    EXPECT_GT(getMeanRadius(OPTIMIZE_KEEP_UV), 1); // as all others, which makes up for the faces between them
    EXPECT_LT(getMeanRadius(OPTIMIZE_PROTECT_UV), 1);
}

TEST(Reduction, AProtectedFrontierHoldsMoreFirmly) {
    CTestMesh mesh = MakeBall(24);
    for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(mesh.GetCentre(f).z > 0);
    const auto countPoints = [&](OPTIMIZE_MODE level) { // that are left of the frontier
        const auto ball = mesh.Make();
        ball->SetOptimizeMode(level, true);
        Reduce(*ball, 0.1);
        return std::ranges::count_if(GetPoints(*ball), [](const CPoint& p) { return std::abs(p.z) < 1e-5f; });
    };
    EXPECT_GT(countPoints(OPTIMIZE_PROTECT_MATERIALS), countPoints(OPTIMIZE_KEEP_MATERIALS));
}

TEST(Reduction, AThinRingIsNotPinched) {
    constexpr int kAround = 60, kAcross = 4;
    CTestMesh mesh = MakeBall(12);
    const int first = int(mesh.points.size());
    // Wraps both ways, so the last ring joins the first and the last point across joins its
    // neighbour: at(60, 4) is the same point as at(0, 0). The ball's points come first in the
    // list, hence the offset.
    const auto at = [&](int i, int j) { return first + i % kAround * kAcross + j % kAcross; };
    for (int i = 0; i < kAround; ++i)
        for (int j = 0; j < kAcross; ++j) {
            const double a = 2 * std::numbers::pi * i / kAround, b = 2 * std::numbers::pi * j / kAcross;
            // Three of the sixty cross sections are fifty times thinner than the rest. There it
            // costs next to nothing to join opposite points, which would pinch the tube.
            const double thickness = i < 3 ? 0.002 : 0.1, radius = 2 + thickness * std::cos(b);
            mesh.points.push_back({radius * std::cos(a), radius * std::sin(a), thickness * std::sin(b)});
            mesh.faces.push_back({at(i, j), at(i + 1, j), at(i + 1, j + 1)});
            mesh.faces.push_back({at(i, j), at(i + 1, j + 1), at(i, j + 1)});
        }
    const auto object = mesh.Make();
    Reduce(*object, 0.25);
    // A closed surface has two faces at each edge; a pinched tube would leave edges with more.
    EXPECT_THAT(FindFacesOfEdges(*object), Each(testing::Pair(testing::_, testing::SizeIs(2))));
}

TEST(Reduction, AClosedSurfaceTouchesItselfLateAndSaysSo) {
    const auto grate = MakeGrate(4).Make();
    Reduce(*grate, 0.05); // few faces for so many holes
    EXPECT_THAT(FindFacesOfEdges(*grate), Each(testing::Pair(testing::_, testing::SizeIs(2))));
    EXPECT_EQ(grate->CountNewTouchingEdges(), 0u);

    Reduce(*grate, 0.01);
    const auto touches = [](const auto& edge) {
        const std::vector<int>& faces = edge.second;
        // Two faces with the same third corner, such as {5, 5}, cover the same triangle back to
        // back.
        return faces.size() > 2 || (faces.size() == 2 && faces[0] == faces[1]); // the latter are folded flat
    };
    const auto touching = std::ranges::count_if(FindFacesOfEdges(*grate), touches);
    EXPECT_GT(touching, 0);
    // The object's own count must agree with one made independently from the faces.
    EXPECT_EQ(grate->CountNewTouchingEdges(), size_t(touching));
}

TEST(Reduction, AThinMastStandsAsLongAsItCounts) {
    constexpr int kAround = 8;
    constexpr float kRadius = 0.005f, kTop = 3;
    CTestMesh mesh = MakeBall(12);
    const int foot = int(mesh.points.size());
    for (int i = 0; i < kAround; ++i) {
        const double turn = 2 * std::numbers::pi * i / kAround;
        mesh.points.push_back({kRadius * std::cos(turn), kRadius * std::sin(turn), 1});
        // The last corner is the tip, which is added after the loop. It must directly follow the
        // points of the foot for this index to hold.
        mesh.faces.push_back({foot + i, foot + (i + 1) % kAround, foot + kAround});
    }
    mesh.points.push_back({0, 0, kTop});
    const auto object = mesh.Make();
    Reduce(*object, 0.1);
    EXPECT_TRUE(std::ranges::any_of(GetPoints(*object), [](const CPoint& p) { return p.z > 0.99f * kTop; }));
}

TEST(Reduction, ALongArmKeepsItsWidth) {
    constexpr int kCells = 10, kSteps = 8;
    constexpr float kLength = 8, kWidth = 2.0f / kCells;
    CTestMesh mesh = MakeSheet(kCells, Waves);
    // Rows have 11 points, so these are 65 = 5 * 11 + 10 and 76 = 6 * 11 + 10, the last points of
    // two neighbouring rows.
    int left = kCells * (kCells + 1) / 2 + kCells, right = left + kCells + 1; // on the sheet's border
    for (int i = 0; i < kSteps; ++i) {
        // Taken before the two points are added, so next becomes the new left and next + 1 the new
        // right end, from which the following step goes on.
        const int next = int(mesh.points.size());
        for (const int start : {left, right})
            mesh.points.push_back(mesh.points[size_t(start)] + CPoint(kLength / kSteps, 0, 0));
        mesh.faces.push_back({left, next, next + 1});
        mesh.faces.push_back({left, next + 1, right});
        left = next;
        right = next + 1;
    }
    const auto object = mesh.Make();
    Reduce(*object, 0.08);
    // The first step of the arm ends at x = 2, so a corner beyond 1.5 marks the faces of the arm
    // and none of the sheet, which ends at 1. The whole arm has 8 * 0.2 = 1.6.
    const double area = GetArea(*object, [&](size_t f) {
        return std::ranges::any_of(object->GetFaceList()->GetCorners(f),
                                   [&](int corner) { return GetPoints(*object)[size_t(corner)].x > 1.5f; });
    });
    EXPECT_GT(area, 0.9 * kLength * kWidth); // a needle has half of it
}

/// Parts of two faces each, side by side.
void AddCards(CTestMesh& mesh, int count) {
    for (int i = 0; i < count; ++i) {
        // No card uses a point of another, so each is a part of its own. Its points run left to
        // right, first the lower two, then the upper two.
        const int first = int(mesh.points.size());
        const float x = 2 + 0.5f * float(i);
        for (const float y : {-0.1f, 0.1f}) {
            mesh.points.push_back({x, y, 0});
            mesh.points.push_back({x + 0.2f, y, 0});
        }
        mesh.faces.push_back({first, first + 1, first + 3});
        mesh.faces.push_back({first, first + 3, first + 2});
    }
}

TEST(Reduction, NoPartIsLostWhileOthersHaveDetail) {
    CTestMesh mesh = MakeBall(6); // 432 faces
    constexpr int kCards = 20;
    AddCards(mesh, kCards);
    const auto object = mesh.Make();
    // Of 472 faces about 71 may stay. The cards need 40 if they are kept whole, so the ball has to
    // give up nearly everything else.
    Reduce(*object, 0.15);
    std::set<int> left;
    for (const CPoint& p : GetPoints(*object))
        if (p.x > 1.5f) left.insert(int((p.x - 1.9f) / 0.5f));
    EXPECT_EQ(left.size(), size_t(kCards));
}

TEST(Reduction, CardsGoAsAWhole) {
    CTestMesh mesh;
    AddCards(mesh, 20);
    const auto object = mesh.Make();
    Reduce(*object, 0.5);
    // Ten whole cards have 20 faces and 40 points, while 20 single triangles would have 60.
    EXPECT_EQ(GetPoints(*object).size(), 40u); // halves would have more
}

TEST(Reduction, APlateStaysFlatAroundItsHole) {
    // A layer has 48 points around the hole and then the four corners, so kSide leads from a point
    // of the lower layer to the one above it.
    constexpr int kAround = 48, kQuarter = kAround / 4, kSide = kAround + 4;
    CTestMesh mesh;
    for (const float z : {0.0f, 0.1f}) {
        for (int i = 0; i < kAround; ++i) {
            const double turn = 2 * std::numbers::pi * i / kAround;
            mesh.points.push_back({0.05 * std::cos(turn), 0.05 * std::sin(turn), z});
        }
        for (const auto& [x, y] : {std::pair{1, 1}, {-1, 1}, {-1, -1}, {1, -1}}) mesh.points.push_back({x, y, z});
    }
    // Adds a triangle to the lower side and the same one to the upper side with two corners
    // exchanged, so that the sides face away from each other.
    const auto addSides = [&](int a, int b, int c) {
        mesh.faces.push_back({a, b, c});
        mesh.faces.push_back({kSide + a, kSide + c, kSide + b});
    };
    const auto addWall = [&](int a, int b) {
        mesh.faces.push_back({kSide + a, kSide + b, b});
        mesh.faces.push_back({kSide + a, b, a});
    };
    for (int i = 0; i < kAround; ++i) {
        // Joins each edge of the hole to the corner of its quarter: edges 0 to 11 go to the corner
        // at (1, 1). The loop after this one fills the four triangles left between the quarters
        // and the outer edges.
        addSides(i, (i + 1) % kAround, kAround + i / kQuarter);
        addWall(i, (i + 1) % kAround);
    }
    for (int i = 0; i < 4; ++i) {
        const int corner = kAround + i, next = kAround + (i + 1) % 4;
        addSides((i + 1) * kQuarter % kAround, next, corner);
        // The corners go in the opposite order to the wall of the hole, as this wall faces
        // outwards.
        addWall(next, corner);
    }
    const auto plate = mesh.Make();
    Reduce(*plate, 0.13);
    // True near z = 0 and z = 0.1, the two sides. A point halfway up, at 0.05, misses by 0.05.
    const auto isOnSide = [](const CPoint& p) { return std::abs(std::abs(p.z - 0.05f) - 0.05f) < 0.005f; };
    EXPECT_THAT(GetPoints(*plate), Each(Truly(isOnSide)));
}

TEST(Reduction, WhatBringsNoErrorPassesAnyCeiling) {
    const auto slope = MakeSheet(20, [](float x, float y) { return 0.3f * x + 0.7f * y; }).Make(),
               ball = MakeBall(8).Make();
    for (C3DExtObject* object : {slope.Get(), ball.Get()}) {
        // With a ratio of 0 nothing that costs an error may go. A tilted plane can lose its inner
        // points all the same, while the ball has no point that would go for free.
        object->SetConstraintRatio(0);
        Reduce(*object, 0);
    }
    EXPECT_LT(slope->GetFaceNbr(), 30);
    // The slopes 0.3 and 0.7 stretch the area of 4 by the root of 1 + 0.09 + 0.49.
    EXPECT_NEAR(GetArea(*slope), 4 * std::sqrt(1.58), 1e-4);
    EXPECT_EQ(ball->GetFaceNbr(), 768);
}

TEST(Reduction, ValuesAreComparedAsTheirKindAsks) {
    CWorkChannel channel{};
    channel.kind = CWorkChannel::Colour;
    channel.tolerance = 30;
    // The second colour differs from the first by exactly 30 in two components and must pass; 31
    // in one is too much. Alpha differs by 255 and must not matter.
    channel.values = {{10, 10, 10, 255}, {40, 40, 10, 0}, {41, 10, 10, 255}};
    EXPECT_TRUE(channel.AreAlike(0, 1));
    EXPECT_FALSE(channel.AreAlike(0, 2));
    channel.kind = CWorkChannel::Texture;
    channel.tolerance = 0.002;
    // The second value is 0.0018 away in both directions, about 0.0025 in all. That is over the
    // tolerance for AreAlike but still passes the laxer Match, which refuses the third at about
    // 0.0057.
    channel.values = {{0, 0, 0, 0}, {0.0018f, 0.0018f, 0, 0}, {0.004f, 0.004f, 0, 0}};
    EXPECT_FALSE(channel.AreAlike(0, 1));
    EXPECT_TRUE(channel.Match(0, 1));
    EXPECT_FALSE(channel.Match(0, 2));
    channel.kind = CWorkChannel::Normal;
    channel.tolerance = 1; // no angle at all
    // The third normal has a cosine of 0.8 to the first, below the 1 that is asked for.
    channel.values = {{0, 0, 1, 0}, {0, 0, 1, 0}, {0, 0.6f, 0.8f, 0}};
    EXPECT_TRUE(channel.AreAlike(0, 1));
    EXPECT_FALSE(channel.AreAlike(0, 2));
}

TEST(Reduction, SymmetryIsKept) {
    const struct {
        int cells;
        bool mirrorsDiagonals;
    } cases[] = {{40, true}, {40, false}, {220, true}, {220, false}}; // the larger ones are reduced in blocks
    for (const auto& [cells, mirrorsDiagonals] : cases) {
        // Waves is odd in x, so the absolute value is what makes the two halves mirror images.
        CTestMesh mesh = MakeSheet(cells, [](float x, float y) { return Waves(std::abs(x), y); });
        for (size_t f = 0; f < mesh.faces.size(); f += 2) {
            auto &a = mesh.faces[f], &b = mesh.faces[f + 1];
            // Two faces make a square, so f / 2 is its number and the remainder its column. The
            // left half is cut the other way when the diagonals are to be mirrored too.
            if (!mirrorsDiagonals || int(f / 2) % cells >= cells / 2) continue;
            // Copies all four corners first, because the assignment to a destroys what b still
            // needs.
            const int first = a[0], second = a[1], third = a[2], fourth = b[2];
            a = {first, second, fourth}, b = {second, third, fourth};
        }
        const auto sheet = mesh.Make();
        sheet->SetOptimizeMode(OPTIMIZE_SYMETRY_YZ, true);
        sheet->SetSymetryTolerance(0.01f);
        if (cells == 40 && mirrorsDiagonals) {
            // The expected number is that of the sheet's edges: 41 lines of 40 edges in both
            // directions and 1600 diagonals.
            EXPECT_EQ(sheet->GetSymetricPairsNumber(), 40 * 41 * 2 + 1600);
        }
        for (const double ratio : {0.5, 0.1, 0.01}) {
            Reduce(*sheet, ratio);
            // The play is 4 instead of 2, as a step and its mirror image take two faces each.
            EXPECT_NEAR(sheet->GetFaceNbr(), 2 * cells * cells * ratio, 4);
            const auto isBefore = [](const CPoint& p, const CPoint& q) { return p.y < q.y; };
            // Sorted by y alone, which a mirroring in x does not change, so the partners of a
            // point lie in a narrow range that can be looked up instead of trying all pairs. It
            // must be a multiset, since a set would drop points of equal y. A point on the plane
            // is its own partner.
            std::multiset<CPoint, decltype(isBefore)> points(GetPoints(*sheet).begin(), GetPoints(*sheet).end(),
                                                             isBefore);
            for (const CPoint& p : points)
                EXPECT_TRUE(std::any_of(points.lower_bound({0, p.y - 1e-6f, 0}),
                                        points.upper_bound({0, p.y + 1e-6f, 0}),
                                        [&](const CPoint& q) { return Distance(CPoint(-p.x, p.y, p.z), q) < 1e-6; }))
                    << cells << ' ' << mirrorsDiagonals << ' ' << ratio << ": " << p.x << ' ' << p.y << ' ' << p.z;
        }
    }
}

TEST(Reduction, SymmetryMovesNothingFrozen) {
    for (const float begin : {0.0f, 0.3f}) {  // at the mirror plane, and away from it
        const auto ball = MakeBall(9).Make(); // whose middle edges cross the plane
        std::vector<CPoint> frozen;
        for (CPoint& p : ball->GetPointList()->GetPoints()) {
            p.SetFlag(POINT_SELECTED, p.x > begin);
            // Copied before the reduction, which changes the list they come from.
            if (p.x > begin) frozen.push_back(p);
        }
        ball->SetOptimizeMode(OPTIMIZE_FREEZE_SELECTION | OPTIMIZE_SYMETRY_YZ, true);
        Reduce(*ball, 0);
        EXPECT_LT(size_t(ball->GetPointNbr()), frozen.size() + 50);
        // Exactly one: none means that a frozen point has moved or gone, two that one was doubled
        // or another was put on top of it.
        for (const CPoint& p : frozen) EXPECT_EQ(std::ranges::count(GetPoints(*ball), p), 1) << p.x;
    }
}

TEST(Reduction, DoesNotDependOnUnitOrPlace) {
    const CTestMesh mesh = MakeSheet(30, Waves);
    const auto original = mesh.Make();
    Reduce(*original, 0.1);
    // Near 4096 neighbouring floats are about 0.0005 apart, which is 0.000008 after division by
    // 64. The shifted mesh is therefore rounded before it is reduced and gets a wider tolerance
    // than the purely scaled ones.
    const struct { float scale, shift, tolerance; } cases[] = {{1000, 0, 1e-6f}, {1e-5f, 0, 1e-6f}, {64, 4096, 0.001f}};
    for (const auto& c : cases) {
        CTestMesh moved = mesh;
        for (CPoint& p : moved.points) p = {p.x * c.scale + c.shift, p.y * c.scale + c.shift, p.z * c.scale + c.shift};
        const auto object = moved.Make();
        Reduce(*object, 0.1);
        // Ends the test when the sizes differ, as comparing the points would then mean nothing.
        ASSERT_NEAR(object->GetFaceNbr(), original->GetFaceNbr(), 2);
        size_t same = 0; // rounding may turn a few decisions
        for (const CPoint& p : GetPoints(*object))
            same += std::any_of(GetPoints(*original).begin(), GetPoints(*original).end(), [&](const CPoint& q) {
                return Distance(CPoint((p.x - c.shift) / c.scale, (p.y - c.shift) / c.scale, (p.z - c.shift) / c.scale),
                                q) < c.tolerance;
            });
        EXPECT_GT(double(same), 0.8 * object->GetPointNbr()) << c.scale;
    }
}

TEST(Reduction, GivesTheSameOnAnyNumberOfCores) {
    const CTestMesh mesh = MakeBall(100); // large enough to be divided
    const auto many = mesh.Make(), one = mesh.Make();
    // Goes further down than needed and then back up, so the result must depend neither on the
    // cores nor on the sizes asked for before.
    Reduce(*many, 0.1); // which changes no larger size
    Reduce(*many, 0.3);
    cpu_set_t all, single;
    sched_getaffinity(0, sizeof(all), &all);
    CPU_ZERO(&single);
    // Takes the first core from the set the thread is allowed to use, because core 0 need not be
    // among them.
    for (int core = 0; core < CPU_SETSIZE && CPU_COUNT(&single) == 0; ++core)
        if (CPU_ISSET(core, &all)) CPU_SET(core, &single);
    sched_setaffinity(0, sizeof(single), &single);
    Reduce(*one, 0.3);
    // Without this the tests that follow in the same process would stay on one core.
    sched_setaffinity(0, sizeof(all), &all);
    EXPECT_EQ(GetShape(*many), GetShape(*one));
    EXPECT_NEAR(many->GetFaceNbr(), 36000, 2);
}

TEST(Reduction, OddMeshesAreNoTrap) {
    const float nan = std::nanf("");
    std::map<const char*, CTestMesh> meshes;
    meshes["flat"] = MakeSheet(200);
    // A std::map does not move its elements when more are added, so these references stay valid
    // while the other meshes are entered.
    CTestMesh& fan = meshes["a fan"];
    fan.points.push_back({0, 0, 0});
    for (int i = 0; i < 20000; ++i) {
        fan.points.push_back({std::cos(i * std::numbers::pi / 1e4), std::sin(i * std::numbers::pi / 1e4), 0});
        fan.faces.push_back({0, 1 + i, 1 + (i + 1) % 20000});
    }
    CTestMesh& book = meshes["a book"];
    book.points = {{0, 0, 0}, {0, 0, 1}};
    for (int i = 0; i < 1100; ++i) {
        book.points.push_back({std::cos(double(i)), std::sin(double(i)), 0.5});
        // All pages hang on one edge, which gives it 1100 faces.
        book.faces.push_back({0, 1, 2 + i});
    }
    CTestMesh& broken = meshes["broken"];
    broken = MakeSheet(20, Waves);
    broken.points[100].y = nan;
    // Adds faces that use a corner twice, faces that lie on existing edges, and one face fifty
    // times over, next to a point without a valid coordinate.
    for (int i = 0; i < 50; ++i)
        broken.faces.push_back({i, i, i + 1}), broken.faces.push_back({i, i + 1, i + 2}),
            broken.faces.push_back({5, 7, 9});
    CTestMesh& dot = meshes["a dot"];
    // All points coincide, so no face has an area or a direction.
    dot.points.assign(30, {1, 2, 3});
    for (int i = 0; i < 10; ++i) dot.faces.push_back({3 * i, 3 * i + 1, 3 * i + 2});
    CTestMesh& speck = meshes["a tube so small beside another face that nothing there costs anything"];
    for (int i = 0; i < 1000; ++i) {
        // Squares of such lengths are about 1e-60, which a float can only hold as zero. The face
        // of ordinary size added below sets the scale of the whole.
        speck.points.push_back({1e-30 * std::cos(i * 2.1), 1e-30 * std::sin(i * 2.1), 1e-30 * i});
        if (i >= 3) speck.faces.push_back({i - 3, i - 2, i}), speck.faces.push_back({i - 3, i, i - 1});
    }
    speck.points.insert(speck.points.end(), {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    speck.faces.push_back({1000, 1001, 1002});
    for (const auto& [name, mesh] : meshes)
        for (const double ratio : {0.5, 0.01, 0.0}) {
            const auto object = mesh.Make(), symmetric = mesh.Make();
            symmetric->SetOptimizeMode(OPTIMIZE_SYMETRY_YZ, true);
            Reduce(*symmetric, ratio);
            EXPECT_GT(symmetric->GetFaceNbr(), 0) << name;
            Reduce(*object, ratio);
            EXPECT_GT(object->GetFaceNbr(), 0) << name;
            // The ten extra faces leave room for what cannot be reduced further.
            EXPECT_LE(object->GetFaceNbr(), std::max(10.0, double(mesh.faces.size()) * ratio + 10))
                << name << ' ' << ratio;
            EXPECT_TRUE(object->GetFaceList()->AreCornersBelow(object->GetPointNbr())) << name;
        }
}

TEST(Reduction, FacesWithoutValuesStayWithout) {
    CTestMesh mesh = MakeSheet(10, Waves);
    mesh.texture = [](const CPoint& p, int) { return CUVWPoint(p.x, p.y, 0); };
    const auto object = mesh.Make();
    CFaceList& values = *object->GetChannels()->GetAt(0)->GetFaceList();
    for (const unsigned face : {0u, 57u, 199u}) {
        values.SetFaceFlags(face, FACE_SKIPPED, true);
        // An index of 268435456 is far beyond the list, so using a skipped face's corners as they
        // stand would read outside it.
        std::ranges::fill(values.GetCorners(face), 1 << 28); // left over from a longer list
    }
    for (const double ratio : {0.99, 0.5, 0.1}) {
        Reduce(*object, ratio);
        const CChannel& channel = *object->GetChannels()->GetAt(0);
        // Holds for all faces, so the skipped ones must have got harmless corners as well.
        EXPECT_TRUE(channel.GetFaceList()->AreCornersBelow(channel.GetPointList()->GetSize())) << ratio;
    }
}

TEST(Reduction, ExtrapolatedTextureStaysInTheRangeThatFacesShow) {
    CTestMesh mesh = MakeSheet(2);
    mesh.texture = [](const CPoint& p, int) { return CUVWPoint(p.x, p.y, 0); };
    const auto object = mesh.Make();
    CUVWPointList& values = *static_cast<CUVWChannel*>(object->GetChannels()->GetAt(0))->GetUVWPointList();
    // No face refers to these values. If they counted for the range, it would reach from -9 to 9
    // and the results below would not be held at 1 and -1.
    for (const float unused : {-9.0f, 9.0f}) values.Add({unused, unused, 0});
    CFeatureSettings settings;
    settings.mode = CTestMesh::kDefault;
    const CWorkMesh work = MakeWorkMesh({CRef<C3DPointList>::Share(object->GetPointList()),
                                         CRef<C3DFaceList>::Share(object->GetFaceList()),
                                         CRef<CDependentChannels>::Share(object->GetChannels())},
                                        settings);
    const CWorkChannel& channel = work.channels.at(0);
    const uint32_t* const corners = channel.corners.data(); // of a face between (-1, -1) and (0, 0)
    // The weights add up to 1 but lie outside the face: -4 * -1 + 5 * 0 = 4, which is held at 1,
    // the largest value that a face shows. The next line does the same downwards, from -5 to -1.
    EXPECT_EQ(channel.Mix({corners[0], corners[1], corners[2]}, {-4, 0, 5}), (CWorkChannel::CValue{1, 1, 0, 0}));
    EXPECT_EQ(channel.Mix({corners[0], corners[1], corners[2]}, {5, 0, -4}), (CWorkChannel::CValue{-1, -1, 0, 0}));
}

TEST(Reduction, AutoStopEndsBeforeTheFirstSpoiledFace) {
    CTestMesh star; // whose middle cannot go without turning faces over
    star.points.push_back({0, 0, 0});
    for (int i = 0; i < 10; ++i) {
        // Rim points lie at radius 1 and 0.2 in turn, which makes the outline deeply notched.
        const double angle = i * std::numbers::pi / 5, radius = i % 2 ? 0.2 : 1;
        star.points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
        star.faces.push_back({0, 1 + i, 1 + (i + 1) % 10});
    }
    const struct {
        const char* name;
        bool stops, allowsSpoiltFaces, isWhole;
    } cases[] = {
        {"stops", true, false, true},
        {"goes on", false, false, false},
        {"has no rule to stop at", true, true, false},
    };
    for (const auto& c : cases) {
        const auto object = star.Make();
        // With the rim excluded, the middle is the one point that may go, so ten faces left means
        // that it stayed.
        object->SetOptimizeMode(OPTIMIZE_EXCLUDE_BORDERS, true);
        object->SetOptimizeMode(OPTIMIZE_AUTO_STOP, c.stops);
        for (const OPTIMIZE_MODE rule : {OPTIMIZE_PREVENT_FLIP, OPTIMIZE_COMPACT_FACES})
            object->SetOptimizeMode(rule, !c.allowsSpoiltFaces);
        Reduce(*object, 0);
        EXPECT_EQ(object->GetFaceNbr() == 10, c.isWhole) << c.name;
    }
}

TEST(Reduction, ALargeFanTakesNoTime) {
    CTestMesh fan;
    constexpr int kFaces = 100000;
    fan.points.push_back({0, 0, 0.3});
    for (int i = 0; i < kFaces; ++i) {
        const double angle = i * 2 * std::numbers::pi / kFaces;
        fan.points.push_back({std::cos(angle), std::sin(angle), 0.01 * std::sin(8 * angle)});
        fan.faces.push_back({0, 1 + i, 1 + (i + 1) % kFaces});
    }
    const auto reduce = [&](OPTIMIZE_MODE borders) {
        const auto object = fan.Make();
        object->SetOptimizeMode(borders, true);
        // std::clock counts processor time of the whole process, so work spread over several
        // threads adds up instead of hiding.
        const std::clock_t start = std::clock();
        Reduce(*object, 0.1);
        EXPECT_LT(std::clock() - start, 8 * CLOCKS_PER_SEC) << borders; // far less without the thread sanitizer
        return object->GetFaceNbr();
    };
    EXPECT_GE(reduce(OPTIMIZE_EXCLUDE_BORDERS),
              kFaces - 2); // only the tip may go, and every edge there turns faces over
    // Stretches each rim point by an irregular factor between 1 and 2 and leaves out the tip at
    // index 0. The conversion to double comes first, as the square of 100000 does not fit an int.
    // The lambda holds the fan by reference and so works on the changed one.
    for (int i = 1; i <= kFaces; ++i) fan.points[size_t(i)] *= 1.5 + 0.5 * std::sin(double(i) * i);
    for (const OPTIMIZE_MODE borders : {OPTIMIZE_PROTECT_BORDERS, OPTIMIZE_CRUNCH_BORDERS})
        EXPECT_LE(reduce(borders), kFaces / 10);
}

TEST(Reduction, ManyFacesAroundAnEdgeDoNotCostTheRestItsShape) {
    constexpr int kPages = 1500;
    CTestMesh mesh = MakeSheet(40, Waves);
    const int spine = int(mesh.points.size());
    mesh.points.push_back({0, 0, 1});
    mesh.points.push_back({0, 0, 1.05});
    for (int i = 0; i < kPages; ++i) {
        const double angle = i * 2 * std::numbers::pi / kPages;
        mesh.points.push_back({0.05 * std::cos(angle), 0.05 * std::sin(angle), 1.025});
        mesh.faces.push_back({spine, spine + 1, spine + 2 + i});
    }
    const auto object = mesh.Make();
    // Of 4700 faces 1410 may stay, fewer than there are pages. If the pages could not be thinned
    // out, the sheet would have to pay for all of them.
    Reduce(*object, 0.3);
    // The waves stay below 0.2 and the book starts at 1, so a height of 0.5 separates the two.
    const auto ofSheet = std::ranges::count_if(GetPoints(*object), [](const CPoint& p) { return p.z < 0.5f; });
    EXPECT_GT(ofSheet, 50);
}
