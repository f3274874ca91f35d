/*
 * Edits a printer mode by way of list positions. InitData turns the stored values into positions,
 * ExchangeData passes these between members and controls, and SaveData turns them back into stored
 * values.
 */
#include "bitmapzor/viewer/print/PrinterModeDlg.h"

#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/print/Printer.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"

#include <QStringList>

void CPrinterModeDlg::BuildDialog(CDialogBuilder& b) {
    QStringList resolutions;
    for (const int dots : m_printer.GetResolutions()) resolutions << QString::number(dots);
    b.Title(CPrinter::GetShownName(FromUtf8(m_mode.deviceName)));
    b.Row(ViewerText::kPrinterResolution).Combo(kResolution, FromQString(resolutions.join('|')));
    b.Row(ViewerText::kDuplex).Combo(kDuplex, ViewerText::kDuplexModes);
    b.Row().Check(kColor, ViewerText::kPrintInColor);
    b.OkCancel();
}

void CPrinterModeDlg::InitData(CCustomData&) {
    // A resolution the printer does not list gives -1, for which value() in SaveData yields 0.
    m_resolution = int(m_printer.GetResolutions().indexOf(int(m_mode.resolution)));
    // Positions start at 0 and stored values at 1, so kLongEdge, which is 2, becomes position 1.
    m_duplex = m_mode.duplex - PrinterMode::kOneSided;
    m_color = m_mode.color;
    EnableControl(kDuplex, m_printer.SupportsDuplex());
    EnableControl(kColor, !m_printer.WritesFile());
}

void CPrinterModeDlg::ExchangeData() {
    ExchangeInt(kResolution, m_resolution);
    ExchangeInt(kDuplex, m_duplex);
    ExchangeBool(kColor, m_color);
}

void CPrinterModeDlg::SaveData(CCustomData&) {
    m_mode.resolution = uint16_t(m_printer.GetResolutions().value(m_resolution));
    m_mode.duplex = uint16_t(m_duplex + PrinterMode::kOneSided);
    m_mode.color = m_color;
}
