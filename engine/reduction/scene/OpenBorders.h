#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <utility>

class C3DGeomObject;
class C3DScene;
class C3DSceneNode;

/// Whether points of open borders lie on one another. Many files hold a point once for each of its texture coordinates
/// or normals, which tears the mesh along its seams; reduced like that, the seams would gape. Where such points differ
/// by no more than rounding, those that aren't frozen move to the same place.
bool AlignTornSeams(C3DGeomObject& object, const std::function<bool(int)>& isFrozen);

/// How many edges have more than two faces. Corners must be points.
size_t CountTouchingEdges(const C3DGeomObject& object);

/// Two nodes whose meshes have an open edge at the same place in the scene, where a reduction may part them: not where
/// both are frozen.
std::optional<std::pair<const C3DSceneNode*, const C3DSceneNode*>>
FindSharedBorder(const C3DScene& scene, bool withHidden,
                 const std::function<bool(const C3DGeomObject&, int point)>& isFrozen);
