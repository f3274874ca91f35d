// Connectivity of face lists: the graphs and the questions they answer.

#include "3dzor/mesh/collections/BucketSort.h"
#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/PointSymetryMap.h"

#include <iterator>

namespace {

/// Combines two ascending lists into a third.
void Combine(std::span<const int> a, std::span<const int> b, _ConnectionInfoType type, std::vector<int>& result) {
    const auto out = std::back_inserter(result);
    switch (type) {
    case CONNECTION_EITHER: std::set_union(a.begin(), a.end(), b.begin(), b.end(), out); break;
    case CONNECTION_BOTH: std::set_intersection(a.begin(), a.end(), b.begin(), b.end(), out); break;
    case CONNECTION_FIRST_ONLY: std::set_difference(a.begin(), a.end(), b.begin(), b.end(), out); break;
    case CONNECTION_SECOND_ONLY: std::set_difference(b.begin(), b.end(), a.begin(), a.end(), out); break;
    case CONNECTION_ONE_ONLY: std::set_symmetric_difference(a.begin(), a.end(), b.begin(), b.end(), out); break;
    }
}

}

void CFaceGraphHelper::MakeUnique() {
    std::sort(m_result.begin(), m_result.end());
    m_result.erase(std::unique(m_result.begin(), m_result.end()), m_result.end());
}

// The graphs

void CFaceList::FreeGraphs() {
    m_pointGraph.RemoveAll();
    m_edgeGraph.RemoveAll();
}

void CFaceList::InitPointToFaceGraph(const CGeomInfo* info) {
    UpdateList(info);
    if (m_pointGraphUsers == 0 || m_pointGraph.IsEmpty()) CreatePointToFaceGraph(info);
    m_pointGraphUsers++;
}

void CFaceList::DeletePointToFaceGraph() {
    if (--m_pointGraphUsers == 0) m_pointGraph.RemoveAll();
}

void CFaceList::InitEdgeToFaceGraph(const CGeomInfo* info) {
    UpdateList(info);
    if (m_edgeGraphUsers == 0 || m_edgeGraph.IsEmpty()) m_edgeGraph.Build(*this);
    m_edgeGraphUsers++;
}

void CFaceList::DeleteEdgeToFaceGraph() {
    if (--m_edgeGraphUsers == 0) m_edgeGraph.RemoveAll();
}

void CFaceList::CreatePointToFaceGraph(const CGeomInfo* info) {
    m_pointGraph.RemoveAll();
    const size_t points = size_t(info->GetSrcPointList()->GetSize());
    if (GetSize() == 0 || points == 0) return;
    auto faces = SortIntoBuckets<int>(size_t(GetSize()), points, [&](size_t face, auto put) {
        if (!IsValid(face)) return;
        for (int corner : m_corners[face])
            if (size_t(corner) < points) put(size_t(corner), int(face));
    });
    CLargeArray<CSimpleCollection<int>::CRun> runs(points);
    ParallelForEach(points, kLightGrain, [&](size_t i) {
        const auto first = faces.values.begin() + faces.first[i];
        const auto last = std::unique(first, faces.values.begin() + faces.first[i + 1]); // a face may come back
        runs[i] = {faces.first[i], uint32_t(last - first)};
    });
    m_pointGraph = CSimpleCollection<int>(std::move(faces.values), std::move(runs));
}

int CFaceList::GraphMergePointConnectivity(int a, int b) {
    if (m_pointGraphUsers == 0) return 0;
    m_mergedFaces.clear();
    Combine(GetFacesConnectedToPoint(a), GetFacesConnectedToPoint(b), CONNECTION_EITHER, m_mergedFaces);
    m_pointGraph.SetElementSize(size_t(a), 0);
    const std::span<int> faces = m_pointGraph.SetElementSize(size_t(b), m_mergedFaces.size());
    std::copy(m_mergedFaces.begin(), m_mergedFaces.end(), faces.begin());
    return int(faces.size());
}

int CFaceList::GraphRemoveFaceReference(const CGeomInfo* info, int face, bool flagRemoved) {
    if (m_pointGraphUsers == 0) return 0;
    int lonely = 0;
    for (int point : m_corners[size_t(face)]) {
        const std::span<const int> faces = GetFacesConnectedToPoint(point);
        const auto at = std::lower_bound(faces.begin(), faces.end(), face);
        if (at == faces.end() || *at != face) continue;
        m_pointGraph.RemoveAt(size_t(point), size_t(at - faces.begin()));
        if (faces.size() > 1) continue;
        lonely++;
        if (flagRemoved) info->GetSrcPointList()->ElementAt(point)->SetFlag(POINT_REMOVED, true);
    }
    return lonely;
}

// Questions

const int* CFaceList::GetFacesConnectedToPoint(int point, int& count) const {
    const std::span<const int> faces = GetFacesConnectedToPoint(point);
    count = int(faces.size());
    return count ? faces.data() : nullptr;
}

const int* CFaceList::GetFacesConnectedToEdge(const C3DEdge& edge, int& count) const {
    const std::span<const int> faces = m_edgeGraph.GetFaces(edge);
    count = int(faces.size());
    return count ? faces.data() : nullptr;
}

bool CFaceList::IsIsolatedFace(int face) const {
    if (m_pointGraphUsers == 0) return false;
    if (unsigned(face) >= unsigned(GetSize())) return true;
    const std::span<const int> corners = m_corners[size_t(face)];
    return std::none_of(corners.begin(), corners.end(),
                        [this](int point) { return GetFacesConnectedToPoint(point).size() > 1; });
}

bool CFaceList::DoesEdgeExists(const C3DEdge& edge, int face) const {
    CFace cursor;
    for (int i : GetFacesConnectedToPoint(edge.first)) {
        if (face != -1 && i != face) continue;
        GetFace(unsigned(i), cursor);
        if (cursor.IsFaceEdge(edge.first, edge.second, false) >= 0) return true;
    }
    return false;
}

const int* CFaceList::GetFacesConnectedToPoints(CFaceGraphHelper& helper, int a, int b, _ConnectionInfoType type,
                                                int& count) const {
    helper.m_result.clear();
    Combine(GetFacesConnectedToPoint(a), GetFacesConnectedToPoint(b), type, helper.m_result);
    return helper.GetResult(count);
}

const int* CFaceList::GetFacesNeighbourg(CFaceGraphHelper& helper, int face, _ConnectionInfoType type,
                                         int& count) const {
    helper.m_result.clear();
    CFace cursor;
    if ((type == CONNECTION_BOTH || type == CONNECTION_EITHER) && GetFace(unsigned(face), cursor)) {
        for (int i = 0; i < cursor.GetSize(); i++)
            Combine(GetFacesConnectedToPoint(cursor[i]), GetFacesConnectedToPoint(cursor.GetNextIndex(i)), type,
                    helper.m_result);
        helper.MakeUnique();
    }
    return helper.GetResult(count);
}

const int* CFaceList::GetPointsNeighbourg(CFaceGraphHelper& helper, int point, int& count,
                                          _ConnectionInfoType type) const {
    std::vector<int>& result = helper.m_result;
    result.clear();
    CFace face;
    for (int i : GetFacesConnectedToPoint(point)) {
        GetFace(unsigned(i), face);
        const int corners = face.GetSize();
        if (type == NEIGHBOURS_BY_EDGE) {
            for (int k = 0; k < corners; k++)
                if (face[k] == point) result.insert(result.end(), {face.GetPrevIndex(k), face.GetNextIndex(k)});
        } else if (type == NEIGHBOURS_BY_FACE) {
            const std::span<const int> all = m_corners[size_t(i)];
            std::copy_if(all.begin(), all.end(), std::back_inserter(result), [=](int p) { return p != point; });
        } else {
            const int at = face.IsFacePoint(point);
            for (int k = at + 2; k < at + corners - 1; k++) result.push_back(face[k % corners]);
        }
    }
    helper.MakeUnique();
    return helper.GetResult(count);
}

const int* CFaceList::GetPointsConnectedToPoints(CFaceGraphHelper& helper, int a, int b, _ConnectionInfoType type,
                                                 int& count) const {
    GetPointsNeighbourg(helper, a, count, NEIGHBOURS_BY_EDGE);
    helper.m_first = helper.m_result;
    GetPointsNeighbourg(helper, b, count, NEIGHBOURS_BY_EDGE);
    helper.m_second = helper.m_result;
    helper.m_result.clear();
    Combine(helper.m_first, helper.m_second, type, helper.m_result);
    return helper.GetResult(count);
}

const int* CFaceList::GetPointsConnectedToEdge(CFaceGraphHelper& helper, int a, int b, int& count,
                                               bool excludeEnds) const {
    helper.m_first.clear();
    if (a != b) Combine(GetFacesConnectedToPoint(a), GetFacesConnectedToPoint(b), CONNECTION_BOTH, helper.m_first);
    std::vector<int>& result = helper.m_result;
    result.clear();
    for (int face : helper.m_first)
        for (int point : m_corners[size_t(face)])
            if (point != a && point != b) result.push_back(point);
    if (!excludeEnds && !result.empty()) result.insert(result.end(), {a, b});
    helper.MakeUnique();
    return helper.GetResult(count);
}

int CFaceList::GetFacesByOppositeEdges(CFaceGraphHelper& helper, int a, int b, int sides,
                                       CAssociationMap<C3DEdge, int>& out) const {
    out.RemoveAll();
    std::vector<int>& middle = helper.m_first; // the triangles on the edge itself
    middle.clear();
    Combine(GetFacesConnectedToPoint(a), GetFacesConnectedToPoint(b), CONNECTION_BOTH, middle);
    std::erase_if(middle, [&](int face) { return m_corners[size_t(face)].size() != 3; });
    for (const int end : {a, b}) {
        if (!(sides & (end == a ? OPPOSITE_AT_FIRST : OPPOSITE_AT_SECOND))) continue;
        for (int face : middle) {
            const std::span<const int> corners = m_corners[size_t(face)];
            const int opposite = corners[0] + corners[1] + corners[2] - a - b;
            const C3DEdge edge = C3DEdge::Ordered(end, opposite);
            if (out.IsFound(edge)) continue;
            int count;
            const int* faces = GetFacesConnectedToPoints(helper, end, opposite, CONNECTION_BOTH, count);
            for (int i = 0; i < count; i++)
                if (!(sides & OPPOSITE_OTHERS_ONLY) || !std::binary_search(middle.begin(), middle.end(), faces[i]))
                    out.Add(edge, faces[i]);
        }
    }
    return int(out.GetCount());
}

void CFaceList::GetEdgesOnBorder(CAssociationMap<C3DEdge, int>& out, std::span<const int> faces) const {
    std::vector<std::pair<C3DEdge, int>> edges;
    for (int face : faces) {
        const std::span<const int> corners = m_corners[size_t(face)];
        for (size_t i = 0; i < corners.size(); i++)
            edges.emplace_back(C3DEdge::Ordered(corners[i], corners[i + 1 < corners.size() ? i + 1 : 0]), face);
    }
    std::sort(edges.begin(), edges.end());
    CAssociationCollector<C3DEdge, int> border;
    for (size_t i = 0, next; i < edges.size(); i = next) {
        for (next = i + 1; next < edges.size() && edges[next].first == edges[i].first;) next++;
        if (next == i + 1) border.Add(edges[i].first, edges[i].second);
    }
    out.Build(border);
}

void CFaceList::SetBorderFacesStatus() {
    for (const auto& [edge, faces] : m_edgeGraph)
        if (faces.size() == 1) m_flagsOfFaces[size_t(faces[0])] |= FACE_BORDER;
}

SymetricEdgeInfo C3DPointSymetryMap::GetSymetricEdge(const CFaceList* faces, const C3DEdge& edge, C3DEdge& mirror,
                                                     bool keepOrder) const {
    const int a = GetMirror(edge.first), b = GetMirror(edge.second);
    if (a < 0 || b < 0) return EDGE_WITHOUT_MIRROR;
    mirror = C3DEdge::Ordered(a, b);
    if (!faces->DoesEdgeExists(mirror)) return EDGE_WITHOUT_MIRROR;
    if (mirror == edge) return EDGE_OWN_MIRROR;
    if (keepOrder) mirror = {a, b};
    return EDGE_MIRRORED;
}
