/*
 * Converts rotations between quaternions, matrices, axis with angle, and heading, pitch and bank,
 * and chains and blends them. In a product the right-hand factor turns first, so the heading
 * stands last in the constructor. Slerp expects length one; axis and angles can be read at other
 * lengths above zero too.
 */
#include "3dzor/mesh/math/Quaternion.h"

#include <algorithm>
#include <numbers>

CQuaternion::CQuaternion(double heading, double pitch, double bank) {
    *this = CQuaternion({0, 0, 1}, bank) * CQuaternion({1, 0, 0}, pitch) * CQuaternion({0, 1, 0}, heading);
}

CQuaternion& CQuaternion::operator=(const C4x4TMatrix<float>& from) {
    C4x4TMatrix<float> m = from;
    m.RemoveScale();
    // Without scale, trace + 1 is 4 * w * w, so root is 2w and each difference is 4w times a
    // component. Near a half turn w nears zero and would magnify rounding, hence the other way
    // below.
    if (const double trace = double(m[0][0]) + m[1][1] + m[2][2]; trace > 0) {
        const double root = std::sqrt(trace + 1), f = 0.5 / root;
        x = float((m[1][2] - m[2][1]) * f);
        y = float((m[2][0] - m[0][2]) * f);
        z = float((m[0][1] - m[1][0]) * f);
        w = float(root / 2);
        return *this;
    }
    // Solves for the largest of x, y and z first, to divide by the largest number. A half turn
    // about z has the diagonal -1, -1, 1: i is 2, root is sqrt(4) = 2, z is 1 and w is 0.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double root = std::sqrt(std::max(0.0, double(m[i][i]) - m[j][j] - m[k][k] + 1));
    const double f = root != 0 ? 0.5 / root : 0;
    (*this)[i] = float(root / 2);
    (*this)[j] = float((m[i][j] + m[j][i]) * f);
    (*this)[k] = float((m[i][k] + m[k][i]) * f);
    w = float((m[j][k] - m[k][j]) * f);
    return *this;
}

bool CQuaternion::operator==(const CQuaternion& q) const {
    return std::equal(ValPtr(), ValPtr() + 4, q.ValPtr(), [](float a, float b) { return std::abs(a - b) <= 1e-6f; });
}

CQuaternion CQuaternion::operator*(const CQuaternion& q) const {
    const double ax = x, ay = y, az = z, aw = w;
    return {float(aw * q.x + ax * q.w + ay * q.z - az * q.y), float(aw * q.y + ay * q.w + az * q.x - ax * q.z),
            float(aw * q.z + az * q.w + ax * q.y - ay * q.x), float(aw * q.w - ax * q.x - ay * q.y - az * q.z)};
}

void CQuaternion::SetAxisAngle(const C3DTVector<float>& axis, double angle) {
    const double length = axis.Length();
    const double s = std::sin(angle / 2) / (length > 1e-15 ? length : 1);
    *this = {float(axis.x * s), float(axis.y * s), float(axis.z * s), float(std::cos(angle / 2))};
}

bool CQuaternion::GetAxisAngle(C3DTVector<float>& axis, double& angle) const {
    const double sine = std::sqrt(double(x) * x + double(y) * y + double(z) * z);
    // Negated so that NaN fails too; the second test catches all zeros, where 0 >= 0 holds.
    if (!(sine >= 1e-6 * Magnitude()) || sine == 0) {
        axis = {1, 0, 0};
        angle = 0;
        return false;
    }
    axis = {x / sine, y / sine, z / sine};
    angle = 2 * std::atan2(sine, double(w));
    return true;
}

bool CQuaternion::IsValid() const {
    C3DTVector<float> axis;
    double angle;
    return GetAxisAngle(axis, angle);
}

void CQuaternion::GetHPBAngles(double& heading, double& pitch, double& bank) const {
    const double qx = x, qy = y, qz = z, qw = w;
    const double pole = qy * qz + qx * qw, n = qx * qx + qy * qy + qz * qz + qw * qw;
    // Near straight up or down only the sum or difference of heading and bank can be told, so the
    // heading takes it all. This begins at a sine of 0.998, a pitch of about 86.4 degrees.
    if (std::abs(pole) > 0.499 * n) {
        const double sign = pole > 0 ? 1 : -1;
        heading = sign * 2 * std::atan2(qz, qw);
        pitch = sign * std::numbers::pi / 2;
        bank = 0;
        return;
    }
    heading = std::atan2(2 * qy * qw - 2 * qz * qx, qz * qz - qy * qy - qx * qx + qw * qw);
    pitch = std::asin(2 * pole / n);
    bank = std::atan2(2 * qz * qw - 2 * qy * qx, qy * qy - qz * qz - qx * qx + qw * qw);
}

CQuaternion CQuaternion::Slerp(const CQuaternion& a, const CQuaternion& b, float t) {
    const double dot = double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z + double(a.w) * b.w;
    double ka = 1 - t, kb = t;
    if (1 - std::abs(dot) > 1e-6) { // else nearly equal: a straight line will do
        const double theta = std::acos(std::abs(dot));
        ka = std::sin((1 - t) * theta) / std::sin(theta);
        kb = std::sin(t * theta) / std::sin(theta);
    }
    // q and -q are one rotation, so b changes sign when that is the shorter way.
    return a * ka + b * (dot < 0 ? -kb : kb);
}
