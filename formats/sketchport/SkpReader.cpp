/*
 * Turns a model into scene nodes by walking its placements from the top down. ReadEntities and
 * ReadPlacement call each other once per level, with m_inheritance as the stack of what surrounds
 * the current one, and ReadFaces and ReadCurve make the leaves. Meshes and curves are made once
 * and then shared through m_instances, whose keys are addresses of lists kept in m_contents.
 * Nodes, meshes and curves are paid for from m_room; once that is negative the walk unwinds and
 * ReadModel refuses the copies.
 */
#include "formats/sketchport/SkpReader.h"

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/sketchport/Texts.h"
#include "zortools/foundation/threads/ThreadMarks.h"

namespace {

// Memory is reckoned in corners of faces.
constexpr int64_t kRoomOfAnyFile = 4'000'000, kRoomPerByte = 16, kNodeCost = 32;
constexpr size_t kStepsForHoles = 8'000'000'000; // enough for a plate with 18,000 holes of 24 corners

// The first nine values are the rows of the 3x3 part, the next three the shift, and the last one
// divides them all: with 2 at the end, a 1 on the diagonal becomes 0.5.
C4x4TMatrix<float> ToMatrix(const skp::Transformation& values) {
    C4x4TMatrix<float> matrix;
    for (int row = 0; row < 3; row++) {
        for (int column = 0; column < 3; column++) matrix[row][column] = float(values[3 * row + column] / values[12]);
        matrix[row][3] = float(values[9 + row] / values[12]);
    }
    return matrix;
}

}

CSkpReader::CSkpReader(const skp::Model& model, C3DScene& scene, CSkpMaterials& materials, CWarnings& warnings,
                       size_t fileSize)
    : m_model(model), m_scene(scene), m_materials(materials), m_warnings(warnings), m_inheritance(model),
      m_room(kRoomOfAnyFile + kRoomPerByte * int64_t(fileSize)), m_stepsForHoles(kStepsForHoles) {}

void CSkpReader::ReadModel() {
    ReadEntities(m_model.entities, m_scene.GetRoot());
    if (m_room < 0) RefuseCopies();
}

void CSkpReader::ReadEntities(const skp::Entities& entities, C3DSceneNode* parent) {
    if (!Spend(entities.placements.size())) return;
    // Instances come before groups among the nodes, and images match neither kind. The number
    // counts groups alone, so the first group gets 0 whatever stands before it.
    for (const skp::Placement::Kind kind : {skp::Placement::INSTANCE, skp::Placement::GROUP}) {
        int number = 0;
        for (const skp::Index index : entities.placements) {
            const skp::Placement& placement = m_model.placements[index];
            if (placement.kind != kind) continue;
            if (MustStop()) return;
            kind == skp::Placement::GROUP ? m_inheritance.PushGroup(index, number++)
                                          : m_inheritance.PushInstance(index);
            ReadPlacement(placement, parent);
            m_inheritance.Pop();
        }
    }
    if (MustStop()) return;
    const Content& content = GetContent(entities);
    ReadFaces(content.shownFaces, parent, m_inheritance.IsHidden());
    ReadFaces(content.hiddenFaces, parent, true); // only whole objects can be hidden
    for (const std::vector<skp::Index>& curve : content.shownCurves) ReadCurve(curve, parent, m_inheritance.IsHidden());
    for (const std::vector<skp::Index>& curve : content.hiddenCurves) ReadCurve(curve, parent, true);
}

void CSkpReader::ReadPlacement(const skp::Placement& placement, C3DSceneNode* parent) {
    const skp::Definition& definition = m_model.definitions[placement.definition];
    C3DSceneNode* node = AddNode(parent, new C3DGroup);
    ReadEntities(definition.entities, node);
    node = CollapseNode(parent, node);
    if (!node) return;
    CString component; // the innermost, if this one holds nothing else
    if (!node->GetCustomData().GetString(kComponentName, component) || component.IsEmpty())
        node->GetCustomData().SetString(kComponentName,
                                        placement.kind == skp::Placement::GROUP ? CString() : definition.name);
    // A leaf that moved up from an inner placement already has a matrix, and that one acts first:
    // a leaf shifted by 5 inside a component shifted by 10 ends up at 15.
    C4x4TMatrix<float> own;
    node->GetObjectLocalTM(0, own);
    node->AddKey(0, C3DMatrixKey(ToMatrix(placement.transformation) * own));
}

/// A group node goes when it holds nothing, or one leaf, which then takes its place. Returns what stands for it now.
C3DSceneNode* CSkpReader::CollapseNode(C3DSceneNode* parent, C3DSceneNode* node) {
    C3DSceneNode* child = m_scene.GetChildNode(node);
    if (child && (m_scene.GetRightNode(child) || m_scene.GetChildNode(child))) return node;
    if (child) {
        // The child is hung under the parent first, so that it is no longer below the node when
        // that is removed.
        m_scene.RemoveNode(child, false);
        m_scene.AddNode(parent, child);
    }
    m_scene.RemoveNode(node);
    return child;
}

void CSkpReader::ReadFaces(const std::vector<skp::Index>& faces, C3DSceneNode* parent, bool hidden) {
    if (faces.empty()) return;
    // The key leaves out whether the faces are hidden, since that is a flag of the node: a hidden
    // and a shown copy share one mesh. If the room runs out, the new entry stays null, but no
    // later visit reaches it, because ReadEntities then returns at once.
    const auto [shared, isNew] = m_instances.try_emplace({&faces, m_inheritance.GetMaterial()});
    if (isNew) {
        size_t corners = 0;
        for (const skp::Index face : faces) corners += m_model.faces[face].corners.size();
        if (!Spend(corners)) return;
        shared->second = ConvertFaces(m_model, faces, m_inheritance, m_materials, m_warnings, m_stepsForHoles);
    }
    AddNode(parent, isNew ? shared->second : m_scene.CreateObjectInstance(shared->second))
        ->SetFlag(NODE_HIDDEN, hidden);
}

void CSkpReader::ReadCurve(const std::vector<skp::Index>& vertices, C3DSceneNode* parent, bool hidden) {
    const auto [shared, isNew] = m_instances.try_emplace({&vertices, skp::kNone});
    if (isNew) {
        if (!Spend(vertices.size())) return;
        const auto getPoint = [&](skp::Index vertex) {
            const skp::Vector& position = m_model.vertices[vertex];
            return C3DTPoint<float>(position.x, position.y, position.z);
        };
        shared->second = MakeCurve(MakePointList(vertices, getPoint));
    }
    AddNode(parent, isNew ? shared->second : m_scene.CreateObjectInstance(shared->second))
        ->SetFlag(NODE_HIDDEN, hidden);
}

C3DSceneNode* CSkpReader::AddNode(C3DSceneNode* parent, C3DBaseObject* object) {
    // The result isn't needed here: the node is added anyway, and the next check of the room sees
    // the shortage. A name of 20 characters makes the node cost 32 + 5 = 37.
    Spend(kNodeCost + size_t(m_inheritance.GetName().GetLength()) / 4);
    return AddNamedNode(m_scene, parent, object, m_inheritance.GetName());
}

const CSkpReader::Content& CSkpReader::GetContent(const skp::Entities& entities) {
    const auto [entry, isNew] = m_contents.try_emplace(&entities);
    Content& content = entry->second;
    if (!isNew) return content;
    std::vector<skp::Index> edges = skp::GetFreeEdges(m_model, entities);
    m_warnings.Count(TEXT_LOOSE_EDGES, skp::CountLooseEdges(m_model, edges));
    // The shown edges move to the front and hidden is the rest: of the edges 4, 7, 9 with 7
    // hidden, the order becomes 4, 9, 7 and the split lies before 7.
    const auto hidden = std::ranges::stable_partition(
        edges, [&](skp::Index edge) { return !m_inheritance.IsHidden(m_model.edges[edge]); });
    content.shownCurves = skp::GetCurves(m_model, {edges.begin(), hidden.begin()});
    content.hiddenCurves = skp::GetCurves(m_model, hidden);
    for (const skp::Index face : entities.faces)
        (m_inheritance.IsHidden(m_model.faces[face]) ? content.hiddenFaces : content.shownFaces).push_back(face);
    for (const skp::Index index : entities.placements)
        if (m_model.placements[index].kind == skp::Placement::IMAGE) m_warnings.Count(TEXT_IMAGES);
    m_warnings.Count(TEXT_ANNOTATIONS, entities.annotations);
    return content;
}

// The amount is taken off even when it doesn't fit, so m_room stays negative from then on and
// MustStop holds for the rest of the walk. A file of 1,000,000 bytes starts with 4,000,000 +
// 16,000,000 = 20,000,000 corners.
bool CSkpReader::Spend(size_t corners) { return (m_room -= int64_t(corners)) >= 0; }

bool CSkpReader::MustStop() const { return m_room < 0 || ShouldCancelThread(); }
