/*
 * Moves what the textures of materials do to their coordinates out of the materials and into the
 * UVW channels of the meshes. The materials come first: TakeTransforms reads each map's matrix,
 * frees the map of it and gathers by material ID which channels have to change. Maps that can't
 * share coordinates are pointed at new channel IDs, from a table common to all materials. Only
 * then are the meshes walked, where TransformObject makes the new channels and Transform rewrites
 * the values, doubling those that lie between materials.
 */
#include "3dzor/scene/editing/TextureTransforms.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Lookup.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_map>
#include <vector>

namespace {

using Matrix = C4x4TMatrix<float>;

/// Texture coordinates of one material that change. What the channel's coordinates become goes to a new channel, or
/// back to it for kNewID.
struct CUse {
    uint32_t channel, newChannel;
    Matrix matrix;
};
using CUses = std::unordered_map<uint32_t, std::vector<CUse>>; // by material id
using CMatrices = std::map<uint32_t, Matrix>;

/// Without the whole pictures by which it moves a repeating one.
Matrix GetShortMatrix(const CMaterialMap& map, int time) {
    Matrix matrix = GetTextureMatrix(map, time);
    for (const int axis : {0, 1}) {
        // Without tiling, even a shift by a whole picture is visible, so it has to stay.
        if (map.IsFlagSet(axis == 0 ? MAP_NO_TILING_U : MAP_NO_TILING_V)) continue;
        float* row = matrix[axis];
        // The sum is the smallest coordinate that the unit square reaches on this axis. With
        // factors -1 and 0 and an offset of 3.25 it is 2.25, so 2 goes and the offset becomes
        // 1.25. Matrices that differ only by whole pictures thus become equal and can share
        // coordinates.
        row[3] -= std::round(std::min(row[0], 0.0f) + std::min(row[1], 0.0f) + row[3]); // the corner nearest to 0
    }
    return matrix;
}

/// What the material's textures do to their coordinates, of which they are then free.
std::vector<CUse> TakeTransforms(const C3DMaterial& material, int time, bool oneSet, bool& isLost,
                                 std::map<std::pair<uint32_t, size_t>, uint32_t>& newChannels) {
    std::vector<CUse> uses;
    std::map<uint32_t, std::vector<Matrix>> matricesOfChannel; // the first one's coordinates stay there
    for (CMaterialMap* map : WalkMaps(material)) {
        if (map->GetProjection() > PROJECTION_UV) continue;
        const Matrix matrix = GetShortMatrix(*map, time);
        map->DeleteAllKeys();
        std::vector<Matrix>& matrices = matricesOfChannel[map->GetChannelID()];
        // The rank counts the different matrices of one channel within this material: maps with
        // the matrices A, B, A get 0, 1, 0, so the third shares the coordinates of the first.
        const size_t rank = size_t(std::ranges::find(matrices, matrix) - matrices.begin());
        if (rank == matrices.size()) matrices.push_back(matrix);
        uint32_t newChannel = CChannel::kNewID;
        if (rank > 0) {
            isLost |= oneSet;
            if (oneSet) continue;
            // The key has no matrix in it. The second matrix of every material on a channel goes
            // to the same new channel, which works because Transform picks the matrix by the
            // material of the face.
            uint32_t& known = newChannels.try_emplace({map->GetChannelID(), rank}, CChannel::kNewID).first->second;
            if (known == CChannel::kNewID) known = CChannel::CreateID();
            newChannel = known;
        }
        // An identity of rank 0 needs no work, but one of a higher rank does, as its channel has
        // yet to be made. The old channel ID must be read here, before the map is given the new
        // one.
        if (rank > 0 || matrix != Matrix()) uses.push_back({map->GetChannelID(), newChannel, matrix});
        if (rank > 0) map->SetChannelID(newChannel);
    }
    return uses;
}

/// Transforms the coordinates of each face by the matrix of its material. Those that faces of several materials share
/// are doubled.
void Transform(CUVWChannel& channel, const C3DFaceList& meshFaces, const CMatrices& matrices) {
    CUVWFaceList& faces = *channel.GetUVWFaceList();
    CUVWPointList& values = *channel.GetUVWPointList();
    // Sorting brings the faces of one material together. A value then never returns to an earlier
    // material, so remembering its last change is enough, and it is added at most once for each
    // further material.
    std::vector<std::pair<uint32_t, int>> order; // by material
    for (int i = 0; i < meshFaces.GetSize(); i++) {
        const uint32_t front = meshFaces.GetMaterials()[i];
        if (faces.IsValid(i))
            order.emplace_back(matrices.contains(front) ? front : meshFaces.GetBackFaceMaterial(i), i);
    }
    std::ranges::sort(order);

    // Values are overwritten in place and added below, so later materials must start from this
    // copy, or they would transform a value twice.
    const std::vector<CUVWPoint> oldValues(values.GetPoints().begin(), values.GetPoints().end());
    struct CChange {
        uint32_t material;
        int value = -1;
    };
    std::vector<CChange> changes(oldValues.size()); // the last of each value
    for (const auto& [material, face] : order) {
        const Matrix* matrix = FindValue(matrices, material);
        for (int& corner : faces.GetCorners(face)) {
            CChange& change = changes[size_t(corner)];
            // The first material to reach a value changes it in place, any other gets a copy. If
            // materials 1 and 2 share value 5, the faces of 1 keep index 5 and those of 2 are
            // pointed at an added one. This holds for a material without a matrix too, whose value
            // stays as it was.
            if (change.value < 0 || change.material != material) {
                CUVWPoint value = oldValues[size_t(corner)];
                if (matrix) {
                    C3DTPoint<float> place;
                    value.GetUVCoordinate(place.x, place.y);
                    place.MatrixTransform(*matrix);
                    value.u = place.x, value.v = place.y, value.w = 0;
                }
                const bool isFirst = change.value < 0;
                change = {material, isFirst ? corner : values.Add(value)};
                if (isFirst) *values[corner] = value;
            }
            corner = change.value;
        }
    }
    faces.SetFlag(FACELIST_CHANGED, true);
}

void TransformObject(C3DGeomObject& object, const CUses& uses) {
    const auto* materials = object.GetMaterialsHashMap(true);
    if (!materials) return;
    std::map<std::pair<uint32_t, uint32_t>, CMatrices> changes; // by new and old channel; those without a new one last
    for (const auto& [material, faceCount] : *materials)
        if (const std::vector<CUse>* ofMaterial = FindValue(uses, material))
            for (const CUse& use : *ofMaterial) {
                const CChannel* channel = object.GetChannelByID(use.channel, CHANNEL_UVW);
                if (!channel) channel = object.GetChannelByIndex(0, CHANNEL_UVW); // as the 3D view does
                if (channel) changes[{use.newChannel, channel->GetChannelID()}].emplace(material, use.matrix);
            }
    if (changes.empty()) return;
    // Comes before any change to the mesh; the loop below then looks the channels up again by ID.
    object.OwnContent();
    for (const auto& [ids, matrices] : changes) {
        CChannel* channel = object.GetChannelByID(ids.second, CHANNEL_UVW);
        // Copies must be taken while the old channel is still untouched, which is why the entries
        // that change it in place come last.
        if (ids.first != CChannel::kNewID) {
            channel = channel->Copy(0);
            channel->SetChannelID(ids.first);
            object.AddChannel(channel);
        }
        Transform(static_cast<CUVWChannel&>(*channel), *object.GetFaceList(), matrices);
    }
}

}

C4x4TMatrix<float> GetTextureMatrix(const CMaterialMap& map, int time) {
    Matrix all, ofPlane;
    if (map.GetProjection() > PROJECTION_UV) return ofPlane;
    map.GetMatrix(time, all);
    // Only the factors of u and v and the offset are taken over; the rest stays that of the
    // identity.
    for (const int row : {0, 1})
        for (const int column : {0, 1, 3}) ofPlane[row][column] = all[row][column];
    return ofPlane;
}

bool ApplyTextureTransforms(C3DScene& scene, bool oneSet, unsigned kept) {
    CUses uses;
    std::map<std::pair<uint32_t, size_t>, uint32_t> newChannels; // by the old one and the rank among the material's
    bool isLost = false;
    for (const C3DMaterial* material : WalkMaterials(scene)) {
        if (kept && material->GetExtras().format == kept) continue;
        auto ofMaterial = TakeTransforms(*material, scene.GetTickCount(), oneSet, isLost, newChannels);
        if (!ofMaterial.empty()) uses.emplace(material->GetMaterialID(), std::move(ofMaterial));
    }
    // A loss is possible even with nothing to do: with one set, a first map with the identity and
    // a second one that is shifted leave no use, yet the result is false.
    if (uses.empty()) return !isLost;
    // An object that several nodes show must be met once only, or its coordinates would be
    // transformed again for each node.
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH, WALK_OBJECTS_ONCE))
        TransformObject(*object, uses);
    return !isLost;
}
