#pragma once

#include "platform/c4d/Node.h"

/// What objects keep beside their parameters.
namespace c4d {

enum Visibility : int32_t { VISIBLE = 0, HIDDEN = 1, AS_PARENT = 2 };

/// A new last child, of one of the types polygon, spline, instance, null or a primitive.
Node& AddObject(Node& parent, int32_t type, std::wstring_view name, const Placement& placement = {});

/// Relative to the parent.
Matrix GetMatrix(const Node& object);
Matrix GetWorldMatrix(const Node& object);
/// False when the file says more of the object's place than its matrix tells, such as another order of rotations.
bool IsPlacementUnderstood(const Node& object);

Visibility GetRenderVisibility(const Node& object);
void SetVisibility(Node& object, Visibility editor, Visibility render);
bool IsGeneratorOn(const Node& object);
void SetGeneratorOn(Node& object, bool on);

/// Whether objects of the type change the shape of their parent.
bool IsDeformer(int32_t type);

/// A primitive becomes a polygon object without polygons. Its place, children and tags stay, and so do links to it.
void MakePolygonObject(Node& primitive);
/// Whether a tag's data goes by the numbers of its object's points or polygons, as do all tags with arrays.
bool IsIndexed(const Node& tag);
/// Removes what an object itself keeps by these numbers: selections, and which polygons make a larger face.
void RemoveIndexedChunks(Node& object);

}
