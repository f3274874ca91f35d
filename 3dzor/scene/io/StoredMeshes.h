#pragma once

#include "platform/core/Array.h"

#include <cstdint>

class C3DGeomObject;
class C3DScene;

// How a parser that updates files learns which meshes nobody has changed since they were read, so that it can leave
// their bytes alone. What counts is what the faces show: their corners' places and channel values, and their materials.
// Points that were only joined, and faces in another order, are no change.

/// Notes in each polygon object what its file holds, and in the scene which objects and materials that has. `swap`
/// turned the scene after the parser had read it, and turns it back before the parser writes.
void NoteStoredMeshes(C3DScene& scene, int swap);

/// For a parser's Update, about an object of the scene that it receives. What it has replaced in the file by then is
/// for the parser to know.
bool IsStoredMesh(const C3DGeomObject& object);
/// The same about the angle up to which the object itself is smooth.
bool HasStoredSmoothAngle(const C3DGeomObject& object);

/// What an update leaves in the file, by name: objects that the scene no longer has, and the former look of materials,
/// or their lack. A scene that is prepared without hidden objects lacks those, too. New materials that nothing shows
/// may not be wanted.
CStringArray GetRemovedObjects(const C3DScene& scene, bool withHidden = true);
CStringArray GetChangedMaterials(const C3DScene& scene, bool withUnused = true);

/// Objects that have got another name or smooth angle, were hidden, shown or copied. Not every format's update can say
/// that, see `C3DParser::UpdatesObjects`.
CStringArray GetChangedObjects(const C3DScene& scene);

/// How many points the file holds for stored meshes that these no longer have, since they were joined.
int64_t CountJoinedPoints(const C3DScene& scene);

/// After a change that the user asked for and that faces do not show.
void ForgetStoredMesh(C3DGeomObject& object);
