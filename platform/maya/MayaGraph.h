#pragma once

#include "platform/maya/MayaNode.h"

#include <deque>
#include <functional>
#include <unordered_map>

/// The way from the top of the DAG to one instance of a node; empty for none.
struct CMayaPath {
    CMayaNode* GetNode() const { return nodes.empty() ? nullptr : nodes.back(); }
    /// "|group|cube|cubeShape"
    std::string GetFullName() const;
    /// Goes on to the node's shape when it has exactly one; intermediate shapes do not count.
    void ExtendToShape();
    CMayaMatrix GetWorldMatrix() const;

    std::vector<CMayaNode*> nodes;
};

/// What is selected of one instance.
struct CMayaSelected {
    CMayaPath path;
    enum Kind { object, points, faces } kind = object;
    std::vector<int> indices{};
};

/// What could not be taken over from a file.
enum class MayaLoss {
    cutShort,
    reference,
    referenceEdits,
    history,
    surface,
    curve,
    deformation,
    damagedMesh,
    hidden,
    shader,
    colors,
    animation,
    step,
    trim,
};

/// A scene: nodes, some of which form the DAG, and the connections between their attributes. It only stores; nothing in
/// it is ever run. Work that a file can multiply throws `CMayaError` when the budget is used up.
class CMayaGraph {
public:
    CMayaGraph();
    CMayaGraph(const CMayaGraph&) = delete;

    /// In the order of their creation.
    const std::deque<CMayaNode>& GetNodes() const { return m_nodes; }
    const std::deque<CMayaConnection>& GetConnections() const { return m_connections; }

    /// For readers: a node of just that name.
    CMayaNode& Add(const std::string& type, const std::string& name, CMayaNode* parent);
    /// A node whose name is made legal and unique; a shape may be named like its parent. Transforms without a parent
    /// stand at the top of the DAG.
    CMayaNode& Create(const std::string& type, std::string_view name, CMayaNode* parent = nullptr);
    void Rename(CMayaNode& node, std::string_view name);
    /// One more instance, or with `move` the only one. A node never comes below itself.
    void AddParent(CMayaNode& child, CMayaNode& parent, bool move);
    /// A node that every scene has, such as ":initialShadingGroup".
    CMayaNode& GetBuiltIn(std::string_view name);

    /// By a name, "a|b" or "|a|b"; for a node outside the DAG the path is that node alone.
    CMayaPath Find(std::string_view name);
    /// The first instance.
    CMayaPath GetPathTo(CMayaNode& node);
    /// The node's name when no other has it, else its full path.
    std::string GetUniqueName(const CMayaNode& node) const;
    size_t GetInstanceNumber(const CMayaPath& path);
    size_t CountInstances(const CMayaNode& node, int depth = 0);
    /// Depth first over every instance; `visit` answers whether to go on below it.
    void Walk(const std::function<bool(const CMayaPath&)>& visit);

    /// Replaces what the target's plug was connected to.
    CMayaConnection& Connect(CMayaNode& source, const std::string& sourcePlug, CMayaNode& target,
                             const std::string& targetPlug);
    /// To the next free element of an array.
    CMayaConnection& Append(CMayaNode& source, const std::string& sourcePlug, CMayaNode& target,
                            const std::string& array);
    void Disconnect(CMayaConnection& connection);
    /// All that begins or ends at a plug or, with `withParts`, at its elements and children.
    void Disconnect(CMayaNode& node, const std::string& plug, bool withParts = false);

    void NoteLoss(MayaLoss kind, const std::string& name) { losses[kind].insert(name); }

    std::vector<CMayaSelected> selection;
    std::map<MayaLoss, std::set<std::string>> losses; ///< with the names of the nodes or files concerned
    CMayaBudget budget;

private:
    std::string MakeName(std::string_view wanted, const CMayaNode* parent);
    void Link(CMayaNode& child, CMayaNode& parent);
    bool Descend(CMayaPath& path, const CMayaNode* from, std::string_view names) const;

    CMayaNode m_world;
    std::deque<CMayaNode> m_nodes;
    std::deque<CMayaConnection> m_connections;
    std::unordered_map<std::string, std::vector<CMayaNode*>> m_byName;
    std::map<std::pair<const CMayaNode*, std::string>, CMayaNode*> m_byParent;
    std::unordered_map<std::string, int> m_lastNumbers;                                 // given to make a name unique
    std::unordered_map<const CMayaNode*, size_t> m_instanceCounts;                      // until the DAG changes
    std::map<std::pair<const CMayaNode*, const CMayaNode*>, size_t> m_earlierInstances; // of a node, by other parents
};
