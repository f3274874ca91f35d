/*
 * Converts rotations between angles, matrices and quaternions, and reads or sets the placement of
 * a texture. Angles are in radians and turn about the axes in a given order. Where a map's matrix
 * says more than its keys, the placement is won back by splitting that matrix into rotation and
 * scale.
 */
#include "formats/formatpack/iff/Placement.h"

#include "3dzor/scene/materials/MaterialMap.h"

namespace {

C3DTVector<float> GetAxis(int axis) { return {int(axis == 0), int(axis == 1), int(axis == 2)}; }

}

C4x4TMatrix<float> GetRotationMatrix(const IffVector& angles, const IffAxisOrder& order) {
    C4x4TMatrix<float> matrix, turn;
    // Angles are stored by axis, not by position in the order: {1, 0, 2} applies `angles[1]`
    // first, then `angles[0]`.
    for (const int axis : order) {
        turn.SetRotation(-double(angles[axis]), GetAxis(axis)); // which turns clockwise
        matrix *= turn;
    }
    return matrix;
}

CQuaternion GetRotationQuaternion(const IffVector& angles, const IffAxisOrder& order) {
    CQuaternion rotation;
    for (const int axis : order) rotation *= CQuaternion(GetAxis(axis), angles[axis]);
    return rotation;
}

IffVector GetRotationAngles(const C4x4TMatrix<float>& rotation, const IffAxisOrder& order) {
    const auto at = [&](int row, int column) { return double(rotation[row][column]); };
    const auto [i, j, k] = order;
    // 1 for the cyclic orders such as {0, 1, 2}, -1 for the others such as {1, 0, 2}, where the
    // sines change sign.
    const double sign = (i + 1) % 3 == j ? 1 : -1;
    // Never negative, so the middle angle stays within a quarter turn either way.
    const double cosine = std::hypot(at(i, i), at(i, j));
    // At a right angle the outer axes coincide, and the first takes the whole turn.
    const double first = cosine < 1e-6 ? std::atan2(sign * at(k, j), at(j, j)) : std::atan2(-sign * at(j, k), at(k, k));
    // The last is what remains without the first, so that their errors cancel.
    const double c = std::cos(first), s = sign * std::sin(first);
    IffVector angles;
    // Adding 0.0 turns a negative zero into a plain one.
    angles[i] = float(first + 0.0);
    angles[j] = float(std::atan2(sign * at(i, k), cosine) + 0.0);
    angles[k] = float(std::atan2(sign * (c * at(j, i) + s * at(k, i)), c * at(j, j) + s * at(k, j)) + 0.0);
    return angles;
}

IffVector GetRotationAngles(const CQuaternion& rotation, const IffAxisOrder& order) {
    return GetRotationAngles(C4x4TMatrix<float>(rotation).Transposed(), order);
}

bool SplitRotationAndScale(const C4x4TMatrix<float>& matrix, C4x4TMatrix<float>& rotation, IffVector& scale) {
    constexpr double kRoundingOfCosine = 2e-6;
    rotation.SetIdentity();
    for (int axis = 0; axis < 3; axis++) {
        const C3DTVector<float> column = matrix.GetColumn(axis);
        // A mirrored matrix gets its minus in z: the diagonal 2, 3, -4 gives these as scale and no
        // rotation.
        scale[axis] = float(axis == 2 && matrix.Determinant() < 0 ? -column.Length() : column.Length());
        // Refuses 0, infinity and NaN before the division. After false, `rotation` and `scale` may
        // be half filled.
        if (!std::isnormal(scale[axis])) return false;
        rotation.SetColumn(axis, column / scale[axis]);
    }
    // Columns that aren't at right angles mean shear, which a rotation and a scale can't express.
    for (int axis = 0; axis < 3; axis++)
        if (std::abs(Dot(rotation.GetColumn(axis), rotation.GetColumn((axis + 1) % 3))) > kRoundingOfCosine)
            return false;
    return true;
}

TexturePlacement TexturePlacement::Of(const CMaterialMap& map) {
    TexturePlacement placement;
    map.GetRotation(0, placement.rotation);
    map.GetTranslation(0, placement.translation);
    map.GetScale(0, placement.scale);

    CMaterialMap plain;
    placement.ApplyTo(plain);
    C4x4TMatrix<float> whole, ofKeys, rotation;
    map.GetMatrix(0, whole);
    plain.GetMatrix(0, ofKeys);
    IffVector scale;
    // The keys stand if they explain the matrix by themselves, or if it can't be split.
    if (whole == ofKeys || !SplitRotationAndScale(whole, rotation, scale)) return placement;
    return {CQuaternion(rotation), {whole.GetColumn(3), rotation.Transposed()}, {scale[0], scale[1], scale[2]}};
}

void TexturePlacement::ApplyTo(CMaterialMap& map) const {
    map.SetScale(0, scale);
    map.SetTranslation(0, translation);
    map.SetRotation(0, rotation);
}
