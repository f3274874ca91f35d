/*
 * Checks that polygon triangulation covers an outline once, without flat or reversed triangles.
 * Cover places a flat outline in space, triangulates it and measures the pieces against the whole.
 * The tests then compare triangle counts, and areas where they mean something, for small shapes
 * with slits and holes, degenerate outlines and very large ones.
 */
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/math/Geometry.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <numeric>
#include <random>

namespace {

using Outline = std::vector<C2DTPoint<double>>;

struct CCover {
    // Absolute areas go into covered, so overlaps make it exceed area; worst keeps the sign, so a
    // reversed triangle makes it negative. Starting at 1, it never reports more than that.
    double area = 0, covered = 0, worst = 1; // worst: the smallest triangle's area
    int triangles = 0;
};

/// Triangulates an outline that lies askew in space.
CCover Cover(const Outline& outline, std::vector<int> corners = {}) {
    std::vector<C3DTPoint<float>> points;
    for (const auto& p : outline)
        points.emplace_back(0.36 * p.x + 0.48 * p.y + 100, 0.6 * p.y - 0.8 * p.x, 0.48 * p.x - 0.64 * p.y);
    // Without corner numbers each point is used once, in order; explicit numbers may repeat
    // points, as slits and holes need.
    if (corners.empty()) {
        corners.resize(outline.size());
        std::iota(corners.begin(), corners.end(), 0);
    }
    CPolygonTriangulator triangulator;
    // The vector's length is twice the area. It is measured in space because the two directions
    // used above are not at right angles, which changes the area.
    const C3DTVector<double> whole = GetPolygonAreaVector(corners, points);
    CCover cover;
    cover.area = whole.Length() / 2;
    for (const auto& [a, b, c] : triangulator.Triangulate(corners, points)) {
        const int triangle[] = {corners[a], corners[b], corners[c]};
        const double area = Dot(GetPolygonAreaVector(triangle, points), whole) / whole.Length() / 2;
        cover.covered += std::abs(area);
        cover.worst = std::min(cover.worst, area);
        cover.triangles++;
    }
    return cover;
}

}

TEST(PolygonTriangulator, CoversPolygonsOnce) {
    // Normally n corners give n - 2 triangles: the hole case has 10 corners and 8 triangles. A
    // corner twice in a row counts once, and the slit 3, 4, 3 folds away, leaving 5 corners and 3
    // triangles.
    const struct {
        const char* name;
        Outline outline;
        std::vector<int> corners;
        int triangles;
    } cases[] = {
        {"quadrangle", {{0, 0}, {3, 0}, {3, 2}, {0, 2}}, {}, 2},
        {"quadrangle with a reflex corner", {{0, 0}, {2, 0}, {.5, .5}, {0, 2}}, {}, 2},
        {"L", {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}, {}, 4},
        {"straight corners on all sides", {{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}, {1, 2}, {0, 2}, {0, 1}}, {}, 6},
        {"straight corners on one side", {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {0, 3}}, {}, 3},
        {"a point twice in a row", {{0, 0}, {2, 0}, {2, 2}, {0, 2}}, {0, 1, 1, 2, 3}, 2},
        {"a slit", {{0, 0}, {4, 0}, {4, 4}, {2, 4}, {2, 2}, {0, 4}}, {0, 1, 2, 3, 4, 3, 5}, 3},
        {"a hole", {{0, 0}, {3, 0}, {3, 3}, {0, 3}, {1, 1}, {1, 2}, {2, 2}, {2, 1}}, {0, 1, 2, 3, 0, 4, 5, 6, 7, 4}, 8},
        {"two holes",
         {{0, 0}, {6, 0}, {6, 3}, {0, 3}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {4, 1}, {4, 2}, {5, 2}, {5, 1}},
         {0, 1, 8, 9, 10, 11, 8, 1, 2, 3, 0, 4, 5, 6, 7, 4},
         14},
    };
    for (const auto& c : cases) {
        const CCover cover = Cover(c.outline, c.corners);
        EXPECT_EQ(cover.triangles, c.triangles) << c.name;
        EXPECT_NEAR(cover.covered, cover.area, 1e-4 * cover.area) << c.name;
        EXPECT_GT(cover.worst, 1e-3) << c.name;
    }
}

TEST(PolygonTriangulator, DegenerateOutlinesEnd) {
    // Where an outline has no area the measures mean nothing, so only the count of 5 - 2 triangles
    // is checked.
    EXPECT_EQ(Cover({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}).triangles, 3);
    EXPECT_EQ(Cover({{1, 1}, {1, 1}, {1, 1}, {1, 1}, {1, 1}}).triangles, 3);
    EXPECT_EQ(Cover({{0, 0}, {2, 2}, {2, 0}, {1, 1.5}, {0, 2}}).triangles, 3); // crosses itself
}

TEST(PolygonTriangulator, LargeOutlines) {
    std::mt19937 random(1);
    Outline jagged, comb;
    constexpr int count = 20000;
    for (int i = 0; i < count; i++) {
        const double angle = 2 * std::numbers::pi * i / count, radius = 1000 + random() % 300;
        jagged.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
    }
    // The lower edge zigzags to the right and the upper one comes back 1 above it, leaving a thin
    // band.
    for (int i = 0; i < count / 2; i++) comb.emplace_back(i, i % 2 ? 10 : 0);
    for (int i = count / 2; i-- > 0;) comb.emplace_back(i, i % 2 ? 11 : 1);
    for (const Outline* outline : {&jagged, &comb}) {
        const CCover cover = Cover(*outline);
        EXPECT_EQ(cover.triangles, count - 2);
        EXPECT_NEAR(cover.covered, cover.area, 1e-4 * cover.area);
    }
}
