/*
 * Tests CCustomComboBox through the keys and clicks of a user. CChoicesDlg gives it three choices,
 * a default and the check box tied to that default, and collects the codes that reach VerifyData.
 * The last test uses the combo box alone.
 */
#include "zortools/ui/controls/CustomComboBox.h"

#include "tests/windows/Driver.h"
#include "zortools/ui/dialogs/ZorDialog.h"

#include <QApplication>
#include <QCheckBox>
#include <QContextMenuEvent>
#include <QTimer>
#include <gmock/gmock.h>

namespace {

struct CChoicesDlg : CZorDialog {
    explicit CChoicesDlg(unsigned style) {
        CDialogBuilder(*this).Add(100, combo).Check(101, L"Default").As(check);
        // 101 is the ID of the check box added above. The default "def" is also the first text
        // shown, so the check box starts checked.
        combo->SetSettingsList(this, 101, {L"abc", L"def", L"ghi"}, L"def", style);
        Show(*this);
    }
    bool VerifyData(unsigned, unsigned code) override {
        // Leaves out the codes below CBN_CHOICE_ADDED.
        if (code >= CBN_CHOICE_ADDED) codes.push_back(code);
        return true;
    }
    std::string GetDefault() const {
        CString text;
        combo->GetDefaultSetting(text);
        return ToUtf8(text);
    }

    CCustomComboBox* combo = new CCustomComboBox(true);
    QCheckBox* check = nullptr;
    std::vector<unsigned> codes;
};

}

TEST(CustomComboBox, TheCheckBoxMirrorsAndMovesTheDefault) {
    CChoicesDlg dialog(0);
    EXPECT_EQ(dialog.check->checkState(), Qt::Checked);
    // Without COMBO_MATCH_CASE this finds "abc", a choice but not the default, hence the partial
    // check.
    Fill(dialog.combo, "ABC");
    EXPECT_EQ(dialog.check->checkState(), Qt::PartiallyChecked);
    Click(dialog.check);
    EXPECT_EQ(dialog.GetDefault(), "abc");
    EXPECT_EQ(dialog.check->checkState(), Qt::Checked);
    Click(dialog.check);
    EXPECT_EQ(dialog.GetDefault(), "");
    // A text that is not in the list cannot become the default.
    Fill(dialog.combo, "new");
    EXPECT_FALSE(dialog.check->isEnabled());

    Fill(dialog.combo, "ghi");
    // The menu holds up sendEvent until it closes, so the key has to be queued first and arrives
    // while the menu is open.
    QTimer::singleShot(0, [] { PressKey(Qt::Key_S); });
    QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(dialog.combo, &menu);
    EXPECT_EQ(dialog.GetDefault(), "ghi");
}

TEST(CustomComboBox, TheUserAddsAndDeletesChoices) {
    // Matching case makes "ABC" a new choice beside "abc", so 3 become 4 and deleting brings back
    // 3. When the parent keeps the list, the count stays at 3 and just the codes tell of the
    // wishes.
    const std::pair<unsigned, int> cases[] = {{COMBO_MATCH_CASE, 4}, {COMBO_MATCH_CASE | COMBO_PARENT_KEEPS_LIST, 3}};
    for (const auto& [style, count] : cases) {
        CChoicesDlg dialog(style);
        Fill(dialog.combo, "ABC");
        PressKey(Qt::Key_Return, Qt::ControlModifier);
        EXPECT_EQ(dialog.combo->count(), count);
        Fill(dialog.combo, "abc");
        PressKey(Qt::Key_Delete, Qt::ControlModifier);
        EXPECT_EQ(dialog.combo->count(), 3);
        EXPECT_THAT(dialog.codes, testing::ElementsAre(CBN_CHOICE_ADDED, CBN_CHOICE_DELETING));
    }
}

TEST(CustomComboBox, ADisabledItemCannotBeChosen) {
    CCustomComboBox combo;
    combo.addItems({"a", "b", "c"});
    combo.EnableItem(1, false);
    Show(combo);
    // The refused selection leaves item 0 current, and the Down key then passes over item 1.
    EXPECT_EQ(combo.SelectItem(1), 0);
    PressKey(Qt::Key_Down);
    EXPECT_EQ(combo.GetSelectedItem(), 2);
}
