/*
 * Tests how the user interface behaves with and without a CZorToolsUiScope. While the scope lives,
 * calls on its thread open real windows, which CModalAnswers closes. Calls from a worker, or after
 * the scope has ended, return a ready answer instead. The other tests watch the wait cursor around
 * a question and the dialog of a log.
 */
#include "zortools/ui/ZorToolsUi.h"

#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/ui/dialogs/CustomPropertySheet.h"

#include <QGuiApplication>
#include <gtest/gtest.h>
#include <thread>

TEST(ZorToolsUi, OnlyTheWindowsThreadGetsWindows) {
    CCustomData options;
    {
        const CZorToolsUiScope windows;
        // Returns false to be told apart from the true that comes back when no handler is asked,
        // as for 8.
        RegisterOptionsDialog(7, [](CCustomData&, CWnd*) { return false; });
        CModalAnswers answers;
        answers.Press(IDNO).Press(NOTICE_CANCEL);
        EXPECT_EQ(CMessageBox(L"<b>.obj exists", MB_YESNO), IDNO);
        EXPECT_EQ(GetUserInterface().ShowNotice(NOTICE_QUESTION, 70, L"Title", L"Text"), NOTICE_CANCEL);
        EXPECT_FALSE(GetUserInterface().ShowOptionsDialog(7, options, nullptr));
        EXPECT_TRUE(GetUserInterface().ShowOptionsDialog(8, options, nullptr));

        // The windows thread is blocked in join meanwhile, so a worker that waited for it would
        // hang. The box returns IDYES here, unlike the prepared IDNO above.
        std::jthread([&] {
            const CExWaitCursor wait;
            EXPECT_EQ(CMessageBox(L"From a worker", MB_YESNO), IDYES);
            EXPECT_EQ(GetUserInterface().ShowNotice(NOTICE_QUESTION, 70, L"Title", L"Text"), NOTICE_CANCEL);
            EXPECT_TRUE(GetUserInterface().ShowOptionsDialog(7, options, nullptr));
            EXPECT_FALSE(GetUserInterface().OpenProgress(0, nullptr, L"")->SetPos(50));
        }).join();
        EXPECT_TRUE(GetUserInterface().OpenProgress(0, nullptr, L"")->SetPos(50));

        CExWaitCursor wait;
        // The constructor already shows the cursor. Qt stacks override cursors, so a second entry
        // from this call would survive the single false below.
        wait.ShowWaitCursor(true);
        EXPECT_TRUE(QGuiApplication::overrideCursor());
        wait.ShowWaitCursor(false);
        EXPECT_FALSE(QGuiApplication::overrideCursor());
    }
    // The scope is gone, so the handler that returns false is no longer asked.
    EXPECT_TRUE(GetUserInterface().ShowOptionsDialog(7, options, nullptr));
}

TEST(ZorToolsUi, NoWaitCursorLiesOverAQuestion) {
    const CZorToolsUiScope windows;
    const CExWaitCursor wait;
    const std::function<void()> questions[] = {
        [] { CMessageBox(L"Text"); },
        [] { GetUserInterface().ShowLog(L"Text", nullptr); },
        [] { CCustomPropertySheet().DoModal(); },
        [] {
            CStringArray files;
            GetUserInterface().ChooseOpenFiles(files, 0, nullptr);
        },
    };
    for (const auto& ask : questions) {
        CModalAnswers answers;
        answers.Then([](QWidget&) {
            // The arrow lies over the wait cursor while the question is open, and the wait cursor
            // has to be back after it.
            EXPECT_EQ(QGuiApplication::overrideCursor()->shape(), Qt::ArrowCursor);
            PressKey(Qt::Key_Escape);
        });
        ask();
        EXPECT_EQ(QGuiApplication::overrideCursor()->shape(), Qt::WaitCursor);
    }
}

TEST(ZorToolsUi, ALogGetsItsDialog) {
    const CZorToolsUiScope windows;
    CIoOptions log(true);
    // The angle brackets look like a tag, and would be lost if the text were shown as markup.
    log.AddLogInfo(IoLogInfo::warning, L"The texture <wood>.png is missing.");
    CheckModalDialog("log", [&] { log.DisplayLog(IoLogInfo::warning, nullptr); });
}
