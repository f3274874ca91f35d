#pragma once

#include "3dzor/mesh/math/Matrix.h"

class C3DScene;
class CMaterialMap;

/// What texture coordinates go through before they meet the picture, whose u runs to the right and v downwards. The
/// identity for a projected texture, as projecting has applied the transformation.
C4x4TMatrix<float> GetTextureMatrix(const CMaterialMap& map, int time);

/// Works the transformations of textures into the coordinates of the meshes, so that all textures lie as they did.
/// Where those of one material lie differently, the later ones get coordinates of their own. With `oneSet` they can't;
/// then the first, that of the colour, counts, and the result is false. Materials with extras of the format `kept` stay
/// as they are.
bool ApplyTextureTransforms(C3DScene& scene, bool oneSet, unsigned kept = 0);
