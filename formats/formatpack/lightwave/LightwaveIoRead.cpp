/*
 * Turns LightWave objects into scenes: the file is parsed into an LwoObject, from which
 * CSceneMaker builds nodes, materials and meshes. Layers are taken parents first, so that a
 * layer's group can hang under its parent's. A material comes into being when a polygon's surface
 * first asks for it, and is then found again by the surface's index. Nodes carry a record of their
 * layer's number and pivot, which GetLayerOf hands back, for instance when the scene is saved.
 * What can't be kept is told through warnings and the list of losses.
 */
#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/KeptBytes.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/iff/LayerToMesh.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/lightwave/LightwaveIo.h"
#include "formats/formatpack/lightwave/LwoTextures.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/StringTools.h"

namespace {

// Keys of the custom data on nodes. The key for the number serves a second time in Read, where it
// holds the count of layers in the parser's own data.
constexpr uint32_t kLayerRecord = "LWOB"_4cc, kLayerNumber = "LYRN"_4cc, kLayerPivot = "PIVO"_4cc;
// Of all objects, so that all materials find them.
constexpr unsigned kTextureChannel = 1, kColorChannel = 2;
constexpr int kLongestMaterialName = 100;

// Works for one object and one call of Run. It refers to the object, the scene and the log without
// owning them, and m_looks runs parallel to the object's surfaces, so its size is fixed from the
// start.
class CSceneMaker {
public:
    /// With a title, nodes are named after it.
    CSceneMaker(const LwoObject& object, C3DScene& scene, std::optional<CString> title, CIoOptions& log)
        : m_object(object), m_scene(scene), m_title(std::move(title)), m_warnings(log),
          m_looks(object.surfaces.size()) {}

    void Run();

private:
    /// What became of a surface.
    struct Look {
        // Null until GetLook has dealt with the surface.
        C3DMaterial* material = nullptr;
        // Points into the object's texture names; empty when no usable image names a UV map.
        std::string_view uvMap;
    };

    const Look& GetLook(uint32_t surface);
    uint32_t GetMaterialID(uint32_t surface) {
        return surface == kIffNone ? 0 : GetLook(surface).material->GetMaterialID();
    }
    CString GetName(const LwoLayer& layer) const;
    void AddLayer(const LwoLayer& layer);
    void UseMaps(const LwoLayer& layer, CLayerToMesh& maker);
    void AddMesh(const LwoLayer& layer, uint32_t type, std::span<const uint32_t> polygons, CLayerToMesh& maker);
    C3DSceneNode* AddNode(const LwoLayer& layer, C3DSceneNode* parent, C3DBaseObject* object);
    C3DSceneNode* GetGroup(const LwoLayer& layer);

    const LwoObject& m_object;
    C3DScene& m_scene;
    std::optional<CString> m_title;
    CWarnings m_warnings;
    std::vector<Look> m_looks;
    CHashTable<CString> m_materialNames;
    std::map<uint32_t, C3DSceneNode*> m_groups; // by the layer's number
};

void CSceneMaker::Run() {
    if (m_object.damagedAt) m_warnings.AddFailure(TEXT_DAMAGED_PART, *m_object.damagedAt);
    std::map<uint32_t, uint32_t> layerOfNumber;
    // Where two layers have the same number, the first is the one that children find. A parent
    // number that no layer has becomes kIffNone below.
    for (uint32_t i = 0; i < m_object.layers.size(); i++) layerOfNumber.emplace(m_object.layers[i].number, i);
    std::vector<uint32_t> parents;
    for (const LwoLayer& layer : m_object.layers) parents.push_back(GetValueOr(layerOfNumber, layer.parent, kIffNone));
    // GetGroup looks a parent's group up but doesn't create it, so the parent's layer has to come
    // first.
    for (const uint32_t i : OrderParentsFirst(parents)) AddLayer(m_object.layers[i]);
}

const CSceneMaker::Look& CSceneMaker::GetLook(uint32_t index) {
    Look& look = m_looks[index];
    if (look.material) return look;
    const LwoSurface& surface = m_object.surfaces[index];
    const C3DMaterial* source =
        surface.source.empty() ? nullptr : m_scene.GetMaterialByName(FromNarrowText(surface.source));
    C3DMaterial& material = *(look.material = m_scene.CreateNewMaterial());
    material.SetFlag(MATERIAL_UNTINTED | MATERIAL_GLOWS);
    if (source) material = *source;

    // Textures for the diffuse strength stand in only when the surface has none for its colour.
    for (const LwoTexture& texture : surface.colorTextures.empty() ? surface.diffuseTextures : surface.colorTextures) {
        const std::string* image = FindValue(m_object.stillImages, texture.clip);
        if (!texture.isImageMap || !image || image->empty()) continue;
        // The last image with a UV map decides, since all images share one texture channel.
        if (!texture.uvMap.empty()) look.uvMap = texture.uvMap;
        if (!material.GetDiffuseMaps()) material.SetFlag(MATERIAL_UNTINTED, texture.hidesColor);
        AddLwoTexture(material, texture, *image, kTextureChannel);
        material.GetDiffuseMaps()->SetFlag(MAP_IGNORE_ALPHA, !surface.hasOpacityTexture);
    }
    // One image accounts for one texture. A surface with 2 textures gives the warning even if one
    // of them was used, and a single texture gives it only if it was not.
    if (surface.textureCount > (material.GetDiffuseMaps() ? 1 : 0)) m_warnings.Add(TEXT_OTHER_TEXTURES);

    material.SetName(GetUniqueName(m_materialNames, FromNarrowText(surface.name), kLongestMaterialName));
    const CRGBColor color(surface.color[0], surface.color[1], surface.color[2], 255.f);
    material.SetDiffuseColor(0, color);
    material.SetDiffuseFactor(0, surface.diffuse);
    material.SetAmbientColor(0, color);
    material.SetAmbientFactor(0, surface.luminosity);
    // Specularity is stored as a grey, which the writer turns back into a number by taking its
    // luminance.
    material.SetSpecularColor(0, CRGBColor(255, 255, 255) * surface.specularity);
    material.SetSpecularFactor(0, surface.glossiness);
    material.SetTransparencyFactor(0, surface.transparency);
    material.SetSmoothAngle(0, surface.smoothingAngle);
    // Parts of the surface with no counterpart in the material; the writer puts them back as they
    // are.
    KeepBytes(material, "LIGT"_4cc, surface.others);
    return look;
}

// A layer Wheel in the file Car becomes "Wheel (Car)" with a title and "Wheel" without; a nameless
// one takes the title "Car" itself.
CString CSceneMaker::GetName(const LwoLayer& layer) const {
    if (layer.name.empty()) return m_title ? *m_title : FormatString(L"Layer %d", int(layer.number));
    return m_title ? FormatString(L"%s (%s)", FromNarrowText(layer.name), *m_title) : FromNarrowText(layer.name);
}

void CSceneMaker::AddLayer(const LwoLayer& layer) {
    ThrowIfCancelled();
    CLayerToMesh maker(layer, IFF_LIGHTWAVE);
    // Has to come before the meshes, whose channels are made from the maps chosen here.
    UseMaps(layer, maker);
    // Counts the polygons that became faces or curves. If 8 of 10 did, the warning below speaks of
    // the other 2.
    size_t used = 0;
    for (const IffPolygonRun& run : layer.runs) {
        if (run.type != "CURV"_4cc) {
            CLargeArray<uint32_t> polygons;
            maker.AddFacesOf(run, polygons);
            if (!polygons.empty()) AddMesh(layer, run.type, polygons, maker);
            used += polygons.size();
            continue;
        }
        for (uint32_t polygon = run.first; polygon < run.end; polygon++) {
            if (layer.GetCorners(polygon).size() < 2) continue;
            C3DCurve* curve = maker.MakeCurve(polygon);
            AddNode(layer, GetGroup(layer), curve);
            curve->SetMaterialID(GetMaterialID(layer.tags[polygon]));
            used++;
        }
    }
    if (layer.missingCorners) m_warnings.Add(TEXT_MISSING_POINTS, GetName(layer), layer.missingCorners);
    if (used < layer.GetPolygonCount())
        m_warnings.Add(TEXT_POINTS_AND_LINES, GetName(layer), layer.GetPolygonCount() - used);
    for (const uint32_t type : layer.otherMapTypes) m_warnings.Add(TEXT_MAPS_OF_TYPE, GetIffIdText(type));
}

/// Each polygon takes its values from the maps that its surface names.
void CSceneMaker::UseMaps(const LwoLayer& layer, CLayerToMesh& maker) {
    if (layer.maps.empty()) return;
    using Users = std::vector<uint32_t>;
    // Runs parallel to the layer's maps: the polygons that take their values from each. It isn't
    // resized later, so the pointers to its lists stay valid.
    std::vector<Users> users(layer.maps.size());
    const auto findUsers = [&](IffMapKind kind, std::string_view name) {
        const IffVertexMap* map = name.empty() ? nullptr : layer.FindMap(kind, name);
        // The place in the list follows from the pointer, which must therefore point into
        // layer.maps.
        return map ? &users[size_t(map - layer.maps.data())] : nullptr;
    };
    // Remembers the lists for UV and colour by surface, so names are looked up once and not for
    // each polygon. Either may be null.
    std::map<uint32_t, std::array<Users*, 2>> usersOfSurface;
    for (uint32_t polygon = 0; polygon < layer.GetPolygonCount(); polygon++) {
        const uint32_t surface = layer.tags[polygon];
        if (surface == kIffNone || layer.GetCorners(polygon).size() < 3) continue;
        const auto [entry, isNew] = usersOfSurface.try_emplace(surface);
        if (isNew) {
            const Look& look = GetLook(surface);
            const LwoSurface& source = m_object.surfaces[surface];
            entry->second = {findUsers(IFF_MAP_UV, look.uvMap), findUsers(IFF_MAP_COLOR, source.colorMap)};
            if (entry->second[1]) look.material->SetVertexColor(0, kColorChannel, source.colorMapIntensity);
        }
        for (Users* list : entry->second)
            if (list) list->push_back(polygon);
    }

    // Indexed by the map's kind, so the order must match IffMapKind. Normal maps are never asked
    // for above; they have no users and end in their warning.
    constexpr IffText kUnused[IFF_MAP_KINDS] = {TEXT_UNUSED_UV_MAP, TEXT_NORMAL_MAP, TEXT_UNUSED_COLOR_MAP};
    for (size_t i = 0; i < users.size(); i++) {
        if (users[i].empty())
            m_warnings.Add(kUnused[layer.maps[i].kind], FromNarrowText(layer.maps[i].name));
        else
            maker.UseMap(layer.maps[i], users[i]);
    }
}

void CSceneMaker::AddMesh(const LwoLayer& layer, uint32_t type, std::span<const uint32_t> polygons,
                          CLayerToMesh& maker) {
    auto* mesh = type == "FACE"_4cc ? static_cast<C3DGeomObject*>(new C3DObject) : new C3DPatch;
    AddNode(layer, GetGroup(layer), mesh);
    maker.SetMesh(*mesh, polygons);
    // Relies on SetMesh having made one face for each polygon in the order of the span, as this
    // pointer moves along in step with it.
    uint32_t* material = mesh->GetFaceList()->GetMaterials().data();
    for (const uint32_t polygon : polygons) *material++ = GetMaterialID(layer.tags[polygon]);
    mesh->AddChannel(maker.MakeChannel(IFF_MAP_UV, kTextureChannel, polygons));
    mesh->AddChannel(maker.MakeChannel(IFF_MAP_COLOR, kColorChannel, polygons));
}

C3DSceneNode* CSceneMaker::AddNode(const LwoLayer& layer, C3DSceneNode* parent, C3DBaseObject* object) {
    C3DSceneNode* node = AddNamedNode(m_scene, parent, object, GetName(layer));
    node->SetFlag(NODE_HIDDEN, layer.isHidden);
    CCustomData record;
    // Stored from 1, so that 0 can mean a node without a layer: layer 0 is kept as 1, and the
    // writer subtracts it again.
    record.SetInt(kLayerNumber, layer.number + 1);
    if (layer.pivot != IffVector{}) record.SetBinary(kLayerPivot, layer.pivot.data(), sizeof layer.pivot);
    node->GetCustomData().SetCustomData(kLayerRecord, record);
    return node;
}

C3DSceneNode* CSceneMaker::GetGroup(const LwoLayer& layer) {
    // Made when the layer's first mesh or curve needs it, then shared by all of them. Layers with
    // the same number share it too.
    if (C3DSceneNode* group = GetValueOr(m_groups, layer.number, nullptr)) return group;
    return m_groups[layer.number] = AddNode(layer, GetValueOr(m_groups, layer.parent, nullptr), new C3DGroup);
}

// Several ids may lead to one name, which the set then holds once; an id without a name of its own
// is shown as it is.
std::set<CString> GetLosses(const LwoObject& object) {
    std::set<CString> names;
    for (const uint32_t id : object.skipped) {
        switch (id) {
        case "ENVL"_4cc: names.insert(LoadStringW(TEXT_ANIMATIONS)); break;
        case "NODS"_4cc:
        case "SHDR"_4cc: names.insert(LoadStringW(TEXT_SHADERS)); break;
        case "OPAC"_4cc: names.insert(LoadStringW(TEXT_TEXTURE_STRENGTH)); break;
        case "REFL"_4cc:
        case "RIMG"_4cc:
        case "TIMG"_4cc: names.insert(LoadStringW(TEXT_REFLECTIONS)); break;
        default: names.insert(GetIffIdText(id));
        }
    }
    return names;
}

}

int CLightwaveIo::GetLayerOf(const C3DSceneNode& node, IffVector* pivot) {
    CCustomData record;
    int32_t layer = 0;
    if (!node.GetCustomData().GetCustomData(kLayerRecord, record)) return 0;
    record.GetInt(kLayerNumber, layer);
    // A pivot of zero was not recorded, so callers should pass a vector that is already set to
    // zero.
    if (pivot) record.GetBinary(kLayerPivot, pivot->data(), sizeof *pivot);
    return layer;
}

void CLightwaveIo::ForgetLayer(C3DSceneNode& node) { node.GetCustomData().RemoveCustom(kLayerRecord); }

void CLightwaveIo::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_swap = m_sceneObjectMode ? 0 : SWAP_YZ;
}

C3DScene* CLightwaveIo::Read(const CString& fileName, CSceneImportOptions& options) {
    // Declared outside the block, as the file is closed at its end. What the object holds must not
    // depend on the file's text after that.
    std::optional<LwoObject> object;
    {
        CParserFile file(fileName, CParserFile::READ);
        const std::optional<uint32_t> form = GetLwoForm(file.GetText());
        // Another form is named in the message. A text without any form goes on to the loader,
        // whose empty result gives the plain error for a bad format.
        if (form && form != "LWO2"_4cc && form != "LWOB"_4cc)
            return Fail(FormatString(TEXT_OTHER_FORM, GetIffIdText(*form)), options);
        object = LoadLwoObject(file.GetText());
    }
    ThrowIfCancelled();
    if (!object) return Fail(IO_BAD_FORMAT, options);

    CRef<C3DScene> scene(C3DScene::Create());
    scene->SetUnit(UNIT_METER);
    scene->SetScaleFactor(100);
    // Images are named from a content folder, which is one of those above the object's.
    const CStringArray folders = GetFoldersUpwards(fileName);
    // Starts at 1 because folders[0] is the object's own: for D:/content/objects/car.lwo this adds
    // D:/content/ and then D:/.
    for (size_t i = 1; i < folders.size(); i++) scene->AddTexturePath(folders[i]);
    GetIoMgr().GetCustomData().SetUInt(kLayerNumber, uint32_t(object->layers.size()));

    const auto title = m_sceneObjectMode ? std::optional(fileStripPathAndExtension(fileName)) : std::nullopt;
    CSceneMaker(*object, *scene, title, options).Run();
    NoteLeftOut(*scene, GetLosses(*object));
    return scene.Detach();
}
