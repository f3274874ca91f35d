/*
 * Copies nodes, subtrees and whole scenes, and rewrites transformations and objects in place.
 * CopyChilds walks a source subtree and hands the nodes that qualify to CopySingleNode;
 * InheritNode then brings the materials, and Inherit the settings and file data. One
 * C3DObjectCreator runs through a copy and remembers which object became which, so that instances
 * and camera targets find their counterparts. MergeMatrixKeyframes folds a parent's movement into
 * a child, which keeps nodes in place when a level of the tree falls away.
 */
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/ParserSceneInfo.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <optional>
#include <set>

namespace {

constexpr uint32_t kSourceNode = "RFNO"_4cc;

std::vector<const C3DSceneNode*> GetSubtree(const C3DSceneNode* top) {
    std::vector<const C3DSceneNode*> nodes;
    for (const CTreeNode* node = CTree::GetChild(top); node; node = CTree::GetNextNode(node, top))
        nodes.push_back(static_cast<const C3DSceneNode*>(node));
    return nodes;
}

/// Cameras look at what became of their targets.
void KeepTarget(const C3DBaseObject* source, C3DBaseObject* copy, const C3DObjectCreator& creator) {
    // Called once the copying is done, since a target may come later in the tree than its camera.
    // If it has no copy, the camera is left as it is.
    const auto* original = ObjectAs<C3DCamera>(source);
    auto* camera = ObjectAs<C3DCamera>(copy); // unless the factory made something else of it
    if (!original || !camera) return;
    if (const C3DBaseObject* target = creator.GetCopyOf(original->GetTargetID(), copy->GetScene()))
        camera->SetTarget(target);
}

}

bool C3DScene::AddScene(int flags, const C3DScene* source, C3DObjectCreator* creator) {
    if (!source) return false;
    // An empty scene has no size or textures to protect, so nothing is rescaled. COPY_NO_SETTINGS
    // keeps InheritNode from calling KeepTextures, while Inherit gets the caller's own flags.
    if (!GetChildNode() || flags & COPY_NO_SETTINGS) {
        source->CopyChilds(this, nullptr, nullptr, flags | COPY_NO_SETTINGS, creator);
        Inherit(source, flags);
        return true;
    }

    // What is here keeps its size and its textures, and so does what comes.
    std::set<const C3DSceneNode*> formerNodes;
    for (const C3DSceneNode* node = GetChildNode(); node; node = GetRightNode(node)) formerNodes.insert(node);
    source->CopyChilds(this, nullptr, nullptr, flags, creator);
    // A source with factor 0.01 that joins a scene with factor 1 is scaled by 0.01. If either has
    // no unit, the scale is 1 and the loop below does nothing.
    const double scale = IsUnitDefined() && source->IsUnitDefined() ? source->GetScaleFactor() / GetScaleFactor() : 1;
    C4x4TMatrix<float> matrix;
    matrix.SetScale(scale, scale, scale);
    C3DSceneNode frame;
    // Lets MergeMatrixKeyframes put the scale in front of the newcomers' own keys, animated or
    // not. Top-level nodes are enough, as those below follow them.
    frame.CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(matrix);
    for (C3DSceneNode* node = GetChildNode(); node && scale != 1; node = GetRightNode(node))
        if (!formerNodes.contains(node)) MergeMatrixKeyframes(&frame, node);
    // Inherit overwrites both members. The scene gets its own file back, and its parser data if it
    // had any; otherwise the source's stays.
    const auto file = m_file;
    const CRef<CParserSceneInfo> parserData = m_parserData;
    Inherit(source, unsigned(flags) | COPY_NO_SETTINGS);
    m_file = file;
    if (parserData) m_parserData = parserData;
    return true;
}

C3DScene* C3DScene::Copy(int flags, const C3DSceneNode* node, C3DObjectCreator* creator) const {
    CRef<C3DScene> copy(new C3DScene);
    CopyChilds(copy.Get(), nullptr, node, flags | COPY_NO_SETTINGS, creator); // they follow
    if (!copy->GetChildNode()) return nullptr;
    // The root is not among the copied nodes, so a copy of the whole scene takes its keys here.
    // The cast limits the assignment to the keyframe part of the node.
    if (!node || IsSceneRoot(node)) static_cast<C3DKeyframable&>(*copy->GetRoot()) = *GetRoot();
    copy->m_time = m_time;
    copy->Inherit(this, flags);
    return copy.Detach();
}

void C3DScene::Inherit(const C3DScene* source, unsigned flags) {
    if (!(flags & COPY_NO_SETTINGS)) m_settings = source->m_settings;
    m_parserData = source->m_parserData;
    m_file = source->m_file;
    for (const CString& file : source->m_companionFiles)
        if (std::ranges::find(m_companionFiles, file) == m_companionFiles.end()) AddCompanionFile(file);
}

// Materials come from the whole source scene, whatever the node, so one call after a subtree is
// enough. The ids present before are noted first, because afterwards the newcomers, which alone go
// to KeepTextures, could not be told apart.
void C3DScene::InheritNode(C3DScene* destination, const C3DSceneNode*, unsigned flags) const {
    if (flags & COPY_NO_MATERIALS) return;
    std::set<unsigned> former;
    for (const C3DMaterial* material : WalkMaterials(*destination)) former.insert(material->GetMaterialID());
    destination->CopyMaterials(*this, CMaterials::COPY_MISSING);
    if (flags & COPY_NO_SETTINGS) return;
    for (const C3DMaterial* material : WalkMaterials(*destination))
        if (!former.contains(material->GetMaterialID())) destination->KeepTextures(*material, *this);
}

void C3DScene::CopyChilds(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                          C3DObjectCreator* creator) const {
    std::optional<C3DObjectCreator> ownCreator;
    if (!creator) creator = &ownCreator.emplace();
    if (!node) node = GetRoot();
    // If IsNodeSelected() is false, the flag has no effect and nodes are copied as if it were not
    // given.
    const bool onlySelected = flags & COPY_ONLY_SELECTED && IsNodeSelected();

    struct CAncestor {
        const C3DSceneNode* source;
        C3DSceneNode* copy; // null for a node that was left out
        bool isOpen;        // its children are copied
    };
    // The first entry stands for the start, which is not copied itself. It is never popped, as the
    // listed nodes lie below it, so path[0].copy is the last resort as a parent.
    std::vector<CAncestor> path{{node, parent ? parent : destination->GetRoot(), true}};
    std::vector<std::pair<const C3DBaseObject*, C3DBaseObject*>> cameras;
    for (const C3DSceneNode* source : GetSubtree(node)) { // listed first: the copies may join the same tree
        while (path.back().source != GetParent(source)) path.pop_back();
        CAncestor entry{source, nullptr, false};
        // Below a closed ancestor a node is not copied, but it still goes on the path as closed,
        // so its own subtree is passed over too.
        if (path.back().isOpen) {
            const bool isBelow = path.size() > 1;
            // The copy joins its nearest copied ancestor. It must stay in place without those between.
            size_t attached = path.size() - 1;
            while (attached > 0 && (flags & COPY_FLAT || !path[attached].copy)) attached--;
            if (!onlySelected || source->IsFlagSet(NODE_SELECTED))
                entry.copy = CopySingleNode(
                    destination, path[attached].copy, source,
                    flags | COPY_NO_MATERIALS | (isBelow && flags & COPY_FLAT ? COPY_NO_GROUPS : 0), creator);
            // A node that was refused takes its subtree with it, unless the tree is flattened or
            // only selected nodes are wanted: then copies may still follow further down.
            entry.isOpen = !(flags & COPY_NO_CHILDREN) && (entry.copy || flags & COPY_FLAT || onlySelected);
            // Nearest ancestor first: with A above B above the node and neither copied, merging B
            // and then A gives A * B * own. With COPY_FLAT `attached` is 0, so ancestors that have
            // copies count as well.
            for (size_t i = path.size() - 1; entry.copy && i > attached; i--)
                destination->MergeMatrixKeyframes(path[i].source, entry.copy);
            if (entry.copy && source->GetObjectKindOf() == OBJECT_CAMERA)
                cameras.emplace_back(source->GetBaseObject(), entry.copy->GetBaseObject());
        }
        path.push_back(entry);
    }
    for (const auto& [source, copy] : cameras) KeepTarget(source, copy, *creator);
    InheritNode(destination, node, flags);
}

// CopySingleNode already brings the materials, so the children go without. The target is set last,
// because it may be among the children.
C3DSceneNode* C3DScene::CopyNode(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                                 C3DObjectCreator* creator) const {
    std::optional<C3DObjectCreator> ownCreator;
    if (!creator) creator = &ownCreator.emplace();
    C3DSceneNode* copy = CopySingleNode(destination, parent, node, flags, creator);
    if (copy) {
        CopyChilds(destination, copy, node, flags | COPY_NO_MATERIALS, creator);
        KeepTarget(node->GetBaseObject(), copy->GetBaseObject(), *creator);
    }
    return copy;
}

C3DSceneNode* C3DScene::CopySingleNode(C3DScene* destination, C3DSceneNode* parent, const C3DSceneNode* node, int flags,
                                       C3DObjectCreator* creator) const {
    if (!node) return nullptr;
    constexpr std::pair<_SCENE_COPY_FLAGS, _OBJECT_KINDOF> kExcluded[] = {{COPY_NO_CURVES, OBJECT_CURVE},
                                                                          {COPY_NO_PATCHES, OBJECT_PATCH},
                                                                          {COPY_NO_POLYGONS, OBJECT_POLYGON},
                                                                          {COPY_NO_GROUPS, OBJECT_GROUP}};
    const C3DBaseObject* object = node->GetBaseObject();
    if (flags & COPY_NO_HIDDEN && node->IsFlagSet(NODE_HIDDEN)) return nullptr;
    for (const auto& [flag, kind] : kExcluded)
        if (flags & flag && node->GetObjectKindOf() == kind) return nullptr;
    std::optional<C3DObjectCreator> ownCreator;
    if (!creator) creator = &ownCreator.emplace();
    if (!creator->CanProcess(node, object)) return nullptr;

    C3DBaseObject* present = nullptr; // what another node already brought
    // In another scene the first node brings the object and registers it by id; later ones are
    // copied without it and get an instance. Three nodes that show one object thus give one copy
    // and two instances.
    if (destination != this && object && object->IsInstanciated())
        present = creator->GetCopyOf(object->GetObjectID(), destination);
    C3DSceneNode* copy = node->Copy(present ? COPY_NODE_WITHOUT_OBJECT : 0, creator);
    if (!copy) return nullptr;
    if (present) copy->SetObject(present->Copy(COPY_INSTANCE));
    destination->AddNode(parent, copy);
    if (object && !present) creator->SetCopyOf(object->GetObjectID(), copy->GetBaseObject());
    if (flags & COPY_SOURCE_NODES) copy->GetCustomData().SetPtr(kSourceNode, node);
    InheritNode(destination, node, flags);
    return copy;
}

C3DSceneNode* C3DScene::GetSourceNode(const C3DSceneNode* copy) {
    return static_cast<C3DSceneNode*>(copy->GetCustomData().GetPtr(kSourceNode));
}

void C3DScene::Move(C3DScene* destination, C3DSceneNode* newParent, C3DSceneNode* node, unsigned flags) {
    if (!node) return;
    MoveNode(node, newParent);
    InheritNode(destination, node, flags);
}

C3DBaseObject* C3DScene::CreateObjectInstance(const C3DBaseObject* object) const {
    return object ? object->Copy(COPY_INSTANCE) : nullptr;
}

// Returns the number of nodes changed, not of objects. Three nodes that show one object count as
// 3: the first gets the substitute, the others instances of it, and the map holds one entry.
int C3DScene::ConvertToType(C3DSceneNode* node, C3DObjectCreator* creator) {
    if (!creator) return 0;
    int count = 0;
    CHashMap<uint32_t, C3DBaseObject*> converted; // by the former object's id
    for (const auto& [user, object] : WalkNodes(*this, OBJECT_ALL, WALK_SUBTREE, node)) {
        const uint32_t id = object->GetObjectID();
        C3DBaseObject* const* known = converted.Find(id);
        C3DBaseObject* substitute = known ? *known : object;
        if (!known && creator->CanProcess(user, object)) substitute = creator->ConvertToType(user, object);
        // Neither case is recorded, so the next node with the same object is tried again.
        if (!substitute || substitute == object) continue;
        user->SetObject(known ? substitute->Copy(COPY_INSTANCE) : substitute);
        converted.Insert(id, substitute);
        count++;
    }
    if (converted.IsEmpty()) return 0;
    // Looks through the whole scene, since a camera outside the converted part may aim at an
    // object within it.
    for (const auto& [user, object] : WalkNodes(*this, OBJECT_CAMERA)) {
        auto* const camera = ObjectAs<C3DCamera>(object);
        if (C3DBaseObject* const* substitute = converted.Find(camera->GetTargetID())) camera->SetTarget(*substitute);
    }
    return count;
}

// Works on the nodes below the start, at the time m_time. Their matrices are collected before any
// node changes, because a node's place depends on the keys of its ancestors, which are deleted on
// the way.
void C3DScene::ConvertToGlobalCoordinates(C3DSceneNode* node) {
    const bool isWhole = !node || IsSceneRoot(node);
    CNodeTransforms transforms = isWhole ? CNodeTransforms(m_time, true) : CNodeTransforms(m_time, node);
    std::vector<std::pair<C3DSceneNode*, C4x4TMatrix<float>>> moves;
    const C3DSceneNode* top = isWhole ? GetRoot() : node;
    for (CTreeNode* below = GetChild(top); below; below = CTree::GetNextNode(below, top)) {
        auto* moved = static_cast<C3DSceneNode*>(below);
        moves.emplace_back(moved, transforms.GetNodeTM(moved));
    }
    if (isWhole) GetRoot()->DeleteAllKeys();
    // From the last to the first, which keeps an object that several show.
    for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
        const auto& [moved, matrix] = *move;
        // These keep their place as a single key at time 0 instead of passing it on to the object;
        // an identity matrix needs no key.
        if (moved->GetObjectKindOf() & (OBJECT_DUMMY | OBJECT_CAMERA | OBJECT_LIGHT) && !GetChild(moved)) {
            moved->DeleteAllKeys();
            if (matrix != C4x4TMatrix<float>()) moved->CreateKey<C3DMatrixKey>(0, kMatrixKey).SetMatrix(matrix);
        } else if (!moved->ConvertToGlobalCoordinates(matrix)) {
            moved->DeleteAllKeys();
        }
    }
}

// Makes the child move as both did together: wherever either has a key, the result is parent *
// own. Parent keys at 0 and 10 and a child key at 5 give three keys. Afterwards the parent must no
// longer stand above the child, or it would act twice.
void C3DScene::MergeMatrixKeyframes(const C3DSceneNode* parent, C3DSceneNode* child) {
    if (parent->GetKeyNbr() == 0) return;
    std::set<int> times;
    int time;
    for (const C3DKeyframable* keys :
         {static_cast<const C3DKeyframable*>(parent), static_cast<const C3DKeyframable*>(child)})
        for (int i = 0; i < keys->GetKeyNbr(); i++) {
            keys->GetKeyByIndex(i, &time);
            times.insert(time);
        }
    std::vector<std::pair<int, C4x4TMatrix<float>>> merged;
    for (const int t : times) {
        C4x4TMatrix<float> matrix;
        C3DMatrixKey own;
        parent->GetObjectLocalTM(t, matrix);
        if (child->Evaluate(t, own)) matrix *= own.ToMatrix();
        merged.emplace_back(t, matrix);
    }
    // Written after the last evaluation, as a new key could change what Evaluate finds for the
    // times still to come.
    for (const auto& [t, matrix] : merged) child->CreateKey<C3DMatrixKey>(t, kMatrixKey).SetMatrix(matrix);
}

void C3DScene::DeleteAllKeys() {
    for (CTreeNode* node = GetChildNode(); node; node = CTree::GetNextNode(node))
        static_cast<C3DSceneNode*>(node)->DeleteAllKeys();
}

int C3DScene::DeleteInstanciation(C3DSceneNode* node) {
    int count = 0;
    for (const auto& [each, object] : WalkNodes(*this, OBJECT_ALL, WALK_SUBTREE, node))
        count += each->DeleteInstanciation();
    return count;
}
