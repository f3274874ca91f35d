/*
 * Builds a scene from the loaded contents of a modo file. Read loads the bytes, and CSceneMaker
 * then makes the materials before the items, because meshes look up the material ids and UV
 * channels that the first step hands out. Each item becomes a node, and MakeObjects turns its
 * layer into a mesh and curves. For a later update an LxoSource with the file's bytes goes along:
 * objects remember addresses in it, nodes their places. The scene takes it over, and ReleaseParser
 * deletes it.
 */
#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/iff/LayerToMesh.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/modo/LxoIo.h"
#include "formats/formatpack/modo/LxoMaterials.h"
#include "formats/formatpack/modo/LxoSource.h"
#include "formats/formatpack/modo/ModoFolders.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

namespace {

/// A channel is as large as its mesh, however few entries its map has.
constexpr int kMostMapsOfAKind = 16;
// UV maps that no textured material names are numbered from here, or from behind the named ones if
// there are more of those, so that the two can't share an id.
constexpr unsigned kFirstSpareChannel = 5;

// The translation makes up for what rotation and scale do to the pivot, so that it ends at its own
// place plus the position. With a pivot of (1, 0, 0), a scale of 2 and no rotation or position,
// the translation is 1 - 2 = -1, and the pivot lands on 2 - 1 = 1 again.
C4x4TMatrix<float> GetMatrix(const LXtTransform& transform, bool withPivot) {
    const C3DTVector<float> pivot = FromIffVector(withPivot ? transform.pivot : IffVector{});
    C4x4TMatrix<float> matrix = GetRotationMatrix(transform.rotation, transform.rotationOrder);
    matrix.Scale(FromIffVector(transform.scale));
    matrix.SetTranslation(FromIffVector(transform.position) + (pivot - C3DTVector<float>(pivot, matrix)));
    return matrix;
}

// Serves a single Run. It refers to the contents, the scene and the source without owning them, so
// they must outlive it.
class CSceneMaker {
public:
    /// With a source, objects remember their layers in it.
    CSceneMaker(const LxoContents& contents, C3DScene& scene, LxoSource* source, CIoOptions& log)
        : m_contents(contents), m_scene(scene), m_source(source), m_warnings(log) {}

    void Run();

private:
    /// What a layer shows: its mesh, if it has one, and its curves.
    using Objects = std::vector<CRef<C3DGeomObject>>;

    void AddMaterials();
    void AddItems();
    C3DSceneNode* AddItem(uint32_t id, const LXtObjectData& item, C3DSceneNode* parent, bool isHidden);
    Objects MakeObjects(const LXtGeomData& layer, const CString& name);
    void AddChannels(C3DGeomObject& mesh, const LXtGeomData& layer, std::span<const uint32_t> polygons,
                     CLayerToMesh& maker, const CString& name);

    const LxoContents& m_contents;
    C3DScene& m_scene;
    LxoSource* m_source;
    CWarnings m_warnings;
    // By index in the file's tags. 0 means no material, which is also what tags without a mask
    // keep when there is no source.
    std::vector<uint32_t> m_materialOfTag;
    std::map<uint32_t, CMaterialMap*> m_texturesWithoutMap; // by tag: no layer has the UV map that they name
    // Ids count up from 0 in the order in which textured materials first name a map; materials
    // that name the same map share its channel.
    std::map<std::string, unsigned> m_channelOfUvMap;
    std::map<uint32_t, Objects> m_instances; // by layer; the mesh itself has objects of its own
    // Objects shown by items that borrow another item's layer. AddItem refuses to go on once they
    // exceed the limit, as a small file could otherwise ask for a huge scene.
    size_t m_repeatedNodes = 0;
};

void CSceneMaker::Run() {
    if (m_contents.isCut) m_warnings.AddFailure(TEXT_ENDS_EARLY);
    for (const std::string& type : m_contents.skippedItemTypes) m_warnings.Add(TEXT_ITEMS_OF_TYPE, type);
    // An item owns a layer when both have the same id and the item refers to it. Layers without
    // polygons go unreported, as nothing is lost with them.
    for (const auto& [id, layer] : m_contents.geometry) {
        const LXtObjectData* item = FindValue(m_contents.objects, id);
        if (layer.GetPolygonCount() > 0 && (!item || item->geometryId != id)) m_warnings.Add(TEXT_LAYERS_WITHOUT_ITEM);
    }
    AddMaterials();
    AddItems();
}

void CSceneMaker::AddMaterials() {
    std::set<std::string_view> uvMaps;
    for (const auto& [id, layer] : m_contents.geometry)
        for (const IffVertexMap& map : layer.maps)
            if (map.kind == IFF_MAP_UV) uvMaps.insert(map.name);

    m_materialOfTag.resize(m_contents.tags.size(), 0);
    for (uint32_t tag = 0; tag < m_contents.tags.size(); tag++) {
        const LXtMaterialData* mask = FindValue(m_contents.materials, tag);
        // Faces can keep a tag only as a material, so for an update those without a mask get a plain one.
        if (!mask && !m_source) continue;
        C3DMaterial& material = *m_scene.CreateNewMaterial();
        m_materialOfTag[tag] = material.GetMaterialID();
        // The file's angle comes first, so that SetFromLxoMaterial can replace it for tags with a
        // mask.
        material.SetSmoothAngle(0, m_contents.smoothAngle);
        if (mask) {
            const std::string& uvMap = mask->locator.uvMapName;
            unsigned channel = CChannel::kNewID;
            // The size is taken before the insertion, so the first name gets 0 and the second 1; a
            // name that is already there keeps its id.
            if (!mask->imageFile.empty())
                channel = m_channelOfUvMap.emplace(uvMap, unsigned(m_channelOfUvMap.size())).first->second;
            SetFromLxoMaterial(material, *mask, channel);
            CMaterialMap* texture = material.GetDiffuseMaps();
            if (mask->textureCount > (texture ? 1 : 0)) m_warnings.Add(TEXT_OTHER_TEXTURES);
            // SetFromLxoMaterial gives textures with generated coordinates another channel than
            // the one passed in, so the comparison leaves those out. What remains is redirected by
            // AddChannels to a map that a mesh does have.
            if (texture && texture->GetChannelID() == channel && !uvMaps.contains(uvMap))
                m_texturesWithoutMap[tag] = texture;
        }
        // Comes after SetFromLxoMaterial, which sets a name as well. An update finds the tag again
        // by this name.
        material.SetName(FromNarrowText(m_contents.tags[tag]));
    }
}

void CSceneMaker::AddItems() {
    // Both lists and the ones below share one index per item. The binary search needs the ids in
    // ascending order.
    std::vector<uint32_t> ids, parents;
    for (const auto& [id, item] : m_contents.objects) ids.push_back(id);
    for (const auto& [id, item] : m_contents.objects) {
        const auto parent = std::ranges::lower_bound(ids, item.parentId);
        // An item whose parent isn't in the file becomes a root. With ids 3, 7 and 9, a parentId
        // of 7 gives index 1, while 8 finds 9, which differs, and gives kIffNone.
        parents.push_back(parent != ids.end() && *parent == item.parentId ? uint32_t(parent - ids.begin()) : kIffNone);
    }
    std::vector<C3DSceneNode*> nodes(ids.size());
    std::vector<bool> hidesChildren(ids.size());
    // Parents must come first, since a child reads its parent's entries in nodes and
    // hidesChildren.
    for (const uint32_t i : OrderParentsFirst(parents)) {
        ThrowIfCancelled();
        const LXtObjectData& item = m_contents.objects.at(ids[i]);
        const bool hasParent = parents[i] != kIffNone;
        // ALL_OFF hides the item and what is below it, down to an item that is ON. OFF by itself
        // hides just the item, so its children stay visible unless something further up hides them
        // too.
        const bool hidesAll = item.visible == LXtObjectData::ALL_OFF ||
                              (item.visible != LXtObjectData::ON && hasParent && hidesChildren[parents[i]]);
        const bool isHidden = hidesAll || item.visible == LXtObjectData::OFF;
        // An item that is rendered isn't hidden but marked with a key, and it passes no hiding on
        // to its children.
        hidesChildren[i] = hidesAll && !item.isRendered;
        nodes[i] = AddItem(ids[i], item, hasParent ? nodes[parents[i]] : nullptr, isHidden && !item.isRendered);
        if (isHidden && item.isRendered) nodes[i]->GetCustomData().SetBool(kLxoOnlyRenderedKey, true);
    }
}

C3DSceneNode* CSceneMaker::AddItem(uint32_t id, const LXtObjectData& item, C3DSceneNode* parent, bool isHidden) {
    const CString name = FromNarrowText(item.name);
    const LXtGeomData* layer = item.geometryId == kIffNone ? nullptr : FindValue(m_contents.geometry, item.geometryId);
    Objects own;
    const Objects* objects = &own;
    bool isRepeated = false;
    // The owner of a layer gets objects of its own. Borrowing items share one set in m_instances:
    // the first of them makes it, later ones show instances of it.
    if (layer && id == item.geometryId) {
        own = MakeObjects(*layer, name);
    } else if (layer) {
        if (m_repeatedNodes > kMostRepeatedNodes) RefuseCopies();
        const auto [shared, isNew] = m_instances.try_emplace(item.geometryId);
        if (isNew) shared->second = MakeObjects(*layer, name);
        objects = &shared->second;
        isRepeated = !isNew;
        m_repeatedNodes += objects->size();
    }

    const auto addNode = [&](C3DSceneNode* above, const CRef<C3DGeomObject>& object) {
        // Detaching a copy of the reference leaves the list its own, which later instances need.
        C3DBaseObject* shown = !object      ? new C3DGroup
                               : isRepeated ? m_scene.CreateObjectInstance(object.Get())
                                            : CRef(object).Detach();
        C3DSceneNode* node = AddNamedNode(m_scene, above, shown, name);
        node->SetFlag(NODE_HIDDEN, isHidden);
        return node;
    };
    // The item's node shows the mesh or a single curve; further curves go below it.
    const bool showsFirst = objects->size() == 1 || (!objects->empty() && objects->front()->GetFaceList());
    // A mesh with two curves gives a mesh node with two curve nodes below it; two curves without a
    // mesh go below a group, as does an item without any object.
    C3DSceneNode* node = addNode(parent, showsFirst ? objects->front() : CRef<C3DGeomObject>());
    for (size_t i = showsFirst; i < objects->size(); i++) addNode(node, (*objects)[i]);

    // Just the item's node gets the key; the nodes of further curves follow it as children. The
    // pivot counts only for items with a layer.
    if (const auto matrix = GetMatrix(item.transform, layer != nullptr); matrix != C4x4TMatrix<float>())
        node->AddKey(0, C3DMatrixKey(matrix));
    if (item.transform.isIncomplete) m_warnings.Add(TEXT_SEVERAL_TRANSFORMS, name);
    return node;
}

// Returns the mesh first, if there is one, and then the curves in the order of the file. AddItem
// relies on that order.
CSceneMaker::Objects CSceneMaker::MakeObjects(const LXtGeomData& layer, const CString& name) {
    CLayerToMesh maker(layer, IFF_MODO);
    Objects objects;
    CLargeArray<uint32_t> faces;
    size_t known = 0; // polygons of the types that are read
    for (const IffPolygonRun& run : layer.runs) {
        if (LXtGeomData::AreFaces(run.type)) {
            maker.AddFacesOf(run, faces);
        } else if (LXtGeomData::AreCurves(run.type)) {
            // A curve needs two points; shorter ones are counted as lost below.
            for (uint32_t polygon = run.first; polygon < run.end; polygon++)
                if (layer.GetCorners(polygon).size() >= 2) objects.emplace_back(maker.MakeCurve(polygon));
        } else {
            m_warnings.Add(TEXT_POLYGONS_OF_TYPE, GetIffIdText(run.type));
            continue;
        }
        known += run.end - run.first;
    }
    // Must come before the mesh joins the objects, which hold just curves so far. With 10 face
    // polygons of which 8 were taken, and 3 curves of which 2 were made, 13 - 8 - 2 = 3 are lost.
    if (const size_t lost = known - faces.size() - objects.size()) m_warnings.Add(TEXT_POINTS_AND_LINES, name, lost);
    if (layer.missingCorners) m_warnings.Add(TEXT_MISSING_POINTS, name, layer.missingCorners);
    for (const uint32_t type : layer.otherMapTypes) m_warnings.Add(TEXT_MAPS_OF_TYPE, GetIffIdText(type));

    if (!faces.empty()) {
        C3DGeomObject& mesh = **objects.emplace(objects.begin(), new C3DObject);
        maker.SetMesh(mesh, faces);
        // Faces of the mesh are in the order of the list, so one pointer can walk along with it.
        uint32_t* material = mesh.GetFaceList()->GetMaterials().data();
        for (const uint32_t polygon : faces)
            *material++ = layer.tags[polygon] == kIffNone ? 0 : m_materialOfTag[layer.tags[polygon]];
        // Without a material on any face, no material can supply the smoothing angle, so the mesh
        // itself gets the file's.
        if (std::ranges::count(mesh.GetFaceList()->GetMaterials(), 0u) == mesh.GetFaceNbr())
            mesh.SetSmoothAngle(m_contents.smoothAngle);
        for (const IffPolygonRun& run : layer.runs) {
            if (!LXtGeomData::AreFaces(run.type) || run.type == "FACE"_4cc) continue;
            // Turns a polygon's index into that of a face by counting the faces before it, for
            // which the list must ascend. If polygons 2 and 3 of a run from 2 to 6 were dropped,
            // the faces are 0, 1, 4, 5, and the run covers faces 2 up to 4, the end excluded.
            const auto find = [&](uint32_t polygon) {
                return unsigned(std::ranges::lower_bound(faces, polygon) - faces.begin());
            };
            mesh.GetFaceList()->SetFacesFlags(find(run.first), find(run.end), FACE_SUBDIVIDED, true);
            // With several subdivided types in one layer, the type of the last run stays.
            mesh.GetCustomData().SetUInt(kLxoSubdivisionKey, run.type);
        }
        AddChannels(mesh, layer, faces, maker, name);
    }
    // Entries of a set keep their address, and a layer that is made twice finds the same entry.
    // CLayers recognises the objects of an update by that address.
    if (m_source)
        for (const auto& object : objects)
            object->GetCustomData().SetPtr(LxoSource::kLayerKey, &*m_source->layers.insert(layer.id).first);
    return objects;
}

void CSceneMaker::AddChannels(C3DGeomObject& mesh, const LXtGeomData& layer, std::span<const uint32_t> polygons,
                              CLayerToMesh& maker, const CString& name) {
    // Runs the body on each channel made from a map of the kind, before the mesh takes the
    // channel. At the first map beyond the limit it warns once and stops.
    const auto forEachMap = [&](IffMapKind kind, int most, const auto& body) {
        int count = 0;
        for (const IffVertexMap& map : layer.maps) {
            if (map.kind != kind) continue;
            if (++count > most) return m_warnings.Add(TEXT_FURTHER_MAPS, name);
            maker.UseMap(map, polygons);
            CChannel* channel = maker.MakeChannel(kind, CChannel::kNewID, polygons);
            if (channel) body(map, *channel), mesh.AddChannel(channel);
        }
    };

    // After the UV maps, id is still that of the last one; the redirected textures and the colour
    // channels both start from it.
    unsigned id = 0, spareId = std::max(kFirstSpareChannel, unsigned(m_channelOfUvMap.size()));
    bool hasUvs = false;
    forEachMap(IFF_MAP_UV, kMostMapsOfAKind, [&](const IffVertexMap& map, CChannel& channel) {
        channel.SetChannelID(id = GetValueOr(m_channelOfUvMap, map.name, spareId));
        channel.GetCustomData().SetString(kLxoMapNameKey, FromNarrowText(map.name));
        // Counts on for named maps too, which leaves gaps but no duplicates: a named map followed
        // by an unnamed one gives the latter 6 when spare ids start at 5.
        spareId++;
        hasUvs = true;
    });
    // A texture whose map is in no layer takes the last UV channel of the mesh that uses it. If
    // several meshes do, the one made last decides.
    if (hasUvs && !m_texturesWithoutMap.empty())
        for (const uint32_t polygon : polygons)
            if (CMaterialMap* texture = GetValueOr(m_texturesWithoutMap, layer.tags[polygon], nullptr))
                texture->SetChannelID(id);
    // Colour maps count on from the last UV channel's id, itself included: after UV channel 5, two
    // of them get 5 and 6, and without UVs 0 and 1.
    forEachMap(IFF_MAP_COLOR, kMostMapsOfAKind, [&](const IffVertexMap&, CChannel& channel) {
        channel.SetChannelID(id);
        mesh.SetGlobalVCChannel(id++, 1);
    });
    forEachMap(IFF_MAP_NORMAL, 1, [](const IffVertexMap&, CChannel&) {});
}

}

void CLxoIo::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_swap = 0;
    options.m_upAxis = UP_AXIS_Z;
    options.m_forcedFlags = IMPORT_CLEAN_GROUPS;
    options.m_defaultFlags = 0;
}

C3DScene* CLxoIo::Read(const CString& fileName, CSceneImportOptions& options) {
    LxoContents contents;
    CParserFile file(fileName, CParserFile::READ);
    const LxoResult result = LxoLoader(file.GetText()).Load(contents);
    // Asked before the result is judged, so that a load that was broken off isn't reported as a
    // bad format.
    ThrowIfCancelled();
    if (result != LXO_OK) return Fail(IO_BAD_FORMAT, options);

    // These leave the scene without the meshes of the file.
    constexpr unsigned kRebuilding = IMPORT_GLOBAL_COORDINATES | IMPORT_CONCATENATE | IMPORT_CONCATENATE_BY_MATERIAL;
    std::unique_ptr<LxoSource> source;
    // Takes a copy of the bytes, since the file's own text ends with this function.
    if (options.m_flags & IMPORT_KEEP_FOR_UPDATE && !(options.m_flags & kRebuilding))
        source.reset(new LxoSource{fileName, std::string(file.GetText()), {}});

    CRef<C3DScene> scene(C3DScene::Create());
    scene->SetUnit(UNIT_METER);
    scene->SetScaleFactor(100);
    CSceneMaker(contents, *scene, source.get(), options).Run();
    CNodeTransforms transforms(0, false);
    // Places are taken once the whole tree stands. IsMoved compares them with the scene's when it
    // is saved.
    if (source)
        for (const auto& [node, object] : WalkNodes(*scene, OBJECT_GEOMETRY)) {
            const C4x4TMatrix<float> place = transforms.GetNodeTM(node);
            node->GetCustomData().SetBinary(LxoSource::kPlaceKey, &place, sizeof place);
        }
    for (const CString& folder : GetModoFolders()) scene->AddTexturePath(folder);
    for (const CString& folder : GetFoldersUpwards(fileName)) scene->AddTexturePath(folder);
    // Ownership passes to the scene here; until then the pointer frees the source if something
    // throws. The source itself doesn't move, so the addresses that objects hold stay right.
    if (source) scene->SetParserData(true, GetIoMgr().GetClass(), source.release());
    return scene.Detach();
}

bool CLxoIo::ReleaseParser(bool, void* parserData) {
    delete static_cast<LxoSource*>(parserData);
    return parserData != nullptr;
}
