#pragma once

#include "platform/maya/MayaError.h"
#include "platform/maya/MayaMatrix.h"

#include <map>
#include <ranges>
#include <span>
#include <string>
#include <vector>

/// Values that the corners of a mesh name by their index, -1 for none.
template <size_t width> struct CMayaValueSet {
    std::string name;
    std::vector<std::array<float, width>> values;
    std::vector<int> ids; ///< one for each corner
};
using CMayaUVSet = CMayaValueSet<2>;
/// Red, green, blue and alpha; what a file's set does not hold is 1.
using CMayaColorSet = CMayaValueSet<4>;
using CMayaNormals = CMayaValueSet<3>;

/// The faces of a mesh as single outlines: each hole is joined to its face by a bridge that is run there and back.
struct CMayaOutlines {
    std::vector<uint32_t> sizes;   ///< one for each face
    std::vector<uint32_t> corners; ///< of the mesh, face after face
    std::vector<uint32_t> facesWithHoles;
};

/// A polygon mesh as scene files keep it, in centimetres. Faces are loops of edges; the start of each edge of a loop is
/// a corner, and corners are numbered through the whole mesh.
struct CMayaMesh {
    struct Edge {
        int from, to;
        bool isSmooth;
    };
    static constexpr float kNoNormal = 1e20f;

    size_t GetFaceCount() const { return faceStarts.size(); }
    size_t GetCornerCount() const { return cornerEdges.size(); }
    uint32_t GetFaceEnd(size_t face) const {
        return face + 1 < faceStarts.size() ? faceStarts[face + 1] : uint32_t(cornerEdges.size());
    }
    /// Those of the face and its holes.
    auto GetCorners(size_t face) const { return std::views::iota(faceStarts[face], GetFaceEnd(face)); }
    /// Where the face's loops begin, and behind them its end.
    void GetLoops(size_t face, std::vector<uint32_t>& limits) const;
    int GetPoint(size_t corner) const {
        const int edge = cornerEdges[corner];
        return edge < 0 ? edges[size_t(~edge)].to : edges[size_t(edge)].from;
    }
    const MayaFloat3& GetPlace(size_t corner) const { return points[size_t(GetPoint(corner))]; }
    /// The edge that begins at the corner, in either direction.
    int GetEdge(size_t corner) const { return std::max(cornerEdges[corner], ~cornerEdges[corner]); }
    /// What a copy costs, see `CMayaBudget`.
    uint64_t GetWeight() const;

    /// Gives the sets an id for each corner, and takes ids without a value away. False when a face names an edge or an
    /// edge a point that is missing. Meshes from files are used only after this.
    bool Complete(CMayaBudget& budget);

    /// The stored normals, and for the other corners those that they share across smooth edges.
    CMayaNormals GetNormals() const;
    CMayaOutlines GetOutlines(CMayaBudget& budget) const;
    void Transform(const CMayaMatrix& matrix);
    /// For changes to the faces: afterwards there are no normals, or one for each corner.
    void SpreadNormals();
    /// Of one loop, twice, along its normal.
    MayaVector GetArea(uint32_t firstCorner, uint32_t endCorner) const;

    std::vector<MayaFloat3> points;
    std::vector<Edge> edges;
    std::vector<int> cornerEdges;     ///< -e - 1 for the edge e run backwards
    std::vector<uint32_t> faceStarts; ///< the first corner of each face
    std::vector<uint32_t> holeStarts; ///< of each loop but a face's first, ascending
    /// None, or one for each corner, or one for each fan of corners that smooth edges join.
    std::vector<MayaFloat3> normals;
    std::map<int, CMayaUVSet> uvSets; ///< by their index in the file; textures use the first unless linked to another
    std::map<int, CMayaColorSet> colorSets;
    std::map<unsigned, std::vector<int>> objectGroups; ///< faces by group id, of mesh data that is no node of the DAG
};
