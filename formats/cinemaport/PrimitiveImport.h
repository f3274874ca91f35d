#pragma once

#include "3dzor/scene/objects/GeomObject.h"

namespace c4d {
class Node;
}

/// Files hold primitives as parameters; cubes, spheres, cones, planes, cylinders and capsules are built anew.
namespace cinema {

bool CanBuildPrimitive(const c4d::Node& object);
/// About as many faces as BuildPrimitive would make: a few bytes can ask for any number.
double EstimateFaces(const c4d::Node& object);
/// Whether the real program shows more of it than BuildPrimitive makes: a subdivided surface, rounded edges.
bool IsRicherThanBuilt(const c4d::Node& object);
/// Wound as polygon objects are in files. Null for a capsule without height.
CRef<C3DGeomObject> BuildPrimitive(const c4d::Node& object);

}
