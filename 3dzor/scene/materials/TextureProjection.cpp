/*
 * Computes texture coordinates for points from a map's projection, with the map's transformation
 * read once at time 0. For a face, GetAxis picks the axis, Project turns each point into
 * coordinates, and CloseSeam then repairs the face's values where it crosses the line at which a
 * projection around an axis starts over.
 */
#include "3dzor/scene/materials/TextureProjection.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace {

// Four times the quarter turn that stored texture coordinates are made with.
constexpr double kQuarterTurn = 1.5707957744598389;
// About 0.0000022 less than two pi. Mixing in the exact value would shift results against stored
// coordinates.
constexpr double kFullTurn = 4 * kQuarterTurn;

// The angle runs from 0 to a full turn. On b = 0 the constants above stand in for atan2: a = -1
// gives one quarter, a = 1 three quarters, and the origin 0.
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

}

CTextureProjection::CTextureProjection(const CMaterialMap& map)
    : m_projection(map.GetProjection()), m_axis(map.GetAxis()) {
    map.GetTile(0, m_tile);
    map.GetMatrix(0, m_matrix);
    // The translation is taken out of the matrix because Project adds it before the matrix is
    // applied, not after.
    m_offset = m_matrix.GetColumn(3);
    m_matrix.SetTranslation(0, 0, 0);
    C3DVectorKey exchange(kAxisExchangeKey);
    if (map.Evaluate(0, exchange)) m_axisExchange = exchange.ToMatrix();
}

// Only the cubic projection chooses by face, along the largest component of the normal. In a tie
// between x and y, x wins; z wins any tie it shares for the largest.
int CTextureProjection::GetAxis(const C3DTVector<float>& normal) const {
    if (m_projection != PROJECTION_CUBIC) return m_axis;
    const C3DTVector<float> turned(normal, m_axisExchange);
    const float x = std::abs(turned.x), y = std::abs(turned.y), z = std::abs(turned.z);
    if (y > x) return y > z ? MAP_AXIS_Y : MAP_AXIS_Z;
    return x > z ? MAP_AXIS_X : MAP_AXIS_Z;
}

CUVWPoint CTextureProjection::Project(const C3DTPoint<float>& point, int axis) const {
    const C3DTPoint<float> p(point + m_offset, m_matrix);
    // The picture is centred on the origin: with axis Y, p.x = 0.25 and p.z = 0.5 give (0.75, 0).
    // The tile has no part in this branch.
    if (m_projection == PROJECTION_PLANAR || m_projection == PROJECTION_CUBIC) {
        switch (axis) {
        case MAP_AXIS_Y: return {p.x + 0.5f, 0.5f - p.z, 0};
        case MAP_AXIS_Z: return {p.x + 0.5f, 0.5f - p.y, 0};
        default: return {p.z + 0.5f, 0.5f - p.y, 0};
        }
    }
    const C3DTPoint<float> turned = Turn(p, axis);
    // Repeats go on beyond 1: a face that reaches into the next one would else show all of the picture.
    const double u = m_tile.x * (1 - GetLongitude(turned.x, turned.y) / kFullTurn);
    if (m_projection == PROJECTION_CYLINDRICAL) return {float(u), 0.5f - turned.z, 0};
    // Height 0 gives half of the tile, the positive end of the axis about 0.
    return {float(u), float(m_tile.y * (0.5 - GetLatitude(turned.x, turned.z, turned.y) / std::numbers::pi)), 0};
}

// Brings the chosen axis to z, with the other two around it: for axis Y, (1, 2, 3) becomes (-1, 3,
// 2).
C3DTPoint<float> CTextureProjection::Turn(const C3DTPoint<float>& p, int axis) const {
    switch (axis) {
    case MAP_AXIS_Y: return {-p.x, p.z, p.y};
    case MAP_AXIS_Z: return {-p.x, -p.y, p.z};
    default: return {p.z, -p.y, p.x};
    }
}

// `values` must hold what Project gave for the same points, in the same order. A tile of 0 is left
// out because it is a divisor below.
void CTextureProjection::CloseSeam(std::span<const C3DTPoint<float>> points, std::span<CUVWPoint> values) const {
    if (!IsAround() || m_tile.x == 0) return;
    constexpr float kOnAxis = 1e-5f,
                    kBelowHalf = 0.9999f; // a face half way round stays as it is, whatever the rounding
    std::vector<CUVWPoint*> onAxis;
    const CUVWPoint* first = nullptr;
    float sum = 0;
    for (size_t i = 0; i < points.size(); i++) {
        const C3DTPoint<float> turned = Turn({points[i] + m_offset, m_matrix}, m_axis);
        if (std::hypot(turned.x, turned.y) <= kOnAxis * std::abs(turned.z)) {
            onAxis.push_back(&values[i]);
            continue;
        }
        if (!first) first = &values[i];
        // Moves u by whole repeats to within about half a turn of the first point off the axis:
        // with tile 1, 0.05 after 0.95 becomes 1.05.
        values[i].u += m_tile.x * std::round(kBelowHalf * (first->u - values[i].u) / m_tile.x);
        sum += values[i].u;
    }
    // Such points get the mean of the others, 1.0 for 0.95 and 1.05. If all lie on the axis,
    // nothing changes and no division by 0 occurs.
    if (first) // A point on the axis has no direction of its own.
        for (CUVWPoint* value : onAxis) value->u = sum / float(points.size() - onAxis.size());
}
