/*
 * Runs a print job: DoPrint makes one or two passes, and a pass calls StartDocW, PrintPage for its
 * pages, then EndDoc. The pages are painted into a PDF held in m_document, which EndDoc writes to
 * a file or submits to the printer. An abort or failure before EndDoc discards that document, so
 * nothing is sent. Exceptions from drawing and output become PRINT_FAILED, with a message unless
 * quiet.
 */
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/print/PrintGenericHandler.h"
#include "platform/core/SafeFile.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/dialogs/PrintStatus.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QProgressBar>
#include <QScopeGuard>

struct CPrintGenericHandler::Document {
    QBuffer bytes;
    // Must be declared after bytes, which it writes to: it is then constructed later and destroyed
    // earlier.
    QPdfWriter writer{&bytes};
    CString file; ///< of the PDF printer
    bool hasPage = false;
};

namespace {

void ShowFailure(const std::exception& reason, bool quiet) {
    if (!quiet) CMessageBox(FormatString(ViewerText::kPrintFailed, FromUtf8(reason.what())), MB_OK | MB_ICONWARNING);
}

}

_PRINT_RESULT CPrintGenericHandler::DoPrint(CWnd* parent, bool quiet) {
    SetFlag(PRINT_RUNNING, true);
    const auto finish = qScopeGuard([this] { SetFlag(PRINT_RUNNING, false); });
    const _PRINT_RESULT result = PrintPass(parent, m_twoSideMode == TWOSIDE_EVEN, quiet);
    // A second pass prints the even pages once the odd ones are done and the user has closed the
    // message about turning the stack.
    if (result != PRINT_DONE || !IsTwoSideEnabled(true) || m_twoSideMode != TWOSIDE_ODD_THEN_EVEN) return result;
    CMessageBox(ViewerText::kTurnPages);
    return PrintPass(parent, true, quiet);
}

/// One job: all pages, or by hand every other one.
_PRINT_RESULT CPrintGenericHandler::PrintPass(CWnd* parent, bool evenPages, bool quiet) {
    int first, last;
    GetPrintedPageRange(first, last);
    const bool byHand = IsTwoSideEnabled(true);
    // Declared before the painter, so on an early return the painter ends before the writer it
    // paints on is destroyed.
    const auto discard = qScopeGuard([this] { m_document.reset(); });
    QPainter dc;
    if (!StartDocW(dc, parent)) return PRINT_ABORTED;
    {
        const QList<QPointer<CCustomFrameWnd>> frames{CCustomFrameWnd::GetMainFrame(),
                                                      CCustomFrameWnd::FindFrame(parent)};
        for (const auto& frame : frames)
            if (frame) frame->LockModalState();
        const auto unlock = qScopeGuard([&] {
            for (const auto& frame : frames)
                if (frame) frame->UnlockModalState();
        });
        CPrintStatus status(parent);
        status.setEnabled(true); // whatever its parent is
        // The extra step keeps the bar from being full while the last page is still drawn: with
        // pages 1 to 4, page 4 shows 75%.
        status.GetDlgItem<QProgressBar>(CPrintStatus::kProgress)->setRange(first, last + 1);
        const int copies = m_printer->WritesFile() ? GetCopies() : 1; // a queue makes them itself
        for (int copy = 0; copy < copies; ++copy)
            for (int page = first; page <= last; ++page) {
                // Page 3 is kept in the odd pass and skipped in the even one.
                if (byHand && (page % 2 == 0) != evenPages) continue;
                const _PRINT_RESULT result = PrintPage(dc, page, &status, quiet);
                if (result != PRINT_DONE) return result;
                // Checked again after drawing, so that a cancel during the last page still stops
                // the job before EndDoc.
                if (status.CheckCancelButton()) return PRINT_ABORTED;
            }
    }
    return EndDoc(dc, quiet) ? PRINT_DONE : PRINT_FAILED;
}

bool CPrintGenericHandler::StartDocW(CDC& dc, CWnd* parent) {
    m_document = std::make_shared<Document>();
    if (m_printer->WritesFile()) {
        m_document->file = m_outputFile.IsEmpty()
                               ? AskForFileToSave(parent, LoadStringW(ViewerText::kPdfPrinter), L"PDF (*.pdf)", L"pdf")
                               : std::exchange(m_outputFile, {});
        if (m_document->file.IsEmpty()) return false;
    }
    m_document->bytes.open(QIODevice::WriteOnly);
    QPdfWriter& writer = m_document->writer;
    writer.setTitle(ToQString(GetDocumentName()));
    writer.setResolution(m_mode.resolution);
    // Empty margins put the painter's origin at the paper's corner, where Print expects it. The
    // resolution above makes its pixels match those of the geometry methods.
    writer.setPageLayout({GetLayout().pageSize(), GetLayout().orientation(), {}});
    if (!dc.begin(&writer)) return false;
    dc.setRenderHint(QPainter::LosslessImageRendering); // or pictures become JPEG
    return true;
}

_PRINT_RESULT CPrintGenericHandler::PrintPage(CDC& dc, int page, CPrintStatus* status, bool quiet) {
    if (status) {
        status->GetDlgItem<QProgressBar>(CPrintStatus::kProgress)->setValue(page);
        if (status->CheckCancelButton()) return PRINT_ABORTED;
    }
    // The painter begins on a first page of its own, so newPage is called from the second one on.
    if (std::exchange(m_document->hasPage, true) && !m_document->writer.newPage()) return PRINT_FAILED;
    dc.save();
    // Undoes what Print changed in the painter, also after an exception, before the next page is
    // drawn.
    const auto restore = qScopeGuard([&] { dc.restore(); });
    try {
        return Print(dc, page, PAGE_FOR_PRINTER, status) ? PRINT_DONE : PRINT_ABORTED;
    } catch (const std::exception& reason) {
        ShowFailure(reason, quiet);
        return PRINT_FAILED;
    }
}

bool CPrintGenericHandler::EndDoc(CDC& dc, bool quiet) {
    // Ending the painter completes the PDF, so the bytes must not be read before this.
    dc.end();
    // Moving the document out releases it on return, whether or not the output succeeds.
    const auto document = std::move(m_document);
    const QByteArray& bytes = document->bytes.data();
    try {
        if (m_printer->WritesFile()) {
            CSafeFile file(document->file);
            file.Write(bytes.data(), size_t(bytes.size()));
            file.Commit();
        } else {
            m_printer->Submit(bytes, GetDocumentName(), m_mode);
        }
        return true;
    } catch (const std::exception& reason) {
        ShowFailure(reason, quiet);
        return false;
    }
}
