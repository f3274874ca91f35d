#pragma once

#include "platform/maya/MayaNode.h"

/// The mesh that a cube, plane, sphere, cone or cylinder node makes, with points and faces in the order that tweaks and
/// face sets count on. Nothing for other nodes, and for divisions whose order is not known.
std::optional<CMayaMesh> MakeMayaPrimitive(const CMayaNode& node, CMayaBudget& budget);
