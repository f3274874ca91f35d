/*
 * Tests lists of 3D points and vectors, and the two lookup maps built from them. The first tests
 * take a list through resizing, removal and reordering, streaming, bounding and transforming, and
 * check that flags, saved indexes and the change stamp follow. The proximity tests compare a map
 * of cells with a plain search over pairs of points, and the symmetry tests pair points, then
 * edges, across a plane. Each test builds its own lists, so the tests can run in any order.
 */
#include "3dzor/mesh/collections/ElementKinds.h"
#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/points/CoordMap.h"
#include "3dzor/mesh/points/PointSymetryMap.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

TEST(PointList, ChangesAdvanceTheStamp) {
    const auto list = MakePoints(3);
    const uint32_t stamp = list->GetChangedStamp();
    // Three is the size the list already has, so this must not count as a change; the step to four
    // below must.
    list->SetSize(3);
    EXPECT_EQ(list->GetChangedStamp(), stamp);
    list->SetSize(4);
    EXPECT_NE(list->GetChangedStamp(), stamp);
    // The first update takes up the change left by SetSize; the second finds nothing pending and
    // says so with false.
    EXPECT_TRUE(list->UpdateList(nullptr));
    EXPECT_FALSE(list->UpdateList(nullptr));
    // Four points have the indexes 0 to 3, so 4 is the first one outside, and it gives null
    // instead of failing.
    EXPECT_EQ(list->ElementAt(4), nullptr);
}

TEST(PointList, DataFollowsThePoints) {
    // Each x equals the point's index, so a saved index can be checked against the point it
    // belongs to after any rearrangement.
    const auto list = MakePoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}});
    // Until SavePointsIndex has run there is no original index, which reads as 0xFFFFFFFF.
    EXPECT_EQ(list->GetOriginalIndex(1), 0xFFFFFFFF);
    list->SavePointsIndex();
    list->ElementAt(1)->SetFlag(POINT_REMOVED, true);
    list->ElementAt(3)->SetFlag(POINT_REMOVED, true);

    CUIntArray map;
    EXPECT_TRUE(list->Clean(nullptr, &map));
    // The map leads from old to new indexes, with 0xFFFFFFFF for a removed point. Points 0, 2 and
    // 4 stay and close up to 0, 1 and 2.
    EXPECT_THAT(map, ElementsAre(0u, 0xFFFFFFFFu, 1u, 0xFFFFFFFFu, 2u));
    // Each entry names the old place of the point that goes to this position, not the new place of
    // an old one. The x values 0, 2, 4 thus become 4, 0, 2.
    const uint32_t order[] = {2, 0, 1};
    ASSERT_TRUE(list->Reorder(order, 3));
    for (int i = 0; i < 3; i++) EXPECT_EQ(list->GetOriginalIndex(uint32_t(i)), uint32_t(list->ElementAt(i)->x));
    EXPECT_EQ(list->ElementAt(0)->x, 4);

    // With nothing flagged for removal, Clean returns false, empties the map it was given and
    // leaves the stamp alone, so an empty map means that the indexes still hold.
    const uint32_t stamp = list->GetChangedStamp();
    EXPECT_FALSE(list->Clean(nullptr, &map));
    EXPECT_TRUE(map.empty());
    EXPECT_EQ(list->GetChangedStamp(), stamp);

    const auto copy = MakePoints(0);
    *copy = *list;
    // The saved indexes go along with an assignment, and the target is marked as changed even
    // though it was only just created.
    EXPECT_EQ(copy->GetOriginalIndex(0), 4u);
    EXPECT_TRUE(copy->IsFlagSet(POINTLIST_CHANGED));
}

TEST(PointList, ComesBackFromAStream) {
    const auto list = MakePoints({{1, 2, 3}, {4, 5, 6}});
    list->ElementAt(1)->SetFlags(POINT_BORDER);
    list->SavePointsIndex();
    const auto bytes = Store(*list);
    // The target starts with seven points, so the size of two below shows that loading replaces
    // what was there and doesn't append to it.
    const auto loaded = MakePoints(7);
    Load(*loaded, bytes);
    ASSERT_EQ(loaded->GetSize(), 2);
    EXPECT_EQ(*loaded->ElementAt(0), C3DTPoint<float>(1, 2, 3));
    EXPECT_EQ(loaded->ElementAt(1)->GetFlags(), unsigned(POINT_BORDER));
    EXPECT_EQ(loaded->GetOriginalIndex(1), 1u);
    // Storing the loaded list again must give the same bytes, which also covers what the checks
    // above don't read.
    EXPECT_EQ(Store(*loaded), bytes);

    LoadDamaged<C3DPointList>(bytes);
    // A list of another point type must refuse these bytes, not read them as its own.
    CRef<C2DPointList> others(new C2DPointList);
    EXPECT_THROW(Load(*others, bytes), CArchiveException);
}

TEST(PointList, BoundingBoxTakesFlaggedPoints) {
    const auto list = MakePoints({{NAN, 0, 0}, {1, 5, -1}, {3, 2, 0}, {-7, 9, 9}, {0, INFINITY, 0}});
    list->ElementAt(3)->SetFlags(POINT_BORDER);
    C3DTPoint<float> min, max;
    // With false the flagged point is left out, with true only flagged ones count. Points with a
    // NaN or infinite coordinate don't count either, so (1, 5, -1) and (3, 2, 0) alone make the
    // box.
    list->GetBoundingBox(min, max, POINT_BORDER, false);
    EXPECT_EQ(min, C3DTPoint<float>(1, 2, -1));
    EXPECT_EQ(max, C3DTPoint<float>(3, 5, 0));
    // No point has this flag. The box of a list that has points, but none that fit, falls back to
    // zero.
    list->GetBoundingBox(min, max, POINT_NEAR_BORDER, true);
    EXPECT_EQ(max, C3DTPoint<float>());
    // An empty list differs from that: it leaves the caller's values as they were.
    MakePoints(0)->GetBoundingBox(min = {1, 1, 1}, max);
    EXPECT_EQ(min, C3DTPoint<float>(1, 1, 1));
    // Without a filter the flagged point counts again: x runs from -7 to 3, y from 2 to 9 and z
    // from -1 to 9, which gives the middle (-2, 5.5, 4).
    EXPECT_EQ(list->GetCenterOfBoudingBox(), C3DTPoint<float>(-2, 5.5, 4));
}

TEST(PointList, VectorsTurnButDoNotMove) {
    CRef<C3DVectorList> list(new C3DVectorList);
    list->Add({1, 0, 0});
    C4x4TMatrix<float> m;
    m.SetTranslation(5, 5, 5);
    m.Scale(3, 3, 3);
    // A shift and an equal scale on all axes leave directions as they are, so the list reports
    // that nothing changed.
    EXPECT_FALSE(list->MatrixTransform(m));
    m = C4x4TMatrix<float>();
    // A quarter turn about z with a scale of 3 in the plane and a shift in x. The vector turns
    // from x to y, keeps its length of 1 and ignores the shift.
    m[0][0] = m[1][1] = 0, m[0][1] = -3, m[1][0] = 3, m[0][3] = 9;
    EXPECT_TRUE(list->MatrixTransform(m));
    EXPECT_EQ(*list->ElementAt(0), C3DTVector<float>(0, 1, 0));

    // On a slope that grows steeper, in the mirror too.
    for (const float side : {1.0f, -1.0f}) {
        *list->ElementAt(0) = C3DTVector<float>(2, 0, 2);
        m = C4x4TMatrix<float>();
        // The vectors behave as surface normals. The direction (1, 0, -1) in the surface becomes
        // (3 * side, 0, -4), and the result must stand upright on it, keep its length of sqrt(8)
        // and stay on its side, also when a negative factor mirrors the surface.
        m.SetScale(3 * side, 1, 4);
        EXPECT_TRUE(list->MatrixTransform(m));
        EXPECT_NEAR(list->ElementAt(0)->Length(), std::sqrt(8), 1e-6);
        EXPECT_NEAR(Dot(*list->ElementAt(0), C3DTVector<float>(3 * side, 0, -4)), 0, 1e-6);
        EXPECT_GT(list->ElementAt(0)->z, 0);
    }

    // On a surface that is pressed flat, one that lay in its plane has no direction left, and is to be computed anew.
    for (const C3DTVector<float>& way : {C3DTVector<float>(1, 0, 0), C3DTVector<float>(1, 0, 1)}) {
        *list->ElementAt(0) = way;
        m = C4x4TMatrix<float>();
        // The zero factor leaves a matrix without an inverse. For (1, 0, 1) there is still an
        // answer, the normal of the plane z = 0; for (1, 0, 0) there is none, and the vector is
        // flagged.
        m.SetScale(2, 1, 0);
        EXPECT_TRUE(list->MatrixTransform(m));
        EXPECT_EQ(list->ElementAt(0)->IsFlagSet(POINT_UNSET), way.z == 0);
    }

    const auto points = MakePoints({{1, 2, 3}});
    EXPECT_FALSE(points->MatrixTransform(C4x4TMatrix<float>()));
    m = C4x4TMatrix<float>();
    // Points, unlike vectors, do follow a shift: 1 + 0.5 gives 1.5.
    m[0][3] = 0.5f;
    EXPECT_TRUE(points->MatrixTransform(m));
    EXPECT_EQ(*points->ElementAt(0), C3DTPoint<float>(1.5, 2, 3));
}

TEST(Proximity, FindsExactlyThePointsWithinTheDistance) {
    // The fixed seed gives the same points in each run, so a failure can be repeated.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> coordinate(-1, 1);
    const auto list = MakePoints(400);
    for (C3DTPoint<float>& p : list->GetPoints()) p = {coordinate(random), coordinate(random), coordinate(random)};
    // Fifty points get an exact twin, so that even the tiny distance below has neighbours to find,
    // at distance zero.
    for (int i = 0; i < 50; i++) *list->ElementAt(i) = *list->ElementAt(i + 50);
    for (const double distance : {0.3, 1e-12}) { // less than the step from one coordinate to the next
        const std::unique_ptr<CIntCoordMap> map(list->InitIntCoordMap(distance, true));
        const auto all = list->Get3DProximityPoints(*map);
        for (int i = 0; i < list->GetSize(); i++) {
            // The expected neighbours come from comparing the point with all others, without any
            // cells. A point isn't its own neighbour, but its twin is.
            std::vector<int> expected;
            for (int j = 0; j < list->GetSize(); j++)
                if (j != i && Distance(*list->ElementAt(i), *list->ElementAt(j)) <= distance) expected.push_back(j);
            EXPECT_THAT(list->Get3DProximityPoints(i, *map), testing::UnorderedElementsAreArray(expected));
            EXPECT_THAT(all[size_t(i)], testing::UnorderedElementsAreArray(expected));
        }
    }
}

TEST(Proximity, AFarPointDoesNotCrowdTheOthers) {
    const auto list = MakePoints(10000);
    for (int i = 0; i < list->GetSize(); i++) *list->ElementAt(i) = {i % 100, i / 100, 0};
    *list->ElementAt(0) = {1e9, 1e9, -1e9};
    // One step of 0.001 over an extent of 1e9 would make 1e12 steps along an axis, more than 32
    // bits can count. The far point must neither overflow the cells nor widen them so that grid
    // points, which lie 1 apart, share one.
    const std::unique_ptr<CIntCoordMap> map(list->InitIntCoordMap(0.001, true));
    for (const C3DTPoint<float>& p : list->GetPoints())
        EXPECT_EQ(map->GetPointsInCell(map->GetCell(C3DTPoint<double>(p))).size(), 1u);
}

TEST(Proximity, RelativeDistanceIgnoresFlatExtents) {
    // The factor applies to the smallest extent that isn't zero: 0.01 * 50 = 0.5. A box without
    // any extent gets 0.001, so the distance doesn't become zero.
    EXPECT_DOUBLE_EQ(CIntCoordMap::GetAbsoluteDistance(0.01, {0, 0, 0}, {100, 50, 0}), 0.5);
    EXPECT_DOUBLE_EQ(CIntCoordMap::GetAbsoluteDistance(0.01, {0, 0, 0}, {0, 50, 100}), 0.5);
    EXPECT_DOUBLE_EQ(CIntCoordMap::GetAbsoluteDistance(0.01, {1, 1, 1}, {1, 1, 1}), 0.001);
    EXPECT_EQ(MakePoints(0)->InitIntCoordMap(1, true), nullptr);
}

TEST(Symmetry, SurvivesTheRoundingOfTextFiles) {
    // The plane lies at x = 10, halfway between 9 and 11. The exact mirror of 9.12345 is 10.87655,
    // which six digits round to 10.8766; this must match even with a distance of 0. The mirror of
    // 9.2 would be 10.8, too far from that point.
    const auto points = MakePoints({{9, 0, 0}, {11, 0, 0}, {9.12345, 1, 0}, {10.8766, 1, 0}, {9.2, 1, 0}});
    const CRef<C3DPointSymetryMap> map(points->InitSymetryMap(AXIS_X, 0));
    EXPECT_EQ(map->GetMirror(0), 1);
    EXPECT_EQ(map->GetMirror(2), 3);
    EXPECT_EQ(map->GetMirror(4), -1);
}

TEST(Symmetry, PairsMirroredPoints) {
    // A cube's corners, their coordinates' bits in the index; two points on the mirror plane; one without a fellow.
    const auto points = MakePoints({{-1, -1, -1},
                                    {1, -1, -1},
                                    {-1, 1, -1},
                                    {1, 1, -1},
                                    {-1, -1, 1},
                                    {1, -1, 1},
                                    {-1, 1, 1},
                                    {1, 1, 1},
                                    {0, 0.5, 0},
                                    {0, 0.5, 0},
                                    {0.5, 0, 0}});
    const CRef<C3DPointSymetryMap> map(points->InitSymetryMap(AXIS_X, 0.001));
    // The lowest bit of a corner's index stands for x, so flipping it gives the mirrored corner: 0
    // and 1, 6 and 7.
    for (int i = 0; i < 8; i++) EXPECT_EQ(map->GetMirror(i), i ^ 1);
    // Points 8 and 9 coincide on the plane, and each is its own mirror, not the other's.
    EXPECT_EQ(map->GetMirror(8), 8);
    EXPECT_EQ(map->GetMirror(9), 9);
    EXPECT_EQ(map->GetMirror(10), -1);

    const auto faces = MakeFaces({{0, 2, 6, 4}, {1, 3, 7}, {8, 9, 0}, {0, 1, 8}});
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitPointToFaceGraph(&info);
    C3DEdge mirror;
    // Points 2 and 6 mirror to 3 and 7, and the second face has that edge. For 4 and 6 the mirrors
    // are 5 and 7, which no face joins, so the edge has no mirror although both points do.
    EXPECT_EQ(map->GetSymetricEdge(faces.Get(), {2, 6}, mirror, true), EDGE_MIRRORED);
    EXPECT_EQ(mirror, C3DEdge(3, 7));
    EXPECT_EQ(map->GetSymetricEdge(faces.Get(), {4, 6}, mirror, true), EDGE_WITHOUT_MIRROR);
    EXPECT_EQ(map->GetSymetricEdge(faces.Get(), {8, 9}, mirror, false), EDGE_OWN_MIRROR);
    // The ends change places, 0 to 1 and 1 to 0, so the edge falls onto itself. In the edge below,
    // point 10 has no mirror, and so neither has the edge.
    EXPECT_EQ(map->GetSymetricEdge(faces.Get(), {0, 1}, mirror, false), EDGE_OWN_MIRROR);
    EXPECT_EQ(map->GetSymetricEdge(faces.Get(), {8, 10}, mirror, false), EDGE_WITHOUT_MIRROR);
}
