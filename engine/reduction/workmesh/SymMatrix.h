#pragma once

#include "3dzor/mesh/math/Point.h"
#include "engine/reduction/workmesh/SmallVector.h"

/// The squared distances to a set of planes as a function of position: a symmetric 4x4 matrix, its upper triangle row
/// by row. For the plane ax + by + cz + d = 0 it holds aa, ab, ac, ad, bb, bc, bd, cc, cd, dd.
class CSymMatrix {
public:
    double q[10];

    void Init() { *this = CSymMatrix{}; }
    /// Becomes the quadric of that one plane.
    void ComputeErrorQuadric(const C4DVector& plane) {
        Init();
        AddPlane(plane.x, plane.y, plane.z, plane.w);
    }
    void AddPlane(double a, double b, double c, double d) {
        q[0] += a * a, q[1] += a * b, q[2] += a * c, q[3] += a * d;
        q[4] += b * b, q[5] += b * c, q[6] += b * d;
        q[7] += c * c, q[8] += c * d;
        q[9] += d * d;
    }
    /// Of planes with unit normals; one with a longer normal counts by its square.
    double CountPlanes() const { return q[0] + q[4] + q[7]; }
    CSymMatrix& operator+=(const CSymMatrix& other) {
        for (int i = 0; i < 10; ++i) q[i] += other.q[i];
        return *this;
    }
    CSymMatrix& operator-=(const CSymMatrix& other) {
        for (int i = 0; i < 10; ++i) q[i] -= other.q[i];
        return *this;
    }
    CSymMatrix& operator*=(double factor) {
        for (double& entry : q) entry *= factor;
        return *this;
    }
    bool operator==(const CSymMatrix&) const = default;

    /// An entry of the full matrix; 0 outside it.
    double operator()(int row, int column) const {
        constexpr int kEntries[4][4] = {{0, 1, 2, 3}, {1, 4, 5, 6}, {2, 5, 7, 8}, {3, 6, 8, 9}};
        return unsigned(row) < 4 && unsigned(column) < 4 ? q[kEntries[row][column]] : 0;
    }
    /// The upper left 3x3 part times a vector.
    TSmallVector<double> Times(const TSmallVector<double>& v) const {
        return {q[0] * v.x + q[1] * v.y + q[2] * v.z, q[1] * v.x + q[4] * v.y + q[5] * v.z,
                q[2] * v.x + q[5] * v.y + q[7] * v.z};
    }
    void Mult(C3DTVector<double>& out, const C3DTVector<double>& v) const {
        const TSmallVector<double> product = Times({v.x, v.y, v.z});
        out = {product.x, product.y, product.z};
    }
    /// The upper three rows times a position, which is first divided by what the last row makes of it, if that is
    /// positive.
    void OldMult(C3DTVector<float>& out, const C3DTVector<float>& v) const {
        const double w = q[3] * v.x + q[6] * v.y + q[8] * v.z + q[9], divisor = w > 1e-15 ? w : 1;
        C3DTVector<double> product;
        Mult(product, {float(v.x / divisor), float(v.y / divisor), float(v.z / divisor)});
        out = {product.x + q[3], product.y + q[6], product.z + q[8]};
    }
};

/// The error of a quadric at a position. Number is double or a vector of doubles.
template <class Number> Number QuadricError(const Number* q, Number x, Number y, Number z) {
    return x * (q[0] * x + 2.0 * (q[1] * y + q[2] * z + q[3])) + y * (q[4] * y + 2.0 * (q[5] * z + q[6])) +
           z * (q[7] * z + 2.0 * q[8]) + q[9];
}
