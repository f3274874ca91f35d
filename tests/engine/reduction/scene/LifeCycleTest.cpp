/*
 * Runs one optimizer through reductions, setting changes, edits of its object and changes of
 * flags, and checks the face counts after each step. The fixture builds a scene with one node and
 * hands it to the optimizer, while a plain pointer to the object lets the tests look at the mesh
 * or change it behind the optimizer's back. A progress callback records the messages and can ask
 * for a cancel. Several tests depend on the order of their steps, since a result that was applied
 * or an edit is the starting point of what follows.
 */
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "tests/engine/reduction/TestMeshes.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// An optimizer with one textured sheet of 200 faces, half of which have material 1.
class LifeCycle : public testing::Test {
protected:
    LifeCycle() {
        CTestMesh mesh = MakeSheet(10, [](float x, float y) { return 0.2f * std::sin(3 * x) * y; });
        // The comparison gives 1 for faces 0 to 99 and 0 for the rest, so taking material 1 out
        // leaves exactly 100 faces selected.
        for (size_t f = 0; f < mesh.faces.size(); ++f) mesh.materials.push_back(f < 100);
        // The coordinates give the object a texture channel, without which the tests of
        // OPTIMIZE_KEEP_UV and of the UVW tolerance would have nothing to act on.
        mesh.texture = [](const CPoint& p, int) { return CUVWPoint(p.x, p.y, 0); };
        // Detach gives up the reference, which the node then takes over. The pointer kept here is
        // good only as long as the node holds the object.
        object = mesh.Make().Detach();
        auto* node = new C3DSceneNode;
        node->SetObject(object);
        auto* scene = new C3DScene;
        scene->AddNode(nullptr, node);
        optimizer.SetScene(*scene, true);
        // Installed after SetScene, so the messages of setting the scene are not in the list. It
        // asks for a cancel only if the message has the PROGRESS_CANCEL bit and the test has set
        // cancels, since & binds more tightly than &&.
        optimizer.SetProgressCallback(
            [](unsigned message, const OmbrevaxProgressInfo& info, void* data) {
                auto& test = *static_cast<LifeCycle*>(data);
                test.messages.push_back(message);
                test.last = info;
                return message & PROGRESS_CANCEL && test.cancels;
            },
            this);
    }

    // Returns the number of faces taken away, while the ratio is the share to keep: 200 minus the
    // result is what is left.
    int Optimize(double ratio) { return optimizer.Optimize(ratio, cancelled, SIZE_FACES | SIZE_BY_RATIO); }
    int CountMarked() const { return object->GetFaceList()->GetNumberOfFaces(_FACE_PROPERTIES(FACE_LEFT_OUT), true); }

    CSceneOptimizer optimizer;
    // Not owned here, see the constructor.
    C3DExtObject* object;
    std::vector<unsigned> messages;
    OmbrevaxProgressInfo last;
    bool cancels = false, cancelled = false;
};

}

TEST_F(LifeCycle, AKeptOriginalOutlivesApplying) {
    // The round that keeps the original must come first. The other one replaces the 200 faces for
    // good, and a round after it would start from the reduced mesh.
    for (const bool keeps : {true, false}) {
        optimizer.SetFlag(SCENEOPTIMIZER_KEEP_ORIGINAL, keeps);
        const int left = 200 - Optimize(0.5);
        EXPECT_EQ(optimizer.GetScene(GETSCENE_APPLY)->GetFaceNbr(), left);
        EXPECT_EQ(optimizer.GetScene(GETSCENE_SHOW_ORIGINAL)->GetFaceNbr(), keeps ? 200 : left);
        // A ratio of 1 asks for the full model, which shows what the optimizer now takes for it:
        // 200 faces, or the applied result.
        Optimize(1);
        EXPECT_EQ(optimizer.GetScene(0)->GetFaceNbr(), keeps ? 200 : left);
    }
}

TEST_F(LifeCycle, MarksFollowTheFlagAndTheSettings) {
    optimizer.LoadFlags(SCENEOPTIMIZER_SHOW_SELECTED);
    optimizer.SelectMaterial(nullptr, 1, false);
    // The marks appear with the setting itself, before any reduction has run.
    EXPECT_EQ(CountMarked(), 100);
    Optimize(0.5);
    EXPECT_GE(CountMarked(), 100);
    optimizer.SelectMaterial(nullptr, 1, true);
    EXPECT_EQ(CountMarked(), 0);

    optimizer.ShowSelectedFaces(false);
    optimizer.SelectMaterial(nullptr, 1, false);
    const int left = 200 - Optimize(0.5);
    EXPECT_EQ(CountMarked(), 0);
    // The marks must come back without a new reduction and without a fall back to 200 faces,
    // although the result has been declared invalid.
    object->InvalidateOptimization();
    optimizer.ShowSelectedFaces(true);
    EXPECT_GE(CountMarked(), 100);
    EXPECT_EQ(object->GetFaceNbr(), left) << "marking changes no level";
}

TEST_F(LifeCycle, ANewMeshEndsTheOldResult) {
    Optimize(0.5);
    // Has 3 * 3 squares of two faces each, which are the 18 expected below.
    const auto other = MakeSheet(3).Make();
    // Share and Detach hand over a reference beside the one that the other object holds, so both
    // can release the lists at the end.
    object->SetPointList(CRef<C3DPointList>::Share(other->GetPointList()).Detach());
    object->SetFaceList(CRef<C3DFaceList>::Share(other->GetFaceList()).Detach());
    object->PrepareDisplayedObject(true);
    EXPECT_EQ(object->GetFaceNbr(), 18);
    // A count carried over from the old mesh would still be about 100 here.
    EXPECT_EQ(object->GetRemovedFacesNumber(), 0);
}

TEST_F(LifeCycle, AnEditInPlaceCountsInTheNextReduction) {
    Optimize(0.5);
    // Makes the reduced mesh the model, so that the edit below starts from it and not from the 200
    // faces.
    optimizer.GetScene(GETSCENE_APPLY);
    const int left = object->GetFaceNbr();
    object->OwnContent();
    // The flag alone takes no face away. Clean does, which is why the count falls by ten only
    // after it.
    for (unsigned face = 0; face < 10; face++) object->GetFaceList()->SetFaceFlags(face, FACE_INVALID, true);
    object->Clean();
    EXPECT_EQ(object->GetFaceNbr(), left - 10);
    // Asking for everything must give the edited mesh. A copy from before the edit would bring the
    // ten faces back.
    Optimize(1);
    EXPECT_EQ(object->GetFaceNbr(), left - 10);
    object->MergeCoplanarFaces(0.5, CHANNEL_ALL); // gives it other faces for these points
    const int merged = object->GetFaceNbr();
    // Merging must really take faces away, or the last check could not tell the merged mesh from
    // the one before.
    EXPECT_LT(merged, left - 10);
    Optimize(1);
    EXPECT_EQ(object->GetFaceNbr(), merged);
}

TEST_F(LifeCycle, AnEditInPlaceCountsWhateverComesNext) {
    // Each step is a different way into the optimizer after an edit, and each has to notice the
    // edit by itself.
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"merging", [&] { MergeBefore(optimizer, {}, true); }},
        {"settings", [&] { ApplySettings(optimizer, {}); }},
        {"the scene as it is", [&] { optimizer.GetScene(0); }},
    };
    // The edits add up: one face goes in each round, so the counts are 199, 198 and 197. A step
    // that returned to an older mesh would show a higher number.
    for (int left = 200; const auto& [name, step] : steps) {
        object->OwnContent();
        object->GetFaceList()->SetFaceFlag(0, FACE_INVALID, true);
        object->Clean();
        step();
        EXPECT_EQ(object->GetFaceNbr(), --left) << name;
    }
    object->OwnContent();
    object->GetChannels()->RemoveChannels(CHANNEL_UVW, 0, true);
    // No step comes between this question and the removal, so the answer cannot come from what was
    // known before.
    EXPECT_FALSE(optimizer.ContainUVWInfo());
}

TEST_F(LifeCycle, SharesAreThoseOfTheModelHoweverOftenItIsPrepared) {
    CReductionSettings settings;
    // The shares below ask for 80, 50, 20 and 60 faces. These are fewer than 84, so they can be
    // reached with merging too. If a share were taken of the merged mesh, 0.4 would leave about 34
    // faces instead of 80.
    for (const float distance : {-1.0f, 0.21f}) { // which leaves 84 faces
        settings.mergeDistance = distance;
        // The last share is larger than the one before, so faces must also come back.
        for (const double share : {0.4, 0.25, 0.1, 0.3}) {
            MergeBefore(optimizer, settings, true);
            ApplySettings(optimizer, settings);
            Optimize(share);
            EXPECT_NEAR(optimizer.GetScene(0)->GetFaceNbr(), 200 * share, 2) << distance;
        }
    }
}

TEST_F(LifeCycle, AChangedSettingTakesTheReductionBack) {
    const int removed = Optimize(0.5);
    optimizer.SetVCTolerance(5); // there are no colours
    EXPECT_EQ(optimizer.GetRemovedFacesNumber(), removed);
    // The sheet has a texture, so this tolerance matters and the old result no longer fits it. The
    // faces return at once, without another call of Optimize.
    optimizer.SetUVWTolerance(0.01f);
    EXPECT_EQ(object->GetFaceNbr(), 200);
    EXPECT_EQ(optimizer.GetRemovedFacesNumber(), 0);
    EXPECT_EQ(optimizer.GetRemovedPointsNumber(), 0);
}

TEST_F(LifeCycle, AnObjectThatIsLeftOutLaterLosesItsReduction) {
    object->GetNode()->SetFlag(NODE_HIDDEN, true);
    // With the flag the hidden node takes part. Without it, below, the object drops out, and its
    // earlier reduction must not stay behind.
    optimizer.SetFlag(SCENEOPTIMIZER_HIDDEN_NODES, true);
    EXPECT_NEAR(Optimize(0.5), 100, 1);
    optimizer.SetFlag(SCENEOPTIMIZER_HIDDEN_NODES, false);
    EXPECT_EQ(Optimize(0.9), 0);
    EXPECT_EQ(object->GetFaceNbr(), 200);
}

TEST_F(LifeCycle, AnObjectCountsAsHiddenOnlyIfAllItsNodesAre) {
    const CRef<C3DScene> scene(new C3DScene);
    const CRef<C3DExtObject> ball = MakeBall(4).Make();
    // The one visible node stands in the middle, so neither the first nor the last node can decide
    // for the object.
    for (const bool isHidden : {true, false, true}) {
        auto* node = new C3DSceneNode;
        // The copy of the reference goes to the node, while ball keeps its own for the checks.
        node->SetObject(CRef(ball).Detach());
        node->SetFlag(NODE_HIDDEN, isHidden);
        scene->AddNode(nullptr, node);
    }
    CSceneOptimizer withoutHidden;
    withoutHidden.SetScene(*scene, false);
    EXPECT_EQ(Reduce(*ball, 0.5), 96);
    bool cancelled = false;
    // The 48 faces are meant for the whole scene. If the two hidden nodes took their share, the
    // ball would get about 16.
    withoutHidden.Optimize(48, cancelled, SIZE_FACES | SIZE_BY_COUNT | SIZE_OF_SCENE);
    EXPECT_EQ(ball->GetFaceNbr(), 48) << "the hidden ones don't count";
}

TEST_F(LifeCycle, AChannelThatIsNotKeptGoesAtEveryLevel) {
    optimizer.SetOptimizeMode(nullptr, OPTIMIZE_KEEP_UV, false);
    // A ratio of 1 takes no face away, yet the channel must be gone there too.
    for (const double ratio : {1.0, 0.5}) {
        Optimize(ratio);
        EXPECT_EQ(object->GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 0) << ratio;
    }
    optimizer.SetOptimizeMode(nullptr, OPTIMIZE_KEEP_UV, true);
    // The channel comes back, so leaving it out must not touch the model itself.
    Optimize(1);
    EXPECT_EQ(object->GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 1);
}

TEST_F(LifeCycle, PreparationCanBeCancelled) {
    cancels = true;
    EXPECT_EQ(Optimize(0.5), 0);
    EXPECT_TRUE(cancelled);
    EXPECT_THAT(messages, ElementsAre(0x12, 0x102, 0x42, 0x22)) << "no reduction began";
    cancels = false;
    // The same optimizer must work again after the cancel, with nothing left of the run that was
    // broken off.
    EXPECT_NEAR(Optimize(0.5), 100, 1);
}

TEST_F(LifeCycle, HostsSendProgressThroughTheOptimizer) {
    optimizer.LockInitialization();
    optimizer.ShowInformation(true);
    optimizer.SetProgressMeshRange(7);
    optimizer.SetMeshPos(3);
    optimizer.UnlockInitialization();
    optimizer.ShowInformation(true);
    optimizer.ShowInformation(false, 3169);
    EXPECT_THAT(messages, ElementsAre(0x102, 0x402, 0x811, 0x21, 0x11, 0x21));
    // The info is that of the last message, so the range and the position set while the
    // initialization was locked are still reported at the end.
    EXPECT_EQ(last.status, L"Initializing optimization...");
    EXPECT_EQ(last.meshIndex, 3);
    EXPECT_EQ(last.meshCount, 7);
    EXPECT_EQ(last.threadId, GetCurrentThreadId());
}

TEST_F(LifeCycle, AnObjectOutlivesItsOptimizer) {
    const CRef<C3DScene> scene(new C3DScene);
    auto* node = new C3DSceneNode;
    const CRef<C3DExtObject> ball = MakeBall(4).Make();
    node->SetObject(CRef(ball).Detach());
    node->SetFlag(NODE_HIDDEN, true);
    scene->AddNode(nullptr, node);
    // The optimizer is gone at the end of this statement. With it goes the rule that leaves hidden
    // nodes out, so the next line can reduce the ball.
    std::make_unique<CSceneOptimizer>()->SetScene(*scene, false); // which would leave the node out
    EXPECT_EQ(Reduce(*ball, 0.5), 96);

    CSceneOptimizer second;
    // This one stays alive, so the hidden ball is left out and loses no face.
    second.SetScene(*scene, false);
    EXPECT_EQ(Reduce(*ball, 0.5), 0);
}
