#pragma once

#include "platform/maya/MayaGraph.h"

/// Stands among the numbers of a surface of which parts are cut away.
inline constexpr std::string_view kMayaTrimmed = "TRIM";

/// The polygons that stand for a stored NURBS surface; where it closes, so do they. Nothing when it is damaged.
std::optional<CMayaMesh> MakeMayaSurface(CMayaGraph& graph, const CMayaNode& node);
