#pragma once

#include "3dzor/mesh/math/Matrix.h"

/// A rotation: (axis * sin(angle / 2), cos(angle / 2)), angles in radians.
struct CQuaternion {
    float x = 0, y = 0, z = 0, w = 1;

    CQuaternion() = default;
    CQuaternion(float ax, float ay, float az, float aw) : x(ax), y(ay), z(az), w(aw) {}
    explicit CQuaternion(const float* xyzw) : x(xyzw[0]), y(xyzw[1]), z(xyzw[2]), w(xyzw[3]) {}
    CQuaternion(const C3DTVector<float>& axis, double angle) { SetAxisAngle(axis, angle); }
    /// Rotation about y by the heading, then about x by the pitch, then about z by the bank.
    CQuaternion(double heading, double pitch, double bank);
    explicit CQuaternion(const C4x4TMatrix<float>& m) { *this = m; }

    CQuaternion& operator=(const C3DTVector<float>& v) { return *this = CQuaternion(v.x, v.y, v.z, 0); }
    /// The rotation of a matrix, its scale removed.
    CQuaternion& operator=(const C4x4TMatrix<float>& m);

    /// Each component within 1e-6.
    bool operator==(const CQuaternion& q) const;
    float& operator[](int i) { return ValPtr()[i]; }
    float operator[](int i) const { return ValPtr()[i]; }
    float* ValPtr() { return &x; }
    const float* ValPtr() const { return &x; }

    CQuaternion operator*(const CQuaternion& q) const;
    CQuaternion& operator*=(const CQuaternion& q) { return *this = *this * q; }
    CQuaternion operator*(double s) const { return {float(x * s), float(y * s), float(z * s), float(w * s)}; }
    CQuaternion operator/(double s) const { return {float(x / s), float(y / s), float(z / s), float(w / s)}; }
    CQuaternion operator+(const CQuaternion& q) const { return {x + q.x, y + q.y, z + q.z, w + q.w}; }

    double MagnitudeSquared() const { return x * x + y * y + z * z + w * w; }
    double Magnitude() const { return std::sqrt(MagnitudeSquared()); }
    void Normalize() { *this = *this / Magnitude(); }

    void SetAxisAngle(const C3DTVector<float>& axis, double angle);
    /// False, with angle 0 and axis (1, 0, 0), for a null rotation.
    bool GetAxisAngle(C3DTVector<float>& axis, double& angle) const;
    bool IsValid() const;
    /// The three angles of the constructor above.
    void GetHPBAngles(double& heading, double& pitch, double& bank) const;

    /// Turns further: the new rotation applies after the present one.
    void Rotate(const CQuaternion& q) { *this = q * *this; }
    void Rotate(const C3DTVector<float>& axis, double angle) { Rotate(CQuaternion(axis, angle)); }

    /// From a (t = 0) to b (t = 1) along the shorter arc.
    static CQuaternion Slerp(const CQuaternion& a, const CQuaternion& b, float t);
};
