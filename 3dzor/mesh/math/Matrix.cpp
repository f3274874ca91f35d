/*
 * Does the arithmetic of affine 4 x 4 matrices: building them from a quaternion or an axis and
 * angle, multiplying, inverting and measuring scale. Sums and products are formed in double and
 * rounded to T when stored. Both rotation builders start from SetIdentity, so they wipe any
 * earlier translation. Scale and Rotate multiply on the right, so they act on a point before
 * whatever the matrix already did.
 */
#include "3dzor/mesh/math/Matrix.h"

#include "3dzor/mesh/math/Quaternion.h"

#include <algorithm>

namespace {

// Besides the determinant it returns the sum of the absolute products, which shows how much
// cancelled out: a determinant tiny against `magnitude` is only rounding error. GetInverse depends
// on this.
double Determinant3(const auto& m, double& magnitude) {
    const double products[6] = {double(m[0][0]) * m[1][1] * m[2][2],  double(m[0][1]) * m[1][2] * m[2][0],
                                double(m[0][2]) * m[1][0] * m[2][1],  -double(m[0][2]) * m[1][1] * m[2][0],
                                -double(m[0][1]) * m[1][0] * m[2][2], -double(m[0][0]) * m[1][2] * m[2][1]};
    double sum = 0;
    magnitude = 0;
    for (double product : products) {
        sum += product;
        magnitude += std::abs(product);
    }
    return sum;
}

}

template <class T> C4x4TMatrix<T>& C4x4TMatrix<T>::operator=(const CQuaternion& q) {
    const double x = q.x, y = q.y, z = q.z, w = q.w;
    // Dividing by the squared length lets a quaternion of any length but zero give a pure
    // rotation. For (0, 0, 2, 0), n is 1/4, so m[0][0] = -4/4 = -1 and m[2][2] = 1: a half turn
    // about z.
    const double n = 1 / (x * x + y * y + z * z + w * w);
    SetIdentity();
    m[0][0] = T((x * x - y * y - z * z + w * w) * n);
    m[1][1] = T((y * y - x * x - z * z + w * w) * n);
    m[2][2] = T((z * z - x * x - y * y + w * w) * n);
    m[0][1] = T(2 * (x * y + w * z) * n), m[1][0] = T(2 * (x * y - w * z) * n);
    m[0][2] = T(2 * (z * x - w * y) * n), m[2][0] = T(2 * (z * x + w * y) * n);
    m[1][2] = T(2 * (y * z + w * x) * n), m[2][1] = T(2 * (y * z - w * x) * n);
    return *this;
}

template <class T> C4x4TMatrix<T> C4x4TMatrix<T>::operator*(const C4x4TMatrix& other) const {
    // The product is built in a separate matrix, so operator*= may overwrite its own operand, even
    // in a *= a.
    C4x4TMatrix product(false);
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++) {
            double sum = 0;
            for (int k = 0; k < 4; k++) sum += double(m[r][k]) * other.m[k][c];
            product.m[r][c] = T(sum);
        }
    return product;
}

template <class T> bool C4x4TMatrix<T>::operator==(const C4x4TMatrix& other) const {
    for (int r = 0; r < 4; r++)
        if (!std::equal(m[r], m[r] + 4, other.m[r])) return false;
    return true;
}

template <class T> void C4x4TMatrix<T>::SetIdentity() {
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++) m[r][c] = T(r == c);
}

template <class T> bool C4x4TMatrix<T>::IsIdentity() const {
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            if (!(std::abs(m[r][c] - T(r == c)) <= T(0.005))) return false;
    return true;
}

template <class T> double C4x4TMatrix<T>::Determinant() const {
    double magnitude;
    return Determinant3(m, magnitude);
}

template <class T> bool C4x4TMatrix<T>::GetInverse(C4x4TMatrix& inverse) const {
    double magnitude;
    const double determinant = Determinant3(m, magnitude);
    // The first test catches zero and NaN. The second is relative, so a uniformly tiny but regular
    // matrix can still be inverted.
    if (!(std::abs(determinant) > 0) || std::abs(determinant) < 1e-15 * magnitude) return false;
    C4x4TMatrix result;
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++) {
            // Cyclic indices give each cofactor its sign without a separate factor. Storing it at
            // [c][r] transposes, as the inverse needs.
            const int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
            const double cofactor = double(m[r1][c1]) * m[r2][c2] - double(m[r1][c2]) * m[r2][c1];
            result.m[c][r] = T(cofactor / determinant);
        }
    // The new translation is minus the inverted 3 x 3 part times the old one: a scale of 2 with x
    // translation 6 gives 0.5 and -3. The bottom row stays that of the identity, whatever this
    // matrix holds there.
    for (int r = 0; r < 3; r++) {
        double sum = 0;
        for (int c = 0; c < 3; c++) sum -= double(result.m[r][c]) * m[c][3];
        result.m[r][3] = T(sum);
    }
    // Assigned only after the last read of m, so `inverse` may be this matrix itself.
    inverse = result;
    return true;
}

template <class T> C4x4TMatrix<T> C4x4TMatrix<T>::Transposed() const {
    C4x4TMatrix result(false);
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++) result.m[c][r] = m[r][c];
    return result;
}

template <class T> void C4x4TMatrix<T>::SetTranslation(double x, double y, double z) {
    m[0][3] = T(x), m[1][3] = T(y), m[2][3] = T(z), m[3][3] = 1;
}

template <class T> void C4x4TMatrix<T>::Scale(double x, double y, double z) {
    // All four rows are scaled, but column 3, the translation, is left out.
    for (auto& row : m) row[0] = T(row[0] * x), row[1] = T(row[1] * y), row[2] = T(row[2] * z);
}

template <class T> void C4x4TMatrix<T>::RemoveScale() {
    double factor[3];
    for (int c = 0; c < 3; c++) {
        const double length = GetColumn(c).Length();
        factor[c] = length > 0 ? 1 / length : 1;
    }
    Scale(factor[0], factor[1], factor[2]);
}

template <class T> void C4x4TMatrix<T>::SetRotation(double angle, double x, double y, double z) {
    const double length = std::sqrt(x * x + y * y + z * z);
    SetIdentity();
    // Without a usable angle or axis the result is the identity, which also avoids a division by
    // zero length.
    if (std::abs(angle) < 1e-15 || length < 1e-15) return;
    x /= length, y /= length, z /= length;
    const double c = std::cos(angle), s = std::sin(angle);
    m[0][0] = T(x * x + c * (1 - x * x)), m[1][1] = T(y * y + c * (1 - y * y)), m[2][2] = T(z * z + c * (1 - z * z));
    // A quarter turn about z has c = 0 and s = 1, so m[0][1] = 1 and m[1][0] = -1: the y axis goes
    // to x. The signs must match those of the quaternion assignment.
    m[0][1] = T(x * y * (1 - c) + z * s), m[1][0] = T(x * y * (1 - c) - z * s);
    m[0][2] = T(x * z * (1 - c) - y * s), m[2][0] = T(x * z * (1 - c) + y * s);
    m[1][2] = T(y * z * (1 - c) + x * s), m[2][1] = T(y * z * (1 - c) - x * s);
}

template <class T> void C4x4TMatrix<T>::Rotate(double angle, double x, double y, double z) {
    C4x4TMatrix rotation;
    rotation.SetRotation(angle, x, y, z);
    *this *= rotation;
}

// The member bodies are in this source file, so each element type in use needs its instantiation
// here.
template class C4x4TMatrix<float>;

void GetMatrixScale(const C4x4TMatrix<float>& m, C3DTVector<float>& scale) {
    // Lengths carry no sign: diag(-2, 3, 1) gives (2, 3, 1), and mirroring shows only in the
    // determinant.
    scale = {m.GetColumn(0).Length(), m.GetColumn(1).Length(), m.GetColumn(2).Length()};
}
