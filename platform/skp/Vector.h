#pragma once

#include "platform/core/Vector.h"

namespace skp {

/// Positions are in inches; z is up.
using ::Vector;

/// A vector without length stays as it is.
inline Vector Normalized(const Vector& v) {
    const double length = Length(v);
    return length > 0 ? v * (1 / length) : v;
}

/// False for what is no number, or too large to be worked with in single precision.
inline bool IsUsable(double value) { return std::abs(value) < 1e30; }
inline bool IsUsable(const Vector& v) { return IsUsable(v.x) && IsUsable(v.y) && IsUsable(v.z); }

}
