#pragma once

#include <cstdint>

class C3DFaceList;
class C3DScene;

/// The faces of a mesh as reductions count them: a larger one as the triangles that it is made of.
int64_t CountTriangles(const C3DFaceList& faces);

/// The same for a scene, shared objects counted at each node.
int64_t CountTriangles(const C3DScene& scene, bool withHidden = true);

/// Whether any mesh or curve has points.
bool HasGeometry(const C3DScene& scene);
