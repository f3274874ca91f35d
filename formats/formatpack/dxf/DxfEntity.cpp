/*
 * Collects the groups of one entity and answers for them by code, with a default for what is
 * missing. Begin empties it, Add takes one group after another, and the getters are meant for when
 * the next keyword has come. Numbers lie in a fixed array, and m_present tells which of them
 * belong to the current entity. Meshes repeat their codes, so their points and faces go into lists
 * as well.
 */
#include "formats/formatpack/dxf/DxfEntity.h"

#include "formats/formatpack/dxf/DxfCodes.h"
#include "formats/formatpack/dxf/DxfColors.h"
#include "formats/formatpack/dxf/DxfDrawing.h"
#include "formats/formatpack/dxf/DxfGroups.h"

#include <cmath>

namespace dxf {

/// Small codes are their own places, and the few large ones take those below them; 0 for a number that is not kept.
size_t CEntity::GetPlace(int code) {
    // 71 is kept at 71, and the y of the normal, 220, at 2. Place 0 is never marked as present, so
    // Has is false for codes that are not kept.
    if (code >= POINT && code < kPlaces) return static_cast<size_t>(code);
    switch (code) {
    case NORMAL: return 1;
    case NORMAL + NEXT_AXIS: return 2;
    case NORMAL + 2 * NEXT_AXIS: return 3;
    case TRUE_COLOR: return 4;
    default: return 0;
    }
}

void CEntity::Begin(std::string_view newKeyword) {
    keyword = newKeyword;
    m_isMesh = keyword == "MESH";
    m_isInFaces = false;
    points.clear();
    faces.clear();
    layer = name = {};
    // The old numbers stay in the array, but cannot be read without their marks.
    m_present.reset();
}

void CEntity::Add(const CDxfGroups& group) {
    const int code = group.GetCode();
    if (code == LAYER) layer = group.GetText();
    // The first name counts; a section's name must survive further groups of that code in its
    // header.
    if (code == NAME && name.empty()) name = group.GetText();
    // When a code is repeated, its last number wins.
    if (const size_t place = GetPlace(code); place > 0 && group.GetNumber(m_numbers[place])) m_present.set(place);
    if (m_isMesh) AddToMesh(group);
}

void CEntity::AddToMesh(const CDxfGroups& group) {
    const int code = group.GetCode();
    double value = 0;
    group.GetNumber(value);
    // 93 opens the list of faces, and 94 or 95 ends it, since the lists behind it use code 90 too.
    if (code >= MESH_FACES && code <= MESH_CREASES) m_isInFaces = code == MESH_FACES;
    if (code == MESH_NUMBER && m_isInFaces) faces.push_back(ToInt(value));
    // An x begins a new point, and the y and z that follow complete it.
    if (code == POINT) points.emplace_back(value, 0, 0);
    if (code == POINT + NEXT_AXIS && !points.empty()) points.back().y = value;
    if (code == POINT + 2 * NEXT_AXIS && !points.empty()) points.back().z = value;
}

bool CEntity::Has(int code) const { return m_present[GetPlace(code)]; }

double CEntity::Get(int code, double missing) const { return Has(code) ? m_numbers[GetPlace(code)] : missing; }

int CEntity::GetInt(int code) const { return ToInt(Get(code)); }

std::optional<C3DTPoint<double>> CEntity::GetPoint(int x) const {
    const int y = x + NEXT_AXIS, z = y + NEXT_AXIS;
    // One missing coordinate counts as 0, such as the z of a point drawn in two dimensions.
    if (Has(x) + Has(y) + Has(z) < 2) return {};
    return C3DTPoint<double>(Get(x), Get(y), Get(z));
}

int CEntity::GetColor() const {
    // Goes before the counted colour when an entity has both.
    if (Has(TRUE_COLOR)) return (GetInt(TRUE_COLOR) & 0xFFFFFF) | int(kDxfTrueColor);
    constexpr int kByBlock = 0, kByLayer = 256;
    const int number = Has(COLOR) ? std::abs(GetInt(COLOR)) : kByLayer; // negative for a layer that is switched off
    // 0 gives kColorOfInsert, 5 and -5 give 5, and 256 or more gives kColorOfLayer.
    return number == kByBlock ? kColorOfInsert : number < kByLayer ? number : kColorOfLayer;
}

C4x4TMatrix<float> CEntity::GetPlane() const {
    C4x4TMatrix<float> matrix;
    C3DTVector<double> z(Get(NORMAL), Get(NORMAL + NEXT_AXIS), Get(NORMAL + 2 * NEXT_AXIS, 1));
    const double length = std::hypot(z.x, z.y, z.z);
    // Written so that NaN is caught as well; the plane is then that of the scene.
    if (!(length > 0) || !std::isfinite(length)) return matrix;
    z.x /= length, z.y /= length, z.z /= length;
    // The x axis is at right angles to the scene's z axis or, for a normal close to that, to its y axis.
    constexpr double kClose = 1.0 / 64;
    C3DTVector<double> x(-z.y, z.x, 0.0);
    if (std::abs(z.x) < kClose && std::abs(z.y) < kClose) x = C3DTVector<double>(z.z, 0.0, -z.x);
    const double xLength = std::hypot(x.x, x.y, x.z);
    x.x /= xLength, x.y /= xLength, x.z /= xLength;
    matrix.SetColumn(0, C3DTVector<float>(x.x, x.y, x.z));
    // The cross product of z and x. The normal (0, 0, -1) gives x = (-1, 0, 0) and y = (0, 1, 0),
    // a plane seen from behind.
    matrix.SetColumn(1, C3DTVector<float>(z.y * x.z - z.z * x.y, z.z * x.x - z.x * x.z, z.x * x.y - z.y * x.x));
    matrix.SetColumn(2, C3DTVector<float>(z.x, z.y, z.z));
    return matrix;
}

}
