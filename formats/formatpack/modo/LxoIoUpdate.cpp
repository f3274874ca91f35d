/*
 * Saves a scene as a copy of the file it was read from, with new data just for layers whose meshes
 * changed. Update hands over to Save when objects no longer stand where the file's items put them.
 * Otherwise WriteUpdate loads the kept bytes again, CLayers matches objects to layers by the
 * addresses they remember, and changed meshes go through ConvertToGeomData and KeepOtherPolygons
 * to the updater. CTags gathers tag names on the way, so its additions are passed on after the
 * last mesh and before the updater runs.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/io/StoredMeshes.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/ParserFile.h"
#include "formats/common/TextureFiles.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/modo/LxoGeometry.h"
#include "formats/formatpack/modo/LxoIo.h"
#include "formats/formatpack/modo/LxoMaterials.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "formats/formatpack/modo/chunks/LxoCopy.h"
#include "formats/formatpack/modo/chunks/LxoLoader.h"
#include "zortools/foundation/files/FilePath.h"

#include <cmath>
#include <ranges>

namespace {

/// The places of names in the source's list of tags, and behind it.
class CTags {
public:
    // A repeated name keeps its first index, but each entry counts, so that new names land behind
    // the whole list. With A, B, A present, A is 0, B is 1, and the first new name gets 3.
    explicit CTags(std::span<const std::string_view> present) : m_count(uint32_t(present.size())) {
        for (uint32_t i = 0; i < m_count; i++) m_indices.emplace(FromNarrowText(present[i]), i);
    }

    uint32_t GetIndex(const CString& name) {
        const auto [entry, isNew] = m_indices.emplace(name, m_count);
        // The name is appended as the count grows, so the place in the added list plus the number
        // of present tags is the index that was returned.
        if (isNew) m_added.push_back(ToUtf8(name)), m_count++;
        return entry->second;
    }
    const std::vector<std::string>& GetAdded() const { return m_added; }

private:
    uint32_t m_count;
    std::map<CString, uint32_t> m_indices;
    std::vector<std::string> m_added;
};

bool IsMesh(const C3DGeomObject& object) { return object.GetKindOf() != OBJECT_CURVE && object.GetFaceList(); }

/// What the scene has for the file's layers.
class CLayers {
public:
    // Describes the object chosen to stand for a layer. Layers that no mesh object remembers have
    // no entry, and the update leaves them as they are.
    struct CMesh {
        const C3DSceneNode* node = nullptr;
        int64_t triangles = 0;
        bool isStored = false;    ///< the layer stays as it is
        bool isFuller = false;    ///< than some object that shows it
        int64_t storedPoints = 0; ///< some of which the scene may have joined
    };

    CLayers(const C3DScene& scene, const LxoSource& source, const LxoContents& contents, CWarnings& warnings);

    const std::map<uint32_t, CMesh>& GetMeshes() const { return m_meshes; }
    /// Puts the size of what the file shows, hidden or not, in the place of the scene's.
    void CountWritten(const C3DScene& scene, CSceneExportOptions& options) const;

private:
    std::map<const void*, uint32_t> m_layers; // by what objects remember of them
    std::map<uint32_t, CMesh> m_meshes;
};

/// Where objects of one layer differ, an unchanged one counts, or else the fullest.
CLayers::CLayers(const C3DScene& scene, const LxoSource& source, const LxoContents& contents, CWarnings& warnings) {
    // Must be a reference: objects remember the address of the set's entry, and that of a copy
    // would match none of them.
    for (const uint32_t& layer : source.layers)
        if (contents.geometry.contains(layer)) m_layers[&layer] = layer;
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE)) {
        const uint32_t* layer = FindValue(m_layers, object->GetCustomData().GetPtr(LxoSource::kLayerKey));
        // An object without such an address, or with one from another file, has no layer to go to,
        // so the update leaves it out and warns.
        if (!layer) {
            warnings.Add(TEXT_UPDATE_NEW_OBJECT, node->GetName());
        } else if (IsMesh(*object)) {
            CMesh& mesh = m_meshes[*layer];
            // A face with n corners makes n - 2 triangles: a quad and a triangle have 7 corners,
            // and 7 - 2 * 2 = 3.
            const int64_t triangles = int64_t(object->GetFaceList()->GetCornerCount()) - 2 * object->GetFaceNbr();
            // One unchanged object is enough to keep the layer as it is.
            mesh.isStored |= IsStoredMesh(*object);
            // Compares with the objects seen before, so it must come before the next choice of a
            // node. With equal counts the first object stays.
            mesh.isFuller |= mesh.node && triangles != mesh.triangles;
            mesh.storedPoints = int64_t(contents.geometry.at(*layer).points.size());
            if (!mesh.node || triangles > mesh.triangles) mesh.node = node, mesh.triangles = triangles;
        }
    }
    for (const auto& [layer, mesh] : m_meshes)
        if (mesh.isFuller) warnings.Add(TEXT_UPDATE_SHARED_MESH, mesh.node->GetName());
}

void CLayers::CountWritten(const C3DScene& scene, CSceneExportOptions& options) const {
    options.m_writtenFaces = options.m_writtenPoints = 0;
    for (const auto& [node, object] : WalkGeometry(scene)) {
        const uint32_t* layer = FindValue(m_layers, object->GetCustomData().GetPtr(LxoSource::kLayerKey));
        if (!layer) continue;
        // The entry exists, as the constructor made one for the layer of each mesh object it met.
        const CMesh* mesh = IsMesh(*object) ? &m_meshes.at(*layer) : nullptr;
        // Every place that shows the layer will show the chosen mesh in the new file, so that one
        // is counted, not the object found here.
        const C3DGeomObject& written = mesh ? *mesh->node->GetGeomObject() : *object;
        if (mesh) options.m_writtenFaces += mesh->triangles;
        options.m_writtenPoints += mesh && mesh->isStored ? mesh->storedPoints : written.GetPointNbr();
    }
}

/// Adds what the old layer has besides faces, on points of its own.
void KeepOtherPolygons(LXtGeomData& geometry, const LXtGeomData& old, const LxoContents& contents, CTags& tags) {
    // From old point indices to new ones. Polygons that shared a point still share it, and points
    // that only faces used aren't copied.
    std::map<uint32_t, uint32_t> newPoints;
    for (const IffPolygonRun& run : old.runs) {
        if (LXtGeomData::AreFaces(run.type)) continue;
        for (uint32_t polygon = run.first; polygon < run.end; polygon++) {
            for (const uint32_t point : old.GetCorners(polygon)) {
                const auto [entry, isNew] = newPoints.emplace(point, uint32_t(geometry.points.size()));
                // The loaded layer and the one to be written differ in the sign of z: (1, 2, 3) is
                // added as (1, 2, -3).
                const auto& [x, y, z] = old.points[point];
                if (isNew) geometry.points.push_back({x, y, -z});
                geometry.corners.push_back(entry->second);
            }
            // Indices of the old tags are translated by name, so that they agree with those which
            // the new faces get from the same CTags.
            const uint32_t tag = old.tags[polygon];
            geometry.EndPolygon(run.type, tag == kIffNone ? tag : tags.GetIndex(FromNarrowText(contents.tags[tag])));
        }
        std::vector<uint32_t>& flags = geometry.runs.back().flags;
        flags.insert(flags.end(), run.flags.begin(), run.flags.end());
    }
}

/// Whether some object no longer stands where the file's items place its layer.
bool IsMoved(const C3DScene& scene) {
    constexpr float kRounding = 1e-4f;
    CNodeTransforms transforms(0, false);
    for (const auto& [node, object] : WalkGeometry(scene)) {
        const C4x4TMatrix<float> place = transforms.GetNodeTM(node);
        C4x4TMatrix<float> former;
        // Nodes without a recorded place have nothing to be compared with.
        if (!node->GetCustomData().GetBinary(LxoSource::kPlaceKey, &former, sizeof former)) continue;
        const std::span<const float> now(&place.m[0][0], 16), then(&former.m[0][0], 16);
        // The tolerance grows with the largest entry of the former matrix, as rounding does, but
        // counts that as at least 1: a translation of 500 allows 0.05, a plain rotation 0.0001.
        const float largest = std::abs(*std::ranges::max_element(then, {}, [](float v) { return std::abs(v); }));
        for (size_t i = 0; i < then.size(); i++)
            if (std::abs(now[i] - then[i]) > kRounding * std::max(largest, 1.0f)) return true;
    }
    return false;
}

/// What the new file calls the pictures of the source, where that differs.
std::map<std::string, std::string> GetMovedStills(const C3DScene& scene, const LxoSource& source,
                                                  CSceneExportOptions& options) {
    // Names are looked up as paths but returned in the file's own spelling, by which the updater
    // can find them. Several spellings of one path each get an entry.
    const std::set<std::string> stills = LxoStillNames(source.file).Find();
    std::set<CString> paths;
    for (const std::string& still : stills) paths.insert(GetLxoPicturePath(still));
    const auto movedPaths = GetMovedTextureNames(scene, source.name, paths, options);
    std::map<std::string, std::string> moved;
    for (const std::string& still : stills)
        if (const CString* path = FindValue(movedPaths, GetLxoPicturePath(still))) moved[still] = ToUtf8(*path);
    return moved;
}

/// False when the thread is asked to stop.
bool WriteUpdate(LxoWriter& writer, const C3DScene& scene, const LxoSource& source, CSceneExportOptions& options) {
    CWarnings warnings(options);
    LxoLoader loader(source.file);
    LxoContents contents;
    // Loaded anew, as the contents that Read used are gone and the source keeps just the bytes.
    if (loader.Load(contents) != LXO_OK) return false;
    const CLayers layers(scene, source, contents, warnings);
    layers.CountWritten(scene, options);
    const bool isMoved = !fileIsSameFile(source.name, options.m_fileName);
    // Also true when the scene has no mesh of the file left; the result is then a plain copy. In
    // another folder the names of pictures may have to change, so a moved file takes the long way.
    if (!isMoved && std::ranges::all_of(layers.GetMeshes() | std::views::values, &CLayers::CMesh::isStored))
        return writer.Put(IffBytes{source.file}), true;

    CTags tags(loader.GetTagNames());
    std::map<uint32_t, LxoMaterialUse> uses;
    // Keeps one entry per material over all meshes, so later meshes see what earlier ones noted in
    // it. References to entries stay valid while the map grows. An id without a material keeps
    // kIffNone as its tag.
    const auto getUse = [&](uint32_t id) -> LxoMaterialUse& {
        const auto [use, isNew] = uses.try_emplace(id);
        const C3DMaterial* material = id == 0 ? nullptr : scene.GetMaterialByID(id); // 0 is that of faces without a tag
        if (isNew && material) use->second.tag = tags.GetIndex(material->GetName());
        return use->second;
    };
    LxoUpdater updater(source.file, writer);
    if (isMoved) updater.SetMoved(GetMovedStills(scene, source, options));
    for (const auto& [id, mesh] : layers.GetMeshes()) {
        if (mesh.isStored) continue;
        const C3DSceneNode* node = mesh.node;
        LXtGeomData geometry, &layer = contents.geometry.at(id);
        geometry.id = id;
        const auto count = [&](IffMapKind kind) { return std::ranges::count(layer.maps, kind, &IffVertexMap::kind); };
        // The conversion comes first in the condition, so it runs in any case. The second part is
        // about the old layer: reading took just one of its normal maps.
        if (!ConvertToGeomData(geometry, *node->GetGeomObject(), scene, getUse) || count(IFF_MAP_NORMAL) > 1)
            warnings.Add(TEXT_FURTHER_MAPS, node->GetName());
        // Reads the old layer, so it must come before the line below, which overwrites it.
        KeepOtherPolygons(geometry, layer, contents, tags);
        // The new geometry moves into the contents, which last until the updater has run, while
        // the local one ends with this pass.
        updater.AddReplacement(layer = std::move(geometry));
    }
    updater.AddTags(loader.GetTagNames().size(), tags.GetAdded());
    // A writer that overflowed is no sign of a bad file, so it counts as written here and goes on
    // to SaveChunks.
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
    if (options.m_flags & (EXPORT_GLOBAL_COORDINATES | EXPORT_CONCATENATE) || IsMoved(*scene)) {
        if (const CFileGaps gaps = CFileGaps::Of(*scene); gaps.Protect(fileName))
            return Fail(FormatString(TEXT_READ_IN_PART, gaps.failure), options);
        options.m_flags &= ~EXPORT_UPDATE;
        CWarnings(options).Add(TEXT_WRITTEN_ANEW);
        return Save(fileName, scene, options);
    }
    LxoWriter writer;
    const bool isWritten = WriteUpdate(writer, *scene, *static_cast<const LxoSource*>(parserData), options);
    // A stop also makes WriteUpdate return false, so it must be handled before that is taken for a
    // bad format.
    ThrowIfCancelled();
    if (!isWritten) return Fail(IO_BAD_FORMAT, options);
    return SaveChunks(writer, fileName, *this, options);
}
