/*
 * Brings pictures to the size and colours that the options ask for. The constructor reads the
 * options once; Fit and ReduceColors then only use them.
 */
#include "bitmapzor/image/formats/FrameFitting.h"

#include "bitmapzor/image/io/ImageOptions.h"

CFrameFitting::CFrameFitting(const CCustomData& options, CSize size)
    : m_size(size), m_keepSize(GetUIntOr(options, OPTION_KEEP_SIZE, 0)),
      m_colors(int(std::min(GetUIntOr(options, OPTION_COLOR_COUNT, 256), 256u))) {
    options.GetULong(OPTION_BACKGROUND, m_background);
    const uint32_t mode = GetUIntOr(options, OPTION_PALETTE_MODE, 0);
    m_paletteFlags = mode == 1   ? INDEXED_EXACT_ONLY
                     : mode == 2 ? INDEXED_QUANTIZE
                                 : INDEXED_QUANTIZE | INDEXED_TRY_EXACT;
    if (GetUIntOr(options, OPTION_DITHER, 0)) m_paletteFlags |= INDEXED_DITHER;
}

bool CFrameFitting::Fit(Bitmap& picture) const {
    const auto size = [&] { return CSize(picture.GetWidth(), picture.GetHeight()); };
    if (m_size.cx <= 0 || m_size.cy <= 0) return false;
    if (!m_keepSize && size() != m_size && !picture.Resize(m_size.cx, m_size.cy, true)) return false;

    // A kept size of 100x50 in a 60x80 frame is cropped to its middle 60x50, from x = 20, then
    // centred on the background. After resizing, neither step is needed.
    const CSize kept(std::min(size().cx, m_size.cx), std::min(size().cy, m_size.cy));
    const CSize excess = size() - kept;
    if (kept != size() && !picture.Crop(CRect(CPoint(excess.cx / 2, excess.cy / 2), kept), 0)) return false;
    return kept == m_size || picture.CenterBitmap(m_size.cx, m_size.cy, m_background);
}

CRef<indexedBitmap> CFrameFitting::ReduceColors(Bitmap& picture, int reserved) const {
    // `reserved` lowers the format's limit, not the wanted number.
    const int colors = std::min(m_colors, indexedBitmap::kMaxColors - reserved);
    auto* indexed = dynamic_cast<indexedBitmap*>(&picture);
    // A picture with few enough colours is shared, not copied, so changes to the result reach the
    // picture too.
    if (indexed && indexed->GetType() == BITMAP_INDEXED && indexed->GetColorNbr() <= colors)
        return CRef<indexedBitmap>::Share(indexed);
    return CRef(indexedBitmap::Create(&picture, false, colors, m_paletteFlags));
}
