#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/tree/Scene.h"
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
constexpr uint16_t kNoParent = 0xFFFF;

class CObjectWriter {
public:
    CObjectWriter(const C3DScene& scene, const CString& fileName);
    void Write(CIffWriter& out);

private:
    /// A surface names its vertex maps, which belong to one layer: a material that takes values from several becomes
    /// as many surfaces.
    struct Surface {
        const C3DMaterial* material;
        CString name;
        std::string uvMap{}, colorMap{};
        bool isUsed = false;
    };

    void AddLayer(const C3DSceneNode& node, const C3DGeomObject& object, uint16_t parent);
    uint32_t GetSurface(uint32_t material, const std::string& uvMap, const std::string& colorMap);
    void WriteSurface(CIffWriter& out, const Surface& surface, uint32_t clip) const;
    void WriteTexture(CIffWriter& out, const Surface& surface, uint32_t clip) const;

    const C3DScene& m_scene;
    const CString& m_fileName;
    CIffWriter m_layers; // they decide on the surfaces, whose names go before them
    size_t m_layerCount = 0;
    std::array<int, IFF_MAP_KINDS> m_mapCounts{};
    std::vector<Surface> m_surfaces;
    std::map<uint32_t, uint32_t> m_firstSurface; // of each material
    CHashTable<CString> m_names;
};

CObjectWriter::CObjectWriter(const C3DScene& scene, const CString& fileName) : m_scene(scene), m_fileName(fileName) {
    const std::map<uint32_t, CString> names = GetUniqueMaterialNames(scene, m_names);
    for (const C3DMaterial* material : GetMaterials(scene)) {
        m_firstSurface[material->GetMaterialID()] = uint32_t(m_surfaces.size());
        m_surfaces.push_back({material, names.at(material->GetMaterialID())});
    }
}

void CObjectWriter::Write(CIffWriter& out) {
    std::map<const C3DSceneNode*, uint16_t> layerOfNode; // its own, or the nearest above it
    C3DBaseObject* object = nullptr;
    for (C3DNodePos position = m_scene.GetFirstNode(OBJECT_ALL); position;) {
        const C3DSceneNode* node = m_scene.GetNextNode(object, position);
        const auto above = layerOfNode.find(m_scene.GetParent(node));
        const uint16_t parent = above == layerOfNode.end() ? kNoParent : above->second;
        const bool isLayer = object->IsGeomObject() && !object->IsFlagSet(OBJECT_EMPTY);
        layerOfNode[node] = isLayer ? uint16_t(m_layerCount) : parent;
        if (isLayer) AddLayer(*node, *node->GetGeomObject(), parent);
    }

    out.Begin("FORM"_4cc);
    out.Put("LWO2"_4cc);
    if (!m_surfaces.empty()) {
        out.Begin("TAGS"_4cc);
        for (const Surface& surface : m_surfaces) out.Put(ToUtf8(surface.name));
        out.End();
    }
    std::map<const C3DMaterial*, uint32_t> clips; // from 1, as 0 means no image
    for (const Surface& surface : m_surfaces) {
        const CMaterialMap* map = surface.material->GetDiffuseMaps();
        if (!map || !clips.emplace(surface.material, uint32_t(clips.size() + 1)).second) continue;
        out.Begin("CLIP"_4cc);
        out.Put(uint32_t(clips.size()));
        out.SubChunk("STIL"_4cc, ToLwoPath(GetTextureName(m_scene, *map, m_fileName)));
        out.End();
    }
    out.Append(m_layers);
    for (const Surface& surface : m_surfaces) WriteSurface(out, surface, clips[surface.material]);
}

void CObjectWriter::AddLayer(const C3DSceneNode& node, const C3DGeomObject& object, uint16_t parent) {
    IffLayer layer;
    CMeshToLayer mesh(object, IFF_LIGHTWAVE, layer);
    mesh.AddPoints();
    const bool isCurve = object.GetKindOf() == OBJECT_CURVE || !object.GetFaceList();
    if (isCurve) {
        layer.AddCurveThroughPoints(kIffNone);
    } else {
        std::map<const CChannel*, std::string> names;
        for (const auto& [kind, title] : {std::pair(IFF_MAP_UV, "UV Texture "), {IFF_MAP_COLOR, "VC Texture "}})
            for (const CChannel* channel : mesh.GetChannels(kind))
                names[channel] = title + std::to_string(m_mapCounts[kind]++);
        std::map<uint32_t, uint32_t> tags;
        for (const uint32_t id : mesh.GetMaterials()) {
            const C3DMaterial* material = m_scene.GetMaterialByID(id);
            tags[id] = material             ? GetSurface(id, names[mesh.FindChannel(IFF_MAP_UV, *material)],
                                                         names[mesh.FindChannel(IFF_MAP_COLOR, *material)])
                       : m_surfaces.empty() ? kIffNone
                                            : 0;
        }
        mesh.AddFaces(object.GetKindOf() == OBJECT_PATCH ? "PTCH"_4cc : "FACE"_4cc, tags);
        for (const IffMapKind kind : {IFF_MAP_UV, IFF_MAP_COLOR})
            for (const CChannel* channel : mesh.GetChannels(kind)) mesh.AddMap(kind, names[channel], channel);
    }

    CIffWriter& out = m_layers;
    out.Chunk("LAYR"_4cc, out.ToShort(m_layerCount++), uint16_t(node.IsFlagSet(NODE_HIDDEN)), IffVector{},
              ToUtf8(node.GetName()), parent);
    out.Begin("PNTS"_4cc);
    for (const IffVector& point : layer.points) out.Put(point);
    out.End();
    for (const IffPolygonRun& run : layer.runs) {
        layer.WritePolygons(out, run);
        if (!isCurve) layer.WriteTags(out, "SURF"_4cc, run);
    }
    for (const IffVertexMap& map : layer.maps) layer.WriteCornerMap(out, map);
}

uint32_t CObjectWriter::GetSurface(uint32_t material, const std::string& uvMap, const std::string& colorMap) {
    const uint32_t index = m_firstSurface.at(material);
    Surface& first = m_surfaces[index];
    if (!std::exchange(first.isUsed, true)) first.uvMap = uvMap, first.colorMap = colorMap;
    if (first.uvMap == uvMap && first.colorMap == colorMap) return index;
    m_surfaces.push_back({first.material, GetUniqueName(m_names, first.name), uvMap, colorMap, true});
    return uint32_t(m_surfaces.size() - 1);
}

void CObjectWriter::WriteSurface(CIffWriter& out, const Surface& surface, uint32_t clip) const {
    constexpr uint16_t kBothSides = 3;
    const C3DMaterial& material = *surface.material;
    out.Begin("SURF"_4cc);
    out.Put(ToUtf8(surface.name), "");
    const CRGBColor color = material.GetDiffuseColor();
    out.SubChunk("COLR"_4cc, color.r / 255.f, color.g / 255.f, color.b / 255.f, kNoEnvelope);
    out.SubChunk("LUMI"_4cc, material.GetAmbientFactor(), kNoEnvelope);
    out.SubChunk("DIFF"_4cc, material.GetDiffuseFactor(), kNoEnvelope);
    out.SubChunk("SPEC"_4cc, material.GetSpecularColor().GetLuminance(), kNoEnvelope);
    out.SubChunk("GLOS"_4cc, material.GetSpecularFactor(), kNoEnvelope);
    out.SubChunk("TRAN"_4cc, material.GetTransparencyFactor(), kNoEnvelope);
    out.SubChunk("SMAN"_4cc, material.GetSmoothAngle(), kNoEnvelope);
    out.SubChunk("SIDE"_4cc, kBothSides);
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
    if (texture.projection == LWO_UV && surface.uvMap.empty()) return;
    out.BeginSub("BLOK"_4cc);
    out.BeginSub("IMAP"_4cc);
    out.Put("\x80"); // ordinal
    out.SubChunk("CHAN"_4cc, "COLR"_4cc);
    out.SubChunk("ENAB"_4cc, kEnabled);
    out.SubChunk("OPAC"_4cc, kNormalBlending, 1.f, kNoEnvelope);
    out.End();
    out.SubChunk("AXIS"_4cc, texture.axis);
    out.SubChunk("PROJ"_4cc, texture.projection);
    out.SubChunk("IMAG"_4cc, IffIndex{clip});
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
    options.m_forcedFlags = EXPORT_GLOBAL_COORDINATES | EXPORT_REMOVE_NORMALS;
    options.m_swap = m_sceneObjectMode ? 0 : SWAP_YZ;
}

bool CLightwaveIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    ReportOtherTextures(*scene, options);
    CIffWriter out;
    CObjectWriter(*scene, fileName).Write(out);
    return SaveChunks(out, fileName, *this, options);
}
