#include "3dzor/viewer/render/ViewCamera.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double kSlope = 0.27; // half the view's height at a distance of 1: it opens by 30 degrees

}

void CViewCamera::Fit(const C3DTPoint<float>& boxMin, const C3DTPoint<float>& boxMax, double aspect) {
    constexpr double kMargin = 1.04;
    const Point half = (Point(boxMax) - Point(boxMin)) / 2;
    m_target = m_middle = Point(boxMin) + half;
    m_radius = half.Length() > 0 ? half.Length() : 1;
    m_distance = m_radius;
    for (int i = 0; i < 8; i++) {
        const Point corner(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z);
        const double aside = std::max(std::abs(Dot(corner, GetRight())) / aspect, std::abs(Dot(corner, GetUp())));
        m_distance = std::max(m_distance, Dot(corner, GetBack()) + kMargin * aside / kSlope);
    }
}

void CViewCamera::SetDirection(double heading, double elevation) {
    m_heading = heading;
    m_elevation = std::clamp(elevation, -std::numbers::pi / 2, std::numbers::pi / 2);
}

void CViewCamera::SetDirection(const C4x4TMatrix<float>& rotation) {
    const float* const back = rotation[2];
    SetDirection(std::atan2(-rotation[0][2], rotation[0][0]), std::atan2(back[1], std::hypot(back[0], back[2])));
}

void CViewCamera::Pan(double right, double up) {
    m_target -= (GetRight() * right + GetUp() * up) * (2 * kSlope * m_distance);
}

void CViewCamera::Zoom(double factor, double right, double up) {
    Pan(-right, -up);
    m_distance = std::clamp(m_distance / factor, m_radius / 1000, m_radius * 100);
    Pan(right, up);
}

C4x4TMatrix<float> CViewCamera::GetViewMatrix() const {
    C4x4TMatrix<float> matrix;
    int row = 0;
    for (const Point& axis : {GetRight(), GetUp(), GetBack()}) {
        for (int column = 0; column < 3; column++) matrix[row][column] = float(axis[column]);
        matrix[row++][3] = float(-Dot(axis, GetEye()));
    }
    return matrix;
}

C4x4TMatrix<float> CViewCamera::GetProjection(double aspect) const {
    const double middle = Dot(GetEye() - m_middle, GetBack()), reach = 1.1 * m_radius;
    const double nearest = std::max(middle - reach, m_distance / 100), farthest = std::max(middle + reach, 2 * nearest);
    C4x4TMatrix<float> matrix(false);
    matrix.SetScale(1 / (kSlope * aspect), 1 / kSlope, (nearest + farthest) / (nearest - farthest));
    matrix[2][3] = float(2 * nearest * farthest / (nearest - farthest));
    matrix[3][2] = -1;
    return matrix;
}

CViewCamera::Point CViewCamera::GetRight() const { return {std::cos(m_heading), 0, -std::sin(m_heading)}; }

CViewCamera::Point CViewCamera::GetBack() const {
    return {std::sin(m_heading) * std::cos(m_elevation), std::sin(m_elevation), std::cos(m_heading) * std::cos(m_elevation)};
}
