/*
 * Declares the handler that puts one image on a page. It stores the size in millimetres and the
 * position as flags, and works out pixels while printing, so neither depends on the printer's
 * resolution.
 */
#pragma once

#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/viewer/print/PrintGenericHandler.h"
#include "zortools/ui/controls/PositionButton.h"

class CLayerBitmap;

/// Prints an image, which it borrows, at some size and place on one page.
class CPrintBitmapHandler : public CPrintGenericHandler {
public:
    static constexpr int kCentred = POSITION_CENTRE | POSITION_MIDDLE;

    // The image must not be null, and must live as long as the handler.
    explicit CPrintBitmapHandler(const CLayerBitmap* image);

    CString GetDocumentName() override;
    uint32_t GetHandlerClass() const override { return "BMAP"_4cc; }
    bool Print(CDC& dc, int page, unsigned flags, CPrintStatus* status) override;

    /// `PositionFlags`, within the margins.
    int GetBitmapPosition() const { return m_position; }
    void SetBitmapPosition(int position) { m_position = position; }
    CFSize GetBitmapPrintSize(_UNIT_MODE unit) const { return ConvertUnits(UNIT_MILLIMETER, unit, m_size); }
    // Takes the size as it is: proportions are the caller's business.
    void SetBitmapPrintSize(_UNIT_MODE unit, const CFSize& size) { m_size = ConvertUnits(unit, UNIT_MILLIMETER, size); }

private:
    // `area` and the result are in pixels of the page.
    CRect GetPlace(const CFRect& area) const;

    const CLayerBitmap* m_image;
    NTBitmap m_picture;
    int m_position = kCentred;
    CFSize m_size; // millimetres
};
