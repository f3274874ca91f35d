/*
 * Makes a scene from the paths of a Maya graph. ReadDag collects them from the whole graph,
 * ReadSelection from what is selected, and both leave the rest to BuildScene, which makes nodes
 * for meshes and for transforms with at least two children. Before a path is read it becomes the
 * current one, by which GetPath and GetMatrix tell the instances of a mesh apart. FindParentNode
 * knows only the groups made so far, so a group takes in just the nodes that come after it in the
 * list.
 */
#include "3dzor/scene/exchange/MayaIo.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "platform/core/Lookup.h"

namespace {

/// Whether something other than its stored values places the transform.
bool IsDriven(const CMayaNode& node) {
    constexpr const char* kPlugs[] = {"t", "tx", "ty", "tz", "r", "rx", "ry", "rz", "s", "sx", "sy", "sz", "opm"};
    return !node.inputs.empty() && std::ranges::any_of(kPlugs, [&](const char* plug) { return node.GetInput(plug); });
}

/// Whether the transform has a place or a pivot of its own.
bool IsPlaced(const CMayaNode& node) {
    constexpr const char* kOffsets[] = {"t", "r", "sh", "rp", "sp", "ra", "jo"};
    constexpr MayaVector kNone{}, kFullSize{1, 1, 1};
    // Scale is compared with one and the rest with zero, the values that change nothing. A missing
    // attribute is given that same value and so does not count as placed.
    return node.GetVector("s", kFullSize) != kFullSize ||
           std::ranges::any_of(kOffsets, [&](const char* offset) { return node.GetVector(offset, kNone) != kNone; });
}

/// Meshes, and surfaces that are turned into some.
bool HasPolygons(const CMayaNode& node) {
    return node.type == "mesh" || node.type == "nurbsSurface" || node.type == "subdiv";
}

/// Shapes of unknown types are told by their being shaded.
bool IsSurface(const CMayaNode& node) {
    const auto isShading = [](const auto& output) { return output.second->target->type == "shadingEngine"; };
    // At most eight connections are looked at, which bounds the work for a node with very many.
    return std::ranges::any_of(WithPrefix(node.outputs, "iog[0]") | std::views::take(8), isShading);
}

}

CMayaConverter::CMayaConverter(CMayaGraph& graph, unsigned options, CIoOptions& log)
    : m_graph(graph), m_log(log), m_options(options) {}

// The creator is used through m_creator in either case. m_ownCreator holds it only if it is handed
// over, and lets go of one that was owned before.
void CMayaConverter::SetObjectCreator(C3DObjectCreator* creator, bool owned) {
    m_creator = creator;
    m_ownCreator.reset(owned ? creator : nullptr);
}

// A mesh with several instances has several paths. The current path answers for its own node; for
// other nodes the graph is asked.
CMayaPath CMayaConverter::GetPath(CMayaNode& mesh) {
    return m_path.GetNode() == &mesh ? m_path : m_graph.GetPathTo(mesh);
}

// Without MAYA_WORLD_SPACE the default matrix is returned, and the path is neither looked up nor
// charged. Otherwise the cost grows with the depth of the path.
CMayaMatrix CMayaConverter::GetMatrix(CMayaNode& mesh) {
    if (!IsSet(MAYA_WORLD_SPACE)) return {};
    const CMayaPath path = GetPath(mesh);
    m_graph.budget.Spend(2 * path.nodes.size());
    return path.GetWorldMatrix();
}

// Missing attributes count as 0 and 1, so a node that has neither is readable.
bool CMayaConverter::IsNodeReadable(const CMayaNode& node) {
    return node.GetNumber("io", 0) == 0 && node.GetNumber("v", 1) != 0;
}

void CMayaConverter::ReadDag() {
    std::vector<CMayaPath> paths;
    std::set<const CMayaNode*> met;
    std::set<std::vector<CMayaNode*>> shapesAhead; // met with their transform, before the walk comes to them
    m_graph.Walk([&](const CMayaPath& at) {
        // A transform is listed together with its shape: at |a the path is extended to |a|aShape,
        // listed and remembered. When the walk comes to |a|aShape itself, the entry is used up
        // here and the shape is not listed twice.
        if (shapesAhead.erase(at.nodes)) return true;
        CMayaPath path = at;
        path.ExtendToShape();
        // The test is made on the end of the extended path. A hidden transform that is joined with
        // a visible shape is therefore read, and ReadMeshNode sets NODE_HIDDEN for it.
        if (!IsNodeReadable(*path.GetNode())) return false;
        if (path.nodes != at.nodes) shapesAhead.insert(path.nodes);
        met.insert(path.GetNode());
        paths.push_back(std::move(path));
        return true;
    });
    // Reports the polygon nodes that were not listed, except those with "io" set, which are left
    // out without a word.
    for (const CMayaNode& node : m_graph.GetNodes())
        if (HasPolygons(node) && node.GetNumber("io", 0) == 0 && !met.contains(&node))
            m_graph.NoteLoss(MayaLoss::hidden, node.name);
    BuildScene(paths);
}

void CMayaConverter::ReadSelection() {
    std::vector<CMayaPath> paths;
    std::set<std::vector<CMayaNode*>> met;
    // The item is a copy, as its path gets extended. Points and faces selected on one shape are
    // separate items that lead to the same path, so met lets only the first one through.
    for (CMayaSelected item : m_graph.selection) {
        item.path.ExtendToShape();
        if (item.path.GetNode() && met.insert(item.path.nodes).second && IsNodeReadable(*item.path.GetNode()))
            paths.push_back(item.path);
    }
    BuildScene(paths);
}

void CMayaConverter::BuildScene(const std::vector<CMayaPath>& paths) {
    m_scene = CRef(C3DScene::Create());
    m_groups.clear();
    m_materials.clear();
    for (const CMayaPath& path : paths) {
        SetDagPath(path);
        const CMayaNode& node = *path.GetNode();
        C3DSceneNode* made = nullptr;
        if (HasPolygons(node))
            made = ReadMeshNode(path);
        else if (node.IsTransform())
            made = ReadTransform(path);
        else if (node.type == "nurbsCurve" || IsSurface(node))
            m_graph.NoteLoss(IsSurface(node) ? MayaLoss::surface : MayaLoss::curve, node.name);
        if (made) m_scene->AddNode(FindParentNode(path), made);
    }
    // Evaluated meshes are shared by the instances within one scene and are not kept for the next.
    m_path = {};
    m_evaluated.clear();
}

C3DSceneNode* CMayaConverter::MakeNode(C3DBaseObject* object, const CMayaPath& path) {
    C3DSceneNode* const node = C3DSceneNode::Create();
    node->SetObject(object);
    node->SetName(FromNarrowText(path.GetNode()->name));
    node->GetCustomData().SetString(kMayaDagPath, FromUtf8(path.GetFullName()));
    return node;
}

C3DSceneNode* CMayaConverter::ReadTransform(const CMayaPath& path) {
    if (path.GetNode()->children.size() < 2) return nullptr; // the points below carry its transformation
    // The key is the whole path, not the transform, so an instanced transform has a group of its
    // own on each path.
    return m_groups[path.nodes] = MakeNode(m_creator->GetNewGroupObject(), path);
}

C3DSceneNode* CMayaConverter::ReadMeshNode(const CMayaPath& path) {
    constexpr uint64_t kObjectWeight = 100;
    m_graph.budget.Spend(kObjectWeight);
    // ReadMesh is given only the node, and finds the matrix and the selection of this instance
    // through the current path.
    SetDagPath(path);
    m_channelOfUVSet.clear();
    CRef<C3DObject> object(m_creator->GetNewPolygonalObject());
    if (!ReadMesh(*path.GetNode(), *object)) return nullptr;
    // Comes after the reading, so a mesh that fails reports no lost animation.
    for (const CMayaNode* above : path.nodes)
        if (above->IsTransform() && IsDriven(*above)) m_graph.NoteLoss(MayaLoss::animation, above->name);
    C3DSceneNode* const node = MakeNode(object.Detach(), path);
    // Users name transforms. One with several shapes is a group, in which each shape has its own name.
    const std::vector above(path.nodes.begin(), path.nodes.end() - 1);
    // For |arm|armShape the node is named "arm", unless "arm" has become a group; then it keeps
    // "armShape" from MakeNode.
    if (!above.empty() && !m_groups.contains(above)) node->SetName(FromNarrowText(above.back()->name));
    const auto isPlaced = [](const CMayaNode* above) { return above->IsTransform() && IsPlaced(*above); };
    if (std::ranges::any_of(path.nodes, isPlaced)) node->GetCustomData().SetBool(kMayaPlacement, true);
    // Meshes below a hidden transform of their own are read, but stay hidden, unless an instancer shows them.
    const auto isInstanced = [](const auto& output) { return output.second->target->type == "instancer"; };
    const auto isHidden = [&](const CMayaNode* above) {
        return above->GetNumber("v", 1) == 0 && std::ranges::none_of(above->outputs, isInstanced);
    };
    node->SetFlag(NODE_HIDDEN, std::ranges::any_of(path.nodes, isHidden));
    return node;
}

// Shortens its own copy of the path from the end, so the nearest group is found and transforms
// without one are passed over. For |a|b|c|cShape with a group only for |a, it tries |a|b|c and
// |a|b before |a.
C3DSceneNode* CMayaConverter::FindParentNode(CMayaPath path) const {
    while (path.nodes.size() > 1) {
        path.nodes.pop_back();
        if (C3DSceneNode* group = GetValueOr(m_groups, path.nodes, nullptr)) return group;
    }
    return nullptr;
}
