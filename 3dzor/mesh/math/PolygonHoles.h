#pragma once

#include "3dzor/mesh/math/PolygonTriangulator.h"

/// Splits a flat polygon with holes into triangles that cover it, run the way of its outline and need no new point.
///
/// `corners` holds the indices of points, those of the outline first and then hole after hole; `holeStarts` tells, in
/// ascending order, where each hole begins. Holes may run either way round; one that lies outside is passed over. The
/// triangles name positions in `corners`.
std::vector<CPolygonTriangulator::Triangle> TriangulateWithHoles(std::span<const int> corners,
                                                                 std::span<const uint32_t> holeStarts,
                                                                 std::span<const C3DTPoint<float>> points);
