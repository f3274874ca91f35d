/*
 * Converts between a matrix and the position, scale and angles that files store. The way back
 * first finds three axes at right angles, then expresses the matrix in them; what doesn't fit into
 * a scale is returned as a remainder.
 */
#include "platform/c4d/Matrix.h"

#include <cmath>

namespace c4d {
namespace {

constexpr double kRightAngleTolerance = 1e-6; // of the cosine: matrices come from floats

/// The first of the directions that is not (nearly) the unit vector `away`, at a right angle to it and of length 1.
Vector FirstDirection(std::initializer_list<Vector> directions, const Vector& away = {}) {
    // A zero vector fails the strict comparison and is passed over. Both callers end their lists
    // with unit axes, of which one always fits.
    for (const Vector& direction : directions) {
        const Vector rest = direction + away * -Dot(direction, away);
        if (Length(rest) > Length(direction) * kRightAngleTolerance) return rest * (1 / Length(rest));
    }
    return {};
}

Vector GetAngles(const Vector& x, const Vector& y, const Vector& z) {
    // In heading * pitch * bank, z is (-sin h cos p, sin p, cos h cos p), from which heading and
    // pitch are read.
    const double level = std::hypot(z.x, z.z), pitch = std::atan2(z.y, level);
    if (level < 1e-9) return {std::atan2(x.z, x.x), pitch, 0}; // heading and bank turn about one axis
    return {std::atan2(-z.x, z.z), pitch, std::atan2(-x.y, y.y)};
}

}

Matrix Placement::ToMatrix() const {
    const auto [h, p, b] = rotation;
    const Matrix heading{position, {std::cos(h), 0, std::sin(h)}, {0, 1, 0}, {-std::sin(h), 0, std::cos(h)}};
    const Matrix pitch{{}, {1, 0, 0}, {0, std::cos(p), -std::sin(p)}, {0, std::sin(p), std::cos(p)}};
    const Matrix bank{{}, {std::cos(b), -std::sin(b), 0}, {std::sin(b), std::cos(b), 0}, {0, 0, 1}};
    return heading * pitch * bank * Matrix{{}, {scale.x, 0, 0}, {0, scale.y, 0}, {0, 0, scale.z}};
}

Placement Placement::Of(const Matrix& m, std::optional<Matrix>& remainder) {
    const Vector x = FirstDirection({m.x, Cross(m.y, m.z), {1, 0, 0}});
    const Vector y = FirstDirection({m.y, Cross(m.z, x), {0, 1, 0}, {0, 0, 1}}, x);
    const Vector z = Cross(x, y);
    const auto unturn = [&](const Vector& v) { return Vector{Dot(v, x), Dot(v, y), Dot(v, z)}; };
    const Matrix rest{{}, unturn(m.x), unturn(m.y), unturn(m.z)};
    const auto leans = [](const Vector& axis, double a, double b) {
        return std::hypot(a, b) > Length(axis) * kRightAngleTolerance;
    };
    // x needs no test, since the first axis was taken from it. With y = (1, 1, 0) and the other
    // axes plain, `rest.y.x` is 1 and the matrix shears.
    const bool shears = leans(m.y, rest.y.x, rest.y.z) || leans(m.z, rest.z.x, rest.z.y);
    remainder = shears ? std::optional(rest) : std::nullopt;
    // For a shear the remainder carries the scale too, so the scale here must be 1 or it would
    // apply twice. A mirrored matrix gives a negative scale, for z is always built from x and y.
    return {m.offset, shears ? Vector{1, 1, 1} : Vector{rest.x.x, rest.y.y, rest.z.z}, GetAngles(x, y, z)};
}

}
