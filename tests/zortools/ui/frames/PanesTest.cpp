/*
 * Drives splitter, rebar and frame panel with simulated mouse and key input and checks the
 * resulting sizes, visibility and notifications. The widgets are shown first, and Settle runs
 * where a layout must be finished before it is measured. The last test hands a frame holding all
 * of these panes to CheckDialog.
 */
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/ui/frames/TestFrame.h"
#include "zortools/ui/controls/CustomStatic.h"
#include "zortools/ui/frames/CustomReBar.h"
#include "zortools/ui/frames/CustomSplitterWnd.h"
#include "zortools/ui/frames/FramePanel.h"

#include <QListWidget>
#include <QMessageBox>
#include <QToolButton>
#include <gtest/gtest.h>

namespace {

class CPanelWithButtons : public CFramePanel {
public:
    int GetButtonNbr() override { return 3; }
    // Button 1 gets an empty icon, which leaves it without a button in the caption, while 0 and 2
    // keep theirs.
    QIcon LoadButtonBitmap(int button) override {
        return button == 1 ? QIcon() : CFramePanel::LoadButtonBitmap(button);
    }
    void OnPushButton(int button) override { pushed.push_back(button); }
    std::vector<int> pushed;
};

TEST(Splitter, TellsOfAcceptedDragsAndKeepsAConstraint) {
    CTestFrame frame;
    auto* splitter = new CCustomSplitterWnd(nullptr, Qt::Vertical);
    QWidget *top = new QWidget(splitter), *bottom = new QWidget(splitter);
    splitter->setSizes({100, 100});
    frame.setCentralWidget(splitter);
    int told = 0;
    QObject::connect(&frame, &CTestFrame::SplitterSizeChanged, [&] { told++; });
    Show(frame);

    const int start = top->height();
    QWidget* bar = splitter->handle(1);
    Drag(bar, {20, 4}, {20, 44});
    // A drag given up with Escape must neither move the bar nor send a signal, so the height stays
    // at start + 40 and told stays at 1.
    PressMouse(bar);
    MoveMouse(bar, QPoint(20, 60));
    PressKey(Qt::Key_Escape);
    ReleaseMouse(bar);
    EXPECT_EQ(top->height(), start + 40);
    EXPECT_EQ(told, 1);

    PressMouse(bar);
    CModalAnswers answers;
    // The answer is queued before the box opens, because warning blocks until the box closes. The
    // bar is still pressed at that point and must have let go of the keyboard, or the box would
    // get no keys.
    answers.Then([](QWidget& box) {
        EXPECT_FALSE(QWidget::keyboardGrabber());
        box.close();
    });
    QMessageBox::warning(&frame, "Picture", "This picture is damaged.");
    ReleaseMouse(bar);

    splitter->SetConstraintHeight(1, 120);
    frame.showNormal();
    frame.resize(300, 500);
    Settle();
    Drag(bar, {20, 4}, {20, 44});
    // The bar takes 9 pixels and the constrained lower pane 120. With a splitter 500 high, 371
    // would remain for the upper pane, whatever the drag asks for.
    const int rest = splitter->height() - 9 - 120;
    EXPECT_EQ(splitter->sizes(), QList<int>({rest, 120}));
    EXPECT_EQ(told, 2);

    frame.SetActiveView(top);
    auto* other = new QWidget;
    // The replaced pane was the active view, so each substitute must become active in turn, take
    // over the same height and leave only itself visible.
    for (QWidget* shown : {other, top}) {
        splitter->SubstituteView(0, 0, shown);
        Settle();
        EXPECT_EQ(frame.GetActiveView(), shown);
        EXPECT_EQ(shown->height(), rest);
        EXPECT_EQ(bottom->y(), rest + 9);
        EXPECT_NE(top->isVisible(), other->isVisible());
    }
}

TEST(ReBar, ClicksPassTheRoomOn) {
    CCustomVReBar bar;
    bar.resize(250, 400);
    QWidget* lists[3];
    for (int i = 0; i < 3; i++) EXPECT_EQ(bar.AddNewBar(lists[i] = new QListWidget, L"Band", BAND_FULL_HEIGHT), i);
    Show(bar);
    EXPECT_NEAR(bar.GetBandLength(0), bar.GetBandLength(2), 2);
    // Clicks a band's caption and returns one letter per list, where O means at least 20 pixels
    // high. "-O-" thus says that only the middle band is open.
    const auto click = [&](int band) {
        Click(lists[band]->parentWidget(), QPoint(50, 5));
        std::string open;
        for (const QWidget* list : lists) open += list->height() >= 20 ? 'O' : '-';
        return open;
    };
    // Clicking a closed band opens it and closes the others. Clicking an open one passes its room
    // to the next band, or from the last band to the one before.
    EXPECT_EQ(click(1), "-O-");
    EXPECT_EQ(click(1), "--O");
    EXPECT_EQ(click(2), "-O-");
    bar.SetBandLength(0, 150);
    EXPECT_EQ(bar.GetBandLength(0), 150);

    EXPECT_TRUE(bar.RemoveBar(lists[0]));
    // A second removal must fail, and the removed list must be hidden. The || demands both at
    // once.
    EXPECT_FALSE(bar.RemoveBar(lists[0]) || lists[0]->isVisible());
    // Later bands move up after a removal, so the third list is now at 1 and the list added again
    // gets 2.
    EXPECT_EQ(bar.FindBar(lists[2]), 1);
    EXPECT_EQ(bar.AddNewBar(lists[0], L"Again", 0), 2);
    Settle();
    EXPECT_TRUE(lists[0]->isVisible());
}

TEST(FramePanel, ReportsItsButtons) {
    CPanelWithButtons panel;
    ASSERT_TRUE(panel.Create());
    panel.resize(300, 200);
    Show(panel);
    auto* caption = panel.findChild<CNamedWindow*>();
    EXPECT_FALSE(caption->GetButton(1));
    // Higher button numbers lie further to the left.
    EXPECT_LT(caption->GetButton(2)->x(), caption->GetButton(0)->x());
    panel.SetButtonState(2, BUTTON_PRESSED, true);
    Click(caption->GetButton(2));
    EXPECT_TRUE(caption->GetButton(2)->isChecked());
    // Releasing outside the button cancels the press, so this drag adds nothing to pushed.
    Drag(caption->GetButton(0), {5, 5}, {5, 100});
    DoubleClick(caption, QPoint(10, 10));
    EXPECT_EQ(panel.pushed, std::vector({2, CFramePanel::kCaptionDoubleClick}));
}

TEST(Panes, FitInEveryLook) {
    CheckDialog("frame", [] {
        auto frame = std::make_unique<CTestFrame>();
        auto* splitter = new CCustomSplitterWnd;
        auto* bar = new CCustomVReBar(splitter);
        for (const wchar_t* name : {L"Images", L"Objects", L"Materials"})
            bar->AddNewBar(new QWidget, name, BAND_FULL_HEIGHT);
        auto* panel = new CFramePanel(splitter);
        auto* text = new CCustomStatic;
        text->SetWindowText(
            L"A <b>bold</b> word, a <font color=\"blue\">blue</font> one and a <a href=\"hlp:1\">link</a>.");
        panel->setCentralWidget(text);
        panel->Create();
        panel->SetName(L"Notes");
        frame->setCentralWidget(splitter);
        return frame;
    });
}

}
