/*
 * Computes paper, margins and document area in any unit, and maps the printer's pixels onto a
 * preview. Sizes start from the page layout or from m_margins, both in millimetres, and are
 * converted by GetFactor on the way out. The layout is cached until a mode change sets
 * PRINT_MODE_CHANGED, which is why many getters here are not const. SetPreviewDC and
 * ReleasePreviewDC must be paired, because the first saves the painter's state and the second
 * restores it.
 */
#include "bitmapzor/viewer/print/PrintGenericHandler.h"

#include <QPainter>

namespace {

/// What margins leave of a paper; also the margins that leave an area.
CFRect Complement(const CFRect& rect, const CFSize& paper) {
    // On a paper of 210 by 297, margins of 10, 10, 10, 20 give the area 10, 10, 200, 277; applying
    // it again gives the margins back.
    return {rect.left, rect.top, paper.cx - rect.right, paper.cy - rect.bottom};
}

}

const QPageLayout& CPrintGenericHandler::GetLayout() {
    if (IsFlagSet(PRINT_MODE_CHANGED)) m_layout = m_printer->GetLayout(m_mode);
    SetFlag(PRINT_MODE_CHANGED, false);
    return m_layout;
}

float CPrintGenericHandler::GetFactor(_UNIT_MODE from, _UNIT_MODE to) const {
    const auto millimetres = [this](_UNIT_MODE unit) {
        return unit == UNIT_CENTIMETER ? 10
               : unit == UNIT_INCH     ? kMillimetresPerInch
               : unit == UNIT_PIXEL    ? kMillimetresPerInch / m_mode.resolution
                                       : 1;
    };
    // Goes through millimetres: at 600 dots per inch, a pixel is 25.4 / 600 mm, so inch to pixel
    // gives 600. The resolution must not be 0.
    return millimetres(from) / millimetres(to);
}

CFSize CPrintGenericHandler::GetPrinterResolution(_UNIT_MODE unit) const {
    const float dots = m_mode.resolution * GetFactor(unit, UNIT_INCH);
    return {dots, dots};
}

CFSize CPrintGenericHandler::GetPaperSize(_UNIT_MODE unit) {
    const QRectF paper = GetLayout().fullRect();
    return ConvertUnits(UNIT_MILLIMETER, unit, CFSize(float(paper.width()), float(paper.height())));
}

CFRect CPrintGenericHandler::GetPrintableMargins(_UNIT_MODE unit) {
    const QMarginsF borders = GetLayout().margins();
    return ConvertUnits(
        UNIT_MILLIMETER, unit,
        CFRect(float(borders.left()), float(borders.top()), float(borders.right()), float(borders.bottom())));
}

CFRect CPrintGenericHandler::GetPrintableArea(_UNIT_MODE unit) {
    return Complement(GetPrintableMargins(unit), GetPaperSize(unit));
}

CFSize CPrintGenericHandler::GetPrintablePaperSize(_UNIT_MODE unit) {
    const CFRect area = GetPrintableArea(unit);
    return {area.Width(), area.Height()};
}

CFRect CPrintGenericHandler::GetMargins(_UNIT_MODE unit, int page) const {
    CFRect margins = ConvertUnits(UNIT_MILLIMETER, unit, m_margins);
    // In C++ -1 % 2 is -1, not 0, so page -1 counts as odd and keeps its sides.
    if (page % 2 == 0 && IsMirrorMarginsEnabled(true)) std::swap(margins.left, margins.right);
    return margins;
}

void CPrintGenericHandler::SetMargins(_UNIT_MODE unit, const CFRect& margins) {
    const CFSize paper = GetPaperSize(UNIT_MILLIMETER);
    m_margins = ConvertUnits(unit, UNIT_MILLIMETER, margins);
    m_margins.left = std::min(m_margins.left, paper.cx);
    m_margins.top = std::min(m_margins.top, paper.cy);
    // Left and top win over their opposites: on a paper 210 mm wide, a left margin of 150 cuts a
    // right one of 100 to 60.
    m_margins.right = std::min(m_margins.right, paper.cx - m_margins.left);
    m_margins.bottom = std::min(m_margins.bottom, paper.cy - m_margins.top);
}

CFRect CPrintGenericHandler::GetDocumentArea(_UNIT_MODE unit, int page) {
    return Complement(GetMargins(unit, page), GetPaperSize(unit));
}

CFSize CPrintGenericHandler::GetDocumentSize(_UNIT_MODE unit) {
    const CFRect area = GetDocumentArea(unit, -1);
    return {area.Width(), area.Height()};
}

bool CPrintGenericHandler::Print(CDC& dc, int page, unsigned flags, CPrintStatus*) {
    const QRect paper(QPoint(), ToQt(CSize(GetPaperSize(UNIT_PIXEL))));
    const CRect area = GetDocumentArea(UNIT_PIXEL, page);
    if (flags & PAGE_WHITE_PAPER) dc.fillRect(paper, Qt::white);
    if (flags & PAGE_MARK_UNPRINTED) {
        CRect printed;
        printed.IntersectRect(area, GetPrintableArea(UNIT_PIXEL));
        for (const QRect& band : QRegion(paper) - ToQt(printed)) dc.fillRect(band, Qt::red);
    }
    if (flags & PAGE_MARGIN_LINES) {
        dc.save();
        // A pen of width 0 stays one pixel wide however much the preview scales the page.
        dc.setPen(QPen(Qt::blue, 0, Qt::DotLine));
        for (const int y : {area.top, area.bottom}) dc.drawLine(0, y, paper.width(), y);
        for (const int x : {area.left, area.right}) dc.drawLine(x, 0, x, paper.height());
        dc.restore();
    }
    return true;
}

void CPrintGenericHandler::SetPreviewDC(CDC* output, const CRect& clip, const CFRect& page, const CPoint& offset,
                                        bool clipInside) {
    const CFSize paper = GetPaperSize(UNIT_PIXEL);
    m_previewDC = output;
    output->save();
    // The clip is set before the transformation because it is given in the output's coordinates.
    output->setClipRegion(clipInside ? QRegion(ToQt(clip)) : QRegion(output->window()) - ToQt(clip));
    output->translate(clip.left + page.left + offset.x, clip.top + page.top + offset.y);
    // Scaling comes after the translation, so the offset stays in output pixels. A paper 5000
    // pixels wide shown at 500 is scaled by 0.1.
    output->scale(page.Width() / paper.cx, page.Height() / paper.cy);
}

void CPrintGenericHandler::ReleasePreviewDC() {
    if (m_previewDC) std::exchange(m_previewDC, nullptr)->restore();
}
