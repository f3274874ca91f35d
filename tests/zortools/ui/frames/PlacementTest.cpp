// These also run on a real desktop: see tests/OnDesktop.sh.

#include "tests/windows/Driver.h"
#include "tests/zortools/ui/frames/TestFrame.h"
#include "zortools/ui/drawing/Screens.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QElapsedTimer>
#include <QMenuBar>
#include <gtest/gtest.h>

namespace {

// Forgets the saved section before and after each test, so that no test starts from a place that
// another one left.
struct Placement : testing::Test {
    Placement() { CTestFrame::Forget(); }
    ~Placement() override { CTestFrame::Forget(); }

    void Restart() {
        // The assignment below builds the new frame before it destroys the old one. Closing first
        // lets the old frame store its state before the new one reads it.
        if (frame) frame->close();
        frame = std::make_unique<CTestFrame>();
        Show(*frame);
    }

    static void Store(const CRect& rect, size_t size = 44) {
        // Eleven 32-bit fields make the 44 bytes, laid out like a Win32 WINDOWPLACEMENT with the
        // rectangle in the last four. A smaller size cuts the record short.
        const int32_t fields[12] = {44, 0, 1, 0, 0, 0, 0, rect.left, rect.top, rect.right, rect.bottom};
        const auto* bytes = reinterpret_cast<const std::byte*>(fields);
        WriteProfileBinary(CTestFrame::kSection, L"placement", {bytes, bytes + size});
        // Both flags are cleared so that the rectangle alone decides. A test that wants full
        // screen must set it after Store.
        CWindowPos::SetMaximized(CTestFrame::staticMetaObject, false);
        CWindowPos::SetFullScreen(CTestFrame::staticMetaObject, false);
    }

    /// A desktop answers in steps, so the state must also last a moment.
    bool Becomes(const std::function<bool()>& condition) {
        QElapsedTimer lasting;
        lasting.start();
        return WaitFor([&] {
            // Each failed poll restarts the clock. If the condition fails for the last time at 200
            // ms, the wait succeeds just after 350 ms.
            if (!condition()) lasting.start();
            return lasting.elapsed() > 150;
        });
    }
    bool StandsAt(const CRect& rect) {
        return Becomes([&] { return FromQt(frame->geometry()) == rect && !frame->isMaximized(); });
    }
    bool IsMaximized() {
        return Becomes(
            [&] { return frame->isMaximized() && !frame->isFullScreen() && frame->width() > screen.Width() - 20; });
    }
    bool FillsScreen() {
        return Becomes([&] { return frame->IsFullScreen() && frame->size() == ToQt(screen.Size()); });
    }

    const CRect screen = GetScreenRect({}), place{150, 120, 550, 420};
    std::unique_ptr<CTestFrame> frame;
};

TEST_F(Placement, ReturnsAfterRestarts) {
    Store(place);
    // The first round reads the stored record, the second what the frame itself saved.
    for (int i = 0; i < 2; i++) {
        Restart();
        EXPECT_TRUE(StandsAt(place));
    }
    const CRect moved(200, 150, 620, 400);
    frame->setGeometry(ToQt(moved));
    ASSERT_TRUE(StandsAt(moved));
    Restart();
    ASSERT_TRUE(StandsAt(moved));

    frame->showMaximized();
    ASSERT_TRUE(IsMaximized());
    Restart();
    ASSERT_TRUE(IsMaximized());
    frame->showNormal();
    // The normal rectangle must survive a restart in the maximized state.
    EXPECT_TRUE(StandsAt(moved));
}

TEST_F(Placement, FullScreenReturnsAndEndsWhereItBegan) {
    Store(place);
    Restart();
    QToolBar* unwanted = frame->addToolBar("Unwanted");
    // Hidden before full screen begins, this toolbar must still be hidden afterwards; restoring
    // must not simply show every toolbar.
    unwanted->hide();
    ASSERT_TRUE(StandsAt(place));
    frame->ToggleFullScreen();
    ASSERT_TRUE(FillsScreen());
    EXPECT_TRUE(!frame->toolbar->isVisible() && frame->menuBar()->isVisible());
    // Hiding the bars during full screen must not affect what comes back when it ends.
    frame->ShowToolbars(false, false);
    frame->showNormal(); // as the desktop's own key would
    ASSERT_TRUE(StandsAt(place));
    EXPECT_TRUE(!frame->IsFullScreen() && frame->toolbar->isVisible() && frame->statusBar()->isVisible());
    EXPECT_FALSE(unwanted->isVisible());

    frame->SetFullScreen(true);
    ASSERT_TRUE(FillsScreen());
    Restart();
    ASSERT_TRUE(FillsScreen());
    EXPECT_FALSE(frame->toolbar->isVisible());
    frame->ToggleFullScreen();
    EXPECT_TRUE(StandsAt(place));
    EXPECT_TRUE(frame->toolbar->isVisible());
}

TEST_F(Placement, FirstStartIsMaximized) {
    // One byte short of 44, the record does not count, and the frame starts as if nothing had been
    // stored.
    Store(place, 43);
    Restart();
    ASSERT_TRUE(IsMaximized());
    frame->SetFullScreen(true);
    ASSERT_TRUE(FillsScreen());
    Restart();
    ASSERT_TRUE(FillsScreen());
    frame->SetFullScreen(false);
    EXPECT_TRUE(IsMaximized());
}

TEST_F(Placement, ComesBackFromAMonitorThatIsGone) {
    // Both places are 400 pixels or wider. On a screen ending at 1920 the first spans 1821 to
    // 2221, so only a strip of 99 pixels would show; the second lies wholly at negative
    // coordinates.
    for (const CRect lost : {CRect(screen.right - 99, 50, screen.right + 301, 350), CRect(-9000, -5000, -4000, -10)}) {
        // The old frame goes before Store, since closing it in Restart could overwrite the record.
        frame.reset();
        Store(lost);
        Restart();
        EXPECT_TRUE(Becomes([&] { return screen.Contains(FromQt(frame->geometry())); }));
    }
    frame.reset();
    Store({5000, 0, 5400, 300});
    CWindowPos::SetFullScreen(CTestFrame::staticMetaObject, true);
    Restart();
    EXPECT_TRUE(FillsScreen());
}

TEST_F(Placement, StaysOnAScreenThatIsSmallerThanItsPlaceOrSize) {
    const auto isOnScreen = [&] {
        constexpr int kBorder = 10;
        const QRect place = frame->geometry();
        return place.right() < screen.right + kBorder && place.bottom() < screen.bottom + kBorder;
    };
    // On a 1920 by 1080 screen this is a 1920 by 1070 frame at (100, 100), which reaches 100
    // pixels past the right edge and 90 past the bottom.
    Store({100, 100, 100 + screen.Width(), 90 + screen.Height()});
    Restart();
    EXPECT_TRUE(Becomes(isOnScreen));
    frame.reset();
    // The stored width of 200 ends 10 pixels before the edge. The minimum width of 400 would push
    // the frame 190 past it unless it moves left.
    Store({screen.right - 210, 100, screen.right - 10, 300});
    // Restart would show the frame at once, but the wide widget must be in place before that.
    frame = std::make_unique<CTestFrame>();
    auto* const wide = new QWidget;
    wide->setMinimumWidth(400);
    frame->setCentralWidget(wide);
    Show(*frame);
    EXPECT_TRUE(Becomes([&] { return frame->width() == 400 && isOnScreen(); }));
}

TEST_F(Placement, InnerFrameTakesItsParentAlong) {
    Store(place);
    Restart();
    auto* inner = new CCustomFrameWnd(frame.get());
    // A QMainWindow is a window of its own even with a parent; this flag turns it into an embedded
    // pane.
    inner->setWindowFlags(Qt::Widget);
    inner->Create();
    frame->setCentralWidget(inner);
    inner->ToggleFullScreen();
    ASSERT_TRUE(FillsScreen());
    inner->ToggleFullScreen();
    ASSERT_TRUE(StandsAt(place));

    frame->SetFullScreen(true);
    // The toggle must go by the outer frame's state: off, then on again. A separate flag in the
    // inner frame would start at off and end with full screen left.
    for (int i = 0; i < 2; i++) inner->ToggleFullScreen();
    EXPECT_TRUE(FillsScreen());
}

TEST_F(Placement, ActivationTogglesBetweenFrontAndMinimized) {
    Store(place);
    Restart();
    // The frame is already in front, so activating it minimizes it; the second call brings it
    // back.
    ActivateWindow(frame.get(), true, true);
    ASSERT_TRUE(Becomes([&] { return frame->isMinimized(); }));
    ActivateWindow(frame.get(), true, true);
    EXPECT_TRUE(Becomes([&] { return !frame->isMinimized() && frame->isActiveWindow(); }));
}

}
