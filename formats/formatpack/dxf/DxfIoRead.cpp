/*
 * Builds a scene tree from a parsed drawing. Read parses the file and lets CSceneMaker create the
 * nodes; when ChooseFarOrigin then names a place, the drawing gets origins, is read again and the
 * scene is built anew. Within the maker, AddContent hands inserts to AddInsert, which at the first
 * sight of a block has PlaceFirst build it through AddContent again, so nested blocks become
 * nested groups. Later places of the same block with the same lent colours are instance copies.
 * The caches have addresses of blocks and meshes as keys, so a maker serves one scene and one
 * state of the drawing.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/common/Warnings.h"
#include "formats/formatpack/dxf/DxfColors.h"
#include "formats/formatpack/dxf/DxfDrawing.h"
#include "formats/formatpack/dxf/DxfIo.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>

using namespace dxf;

namespace {

class CSceneMaker {
public:
    CSceneMaker(C3DScene& scene, Drawing& drawing) : m_scene(scene), m_drawing(drawing) {}

    void AddToScene();
    bool LacksBlocks() const { return m_lacksBlocks; }
    bool HasBlocks() const { return !m_usedBlocks.empty(); }

private:
    /// What an insert lends to the entities of its block; 0: nothing.
    struct Colors {
        int ofLayer = 0, ofInsert = 0;

        // A look on layer 0 takes the layer colour that the insert lends: with 3 lent it gives 3,
        // while a look on another layer of colour 5 stays 5.
        int GetOfLayer(const Look& look) const { return look.isOnLayer0 && ofLayer ? ofLayer : look.layerColor; }
        // The insert's colour wins where the look asks for it and one is lent, then a positive
        // colour of the look itself; the rest falls back to the layer.
        int Get(const Look& look) const {
            if (look.color == kColorOfInsert && ofInsert) return ofInsert;
            return look.color > 0 ? look.color : GetOfLayer(look);
        }
        // Lets the colours be part of a map key; the order itself means nothing.
        auto operator<=>(const Colors&) const = default;
    };
    /// What has become of a block.
    struct Placed {
        C3DSceneNode* node = nullptr; // where it was placed first
        size_t nodeCount = 0;         // with that one; 0 for a block without content
    };

    // Both return how many nodes they added.
    size_t AddContent(const Block& block, const Colors& given, C3DSceneNode* parent);
    C3DSceneNode* AddTopNode(const Block& block, const CString& name);
    size_t AddInsert(const Insert& insert, const Colors& given, C3DSceneNode* parent);
    Placed PlaceFirst(const Block& block, const CString& name, const Colors& given, C3DSceneNode* parent);
    C3DBaseObject* GetObject(const Mesh& mesh, Colors given);
    C3DBaseObject* CreateObject(const Mesh& mesh, const Colors& given);
    uint32_t GetMaterial(int color);

    C3DScene& m_scene;
    Drawing& m_drawing;
    // AddInsert holds a reference to an entry while nested inserts add others, which a std::map
    // allows.
    std::map<std::pair<const Block*, Colors>, Placed> m_placed;
    // The first set has the blocks being built at the moment, the second those that PlaceFirst was
    // called for, even if they were empty or too deep.
    std::set<const Block*> m_openBlocks, m_usedBlocks;
    bool m_lacksBlocks = false; // that contain themselves, or lie too deep
    std::map<std::pair<const Mesh*, Colors>, C3DBaseObject*> m_objects;
    CHashTable<CString> m_materialNames;
    std::map<int, uint32_t> m_materials; // by colour
};

void CSceneMaker::AddToScene() {
    if (m_drawing.unit != UNIT_UNDEFINED) {
        m_scene.SetUnit(m_drawing.unit);
        m_scene.SetScaleFactor(C3DScene::GetUnitFactor(m_drawing.unit));
    }
    // Paper space is reported as left out only if the drawing's own content gave nodes; otherwise
    // it can be among the blocks added below.
    if (AddContent(m_drawing.content, {}, nullptr) > 0) {
        const Block& paper = m_drawing.blocks[kPaperSpace];
        if (!paper.meshes.empty() || !paper.inserts.empty()) m_drawing.leftOut.insert("*Paper_Space");
        return;
    }
    // Blocks that nothing places are better than nothing.
    for (const auto& [name, block] : m_drawing.blocks)
        if (!m_usedBlocks.contains(&block)) AddContent(block, {}, nullptr);
}

// Meshes of one name share a group, which counts as a node too: two meshes "A" and one "B" give 2
// groups and 3 objects, so 5.
size_t CSceneMaker::AddContent(const Block& block, const Colors& given, C3DSceneNode* parent) {
    size_t count = 0;
    std::map<CString, C3DSceneNode*> groups;
    for (const Mesh& mesh : block.meshes) {
        if (mesh.points.empty()) continue;
        m_drawing.SpendNodes(1);
        C3DSceneNode*& group = groups[mesh.name];
        if (!group) {
            group = parent ? AddNamedNode(m_scene, parent, new C3DGroup, mesh.name) : AddTopNode(block, mesh.name);
            count++;
        }
        // Hidden is set on the object's node and not on the group, as meshes of one name can
        // differ in it.
        AddNamedNode(m_scene, group, GetObject(mesh, given), mesh.name)->SetFlag(NODE_HIDDEN, mesh.isHidden);
        count++;
    }
    for (const Insert& insert : block.inserts) {
        // One matrix for the origin and the place of the insert would round that.
        const bool isFarOut = !parent && block.origin != C3DTVector<float>();
        C3DSceneNode* const group = isFarOut ? AddTopNode(block, insert.block) : parent;
        const size_t added = AddInsert(insert, given, group);
        // The extra group is not part of the count. Without a parent, callers only look at whether
        // the count is 0.
        if (isFarOut && added == 0) m_scene.RemoveNode(group);
        count += added;
    }
    return count;
}

/// A group for content of the block, which the drawing itself shows.
C3DSceneNode* CSceneMaker::AddTopNode(const Block& block, const CString& name) {
    C3DSceneNode* const node = AddNamedNode(m_scene, nullptr, new C3DGroup, name);
    const C3DTVector<float>& origin = block.origin;
    if (origin != C3DTVector<float>()) node->AddKey(0, C3DMatrixKey(MakeMove(origin.x, origin.y, origin.z)));
    return node;
}

// Gives 0 for an unknown block, one that is still being built, one that lies too deep and one
// without content.
size_t CSceneMaker::AddInsert(const Insert& insert, const Colors& given, C3DSceneNode* parent) {
    const auto found = m_drawing.blocks.find(insert.block);
    if (found == m_drawing.blocks.end()) return 0;
    const Block& block = found->second;
    if (m_openBlocks.contains(&block)) {
        m_lacksBlocks = true;
        return 0;
    }
    // Resolved against what this insert was lent itself, so a colour passes down through several
    // levels of blocks.
    const Colors lent{given.GetOfLayer(insert.look), given.Get(insert.look)};
    const auto [entry, isNew] = m_placed.try_emplace({&block, lent});
    Placed& placed = entry->second;
    if (isNew) placed = PlaceFirst(block, insert.block, lent, parent);
    // The empty result stays in m_placed, so the same block and colours are not tried again.
    if (!placed.node) return 0;
    size_t count = 0;
    for (const C4x4TMatrix<float>& place : insert.places) {
        C3DSceneNode* node = placed.node;
        // PlaceFirst has already made the node for the first place of a new entry. With 3 nodes in
        // the block and 4 places, that one and 3 copies give a count of 12.
        if (count > 0 || !isNew) {
            ThrowIfCancelled();
            m_drawing.SpendNodes(placed.nodeCount);
            node = node->CopyBranch(parent, COPY_INSTANCE, nullptr);
        }
        count += placed.nodeCount;
        // Taken in double, since origin and base can be large and close together: 1000000 less
        // 999990.25 must give 9.75.
        const C3DTVector<double> shift = C3DTVector<double>(block.origin) - block.base;
        node->AddKey(0, C3DMatrixKey(place * MakeMove(shift.x, shift.y, shift.z)));
    }
    return count;
}

CSceneMaker::Placed CSceneMaker::PlaceFirst(const Block& block, const CString& name, const Colors& lent,
                                            C3DSceneNode* parent) {
    constexpr int kDeepest = 100;
    m_usedBlocks.insert(&block);
    // Checked before anything is created, so the recursion ends here for blocks nested too deep.
    if (m_scene.GetNodeDepth(parent ? parent : m_scene.GetRoot()) >= kDeepest) {
        m_lacksBlocks = true;
        return {};
    }
    // Marked just while its content is added: an insert of the block within itself is refused, but
    // one beside it is not.
    m_openBlocks.insert(&block);
    C3DSceneNode* node = AddNamedNode(m_scene, parent, new C3DGroup, name);
    const size_t count = AddContent(block, lent, node);
    m_openBlocks.erase(&block);
    // One more for the group itself, so that a copy is charged with all of its nodes.
    if (count > 0) return {node, count + 1};
    m_scene.RemoveNode(node);
    return {};
}

/// Inserts that lend other colours need other objects, but only of meshes that take these.
C3DBaseObject* CSceneMaker::GetObject(const Mesh& mesh, Colors given) {
    const auto takesInsert = [](int color) { return color == kColorOfInsert; };
    // Colours that the mesh does not use are cleared to make the keys equal. A mesh of fixed
    // colour off layer 0, lent {3, 5} and then {4, 6}, has the key {0, 0} both times and one
    // object.
    if (!mesh.look.isOnLayer0) given.ofLayer = 0;
    if (!takesInsert(mesh.look.color) && std::ranges::none_of(mesh.faceColors, takesInsert)) given.ofInsert = 0;
    C3DBaseObject*& object = m_objects[{&mesh, given}];
    if (object) return m_scene.CreateObjectInstance(object);
    // Large meshes weigh more: 1600 points count as 100 nodes, fewer than 16 as none.
    m_drawing.SpendNodes(mesh.points.size() / 16);
    return object = CreateObject(mesh, given);
}

C3DBaseObject* CSceneMaker::CreateObject(const Mesh& mesh, const Colors& given) {
    C3DPointList* points = MakePointList(mesh.points);
    // A mesh without faces is a line through its points, with one material for the whole.
    if (mesh.sizes.empty()) return MakeCurve(points, GetMaterial(given.Get(mesh.look)));
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    SetFaces(*faces, mesh.sizes, mesh.corners);
    for (size_t face = 0; face < mesh.sizes.size(); face++) {
        Look look = mesh.look;
        // A face colour of kColorOfLayer leaves the colour of the mesh in force, which need not be
        // that of the layer.
        if (mesh.faceColors[face] != kColorOfLayer) look.color = mesh.faceColors[face];
        faces->GetMaterials()[face] = GetMaterial(given.Get(look));
    }
    if (mesh.sharesNoPoints) object->Weld3DPoints(0, true, 0);
    return object;
}

// One material for each colour number, made at its first use in this scene.
uint32_t CSceneMaker::GetMaterial(int color) {
    const auto [found, isNew] = m_materials.try_emplace(color);
    if (isNew) {
        C3DMaterial& material = AddMatteMaterial(m_scene);
        material.SetDiffuseColor(0, GetDxfColor(static_cast<unsigned>(color)));
        material.SetName(GetUniqueName(m_materialNames, L"Mat "));
        found->second = material.GetMaterialID();
    }
    return found->second;
}

}

C3DScene* CDxfIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    Drawing drawing = ReadDrawing(file);
    ThrowIfCancelled();
    CRef<C3DScene> scene;
    std::optional<CSceneMaker> maker;
    // Replaces scene and maker together, since the maker's caches point into the scene it was made
    // for.
    const auto makeScene = [&] {
        scene = CRef(C3DScene::Create());
        maker.emplace(*scene, drawing).AddToScene();
    };
    makeScene();
    // A place of zero means that the coordinates can stay as they were read.
    if (const C3DTVector<float> place = ChooseFarOrigin(*scene); place != C3DTVector<float>()) {
        ChooseOrigins(drawing, place);
        // The first drawing goes in as well, because it carries the origins just chosen.
        drawing = ReadDrawing(file, drawing);
        drawing.lostDecimals = 0;
        makeScene();
    }
    CWarnings warnings(options);
    if (maker->LacksBlocks()) warnings.Add(TEXT_TOO_MANY_COPIES);
    for (const std::string_view keyword : drawing.leftOut) warnings.List(TEXT_PARTS_LEFT_OUT, FromNarrowText(keyword));
    warnings.Report();
    // Comes after the last makeScene, so the number of faces is that of the scene returned.
    if (drawing.isCutShort) options.AddLogInfo(IoLogInfo::error, FormatString(TEXT_CUT_SHORT, scene->GetFaceNbr()));
    std::set<CString> lost; // when it is written again
    if (scene->IsUnitDefined()) lost.insert(LoadStringW(TEXT_UNIT));
    if (maker->HasBlocks()) lost.insert(LoadStringW(TEXT_INSTANCES));
    NoteLeftOut(*scene, lost);
    WarnOfLostDecimals(*scene, drawing.lostDecimals, options);
    return scene.Detach();
}
