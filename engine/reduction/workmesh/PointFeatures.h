#pragma once

#include "engine/reduction/workmesh/WorkMesh.h"

/// What a reduction must know of a mesh before it starts: finds the borders, frontiers, seams, colour boundaries and
/// normal breaks that the mode (bits of OPTIMIZE_MODE) protects, and gives every point its move factor, the right to be
/// optimised (which points that lack it never get) and the quadric of its faces.
void PreparePoints(CWorkMesh& mesh, unsigned mode);
