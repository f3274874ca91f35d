/*
 * Keeps a tree of linked nodes and edits, copies, walks, sorts and stores it. A node points to its
 * parent, its left and right neighbours and its first and last child; Link and RemoveNode change
 * these pointers together, and the other edits build on them, except that DeleteSubtree takes a
 * branch apart by itself. Link does not unhook a node from its old place, so a node has to be
 * detached first. The walks loop over the pointers instead of recursing, so a deep tree costs no
 * stack.
 */
#include "zortools/foundation/records/Tree.h"

#include <algorithm>
#include <utility>
#include <vector>

IMPLEMENT_SERIAL(CTreeNode, CObjectEx, 2)
IMPLEMENT_SERIAL(CTree, CObjectEx, 2)

void CTreeNode::Serialize(CArchiveEx& archive) {
    uint32_t version = 2; // the first without a record
    if (archive.IsStoring())
        archive << version << m_flags;
    else
        archive >> version >> m_flags;
    // Versions from 2 on carry the record. Storing leaves version at 2 and so writes it; a loaded
    // node of version 1 ends after its flags and keeps the m_data it has.
    if (version >= 2) m_data.Serialize(archive);
}

CTree::~CTree() {
    if (m_root) DeleteSubtree(m_root);
}

int CTree::GetDepth(const CTreeNode* node) {
    int depth = 0;
    while ((node = GetParent(node))) ++depth;
    return depth;
}

int CTree::GetChildNbr(const CTreeNode* node, bool directOnly) const {
    if (!node) node = m_root;
    int count = 0;
    if (directOnly)
        for (const CTreeNode* child = GetChild(node); child; child = child->m_right) ++count;
    else
        for (const CTreeNode* below = GetChild(node); below; below = GetNextNode(below, node)) ++count;
    return count;
}

// Gives the parent of a if b is that node or lies anywhere below it, else null. The order counts:
// with A and B under the root and A1 under A, (B, A1) gives the root but (A1, B) gives null.
CTreeNode* CTree::GetCommonParent(const CTreeNode* a, const CTreeNode* b) {
    CTreeNode* const parent = GetParent(a);
    while (b && b != parent) b = b->m_parent;
    return b ? parent : nullptr;
}

// Goes to the first child, else to the right neighbour of the node or of its nearest ancestor that
// has one. With A and B under T and A1 under A, a walk from T with limit T gives A, A1, B, null.
CTreeNode* CTree::GetNextNode(const CTreeNode* node, const CTreeNode* limit) {
    if (!node) return nullptr;
    CTreeNode* next = node->m_child;
    if (!next) {
        while (node && node != limit && !node->m_right) node = node->m_parent;
        if (!node || node == limit) return nullptr;
        next = node->m_right;
    }
    // A limit that lies ahead, rather than above, ends the walk as well.
    return next == limit ? nullptr : next;
}

// Places node behind left, or first when left is null. Its own children come along untouched.
void CTree::Link(CTreeNode* parent, CTreeNode* left, CTreeNode* node) {
    CTreeNode* const right = left ? left->m_right : parent->m_child;
    node->m_parent = parent;
    node->m_left = left;
    node->m_right = right;
    (left ? left->m_right : parent->m_child) = node;
    (right ? right->m_left : parent->m_lastChild) = node;
}

void CTree::AddChild(CTreeNode* parent, CTreeNode* child, bool atEnd) {
    if (!parent) parent = m_root;
    Link(parent, atEnd ? parent->m_lastChild : nullptr, child);
}

// The node becomes the first child. newParent must not lie in the node's own branch, or the two
// would form a ring cut off from the tree.
void CTree::MoveNode(CTreeNode* node, CTreeNode* newParent) {
    RemoveNode(node);
    AddChild(newParent, node, false);
}

void CTree::MoveRight(CTreeNode* anchor, CTreeNode* node) {
    if (!anchor) anchor = m_root->m_child;
    if (!anchor) return AddChild(m_root, node, true);
    // Removing the node would clear the very m_parent that Link needs from the anchor.
    if (anchor == node) return;
    RemoveNode(node);
    Link(anchor->m_parent, anchor, node);
}

// Detaches the node with its whole branch and deletes nothing. A node without a parent, such as
// the root, is left alone and gives null.
CTreeNode* CTree::RemoveNode(CTreeNode* node) {
    if (!node || !node->m_parent) return nullptr;
    CTreeNode *const parent = node->m_parent, *const left = node->m_left, *const right = node->m_right;
    (left ? left->m_right : parent->m_child) = right;
    (right ? right->m_left : parent->m_lastChild) = left;
    node->m_parent = node->m_left = node->m_right = nullptr;
    return left ? left : parent;
}

// Frees the leftmost leaf, makes its right neighbour the parent's first child and starts again
// from the parent, so children go before their parent. The links around top are not mended;
// DeleteNode detaches it beforehand.
void CTree::DeleteSubtree(CTreeNode* top) {
    for (CTreeNode* node = top;;) {
        while (node->m_child) node = node->m_child;
        CTreeNode* const parent = node->m_parent;
        const bool isTop = node == top;
        if (!isTop) parent->m_child = node->m_right;
        node->DeleteNode();
        if (isTop) return;
        node = parent;
    }
}

CTreeNode* CTree::DeleteNode(CTreeNode* node) {
    if (!node) return nullptr;
    if (node == m_root) m_root = nullptr;
    CTreeNode* const neighbour = RemoveNode(node);
    DeleteSubtree(node);
    return neighbour;
}

// Deletes first and its neighbours to the right; those to the left stay. The next one is fetched
// before the current one is gone.
void CTree::DeleteChilds(CTreeNode* first) {
    while (first) DeleteNode(std::exchange(first, first->m_right));
}

void CTree::DeleteAll() { DeleteChilds(GetChild(m_root)); }

// The children of oldNode are not handed over: they are deleted with it, or stay below it when
// deleteOld is false.
bool CTree::ReplaceNode(CTreeNode* newNode, CTreeNode* oldNode, bool deleteOld) {
    if (!newNode || !oldNode) return false;
    if (oldNode == m_root)
        m_root = newNode;
    else
        Link(oldNode->m_parent, oldNode, newNode);
    RemoveNode(oldNode);
    if (deleteOld) DeleteSubtree(oldNode);
    return true;
}

CTreeNode* CTree::CopySubtree(const CTreeNode* top, uint32_t flags) {
    CTreeNode* const copyOfTop = top->Copy(flags);
    // The walk down and up the source is repeated on the copy.
    const CTreeNode* last = top;
    CTreeNode* copyOfLast = copyOfTop;
    for (const CTreeNode* node = top->m_child; node; node = GetNextNode(node, top)) {
        // Here copyOfLast is the copy of last, and both climb in step. If A1 under A was copied
        // last and B, next to A, follows, two steps up reach the common parent and its copy.
        for (; last != node->m_parent; last = last->m_parent) copyOfLast = copyOfLast->m_parent;
        CTreeNode* const copy = node->Copy(flags);
        Link(copyOfLast, copyOfLast->m_lastChild, copy);
        last = node;
        copyOfLast = copy;
    }
    return copyOfTop;
}

CTreeNode* CTree::CopyNode(const CTreeNode* node, CTreeNode* destination, bool withChildren, uint32_t flags) {
    CTreeNode* const copy = withChildren ? CopySubtree(node, flags) : node->Copy(flags);
    AddChild(destination, copy, true);
    return copy;
}

void CTree::CopyChilds(const CTreeNode* first, CTreeNode* destination, uint32_t flags) {
    // Copies added behind the last source node are none.
    const CTreeNode* const last = GetParent(first) ? GetParent(first)->m_lastChild : first;
    for (const CTreeNode* node = first; node; node = node == last ? nullptr : node->m_right)
        CopyNode(node, destination, true, flags);
}

// Rebuilds the path first: for a node below root, A and B, it copies A and B without their other
// children, then the node with its branch. The topmost ancestor is left out, as destination takes
// its place.
CTreeNode* CTree::CopyBranch(const CTreeNode* node, CTreeNode* destination, uint32_t flags) {
    if (!node) return nullptr;
    std::vector<const CTreeNode*> ancestors;
    for (const CTreeNode* above = GetParent(node); GetParent(above); above = GetParent(above))
        ancestors.push_back(above);
    for (; !ancestors.empty(); ancestors.pop_back())
        destination = CopyNode(ancestors.back(), destination, false, flags);
    return CopyNode(node, destination, true, flags);
}

// A node with children below start is reported on entry and again on leaving, a leaf once;
// treeChildren and treeAround report no leaving. The links are read after the visit, so visit must
// not delete its node.
void CTree::DoTraversal(CTreeNode* start, TreeTraversalMode mode,
                        const std::function<bool(CTreeNode*, TreeTraversalStep)>& visit) const {
    const auto enter = [&](CTreeNode* node) { return visit(node, node->m_child ? treeEnter : treeLeaf); };
    if (!start) start = m_root;
    if (start && mode == treeAround) {
        for (CTreeNode* node = start; !IsEmpty();) {
            node = GetNextNode(node);
            // Going around visits start last: from B among A, B, C come C, A, B. The wrap leads to
            // the root's first child and never meets the root, so a walk from there ends here.
            if (!node && start == m_root) return;
            if (!node) node = m_root->m_child;
            if (!enter(node) || node == start) return;
        }
        return;
    }
    if (!start || (mode == treeWithStart && !enter(start))) return;
    for (CTreeNode* node = start->m_child; node && enter(node);) {
        if (node->m_child && mode != treeChildren) {
            node = node->m_child;
            continue;
        }
        while (!node->m_right) {
            node = node->m_parent;
            if (node == start || !visit(node, treeLeave)) return;
        }
        node = node->m_right;
    }
}

CTreeNode* CTree::NodeExist(TreeTraversalMode mode, CTreeNode* start, const CTreeNode* target) const {
    // The root is compared first, whatever the mode and start.
    if (m_root && *target == *m_root) return m_root;
    CTreeNode* found = nullptr;
    DoTraversal(start, mode, [&](CTreeNode* node, TreeTraversalStep step) {
        if (step != treeLeave && *target == *node) found = node;
        return !found;
    });
    return found;
}

void CTree::Sort(CTreeNode* start, const std::function<bool(const CTreeNode*, const CTreeNode*)>& before) {
    if (!start) start = m_root;
    std::vector<CTreeNode*> children;
    for (CTreeNode* parent = start; parent; parent = GetNextNode(parent, start)) {
        children.clear();
        // Removing the first child moves the next one up, which empties the list before it is
        // linked anew in sorted order. Equal children keep their order.
        while (CTreeNode* child = parent->m_child) {
            children.push_back(child);
            RemoveNode(child);
        }
        std::ranges::stable_sort(children, before);
        for (CTreeNode* child : children) Link(parent, parent->m_lastChild, child);
    }
}

// The stream is a list of nodes, each followed by the list of its children.

namespace {

// These numbers are stored in the stream, so changing one makes existing data unreadable.
enum Marker : uint32_t { listEnd = 0, childrenFollow = 1, noChildren = 2, nodeFollows = 3, rootItself = 4 };

} // namespace

void CTree::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        archive.WriteClass(RUNTIME_CLASS(CTree));
        WriteNodes(archive);
    } else {
        archive.ReadClass(RUNTIME_CLASS(CTree));
        ReadNodes(archive);
    }
}

// With A and B under the root and A1 under A, the markers are 4, 1, 3 (A), 1, 3 (A1), 2, 0, 3 (B),
// 2, 0, 0. The root must exist, but its own class and data are not written.
void CTree::WriteNodes(CArchiveEx& archive) const {
    archive << uint32_t(rootItself);
    for (CTreeNode* node = m_root;;) {
        if (node->m_child) {
            archive << uint32_t(childrenFollow);
            node = node->m_child;
        } else {
            archive << uint32_t(noChildren);
            for (; !node->m_right; node = node->m_parent) {
                archive << uint32_t(listEnd);
                if (node == m_root) return;
            }
            node = node->m_right;
        }
        archive << uint32_t(nodeFollows);
        archive.WriteClass(node->GetRuntimeClass());
        node->Serialize(archive);
    }
}

// Nodes are appended to those the root already has. A marker that does not fit the current state
// throws, and the nodes read until then stay in the tree.
void CTree::ReadNodes(CArchiveEx& archive) {
    if (!m_root) m_root = new CTreeNode;
    CTreeNode* parent = nullptr; // of the list being read
    for (CTreeNode* node = nullptr;;) {
        uint32_t marker;
        archive >> marker;
        if (marker == rootItself && !parent) {
            node = m_root;
        } else if (marker == nodeFollows && parent) {
            const CRuntimeClass* runtimeClass = archive.ReadClass(RUNTIME_CLASS(CTreeNode));
            node = static_cast<CTreeNode*>(runtimeClass->CreateObject());
            // Linked before its data is read, so the tree owns the node even if Serialize throws.
            AddChild(parent, node, true);
            node->Serialize(archive);
        } else if (marker == childrenFollow && node) {
            parent = std::exchange(node, nullptr);
        } else if (marker == listEnd) {
            if (!parent) return;
            node = parent;
            parent = node->m_parent;
        } else if (marker != noChildren) {
            throw CArchiveException(CArchiveException::badIndex);
        }
    }
}
