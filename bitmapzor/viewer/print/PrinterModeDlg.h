/*
 * Lets the user edit some fields of a PrinterMode through member copies, so that the caller's mode
 * changes only in SaveData.
 */
#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class CPrinter;
struct PrinterMode;

/// A printer's own settings: resolution, sides and colour. OK changes the mode.
class CPrinterModeDlg : public CZorDialog {
    Q_OBJECT

public:
    enum Control : unsigned { kResolution = 100, kDuplex, kColor };

    CPrinterModeDlg(const CPrinter& printer, PrinterMode& mode, CWnd* parent)
        : CZorDialog(nullptr, parent), m_printer(printer), m_mode(mode) {}

    void InitData(CCustomData&) override;
    void ExchangeData() override;
    void SaveData(CCustomData&) override;

private:
    void BuildDialog(CDialogBuilder& b) override;

    // Both are references, so the printer and the mode must outlive the dialog.
    const CPrinter& m_printer;
    PrinterMode& m_mode;
    int m_resolution = 0, m_duplex = 0;
    bool m_color = true;
};
