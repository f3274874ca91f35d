/*
 * Builds simple meshes, each as a new scene node that the caller owns. A Create function works out
 * the exact numbers of points and faces, gives them to a CMeshWriter, adds the points in rows or
 * rings and then joins them by index. The writer fills lists of fixed size without checking for
 * overrun, so a change to a loop needs the matching change to the count. The last function goes
 * the other way and reads, for each point of a mesh, its texture value from the faces.
 */
#include "3dzor/scene/tree/Primitives.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneNode.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

struct CSurface {
    unsigned material;
    bool withUV = false;
    unsigned channel = 0;
};

/// A mesh of known size, filled point by point and face by face.
class CMeshWriter {
public:
    // The node gets the mesh at once, and the spans are taken only after Init has given the lists
    // their final size. Until Finish the writer owns the node.
    CMeshWriter(const wchar_t* name, unsigned points, unsigned faces, int corners, const CSurface& surface,
                int texturePoints)
        : m_node(std::make_unique<C3DSceneNode>()), m_mesh(new C3DObject), m_material(surface.material) {
        m_node->SetName(name);
        m_node->SetObject(m_mesh);
        m_mesh->Init(int(points), int(faces), corners, surface.withUV, texturePoints, surface.channel);
        CUVWPointList* values;
        m_mesh->GetChannels()->GetUVWChannelByIndex(0, m_textureFaces, values);
        m_points = m_mesh->GetPointList()->GetPoints();
        if (values) m_texturePoints = values->GetPoints();
    }
    /// With a texture coordinate for each point.
    CMeshWriter(const wchar_t* name, unsigned points, unsigned faces, int corners, const CSurface& surface)
        : CMeshWriter(name, points, faces, corners, surface, int(points)) {}

    void Add(double x, double y, double z, double u = 0, double v = 0) {
        // Without texture the span is empty and u and v are dropped. It can also be shorter than
        // the points, as for the cube.
        if (m_point < m_texturePoints.size()) m_texturePoints[m_point] = {float(u), float(v), 0};
        m_points[m_point++] = {x, y, z};
    }
    void AddFace(std::initializer_list<int> corners) { AddFace(corners, corners); }
    // The second list holds indices of texture points, which may differ from those of the corners.
    void AddFace(std::initializer_list<int> corners, std::initializer_list<int> textureCorners) {
        CFace face;
        m_mesh->GetFaceList()->GetFace(m_face, face);
        face.SetCorners({corners.begin(), corners.size()});
        m_mesh->GetFaceList()->GetMaterials()[m_face] = m_material;
        // The same variable now stands for the texture face of equal index.
        if (m_textureFaces && m_textureFaces->GetFace(m_face, face))
            face.SetCorners({textureCorners.begin(), textureCorners.size()});
        m_face++;
    }
    void SetTexturePoint(int i, float u, float v) {
        if (size_t(i) < m_texturePoints.size()) m_texturePoints[i] = {u, v, 0};
    }
    int GetPointCount() const { return int(m_point); }

    // Ownership goes to the caller; a writer that is destroyed before this frees the node.
    C3DSceneNode* Finish() { return m_node.release(); }

private:
    std::unique_ptr<C3DSceneNode> m_node;
    C3DObject* m_mesh;
    unsigned m_material;
    CUVWFaceList* m_textureFaces;
    std::span<C3DTPoint<float>> m_points;
    std::span<CUVWPoint> m_texturePoints;
    size_t m_point = 0;
    unsigned m_face = 0;
};

// The counts are divisors later on, so zero, or a negative int, becomes 1.
template <class T> T AtLeastOne(T count) { return std::max(count, T(1)); }

/// A disc's centre, rim and triangles; the rim's first point stands there twice.
template <class Texture>
void AddDisc(CMeshWriter& mesh, const C3DTPoint<float>& centre, double radius, int segments, bool facesUp,
             double centreV, Texture texture) {
    // Indices count from here, because a disc may follow other points. It adds segments + 2
    // points: with 4 segments the centre is first, the rim first + 1 to first + 5, and the last of
    // these lies on first + 1.
    const int first = mesh.GetPointCount();
    mesh.Add(centre.x, centre.y, centre.z, 0, centreV);
    for (int i = 0; i <= segments; i++) {
        const double angle = kTurn * i / segments;
        const auto [u, v] = texture(i, angle);
        mesh.Add(centre.x + radius * std::cos(angle), centre.y, centre.z + radius * std::sin(angle), u, v);
    }
    for (int i = 0; i < segments; i++) {
        // The reversed order of corners turns the face to the other side: towards positive y if
        // facesUp, else towards negative y.
        if (facesUp)
            mesh.AddFace({first + 2 + i, first + 1 + i, first});
        else
            mesh.AddFace({first, first + 1 + i, first + 2 + i});
    }
}

}

C3DSceneNode* CreateCube(const C3DTPoint<float>& centre, double x, double y, double z, bool withUV, unsigned material,
                         unsigned channel) {
    CMeshWriter mesh(L"Cube", 8, 6, 4, {material, withUV, channel}, 4);
    // Points 0 to 3 form the upper side and 4 to 7 the lower one, so that point i + 4 lies below
    // point i.
    for (const double side : {0.5, -0.5}) {
        mesh.Add(centre.x + x / 2, centre.y + y * side, centre.z + z / 2);
        mesh.Add(centre.x + x / 2, centre.y + y * side, centre.z - z / 2);
        mesh.Add(centre.x - x / 2, centre.y + y * side, centre.z - z / 2);
        mesh.Add(centre.x - x / 2, centre.y + y * side, centre.z + z / 2);
    }
    constexpr float kCorners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    // Has to follow the points, since Add has written zeros to these four texture points. The six
    // faces share them, each with its own order of corners.
    for (int i = 0; i < 4; i++) mesh.SetTexturePoint(i, kCorners[i][0], kCorners[i][1]);
    mesh.AddFace({1, 2, 3, 0}, {3, 2, 1, 0});
    mesh.AddFace({4, 5, 1, 0}, {0, 3, 2, 1});
    mesh.AddFace({5, 6, 2, 1}, {1, 0, 3, 2});
    mesh.AddFace({6, 7, 3, 2}, {2, 1, 0, 3});
    mesh.AddFace({7, 4, 0, 3}, {3, 2, 1, 0});
    mesh.AddFace({5, 4, 7, 6}, {2, 1, 0, 3});
    return mesh.Finish();
}

C3DSceneNode* CreateSphere(const C3DTPoint<float>& centre, double radius, int rings, int segments, bool withUV,
                           unsigned material, unsigned channel) {
    rings = AtLeastOne(rings);
    segments = AtLeastOne(segments);
    const int row = segments + 1; // the seam's points stand at both ends
    // With 2 rings and 4 segments a row has 5 points, which gives 15 points and 20 faces.
    CMeshWriter mesh(L"Sphere", (rings + 1) * row, 2 * rings * row, 3, {material, withUV, channel});
    for (int i = 0; i <= rings; i++) {
        // Runs from 0 at the upper pole to pi at the lower one. At a pole the whole row lies in
        // one place, but its points differ in u.
        const double latitude = std::numbers::pi * i / rings;
        for (int j = 0; j <= segments; j++) {
            const double longitude = kTurn * j / segments;
            mesh.Add(
                centre.x + radius * std::sin(latitude) * std::sin(longitude), centre.y + radius * std::cos(latitude),
                centre.z + radius * std::sin(latitude) * std::cos(longitude), double(j) / segments, double(i) / rings);
        }
    }
    // Point k + segments + 1 is the one below k in the next row. For the last k, with 2 rings and
    // 4 segments, that is 9 + 5 = 14, the last point.
    for (int k = 0; k < rings * row; k++) {
        mesh.AddFace({k + segments, k + segments + 1, k});
        mesh.AddFace({k, k + segments + 1, k + 1});
    }
    return mesh.Finish();
}

C3DSceneNode* CreateCylinder(const C3DTPoint<float>& centre, double radius, double height, unsigned segments,
                             unsigned rows, bool withCaps, bool withUV, unsigned material, unsigned channel) {
    segments = AtLeastOne(segments);
    rows = AtLeastOne(rows);
    const int row = int(segments) + 1;
    // Each cap adds a disc of segments + 2 points and segments faces. With 8 segments, 2 rows and
    // caps there are 27 + 20 = 47 points and 36 + 16 = 52 faces.
    CMeshWriter mesh(L"Cylinder", row * (rows + 1) + (withCaps ? 2 * segments + 4 : 0),
                     2 * rows * row + (withCaps ? 2 * segments : 0), 3, {material, withUV, channel});
    for (unsigned i = 0; i <= rows; i++) {
        for (int j = 0; j < row; j++) {
            const double angle = kTurn * j / segments;
            // Half the height is taken off, so that the given centre lies in the middle of the
            // axis.
            mesh.Add(centre.x + radius * std::cos(angle), centre.y + i * height / rows - height / 2,
                     centre.z + radius * std::sin(angle), double(j) / segments, double(i) / rows);
        }
    }
    for (int k = 0; k < int(rows) * row; k++) {
        mesh.AddFace({k + row, k, k + row - 1});
        mesh.AddFace({k + row, k + 1, k});
    }
    if (withCaps) {
        // Texture coordinates of the caps run from -1 to 1 around 0 at the centre.
        const auto texture = [](int, double angle) { return std::pair(std::cos(angle), std::sin(angle)); };
        const C3DTPoint<float> half(0, height / 2, 0);
        // The caps have rims of their own, since the tube's end points already carry other texture
        // coordinates.
        AddDisc(mesh, centre - half, radius, int(segments), false, 0, texture);
        AddDisc(mesh, centre + half, radius, int(segments), true, 0, texture);
    }
    return mesh.Finish();
}

C3DSceneNode* CreateCone(const C3DTPoint<float>& base, double radius, double height, unsigned segments, unsigned rows,
                         bool withUV, unsigned material, unsigned channel) {
    segments = AtLeastOne(segments);
    rows = AtLeastOne(rows);
    const int row = int(segments) + 1;
    // With 6 segments and 1 row this makes 14 + 8 = 22 points and 6 * 3 = 18 faces, the base disc
    // included.
    CMeshWriter mesh(L"Cone", row * (rows + 1) + segments + 2, segments * (2 * rows + 1), 3,
                     {material, withUV, channel});
    for (unsigned i = 0; i <= rows; i++) {
        // Shrinks from the full radius at the base to 0 at the tip, where a whole row of points
        // lies in one place with different u.
        const double rowRadius = radius * (1 - double(i) / rows);
        for (int j = 0; j < row; j++) {
            const double angle = kTurn * j / segments;
            mesh.Add(base.x + rowRadius * std::cos(angle), base.y + i * height / rows,
                     base.z + rowRadius * std::sin(angle), double(j) / segments, double(i) / rows);
        }
    }
    for (int i = 0; i < int(rows); i++) {
        // Stops one point before the row's end, because the last point is the double of the first
        // and has no cell behind it.
        for (int k = i * row; k < i * row + int(segments); k++) {
            mesh.AddFace({k + row + 1, k, k + row});
            mesh.AddFace({k + row + 1, k + 1, k});
        }
    }
    // The base looks down; v is 1 at its centre and 0 at the rim.
    AddDisc(mesh, base, radius, int(segments), false, 1,
            [segments](int i, double) { return std::pair(double(i) / segments, 0.0); });
    return mesh.Finish();
}

C3DSceneNode* CreatePlane(const C3DTPoint<float>& centre, const C3DTVector<float>& normal, double width, double length,
                          unsigned widthSegments, unsigned lengthSegments, bool withUV, unsigned material,
                          unsigned channel) {
    const int columns = int(AtLeastOne(widthSegments)), rows = int(AtLeastOne(lengthSegments));
    C3DTVector<double> up(normal);
    up.Normalize();
    C3DTVector<double> along = Cross(up, {1, 0, 0});
    // A normal nearly parallel to the x axis gives a cross product near zero and no usable
    // direction, so the y axis takes over.
    if (along.Length() < 0.005) along = Cross(up, {0, 1, 0});
    // For the normal (0, 1, 0), along is (0, 0, -1) and across is (-1, 0, 0), so the width runs
    // along z and the length along x.
    const C3DTVector<double> across = Cross(up, along);
    const C3DTPoint<double> corner = C3DTPoint<double>(centre) - along * (width / 2) - across * (length / 2);
    CMeshWriter mesh(L"Plane", (columns + 1) * (rows + 1), columns * rows, 4, {material, withUV, channel});
    for (int i = 0; i <= columns; i++) {
        for (int j = 0; j <= rows; j++) {
            const C3DTPoint<double> p = corner + along * (width * i / columns) + across * (length * j / rows);
            mesh.Add(p.x, p.y, p.z, double(i) / columns, double(j) / rows);
        }
    }
    for (int i = 0; i < columns; i++) {
        for (int j = 0; j < rows; j++) {
            // Points are stored column by column, rows + 1 in each. With 2 rows the first face is
            // 0, 3, 4, 1: first along, then across, which turns it towards the normal.
            const int k = i * (rows + 1) + j;
            mesh.AddFace({k, k + rows + 1, k + rows + 2, k + 1});
        }
    }
    return mesh.Finish();
}

C3DSceneNode* CreateCapsule(const C3DTPoint<float>& centre, float radius, float height, unsigned segments,
                            unsigned rings, unsigned rows, int axis, unsigned material) {
    // The caller has to expect null for this height.
    if (height == 0) return nullptr;
    const int around = int(AtLeastOne(segments)), capRings = int(AtLeastOne(rings)), tubeRows = int(AtLeastOne(rows));
    // The height includes both caps: height 10 and radius 2 give 3, with the poles at 5 and -5.
    const double tube = height / 2.0 - radius; // half the length of the straight part
    // Two poles, capRings rings for each cap and tubeRows - 1 rings between them. With 8 segments,
    // 3 cap rings and 2 tube rows there are 58 points and 64 faces.
    CMeshWriter mesh(L"Capsule", 2 + around * (2 * capRings + tubeRows - 1), around * (2 * capRings + tubeRows), 4,
                     {material});
    const auto add = [&](double along, double ringRadius, double angle) {
        C3DTPoint<double> p(centre);
        // The axis must be 0, 1 or 2. The ring takes the two following coordinates in cyclic
        // order, which keeps the faces turned outwards for each axis.
        p[axis] += along;
        p[(axis + 1) % 3] += ringRadius * std::cos(angle);
        p[(axis + 2) % 3] += ringRadius * std::sin(angle);
        mesh.Add(p.x, p.y, p.z);
    };
    /// Returns the ring's first point.
    const auto addRing = [&](double along, double ringRadius) {
        const int first = mesh.GetPointCount();
        for (int i = 0; i < around; i++) add(along, ringRadius, kTurn * i / around);
        return first;
    };
    const auto addCap = [&](int side) { // from the pole to the tube
        // Element 0 is the pole's index, element i the first point of ring i.
        std::vector<int> first{mesh.GetPointCount()};
        add(side * height / 2.0, 0, 0);
        for (int i = 1; i <= capRings; i++) {
            // With 3 rings the latitudes are 60, 30 and 0 degrees; the last ring has the full
            // radius and is also the end of the tube.
            const double latitude = std::numbers::pi / 2 * (capRings - i) / capRings;
            first.push_back(addRing(side * (tube + radius * std::sin(latitude)), radius * std::cos(latitude)));
        }
        return first;
    };
    const std::vector<int> top = addCap(1), bottom = addCap(-1);
    // The tube begins and ends with the caps' last rings instead of points of its own, so the
    // parts are joined. A single row adds no ring.
    std::vector<int> tubeRings{top.back()};
    for (int i = 1; i < tubeRows; i++) tubeRings.push_back(addRing(tube - 2 * tube * i / tubeRows, radius));
    tubeRings.push_back(bottom.back());

    // Rings close by index, without doubled points, as there are no texture coordinates that would
    // need a seam.
    const auto next = [around](int i) { return (i + 1) % around; };
    const auto addBand = [&](int above, int below) {
        for (int i = 0; i < around; i++) mesh.AddFace({above + next(i), above + i, below + i, below + next(i)});
    };
    for (int i = 0; i < around; i++) mesh.AddFace({top[0], top[1] + i, top[1] + next(i)});
    for (int i = 1; i < capRings; i++) addBand(top[i], top[i + 1]);
    for (int i = 0; i < around; i++) mesh.AddFace({bottom[0], bottom[1] + next(i), bottom[1] + i});
    // In the lower cap, rings with higher numbers lie higher, so the two arguments change places
    // to keep the faces turned outwards.
    for (int i = 1; i < capRings; i++) addBand(bottom[i + 1], bottom[i]);
    for (int i = 0; i < tubeRows; i++) addBand(tubeRings[i], tubeRings[i + 1]);

    C3DSceneNode* node = mesh.Finish();
    node->CenterPivotOnCG({0.5f, 0.5f, 0.5f}, {});
    return node;
}

// Gives the index of a texture value for each point, with -1 for points that no usable face has.
// The result is empty if there are no faces, no such channel or no match at all.
std::vector<int> GetUVVertexFromUVFace(const C3DGeomObject* object, unsigned channel) {
    CUVWFaceList* textureFaces;
    CUVWPointList* values;
    const C3DFaceList* faces = object->GetFaceList();
    if (!faces || !object->GetChannels()->GetUVWChannelByID(channel, textureFaces, values)) return {};
    std::vector<int> valueOfPoint(object->GetPointNbr(), -1);
    bool found = false;
    // Faces and texture faces belong together by index, so only the part that both lists have is
    // read.
    for (int i = 0; i < std::min(faces->GetSize(), textureFaces->GetSize()); i++) {
        if (faces->IsFaceFlagSet(i, FACE_INVALID) || !textureFaces->IsValid(i)) continue;
        const auto corners = faces->GetCorners(i);
        const auto textureCorners = textureFaces->GetCorners(i);
        for (size_t j = 0; j < std::min(corners.size(), textureCorners.size()); j++) {
            // A point has room for one value, so on a seam the last face wins. Point 0 of a
            // textured cube gets value 0 from the first face and 1 from the second, and ends with
            // 1.
            valueOfPoint[corners[j]] = textureCorners[j];
            found = true;
        }
    }
    return found ? valueOfPoint : std::vector<int>();
}
