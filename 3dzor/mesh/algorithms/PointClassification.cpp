// What the reduction must know of a vertex: corners, flat neighbourhoods, meeting materials.

#include "3dzor/mesh/faces/EdgeGraph.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "zortools/foundation/threads/Parallel.h"

namespace {

/// The unit normals of all valid faces.
std::vector<C3DTVector<float>> GetFaceNormals(const CFaceList& faces, const C3DPointList& points) {
    // One slot per face, so a face's index is also that of its normal; the slots of invalid faces
    // are not computed. Each step of the loop writes only its own slot.
    std::vector<C3DTVector<float>> normals(size_t(faces.GetSize()));
    ParallelForEach(normals.size(), 1 << 14, [&](size_t i) {
        if (faces.IsValid(i)) normals[i] = GetPolygonNormal(faces.GetCorners(i), points.GetPoints(), true);
    });
    return normals;
}

}

// Calls are counted, and each needs a DeletePointMaterialGraph. The graph is built for the first
// user, and again at any call that finds it empty, as it also is when no point meets two
// materials.
void C3DPointList::InitPointMaterialGraph(const CGeomInfo* info) {
    UpdateList(info);
    if (m_materialUsers == 0 || m_materials.IsEmpty()) CreatePointMaterialGraph(info);
    m_materialUsers++;
}

void C3DPointList::DeletePointMaterialGraph() {
    if (--m_materialUsers == 0) m_materials.RemoveAll();
}

// Holds only points where at least two materials meet. The first pass finds these points, the
// second collects their materials. Without a face list or materials the graph stays empty.
void C3DPointList::CreatePointMaterialGraph(const CGeomInfo* info) {
    m_materials.RemoveAll();
    const CFaceList* faces = info->GetSrcFaceList();
    if (!faces || !faces->HasMaterials()) return;
    const std::span<const uint32_t> materials = faces->GetMaterials();
    const auto forAllCorners = [&](auto body) {
        for (size_t i = 0; i < materials.size(); i++) {
            if (!faces->IsValid(i)) continue;
            for (int point : faces->GetCorners(i)) body(point, materials[i]);
        }
    };

    enum CState : uint8_t { NONE, ONE, SEVERAL };
    std::vector<CState> states(size_t(GetSize()), NONE);
    std::vector<uint32_t> firsts(states.size());
    forAllCorners([&](int point, uint32_t material) {
        CState& state = states[size_t(point)];
        if (state == NONE) {
            state = ONE;
            firsts[size_t(point)] = material;
        } else if (firsts[size_t(point)] != material) {
            // SEVERAL is final: with the materials 5, 7, 5 the third corner equals the first one
            // again but changes nothing.
            state = SEVERAL;
        }
    });
    CAssociationCollector<int, uint32_t> collector;
    forAllCorners([&](int point, uint32_t material) {
        if (states[size_t(point)] == SEVERAL) collector.Add(point, material);
    });
    m_materials.Build(collector);
}

const uint32_t* C3DPointList::GetMaterialsConnectedToPoint(int i, int& count) const {
    return m_materials.GetValues(i, count);
}

int C3DPointList::GetNumberOfMaterialsConnectedToPoint(int i) const {
    // Points with a single material have no entry in the graph, so a missing entry counts as one,
    // even for a point without faces.
    return std::max(1, int(m_materials.GetValues(i).size()));
}

// Reads the material graph, so InitPointMaterialGraph must come first. Returns whether any point
// has several materials.
bool C3DPointList::InitShareSeveralMaterialsFlag() {
    SetPointsFlags(POINT_SHARE_SEVERAL_MATERIALS, false);
    for (const auto& [point, materials] : m_materials) ElementAt(point)->SetFlag(POINT_SHARE_SEVERAL_MATERIALS, true);
    return !m_materials.IsEmpty();
}

void C3DPointList::InitShareCoplanarFacesFlag(const CGeomInfo* info, double angle) {
    CFaceList& faces = *info->GetSrcFaceList();
    faces.InitPointToFaceGraph(info);
    const std::vector<C3DTVector<float>> normals = GetFaceNormals(faces, *this);
    // The distance of unit vectors, since cosines near 1 tell small angles badly; the rest is rounding.
    const double limit = 2 * std::sin((angle == 0 ? 1.7453292519943294e-6 : angle) / 2) + 2e-7;
    const std::span<C3DTPoint<float>> points = GetPoints();
    ParallelForEach(points.size(), 1 << 14, [&](size_t i) {
        const std::span<const int> around = faces.GetFacesConnectedToPoint(int(i));
        // The first face stands for all: each normal is compared with that of around[0], not with
        // every other one. An angle of 0 gives a limit of about 1.75e-6 + 2e-7 = 1.95e-6. A point
        // with one face or none is not flat.
        const bool flat = around.size() > 1 && std::all_of(around.begin(), around.end(), [&](int face) {
                              return Distance(normals[size_t(around[0])], normals[size_t(face)]) <= limit;
                          });
        points[i].SetFlag(POINT_SHARE_COPLANAR_FACES, flat);
    });
}

int C3DPointList::Set2DCornerPointsStatus(const CEdgeGraph& edges, double angle) {
    SetPointsFlags(POINT_2D_CORNER, false);
    const std::span<C3DTPoint<float>> points = GetPoints();
    const double limit = std::cos(angle);
    std::vector<int> neighbours(points.size(), -1); // the other end of the last border edge met at a point
    int corners = 0;
    // The first border edge at a point is only remembered; the next one is compared with it. Both
    // directions lead away from the point, so on a straight border their dot product is near -1,
    // hence the absolute value. With an angle of 0.5 the limit is about 0.878: a right angle gives
    // 0 and makes a corner.
    const auto visit = [&](int from, int to) {
        const int before = std::exchange(neighbours[size_t(from)], to);
        if (before < 0) return;
        C3DTVector<float> a = points[size_t(to)] - points[size_t(from)],
                          b = points[size_t(before)] - points[size_t(from)];
        a.Normalize();
        b.Normalize();
        if (std::abs(Dot(a, b)) > limit) return;
        points[size_t(from)].SetFlag(POINT_2D_CORNER, true);
        corners++;
    };
    for (const auto& [edge, faces] : edges) {
        if (faces.size() != 1) continue;
        visit(edge.first, edge.second);
        visit(edge.second, edge.first);
    }
    return corners;
}

int C3DPointList::Set3DCornerPointsStatus(CFaceList* faces, double angle) {
    // A missing list leaves the flags as they were, an empty one still clears them.
    if (!faces) return 0;
    SetPointsFlags(POINT_3D_CORNER, false);
    if (faces->GetSize() == 0) return 0;
    const CGeomInfo info(faces, this);
    faces->InitPointToFaceGraph(&info);
    const std::vector<C3DTVector<float>> normals = GetFaceNormals(*faces, *this);
    const double limit = std::cos(angle);
    int corners = 0;
    for (int i = 0; i < GetSize(); i++) {
        const std::span<const int> around = faces->GetFacesConnectedToPoint(i);
        // A point without faces never reaches around[0], since any_of does not call its test on an
        // empty range.
        const bool bends = std::any_of(around.begin(), around.end(), [&](int face) {
            return Dot(normals[size_t(around[0])], normals[size_t(face)]) < limit;
        });
        ElementAt(i)->SetFlag(POINT_3D_CORNER, bends);
        corners += bends;
    }
    faces->DeletePointToFaceGraph();
    return corners;
}

void CPointList::SetBorderPointsStatus(const CEdgeGraph& edges, bool nearBorder) {
    SetPointsFlags(POINT_BORDER | POINT_SHARED_EDGE | POINT_NEAR_BORDER, false);
    for (const auto& [edge, faces] : edges) {
        // A point on edges of both kinds gets both flags.
        const _POINT_PROPERTIES status = faces.size() == 1 ? POINT_BORDER : POINT_SHARED_EDGE;
        ElementAt(edge.first)->SetFlag(status, true);
        ElementAt(edge.second)->SetFlag(status, true);
    }
    if (!nearBorder) return;
    // This needs a second pass, since POINT_BORDER must be final at both ends first. An edge with
    // just one end on the border marks its other end.
    for (const auto& [edge, faces] : edges) {
        CPt *a = ElementAt(edge.first), *b = ElementAt(edge.second);
        if (a->IsFlagSet(POINT_BORDER) != b->IsFlagSet(POINT_BORDER))
            (a->IsFlagSet(POINT_BORDER) ? b : a)->SetFlag(POINT_NEAR_BORDER, true);
    }
}
