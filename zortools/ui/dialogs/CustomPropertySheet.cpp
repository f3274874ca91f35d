/*
 * Runs several pages as one dialog over the shared record m_data. When the sheet is shown, the
 * pages read the record, each gets a tab, and m_running is set; from then on a tab change goes
 * through SetActivePage, which asks the page in front first. A page's controls are filled only
 * when it is first activated, so saving treats pages that have not started differently. OK and
 * Apply save the pages into the record, and both OK and Cancel end in done, which shuts the pages
 * down.
 */
#include "zortools/ui/dialogs/CustomPropertySheet.h"

#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"
#include "zortools/ui/dialogs/CustomPropertyPage.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QScreen>
#include <QStyle>
#include <QTabBar>
#include <QTabWidget>

CCustomPropertySheet::CCustomPropertySheet(const UiText& caption, CWnd* parent, unsigned firstPage)
    : QDialog(parent), m_active(static_cast<int>(firstPage)), m_tabs(new QTabWidget(this)),
      m_buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply, this)) {
    setWindowTitle(ToQString(caption));
    MarkAsHost(this);
    auto* column = new QVBoxLayout(this);
    column->addWidget(m_tabs);
    column->addWidget(m_buttons);
    m_tabs->setUsesScrollButtons(false);
    m_tabs->tabBar()->setAccessibleName(windowTitle());

    QPushButton* apply = m_buttons->button(QDialogButtonBox::Apply);
    SetControlId(m_buttons->button(QDialogButtonBox::Ok), IDOK);
    SetControlId(m_buttons->button(QDialogButtonBox::Cancel), IDCANCEL);
    SetControlId(apply, ID_APPLY_NOW);
    m_buttons->button(QDialogButtonBox::Ok)->setDefault(true);
    connect(m_buttons, &QDialogButtonBox::accepted, this, &CCustomPropertySheet::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &CCustomPropertySheet::reject);
    connect(apply, &QPushButton::clicked, this, [this] { Apply(false); });
    connect(m_tabs, &QTabWidget::currentChanged, this, [this](int index) {
        // Adding the first tab also sends this signal. It is ignored while m_running is false, as
        // in ShowTab, and while tabs and pages differ in number.
        if (!m_running || index == m_active || m_tabs->count() != GetPageCount()) return;
        // Qt has already switched when the signal arrives. With page 0 active and tab 2 clicked,
        // tab 0 is put back, page 0 is asked, and only its consent brings tab 2 to the front.
        ShowTab(m_active); // the page is still in front when it complains
        SetActivePage(index);
    });
}

CCustomPropertySheet::~CCustomPropertySheet() {
    m_running = false;
    for (int i = 0; i < GetPageCount(); i++) {
        CCustomPropertyPage* page = GetPage(i);
        if (!page) continue;
        page->ShutDown();
        // The qualified call runs this class's version even if the page overrides it. The page
        // then falls back to its own record, as the sheet's is about to go.
        page->CCustomPropertyPage::SetPropertySheet(nullptr);
        // Qt deletes child widgets with their parent, so a borrowed page has to be taken out
        // first.
        page->setParent(nullptr);
    }
}

int CCustomPropertySheet::DoModal() { return RunModal(*this) == IDOK ? IDOK : IDCANCEL; }

void CCustomPropertySheet::AddPage(CCustomPropertyPage* page) {
    page->SetPropertySheet(this);
    m_pages.emplace_back(page);
    // Before the sheet runs, OnInitDialog does this for all pages together.
    if (!m_running) return;
    page->InitPageFromData(m_data);
    UpdateSheetSize();
}

CCustomPropertyPage* CCustomPropertySheet::GetPage(int index) const {
    // An index out of range gives null, which ends the loops that have the page as their
    // condition. A deleted page gives null too, through QPointer.
    return index >= 0 && index < GetPageCount() ? qobject_cast<CCustomPropertyPage*>(m_pages[index]) : nullptr;
}

void CCustomPropertySheet::setVisible(bool visible) {
    // done clears m_running, so each new run reads the record again, while hiding and showing
    // within a run does not.
    if (visible && !m_running) OnInitDialog();
    QDialog::setVisible(visible);
}

void CCustomPropertySheet::OnInitDialog() {
    InitPagesFromData(m_data);
    UpdateSheetSize();
    m_running = true;
    // A first page that does not exist falls back to page 0, for example index 7 with three pages.
    Activate(GetPage(m_active) ? m_active : 0);
    CreateCustomButtons();
    // The added buttons may need more width. All pages have their tabs by now, so this call only
    // fits the size.
    UpdateSheetSize();
}

void CCustomPropertySheet::done(int result) {
    m_running = false;
    for (int i = 0; i < GetPageCount(); i++)
        if (CCustomPropertyPage* page = GetPage(i)) page->ShutDown();
    QDialog::done(result);
}

void CCustomPropertySheet::UpdateSheetSize() {
    constexpr int kLinesAround = 10; // the title bar, the tabs and the buttons
    // With 1040 pixels available and a font height of 16, the room is 1040 - 160 = 880; a page
    // that needs more is put in a scroll area.
    const int room = screen()->availableSize().height() - kLinesAround * fontMetrics().height();
    // Starting at the tab count adds only pages without a tab and keeps tab and page indexes
    // equal.
    for (int i = m_tabs->count(); CCustomPropertyPage* page = GetPage(i); i++) {
        page->BuildControls();
        const QSize size = page->sizeHint();
        QWidget* const tab = size.height() > room ? MakeScrollArea(page) : page;
        if (tab != page) tab->setMinimumSize(size.width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent), room);
        m_tabs->addTab(tab, page->windowTitle());
    }
    FitToContents(*this);
}

void CCustomPropertySheet::ShowTab(int index) {
    // Clearing m_running keeps the tab handler from taking this switch for a click by the user.
    const bool running = std::exchange(m_running, false);
    m_tabs->setCurrentIndex(index);
    m_running = running;
}

void CCustomPropertySheet::Activate(int index) {
    CCustomPropertyPage* page = GetPage(index);
    if (!page) return;
    m_active = index;
    // StartUp does nothing for a page already started in this run. The page being left is not
    // asked here; SetActivePage does that.
    page->StartUp();
    ShowTab(index);
    page->OnSetActive();
}

bool CCustomPropertySheet::SetActivePage(int index) {
    if (!GetPage(index)) return false;
    // Before the sheet runs, the index is only remembered, and OnInitDialog activates it.
    if (!m_running) m_active = index;
    if (index == m_active) return true;
    if (GetActivePage() && !GetActivePage()->OnKillActive()) return false;
    Activate(index);
    return true;
}

void CCustomPropertySheet::InitPagesFromData(CCustomData& data) {
    for (int i = 0; CCustomPropertyPage* page = GetPage(i); i++) {
        page->InitPageFromData(data);
        // For a page that has not started, this sets only its record; a started one also refills
        // its controls.
        page->ReinitDialog(data);
    }
}

bool CCustomPropertySheet::SaveDataFromPages(CCustomData& data) {
    bool valid = true;
    for (int i = 0; CCustomPropertyPage* page = GetPage(i); i++) {
        // A page that has not started has no values typed by the user, so it is saved without
        // validation.
        if (!page->IsCreated()) {
            page->SaveData(data);
        } else if (!page->ValidateDialog(true, &data)) {
            valid = false;
            // The refused control is noted first, since activating the page can move the focus.
            // The loop goes on, so valid pages are saved even when another is refused.
            QWidget* refused = page->focusWidget();
            if (i != m_active) Activate(i);
            if (refused) refused->setFocus();
        }
    }
    return valid;
}

void CCustomPropertySheet::Apply(bool isOK) {
    if (GetActivePage() && !GetActivePage()->OnKillActive()) return;
    // The order matters: OnApplyOrOK runs only once every page has been saved. Its answer counts
    // only for OK, as Apply leaves the sheet open anyway.
    if (SaveDataFromPages(m_data) && OnApplyOrOK(isOK) && isOK) done(IDOK);
}

void CCustomPropertySheet::AddButton(const UiText& text, int width) { m_customButtons.push_back({text, width}); }

void CCustomPropertySheet::SetCustomButtonCallback(ButtonCallback callback, void* userData) {
    m_callback = callback;
    m_userData = userData;
}

void CCustomPropertySheet::RemoveApplyButton() { m_buttons->button(QDialogButtonBox::Apply)->hide(); }

void CCustomPropertySheet::CreateCustomButtons() {
    for (int index = 0; index < static_cast<int>(m_customButtons.size()); index++) {
        // Numbers count up from the first one, so index 2 gets 53282. A button found under its
        // number is kept, or a second run would add it again.
        if (FindControl(this, GetFirstCustomID() + index)) continue; // from an earlier run
        QPushButton* button =
            m_buttons->addButton(ToQString(m_customButtons[index].text), QDialogButtonBox::ActionRole);
        SetControlId(button, GetFirstCustomID() + index);
        // The text sets the lower limit: a width of 0 gives the button its natural size.
        button->setMinimumWidth(std::max(m_customButtons[index].width, button->sizeHint().width()));
        connect(button, &QPushButton::clicked, this, [this, index] {
            OnPushCustomButton(index);
            if (m_callback) m_callback(index, m_userData);
        });
    }
}
