#pragma once

class C3DGeomObject;
class C3DScene;

// A texture is projected in its object's own coordinates, and slides when the points take in a transformation.

bool HasProjectedTexture(const C3DGeomObject& object, const C3DScene& scene);

/// Before the scene is converted to global coordinates: stores the coordinates of all projected textures
/// (`C3DScene::GenerateUVW`) if one of them would slide, and says whether it did. With `canMove` they move along
/// instead, as long as each can follow all of its objects.
bool PinProjectedTextures(C3DScene& scene, bool canMove = false);
