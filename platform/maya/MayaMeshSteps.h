#pragma once

#include "platform/maya/MayaMesh.h"

// What the steps of a construction history do to a mesh. Those that change which faces there are return, for each face,
// the one that it was made of. They handle no holes, except where this is said.

/// One flag for each face or edge.
using MayaChoice = std::vector<bool>;

/// Takes faces away, with holes, and the edges and points that only they used.
std::vector<int> DeleteFaces(CMayaMesh& mesh, const MayaChoice& faces);
/// Makes one face of those that meet in a chosen edge; other edges stay.
std::vector<int> DeleteEdges(CMayaMesh& mesh, const MayaChoice& edges);
/// Turns faces round, also those with holes.
void ReverseFaces(CMayaMesh& mesh, const MayaChoice& faces);
/// Chosen edges get smooth where the faces beside them turn by up to `angle`, and hard where they turn by more.
void SmoothEdges(CMayaMesh& mesh, const MayaChoice& edges, double angle);
/// Adds the other mesh's points and faces behind those that are there; sets are joined by their index.
void AppendMesh(CMayaMesh& mesh, CMayaMesh added);

struct CMayaExtrusion {
    MayaVector scale{1, 1, 1}, shift{}; ///< of each face, along its own axes; the third is its normal
    bool keepsTogether = true;          ///< faces that share an edge
    double smoothAngle = 0;             ///< up to which new edges are smooth
};
/// Moves the chosen faces, and closes the gap that opens along their borders.
std::vector<int> ExtrudeFaces(CMayaMesh& mesh, const MayaChoice& faces, const CMayaExtrusion& extrusion);

/// Divides a face of n corners into n quadrangles. With `isRounding`, inner points move towards a smooth surface; open
/// borders stay where they are.
std::vector<int> DivideFaces(CMayaMesh& mesh, const MayaChoice& faces, bool isRounding);
