/*
 * Holds the printer, its mode record and the choice of pages and sides. Setters that affect the
 * paper go through MergeMode, which lets the printer adjust the record and marks the cached layout
 * as outdated. The page counts build on each other: GetPageNbrToPrint uses GetPrintedPageRange,
 * and IsTwoSideEnabled may ask for the unsplit count. The constructor opens a printer, and later
 * calls use m_printer without checking it.
 */
#include "bitmapzor/viewer/print/PrintGenericHandler.h"

#include "bitmapzor/viewer/print/PrinterModeDlg.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/application/Application.h"

#include <cstring>

CPrintGenericHandler::CPrintGenericHandler() { SetPrinterName(CPrinter::GetDefaultName()); }

CPrintGenericHandler::~CPrintGenericHandler() = default;

CString CPrintGenericHandler::GetDocumentName() { return GetInternalProductName() + L" doc"; }

void CPrintGenericHandler::Init(unsigned flags) {
    // These bits hold running state and survive; the caller's options are replaced. With 0x1042
    // set, Init(0x1) leaves 0x1001, so a pending layout refresh is not lost.
    constexpr unsigned kKept = 0xFF000;
    m_flags = (m_flags & kKept) | flags;
    OnInit();
}

bool CPrintGenericHandler::LoadFromPrefs() {
    return m_settings.LoadFromPrefs(GetPreferencesFile(), kPrintPrefs, GetHandlerClass());
}

bool CPrintGenericHandler::SaveToPrefs() const {
    return m_settings.SaveToPrefs(GetPreferencesFile(), kPrintPrefs, GetHandlerClass());
}

bool CPrintGenericHandler::GetDefaultPrinterW(CString& name) {
    name = CPrinter::GetDefaultName();
    return !name.IsEmpty();
}

int CPrintGenericHandler::GetPrinterNames(CStringArray& names, int& current) const {
    names = CPrinter::GetNames();
    current = 0;
    for (int i = 0; i < names.GetSize(); ++i)
        if (names[size_t(i)].CompareNoCase(m_printerName) == 0) current = i;
    return names.GetSize();
}

void CPrintGenericHandler::SetPrinterName(const CString& name) {
    // Choosing the current printer again keeps its edited mode, whereas a real change starts from
    // the new printer's defaults.
    if (name.IsEmpty() || name == m_printerName) return;
    const auto open = [this](const CString& candidate) {
        // The name is set with the attempt, so m_printerName ends up naming the printer that
        // opened, not the one asked for.
        m_printer = CPrinter::Open(m_printerName = candidate);
        return m_printer != nullptr;
    };
    if (!open(name) && !open(CPrinter::GetDefaultName())) open(CPrinter::kPdfName);
    m_mode = m_printer->GetDefaultMode();
    MergeMode();
}

void CPrintGenericHandler::MergeMode() {
    m_printer->Merge(m_mode);
    SetFlag(PRINT_MODE_CHANGED, true);
}

bool CPrintGenericHandler::CopyDevMode(const void* source, unsigned size) {
    if (size != GetDevModeSize()) return false;
    // The bytes go into a separate record first, so a mismatch of size or device name leaves
    // m_mode as it was.
    PrinterMode stored;
    std::memcpy(&stored, source, size);
    if (std::strncmp(stored.deviceName, m_mode.deviceName, sizeof stored.deviceName) != 0) return false;
    m_mode = stored;
    MergeMode();
    return true;
}

bool CPrintGenericHandler::DisplayPrinterSetting(CWnd* parent) {
    if (CPrinterModeDlg(*m_printer, m_mode, parent).DoModal() != IDOK) return false;
    MergeMode();
    return true;
}

void CPrintGenericHandler::SetCopies(int copies) { m_mode.copies = int16_t(std::clamp<int>(copies, 1, INT16_MAX)); }

void CPrintGenericHandler::SetOrientation(bool portrait) {
    if (portrait == GetOrientation()) return;
    m_mode.orientation = portrait ? PrinterMode::kPortrait : PrinterMode::kLandscape;
    MergeMode();
}

void CPrintGenericHandler::SetFormID(uint16_t id, bool onlyIfOffered) {
    if (id == m_mode.paper || (onlyIfOffered && !std::ranges::count(m_printer->GetForms(), id, &PaperForm::id))) return;
    m_mode.paper = id;
    MergeMode();
}

int CPrintGenericHandler::GetPaperForms(CStringArray& names, CArray<uint16_t>& ids, int& current) const {
    names.clear();
    ids.clear();
    current = 0;
    for (const auto& [id, size] : m_printer->GetForms()) {
        if (id == m_mode.paper) current = ids.GetSize();
        names.push_back(FromQString(size.name()));
        ids.push_back(id);
    }
    return ids.GetSize();
}

void CPrintGenericHandler::SetPrintedPageMode(_PRINT_PRINTED_PAGE_MODE mode) {
    if (std::exchange(m_pageMode, mode) == mode) return;
    OnPrintedPageModeChange(mode);
    // The count is asked after the hook, since a derived class may change it there.
    if (m_previewPage > GetPageNbr()) m_previewPage = 1;
}

void CPrintGenericHandler::GetPrintedPageRange(int& first, int& last) const {
    switch (m_pageMode) {
    case PRINT_CURRENT_PAGE: first = last = m_previewPage; break;
    case PRINT_PAGE_RANGE: first = m_firstPage, last = m_lastPage; break;
    case PRINT_SELECTION: GetSelectionPageRange(first, last); break;
    default: first = 1, last = GetPageNbr();
    }
}

int CPrintGenericHandler::GetPageNbrToPrint(bool perPass) const {
    if (m_pageMode == PRINT_CURRENT_PAGE) return 1;
    int first, last;
    GetPrintedPageRange(first, last);
    const int count = last - first + 1;
    // Passing false keeps IsTwoSideEnabled from asking for a page count and so calling back into
    // this method.
    if (!perPass || !IsTwoSideEnabled(false) || m_twoSideMode == TWOSIDE_ODD_THEN_EVEN) return count;
    // For pages 2 to 5 this is 3 - 1 = 2 odd pages (3 and 5), which leaves 4 - 2 = 2 even ones.
    const int odd = (last + 1) / 2 - first / 2;
    return m_twoSideMode == TWOSIDE_ODD ? odd : count - odd;
}

bool CPrintGenericHandler::IsTwoSideEnabled(bool checkPageCount) const {
    return m_twoSided && IsFlagSet(PRINT_MULTI_PAGE) && !DriverSelectTwoSidedMode() &&
           (!checkPageCount || GetPageNbrToPrint(false) > 1);
}
