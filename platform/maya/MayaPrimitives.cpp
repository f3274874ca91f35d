#include "platform/maya/MayaPrimitives.h"

#include "platform/core/Numbers.h"

#include <cmath>
#include <numbers>
#include <unordered_map>

namespace {

/// Faces of one side meet in smooth edges, faces of different sides in hard ones.
enum Side { kMantle, kBottom, kTop };

class CPrimitive {
public:
    CPrimitive(const CMayaNode& node, CMayaBudget& budget) : m_node(node), m_budget(budget) {}

    bool MakeCube();
    bool MakePlane();
    bool MakeSphere();
    bool MakeCone();
    bool MakeCylinder();
    CMayaMesh Finish();

private:
    double GetLength(const char* attribute, double missing) const {
        return m_node.Find(attribute) ? m_node.GetNumber(attribute, 0) * m_node.lengthUnit : missing;
    }
    int GetCount(const char* attribute, int missing, int least) const {
        constexpr int kMost = 1 << 20;
        return std::clamp(ToInt(m_node.GetNumber(attribute, missing)), least, kMost);
    }
    void PayFor(int columns, int rows) { m_budget.Spend(uint64_t(columns + 1) * uint64_t(rows + 2) * 4); }
    void AddPoint(double x, double y, double z) { m_mesh.points.push_back({float(x), float(y), float(z)}); }
    /// Returns the index.
    int AddUV(double u, double v);
    void AddFace(const std::vector<int>& points, const std::vector<int>& uvs, int side);

    void AddRing(int n, double radius, double y);
    /// These two return the index of their first texture point.
    int AddDiscUVs(int n, double centreV, double radius);
    int AddGridUVs(int columns, int rows, double u, double v, double width, double height);
    void AddBands(int n, int count, int firstUV);
    /// Closes the ring that begins at `first` by one face or, with a centre, by a fan.
    void AddCap(int n, int first, int firstUV, int centre, int centreUV, Side side);

    const CMayaNode& m_node;
    CMayaBudget& m_budget;
    CMayaMesh m_mesh;
    CMayaUVSet m_uvs{"map1", {}, {}};
    std::unordered_map<uint64_t, std::pair<int, int>> m_openEdges; // by their points: the edge and its face's side
};

double GetRingAngle(int i, int n) { return 2 * std::numbers::pi * (i + 1) / n; }

int CPrimitive::AddUV(double u, double v) {
    m_uvs.values.push_back({float(u), float(v)});
    return int(m_uvs.values.size()) - 1;
}

void CPrimitive::AddFace(const std::vector<int>& points, const std::vector<int>& uvs, int side) {
    m_mesh.faceStarts.push_back(uint32_t(m_mesh.GetCornerCount()));
    m_uvs.ids.insert(m_uvs.ids.end(), uvs.begin(), uvs.end());
    for (size_t i = 0; i < points.size(); i++) {
        const int from = points[i], to = points[(i + 1) % points.size()];
        if (const auto open = m_openEdges.extract(uint64_t(to) << 32 | uint64_t(from))) {
            m_mesh.edges[open.mapped().first].isSmooth = open.mapped().second == side;
            m_mesh.cornerEdges.push_back(~open.mapped().first);
        } else {
            m_mesh.cornerEdges.push_back(int(m_mesh.edges.size()));
            m_openEdges[uint64_t(from) << 32 | uint64_t(to)] = {m_mesh.cornerEdges.back(), side};
            m_mesh.edges.push_back({from, to, false});
        }
    }
}

void CPrimitive::AddRing(int n, double radius, double y) {
    for (int i = 0; i < n; i++)
        AddPoint(radius * std::cos(GetRingAngle(i, n)), y, -radius * std::sin(GetRingAngle(i, n)));
}

int CPrimitive::AddDiscUVs(int n, double centreV, double radius) {
    const int first = int(m_uvs.values.size());
    for (int i = 0; i < n; i++)
        AddUV(0.5 + radius * std::cos(GetRingAngle(i, n)), centreV - radius * std::sin(GetRingAngle(i, n)));
    return first;
}

int CPrimitive::AddGridUVs(int columns, int rows, double u, double v, double width, double height) {
    const int first = int(m_uvs.values.size());
    for (int row = 0; row <= rows; row++)
        for (int i = 0; i <= columns; i++) AddUV(u + width * i / columns, v + height * row / std::max(rows, 1));
    return first;
}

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
        const int j = (i + 1) % n, a = side == kTop ? i : j, b = side == kTop ? j : i;
        if (centre >= 0) AddFace({first + a, first + b, centre}, {firstUV + a, firstUV + b, centreUV}, side);
        const int corner = side == kTop ? i : (n - i) % n;
        points.push_back(first + corner);
        uvs.push_back(firstUV + corner);
    }
    if (centre < 0) AddFace(points, uvs, side);
}

bool CPrimitive::MakeCube() {
    if (GetCount("sw", 1, 1) > 1 || GetCount("sh", 1, 1) > 1 || GetCount("sd", 1, 1) > 1) return false;
    const double x = GetLength("w", 1) / 2, y = GetLength("h", 1) / 2, z = GetLength("d", 1) / 2;
    // Four edges along x, from the lower one in front up and round; the faces between them unfold to a strip.
    for (const auto& [up, front] : {std::pair(-y, z), {y, z}, {y, -z}, {-y, -z}})
        AddPoint(-x, up, front), AddPoint(x, up, front);
    AddGridUVs(1, 4, 0.375, 0, 0.25, 1);
    for (int p = 0; p < 8; p += 2) AddFace({p, p + 1, (p + 3) % 8, (p + 2) % 8}, {p, p + 1, p + 3, p + 2}, p);
    const int right = AddGridUVs(1, 0, 0.875, 0, 0, 0), left = AddGridUVs(1, 0, 0.125, 0, 0, 0);
    m_uvs.values[right + 1][1] = m_uvs.values[left + 1][1] = 0.25;
    AddFace({1, 7, 5, 3}, {1, right, right + 1, 3}, 1);
    AddFace({6, 0, 2, 4}, {left, 0, 2, left + 1}, 3);
    return true;
}

bool CPrimitive::MakePlane() {
    constexpr int kKeepProportions = 2;
    const int columns = GetCount("sw", 10, 1), rows = GetCount("sh", 10, 1);
    const double width = GetLength("w", 1), depth = GetLength("h", 1), longer = std::max(width, depth);
    PayFor(columns, rows);
    for (int row = 0; row <= rows; row++)
        for (int i = 0; i <= columns; i++) AddPoint(width * i / columns - width / 2, 0, depth / 2 - depth * row / rows);
    const bool isProportional = GetCount("cuv", 1, 0) == kKeepProportions && longer > 0;
    AddGridUVs(columns, rows, 0, 0, isProportional ? width / longer : 1, isProportional ? depth / longer : 1);
    for (int row = 0; row < rows; row++) {
        for (int p = row * (columns + 1), end = p + columns; p < end; p++) {
            const std::vector<int> corners{p, p + 1, p + columns + 2, p + columns + 1};
            AddFace(corners, corners, kMantle);
        }
    }
    return true;
}

bool CPrimitive::MakeSphere() {
    const int n = GetCount("sa", 20, 3), rings = GetCount("sh", 20, 2) - 1;
    const double radius = GetLength("r", 1), step = 1.0 / (rings + 1);
    PayFor(n, rings);
    for (int ring = 1; ring <= rings; ring++)
        AddRing(n, radius * std::sin(std::numbers::pi * ring * step),
                -radius * std::cos(std::numbers::pi * ring * step));
    AddPoint(0, -radius, 0);
    AddPoint(0, radius, 0);
    AddBands(n, rings - 1, AddGridUVs(n, rings - 1, 0, step, 1, 1 - 2 * step));
    const int pole = n * rings, last = pole - n, lastUV = (rings - 1) * (n + 1);
    for (int i = 0; i < n; i++) AddFace({(i + 1) % n, i, pole}, {i + 1, i, AddUV((i + 0.5) / n, 0)}, kMantle);
    for (int i = 0; i < n; i++)
        AddFace({last + i, last + (i + 1) % n, pole + 1}, {lastUV + i, lastUV + i + 1, AddUV((i + 0.5) / n, 1)},
                kMantle);
    return true;
}

bool CPrimitive::MakeCone() {
    if (GetCount("sh", 1, 1) > 1 || GetCount("sc", 0, 0) > 0) return false;
    const int n = GetCount("sa", 20, 3);
    const double height = GetLength("h", 2);
    PayFor(n, 1);
    AddRing(n, GetLength("r", 1), -height / 2);
    AddPoint(0, height / 2, 0);
    AddCap(n, 0, AddDiscUVs(n, 0.25, 0.25), -1, -1, kBottom);
    const int rim = AddGridUVs(n, 0, 0.25, 0.5, 0.5, 0), tip = AddUV(0.5, 1);
    for (int i = 0; i < n; i++) AddFace({i, (i + 1) % n, n}, {rim + i, rim + i + 1, tip}, kMantle);
    return true;
}

bool CPrimitive::MakeCylinder() {
    constexpr double kDisc = 0.15625;
    const int n = GetCount("sa", 20, 3), bands = GetCount("sh", 1, 1), fans = GetCount("sc", 0, 0);
    if (fans > 1 || (fans == 1 && m_node.GetNumber("rcp", 0) != 0)) return false;
    const double height = GetLength("h", 2);
    PayFor(n, bands);
    for (int ring = 0; ring <= bands; ring++) AddRing(n, GetLength("r", 1), height * ring / bands - height / 2);
    const int below = AddDiscUVs(n, kDisc, kDisc);
    AddBands(n, bands, AddGridUVs(n, bands, 0.375, 2 * kDisc, 0.25, 1 - 4 * kDisc));
    const int above = AddDiscUVs(n, 1 - kDisc, kDisc), centre = n * (bands + 1);
    if (fans) AddPoint(0, -height / 2, 0), AddPoint(0, height / 2, 0);
    AddCap(n, 0, below, fans ? centre : -1, fans ? AddUV(0.5, kDisc) : -1, kBottom);
    AddCap(n, n * bands, above, fans ? centre + 1 : -1, fans ? AddUV(0.5, 1 - kDisc) : -1, kTop);
    return true;
}

CMayaMesh CPrimitive::Finish() {
    if (m_node.GetNumber("cuv", 1) != 0) m_mesh.uvSets[0] = std::move(m_uvs);
    m_mesh.Transform(CMayaMatrix::TurnYTo(m_node.GetVector("ax", {0, 1, 0})));
    return std::move(m_mesh);
}

}

std::optional<CMayaMesh> MakeMayaPrimitive(const CMayaNode& node, CMayaBudget& budget) {
    constexpr std::pair<std::string_view, bool (CPrimitive::*)()> kMakers[] = {
        {"polyCube", &CPrimitive::MakeCube},
        {"polyPlane", &CPrimitive::MakePlane},
        {"polySphere", &CPrimitive::MakeSphere},
        {"polyCone", &CPrimitive::MakeCone},
        {"polyCylinder", &CPrimitive::MakeCylinder}};
    for (const auto& [type, make] : kMakers)
        if (CPrimitive primitive(node, budget); node.type == type && (primitive.*make)()) return primitive.Finish();
    return std::nullopt;
}
