/*
 * Runs progress and status windows beside a small main window and checks when they appear, whom
 * they lock and how a cancel is reported. CMainWindow offers a check box to prove whether clicks
 * get through and an edit field to prove that the focus returns. Showing a progress window takes
 * time and running events, so the tests poll for it. Marking the thread as silent affects whatever
 * follows, so the test that does so also undoes it.
 */
#include "zortools/ui/dialogs/ProgressDlg.h"

#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/ui/dialogs/InfoBox.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/PrintStatus.h"
#include "zortools/ui/dialogs/SearchFileInfo.h"

#include <QAbstractButton>
#include <QProgressBar>
#include <gtest/gtest.h>

namespace {

struct CMainWindow : QWidget {
    CMainWindow() {
        CDialogBuilder(*this).Check(100, L"Check").As(check).Edit(101).As(edit);
        Show(*this);
        edit->setFocus();
    }
    QAbstractButton* check = nullptr;
    QWidget* edit = nullptr;
};

/// Whether the window shows within twice its delay.
bool ShowsSoon(const QWidget& window) {
    // Also returns false after the full wait, which is how the tests prove that a window stays
    // away.
    return WaitFor([&] { return window.isVisible(); }, 400);
}

}

TEST(ProgressDlg, ALongJobLocksItsWindowIsCancelledAndGivesTheFocusBack) {
    CMainWindow main;
    {
        CProgressDlg progress;
        QElapsedTimer time;
        time.start();
        ASSERT_TRUE(progress.Create(&main, L"Reducing"));
        while (!progress.isVisible()) ASSERT_FALSE(progress.CheckCancelButton());
        EXPECT_GE(time.elapsed(), 199) << "a shorter job would have shown a window";
        Show(progress);
        Click(main.check);
        EXPECT_FALSE(main.check->isChecked());

        Click(progress.GetDlgItem(IDCANCEL));
        // SetPos returns false while a cancel is waiting but doesn't use it up. The first
        // CheckCancelButton does, so the second returns false, and the window stays open
        // throughout.
        EXPECT_FALSE(progress.SetPos(50));
        EXPECT_TRUE(progress.CheckCancelButton());
        EXPECT_FALSE(progress.CheckCancelButton());
        EXPECT_TRUE(progress.isVisible());
    }
    EXPECT_TRUE(WaitFor([&] { return main.edit->hasFocus(); }));
    Click(main.check);
    EXPECT_TRUE(main.check->isChecked());
}

TEST(ProgressDlg, ShowsTheTrueFractionStepByStep) {
    CProgressDlg progress(PROGRESS_ELAPSED_TIME);
    progress.Create(nullptr);
    const auto shown = [&] { return progress.GetDlgItem<QProgressBar>(progress.kMainBar)->value(); };
    // Large values expose overflow: the last offset leads to 3.83 billion, more than a signed
    // 32-bit integer holds, and must end at 100.
    progress.SetRange(1'000'000'000, 2'000'000'000);
    // 99 million of 1000 million is 9.9 percent, too small a step for the bar, so it stays at 0
    // and the call returns false.
    EXPECT_FALSE(progress.SetPos(1'099'000'000));
    EXPECT_EQ(shown(), 0);
    EXPECT_TRUE(progress.SetPos(1'500'000'000));
    EXPECT_EQ(shown(), 50);
    EXPECT_TRUE(progress.OffsetPos(330'000'000));
    // 830 of 1000 million is 83 percent. Only the first 15 characters are compared, as the seconds
    // after them vary.
    EXPECT_EQ(ToUtf8(progress.GetText(progress.kMainLabel)).substr(0, 15), "83 % - 00 mn : ");
    EXPECT_TRUE(progress.OffsetPos(2'000'000'000));
    EXPECT_EQ(shown(), 100);
    // In an empty range any position counts as complete.
    progress.SetRange(0, 0);
    EXPECT_TRUE(progress.SetPos(7));
    EXPECT_EQ(shown(), 100);
}

TEST(ProgressDlg, StaysAwayFromSilentThreadsAndFromQuestions) {
    auto main = std::make_unique<CMainWindow>();
    CProgressDlg progress;
    SetSilentThread(true);
    progress.Create(main.get());
    EXPECT_FALSE(ShowsSoon(progress));
    SetSilentThread(false);
    // Ends the first run, so that the same object can be created again.
    progress.DestroyWindow();

    CModalAnswers answers;
    // Runs while the question is open. The progress window must hold back until it is answered,
    // even though its delay has passed.
    answers.Then([&](QWidget&) {
        EXPECT_FALSE(ShowsSoon(progress));
        PressKey(Qt::Key_Return);
    });
    progress.Create(main.get());
    ShowMessageWindow({L"", L"Replace?"});
    EXPECT_TRUE(WaitFor([&] { return progress.isVisible(); }));
    main.reset(); // it outlives its parent
    EXPECT_TRUE(progress.SetPos(50));
}

TEST(ProgressDlg, OpensWhereItWasClosed) {
    for (const bool first : {true, false}) {
        CProgressDlg progress(PROGRESS_KEEP_PLACE);
        progress.Create(nullptr);
        progress.ShowWindow(true);
        // Only the first window is moved; its place is kept when it is destroyed at the end of the
        // round, and the second must open there.
        if (first) progress.move(23, 45);
        EXPECT_EQ(progress.pos(), QPoint(23, 45));
    }
}

TEST(StatusWindows, CancelClosesThemAndIsRemembered) {
    CMainWindow main;
    CSearchFileInfo search(&main);
    search.Create();
    Show(search);
    Click(main.check);
    EXPECT_FALSE(main.check->isChecked());
    PressKey(Qt::Key_Escape);
    EXPECT_TRUE(search.UserCancel() && !search.isVisible());

    CPrintStatus print(&main);
    EXPECT_FALSE(print.CheckCancelButton());
    Click(print.GetDlgItem(IDCANCEL));
    // Unlike in CProgressDlg, asking doesn't clear the cancel, and the window closes at once.
    EXPECT_TRUE(print.CheckCancelButton() && print.CheckCancelButton() && !print.isVisible());
}

TEST(StatusWindows, FitInEveryLook) {
    CheckDialog("progress", [] {
        auto progress = std::make_unique<CProgressDlg>(PROGRESS_TWO_BARS | PROGRESS_ELAPSED_TIME);
        progress->Create(nullptr, L"Reducing statue.obj");
        progress->ShowWindow(true);
        progress->SetPos(40);
        return progress;
    });
    CheckDialog("information", [] {
        auto box = std::make_unique<CInfoBox>(nullptr, L"Preparing <b>statue.obj</b>");
        box->ShowWindow(true);
        return box;
    });
    CheckDialog("print-status", [] { return std::make_unique<CPrintStatus>(); });
    CheckDialog("search", [] {
        auto search = std::make_unique<CSearchFileInfo>();
        // A path of over 300 characters checks that long text doesn't break the layout.
        search->SetText(L"/home/" + CString(L'x', 300) + L"/statue.obj");
        return search;
    });
}
