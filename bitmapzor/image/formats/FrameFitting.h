#pragma once

#include "bitmapzor/image/palette/IndexedBitmap.h"

class CCustomData;

/// How pictures are brought to the size and colours of an animation or a movie.
class CFrameFitting {
public:
    /// Reads all but the size from a writer's options.
    CFrameFitting(const CCustomData& options, CSize size);

    /// Resizes or crops the picture, and centres it on the background; false when that fails.
    bool Fit(Bitmap& picture) const;
    /// The picture itself when its palette is small enough; null when the options allow no palette for it. At best,
    /// `reserved` entries stay free.
    CRef<indexedBitmap> ReduceColors(Bitmap& picture, int reserved = 0) const;

private:
    CSize m_size;
    bool m_keepSize;
    uint32_t m_background = 0;
    int m_colors;
    unsigned m_paletteFlags;
};
