/*
 * Checks the triangulation of polygons with holes by area. ExpectCovered turns the loops into one
 * corner list, with the outline first, and adds up the triangles; the sum must match the expected
 * area. Fixed cases cover awkward positions, and random grids add many holes at once.
 */
#include "3dzor/mesh/math/PolygonHoles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

using Loop = std::vector<std::array<float, 2>>;

Loop Square(float x, float y, float size) { return {{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}}; }

/// Triangles that all face the outline's way and add up to the area neither overlap nor leave gaps.
void ExpectCovered(const std::vector<Loop>& loops, double area) {
    // Negating x reverses the direction of every loop, so each shape is tried both ways round.
    for (const float mirror : {1.0f, -1.0f}) {
        std::vector<C3DTPoint<float>> points;
        std::vector<int> corners;
        std::vector<uint32_t> holeStarts;
        for (const Loop& loop : loops) {
            if (!corners.empty()) holeStarts.push_back(uint32_t(corners.size()));
            for (const auto& [x, y] : loop) {
                const C3DTPoint<float> point(7, mirror * x, y);
                // Equal places share one point number, so loops that touch name the same point. A
                // new place is found at the end, which is the number it gets when pushed next.
                corners.push_back(int(std::ranges::find(points, point) - points.begin()));
                if (size_t(corners.back()) == points.size()) points.push_back(point);
            }
        }
        double sum = 0;
        // The triangles hold positions in corners, not point numbers.
        for (const auto& [a, b, c] : TriangulateWithHoles(corners, holeStarts, points)) {
            const C3DTPoint<float>& origin = points[corners[a]];
            const double piece = mirror * Cross(points[corners[b]] - origin, points[corners[c]] - origin).x / 2;
            EXPECT_GE(piece, 0);
            sum += piece;
        }
        EXPECT_NEAR(sum, area, 1e-3);
    }
}

}

TEST(PolygonHoles, TrianglesCoverThePolygonAndNotItsHoles) {
    // The notch reaches down to height 3, so a line going right from the hole, at height 4 to 5,
    // meets it first.
    const Loop notched = {{0, 0}, {12, 0}, {10, 10}, {9, 10}, {8, 3}, {7, 10}, {0, 10}};
    const struct {
        const char* name;
        std::vector<Loop> loops;
        double area;
    } cases[] = {
        {"no hole", {Square(0, 0, 10)}, 100},
        {"one hole", {Square(0, 0, 10), Square(2, 2, 3)}, 91},
        {"a clockwise hole", {Square(0, 0, 10), {{2, 2}, {2, 4}, {4, 2}}}, 98},
        {"holes in a row", {Square(0, 0, 10), Square(1, 4, 1), Square(3, 4, 1), Square(5, 4, 1)}, 97},
        {"a notch in the way", {notched, Square(1, 4, 1)}, 102},
        {"a hole in a corner", {Square(0, 0, 10), {{10, 10}, {6, 8}, {8, 6}}}, 94},
        {"holes that touch", {Square(0, 0, 10), Square(2, 2, 2), Square(4, 4, 2)}, 92},
        {"a hole outside", {Square(0, 0, 10), Square(20, 2, 2)}, 100},
        {"a hole of two corners", {Square(0, 0, 10), {{2, 2}, {3, 3}}}, 100},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ExpectCovered(c.loops, c.area);
    }
}

TEST(PolygonHoles, ManyHolesInLineWithOneAnother) {
    std::mt19937 random(1);
    for (int round = 0; round < 200; round++) {
        SCOPED_TRACE(round);
        std::vector<Loop> loops = {Square(-1, -1, 25)};
        double area = 25 * 25;
        for (int cell = 0; cell < 36; cell++) {
            if (random() % 2) continue;
            const auto size = float(1 + random() % 2);
            // A hole starts at most 1 into its cell of 4 and is at most 2 wide, so it ends by 3
            // and never touches another hole or the outline.
            const auto x = float(cell % 6 * 4 + random() % 2), y = float(cell / 6 * 4 + random() % 2);
            Loop& hole = loops.emplace_back(Square(x, y, size));
            if (random() % 2) hole.erase(hole.begin() + random() % 4);
            area -= size * size * (hole.size() == 4 ? 1 : 0.5);
        }
        ExpectCovered(loops, area);
    }
}
