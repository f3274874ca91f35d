/*
 * Checks the lookups from points and edges to the faces around them, and the grouping of connected
 * faces that CFaceTagger allows. The fixture builds both graphs over two triangles before each of
 * its tests; the queries then answer from these graphs, some of them through a CFaceGraphHelper.
 * Contracting an edge or removing a face updates the point graph in place, while other changes
 * need the graph to be built again. Larger grids and a fan check that the answers hold for big
 * meshes and for points with very many faces.
 */
#include "3dzor/mesh/faces/FaceTagger.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Two triangles on the edge 1, 2, with both graphs built.
class FaceGraph : public testing::Test {
protected:
    FaceGraph() {
        m_faces->InitPointToFaceGraph(&m_info);
        m_faces->InitEdgeToFaceGraph(&m_info);
    }

    /// The result of a helper query.
    template <class Query> std::vector<int> Ask(Query query) {
        // A query returns a pointer and sets a count, and the pointer has to be null exactly when
        // the count is 0. Starting at -1 exposes a query that never sets the count. The values are
        // copied, so an answer does not depend on what later queries do with the helper.
        int count = -1;
        const int* result = query(count);
        EXPECT_EQ(result == nullptr, count == 0);
        return {result, result + count};
    }

    CRef<CFaceList> m_faces = MakeFaces({{0, 1, 2}, {2, 1, 3}});
    CRef<C3DPointList> m_points = MakePoints(4);
    // Members are initialized in the order of their declaration, so this has to stand below the
    // two lists whose pointers it takes.
    CGeomInfo m_info{m_faces.Get(), m_points.Get()};
    CFaceGraphHelper m_helper;
};

}

TEST_F(FaceGraph, FacesAroundPoints) {
    EXPECT_THAT(m_faces->GetFacesConnectedToPoint(1), ElementsAre(0, 1));
    // Point 4 does not exist; asking for it yields an empty answer.
    EXPECT_THAT(m_faces->GetFacesConnectedToPoint(4), IsEmpty());
    // Point 0 is only in face 0 and point 3 only in face 1, while 1 and 2 are in both. For 1 and 0
    // the first point has faces 0 and 1, the second has face 0, so FIRST_ONLY leaves face 1 and
    // SECOND_ONLY nothing.
    const struct {
        int a, b;
        _ConnectionInfoType type;
        std::vector<int> faces;
    } cases[] = {{1, 2, CONNECTION_BOTH, {0, 1}},    {0, 3, CONNECTION_ONE_ONLY, {0, 1}},
                 {0, 3, CONNECTION_BOTH, {}},        {0, 3, CONNECTION_EITHER, {0, 1}},
                 {1, 0, CONNECTION_FIRST_ONLY, {1}}, {1, 0, CONNECTION_SECOND_ONLY, {}}};
    for (const auto& c : cases)
        EXPECT_EQ(Ask([&](int& n) { return m_faces->GetFacesConnectedToPoints(m_helper, c.a, c.b, c.type, n); }),
                  c.faces)
            << c.a << c.b << c.type;
}

TEST_F(FaceGraph, Neighbours) {
    const auto neighbours = [&](int point, _ConnectionInfoType type) {
        return Ask([&](int& n) { return m_faces->GetPointsNeighbourg(m_helper, point, n, type); });
    };
    EXPECT_THAT(neighbours(1, NEIGHBOURS_BY_EDGE), ElementsAre(0, 2, 3));
    EXPECT_THAT(neighbours(1, NEIGHBOURS_BY_FACE), ElementsAre(0, 2, 3));
    // In a triangle all corners are joined by edges, so no point lies across.
    EXPECT_THAT(neighbours(1, NEIGHBOURS_ACROSS_FACE), IsEmpty());
    const auto between = [&](int a, int b, bool excludeEnds) {
        return Ask([&](int& n) { return m_faces->GetPointsConnectedToEdge(m_helper, a, b, n, excludeEnds); });
    };
    // These are the other corners of the faces on the edge. Points 0 and 3 have no edge between
    // them, so the last of the three queries finds nothing.
    EXPECT_THAT(between(1, 2, true), ElementsAre(0, 3));
    EXPECT_THAT(between(1, 2, false), ElementsAre(0, 1, 2, 3));
    EXPECT_THAT(between(0, 3, false), IsEmpty());
    EXPECT_THAT(Ask([&](int& n) { return m_faces->GetPointsConnectedToPoints(m_helper, 0, 3, CONNECTION_BOTH, n); }),
                ElementsAre(1, 2));
    // The face asked about is part of its own answer.
    EXPECT_THAT(Ask([&](int& n) { return m_faces->GetFacesNeighbourg(m_helper, 0, CONNECTION_BOTH, n); }),
                ElementsAre(0, 1));
    EXPECT_TRUE(m_faces->IsPointNeighbourg(3, 1));
    EXPECT_FALSE(m_faces->IsPointNeighbourg(3, 0));
    // The second argument is a face: the edge 1, 3 belongs to face 1 but not to face 0.
    EXPECT_TRUE(m_faces->DoesEdgeExists({1, 3}, 1));
    EXPECT_FALSE(m_faces->DoesEdgeExists({1, 3}, 0));
}

TEST_F(FaceGraph, AcrossAQuad) {
    CRef<CFaceList> faces;
    CRef<C3DPointList> points;
    MakeGrid(2, faces, points);
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitPointToFaceGraph(&info);
    int count;
    const int* across = faces->GetPointsNeighbourg(m_helper, 4, count, NEIGHBOURS_ACROSS_FACE);
    // Point 4 is the middle of 3 x 3 points, and each of its four quads has one corner diagonally
    // across from it.
    EXPECT_THAT(std::vector(across, across + count), ElementsAre(0, 2, 6, 8));
    EXPECT_FALSE(faces->IsIsolatedFace(0));
    faces->DeletePointToFaceGraph();
    // Without the graph the queries come back empty instead of failing.
    EXPECT_EQ(faces->GetPointsNeighbourg(m_helper, 4, count, NEIGHBOURS_BY_EDGE), nullptr);
    EXPECT_THAT(faces->GetFacesConnectedToPoint(4), IsEmpty());
}

TEST_F(FaceGraph, Edges) {
    std::vector<C3DEdge> edges;
    for (const auto& [edge, faces] : m_faces->GetEdgeGraph()) {
        EXPECT_EQ(faces.size(), edge == C3DEdge(1, 2) ? 2u : 1u);
        edges.push_back(edge);
    }
    // The graph goes through its edges in ascending order, and access by index follows the same
    // order.
    EXPECT_THAT(edges, ElementsAre(C3DEdge(0, 1), C3DEdge(0, 2), C3DEdge(1, 2), C3DEdge(1, 3), C3DEdge(2, 3)));
    for (uint32_t i = 0; i < edges.size(); i++) EXPECT_EQ(m_faces->GetEdgeGraph()[i].edge, edges[i]);
    EXPECT_THAT(m_faces->GetEdgeGraph().GetFaces({1, 2}), ElementsAre(0, 1));
    EXPECT_THAT(m_faces->GetEdgeGraph().GetFaces({0, 3}), IsEmpty());
    EXPECT_THAT(m_faces->GetEdgeGraph().GetFaces({7, 9}), IsEmpty());

    CAssociationMap<C3DEdge, int> border;
    const int both[] = {0, 1}, first[] = {0};
    // An edge is on the border if only one of the given faces has it. Both triangles leave 4 of
    // the 5 edges; face 0 alone has all its 3, the shared one included. The map is emptied first,
    // or the second count would not drop to 3.
    m_faces->GetEdgesOnBorder(border, both);
    EXPECT_EQ(border.GetCount(), 4u);
    EXPECT_FALSE(border.IsFound({1, 2}));
    EXPECT_THAT(border.GetValues({1, 3}), ElementsAre(1));
    m_faces->GetEdgesOnBorder(border, first);
    EXPECT_EQ(border.GetCount(), 3u);

    m_faces->SetFaceFlag(0, FACE_INVALID, true);
    // Marks the list as changed before the graph is built again. Without face 0 only the three
    // edges of face 1 remain, and as each has a single face, face 1 is on the border.
    m_faces->SetFlag(FACELIST_CHANGED, true);
    m_faces->InitEdgeToFaceGraph(&m_info);
    EXPECT_EQ(m_faces->GetEdgeGraph().GetCount(), 3u);
    m_faces->SetBorderFacesStatus();
    EXPECT_THAT(m_faces->GetFlags(), ElementsAre(FACE_INVALID, FACE_BORDER));
}

TEST_F(FaceGraph, FacesBehindAContractedEdge) {
    // A strip of triangles; the edge 1, 2 lies between faces 1 and 2.
    const auto faces = MakeFaces({{0, 1, 4}, {1, 2, 4}, {2, 1, 5}, {2, 6, 4}, {1, 7, 5}});
    const auto points = MakePoints(8);
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitPointToFaceGraph(&info);
    CAssociationMap<C3DEdge, int> out;
    // Faces 1 and 2 hold both ends of the edge. For each, the query takes its other edge at the
    // chosen end, here 1, 4 and 1, 5, and lists the faces there. OPPOSITE_OTHERS_ONLY leaves out
    // faces 1 and 2 themselves; without it, face 1 appears below next to face 3.
    EXPECT_EQ(faces->GetFacesByOppositeEdges(m_helper, 1, 2,
                                             CFaceList::OPPOSITE_AT_FIRST | CFaceList::OPPOSITE_OTHERS_ONLY, out),
              2);
    EXPECT_THAT(out.GetValues({1, 4}), ElementsAre(0));
    EXPECT_THAT(out.GetValues({1, 5}), ElementsAre(4));
    EXPECT_EQ(faces->GetFacesByOppositeEdges(m_helper, 1, 2, CFaceList::OPPOSITE_AT_SECOND, out), 2);
    EXPECT_THAT(out.GetValues({2, 4}), ElementsAre(1, 3));
}

TEST_F(FaceGraph, FollowsContractions) {
    // Point 0 hands its faces over to point 3, which then has 2, the number returned.
    EXPECT_EQ(m_faces->GraphMergePointConnectivity(0, 3), 2);
    EXPECT_THAT(m_faces->GetFacesConnectedToPoint(0), IsEmpty());
    EXPECT_THAT(m_faces->GetFacesConnectedToPoint(3), ElementsAre(0, 1));
}

TEST_F(FaceGraph, ForgetsRemovedFaces) {
    // Point 0 was used by face 0 alone, so it is marked as removed; points 1 and 2 live on in face
    // 1.
    EXPECT_EQ(m_faces->GraphRemoveFaceReference(&m_info, 0, true), 1);
    EXPECT_TRUE(m_points->ElementAt(0)->IsFlagSet(POINT_REMOVED));
    EXPECT_THAT(m_faces->GetFacesConnectedToPoint(1), ElementsAre(1));
    EXPECT_TRUE(m_faces->IsIsolatedFace(1));
}

TEST(FaceGraphs, AreTheSameForAnyNumberOfThreads) {
    CRef<CFaceList> faces;
    CRef<C3DPointList> points;
    MakeGrid(400, faces, points); // big enough for several threads
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitPointToFaceGraph(&info);
    faces->InitEdgeToFaceGraph(&info);
    // Each direction has 401 lines of 400 edges. Of these, 399 lie inside and have two faces per
    // edge.
    EXPECT_EQ(faces->GetEdgeGraph().GetCount(), 2u * 400 * 401);
    uint32_t inner = 0;
    for (const auto& [edge, around] : faces->GetEdgeGraph()) {
        inner += around.size() == 2;
        // Sorted faces make the result independent of which thread found them first.
        EXPECT_TRUE(std::is_sorted(around.begin(), around.end()));
    }
    EXPECT_EQ(inner, 2u * 400 * 399);
    EXPECT_THAT(faces->GetFacesConnectedToPoint(401 + 1), ElementsAre(0, 1, 400, 401));
}

TEST(FaceGraphs, HoldHubsOfAnyDegree) {
    constexpr int kFaces = 100000;
    CRef<CFaceList> faces(new CFaceList);
    const auto points = MakePoints(kFaces + 2);
    const std::span<int> corners = faces->SetTriangles(kFaces);
    // Writes only the second and third corners. The first has to be 0 from SetTriangles for all
    // triangles to meet at point 0. The highest corner is kFaces + 1, hence kFaces + 2 points.
    for (int i = 0; i < kFaces; i++) corners[size_t(3 * i) + 1] = i + 1, corners[size_t(3 * i) + 2] = i + 2;
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitPointToFaceGraph(&info);
    EXPECT_EQ(faces->GetFacesConnectedToPoint(0).size(), size_t(kFaces));
}

namespace {

// Keeps a copy of each group, as the span is only lent for the call. With accept off no face joins
// another, so each valid face forms its own group.
class CGroupRecorder : public CFaceTagger {
public:
    std::vector<std::vector<unsigned>> groups;
    bool accept = true;

    bool BelongToGroup(unsigned, unsigned, std::span<int>) override { return accept; }
    void ProcessGroup(std::span<const unsigned> faces) override { groups.emplace_back(faces.begin(), faces.end()); }
};

}

TEST(FaceTagger, VisitsConnectedGroups) {
    // Two triangles that share a point, an invalid one between, a third apart and one on its edge.
    const auto faces = MakeFaces({{0, 1, 2}, {2, 3, 4}, {4, 5, 6}, {6, 7, 8}, {8, 7, 9}});
    faces->SetFaceFlag(2, FACE_INVALID, true);
    const auto points = MakePoints(10);
    CGeomInfo info(faces.Get(), points.Get());
    CGroupRecorder byPoints, byEdges, none;
    EXPECT_EQ(faces->TagFaces(&info, byPoints, false), 2u);
    EXPECT_THAT(byPoints.groups, ElementsAre(ElementsAre(0, 1), ElementsAre(3, 4)));
    // Faces 0 and 1 share only point 2, which is not enough when edges are required. The invalid
    // face 2 is in no group and does not link its neighbours either.
    EXPECT_EQ(faces->TagFaces(&info, byEdges, true), 3u);
    EXPECT_THAT(byEdges.groups, ElementsAre(ElementsAre(0), ElementsAre(1), ElementsAre(3, 4)));
    none.accept = false;
    EXPECT_EQ(faces->TagFaces(&info, none, false), 4u);

    // No faces or a single valid one count as connected. One invalid face among them is enough for
    // a no.
    const int pair[] = {0, 1}, apart[] = {1, 3}, one[] = {3}, invalid[] = {2}, withInvalid[] = {1, 2, 3};
    EXPECT_TRUE(faces->AreFacesConnected(&info, pair));
    EXPECT_TRUE(faces->AreFacesConnected(&info, one));
    EXPECT_TRUE(faces->AreFacesConnected(&info, {}));
    EXPECT_FALSE(faces->AreFacesConnected(&info, apart));
    EXPECT_FALSE(faces->AreFacesConnected(&info, invalid));
    EXPECT_FALSE(faces->AreFacesConnected(&info, withInvalid));
}
