/*
 * Builds the set-up dialog around the caller's pages and keeps pages, preview and print handler in
 * step. The settings live in the handler: a control or page changes them there, and the sheet then
 * tells the pages that have been created and repaints the preview. DoModal adds the printer's page
 * and loads the stored settings before the dialog runs, and OnInitDialog then brings everything up
 * to date through TellPages. Controls beside the preview exist only if there is one, so their
 * pointers are tested where the code can run without it.
 */
#include "bitmapzor/viewer/print/PrintSetupSheet.h"

#include "bitmapzor/commands/docframe/CustomButton.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/print/PrintPageSetup.h"
#include "bitmapzor/viewer/print/PrintPreviewButton.h"
#include "platform/ui/QtText.h"
#include "platform/ui/UpDown.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/drawing/Screens.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QTabWidget>

namespace {

constexpr uint32_t kSheetPrefs = "SHEE"_4cc, kShowClippedKey = "SWCL"_4cc;
constexpr unsigned kZoomInPicture = 7016, kZoomOutPicture = 7017, kFitPicture = 7003;

QString GetText(unsigned id) { return ToQString(LoadStringW(id)); }

}

CGenericPrintSetupSheet::CGenericPrintSetupSheet(unsigned flags, CPrintGenericHandler* handler, CWnd* parent)
    : CCustomPropertySheet(ViewerText::kPrintSetup, parent ? parent : CCustomFrameWnd::GetMainFrame()),
      m_handler(handler) {
    // The flags are kept by the handler, and IsFlagSet asks it for them, so this has to come
    // before anything that depends on a flag.
    handler->Init(flags);
}

// Defined here, where CPrintPageSetup is a complete type; the unique_ptr in the header could not
// delete it with only the forward declaration.
CGenericPrintSetupSheet::~CGenericPrintSetupSheet() = default;

int CGenericPrintSetupSheet::DoModal() {
    // The test of m_ownSetupPage keeps a second DoModal from adding the page twice.
    if (!IsFlagSet(PRINT_OWN_SETUP_PAGE) && !m_ownSetupPage) {
        m_ownSetupPage = std::make_unique<CPrintPageSetup>(m_handler);
        AddPage(m_setupPage = m_ownSetupPage.get());
    }
    // Must precede the dialog, whose pages are filled from the handler's record.
    m_handler->LoadFromPrefs();
    return CCustomPropertySheet::DoModal();
}

void CGenericPrintSetupSheet::InitPagesFromData(CCustomData&) {
    CCustomData& settings = m_handler->GetCustomData();
    const auto init = [&](CCustomPropertyPage& page) {
        // The handler gets its settings from the record first, so that the dialog is then refilled
        // from a handler that is up to date.
        page.InitPageFromData(settings);
        page.ReinitDialog(settings);
    };
    if (m_setupPage) init(*m_setupPage); // the others build on its paper
    for (int i = 0; CCustomPropertyPage* page = GetPage(i); ++i)
        if (page != m_setupPage) init(*page);
    if (m_preview) TellPages();
}

void CGenericPrintSetupSheet::OnInitDialog() {
    constexpr int kScreenBorder = 50; // pixels
    CCustomPropertySheet::OnInitDialog();
    // Needs the clip button in place to colour it, so it follows the base class, as does telling
    // the pages.
    LoadPrefs();
    TellPages();
    if (!m_preview) return;
    const QRect screen = ToQt(GetScreenRect(FromQt((parentWidget() ? parentWidget()->window() : this)->geometry())));
    // With a preview the sheet fills the screen of its parent's window but for the border: 1920 by
    // 1080 leaves 1820 by 980.
    setGeometry(screen - (QMargins() + kScreenBorder));
}

void CGenericPrintSetupSheet::TellPages() {
    PaperSizeChange();
    // Setting the unit it already has is not idle: it selects the unit in the combo box and makes
    // the created pages show it.
    SetCurrentUnit(GetCurrentUnit());
    PageNumberChange();
}

void CGenericPrintSetupSheet::CreateCustomButtons() {
    FindControl<QPushButton>(this, IDOK)->setText(GetText(ViewerText::kPrintButton));
    if (IsFlagSet(PRINT_NO_APPLY)) RemoveApplyButton();
    if (!IsFlagSet(PRINT_NO_PREVIEW) && !m_preview) {
        m_preview = new CPrintPreviewButton(m_handler);
        m_preview->setAccessibleName(GetText(ViewerText::kPreview));
        SetControlId(m_preview, kPreview);
        auto* right = new QVBoxLayout;
        right->addWidget(m_preview, 1);
        right->addLayout(CreatePreviewControls());
        auto* contents = new QWidget;
        auto* both = new QHBoxLayout(contents);
        both->setContentsMargins({});
        // The tabs move out of the sheet's own layout into a row with the preview, and that row
        // takes their place above the buttons.
        layout()->removeWidget(GetTabControl());
        both->addWidget(GetTabControl());
        both->addLayout(right, 1);
        // On a narrow screen the row goes into a scroll area, as otherwise its minimum width would
        // force the sheet beyond the screen.
        const bool isTooWide = both->totalMinimumSize().width() > screen()->availableSize().width();
        static_cast<QBoxLayout*>(layout())->insertWidget(0, isTooWide ? MakeScrollArea(contents) : contents, 1);
    }
    CCustomPropertySheet::CreateCustomButtons();
}

QBoxLayout* CGenericPrintSetupSheet::CreatePreviewControls() {
    auto* row = new QHBoxLayout;
    const auto add = [&](auto* control, unsigned id, unsigned nameId) {
        SetControlId(control, id);
        control->setAccessibleName(GetText(nameId));
        control->setToolTip(GetText(nameId));
        row->addWidget(control);
        return control;
    };
    const auto addButton = [&](unsigned id, unsigned nameId, unsigned picture, auto action) {
        CCustomButton* button = add(new CCustomButton, id, nameId);
        // In a dialog a push button with the focus would otherwise become the default, and Enter
        // would press it instead of OK.
        button->setAutoDefault(false);
        if (picture) button->SetTransparentBitmap(picture, BUTTON_TRANSPARENT | BUTTON_CENTER | BUTTON_EDGE);
        connect(button, &QPushButton::clicked, this, action);
        return button;
    };
    const auto zoom = [this](bool in) {
        // The buttons zoom around the middle of the view as it is at the click, whereas the wheel
        // zooms around the mouse.
        return [this, in] { m_preview->Zoom(in, m_preview->viewport()->rect().center()); };
    };
    row->addStretch();
    addButton(kZoomOut, ViewerText::kPreviewZoomOut, kZoomOutPicture, zoom(false));
    addButton(kZoomIn, ViewerText::kPreviewZoomIn, kZoomInPicture, zoom(true));
    const QSize buttonSize =
        addButton(kZoomFit, ViewerText::kPreviewFit, kFitPicture, [this] { m_preview->ZoomToFit(); })->sizeHint();
    m_clipButton = addButton(kShowClipped, ViewerText::kShowClipped, 0, [this] { SetClipMode(!m_showsClipped); });
    m_clipButton->SetFlag(BUTTON_FILL, true);
    m_clipButton->setMinimumSize(buttonSize.expandedTo(m_clipButton->sizeHint()));

    QLabel* label = add(new QLabel(GetText(ViewerText::kPage)), kPageLabel, ViewerText::kPage);
    label->setBuddy(m_pageEdit = add(new QLineEdit, kPageEdit, ViewerText::kPage));
    m_pageEdit->setFixedWidth(fontMetrics().horizontalAdvance("000000"));
    // textEdited is sent for typing only, so the setText calls in this class do not come back
    // here.
    connect(m_pageEdit, &QLineEdit::textEdited, this, &CGenericPrintSetupSheet::OnUserChangePage);
    connect(add(new CUpDown(m_pageEdit), kPageSpin, ViewerText::kPage), &CUpDown::Stepped, this,
            &CGenericPrintSetupSheet::StepPage);

    m_unitCombo = add(new QComboBox, kUnit, ViewerText::kUnit);
    // Each entry carries its unit as data, and both directions go by that, so the order of the
    // entries can change freely.
    for (const _UNIT_MODE unit : {UNIT_CENTIMETER, UNIT_MILLIMETER, UNIT_INCH})
        m_unitCombo->addItem(ToQString(GetUnitText(unit, false)), unsigned(unit));
    // activated comes from the user's choice only, so SetCurrentUnit can set the index without
    // being called again.
    connect(m_unitCombo, &QComboBox::activated, this,
            [this] { SetCurrentUnit(_UNIT_MODE(m_unitCombo->currentData().toUInt())); });
    row->addStretch();
    return row;
}

bool CGenericPrintSetupSheet::OnApplyOrOK(bool) {
    m_handler->SaveToPrefs();
    SavePrefs();
    return true;
}

void CGenericPrintSetupSheet::LoadPrefs() {
    CCustomData own;
    own.LoadFromPrefs(GetPreferencesFile(), kPrintPrefs, kSheetPrefs);
    own.GetBool(kShowClippedKey, m_showsClipped);
    // Called even if the value has not changed, since it also sets the handler's flags and the
    // button's colour.
    SetClipMode(m_showsClipped);
}

void CGenericPrintSetupSheet::SavePrefs() {
    CCustomData own;
    own.SetBool(kShowClippedKey, m_showsClipped);
    own.SaveToPrefs(GetPreferencesFile(), kPrintPrefs, kSheetPrefs);
}

void CGenericPrintSetupSheet::SetClipMode(bool show) {
    m_showsClipped = show;
    // The handler's flags say what to hide, hence the negation. The preview reads them at its next
    // paint.
    m_handler->SetFlag(PRINT_HIDE_CLIPPED | PRINT_HIDE_UNPRINTED, !show);
    if (m_clipButton) m_clipButton->SetBackgroundColor(show ? RGB(255, 0, 0) : RGB(255, 255, 255));
    UpdatePreview();
}

std::vector<CPrintPropertyPage*> CGenericPrintSetupSheet::GetStartedPages() const {
    std::vector<CPrintPropertyPage*> pages;
    // Leaves out pages of the caller that are not print pages, and pages whose dialog has not been
    // created yet.
    for (int i = 0; i < GetPageCount(); ++i)
        if (auto* page = qobject_cast<CPrintPropertyPage*>(GetPage(i)); page && page->IsCreated())
            pages.push_back(page);
    return pages;
}

void CGenericPrintSetupSheet::SetCurrentUnit(_UNIT_MODE unit) {
    // The handler comes first, because the combo box and the pages below are given the unit it
    // then reports.
    m_handler->SetCurrentUnit(unit);
    if (m_unitCombo) m_unitCombo->setCurrentIndex(m_unitCombo->findData(unsigned(GetCurrentUnit())));
    for (CPrintPropertyPage* page : GetStartedPages()) page->OnUnitChanged(GetCurrentUnit());
}

void CGenericPrintSetupSheet::PaperSizeChange() {
    if (!m_preview) return;
    m_preview->ZoomToFit();
    for (CPrintPropertyPage* page : GetStartedPages())
        page->OnPaperSizeChange(m_handler->GetPaperSize(UNIT_MILLIMETER));
}

void CGenericPrintSetupSheet::PageNumberChange() {
    // Stores the new count and compares it with the old one, so pages hear of real changes only.
    // The page number and the preview are refreshed in either case, as a page's content may differ
    // with the same count.
    if (const int count = m_handler->GetPageNbr(); std::exchange(m_pageCount, count) != count)
        for (CPrintPropertyPage* page : GetStartedPages()) page->OnPageNumberChange(count);
    if (m_pageEdit) m_pageEdit->setText(QString::number(m_handler->GetPreviewPageNbr()));
    UpdatePreview();
}

void CGenericPrintSetupSheet::MarginsChanged() {
    if (m_setupPage && m_setupPage->IsCreated()) m_setupPage->UpdateMarginsFromPrinter();
}

void CGenericPrintSetupSheet::UpdatePreview() {
    if (m_preview) m_preview->viewport()->update();
}

void CGenericPrintSetupSheet::GetPreviewRange(int& first, int& last) const {
    first = 1, last = m_handler->GetPageNbr();
    // Only a chosen range narrows the preview; with the other choices it can show the whole
    // document.
    if (m_handler->GetPrintedPageMode() == PRINT_PAGE_RANGE) m_handler->GetPrintedPageRange(first, last);
}

void CGenericPrintSetupSheet::OnUserChangePage() {
    bool isNumber = false;
    const int typed = m_pageEdit ? m_pageEdit->text().toInt(&isNumber) : 0;
    // An empty or unfinished entry leaves the shown page as it is.
    if (!isNumber) return;
    int first, last;
    GetPreviewRange(first, last);
    // Without pages the range is 1 to 0, which gives page 1 here; std::clamp requires that the
    // bounds be in order.
    int page = std::max(first, std::min(typed, last));
    if (m_handler->IsTwoSideEnabled(true) && m_handler->GetTwoSideMode() != TWOSIDE_ODD_THEN_EVEN) {
        const bool odd = m_handler->GetTwoSideMode() == TWOSIDE_ODD;
        // When only one side is printed, a page of the other side gives way to a neighbour. For
        // odd pages in 2 to 9, 4 becomes 3, but 2 becomes 3 because it is the first. For even
        // pages in 1 to 9, 5 becomes 6, but 9 becomes 8 because it is the last.
        if ((page % 2 == 1) != odd) page += (odd ? page > first : page == last) ? -1 : 1;
    }
    // Writes only a corrected number, since setText would move the cursor while the user is
    // typing.
    if (page != typed) m_pageEdit->setText(QString::number(page));
    m_handler->SetPreviewPageNbr(page);
    UpdatePreview();
}

/// Through the pages in the order in which they are printed.
void CGenericPrintSetupSheet::StepPage(int direction) {
    const int shown = m_handler->GetPreviewPageNbr();
    const bool byHand = m_handler->IsTwoSideEnabled(true);
    // By hand, one pass has only odd or only even pages, so a step of two stays in the same pass.
    int page = shown + direction * (byHand ? 2 : 1), first, last;
    GetPreviewRange(first, last);
    if (page < first || page > last) {
        const bool hasOtherPass = byHand && m_handler->GetTwoSideMode() == TWOSIDE_ODD_THEN_EVEN;
        // The passes meet at one place only: forward from the odd pages, or back from the even
        // ones. Elsewhere the end of the range stops the step.
        if (!hasOtherPass || (shown % 2 == 1) != (direction > 0)) return;
        // The first even or the last odd page of the range. In 1 to 9, a step forward from 9 leads
        // to 2, and a step back from 2 leads to 9.
        page = direction > 0 ? first + first % 2 : last - 1 + last % 2;
    }
    m_pageEdit->setText(QString::number(page));
    // setText does not send textEdited, so the change has to be passed on by hand.
    OnUserChangePage();
}
