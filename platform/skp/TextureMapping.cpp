#include "platform/skp/TextureMapping.h"

#include <algorithm>
#include <numeric>

namespace skp {
namespace {

/// The axes of the plane in which a texture is laid out.
std::pair<Vector, Vector> GetAxes(const Vector& normal) {
    constexpr double kVertical = 1e-6;
    const Vector n = Normalized(normal);
    const Vector x =
        n.x * n.x + n.y * n.y < kVertical ? Vector{n.z < 0 ? -1.0 : 1.0, 0, 0} : Normalized({-n.y, n.x, 0});
    return {x, Cross(n, x)};
}

Vector operator*(const Vector& row, const Matrix3& m) { return m[0] * row.x + m[1] * row.y + m[2] * row.z; }

/// All zeros when there is none.
Matrix3 Inverse(const Matrix3& m) {
    const Vector a = Cross(m[1], m[2]), b = Cross(m[2], m[0]), c = Cross(m[0], m[1]);
    const double determinant = Dot(m[0], a), s = determinant != 0 ? 1 / determinant : 0;
    return {Vector{a.x, b.x, c.x} * s, Vector{a.y, b.y, c.y} * s, Vector{a.z, b.z, c.z} * s};
}

/// Three corners that lie far apart and far from a line, so that rounding does the least harm.
std::array<size_t, 3> PickTriangle(std::span<const Vector> corners) {
    const auto farthest = [&](const auto& measure) {
        return size_t(std::ranges::max_element(corners, {}, measure) - corners.begin());
    };
    const size_t second = farthest([&](const Vector& p) { return Length(p - corners[0]); });
    const Vector side = corners[second] - corners[0];
    return {0, second, farthest([&](const Vector& p) { return Length(Cross(side, p - corners[0])); })};
}

bool Fits(const CUVHelper& helper, std::span<const Vector> corners, std::span<const UV> uvs) {
    // Less than a pixel of a large texture, and what single precision takes from coordinates many tiles away.
    const auto isNear = [](double a, double b) { return std::abs(a - b) <= 1e-4 + 1e-6 * std::abs(b); };
    for (size_t i = 0; i < corners.size(); i++) {
        const std::optional<UV> uv = helper.GetUV(corners[i]);
        if (!uv || !isNear(uv->u, uvs[i].u) || !isNear(uv->v, uvs[i].v)) return false;
    }
    return true;
}

std::optional<Mapping> Fit(const Vector& normal, std::span<const Vector> corners, std::span<const UV> uvs,
                           const Texture& texture) {
    const auto axes = GetAxes(normal);
    const auto inPlane = [&](size_t i) { return Vector{Dot(corners[i], axes.first), Dot(corners[i], axes.second), 1}; };
    const auto inTexture = [&](size_t i) { return Vector{uvs[i].u * texture.width, uvs[i].v * texture.height, 1}; };
    const auto [a, b, c] = PickTriangle(corners);
    const Matrix3 plane = {inPlane(a), inPlane(b), inPlane(c)};
    const Matrix3 fromTexture = Inverse({inTexture(a), inTexture(b), inTexture(c)});
    const auto solve = [&](const Vector& weights) {
        const Matrix3 weighted = {plane[0] * weights.x, plane[1] * weights.y, plane[2] * weights.z};
        const Mapping mapping{Mapping::POSITIONED,
                              {fromTexture[0] * weighted, fromTexture[1] * weighted, fromTexture[2] * weighted}};
        return Fits({normal, mapping, texture}, corners, uvs) ? std::optional(mapping) : std::nullopt;
    };
    const std::optional<Mapping> affine = solve({1, 1, 1});
    if (affine || corners.size() != 4) return affine;

    // In perspective the fourth corner fits too, unless the horizon would then run through the face.
    const size_t d = 0 + 1 + 2 + 3 - a - b - c;
    if (d > 3) return {};
    const Vector from = inTexture(d) * fromTexture, to = inPlane(d) * Inverse(plane);
    if (!(from.x * to.x > 0 && from.y * to.y > 0 && from.z * to.z > 0)) return {};
    return solve({to.x / from.x, to.y / from.y, to.z / from.z});
}

}

CUVHelper::CUVHelper(const Vector& normal, const Mapping& mapping, const Texture& texture)
    : m_toTexture(mapping.flags & Mapping::POSITIONED ? Inverse(mapping.matrix) : Mapping().matrix),
      m_width(texture.width), m_height(texture.height) {
    std::tie(m_xAxis, m_yAxis) = GetAxes(mapping.flags & Mapping::PROJECTED ? mapping.direction : normal);
}

CUVHelper::CUVHelper(const Model& model, const Face& face, Side side, const Texture& texture)
    : CUVHelper(face.normal, face.mappings == kNone ? Mapping() : model.mappings[face.mappings][side], texture) {}

std::optional<UV> CUVHelper::GetUV(const Vector& point) const {
    const auto [u, v, q] = Vector{Dot(point, m_xAxis), Dot(point, m_yAxis), 1} * m_toTexture;
    if (q * m_width == 0 || q * m_height == 0) return {};
    const UV uv{u / (q * m_width), v / (q * m_height)};
    return IsUsable(uv.u) && IsUsable(uv.v) ? std::optional(uv) : std::nullopt;
}

std::optional<Mapping> FitMapping(const Vector& normal, std::span<const Vector> corners, std::span<const UV> uvs,
                                  const Texture& texture) {
    const std::optional<Mapping> mapping = Fit(normal, corners, uvs, texture);
    if (mapping) return mapping;
    // All corners may lie on one point of the texture, as on a palette, or on a line. No mapping does that, but one
    // that spreads them by less than a pixel shows the same. It does so to one side, as the point may be where a pixel
    // or the whole picture ends.
    constexpr double kSpread = 5e-5;
    const auto [x, y] = GetAxes(normal);
    const Vector middle = std::accumulate(corners.begin(), corners.end(), Vector()) * (1.0 / double(corners.size()));
    double size = 0;
    for (const Vector& corner : corners) size = std::max(size, Length(corner - middle));
    std::vector<UV> spread(uvs.begin(), uvs.end());
    for (size_t i = 0; i < corners.size(); i++) {
        const Vector offset = (corners[i] - middle) * (1 / size);
        spread[i].u += kSpread * (1 + Dot(offset, x));
        spread[i].v += kSpread * (1 + Dot(offset, y));
    }
    return Fit(normal, corners, spread, texture);
}

}
