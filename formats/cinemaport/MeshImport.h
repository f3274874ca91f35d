#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/cinemaport/Texts.h"

namespace cinema {

/// The points and polygons, wound as in the file, with the channels and the smoothing of the object's tags but without
/// materials. Face i is polygon i; one that names a missing point is invalid and has all its corners at 0.
CRef<C3DObject> ImportPolygonObject(const c4d::Node& object, CWarnings& warnings);

/// The line through the spline's points.
CRef<C3DCurve> ImportSpline(const c4d::Node& object, CWarnings& warnings);

}
