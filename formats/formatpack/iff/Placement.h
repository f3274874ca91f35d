#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/math/Quaternion.h"
#include "formats/formatpack/iff/IffChunks.h"

class CMaterialMap;

inline IffVector ToIffVector(const C3DTPoint<float>& point) { return {point.x, point.y, point.z}; }
inline C3DTVector<float> FromIffVector(const IffVector& vector) { return {vector[0], vector[1], vector[2]}; }

/// Axes (0 to 2) in the order in which right-handed rotations about them are multiplied: the last acts first.
/// The angles that go with an order are always those about x, y and z.
using IffAxisOrder = std::array<int, 3>;

C4x4TMatrix<float> GetRotationMatrix(const IffVector& angles, const IffAxisOrder& order);
CQuaternion GetRotationQuaternion(const IffVector& angles, const IffAxisOrder& order);
/// The ways back, as exact at a right angle as elsewhere.
IffVector GetRotationAngles(const C4x4TMatrix<float>& rotation, const IffAxisOrder& order);
IffVector GetRotationAngles(const CQuaternion& rotation, const IffAxisOrder& order);

/// Takes a matrix without its translation apart into rotation x scale, a mirroring into a negative scale in z. False
/// for one that shears or flattens.
bool SplitRotationAndScale(const C4x4TMatrix<float>& matrix, C4x4TMatrix<float>& rotation, IffVector& scale);

/// Where a texture is projected from, in the terms of the scene's maps.
struct TexturePlacement {
    CQuaternion rotation;
    C3DTVector<float> translation, scale;

    /// With all that the map has besides these three, such as an exchange of axes, worked into them.
    static TexturePlacement Of(const CMaterialMap& map);
    void ApplyTo(CMaterialMap& map) const;
};

/// From the size of a projection to its scale, and back. Nothing stands for no change.
inline float GetReciprocal(float value) { return value == 0 ? 1 : 1 / value; }
