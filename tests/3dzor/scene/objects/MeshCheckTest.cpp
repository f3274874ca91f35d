/*
 * Checks that damaged or redundant mesh data is repaired, reported and removed, on small hand-made
 * meshes and two large generated ones. A test builds an object, spoils it through its point, face
 * or channel lists, runs a repair or clean-up function on it, and compares the returned counts
 * with what is left in the object. Channels are handed to the object and afterwards reached
 * through plain pointers, so a test may look into one after a repair just when that channel is
 * expected to survive.
 */
#include "3dzor/scene/objects/MeshCheck.h"
#include "tests/3dzor/scene/TinyScene.h"

#include <gtest/gtest.h>

#include <ctime>
#include <limits>
#include <random>

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

/// Texture coordinates with one value for each point of the mesh.
CUVWChannel* AddUV(C3DObject& object) {
    // The faces are copied from the mesh, so a corner index means the same point in both lists;
    // the object therefore needs its points and faces before this call.
    auto* channel = new CUVWChannel;
    *channel->GetFaceList() = *object.GetFaceList();
    channel->GetPointList()->SetSize(object.GetPointNbr());
    object.AddChannel(channel);
    return channel;
}

}

TEST(MeshCheck, RepairsWhatReadersBringIn) {
    const std::vector<C3DTPoint<float>> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const struct {
        const char* name;
        TinyFaces faces, repaired;
    } cases[] = {
        {"sound", {{0, 1, 2}, {0, 1, 2, 3}}, {{0, 1, 2}, {0, 1, 2, 3}}},
        {"corner past the end", {{0, 1, 4}, {0, 1, 2, 3}}, {{0, 1, 2, 3}}},
        {"negative corner", {{0, 1, 2, 3}, {0, -1, 2}}, {{0, 1, 2, 3}}},
        {"no corners", {{}, {0, 1, 2, 3}}, {{0, 1, 2, 3}}},
        {"two corners", {{0, 1}, {0, 1, 2, 3}}, {{0, 1, 2, 3}}},
        {"triangle with a repeated corner", {{0, 1, 1}, {0, 1, 2, 3}}, {{0, 1, 2, 3}}},
        {"quad with a repeated corner", {{0, 1, 1, 2}, {0, 2, 3}}, {{0, 1, 2}, {0, 2, 3}}},
        {"nothing but one point", {{0, 0, 0, 0}, {0, 1, 2, 3}}, {{0, 1, 2, 3}}},
    };
    // A quadrangle that repeats a corner shrinks to a triangle instead of going: {0, 1, 1, 2}
    // becomes {0, 1, 2}, and the count of repaired faces stays 2 - 2 = 0. A triangle that repeats
    // one has too few corners left and is dropped.
    for (const auto& c : cases) {
        const CRef<C3DObject> object(MakeMesh(corners, c.faces));
        const CMeshRepairs repairs = RepairMesh(*object);
        EXPECT_EQ(GetFaces(*object), c.repaired) << c.name;
        EXPECT_EQ(repairs.faces, c.faces.size() - c.repaired.size()) << c.name;
        // A second run must find nothing to do, which shows that the first one left no damage of
        // its own making.
        EXPECT_TRUE(RepairMesh(*object) == CMeshRepairs{}) << c.name;
    }
}

TEST(MeshCheck, WithoutPointsNoFaceIsLeft) {
    const CRef<C3DObject> object(MakeSquare());
    const size_t faces = size_t(object->GetFaceNbr());
    // The faces stay behind with corners that now point at nothing, so the repair has to drop them
    // all.
    object->SetPointList(nullptr);
    EXPECT_EQ(RepairMesh(*object).faces, faces);
    EXPECT_EQ(object->GetFaceNbr(), 0);
    EXPECT_EQ(RemoveDoubledFaces(*object), 0u);
}

TEST(MeshCheck, LeavesOnlyFiniteNumbers) {
    // One NaN and two infinities make the three coordinates counted below. Each bad number becomes
    // 0 by itself, while its neighbours stay: {NaN, 2, 3} turns into {0, 2, 3}.
    const CRef<C3DObject> object(MakeMesh({{kNaN, 2, 3}, {1, kInfinity, -kInfinity}, {1, 1, 0}}, {{0, 1, 2}}));
    auto* uv = AddUV(*object);
    uv->GetUVWPointList()->GetPoints()[1] = {kNaN, 0.5f, 0};
    const CMeshRepairs repairs = RepairMesh(*object);
    EXPECT_EQ(repairs.coordinates, 3u);
    EXPECT_EQ(repairs.channelValues, 1u);
    EXPECT_EQ(*object->GetPointList()->ElementAt(0), (C3DTPoint<float>{0, 2, 3}));
    EXPECT_EQ(*object->GetPointList()->ElementAt(1), (C3DTPoint<float>{1, 0, 0}));
    EXPECT_EQ(uv->GetUVWPointList()->GetPoints()[1], CUVWPoint(0, 0.5f, 0));
}

TEST(MeshCheck, ChannelsFitTheMeshOrGo) {
    const CRef<C3DObject> object(MakeSquare());
    auto* damaged = AddUV(*object);
    // Corner 99 lies beyond the four channel points. The channel's face is marked invalid rather
    // than removed, because channel faces are matched to mesh faces by index.
    damaged->GetFaceList()->GetCorners(1)[2] = 99;
    auto* foreign = AddUV(*object);
    // With one face against the mesh's two, this channel can't be matched at all and goes as a
    // whole. The pointer isn't used after the repair.
    foreign->GetFaceList()->SetSize(1, 3);
    auto* sound = AddUV(*object);

    const CMeshRepairs repairs = RepairMesh(*object);
    EXPECT_EQ(repairs.channelFaces, 1u);
    EXPECT_EQ(repairs.channels, 1u);
    ASSERT_EQ(object->GetChannels()->GetSize(), 2);
    EXPECT_EQ(object->GetChannels()->GetAt(0), damaged);
    EXPECT_EQ(object->GetChannels()->GetAt(1), sound);
    EXPECT_TRUE(damaged->GetFaceList()->IsValid(0));
    EXPECT_FALSE(damaged->GetFaceList()->IsValid(1));
    EXPECT_EQ(object->GetFaceNbr(), 2);
}

TEST(MeshCheck, DoubledFacesGoWhereverTheyStart) {
    const std::vector<C3DTPoint<float>> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    // Faces 2 and 4 are rotations of faces 0 and 1 and must go. Face 3 has the corners of face 0
    // in reverse, so it looks the other way and stays.
    const CRef<C3DObject> object(
        MakeMesh(corners, {{0, 1, 2}, {0, 1, 2, 3}, {1, 2, 0}, {2, 1, 0}, {3, 0, 1, 2}, {0, 1, 2}}));
    object->GetFaceList()->GetMaterials()[5] = 7; // another look, so another face
    EXPECT_EQ(RemoveDoubledFaces(*object), 2u);
    EXPECT_EQ(GetFaces(*object), (TinyFaces{{0, 1, 2}, {0, 1, 2, 3}, {2, 1, 0}, {0, 1, 2}}));
}

TEST(MeshCheck, OfManyDoublesTheFirstStays) {
    // All cores at once: 100,000 faces, of which every one occurs up to ten times, and one a thousand times.
    std::mt19937 random(1);
    std::vector<C3DTPoint<float>> points(30000);
    TinyFaces faces;
    for (int i = 0; i < 100000; i++) {
        // First corners are multiples of 3, so two faces share either all their corners or none.
        // Every hundredth face starts from 0, which gives the thousand doubles.
        const int first = i % 100 == 0 ? 0 : int(random() % 10000) * 3;
        faces.push_back({first, first + 1, first + 2});
        std::rotate(faces.back().begin(), faces.back().begin() + random() % 3, faces.back().end());
    }
    TinyFaces expected;
    std::vector<bool> met(points.size());
    for (const auto& face : faces) {
        // Rotation may have put any corner in front, but the lowest one still identifies the face.
        // The first occurrence is kept in its rotated form.
        const int first = *std::min_element(face.begin(), face.end());
        if (!met[first]) expected.push_back(face);
        met[first] = true;
    }
    const CRef<C3DObject> object(MakeMesh(points, faces));
    RemoveDoubledFaces(*object);
    // Unused points can vanish just in whole triples, so a corner's remainder by 3 outlives the
    // renumbering: without points 3 to 5, {7, 8, 6} becomes {4, 5, 3} and still starts with
    // remainder 1.
    EXPECT_EQ(object->GetFaceNbr(), int(expected.size()));
    // Points of faces that nobody drew are gone, so compare by the order of first corners alone.
    for (int i = 0; i < object->GetFaceNbr(); i++)
        EXPECT_EQ(std::as_const(*object->GetFaceList()).GetCorners(i)[0] % 3, expected[i][0] % 3);
}

TEST(MeshCheck, TheOrderOfPointsCostsNoTime) {
    // In a subdivided mesh, every face has its lowest corner among the few old points.
    constexpr int kFaces = 200000;
    const auto getTime = [](int oldPoints) {
        TinyFaces faces;
        // The second and third corners belong to this face alone, so there are no doubles, however
        // many faces share the lowest corner. With kFaces / 4 old points, four faces meet at each
        // of them.
        for (int i = 0; i < kFaces; i++) faces.push_back({i % oldPoints, kFaces + i, 2 * kFaces + i});
        const CRef<C3DObject> object(MakeMesh(std::vector<C3DTPoint<float>>(3 * kFaces), faces));
        const std::clock_t start = std::clock();
        EXPECT_EQ(RemoveDoubledFaces(*object), 0u);
        return double(std::clock() - start) / CLOCKS_PER_SEC;
    };
    // The added half second keeps the bound meaningful when both runs are very short: 0.01 s for
    // the second run still allows 0.6 s for the first.
    EXPECT_LT(getTime(kFaces / 4), 10 * getTime(kFaces) + 0.5);
}

TEST(MeshCheck, KnowsWhatCleaningWouldChange) {
    const CRef<C3DObject> square(MakeSquare());
    EXPECT_FALSE(NeedsCleaning(*square));
    square->GetPointList()->Add({5, 5, 5});
    EXPECT_TRUE(NeedsCleaning(*square)) << "a point that no face uses";
    // Without this step the stray point would still be there, and the check for the deleted face
    // would pass because of it.
    square->Clean();
    EXPECT_FALSE(NeedsCleaning(*square));
    square->GetFaceList()->SetFaceFlag(0, FACE_INVALID, true);
    EXPECT_TRUE(NeedsCleaning(*square)) << "a deleted face";
}
