#pragma once

#include "zortools/foundation/containers/ArchiveEx.h"

#include <cstdint>

/// A colour of four bytes; opaque black at first.
struct CRGBColor {
    uint8_t r = 0, g = 0, b = 0, a = 255;

    bool operator==(const CRGBColor&) const = default;

    void Serialize(CArchiveEx& ar) {
        if (ar.IsStoring())
            ar << r << g << b << a;
        else
            ar >> r >> g >> b >> a;
    }
};
