#pragma once

#include "platform/maya/MayaGraph.h"

/// A mesh node's geometry as the scene shows it.
struct CMayaShape {
    CMayaMesh mesh;
    std::map<const CMayaNode*, std::vector<int>> groups; ///< faces by the groupId nodes that the history knows
};

/// Puts the stored geometry together, or follows the node's history, and adds the tweaks. Steps that are not known here
/// are passed over. Nothing when the mesh is damaged, or when it cannot be told without those steps. The graph's losses
/// tell all this.
std::optional<CMayaShape> EvaluateMayaMesh(CMayaGraph& graph, const CMayaNode& node);
