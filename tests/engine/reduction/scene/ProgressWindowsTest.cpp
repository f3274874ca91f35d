#include "engine/reduction/scene/SceneOptimizer.h"
#include "tests/engine/reduction/TestMeshes.h"

#include <gtest/gtest.h>

namespace {

/// Windows whose Cancel is pressed as soon as a bar has moved.
struct CImpatientUser : CUserInterface {
    struct CDialog : CProgressWindow {
        // Counts itself in and out, so open returns to 0 only when each window has been destroyed.
        explicit CDialog(CImpatientUser& user) : user(user) { ++user.open; }
        ~CDialog() override { --user.open; }
        bool SetPos(int, bool) override { return hasMoved = true; }
        bool CheckCancelButton() override { return hasMoved; }
        CImpatientUser& user;
        bool hasMoved = false;
    };

    // Registers for its own lifetime. The destructor must take the pointer back, or later windows
    // would be asked of an object that is gone.
    CImpatientUser() { SetUserInterface(this); }
    ~CImpatientUser() override { SetUserInterface(nullptr); }
    std::unique_ptr<CProgressWindow> OpenProgress(unsigned mode, CWnd*, const CString&, const CString&) override {
        modes.push_back(mode);
        return std::make_unique<CDialog>(*this);
    }
    std::unique_ptr<CInfoWindow> OpenInfoBox(CWnd*, const CString&) override {
        ++boxes;
        return std::make_unique<CInfoWindow>();
    }

    std::vector<unsigned> modes;
    int open = 0, boxes = 0;
};

TEST(ProgressWindows, OpenByThemselvesAndCancel) {
    for (const int objects : {1, 2}) {
        // A new user for each round starts the counts at zero.
        CImpatientUser user;
        const CRef<C3DScene> scene(new C3DScene);
        for (int i = 0; i < objects; ++i) {
            auto* node = new C3DSceneNode;
            node->SetObject(MakeSheet(60).Make().Detach());
            scene->AddNode(nullptr, node);
        }
        CSceneOptimizer optimizer;
        optimizer.SetScene(*scene, false);
        // Opens the outer scope, so the change of the mode falls inside it and must not bring up a
        // second box.
        optimizer.ShowInformation(true);
        optimizer.SetOptimizeMode(OPTIMIZE_PROTECT_BORDERS);
        optimizer.ShowInformation(false);
        EXPECT_EQ(user.boxes, 1); // nested scopes share it

        bool cancelled;
        optimizer.Optimize(0.1, cancelled, SIZE_FACES | SIZE_BY_RATIO);
        EXPECT_TRUE(cancelled);
        // Expects exactly one window for the run, whose mode differs between one object and
        // several.
        EXPECT_EQ(user.modes, std::vector{objects == 1 ? 0x18000u : 0x1C000u});
        EXPECT_EQ(user.open, 0);
    }
    // Without a window behind it the callback must not ask for a cancel, even when the message
    // carries that bit.
    EXPECT_FALSE(CSceneOptimizer::DefaultProgressCallback(PROGRESS_CHANNEL_DIALOG | PROGRESS_CANCEL, {}, nullptr));
}

}
