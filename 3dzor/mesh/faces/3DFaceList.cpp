/*
 * Tallies faces per material, keeps optional back side materials in a data chunk and finds the
 * bounding box of chosen faces. The tally is built on demand, and m_materialsState records whether
 * it is stale, covers the fronts, or covers both sides. Operations that replace the list or its
 * materials as a whole drop it, and the next GetMaterialsHashMap counts again.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/collections/ElementKinds.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <algorithm>

IMPLEMENT_SERIAL(C3DFaceList, CFaceList, 1)

namespace {

constexpr uint32_t kBackMaterials = "BKMT"_4cc;

}

C3DFaceList& C3DFaceList::operator=(const CFaceList& other) {
    CFaceList::operator=(other);
    DeleteMaterialsHashMap();
    return *this;
}

void C3DFaceList::RemoveAll() {
    CFaceList::RemoveAll();
    DeleteMaterialsHashMap();
}

bool C3DFaceList::UpdateList(const CGeomInfo* geom) {
    // The tally survives when the base class reports no change, which keeps repeated queries
    // cheap.
    if (!CFaceList::UpdateList(geom)) return false;
    DeleteMaterialsHashMap();
    return true;
}

// Materials

C3DFaceList::CMaterialCounts* C3DFaceList::GetMaterialsHashMap(const CGeomInfo* geom, bool backFaces) {
    // Has to come before the state is compared, since it may drop the tally.
    UpdateList(geom);
    // Without back materials the request falls back to FRONT, so an existing front tally is
    // reused.
    const auto wanted = backFaces && HasBackFaceMaterials() ? FRONT_AND_BACK : FRONT;
    if (m_materialsState != wanted) {
        m_materials.Free();
        CountMaterials(GetMaterials());
        // Adds to the front counts: a valid face with material 3 on both sides counts twice for 3.
        if (wanted == FRONT_AND_BACK)
            CountMaterials(GetDataChunks().GetDataChunk(kBackMaterials)->Elements<uint32_t>());
        m_materialsState = wanted;
    }
    return &m_materials;
}

void C3DFaceList::CountMaterials(std::span<const uint32_t> materials) {
    if (materials.empty()) return;
    // Neighbours in the list mostly share their material, so runs of them are counted together. That of the first face
    // is in the map even if no valid face uses it.
    uint32_t material = materials[0];
    unsigned count = 0;
    for (size_t i = 0; i < materials.size(); i++) {
        if (!IsValid(i)) continue;
        if (materials[i] != material) {
            // Closes the run and restarts the count at 0. Valid faces with materials 5, 5, 7, 5
            // add 2 to 5, then 1 to 7, and the line after the loop adds the last 1 to 5.
            m_materials[material] += std::exchange(count, 0);
            material = materials[i];
        }
        count++;
    }
    m_materials[material] += count;
}

void C3DFaceList::DeleteMaterialsHashMap() {
    m_materials.Free();
    m_materialsState = STALE;
}

bool C3DFaceList::ReplaceMaterial(unsigned oldID, unsigned newID) {
    const std::span<uint32_t> materials = GetMaterials();
    // Searches first so that a material not in use neither drops the tally nor marks the list as
    // changed. Invalid faces are searched and replaced too.
    if (std::ranges::find(materials, oldID) == materials.end()) return false;
    std::ranges::replace(materials, oldID, newID);
    DeleteMaterialsHashMap();
    SetFlag(FACELIST_CHANGED, true);
    return true;
}

bool C3DFaceList::HasBackFaceMaterials() const { return GetDataChunks().HasDataChunk(kBackMaterials); }

unsigned C3DFaceList::GetBackFaceMaterial(unsigned face) const {
    const void* material = GetData(kBackMaterials, face);
    return material ? *static_cast<const uint32_t*>(material) : kNoMaterial;
}

void C3DFaceList::SetBackFaceMaterial(unsigned face, unsigned material) {
    if (!HasBackFaceMaterials()) AddDataChunk(kBackMaterials, new CBackFaceMaterialMethods);
    if (void* place = GetData(kBackMaterials, face)) *static_cast<uint32_t*>(place) = material;
}

bool C3DFaceList::RemoveBackFaceMaterials() {
    if (!RemoveDataChunk(kBackMaterials)) return false;
    DeleteMaterialsHashMap();
    return true;
}

// Geometry

bool C3DFaceList::GetBoundingBox(const CGeomInfo* geom, C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mask,
                                 bool state) const {
    CBoundingBox box;
    const std::span<const C3DTPoint<float>> points = geom->GetSrc3DPointList()->GetPoints();
    for (size_t i = 0; i < GetFlags().size(); i++) {
        // One common bit is enough here: mask 6 matches flags 2. With `state` false only faces
        // with none of the bits remain.
        if (!IsValid(i) || (mask != 0 && ((GetFlags()[i] & mask) != 0) != state)) continue;
        for (const int corner : GetCorners(i)) box.Add(points[corner]);
    }
    // Written even when no face matched, so the corners mean something only if the result is true.
    min = box.min;
    max = box.max;
    return !box.isEmpty;
}
