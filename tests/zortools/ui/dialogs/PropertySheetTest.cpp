/*
 * Builds property sheets from small pages and checks how values travel between controls, pages and
 * the sheet's shared data. A page loads its value from that data, exchanges it with its control
 * and writes it back when the sheet saves. Pages belong to the caller, not the sheet, and are
 * created only when first needed, so saving must also work for pages never opened.
 */
#include "zortools/ui/dialogs/CustomPropertySheet.h"

#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/dialogs/CustomPropertyPage.h"

#include <QScreen>
#include <QTabBar>
#include <gtest/gtest.h>

namespace {

constexpr unsigned kValue = 100;

class CValuePage : public CCustomPropertyPage {
public:
    explicit CValuePage(uint32_t key) : m_key(key) {}
    void BuildDialog(CDialogBuilder& b) override { b.Title(L"Page").Row(L"Value:").Number(kValue); }
    // The fallback of ten times the key shows later which page a value came from.
    void InitPageFromData(CCustomData& data) override { data.GetInt(m_key, m_value, 10 * m_key); }
    void ExchangeData() override { ExchangeInt(kValue, m_value, MSG_DEFAULT, 0, BOUND_REFUSE); }
    void SaveData(CCustomData& data) override { data.SetInt(m_key, m_value); }

private:
    uint32_t m_key;
    int m_value = 0;
};

struct CTallPage : CValuePage {
    using CValuePage::CValuePage;
    void BuildDialog(CDialogBuilder& b) override {
        CValuePage::BuildDialog(b);
        // Starts at 1 because kValue itself is the id of the number field.
        for (unsigned row = 1; row < 50; ++row) b.Row().Check(kValue + row, L"Choice");
    }
};

struct CSheet : CCustomPropertySheet {
    CSheet() : CCustomPropertySheet(L"Settings") {
        // The pages are members and already exist in the constructor's body. They are destroyed
        // before the base class, so the sheet must cope with pages that go first.
        for (CValuePage& page : pages) AddPage(&page);
        AddButton(L"Reset");
        AddButton(L"Export", 120);
    }
    // Lets a test refuse closing, as a derived sheet may.
    bool OnApplyOrOK(bool isOK) override { return mayClose; }
    int Get(uint32_t key) {
        int value;
        GetData().GetInt(key, value, -1);
        return value;
    }
    void ClickTab(int index) {
        auto* bar = findChild<QTabBar*>();
        Click(bar, bar->tabRect(index).center());
    }

    CValuePage pages[3] = {CValuePage(1), CValuePage(2), CValuePage(3)};
    bool mayClose = true;
};

}

TEST(PropertySheet, FitsInEveryLook) {
    CheckDialog("sheet", [] { return std::make_unique<CSheet>(); });
}

TEST(PropertySheet, SavesEveryPageShownOrNot) {
    CSheet sheet;
    sheet.GetData().SetInt(2, 7);
    int pushed = -1;
    sheet.SetCustomButtonCallback([](int index, void* pushed) { return *static_cast<int*>(pushed) = index; }, &pushed);
    CModalAnswers answers;
    answers.Then([&](QWidget&) {
        Fill(sheet.pages[0].GetDlgItem(kValue), "4");
        // The second custom button has index 1, which the callback stores in pushed.
        Click(FindControl(&sheet, sheet.GetFirstCustomID() + 1));
        Click(FindControl(&sheet, ID_APPLY_NOW));
        EXPECT_EQ(sheet.Get(1), 4);
        Fill(sheet.pages[0].GetDlgItem(kValue), "5");
        sheet.mayClose = false;
        // OK is refused both times, and the sheet stays open with the data page 2 would use
        // untouched by any control.
        PressKey(Qt::Key_Return);
        PressKey(Qt::Key_Return);
        EXPECT_TRUE(sheet.isVisible());
        EXPECT_FALSE(sheet.pages[1].IsCreated());
        sheet.mayClose = true;
        PressKey(Qt::Key_Return);
    });
    EXPECT_EQ(sheet.DoModal(), IDOK);
    // Page 1 gives the 5 typed last, page 2 the 7 set beforehand, and page 3, absent from the
    // data, its fallback of 30.
    EXPECT_EQ(std::tuple(sheet.Get(1), sheet.Get(2), sheet.Get(3), pushed), std::tuple(5, 7, 30, 1));
}

TEST(PropertySheet, AnInvalidValueKeepsItsPageInFront) {
    CSheet sheet;
    Show(sheet);
    CModalAnswers answers;
    answers.Press(IDOK).Press(IDOK).Press(IDOK);
    Fill(sheet.pages[0].GetDlgItem(kValue), "x");
    sheet.ClickTab(1);
    EXPECT_TRUE(sheet.pages[0].isVisible());

    Fill(sheet.pages[0].GetDlgItem(kValue), "1");
    // Visiting each tab creates its page, so the next line has controls to fill. It ends on the
    // valid first page, so OK has to find the errors on hidden ones.
    for (const int index : {1, 2, 0}) sheet.ClickTab(index);
    for (const int index : {1, 2}) sheet.pages[index].SetText(kValue, L"x");
    Click(FindControl(&sheet, IDOK));
    // One message comes from the blocked tab change and two from OK, one for each invalid page.
    EXPECT_EQ(answers.GetMessages().size(), 3);
    EXPECT_TRUE(sheet.pages[2].GetDlgItem(kValue)->hasFocus());

    PressKey(Qt::Key_Escape);
    EXPECT_EQ(sheet.result(), IDCANCEL);
}

TEST(PropertySheet, LeavesItsPagesToTheirOwner) {
    CValuePage page(1);
    {
        CCustomPropertySheet sheet;
        sheet.AddPage(&page);
        Show(sheet);
    }
    // Qt deletes the children of a destroyed widget, so the sheet must release this page, which
    // lives on the stack.
    EXPECT_FALSE(page.GetPropertySheet() || page.parentWidget());
}

TEST(PropertySheet, ScrollsAPageThatIsTallerThanTheScreen) {
    CTallPage page(1);
    CCustomPropertySheet sheet;
    sheet.AddPage(&page);
    Show(sheet);
    EXPECT_LT(sheet.height(), sheet.screen()->availableSize().height());
    // The page keeps its full height while the sheet stays below that of the screen, so the rest
    // has to be scrolled.
    EXPECT_GT(page.height(), sheet.height());
}
