/*
 * Converts matrices and units of length between documents and scenes. Documents keep the offset as
 * the first vector of a matrix, scenes as the last column, so the two matrix conversions mirror
 * each other.
 */
#include "formats/cinemaport/Conversions.h"

#include <algorithm>

namespace cinema {
namespace {

constexpr auto kNanometer = _UNIT_MODE(1);
// The position is the document's number for the unit, 3 for centimeters, so the order must stay.
constexpr _UNIT_MODE kUnits[] = {UNIT_UNDEFINED,  UNIT_KILOMETER,  UNIT_METER, UNIT_CENTIMETER,
                                 UNIT_MILLIMETER, UNIT_MICROMETER, kNanometer, UNIT_MILE,
                                 UNIT_YARD,       UNIT_FOOT,       UNIT_INCH};

}

CMatrix ToScene(const c4d::Matrix& matrix) {
    CMatrix result;
    int column = 0;
    for (const c4d::Vector& v : {matrix.x, matrix.y, matrix.z, matrix.offset}) result.SetColumn(column++, ToScene(v));
    return result;
}

c4d::Matrix ToDocument(const CMatrix& matrix) {
    const auto column = [&](int i) { return ToDocument(matrix.GetColumn(i)); };
    return {column(3), column(0), column(1), column(2)};
}

// An infinite or undefined component makes its column's length so too.
bool IsFinite(const CMatrix& matrix) {
    return std::ranges::all_of(std::initializer_list<int>{0, 1, 2, 3},
                               [&](int column) { return std::isfinite(matrix.GetColumn(column).Length()); });
}

_UNIT_MODE ToSceneUnit(int32_t unit) { return unit >= 0 && unit < std::ssize(kUnits) ? kUnits[unit] : UNIT_UNDEFINED; }

// A unit outside the table becomes 0, the undefined one.
int32_t ToDocumentUnit(_UNIT_MODE unit) {
    const auto found = std::ranges::find(kUnits, unit);
    return found == std::end(kUnits) ? 0 : int32_t(found - kUnits);
}

}
