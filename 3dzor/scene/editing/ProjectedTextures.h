#pragma once

class C3DGeomObject;
class C3DScene;

// A texture is projected in its object's own coordinates, and slides when the points take in a transformation.
// `C3DScene::GenerateUVW` holds it in place by storing its coordinates.

bool HasProjectedTexture(const C3DGeomObject& object, const C3DScene& scene);

/// Before the scene is converted to global coordinates: stores the coordinates of all projected textures if one of them
/// would slide, and says whether it did.
bool PinProjectedTextures(C3DScene& scene);
