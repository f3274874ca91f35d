#include "3dzor/scene/materials/TextureProjection.h"

#include <cmath>
#include <numbers>

namespace {

// Four times the quarter turn that stored texture coordinates are made with.
constexpr double kQuarterTurn = 1.5707957744598389;
constexpr double kFullTurn = 4 * kQuarterTurn;

double GetLongitude(double a, double b) {
    if (b == 0) return a == 0 ? 0 : a < 0 ? kQuarterTurn : 3 * kQuarterTurn;
    const double angle = -std::atan2(a, b);
    return angle < 0 ? angle + kFullTurn : angle;
}

double GetLatitude(double a, double height, double b) {
    const double radius = std::sqrt(a * a + b * b);
    if (radius != 0) return std::atan(height / radius);
    return height == 0 ? 0 : std::copysign(kQuarterTurn, height);
}

/// Repeats the texture `tile` times over the coordinate's range from 0 to 1.
double Tile(float tile, double coordinate) {
    if (tile == 1) return coordinate;
    coordinate *= tile;
    return coordinate >= 0 && coordinate <= 1 ? coordinate : coordinate - std::floor(coordinate);
}

}

CTextureProjection::CTextureProjection(const CMaterialMap& map)
    : m_projection(map.GetProjection()), m_axis(map.GetAxis()) {
    map.GetTile(0, m_tile);
    map.GetMatrix(0, m_matrix);
    m_offset = m_matrix.GetColumn(3);
    m_matrix.SetTranslation(0, 0, 0);
    C3DVectorKey exchange(kAxisExchangeKey);
    if (map.Evaluate(0, exchange)) m_axisExchange = exchange.ToMatrix();
}

int CTextureProjection::GetAxis(const C3DTVector<float>& normal) const {
    if (m_projection != PROJECTION_CUBIC) return m_axis;
    const C3DTVector<float> turned(normal, m_axisExchange);
    const float x = std::abs(turned.x), y = std::abs(turned.y), z = std::abs(turned.z);
    if (y > x) return y > z ? MAP_AXIS_Y : MAP_AXIS_Z;
    return x > z ? MAP_AXIS_X : MAP_AXIS_Z;
}

CUVWPoint CTextureProjection::Project(const C3DTPoint<float>& point, int axis) const {
    const C3DTPoint<float> p(point + m_offset, m_matrix);
    if (m_projection == PROJECTION_PLANAR || m_projection == PROJECTION_CUBIC) {
        switch (axis) {
        case MAP_AXIS_Y: return {p.x + 0.5f, 0.5f - p.z, 0};
        case MAP_AXIS_Z: return {p.x + 0.5f, 0.5f - p.y, 0};
        default: return {p.z + 0.5f, 0.5f - p.y, 0};
        }
    }
    // Around the axis: a and b span its plane.
    const float a = axis == MAP_AXIS_Y || axis == MAP_AXIS_Z ? -p.x : p.z;
    const float height = axis == MAP_AXIS_Y ? p.y : axis == MAP_AXIS_Z ? p.z : p.x;
    const float b = axis == MAP_AXIS_Y ? p.z : -p.y;
    const double u = Tile(m_tile.x, 1 - GetLongitude(a, b) / kFullTurn);
    if (m_projection == PROJECTION_CYLINDRICAL) return {float(u), 0.5f - height, 0};
    return {float(u), float(Tile(m_tile.y, 0.5 - GetLatitude(a, height, b) / std::numbers::pi)), 0};
}
