#pragma once

#include "platform/maya/MayaHistory.h"

enum class MayaStepResult {
    done,
    leftOut, ///< the mesh is as it was before
    misfit,  ///< the step moves points that the mesh lacks
};

/// Does to a mesh what one node of its history does. Nodes that are not known here are left out.
MayaStepResult ApplyMayaStep(CMayaGraph& graph, const CMayaNode& step, const std::string& output, CMayaShape& shape);
/// The value of a matrix plug, whether it is stored or driven by the place of a node.
std::optional<CMayaMatrix> GetMayaMatrix(CMayaGraph& graph, const CMayaNode& node, const std::string& plug);
