/*
 * Connects the controls of the printer settings page with the print handler and the stored
 * preferences. PreInitData loads the stored values into both the handler and the page's members. A
 * user's change then arrives in VerifyData, which reads the controls into the members, lets
 * OnControlChanged apply the affected one to the handler, and reloads the page from the handler.
 * The handler has the last word, since it may limit or replace what was entered. SaveData takes
 * the printer, paper and margins from it, and the remaining choices from the members.
 */
#include "bitmapzor/viewer/print/PrintPageSetup.h"

#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/print/PrintSetupSheet.h"
#include "platform/core/VirtualKeys.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QComboBox>

namespace {

namespace Text = ViewerText;

// These keys name the records in the stored settings; changing one makes values saved under it
// unreachable.
constexpr uint32_t kUnitKey = "UNIT"_4cc, kPrinterKey = "PRTN"_4cc, kModeKey = "DEVM"_4cc, kPaperKey = "PAPI"_4cc,
                   kPortraitKey = "ORIE"_4cc;
constexpr uint32_t kTwoSidedKey = "TWOM"_4cc, kTwoSideModeKey = "TWOS"_4cc, kMirrorKey = "MROR"_4cc;
constexpr uint32_t kHasFirstNumberKey = "FPEN"_4cc, kFirstNumberKey = "FPNB"_4cc;

// Ties each margin's key and control to its member of CFRect, so that loading, saving, exchanging
// and editing can share one table. The opposite side serves SetMargins.
constexpr struct {
    uint32_t key;
    unsigned control;
    float CFRect::*side, CFRect::*opposite;
} kSides[] = {
    {"LMAR"_4cc, CPrintPageSetup::kLeftMargin, &CFRect::left, &CFRect::right},
    {"RMAR"_4cc, CPrintPageSetup::kRightMargin, &CFRect::right, &CFRect::left},
    {"TMAR"_4cc, CPrintPageSetup::kTopMargin, &CFRect::top, &CFRect::bottom},
    {"BMAR"_4cc, CPrintPageSetup::kBottomMargin, &CFRect::bottom, &CFRect::top},
};

}

void CPrintPageSetup::BuildDialog(CDialogBuilder& b) {
    // The spin button takes the id after its number field, so that id must stay free for it.
    const auto number = [&](unsigned id, int digits) { b.Number(id, digits).Spin(id + 1); };
    const auto pair = [&](unsigned firstText, unsigned first, unsigned secondText, unsigned second) {
        b.Row(firstText);
        number(first, 6);
        b.Label(secondText);
        number(second, 6);
    };
    b.Title(Text::kPrinterSettings);
    b.Row(Text::kPrinter).Combo(kPrinter).Grow().Button(kProperties, Text::kPrinterProperties);
    b.Row(Text::kPaper).Combo(kPaper).Grow();
    b.Row().Radio(kPortrait, Text::kPortrait).Radio(kLandscape, Text::kLandscape);
    b.Row(Text::kCopies);
    number(kCopies, 4);
    b.Section(kMargins, Text::kMargins);
    pair(Text::kLeftMargin, kLeftMargin, Text::kRightMargin, kRightMargin);
    pair(Text::kTopMargin, kTopMargin, Text::kBottomMargin, kBottomMargin);
    b.Row().Button(kAdjustMargins, Text::kAdjustMargins);
    b.Section(0, Text::kPages);
    b.Row().Radio(kAllPages, Text::kAllPages).Radio(kCurrentPage, Text::kCurrentPage);
    b.Row().Radio(kPageRange, Text::kPageRange).Radio(kSelection, Text::kSelectedPages);
    pair(Text::kFromPage, kFromPage, Text::kToPage, kToPage);
    // Without this flag the controls below do not exist, and ExchangeData has to stop before them
    // too.
    if (!m_handler->IsFlagSet(PRINT_MULTI_PAGE)) return;
    b.Row().Check(kTwoSided, Text::kTwoSided).Combo(kTwoSideMode, Text::kTwoSideModes).Name(Text::kTwoSided);
    b.Row().Indent().Check(kMirrorMargins, Text::kMirrorMargins);
    b.Row()
        .Check(kHasFirstNumber, Text::kFirstPageNumber)
        .Number(kFirstNumber, 4)
        .Name(Text::kFirstPageNumber)
        .Spin(kFirstNumber + 1);
}

void CPrintPageSetup::OnInitDialog() {
    CStringArray names;
    int current;
    m_handler->GetPrinterNames(names, current);
    auto* printers = GetDlgItem<QComboBox>(kPrinter);
    printers->clear();
    // The item shows a readable name but carries the real one as data, by which UpdatePrinter and
    // UpdateDialogFromPrinter identify the printer.
    for (const CString& name : names) printers->addItem(ToQString(CPrinter::GetShownName(name)), ToQString(name));
    UpdatePapersForms();
    CPrintPropertyPage::OnInitDialog();
}

// The order matters: SetPrinterName resets the mode to the printer's defaults, and CopyDevMode
// accepts a stored mode only if it names the printer now open. Paper and orientation come last, so
// their own records override the ones inside the mode, and they still apply when the mode was
// refused.
void CPrintPageSetup::LoadPrinter(const CCustomData& data) {
    CString name;
    data.GetString(kPrinterKey, name);
    m_handler->SetPrinterName(name);
    if (PrinterMode mode; data.GetBinary(kModeKey, &mode, sizeof mode)) {
        mode.copies = int16_t(m_copies); // these are not remembered
        m_handler->CopyDevMode(&mode, sizeof mode);
    }
    if (uint32_t paper; data.GetUInt(kPaperKey, paper)) m_handler->SetFormID(uint16_t(paper), true);
    bool portrait;
    data.GetBool(kPortraitKey, portrait, true);
    m_handler->SetOrientation(portrait);
    // The radio group counts from 0 for portrait, the reverse of the handler's true. Setting it
    // here keeps UpdateDialogFromPrinter from taking the loaded orientation for a change.
    m_orientation = !portrait;
}

// The unit must be set before the margins are read, since they are stored in that unit. The
// printer must be loaded before them as well, because their defaults and limits depend on its
// paper.
void CPrintPageSetup::PreInitData(CCustomData& data) {
    uint32_t unit;
    data.GetUInt(kUnitKey, unit, UNIT_MILLIMETER);
    m_handler->SetCurrentUnit(_UNIT_MODE(unit));
    m_fromPage = 1;
    m_toPage = unsigned(m_handler->GetPageNbr());
    // The modes count from 1 and the radio group from 0, so PRINT_PAGE_RANGE, which is 3, becomes
    // 2.
    m_pageChoice = m_handler->GetPrintedPageMode() - PRINT_ALL_PAGES;
    LoadPrinter(data);

    m_margins = m_handler->GetPrintableMargins(GetCurrentUnit());
    // The printable margins obtained above serve as the default for a side that has no stored
    // value.
    for (const auto& margin : kSides) data.GetFloat(margin.key, m_margins.*margin.side, m_margins.*margin.side);
    m_handler->SetMargins(GetCurrentUnit(), m_margins);

    data.GetBool(kTwoSidedKey, m_twoSided);
    m_handler->EnableTwoSide(m_twoSided);
    data.GetUInt(kTwoSideModeKey, m_twoSideMode);
    m_handler->SetTwoSideMode(_PRINT_TWOSIDE_MODE(m_twoSideMode));
    data.GetBool(kMirrorKey, m_mirrorsMargins);
    m_handler->EnableMirrorMargins(m_mirrorsMargins);
    m_handler->EnableUserFirstPageNbr(m_hasFirstNumber); // every sheet starts without
    data.GetUInt(kFirstNumberKey, m_firstNumber, 1);
    m_handler->SetUserFirstPageNbr(int(m_firstNumber));
}

void CPrintPageSetup::SaveData(CCustomData& data) {
    data.SetUInt(kUnitKey, GetCurrentUnit());
    // Page -1 gives the margins as entered; those of an even page could have left and right
    // swapped.
    const CFRect margins = m_handler->GetMargins(GetCurrentUnit(), -1);
    for (const auto& margin : kSides) data.SetFloat(margin.key, margins.*margin.side);
    data.SetBool(kTwoSidedKey, m_twoSided);
    data.SetUInt(kTwoSideModeKey, m_twoSideMode);
    data.SetBool(kMirrorKey, m_mirrorsMargins);
    data.SetString(kPrinterKey, m_handler->GetPrinterName());
    data.SetUInt(kPaperKey, m_handler->GetFormID());
    data.SetBinary(kModeKey, &m_handler->GetDevMode(), m_handler->GetDevModeSize());
    data.SetBool(kPortraitKey, m_handler->GetOrientation());
    data.SetBool(kHasFirstNumberKey, m_hasFirstNumber);
    data.SetUInt(kFirstNumberKey, m_firstNumber);
}

// Moves values between members and controls. The two radio groups are exchanged as an index from
// their first id, which LoadPrinter and PreInitData rely on when they fill m_orientation and
// m_pageChoice.
void CPrintPageSetup::ExchangeData() {
    ExchangeInt(kCopies, m_copies);
    for (const auto& margin : kSides) ExchangeLength(margin.control, m_margins.*margin.side);
    ExchangeGroup(kPortrait, kLandscape, m_orientation);
    ExchangeGroup(kAllPages, kSelection, m_pageChoice);
    ExchangeUInt(kFromPage, m_fromPage);
    ExchangeUInt(kToPage, m_toPage);
    // The two-sided controls are built only for handlers with PRINT_MULTI_PAGE.
    if (!GetDlgItem(kTwoSided)) return;
    ExchangeBool(kTwoSided, m_twoSided);
    ExchangeUInt(kTwoSideMode, m_twoSideMode);
    ExchangeBool(kMirrorMargins, m_mirrorsMargins);
    ExchangeBool(kHasFirstNumber, m_hasFirstNumber);
    ExchangeUInt(kFirstNumber, m_firstNumber);
}

void CPrintPageSetup::OnUnitChanged(_UNIT_MODE) {
    ShowUnit(kMargins, Text::kMargins);
    // The margins are fetched again from the handler in the new unit rather than converted from
    // the rounded figures on the page.
    UpdateDialogFromPrinter();
}

void CPrintPageSetup::UpdateMarginsFromPrinter() {
    UpdateDialogFromPrinter();
    GetSheet().UpdatePreview();
}

void CPrintPageSetup::UpdateDialogFromPrinter() {
    // Catches a change of orientation that did not come from the radio buttons, such as one made
    // in the printer's own settings dialog, and tells the sheet that the paper has changed.
    if (const unsigned orientation = !m_handler->GetOrientation();
        std::exchange(m_orientation, orientation) != orientation)
        GetSheet().PaperSizeChange();
    m_copies = m_handler->GetCopies();
    m_margins = m_handler->GetMargins(GetCurrentUnit(), -1);
    auto *printers = GetDlgItem<QComboBox>(kPrinter), *papers = GetDlgItem<QComboBox>(kPaper);
    // The lookup goes by the item's data. An entry that is not found gives -1, which leaves the
    // box without a selection.
    printers->setCurrentIndex(printers->findData(ToQString(m_handler->GetPrinterName())));
    papers->setCurrentIndex(papers->findData(int(m_handler->GetFormID())));
    // Has to run before SetDataToDialog, because it may reset m_twoSideMode, which is shown there.
    EnableTwoSidedControls();
    EnableControls(m_handler->GetPrintedPageMode() == PRINT_PAGE_RANGE, {kFromPage, kToPage});
    EnableControl(kSelection, !m_handler->IsFlagSet(PRINT_NO_SELECTION));
    EnableControl(kFirstNumber, m_hasFirstNumber);
    SetDataToDialog();
}

void CPrintPageSetup::UpdatePapersForms() {
    CStringArray names;
    CArray<uint16_t> ids;
    int current;
    m_handler->GetPaperForms(names, ids, current);
    auto* papers = GetDlgItem<QComboBox>(kPaper);
    papers->clear();
    for (size_t i = 0; i < ids.size(); ++i) papers->addItem(ToQString(names[i]), int(ids[i]));
    papers->setCurrentIndex(current);
}

void CPrintPageSetup::UpdatePrinter() {
    const CString name = FromQString(GetDlgItem<QComboBox>(kPrinter)->currentData().toString());
    if (name == m_handler->GetPrinterName()) return;
    // Remembered because SetPrinterName replaces the whole mode, paper included. It is put back if
    // the new printer offers it.
    const uint16_t paper = m_handler->GetFormID();
    m_handler->SetPrinterName(name);
    m_handler->SetFormID(paper, true);
    // The list must be refilled before UpdatePrinterFromDialog, which reads the paper from its
    // current entry. That call also carries the orientation and copies over to the new printer.
    UpdatePapersForms();
    UpdatePrinterFromDialog();
}

void CPrintPageSetup::UpdatePrinterFromDialog() {
    m_handler->SetOrientation(m_orientation == 0);
    m_handler->SetCopies(m_copies);
    m_handler->SetFormID(uint16_t(GetDlgItem<QComboBox>(kPaper)->currentData().toInt()), false);
    GetSheet().PaperSizeChange();
}

void CPrintPageSetup::EnableTwoSidedControls() {
    const bool printerTurnsPaper = m_handler->DriverSelectTwoSidedMode();
    // A driver that turns the paper needs the pages in one run, so the split by hand goes back to
    // its default.
    if (printerTurnsPaper) m_handler->SetTwoSideMode(_PRINT_TWOSIDE_MODE(m_twoSideMode = TWOSIDE_ODD_THEN_EVEN));
    const bool possible = !printerTurnsPaper && m_handler->GetPageNbrToPrint(false) > 1;
    EnableControl(kTwoSided, possible);
    EnableControls(possible && m_twoSided, {kTwoSideMode, kMirrorMargins});
}

// Makes the range valid for the handler, which stores it unchecked. It does nothing in the other
// page modes, where the two fields are disabled.
void CPrintPageSetup::CheckPrintedPageRange(unsigned ctrlId) {
    if (m_handler->GetPrintedPageMode() != PRINT_PAGE_RANGE) return;
    // The field just edited wins: with 7 to 5, editing the first gives 7 to 7, otherwise 5 to 5. A
    // last page of 0 does not pull the first one down, so 3 to 0 becomes 3 to 3 below.
    if (m_toPage != 0 && m_toPage < m_fromPage) (ctrlId == kFromPage ? m_toPage = m_fromPage : m_fromPage = m_toPage);
    // At least 1, because std::clamp needs a lower bound that does not exceed the upper one.
    const auto count = unsigned(std::max(m_handler->GetPageNbr(), 1));
    m_fromPage = std::clamp(m_fromPage, 1u, count);
    m_toPage = std::clamp(m_toPage, m_fromPage, count);
    m_handler->SetPrintedPageRange(int(m_fromPage), int(m_toPage));
}

void CPrintPageSetup::SetMargins(unsigned ctrlId) {
    // With Ctrl held, the edited value is copied to the opposite side: a left margin of 15 also
    // makes the right one 15.
    for (const auto& margin : kSides)
        if (margin.control == ctrlId && IsKeyDown(VK_CONTROL)) m_margins.*margin.opposite = m_margins.*margin.side;
    m_handler->SetMargins(GetCurrentUnit(), m_margins);
}

void CPrintPageSetup::AdjustMargins() {
    m_margins = m_handler->GetPrintableMargins(GetCurrentUnit());
    // Mirroring swaps left and right on even pages, so both take the larger value to stay
    // printable either way: 4 and 6 become 6 and 6.
    if (m_mirrorsMargins) m_margins.left = m_margins.right = std::max(m_margins.left, m_margins.right);
    m_handler->SetMargins(GetCurrentUnit(), m_margins);
}

// Expects the members to hold the new input already. Cases that return leave the previewed page
// alone, while those that break go on to OnUserChangePage.
void CPrintPageSetup::OnControlChanged(unsigned ctrlId) {
    switch (ctrlId) {
    case kAdjustMargins: return AdjustMargins();
    case kLeftMargin:
    case kRightMargin:
    case kTopMargin:
    case kBottomMargin: return SetMargins(ctrlId);
    case kCopies: return m_handler->SetCopies(m_copies);
    case kHasFirstNumber: return m_handler->EnableUserFirstPageNbr(m_hasFirstNumber);
    case kFirstNumber: return m_handler->SetUserFirstPageNbr(int(m_firstNumber = std::max(m_firstNumber, 1u)));
    case kMirrorMargins: return m_handler->EnableMirrorMargins(m_mirrorsMargins);
    case kPortrait:
    case kLandscape:
    case kPaper: return UpdatePrinterFromDialog();
    case kPrinter: return UpdatePrinter();
    case kProperties: m_handler->DisplayPrinterSetting(&GetSheet()); return;
    // The rest may leave out the page that the preview shows.
    case kAllPages:
    case kCurrentPage:
    case kPageRange:
    case kSelection:
        // Relies on the four radio ids being consecutive and in the order of the enum: kAllPages +
        // 2 gives PRINT_PAGE_RANGE.
        m_handler->SetPrintedPageMode(_PRINT_PRINTED_PAGE_MODE(PRINT_ALL_PAGES + ctrlId - kAllPages));
        [[fallthrough]];
    case kFromPage:
    case kToPage: CheckPrintedPageRange(ctrlId); break;
    case kTwoSided: m_handler->EnableTwoSide(m_twoSided); break;
    case kTwoSideMode: m_handler->SetTwoSideMode(_PRINT_TWOSIDE_MODE(m_twoSideMode)); break;
    default: return;
    }
    GetSheet().OnUserChangePage();
}

bool CPrintPageSetup::VerifyData(unsigned ctrlId, unsigned) {
    GetDataFromDialog();
    // Invalid input stops here, before the handler is changed.
    if (!AreParamsValid()) return false;
    OnControlChanged(ctrlId);
    // Shows what the handler made of the input, such as a margin it has cut to fit the paper.
    UpdateMarginsFromPrinter();
    return true;
}
