#pragma once

#include "platform/dotxsi/XsiScene.h"

class C3DGeomObject;
class C3DScene;

/// The object's points and channels as lists that are named after the mesh, and for each material a list of its
/// triangles and one of its other faces.
XsiMesh ToXsiMesh(C3DGeomObject& object, const std::string& name, const C3DScene& scene);
