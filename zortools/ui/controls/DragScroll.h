#pragma once

#include <cstdlib>

// How lists and trees scroll while something is dragged near their edges.

constexpr int kDragTickMs = 75;
constexpr int kDragScrollZone = 20; ///< pixels inside an edge

/// The nearer the pointer is to the edge, on either side, the more of the ticks scroll a line.
inline bool IsDragScrollTick(int tick, int distanceToEdge) { return tick % (std::abs(distanceToEdge) / 5 + 1) == 0; }
