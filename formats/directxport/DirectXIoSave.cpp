#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/directxport/DirectXIo.h"
#include "platform/xfile/XFile.h"

#include <ranges>
#include <unordered_map>

namespace {

XColor ToXColor(const CRGBColor& color) {
    XColor result;
    color.GetColor4(result.data(), 255);
    return result;
}

XMaterial ToXMaterial(const C3DMaterial& material, const C3DScene& scene, const CString& fileName) {
    XMaterial result;
    result.diffuse = ToXColor(GetSeenColor(material));
    result.diffuse[3] = GetOpacity(material);
    material.GetSpecularColor().Normalize(result.specular[0], result.specular[1], result.specular[2]);
    result.power = material.GetSpecularFactor();
    if (const CMaterialMap* map = material.GetDiffuseMaps())
        result.texture = ToNarrowText(GetTextureName(scene, *map, fileName));
    return result;
}

void AddFaces(XMesh& mesh, const C3DGeomObject& object, const C3DScene& scene, const CString& fileName) {
    std::unordered_map<uint32_t, uint32_t> attributes;
    for (const auto& [id, users] : *object.GetMaterialsHashMap(true))
        if (const C3DMaterial* material = scene.GetMaterialByID(id)) {
            attributes[id] = static_cast<uint32_t>(mesh.materials.size());
            mesh.materials.push_back(ToXMaterial(*material, scene, fileName));
        }
    const auto ofOthers = static_cast<uint32_t>(mesh.materials.size());

    const C3DFaceList& faces = *object.GetFaceList();
    for (size_t face = 0; face < size_t(faces.GetSize()); face++) {
        if (!faces.IsValid(face)) continue;
        const std::span<const int> corners = faces.GetCorners(face);
        mesh.sizes.push_back(static_cast<uint32_t>(corners.size()));
        mesh.corners.insert(mesh.corners.end(), corners.rbegin(), corners.rend());
        const auto found = attributes.find(faces.GetMaterials()[face]);
        mesh.attributes.push_back(found == attributes.end() ? ofOthers : found->second);
        if (mesh.attributes.back() == mesh.materials.size())
            mesh.materials.push_back(ToXMaterial(C3DMaterial(), scene, fileName));
    }
}

/// The colours of the materials, at the last face of each point.
std::vector<XColor> GetMaterialColors(const XMesh& mesh, size_t pointCount) {
    std::vector<XColor> colors(pointCount, {1, 1, 1, 1});
    auto corner = mesh.corners.begin();
    for (size_t face = 0; face < mesh.sizes.size(); face++)
        for (uint32_t i = 0; i < mesh.sizes[face]; i++)
            colors[size_t(*corner++)] = mesh.materials[mesh.attributes[face]].diffuse;
    return colors;
}

/// Each point takes the value of the last corner there that has one.
template <class Value>
std::vector<Value> GetPointValues(const C3DGeomObject& object, const CChannel& channel, std::vector<Value> values,
                                  auto getValue) {
    const CFaceList &mesh = *object.GetFaceList(), &faces = *channel.GetFaceList();
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++) {
        if (!mesh.IsValid(face) || !faces.IsValid(face)) continue;
        const std::span<const int> points = mesh.GetCorners(face), corners = faces.GetCorners(face);
        for (size_t i = 0; i < std::min(points.size(), corners.size()); i++)
            values[size_t(points[i])] = getValue(channel.GetPointList()->ElementAt(corners[i]));
    }
    return values;
}

/// The format wants a normal at every corner, so missing ones are computed. With exchanged axes they come out inwards,
/// so the stored ones are turned round meanwhile.
void AddNormals(XMesh& mesh, C3DGeomObject& object) {
    const CSpecNormalChannel* stored = object.GetChannels()->GetSpecNormalChannel();
    if (!stored) return;
    const CRef<CChannel> copy(stored->Copy(CChannel::COPY_ID));
    auto& normals = static_cast<CSpecNormalChannel&>(*copy);
    for (C3DTVector<float>& normal : normals.GetNormalVectorList()->GetPoints()) {
        const unsigned flags = normal.GetFlags();
        normal = -normal;
        normal.SetFlags(flags);
    }
    const CGeomInfo geom(&object);
    normals.GenerateNormals(&geom, CSpecNormalChannel::GENERATE_EMPTY_FACES, object.GetSmoothAngle());
    for (const C3DTVector<float>& n : std::as_const(*normals.GetNormalVectorList()).GetPoints())
        mesh.normals.push_back({0 - n.x, 0 - n.y, 0 - n.z});
    for (size_t face = 0; face < size_t(object.GetFaceNbr()); face++) {
        if (!object.GetFaceList()->IsValid(face)) continue;
        const std::span<const int> corners = std::as_const(*normals.GetNormalFaceList()).GetCorners(face);
        mesh.normalCorners.insert(mesh.normalCorners.end(), corners.rbegin(), corners.rend());
    }
}

void AddChannels(XMesh& mesh, const C3DGeomObject& object, CSceneExportOptions& options) {
    const auto getCoordinate = [](const CPt* value) {
        return XVector{static_cast<const CUVWPoint*>(value)->u, static_cast<const CUVWPoint*>(value)->v, 0};
    };
    const auto getColor = [](const CPt* value) { return ToXColor(static_cast<const CVCPoint*>(value)->color); };
    const CDependentChannels& channels = *object.GetChannels();
    const auto pointCount = size_t(object.GetPointNbr());
    const std::vector<const CChannel*> textureSets = GetTextureChannels(object);
    for (const CChannel* channel : textureSets | std::views::take(XMesh::kMostTextureSets))
        mesh.textureSets.push_back(
            {2, GetPointValues(object, *channel, std::vector<XVector>(pointCount), getCoordinate)});
    if (const CChannel* channel = channels.GetChannelByIndex(0, CHANNEL_VC, true))
        mesh.colors = GetPointValues(object, *channel, GetMaterialColors(mesh, pointCount), getColor);

    unsigned lost = 0;
    if (textureSets.size() > XMesh::kMostTextureSets) lost |= CHANNEL_UVW;
    if (channels.GetChannelsNumber(CHANNEL_VC, true) > 1) lost |= CHANNEL_VC;
    ReportLostChannels(object, lost, options);
}

}

void CDirectXIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_swap = SWAP_YZ;
    options.m_forcedFlags =
        EXPORT_GLOBAL_COORDINATES | EXPORT_CONCATENATE | EXPORT_TRIANGULATE | EXPORT_GLOBAL_CHANNELS;
    options.m_defaultFlags = EXPORT_GENERATE_UV | EXPORT_DISCONNECT_SEAMS;
}

bool CDirectXIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    SetScene(scene);
    ReportOtherTextures(*scene, options);
    XMesh mesh;
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene->GetFirstNode(OBJECT_POLYGON | OBJECT_PATCH); pos && mesh.sizes.empty();) {
        scene->GetNextNode(object, pos);
        if (object->GetFaceNbr() > 0) AddFaces(mesh, *object, *scene, fileName);
    }
    if (mesh.sizes.empty()) {
        GetIoMgr().SetIoError(IO_NOTHING_TO_SAVE, &options);
        return false;
    }
    for (const C3DTPoint<float>& p : std::as_const(*object->GetPointList()).GetPoints())
        mesh.points.push_back({p.x, p.y, p.z});
    AddNormals(mesh, *object);
    AddChannels(mesh, *object, options);
    SaveBlocks(fileName, [&](const BlockSink& sink) { SaveXMesh(mesh, sink); });
    return true;
}
