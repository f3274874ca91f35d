#include "zortools/foundation/text/Units.h"

#include "zortools/foundation/text/UserTexts.h"

CString GetUnitText(_UNIT_MODE unit, bool abbreviation) {
    const auto textId = [&] {
        switch (unit) {
        case UNIT_UNDEFINED: return 5339;
        case UNIT_MICROMETER: return 5335;
        case UNIT_MILLIMETER: return 5337;
        case UNIT_METER: return 5334;
        case UNIT_KILOMETER: return 5333;
        case UNIT_INCH: return 5332;
        case UNIT_FOOT: return 5331;
        case UNIT_YARD: return 5340;
        case UNIT_MILE: return 5336;
        case UNIT_PIXEL: return 5338;
        default: return 5328;
        }
    }();
    return ExtractString(textId, abbreviation);
}
