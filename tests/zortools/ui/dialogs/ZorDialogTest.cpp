/*
 * Drives a sample settings dialog with simulated keys and clicks, then checks its fields, control
 * texts, layout and stored data. CSettingsDlg builds its rows through CDialogBuilder, moves values
 * between fields and controls in ExchangeData, and logs notifications in VerifyData. The ZorDialog
 * fixture shows a new dialog on an empty data store for each test, while the plain TEST cases
 * create their own. A test that needs one particular exchange puts it into the exchange member,
 * which then replaces the usual list. The last test hosts the same dialog as a scrolling panel
 * inside a main window.
 */
#include "zortools/ui/dialogs/ZorDialog.h"

#include "platform/core/TextTable.h"
#include "platform/ui/Section.h"
#include "platform/ui/UpDown.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/controls/CustomArrowButton.h"
#include "zortools/ui/controls/CustomHotKeyCtrl.h"
#include "zortools/ui/controls/PositionButton.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMainWindow>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <gmock/gmock.h>

namespace {

// Numbering from 100 keeps clear of the small standard ids such as IDOK and IDCANCEL. The last id
// is kDate, 112, so kArrow + 50 (160) and 999 serve below as ids that no control has.
enum : unsigned {
    kCount = 100,
    kRatio,
    kName,
    kMore,
    kLow,
    kHigh,
    kKeep,
    kFilter,
    kAmount,
    kKey,
    kArrow,
    kPlace,
    kDate
};
using Change = std::pair<unsigned, unsigned>;

class CSettingsDlg : public CZorDialog {
public:
    using CZorDialog::CZorDialog;

    // The initial count lies below the minimum of 1 in ExchangeData, and InitData replaces it with
    // the stored number or 5. The filter is a zero-based index, so 1 selects "beta".
    int count = 0, filter = 1, key = 0;
    float ratio = 0.5f, amount = 0.25f;
    CString name = L"cube";
    unsigned level = 0;
    bool keep = true;
    CTime date{2020, 3, 4, 5, 6, 7};
    // Pairs of control id and notification code in the order VerifyData received them. Tests clear
    // or count them, so entries from showing the dialog may already be there.
    std::vector<Change> changes;
    // An empty function means the usual exchange runs. An empty lambda is not the same thing: it
    // counts as set and turns the exchange off.
    std::function<void()> exchange; // in place of the usual one

    void BuildDialog(CDialogBuilder& b) override {
        b.Row(L"&Count:").Number(kCount, 22).Spin();
        b.Row(L"&Ratio:").Number(kRatio).Spin();
        b.Row(L"&Name:").Edit(kName);
        // The rows from here on belong to the section and vanish when it is folded, while count,
        // ratio and name above it stay visible.
        b.Section(kMore, L"<i>More</i> settings").Foldable(true);
        b.Row().Radio(kLow, L"Low").Radio(kHigh, L"High");
        b.Row().Check(kKeep, L"Keep");
        b.Row(L"Filter:").Combo(kFilter, L"alpha|beta|gamma");
        b.Row(L"Amount:").Slider(kAmount);
        b.Row(L"Date:").Date(kDate);
        b.Row(L"Key:").Add(kKey, new CCustomHotKeyCtrl);
        b.Row(L"Place:").Add(kPlace, new CPositionButton).Add(kArrow, new CCustomArrowButton(L"Presets"));
        b.OkCancel();
    }
    // The 5 applies when the store has no such entry, which is the case for the fixture's new
    // store.
    void InitData(CCustomData& data) override { data.GetInt("CONT"_4cc, count, 5); }
    void SaveData(CCustomData& data) override { data.SetInt("CONT"_4cc, count); }
    // One list serves both directions: SetDataToDialog writes the fields into the controls and
    // GetDataFromDialog reads them back, so a control and its field are paired in one place.
    void ExchangeData() override {
        if (exchange) return exchange();
        // The two ends differ on purpose: 0 is refused and makes the parameters invalid, while 250
        // is quietly taken as 100.
        ExchangeInt(kCount, count, MSG_DEFAULT, 1, BOUND_REFUSE, 100, BOUND_CLAMP);
        ExchangeFloat(kRatio, ratio, 2, MSG_DEFAULT, 0, BOUND_REFUSE, 9, BOUND_REFUSE);
        // An empty name is refused, but with MSG_NONE no message box explains it; the focus just
        // goes back to the edit.
        ExchangeString(kName, name, MSG_NONE, false);
        // The level counts from the lower id although the higher one is passed first: choosing
        // kHigh gives 1.
        ExchangeGroup(kHigh, kLow, level);
        ExchangeBool(kKeep, keep);
        ExchangeInt(kFilter, filter);
        ExchangeFloat(kAmount, amount);
        ExchangeDate(kDate, date);
        ExchangeInt(kKey, key);
    }
    bool VerifyData(unsigned id, unsigned code) override {
        // Recording comes first and the base class still decides the result, so the log does not
        // change how the dialog behaves.
        changes.emplace_back(id, code);
        return CZorDialog::VerifyData(id, code);
    }
};

class ZorDialog : public testing::Test {
protected:
    void SetUp() override { Show(dialog); }
    QWidget* Item(unsigned id) { return dialog.GetDlgItem(id); }

    /// What the text reads as: the value, then "!" when it is refused.
    template <class Exchange> std::string Read(const wchar_t* text, auto value, Exchange exchange) {
        // The lambda holds references to this function's parameters and therefore must not outlive
        // the call. It is set before the text changes, so an exchange triggered by SetText already
        // uses it.
        dialog.exchange = [&] { exchange(value); };
        dialog.SetText(kCount, text);
        dialog.GetDataFromDialog();
        // Replaces the lambda before its references dangle. An empty lambda rather than nullptr
        // keeps the usual exchange from running on the text under test.
        dialog.exchange = [] {};
        return FormatNumber(value) + (dialog.AreParamsValid() ? "" : "!");
    }

    CCustomData data;
    // Declared after the store whose address it receives, so it is destroyed first.
    CSettingsDlg dialog{&data};
};

}

TEST(SettingsDialog, FitsInEveryLook) {
    CheckDialog("settings", [] { return std::make_unique<CSettingsDlg>(); });
}

TEST(SettingsDialog, WorksByKeyboardAndKeepsValuesAndPlace) {
    const TemporaryFolder folder;
    const CString file = FromUtf8((folder.Path() / "test.prefs").string());
    QPoint place;
    {
        CCustomData data;
        CSettingsDlg dialog(&data);
        // DoModal blocks until the dialog ends, so the input has to be queued beforehand. The
        // handlers are used in the order in which modal windows open: the dialog first, then the
        // warning it raises.
        CModalAnswers answers;
        answers.Then([&](QWidget&) {
            dialog.move(place = {37, 41});
            // Enters two bad values: "many" is no number, and 77 exceeds the ratio's upper limit
            // of 9.
            TypeText("many");
            PressKey(Qt::Key_Tab);
            TypeText("77");
            // Return inside an edit only moves the focus to OK, without validating. The second
            // Return presses OK and brings up the warning, which the next queued handler closes.
            PressKey(Qt::Key_Return);
            EXPECT_TRUE(dialog.GetDlgItem(IDOK)->hasFocus());
            EXPECT_TRUE(answers.GetMessages().isEmpty());
            PressKey(Qt::Key_Return);
            EXPECT_EQ(answers.GetMessages().size(), 1) << "two bad values, one warning";
            // After the warning the focus is on the first bad field, so the typing below replaces
            // "many" without any clicking.
            EXPECT_TRUE(dialog.GetDlgItem(kCount)->hasFocus());
            TypeText("12");
            PressKey(Qt::Key_Tab);
            TypeText("1");
            PressKey(Qt::Key_Return);
            PressKey(Qt::Key_Return);
        });
        answers.Then([](QWidget&) { PressKey(Qt::Key_Return); });
        EXPECT_EQ(dialog.DoModal(), IDOK);
        ASSERT_TRUE(data.SaveToPrefs(file, 1, 2));
    }
    // A second store and dialog make sure that the 12 and the position can only have come through
    // the file.
    CCustomData data;
    ASSERT_TRUE(data.LoadFromPrefs(file, 1, 2));
    CSettingsDlg dialog(&data);
    Show(dialog);
    EXPECT_EQ(dialog.GetText(kCount), L"12");
    EXPECT_EQ(dialog.pos(), place);
}

TEST_F(ZorDialog, ScansNumbersAndAppliesBounds) {
    // Makes an exchange for the range 1 to 100 with the same flags at both ends.
    const auto integer = [&](int flags) {
        return [this, flags](int& value) { dialog.ExchangeInt(kCount, value, 0, 1, flags, 100, flags); };
    };
    // Blanks, a plus sign and trailing letters around a number are skipped. Text without a number
    // keeps the old 7 when refused, whereas a refused 101 is still stored. 4294967301 is 2^32 + 5:
    // cut to 32 bits it would pass as 5, so the result 100 shows that the bounds are applied to
    // the full number.
    const struct {
        const wchar_t* text;
        int flags;
        const char* read;
    } cases[] = {
        {L" +12px ", BOUND_REFUSE, "12"},   {L"px", BOUND_REFUSE, "7!"},    {L"px", BOUND_NONE, "1"},
        {L"0", BOUND_REFUSE, "0!"},         {L"101", BOUND_REFUSE, "101!"}, {L"101", BOUND_CLAMP, "100"},
        {L"-3", BOUND_CLAMP, "1"},          {L"101", BOUND_NONE, "101"},    {L"4294967301", BOUND_CLAMP, "100"},
        {L"-4294967301", BOUND_CLAMP, "1"},
    };
    for (const auto& c : cases) EXPECT_EQ(Read(c.text, 7, integer(c.flags)), c.read) << ToUtf8(c.text);

    const auto large = [&](uint64_t& value) { dialog.ExchangeULongLong(kCount, value, 0, 0, 1, ~0ull, 1); };
    // 2^64 - 1 is the largest value that fits. One more stays there instead of wrapping to 0, and
    // -5 becomes 0 instead of a huge unsigned number.
    EXPECT_EQ(Read(L"18446744073709551615", uint64_t(7), large), "18446744073709551615");
    EXPECT_EQ(Read(L"18446744073709551616", uint64_t(7), large), "18446744073709551615");
    EXPECT_EQ(Read(L"-5", uint64_t(7), large), "0");
    const auto real = [&](float& value) {
        dialog.ExchangeFloat(kCount, value, 2, 0, 0, BOUND_REFUSE, 50, BOUND_CLAMP);
    };
    // 1e60 is beyond the range of a float, yet it is clamped to 50 like any other large number.
    // Text that gives no finite number is refused and leaves the 7.
    EXPECT_EQ(Read(L"1e60", 7.f, real), "50");
    for (const wchar_t* text : {L"nan", L"inf", L""}) EXPECT_EQ(Read(text, 7.f, real), "7!") << ToUtf8(text);
    EXPECT_EQ(Read(L"2.5e1x", 7.f, real), "25");
    EXPECT_EQ(Read(L"0,75", 7.f, real), "0.75");

    SetTextLanguage(TextLanguage::French);
    // Called without a decimals argument, the exchange shows two places, and the French setting
    // turns the point into a comma.
    dialog.exchange = [&] { dialog.ExchangeFloat(kCount, dialog.ratio = 0.5f); };
    dialog.SetDataToDialog();
    EXPECT_EQ(dialog.GetText(kCount), L"0,50");
    // The language is not part of the dialog, so it has to be set back or later tests would format
    // numbers the French way.
    SetTextLanguage(TextLanguage::English);
    dialog.exchange = [] {};
}

TEST_F(ZorDialog, LeavesTypedTextAloneUntilTheFocusGoes) {
    Fill(Item(kCount), "250");
    EXPECT_EQ(dialog.GetText(kCount), L"250");
    // The field already holds the clamped value while the edit still shows 250. Rewriting the text
    // at this point would disturb someone in the middle of typing.
    EXPECT_EQ(dialog.count, 100);
    dialog.changes.clear();
    Fill(Item(kRatio), "1");
    EXPECT_EQ(dialog.GetText(kCount), L"100");
    // Filling the ratio takes the focus from the count, so the count's EN_KILLFOCUS must come
    // before the ratio's first change.
    EXPECT_THAT(dialog.changes, testing::ElementsAre(Change(kCount, EN_KILLFOCUS), Change(kRatio, EN_CHANGE)));
    PressKey(Qt::Key_Tab);
    EXPECT_EQ(dialog.GetText(kRatio), L"1.00");
}

TEST_F(ZorDialog, OnlyValidationComplains) {
    const CModalAnswers none;
    EXPECT_TRUE(dialog.ValidateDialog(false));
    Fill(Item(kCount), "x");
    EXPECT_FALSE(dialog.AreParamsValid());
    // Loads from a store that is still empty, so the count returns to its default 5 and the
    // unreadable "x" is overwritten.
    dialog.ReinitDialog(data);
    EXPECT_EQ(dialog.GetText(kCount), L"5");

    Fill(Item(kName), ""); // refused without a message
    Click(Item(IDOK));
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_TRUE(Item(kName)->hasFocus());
    // A refused OK must not reach SaveData, so the store is still empty.
    EXPECT_FALSE(data.HasData());
}

TEST_F(ZorDialog, EveryKindOfControlReportsAndIsRead) {
    const auto reported = [&](unsigned id, unsigned code) {
        return std::ranges::count(dialog.changes, Change(id, code));
    };
    Click(Item(kHigh));
    Click(Item(kKeep));
    EXPECT_EQ(dialog.level, 1u);
    EXPECT_FALSE(dialog.keep);

    Item(kFilter)->setFocus();
    // Space opens the list, Down moves from index 1 to 2 and Return accepts, which should produce
    // one notification of each kind.
    PressKey(Qt::Key_Space);
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(dialog.filter, 2);
    for (const unsigned code : {CBN_DROPDOWN, CBN_SELCHANGE, CBN_CLOSEUP})
        EXPECT_EQ(reported(kFilter, code), 1) << code;

    Show(dialog);
    Item(kAmount)->setFocus();
    // From 0.25 to 1 in 75 presses makes 0.01 per step. If one position were rounded back to the
    // previous one, the slider would stick there and never reach 1.
    for (int i = 0; i < 75; i++) PressKey(Qt::Key_Right); // no position is rounded back
    EXPECT_EQ(dialog.amount, 1.f);
    EXPECT_EQ(reported(kAmount, TB_LINEDOWN), 75);

    Item(kDate)->setFocus(Qt::TabFocusReason);
    // Focus arriving by Tab starts in the year, so Up turns 2020 into 2021 and leaves the month,
    // day and time as they were.
    PressKey(Qt::Key_Up);
    EXPECT_EQ(dialog.date, CTime(2021, 3, 4, 5, 6, 7));

    Item(kKey)->setFocus();
    // The control takes Shift+Escape as a value instead of letting it cancel the dialog. 0x11B is
    // 0x1B, the virtual key code of Escape, plus 0x100 for Shift; the F12 that follows does not
    // replace it.
    PressKey(Qt::Key_Escape, Qt::ShiftModifier);
    PressKey(Qt::Key_F12);
    EXPECT_EQ(dialog.key, 0x11B);
    EXPECT_TRUE(dialog.isVisible());
    // Clears the control but not the key field, so leaving the control with Tab brings 0x11B back
    // from the field.
    dialog.GetDlgItem<CCustomHotKeyCtrl>(kKey)->SetHotKey(0);
    PressKey(Qt::Key_Tab);
    EXPECT_EQ(dialog.GetDlgItem<CCustomHotKeyCtrl>(kKey)->GetHotKey(), 0x11B);
    EXPECT_TRUE(Item(kPlace)->hasFocus());

    // Four pixels from the right edge hits the arrow part, and the next click hits the face. Each
    // must report its own code and not the other's.
    Click(Item(kArrow), QPoint(Item(kArrow)->width() - 4, 8));
    Click(Item(kArrow), QPoint(8, 8));
    EXPECT_EQ(reported(kArrow, BN_ARROW), 1);
    EXPECT_EQ(reported(kArrow, BN_CLICKED), 1);
}

TEST_F(ZorDialog, ExchangesTextsWithComboBoxesAndEmptyGroups) {
    CString text = L"Beta";
    CStringArray items = {L"x", L"y"};
    int count;
    dialog.SetDataToDialog();
    EXPECT_FALSE(dialog.ExchangeString(kFilter, text));
    EXPECT_TRUE(dialog.ExchangeStringArray(kFilter, text = L"y", items));
    // Refilling the list keeps the selected position: the second entry was selected, so "b" is
    // shown.
    dialog.ComboFromExtractString(kFilter, L"a|b|c");
    EXPECT_EQ(dialog.GetText(kFilter), L"b");
    EXPECT_EQ(dialog.ExtractStringFromCombo(kFilter, count), L"a|b|c");
    EXPECT_EQ(count, 3);
    EXPECT_FALSE(dialog.ExchangeInt(999, count));

    // The group has only levels 0 and 1, so 5 leaves both buttons unchecked, and reading such a
    // group gives ~0u.
    dialog.level = 5;
    dialog.SetDataToDialog();
    dialog.GetDataFromDialog();
    EXPECT_EQ(dialog.level, ~0u);
}

TEST_F(ZorDialog, ArrowsStepByTheDecimalsShown) {
    // The usual exchange would treat the count as an integer between 1 and 100 and could rewrite
    // texts such as "2.50".
    dialog.exchange = [] {};
    // Two decimals step by 0.1, one or none by 1. A bare point gains a digit, so "2." becomes
    // "3.0", and text that is no number stays as it is.
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"2.50", L"2.60"}, {L"2.5", L"3.5"}, {L"-1", L"0"}, {L"2.", L"3.0"}, {L"x", L"x"}};
    for (const auto& [before, after] : cases) {
        Item(kCount)->setFocus();
        dialog.SetText(kCount, before);
        PressKey(Qt::Key_Up);
        EXPECT_EQ(ToUtf8(dialog.GetText(kCount)), ToUtf8(after));
    }
    dialog.SetText(kCount, L"4");
    auto* arrows = dialog.findChild<CUpDown*>();
    Click(arrows, QPoint(4, arrows->height() - 3));
    EXPECT_EQ(dialog.GetText(kCount), L"3");
}

TEST_F(ZorDialog, CancelEndsItUnlessForbidden) {
    // The flag has to block three ways out: the Escape key, the Cancel button and closing the
    // window.
    dialog.SetFlags(DLG_NO_CANCEL, true);
    PressKey(Qt::Key_Escape);
    Click(Item(IDCANCEL));
    dialog.close();
    Settle();
    EXPECT_TRUE(dialog.isVisible());
    dialog.SetFlags(DLG_NO_CANCEL, false);
    PressKey(Qt::Key_Escape);
    EXPECT_FALSE(dialog.IsCreated());
    EXPECT_EQ(dialog.result(), IDCANCEL);
    // Cancelling skips SaveData, so the count is missing, but the dialog's own entry is written
    // all the same.
    EXPECT_FALSE(data.HasData("CONT"_4cc));
    EXPECT_TRUE(data.HasData("DGXP"_4cc));
}

TEST_F(ZorDialog, EachRunOfModificationsStartsFromTheBuiltLayout) {
    // Requests one modification, applies it and lets the layout settle before measuring. Each call
    // therefore shows the effect of that request alone.
    const auto heightAfter = [&](unsigned id, unsigned flags, int value = -1) {
        dialog.ModifyControl(id, flags, value);
        dialog.DoControlModification();
        Settle();
        return dialog.height();
    };
    const int whole = dialog.height();
    const int withoutRow = heightAfter(kRatio, MODIFY_REMOVE);
    EXPECT_LE(withoutRow, whole - Item(kRatio)->height());
    // Removing the same row again gives the same height, so runs do not add up. Hiding it next
    // returns to the full height, because a hidden row keeps its space.
    EXPECT_EQ(heightAfter(kRatio, MODIFY_REMOVE), withoutRow);
    EXPECT_EQ(heightAfter(kRatio, MODIFY_HIDE), whole);
    EXPECT_FALSE(Item(kRatio)->isVisible());
    const int folded = heightAfter(kMore, MODIFY_FOLD);
    EXPECT_TRUE(Item(kRatio)->isVisible() && Item(kMore)->isVisible() && !Item(kKeep)->isVisible());
    EXPECT_LT(heightAfter(kMore, MODIFY_REMOVE_SECTION), folded);
    EXPECT_EQ(heightAfter(kName, MODIFY_HEIGHT, Item(kName)->height() + 40), whole + 40);
    // No control has this id, so the run changes nothing and just restores the built layout.
    EXPECT_EQ(heightAfter(kArrow + 50, MODIFY_REMOVE), whole);
    EXPECT_FALSE(dialog.IsFlagSet(DLG_MODIFIED));

    // Folding by keyboard must give the same height as MODIFY_FOLD did, and it also reports a
    // click on the section.
    dialog.GetDlgItem<CSection>(kMore)->GetToggle()->setFocus();
    PressKey(Qt::Key_Space);
    EXPECT_EQ(dialog.height(), folded);
    EXPECT_FALSE(dialog.IsUnfold(kMore));
    EXPECT_EQ(dialog.changes.back(), Change(kMore, BN_CLICKED));
}

TEST_F(ZorDialog, SharesTheSpareWidth) {
    // With 2 the ratio edit ends up about half as wide as the name edit. With 0 the arrow button
    // reaches the right edge of its parent.
    dialog.SetResizableControls(true, {{kRatio, 2}, {kArrow, 0}});
    dialog.resize(700, dialog.height());
    Settle();
    EXPECT_NEAR(Item(kRatio)->width(), Item(kName)->width() / 2, 20);
    EXPECT_EQ(Item(kArrow)->geometry().right(), Item(kArrow)->parentWidget()->rect().right());
}

TEST(SettingsDialog, NeverShowsWhenItsStartUpEndsIt) {
    struct CShortLived : CSettingsDlg {
        void OnInitDialog() override {
            CSettingsDlg::OnInitDialog();
            // Ends the dialog before DoModal has started waiting. The result must survive, or
            // DoModal would wait for input that never comes.
            EndDialog(IDNO);
        }
    } dialog;
    EXPECT_EQ(dialog.DoModal(), IDNO);
}

TEST(DialogPanel, IsDraggedAndHandsShortcutsToItsFrame) {
    struct CFrame : QMainWindow {
        std::vector<int> keys;
        void keyPressEvent(QKeyEvent* event) override {
            // Control's own press is skipped, so the list holds only the keys combined with it.
            if (event->key() != Qt::Key_Control) keys.push_back(event->key());
        }
    } frame;
    auto* panel = new CSettingsDlg;
    QScrollArea* area = panel->CreateScrollingPanel(&frame);
    frame.setCentralWidget(area);
    // Much lower than the panel, so that OK is out of view and there is something to scroll.
    frame.resize(500, 150);
    Show(frame);

    panel->GetDlgItem(kName)->setFocus();
    // Escape does not close a panel, the edit keeps Ctrl+C for itself, and a plain "s" is text.
    // Only Ctrl+S is passed on to the frame.
    PressKey(Qt::Key_Escape);
    PressKey(Qt::Key_C, Qt::ControlModifier);
    PressKey(Qt::Key_S, Qt::ControlModifier);
    TypeText("s");
    EXPECT_THAT(frame.keys, testing::ElementsAre(Qt::Key_S));

    // What the edit has a use for stays there.
    PressKey(Qt::Key_Z, Qt::ControlModifier);
    // Undo takes back the "s" typed above. On the check box below, the same shortcut has no use
    // and goes to the frame.
    EXPECT_EQ(panel->GetText(kName), L"cube");
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_THAT(frame.keys, testing::ElementsAre(Qt::Key_S));
    panel->GetDlgItem(kKeep)->setFocus();
    PressKey(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_THAT(frame.keys, testing::ElementsAre(Qt::Key_S, Qt::Key_Z));
    EXPECT_TRUE(panel->isVisible());

    // Starts as true so that the later false proves the call wrote it: OK is hidden completely,
    // not partly.
    bool partly = true;
    EXPECT_TRUE(panel->IsItemClipped(IDOK, partly));
    EXPECT_FALSE(partly);
    // A drag that starts on a control must not scroll. One on the bare panel moves it by the
    // distance dragged, from 100 to 60, hence -40.
    Drag(panel->GetDlgItem(kName), {5, 5}, {5, -35});
    EXPECT_EQ(panel->y(), 0);
    Drag(panel, {3, 100}, {3, 60});
    EXPECT_EQ(panel->y(), -40);
    EXPECT_FALSE(panel->IsFlagSet(DLG_DRAGGING));
}
