/*
 * Converts between the placement of a texture in Maya, given as repeat, offset and turn, and the
 * transformation of a material map. Reading sums up a translation from these numbers, and writing
 * takes the matrix of the map apart again. CanPlaceTexture tells whether a matrix can be split
 * that way; WriteTexturePlacement does not test this itself.
 */
#include "mayaconverter/conversion/TexturePlacement.h"

#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "platform/maya/MayaNode.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

/// The move that brings the middle of a texture back after a turn. Scenes have v pointing down.
C3DTVector<float> GetMoveToMiddle(double angle) {
    // Without a turn this is (0, 1), which a repeat of 1 cancels out in ReadTexturePlacement; at
    // 90 degrees it is (-1, 1).
    const double c = std::cos(angle), s = std::sin(angle);
    return {float((c - s - 1) / 2), float((c + s + 1) / 2), 0};
}

}

void ReadTexturePlacement(const CMayaNode& placement, CMaterialMap& map) {
    const auto get = [&](const std::string& name, double missing) {
        C3DTVector<float> pair(missing, missing, 1);
        placement.ForEachElement(name, 2, [&](size_t, const double* numbers) {
            pair = {float(numbers[0]), float(numbers[1]), 1};
        });
        // A number stored for one axis overrides the pair, and without either the default remains.
        pair.x = float(placement.GetNumber(name + 'u', pair.x));
        pair.y = float(placement.GetNumber(name + 'v', pair.y));
        return pair;
    };
    const C3DTVector<float> repeat = get("re", 1), offset = get("of", 0);
    const double angle = placement.GetNumber("r", 0) * placement.angleUnit;
    // The sum is not finite as soon as one of the numbers isn't, so a single test covers them all.
    const double sum = double(repeat.x) + repeat.y + offset.x + offset.y + angle;
    if (!std::isfinite(sum) || (repeat.x == 1 && repeat.y == 1 && offset.x == 0 && offset.y == 0 && angle == 0)) return;
    map.SetScale(0, repeat);
    map.SetTranslation(0, GetMoveToMiddle(angle) + C3DTVector<float>(offset.x, -offset.y - repeat.y, 0));
    if (angle != 0) map.SetRotation(0, CQuaternion({0, 0, 1}, angle));
}

bool CanPlaceTexture(const CMaterialMap& map) {
    const C4x4TMatrix<float> m = GetTextureMatrix(map, 0);
    const double u = std::hypot(m[0][0], m[1][0]), v = std::hypot(m[0][1], m[1][1]);
    // The two columns must be at right angles, as repeat and turn can't express a shear. The
    // tolerance is relative to their lengths, so the size of the texture doesn't matter.
    return std::abs(double(m[0][0]) * m[0][1] + double(m[1][0]) * m[1][1]) <= 1e-5 * u * v && u > 0;
}

void WriteTexturePlacement(const CMaterialMap& map, CMayaNode& placement) {
    const C4x4TMatrix<float> m = GetTextureMatrix(map, 0);
    // Turning back by the angle of the first column leaves the repeats. The one for u is never
    // negative, so a mirrored texture shows in the sign of the one for v.
    const double angle = std::atan2(-m[1][0], m[0][0]), c = std::cos(angle), s = std::sin(angle);
    const C3DTVector<float> move(c * m[0][3] - s * m[1][3], s * m[0][3] + c * m[1][3], 0);
    const C3DTVector<float> offset = move - GetMoveToMiddle(angle);
    placement.SetNumber("reu", c * m[0][0] - s * m[1][0]);
    const double repeatV = s * m[0][1] + c * m[1][1];
    placement.SetNumber("rev", repeatV);
    placement.SetNumber("ofu", offset.x);
    // Solves the sum in ReadTexturePlacement for the offset: there y is -ofv - rev once the move
    // to the middle is taken off.
    placement.SetNumber("ofv", -repeatV - offset.y);
    placement.SetNumber("r", angle / kDegree);
}
