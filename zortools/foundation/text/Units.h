#pragma once

#include "platform/core/Text.h"

/// Units of length.
enum _UNIT_MODE : unsigned {
    UNIT_UNDEFINED = 0,
    UNIT_MICROMETER = 2,
    UNIT_MILLIMETER = 3,
    UNIT_CENTIMETER = 4,
    UNIT_METER = 5,
    UNIT_KILOMETER = 6,
    UNIT_INCH = 7,
    UNIT_FOOT = 8,
    UNIT_YARD = 9,
    UNIT_MILE = 10,
    UNIT_PIXEL = 11,
};
/// "Centimeters" or "cm"; a unit without a text of its own counts as centimetres.
CString GetUnitText(_UNIT_MODE unit, bool abbreviation);
