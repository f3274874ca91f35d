/*
 * Triangulates a polygon with holes by having JoinHoles merge all outlines into one, which
 * CPolygonTriangulator then splits like a simple polygon.
 */
#include "3dzor/mesh/math/PolygonHoles.h"

#include "platform/core/PolygonOutline.h"

std::vector<CPolygonTriangulator::Triangle> TriangulateWithHoles(std::span<const int> corners,
                                                                 std::span<const uint32_t> holeStarts,
                                                                 std::span<const C3DTPoint<float>> points) {
    std::vector<std::array<float, 3>> places;
    for (const int corner : corners) places.push_back({points[corner].x, points[corner].y, points[corner].z});
    const std::vector<uint32_t> outline = JoinHoles(places, holeStarts);

    std::vector<int> polygon;
    for (const uint32_t position : outline) polygon.push_back(corners[position]);
    CPolygonTriangulator triangulator;
    std::vector<CPolygonTriangulator::Triangle> triangles;
    // The triangulator answers with positions in `polygon`, which runs parallel to `outline`.
    // Looking them up there gives positions in `corners`: with outline 2, 0, 1, position 0 becomes
    // 2.
    for (const auto& [a, b, c] : triangulator.Triangulate(polygon, points))
        triangles.push_back({int(outline[a]), int(outline[b]), int(outline[c])});
    return triangles;
}
