#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "formats/cinemaport/Texts.h"

struct CinemaDocContext;

namespace cinema {

/// The channel of the texture coordinates by which an object's first texture lies.
constexpr unsigned kMainUvChannel = 1;
/// What the context notes for normals: a mesh has one channel of them.
constexpr unsigned kNormalChannel = 0;
/// The object's UVW and texture tags in their order, each with its channel. A texture lies by the next UVW tag behind
/// it, or else by the first one.
std::vector<std::pair<const c4d::Node*, unsigned>> GetUvChannels(const c4d::Node& object);

/// The points and polygons, wound as in the file, with the channels of the object's tags but without materials. Face i
/// is polygon i; one that names a missing point is invalid and has all its corners at 0.
CRef<C3DObject> ImportPolygonObject(const c4d::Node& object, CinemaDocContext& context, CWarnings& warnings);

/// The line through the spline's points.
CRef<C3DCurve> ImportSpline(const c4d::Node& object, CWarnings& warnings);

}
