/*
 * Shows a text and progress during printing; the printing code must call `CheckCancelButton`
 * regularly, as that pumps the messages that bring the press of Cancel.
 */
#include "zortools/ui/dialogs/PrintStatus.h"

#include "zortools/ui/dialogs/Texts.h"

#include <QCoreApplication>

CPrintStatus::CPrintStatus(CWnd* parent) : CZorDialog(nullptr, parent) { Create(); }

void CPrintStatus::BuildDialog(CDialogBuilder& b) {
    b.Title(kPrintingTitleText);
    b.Row().Paragraph(kPrintingText, kText).Centred().MinSize(45);
    b.Row().Busy(kAnimation).Grow(6).Progress(kProgress);
    b.Cancel();
}

void CPrintStatus::OnCommand(unsigned ctrlId, unsigned) {
    if (ctrlId != IDCANCEL) return;
    // Never reset, so later calls of `CheckCancelButton` report it too.
    m_cancelled = true;
    DestroyWindow();
}

bool CPrintStatus::CheckCancelButton() {
    PumpMessages();
    return m_cancelled;
}

void CPrintStatus::PumpMessages() { QCoreApplication::processEvents(); }
