#pragma once

#include "platform/core/Vector.h"

#include <optional>

namespace c4d {

/// Axes are left-handed, with y up.
using ::Vector;

/// Maps p to offset + x * p.x + y * p.y + z * p.z. A * B applies B first.
struct Matrix {
    Vector offset, x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

    Vector Turn(const Vector& v) const { return x * v.x + y * v.y + z * v.z; }
    Matrix operator*(const Matrix& m) const { return {offset + Turn(m.offset), Turn(m.x), Turn(m.y), Turn(m.z)}; }
};

/// How files store a matrix: scaled, then turned, then moved.
struct Placement {
    Vector position, scale{1, 1, 1};
    Vector rotation; ///< heading, pitch and bank in radians

    Matrix ToMatrix() const;
    /// A placement cannot shear. For a matrix that does, `remainder` receives what must be applied before it.
    static Placement Of(const Matrix& matrix, std::optional<Matrix>& remainder);
};

}
