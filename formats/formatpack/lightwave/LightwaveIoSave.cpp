/*
 * Writes a scene as an LWO2 object, with a layer for each geometry node that isn't empty. Layers
 * are numbered first and then turned into chunks in a buffer of their own, because that work
 * settles which surfaces exist and what vertex maps they name. After that the surface names, image
 * clips, buffered layers and surfaces go out in this order. Polygons refer to a surface by its
 * index in m_surfaces, so the vector may grow at its end but must not be reordered. SaveChunks
 * finally puts the bytes on disk, or refuses a scene that is too large.
 */
#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/KeptBytes.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/iff/MeshToLayer.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/lightwave/LightwaveIo.h"
#include "formats/formatpack/lightwave/LwoTextures.h"
#include "platform/core/IffWriter.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/text/StringTools.h"

namespace {

constexpr IffIndex kNoEnvelope{0};
// Stands for no parent in the file's 16 bits, so numbers that are kept have to lie below it.
constexpr uint32_t kNoLayer = 0xFFFF;

bool IsLayer(const C3DSceneNode& node) {
    const C3DGeomObject* object = node.GetGeomObject();
    return object && !object->IsFlagSet(OBJECT_EMPTY);
}

class CObjectWriter {
public:
    CObjectWriter(const C3DScene& scene, const CString& fileName, CIoOptions& log);
    void Write(CIffWriter& out);

private:
    /// A surface names the vertex maps that it takes from each layer, and says how smooth it is: where meshes disagree
    /// on these, a material becomes several surfaces.
    struct Surface {
        const C3DMaterial* material;
        CString name;
        float smoothAngle;
        std::string uvMap{}, colorMap{};
        // Set once a mesh has fixed the smoothing and map names; until then these may still be
        // changed.
        bool isUsed = false;
    };
    using MapNames = std::map<const CChannel*, std::string>;

    void NumberLayers();
    uint32_t GetParentLayer(const C3DSceneNode& node) const;
    void AddLayer(const C3DSceneNode& node, const C3DGeomObject& object);
    /// As the surfaces expect them, as far as that goes.
    MapNames NameMaps(const CMeshToLayer& mesh) const;
    uint32_t GetSurface(uint32_t material, float smoothAngle, const std::string& uvMap, const std::string& colorMap);
    void WriteSurface(CIffWriter& out, const Surface& surface, uint32_t clip) const;
    void WriteTexture(CIffWriter& out, const Surface& surface, uint32_t clip) const;

    const C3DScene& m_scene;
    const CString& m_fileName;
    CWarnings m_warnings;
    CIffWriter m_layers;                               // they decide on the surfaces, whose names go before them
    std::map<const C3DSceneNode*, uint32_t> m_layerOf; // its own, or the nearest above it
    std::vector<Surface> m_surfaces;
    // An index rather than a pointer, because m_surfaces grows while layers are added.
    std::map<uint32_t, uint32_t> m_firstSurface; // of each material
    std::map<std::tuple<uint32_t, float, std::string, std::string>, uint32_t> m_others;
    CHashTable<CString> m_names;
};

CObjectWriter::CObjectWriter(const C3DScene& scene, const CString& fileName, CIoOptions& log)
    : m_scene(scene), m_fileName(fileName), m_warnings(log) {
    const std::map<uint32_t, CString> names = GetUniqueMaterialNames(scene, m_names);
    // Every material gets a surface, used or not. Its name stays taken in m_names, so surfaces
    // split off later can't repeat it.
    for (const C3DMaterial* material : GetMaterials(scene)) {
        m_firstSurface[material->GetMaterialID()] = uint32_t(m_surfaces.size());
        m_surfaces.push_back({material, names.at(material->GetMaterialID()), material->GetSmoothAngle()});
    }
}

/// Scenes load layers by their numbers, so those that were read keep theirs.
void CObjectWriter::NumberLayers() {
    // A node that was not read from a layer gives 0 - 1, which wraps to the largest value and so
    // fails the test against kNoLayer.
    const auto getOldNumber = [](const C3DSceneNode& node) { return uint32_t(CLightwaveIo::GetLayerOf(node) - 1); };
    std::set<uint32_t> kept;
    // All old numbers are gathered before a new one is given out; otherwise a new node could take
    // the number of an old one further on.
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        m_layerOf[node] = kNoLayer;
        if (IsLayer(*node) && getOldNumber(*node) < kNoLayer) kept.insert(getOldNumber(*node));
    }
    // New layers fill the gaps: with 0 and 2 kept they become 1, 3 and 4.
    uint32_t next = 0;
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        uint32_t& number = m_layerOf[node];
        if (kept.contains(getOldNumber(*node))) {
            number = getOldNumber(*node);
        } else if (IsLayer(*node)) {
            while (kept.contains(next)) next++;
            number = next++;
        } else {
            // Takes over the number above it, which needs a walk that reaches parents before their
            // children. With nothing above it is kNoLayer.
            number = GetValueOr(m_layerOf, m_scene.GetParent(node), kNoLayer);
        }
    }
}

uint32_t CObjectWriter::GetParentLayer(const C3DSceneNode& node) const {
    const uint32_t own = m_layerOf.at(&node);
    // Climbs past nodes with the same number, such as the group that reading puts above a layer's
    // meshes. A mesh of layer 2 in a group of layer 2, itself under layer 0, thus has the parent 0
    // and not itself.
    for (auto above = m_layerOf.find(&node); above != m_layerOf.end();
         above = m_layerOf.find(m_scene.GetParent(above->first)))
        if (above->second != own) return above->second;
    return kNoLayer;
}

void CObjectWriter::Write(CIffWriter& out) {
    NumberLayers();
    // Fills m_layers and may add surfaces, so it has to be done before the list of tags goes out.
    for (const auto& [node, object] : WalkGeometry(m_scene))
        if (IsLayer(*node)) AddLayer(*node, *object);

    out.Begin("FORM"_4cc);
    out.Put("LWO2"_4cc);
    if (!m_surfaces.empty()) {
        out.Begin("TAGS"_4cc);
        // The place of a name in this list is the number that the polygons' SURF tags hold.
        for (const Surface& surface : m_surfaces) out.Put(ToUtf8(surface.name));
        out.End();
    }
    std::map<const C3DMaterial*, uint32_t> clips; // from 1, as 0 means no image
    for (const Surface& surface : m_surfaces) {
        const CMaterialMap* map = surface.material->GetDiffuseMaps();
        // Surfaces split from one material share its clip. The new number is worked out before the
        // entry goes in, so afterwards it equals the size: the first clip finds 0 entries, becomes
        // 1, and the size is 1.
        if (!map || !clips.emplace(surface.material, uint32_t(clips.size() + 1)).second) continue;
        out.Begin("CLIP"_4cc);
        out.Put(uint32_t(clips.size()));
        out.SubChunk("STIL"_4cc, ToLwoPath(GetTextureName(m_scene, *map, m_fileName)));
        out.End();
    }
    out.Append(m_layers);
    // The lookup gives 0 for a material without a map, and WriteSurface then leaves the texture
    // out.
    for (const Surface& surface : m_surfaces) WriteSurface(out, surface, clips[surface.material]);
}

void CObjectWriter::AddLayer(const C3DSceneNode& node, const C3DGeomObject& object) {
    IffLayer layer;
    CMeshToLayer mesh(object, m_scene, IFF_LIGHTWAVE, layer);
    // Comes first, as the curve below runs through the points it puts into the layer.
    mesh.AddPoints();
    const bool isCurve = object.GetKindOf() == OBJECT_CURVE || !object.GetFaceList();
    if (isCurve) {
        layer.AddCurveThroughPoints(kIffNone);
    } else {
        MapNames names = NameMaps(mesh);
        std::map<uint32_t, uint32_t> tags;
        for (const uint32_t id : mesh.GetMaterials()) {
            const C3DMaterial* material = m_scene.GetMaterialByID(id);
            // Without a channel the lookup in names yields an empty text, and the surface then
            // names no map. An id that belongs to no material falls back to the first surface, or
            // to no tag if there are no surfaces at all.
            tags[id] = material             ? GetSurface(id, GetSmoothAngle(object, material),
                                                         names[mesh.FindChannel(IFF_MAP_UV, *material)],
                                                         names[mesh.FindChannel(IFF_MAP_COLOR, *material)])
                       : m_surfaces.empty() ? kIffNone
                                            : 0;
        }
        // Many readers take only the last list of polygons in a layer, so one mesh is not written as two.
        const FLAGRESULT subdivided = mesh.IsSubdivided();
        if (subdivided == FLAG_SOME) m_warnings.Add(TEXT_PARTLY_SUBDIVIDED, node.GetName());
        mesh.AddFaces(subdivided == FLAG_ALL ? "PTCH"_4cc : "FACE"_4cc, tags);
        for (const IffMapKind kind : {IFF_MAP_UV, IFF_MAP_COLOR})
            for (const CChannel* channel : mesh.GetChannels(kind)) mesh.AddMap(kind, names[channel], channel);
    }

    CIffWriter& out = m_layers;
    IffVector pivot{};
    // Leaves the zeros in place for a node that was not read from a layer or had no pivot.
    CLightwaveIo::GetLayerOf(node, &pivot);
    out.Chunk("LAYR"_4cc, out.ToShort(m_layerOf[&node]), uint16_t(node.IsFlagSet(NODE_HIDDEN)), pivot,
              ToUtf8(node.GetName()), uint16_t(GetParentLayer(node)));
    out.Begin("PNTS"_4cc);
    for (const IffVector& point : layer.points) out.Put(point);
    out.End();
    for (const IffPolygonRun& run : layer.runs) {
        layer.WritePolygons(out, run);
        if (!isCurve) layer.WriteTags(out, "SURF"_4cc, run);
    }
    // The maps go with the first run alone, which is enough as long as a mesh is written as a
    // single list.
    if (!layer.runs.empty())
        for (const IffVertexMap& map : layer.maps) layer.WriteCornerMap(out, map, layer.runs[0]);
}

CObjectWriter::MapNames CObjectWriter::NameMaps(const CMeshToLayer& mesh) const {
    MapNames names;
    for (const auto& [kind, title] : {std::pair(IFF_MAP_UV, "UV Texture "), {IFF_MAP_COLOR, "VC Texture "}}) {
        // Names need to differ within a kind, so the set starts afresh for UV and for colour.
        std::set<std::string> taken;
        for (const uint32_t id : mesh.GetMaterials()) {
            const C3DMaterial* material = m_scene.GetMaterialByID(id);
            const CChannel* channel = material ? mesh.FindChannel(kind, *material) : nullptr;
            if (!channel || names.contains(channel)) continue;
            const Surface& surface = m_surfaces[m_firstSurface.at(id)];
            const std::string& expected = kind == IFF_MAP_UV ? surface.uvMap : surface.colorMap;
            // Takes the name that the material's surface got from an earlier mesh, so that
            // GetSurface needn't split it. If that surface names "UV Texture 0", this mesh's
            // channel is called the same, unless another channel here already has the name.
            if (!expected.empty() && taken.insert(expected).second) names[channel] = expected;
        }
        int number = 0;
        for (const CChannel* channel : mesh.GetChannels(kind)) {
            const auto [entry, isNew] = names.try_emplace(channel);
            if (!isNew) continue;
            // Counts on until a name is free: with "UV Texture 0" taken above, the next channel
            // becomes "UV Texture 1".
            do entry->second = title + std::to_string(number++);
            while (!taken.insert(entry->second).second);
        }
    }
    return names;
}

uint32_t CObjectWriter::GetSurface(uint32_t material, float smoothAngle, const std::string& uvMap,
                                   const std::string& colorMap) {
    const uint32_t index = m_firstSurface.at(material);
    // Valid only until the vector grows below, so it must not be used after the push_back.
    Surface& first = m_surfaces[index];
    // The first mesh to use a material shapes its surface. If that one smooths up to 30 degrees
    // and a later one up to 60, the later one gets a surface of its own, which m_others finds
    // again for further meshes with the same values.
    if (!std::exchange(first.isUsed, true))
        first.smoothAngle = smoothAngle, first.uvMap = uvMap, first.colorMap = colorMap;
    if (first.smoothAngle == smoothAngle && first.uvMap == uvMap && first.colorMap == colorMap) return index;
    const auto [entry, isNew] =
        m_others.try_emplace({material, smoothAngle, uvMap, colorMap}, uint32_t(m_surfaces.size()));
    if (isNew)
        m_surfaces.push_back({first.material, GetUniqueName(m_names, first.name), smoothAngle, uvMap, colorMap, true});
    return entry->second;
}

void CObjectWriter::WriteSurface(CIffWriter& out, const Surface& surface, uint32_t clip) const {
    constexpr uint16_t kBothSides = 3;
    const C3DMaterial& material = *surface.material;
    out.Begin("SURF"_4cc);
    out.Put(ToUtf8(surface.name), "");
    const CRGBColor color = material.GetDiffuseColor();
    out.SubChunk("COLR"_4cc, color.r / 255.f, color.g / 255.f, color.b / 255.f, kNoEnvelope);
    // The ambient factor holds the luminosity that was read, but counts as such only for materials
    // marked as glowing.
    out.SubChunk("LUMI"_4cc, material.IsFlagSet(MATERIAL_GLOWS) ? material.GetAmbientFactor() : 0.f, kNoEnvelope);
    out.SubChunk("DIFF"_4cc, material.GetDiffuseFactor(), kNoEnvelope);
    out.SubChunk("SPEC"_4cc, material.GetSpecularColor().GetLuminance(), kNoEnvelope);
    out.SubChunk("GLOS"_4cc, material.GetSpecularFactor(), kNoEnvelope);
    out.SubChunk("TRAN"_4cc, material.GetTransparencyFactor(), kNoEnvelope);
    out.SubChunk("SMAN"_4cc, surface.smoothAngle, kNoEnvelope);
    const std::string others = GetKeptBytes(material, "LIGT"_4cc);
    // The kept bytes may already say which sides are shown; a second SIDE would contradict them.
    if (others.find("SIDE") == others.npos) out.SubChunk("SIDE"_4cc, kBothSides);
    out.Put(IffBytes{others});
    if (clip) WriteTexture(out, surface, clip);
    if (!surface.colorMap.empty()) {
        float intensity = 1;
        material.GetVertexColor(0, intensity);
        out.SubChunk("VCOL"_4cc, intensity, kNoEnvelope, "RGBA"_4cc, surface.colorMap);
    }
    out.End();
}

void CObjectWriter::WriteTexture(CIffWriter& out, const Surface& surface, uint32_t clip) const {
    constexpr uint16_t kEnabled = 1, kNormalBlending = 0;
    const LwoTexture texture = ToLwoTexture(*surface.material->GetDiffuseMaps());
    // The clip belongs to the material, but a split surface may come from a mesh without UVs. A UV
    // projection would then have no map to name, so no texture is written.
    if (texture.projection == LWO_UV && surface.uvMap.empty()) return;
    out.BeginSub("BLOK"_4cc);
    out.BeginSub("IMAP"_4cc);
    out.Put("\x80"); // ordinal
    out.SubChunk("CHAN"_4cc, "COLR"_4cc);
    out.SubChunk("ENAB"_4cc, kEnabled);
    out.SubChunk("OPAC"_4cc, kNormalBlending, 1.f, kNoEnvelope);
    // Closes the header only; what follows stands beside it in the block.
    out.End();
    out.SubChunk("AXIS"_4cc, texture.axis);
    out.SubChunk("PROJ"_4cc, texture.projection);
    out.SubChunk("IMAG"_4cc, IffIndex{clip});
    // With UVs the map alone places the image. Other projections need their repeats, centre, size
    // and rotation.
    if (texture.projection == LWO_UV) {
        out.SubChunk("VMAP"_4cc, surface.uvMap);
    } else {
        out.SubChunk("WRPW"_4cc, texture.widthRepeats, kNoEnvelope);
        out.SubChunk("WRPH"_4cc, texture.heightRepeats, kNoEnvelope);
        out.BeginSub("TMAP"_4cc);
        out.SubChunk("CNTR"_4cc, texture.centre, kNoEnvelope);
        out.SubChunk("SIZE"_4cc, texture.size, kNoEnvelope);
        out.SubChunk("ROTA"_4cc, texture.rotation, kNoEnvelope);
        out.End();
    }
    out.End();
}

}

void CLightwaveIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_unit = UNIT_METER;
    // Layers are written with a pivot but no transform, so the points must be in scene
    // coordinates. Normals can go, as UV and colour maps are the only ones written.
    options.m_forcedFlags = EXPORT_GLOBAL_COORDINATES | EXPORT_REMOVE_NORMALS;
    // The same exchange of axes as on loading, so an object comes back the way it was.
    options.m_swap = m_sceneObjectMode ? 0 : SWAP_YZ;
    options.m_keepsSubdivision = true;
}

bool CLightwaveIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    ReportLostTextures(*scene, options);
    ReportLostTints(*scene, options);
    CIffWriter out;
    CObjectWriter(*scene, fileName, options).Write(out);
    return SaveChunks(out, fileName, *this, options);
}
