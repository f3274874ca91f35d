#pragma once

#include "zortools/foundation/containers/ObjectEx.h"
#include "zortools/foundation/records/CustomData.h"

#include <functional>

/// A node of a CTree, with a record of data. Derived nodes add their payload.
class CTreeNode : public CObjectEx {
    DECLARE_SERIAL(CTreeNode)
public:
    CCustomData& GetCustomData() { return m_data; }
    const CCustomData& GetCustomData() const { return m_data; }

    uint32_t GetFlags() const { return m_flags; }
    void SetFlag(uint32_t flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

    /// Ends this node, not its children.
    virtual bool DeleteNode() {
        delete this;
        return true;
    }
    virtual CString GetDisplayName() const { return {}; }
    /// A new node without links, which the caller owns. The flags are those given to the tree's copy operations.
    virtual CTreeNode* Copy(uint32_t /*flags*/) const { return nullptr; }
    /// What searches take for the same node.
    virtual bool operator==(const CTreeNode&) const { return true; }

    void Serialize(CArchiveEx& archive) override;

private:
    friend class CTree;

    CCustomData m_data;
    CTreeNode* m_parent = nullptr;
    CTreeNode* m_child = nullptr;
    CTreeNode* m_lastChild = nullptr;
    CTreeNode* m_left = nullptr;
    CTreeNode* m_right = nullptr;
    uint32_t m_flags = 0;
};

enum TreeTraversalMode {
    treeBelow = 1,     // every node below the start
    treeWithStart = 2, // the start node too
    treeChildren = 3,  // the start node's children only
    treeAround = 4,    // all but the root: from behind the start to the end, then from the beginning up to the start
};

/// What a traversal tells with each node.
enum TreeTraversalStep { treeLeaf = 1, treeLeave = 2, treeEnter = 3 };

/// An ordered tree that owns every node linked below its root. Where a node is taken as parent or start, null means the
/// root.
class CTree : public CObjectEx {
    DECLARE_SERIAL(CTree)
public:
    CTree() = default;
    CTree(const CTree&) = delete;
    CTree& operator=(const CTree&) = delete;
    ~CTree() override;

    CTreeNode* GetRoot() const { return m_root; }
    /// The tree owns the root from now on.
    void SetRoot(CTreeNode* root) { m_root = root; }
    bool IsEmpty() const { return !GetChild(m_root); }

    static CTreeNode* GetChild(const CTreeNode* node) { return node ? node->m_child : nullptr; }
    static CTreeNode* GetParent(const CTreeNode* node) { return node ? node->m_parent : nullptr; }
    static CTreeNode* GetLeft(const CTreeNode* node) { return node ? node->m_left : nullptr; }
    static CTreeNode* GetRight(const CTreeNode* node) { return node ? node->m_right : nullptr; }
    /// The number of ancestors.
    static int GetDepth(const CTreeNode* node);
    /// The number of children, or of all nodes below.
    int GetChildNbr(const CTreeNode* node, bool directOnly) const;
    /// The parent of `a` when `b` is that node or stands below it, else null.
    static CTreeNode* GetCommonParent(const CTreeNode* a, const CTreeNode* b);

    /// Walks the subtree of `top`, itself left out:
    /// `for (auto* node = tree.GetFirstNode(top); node; node = tree.GetNextNode(node, top))`.
    CTreeNode* GetFirstNode(const CTreeNode* top) const { return GetChild(top ? top : m_root); }
    static CTreeNode* GetNextNode(const CTreeNode* node, const CTreeNode* top = nullptr);

    /// Links a node that has no links, as the parent's last or first child.
    void AddChild(CTreeNode* parent, CTreeNode* child, bool atEnd);
    /// Makes the node, with all below it, the first child of another parent.
    void MoveNode(CTreeNode* node, CTreeNode* newParent);
    /// Puts the node right after `anchor`; null is the root's first child.
    void MoveRight(CTreeNode* anchor, CTreeNode* node);
    /// Unlinks the node, which belongs to the caller then, with all below it. Returns its left neighbour, or its parent
    /// when it was the first child.
    CTreeNode* RemoveNode(CTreeNode* node);
    /// Deletes the node and all below it; returns the same neighbour.
    CTreeNode* DeleteNode(CTreeNode* node);
    /// Deletes a node, the siblings after it and all below them.
    void DeleteChilds(CTreeNode* first);
    /// Deletes all but the root.
    void DeleteAll();
    /// Puts a node without links in the place of another. Each keeps its children.
    bool ReplaceNode(CTreeNode* newNode, CTreeNode* oldNode, bool deleteOld);

    /// The copies become last children of the destination.
    CTreeNode* CopyNode(const CTreeNode* node, CTreeNode* destination, bool withChildren, uint32_t flags);
    /// Copies a node, the siblings after it and all below them.
    void CopyChilds(const CTreeNode* first, CTreeNode* destination, uint32_t flags);
    /// Copies the node with all below it, and above it the chain of its ancestors up to the root, which is left out.
    CTreeNode* CopyBranch(const CTreeNode* node, CTreeNode* destination, uint32_t flags);

    /// Visits nodes in depth-first order until the visitor says false.
    void DoTraversal(CTreeNode* start, TreeTraversalMode mode,
                     const std::function<bool(CTreeNode*, TreeTraversalStep)>& visit) const;
    /// The root or the first node of the walk that `target` is equal to.
    CTreeNode* NodeExist(TreeTraversalMode mode, CTreeNode* start, const CTreeNode* target) const;

    /// Sorts the children of the start node and of every node below it; `before` says whether a comes before b.
    virtual void Sort(CTreeNode* start, const std::function<bool(const CTreeNode*, const CTreeNode*)>& before);

    void Serialize(CArchiveEx& archive) override;

private:
    static CTreeNode* CopySubtree(const CTreeNode* top, uint32_t flags);
    static void DeleteSubtree(CTreeNode* top);
    static void Link(CTreeNode* parent, CTreeNode* left, CTreeNode* node);
    void ReadNodes(CArchiveEx& archive);
    void WriteNodes(CArchiveEx& archive) const;

    CTreeNode* m_root = nullptr;
};
