/*
 * Builds one mesh out of faces of a SketchUp model. `ConvertFaces` hands them one by one to a
 * `CMeshBuilder`, which gathers merged points, texture coordinates by side, materials and edges.
 * `Finish` comes after the last face, since the treatment of a smooth edge depends on how many
 * faces turn out to share it. The lists by face grow together, so that one number means the same
 * face in the shape, on both texture sides and among the materials.
 */
#include "formats/sketchport/SkpFaces.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/collections/ElementKinds.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/EdgeGraph.h"
#include "3dzor/mesh/math/PolygonHoles.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/SharpEdges.h"
#include "formats/common/TripleIndex.h"
#include "formats/sketchport/SkpInheritanceManager.h"
#include "formats/sketchport/SkpMaterials.h"
#include "formats/sketchport/Texts.h"
#include "platform/core/JoinedSets.h"
#include "platform/skp/TextureMapping.h"

#include <numeric>
#include <unordered_map>

namespace {

/// Points or texture coordinates, each once, and the faces that use them.
template <class Point> class CIndexedFaces {
public:
    // A known triple gets its old number and a new one the next, which then equals the number of
    // points so far. (0,0,0), (1,0,0), (0,0,0) give 0, 1, 0 and two points. Nothing else may add
    // to `m_points`, or the two lists would no longer fit.
    int GetIndex(float a, float b, float c) {
        const int index = m_index.Add({a, b, c});
        if (size_t(index) == m_points.size()) m_points.emplace_back(a, b, c);
        return index;
    }
    std::span<const Point> GetPoints() const { return m_points; }

    /// Of the picked ones among the indices; a face without values when there are no indices.
    void AddFace(std::span<const int> indices, std::span<const int> picked) {
        // A face without values is still counted, with size 0, so that the faces after it keep the
        // numbers they have in the shape.
        m_sizes.push_back(indices.empty() ? 0 : uint32_t(picked.size()));
        if (indices.empty()) return;
        for (const int i : picked) m_corners.push_back(indices[i]);
    }
    void Fill(auto& points, CFaceList& faces) const {
        SetValues(points, m_points);
        SetFaces(faces, m_sizes, m_corners, FACE_SKIPPED);
    }

private:
    CTripleIndex m_index;
    std::vector<Point> m_points;
    std::vector<uint32_t> m_sizes;
    std::vector<int> m_corners;
};

// Takes a copy because sorting is what brings equal indices together: 4, 7, 9, 7 becomes 4, 7, 7,
// 9, with a pair of neighbours.
bool HasRepeats(std::vector<int> indices) {
    std::ranges::sort(indices);
    return std::ranges::adjacent_find(indices) != indices.end();
}

/// The faces that show another side than the first one of their surface, which ends at sharp edges.
std::vector<int> FindTurnedFaces(const C3DFaceList& faces, std::span<const C3DEdge> sharpEdges) {
    const int count = faces.GetSize();
    CJoinedSets sides(2 * size_t(count)); // the back of a face stands `count` behind its front
    CEdgeGraph graph;
    graph.Build(faces);
    for (const auto& [edge, around] : graph) {
        // The search needs `sharpEdges` sorted, with the ends of each in the order the graph uses.
        // Where one face or more than two meet, no neighbour can tell which side goes on.
        if (around.size() != 2 || std::ranges::binary_search(sharpEdges, edge)) continue;
        const auto runsAlong = [&](int face) {
            const std::span<const int> corners = faces.GetCorners(size_t(face));
            // The remainder closes the ring: in the corners 9, 2, 5 the edge from 5 to 9 starts at
            // place 2, and the corner after it is at place 0.
            const size_t start = size_t(std::ranges::find(corners, edge.first) - corners.begin());
            return corners[(start + 1) % corners.size()] == edge.second;
        };
        // Neighbours that show the same side pass their edge in opposite directions. If both pass
        // it the same way, the front of one continues in the back of the other: with 10 faces, 3
        // and 7 then join as 3 with 17 and 13 with 7.
        const int other = runsAlong(around[0]) == runsAlong(around[1]) ? count : 0;
        sides.Join(around[0], around[1] + other);
        sides.Join(around[0] + count, around[1] + count - other);
    }
    std::vector<int> turned;
    // A face that was joined with none stays as it is. So do those of a surface that returns to
    // itself with its sides swapped, as a Möbius strip does: front and back are then in one set,
    // and neither number is greater.
    for (int face = 0; face < count; face++)
        if (sides.Find(face) > sides.Find(face + count)) turned.push_back(face);
    return turned;
}

/// The same as `ApplySharpEdges`, for a surface of which some faces show the other side.
void ApplySharpEdgesToSides(C3DGeomObject& object, std::vector<C3DEdge> sharpEdges) {
    // Brings the edges into the form that the binary search in `FindTurnedFaces` relies on.
    for (C3DEdge& edge : sharpEdges) edge = C3DEdge::Ordered(edge.first, edge.second);
    std::ranges::sort(sharpEdges);
    C3DFaceList& faces = *object.GetFaceList();
    const std::vector<int> turned = FindTurnedFaces(faces, sharpEdges);
    // While `ApplySharpEdges` runs, neighbours across smooth edges have to agree on a side, or
    // their normals would point against each other. The same faces are turned back right after it.
    for (const int face : turned) std::ranges::reverse(faces.GetCorners(size_t(face)));
    ApplySharpEdges(object, sharpEdges);
    for (const int face : turned) std::ranges::reverse(faces.GetCorners(size_t(face)));

    CSpecNormalChannel* const channel = object.GetChannels()->GetSpecNormalChannel();
    if (!channel) return;
    const std::span<const C3DTVector<float>> known = channel->GetNormalVectorList()->GetPoints();
    // Works on a copy that can grow. The old normals stay in place, because faces that were not
    // turned may share them.
    std::vector<C3DTVector<float>> normals(known.begin(), known.end());
    std::unordered_map<int, int> opposites;
    for (const int face : turned) {
        const std::span<int> corners = channel->GetFaceList()->GetCorners(size_t(face));
        // The corners of the face itself were turned back, so those of its normals must follow to
        // stay in step.
        std::ranges::reverse(corners);
        for (int& corner : corners) {
            // Each normal is negated once and then found again. With 6 normals, the first turned
            // corner that uses number 2 appends its opposite as number 6, and later ones that use
            // 2 get 6 as well.
            const auto [opposite, isNew] = opposites.try_emplace(corner, int(normals.size()));
            if (isNew) normals.push_back(normals[size_t(corner)] * -1);
            corner = opposite->second;
        }
    }
    SetValues(*channel->GetNormalVectorList(), normals);
}

/// Marks the ends of hidden edges with bits that the ends of no drawn edge have in common.
void MarkHiddenEdges(C3DPointList& points, std::span<const C3DEdge> hiddenEdges, std::vector<C3DEdge> drawnEdges) {
    points.AddDataChunk(kHiddenEdges, new CMaxFaceMethods);
    const std::span<uint32_t> marks = points.GetDataChunks().GetDataChunk(kHiddenEdges)->Elements<uint32_t>();
    std::vector<uint32_t> taken(marks.size()); // by the other ends of drawn edges
    // Adds every edge the other way round too, so that a search by `first` finds it from both
    // ends. Counting down from the old size keeps the loop off what it appends.
    for (size_t i = drawnEdges.size(); i-- > 0;) drawnEdges.emplace_back(drawnEdges[i].second, drawnEdges[i].first);
    std::ranges::sort(drawnEdges);
    const auto mark = [&](int point, uint32_t bit) {
        // A bit that a drawn edge has brought from its other end is refused; otherwise that edge
        // would look hidden. If an edge is listed as both hidden and drawn, marking its first end
        // therefore blocks the second, and it stays drawn.
        if ((marks[point] | taken[point]) & bit) return;
        marks[point] |= bit;
        for (const C3DEdge& edge : std::ranges::equal_range(drawnEdges, point, {}, &C3DEdge::first))
            taken[edge.second] |= bit;
    };
    for (const auto& [first, second] : hiddenEdges) {
        // A bit that one end already has is preferred, which spares the 32 there are. Say the
        // hidden edge 4-5 gets bit 1 at both ends. If a drawn edge joins 5 and 6, bit 1 is taken
        // at 6, and a hidden edge 6-7 gets bit 2, so 5 and 6 have nothing in common.
        const uint32_t free = ~(taken[first] | taken[second]), known = free & (marks[first] | marks[second]);
        const uint32_t bits = known ? known : free;
        // Picks the lowest bit, 2 out of 6 for example. When none is free this is 0 and changes no
        // mark.
        mark(first, bits & -bits);
        mark(second, bits & -bits);
    }
}

class CMeshBuilder {
public:
    CMeshBuilder(const skp::Model& model, const CSkpInheritanceManager& inheritance, CSkpMaterials& materials,
                 CWarnings& warnings, size_t& stepsLeft)
        : m_model(model), m_inheritance(inheritance), m_materials(materials), m_warnings(warnings),
          m_stepsLeft(stepsLeft) {}

    void AddFace(const skp::Face& face);
    // To be called once, after the last face: it adds to the lists of edges and may move one of
    // them away.
    C3DObject* Finish();

private:
    struct Look {
        unsigned material, backMaterial;
    };
    int GetPoint(skp::Index vertex) {
        // Coordinates are rounded to single precision before they are compared, so different
        // vertices can become one point, and a face can meet the same point twice.
        const auto& [x, y, z] = m_model.vertices[vertex];
        return m_shape.GetIndex(float(x), float(y), float(z));
    }
    std::vector<int> AddUVs(const skp::Face& face, skp::Side sideInFile, skp::Side side);

    const skp::Model& m_model;
    const CSkpInheritanceManager& m_inheritance;
    CSkpMaterials& m_materials;
    CWarnings& m_warnings;
    // Belongs to the caller, so several meshes can draw on one supply.
    size_t& m_stepsLeft;
    CIndexedFaces<C3DTPoint<float>> m_shape;
    std::array<CIndexedFaces<CUVWPoint>, 2> m_uvs; // by side
    std::vector<Look> m_looks;                     // by face
    std::vector<C3DEdge> m_sharpEdges;             // by point
    struct CSmoothEdge {
        bool reversed; // in the first face
        int faces = 0;
    };
    // Counts how often faces use each smooth edge, which `AddFace` and `Finish` both decide by.
    std::unordered_map<skp::Index, CSmoothEdge> m_smoothEdges;
    bool m_hasOppositeSides = false; // along one of them
    std::vector<skp::Index> m_hiddenEdges, m_drawnEdges;
};

/// One index for each corner; none for a side without texture.
std::vector<int> CMeshBuilder::AddUVs(const skp::Face& face, skp::Side sideInFile, skp::Side side) {
    // Material and mapping come from `sideInFile`, while the coordinates are stored under `side`.
    // The two differ when the face is turned round.
    const skp::Index material = m_inheritance.GetMaterial(face, sideInFile);
    if (material == skp::kNone || !m_model.materials[material].texture) return {};
    const skp::CUVHelper helper(m_model, face, sideInFile, *m_model.materials[material].texture);
    std::vector<skp::UV> uvs;
    for (const skp::EdgeUse& corner : face.corners) {
        const std::optional<skp::UV> uv = helper.GetUV(m_model.vertices[m_model.GetStart(corner)]);
        // One corner without coordinates costs the whole side its texture. Nothing has entered
        // `m_uvs` by then, so no stray values remain.
        if (!uv) return m_warnings.Count(TEXT_BROKEN_MAPPINGS), std::vector<int>();
        uvs.push_back(*uv);
    }
    std::vector<int> indices;
    // The scene counts v from the other end: 0.25 in the file becomes 0.75.
    for (const auto& [u, v] : uvs) indices.push_back(m_uvs[side].GetIndex(float(u), float(1 - v), 0));
    return indices;
}

void CMeshBuilder::AddFace(const skp::Face& face) {
    // 3 holes and 40 corners make 120 steps. A face without holes costs 0 and passes even when
    // nothing is left. One that is refused leaves before any list has grown.
    const size_t steps = face.holeStarts.size() * face.corners.size();
    if (steps > m_stepsLeft) return m_warnings.Count(TEXT_TOO_MANY_HOLES);
    m_stepsLeft -= steps;

    // The front may inherit its material from a group around it, and then the face is not turned;
    // the back counts only with a material of its own.
    const bool isTurned = m_inheritance.GetMaterial(face, skp::FRONT) == skp::kNone && face.backMaterial != skp::kNone;
    std::vector<int> points;
    points.reserve(face.corners.size());
    for (const skp::EdgeUse& corner : face.corners) {
        points.push_back(GetPoint(m_model.GetStart(corner)));
        const skp::Edge& edge = m_model.edges[corner.edge];
        if (edge.smooth) {
            // The direction as it will be once the face is turned, for `points` itself stays in
            // the order of the file.
            const bool isReversed = corner.reversed != isTurned;
            const auto [entry, isFirst] = m_smoothEdges.try_emplace(corner.edge, CSmoothEdge{isReversed});
            // Two uses in the same direction mean that the faces show opposite sides, for which
            // `Finish` has to take the longer way.
            m_hasOppositeSides |= !isFirst && entry->second.reversed == isReversed;
            if (++entry->second.faces <= 2) continue; // where a third one begins, the shading would run round a corner
        } else {
            (m_inheritance.IsHidden(edge) ? m_hiddenEdges : m_drawnEdges).push_back(corner.edge);
        }
        // Reached by edges that are not smooth and by the third and later uses of a smooth one. An
        // edge may thus be listed more than once.
        m_sharpEdges.emplace_back(points.back(), GetPoint(m_model.GetEnd(corner)));
    }
    const skp::Side frontInFile = isTurned ? skp::BACK : skp::FRONT, backInFile = isTurned ? skp::FRONT : skp::BACK;
    const std::vector<int> frontUVs = AddUVs(face, frontInFile, skp::FRONT);
    const std::vector<int> backUVs = AddUVs(face, backInFile, skp::BACK);

    const skp::Index front = m_inheritance.GetMaterial(face, frontInFile);
    const skp::Index back = m_inheritance.GetMaterial(face, backInFile);
    // Without a material the front gets ID 0, while the back is marked as having none, so that
    // `Finish` sets nothing for it.
    const Look look{m_materials.GetMaterialID(front, skp::FRONT),
                    back == skp::kNone ? C3DFaceList::kNoMaterial : m_materials.GetMaterialID(back, skp::BACK)};

    // `picked` holds places among the corners, not points. Reversing it therefore turns the shape
    // and the texture coordinates of both sides in one go.
    const auto add = [&](std::span<int> picked) {
        if (isTurned) std::ranges::reverse(picked);
        m_shape.AddFace(points, picked);
        m_uvs[skp::FRONT].AddFace(frontUVs, picked);
        m_uvs[skp::BACK].AddFace(backUVs, picked);
        m_looks.push_back(look);
    };
    // Merged points can make a ring touch itself, which a plain polygon can't express. A triangle
    // is left alone, as there is nothing to divide.
    if (!face.holeStarts.empty() || (points.size() > 3 && HasRepeats(points))) {
        for (auto& triangle : TriangulateWithHoles(points, face.holeStarts, m_shape.GetPoints())) add(triangle);
    } else {
        std::vector<int> all(points.size());
        std::iota(all.begin(), all.end(), 0);
        add(all);
    }
}

C3DObject* CMeshBuilder::Finish() {
    auto* points = new C3DPointList;
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    object->SetFaceMode(FACE_MODE_TWO_SIDED);
    m_shape.Fill(*points, *faces);
    for (const auto& [edge, use] : m_smoothEdges)
        if (use.faces != 2) m_hiddenEdges.push_back(edge); // it shows no line, which normals can't tell
    // The map yields its edges in no fixed order, and the choice of bits depends on the order;
    // sorting settles it.
    std::ranges::sort(m_hiddenEdges);
    if (!m_hiddenEdges.empty()) {
        const auto getEnds = [&](std::span<const skp::Index> edges) {
            std::vector<C3DEdge> ends;
            for (const skp::Index edge : edges)
                ends.emplace_back(GetPoint(m_model.edges[edge].start), GetPoint(m_model.edges[edge].end));
            return ends;
        };
        // Marks belong to points, so the edges of the model are translated to the points of their
        // ends. This comes after `Fill`, which puts the points into the list.
        MarkHiddenEdges(*points, getEnds(m_hiddenEdges), getEnds(m_drawnEdges));
    }
    for (unsigned face = 0; face < m_looks.size(); face++) {
        const Look& look = m_looks[face];
        faces->GetMaterials()[face] = look.material;
        if (look.backMaterial != C3DFaceList::kNoMaterial) faces->SetBackFaceMaterial(face, look.backMaterial);
    }
    for (const skp::Side side : {skp::FRONT, skp::BACK}) {
        // A side on which no face has texture gets no channel. If just some have it, the others
        // stand in the channel as faces of size 0.
        if (m_uvs[side].GetPoints().empty()) continue;
        auto* channel = new CUVWChannel(GetUVChannelID(side));
        m_uvs[side].Fill(*channel->GetUVWPointList(), *channel->GetUVWFaceList());
        object->AddChannel(channel);
    }
    // Where smooth neighbours agree on their sides, as they nearly always do in a closed body, no
    // face needs turning and the plain way will do.
    m_hasOppositeSides ? ApplySharpEdgesToSides(*object, std::move(m_sharpEdges))
                       : ApplySharpEdges(*object, m_sharpEdges);
    return object;
}

}

C3DObject* ConvertFaces(const skp::Model& model, std::span<const skp::Index> faces,
                        const CSkpInheritanceManager& inheritance, CSkpMaterials& materials, CWarnings& warnings,
                        size_t& stepsLeft) {
    CMeshBuilder builder(model, inheritance, materials, warnings, stepsLeft);
    for (const skp::Index face : faces) builder.AddFace(model.faces[face]);
    return builder.Finish();
}
