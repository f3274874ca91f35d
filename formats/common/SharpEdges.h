#pragma once

#include "3dzor/mesh/collections/Edge.h"
#include "3dzor/scene/editing/SmoothNormals.h"

#include <vector>

class C3DGeomObject;

/// Gives a mesh the normals of a surface that is smooth but for the given edges, as pairs of its points in any order,
/// and for those that bend further than the angle, in radians. Either may be left out: {} and the widest angle. Flat
/// meshes get none. The faces must be those that the edges were stored with, and all corners be points.
void ApplySharpEdges(C3DGeomObject& object, const std::vector<C3DEdge>& sharpEdges, float angle = kWidestSmoothAngle);
