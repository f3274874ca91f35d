// The order of faces and of their corners, which the channels follow.

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"

#include <algorithm>
#include <numeric>

// Entry i of the result is the old index of the face that comes to place i. Materials 2, 1, 2, 1
// give 1, 3, 0, 2. In modes other than the two for materials, the order stays as it is and changed
// is false.
std::vector<unsigned> C3DFaceList::Sort(_FACE_SORT_MODE mode, bool& changed) const {
    std::vector<unsigned> order(GetSize());
    std::iota(order.begin(), order.end(), 0u);
    const auto material = [&](unsigned face) { return GetMaterials()[face]; };
    changed =
        (mode == FACE_SORT_MATERIAL || mode == FACE_SORT_MATERIAL_ID) && !std::ranges::is_sorted(order, {}, material);
    // Stable, so faces of one material keep their order among themselves.
    if (changed) std::ranges::stable_sort(order, {}, material);
    return order;
}

bool C3DFaceList::Sort(const CGeomInfo* geom, _FACE_SORT_MODE mode) {
    bool changed;
    const std::vector<unsigned> order = Sort(mode, changed);
    if (!changed) return false;
    ReorderFaces(order.data(), uint32_t(order.size()));
    for (CChannel* channel : WalkChannels(geom->GetSrcChannels())) {
        if (channel->IsFlagSet(CHANNEL_INVALID)) continue;
        // The same order as for the mesh, or face i of the channel would describe another face.
        if (channel->GetFaceList()) channel->GetFaceList()->ReorderFaces(order.data(), uint32_t(order.size()));
        if (channel->GetType() == CHANNEL_FACE_NORMAL) channel->SetFlag(CHANNEL_TO_RECOMPUTE, true);
    }
    return true;
}

void C3DFaceList::Flip(const CGeomInfo* geom, int face) {
    // The cast turns a negative face into a huge number, which the size check rejects.
    if (unsigned(face) >= GetFlags().size() || !IsValid(face)) return;
    std::ranges::reverse(GetCorners(face));
    for (const CChannel* channel : WalkChannels(geom->GetSrcChannels())) {
        CFaceList* faces = channel->GetFaceList();
        // Reversed alike, so each value stays with its point.
        if (faces && face < faces->GetSize() && faces->IsValid(face)) std::ranges::reverse(faces->GetCorners(face));
    }
}
