/*
 * Shows the progress text of a running search above a busy bar and a Cancel button.
 * `SetSearchInformation` keeps the text and flags until `OnInitDialog` puts them into the
 * controls. The search then calls `SetText` and `PumpMessages` in turn and asks `UserCancel`
 * whether to stop.
 */
#include "zortools/ui/dialogs/SearchFileInfo.h"

#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"
#include "zortools/ui/dialogs/Texts.h"

#include <QCoreApplication>
#include <QProgressBar>

CSearchFileInfo::CSearchFileInfo(CWnd* parent) : CZorDialog(nullptr, parent) { SetSearchInformation(true, {}, {}, 0); }

CSearchFileInfo::~CSearchFileInfo() { Close(); }

void CSearchFileInfo::SetSearchInformation(bool blockInput, const CString& title, const CString& text, unsigned flags) {
    setModal(blockInput);
    setWindowTitle(ToQString(title.IsEmpty() ? UiText(kSearchingText) : title));
    m_text = text;
    m_searchFlags = flags;
}

void CSearchFileInfo::BuildDialog(CDialogBuilder& b) {
    b.Row().Text({}, kText).MinSize(70).Grow();
    b.Row().Busy(kAnimation);
    b.Cancel();
}

void CSearchFileInfo::OnInitDialog() {
    m_focus = std::make_unique<CFocusKeeper>();
    GetDlgItem<QProgressBar>(kAnimation)->setInvertedAppearance(m_searchFlags & SEARCH_SECOND_ANIMATION);
    if (m_searchFlags & SEARCH_NO_CANCEL) ModifyControl(IDCANCEL, MODIFY_REMOVE);
    DoControlModification();
    SetText(m_text);
    CZorDialog::OnInitDialog();
}

void CSearchFileInfo::SetText(const CString& text) {
    m_text = text;
    if (const QWidget* line = GetDlgItem(kText)) // paths come and go; the window keeps its size
        CZorDialog::SetText(
            kText, FromQString(line->fontMetrics().elidedText(ToQString(text), Qt::ElideMiddle, line->minimumWidth())));
}

void CSearchFileInfo::PumpMessages() {
    if (IsCreated()) QCoreApplication::processEvents();
}

// Escape and the close button arrive here as `IDCANCEL` too, so `SEARCH_NO_CANCEL` must be tested
// even though its button has been removed.
void CSearchFileInfo::OnCommand(unsigned ctrlId, unsigned) {
    if (ctrlId != IDCANCEL || m_searchFlags & SEARCH_NO_CANCEL) return;
    Close();
    // `Close` clears the flag, so it is set afterwards; in the other order the search would never
    // learn of the Cancel.
    m_cancelled = true;
}

void CSearchFileInfo::Close() {
    m_cancelled = false;
    DestroyWindow();
    m_focus.reset();
}
