/*
 * Checks the undo history by itself, then through a frame, where the position in the history
 * decides whether the document counts as modified. A change is added as an undo action with a redo
 * action, which may be null. The second test plays a string of letters, one step each, and looks
 * at the modified flag after the last.
 */
#include "tests/bitmapzor/commands/TestFrame.h"

namespace {

std::unique_ptr<CUndoAction> Step(const CString& name, unsigned flags = 0) {
    return std::make_unique<CUndoAction>("TEST"_4cc, nullptr, name, flags);
}

}

TEST(Undo, AChangeForgetsTheStatesAhead) {
    CUndoCommand history;
    history.AddUndo(Step(L"u1"), Step(L"r1"));
    CUndoAction *undo, *redo;
    history.GetInitialDocumentUndoRedo(-1, undo, redo);
    EXPECT_TRUE(undo == history.GetUndo(false) && !redo);
    history.GetInitialDocumentUndoRedo(0, undo, redo);
    EXPECT_TRUE(!undo && redo->GetName() == L"r1");

    history.AddUndo(Step(L"u2"), Step(L"r2"));
    // With true the position moves back before u2, with false the action is only looked at. The
    // next AddUndo therefore replaces u2 and r2, and the undo after u3 is u1.
    EXPECT_EQ(history.GetUndo(true)->GetName(), L"u2");
    history.AddUndo(Step(L"u3"), nullptr);
    EXPECT_EQ(history.GetSize(), 3);
    EXPECT_EQ(history.GetUndo(true)->GetName(), L"u3");
    EXPECT_EQ(history.GetRedo(true), nullptr) << "a change that cannot be repeated";
    EXPECT_EQ(history.GetUndo(true)->GetName(), L"u1");
    EXPECT_EQ(history.GetUndo(true), nullptr);
    EXPECT_EQ(history.GetRedo(false)->GetName(), L"r1");
}

TEST(Undo, TheFrameIsModifiedUnlessItStandsAtWhatWasSaved) {
    // change, view change, undo, redo, save, load; a change while locked, while scripting, and past the history
    const std::pair<std::string, bool> cases[] = {
        {"c", true},
        {"cu", false},
        {"cur", true},
        {"cscu", false},
        {"cscuu", true},
        {"csur", false},
        {"v", false},
        {"vcu", false},
        {"cvsuur", false},
        {"csuc", true},
        {"csucur", true},
        {"csucu", true},
        {"ccsuucc", true},
        {"ccsuuccur", true},
        {"cl", false},
        {"clcu", false},
        {"L", true},
        {"csLur", true},
        {"S", false},
        {"mcu", true},
        {"ccccccccccccuuuuuuuuuuuu", true},
        {"ccccccccccuuuuuuuuuu", false},
    };
    // In "cscu" the undo returns to the saved state, while "cscuu" goes one step before it. In
    // "csuc" the new change discards the saved state, so a further undo, as in "csucu", cannot
    // make the document unmodified. Ten changes can be undone completely, but with twelve the
    // oldest states have been dropped.
    for (const auto& [steps, modified] : cases) {
        CTestFrame frame;
        CCommandMgr& commands = frame.Start();
        for (const char step : steps) {
            const unsigned flags = step == 'v' ? unsigned(UNDO_KEEPS_DOCUMENT) : 0;
            if (step == 'L') commands.LockUndoRedo();
            if (step == 'S') commands.SetScriptMode(SCRIPT_APPLY);
            // L and S add a change as well. The lock or the script mode has to be set before this
            // line and the lock released after it, so the order of these conditions matters.
            if (std::string_view("cvLS").find(step) != std::string_view::npos)
                commands.AddUndoRedo(Step(L"undo", flags), Step(L"redo", flags));
            if (step == 'L') commands.UnlockUndoRedo();
            if (step == 'u') commands.GetUndo(true);
            if (step == 'r') commands.GetRedo(true);
            if (step == 's') frame.DocumentSaved();
            if (step == 'l') frame.DocumentChanged();
            if (step == 'm') frame.SetModifiedFlag(true);
        }
        EXPECT_EQ(frame.GetModifiedFlag(), modified) << steps;
    }
}
