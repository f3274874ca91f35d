/*
 * Checks how a reduction divides one budget of faces among the objects of a scene, whether the
 * scene is reduced at once or levels are recorded and chosen afterwards. Each test builds a
 * CTestScene, whose optimizer either runs Optimize or records with ComputeLevels and then picks a
 * level with SetMultiresolutionRatio. Flags set on the optimizer hold for later calls in the same
 * test, while a new size counts from the full meshes, so one scene can be reduced repeatedly.
 * MakeBall(n) has 12 * n * n faces and MakeSheet(n) 2 * n * n, from which the expected counts
 * follow.
 */
#include "engine/reduction/levels/MultiresolutionObject.h"
#include "tests/engine/reduction/TestScene.h"

#include <gtest/gtest.h>

namespace {

constexpr unsigned kShare = SIZE_FACES | SIZE_BY_RATIO;

CTestMesh Scaled(CTestMesh mesh, float scale) {
    for (CPoint& p : mesh.points) p = {p.x * scale, p.y * scale, p.z * scale};
    return mesh;
}

std::vector<C3DGeomObject*> GetMeshes(const C3DScene& scene) {
    std::vector<C3DGeomObject*> meshes;
    for (const auto& entry : FindObjects<C3DGeomObject>(&scene)) meshes.push_back(entry.object);
    return meshes;
}

/// The faces of each object after the scene was reduced where it moves least.
std::vector<int> Share(CTestScene& test, double size, unsigned sizeMode = kShare) {
    test.optimizer.SetFlag(SCENEOPTIMIZER_LEAST_MOVEMENT, true);
    bool cancelled;
    test.optimizer.Optimize(size, cancelled, sizeMode);
    std::vector<int> faces;
    for (const C3DGeomObject* mesh : GetMeshes(*test.scene)) faces.push_back(mesh->GetFaceNbr());
    return faces;
}

/// The mean of distance(middle) over all faces.
template <class Distance> double GetMeanDistance(const C3DGeomObject& mesh, Distance distance) {
    double sum = 0;
    const auto shape = GetShape(mesh);
    for (const std::vector<float>& face : shape) { // three corners of three coordinates
        CPoint middle;
        // Corner k starts at index 3 * k, so face[1], face[4] and face[7] are the y values of the
        // three corners.
        for (size_t i = 0; i < 3; ++i) middle[int(i)] = (face[i] + face[i + 3] + face[i + 6]) / 3;
        sum += std::abs(distance(middle));
    }
    // For a mesh without faces this is 0 / 0, a NaN, which fails every EXPECT_LT that it reaches.
    return sum / double(shape.size());
}

C3DSceneNode* PlaceFirstAgain(C3DScene& scene) {
    auto* node = new C3DSceneNode;
    // An instance shares its shape with the first object, so a reduction changes all placements
    // together, and CountAll counts each of them.
    node->SetObject(scene.GetChildNode()->GetBaseObject()->Copy(COPY_INSTANCE));
    scene.AddNode(nullptr, node);
    return node;
}

}

TEST(SceneShares, FacesGoWhereTheSurfaceMovesLeast) {
    // 1200 + 4800 + 1800 = 7800 faces, of which 15 % are 1170. The floor is flat, so losing nearly
    // all of its faces moves nothing, and the body can keep most of its own.
    CTestScene test{MakeBall(10), Scaled(MakeBall(20), 0.05f), MakeSheet(30)}; // a body, a screw, a flat floor
    const std::vector<int> faces = Share(test, 0.15);
    EXPECT_NEAR(test.CountAll(), 1170, 2);
    EXPECT_GT(faces[0], 900);
    EXPECT_GT(faces[1], 8);
    EXPECT_LT(faces[2], 10);
}

TEST(SceneShares, ASmallFigureOnALargeGroundKeepsItsShape) {
    const auto getHeight = [](float x, float y) { return 0.05f * std::sin(9 * x) * std::cos(7 * y); };
    CTestScene test{Scaled(MakeBall(16), 0.01f), MakeSheet(40, getHeight)};
    // The sizes are taken from the full 6272 faces each time, not from the result of the round
    // before: 4704, 3136, then about 1254.
    for (const double ratio : {0.75, 0.5, 0.2}) {
        Share(test, ratio);
        EXPECT_NEAR(test.CountAll(), 6272 * ratio, 3);
        const std::vector<C3DGeomObject*> meshes = GetMeshes(*test.scene);
        // The distance is relative to the radius of 0.01, so the limit of 0.05 means 0.0005 in
        // space, tighter than the 0.002 allowed to the ground.
        EXPECT_LT(GetMeanDistance(*meshes[0], [](const CPoint& p) { return p.Length() / 0.01 - 1; }), 0.05) << ratio;
        EXPECT_LT(GetMeanDistance(*meshes[1], [&](const CPoint& p) { return p.z - getHeight(p.x, p.y); }), 0.002)
            << ratio;
    }
}

TEST(SceneShares, AFineTrunkGivesItsFacesBeforeLeavesFall) {
    CTestMesh leaves; // around a ball of 3072 faces
    constexpr int kLeaves = 500;
    for (int i = 0; i < kLeaves; ++i) {
        // Leaves are spread in a spiral: z falls in equal steps from 0.998 to -0.998, width is the
        // radius of the unit sphere's circle at that height, and turn is the angle. The factor 2
        // below puts them on a sphere of radius 2.
        const float z = 1 - 2 * (float(i) + 0.5f) / kLeaves, width = std::sqrt(1 - z * z), turn = 2.4f * float(i);
        const CPoint at(2 * width * std::cos(turn), 2 * width * std::sin(turn), 2 * z);
        // Every leaf gets four points of its own, so it is a loose piece of two faces that shares
        // no edge with its neighbours.
        const int first = int(leaves.points.size());
        for (const auto& [x, y] : {std::pair{-0.1f, -0.1f}, {0.1f, -0.1f}, {0.1f, 0.1f}, {-0.1f, 0.1f}})
            leaves.points.push_back({at.x + x, at.y + y, at.z});
        leaves.faces.push_back({first, first + 1, first + 2});
        leaves.faces.push_back({first, first + 2, first + 3});
    }
    CTestScene test{MakeBall(16), leaves};
    const std::vector<int> faces = Share(test, 0.25);
    EXPECT_GT(faces[0], 100);
    EXPECT_GT(faces[1], 850);

    // A number of points gives the same objects, though a leaf has four times as many for its faces.
    const std::vector<int> few = Share(test, 0.2);
    // The point count is read before this call reduces the scene again, so it is that of the
    // result in few.
    EXPECT_EQ(Share(test, int(test.scene->GetPointNbr()), SIZE_POINTS | SIZE_BY_COUNT), few);
}

TEST(SceneShares, SmallPartsDoNotCostALargeOneItsShape) {
    const CTestMesh wall = MakeBall(10), part = Scaled(MakeBall(6), 0.05f); // 1200 and 432 faces
    CTestScene test{wall, part, part, part, part, part, part, part};
    // 1200 + 7 * 432 = 4224 faces, of which about 422 stay. An equal ratio for each object would
    // leave the wall only 120.
    const std::vector<int> faces = Share(test, 0.1);
    EXPECT_GT(faces[0], 290);
    EXPECT_GT(std::ranges::min(faces), 8);
}

TEST(SceneShares, CountInTheScenesSpace) {
    CTestScene large{Scaled(MakeBall(12), 4), MakeBall(12)}, enlarged{MakeBall(12), MakeBall(12)};
    C4x4TMatrix<float> scale;
    scale.SetScale(4, 4, 4);
    // The factor 4 is in the points of one scene and in the node's matrix of the other. Equal
    // results show that movement is measured after the node has placed the object.
    enlarged.scene->GetChildNode()->CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(scale);
    const std::vector<int> faces = Share(large, 0.25);
    EXPECT_GT(faces[0], 2 * faces[1]);
    EXPECT_EQ(Share(enlarged, 0.25), faces);

    // Instances move more of the surface, and save as many more faces.
    CTestScene placed{MakeBall(12), MakeBall(12)};
    for (int i = 0; i < 3; ++i) PlaceFirstAgain(*placed.scene);
    // The first ball stands in four nodes and the second in one, so about 400 faces each give 4 *
    // 400 + 400 = 2000.
    const std::vector<int> each = Share(placed, 2000, SIZE_FACES | SIZE_BY_COUNT);
    EXPECT_NEAR(placed.CountAll(), 2000, 8);
    EXPECT_NEAR(each[0], each[1], 50); // the last stages have 40 faces at one price
}

TEST(SceneShares, CopiesThatLoseFacesAtOnceLeaveTheRestToOthers) {
    CTestScene test{MakeBall(1), MakeSheet(13, [](float x, float y) { return 0.1f * std::sin(5 * x) * y; })};
    for (int i = 1; i < 60; ++i) PlaceFirstAgain(*test.scene); // so one contraction costs 120 of 1058 faces
    std::map<int, int> left;
    // 60 * 12 + 338 = 1058 faces. To reach 936, 122 have to go, and as the copies only give 120 at
    // a time, the sheet has to settle the rest to within one face.
    for (const int size : {936, 520, 260}) {
        Share(test, size, SIZE_FACES | SIZE_BY_COUNT);
        left[size] = test.CountAll();
        EXPECT_LE(left[size], size);
        EXPECT_GE(left[size], size - 1);
    }
    ASSERT_TRUE(test.optimizer.ComputeLevels());
    // The map runs from 260 up to 936, against the order in which the sizes were reduced, so the
    // levels are also refined from coarse to fine.
    for (const auto& [size, faces] : left) {
        test.optimizer.SetMultiresolutionRatio(0, size, SIZE_FACES | SIZE_BY_COUNT);
        EXPECT_EQ(test.optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES), faces) << size;
    }
}

TEST(SceneShares, LevelsOfOneComputationAreTheSameMeshes) {
    CTestMesh textured = MakeSheet(24, [](float x, float y) { return 0.2f * std::sin(3 * x) * y; });
    textured.texture = [](const CPoint& p, int) { return CUVWPoint(std::abs(p.x), p.y, 0); };
    const auto meshes = {textured, MakeBall(44) /* in blocks */, Scaled(MakeBall(8), 0.2f), MakeBall(1)};
    const auto noteMerged = [](CTestScene& test) { // as if some of the ball had been merged before
        dynamic_cast<C3DExtObject&>(*GetMeshes(*test.scene)[1]).SetMerged({5000, 2500});
    };
    CTestScene live(meshes);
    PlaceFirstAgain(*live.scene);
    noteMerged(live);
    live.optimizer.SetFlag(SCENEOPTIMIZER_LEAST_MOVEMENT, true);
    const C3DScene* const levels = live.optimizer.ComputeLevels();
    ASSERT_TRUE(levels);
    // The order goes up and down between coarse and fine, and ends with the full meshes, so a
    // level must not depend on the one shown before.
    const std::pair<double, unsigned> sizes[] = {{0.1, kShare},
                                                 {0.7, kShare},
                                                 {301, SIZE_FACES | SIZE_BY_COUNT},
                                                 {4001, SIZE_POINTS | SIZE_BY_COUNT},
                                                 {1, kShare}};
    for (const auto& [size, sizeMode] : sizes) {
        CTestScene once(meshes);
        PlaceFirstAgain(*once.scene);
        noteMerged(once);
        Share(once, size, sizeMode);
        // Both forms of the size are passed, and sizeMode decides which one counts: 0.7 becomes a
        // useless 0 as a count, 301 is no ratio.
        live.optimizer.SetMultiresolutionRatio(size, int(size), sizeMode);
        EXPECT_EQ(live.optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES), once.CountAll()) << size;
        for (size_t i = 0; i < meshes.size(); ++i)
            EXPECT_TRUE(GetShape(*GetMeshes(*levels)[i]) == GetShape(*GetMeshes(*once.scene)[i])) << size << ' ' << i;
    }
}

TEST(SceneShares, RecordingLevelsShowsItsProgress) {
    CTestScene test{MakeBall(30), MakeBall(20)};
    std::vector<double> done;
    // A lambda without captures converts to a plain function pointer; its data comes through the
    // void pointer given as the last argument.
    test.optimizer.SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo& info, void* done) {
            if (message & (PROGRESS_POS | PROGRESS_MESH_POS))
                static_cast<std::vector<double>*>(done)->push_back(info.GetShareDone(message));
            return false;
        },
        &done);
    test.optimizer.ComputeLevels();
    EXPECT_TRUE(std::ranges::is_sorted(done)) << testing::PrintToString(done);
    // Sorted reports alone would also pass if the last third were silent, so more than five must
    // fall into it.
    EXPECT_GT(std::ranges::count_if(done, [](double share) { return share > 0.65 && share < 1; }), 5);
}

TEST(SceneShares, ACancelAtAnyTimeLeavesNothingBehind) {
    CTestScene test{MakeBall(12), MakeBall(6)};
    test.optimizer.SetFlag(SCENEOPTIMIZER_LEAST_MOVEMENT, true);
    int pollsLeft;
    test.optimizer.SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo&, void* left) {
            // Only messages that ask about a cancel lower the counter, because && stops at the
            // others. Starting at 0, the first such question cancels; starting at 3, the fourth.
            return message & PROGRESS_CANCEL && --*static_cast<int*>(left) < 0;
        },
        &pollsLeft);
    // Each round lets one more question pass, until a run gets to its end and returns its levels.
    for (int polls = 0; pollsLeft = polls, !test.optimizer.ComputeLevels(); ++polls) {
        // A failure without a cancel would repeat this loop forever, so it stops the test here.
        ASSERT_LT(pollsLeft, 0);
        EXPECT_EQ(test.CountAll(), 2160);
    }
    // Share does not tell of a cancel, but a negative counter does. The round that ends the loop
    // is the complete one, whose 1080 faces are checked below.
    for (int polls = 0; pollsLeft = polls, Share(test, 0.5), pollsLeft < 0; ++polls) EXPECT_EQ(test.CountAll(), 2160);
    EXPECT_NEAR(test.CountAll(), 1080, 2);
}

TEST(SceneShares, LevelsSpareSmallObjectsWhenProgressive) {
    CTestScene test{MakeBall(20), MakeBall(10)};
    const std::vector<C3DGeomObject*> meshes = GetMeshes(*test.optimizer.ComputeLevels());
    for (const auto& [isProgressive, small] : {std::pair{true, 960}, {false, 360}}) {
        // The flag is switched after the levels were recorded and takes effect with the next size,
        // without a new computation.
        test.optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, isProgressive);
        test.optimizer.SetMultiresolutionRatio(0.3, 0, kShare);
        EXPECT_NEAR(double(GetShape(*meshes[0]).size()), 1440, 4);
        EXPECT_NEAR(double(GetShape(*meshes[1]).size()), small, 4);
        // The same level asked for as a total of the scene: 1440 + 960 = 2400 with the flag, 1440
        // + 360 = 1800 without.
        test.optimizer.SetMultiresolutionRatio(0, 1440 + small, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
        EXPECT_NEAR(double(GetShape(*meshes[1]).size()), small, 6);
    }
}

TEST(SceneShares, APlainCountIsHandedToTheObjects) {
    constexpr unsigned kCount = SIZE_FACES | SIZE_BY_COUNT;
    CTestScene test{MakeBall(10), MakeBall(6), MakeBall(5)}; // 1200, 432 and 300 faces
    const auto count = [](const C3DScene& scene) {
        std::vector<size_t> faces;
        for (const C3DGeomObject* mesh : GetMeshes(scene)) faces.push_back(GetShape(*mesh).size());
        return faces;
    };
    bool cancelled;
    // Without SIZE_OF_SCENE the 400 is a limit for each object, and the ball of 300 faces already
    // keeps to it.
    test.optimizer.Optimize(400, cancelled, kCount);
    EXPECT_EQ(count(*test.scene), (std::vector<size_t>{400, 400, 300}));

    // Of levels the first follows the ratio, and the last two get what is left.
    const C3DScene& levels = *test.optimizer.ComputeLevels();
    // Ratio 1 gives the first ball its 1200 faces. Of the 532 left the second takes its 432, and
    // 100 remain for the third.
    test.optimizer.SetMultiresolutionRatio(1, 1732, kCount);
    EXPECT_EQ(count(levels), (std::vector<size_t>{1200, 432, 100}));
    test.optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, true);
    // Now the first ball alone uses up the 1000, though the ratio would grant it 1200, and next to
    // nothing is left for the second.
    test.optimizer.SetMultiresolutionRatio(1, 1000, kCount);
    EXPECT_EQ(count(levels)[0], 1000u);
    EXPECT_LE(count(levels)[1], 4u);
}
