/*
 * Runs a small command dialog in a test frame, as a modal dialog, as a collector of script
 * parameters and as an options panel beside a running tool. The value travels from the command's
 * custom data into m_size, through the number field and back, and the tests then compare the
 * stored value, the count of applications and the frame's command stack. Modal answers have to be
 * queued before the command starts, because starting it blocks until the dialog ends.
 */
#include "bitmapzor/commands/frame/CommandDlg.h"

#include "tests/bitmapzor/commands/TestFrame.h"

namespace {

constexpr unsigned kSize = 100, kSmooth = 101;
constexpr uint32_t kSizeKey = "SIZE"_4cc;

class CSizeDlg : public CCommandDlg {
public:
    CSizeDlg(CZorCommand& command, bool withButtons) : CCommandDlg(&command), m_withButtons(withButtons) {}

private:
    void BuildDialog(CDialogBuilder& b) override {
        b.Title(L"Size").Row(L"&Size").Number(kSize).Row().Check(kSmooth, L"Smooth");
        if (m_withButtons) b.OkCancel();
    }
    void InitData(CCustomData& data) override { data.GetInt(kSizeKey, m_size, 5); }
    // Accepts 1 to 9 and refuses what lies beyond either end: 70 is turned down with a warning, 7
    // goes through.
    void ExchangeData() override { ExchangeInt(kSize, m_size, MSG_DEFAULT, 1, BOUND_REFUSE, 9, BOUND_REFUSE); }
    void SaveData(CCustomData& data) override { data.SetInt(kSizeKey, m_size); }

    bool m_withButtons;
    int m_size = 0;
};

void GiveDialog(CTestCommand& command, unsigned mode, bool withButtons = true) {
    // The lambda runs long after this function has returned, so mode and withButtons are copied.
    // The command is held by reference and must outlive the lambda.
    command.openDialog = [=, &command] { return (new CSizeDlg(command, withButtons))->OpenDialog(1, mode); };
}

}

TEST(CommandDlg, AModalDialogComesBackUntilItsCommandIsApplied) {
    CTestFrame frame;
    auto& size = frame.Add("Size", COMMAND_DIALOG);
    GiveDialog(size, DIALOG_MODAL);
    // The count already includes the current application: the first call sees 1 and keeps the
    // dialog open, the second sees 2 and ends it.
    size.apply = [&] { return size.applied == 1 ? COMMAND_STAYS_OPEN : COMMAND_DONE; };
    frame.Start();
    Show(frame);
    CModalAnswers answers;
    answers.Then([&](QWidget& dialog) {
        EXPECT_TRUE(!frame.isEnabled() && frame.GetCommands().IsInModalState());
        Fill(FindControl(&dialog, kSize), "70");
        Click(FindControl(&dialog, IDOK));
        EXPECT_EQ(size.applied, 0);
        Fill(FindControl(&dialog, kSize), "7");
        Click(FindControl(&dialog, IDOK));
        EXPECT_TRUE(dialog.isVisible() && dialog.isEnabled());
        dialog.setEnabled(true);
        Click(FindControl(&dialog, IDOK));
    });
    // Used up while the first answer is still running, since its click on OK with 70 in the field
    // opens the warning on top of the dialog.
    answers.Press(IDOK); // the warning
    EXPECT_TRUE(frame.RunCommand(&size));

    int value;
    size.GetCustomData().GetInt(kSizeKey, value);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(size.applied, 2);
    EXPECT_THAT(frame.log, testing::HasSubstr("Size.change"));
    EXPECT_EQ(frame.GetStack(), "");
    EXPECT_TRUE(frame.isEnabled() && !size.GetState(STATE_MODAL));
    // Activation and the removal of the dialog may come only with later events, so the condition
    // handles pending ones before it looks.
    EXPECT_TRUE(WaitFor([&] { return Settle(), frame.isActiveWindow() && !frame.findChild<CCommandDlg*>(); }));
}

TEST(CommandDlg, CollectingParametersIsModalAndAppliesNothing) {
    CTestFrame frame;
    auto& size = frame.Add("Size", COMMAND_DIALOG);
    GiveDialog(size, DIALOG_VALIDATES_ITSELF | DIALOG_CANCELS_ITSELF);
    CCommandMgr& commands = frame.Start();
    Show(frame);
    CModalAnswers answers;
    answers.Press(IDOK);
    // In this mode StackCommand still opens the dialog and stores its value, but the command is
    // neither applied nor left on the stack.
    commands.SetScriptMode(SCRIPT_PARAMETERS);
    EXPECT_EQ(commands.StackCommand(&size), COMMAND_DONE);
    EXPECT_TRUE(size.GetCustomData().HasData(kSizeKey));
    EXPECT_EQ(size.applied, 0);
    EXPECT_EQ(frame.GetStack(), "");
}

TEST(CommandDlg, APanelPassesKeysOnAndIsRememberedAsShownOrNot) {
    CTestFrame frame;
    auto &crop = frame.Add("Crop", COMMAND_INTERACTIVE), &grid = frame.Add("Grid", COMMAND_SIMPLE, STATE_VIEW);
    crop.options = OPTION_ESCAPE | OPTION_DIALOG;
    crop.m_access.SetKeyAccess('R', KEY_VIRTUAL);
    grid.m_access.SetKeyAccess(VK_F5, KEY_VIRTUAL);
    GiveDialog(crop, DIALOG_OPTIONS_PANEL | DIALOG_VALIDATES_ITSELF, false);
    frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW);
    frame.Start();
    Show(frame);
    frame.RunCommand("Zoom"_4cc);
    const auto pressInPanel = [&](unsigned control, Qt::Key key) {
        // A failed ASSERT_NE leaves just this lambda; the test itself goes on.
        ASSERT_NE(crop.GetDialog(1), nullptr);
        Show(*crop.GetDialog(1));
        crop.GetDialog(1)->GetDlgItem(control)->setFocus();
        PressKey(key);
        Settle();
    };

    PressKey(Qt::Key_R);
    pressInPanel(kSize, Qt::Key_F5);
    pressInPanel(kSmooth, Qt::Key_F5);
    // F5 was pressed once in the number field and once in the check box, and a single press may
    // get through to Grid.
    EXPECT_EQ(grid.applied, 1);
    pressInPanel(kSmooth, Qt::Key_Escape);
    EXPECT_EQ(frame.GetStack(), "Zoom");

    frame.RunCommand(&crop);
    pressInPanel(kSmooth, Qt::Key_O);
    EXPECT_EQ(frame.GetStack(), "Zoom Crop");
    frame.ValidateCommand(VALIDATION_CANCEL);
    Show(frame);
    PressKey(Qt::Key_R);
    // The first R of the test opened the panel. After O in the panel and a cancel, the same key
    // starts Crop without it, and Shift+R brings it back.
    EXPECT_EQ(crop.GetDialog(1), nullptr);
    PressKey(Qt::Key_Escape);
    PressKey(Qt::Key_R, Qt::ShiftModifier);
    EXPECT_NE(crop.GetDialog(1), nullptr);
}
