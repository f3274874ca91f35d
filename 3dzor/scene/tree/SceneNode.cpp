/*
 * Places objects in a scene through a tree of nodes: a node's keys give a matrix, its ancestors'
 * matrices are put before it, and a pivot shifts its own object but not its children. Boxes,
 * centres and branch copies walk the subtree with parents first. Baking a matrix or moving the
 * pivot first parts the node from a shared object. Reading and writing need the scene stream that
 * the archive carries.
 */
#include "3dzor/scene/tree/SceneNode.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/IdCounter.h"
#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/Scene.h"
#include "3dzor/scene/tree/SceneStream.h"
#include "zortools/foundation/text/UserTexts.h"

IMPLEMENT_SERIAL(C3DSceneNode, CTreeNode, 2)

namespace {

CIdCounter nodeIds;

const C3DSceneNode* GetParentNode(const C3DSceneNode* node) {
    return static_cast<const C3DSceneNode*>(CTree::GetParent(node));
}

bool IsRoot(const C3DSceneNode* node) { return node->GetScene() && node->GetScene()->IsSceneRoot(node); }

C3DTVector<float> GetPivot(const C3DSceneNode* node, int time) {
    C3DVectorKey pivot(kPivotKey);
    node->Evaluate(time, pivot);
    return pivot.GetVector();
}

/// Lets the object start from the pivot.
void ApplyPivot(const C3DSceneNode* node, int time, C4x4TMatrix<float>& matrix) {
    // The pivot, carried through the matrix, becomes its translation, as if the object were moved
    // by the pivot before anything else. The root's pivot is left out.
    if (!IsRoot(node)) matrix.SetTranslation(C3DTPoint<float>(GetPivot(node, time), matrix));
}

/// Nodes of a subtree, its top included, that a box or centre takes into account.
template <class Visit> void ForSubtree(const C3DSceneNode* top, Visit visit) {
    visit(top);
    for (const CTreeNode* node = CTree::GetChild(top); node; node = CTree::GetNextNode(node, top))
        visit(static_cast<const C3DSceneNode*>(node));
}

}

// Meant for calls in depth-first order. The path holds the last node and the ancestors met before
// it, and entries are dropped until the parent is on top. After A, its child B and B's child C, a
// second child D of A drops C and B and multiplies A's stored matrix by its own.
C4x4TMatrix<float> CNodeTransforms::GetNodeTM(const C3DSceneNode* node) {
    const C3DSceneNode* parent = GetParentNode(node);
    while (!m_path.empty() && m_path.back().node != parent) m_path.pop_back();
    C4x4TMatrix<float> matrix;
    node->GetObjectLocalTM(m_time, matrix);
    if (!m_path.empty()) {
        matrix = m_path.back().matrix * matrix;
    } else {
        C4x4TMatrix<float> above;
        // With no parent on the path, the ancestors are gathered here, each on the left because it
        // acts after what lies below it.
        for (; parent && (m_withRoot || !IsRoot(parent)); parent = GetParentNode(parent)) {
            parent->GetObjectLocalTM(m_time, above);
            matrix = above * matrix;
        }
    }
    m_path.push_back({node, matrix});
    // This must follow the push: a stored matrix that held the pivot would shift the children as
    // well.
    ApplyPivot(node, m_time, matrix);
    return matrix;
}

C3DSceneNode::C3DSceneNode() : m_id(nodeIds.Next()), m_name(LoadStringW(TEXT_UNNAMED_OBJECT, L"Unnamed object")) {}

C3DSceneNode::~C3DSceneNode() {
    if (m_object) m_object->Delete(true);
}

void C3DSceneNode::SetObject(C3DBaseObject* object, bool releaseOld) {
    if (releaseOld && m_object) m_object->Delete(true);
    m_object = object;
    if (object) object->SetScene(m_scene);
}

void C3DSceneNode::SetScene(C3DScene* scene) {
    m_scene = scene;
    if (m_object) m_object->SetScene(scene);
}

void C3DSceneNode::Invalidate(unsigned request, bool on) {
    if ((request & (INVALID_DISPLAY | UPDATE_EVERYTHING)) != UPDATE_PLACE) return;
    m_invalid = on ? m_invalid | INVALID_DISPLAY : m_invalid & ~INVALID_DISPLAY;
}

void C3DSceneNode::GetObjectLocalTM(int time, C4x4TMatrix<float>& matrix) const {
    matrix.SetIdentity();
    if (GetKeyNbr() == 0) return;
    const auto apply = [&](C3DMatrixKey&& key) {
        // Each matrix goes on the right, so the last one reaches the points first. With a scale of
        // 2 and a move of 10, a point at 1 ends at 12; the reverse order would give 22.
        if (Evaluate(time, key)) matrix *= key.ToMatrix();
    };
    apply(C3DMatrixKey());
    apply(C3DTranslateKey());
    apply(C3DRotateKey());
    apply(C3DScaleKey());
}

void C3DSceneNode::GetNodeTM(int time, C4x4TMatrix<float>& matrix, bool withRoot) const {
    matrix = CNodeTransforms(time, withRoot).GetNodeTM(this);
}

void C3DSceneNode::GetNodeLocalTM(int time, C4x4TMatrix<float>& matrix) const {
    GetObjectLocalTM(time, matrix);
    ApplyPivot(this, time, matrix);
    const C3DSceneNode* parent = GetParentNode(this);
    if (!parent) return;
    // The parent's own pivot has to be taken off to reach its object's coordinates: with a parent
    // pivot of 5, a child moved by 2 and without a pivot starts at -3. The root has no pivot
    // applied, so its keys are used instead.
    C4x4TMatrix<float> toParent;
    if (IsRoot(parent))
        parent->GetObjectLocalTM(time, toParent);
    else
        toParent.SetTranslation(-GetPivot(parent, time));
    matrix = toParent * matrix;
}

bool C3DSceneNode::GetBoundingBox(int time, C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mode,
                                  unsigned flags) const {
    min = max = C3DTPoint<float>();
    bool found = false;
    CNodeTransforms transforms(time, true);
    ForSubtree(this, [&](const C3DSceneNode* node) {
        // Worked out even for nodes that are skipped below, so that their children still find them
        // on the path.
        const C4x4TMatrix<float> matrix = transforms.GetNodeTM(node);
        // The node asked for counts even when hidden or not selected, and skipping a node doesn't
        // skip those below it.
        if (node != this) {
            if (mode & BOX_ONLY_SELECTED && !node->IsFlagSet(NODE_SELECTED)) return;
            if (mode & BOX_SKIP_HIDDEN && node->IsFlagSet(NODE_HIDDEN)) return;
        }
        C3DTPoint<float> ends[2];
        auto* geom = ObjectAs<C3DGeomObject>(node->GetFinalObject(time));
        if (!geom || !geom->GetBoundingBox(ends[0], ends[1], mode, flags, mode & BOX_FLAG_VALUE)) return;
        // The bits of i choose the ends for x, y and z: 5 takes ends[1].x, ends[0].y and
        // ends[1].z. Once turned, any corner may be outermost, so all eight are needed, and the
        // result can be larger than the points require.
        for (int i = 0; i < 8; i++) {
            const C3DTPoint<float> corner({ends[i & 1].x, ends[i >> 1 & 1].y, ends[i >> 2].z}, matrix);
            // The first corner replaces the zeros, which would otherwise pull the box to the
            // origin.
            if (!std::exchange(found, true)) min = max = corner;
            for (int axis = 0; axis < 3; axis++) {
                min[axis] = std::min(min[axis], corner[axis]);
                max[axis] = std::max(max[axis], corner[axis]);
            }
        }
    });
    return found;
}

bool C3DSceneNode::GetCG(int time, C3DTPoint<float>& centre) const {
    C3DTPoint<double> sum;
    int count = 0;
    CNodeTransforms transforms(time, true);
    ForSubtree(this, [&](const C3DSceneNode* node) {
        const C4x4TMatrix<float> matrix = transforms.GetNodeTM(node);
        const auto* geom = ObjectAs<C3DGeomObject>(node->GetFinalObject(time));
        C3DTPoint<float> own;
        if (!geom || !geom->GetCG(own)) return;
        // Each object counts the same whatever its size: centres at 0 and 10 give 5. Hidden nodes
        // count too.
        sum += C3DTPoint<double>(C3DTPoint<float>(own, matrix));
        count++;
    });
    centre = C3DTPoint<float>(count ? sum / count : sum);
    return count > 0;
}

bool C3DSceneNode::ConvertToGlobalCoordinates(const C4x4TMatrix<float>& matrix) {
    if (!m_object || matrix == C4x4TMatrix<float>()) return false;
    // This comes first, or other nodes that show the object would see it change as well.
    DeleteInstanciation();
    m_object->MatrixTransform(matrix);
    // The points hold the matrix now, and keys left in place would move them again.
    DeleteAllKeys();
    return true;
}

bool C3DSceneNode::ConvertToGlobalCoordinates(int time) {
    C4x4TMatrix<float> matrix;
    GetObjectLocalTM(time, matrix);
    // The pivot is baked in too, as its keys are deleted with the rest. Ancestors are left out, so
    // the points end up in the parent's space.
    ApplyPivot(this, time, matrix);
    return ConvertToGlobalCoordinates(matrix);
}

void C3DSceneNode::CenterPivotOnCG(const C3DTVector<float>& relative, const C3DTVector<float>& offset) {
    C3DTPoint<float> min, max;
    if (!IsGeomObject() || !GetGeomObject()->GetBoundingBox(min, max, BOX_POINTS)) return;
    // A box from 2 to 6 with relative 0.5 and no offset gives a pivot of 4. The points then move
    // by -4 and the pivot keys by +4, which cancel out when the pivot is applied.
    C3DTVector<float> pivot = min + offset;
    for (int axis = 0; axis < 3; axis++) pivot[axis] += (max[axis] - min[axis]) * relative[axis];
    if (pivot == C3DTVector<float>()) return;
    DeleteInstanciation();
    C4x4TMatrix<float> move;
    move.SetTranslation(-pivot);
    m_object->MatrixTransform(move);
    CreateKey(0, kPivotKey);
    // Every pivot key gets the shift, so that an animated pivot also matches the moved points
    // after time 0.
    for (int i = 0; i < GetKeyNbr(kPivotKey); i++) {
        auto* key = static_cast<C3DVectorKey*>(GetKeyByIndex(i, nullptr, kPivotKey));
        key->SetVector(key->GetVector() + pivot);
    }
}

bool C3DSceneNode::SwapTransformations(unsigned swap) {
    if (swap == 0) return false;
    for (int i = 0; i < GetKeyNbr(); i++) {
        C3DKeyframe* key = GetKeyByIndex(i);
        // A key goes to the first branch that fits, so the special kinds stand before the general
        // vector key. Scales get just the low three bits of the code: 9 becomes 1.
        if (auto* rotation = dynamic_cast<C3DRotateKey*>(key))
            rotation->SwapCoordinates(swap);
        else if (auto* scale = dynamic_cast<C3DScaleKey*>(key))
            scale->SwapCoordinates(swap & 7); // has no direction
        else if (auto* vector = dynamic_cast<C3DVectorKey*>(key))
            vector->SwapCoordinates(swap);
        else if (auto* matrix = dynamic_cast<C3DMatrixKey*>(key))
            matrix->SwapCoordinates(swap, true);
    }
    if (m_object) m_object->Invalidate(UPDATE_CHANNELS);
    return true;
}

bool C3DSceneNode::SwapPoints(unsigned swap) {
    C3DGeomObject* geom = GetGeomObject();
    if (swap == 0 || !geom) return false;
    geom->OwnContent();
    geom->Invalidate(UPDATE_POINTS);
    if (geom->GetPointList()) geom->GetPointList()->SwapCoordinates(swap);
    geom->GetChannels()->SwapCoordinates(swap, CHANNEL_ALL);
    return true;
}

bool C3DSceneNode::DeleteInstanciation() {
    if (!m_object || !m_object->IsInstanciated()) return false;
    C3DBaseObject* own = m_object->Copy();
    if (!own) return false;
    SetObject(own);
    return true;
}

C3DSceneNode* C3DSceneNode::Copy(int flags, C3DObjectCreator* creator) const {
    auto copy = std::make_unique<C3DSceneNode>();
    if (m_object && !(flags & COPY_NODE_WITHOUT_OBJECT)) {
        copy->m_object = m_object->Copy(flags, creator);
        if (!copy->m_object) return nullptr;
    }
    // The object has to be in place by now, because Inherit hands the scene on to it through
    // SetScene.
    copy->Inherit(this);
    return copy.release();
}

C3DSceneNode* C3DSceneNode::CopyBranch(C3DSceneNode* parent, int flags, C3DObjectCreator* creator) const {
    std::vector<const C3DSceneNode*> nodes; // before copies join them
    ForSubtree(this, [&](const C3DSceneNode* node) { nodes.push_back(node); });
    C3DSceneNode* top = nullptr;
    std::vector<std::pair<const C3DSceneNode*, C3DSceneNode*>> path; // copied nodes from the top down to the last one
    for (const C3DSceneNode* node : nodes) {
        while (!path.empty() && path.back().first != GetParentNode(node)) path.pop_back();
        if (node != this && path.empty()) continue; // below a node that couldn't be copied
        C3DSceneNode* copy = node->Copy(flags, creator);
        if (!copy) continue;
        // For A with children B and C, C has dropped B from the path, so its copy goes below the
        // copy of A.
        m_scene->AddNode(path.empty() ? parent : path.back().second, copy);
        path.emplace_back(node, copy);
        if (node == this) top = copy;
    }
    return top;
}

void C3DSceneNode::Inherit(const C3DSceneNode* source) {
    SetScene(source->m_scene);
    SetFlag(~0u, false);
    SetFlag(source->GetFlags(), true);
    m_name = source->m_name;
    m_id = source->m_id;
    GetCustomData() = source->GetCustomData();
    C3DKeyframable::operator=(*source);
}

bool C3DSceneNode::operator==(const CTreeNode& other) const {
    const auto* node = dynamic_cast<const C3DSceneNode*>(&other);
    // Pointers are compared: keys and names don't count, and two nodes without objects are equal.
    return node && node->m_object == m_object;
}

void C3DSceneNode::Serialize(CArchiveEx& archive) {
    auto& context = CSceneStream::Get(archive);
    SerializeKeys(archive);
    if (archive.IsStoring()) {
        archive << GetFlags() << m_invalid << m_name;
        GetCustomData().Serialize(archive);
        context.WriteObject(archive, m_object);
    } else {
        uint32_t flags;
        archive >> flags >> m_invalid >> m_name;
        SetFlag(flags, true);
        GetCustomData().Serialize(archive);
        // SetObject passes m_scene to the object, so it must be set before.
        m_scene = &context.GetScene();
        SetObject(context.ReadObject(archive));
    }
}

void C3DSceneNode::PreSerialize(CArchiveEx& archive, bool isFirst) {
    if (m_object) m_object->PreSerialize(archive, isFirst);
}

void C3DSceneNode::PostSerialize(CArchiveEx& archive, bool isLast) {
    if (m_object) m_object->PostSerialize(archive, isLast);
}
