/*
 * Keeps a scene's nodes and connections in deques, so that the pointers held by its indexes stay
 * valid while the scene grows. Nodes are found through m_byName and, below a given parent, through
 * m_byParent; Link, Rename and AddParent have to keep these in step with the parent and child
 * lists. The top of the DAG is m_world, which is not among the nodes and does not show up in
 * paths. Instance counts are worked out on demand and dropped by the next Link.
 */
#include "platform/maya/MayaGraph.h"

#include "platform/core/Lookup.h"

#include <ranges>
#include <unordered_set>
#include <utility>

namespace {

constexpr int kDeepest = 1000;
constexpr uint64_t kNodeWeight = 40;

bool IsLegalInName(char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

/// Names that every scene has given away before it reads a file.
bool IsReserved(std::string_view name) {
    // These have to be listed because GetBuiltIn stores such nodes with a leading colon, so a
    // search of m_byName for the plain name misses them.
    constexpr std::string_view kNames[] = {"initialShadingGroup",
                                           "initialParticleSE",
                                           "lambert1",
                                           "particleCloud1",
                                           "standardSurface1",
                                           "renderPartition",
                                           "time1",
                                           "persp",
                                           "top",
                                           "front",
                                           "side"};
    return std::ranges::find(kNames, name) != std::end(kNames);
}

}

std::string CMayaPath::GetFullName() const {
    std::string name;
    for (const CMayaNode* node : nodes) (name += '|') += node->name;
    return name;
}

void CMayaPath::ExtendToShape() {
    if (nodes.empty()) return;
    CMayaNode* shape = nullptr;
    for (CMayaNode* child : nodes.back()->children) {
        if (!child->IsShape() || child->GetNumber("io", 0) != 0) continue;
        if (shape) return;
        shape = child;
    }
    if (shape) nodes.push_back(shape);
}

CMayaMatrix CMayaPath::GetWorldMatrix() const {
    CMayaMatrix world;
    // Goes from the top down and puts each local matrix in front, since points are rows and meet
    // the lowest transform first. A transform whose "it" is 0 starts again from the identity and
    // so drops all that stands above it.
    for (const CMayaNode* node : nodes)
        if (node->IsTransform())
            world = node->GetLocalMatrix() * node->GetMatrix("opm").value_or(CMayaMatrix()) *
                    (node->GetNumber("it", 1) != 0 ? world : CMayaMatrix());
    return world;
}

CMayaGraph::CMayaGraph() { m_world.type = "world"; }

void CMayaGraph::Link(CMayaNode& child, CMayaNode& parent) {
    // A parent that was outside the DAG is put at its top first. GetUniqueName counts on this: it
    // climbs by the first parents until it meets m_world and has no other end.
    if (&parent != &m_world && parent.parents.empty()) Link(parent, m_world);
    child.parents.push_back(&parent);
    parent.children.push_back(&child);
    m_byParent[{&parent, child.name}] = &child;
    if (!m_instanceCounts.empty()) m_instanceCounts = {}, m_earlierInstances = {};
}

CMayaNode& CMayaGraph::Add(const std::string& type, const std::string& name, CMayaNode* parent) {
    budget.Spend(kNodeWeight + name.size());
    CMayaNode& node = m_nodes.emplace_back();
    node.type = type;
    node.name = name;
    m_byName[name].push_back(&node);
    if (parent || node.IsTransform() || type == "mesh") Link(node, parent ? *parent : m_world);
    return node;
}

std::string CMayaGraph::MakeName(std::string_view wanted, const CMayaNode* parent) {
    std::string base(wanted);
    std::ranges::replace_if(base, std::not_fn(IsLegalInName), '_');
    if (base.empty() || (base[0] >= '0' && base[0] <= '9')) base.insert(0, 1, '_');
    if (parent && parent->name == base && !m_byParent.contains({parent, base})) return base;
    // The number goes behind the whole base, so a taken "cube" gives "cube1" and the reserved
    // "lambert1" gives "lambert11". Counting on from the last number for that base saves trying
    // the earlier ones again when many nodes share a name.
    std::string name = base;
    while (m_byName.contains(name) || IsReserved(name)) name = base + std::to_string(++m_lastNumbers[base]);
    return name;
}

CMayaNode& CMayaGraph::Create(const std::string& type, std::string_view name, CMayaNode* parent) {
    return Add(type, MakeName(name, type == "mesh" ? parent : nullptr), parent);
}

void CMayaGraph::Rename(CMayaNode& node, std::string_view name) {
    // The old name goes before MakeName is asked, or the node's own name would count as taken and
    // renaming "a" to "a" would give "a1". An empty list goes too, since MakeName looks for the
    // key alone and GetBuiltIn reads the front of what it finds.
    if (std::erase(m_byName[node.name], &node); m_byName[node.name].empty()) m_byName.erase(node.name);
    for (const CMayaNode* parent : node.parents) m_byParent.erase({parent, node.name});
    node.name = MakeName(name, node.IsShape() ? node.parents[0] : nullptr);
    m_byName[node.name].push_back(&node);
    for (const CMayaNode* parent : node.parents) m_byParent[{parent, node.name}] = &node;
}

void CMayaGraph::AddParent(CMayaNode& child, CMayaNode& parent, bool move) {
    // Climbs from the new parent through all its ancestors. Meeting the child there, or as the
    // parent itself, means that the link would close a circle, in which GetPathTo could climb
    // without end.
    std::vector<const CMayaNode*> above{&parent};
    for (std::unordered_set<const CMayaNode*> seen; !above.empty();) {
        const CMayaNode* node = above.back();
        above.pop_back();
        if (node == &child) return;
        budget.Spend(1 + node->parents.size());
        if (seen.insert(node).second) above.insert(above.end(), node->parents.begin(), node->parents.end());
    }
    if (move) {
        for (CMayaNode* old : std::exchange(child.parents, {})) {
            budget.Spend(old->children.size() / 16);
            std::erase(old->children, &child);
            m_byParent.erase({old, child.name});
        }
    }
    if (!m_byParent.contains({&parent, child.name})) Link(child, parent);
}

CMayaNode& CMayaGraph::GetBuiltIn(std::string_view name) {
    const std::string key(name);
    if (const auto* found = FindValue(m_byName, key)) return *found->front();
    const bool isGroup = name == ":initialShadingGroup" || name == ":initialParticleSE";
    CMayaNode& node = Add(isGroup ? "shadingEngine" : name == ":lambert1" ? "lambert" : "builtIn", key, nullptr);
    node.origin = CMayaNode::inFile;
    return node;
}

bool CMayaGraph::Descend(CMayaPath& path, const CMayaNode* from, std::string_view names) const {
    while (!names.empty()) { // each begins with its bar
        const size_t end = std::min(names.find('|', 1), names.size());
        CMayaNode* const child =
            GetValueOr(m_byParent, std::pair(from, std::string(names.substr(1, end - 1))), nullptr);
        if (!child) return false;
        path.nodes.push_back(child);
        from = child;
        names.remove_prefix(end);
    }
    return true;
}

CMayaPath CMayaGraph::Find(std::string_view name) {
    const size_t bar = std::min(name.find('|'), name.size());
    if (bar == 0) {
        CMayaPath path;
        return Descend(path, &m_world, name) ? path : CMayaPath();
    }
    const std::vector<CMayaNode*>* const found = FindValue(m_byName, std::string(name.substr(0, bar)));
    if (!found) return {};
    // A bare name leaves nothing to descend, so the node that got it last wins. For "a|b" the
    // search goes back to older nodes called "a" until one has a child "b".
    for (CMayaNode* const node : std::views::reverse(*found)) {
        budget.Spend(name.size() / 4);
        CMayaPath path = GetPathTo(*node);
        if (Descend(path, path.GetNode(), name.substr(bar))) return path;
    }
    return {};
}

CMayaPath CMayaGraph::GetPathTo(CMayaNode& node) {
    CMayaPath path;
    for (CMayaNode* at = &node; at && at != &m_world; at = at->parents.empty() ? nullptr : at->parents[0])
        path.nodes.push_back(at);
    budget.Spend(path.nodes.size());
    std::ranges::reverse(path.nodes);
    return path;
}

std::string CMayaGraph::GetUniqueName(const CMayaNode& node) const {
    if (m_byName.at(node.name).size() == 1 || node.parents.empty()) return node.name;
    std::string name;
    for (const CMayaNode* at = &node; at != &m_world; at = at->parents[0]) name.insert(0, '|' + at->name);
    return name;
}

size_t CMayaGraph::CountInstances(const CMayaNode& node, int depth) {
    if (node.parents.empty()) return 1;
    if (const size_t* known = FindValue(m_instanceCounts, &node)) return *known;
    if (depth > kDeepest) throw CMayaError(CMayaError::tooLarge);
    budget.Spend(node.parents.size());
    size_t count = 0;
    // Each instance of a parent carries one of the node, so the counts add up. With parents A of 2
    // instances and B of 3 the node has 5, and those through B are numbered from 2, which is what
    // m_earlierInstances keeps for B.
    for (const CMayaNode* parent : node.parents) {
        if (count > 0) m_earlierInstances.try_emplace({&node, parent}, count);
        count += CountInstances(*parent, depth + 1);
    }
    // Checked at each node, before sums can wrap: where two nodes on each level both hang below
    // both nodes above, counts double from level to level and the 32nd would reach 2^31.
    if (count > INT32_MAX) throw CMayaError(CMayaError::tooLarge);
    return m_instanceCounts[&node] = count;
}

size_t CMayaGraph::GetInstanceNumber(const CMayaPath& path) {
    size_t number = 0;
    const CMayaNode* above = &m_world;
    for (const CMayaNode* node : path.nodes) {
        // Called to fill m_earlierInstances; the first parent has no entry there and adds 0.
        CountInstances(*node);
        number += GetValueOr(m_earlierInstances, std::pair(node, above), 0);
        above = node;
    }
    return number;
}

void CMayaGraph::Walk(const std::function<bool(const CMayaPath&)>& visit) {
    // One path serves the whole walk, so a visitor has to copy what it wants to keep. It must not
    // change the child lists being walked either.
    CMayaPath path;
    const std::function<void(const CMayaNode&, size_t)> descend = [&](const CMayaNode& parent, size_t nameLength) {
        if (path.nodes.size() > kDeepest) throw CMayaError(CMayaError::tooLarge);
        for (CMayaNode* child : parent.children) {
            path.nodes.push_back(child);
            const size_t length = nameLength + 1 + child->name.size();
            budget.Spend(kNodeWeight + length / 2 + child->children.size());
            if (visit(path)) descend(*child, length);
            path.nodes.pop_back();
        }
    };
    descend(m_world, 0);
}

CMayaConnection& CMayaGraph::Connect(CMayaNode& source, const std::string& sourcePlug, CMayaNode& target,
                                     const std::string& targetPlug) {
    budget.Spend(10);
    // An input takes one connection. The old one stays in m_connections with isCut set, so readers
    // of that list have to look at the flag.
    if (CMayaConnection* old = target.GetInput(targetPlug)) Disconnect(*old);
    CMayaConnection& connection = m_connections.emplace_back(CMayaConnection{&source, sourcePlug, &target, targetPlug});
    source.outputs.emplace(sourcePlug, &connection);
    target.inputs[targetPlug] = &connection;
    // "ip[3]" raises the end of "ip" to 4, whereas "ip[3].ig" does not end in a bracket and
    // changes nothing. Disconnect does not lower the end, so Append does not fall back to a freed
    // last element.
    if (const size_t open = targetPlug.rfind('['); targetPlug.ends_with(']') && open != targetPlug.npos) {
        size_t& end = target.arrayEnds[targetPlug.substr(0, open)];
        end = std::max(end, GetFirstIndex(targetPlug.substr(open)) + 1);
    }
    return connection;
}

CMayaConnection& CMayaGraph::Append(CMayaNode& source, const std::string& sourcePlug, CMayaNode& target,
                                    const std::string& array) {
    CMayaConnection& connection = Connect(source, sourcePlug, target, MayaElement(array, target.arrayEnds[array]));
    connection.isAppended = true;
    return connection;
}

void CMayaGraph::Disconnect(CMayaConnection& connection) {
    // A repeated call does nothing. The other Disconnect needs this, as it finds a connection
    // twice when a node feeds itself within the same plug.
    if (std::exchange(connection.isCut, true)) return;
    connection.target->inputs.erase(connection.targetPlug);
    auto output = connection.source->outputs.lower_bound(connection.sourcePlug);
    for (; output->second != &connection; ++output) budget.Spend(1);
    connection.source->outputs.erase(output);
}

void CMayaGraph::Disconnect(CMayaNode& node, const std::string& plug, bool withParts) {
    // Gathered first, because cutting erases from the maps being searched. The parts of "ip" begin
    // with "ip." or "ip[", which keeps out a plug such as "ipx".
    std::vector<CMayaConnection*> found;
    const auto collect = [&](const auto& connections) {
        const auto add = [&](const auto& entry) { found.push_back(entry.second); };
        const auto [first, last] = connections.equal_range(plug);
        std::for_each(first, last, add);
        for (const char* part : {".", "["})
            if (withParts) std::ranges::for_each(WithPrefix(connections, plug + part), add);
    };
    collect(node.inputs);
    collect(node.outputs);
    for (CMayaConnection* connection : found) Disconnect(*connection);
}
