/*
 * Checks the behaviour of a main frame through CTestFrame: stored flags, command routing, nested
 * modal states, dropped files and taskbar progress. Input arrives as real Qt events or direct
 * calls, and the results are read from the frame's public state. The frame writes its settings to
 * the shared profile, so the test that changes them clears them before and after.
 */
#include "platform/ui/QtText.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"
#include "tests/zortools/ui/frames/TestFrame.h"
#include "zortools/foundation/files/Shortcut.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QApplication>
#include <QDialog>
#include <QDropEvent>
#include <QMimeData>
#include <gtest/gtest.h>

namespace {

TEST(CustomFrame, RemembersTheUpperHalfOfItsFlags) {
    CTestFrame::Forget();
    {
        CTestFrame frame;
        EXPECT_TRUE(frame.IsFlagSet(FRAME_DEFAULT_SETTINGS));
        frame.SetFlag(FRAME_DEFAULT_SETTINGS, false);
        // Sets one flag from each half of the word. Only the upper one may be stored, so the
        // profile must hold exactly 0x80000000.
        frame.SetFlag(0x80000000 | FRAME_MODIFIED, true);
    }
    // Read after the inner scope, because the settings are saved by the time the frame is gone.
    EXPECT_EQ(unsigned(GetProfileInt(CTestFrame::kSection, L"framesettings", 0)), 0x80000000);
    EXPECT_TRUE(CTestFrame().IsFlagSet(0x80000000));
    CTestFrame::Forget();
}

TEST(CustomFrame, IgnoresCommandsWhileAnotherIsActive) {
    CTestFrame frame, other;
    Show(frame);
    Show(other);
    // The other frame is active, so the command is refused, while help still gets through. A
    // dialog owned by the frame counts as the frame being active.
    EXPECT_FALSE(frame.SendCommand(CTestFrame::kOpen));
    EXPECT_TRUE(frame.SendCommand(CTestFrame::kHelpCommand));
    QDialog tool(&frame);
    Show(tool);
    EXPECT_TRUE(frame.SendCommand(CTestFrame::kOpen));
}

TEST(CustomFrame, OutlivesACommandThatThrows) {
    const CZorToolsUiScope windows;
    CTestFrame frame;
    Show(frame);
    // An exception must not travel through Qt's event handling, so it has to be caught on the way
    // and shown as a message with its text.
    frame.onCommand = [] { throw std::runtime_error("The disk is full."); };
    CModalAnswers answers;
    answers.Press(IDOK);
    frame.file->GetItem(0)->trigger();
    EXPECT_EQ(answers.GetMessages(), QStringList("The disk is full."));
}

TEST(CustomFrame, OffersNoMenuThatHidesToolbars) {
    CTestFrame frame;
    Show(frame);
    const QPoint place = frame.toolbar->rect().center();
    QContextMenuEvent event(QContextMenuEvent::Mouse, place, frame.toolbar->mapToGlobal(place));
    QApplication::sendEvent(frame.toolbar, &event);
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST(CustomFrame, ModalStatesNest) {
    CTestFrame frame, stranger;
    QDialog spared(&frame);
    spared.setProperty(CTestFrame::kNeverModal, true);
    auto gone = std::make_unique<QDialog>(&frame);
    // A lock disables the frame and those of its dialogs that exist at that moment. The tool is
    // created afterwards and stays usable until the second lock.
    frame.LockModalState();
    QDialog tool(&frame);
    EXPECT_TRUE(!frame.isEnabled() && tool.isEnabled() && spared.isEnabled() && stranger.isEnabled());
    frame.LockModalState();
    EXPECT_FALSE(tool.isEnabled());
    // Destroys a dialog that was disabled by the lock, so unlocking has to cope with a window that
    // no longer exists.
    gone.reset();
    frame.UnlockModalState();
    EXPECT_TRUE(!frame.isEnabled() && tool.isEnabled());
    // One call matches the first lock and the other is surplus. The extra one must not upset the
    // count or leave the frame disabled.
    for (int tooOften = 0; tooOften < 2; tooOften++) frame.UnlockModalState();
    EXPECT_TRUE(frame.isEnabled() && frame.file->isEnabled());
}

TEST(CustomFrame, TakesDroppedFilesOfAnyName) {
    const TemporaryFolder folder;
    // Two names of 200 characters make a path well beyond the classic Windows limit of 260.
    const CString target = folder.Write(std::string(200, 'a') + '/' + std::string(200, 'b') + ".obj", "");
    ASSERT_TRUE(CShortcut::CreateShortcut(folder.File("link.desktop"), target));
    QMimeData data;
    // Of three entries two count: the link is replaced by its target, and the web address is
    // skipped. %E9 alone is not valid UTF-8, so the name has to keep that raw byte, and %23 is a
    // "#" that must not cut the path.
    data.setData("text/uri-list", ("file://" + ToUtf8(folder.File("link.desktop")) +
                                   "\r\nhttps://example.org/a.obj\r\nfile:///caf%E9%20%231.stl\r\n")
                                      .c_str());
    CTestFrame frame;
    Show(frame);
    const auto drop = [&] {
        QDragEnterEvent enter({50, 100}, Qt::CopyAction | Qt::MoveAction, &data, {}, {});
        QDropEvent event({50, 100}, Qt::CopyAction | Qt::MoveAction, &data, {}, {});
        QApplication::sendEvent(&frame, &enter);
        QApplication::sendEvent(&frame, &event);
        // Waits for the events still pending, because the files may be handled after the drop
        // itself.
        Settle();
    };
    frame.SetFlag(FRAME_NO_DROP, true);
    drop();
    EXPECT_TRUE(frame.dropped.empty());
    frame.SetFlag(FRAME_NO_DROP, false);
    drop();
    ASSERT_EQ(frame.dropped.size(), 2u);
    EXPECT_EQ(frame.dropped[0], target);
    EXPECT_EQ(ToUtf8(frame.dropped[1]), "/caf\xE9 #1.stl");
}

TEST(CustomFrame, TaskbarShowsTheLatestJob) {
    CTestFrame frame;
    const CTaskbarProgress& button = frame.GetTaskbarList();
    // One billion of four is 25 percent; the total does not fit into a signed 32-bit integer.
    TaskbarScroller(TASKBAR_VALUE, 1, 1'000'000'000, 4'000'000'000);
    EXPECT_EQ(button.GetPercent(), 25);
    TaskbarScroller(TASKBAR_INDETERMINATE, 2, 0, 0, frame.toolbar);
    // Job 1 reports while job 2 is on show, so this does not appear. Removing job 2 brings back
    // the 25 percent from before, not 90.
    TaskbarScroller(TASKBAR_VALUE, 1, 9, 10);
    EXPECT_EQ(button.GetState(), CTaskbarProgress::State::Indeterminate);
    TaskbarScroller(TASKBAR_REMOVE, 2);
    EXPECT_EQ(button.GetPercent(), 25);
    TaskbarScroller(TASKBAR_REMOVE, 1);
    EXPECT_EQ(button.GetState(), CTaskbarProgress::State::None);
}

}
