/*
 * Tests that a mesh's recorded levels of detail give the same shapes as reducing the mesh anew,
 * first for single objects and then for whole scenes. The usual path reduces a mesh as far as the
 * levels should reach, takes a CMultiresolutionObject from it, or stores its data and loads that
 * onto a fresh mesh, then moves through the levels and compares GetShape with a reference. The
 * reduction has to come before the levels are taken, since it sets how far down they go. Scene
 * tests go through CSceneOptimizer instead and mostly check how a face count is shared among
 * objects. Expected numbers rest on the generators: MakeSheet(n) has 2·n² triangles and
 * MakeBall(n) has 12·n².
 */
#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/engine/reduction/TestScene.h"

#include <gtest/gtest.h>

namespace {

// Builds a sheet of 24 by 24 squares, so 1152 triangles and 625 points, which later tests use as
// literal numbers. It carries materials, texture, colours and normals together, so that comparing
// shapes covers the attributes as well as the positions.
CTestMesh MakeTextured() {
    CTestMesh mesh = MakeSheet(24, [](float x, float y) { return 0.2f * std::sin(3 * x) * y; });
    // The first third of the faces, 1152 / 3 = 384, gets material 1 and the rest 0. The texture
    // below shifts u by 1 for these same 384 faces, so the texture seam lies on the material
    // border; a change to the sheet's size has to change that literal too.
    for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(f < mesh.faces.size() / 3);
    mesh.texture = [&mesh = mesh](const CPoint& p, int f) { return CUVWPoint(p.x + float(f < 384), p.y, 0); };
    // For coordinates from -1 to 1 the red and blue values run from 28 to 228, which fits a
    // uint8_t without wrapping.
    mesh.colour = [](const CPoint& p, int) {
        return CRGBColor{uint8_t(128 + 100 * p.x), 10, uint8_t(128 + 100 * p.y), 255};
    };
    // The analytic normal of the height function 0.2·sin(3x)·y: the negated slopes in x and y,
    // with 1 for z, brought to unit length. It has to change along with the function given to
    // MakeSheet.
    mesh.normal = [](const CPoint& p, int) {
        CPoint n{-0.6 * std::cos(3 * p.x) * p.y, -0.2 * std::sin(3 * p.x), 1};
        n.Normalize();
        return n;
    };
    return mesh;
}

int CountFaces(const C3DGeomObject& object) { return object.GetFaceList()->GetNumberOfFaces(FACE_INVALID, false); }

}

// Two equal meshes are made: one is reduced to nothing to record the whole range of levels, the
// other is reduced directly to each wanted count as the reference.
TEST(Levels, EqualWhatAReductionGives) {
    const CTestMesh mesh = MakeTextured();
    const auto full = mesh.Make(), reduced = mesh.Make();
    Reduce(*full, 0);
    bool cancelled;
    const CRef<CMultiresolutionObject> levels(full->GetMultiresolutionObject(cancelled));
    ASSERT_TRUE(levels);
    EXPECT_EQ(CountFaces(*levels), 1152);
    // Levels start at full detail, before any ratio has been set.
    EXPECT_EQ(GetShape(*levels), GetShape(*mesh.Make()));
    // The jumps go both ways, for example from 115 faces up to 921 and down to 23, so that undoing
    // steps is tested as much as repeating them. The ratio is turned into a whole count first, so
    // both sides get exactly the same target.
    for (const double ratio : {0.5, 0.1, 0.8, 0.02, 1.0, 0.3}) { // down and up
        const int wanted = int(1152 * ratio);
        Reduce(*reduced, wanted, SIZE_FACES | SIZE_BY_COUNT);
        const int faces = levels->SetObjectRatio(0, wanted, SIZE_FACES | SIZE_BY_COUNT);
        EXPECT_EQ(faces, CountFaces(*levels));
        EXPECT_EQ(GetShape(*levels), GetShape(*reduced)) << ratio;
    }
    int count, points;
    // The size is read before freezing, because the frozen object's own point count is compared
    // with it. The shape must still be that of the last round, 0.3 or 345 faces, which the
    // reference also still has.
    levels->GetCurrentSize(count, points);
    levels->FreezeObject();
    EXPECT_EQ(levels->GetPointNbr(), points);
    EXPECT_EQ(GetShape(*levels), GetShape(*reduced));
}

// Uses a closed ball of 192 faces whose normal at each point is the point's position. It goes down
// to 4 faces, where a solid can hardly get smaller, and comes back to 4 at the end to show that
// the way there makes no difference.
TEST(Levels, StandUprightWhereTheModelDid) {
    CTestMesh ball = MakeBall(4);
    ball.normal = [](const CPoint& p, int) { return p; };
    const auto full = ball.Make(), reduced = ball.Make();
    Reduce(*full, 0);
    bool cancelled;
    const CRef<CMultiresolutionObject> levels(full->GetMultiresolutionObject(cancelled));
    for (const int faces : {4, 100, 6, 150, 4}) {
        Reduce(*reduced, faces, SIZE_FACES | SIZE_BY_COUNT);
        levels->SetObjectRatio(0, faces, SIZE_FACES | SIZE_BY_COUNT);
        EXPECT_EQ(GetShape(*levels), GetShape(*reduced)) << faces;
        EXPECT_GT(std::ranges::min(GetLeans(*reduced)), 0.33f) << faces;
    }
}

// A copy made through a creator that supplies the same class has to keep its levels and move
// through them independently of its source.
TEST(Levels, GoWithACopyOfTheSameClass) {
    struct CCreator : C3DObjectCreator {
        C3DObject* GetNewPolygonalObject() override { return new CMultiresolutionObject; }
    } creator;
    const auto ball = MakeBall(4).Make();
    Reduce(*ball, 0);
    bool cancelled;
    const CRef<CMultiresolutionObject> levels(ball->GetMultiresolutionObject(cancelled));
    levels->SetObjectRatio(0, 100, SIZE_FACES | SIZE_BY_COUNT);
    const auto before = GetShape(*levels);
    const CRef<C3DBaseObject> object(levels->Copy(0, &creator));
    // The cast to a reference throws std::bad_cast if the copy came out as another class, which
    // ends the test here.
    auto& copy = dynamic_cast<CMultiresolutionObject&>(*object);
    EXPECT_EQ(GetShape(copy), before);
    EXPECT_EQ(copy.SetObjectRatio(0, 40, SIZE_FACES | SIZE_BY_COUNT), 40);
    // Moving the copy to 40 faces must leave the source at its 100, so the two can't share the
    // state of their level.
    EXPECT_EQ(GetShape(*levels), before);
    EXPECT_TRUE(copy.WasClosed()); // or nobody is told where it comes to touch itself
}

// The reduction's working data is dropped before the levels are asked for, yet the smallest level
// must still be the one reached: 1152 · 0.1, about 115 faces.
TEST(Levels, AreFoundAgainAfterTheReductionWasFreed) {
    const auto object = MakeTextured().Make();
    Reduce(*object, 0.1);
    object->InvalidateOptimization();
    bool cancelled;
    const CRef<CMultiresolutionObject> levels(object->GetMultiresolutionObject(cancelled));
    int faces, points;
    levels->GetMinSize(faces, points);
    EXPECT_NEAR(faces, 115, 2);
}

TEST(Levels, SurviveBeingStored) {
    CTestMesh mesh = MakeTextured();
    mesh.colour = nullptr; // whose changes are not stored
    const auto original = mesh.Make(), reduced = mesh.Make();
    // Set before reducing, as in the other tests that store their levels with
    // GetMultiresolutionData.
    original->SetOptimizeExtMode(1);
    Reduce(*original, 0.05);
    CCustomData data;
    ASSERT_TRUE(original->GetMultiresolutionData(data));
    // The data is applied to a newly made mesh that was never reduced, so what the levels know of
    // the reduction must come from the data. It reaches down to about 58 faces (1152 · 0.05),
    // which leaves the 300 asked for below well inside the range.
    const CRef<CMultiresolutionObject> levels(C3DExtObject::SetMultiresolutionData(*mesh.Make(), data.GetData(), 0));
    ASSERT_TRUE(levels);
    Reduce(*reduced, 300, SIZE_FACES | SIZE_BY_COUNT);
    levels->SetObjectRatio(0, 300, SIZE_FACES | SIZE_BY_COUNT);
    EXPECT_EQ(GetShape(*levels), GetShape(*reduced));

    // To another mesh they do not belong, and damage does not get through.
    EXPECT_FALSE(C3DExtObject::SetMultiresolutionData(*MakeSheet(20).Make(), data.GetData(), 0));
    std::vector<std::byte> damaged(data.GetData().begin(), data.GetData().end());
    // Tries about 60 places spread evenly over the data. Results are not checked, since a changed
    // byte may still give a loadable object; what counts is that loading returns.
    for (size_t i = 0; i < damaged.size(); i += damaged.size() / 60) {
        // XOR with 0x55 changes the byte whatever its value was, and the old one is kept to be put
        // back at the end of the round.
        const std::byte old = std::exchange(damaged[i], damaged[i] ^ std::byte(0x55));
        DeleteMe(C3DExtObject::SetMultiresolutionData(*mesh.Make(), damaged, 0));
        // Ends just before the changed byte, and earlier ones have been restored, so this is an
        // intact but cut-off beginning. In the first round it is empty.
        DeleteMe(C3DExtObject::SetMultiresolutionData(*mesh.Make(), std::span(damaged).first(i), 0));
        damaged[i] = old;
    }
}

// Stored texture and normal records must refer to entries of the mesh's own value lists. The test
// reads the stored records, checks their indices, then spoils one and measures what that does to
// the texture.
TEST(Levels, AreStoredInTheMeshsOwnIndices) {
    CTestMesh mesh = MakeTextured(); // with values that many points share
    // Taking absolute values gives mirrored points the same texture coordinates, so the list of
    // values and the list of points have different numbering. An index of the wrong kind would
    // then show.
    mesh.texture = [](const CPoint& p, int) { return CUVWPoint(std::abs(p.x), std::abs(p.y), 0); };
    const auto object = mesh.Make();
    const int textures = object->GetChannels()->GetAt(0)->GetPointList()->GetSize();
    const int normals = object->GetChannels()->GetSpecNormalChannel()->GetPointList()->GetSize();
    object->SetOptimizeExtMode(1);
    Reduce(*object, 0);
    CCustomData data;
    ASSERT_TRUE(object->GetMultiresolutionData(data));
    uint32_t size;
    const void* const stream = data.GetCustomPtr("TRCK"_4cc, size);
    const CRef<CTrackContractions> records(new CTrackContractions);
    ASSERT_TRUE(records->SetData({static_cast<const std::byte*>(stream), size}));
    // Ends up at the last texture record of all. It points into the records, which stay alive to
    // the end of the test, so a change made through it gets into the data that replay writes.
    CTrackUVContraction* last = nullptr;
    for (int i = 0; i < records->GetContractionNumber(); ++i) {
        records->GetContraction(i).SetCode(1); // which readers must pass over
        records->ForEachRecord(i, [&](CTrackInfo& record) {
            if (record.GetKind() == CTrackInfo::UVContraction) {
                last = static_cast<CTrackUVContraction*>(&record);
                EXPECT_TRUE(last->channel == 0 && last->index < textures);
            } else if (record.GetKind() == CTrackInfo::NormalContraction) {
                EXPECT_LT(static_cast<CTrackNormalContraction&>(record).index, normals);
            }
        });
    }
    ASSERT_TRUE(last);

    /// How far the texture is off at half of the faces, on average.
    const auto replay = [&] {
        // Puts the records, with whatever was changed in them, back in place of the stored ones
        // before loading, so each call tests their present state.
        data.SetBinary("TRCK"_4cc, records->GetData().data(), uint32_t(records->GetData().size()));
        const CRef<CMultiresolutionObject> levels(
            C3DExtObject::SetMultiresolutionData(*mesh.Make(), data.GetData(), 0));
        // Comparisons with NaN are false, so a failed load fails both the LT and the GT check
        // below.
        if (!levels) return double(NAN);
        EXPECT_NEAR(levels->SetObjectRatio(0.5, 0, SIZE_FACES | SIZE_BY_RATIO), 576, 2);
        double off = 0;
        // The texture was defined as u = |x| and v = |y|, so the distance of entries 3 and 4 from
        // the absolute values of entries 0 and 1 is the texture's error.
        for (const auto& face : GetShape(*levels))
            off += std::hypot(face[3] - std::abs(face[0]), face[4] - std::abs(face[1]));
        return off / 576;
    };
    const double off = replay();
    EXPECT_LT(off, 0.02);
    // One past the last valid index, the smallest value that is out of range.
    last->index = textures; // costs the channel its records, not the mesh its levels
    EXPECT_GT(replay(), off * 1.5);
}

// A ratio is taken over the faces that can be removed, not over all. The ball goes from 432 to 32
// faces, so 71.5 / 400 means 32 + 71.5, or 103 whole faces. Levels here lie two faces apart, and
// 103 falls between 102 and 104.
TEST(Levels, ByRatioEndAtTheFirstThatReachesIt) {
    const auto ball = MakeBall(6).Make();
    Reduce(*ball, 32, SIZE_FACES | SIZE_BY_COUNT);
    bool cancelled;
    const CRef<CMultiresolutionObject> levels(ball->GetMultiresolutionObject(cancelled));
    const double ratio = 71.5 / 400; // 103 faces, between two levels
    // Coming down from full detail, the first level to reach 103 is 102.
    EXPECT_EQ(levels->SetObjectRatio(ratio, 0, SIZE_FACES | SIZE_BY_RATIO), 102);
    // Goes to the lowest level so that the next request comes from below, where the first level to
    // reach 103 is 104.
    levels->SetObjectRatio(0, 0, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_EQ(levels->SetObjectRatio(ratio, 0, SIZE_FACES | SIZE_BY_RATIO), 104);
    levels->SetObjectRatio(0, 0, SIZE_FACES | SIZE_BY_RATIO);
    // A count is an upper limit even when coming from below, so 103 gives 102 here and not 104.
    EXPECT_EQ(levels->SetObjectRatio(0, 103, SIZE_FACES | SIZE_BY_COUNT), 102);
    // Ratios above 1 end at full detail.
    EXPECT_EQ(levels->SetObjectRatio(1e9, 0, SIZE_FACES | SIZE_BY_RATIO), 432);
}

// Levels recorded on a mesh of quadrangles are loaded onto a fresh one. They fit only if both
// split each quadrangle along the same diagonal, as the records refer to the resulting triangles.
TEST(Levels, PolygonsAreSplitTheSameWayAgain) {
    CTestMesh mesh = MakeSheet(12, [](float x, float y) { return x * y; });
    const auto makeQuads = [&] {
        auto object = mesh.Make();
        auto* faces = new C3DFaceList;
        for (int f = 0; f < 144; ++f) {
            // Triangles 2f and 2f + 1 make up one square. The second adds only its last corner, so
            // 288 triangles become 144 quadrangles.
            const auto &a = mesh.faces[size_t(f) * 2], &b = mesh.faces[size_t(f) * 2 + 1];
            CFace face;
            faces->SetSize(f + 1, 4);
            // The face refers to its entry in the list, so SetQuadrangle writes straight into it
            // and nothing has to be stored back.
            faces->GetFace(unsigned(f), face);
            face.SetQuadrangle(a[0], a[1], a[2], b[2]);
        }
        object->SetFaceList(faces);
        return object;
    };
    const auto object = makeQuads();
    object->SetOptimizeExtMode(1);
    object->SetOptimizeMode(OPTIMIZE_FREEZE_SELECTION, true);
    // Flags the points on one side, with x above 0.2, as the selection to freeze, so the result
    // holds both reduced and untouched faces.
    for (CPoint& p : object->GetPointList()->GetPoints()) p.SetFlags(1, p.x > 0.2f);
    Reduce(*object, 0);
    // Counted as triangles there are more than there are faces, which is only possible if some
    // quadrangles are left.
    EXPECT_GT(object->GetFaceList()->GetTriangularCount(nullptr, _FACE_PROPERTIES(0), true),
              object->GetFaceNbr()); // frozen ones stay whole
    CCustomData data;
    ASSERT_TRUE(object->GetMultiresolutionData(data));
    const CRef<CMultiresolutionObject> levels(C3DExtObject::SetMultiresolutionData(*makeQuads(), data.GetData(), 0));
    ASSERT_TRUE(levels);
    levels->SetObjectRatio(0, 0, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_EQ(GetShape(*levels), GetShape(*object));
}

// Scenes

TEST(SceneOptimizer, LevelsMayBeAskedForAtAnyTime) {
    CTestMesh mesh = MakeTextured();
    // With the extra point, corners from 100 upwards move up by one to keep the faces where they
    // were. The mesh then has 626 points, but the levels must report the 625 in use.
    mesh.points.insert(mesh.points.begin() + 100, {9, 9, 9}); // no face uses it
    for (auto& face : mesh.faces)
        for (int& corner : face) corner += corner >= 100;
    for (const bool isReducedBefore : {false, true}) {
        CTestScene test{mesh};
        EXPECT_EQ(test.optimizer.GetInitialRemovableElementNumber(true), 1152);
        bool cancelled;
        if (isReducedBefore) test.optimizer.Optimize(0.1, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        test.optimizer.SetFlag(SCENEOPTIMIZER_OBJECT_RATIO, true);
        if (!isReducedBefore) test.optimizer.Optimize(0.1, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        C3DScene* const levels = test.optimizer.GetScene(GETSCENE_MULTIRES_LIVE);
        ASSERT_TRUE(levels);
        EXPECT_EQ(test.optimizer.GetMultiresolutionInfo(MRINFO_MAX_FACES), 1152);
        EXPECT_NEAR(test.optimizer.GetMultiresolutionInfo(MRINFO_MIN_FACES), 115, 2);
        EXPECT_EQ(test.optimizer.GetMultiresolutionInfo(MRINFO_MAX_POINTS), 625);
    }
}

// Levels stored as custom data on an object in the scene must be found without any reduction
// taking place. The second sheet carries none, and its 18 faces must not appear in the maximum of
// 1152.
TEST(SceneOptimizer, FindsTheLevelsThatObjectsCarry) {
    CTestMesh mesh = MakeTextured();
    mesh.colour = nullptr; // whose changes are not stored
    const auto original = mesh.Make();
    original->SetOptimizeExtMode(OPTIMIZE_EXT_KEEP_ORDER);
    Reduce(*original, 0.05);
    CCustomData data;
    ASSERT_TRUE(original->GetMultiresolutionData(data));

    CTestScene test{mesh, MakeSheet(3)};
    C3DGeomObject* carrier;
    C3DNodePos position = test.scene->GetFirstNode(OBJECT_POLYGON);
    test.scene->GetNextNode(carrier, position);
    carrier->GetCustomData().SetBinary("MRDT"_4cc, data.GetData().data(), uint32_t(data.GetData().size()));
    ASSERT_TRUE(test.optimizer.GetMultiresolutionSceneFromMRData());
    EXPECT_EQ(test.optimizer.GetMultiresolutionInfo(MRINFO_MAX_FACES), 1152);
    EXPECT_TRUE(test.optimizer.SetMultiresolutionRatio(0.5, 0, SIZE_FACES | SIZE_BY_RATIO));
    // Half of all faces is 576, while halfway up from the stored minimum of about 58 would be 605;
    // the tolerance admits both.
    EXPECT_NEAR(test.optimizer.GetMultiresolutionInfo(MRINFO_CURRENT_FACES), 576, 30);
}

// The three meshes have 4800, 800 and 300 faces, 5900 together.
TEST(SceneOptimizer, SharesACountAmongObjects) {
    CTestScene test{MakeBall(20), MakeSheet(20), MakeBall(5)};
    bool cancelled;
    test.optimizer.Optimize(1000, cancelled, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    EXPECT_NEAR(test.CountAll(), 1000, 3);
    // Ratios refer to the original and not to the present state: after the reduction to 1000, 0.5
    // still means 2950.
    test.optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_NEAR(test.CountAll(), 2950, 6);
    // Applying makes the reduced scene the new original, so the same ratio now gives half of 2950.
    test.optimizer.GetScene(GETSCENE_APPLY);
    test.optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_NEAR(test.CountAll(), 1475, 6);
}

// Ten cubes of 12 faces and a ball of 108 make 228. If each cube's share were rounded the same
// way, the errors would add up to far more than the 2 faces allowed.
TEST(SceneOptimizer, RoundingOfManyObjectsDoesNotAddUp) {
    const CTestMesh cube = MakeBall(1), ball = MakeBall(3);
    CTestScene test{cube, cube, ball, cube, cube, cube, cube, cube, cube, cube, cube};
    bool cancelled;
    for (const int count : {114, 115, 71, 44}) { // of 228
        test.optimizer.Optimize(count, cancelled, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
        EXPECT_NEAR(test.CountAll(), count, 2);
        int smallest = 12;
        for (C3DNodePos position = test.scene->GetFirstNode(OBJECT_GEOMETRY); position;) {
            C3DGeomObject* object;
            test.scene->GetNextNode(object, position);
            smallest = std::min(smallest, object->GetFaceNbr());
        }
        // Each cube must keep at least half of its proportional share. For 114 faces the share is
        // 6 and the limit 3; for 44 it is about 2.3 and the limit about 1.2.
        EXPECT_GE(smallest, count / 228.0 * 12 / 2); // none has to make up for all others
    }
}

// Cancels while the second mesh is being worked on, when the first has already been dealt with, so
// the scene must go back to the earlier reduction as a whole.
TEST(SceneOptimizer, ACancelLeavesTheSceneAsItWas) {
    CTestScene test{MakeBall(20), MakeBall(30)};
    bool cancelled;
    test.optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    const int before = test.CountAll();
    struct {
        int polls = 0, meshes = 0;
    } seen;
    // The callback captures nothing and gets its counters through the data pointer. It notes the
    // mesh index as it is reported and answers the first cancel poll at index 1 with true.
    test.optimizer.SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo& info, void* data) {
            auto& counts = *static_cast<decltype(seen)*>(data);
            if (message & PROGRESS_MESH_POS) counts.meshes = info.meshIndex;
            return (message & PROGRESS_CANCEL) && counts.meshes == 1 && ++counts.polls > 0;
        },
        &seen);
    EXPECT_EQ(test.optimizer.Optimize(0.01, cancelled, SIZE_FACES | SIZE_BY_RATIO), 0);
    EXPECT_TRUE(cancelled);
    EXPECT_EQ(test.CountAll(), before);
    EXPECT_EQ(test.optimizer.GetOptimisationRatio(), 1);

    // Without the callback the next run can finish, which shows that the optimizer still works
    // after a cancel: a tenth of 4800 + 10800 is 1560.
    test.optimizer.SetProgressCallback(nullptr, nullptr);
    test.optimizer.Optimize(0.1, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_NEAR(test.CountAll(), 1560, 4);
}

TEST(SceneOptimizer, SetsTheLevelOfAWholeScene) {
    CTestScene test{MakeBall(20), MakeSheet(20), MakeBall(5)};
    test.optimizer.SetFlag(SCENEOPTIMIZER_OBJECT_RATIO, true);
    bool cancelled;
    test.optimizer.Optimize(0, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    C3DScene* const levels = test.optimizer.GetScene(GETSCENE_MULTIRES_LIVE);
    ASSERT_TRUE(levels);
    EXPECT_EQ(test.optimizer.GetMultiresolutionInfo(MRINFO_MAX_FACES), 5900);
    test.optimizer.SetMultiresolutionRatio(0, 1000, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    EXPECT_NEAR(test.optimizer.GetMultiresolutionInfo(MRINFO_CURRENT_FACES), 1000, 2);
    // The live scene is held by a plain pointer, but a copy belongs to the caller, hence the CRef.
    // It must have as many faces as the level set at that moment.
    const CRef<C3DScene> frozen(test.optimizer.GetScene(GETSCENE_MULTIRES | GETSCENE_COPY));
    EXPECT_EQ(frozen->GetFaceNbr(), test.optimizer.GetMultiresolutionInfo(MRINFO_CURRENT_FACES));
}

// The sheet is replaced by a single quadrangle, so the face count tells where a result came from:
// 1 is the untouched polygon, 2 are the triangles of the levels.
TEST(SceneOptimizer, WhatIsNotReducedKeepsItsPolygons) {
    CTestScene test{MakeBall(20), MakeSheet(1)};
    auto* const sheet =
        static_cast<C3DExtObject*>(test.scene->GetRightNode(test.scene->GetChildNode())->GetBaseObject());
    auto* const quadrangle = new C3DFaceList;
    quadrangle->SetSize(1, 4);
    CFace face;
    quadrangle->GetFace(0, face);
    face.SetQuadrangle(0, 1, 3, 2);
    sheet->SetFaceList(quadrangle);
    test.optimizer.SetFlag(SCENEOPTIMIZER_LEAST_MOVEMENT, true);
    ASSERT_TRUE(test.optimizer.ComputeLevels());
    const auto getSheet = [&] {
        const CRef<C3DScene> result(test.optimizer.GetScene(GETSCENE_MULTIRES | GETSCENE_COPY));
        const C3DGeomObject& copy = *result->GetRightNode(result->GetChildNode())->GetGeomObject();
        EXPECT_NE(copy.GetPointList(), sheet->GetPointList()) << "whoever gets a copy may edit it";
        return copy.GetFaceNbr();
    };
    test.optimizer.SetMultiresolutionRatio(0, 1000, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    EXPECT_EQ(getSheet(), 1);
    // An edit that the levels don't know of must not get in.
    for (CPoint& point : sheet->GetPointList()->GetPoints()) point.x += 5;
    EXPECT_EQ(getSheet(), 2);
}

// With the progressive flag the large ball keeps the requested 0.3 but the small one 0.8, so the
// total is 1440 + 960 = 2400 and not 0.3 of all 6000.
TEST(SceneOptimizer, SparesSmallObjects) {
    CTestScene test{MakeBall(20), MakeBall(10)}; // the second has a quarter of the points
    test.optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, true);
    test.optimizer.LockInitialization();
    test.optimizer.UnlockInitialization();
    bool cancelled;
    test.optimizer.Optimize(0.3, cancelled, SIZE_FACES | SIZE_BY_RATIO);
    EXPECT_NEAR(test.CountAll(), 4800 * 0.3 + 1200 * 0.8, 6);
}

// An instance counts once for each place it stands in: 4800 + 1200 + 1200 = 7200. An even split of
// 3000 would leave the small ball 500 faces, so more than 600 shows that it was spared while the
// total still holds.
TEST(SceneOptimizer, SparesSmallObjectsWithinACount) {
    CTestScene test{MakeBall(20), MakeBall(10)};
    auto* instance = new C3DSceneNode; // the small one once more
    instance->SetObject(test.scene->GetRightNode(test.scene->GetChildNode())->GetBaseObject()->Copy(COPY_INSTANCE));
    test.scene->AddNode(nullptr, instance);
    test.optimizer.SetFlag(SCENEOPTIMIZER_PROGRESSIVE, true);
    test.optimizer.LockInitialization();
    test.optimizer.UnlockInitialization();
    bool cancelled;
    const int removed = test.optimizer.Optimize(3000, cancelled, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    EXPECT_NEAR(test.CountAll(), 3000, 4);
    EXPECT_EQ(removed, 7200 - test.CountAll());
    EXPECT_GT(instance->GetGeomObject()->GetFaceNbr(), 600); // more than its share
    ASSERT_TRUE(test.optimizer.ComputeLevels());
    test.optimizer.SetMultiresolutionRatio(0, 3000, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    // Counts faces per placement as well, so the instanced ball enters twice, as it does in the
    // requested 3000.
    EXPECT_NEAR(test.optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES), 3000, 4);
}

// Asked for nothing at all, a box on its own stops at 4 faces, the fewest that enclose a volume.
// With two boxes each may go down to 2, which also makes 4, and the levels must end at the same
// totals as the direct reduction.
TEST(SceneOptimizer, KeepsASolidThatIsAllOfItsModel) { // others would cost the rest of the scene its faces
    const CTestMesh box = MakeBall(1);
    for (const bool isAlone : {true, false}) {
        CTestScene test{box, isAlone ? CTestMesh() : box};
        bool cancelled;
        test.optimizer.Optimize(0, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        const int faces = test.CountAll();
        EXPECT_EQ(faces, 4) << isAlone; // two for each of two
        test.optimizer.ComputeLevels();
        test.optimizer.SetMultiresolutionRatio(0, 0, SIZE_FACES | SIZE_BY_RATIO);
        EXPECT_EQ(test.optimizer.GetPlacedLevelInfo(MRINFO_CURRENT_FACES), faces) << isAlone;
    }
}

// Copies the scene through the plain creator, so its meshes are of another class than those
// CTestScene was given. Of 192 faces half go, which is why the number removed and the number left
// are both 96.
TEST(SceneOptimizer, ReducesMeshesOfAnyClass) {
    const CTestScene test{MakeBall(4)};
    C3DOmbrevaxObjectCreator plain(OBJECTCREATOR_PLAIN);
    const CRef<C3DScene> scene(test.scene->Copy(0, nullptr, &plain));
    CSceneOptimizer optimizer;
    optimizer.SetScene(*scene, false);
    bool cancelled;
    EXPECT_EQ(optimizer.Optimize(0.5, cancelled, SIZE_FACES | SIZE_BY_RATIO), 96);
    EXPECT_EQ(scene->GetFaceNbr(), 96);
}

TEST(ObjectCreator, ConvertsMeshesOnce) {
    CTestScene test{MakeBall(3)};
    auto* plain = new C3DSceneNode;
    C3DObjectCreator creator;
    plain->SetObject(creator.GetNewPolygonalObject());
    test.scene->AddNode(nullptr, plain);
    // The order matters: the plain mode converts nothing, the second converts the one added mesh,
    // and the third then finds nothing left to convert. The comparison yields 1 for the second
    // mode and 0 for the others.
    for (const auto mode : {OBJECTCREATOR_PLAIN, OBJECTCREATOR_SHARE_POINTS, OBJECTCREATOR_COPY_POINTS}) {
        C3DOmbrevaxObjectCreator engine(mode);
        EXPECT_EQ(test.scene->ConvertToType(nullptr, &engine), mode == OBJECTCREATOR_SHARE_POINTS);
    }
    EXPECT_TRUE(dynamic_cast<C3DExtObject*>(plain->GetBaseObject()));
}
