/*
 * Walks the tree depth first. A position holds the node that GetNextNode will return next, already
 * tested by Accepts, and moves on before that node is handed out. GetFirstNode sets the conditions
 * and finds the first match; Advance finds the later ones. RemoveNode first leads the position out
 * of the subtree that goes.
 */
#include "3dzor/scene/tree/NodePos.h"

#include "3dzor/scene/tree/Filter.h"
#include "3dzor/scene/tree/Scene.h"

bool C3DNodePos::Accepts(const C3DSceneNode* node) const {
    if (!(node->GetObjectKindOf() & m_kinds) || (m_filter && !m_filter->ProcessNode(node))) return false;
    const C3DBaseObject* object = node->GetBaseObject();
    // Inserting comes last, so that a node rejected above doesn't mark its object as met. A second
    // test of an accepted node with a shared object would fail for the same reason.
    return !m_visited || !object->IsInstanciated() || m_visited->Insert(object->GetObjectID());
}

void C3DNodePos::Advance() {
    CTreeNode* node = m_last ? nullptr : m_node;
    do node = CTree::GetNextNode(node, m_limit);
    while (node && !Accepts(static_cast<C3DSceneNode*>(node)));
    m_node = static_cast<C3DSceneNode*>(node);
}

void C3DNodePos::SetFilter(const C3DFilter* filter) {
    m_filter = filter;
    // Only the filter is asked, because Accepts would find the current object's id already
    // entered.
    if (m_node && filter && !filter->ProcessNode(m_node)) Advance();
}

void C3DNodePos::AddObjectID(uint32_t id) {
    if (!m_visited) return;
    m_visited->Insert(id);
    if (m_node && m_node->GetBaseObject()->GetObjectID() == id) Advance();
}

C3DNodePos C3DScene::GetFirstNode(unsigned kinds, unsigned flags, const C3DSceneNode* node,
                                  const C3DSceneNode* limit) const {
    C3DNodePos position;
    position.m_kinds = kinds;
    position.m_limit = flags & WALK_SUBTREE ? node : limit;
    if (flags & WALK_OBJECTS_ONCE) position.m_visited = std::make_shared<CHashTable<uint32_t>>();
    if (flags & WALK_WITH_START && node && !IsSceneRoot(node)) {
        position.m_node = const_cast<C3DSceneNode*>(node);
        position.m_last = node == position.m_limit && !GetChild(node); // the tree would go on outside
    } else {
        position.m_node = GetChildNode(node);
    }
    if (position.m_node && !position.Accepts(position.m_node)) position.Advance();
    return position;
}

C3DSceneNode* C3DScene::GetNextNode(C3DBaseObject*& object, C3DNodePos& position) const {
    C3DSceneNode* node = position.m_node;
    object = node ? node->GetBaseObject() : nullptr;
    if (node) position.Advance();
    return node;
}

C3DSceneNode* C3DScene::GetNextNode(C3DGeomObject*& object, C3DNodePos& position) const {
    C3DBaseObject* base;
    C3DSceneNode* node = GetNextNode(base, position);
    object = ObjectAs<C3DGeomObject>(base);
    return node;
}

bool C3DScene::RemoveNode(C3DSceneNode* node, C3DNodePos& position, bool del) {
    const CTreeNode* above = position.m_node;
    while (above && above != node) above = CTree::GetParent(above);
    if (above) { // the walk goes on behind the subtree
        // The current node was accepted but not handed out yet; without its id, the object can
        // still be met elsewhere.
        if (position.m_visited) position.m_visited->Remove(position.m_node->GetBaseObject()->GetObjectID());
        // The last child of the last child, and so on, is the subtree's final node, so Advance
        // leaves the subtree.
        CTreeNode* last = node;
        while (CTreeNode* child = GetChild(last)) {
            last = child;
            while (CTreeNode* right = GetRight(last)) last = right;
        }
        position.m_node = static_cast<C3DSceneNode*>(last);
        position.Advance();
    }
    RemoveNode(node, del);
    return bool(position);
}
