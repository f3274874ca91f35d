/*
 * Describes a CUPS queue, or the built-in printer that writes a PDF file, by its papers,
 * resolutions and defaults, and sends finished PDF documents to a queue. Open yields a printer, or
 * null if the queue is unknown, and the constructor fills gaps in what the queue reports so that
 * there is a form and a resolution to choose. A PrinterMode has to pass through Merge before
 * GetLayout or Submit, which look up its paper without a test for null.
 */
#include "bitmapzor/viewer/print/Printer.h"

#include "bitmapzor/viewer/Texts.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QLocale>
#include <QPrinter>
#include <QScopeGuard>
#include <cups/cups.h>
#include <stdexcept>

namespace {

constexpr int kUsualResolution = 600;
constexpr uint16_t kFirstOwnForm = 256;

/// For a printer that names none.
QList<QPageSize> GetUsualPapers() {
    QList<QPageSize> papers;
    for (const auto id : {QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6, QPageSize::Letter,
                          QPageSize::Legal, QPageSize::Tabloid})
        papers << QPageSize(id);
    return papers;
}

QPageSize GetLocalPaper() {
    return QPageSize(QLocale().measurementSystem() == QLocale::ImperialUSSystem ? QPageSize::Letter : QPageSize::A4);
}

}

CString CPrinter::GetShownName(const CString& name) {
    // Only the PDF printer has a name for display; elsewhere kPdfName itself is what identifies
    // it.
    return name == kPdfName ? LoadStringW(ViewerText::kPdfPrinter) : name;
}

CStringArray CPrinter::GetNames() {
    CStringArray names;
    for (const QString& name : QPrinterInfo::availablePrinterNames()) names.push_back(FromQString(name));
    // Comes last and is there even without a queue, so GetDefaultName can take the front of the
    // list.
    names.push_back(kPdfName);
    return names;
}

CString CPrinter::GetDefaultName() {
    const QString name = QPrinterInfo::defaultPrinterName();
    return name.isEmpty() ? GetNames().front() : FromQString(name);
}

std::unique_ptr<CPrinter> CPrinter::Open(const CString& name) {
    const bool writesFile = name == kPdfName;
    // For the PDF printer the empty queue information makes the constructor fall back on the usual
    // papers and resolutions.
    const QPrinterInfo queue = writesFile ? QPrinterInfo() : QPrinterInfo::printerInfo(ToQString(name));
    return std::unique_ptr<CPrinter>(writesFile || !queue.isNull() ? new CPrinter(name, queue) : nullptr);
}

CPrinter::CPrinter(const CString& name, const QPrinterInfo& queue)
    : m_queue(queue), m_resolutions(queue.supportedResolutions()) {
    QList<QPageSize> papers = queue.supportedPageSizes();
    if (papers.isEmpty()) papers = GetUsualPapers();
    const QPageSize usual = queue.defaultPageSize().isValid() ? queue.defaultPageSize() : GetLocalPaper();
    for (const QPageSize& paper : papers) {
        auto id = uint16_t(paper.windowsId());
        // Ids must be unique, as FindForm returns the first match. A paper without a Windows id,
        // or with one already taken, gets 256 plus its position: the fifth gets 260.
        if (!id || FindForm(id)) id = uint16_t(kFirstOwnForm + m_forms.size());
        // The first paper is the default until the usual one turns up, so there is a valid default
        // even if the usual one is not in the list.
        if (m_forms.empty() || paper.key() == usual.key()) m_defaults.paper = id;
        m_forms.push_back({id, paper});
    }
    // The mode's resolution has 16 bits, and a larger number would be cut off.
    m_resolutions.removeIf([](int dots) { return dots <= 0 || dots > UINT16_MAX; });
    if (m_resolutions.isEmpty()) m_resolutions = {300, kUsualResolution, 1200};
    m_defaults.resolution =
        uint16_t(m_resolutions.contains(kUsualResolution) ? kUsualResolution : m_resolutions.front());
    m_supportsDuplex = queue.supportedDuplexModes().contains(QPrinter::DuplexLongSide);
    if (queue.defaultDuplexMode() == QPrinter::DuplexLongSide) m_defaults.duplex = PrinterMode::kLongEdge;
    if (queue.defaultDuplexMode() == QPrinter::DuplexShortSide) m_defaults.duplex = PrinterMode::kShortEdge;
    // Stops one byte short to leave room for the final zero, as CUPS takes this as a C string.
    ToUtf8(name).copy(m_defaults.deviceName, sizeof m_defaults.deviceName - 1);
}

CString CPrinter::GetDriverName() const {
    return WritesFile() ? GetShownName(kPdfName) : FromQString(m_queue.makeAndModel());
}

CString CPrinter::GetPort() const {
    cups_dest_t* queue = WritesFile() ? nullptr : cupsGetNamedDest(CUPS_HTTP_DEFAULT, m_defaults.deviceName, nullptr);
    if (!queue) return {};
    const auto release = qScopeGuard([queue] { cupsFreeDests(1, queue); });
    const char* address = cupsGetOption("device-uri", queue->num_options, queue->options);
    // The address belongs to the queue's options, so the result is made before the guard frees
    // them.
    return FromUtf8(address ? address : "");
}

const PaperForm* CPrinter::FindForm(uint16_t id) const {
    const auto found = std::ranges::find(m_forms, id, &PaperForm::id);
    return found == m_forms.end() ? nullptr : &*found;
}

// Makes any mode fit this printer: what it does not offer is replaced by its default or the
// plainest choice, and 0 copies become 1.
void CPrinter::Merge(PrinterMode& mode) const {
    std::ranges::copy(m_defaults.deviceName, mode.deviceName);
    if (!FindForm(mode.paper)) mode.paper = m_defaults.paper;
    if (!m_resolutions.contains(int(mode.resolution))) mode.resolution = m_defaults.resolution;
    if (mode.orientation != PrinterMode::kLandscape) mode.orientation = PrinterMode::kPortrait;
    // Submit uses the duplex value as an index, so it must not leave this range.
    if (!m_supportsDuplex || mode.duplex < PrinterMode::kOneSided || mode.duplex > PrinterMode::kShortEdge)
        mode.duplex = PrinterMode::kOneSided;
    mode.copies = std::max<int16_t>(mode.copies, 1);
}

QPageLayout CPrinter::GetLayout(const PrinterMode& mode) const {
    const QPageSize& paper = FindForm(mode.paper)->size;
    QMarginsF borders;
    if (!WritesFile()) {
        QPrinter device(m_queue);
        device.setPageSize(paper);
        QPageLayout upright = device.pageLayout();
        upright.setUnits(QPageLayout::Millimeter);
        borders = upright.minimumMargins();
    }
    if (mode.orientation == PrinterMode::kPortrait)
        return {paper, QPageLayout::Portrait, borders, QPageLayout::Millimeter};
    // Which way the page is turned is the queue's choice.
    const double across = std::max(borders.top(), borders.bottom()), down = std::max(borders.left(), borders.right());
    // Turned paper has its top and bottom borders at the sides. As either may be on the left, the
    // larger counts for both: left 4, top 5, right 4 and bottom 12 give 12 at the sides and 4
    // above and below.
    return {paper, QPageLayout::Landscape, {across, down, across, down}, QPageLayout::Millimeter};
}

// QPrinter reports success whatever the queue answers.
void CPrinter::Submit(const QByteArray& document, const CString& title, const PrinterMode& mode) const {
    // In the order of the duplex values from kOneSided: one side, long edge, short edge.
    constexpr const char* kSides[] = {CUPS_SIDES_ONE_SIDED, CUPS_SIDES_TWO_SIDED_PORTRAIT,
                                      CUPS_SIDES_TWO_SIDED_LANDSCAPE};
    cups_option_t* options = nullptr;
    int count = 0;
    const auto release = qScopeGuard([&] { cupsFreeOptions(count, options); });
    const auto add = [&](const char* option, const std::string& value) {
        // Adding an option can move the array, so both the count and the pointer are renewed; the
        // guard holds them by reference and frees the final ones.
        count = cupsAddOption(option, value.c_str(), count, &options);
    };
    add(CUPS_COPIES, std::to_string(mode.copies));
    add(CUPS_MEDIA, FindForm(mode.paper)->size.key().toStdString());
    add(CUPS_SIDES, kSides[mode.duplex - PrinterMode::kOneSided]);
    // The document is to be printed at its own size, not fitted to the printable area.
    add("print-scaling", "none");
    add("printer-resolution", std::to_string(mode.resolution) + "dpi");
    if (!mode.color) add(CUPS_PRINT_COLOR_MODE, CUPS_PRINT_COLOR_MODE_MONOCHROME);

    const char* queue = m_defaults.deviceName;
    const std::string name = ToUtf8(title);
    const int job = cupsCreateJob(CUPS_HTTP_DEFAULT, queue, name.c_str(), count, options);
    if (job &&
        cupsStartDocument(CUPS_HTTP_DEFAULT, queue, job, name.c_str(), CUPS_FORMAT_PDF, true) == HTTP_STATUS_CONTINUE) {
        const bool sent =
            cupsWriteRequestData(CUPS_HTTP_DEFAULT, document.data(), size_t(document.size())) == HTTP_STATUS_CONTINUE;
        // The document is finished even if sending failed, hence the order of the two tests.
        // Success includes the statuses by which the queue reports ignored or conflicting options.
        if (cupsFinishDocument(CUPS_HTTP_DEFAULT, queue) <= IPP_STATUS_OK_CONFLICTING && sent) return;
    }
    // Copied before the job is cancelled, because that call sets the last error anew.
    const std::string reason = cupsLastErrorString() ? cupsLastErrorString() : "";
    if (job) cupsCancelJob(queue, job);
    throw std::runtime_error(reason);
}
