/*
 * Builds the mesh of a basic shape, such as a cube, sphere or torus, from the attributes of the
 * node that makes it. `MakeMayaPrimitive` finds the maker for the node's type in a table and runs
 * it, and `Finish` then sorts the edges and puts the shape in place. The makers append points,
 * texture points and faces to shared lists and work out their numbers from the counts, so the
 * order of the calls is part of the result: rings or rows come before all other points. The budget
 * is charged before the points are made.
 */
#include "platform/maya/MayaPrimitives.h"

#include "platform/core/Numbers.h"
#include "platform/maya/MayaFaceBuilder.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>

namespace {

/// Sides for `CMayaFaceBuilder`; those that a single shape has come behind.
enum Side { kMantle, kBottom, kTop, kOther };

// Makes one shape and is then used up, as `Finish` moves the mesh out. The node and the budget are
// held by reference and must outlive it. `m_mesh` has to be declared before `m_faces`, which is
// built on it.
class CPrimitive {
public:
    CPrimitive(const CMayaNode& node, CMayaBudget& budget) : m_node(node), m_budget(budget) {}

    void MakeCube();
    void MakePlane();
    void MakeSphere();
    void MakeCone();
    void MakePyramid();
    void MakeCylinder();
    void MakeTorus();
    void MakePipe();
    void MakePlatonic();
    void MakeSurface();
    CMayaPrimitive Finish();

private:
    // Stored numbers are in the node's unit and are converted; `missing` is returned as it is, so
    // defaults are already in centimetres.
    double GetLength(const char* attribute, double missing) const {
        return m_node.Find(attribute) ? m_node.GetNumber(attribute, 0) * m_node.lengthUnit : missing;
    }
    int GetCount(const char* attribute, int missing, int least) const {
        constexpr int kMost = 1 << 20;
        // The upper limit keeps the counts small enough for the sums in int and the product in
        // `PayFor`.
        return std::clamp(ToInt(m_node.GetNumber(attribute, missing)), least, kMost);
    }
    // Widened before multiplying, as the product can exceed an int. A sphere of 20 by 20 has 19
    // rings and costs 21 * 21 * 4 = 1764.
    void PayFor(int columns, int rows) { m_budget.Spend(uint64_t(columns + 1) * uint64_t(rows + 2) * 4); }
    void AddPoint(double x, double y, double z) { m_mesh.points.push_back({float(x), float(y), float(z)}); }
    /// Returns the index.
    int AddUV(double u, double v);
    void AddFace(const std::vector<int>& points, const std::vector<int>& uvs, int side);

    void AddRing(int n, double radius, double y, int first = 1);
    /// These two return the index of their first texture point.
    int AddDiscUVs(int n, double centreV, double radius);
    int AddGridUVs(int columns, int rows, double u, double v, double width, double height);
    void AddBands(int n, int count, int firstUV);
    /// Closes the ring that begins at `first` by one face or, with a centre, by a fan.
    void AddCap(int n, int first, int firstUV, int centre, int centreUV, Side side);
    void AddSphere(int n, int bands, double radius);
    /// Without a base its mantle is all there is.
    void AddCone(int n, double radius, double height, bool isRound, bool hasBase = true);
    void AddTorus(int n, int rings, double radius, double thickness);
    /// Joins rings that go from the inside over the top, the last to the first.
    void AddTube(int n, int rings, bool isRound);

    std::vector<int> GetUVsAcrossSeam(std::vector<int> uvs, std::map<int, int>& copies) const;
    void AddCopiesOfUVs(std::map<int, int>& copies);

    /// Later steps may name edges: those in the rings or rows come first, then those between them, then the others.
    void SortEdges();

    const CMayaNode& m_node;
    CMayaBudget& m_budget;
    // Points below `m_ringEnd` lie in rows of `m_ringSize`, which `SortEdges` uses to tell where
    // an edge belongs. Both stay 0 for shapes made without rings.
    int m_ringSize = 0, m_ringEnd = 0; ///< of the points in rings or rows
    // Becomes false when the node asks for something that the maker leaves out; the simpler mesh
    // is made nevertheless.
    bool m_isExact = true;
    CMayaMesh m_mesh;
    // There is one id for each corner, in the order of the faces. While a platonic solid is made,
    // some ids are negative placeholders.
    CMayaUVSet m_uvs{"map1", {}, {}};
    CMayaFaceBuilder m_faces{m_mesh};
};

double GetRingAngle(int i, int n) { return 2 * std::numbers::pi * i / n; }

/// A solid of equal triangles around the origin.
struct CSolid {
    // The corners are at distance 1 from the origin, and the corners of each face run left round
    // as seen from outside.
    std::vector<MayaVector> corners;
    std::vector<std::array<int, 3>> faces;
};

CSolid MakeOctahedron() {
    return {{{0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}},
            {{1, 2, 0}, {2, 3, 0}, {3, 4, 0}, {0, 4, 1}, {5, 2, 1}, {5, 3, 2}, {5, 4, 3}, {5, 1, 4}}};
}

CSolid MakeIcosahedron() {
    CSolid solid;
    // Two rings of five lie at this height below and above the middle. With twice the height as
    // their radius, 0.894 and 0.447, their points are at distance 1 too.
    const double height = 1 / std::sqrt(5.0);
    solid.corners.push_back({0, 0, -1});
    for (int i = 0; i < 10; i++) {
        // The lower ring takes the odd tenths of a turn and the upper one the even tenths, so each
        // point stands midway between two of the other ring.
        const double angle = GetRingAngle(i < 5 ? 2 * i + 1 : 2 * i, 10);
        solid.corners.push_back({2 * height * std::cos(angle), 2 * height * std::sin(angle), i < 5 ? -height : height});
    }
    solid.corners.push_back({0, 0, 1});
    // The groups go upwards: a fan around corner 0, two sets of triangles between the rings, which
    // are corners 1 to 5 and 6 to 10, and a fan around corner 11. That makes 4 * 5 = 20 faces.
    for (int group = 0; group < 4; group++) {
        for (int i = 0; i < 5; i++) {
            const int j = (i + 1) % 5;
            const std::array<int, 3> ofGroup[] = {
                {0, 1 + j, 1 + i}, {1 + i, 1 + j, 6 + j}, {1 + i, 6 + j, 6 + i}, {6 + i, 6 + j, 11}};
            solid.faces.push_back(ofGroup[group]);
        }
    }
    return solid;
}

/// The points that divide the edges of a solid into equal parts, and its faces into rows.
class CSolidDivision {
public:
    /// `add` takes a direction and returns the number of the point that lies there.
    CSolidDivision(const CSolid& solid, int parts, std::function<int(const MayaVector&)> add)
        : m_corners(solid.corners), m_parts(parts), m_add(std::move(add)) {
        // The corners must be the first points added, since `GetOnEdge` returns a corner's index
        // in the solid as its point number.
        for (const MayaVector& corner : m_corners) m_add(corner);
    }

    /// From the face's first corner to the side across.
    std::vector<std::vector<int>> GetRows(const std::array<int, 3>& face) {
        // Row r has r + 1 points, so 2 parts give rows of 1, 2 and 3. The three edges are filled
        // first from points shared with the neighbours, then the inside, which is empty below 3
        // parts.
        const auto [a, b, c] = face;
        std::vector<std::vector<int>> rows(m_parts + 1);
        for (int row = 0; row <= m_parts; row++) rows[row].resize(row + 1), rows[row][0] = GetOnEdge(a, b, row);
        for (int row = 1; row <= m_parts; row++) rows[row][row] = GetOnEdge(a, c, row);
        for (int i = 1; i < m_parts; i++) rows[m_parts][i] = GetOnEdge(b, c, i);
        for (int row = 2; row < m_parts; row++) {
            for (int i = 1; i < row; i++) {
                // The weights add up to `m_parts` and are not divided by it, because `add` needs
                // just a direction. With 3 parts, row 2 and i = 1 they are 1, 1 and 1, the middle
                // of the face.
                rows[row][i] = m_add(m_corners[a] * (m_parts - row) + m_corners[b] * (row - i) + m_corners[c] * i);
            }
        }
        return rows;
    }

private:
    int GetOnEdge(int from, int to, int step) {
        if (step == 0 || step == m_parts) return step == 0 ? from : to;
        // Two faces walk their common edge in opposite directions. Both get the same key this way:
        // step 1 of 4 from 7 to 3 becomes step 3 from 3 to 7.
        if (from > to) std::swap(from, to), step = m_parts - step;
        const auto [place, isNew] = m_onEdges.try_emplace({from, to, step});
        // The first face to ask adds the point and the other one finds it, so the surface has no
        // gap there.
        if (isNew) place->second = m_add(m_corners[from] * (m_parts - step) + m_corners[to] * step);
        return place->second;
    }

    // A reference, so the solid must outlive the division.
    const std::vector<MayaVector>& m_corners;
    const int m_parts;
    const std::function<int(const MayaVector&)> m_add;
    std::map<std::array<int, 3>, int> m_onEdges; // by the edge's ends, the lower first, and the step from there
};

int CPrimitive::AddUV(double u, double v) {
    m_uvs.values.push_back({float(u), float(v)});
    return int(m_uvs.values.size()) - 1;
}

// `points` and `uvs` must be of equal length and in the same order, as ids are matched to corners
// by their position.
void CPrimitive::AddFace(const std::vector<int>& points, const std::vector<int>& uvs, int side) {
    m_uvs.ids.insert(m_uvs.ids.end(), uvs.begin(), uvs.end());
    m_faces.AddFace(points, side);
}

// Seen from above, the ring runs left round. With the usual `first` of 1 it starts one step after
// the x axis and ends on it: for n = 4 the first point is at z = -radius.
void CPrimitive::AddRing(int n, double radius, double y, int first) {
    m_ringSize = n;
    m_ringEnd += n;
    for (int i = first; i < first + n; i++)
        AddPoint(radius * std::cos(GetRingAngle(i, n)), y, -radius * std::sin(GetRingAngle(i, n)));
}

// Starts at 1 like `AddRing`, so that the k-th texture point belongs to the k-th point of a ring.
int CPrimitive::AddDiscUVs(int n, double centreV, double radius) {
    const int first = int(m_uvs.values.size());
    for (int i = 1; i <= n; i++)
        AddUV(0.5 + radius * std::cos(GetRingAngle(i, n)), centreV - radius * std::sin(GetRingAngle(i, n)));
    return first;
}

// Makes (columns + 1) * (rows + 1) texture points. Around a ring that is one column more than
// there are points, since the picture's left and right edges meet there. With 0 rows a single line
// remains, and the `max` avoids dividing by 0.
int CPrimitive::AddGridUVs(int columns, int rows, double u, double v, double width, double height) {
    const int first = int(m_uvs.values.size());
    for (int row = 0; row <= rows; row++)
        for (int i = 0; i <= columns; i++) AddUV(u + width * i / columns, v + height * row / std::max(rows, 1));
    return first;
}

// Expects the rings to begin at point 0. Points wrap round and texture points do not: with n = 20,
// the last face of the first band has the points 19, 0, 20, 39 and the texture points 19, 20, 41,
// 40.
void CPrimitive::AddBands(int n, int count, int firstUV) {
    for (int band = 0; band < count; band++) {
        for (int i = 0; i < n; i++) {
            const int b = band * n, j = (i + 1) % n, uv = firstUV + band * (n + 1) + i;
            AddFace({b + i, b + j, b + n + j, b + n + i}, {uv, uv + 1, uv + n + 2, uv + n + 1}, kMantle);
        }
    }
}

void CPrimitive::AddCap(int n, int first, int firstUV, int centre, int centreUV, Side side) {
    std::vector<int> points, uvs;
    for (int i = 0; i < n; i++) {
        // The top follows the ring and the bottom goes against it, so that both face outwards. As
        // one face, a bottom of 4 has the corners 0, 3, 2, 1.
        const int j = (i + 1) % n, a = side == kTop ? i : j, b = side == kTop ? j : i;
        if (centre >= 0) AddFace({first + a, first + b, centre}, {firstUV + a, firstUV + b, centreUV}, side);
        const int corner = side == kTop ? i : (n - i) % n;
        points.push_back(first + corner);
        uvs.push_back(firstUV + corner);
    }
    if (centre < 0) AddFace(points, uvs, side);
}

void CPrimitive::AddCone(int n, double radius, double height, bool isRound, bool hasBase) {
    PayFor(n, 1);
    AddRing(n, radius, -height / 2);
    AddPoint(0, height / 2, 0);
    // The ring is points 0 to n - 1 and the tip is n. The base is one face with n corners.
    if (hasBase) AddCap(n, 0, AddDiscUVs(n, 0.25, 0.25), -1, -1, kBottom);
    const int rim = AddGridUVs(n, 0, 0.25, 0.5, 0.5, 0), tip = AddUV(0.5, 1);
    // All triangles share the tip's texture point. Unless the cone is round, each has a side
    // number of its own.
    for (int i = 0; i < n; i++)
        AddFace({i, (i + 1) % n, n}, {rim + i, rim + i + 1, tip}, isRound ? kMantle : kOther + i);
}

void CPrimitive::AddTube(int n, int rings, bool isRound) {
    // Has to be the first to add texture points, because the numbers below count from 0. There are
    // `rings` + 1 lines of them, since the picture does not close where the last ring meets the
    // first.
    AddGridUVs(n, rings, 0, 1, 1, -1);
    for (int ring = 0; ring < rings; ring++) {
        for (int i = 0; i < n; i++) {
            const int a = ring * n, b = (ring + 1) % rings * n, j = (i + 1) % n, uv = ring * (n + 1) + i;
            AddFace({a + j, a + i, b + i, b + j}, {uv + 1, uv, uv + n + 1, uv + n + 2},
                    isRound ? kMantle : kOther + ring);
        }
    }
}

void CPrimitive::MakeCube() {
    const int columns = GetCount("sw", 1, 1), high = GetCount("sh", 1, 1), deep = GetCount("sd", 1, 1);
    const double width = GetLength("w", 1), height = GetLength("h", 1), depth = GetLength("d", 1);
    PayFor(columns + deep, 2 * (high + deep));
    // Rows along x go round: up in front, back over the top, down behind, and forward below. Unfolded they are a strip.
    const int rows = 2 * (high + deep), size = columns + 1;
    // Each side has its start as parts of height and depth, and the direction in which it goes on.
    // It stops a step short of its end, where the next side begins; the last one ends at row 0.
    const struct {
        int steps;
        double y, z, up, forward;
    } sides[] = {{high, -0.5, 0.5, 1, 0}, {deep, 0.5, 0.5, 0, -1}, {high, 0.5, -0.5, -1, 0}, {deep, -0.5, -0.5, 0, 1}};
    std::vector<int> sideOfRow;
    for (int side = 0; side < 4; side++) {
        const auto& [steps, y, z, up, forward] = sides[side];
        for (int step = 0; step < steps; step++) {
            const double part = double(step) / steps;
            for (int i = 0; i <= columns; i++)
                AddPoint(width * i / columns - width / 2, (y + up * part) * height, (z + forward * part) * depth);
            for (int i = 0; i <= columns; i++) AddUV(0.375 + 0.25 * i / columns, (side + part) / 4);
            sideOfRow.push_back(side);
        }
    }
    // The strip's upper edge at v = 1 has the points of row 0 but needs its own texture points.
    // For a cube of one step each way, the last row's face has the points 6, 7, 1, 0 and the
    // texture points 6, 7, 9, 8.
    AddGridUVs(columns, 0, 0.375, 1, 0.25, 0);
    m_ringSize = size;
    m_ringEnd = rows * size;
    for (int row = 0; row < rows; row++) {
        for (int i = 0; i < columns; i++) {
            const int p = row * size + i, above = (row + 1) % rows * size + i;
            AddFace({p, p + 1, above + 1, above}, {p, p + 1, p + size + 1, p + size}, kOther + sideOfRow[row]);
        }
    }
    // The ends are grids from below, each row from the back to the front. Their rims are those of the strip.
    for (const bool isRight : {true, false}) {
        // `end` is the strip's column at this end; `inner` and `innerUV` are the first numbers of
        // what is added for it.
        const int end = isRight ? columns : 0, inner = int(m_mesh.points.size()), innerUV = int(m_uvs.values.size());
        const double x = isRight ? width / 2 : -width / 2, front = isRight ? 0.625 : 0.375,
                     back = isRight ? 0.25 : -0.25;
        for (int row = 1; row < high; row++)
            for (int i = 1; i < deep; i++) AddPoint(x, height * row / high - height / 2, depth * i / deep - depth / 2);
        // The column at the front is left out, as the strip already has those texture points.
        for (int row = 0; row <= high; row++)
            for (int i = 0; i < deep; i++) AddUV(front + back * (deep - i) / deep, 0.25 * row / high);
        const auto point = [&](int row, int i) {
            // Gives the strip's row for a point on the rim, or -1 inside. The front must be tested
            // first: for its lowest point, the formula for row 0 would give 2 * high + 2 * deep,
            // one row past the last.
            const int round = i == deep     ? row
                              : row == high ? high + deep - i
                              : i == 0      ? 2 * high + deep - row
                              : row == 0    ? 2 * high + deep + i
                                            : -1;
            return round < 0 ? inner + (row - 1) * (deep - 1) + i - 1 : round * size + end;
        };
        const auto uv = [&](int row, int i) { return i == deep ? row * size + end : innerUV + row * deep + i; };
        for (int row = 0; row < high; row++) {
            for (int i = 0; i < deep; i++) {
                // The ends look in opposite directions, so the corners are mirrored on the left to
                // keep both facing outwards.
                const int a = isRight ? i + 1 : i, b = isRight ? i : i + 1;
                AddFace({point(row, a), point(row, b), point(row + 1, b), point(row + 1, a)},
                        {uv(row, a), uv(row, b), uv(row + 1, b), uv(row + 1, a)}, isRight ? kBottom : kTop);
            }
        }
    }
}

void CPrimitive::MakePlane() {
    constexpr int kKeepProportions = 2;
    const int columns = GetCount("sw", 10, 1), rows = GetCount("sh", 10, 1);
    const double width = GetLength("w", 1), depth = GetLength("h", 1), longer = std::max(width, depth);
    PayFor(columns, rows);
    // Rows go from the front, at positive z, to the back.
    for (int row = 0; row <= rows; row++)
        for (int i = 0; i <= columns; i++) AddPoint(width * i / columns - width / 2, 0, depth / 2 - depth * row / rows);
    // Without a positive length the scaling would divide by 0. A plane 2 wide and 1 deep fills the
    // picture's whole width and half its height.
    const bool isProportional = GetCount("cuv", 1, 0) == kKeepProportions && longer > 0;
    AddGridUVs(columns, rows, 0, 0, isProportional ? width / longer : 1, isProportional ? depth / longer : 1);
    for (int row = 0; row < rows; row++) {
        for (int p = row * (columns + 1), end = p + columns; p < end; p++) {
            // Points and texture points are grids of the same size made in the same order, so one
            // list of numbers serves for both.
            const std::vector<int> corners{p, p + 1, p + columns + 2, p + columns + 1};
            AddFace(corners, corners, kMantle);
        }
    }
}

// Two bands are the least, as one would leave no ring between the poles.
void CPrimitive::MakeSphere() { AddSphere(GetCount("sa", 20, 3), GetCount("sh", 20, 2), GetLength("r", 1)); }

void CPrimitive::AddSphere(int n, int bands, double radius) {
    const int rings = bands - 1;
    const double step = 1.0 / bands;
    PayFor(n, rings);
    for (int ring = 1; ring <= rings; ring++)
        AddRing(n, radius * std::sin(std::numbers::pi * ring * step),
                -radius * std::cos(std::numbers::pi * ring * step));
    // The poles follow the rings, the lower at n * rings and the upper behind it. `SortEdges`
    // needs them there.
    AddPoint(0, -radius, 0);
    AddPoint(0, radius, 0);
    // The grid leaves out a band at the top and bottom. With 2 bands there is one ring, so it is a
    // single line and no quadrangles are made.
    AddBands(n, rings - 1, AddGridUVs(n, rings - 1, 0, step, 1, 1 - 2 * step));
    const int pole = n * rings, last = pole - n, lastUV = (rings - 1) * (n + 1);
    // Each triangle gets its own texture point at the pole, above or below the middle of its side:
    // for n = 20 the first is at u = 0.025.
    for (int i = 0; i < n; i++) AddFace({(i + 1) % n, i, pole}, {i + 1, i, AddUV((i + 0.5) / n, 0)}, kMantle);
    for (int i = 0; i < n; i++)
        AddFace({last + i, last + (i + 1) % n, pole + 1}, {lastUV + i, lastUV + i + 1, AddUV((i + 0.5) / n, 1)},
                kMantle);
}

void CPrimitive::MakeCone() {
    m_isExact = GetCount("sh", 1, 1) == 1 && GetCount("sc", 0, 0) == 0;
    AddCone(GetCount("sa", 20, 3), GetLength("r", 1), GetLength("h", 2), true);
}

void CPrimitive::MakePyramid() {
    m_isExact = GetCount("sh", 1, 1) == 1 && GetCount("sc", 0, 0) == 0;
    const int n = std::min(GetCount("ns", 4, 3), 5); // with more sides it would be flat
    // The radius of the circle through the base's corners. The height is chosen so that the
    // sloping edges are as long as the base's: with 4 sides of length 1 both are about 0.707.
    const double side = GetLength("w", 1), radius = side / 2 / std::sin(std::numbers::pi / n);
    AddCone(n, radius, std::sqrt(side * side - radius * radius), false);
}

void CPrimitive::MakeCylinder() {
    // Radius of the caps' discs in the picture, and their distance from its edges. The discs end
    // at v = 0.3125 and begin again at 0.6875, and the mantle fills the 0.375 between them.
    constexpr double kDisc = 0.15625;
    const int n = GetCount("sa", 20, 3), bands = GetCount("sh", 1, 1), fans = GetCount("sc", 0, 0);
    m_isExact = fans == 0 || (fans == 1 && m_node.GetNumber("rcp", 0) == 0);
    const double height = GetLength("h", 2);
    PayFor(n, bands);
    for (int ring = 0; ring <= bands; ring++) AddRing(n, GetLength("r", 1), height * ring / bands - height / 2);
    const int below = AddDiscUVs(n, kDisc, kDisc);
    AddBands(n, bands, AddGridUVs(n, bands, 0.375, 2 * kDisc, 0.25, 1 - 4 * kDisc));
    const int above = AddDiscUVs(n, 1 - kDisc, kDisc), centre = n * (bands + 1);
    // The centres come behind all rings: with n = 20 and one band they are points 40 and 41.
    // Without a fan, -1 tells `AddCap` to make a single face.
    if (fans) AddPoint(0, -height / 2, 0), AddPoint(0, height / 2, 0);
    AddCap(n, 0, below, fans ? centre : -1, fans ? AddUV(0.5, kDisc) : -1, kBottom);
    AddCap(n, n * bands, above, fans ? centre + 1 : -1, fans ? AddUV(0.5, 1 - kDisc) : -1, kTop);
}

void CPrimitive::MakeTorus() {
    m_isExact = m_node.GetNumber("tw", 0) == 0;
    AddTorus(GetCount("sa", 20, 3), GetCount("sh", 20, 3), GetLength("r", 1), GetLength("sr", 0.5));
}

void CPrimitive::AddTorus(int n, int rings, double radius, double thickness) {
    PayFor(n, rings);
    for (int ring = 0; ring < rings; ring++) {
        // Starting at half a turn puts ring 0 on the inside, and the falling angle leads over the
        // top to the outside, the order that `AddTube` expects.
        const double angle = std::numbers::pi - GetRingAngle(ring, rings);
        AddRing(n, radius + thickness * std::cos(angle), thickness * std::sin(angle));
    }
    AddTube(n, rings, true);
}

void CPrimitive::MakePipe() {
    m_isExact = GetCount("sh", 1, 1) == 1 && GetCount("sc", 0, 0) == 0;
    const int n = GetCount("sa", 20, 3);
    // The rings lie a quarter of "h" above and below the middle, so the default of 2 gives a pipe
    // of height 1.
    const double outer = GetLength("r", 1), inner = outer - GetLength("t", 0.5), y = GetLength("h", 2) / 4;
    PayFor(n, 4);
    for (const auto& [radius, up] : {std::pair(inner, -y), {inner, y}, {outer, y}, {outer, -y}})
        AddRing(n, radius, up, 0);
    AddTube(n, 4, false);
}

void CPrimitive::MakePlatonic() {
    constexpr int kOctahedron = 2, kIcosahedron = 4;
    const int kind = GetCount("primitive", kIcosahedron, 0), parts = GetCount("subdivisions", 0, 0) + 1;
    const double radius = GetLength("radius", 1);
    // Other kinds leave the mesh empty, which `MakeMayaPrimitive` reports as no primitive.
    if (kind != kOctahedron && kind != kIcosahedron) return;
    // Each face becomes `parts` * `parts` triangles, and the charge covers the 20 faces of the
    // larger solid.
    PayFor(parts, 20 * parts);

    const CSolid solid = kind == kOctahedron ? MakeOctahedron() : MakeIcosahedron();
    CSolidDivision division(solid, parts, [&](const MayaVector& direction) {
        // A point and its texture point are added together and so have the same number, on which
        // `GetUVsAcrossSeam` relies.
        const auto [x, y, z] = Normalized(direction);
        AddPoint(radius * x, radius * y, radius * z);
        // The seam lies towards -z, where the turn reaches 1 and `floor` brings it back to 0. The
        // clamp keeps rounding from taking `asin` out of its range.
        const double turn = 0.75 - std::atan2(z, x) / (2 * std::numbers::pi);
        AddUV(turn - std::floor(turn), 0.5 + std::asin(std::clamp(double(y), -1.0, 1.0)) / std::numbers::pi);
        return int(m_mesh.points.size()) - 1;
    });
    std::map<int, int> behindSeam;
    for (const std::array<int, 3>& face : solid.faces) {
        const auto addTriangle = [&](const std::vector<int>& points) {
            // An undivided solid has a side for each face; a divided one counts as one round
            // mantle.
            AddFace(points, GetUVsAcrossSeam(points, behindSeam),
                    parts > 1 ? int(kMantle) : kOther + int(m_mesh.GetFaceCount()));
        };
        const std::vector<std::vector<int>> rows = division.GetRows(face);
        // Row r has r + 1 triangles that point to the first corner and r between them that point
        // away.
        for (int row = 0; row < parts; row++) {
            for (int i = 0; i <= row; i++) {
                addTriangle({rows[row][i], rows[row + 1][i], rows[row + 1][i + 1]});
                if (i < row) addTriangle({rows[row][i], rows[row + 1][i + 1], rows[row][i + 1]});
            }
        }
    }
    // Copies wait until all faces are there: added earlier, they would shift the later texture
    // points away from the numbers of their points.
    AddCopiesOfUVs(behindSeam);
}

/// A triangle's UVs, which its points have the numbers of. Those that the seam parts from the last one have copies one
/// picture further, called -1 - uv until they are there.
std::vector<int> CPrimitive::GetUVsAcrossSeam(std::vector<int> uvs, std::map<int, int>& copies) const {
    const auto getU = [&](int uv) { return m_uvs.values[uv][0]; };
    // With u of 0.9, 0.05 and 0.95, the second is at least half a picture behind the largest and
    // gets a copy at 1.05. Without that the triangle would stretch back across the picture.
    const float last = std::max({getU(uvs[0]), getU(uvs[1]), getU(uvs[2])});
    for (int& uv : uvs)
        if (getU(uv) <= last - 0.5f) uv = copies.try_emplace(uv, -1 - uv).first->second;
    return uvs;
}

/// They stand behind all others, as they are first needed.
void CPrimitive::AddCopiesOfUVs(std::map<int, int>& copies) {
    for (int& uv : m_uvs.ids) {
        if (uv >= 0) continue;
        // The first corner that needs a copy makes it and replaces the placeholder in the map, so
        // later corners share it.
        int& copy = copies[-1 - uv];
        if (copy < 0) {
            const auto [u, v] = m_uvs.values[-1 - uv];
            copy = AddUV(u + 1, v);
        }
        uv = copy;
    }
}

/// The NURBS surfaces of this kind, which have no caps. Lengths are ratios to the radius or width.
void CPrimitive::MakeSurface() {
    const std::string& type = m_node.type;
    const bool isPlane = type == "makeNurbPlane", isTorus = type == "makeNurbTorus";
    const int n = isPlane ? 1 : 24;
    // The ratio gives the tube's thickness for a torus and the height for a cone or cylinder.
    const double radius = GetLength("r", 1), size = radius * m_node.GetNumber("hr", isTorus ? 0.5 : 2);
    // The mere presence of one of these counts, whatever its value.
    for (const char* sweep : {"ssw", "esw", "msw"}) m_isExact = m_isExact && !m_node.Find(sweep);
    PayFor(n, 12);
    if (isPlane) {
        const double x = GetLength("w", 1) / 2, z = x * m_node.GetNumber("lr", 1);
        for (const auto& [right, front] : {std::pair(-x, z), {x, z}, {-x, -z}, {x, -z}}) AddPoint(right, 0, front);
        AddGridUVs(1, 1, 0, 0, 1, 1);
        AddFace({0, 1, 3, 2}, {0, 1, 3, 2}, kMantle);
    } else if (isTorus) {
        AddTorus(n, n / 2, radius, size);
    } else if (type == "makeNurbSphere") {
        AddSphere(n, n / 2, radius);
    } else if (type == "makeNurbCone") {
        AddCone(n, radius, size, true, false);
    } else {
        for (const double y : {-size / 2, size / 2}) AddRing(n, radius, y);
        AddBands(n, 1, AddGridUVs(n, 1, 0, 0, 1, 1));
    }
}

void CPrimitive::SortEdges() {
    // The key is the group, then the place within it. In a group of others, the higher point
    // decides first, so edges to the lower pole come before those to the upper.
    const auto getPlace = [&](const CMayaMesh::Edge& edge) {
        const auto [low, high] = std::minmax(edge.from, edge.to);
        if (m_ringSize == 0) return std::array{0, low, high}; // a plane
        if (high >= m_ringEnd) return std::array{2, high, low};
        const bool isInRing = low / m_ringSize == high / m_ringSize;
        // An edge that closes a ring takes its higher point and so comes last: with n = 20, edge
        // 18-19 has place 18 and edge 0-19 has place 19. The same holds for edges from the last
        // ring back to the first.
        return std::array{isInRing ? 0 : 1, high - low == (isInRing ? 1 : m_ringSize) ? low : high, 0};
    };
    std::vector<std::pair<std::array<int, 3>, int>> order;
    for (const CMayaMesh::Edge& edge : m_mesh.edges) order.emplace_back(getPlace(edge), int(order.size()));
    std::ranges::sort(order);
    std::vector<int> places(order.size());
    std::vector<CMayaMesh::Edge> edges;
    for (const auto& [place, edge] : order) {
        places[edge] = int(edges.size());
        edges.push_back(m_mesh.edges[edge]);
    }
    m_mesh.edges = std::move(edges);
    // Negative entries are complements of an edge's number and must stay so: if edge 3 moves to 7,
    // then 3 becomes 7 and -4 becomes -8.
    for (int& edge : m_mesh.cornerEdges) edge = edge < 0 ? ~places[~edge] : places[edge];
}

CMayaPrimitive CPrimitive::Finish() {
    SortEdges();
    // With "cuv" at 0 the collected texture points are dropped.
    if (m_node.GetNumber("cuv", 1) != 0) m_mesh.uvSets[0] = std::move(m_uvs);
    const bool isSurface = m_node.type.starts_with("makeNurb");
    // Shapes are built along y and turned to their axis here; surfaces have x as the default. The
    // shift comes after the turn, so the pivot itself is not turned.
    const CMayaMatrix turn =
        CMayaMatrix::TurnYTo(m_node.GetVector("ax", isSurface ? MayaVector{1, 0, 0} : MayaVector{0, 1, 0}));
    const MayaVector pivot = isSurface ? m_node.GetVector("p", {}) * m_node.lengthUnit : MayaVector();
    m_mesh.Transform(turn * CMayaMatrix::Shift(pivot));
    return {std::move(m_mesh), m_isExact};
}

}

std::optional<CMayaPrimitive> MakeMayaPrimitive(const CMayaNode& node, CMayaBudget& budget) {
    constexpr std::pair<std::string_view, void (CPrimitive::*)()> kMakers[] = {
        {"polyCube", &CPrimitive::MakeCube},
        {"polyPlane", &CPrimitive::MakePlane},
        {"polySphere", &CPrimitive::MakeSphere},
        {"polyCone", &CPrimitive::MakeCone},
        {"polyPyramid", &CPrimitive::MakePyramid},
        {"polyCylinder", &CPrimitive::MakeCylinder},
        {"polyTorus", &CPrimitive::MakeTorus},
        {"polyPipe", &CPrimitive::MakePipe},
        {"polyPlatonic", &CPrimitive::MakePlatonic},
        {"makeNurbPlane", &CPrimitive::MakeSurface},
        {"makeNurbSphere", &CPrimitive::MakeSurface},
        {"makeNurbTorus", &CPrimitive::MakeSurface},
        {"makeNurbCylinder", &CPrimitive::MakeSurface},
        {"makeNurbCone", &CPrimitive::MakeSurface}};
    const auto maker = std::ranges::find(kMakers, node.type, [](const auto& entry) { return entry.first; });
    if (maker == std::end(kMakers)) return std::nullopt;
    CPrimitive primitive(node, budget);
    (primitive.*maker->second)();
    CMayaPrimitive made = primitive.Finish();
    // An unknown type and a shape without faces both give an empty result.
    return made.mesh.GetFaceCount() > 0 ? std::optional(std::move(made)) : std::nullopt;
}
