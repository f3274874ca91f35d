#pragma once

#include "bitmapzor/viewer/print/Printer.h"
#include "platform/core/Wnd.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/text/Units.h"
#include "zortools/ui/drawing/QtGraphics.h"

class CPrintStatus;

enum _PRINT_TWOSIDE_MODE : unsigned { TWOSIDE_ODD_THEN_EVEN, TWOSIDE_ODD, TWOSIDE_EVEN };
enum _PRINT_PRINTED_PAGE_MODE : unsigned { PRINT_ALL_PAGES = 1, PRINT_CURRENT_PAGE, PRINT_PAGE_RANGE, PRINT_SELECTION };
enum _PRINT_RESULT { PRINT_FAILED = 0, PRINT_DONE = 1, PRINT_ABORTED = 2 };

enum _PRINT_PAGE_FLAGS : unsigned {
    PRINT_OWN_SETUP_PAGE = 0x1, ///< the caller gives the sheet its page of printer settings
    PRINT_NO_SELECTION = 0x2,
    PRINT_NO_PREVIEW = 0x4,
    PRINT_HIDE_CLIPPED = 0x8,    ///< the preview does not mark what the margins cut off
    PRINT_HIDE_UNPRINTED = 0x10, ///< nor the paper that stays unprinted
    PRINT_NO_APPLY = 0x20,
    PRINT_MULTI_PAGE = 0x40, ///< two sides, mirrored margins and the first page's number are offered
    PRINT_MODE_CHANGED = 0x1000,
    PRINT_RUNNING = 0x2000,
    PRINT_BLANK_PREVIEW = 0x4000,
};

/// What `Print` draws for, and what beside the document.
enum PrintDrawFlags : unsigned {
    PAGE_FOR_PREVIEW = 0x1,
    PAGE_FOR_PRINTER = 0x2,
    PAGE_WHITE_PAPER = 0x100,
    PAGE_MARGIN_LINES = 0x200,
    PAGE_MARK_UNPRINTED = 0x400,
    PAGE_MARK_CLIPPED = 0x800,
    PAGE_ALL_DECORATIONS = 0xFF00,
};

/// The group of the preferences in which printing keeps its records.
inline constexpr uint32_t kPrintPrefs = "PRNT"_4cc;

/// A printer with its page settings, and the job that prints on it. A kind of document derives from it and draws its
/// pages, which count from 1. Lengths come in millimetres, centimetres, inches or the printer's pixels.
class CPrintGenericHandler {
public:
    /// With the default printer.
    CPrintGenericHandler();
    virtual ~CPrintGenericHandler();

    // The document

    virtual CString GetDocumentName();
    /// Names its settings in the preferences.
    virtual uint32_t GetHandlerClass() const { return "GENE"_4cc; }
    virtual int GetPageNbr() const { return 1; }
    /// With `perPass`, only the odd or even ones where only those are printed.
    virtual int GetPageNbrToPrint(bool perPass) const;
    virtual void GetSelectionPageRange(int& first, int& last) const { first = last = 1; }
    virtual void OnInit() {}
    virtual void OnPrintedPageModeChange(_PRINT_PRINTED_PAGE_MODE /*mode*/) {}
    /// Draws a page in the printer's pixels, from the paper's corner; false ends the job. This one draws the
    /// decorations among the `PrintDrawFlags`. `status` is null in a preview.
    virtual bool Print(CDC& dc, int page, unsigned flags, CPrintStatus* status);

    /// `_PRINT_PAGE_FLAGS`.
    void Init(unsigned flags);
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(unsigned flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }
    /// The record of the sheet's pages.
    CCustomData& GetCustomData() { return m_settings; }
    static void CleanContextualData(CCustomData& data) { data.RemoveCustom("PGNM"_4cc); }
    bool LoadFromPrefs();
    bool SaveToPrefs() const;

    // The printer. There is always one, since PDF files can be written anywhere.

    static bool GetDefaultPrinterW(CString& name);
    static bool IsPrintPossible() { return true; }
    int GetPrinterNames(CStringArray& names, int& current) const;
    /// One that is unknown gives the default printer.
    void SetPrinterName(const CString& name);
    const CString& GetPrinterName() const { return m_printerName; }
    CString GetDriverName() const { return m_printer->GetDriverName(); }
    CString GetPrinterPort() const { return m_printer->GetPort(); }
    const CPrinter* GetPrinterHandle() const { return m_printer.get(); }
    bool IsValidPrinter() const { return m_printer != nullptr; }

    // Its settings

    static constexpr unsigned GetDevModeSize() { return sizeof(PrinterMode); }
    const PrinterMode& GetDevMode() const { return m_mode; }
    /// Takes stored settings, but only those of this printer.
    bool CopyDevMode(const void* source, unsigned size);
    /// Lets the user edit them.
    bool DisplayPrinterSetting(CWnd* parent);
    int GetCopies() const { return m_mode.copies; }
    void SetCopies(int copies);
    /// True for portrait.
    bool GetOrientation() const { return m_mode.orientation == PrinterMode::kPortrait; }
    void SetOrientation(bool portrait);
    uint16_t GetFormID() const { return m_mode.paper; }
    /// A paper that the printer lacks gives its usual one, or with `onlyIfOffered` changes nothing.
    void SetFormID(uint16_t id, bool onlyIfOffered);
    int GetPaperForms(CStringArray& names, CArray<uint16_t>& ids, int& current) const;
    bool DriverSupportTwoSidedMode() const { return m_printer->SupportsDuplex(); }
    bool DriverSelectTwoSidedMode() const { return m_mode.duplex != PrinterMode::kOneSided; }

    // Geometry (PrintGeometry.cpp). The margins of a page −1 are never mirrored.

    CFSize GetPaperSize(_UNIT_MODE unit);
    CFSize GetPrintablePaperSize(_UNIT_MODE unit);
    CFRect GetPrintableArea(_UNIT_MODE unit);
    /// The margins that leave just the printable area.
    CFRect GetPrintableMargins(_UNIT_MODE unit);
    /// Dots per unit.
    CFSize GetPrinterResolution(_UNIT_MODE unit) const;
    CFRect GetMargins(_UNIT_MODE unit, int page) const;
    /// Opposite ones never overlap.
    void SetMargins(_UNIT_MODE unit, const CFRect& margins);
    CFRect GetDocumentArea(_UNIT_MODE unit, int page);
    CFSize GetDocumentSize(_UNIT_MODE unit);
    CFRect ConvertUnits(_UNIT_MODE from, _UNIT_MODE to, const CFRect& rect) const { return rect * GetFactor(from, to); }
    CFSize ConvertUnits(_UNIT_MODE from, _UNIT_MODE to, const CFSize& size) const { return size * GetFactor(from, to); }
    _UNIT_MODE GetCurrentUnit() const { return m_unit; }
    /// Millimetres or inches; anything else is centimetres.
    void SetCurrentUnit(_UNIT_MODE unit) {
        m_unit = unit == UNIT_MILLIMETER || unit == UNIT_INCH ? unit : UNIT_CENTIMETER;
    }
    static CString GetUnitText(_UNIT_MODE unit, bool abbreviation) { return ::GetUnitText(unit, abbreviation); }

    // Which pages

    _PRINT_PRINTED_PAGE_MODE GetPrintedPageMode() const { return m_pageMode; }
    void SetPrintedPageMode(_PRINT_PRINTED_PAGE_MODE mode);
    void GetPrintedPageRange(int& first, int& last) const;
    void SetPrintedPageRange(int first, int last) { m_firstPage = first, m_lastPage = last; }
    /// It is also the current page.
    int GetPreviewPageNbr() const { return m_previewPage; }
    void SetPreviewPageNbr(int page) { m_previewPage = page; }

    // Two sides by hand, on a printer that does not turn the paper

    _PRINT_TWOSIDE_MODE GetTwoSideMode() const { return m_twoSideMode; }
    void SetTwoSideMode(_PRINT_TWOSIDE_MODE mode) {
        m_twoSideMode = mode <= TWOSIDE_EVEN ? mode : TWOSIDE_ODD_THEN_EVEN;
    }
    void EnableTwoSide(bool on) { m_twoSided = on; }
    bool IsTwoSideEnabled(bool checkPageCount) const;
    void EnableMirrorMargins(bool on) { m_mirrorsMargins = on; }
    bool IsMirrorMarginsEnabled(bool checkTwoSided) const {
        return m_mirrorsMargins && (!checkTwoSided || IsTwoSideEnabled(true));
    }
    void EnableUserFirstPageNbr(bool on) { m_hasFirstNumber = on; }
    bool IsUserFirstPageNbrEnabled() const { return m_hasFirstNumber; }
    void SetUserFirstPageNbr(int number) { m_firstNumber = number; }
    /// 0 unless that is on.
    int GetUserFirstPageNbr() const { return IsFlagSet(PRINT_MULTI_PAGE) && m_hasFirstNumber ? m_firstNumber : 0; }

    // Printing (PrintJob.cpp). A document is drawn in memory, and leaves only when it is whole. Failures are shown
    // unless `quiet`.

    _PRINT_RESULT DoPrint(CWnd* parent, bool quiet);
    bool IsPrinting() const { return IsFlagSet(PRINT_RUNNING); }
    /// The file of the PDF printer's next document. The user is asked for any other, such as that of the even pages.
    void SetOutputFile(const CString& path) { m_outputFile = path; }
    /// Begins the painter; false when the user names no file.
    bool StartDocW(CDC& dc, CWnd* parent);
    _PRINT_RESULT PrintPage(CDC& dc, int page, CPrintStatus* status, bool quiet);
    bool EndDoc(CDC& dc, bool quiet);

    // Preview

    /// Until `ReleasePreviewDC`, makes the printer's pixels fill `page`, which counts from the corner of `clip` moved
    /// by `offset`. Drawing stays inside `clip`, or outside.
    void SetPreviewDC(CDC* output, const CRect& clip, const CFRect& page, const CPoint& offset, bool clipInside);
    CDC& GetPreviewDC() const { return *m_previewDC; }
    void ReleasePreviewDC();

private:
    struct Document;

    void MergeMode();
    const QPageLayout& GetLayout();
    float GetFactor(_UNIT_MODE from, _UNIT_MODE to) const;
    _PRINT_RESULT PrintPass(CWnd* parent, bool evenPages, bool quiet);

    CCustomData m_settings;
    unsigned m_flags = 0;
    CString m_printerName, m_outputFile;
    std::unique_ptr<CPrinter> m_printer;
    PrinterMode m_mode;
    QPageLayout m_layout;
    CFRect m_margins; // millimetres
    _UNIT_MODE m_unit = UNIT_CENTIMETER;
    _PRINT_PRINTED_PAGE_MODE m_pageMode = PRINT_ALL_PAGES;
    _PRINT_TWOSIDE_MODE m_twoSideMode = TWOSIDE_ODD_THEN_EVEN;
    int m_firstPage = 1, m_lastPage = 1, m_previewPage = 1, m_firstNumber = 1;
    bool m_twoSided = false, m_mirrorsMargins = false, m_hasFirstNumber = false;
    std::shared_ptr<Document> m_document; // being drawn
    CDC* m_previewDC = nullptr;
};
