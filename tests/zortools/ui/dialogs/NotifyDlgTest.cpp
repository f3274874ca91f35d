/*
 * Asks questions through CNotifyDlg and checks the answer returned as well as what is stored for
 * the next time. Modal answers are queued before each call expected to open a dialog; where none
 * is queued, the call has to answer from its flags or the stored entry. Answers are kept per id,
 * so each test uses ids of its own.
 */
#include "zortools/ui/dialogs/NotifyDlg.h"

#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <gtest/gtest.h>

namespace {

int Ask(unsigned flags, unsigned id) {
    return CNotifyDlg::ShowDialog(NOTICE_QUESTION | flags, id, L"Textures",
                                  L"Some <b>textures</b> are missing. The model can be shown without them.<br>Go on?");
}

CModalAnswers::Answer TickAndPress(int button) {
    return [button](QWidget& dialog) {
        Click(FindControl(&dialog, CNotifyDlg::kDoNotShow));
        Click(FindControl(&dialog, button));
    };
}

bool ReadStored(unsigned id, int32_t (&entry)[2]) {
    CCustomData record;
    // Reads the preferences file itself, so the test sees what was really written.
    record.LoadFromPrefs(GetUserPreferencesPath(false) + L"notifydlg.prefs", "DLGP"_4cc, "NOTI"_4cc);
    return record.GetBinary(id, entry, sizeof entry);
}

}

TEST(NotifyDlg, FitsInEveryLook) {
    CheckModalDialog("notice", [] { Ask(NOTICE_ALWAYS_CHOICE | NOTICE_EXPLAIN, 1); });
}

TEST(NotifyDlg, ATickedQuestionIsNotAskedAgainUntilItIsCleared) {
    CModalAnswers answers;
    answers.Then(TickAndPress(NOTICE_CANCEL));
    EXPECT_EQ(Ask(NOTICE_ALWAYS_CHOICE, 2), NOTICE_CANCEL);
    // No dialog opens here: the ticked answer comes back.
    EXPECT_EQ(Ask(NOTICE_ALWAYS_CHOICE, 2), NOTICE_CANCEL);
    // This flag gives OK even though Cancel is stored.
    EXPECT_EQ(Ask(NOTICE_ALWAYS_YES, 2), NOTICE_OK);
    EXPECT_FALSE(CNotifyDlg::DialogIsShown(2));
    int32_t entry[2];
    ASSERT_TRUE(ReadStored(2, entry));
    EXPECT_EQ(std::pair(entry[0], entry[1]), std::pair(1, 44016));

    answers.Then([](QWidget& dialog) {
        EXPECT_FALSE(FindControl(&dialog, CNotifyDlg::kDoNotShow));
        Click(FindControl(&dialog, NOTICE_OK));
    });
    EXPECT_EQ(Ask(NOTICE_ALWAYS_SHOWN, 2), NOTICE_OK);
    // Setting 0 removes the entry from the file.
    CNotifyDlg::SetDefaultAnswer(2, 0);
    EXPECT_FALSE(ReadStored(2, entry));
}

TEST(NotifyDlg, TheLastAnswerIsTheDefaultAndEscapeIsNone) {
    // Escape leaves a question open, so Return then gives the button that is the default.
    const auto byKeyboard = [](QWidget&) {
        PressKey(Qt::Key_Escape);
        PressKey(Qt::Key_Return);
    };
    CModalAnswers answers;
    answers.Then(byKeyboard).Then(byKeyboard).Then(byKeyboard);
    EXPECT_EQ(Ask(NOTICE_DEFAULT_NO, 3), NOTICE_CANCEL);
    // Without a default flag the last answer, Cancel, is preselected; NOTICE_FIXED_DEFAULT below
    // ignores it.
    EXPECT_EQ(Ask(0, 3), NOTICE_CANCEL);
    EXPECT_EQ(Ask(NOTICE_FIXED_DEFAULT, 3), NOTICE_OK);
    EXPECT_TRUE(CNotifyDlg::DialogIsShown(3));
    answers.Then([](QWidget&) { PressKey(Qt::Key_Escape); });
    EXPECT_EQ(CNotifyDlg::ShowDialog(NOTICE_WARNING, 5, L"Escape", L"There is nothing to decide."), NOTICE_OK);

    // A silent thread gets the default without a dialog, and nothing is stored for it.
    SetSilentThread(true);
    EXPECT_EQ(Ask(NOTICE_DEFAULT_NO, 4), NOTICE_CANCEL);
    SetSilentThread(false);
    EXPECT_EQ(CNotifyDlg::GetDefaultAnswer(4), 0);
}
