#pragma once

#include "3dzor/mesh/math/Point.h"

#include <vector>

class C3DGeomObject;
class C3DSceneNode;

// Each makes a new node, named after its shape, that carries a new mesh and belongs to no scene yet; the caller owns
// it. `withUV` adds texture coordinates under the channel's id. Segment, ring and row counts are at least 1.

C3DSceneNode* CreateCube(const C3DTPoint<float>& centre, double x, double y, double z, bool withUV, unsigned material,
                         unsigned channel);
/// Its poles lie on the y axis.
C3DSceneNode* CreateSphere(const C3DTPoint<float>& centre, double radius, int rings, int segments, bool withUV,
                           unsigned material, unsigned channel);
/// Its axis runs along y.
C3DSceneNode* CreateCylinder(const C3DTPoint<float>& centre, double radius, double height, unsigned segments,
                             unsigned rows, bool withCaps, bool withUV, unsigned material, unsigned channel);
/// Stands on its base, whose centre is given, along y.
C3DSceneNode* CreateCone(const C3DTPoint<float>& base, double radius, double height, unsigned segments, unsigned rows,
                         bool withUV, unsigned material, unsigned channel);
C3DSceneNode* CreatePlane(const C3DTPoint<float>& centre, const C3DTVector<float>& normal, double width, double length,
                          unsigned widthSegments, unsigned lengthSegments, bool withUV, unsigned material,
                          unsigned channel);
/// Two half spheres joined by a tube along an axis (0 x, 1 y, 2 z); `height` from pole to pole. Null for height 0.
C3DSceneNode* CreateCapsule(const C3DTPoint<float>& centre, float radius, float height, unsigned segments,
                            unsigned rings, unsigned rows, int axis, unsigned material);

/// For each point of the object the texture-coordinate point that its faces use, -1 for none. Empty when no face has
/// any.
std::vector<int> GetUVVertexFromUVFace(const C3DGeomObject* object, unsigned channel);
