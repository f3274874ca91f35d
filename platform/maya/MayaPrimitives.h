#pragma once

#include "platform/maya/MayaNode.h"

struct CMayaPrimitive {
    CMayaMesh mesh;
    bool isExact; ///< otherwise it only has the shape, since the order of its divisions is not known
};

/// The mesh that a cube, sphere or the like makes, with points and faces in the order that tweaks and face sets count
/// on. Nothing for other nodes and shapes.
std::optional<CMayaPrimitive> MakeMayaPrimitive(const CMayaNode& node, CMayaBudget& budget);
