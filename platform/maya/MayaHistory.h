#pragma once

#include "platform/maya/MayaGraph.h"

/// A mesh node's geometry as the scene shows it.
struct CMayaShape {
    CMayaMesh mesh;
    /// For each groupId node, the last groupParts node of the history that it feeds.
    std::map<const CMayaNode*, const CMayaNode*> groupParts;
};

/// Puts the stored geometry together, or follows the node's history, and adds the tweaks. Nothing when the mesh is
/// damaged or its history holds a step that is not known here; the graph's losses tell which, and of deformers passed.
std::optional<CMayaShape> EvaluateMayaMesh(CMayaGraph& graph, const CMayaNode& node);
