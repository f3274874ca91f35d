#pragma once

#include "formats/formatpack/modo/chunks/LxoRecords.h"

#include <functional>

class C3DGeomObject;
class C3DScene;

/// A material as a file knows it.
struct LxoMaterialUse {
    uint32_t tag = kIffNone;
    std::string name{};           ///< for the UV maps without one of their own; empty to call those "Texture"
    int namedMaps = 0;            ///< so far
    std::string* uvMap = nullptr; ///< the map that its texture names; empty until a mesh has given one
    float* smoothAngle = nullptr; ///< that of its record, which meshes without normals set
};

/// Fills the record with the mesh. Each texture finds its coordinates in the map that it names. Returns false when the
/// mesh has colours that a layer can't hold.
bool ConvertToGeomData(LXtGeomData& geometry, const C3DGeomObject& object, const C3DScene& scene,
                       const std::function<LxoMaterialUse&(uint32_t material)>& getUse);
