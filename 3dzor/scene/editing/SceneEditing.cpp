/*
 * Edits a scene or a part of it in place: merges meshes, takes levels out of the tree, turns axes
 * and stores texture coordinates. Both merging methods share one path: CollectPlacedObjects gives
 * the visible meshes where the scene shows them, MergeObjects sums them into a new node, and
 * originals that are to go are removed last. Where a node is dropped but its children stay,
 * MergeMatrixKeyframes must run while the node still exists, or the children would lose its
 * transformation.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/text/UserTexts.h"

#include <map>
#include <numbers>
#include <vector>

namespace {

C4x4TMatrix<float> Rotation(double angle, double x, double y, double z) {
    C4x4TMatrix<float> rotation;
    rotation.SetRotation(angle, x, y, z);
    return rotation;
}

/// The turn that stands a scene of that up axis upright, or lays it back.
C4x4TMatrix<float> GetOrientation(_UP_AXIS_MODE mode, bool import) {
    // Import and export undo each other: for UP_AXIS_X, the export's Rx(90°) * Ry(-90°) times the
    // import's Ry(90°) * Rx(-90°) leaves the identity.
    constexpr double quarter = std::numbers::pi / 2;
    switch (mode) {
    case UP_AXIS_Z: return Rotation(import ? -quarter : quarter, 1, 0, 0);
    case UP_AXIS_X:
        return import ? Rotation(quarter, 0, 1, 0) * Rotation(-quarter, 1, 0, 0)
                      : Rotation(quarter, 1, 0, 0) * Rotation(-quarter, 0, 1, 0);
    default: return C4x4TMatrix<float>();
    }
}

constexpr unsigned kWithNode = WALK_SUBTREE | WALK_WITH_START;

/// The nodes that the walk would return, in its order. Edits that move or delete nodes go through this list instead of
/// the tree that they change.
std::vector<C3DSceneNode*> CollectNodes(C3DScene& scene, unsigned kinds, C3DSceneNode* node, unsigned flags,
                                        const C3DFilter* filter = nullptr) {
    std::vector<C3DSceneNode*> nodes;
    for (const auto& [each, object] : WalkNodes(scene, kinds, flags, node))
        if (!filter || filter->ProcessNode(each)) nodes.push_back(each);
    return nodes;
}

/// A mesh of the scene where the scene shows it; the scene's own object wherever its node does not move it.
struct CPlacedObject {
    C3DSceneNode* node;
    CRef<C3DGeomObject> object;
};

// Two walks in the same order run side by side: `wanted` holds the meshes, while `below` passes
// the nodes one by one until the last wanted one is met. So each wanted node must lie on the walk
// that starts at `below`. A start that is not wanted is just passed over.
std::vector<CPlacedObject> CollectPlacedObjects(C3DScene& scene, C3DSceneNode* node, bool includeNode,
                                                const C3DFilter* filter) {
    std::vector<CPlacedObject> placed;
    const auto wanted = CollectNodes(scene, OBJECT_GEOMETRY, node, includeNode ? kWithNode : WALK_SUBTREE, filter);
    CNodeTransforms transforms(scene.GetTickCount(), false);
    const CTreeNode* below = !node || scene.IsSceneRoot(node) ? scene.GetChildNode() : node;
    for (auto next = wanted.begin(); next != wanted.end(); below = CTree::GetNextNode(below, node)) {
        const C4x4TMatrix<float> matrix = transforms.GetNodeTM(static_cast<const C3DSceneNode*>(below));
        if (below != *next) continue;
        C3DSceneNode* each = *next++;
        C3DGeomObject* object = each->GetGeomObject();
        if (object->IsFlagSet(OBJECT_EMPTY) || each->IsFlagSet(NODE_HIDDEN)) continue;
        if (matrix == C4x4TMatrix<float>()) {
            // Share adds a reference to the scene's own object. In the other branch the matrix
            // goes into a copy, so that the scene and other nodes with this object stay as they
            // are.
            placed.push_back({each, CRef<C3DGeomObject>::Share(object)});
        } else if (C3DBaseObject* copy = object->Copy()) {
            copy->MatrixTransform(matrix);
            placed.push_back({each, CRef<C3DGeomObject>(ObjectAs<C3DGeomObject>(copy))});
        }
    }
    return placed;
}

/// A node that carries the sum of the objects, or null when the filter leaves no face. With a scene its materials may
/// get other texture coordinates, which meshes that stay would lack.
C3DSceneNode* MergeObjects(C3DScene* scene, const CArray<C3DGeomObject*>& objects, const CString& name,
                           CRef<C3DGeomObject> target, const C3DFilter* filter) {
    // The CRef holds the target until the node takes it over, so the early returns release it,
    // even one that the caller gave.
    if (!target) target = CRef<C3DGeomObject>(C3DObjectCreator().GetNewPolygonalObject());
    if (!target->GetPointList() || !target->GetFaceList()) return nullptr;
    target->Concatenate(scene, objects, filter);
    if (target->GetPointNbr() == 0 || target->GetFaceNbr() == 0) return nullptr;
    auto* merged = new C3DSceneNode;
    merged->SetObject(target.Detach(), true);
    merged->SetName(name);
    return merged;
}

}

// Takes over the reference to `givenTarget`. Without `consume` the scene keeps its nodes and the
// caller gets a node that is in no tree yet. With it, the merged node takes the place of the old
// ones at the top level. Null means that no face was left to merge, and then nothing is removed.
C3DSceneNode* C3DScene::Concatenate(C3DSceneNode* node, const CString& name, C3DGeomObject* givenTarget, bool consume,
                                    C3DFilter* filter, bool includeNode) {
    CRef<C3DGeomObject> target(givenTarget);
    if (!node) node = GetRoot();
    if (consume && IsSceneRoot(node)) ConvertToGlobalCoordinates(nullptr);

    const auto placed = CollectPlacedObjects(*this, node, includeNode, filter);
    C3DSceneNode* merged = nullptr;
    // A mesh that is alone and goes with its node need not be merged into a new one.
    if (consume && !target && !filter && placed.size() == 1 && placed[0].object->GetKindOf() == OBJECT_POLYGON &&
        !placed[0].object->IsInstanciated() && placed[0].object->GetFaceNbr() > 0) {
        merged = new C3DSceneNode;
        // The temporary CRef adds a reference for the node, so the mesh outlives the removal of
        // its old node. Instances were ruled out above, because other nodes still show them.
        merged->SetObject(CRef(placed[0].object).Detach(), true);
        merged->SetName(name);
    } else {
        CArray<C3DGeomObject*> objects;
        for (const CPlacedObject& each : placed) objects.Add(each.object.Get());
        merged = MergeObjects(consume && IsSceneRoot(node) ? this : nullptr, objects, name, std::move(target), filter);
    }
    if (merged && consume) {
        RemoveNode(node, true);
        AddNode(nullptr, merged);
    }
    return merged;
}

// Makes one top-level mesh for each material that has faces left, and returns their number. A mesh
// with materials 3 and 7 is listed under both ids, and the filter takes its faces of one id at a
// time. The map puts the results in ascending order of ids.
int C3DScene::ConcatenateByMaterials(C3DSceneNode* node, bool deleteAll, C3DFilterByMaterial* filter) {
    if (!node || IsSceneRoot(node)) ConvertToGlobalCoordinates(nullptr);
    const auto placed = CollectPlacedObjects(*this, node, false, nullptr);

    std::map<unsigned, std::vector<const CPlacedObject*>> users; // by material id
    for (const CPlacedObject& each : placed)
        if (auto* materials = each.object->GetMaterialsHashMap(false))
            for (const auto& [id, faces] : *materials) users[id].push_back(&each);

    C3DFilterByMaterial byMaterial(unsigned(-1), true);
    if (!filter) filter = &byMaterial;
    std::vector<C3DSceneNode*> merged;
    for (const auto& [id, usersOfId] : users) {
        // A filter from the caller is changed here as well, and stays at the last id.
        filter->SetMaterial(id);
        CArray<C3DGeomObject*> objects;
        for (const CPlacedObject* user : usersOfId)
            if (filter->ProcessNode(user->node)) objects.Add(user->object.Get());
        // Faces may name a material that the table lacks; they are as good as the others.
        const C3DMaterial* material = GetMaterialByID(id);
        CString name = material ? material->GetName() : CString();
        if (!material) name.Format(L"%s %u", LoadStringW(TEXT_MATERIAL), id);
        if (C3DSceneNode* part = MergeObjects(deleteAll ? this : nullptr, objects, name, {}, filter))
            merged.push_back(part);
    }
    // The sums are finished, so the old nodes can go. They must go before the parts are added, or
    // those would be removed too.
    if (deleteAll) RemoveAllNodes();
    for (C3DSceneNode* part : merged) AddNode(nullptr, part);
    return static_cast<int>(merged.size());
}

// Deletes single nodes, not subtrees: the children move up beside the deleted node and take in its
// transformation. Parents come first in the list, so if A and its child B both go, B takes in A
// and hands A * B on to its own children.
bool C3DScene::DeleteNodes(C3DSceneNode* node, const C3DFilter* filter) {
    for (C3DSceneNode* deleted : CollectNodes(*this, OBJECT_ALL, node, kWithNode, filter)) {
        while (C3DSceneNode* child = GetChildNode(deleted)) {
            MergeMatrixKeyframes(deleted, child);
            MoveRight(deleted, child);
        }
        RemoveNode(deleted, true);
    }
    return true;
}

void C3DScene::CleanGroups(bool deleteEmpty) {
    // From the last node to the first, so that a group comes after those within it.
    const auto groups = CollectNodes(*this, OBJECT_GROUP, nullptr, 0);
    // If a group holds a group that holds one mesh, the inner one is dissolved first, which leaves
    // the mesh as the outer one's single child, so that goes too. In the same way, with
    // `deleteEmpty`, a group that held nothing but empty groups is empty by its turn.
    for (auto group = groups.rbegin(); group != groups.rend(); ++group) {
        C3DSceneNode* child = GetChildNode(*group);
        if (!child && deleteEmpty) RemoveNode(*group, true);
        if (child && !deleteEmpty && !GetRightNode(child)) {
            MergeMatrixKeyframes(*group, child);
            MoveRight(*group, child);
            RemoveNode(*group, true);
        }
    }
}

void C3DScene::RemoveGroups() {
    std::vector<C3DSceneNode*> nodes;
    for (CTreeNode* node = CTree::GetFirstNode(nullptr); node; node = CTree::GetNextNode(node))
        nodes.push_back(static_cast<C3DSceneNode*>(node));
    // A parent comes before its children, so each hands on what it got from its own parents.
    for (C3DSceneNode* parent : nodes)
        for (C3DSceneNode* child = GetChildNode(parent); child; child = GetRightNode(child))
            MergeMatrixKeyframes(parent, child);
    // Strings the nodes up as neighbours in walk order. The merging above still needed the old
    // parent links, and the removal below needs groups that have no children left.
    for (size_t i = 1; i < nodes.size(); i++) MoveRight(nodes[i - 1], nodes[i]);
    for (C3DSceneNode* node : nodes)
        if (!node->GetBaseObject() || node->GetObjectKindOf() == OBJECT_GROUP) RemoveNode(node, true);
}

// Leaves the meshes without children. A mesh with two children gets two groups beside it, each set
// up from the mesh by Inherit and holding one child. The list is made beforehand, so the new
// groups are not visited.
bool C3DScene::MakeGroupForChilds(C3DSceneNode* node) {
    bool changed = false;
    for (C3DSceneNode* parent : CollectNodes(*this, OBJECT_GEOMETRY, node, kWithNode)) {
        while (C3DSceneNode* child = GetChildNode(parent)) {
            auto* group = new C3DSceneNode;
            group->SetObject(new C3DGroup, true);
            group->Inherit(parent);
            group->SetName(child->GetName());
            AddNode(GetParent(parent), group);
            MoveNode(child, group);
            changed = true;
        }
    }
    return changed;
}

void C3DScene::Clean() {
    for (const auto& [node, object] : WalkGeometry(*this, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE)) object->Clean();
}

// Multiplies from the left at the top level; the nodes below follow their parents. All matrix keys
// are changed, so an animation turns as a whole, and a node without such a key gets one first.
void C3DScene::Transform(const C4x4TMatrix<float>& matrix) {
    for (C3DSceneNode* node = GetChildNode(nullptr); node; node = GetRightNode(node)) {
        if (node->GetKeyNbr(kMatrixKey) == 0) node->CreateKey(0, kMatrixKey);
        for (int i = 0; i < node->GetKeyNbr(kMatrixKey); i++) {
            auto& key = dynamic_cast<C3DMatrixKey&>(*node->GetKeyByIndex(i, nullptr, kMatrixKey));
            key.SetMatrix(matrix * key.ToMatrix());
        }
    }
}

bool C3DScene::OrientScene(_UP_AXIS_MODE mode, bool import) {
    if (mode == UP_AXIS_KEEP) return false;
    Transform(GetOrientation(mode, import));
    return true;
}

bool C3DScene::SwapCoordinates(int swap) {
    if (swap == 0) return false;
    // Points are swapped once per object, since a second swap on a shared one would be one too
    // many. Transformations belong to the nodes and are swapped for each.
    for (const auto& [node, object] : WalkNodes(*this, OBJECT_ALL, WALK_OBJECTS_ONCE)) node->SwapPoints(swap);
    for (const auto& [node, object] : WalkNodes(*this)) node->SwapTransformations(swap);
    for (const C3DMaterial* material : WalkMaterials(*this))
        for (CMaterialMap* map : WalkMaps(*material)) map->SwapCoordinates(swap);
    return true;
}

void C3DScene::SetPatchLevel(unsigned level) {
    GetCustomData().SetUInt("PALV"_4cc, level);
    for (const auto& [node, object] : WalkNodes(*this, OBJECT_PATCH, WALK_OBJECTS_ONCE))
        ObjectAs<C3DPatch>(object)->SetLevel(static_cast<int>(level));
}

bool C3DScene::DisconnectBorderFaces(unsigned channelTypes, unsigned pointFlags, unsigned faceFlags) {
    bool changed = false;
    // With `|=` the method still runs for the objects after the first change, where `||` would
    // stop calling it.
    for (const auto& [node, object] : WalkGeometry(*this, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE))
        changed |= object->DisconnectBorderFaces(channelTypes, pointFlags, faceFlags);
    return changed;
}

bool C3DScene::GenerateUVW() {
    std::vector<CMaterialMap*> stored; // may serve several objects, so their projection changes last
    bool generated = false;
    for (const auto& [node, object] : WalkGeometry(*this, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE)) {
        if (!object->GenerateUVW(this)) continue;
        generated = true;
        for (const C3DMaterial* material : WalkMaterials(*this, *object)) {
            CMaterialMap* map = material->GetDiffuseMaps();
            if (!map || map->GetProjection() <= PROJECTION_UV) continue;
            CChannel* channel = object->GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
            if (!channel) continue;
            // From here on the coordinates count as stored data and no longer as something derived
            // from the projection.
            channel->SetFlag(CHANNEL_DERIVED, false);
            stored.push_back(map);
        }
    }
    // Had the first object switched a shared map to PROJECTION_UV, the next one would fail the
    // test above and its channel would stay marked as derived. A map listed twice just gets the
    // same values again.
    for (CMaterialMap* map : stored) {
        map->SetProjection(PROJECTION_UV);
        map->DeleteAllKeys(); // the coordinates have taken in its transformation
    }
    return generated;
}
