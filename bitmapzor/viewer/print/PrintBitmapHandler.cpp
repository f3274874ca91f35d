/*
 * Prints one picture of an image on a page. The constructor picks the layer, GetPlace turns the
 * stored size and position into pixels, and Print draws in between two calls of the base class.
 * The image has to outlive the handler, as its file name is read again later.
 */
#include "bitmapzor/viewer/print/PrintBitmapHandler.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "zortools/foundation/files/FilePath.h"

#include <QPainter>

CPrintBitmapHandler::CPrintBitmapHandler(const CLayerBitmap* image) : m_image(image) {
    const Bitmap* colors = image->GetLayerByType(BITMAP_PICTURE_TYPES);
    // An image without a layer of the picture types is printed from its layer 0.
    m_picture.Attach(colors ? colors : image->GetLayer(0), true, true);
}

CString CPrintBitmapHandler::GetDocumentName() {
    const CString generic = CPrintGenericHandler::GetDocumentName(), file = m_image->GetFilename().GetFileName();
    // Gives, for example, "cat.png (Document)" if the generic name is "Document".
    return file.IsEmpty() ? generic : fileStripPath(file) + L" (" + generic + L')';
}

CRect CPrintBitmapHandler::GetPlace(const CFRect& area) const {
    // With an area from 100 to 900 and a length of 200, the start gives 100, the middle 400 and
    // the end 700. A length of 1000 in the middle starts at 0 and sticks out by 100 at both ends.
    const auto align = [this](float from, float to, float length, int start, int middle, int end) {
        return m_position & start    ? from
               : m_position & middle ? (from + to - length) / 2
               : m_position & end    ? to - length
                                     : 0;
    };
    const CFSize size = GetBitmapPrintSize(UNIT_PIXEL);
    const float x = align(area.left, area.right, size.cx, POSITION_LEFT, POSITION_CENTRE, POSITION_RIGHT);
    const float y = align(area.top, area.bottom, size.cy, POSITION_TOP, POSITION_MIDDLE, POSITION_BOTTOM);
    return {int(x), int(y), int(x + size.cx), int(y + size.cy)};
}

bool CPrintBitmapHandler::Print(CDC& dc, int page, unsigned flags, CPrintStatus* status) {
    const CFRect exactArea = GetDocumentArea(UNIT_PIXEL, page);
    const CRect area = exactArea, place = GetPlace(exactArea);
    // The paper comes first, since it would cover the picture; the lines and marks of the last
    // call go on top.
    CPrintGenericHandler::Print(dc, page, flags & PAGE_WHITE_PAPER, status);
    if (!area.IsRectEmpty()) {
        dc.save();
        // A clip that is already set must keep its effect, so the area narrows it.
        dc.setClipRect(ToQt(area), dc.hasClipping() ? Qt::IntersectClip : Qt::ReplaceClip);
        m_picture.DrawAlpha(&dc, place, 1, 0);
        dc.restore();
    }
    if (flags & PAGE_MARK_CLIPPED)
        for (const QRect& cut : QRegion(ToQt(place)) - ToQt(area)) dc.fillRect(cut, Qt::red);
    return CPrintGenericHandler::Print(dc, page, flags & (PAGE_MARGIN_LINES | PAGE_MARK_UNPRINTED), status);
}
