/*
 * Makes, merges and tidies the channels that hold texture coordinates and normals beside an
 * object's mesh. Where a channel has faces, its face i goes with face i of the mesh, and the
 * functions here rest on that. `GenerateUVW` projects coordinates for each material with a
 * generated projection, through `CreateUVWChannel`; `GlobalizeChannels` joins the channels of the
 * materials into one for the whole object. `UnifyNormals` and `FlipNormals` turn the channel faces
 * along with those of the mesh.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/materials/TextureProjection.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/Scene.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Lookup.h"

#include <algorithm>
#include <bit>
#include <map>
#include <unordered_map>
#include <vector>

namespace {

// A channel without faces needs only its point list. One with faces must have as many as the mesh
// and at least one valid, so an empty face list fails too.
bool IsConsistent(const CChannel& channel, const C3DFaceList* meshFaces) {
    const CFaceList* faces = channel.GetFaceList();
    if (!faces) return channel.GetPointList() != nullptr;
    if (!meshFaces || faces->GetSize() != meshFaces->GetSize()) return false;
    for (int i = 0; i < faces->GetSize(); i++)
        if (faces->IsValid(i)) return true;
    return false;
}

using CChannelOfMaterial = std::unordered_map<uint32_t, const CUVWChannel*>;

/// One channel with the coordinates that the faces have in those of their materials.
CRef<CUVWChannel> MergeChannels(const C3DFaceList& meshFaces, const CChannelOfMaterial& channelOfMaterial) {
    CRef<CUVWChannel> merged(new CUVWChannel);
    CUVWFaceList& faces = *merged->GetUVWFaceList();
    // Faces start out invalid and skipped; those whose material has no channel, or whose source
    // face is missing or invalid, stay so.
    faces.SetSizeAndFlags(meshFaces, FACE_INVALID | FACE_SKIPPED);
    std::unordered_map<const CUVWChannel*, std::vector<int>> mergedValues; // for each value of a source channel
    std::vector<int> corners;
    for (int i = 0; i < meshFaces.GetSize(); i++) {
        const CUVWChannel* source = GetValueOr(channelOfMaterial, meshFaces.GetMaterials()[i], nullptr);
        if (!source) continue;
        const CUVWFaceList* sourceFaces = source->GetUVWFaceList();
        if (i >= sourceFaces->GetSize() || !sourceFaces->IsValid(i)) continue;
        // Maps value numbers of this source to numbers in the merged list, -1 for not yet copied.
        // Corners that shared a value still do: the first faces (5, 6, 7) and (5, 7, 8) become (0,
        // 1, 2) and (0, 2, 3). Equal values from different sources stay apart.
        auto& mergedValue = mergedValues[source];
        mergedValue.resize(source->GetPointList()->GetSize(), -1);
        corners.clear();
        for (const int value : sourceFaces->GetCorners(i)) {
            int& made = mergedValue[value];
            if (made < 0) made = merged->GetUVWPointList()->Add(*source->GetUVWPointList()->ElementAt(value));
            corners.push_back(made);
        }
        CFace face;
        faces.GetFace(i, face);
        face.SetCorners(corners);
        face.SetFlags(FACE_INVALID | FACE_SKIPPED, false);
    }
    return merged;
}

}

CUVWChannel* C3DGeomObject::CreateUVWChannel(CMaterialMap& map, uint32_t material) {
    // The new id is kept in the map, so a later call finds this channel again. Materials whose
    // maps carry the same id each fill their own faces of one channel.
    if (map.GetChannelID() == CChannel::kNewID) map.SetChannelID(CChannel::CreateID());
    CUVWFaceList* faces;
    CUVWPointList* values;
    CUVWChannel* channel = m_channels->GetUVWChannelByID(map.GetChannelID(), faces, values);
    if (!channel) {
        channel = new CUVWChannel(map.GetChannelID());
        channel->SetFlag(CHANNEL_DERIVED, true);
        faces = channel->GetUVWFaceList();
        values = channel->GetUVWPointList();
        faces->SetSizeAndFlags(*m_faces, FACE_SKIPPED);
        m_channels->AddChannel(channel);
    }

    const CTextureProjection projection(map);
    const bool isCubic = map.GetProjection() == PROJECTION_CUBIC;
    // `GetFaceNormalChannel` gives null for a curve, so curves must be turned away earlier, as
    // `GenerateUVW` does.
    const C3DVectorList* normals = isCubic ? GetFaceNormalChannel()->GetNormalVectorList() : nullptr;
    const auto points = m_points->GetPoints();
    const auto materials = m_faces->GetMaterials();
    // A cubic projection can give one point different coordinates on each of three axes, hence
    // three slots: point 4 on axis 2 uses 4 * 3 + 2 = 14.
    std::vector<int> valueOfPoint(points.size() * (isCubic ? 3 : 1), -1);
    std::map<std::pair<int, uint32_t>, int> movedValues; // by the value and the bits of its other u
    std::vector<C3DTPoint<float>> facePoints;
    std::vector<CUVWPoint> faceValues;
    std::vector<int> corners;
    for (int i = 0; i < m_faces->GetSize(); i++) {
        if (materials[i] != material || !m_faces->IsValid(i)) continue;
        const int axis = projection.GetAxis(normals ? *normals->ElementAt(i) : C3DTVector<float>());
        facePoints.clear();
        faceValues.clear();
        corners.clear();
        for (const int point : m_faces->GetCorners(i)) {
            int& value = valueOfPoint[isCubic ? size_t(point) * 3 + axis : size_t(point)];
            if (value < 0) value = values->Add(projection.Project(points[point], axis));
            facePoints.push_back(points[point]);
            // A copy, because `CloseSeam` may shift it for this face while other faces still use
            // the shared value.
            faceValues.push_back(*values->ElementAt(value));
            corners.push_back(value);
        }
        projection.CloseSeam(facePoints, faceValues);
        for (size_t corner = 0; corner < corners.size(); corner++) {
            const auto u = std::bit_cast<uint32_t>(faceValues[corner].u);
            // Only a changed u needs a value of its own. If value 7 has u 0.02 and this face needs
            // 1.02, the pair of 7 and the bits of 1.02 is entered once, and later faces with the
            // same shift reuse it.
            if (u == std::bit_cast<uint32_t>(values->ElementAt(corners[corner])->u)) continue;
            const auto [entry, isNew] = movedValues.try_emplace({corners[corner], u});
            if (isNew) entry->second = values->Add(faceValues[corner]);
            corners[corner] = entry->second;
        }
        CFace face;
        faces->GetFace(i, face);
        face.SetFlag(FACE_SKIPPED, false);
        face.SetCorners(corners);
    }
    values->FreeExtra();
    return channel;
}

bool C3DGeomObject::GenerateUVW(const C3DScene* scene) {
    if (!scene || !m_points || GetKindOf() == OBJECT_CURVE) return false;
    std::vector<CUVWChannel*> channels;
    for (const C3DMaterial* material : WalkMaterials(*scene, *this)) {
        CMaterialMap* map = material->GetDiffuseMaps();
        if (!map || !CTextureProjection::IsGenerated(map->GetProjection())) continue;
        // Runs once, before the first change; an object without generated maps never gets here.
        if (channels.empty()) OwnContent();
        channels.push_back(CreateUVWChannel(*map, material->GetMaterialID()));
    }
    // Waits until all materials are done, since several may write to one channel.
    for (CUVWChannel* channel : channels) channel->FreeExtra();
    if (!channels.empty()) SetInvalidateFlag(INVALID_DISPLAY, true);
    return !channels.empty();
}

unsigned C3DGeomObject::GlobalizeChannels(const C3DScene* scene, bool removeMerged) {
    constexpr unsigned kNone = CChannel::kNewID;
    const auto* materials = GetMaterialsHashMap(false);
    if (!scene || !materials || IsFlagSet(OBJECT_EMPTY)) return kNone;
    CUVWFaceList* faces;
    CUVWPointList* values;
    const CUVWChannel* global = m_channels->GetUVWChannelByID(m_globalUVW, faces, values);
    if (global && global->IsFlagSet(CHANNEL_INVALID)) global = nullptr;

    bool isGlobal = global != nullptr;
    CChannelOfMaterial channelOfMaterial;
    for (const auto& [id, faceCount] : *materials) {
        const C3DMaterial* material = scene->GetMaterialByID(id);
        const CMaterialMap* map = material ? material->GetDiffuseMaps() : nullptr;
        const CUVWChannel* own = map ? m_channels->GetUVWChannelByID(map->GetChannelID(), faces, values) : nullptr;
        // Stays true only while there is a global channel and no material has a different one of
        // its own.
        isGlobal &= !own || own == global;
        if (own || global) channelOfMaterial[id] = own ? own : global;
    }
    if (isGlobal) return m_globalUVW;
    if (channelOfMaterial.empty()) return kNone;
    const CUVWChannel* const first = channelOfMaterial.begin()->second;
    const auto isFirst = [&](const auto& entry) { return entry.second == first; };
    // A single ordinary channel is simply made global. Derived ones, such as `CreateUVWChannel`
    // makes, go through the merge even when alone.
    if (!first->IsFlagSet(CHANNEL_DERIVED) && std::ranges::all_of(channelOfMaterial, isFirst)) {
        SetGlobalUVWChannel(first->GetChannelID()); // faces without a texture keep their coordinates
        return m_globalUVW;
    }

    CRef<CUVWChannel> merged = MergeChannels(*m_faces, channelOfMaterial);
    if (merged->GetPointList()->GetSize() == 0) return kNone;
    merged->FreeExtra();
    // The sources go only after the merge has read them and yielded values; on the early returns
    // above they stay.
    if (removeMerged)
        for (const auto& [id, channel] : channelOfMaterial) m_channels->RemoveChannel(channel);
    // Read before `Detach`, after which `merged` no longer holds the channel.
    const unsigned id = merged->GetChannelID();
    AddChannel(merged.Detach());
    SetGlobalUVWChannel(id);
    return id;
}

void C3DGeomObject::CleanChannels(unsigned types, bool keep) {
    // Backwards, so that a removal doesn't shift the indices still to come.
    for (int i = m_channels->GetSize() - 1; i >= 0; i--) {
        const CChannel& channel = *m_channels->GetAt(i);
        // With `keep`, types outside the mask go; without it, those inside. A mask of all ones
        // turns this test off, whatever `keep` says.
        const bool isUnwanted = types != 0xFFFFFFFF && ((channel.GetType() & types) != 0) != keep;
        if (channel.IsFlagSet(CHANNEL_INVALID) || isUnwanted || !IsConsistent(channel, m_faces))
            m_channels->RemoveChannelByIndex(i);
    }
    SetInvalidateFlag(INVALID_DISPLAY, true);
}

void C3DGeomObject::ChangeChannelID(const C3DScene* scene, const CChannelRenumbering& renumbering) {
    // Id and type are looked up together, so a UVW and a VC channel with equal ids are renumbered
    // separately. Without a scene only the object's two global ids change; the channels themselves
    // aren't touched here.
    if (const auto* info = renumbering.Find({m_globalUVW, CHANNEL_UVW})) SetGlobalUVWChannel(info->id);
    if (const auto* info = renumbering.Find({m_globalVC, CHANNEL_VC})) SetGlobalVCChannel(info->id, 1);
    if (!scene || renumbering.IsEmpty()) return;
    for (C3DMaterial* material : WalkMaterials(*scene, *this)) material->ChangeChannelID(renumbering);
}

CFaceNormalChannel* C3DGeomObject::GetFaceNormalChannel() {
    if (GetKindOf() == OBJECT_CURVE) return nullptr;
    CFaceNormalChannel* channel = m_channels->GetFaceNormalChannel();
    const CGeomInfo geom(this);
    channel->InitNormals(&geom);
    return channel;
}

CPointNormalChannel* C3DGeomObject::GetPointNormalChannel() {
    if (GetKindOf() == OBJECT_CURVE) return nullptr;
    CPointNormalChannel* channel = m_channels->GetPointNormalChannel();
    const CGeomInfo geom(this);
    channel->InitNormals(&geom, GetSmoothAngle());
    return channel;
}

bool C3DGeomObject::UnifyNormals() {
    if (!m_faces) return false;
    OwnContent();
    CGeomInfo geom(this);
    CBitArray flipped;
    if (!m_faces->UnifyNormals(&geom, flipped)) return false;
    for (const CChannel* channel : WalkChannels(m_channels)) {
        CFaceList* faces = channel->GetFaceList();
        if (!faces || !channel->IsPartOfMesh()) continue;
        CFace face;
        // Corner k of a channel face belongs to corner k of the mesh face, so exactly the faces
        // turned in the mesh are turned here as well.
        for (int j = 0; j < faces->GetSize(); j++)
            if (flipped.GetAt(j) && faces->GetFace(j, face)) face.Flip();
    }
    Invalidate(UPDATE_FACES);
    return true;
}

bool C3DGeomObject::FlipNormals() {
    if (!m_faces || IsFlagSet(OBJECT_EMPTY)) return false;
    OwnContent();
    m_faces->FlipNormals();
    // Every mesh face was flipped, so whole channel lists follow without a record of single faces.
    for (const CChannel* channel : WalkChannels(m_channels))
        if (channel->GetFaceList() && channel->IsPartOfMesh()) channel->GetFaceList()->FlipNormals();
    Invalidate(UPDATE_FACES);
    return true;
}
