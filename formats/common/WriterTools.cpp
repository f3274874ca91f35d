#include "formats/common/WriterTools.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/CommonTexts.h"
#include "formats/common/Warnings.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <utility>

std::vector<const C3DMaterial*> GetMaterials(const C3DScene& scene) {
    std::vector<const C3DMaterial*> materials;
    for (unsigned position = scene.GetFirstMaterial(); position != CMaterials::kEnd;)
        materials.push_back(scene.GetNextMaterial(position));
    return materials;
}

const C3DMaterial* GetMaterialOrDefault(const C3DScene& scene, uint32_t id) {
    const C3DMaterial* material = scene.GetMaterialByID(id);
    return material ? material : scene.GetMaterialByID(0);
}

bool HasOneTextureChannel(const C3DMaterial* material) {
    const CMaterialMap* first = nullptr;
    for (int type = MAP_DIFFUSE; type <= MAP_BUMP; type++)
        if (const CMaterialMap* map = material->GetMaterialMap(MapType(type))) {
            if (!first) first = map;
            if (map->GetChannelID() != first->GetChannelID()) return false;
        }
    return true;
}

const CUVWChannel* GetTextureChannel(const C3DGeomObject& object, const CMaterialMap* map) {
    const CChannel* channel = object.GetChannelByID(object.GetGlobalUVWChannel(), CHANNEL_UVW);
    if (!channel && map) channel = object.GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
    return static_cast<const CUVWChannel*>(channel);
}

std::vector<const CChannel*> GetTextureChannels(const C3DGeomObject& object) {
    std::vector<const CChannel*> channels;
    while (const CChannel* channel = object.GetChannels()->GetChannelByIndex(int(channels.size()), CHANNEL_UVW, true))
        channels.push_back(channel);
    std::ranges::stable_partition(
        channels, [&](const CChannel* channel) { return channel->GetChannelID() == object.GetGlobalUVWChannel(); });
    return channels;
}

std::vector<CRGBColor> GetPointColors(C3DGeomObject& object) {
    if (object.GetChannels()->GetChannelsNumber(CHANNEL_VC, true) == 0) return {};
    object.DisconnectBorderFaces(CHANNEL_VC);
    const CDependentChannels& channels = *object.GetChannels();
    float factor;
    CVCFaceList* faces = nullptr;
    CVCPointList* values = nullptr;
    if (!channels.GetVCChannelByID(object.GetGlobalVCChannel(factor), faces, values) &&
        !channels.GetVCChannelByIndex(0, faces, values))
        return {};

    const C3DFaceList& mesh = *object.GetFaceList();
    std::vector<CRGBColor> colors(size_t(object.GetPointNbr()), {255, 255, 255});
    for (size_t face = size_t(mesh.GetSize()); face-- > 0;) {
        if (!mesh.IsValid(face) || !faces->IsValid(face)) continue;
        const std::span<const int> points = mesh.GetCorners(face), corners = std::as_const(*faces).GetCorners(face);
        for (size_t i = points.size(); i-- > 0;)
            colors[size_t(points[i])] = values->GetPoints()[size_t(corners[i])].color;
    }
    return colors;
}

namespace {

void ListLostChannels(const C3DGeomObject& object, unsigned types, CWarnings& warnings) {
    for (const _Channel3DType type : {CHANNEL_UVW, CHANNEL_VC, CHANNEL_SPEC_NORMAL})
        if (const CChannel* channel = types & type ? object.GetChannels()->GetChannelByIndex(0, type, true) : nullptr)
            warnings.List(TEXT_FORMAT_CANNOT_HOLD, channel->GetTypeString());
}

}

void ReportLostChannels(const C3DGeomObject& object, unsigned types, CSceneExportOptions& options) {
    CWarnings warnings(options);
    ListLostChannels(object, types, warnings);
    warnings.Report();
}

void ReportLosses(const C3DScene& scene, unsigned types, CSceneExportOptions& options, bool canHide) {
    CWarnings warnings(options);
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_GEOMETRY); pos;) {
        const C3DSceneNode* node = scene.GetNextNode(object, pos);
        ListLostChannels(*object, types, warnings);
        if (!canHide && node->IsFlagSet(NODE_HIDDEN)) warnings.List(TEXT_FORMAT_CANNOT_HOLD, LoadStringW(TEXT_HIDDEN));
    }
    warnings.Report();
}

CRGBColor GetSeenColor(const C3DMaterial& material) {
    const CRGBColor color = material.GetDiffuseColor();
    const float factor = material.GetDiffuseFactor();
    if (factor == 1) return color;
    CRGBColor seen = color * factor;
    if (material.IsFlagSet(MATERIAL_GLOWS)) seen = seen + material.GetAmbientColor(0, true);
    seen.a = color.a;
    return seen;
}

std::string ToLineText(const CString& name) {
    std::string text = ToUtf8(name);
    std::replace_if(
        text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; }, '_');
    return text;
}

void ReportOtherTextures(const C3DScene& scene, CIoOptions& log) {
    for (const C3DMaterial* material : GetMaterials(scene))
        for (const MapType type : {MAP_AMBIENT, MAP_SPECULAR, MAP_TRANSPARENCY, MAP_BUMP})
            if (material->GetMaterialMap(type))
                return log.AddLogInfo(IoLogInfo::warning, LoadStringW(TEXT_OTHER_TEXTURES));
}

void ReportLostTints(const C3DScene& scene, CIoOptions& log) {
    const auto hasTint = [](const C3DMaterial* material) {
        const auto [r, g, b, a] = material->GetDiffuseColor();
        return material->GetDiffuseMaps() && !material->IsFlagSet(MATERIAL_UNTINTED) && (r != g || g != b);
    };
    if (std::ranges::any_of(GetMaterials(scene), hasTint))
        log.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_LOST_OF_MATERIALS, LoadStringW(TEXT_TINTS)));
}

void ReportLostMaterials(const C3DScene& scene, CIoOptions& log, bool keepsTexture) {
    CWarnings warnings(log);
    for (const C3DMaterial* material : GetMaterials(scene)) {
        if (material->GetTransparencyFactor() > 0) warnings.List(TEXT_FORMAT_CANNOT_HOLD, LoadStringW(TEXT_OPACITY));
        for (int type = MAP_DIFFUSE; !keepsTexture && type <= MAP_BUMP; type++)
            if (material->GetMaterialMap(MapType(type)))
                warnings.List(TEXT_FORMAT_CANNOT_HOLD, LoadStringW(TEXT_TEXTURES));
    }
    warnings.Report();
    if (keepsTexture) ReportOtherTextures(scene, log);
}
