/*
 * Shows one or two progress bars, with texts, while the caller works and reports its position.
 * `SetPos` and `OffsetPos` both lead to `MoveTo`, which redraws and pumps messages only when the
 * percentage reaches another step. A press of Cancel merely sets a flag; the caller has to ask for
 * it and stop by itself. The taskbar entry of the parent follows the main bar and is removed when
 * the dialog is destroyed.
 */
#include "zortools/ui/dialogs/ProgressDlg.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/dialogs/Texts.h"
#include "zortools/ui/frames/Taskbar.h"

#include <QLabel>
#include <QProgressBar>

namespace {

constexpr uint32_t kTaskbarKey = "PGDL"_4cc, kSettingsKey = "PRGB"_4cc;

// Minutes run on past the hour: 3725 seconds give 62 and 05.
CString FormatElapsed(int64_t seconds) {
    CString text = LoadStringW(kElapsedText);
    text.Replace(L"%M", FormatString(L"%02d", seconds / 60));
    text.Replace(L"%S", FormatString(L"%02d", seconds % 60));
    return text;
}

}

int CProgressDlg::Bar::GetPercent() const {
    // At least 1, so an empty range does not divide by zero. From 10 to 60, position 35 gives 25 *
    // 100 / 50 = 50.
    const int64_t length = std::max<int64_t>(int64_t(max) - min, 1);
    return static_cast<int>(std::clamp<int64_t>(position - min, 0, length) * 100 / length);
}

// Called here because in a base destructor the `OnDestroy` of this class would no longer be
// reached.
CProgressDlg::~CProgressDlg() { DestroyWindow(); }

void CProgressDlg::SetProgressDlgMode(unsigned mode) {
    m_mode = mode;
    SetSettingsKey(mode & PROGRESS_KEEP_PLACE ? kSettingsKey : 0);
}

bool CProgressDlg::Create(CWnd* parent, const UiText& status, const UiText& title) {
    if (IsCreated()) return false;
    m_frame = parent;
    // The labels must exist before their texts are set.
    BuildControls();
    SetText(kTitle, title.IsEmpty() ? GetInternalProductName() : title);
    SetText(kStatus, status);
    return CTopInfoWnd::Create(parent);
}

void CProgressDlg::BuildDialog(CDialogBuilder& b) {
    b.Row().Paragraph({}, kTitle).Bold();
    b.Row().Paragraph({}, kStatus).MinSize(60, 3);
    GetDlgItem<QLabel>(kStatus)->setAlignment(Qt::AlignTop);
    b.Row().Text({}, kMainLabel);
    b.Row().Progress(kMainBar);
    b.Row().Text({}, kSecondLabel).Text({}, kSecondCaption);
    b.Row().Progress(kSecondBar);
    b.Cancel();
}

void CProgressDlg::OnInitDialog() {
    m_cancelled = false;
    for (const bool mainBar : {true, false}) {
        Bar& bar = m_bars[!mainBar];
        bar.indeterminate = false;
        // Keeps a range set before creation, but puts the position back to its start and restarts
        // the clock.
        SetRange(bar.min, bar.max, mainBar);
    }
    if (m_mode & PROGRESS_NO_CANCEL) ModifyControl(IDCANCEL, MODIFY_REMOVE);
    if (m_mode & PROGRESS_NO_TITLE) ModifyControl(kTitle, MODIFY_REMOVE);
    if (!(m_mode & PROGRESS_TWO_BARS))
        for (const unsigned id : {kSecondLabel, kSecondBar}) ModifyControl(id, MODIFY_REMOVE);
    DoControlModification();
    CTopInfoWnd::OnInitDialog();
}

void CProgressDlg::OnCommand(unsigned ctrlId, unsigned) {
    if (ctrlId == IDCANCEL && IsControlEnabled(IDCANCEL) && !(m_mode & PROGRESS_NO_CANCEL)) m_cancelled = true;
}

void CProgressDlg::OnDestroy() {
    TaskbarScroller(TASKBAR_REMOVE, kTaskbarKey, 0, 0, m_frame);
    CTopInfoWnd::OnDestroy();
}

void CProgressDlg::SetItem(unsigned id, const CString& text) {
    if (!IsCreated()) return;
    SetText(id, text);
    // Only grows the dialog, so it does not change size with every shorter text.
    if (heightForWidth(width()) > height()) Refit();
    PumpMessages();
}

void CProgressDlg::SetRange(int min, int max, bool mainBar) {
    Bar& bar = m_bars[!mainBar];
    bar.position = bar.min = min;
    // A range of 0 to 0 becomes 0 to 1; otherwise `SetPos` could not move the bar.
    bar.max = max == 0 && min >= 0 ? 1 : max;
    bar.time.start();
    if (IsCreated()) ShowBar(mainBar);
}

void CProgressDlg::SetStep(int step, bool mainBar) { m_bars[!mainBar].step = std::max(step, 1); }

bool CProgressDlg::SetPos(int position, bool mainBar) {
    Bar& bar = m_bars[!mainBar];
    if (position <= bar.min) bar.time.start();
    // Unlike `std::clamp`, this order is defined for a maximum below the minimum, and gives the
    // minimum.
    return MoveTo(std::max(std::min(position, bar.max), bar.min), mainBar);
}

bool CProgressDlg::OffsetPos(int delta, bool mainBar) { return MoveTo(m_bars[!mainBar].position + delta, mainBar); }

// False means that no new step was reached or that Cancel was pressed; `CheckCancelButton` tells
// which.
bool CProgressDlg::MoveTo(int64_t position, bool mainBar) {
    if (!IsCreated()) return false;
    Bar& bar = m_bars[!mainBar];
    // With a step of 5, going from 12 to 14 percent stays in step 2 and draws nothing, while 15 is
    // step 3. The position is stored in either case.
    const int stepBefore = bar.GetPercent() / bar.step;
    bar.position = position;
    if (bar.GetPercent() / bar.step == stepBefore) return false;
    ShowBar(mainBar);
    if (mainBar) TaskbarScroller(TASKBAR_VALUE, kTaskbarKey, bar.GetPercent(), 100, m_frame);
    PumpMessages();
    return !m_cancelled;
}

void CProgressDlg::ShowBar(bool mainBar) {
    const Bar& bar = m_bars[!mainBar];
    auto* control = GetDlgItem<QProgressBar>(mainBar ? kMainBar : kSecondBar);
    // A maximum of 0 makes `QProgressBar` show a busy animation.
    control->setMaximum(bar.indeterminate ? 0 : 100);
    if (!bar.indeterminate) control->setValue(bar.GetPercent());
    CString label = FormatString(L"%d %%", bar.GetPercent());
    if (mainBar && m_mode & PROGRESS_ELAPSED_TIME) label += L" - " + FormatElapsed(bar.time.elapsed() / 1000);
    SetText(mainBar ? kMainLabel : kSecondLabel, label);
}

void CProgressDlg::SetIndeterminate(bool on, bool mainBar) {
    if (!IsCreated()) return;
    m_bars[!mainBar].indeterminate = on;
    ShowBar(mainBar);
    // The second bar counts only where it is shown.
    const bool busy = IsIndeterminate(true) || (m_mode & PROGRESS_TWO_BARS && IsIndeterminate(false));
    TaskbarScroller(busy ? TASKBAR_INDETERMINATE : TASKBAR_NO_PROGRESS, kTaskbarKey, 0, 0, m_frame);
}

bool CProgressDlg::CheckCancelButton() {
    PumpMessages();
    // Reading clears the flag, so one press is reported once.
    return std::exchange(m_cancelled, false);
}
