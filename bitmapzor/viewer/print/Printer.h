#pragma once

#include "platform/core/Array.h"
#include "platform/core/Text.h"
#include "zortools/foundation/graphics/FloatRect.h"

#include <QByteArray>
#include <QPageLayout>
#include <QPrinterInfo>
#include <memory>
#include <vector>

/// A printer's settings. These bytes are stored in the preferences.
struct PrinterMode {
    enum : uint16_t { kPortrait = 1, kLandscape = 2 };
    enum : uint16_t { kOneSided = 1, kLongEdge = 2, kShortEdge = 3 };

    char deviceName[128] = {}; ///< UTF-8
    uint16_t paper = 0;        ///< the id of a `PaperForm`
    uint16_t orientation = kPortrait;
    uint16_t duplex = kOneSided;
    uint16_t resolution = 0; ///< dots per inch
    uint16_t color = true;
    int16_t copies = 1;
};
static_assert(sizeof(PrinterMode) == 140);

struct PaperForm {
    uint16_t id; ///< the same on every printer for a standard size
    QPageSize size;
};

/// One of the system's print queues, or the printer that is always there and writes a PDF file.
class CPrinter {
public:
    /// In every language, as it is stored. No queue's name has a blank.
    static constexpr wchar_t kPdfName[] = L"PDF file";

    /// The queues, then the PDF printer.
    static CStringArray GetNames();
    static CString GetDefaultName();
    /// In the user's language.
    static CString GetShownName(const CString& name);
    /// Null for an unknown name.
    static std::unique_ptr<CPrinter> Open(const CString& name);

    bool WritesFile() const { return m_queue.isNull(); }
    CString GetDriverName() const;
    /// The address of its device.
    CString GetPort() const;
    const std::vector<PaperForm>& GetForms() const { return m_forms; }
    const QList<int>& GetResolutions() const { return m_resolutions; }
    bool SupportsDuplex() const { return m_supportsDuplex; }

    const PrinterMode& GetDefaultMode() const { return m_defaults; }
    /// Replaces what this printer cannot do by its defaults.
    void Merge(PrinterMode& mode) const;
    /// The paper, with the borders that stay unprinted as its margins, in millimetres.
    QPageLayout GetLayout(const PrinterMode& mode) const;

    /// Queues a PDF document; throws `std::runtime_error` with the reason of a refusal.
    void Submit(const QByteArray& document, const CString& title, const PrinterMode& mode) const;

private:
    CPrinter(const CString& name, const QPrinterInfo& queue);
    const PaperForm* FindForm(uint16_t id) const;

    QPrinterInfo m_queue;
    std::vector<PaperForm> m_forms;
    QList<int> m_resolutions;
    bool m_supportsDuplex = false;
    PrinterMode m_defaults;
};
