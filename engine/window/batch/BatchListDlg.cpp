/*
 * Shows a running batch as a list of messages above which a bar tells the progress. `OnInitDialog`
 * starts the monitor on the thread of `m_work`; its callback queues each line in `m_lines` under
 * the mutex, and a timer moves the queue into the list every 100 ms. The run's side therefore
 * touches no widget and waits no longer than a swap of the queue. At the end `ShowEnd` stops the
 * timer, takes over what is still queued and turns the cancel button into one for closing.
 */
#include "engine/window/batch/BatchListDlg.h"

#include "engine/window/batch/Texts.h"
#include "engine/window/common/Pictures.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/shell/files/ShellContextMenu.h"

#include <QListWidget>
#include <QProgressBar>
#include <QScrollBar>
#include <QStyledItemDelegate>

using namespace std::chrono_literals;

namespace {

constexpr int kKindRole = Qt::UserRole; ///< of what OmbrevaxProgressInfo calls the kind of a line

/// Measures each line once, since a list asks for the sizes of all whenever one comes in. The last may still change.
class CLineDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& proposed, const QModelIndex& index) const override {
        const auto* const list = static_cast<const QListView*>(parent());
        QStyleOptionViewItem option = proposed;
        option.rect.setWidth(list->viewport()->width() - 2 * list->spacing()); // as it will be painted
        const size_t row = size_t(index.row()), count = size_t(index.model()->rowCount());
        if (row + 1 == count) return QStyledItemDelegate::sizeHint(option, index);
        // Text wraps, so another width makes every height measured so far wrong.
        if (std::exchange(m_width, option.rect.width()) != option.rect.width()) m_sizes.clear();
        // New entries are invalid sizes until their row is asked for. With 3 rows, row 2 is the
        // last and stays unmeasured here; once a fourth row comes in, its entry is still invalid
        // and is filled then.
        if (m_sizes.size() <= row) m_sizes.resize(count);
        if (!m_sizes[row].isValid()) m_sizes[row] = QStyledItemDelegate::sizeHint(option, index);
        return m_sizes[row];
    }

private:
    mutable int m_width = 0;
    mutable std::vector<QSize> m_sizes;
};

}

CBatchListDlg::CBatchListDlg(const _BatchOmbrevaxOptions& options, std::optional<CBatchSources> sources)
    : CZorDialog(nullptr, options.parent), m_monitor(options, std::move(sources)) {
    // Takes the place of the callback in the options, which the monitor would call otherwise.
    m_monitor.SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo& info, void* data) {
            auto* const dialog = static_cast<CBatchListDlg*>(data);
            if (message & PROGRESS_CHANNEL_BATCH) dialog->Gather(info);
            return message & PROGRESS_CANCEL && dialog->m_work.IsCancelled();
        },
        this);
    m_timer.callOnTimeout(this, &CBatchListDlg::ShowProgress);
}

void CBatchListDlg::BuildDialog(CDialogBuilder& b) {
    b.Title(TEXT_BATCH_TITLE);
    b.Row().Text({}, kStatus).Bold().Grow();
    b.Row().Progress(kProgress).Name(TEXT_BATCH_TITLE).As(m_progress);
    b.Row().List(kMessages).MinSize(100, 18).Name(TEXT_MESSAGES).As(m_list);
    // The list has to be the parent, as `sizeHint` casts the parent to a list view.
    m_list->setItemDelegate(new CLineDelegate(m_list));
    m_list->setWordWrap(true);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_list->setTextElideMode(Qt::ElideMiddle);
    m_list->setSpacing(2);
    m_list->setIconSize(QSize(1, 1) * fontMetrics().height());
    b.BottomButton(kOpenLog, TEXT_OPEN_LOG).Disabled().Cancel();
}

void CBatchListDlg::OnInitDialog() {
    CZorDialog::OnInitDialog();
    ShowProgress();
    m_timer.start(100ms);
    m_work.Start([this] { m_monitor.Run(); }, [this](const CString& failure) { ShowEnd(failure); });
}

void CBatchListDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    // Only asks the run to stop. The command does not go on to the base class, so the window stays
    // for the lines that still come and for `ShowEnd`.
    if (ctrlId == IDCANCEL && IsRunning()) return m_work.Cancel();
    if (ctrlId == kOpenLog) ShowLog();
    CZorDialog::OnCommand(ctrlId, notifyCode);
}

/// In the user's program for such files, or in a window of ours where there is none.
void CBatchListDlg::ShowLog() {
    CShellContextMenu programs;
    if (!programs.CreateFromItem(CShellPidl(m_monitor.GetLogFile()), this) || !programs.InvokeCommand(L"open"))
        GetUserInterface().ShowLog(m_monitor.ReadLog(), this);
}

/// On the thread of the run, which may be faster than the list.
void CBatchListDlg::Gather(const OmbrevaxProgressInfo& line) {
    const std::lock_guard lock(m_mutex);
    // With an empty queue the line to be replaced is already in the list, so the new one is queued
    // with its flag and `AddLine` replaces the row.
    if (!line.replaceLine || m_lines.empty()) return m_lines.push_back(line);
    // The queued line passes on its own flag. If it was to be a new row, its successor must be one
    // too, or it would overwrite the row before, which is to stay.
    const bool replaces = m_lines.back().replaceLine;
    m_lines.back() = line;
    m_lines.back().replaceLine = replaces;
}

void CBatchListDlg::AddLine(const OmbrevaxProgressInfo& line) {
    // In an empty list there is no last item, and the line gets a row of its own even if it should
    // replace one.
    QListWidgetItem* item = line.replaceLine ? m_list->item(m_list->count() - 1) : nullptr;
    if (!item) {
        // Goes before the new item, which joins the list on construction and would then be the
        // last itself.
        TickOffLastLine();
        item = new QListWidgetItem(m_list);
    }
    const unsigned picture = line.lineKind == OmbrevaxProgressInfo::LineError     ? PICTURE_ERROR
                             : line.lineKind == OmbrevaxProgressInfo::LineWarning ? PICTURE_WARNING
                                                                                  : PICTURE_OBJECT;
    item->setIcon(LoadPicture(picture));
    item->setText(ToQString(line.status));
    item->setData(kKindRole, line.lineKind);
}

/// A line of information that stays tells of something that is done.
void CBatchListDlg::TickOffLastLine() {
    QListWidgetItem* const last = m_list->item(m_list->count() - 1);
    if (last && last->data(kKindRole) == OmbrevaxProgressInfo::LineInfo) last->setIcon(LoadPicture(PICTURE_DONE));
}

void CBatchListDlg::ShowProgress() {
    std::vector<OmbrevaxProgressInfo> lines;
    {
        const std::lock_guard lock(m_mutex);
        // Swapping keeps the lock short; the slow work on the widgets is done without it.
        lines.swap(m_lines);
    }
    const QScrollBar* const bar = m_list->verticalScrollBar();
    // Read before lines are added, since they raise the maximum. With `m_bottom` at 400 and a
    // maximum grown to 430 by wrapping, a bar at 400 still follows and one at 380 does not; if the
    // maximum falls to 350, being at 350 is enough.
    const bool follows = bar->value() >= std::min(m_bottom, bar->maximum()); // else the user has scrolled up
    for (const OmbrevaxProgressInfo& line : lines) AddLine(line);
    if (follows && !lines.empty()) {
        m_list->scrollToBottom();
        m_bottom = bar->value(); // the list may still grow, as its lines wrap anew beside a scroll bar
    }
    if (const int files = m_monitor.GetFileCount()) // else they are being searched, and the list tells where
        SetText(kStatus, FormatString(TEXT_AT_FILE, m_monitor.GetFilesBegun(), files));
    m_progress->setValue(int(100 * m_monitor.GetShareDone()));
}

void CBatchListDlg::ShowEnd(const CString& failure) {
    m_timer.stop();
    // The run is over, so this last call empties the queue for good, and the summary comes after
    // all lines.
    ShowProgress();
    const bool isCancelled = m_work.IsCancelled();
    const CString summary = failure.IsEmpty() ? m_monitor.GetSummary(isCancelled) : failure;
    SetText(kStatus, summary);
    setWindowTitle(windowTitle() + " - " + ToQString(summary));
    // After a cancel the bar stays where it was, and the last line gets no tick, as its step was
    // not finished.
    if (!isCancelled) {
        m_progress->setValue(m_progress->maximum());
        TickOffLastLine();
    }
    EnableControl(kOpenLog, !m_monitor.GetLogFile().IsEmpty());
    SetText(IDCANCEL, TEXT_CLOSE);
    PostDefaultButton(IDCANCEL);
}
