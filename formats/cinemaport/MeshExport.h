#pragma once

#include "formats/cinemaport/DocContext.h"
#include "formats/cinemaport/Texts.h"

class C3DGeomObject;
class C3DScene;

namespace cinema {

/// Gives an object the mesh: its channels, smoothing, materials, polygons and points. Of an old mesh the tags stay that
/// can, and a warning tells when some could not. Faces have three or four corners, and are written the other way round.
void ExportMesh(const C3DScene& scene, C3DGeomObject& mesh, c4d::Node& object, CinemaDocContext& context,
                CWarnings& warnings);

/// The curve's points, as one open segment.
void ExportSpline(const C3DGeomObject& curve, c4d::Node& spline);

}
