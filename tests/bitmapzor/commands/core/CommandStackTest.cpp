/*
 * Drives the command manager of a test frame and compares the stack, the log of calls and the
 * result codes with what is expected. Each test adds its commands to the frame, calls Start to get
 * the manager, and then opens or stacks commands through it. The first group covers what closes,
 * stays or fails when commands meet on the stack, the second how clicks, keys and timers reach
 * them.
 */
#include "tests/bitmapzor/commands/TestFrame.h"

TEST(CommandStack, OpeningClosesOrCoversTheCurrentCommand) {
    const struct {
        std::vector<const char*> below;
        const char* opened;
        unsigned flags;
        const char* stack;
    } cases[] = {
        {{"Draw"}, "Zoom", 0, "Zoom"},
        {{"Draw"}, "Crop", 0, "Crop"},
        {{"Zoom"}, "Draw", 0, "Zoom Draw"},
        {{"Zoom", "Draw"}, "Crop", 0, "Zoom Crop"},
        {{"Draw"}, "Grid", 0, "Draw"}, // a simple view command comes and goes
        {{"Draw"}, "Blur", 0, ""},
        {{"Draw"}, "Blur", OPEN_ONLY, "Blur"},
        {{"Base"}, "Crop", 0, "Base Crop"},
        {{"Draw"}, "Crop", OPEN_STACKED, "Draw Crop"},
        {{"Draw"}, "Crop", OPEN_APPLY | OPEN_STACKED, "Draw"},
        {{"Draw"}, "Zoom", OPEN_VOLATILE, "Draw Zoom"},
        {{"Draw"}, "Draw", OPEN_STACKED, "Draw"},
        {{"Draw"}, "Draw", OPEN_STACKED | OPEN_AGAIN, "Draw Draw"},
        {{"Zoom"}, "Undo", 0, "Zoom"},
        {{"Zoom", "Draw"}, "Undo", 0, "Zoom"},
    };
    for (const auto& c : cases) {
        CTestFrame frame;
        frame.Add("Draw", COMMAND_INTERACTIVE);
        frame.Add("Crop", COMMAND_INTERACTIVE);
        frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW);
        frame.Add("Base", COMMAND_INTERACTIVE, STATE_STAYS_BELOW);
        frame.Add("Grid", COMMAND_SIMPLE, STATE_VIEW);
        frame.Add("Blur");
        frame.Add("Undo", COMMAND_SIMPLE, STATE_CANCELS_CURRENT);
        CCommandMgr& commands = frame.Start();
        // StackCommand leaves the command beneath in place, so {"Zoom", "Draw"} really starts as
        // two commands.
        for (const char* name : c.below) commands.StackCommand(commands.GetCommandByName(FromUtf8(name)));
        EXPECT_EQ(commands.OpenCommand(commands.GetCommandByName(FromUtf8(c.opened)), c.flags), COMMAND_DONE);
        EXPECT_EQ(frame.GetStack(), c.stack) << c.opened << " over " << c.below.back() << " with " << c.flags;
    }
}

TEST(CommandStack, TheToolBelowLosesTheFocusAndGetsItBackWithTheResult) {
    CTestFrame frame;
    auto &tool = frame.Add("Draw", COMMAND_INTERACTIVE), &grid = frame.Add("Grid", COMMAND_SIMPLE, STATE_VIEW);
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&tool);
    frame.TakeLog();
    commands.OpenCommand(&grid);
    // The order matters: Draw loses the focus before Grid gets it, and gets it back only once Grid
    // has closed.
    EXPECT_EQ(frame.TakeLog(), "Grid.open Draw.blur Grid.focus9 Grid.apply Grid.blur Grid.close Draw.focus0 ");
    EXPECT_TRUE(grid.GetState(STATE_APPLIED));
    EXPECT_EQ(commands.GetStackedCommand(-1), nullptr);
}

TEST(CommandStack, ReplacingAToolWithUnappliedWorkAsksFirst) {
    const struct {
        // What the prompt returns, and how often Crop is applied because of it. Yes applies it
        // once before Zoom takes its place, No drops the work, and Cancel keeps Crop open, which
        // OpenCommand reports as COMMAND_STAYS_OPEN.
        int answer, applied;
        CommandResult result;
        const char* stack;
    } cases[] = {
        {IDYES, 1, COMMAND_DONE, "Zoom"}, {IDNO, 0, COMMAND_DONE, "Zoom"}, {IDCANCEL, 0, COMMAND_STAYS_OPEN, "&Crop"}};
    for (const auto& c : cases) {
        CTestFrame frame;
        auto &crop = frame.Add("&Crop", COMMAND_INTERACTIVE),
             &zoom = frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW);
        crop.options = OPTION_RETURN | OPTION_ESCAPE;
        CCommandMgr& commands = frame.Start();
        commands.OpenCommand(&crop);
        const PromptHook before = SetPromptHook([&](const Prompt& prompt) {
            // The ampersand of "&Crop" is left out of the prompt, while GetStack still shows it.
            EXPECT_EQ(prompt.text, L"Apply Crop command?");
            return c.answer;
        });
        EXPECT_EQ(commands.OpenCommand(&zoom), c.result);
        // The hook refers to c and must not stay installed beyond this case.
        SetPromptHook(before);
        EXPECT_EQ(crop.applied, c.applied);
        EXPECT_EQ(frame.GetStack(), c.stack);
    }
}

TEST(CommandStack, KeepingOneSparesTheToolUnderAVolatileCommand) {
    CTestFrame frame;
    auto &draw = frame.Add("Draw", COMMAND_INTERACTIVE), &move = frame.Add("Move", COMMAND_INTERACTIVE, STATE_VIEW);
    auto& stubborn = frame.Add("Stay", COMMAND_INTERACTIVE);
    stubborn.options = 0;
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&draw);
    commands.OpenCommand(&move, OPEN_VOLATILE);
    // Opening Move a second time must not displace Draw, which still counts as the current tool
    // beneath it.
    commands.OpenCommand(&move, OPEN_VOLATILE);
    EXPECT_EQ(commands.GetCurrentTool(), &draw);
    EXPECT_EQ(commands.GetOptions(&move), 0u);
    // With true one command is kept, and it has to be the tool Draw rather than Move on top of it.
    EXPECT_EQ(commands.CloseCommands(VALIDATION_ASK_YES_NO, true), COMMAND_DONE);
    EXPECT_EQ(frame.GetStack(), "Draw");

    commands.StackCommand(&stubborn);
    // Stay has no options and does not give way even to a cancel. That ends the whole closing, so
    // Draw beneath it stays too, and the closing flag has to be reset on this early way out.
    EXPECT_EQ(commands.CloseCommands(VALIDATION_CANCEL, false), COMMAND_STAYS_OPEN);
    EXPECT_EQ(frame.GetStack(), "Draw Stay");
    EXPECT_FALSE(commands.IsFlagSet(MANAGER_CLOSING));
}

TEST(CommandStack, FailuresLeaveNothingOpen) {
    CTestFrame frame;
    auto &blur = frame.Add("Blur"), &size = frame.Add("Size", COMMAND_DIALOG);
    CCommandMgr& commands = frame.Start();
    EXPECT_EQ(commands.OpenCommand(nullptr), COMMAND_NONE);
    EXPECT_EQ(commands.StackCommand("None"_4cc), COMMAND_UNKNOWN);
    EXPECT_EQ(commands.OpenCommand(&size), COMMAND_DIALOG_FAILED);

    CCustomData input;
    input.SetInt(1, 1);
    blur.SetInputData(input);
    // The exception comes after input data was set, so the checks below show that a failed apply
    // still clears the input, the applied state and the applying flag.
    blur.apply = []() -> CommandResult { throw std::bad_alloc(); };
    int warnings = 0;
    const PromptHook before = SetPromptHook([&](const Prompt&) { return ++warnings; });
    EXPECT_EQ(commands.OpenCommand(&blur), COMMAND_CANCELLED);
    SetPromptHook(before);
    EXPECT_EQ(warnings, 1);
    EXPECT_FALSE(blur.GetState(STATE_APPLIED) || blur.m_inputData.HasData() || commands.IsFlagSet(MANAGER_APPLYING));

    // A refusal comes before apply is called, so the count stays at the 1 left by the attempt that
    // threw.
    frame.allowsApply = false;
    EXPECT_EQ(commands.OpenCommand(&blur), COMMAND_REFUSED);
    EXPECT_EQ(blur.applied, 1);
    EXPECT_EQ(frame.GetStack(), "");
}

TEST(CommandStack, AnApplyMayRunOtherCommandsButNotCloseItself) {
    CTestFrame frame;
    auto &tool = frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW), &outer = frame.Add("Quit");
    auto &inner = frame.Add("Save"), &failing = frame.Add("Size", COMMAND_DIALOG);
    CCommandMgr& commands = frame.Start();
    // Runs while Quit is being applied. Other commands may be stacked from here, and whether they
    // succeed or fail they are gone again when GetStack is read. Quit itself cannot be closed
    // until its apply has returned.
    outer.apply = [&] {
        EXPECT_EQ(commands.StackCommand(&inner), COMMAND_DONE);
        EXPECT_EQ(commands.StackCommand(&failing), COMMAND_DIALOG_FAILED);
        EXPECT_EQ(commands.CloseCurrentCommand(VALIDATION_CLOSE), COMMAND_STAYS_OPEN);
        EXPECT_EQ(frame.GetStack(), "Zoom Quit");
        return COMMAND_DONE;
    };
    commands.OpenCommand(&tool);
    commands.OpenCommand(&outer);
    EXPECT_EQ(inner.applied, 1);
    EXPECT_EQ(frame.GetStack(), "Zoom");
}

TEST(CommandInput, ClicksAreToldFromDrags) {
    CTestFrame frame;
    auto& tool = frame.Add("Draw", COMMAND_INTERACTIVE);
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&tool);
    // Going from (10, 10) to (13, 14) moves 3 across and 4 down and still counts as a static
    // click, while 6 across to (16, 10) makes it a drag.
    for (const auto& [to, isStatic] : {std::pair(CPoint(13, 14), true), {CPoint(16, 10), false}}) {
        commands.OnLButtonDown(MK_LBUTTON, {10, 10});
        commands.OnMouseMove(MK_LBUTTON, to);
        EXPECT_EQ(commands.IsSingleClick(), CLICK_LEFT);
        commands.OnLButtonUp(0, to);
        EXPECT_EQ(commands.IsStaticClick(), isStatic);
        EXPECT_FALSE(commands.IsClick());
    }
    commands.OnLButtonDown(MK_LBUTTON, {});
    commands.OnRButtonDown(MK_LBUTTON | MK_RBUTTON, {});
    EXPECT_TRUE(commands.IsDualClick());
    EXPECT_EQ(commands.IsSingleClick(), 0u);
    // The flags of this move name the right button alone, so the manager has to forget the left
    // one although no OnLButtonUp came.
    commands.OnMouseMove(MK_RBUTTON, {1, 2}); // the left one went up elsewhere
    EXPECT_EQ(commands.IsSingleClick(), CLICK_RIGHT);
    EXPECT_EQ(commands.GetPrevMousePos(), CPoint(1, 2));
}

TEST(CommandInput, KeysFallThroughToTheToolButAModalCommandOnlyDraws) {
    CTestFrame frame;
    auto &tool = frame.Add("Draw", COMMAND_INTERACTIVE), &move = frame.Add("Move", COMMAND_INTERACTIVE, STATE_VIEW);
    tool.usesInput = true;
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&tool);
    commands.OpenCommand(&move, OPEN_VOLATILE);
    frame.TakeLog();
    // The key goes from the top down: Move sees it first and leaves it to Draw, which uses it.
    // Drawing goes from the bottom up, so that the upper command paints over the lower one.
    EXPECT_TRUE(commands.OnKey(VK_ESCAPE));
    commands.OnDraw(nullptr);
    EXPECT_EQ(frame.TakeLog(), "Move.key Draw.key Draw.draw Move.draw ");

    commands.CloseVolatileCommand();
    // Once modal, the tool gets no key, button or wheel although it uses input, so only the
    // drawing appears in the log.
    tool.SetState(STATE_MODAL, true);
    frame.TakeLog();
    EXPECT_FALSE(commands.OnKey('A') || commands.OnLButtonDown(0, {}) || commands.OnMouseWheel(0, 120, {}));
    commands.OnDraw(nullptr);
    EXPECT_EQ(frame.TakeLog(), "Draw.draw ");
}

TEST(CommandInput, TimersEndWithTheirCommandUnlessKeptAndMayRemoveEachOther) {
    CTestFrame frame;
    auto& tool = frame.Add("Draw", COMMAND_INTERACTIVE);
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&tool);
    std::map<unsigned, int> calls;
    tool.timer = [&](unsigned id) {
        ++calls[id];
        // Closes another timer from inside a callback. Timer 2 has the same interval as timer 1
        // but starts after it, so it must be gone before its first call.
        tool.CloseTimer(2);
    };
    tool.SetTimer(1, 0);
    tool.SetTimer(2, 0);
    // The third argument keeps this timer running after its command has closed.
    tool.SetTimer(3, 0, true);
    // Too long an interval to end during the test, so a call of timer 4 would mean that intervals
    // are ignored.
    tool.SetTimer(4, 3600'000);
    ASSERT_TRUE(WaitFor([&] { return calls[3] > 1; }));
    EXPECT_EQ(calls[2] + calls[4], 0);

    commands.CloseCurrentCommand(VALIDATION_CLOSE);
    calls.clear();
    // Two more calls of timer 3 leave enough time for timer 1 to show up if it had outlived the
    // command.
    ASSERT_TRUE(WaitFor([&] { return calls[3] > 1; }));
    EXPECT_EQ(calls[1], 0);
}
