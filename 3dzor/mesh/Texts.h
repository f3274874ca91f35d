#pragma once

/// Those of the scene library that meshes use.
enum : unsigned {
    TEXT_MERGING_COPLANAR = 9196,
    TEXT_MERGING_POINTS,
    TEXT_MERGING,
    TEXT_FACE_NORMALS = 9319,
    TEXT_POINT_NORMALS,
    TEXT_SPECIFIED_NORMALS,
    TEXT_TEXTURE_COORDINATES,
    TEXT_VERTEX_COLORS,
    TEXT_WEIGHT,
};
