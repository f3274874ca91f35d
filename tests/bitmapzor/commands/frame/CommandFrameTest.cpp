/*
 * Exercises the command frame as a user would, with real clicks and keys on its menu, toolbar,
 * view and shortcuts. Test commands count their applications and write what reaches them to the
 * frame's log, so a test can tell which command received an input and which did not. Commands are
 * added and given their shortcuts before Start, and the frame is shown before input is sent.
 * GetStack names the tools that are running, the top one last.
 */
#include "bitmapzor/commands/bars/TransparentToolbar.h"
#include "tests/bitmapzor/commands/TestFrame.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QTest>
#include <new>

namespace {

constexpr unsigned kControl = KEY_VIRTUAL | KEY_CONTROL;

/// Adds its parameter to a number, and can be undone.
class CAddCommand : public CTestCommand {
public:
    using CTestCommand::CTestCommand;
    int total = 0;

    // Works in two ways. While undo can be stored, it adds one and files a pair of commands, with
    // -1 for undo and 1 for redo. During a replay nothing may be stored, so it just adds the
    // amount it was given: undoing from 12 adds -1 and leaves 11.
    CommandResult OnApplyCommand() override {
        int amount;
        m_parameters.GetInt(1, amount, 1);
        if (!GetCommandMgr()->CanStoreUndoRedo()) return total += amount, COMMAND_DONE;
        ++total;
        // The parameter has to be in place before the command is created from it. With the two
        // SetInt calls swapped, undo would add one and redo would take it away.
        m_parameters.SetInt(1, -1);
        auto undo = CCommandUndo::CreateUndoCommand(this);
        m_parameters.SetInt(1, 1);
        GetCommandMgr()->AddUndoRedo(std::move(undo), CCommandUndo::CreateRedoCommand(this));
        return COMMAND_DONE;
    }
};

}

TEST(CommandFrame, MenuToolbarAndShortcutRunOneCommandAndTenChangesUndo) {
    CTestFrame frame;
    auto& add = frame.Add<CAddCommand>("Add");
    add.m_access.SetAccess('A', kControl, ACCESS_TOOLBAR);
    auto& undo = frame.Add("Undo", COMMAND_SIMPLE, STATE_CANCELS_CURRENT | STATE_NAME_CHANGES);
    undo.m_access.SetAccess('Z', kControl, ACCESS_TOOLBAR);
    frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW);
    CCommandMgr& commands = frame.GetCommands();
    undo.updateState = [&] {
        // Both the enabled state and the text follow the undo list: disabled at the start, "Undo
        // Add" after the first change.
        undo.Enable(commands.GetUndo(false));
        undo.name = L"Undo " + commands.GetUndoName();
    };
    undo.apply = [&] { return commands.ReplayCommand(*static_cast<CCommandUndo*>(commands.GetUndo(true))); };
    frame.Start();
    Show(frame);
    frame.RunCommand("Zoom"_4cc);
    QAction *addItem = frame.GetCommandItem(&add), *undoItem = frame.GetCommandItem(&undo);
    EXPECT_FALSE(undoItem->isEnabled());

    Click(frame.menuBar(), frame.menuBar()->actionGeometry(frame.menu->menuAction()).center());
    ASSERT_TRUE(WaitFor([&] { return frame.menu->isVisible(); }));
    Click(frame.menu, frame.menu->actionGeometry(addItem).center());
    // The click is handled through the event loop, so the test waits for the menu to be gone
    // before it uses the toolbar.
    ASSERT_TRUE(WaitFor([&] { return !frame.IsMenuOpen(); }));
    Show(frame); // without a desktop, the menu has taken the activation along
    Click(frame.toolbar->widgetForAction(addItem));
    EXPECT_EQ(undoItem->text(), "Undo Add\tCtrl+Z");
    // Menu and toolbar have brought the total to 2, and this becomes the saved state. The ten key
    // presses that follow raise it to 12.
    frame.DocumentSaved();
    for (int change = 2; change < 12; ++change) PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(add.total, 12);
    EXPECT_TRUE(frame.GetModifiedFlag());

    // Twelve undos are tried but ten are kept, so the total stops at 2. That is the saved state
    // again, hence no modified flag, and the undo item is disabled.
    for (int step = 0; step < 12; ++step) PressKey(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(add.total, 2);
    EXPECT_FALSE(frame.GetModifiedFlag() || undoItem->isEnabled());
    // Zoom is a view command and is still running after all the changes, although Undo carries
    // STATE_CANCELS_CURRENT.
    EXPECT_EQ(frame.GetStack(), "Zoom");
}

TEST(CommandFrame, ShortcutsStayOutOfEditFieldsAndOtherWindows) {
    CTestFrame frame;
    auto &open = frame.Add("Open"), &mark = frame.Add("Mark");
    open.m_access.SetKeyAccess('O', kControl);
    mark.m_access.SetKeyAccess('M', KEY_VIRTUAL | KEY_ALT); // also the menu's mnemonic
    frame.Start();
    auto* edit = new QLineEdit;
    frame.toolbar->InsertControl(edit, 0, false, false, 5);
    Show(frame);
    edit->setFocus();
    PressKey(Qt::Key_O, Qt::ControlModifier);
    // Declared after the frame, so it is destroyed first and takes itself off its parent;
    // otherwise the frame would delete an object that lives on the stack.
    QWidget floating(&frame, Qt::Tool);
    Show(floating);
    PressKey(Qt::Key_O, Qt::ControlModifier);
    EXPECT_EQ(open.applied, 0);
    floating.close();

    Show(frame);
    edit->setFocus();
    // A key sent to the frame itself counts even while the edit field has the focus. This gives
    // the first of the two expected runs, the press in the viewer the second. Qt takes ownership
    // of a posted event, so it must come from new.
    QApplication::postEvent(&frame, new QKeyEvent(QEvent::KeyPress, Qt::Key_O, Qt::ControlModifier)); // as panels do
    Settle();
    frame.GetViewer()->setFocus();
    PressKey(Qt::Key_O, Qt::ControlModifier);
    PressKey(Qt::Key_M, Qt::AltModifier);
    EXPECT_EQ(open.applied, 2);
    EXPECT_EQ(mark.applied, 1);
}

TEST(CommandFrame, AFailureBehindAShortcutIsShownAndTheWindowGoesOn) {
    CTestFrame frame;
    auto &blur = frame.Add("Blur", COMMAND_DIALOG), &open = frame.Add("Open");
    blur.m_access.SetKeyAccess('B', kControl);
    blur.openDialog = []() -> bool { throw std::bad_alloc(); };
    open.m_access.SetKeyAccess('O', kControl);
    frame.Start();
    Show(frame);
    int warnings = 0;
    // Stands in for the message box, which would otherwise wait for a user, and counts the calls.
    // The old hook is put back before the local counter goes out of scope.
    const PromptHook before = SetPromptHook([&](const Prompt&) { return ++warnings; });
    PressKey(Qt::Key_B, Qt::ControlModifier);
    // A second shortcut after the exception shows that the frame still accepts commands.
    PressKey(Qt::Key_O, Qt::ControlModifier);
    SetPromptHook(before);
    EXPECT_EQ(warnings, 1);
    EXPECT_EQ(open.applied, 1);
}

TEST(CommandFrame, ClosesOnlyWhenNothingIsLost) {
    for (const bool withTool : {false, true}) {
        CTestFrame frame;
        auto& tool = frame.Add("Crop", COMMAND_INTERACTIVE);
        frame.Start();
        Show(frame);
        if (withTool) frame.RunCommand(&tool);
        // The first two answers must keep the window open and the last one closes it. Each round
        // starts by checking that the refused close before it has left the tool running.
        for (const CommandResult answer : {COMMAND_CANCELLED, COMMAND_NOT_IMPLEMENTED, COMMAND_DONE}) {
            EXPECT_EQ(frame.GetStack(), withTool ? "Crop" : "");
            int questions = 0;
            frame.askForSave = [&] { return ++questions, answer; };
            frame.close();
            EXPECT_EQ(questions, 1);
            EXPECT_EQ(frame.isVisible(), answer != COMMAND_DONE);
        }
        EXPECT_EQ(frame.GetStack(), "");
        // When the window does close, the tool has to end without being cancelled.
        EXPECT_THAT(frame.log, testing::Not(testing::HasSubstr("cancel")));
    }
}

TEST(CommandFrame, TheLastToolAndFullScreenComeBackAndEscapeEndsThatOnce) {
    // The first round just leaves a state behind: continue destroys its frame, and the second
    // round builds a new one that has to restore that state.
    for (const bool again : {false, true}) {
        CTestFrame frame(again);
        auto& zoom = frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW | STATE_REMEMBERED);
        auto& move = frame.Add("Move", COMMAND_INTERACTIVE, STATE_VIEW | STATE_REMEMBERED);
        frame.Add("FULL", COMMAND_SIMPLE, STATE_VIEW).m_access.SetBitmap(kTestPicture);
        frame.Start();
        Show(frame);
        if (!again) {
            frame.RunCommand(&zoom);
            // Move is opened as volatile on top of Zoom, so it is Zoom that comes back although
            // both carry STATE_REMEMBERED.
            frame.RunCommand(&move, OPEN_VOLATILE);
            frame.SetFullScreen(true);
            continue;
        }
        EXPECT_EQ(frame.GetStack(), "Zoom");
        const auto* bar = frame.findChild<CTransparentToolbar*>();
        ASSERT_TRUE(bar && bar->isVisible());
        EXPECT_TRUE(WaitFor([&] { return bar->GetOpacity() > 0; }));
        SaveScreenshot(frame, "command-frame-full-screen");
        frame.TakeLog();
        PressKey(Qt::Key_Escape);
        EXPECT_FALSE(frame.IsFullScreen());
        Show(frame);
        PressKey(Qt::Key_Escape);
        // Covers both presses of Escape, as the log was emptied before the first. Exactly one key
        // may reach Zoom: the press that leaves full screen is used up by the frame, the next one
        // belongs to the tool.
        EXPECT_THAT(frame.log, testing::ContainsRegex("^(Zoom.draw )*Zoom.key (Zoom.draw )*$"));
    }
}

TEST(CommandView, AnUnusedRightClickOpensTheFramesMenu) {
    CTestFrame frame;
    auto& tool = frame.Add("Draw", COMMAND_INTERACTIVE);
    frame.Start();
    Show(frame);
    frame.RunCommand(&tool);
    QWidget* view = frame.GetViewer()->viewport();
    Click(view);
    TurnWheel(view, -1);
    // Qt counts 120 units for one notch of the wheel, so a single step back arrives as -120.
    EXPECT_THAT(frame.log, testing::ContainsRegex("Draw.down .*Draw.-120"));

    std::vector<std::string> menus;
    QTimer closer;
    // An open menu can hold the test in an event loop of its own, so a timer notes its items and
    // closes it from within.
    closer.callOnTimeout([&] {
        if (QWidget* menu = QApplication::activePopupWidget()) menus.push_back(ListItems(*menu)), menu->close();
    });
    closer.start(1);
    // Pressed at 10 and released at 40, this is a drag and not a click, so no menu may open. The
    // next click opens none either, because the tool reports that it used the input.
    PressMouse(view, QPoint(10, 10), Qt::RightButton);
    MoveMouse(view, QPoint(40, 10));
    ReleaseMouse(view, QPoint(40, 10), Qt::RightButton);
    tool.usesInput = true;
    Click(view, QPoint(70, 10), Qt::RightButton);
    EXPECT_THAT(menus, testing::IsEmpty());
    tool.usesInput = false;
    Click(view, QPoint(10, 30), Qt::RightButton);
    EXPECT_THAT(menus, testing::ElementsAre("&Modify"));
    EXPECT_EQ(ListItems(*frame.menu), "Draw");
}

TEST(CommandFrame, ADoubleClickReachesOnlyTheTopCommand) {
    CTestFrame frame;
    auto &zoom = frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW),
         &move = frame.Add("Move", COMMAND_INTERACTIVE, STATE_VIEW);
    frame.Start();
    Show(frame);
    frame.RunCommand(&zoom);
    CCommandView& view = *frame.findChild<CCommandView*>();
    frame.RunCommand(&move, OPEN_VOLATILE);
    // Sent to the native window, so that Qt itself finds the widget below the point; the centre of
    // the view is therefore mapped to frame coordinates.
    QTest::mouseDClick(frame.windowHandle(), Qt::MiddleButton, {}, view.mapTo(&frame, view.rect().center()));
    EXPECT_THAT(frame.log, testing::HasSubstr("Move.middle twice"));
    EXPECT_THAT(frame.log, testing::Not(testing::HasSubstr("Zoom.middle twice")));
    frame.GetCommands().CloseVolatileCommand();
    EXPECT_EQ(frame.GetStack(), "Zoom");
}

TEST(CommandFrame, APlainToolbarCutsItsPicturesFromAStripAndSkipsSeparators) {
    CTestFrame frame;
    frame.Start();
    auto* const bar = new CCustomToolbar;
    constexpr unsigned ids[] = {0, 501, 0, 502};
    // Zeros in the list become separators. The strip holds one picture, which goes to 501, and 502
    // is left without an icon.
    ASSERT_TRUE(bar->InitStandardToolbar(&frame, 2, ids, false, kTestPicture)); // of one cell
    bar->AddButton(503, kTestPicture);
    EXPECT_THAT(bar->GetCommandsID(), testing::ElementsAre(501, 502, 503));
    std::string pictures;
    // Writes one character per item: a bar for a separator, a dash for a button without an icon
    // and an x for one with an icon.
    for (const QAction* item : bar->actions())
        pictures += item->isSeparator() ? '|' : item->icon().isNull() ? '-' : 'x';
    EXPECT_EQ(pictures, "|x|-x");
}
