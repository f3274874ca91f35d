#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/modo/LxoGeometry.h"
#include "formats/formatpack/modo/LxoIo.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "formats/formatpack/modo/chunks/LxoCopy.h"
#include "formats/formatpack/modo/chunks/LxoLoader.h"

namespace {

/// The places of names in the source's list of tags, and behind it.
class CTags {
public:
    explicit CTags(std::span<const std::string_view> present) : m_count(uint32_t(present.size())) {
        for (uint32_t i = 0; i < m_count; i++) m_indices.emplace(FromNarrowText(present[i]), i);
    }

    uint32_t GetIndex(const CString& name) {
        const auto [entry, isNew] = m_indices.emplace(name, m_count);
        if (isNew) m_added.push_back(ToUtf8(name)), m_count++;
        return entry->second;
    }
    const std::vector<std::string>& GetAdded() const { return m_added; }

private:
    uint32_t m_count;
    std::map<CString, uint32_t> m_indices;
    std::vector<std::string> m_added;
};

/// The mesh of each layer that the scene shows: that of the last node, where there are several.
std::map<uint32_t, const C3DSceneNode*> FindMeshes(const C3DScene& scene, const LxoSource& source,
                                                   const LxoContents& contents, CWarnings& warnings) {
    std::map<const void*, uint32_t> layers;
    for (const uint32_t& layer : source.layers)
        if (contents.geometry.contains(layer)) layers[&layer] = layer;
    std::map<uint32_t, const C3DSceneNode*> meshes;
    C3DGeomObject* object = nullptr;
    for (C3DNodePos position = scene.GetFirstNode(OBJECT_GEOMETRY); position;) {
        const C3DSceneNode* node = scene.GetNextNode(object, position);
        const auto layer = layers.find(object->GetCustomData().GetPtr(LxoSource::kLayerKey));
        if (layer == layers.end())
            warnings.Add(TEXT_UPDATE_NEW_OBJECT, node->GetName());
        else if (object->GetKindOf() != OBJECT_CURVE && object->GetFaceList())
            meshes[layer->second] = node;
    }
    return meshes;
}

/// Adds what the old layer has besides faces, on points of its own.
void KeepOtherPolygons(LXtGeomData& geometry, const LXtGeomData& old, const LxoContents& contents, CTags& tags) {
    std::map<uint32_t, uint32_t> newPoints;
    for (const IffPolygonRun& run : old.runs) {
        if (LXtGeomData::AreFaces(run.type)) continue;
        for (uint32_t polygon = run.first; polygon < run.end; polygon++) {
            for (const uint32_t point : old.GetCorners(polygon)) {
                const auto [entry, isNew] = newPoints.emplace(point, uint32_t(geometry.points.size()));
                const auto& [x, y, z] = old.points[point];
                if (isNew) geometry.points.push_back({x, y, -z});
                geometry.corners.push_back(entry->second);
            }
            const uint32_t tag = old.tags[polygon];
            geometry.EndPolygon(run.type, tag == kIffNone ? tag : tags.GetIndex(FromNarrowText(contents.tags[tag])));
        }
        std::vector<uint32_t>& flags = geometry.runs.back().flags;
        flags.insert(flags.end(), run.flags.begin(), run.flags.end());
    }
}

/// False when the source is damaged.
bool WriteUpdate(LxoWriter& writer, const C3DScene& scene, const LxoSource& source, CWarnings& warnings) {
    CParserFile file(source.path, CParserFile::READ);
    LxoLoader loader(file.GetText());
    LxoContents contents;
    if (loader.Load(contents) != LXO_OK) return false;

    CTags tags(loader.GetTagNames());
    std::map<uint32_t, LxoMaterialUse> uses;
    const auto getUse = [&](uint32_t id) -> LxoMaterialUse& {
        const auto [use, isNew] = uses.try_emplace(id);
        const C3DMaterial* material = id == 0 ? nullptr : scene.GetMaterialByID(id); // 0 is that of faces without a tag
        if (isNew && material) use->second.tag = tags.GetIndex(material->GetName());
        return use->second;
    };
    LxoUpdater updater(file.GetText(), writer);
    for (const auto& [id, node] : FindMeshes(scene, source, contents, warnings)) {
        LXtGeomData geometry, &layer = contents.geometry.at(id);
        geometry.id = id;
        const auto count = [&](IffMapKind kind) { return std::ranges::count(layer.maps, kind, &IffVertexMap::kind); };
        if (!ConvertToGeomData(geometry, *node->GetGeomObject(), scene, getUse) || count(IFF_MAP_NORMAL) > 1)
            warnings.Add(TEXT_FURTHER_MAPS, node->GetName());
        KeepOtherPolygons(geometry, layer, contents, tags);
        updater.AddReplacement(layer = std::move(geometry));
    }
    updater.AddTags(loader.GetTagNames().size(), tags.GetAdded());
    if (updater.Run() != LXO_OK && !writer.HasOverflowed()) return false;

    const LxoUpdater::Losses& losses = updater.GetLosses();
    for (const uint32_t type : losses.polygonTypes) warnings.Add(TEXT_UPDATE_SUBDIVISION, GetIffIdText(type));
    for (const uint32_t type : losses.tagTypes) warnings.Add(TEXT_UPDATE_TAGS, GetIffIdText(type));
    for (const uint32_t type : losses.mapTypes) warnings.Add(TEXT_UPDATE_MAPS, GetIffIdText(type));
    return true;
}

}

bool CLxoIo::Update(const CString& fileName, C3DScene* scene, void* parserData, CSceneExportOptions& options) {
    if (!parserData) return false;
    // Meshes that have taken in their transforms no longer fit the file's items.
    if (options.m_flags & (EXPORT_GLOBAL_COORDINATES | EXPORT_CONCATENATE)) return Save(fileName, scene, options);
    LxoWriter writer;
    CWarnings warnings(options);
    const bool isWritten = WriteUpdate(writer, *scene, *static_cast<const LxoSource*>(parserData), warnings);
    ThrowIfCancelled();
    if (!isWritten) GetIoMgr().SetIoError(IO_BAD_FORMAT, &options);
    return isWritten && SaveChunks(writer, fileName, *this, options);
}
