#pragma once

#include "3dzor/mesh/math/Quaternion.h"

/// An affine matrix taken apart: M = T U^-1 K U Q F.
struct _MatrixDecomposition {
    C3DTVector<float> translation; // T
    C3DTVector<float> scale;       // K: stretch factors along the stretch axes
    CQuaternion rotation;          // Q
    CQuaternion scaleRotation;     // U: turns the stretch axes onto x, y, z
    double determinantSign = 1;    // F: -1 for a mirroring matrix
};

void Decompose(const C4x4TMatrix<float>& m, _MatrixDecomposition& parts);
/// The identity when the parts give no matrix.
C4x4TMatrix<float> Recompose(const _MatrixDecomposition& parts);

/// The matrix seen in axes swapped by an axis-swap code (see GetXYZSwap): rows and columns change.
C4x4TMatrix<float> AdjustMatrix(unsigned code, const C4x4TMatrix<float>& m);
/// The matrix with its columns and its translation swapped by an axis-swap code.
C4x4TMatrix<float> SwapMatrix(unsigned code, const C4x4TMatrix<float>& m);
