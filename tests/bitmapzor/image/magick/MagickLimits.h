/*
 * Limits what ImageMagick may allocate for the length of a scope: the constructor saves the limits
 * in force and sets its own, and the destructor puts the saved ones back. Mapped memory and disk
 * get zero, so pictures cannot move there instead.
 */
#pragma once

#include "bitmapzor/image/magick/MagickBitmap.h"

/// While it lives, ImageMagick may take only so many bytes for all its pictures.
class CMagickLimits {
public:
    explicit CMagickLimits(uint64_t bytes) {
        for (size_t i = 0; i < kKinds.size(); i++) {
            m_former[i] = MagickCore::GetMagickResourceLimit(kKinds[i]);
            // The byte count goes to the first kind, so memory has to stay first in kKinds.
            MagickCore::SetMagickResourceLimit(kKinds[i], i == 0 ? bytes : 0);
        }
    }
    // A copy would restore the saved limits a second time.
    CMagickLimits(const CMagickLimits&) = delete;
    CMagickLimits& operator=(const CMagickLimits&) = delete;
    ~CMagickLimits() {
        for (size_t i = 0; i < kKinds.size(); i++) MagickCore::SetMagickResourceLimit(kKinds[i], m_former[i]);
    }

private:
    static constexpr std::array kKinds{MagickCore::MemoryResource, MagickCore::MapResource, MagickCore::DiskResource};
    std::array<MagickCore::MagickSizeType, kKinds.size()> m_former;
};
