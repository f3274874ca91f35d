#include "formats/formatpack/modo/LxoGeometry.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/formatpack/iff/MeshToLayer.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "formats/formatpack/modo/chunks/LxoWriter.h"

namespace {

using Uses = std::map<uint32_t, LxoMaterialUse*>; // by material

/// A texture names one map for all meshes, so for the faces of some materials a map may stand for another channel.
struct UvMap {
    std::string name;
    const CChannel* channel;
    std::map<uint32_t, const CChannel*> exceptions{};
};

/// The name that it came with, or the one that a texture expects, or one after the first material that it covers.
std::string GetName(CChannel& channel, size_t index, const std::string& expected, LxoMaterialUse* first) {
    CString own;
    channel.GetCustomData().GetString(kLxoMapNameKey, own);
    if (!own.IsEmpty()) return ToUtf8(own);
    if (!expected.empty()) return expected;
    if (first && !first->name.empty()) return LxoWriter::UvSetName(first->name, ++first->namedMaps);
    return index == 0 ? "Texture" : "Texture_" + std::to_string(index);
}

void AddUvMaps(CMeshToLayer& mesh, const C3DScene& scene, const Uses& uses) {
    std::map<uint32_t, const CChannel*> channelOfTexture; // by material
    for (const auto& [id, use] : uses)
        if (const CChannel* channel = use->uvMap ? mesh.FindChannel(IFF_MAP_UV, *scene.GetMaterialByID(id)) : nullptr)
            channelOfTexture[id] = channel;

    std::vector<UvMap> maps;
    const auto find = [&](const std::string& name) { return std::ranges::find(maps, name, &UvMap::name); };
    for (CChannel* channel : mesh.GetChannels(IFF_MAP_UV)) {
        std::string expected;
        for (const auto& [id, wanted] : channelOfTexture)
            if (wanted == channel && expected.empty()) expected = *uses.at(id)->uvMap;
        LxoMaterialUse* const first = GetValueOr(uses, mesh.GetFirstMaterial(*channel), nullptr);
        std::string name = GetName(*channel, maps.size(), expected, first);
        while (find(name) != maps.end()) name += "_" + std::to_string(maps.size());
        maps.push_back({name, channel});
    }
    for (const auto& [id, channel] : channelOfTexture) {
        std::string& name = *uses.at(id)->uvMap;
        if (name.empty()) name = std::ranges::find(maps, channel, &UvMap::channel)->name;
        UvMap& map = find(name) == maps.end() ? maps.emplace_back(UvMap{name, nullptr}) : *find(name);
        if (map.channel != channel) map.exceptions[id] = channel;
    }
    for (const UvMap& map : maps) mesh.AddMap(IFF_MAP_UV, map.name, map.channel, map.exceptions);
}

}

bool ConvertToGeomData(LXtGeomData& geometry, const C3DGeomObject& object, const C3DScene& scene,
                       const std::function<LxoMaterialUse&(uint32_t)>& getUse) {
    if (!object.GetFaceList()) return true;
    CMeshToLayer mesh(object, scene, IFF_MODO, geometry);
    Uses uses;
    std::map<uint32_t, uint32_t> tags;
    for (const uint32_t id : mesh.GetMaterials()) tags[id] = (uses[id] = &getUse(id))->tag;
    mesh.AddPoints();
    uint32_t subdivision = 0;
    object.GetCustomData().GetUInt(kLxoSubdivisionKey, subdivision, "SUBD"_4cc);
    mesh.AddFaces(subdivision, tags);

    const std::vector<CChannel*> normals = mesh.GetChannels(IFF_MAP_NORMAL), colors = mesh.GetChannels(IFF_MAP_COLOR);
    if (!normals.empty()) mesh.AddMap(IFF_MAP_NORMAL, "Surface Normal", normals[0]);
    for (const auto& [id, use] : uses)
        if (normals.empty() && use->smoothAngle) *use->smoothAngle = GetSmoothAngle(object, scene.GetMaterialByID(id));
    if (!colors.empty()) mesh.AddMap(IFF_MAP_COLOR, "Color", colors[0]);
    AddUvMaps(mesh, scene, uses);
    return colors.size() <= 1;
}
