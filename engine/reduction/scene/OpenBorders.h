#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <utility>

class C3DFaceList;
class C3DGeomObject;
class C3DPointList;
class C3DScene;
class C3DSceneNode;

/// Whether points of open borders lie on one another. Many files hold a point once for each of its texture coordinates
/// or normals, which tears the mesh along its seams; reduced like that, the seams would gape. Where such points differ
/// by no more than rounding, those that aren't frozen move to the same place.
bool AlignTornSeams(C3DGeomObject& object, const std::function<bool(int)>& isFrozen);

/// How many edges have more than two faces, or two with the same corners. Points at the same place are one, as for
/// programs that read a file of triangles. Unless `isPinched`, there are such edges only where points share a place.
size_t CountTouchingEdges(const C3DPointList& points, const C3DFaceList& faces, bool isPinched = true);

/// Two nodes whose meshes have an open edge at the same place in the scene, where a reduction may part them: not where
/// both are frozen.
std::optional<std::pair<const C3DSceneNode*, const C3DSceneNode*>>
FindSharedBorder(const C3DScene& scene, bool withHidden,
                 const std::function<bool(const C3DGeomObject&, int point)>& isFrozen);
