#pragma once

#include "platform/core/Numbers.h"

#include <algorithm>

/// Scenes have z up, but for those of formats that are read and written as they stand and by custom have y up.
inline bool HasYUp(unsigned format) {
    constexpr unsigned kWithYUp[] = {"WAVF"_4cc, "VRML"_4cc, "VR97"_4cc, "VRGZ"_4cc, "XSI "_4cc};
    return std::ranges::count(kWithYUp, format) > 0;
}
