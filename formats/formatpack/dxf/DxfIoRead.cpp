#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/CommonTexts.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/common/Warnings.h"
#include "formats/formatpack/dxf/DxfColors.h"
#include "formats/formatpack/dxf/DxfDrawing.h"
#include "formats/formatpack/dxf/DxfIo.h"
#include "zortools/foundation/text/StringTools.h"

#include <map>
#include <utility>

using namespace dxf;

namespace {

class CSceneMaker {
public:
    CSceneMaker(C3DScene& scene, Drawing& drawing) : m_scene(scene), m_drawing(drawing) {}

    void AddToScene();

private:
    /// What has become of a block.
    struct Placed {
        enum { NEW, BEING_PLACED, PLACED } state = NEW;
        C3DSceneNode* node = nullptr; // where it was placed first
        size_t nodeCount = 0;         // with that one; 0 for a block without content
    };

    // Both return how many nodes they added.
    size_t AddContent(const Block& block, C3DSceneNode* parent);
    size_t AddInsert(const Insert& insert, C3DSceneNode* parent);
    C3DSceneNode* PlaceFirst(const Block& block, const CString& name, C3DSceneNode* parent);
    C3DBaseObject* CreateObject(const Mesh& mesh);
    uint32_t GetMaterial(int color);

    C3DScene& m_scene;
    Drawing& m_drawing;
    std::map<const Block*, Placed> m_placed;
    CHashTable<CString> m_materialNames;
    std::map<int, uint32_t> m_materials; // by colour
};

void CSceneMaker::AddToScene() {
    if (m_drawing.unit != UNIT_UNDEFINED) {
        m_scene.SetUnit(m_drawing.unit);
        m_scene.SetScaleFactor(C3DScene::GetUnitFactor(m_drawing.unit));
    }
    if (AddContent(m_drawing.content, nullptr) > 0) return;
    // Blocks that nothing places are better than nothing.
    for (const auto& [name, block] : m_drawing.blocks)
        if (m_placed[&block].state == Placed::NEW) AddContent(block, nullptr);
}

size_t CSceneMaker::AddContent(const Block& block, C3DSceneNode* parent) {
    size_t count = 0;
    std::map<CString, C3DSceneNode*> groups;
    for (const Mesh& mesh : block.meshes) {
        if (mesh.points.empty()) continue;
        C3DSceneNode*& group = groups[mesh.name];
        if (!group) group = AddNamedNode(m_scene, parent, new C3DGroup, mesh.name), count++;
        AddNamedNode(m_scene, group, CreateObject(mesh), mesh.name), count++;
    }
    for (const Insert& insert : block.inserts) count += AddInsert(insert, parent);
    return count;
}

size_t CSceneMaker::AddInsert(const Insert& insert, C3DSceneNode* parent) {
    const auto found = m_drawing.blocks.find(insert.block);
    if (found == m_drawing.blocks.end()) return 0;
    const Block& block = found->second;
    const Placed& placed = m_placed[&block];
    size_t count = 0;
    for (const C4x4TMatrix<float>& place : insert.places) {
        C3DSceneNode* node = placed.node;
        if (placed.state == Placed::NEW) {
            node = PlaceFirst(block, insert.block, parent);
        } else if (placed.state == Placed::BEING_PLACED || placed.nodeCount > m_drawing.nodesLeft) {
            m_drawing.lacksCopies = true; // blocks in blocks can contain themselves, or multiply without end
            break;
        } else if (node) {
            m_drawing.nodesLeft -= placed.nodeCount;
            node = node->CopyBranch(parent, COPY_INSTANCE, nullptr);
        }
        if (!node) break;
        count += placed.nodeCount;
        node->AddKey(0, C3DMatrixKey(place * MakeMove(-block.base.x, -block.base.y, -block.base.z)));
    }
    return count;
}

C3DSceneNode* CSceneMaker::PlaceFirst(const Block& block, const CString& name, C3DSceneNode* parent) {
    constexpr int kDeepest = 100;
    if (m_scene.GetNodeDepth(parent ? parent : m_scene.GetRoot()) >= kDeepest) {
        m_drawing.lacksCopies = true;
        return nullptr;
    }
    Placed& placed = m_placed[&block];
    placed.state = Placed::BEING_PLACED;
    placed.node = AddNamedNode(m_scene, parent, new C3DGroup, name);
    placed.nodeCount = AddContent(block, placed.node);
    placed.state = Placed::PLACED;
    if (placed.nodeCount > 0)
        placed.nodeCount++;
    else
        m_scene.RemoveNode(std::exchange(placed.node, nullptr));
    return placed.node;
}

C3DBaseObject* CSceneMaker::CreateObject(const Mesh& mesh) {
    C3DPointList* points = MakePointList(mesh.points);
    if (mesh.sizes.empty()) return MakeCurve(points, GetMaterial(mesh.color));
    auto* faces = new C3DFaceList;
    auto* object = new C3DObject(points, faces, nullptr);
    SetFaces(*faces, mesh.sizes, mesh.corners);
    for (size_t face = 0; face < mesh.sizes.size(); face++)
        faces->GetMaterials()[face] = GetMaterial(mesh.faceColors[face] ? mesh.faceColors[face] : mesh.color);
    if (mesh.sharesNoPoints) object->Weld3DPoints(0, true, 0);
    return object;
}

uint32_t CSceneMaker::GetMaterial(int color) {
    const auto [found, isNew] = m_materials.try_emplace(color);
    if (isNew) {
        C3DMaterial* material = m_scene.CreateNewMaterial();
        material->SetDiffuseColor(0, GetDxfColor(static_cast<unsigned>(color)));
        material->SetName(GetUniqueName(m_materialNames, L"Mat "));
        found->second = material->GetMaterialID();
    }
    return found->second;
}

}

C3DScene* CDxfIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    Drawing drawing = ReadDrawing(file);
    if (ShouldCancelThread()) return Fail(IO_CANCELLED, options);
    CRef<C3DScene> scene(C3DScene::Create());
    CSceneMaker(*scene, drawing).AddToScene();
    CWarnings warnings(options);
    if (drawing.lacksCopies) warnings.Add(TEXT_TOO_MANY_COPIES);
    if (drawing.isCutShort) warnings.Add(TEXT_CUT_SHORT, scene->GetFaceNbr());
    return scene.Detach();
}
