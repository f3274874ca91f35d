#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/mesh/points/PointSymetryMap.h"
#include "engine/reduction/contraction/ContractionLog.h"
#include "zortools/foundation/containers/HashTable.h"

/// Flags of faces that the engine gives a meaning.
constexpr unsigned FACE_REDUCED = 0x1000000; ///< may be reduced, while there are levels or large faces to split

/// The lists of a polygon object.
struct CMeshParts {
    CRef<C3DPointList> points;
    CRef<C3DFaceList> faces;
    CRef<CDependentChannels> channels;
};

/// What a reduction shall keep, as bits of OPTIMIZE_MODE and the limits that tell features from noise.
struct CFeatureSettings {
    unsigned mode = 0;
    float textureTolerance = 0;                   ///< distance of texture coordinates that count as one
    int colourTolerance = 30;                     ///< of 255, in red, green or blue
    double normalThreshold = 0.17453292519943295; ///< radians
    float symetryTolerance = 0;                   ///< see C3DPointList::InitSymetryMap
    CHashTable<unsigned> excludedMaterials;       ///< their faces are not reduced

    /// The channel types that the mode keeps; all other channels get lost.
    unsigned GetKeptChannels() const;
    _AXIS_INFO GetMirrorAxis() const;
};

/// Takes up the triangles of a mesh, ready to be reduced. Larger faces stay as they are, and so must their points.
CWorkMesh MakeWorkMesh(const CMeshParts& parts, const CFeatureSettings& settings);

/// Values of a channel in working form.
CLargeArray<CWorkChannel::CValue> GetChannelValues(CChannel& channel);
CRGBColor ToColour(const CWorkChannel::CValue& value);

/// The mesh as it is at a level of its reduction: new lists without what is gone, and with the kept channels.
CMeshParts MakeReducedMesh(const CMeshParts& original, const CWorkMesh& work, const CContractionLog& log,
                           const CContractionLog::CLevel& level);
