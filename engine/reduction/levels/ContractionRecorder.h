#pragma once

#include "engine/reduction/levels/MeshParts.h"
#include "engine/reduction/levels/TrackContractions.h"

/// New indices for all points and faces of a mesh: first what is left at the lowest level, then what contractions
/// removed, the last one first.
struct CLevelOrder {
    std::vector<uint32_t> points, faces;
    int minFaces = 0, minPoints = 0;
    std::vector<uint32_t> addedValues; ///< for each channel of the working mesh, how many more its list must hold
};

/// Points may share a value of a channel, so one that changes at a point may need another place in the list. It takes
/// one that earlier contractions have left unused. Where there is none:
enum class ERecordUse {
    Live,  ///< the list grows. Every level is exactly what a reduction gives.
    Stored ///< the value stays as it was, since stored records must fit the mesh's own lists. So do all colours.
};

/// Told now and then which share is done; returns true to stop everything.
using CRecordProgress = std::function<bool(double done)>;

/// Records what was done to a mesh up to a level, in the indices of the new order. The mesh, of which `work` was made,
/// has neither invalid faces nor unused points. Null when stopped.
CRef<CTrackContractions> RecordContractions(const CMeshParts& mesh, const CWorkMesh& work, CContractionLog& log,
                                            const CContractionLog::CLevel& level, ERecordUse use,
                                            const CRecordProgress& isCancelled, CLevelOrder& order);
