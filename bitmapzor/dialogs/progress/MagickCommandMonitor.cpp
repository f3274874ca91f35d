/*
 * Shows the progress of a running command and passes the user's wish to cancel back to it.
 * Starting creates the window and registers a progress handler; each call of that handler updates
 * the window, delivers waiting events and answers whether to go on. The flag `running` and the
 * guarded pointer `monitor` are separate because the parent can destroy the window before the
 * command ends. Stopping undoes the registration, the frame lock and the taskbar entries.
 */
#include "bitmapzor/dialogs/progress/MagickCommandMonitor.h"

#include "bitmapzor/image/magick/MagickProgress.h"
#include "platform/core/Numbers.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/frames/CustomFrameWnd.h"
#include "zortools/ui/frames/Taskbar.h"

#include <QCoreApplication>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>

namespace {

enum Text { kComputedText = 7242, kComputedOnLayerText, kTitleText };

constexpr TextEntry kTexts[] = {
    {kComputedText, L"%d %% computed (%s)", L"%d %% calculés (%s)"},
    {kComputedOnLayerText, L"%d %% computed (%s on layer %d)", L"%d %% calculés (%s sur le calque %d)"},
    {kTitleText, L"Computing %s", L"Calcul de %s"},
};
const CTextTable table(kTexts);

constexpr unsigned kPercentKey = "MGHD"_4cc, kIndeterminateKey = "PGDL"_4cc;

bool running = false;
QPointer<CMagickCommandMonitorHandler> monitor; // null while running when its parent was destroyed

}

CMagickCommandMonitorHandler::CMagickCommandMonitorHandler(const CString& commandName, CWnd* parent) : QDialog(parent) {
    constexpr int kStatusWidth = 60;
    const CString title = FormatString(kTitleText, CleanText(commandName));
    CDialogBuilder b(*this);
    b.Title(title);
    b.Row()
        .Text(FormatString(kComputedText, 0, CleanText(commandName)), kStatusLine)
        .Centred()
        .MinSize(kStatusWidth)
        .As(m_status);
    b.Row().Progress(kProgressBar).Name(title).As(m_bar);
    m_bar->setValue(0);
    setWindowModality(Qt::ApplicationModal); // keys and clicks reach nothing else while events are delivered
    setProperty(CCustomFrameWnd::kNeverModal, true);
}

void CMagickCommandMonitorHandler::SetIndeterminate(bool on) {
    // A maximum of 0 is how Qt marks a busy bar, so the bar's range itself records the mode and a
    // repeated call changes nothing.
    if (on == (m_bar->maximum() == 0)) return;
    m_bar->setMaximum(on ? 0 : 100);
    TaskbarScroller(on ? TASKBAR_INDETERMINATE : TASKBAR_NO_PROGRESS, kIndeterminateKey, 0, 0, parentWidget());
}

void CMagickCommandMonitorHandler::SetProgress(int percent, const CString& step) {
    // A busy bar has to keep its maximum of 0 and shows no value; an unchanged percentage spares
    // the taskbar a call. The text below is renewed in either case.
    if (m_bar->maximum() != 0 && m_bar->value() != percent) {
        m_bar->setValue(percent);
        TaskbarScroller(TASKBAR_VALUE, kPercentKey, unsigned(percent), 100, parentWidget());
    }
    m_status->setText(
        ToQString(FormatString(m_layer < 0 ? kComputedText : kComputedOnLayerText, percent, step, m_layer)));
}

bool CMagickCommandMonitorHandler::PumpMessages() {
    // Delivering events may destroy this window, after which no member may be read. The guard
    // lives on the stack and is tested first; a destroyed window counts as cancelled.
    const QPointer alive(this);
    QCoreApplication::processEvents();
    return !alive || m_cancelled;
}

void StartMagickCommandMonitor(const CString& commandName, CWnd* parent) {
    if (std::exchange(running, true)) return;
    monitor = new CMagickCommandMonitorHandler(commandName, parent);
    monitor->show();
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(monitor)) frame->LockModalState();
    // Gives the window a chance to appear before the command makes its first report.
    monitor->PumpMessages();
    AddMagickHandler(MagickCommandMonitorProgress);
}

void StopMagickCommandMonitor() {
    if (!std::exchange(running, false)) return;
    // Comes before the test of the window, so that the handler is also removed when the window has
    // gone with its parent.
    RemoveMagickHandler(MagickCommandMonitorProgress);
    if (!monitor) return;

    // Fetched now because it is still needed once the window is deleted.
    QWidget* parent = monitor->parentWidget();
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(monitor)) frame->UnlockModalState();
    for (const unsigned key : {kPercentKey, kIndeterminateKey}) TaskbarScroller(TASKBAR_REMOVE, key, 0, 0, parent);
    delete monitor;
    if (parent) parent->activateWindow();
}

void SetMagickCommandMonitorLayer(int layer, const Bitmap*) {
    if (monitor) monitor->SetLayer(layer);
}

void SetMagickCommandMonitorIndeterminate(bool on) {
    if (monitor) monitor->SetIndeterminate(on);
}

bool MagickCommandMonitorProgress(const char* text, int64_t offset, uint64_t span, void*) {
    // Without a window, a command that is still running is told to stop; outside a run the answer
    // is to go on.
    if (!monitor) return !running;
    // An offset of 50 in a span of 200 gives 25. A span of 0 is taken as 1 to avoid dividing by
    // zero.
    const double percent = double(offset) / double(std::max<uint64_t>(span, 1)) * 100;
    CString step = FromUtf8(text ? text : "");
    step.TrimLeft().TrimRight(L" /"); // ImageMagick appends a slash and the file name, which is empty
    monitor->SetProgress(int(std::clamp(percent, 0.0, 100.0)), step);
    return !monitor->PumpMessages();
}
