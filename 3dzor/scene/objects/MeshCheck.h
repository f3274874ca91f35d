#pragma once

#include <cstddef>

class C3DGeomObject;

/// What RepairMesh changed.
struct CMeshRepairs {
    size_t coordinates = 0;   ///< of points, not a number or infinite: now 0
    size_t faces = 0;         ///< without an area: too few different corners, or corners that are no points
    size_t firstFace = 0;     ///< the first of them, as the file counts
    size_t channelFaces = 0;  ///< whose values were missing: now without values
    size_t channels = 0;      ///< that did not belong to the mesh: now removed
    size_t channelValues = 0; ///< not a number or infinite: now 0
    size_t doubledFaces = 0;  ///< with the corners and the material of an earlier one

    bool operator==(const CMeshRepairs&) const = default;
};

/// Makes a mesh that nobody vouches for safe for the rest of the system: afterwards all numbers are finite, and valid
/// faces have at least three different corners, all of them points, and values of the channels where they need them.
/// A sound mesh is only read, by all cores.
CMeshRepairs RepairMesh(C3DGeomObject& object);

/// Removes faces that repeat an earlier face, from whatever corner they start; returns how many. Two faces back to back
/// are no doubles. Corners must be points.
size_t RemoveDoubledFaces(C3DGeomObject& object);

/// Gives a mesh the lists that it lacks, without elements: writers and callers of a read scene go through them.
void AddMissingLists(C3DGeomObject& object);

/// Whether C3DGeomObject::Clean would change the object, found out without changing or copying anything.
bool NeedsCleaning(const C3DGeomObject& object);
