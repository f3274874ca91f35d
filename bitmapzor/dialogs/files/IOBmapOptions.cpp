/*
 * Unpacks the nested attributes before a derived dialog reads its data, and packs them again after
 * it has saved.
 */
#include "bitmapzor/dialogs/files/IOBmapOptions.h"

#include "bitmapzor/image/io/2DParser.h"

CIOBmapOptions::CIOBmapOptions(CFrameBitmap* frames, CCustomData* options, CWnd* parent)
    : CZorDialog(options, parent), m_frames(frames), m_image(frames ? frames->GetFrame(0) : nullptr) {
    if (frames && !m_image) throw std::invalid_argument("no frames to save");
}

void CIOBmapOptions::InitData(CCustomData& options) {
    CCustomData attributes;
    options.GetCustomData(kBitmapParameters, attributes);
    InitData(options, attributes);
}

void CIOBmapOptions::SaveData(CCustomData& options) {
    CCustomData attributes;
    SaveData(options, attributes);
    // Attributes that the derived dialog does not write again are dropped with the old record.
    options.RemoveCustom(kBitmapParameters);
    options.SetCustomData(kBitmapParameters, attributes);
}
