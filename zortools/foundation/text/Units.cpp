#include "zortools/foundation/text/Units.h"

#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

CString GetUnitText(_UNIT_MODE unit, bool abbreviation) {
    const auto textId = [&] {
        switch (unit) {
        case UNIT_UNDEFINED: return TEXT_NO_UNIT;
        case UNIT_MICROMETER: return TEXT_MICROMETERS;
        case UNIT_MILLIMETER: return TEXT_MILLIMETERS;
        case UNIT_METER: return TEXT_METERS;
        case UNIT_KILOMETER: return TEXT_KILOMETERS;
        case UNIT_INCH: return TEXT_INCHES;
        case UNIT_FOOT: return TEXT_FEET;
        case UNIT_YARD: return TEXT_YARDS;
        case UNIT_MILE: return TEXT_MILES;
        case UNIT_PIXEL: return TEXT_PIXELS;
        default: return TEXT_CENTIMETERS;
        }
    }();
    return ExtractString(textId, abbreviation);
}
