/*
 * Builds small meshes with known counts of points and faces for the reduction tests, and compares
 * what a reduction makes of them. The three makers fill a plain CTestMesh of points and index
 * triples; a test may then add materials or functions for texture, colour and normals, and Make
 * turns it all into an engine object. Reduce runs the optimizer on such an object, and GetShape
 * gives its faces in a form that can be compared whatever the order of the lists. Points at one
 * place are shared by the makers, so neighbouring faces are truly connected.
 */
#pragma once

#include "engine/reduction/scene/ExtObject.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <set>

using CPoint = C3DTPoint<float>;

/// Small meshes, and questions about them.
struct CTestMesh {
    std::vector<CPoint> points;
    std::vector<std::array<int, 3>> faces;
    // At most one for each face, as they are copied over the start of the face list's materials.
    std::vector<uint32_t> materials;                      ///< none: all 0
    // Left empty, the object gets no such channel; the same holds for colour and normal.
    std::function<CUVWPoint(const CPoint&, int)> texture; ///< by place and face
    std::function<CRGBColor(const CPoint&, int)> colour;
    std::function<CPoint(const CPoint&, int)> normal;

    CPoint GetCentre(size_t face) const {
        const auto [a, b, c] = faces[face];
        return (points[size_t(a)] + points[size_t(b)] + points[size_t(c)]) / 3;
    }

    // Each call builds a new object, so one mesh can serve for several reductions. The points must
    // be set before the faces mean anything, and a face may name only indices below points.size().
    CRef<C3DExtObject> Make() const {
        auto* pointList = new C3DPointList;
        pointList->SetSize(int(points.size()));
        std::copy(points.begin(), points.end(), pointList->GetPoints().begin());
        auto* faceList = new C3DFaceList;
        SetFaces(*faceList, [&](int f, int i) { return faces[size_t(f)][size_t(i)]; });
        std::copy(materials.begin(), materials.end(), faceList->GetMaterials().begin());
        CRef<C3DExtObject> object(new C3DExtObject(pointList, faceList, nullptr));
        if (texture)
            AddChannel(*object, new CUVWChannel,
                       [&](CUVWPoint& value, const CPoint& p, int f) { value = texture(p, f); });
        if (colour)
            AddChannel(*object, new CVCChannel,
                       [&](CVCPoint& value, const CPoint& p, int f) { value.color = colour(p, f); });
        if (normal)
            AddChannel(*object, new CSpecNormalChannel,
                       [&](CPoint& value, const CPoint& p, int f) { value = normal(p, f); });
        object->SetOptimizeMode(kDefault);
        return object;
    }

    static constexpr int kDefault = OPTIMIZE_PROTECT_BORDERS | OPTIMIZE_COMPACT_FACES | OPTIMIZE_PREVENT_FLIP |
                                    OPTIMIZE_KEEP_MATERIALS | OPTIMIZE_KEEP_UV | OPTIMIZE_KEEP_VC |
                                    OPTIMIZE_KEEP_NORMALS;

private:
    // Asks for the corners in the order in which they are stored: entry 7 is corner 1 of face 2. A
    // channel's faces thus run parallel to those of the mesh.
    template <class Corner> void SetFaces(CFaceList& list, Corner corner) const {
        const std::span<int> corners = list.SetTriangles(faces.size());
        for (size_t i = 0; i < corners.size(); ++i) corners[i] = corner(int(i / 3), int(i % 3));
    }
    /// Equal values are shared, also by several points.
    template <class Channel, class SetValue>
    void AddChannel(C3DExtObject& object, Channel* channel, SetValue set) const {
        using Value = std::remove_cvref_t<decltype(GetValues(*channel)[0])>;
        // From a value's coordinates to its index in values. If three corners have the values A, B
        // and A, they get the indices 0, 1 and 0, and just two values are stored.
        std::map<std::vector<double>, int> known;
        std::vector<Value> values;
        // The faces come first, because the number of different values, and so the size of the
        // point list, is known only after all corners were seen.
        SetFaces(*channel->GetFaceList(), [&](int f, int i) {
            const int point = faces[size_t(f)][size_t(i)];
            Value value;
            set(value, points[size_t(point)], f);
            C4DPoint key;
            value.To4DPoint(key);
            const auto [entry, isNew] = known.try_emplace({key.v[0], key.v[1], key.v[2], key.v[3]}, int(values.size()));
            if (isNew) values.push_back(value);
            return entry->second;
        });
        channel->GetPointList()->SetSize(int(values.size()));
        std::copy(values.begin(), values.end(), GetValues(*channel).begin());
        object.AddChannel(channel);
    }
    static auto GetValues(CUVWChannel& c) { return c.GetUVWPointList()->GetPoints(); }
    static auto GetValues(CVCChannel& c) { return c.GetVCPointList()->GetPoints(); }
    static auto GetValues(CSpecNormalChannel& c) { return c.GetNormalVectorList()->GetPoints(); }
};

/// A sheet of 2 * cells * cells triangles over the square from -1 to 1.
inline CTestMesh MakeSheet(
    int cells, const std::function<float(float, float)>& height = [](float, float) { return 0.0f; }) {
    CTestMesh mesh;
    for (int j = 0; j <= cells; ++j)
        for (int i = 0; i <= cells; ++i) {
            // Runs from -1 at index 0 to 1 at index cells; cells must not be 0.
            const float x = 2.0f * float(i) / float(cells) - 1, y = 2.0f * float(j) / float(cells) - 1;
            mesh.points.push_back({x, y, height(x, y)});
        }
    for (int j = 0; j < cells; ++j)
        for (int i = 0; i < cells; ++i) {
            // Points lie in rows of cells + 1. With 10 cells, i = 3 and j = 2 give a = 25, b = 26,
            // c = 37 and d = 36. Both triangles share the diagonal from a to c and run
            // counter-clockwise seen from above.
            const int a = j * (cells + 1) + i, b = a + 1, c = b + cells + 1, d = a + cells + 1;
            mesh.faces.push_back({a, b, c});
            mesh.faces.push_back({a, c, d});
        }
    return mesh;
}

/// A closed ball without poles, of 12 * cells * cells triangles.
inline CTestMesh MakeBall(int cells) {
    // The points start as a grid on the surface of a cube and are then pushed out to the unit
    // sphere. With 2 cells there are 26 points and 48 triangles.
    CTestMesh mesh;
    std::map<std::array<int, 3>, int> known;
    const auto add = [&](std::array<int, 3> at) {
        // Keyed by whole grid numbers, not by floats, so that sides which meet at an edge of the
        // cube find the same point and the ball is closed.
        const auto [entry, isNew] = known.try_emplace(at, int(mesh.points.size()));
        if (isNew) {
            CPoint p{at[0] * 2.0 / cells - 1, at[1] * 2.0 / cells - 1, at[2] * 2.0 / cells - 1};
            // Never of length 0: on the cube's surface one coordinate is always 1 or -1.
            p.Normalize();
            mesh.points.push_back(p);
        }
        return entry->second;
    };
    for (int side = 0; side < 6; ++side)
        for (int j = 0; j < cells; ++j)
            for (int i = 0; i < cells; ++i) {
                const auto corner = [&](int u, int v) {
                    std::array<int, 3> at;
                    at[size_t(side % 3)] = side < 3 ? cells : 0;
                    // On the three sides at 0, u and v change places; this turns the faces round,
                    // so that those also look outwards.
                    at[size_t((side + 1) % 3)] = side < 3 ? u : v;
                    at[size_t((side + 2) % 3)] = side < 3 ? v : u;
                    return add(at);
                };
                const int a = corner(i, j), b = corner(i + 1, j), c = corner(i + 1, j + 1), d = corner(i, j + 1);
                mesh.faces.push_back({a, b, c});
                mesh.faces.push_back({a, c, d});
            }
    return mesh;
}

/// A closed plate with as many square holes in each direction.
inline CTestMesh MakeGrate(int holes) {
    constexpr int kWidth = 4; // of bars and holes, in cells
    // Two holes give 5 strips of 4 cells, 20 in all. Strips 1 and 3 are holes where they cross in
    // both directions, so there is a bar along each border.
    const int cells = (2 * holes + 1) * kWidth;
    const auto isSolid = [&](const std::array<int, 3>& cell) {
        const auto [i, j, k] = cell;
        // The test against 0 is needed because -1 / kWidth is 0, which would make the cells just
        // outside the plate count as solid.
        return k == 0 && std::min(i, j) >= 0 && std::max(i, j) < cells && !(i / kWidth % 2 && j / kWidth % 2);
    };
    CTestMesh mesh;
    std::map<std::array<int, 3>, int> known;
    const auto addWalls = [&](const std::array<int, 3>& cell) {
        for (size_t side = 0; side < 6; ++side) {
            const size_t axis = side % 3;
            const int isFar = side >= 3;
            std::array<int, 3> next = cell;
            next[axis] += isFar ? 1 : -1;
            // A wall between two solid cells would lie inside the plate; leaving it out keeps the
            // surface a single closed skin.
            if (isSolid(next)) continue;
            std::array<int, 4> corners;
            for (int i = 0; i < 4; ++i) {
                // The four values of i go round the square: (0, 0), (1, 0), (1, 1), (0, 1) along
                // the other two axes.
                std::array<int, 3> at = cell;
                at[axis] += isFar;
                at[(axis + 1) % 3] += i == 1 || i == 2;
                at[(axis + 2) % 3] += i > 1;
                const auto [entry, isNew] = known.try_emplace(at, int(mesh.points.size()));
                // Only x and y are scaled to -1 to 1; z stays 0 or 1, so the plate is one unit
                // thick.
                if (isNew) mesh.points.push_back({at[0] * 2.0 / cells - 1, at[1] * 2.0 / cells - 1, at[2]});
                // The near wall takes its corners in reverse, so that it too faces away from the
                // cell.
                corners[size_t(isFar ? i : 3 - i)] = entry->second;
            }
            mesh.faces.push_back({corners[0], corners[1], corners[2]});
            mesh.faces.push_back({corners[0], corners[2], corners[3]});
        }
    };
    for (int i = 0; i < cells; ++i)
        for (int j = 0; j < cells; ++j)
            if (isSolid({i, j, 0})) addWalls({i, j, 0});
    return mesh;
}

// By default size is a share of the faces: 0.5 asks for half of them. Whether the run was
// cancelled is not passed on.
inline int Reduce(C3DExtObject& object, double size, unsigned mode = SIZE_FACES | SIZE_BY_RATIO) {
    bool cancelled;
    return object.Optimize(size, cancelled, mode);
}

/// The corners of all faces, in an order that does not depend on the lists' order.
inline std::multiset<std::vector<float>> GetShape(const C3DGeomObject& object) {
    std::multiset<std::vector<float>> shape;
    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t f = 0; f < size_t(faces.GetSize()); ++f) {
        if (!faces.IsValid(f)) continue;
        std::vector<std::vector<float>> corners;
        for (size_t i = 0; i < faces.GetCorners(f).size(); ++i) {
            const CPoint& p = std::as_const(*object.GetPointList()).GetPoints()[size_t(faces.GetCorners(f)[i])];
            corners.push_back({p.x, p.y, p.z});
            for (const CChannel* channel : WalkChannels(object.GetChannels())) {
                if (!channel->GetFaceList() || channel->IsFlagSet(CHANNEL_DERIVED)) continue;
                C4DPoint value;
                channel->GetPointList()->To4DPoint(std::as_const(*channel->GetFaceList()).GetCorners(f)[i], value);
                for (int k = 0; k < value.count; ++k) corners.back().push_back(float(value.v[k]));
            }
        }
        // Starts each face at its smallest corner but keeps the direction: b, c, a becomes a, b,
        // c, while a face turned over stays different.
        std::rotate(corners.begin(), std::min_element(corners.begin(), corners.end()), corners.end());
        std::vector<float> flat;
        for (const auto& corner : corners) flat.insert(flat.end(), corner.begin(), corner.end());
        // The coordinates and channel values are compared exactly; faces that lie on each other
        // count separately.
        shape.insert(flat);
    }
    return shape;
}
