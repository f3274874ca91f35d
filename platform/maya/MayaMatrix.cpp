/*
 * Does the arithmetic of affine transformations stored as four rows of three numbers, the last row
 * being the shift; the fourth column is implied as 0, 0, 0, 1. Because points are rows, products
 * read from left to right in the order they apply. The determinant, the inverse and the matrix for
 * normals all build on GetCofactor.
 */
#include "platform/maya/MayaMatrix.h"

#include <cmath>

namespace {

double GetCofactor(const CMayaMatrix& a, int row, int column) {
    // Taking the indices round in a circle brings the sign along: row 0 and column 1 give m[1][2]
    // * m[2][0] - m[1][0] * m[2][2], which is already negated.
    const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
    return a.m[r1][c1] * a.m[r2][c2] - a.m[r1][c2] * a.m[r2][c1];
}

}

CMayaMatrix CMayaMatrix::Shift(const MayaVector& by) { return {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {by.x, by.y, by.z}}}; }

CMayaMatrix CMayaMatrix::Scale(const MayaVector& by) { return {{{by.x, 0, 0}, {0, by.y, 0}, {0, 0, by.z}, {}}}; }

CMayaMatrix CMayaMatrix::Shear(const MayaVector& by) { return {{{1, 0, 0}, {by.x, 1, 0}, {by.y, by.z, 1}, {}}}; }

CMayaMatrix CMayaMatrix::Turn(const MayaVector& angles, int order) {
    constexpr int kAxes[6][3] = {{0, 1, 2}, {1, 2, 0}, {2, 0, 1}, {0, 2, 1}, {1, 0, 2}, {2, 1, 0}};
    CMayaMatrix all;
    for (const int axis : kAxes[order >= 0 && order < 6 ? order : 0]) {
        const int a = (axis + 1) % 3, b = (axis + 2) % 3;
        CMayaMatrix one;
        one.m[a][a] = one.m[b][b] = std::cos(angles[axis]);
        one.m[a][b] = std::sin(angles[axis]);
        one.m[b][a] = -one.m[a][b];
        all = all * one;
    }
    return all;
}

CMayaMatrix CMayaMatrix::TurnYTo(const MayaVector& direction) {
    const auto [x, y, z] = Normalized(direction);
    // On the y axis itself k would divide by 0. Straight down takes a half turn about x, and a
    // direction without length ends as the identity.
    if (x == 0 && z == 0) return y < 0 ? Scale({1, -1, -1}) : CMayaMatrix();
    // Towards (1, 0, 0), k is 1 and the rows become (0, -1, 0), (1, 0, 0) and (0, 0, 1).
    const double k = (1.0 - y) / (double(x) * x + double(z) * z);
    return {{{1 - k * x * x, -x, -k * x * z}, {x, y, z}, {-k * x * z, -z, 1 - k * z * z}, {}}};
}

CMayaMatrix CMayaMatrix::operator*(const CMayaMatrix& next) const {
    CMayaMatrix product;
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 3; column++)
            product.m[row][column] = m[row][0] * next.m[0][column] + m[row][1] * next.m[1][column] +
                                     m[row][2] * next.m[2][column] + (row == 3 ? next.m[3][column] : 0);
    return product;
}

double CMayaMatrix::GetDeterminant() const {
    return m[0][0] * GetCofactor(*this, 0, 0) + m[0][1] * GetCofactor(*this, 0, 1) + m[0][2] * GetCofactor(*this, 0, 2);
}

std::optional<CMayaMatrix> CMayaMatrix::GetInverse() const {
    const double determinant = GetDeterminant();
    if (!std::isnormal(determinant)) return std::nullopt;
    CMayaMatrix linear;
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++)
            linear.m[row][column] = GetCofactor(*this, column, row) / determinant;
    // Undoes the parts in reverse: first back by the shift, then the inverse of the rest.
    return Shift({-m[3][0], -m[3][1], -m[3][2]}) * linear;
}

CMayaMatrix CMayaMatrix::ForNormals() const {
    const double determinant = GetDeterminant();
    CMayaMatrix result;
    // Cofactors over the determinant are the inverse transposed, so Scale({2, 1, 1}) gives 0.5, 1,
    // 1. A matrix that flattens has no inverse, but its cofactors may still tell the normal.
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++)
            result.m[row][column] = GetCofactor(*this, row, column) / (determinant == 0 ? 1 : determinant);
    return result;
}

MayaFloat3 CMayaMatrix::Apply(const MayaFloat3& p) const {
    const auto along = [&](int i) { return float(p[0] * m[0][i] + p[1] * m[1][i] + p[2] * m[2][i] + m[3][i]); };
    return {along(0), along(1), along(2)};
}

double GetDistance(const MayaVector& a, const MayaVector& b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

MayaFloat3 Normalized(const MayaVector& v) {
    const double length = Length(v);
    if (!std::isnormal(length)) return {};
    return {float(v.x / length), float(v.y / length), float(v.z / length)};
}
