#pragma once

/// The squared distances to a set of planes as a function of position: a symmetric 4x4 matrix, its upper triangle row
/// by row. For the plane ax + by + cz + d = 0 it holds aa, ab, ac, ad, bb, bc, bd, cc, cd, dd.
class CSymMatrix {
public:
    double q[10];

    void Init() { *this = CSymMatrix{}; }
    void AddPlane(double a, double b, double c, double d) {
        q[0] += a * a, q[1] += a * b, q[2] += a * c, q[3] += a * d;
        q[4] += b * b, q[5] += b * c, q[6] += b * d;
        q[7] += c * c, q[8] += c * d;
        q[9] += d * d;
    }
    /// Of planes with unit normals.
    double CountPlanes() const { return q[0] + q[4] + q[7]; }
    CSymMatrix& operator+=(const CSymMatrix& other) {
        for (int i = 0; i < 10; ++i) q[i] += other.q[i];
        return *this;
    }
};

/// The error of a quadric at a position. Number is double or a vector of doubles.
template <class Number> Number QuadricError(const Number* q, Number x, Number y, Number z) {
    return x * (q[0] * x + 2.0 * (q[1] * y + q[2] * z + q[3])) + y * (q[4] * y + 2.0 * (q[5] * z + q[6])) +
           z * (q[7] * z + 2.0 * q[8]) + q[9];
}
