/*
 * Exercises Clean() of a face list, which drops or repairs faces and reports whether it changed
 * anything. The tests begin with bare corner lists, go on to face flags and the map from old to
 * new faces, and end with points and a texture channel that have to be renumbered along with the
 * faces. Clean() gets at those through the CGeomInfo it is given, so that has to be filled before
 * the call.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(Clean, RepairsOrRemovesDegenerateFaces) {
    // A spike is a corner whose two neighbours in the closed ring are the same point. In the long
    // spike, 8, 9, 8 shrinks to 8, then 3, 8, 3 shrinks to 3, leaving 1, 2, 3, 4. The bridge
    // visits 0 and 4 twice but has no such corner, so it stays whole.
    const struct {
        const char* name;
        std::vector<int> corners;
        Corners cleaned;
    } cases[] = {
        {"triangle", {4, 5, 7}, {{4, 5, 7}}},
        {"triangle with two equal corners", {4, 4, 7}, {}},
        {"too few corners", {4, 5}, {}},
        {"quadrangle with a repeated corner", {1, 2, 2, 3}, {{1, 2, 3}}},
        {"quadrangle closed twice", {1, 2, 3, 1}, {{1, 2, 3}}},
        {"quadrangle of two points", {1, 1, 1, 2}, {}},
        {"two spikes and no surface", {1, 2, 1, 3}, {}},
        {"a spike on a triangle", {1, 2, 3, 9, 3}, {{1, 2, 3}}},
        {"a spike across the end", {9, 1, 2, 3, 1}, {{1, 2, 3}}},
        {"a long spike", {1, 2, 3, 8, 9, 8, 3, 4}, {{1, 2, 3, 4}}},
        {"a hole with a bridge", {0, 1, 2, 3, 0, 4, 6, 5, 4}, {{0, 1, 2, 3, 0, 4, 6, 5, 4}}},
    };
    for (const auto& c : cases) {
        const auto faces = MakeFaces({c.corners});
        const CGeomInfo info(faces.Get(), nullptr);
        faces->Clean(&info, true, nullptr);
        EXPECT_EQ(GetCorners(*faces), c.cleaned) << c.name;
    }
}

TEST(Clean, RemovesInvalidFacesOnly) {
    const auto faces = MakeFaces({{0, 1, 2}, {2, 1, 3}, {3, 4, 5, 6}});
    const CGeomInfo info(faces.Get(), nullptr);
    faces->SetFaceFlag(1, FACE_SKIPPED, true);
    // Filled beforehand, to show that the map is emptied when no face goes.
    CUIntArray map = {1};
    EXPECT_FALSE(faces->Clean(&info, false, &map));
    EXPECT_TRUE(map.empty());
    faces->SaveFacesIndex();
    faces->SetFaceFlag(0, FACE_INVALID, true);
    EXPECT_TRUE(faces->Clean(&info, false, &map));
    // The map is indexed by the old face and holds the new one, or 0xFFFFFFFF for a face that is
    // gone.
    EXPECT_THAT(map, ElementsAre(0xFFFFFFFF, 0, 1));
    EXPECT_EQ(GetCorners(*faces), Corners({{2, 1, 3}, {3, 4, 5, 6}}));
    EXPECT_EQ(faces->GetOriginalIndex(1), 2u);
    EXPECT_TRUE(faces->IsFaceFlagSet(0, FACE_SKIPPED));
    faces->SetFacesFlags(FACE_INVALID, true);
    EXPECT_TRUE(faces->Clean(&info, false, &map));
    EXPECT_EQ(faces->GetSize(), 0);
    EXPECT_THAT(map, ElementsAre(0xFFFFFFFF, 0xFFFFFFFF));
}

TEST(Clean, KeepsPointsFacesAndChannelsTogether) {
    const auto points = MakePoints(10);
    // x keeps the first index of each point, so a point can still be recognised after renumbering.
    for (int i = 0; i < 10; i++) points->ElementAt(i)->x = float(i);
    // Face 1 is degenerate and alone uses point 9; face 2 has a corner too many.
    const auto faces = MakeFaces({{0, 1, 2}, {9, 9, 1}, {3, 4, 4, 8}});
    points->ElementAt(2)->SetFlag(POINT_REMOVED, true); // left behind by an earlier operation
    const CRef<CDependentChannels> channels(new CDependentChannels);
    auto* uv = new CUVWChannel;
    channels->AddChannel(uv);
    for (int i = 0; i < 10; i++) uv->GetUVWPointList()->Add(CUVWPoint(float(i), 0, 0));
    *static_cast<CFaceList*>(uv->GetUVWFaceList()) = *MakeFaces({{0, 1, 2}, {3, 4, 5}, {6, 7, 8, 9}});

    CGeomInfo info(faces.Get(), points.Get());
    info.SetChannels(channels.Get(), nullptr, 0);
    EXPECT_TRUE(faces->Clean(&info));
    ASSERT_EQ(faces->GetSize(), 2);
    ASSERT_EQ(points->GetSize(), 6);
    ASSERT_EQ(uv->GetUVWFaceList()->GetSize(), 2);
    // Face 2 loses its third corner, the second 4, and its texture face must lose the same one: 6,
    // 7, 8, 9 becomes 6, 7, 9.
    const std::vector<std::vector<float>> x = {{0, 1, 2}, {3, 4, 8}}, u = {{0, 1, 2}, {6, 7, 9}};
    for (size_t i = 0; i < 2; i++) {
        for (size_t k = 0; k < 3; k++) {
            EXPECT_EQ(points->GetPoints()[size_t(faces->GetCorners(i)[k])].x, x[i][k]);
            EXPECT_EQ(uv->GetUVWPointList()->ElementAt(uv->GetUVWFaceList()->GetCorners(i)[k])->u, u[i][k]);
        }
    }
    EXPECT_FALSE(faces->Clean(&info));
}
