/*
 * Holds the page's settings as plain members between the sheet's record and the controls. They
 * come in through PreInitData and go out through SaveData. The sheet reports changes of unit, page
 * count and paper size through the On... overrides, and the last two lead straight to
 * EnableTwoSidedControls.
 */
#pragma once

#include "bitmapzor/viewer/print/PrintPropertyPage.h"

/// The printer's side of the print set-up: printer, paper, copies, margins, which pages, two sides by hand.
class CPrintPageSetup : public CPrintPropertyPage {
    Q_OBJECT

public:
    /// The arrows of an edit have the next number.
    enum Control : unsigned {
        kAdjustMargins = 7081,
        kBottomMargin = 7093,
        // 7096 is left out for this edit's arrows, as are 7094, 7099, 7101, 7103, 7115, 7119 and
        // 7121 for the other edits. A new control must not take one of these numbers.
        kCopies = 7095,
        kHasFirstNumber = 7097,
        kFirstNumber = 7098,
        kFromPage = 7100,
        kLeftMargin = 7102,
        kMirrorMargins = 7104,
        kPortrait = 7105,
        kLandscape = 7106,
        kAllPages = 7107,
        kCurrentPage = 7108,
        kPageRange = 7109,
        kSelection = 7110,
        kPaper = 7111,
        kPrinter = 7112,
        kProperties = 7113,
        kRightMargin = 7114,
        kMargins = 7116,
        kTopMargin = 7118,
        kToPage = 7120,
        kTwoSided = 7122,
        kTwoSideMode = 7123,
    };

    using CPrintPropertyPage::CPrintPropertyPage;

    void PreInitData(CCustomData& data) override;
    void OnUnitChanged(_UNIT_MODE unit) override;
    void OnPageNumberChange(int) override { EnableTwoSidedControls(); }
    void OnPaperSizeChange(CFSize) override { EnableTwoSidedControls(); }
    // Leaves the record alone, because the sheet calls InitPageFromData, and so PreInitData,
    // before it reinitialises the page.
    void InitData(CCustomData&) override { OnUnitChanged(GetCurrentUnit()); }
    void SaveData(CCustomData& data) override;
    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;
    /// Another page has changed the handler's margins.
    void UpdateMarginsFromPrinter();

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void CheckPrintedPageRange(unsigned ctrlId);
    void EnableTwoSidedControls();
    void SetMargins(unsigned ctrlId);
    void UpdateDialogFromPrinter();
    void UpdatePapersForms();
    void UpdatePrinter();
    void UpdatePrinterFromDialog();

private:
    void LoadPrinter(const CCustomData& data);
    void AdjustMargins();
    void OnControlChanged(unsigned ctrlId);

    CFRect m_margins;
    int m_copies = 1;
    unsigned m_orientation = 0, m_pageChoice = 0, m_fromPage = 1, m_toPage = 1, m_twoSideMode = 0, m_firstNumber = 1;
    bool m_twoSided = false, m_mirrorsMargins = false, m_hasFirstNumber = false;
};
