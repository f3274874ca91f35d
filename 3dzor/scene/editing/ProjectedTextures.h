#pragma once

class C3DGeomObject;
class C3DScene;

// A texture is projected in its object's own coordinates, and slides when the points take in a transformation.

bool HasProjectedTexture(const C3DGeomObject& object, const C3DScene& scene);

/// Before the scene is converted to global coordinates: moves the projected textures along. Where one can't follow all
/// of its objects, stores the coordinates of all (`C3DScene::GenerateUVW`) and returns true.
bool PinProjectedTextures(C3DScene& scene);
