#pragma once

#include "engine/reduction/MeshParts.h"
#include "engine/reduction/TrackContractions.h"

/// New indices for all points and faces of a mesh: first what is left at the lowest level, then what contractions
/// removed, the last one first.
struct CLevelOrder {
    std::vector<uint32_t> points, faces;
    int minFaces = 0, minPoints = 0;
};

/// Records what was done to a mesh up to a level, in the indices of the new order. The mesh, of which `work` was made,
/// has neither invalid faces nor unused points.
CRef<CTrackContractions> RecordContractions(const CMeshParts& mesh, const CWorkMesh& work, CContractionLog& log,
                                            const CContractionLog::CLevel& level, CLevelOrder& order);
