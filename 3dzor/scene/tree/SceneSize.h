#pragma once

#include <cstdint>

class C3DScene;

/// The faces of a scene as reductions count them: a larger one as the triangles that it is made of, and shared objects
/// at each node.
int64_t CountTriangles(const C3DScene& scene, bool withHidden = true);
