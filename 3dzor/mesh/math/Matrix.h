#pragma once

#include "3dzor/mesh/math/Point.h"

struct CQuaternion;

/// A 4 x 4 matrix, m[row][column], applied to points as columns: p' = M p, translation in the last column. A * B
/// applies B first.
template <class T> class C4x4TMatrix {
public:
    T m[4][4];

    explicit C4x4TMatrix(bool identity = true) : m{} {
        if (identity) SetIdentity();
    }
    explicit C4x4TMatrix(const CQuaternion& q) { *this = q; }
    /// The rotation of a quaternion.
    C4x4TMatrix& operator=(const CQuaternion& q);

    T* operator[](int row) { return m[row]; }
    const T* operator[](int row) const { return m[row]; }

    C4x4TMatrix operator*(const C4x4TMatrix& other) const;
    C4x4TMatrix& operator*=(const C4x4TMatrix& other) { return *this = *this * other; }
    bool operator==(const C4x4TMatrix& other) const;

    void SetIdentity();
    /// Every element within 0.005 of the identity's.
    bool IsIdentity() const;
    /// Of the upper 3 x 3 part; negative for a mirroring matrix.
    double Determinant() const;
    /// Inverse of an affine matrix; false, leaving `inverse` as it is, when there is none.
    bool GetInverse(C4x4TMatrix& inverse) const;
    C4x4TMatrix Transposed() const;

    C3DTVector<T> GetColumn(int column) const { return {m[0][column], m[1][column], m[2][column]}; }
    void SetColumn(int column, const C3DTVector<T>& v) { m[0][column] = v.x, m[1][column] = v.y, m[2][column] = v.z; }

    void SetTranslation(double x, double y, double z);
    void SetTranslation(const C3DTPoint<T>& p) { SetTranslation(p.x, p.y, p.z); }
    /// Sets the diagonal alone.
    void SetScale(double x, double y, double z) { m[0][0] = T(x), m[1][1] = T(y), m[2][2] = T(z); }
    void SetScale(const C3DTVector<T>& v) { SetScale(v.x, v.y, v.z); }
    /// this = this * diag(x, y, z, 1)
    void Scale(double x, double y, double z);
    void Scale(const C3DTVector<T>& v) { Scale(v.x, v.y, v.z); }
    /// Gives the columns the length 1; those without length stay.
    void RemoveScale();
    /// The rotation by an angle in radians about an axis. It turns clockwise seen from the axis' tip: the transpose of
    /// the usual formula, as the quaternions of this library do.
    void SetRotation(double angle, double x, double y, double z);
    void SetRotation(double angle, const C3DTVector<T>& axis) { SetRotation(angle, axis.x, axis.y, axis.z); }
    /// this = this * rotation
    void Rotate(double angle, double x, double y, double z);
};

/// Lengths of the transformed unit axes.
void GetMatrixScale(const C4x4TMatrix<float>& m, C3DTVector<float>& scale);

template <class T> inline void C3DTPoint<T>::MatrixTransform(const C4x4TMatrix<float>& m) {
    const double px = x, py = y, pz = z;
    Set(m[0][0] * px + m[0][1] * py + m[0][2] * pz + m[0][3], m[1][0] * px + m[1][1] * py + m[1][2] * pz + m[1][3],
        m[2][0] * px + m[2][1] * py + m[2][2] * pz + m[2][3]);
}
