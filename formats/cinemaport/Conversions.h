#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "platform/c4d/Matrix.h"
#include "zortools/foundation/text/Units.h"

#include <cmath>
#include <cstdint>

/// Between the values of documents and those of scenes. No axes are exchanged here.
namespace cinema {

using CMatrix = C4x4TMatrix<float>;

CMatrix ToScene(const c4d::Matrix& matrix);
c4d::Matrix ToDocument(const CMatrix& matrix);
inline C3DTPoint<float> ToScene(const c4d::Vector& v) { return {v.x, v.y, v.z}; }
inline c4d::Vector ToDocument(const C3DTPoint<float>& p) { return {p.x, p.y, p.z}; }
bool IsFinite(const CMatrix& matrix);

/// 0 for what a float cannot hold.
inline float ToFinite(double value) { return std::isfinite(float(value)) ? float(value) : 0; }

/// Unknown units become undefined ones.
_UNIT_MODE ToSceneUnit(int32_t unit);
int32_t ToDocumentUnit(_UNIT_MODE unit);

}
