/*
 * Checks the texts, the panes and the file dropping of the command status bar. `Scene` puts a bar
 * on a test frame and runs one interactive command, whose keys and help texts the bar then shows.
 * The tests change the command's options, hover a menu item or send drag events, and read the
 * panes back. `CTestStatusBar` supplies the two sets of panes and records the files that it is
 * given.
 */
#include "bitmapzor/commands/bars/CommandStatusBar.h"

#include "tests/bitmapzor/commands/TestFrame.h"
#include "tests/windows/DialogCheck.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QMimeData>

namespace {

class CTestStatusBar : public CCommandStatusBar {
public:
    using CCommandStatusBar::CCommandStatusBar;
    CStringArray dropped;

private:
    void SetHelpBar() override { SetPanes({{}, {StatusPane::kInfoId, 0}}); }
    // The third pane exists only in this set, and `CanDropFiles` accepts files on it alone, as
    // item 2.
    void SetOnMouseOverBar() override { SetPanes({{}, {StatusPane::kInfoId, 0}, {7, 50, true, L"Drop"}}); }
    bool CanDropFiles(int item, Qt::DropAction&, const CPoint&) override { return item == 2; }
    bool OnDropFiles(int, const CStringArray& files, Qt::DropAction&, const CPoint&) override {
        // The comma stores the files first and then returns true, which reports the drop as taken.
        return dropped = files, true;
    }
};

struct Scene {
    explicit Scene(unsigned flags) : bar(flags) {
        tool.m_access.SetAccess('R', KEY_VIRTUAL, ACCESS_TOOLBAR | ACCESS_TOOLBAR_MENU);
        tool.m_access.SetBitmap(kTestPicture);
        tool.options = OPTION_RETURN | OPTION_ESCAPE;
        // The line break in the description lets the tests see where the bar keeps it and where it
        // turns it into a blank.
        tool.help = {{HELP_DESCRIPTION, L"Cuts\nthe picture"}, {HELP_INFO, L"3 x 4"}};
        frame.Start();
        bar.Init(&frame);
        Show(frame);
        frame.RunCommand(&tool);
    }
    // Updates the help by hand, so that a test does not depend on a timer, and returns the main
    // pane's text.
    CString Refresh() { return bar.UpdateHelp(nullptr), bar.GetPaneText(0); }

    // The order of these members matters: `tool` refers to a command that `frame` owns, and `bar`
    // is destroyed before the frame it was initialised with.
    CTestFrame frame;
    CTestCommand& tool = frame.Add("&Crop", COMMAND_INTERACTIVE);
    CTestStatusBar bar;
};

}

TEST(CommandStatusBar, TwoLinesJoinTheHelpUnlessAnItemIsHovered) {
    Scene scene(STATUSBAR_TWO_LINES);
    EXPECT_EQ(scene.Refresh(), L"<b>Crop</b> - <b>R</b>\n<k>Return</k>: Validate  <k>Esc</k>: Cancel   Ready");
    EXPECT_EQ(scene.bar.GetPaneText(1), L"3 x 4");
    // Without options there are no key hints, and the description takes their place on the second
    // line.
    scene.tool.options = 0;
    EXPECT_EQ(scene.Refresh(), L"<b>Crop</b> - <b>R</b>\n Ready. Cuts the picture");

    scene.frame.menu->popup({});
    scene.frame.menu->setActiveAction(scene.frame.menu->GetItem(0));
    EXPECT_EQ(scene.bar.GetPaneText(0), L"<b>Crop - R</b> \nCuts the picture");
    EXPECT_TRUE(scene.bar.IsCommandTextLock());
    scene.frame.menu->hide();
    // The lock outlasts the hiding of the menu and goes only while events are processed, so the
    // test has to wait for it.
    EXPECT_TRUE(WaitFor([&] { return !scene.bar.IsCommandTextLock(); }));
}

TEST(CommandStatusBar, OneLineShowsItsTextsInTurn) {
    Scene scene(0);
    scene.bar.LockCommandText(); // the test is the clock
    std::set<CString> shown;
    // The set drops repeats, so 40 updates must bring up each of the three texts at least once and
    // nothing else.
    for (int tick = 0; tick < 40; ++tick) shown.insert(scene.Refresh());
    EXPECT_THAT(shown, testing::UnorderedElementsAre(CString(L"<k>Return</k>: Validate  <k>Esc</k>: Cancel  "),
                                                     CString(L"Cuts the picture"), CString(L"Ready")));
}

TEST(CommandStatusBar, ADraggedFileBringsThePanesThatTakeIt) {
    Scene scene(STATUSBAR_DROP_FILES);
    CTestStatusBar& bar = scene.bar;
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile("/a b.png")});
    // The event is taken by value and lives until its accepted flag has been read.
    const auto send = [&](auto event) { return QCoreApplication::sendEvent(&bar, &event), event.isAccepted(); };
    // One point lies at the left end, over the help, the other 5 pixels from the right end, over
    // the drop pane.
    const QPoint help(5, 8), target(bar.width() - 5, 8);
    // The enter event has to come first, since it brings up the pane that the later events aim at.
    send(QDragEnterEvent(help, Qt::CopyAction, &data, {}, {}));
    EXPECT_FALSE(send(QDragMoveEvent(help, Qt::CopyAction, &data, {}, {})));
    EXPECT_TRUE(send(QDragMoveEvent(target, Qt::CopyAction, &data, {}, {})));
    send(QDropEvent(target, Qt::CopyAction, &data, {}, {}));
    EXPECT_EQ(bar.dropped, CStringArray{L"/a b.png"});

    bar.LockTwoStateMode(true);
    // A locked bar refuses a plain switch. The unlocking switch succeeds and leads back to the two
    // panes of `SetHelpBar`.
    EXPECT_FALSE(bar.TwoStateSwitch(STATUSBAR_HELP_STATE));
    EXPECT_TRUE(bar.TwoStateSwitch(STATUSBAR_HELP_STATE, STATE_UNLOCK_AND_SWITCH));
    EXPECT_EQ(bar.GetCount(), 2);
}

TEST(CommandStatusBar, TheFrameFitsEveryLook) {
    CheckInEveryLook("command-frame", [](const WindowCheck& check) {
        Scene scene(STATUSBAR_TWO_LINES);
        scene.Refresh();
        EXPECT_GE(scene.bar.height(), 2 * scene.bar.fontMetrics().height());
        check(scene.frame);
    });
}
