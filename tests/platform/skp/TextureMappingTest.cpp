/*
 * Checks the way from a point on a plane to texture coordinates, and the way back. CUVHelper takes
 * a face's normal, a Mapping and the tile's size and gives the coordinates of a point;
 * FitMapping() finds a Mapping from corners and their coordinates. The tests of the latter feed
 * its result to CUVHelper, so they ask for the right coordinates and not for one certain matrix.
 */
#include "platform/skp/TextureMapping.h"

#include <gtest/gtest.h>

using namespace skp;

TEST(SkpMapping, CoordinatesFollowThePlaneTheMatrixAndTheTile) {
    // A tile is 2 wide and 4 high, and coordinates count tiles: on the floor u is 8 / 2 = 4 and v
    // is 12 / 4 = 3, while a wall takes v from the height, 20 / 4 = 5.
    const Texture texture{{}, {}, 2, 4};
    // The matrix leads from the texture to the plane, so coordinates need its inverse: x = 8 is 2
    // * 2 + 4, and that first 2 over the tile's width gives u = 1.
    const Matrix3 stretchedAndMoved{{{2, 0, 0}, {0, 1, 0}, {4, 0, 1}}};
    const struct {
        const char* name;
        Vector normal;
        Mapping mapping;
        std::optional<UV> uv; // of (8, 12, 20)
    } cases[] = {
        {"floor", {0, 0, 1}, {}, UV{4, 3}},
        {"ceiling", {0, 0, -1}, {}, UV{-4, 3}},
        {"wall to the south", {0, -1, 0}, {}, UV{4, 5}},
        {"wall to the east", {1, 0, 0}, {}, UV{6, 5}},
        {"matrix without its flag", {0, 0, 1}, {0, stretchedAndMoved}, UV{4, 3}},
        {"positioned", {0, 0, 1}, {Mapping::POSITIONED, stretchedAndMoved}, UV{1, 3}},
        {"projected", {0, 0, 1}, {.flags = Mapping::PROJECTED, .direction = {3, 0, 0}}, UV{6, 5}},
        {"on the horizon", {0, 0, 1}, {Mapping::POSITIONED, {{{1, 0, 0.125}, {0, 1, 0}, {0, 0, 1}}}}, {}},
        {"singular", {0, 0, 1}, {Mapping::POSITIONED, {}}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::optional<UV> uv = CUVHelper(c.normal, c.mapping, texture).GetUV({8, 12, 20});
        ASSERT_EQ(uv.has_value(), c.uv.has_value());
        if (!uv) continue;
        EXPECT_DOUBLE_EQ(uv->u, c.uv->u);
        EXPECT_DOUBLE_EQ(uv->v, c.uv->v);
    }
}

TEST(SkpMapping, IsFoundOnlyWhereItFitsAllCorners) {
    const Texture texture{{}, {}, 2, 4};
    const std::vector<Vector> square = {{0, 5, 0}, {2, 5, 0}, {2, 5, 2}, {0, 5, 2}};
    // Four corners settle a perspective and the fifth has to agree. In "the fifth astray" the
    // outer four fit one that puts the middle of the lower edge at u = 2/3, not at 0.5.
    const std::vector<Vector> threeInLine = {{0, 5, 0}, {1, 5, 0}, {2, 5, 0}, {2, 5, 2}, {0, 5, 2}};
    const struct {
        const char* name;
        std::vector<Vector> corners;
        std::vector<UV> uvs;
        bool fits;
    } cases[] = {
        {"skewed", square, {{0, 0}, {1, 1}, {1, 3}, {0, 2}}, true},
        {"in perspective", square, {{0, 0}, {1, 0}, {0.7, 1}, {0.2, 0.8}}, true},
        {"crossed", square, {{0, 0}, {1, 0}, {0, 1}, {1, 1}}, false},
        {"all in a line", square, {{0, 0}, {1, 0}, {2, 0}, {3, 0}}, false},
        {"five corners", threeInLine, {{0, 0}, {0.5, 0}, {1, 0}, {1, 1}, {0, 1}}, true},
        {"the fifth astray", threeInLine, {{0, 0}, {0.5, 0}, {1, 0}, {1, 1}, {0, 2}}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::optional<Mapping> mapping = FitMapping({0, -1, 0}, c.corners, c.uvs, texture);
        ASSERT_EQ(mapping.has_value(), c.fits);
        for (size_t i = 0; mapping && i < c.uvs.size(); i++) {
            const UV uv = CUVHelper({0, -1, 0}, *mapping, texture).GetUV(c.corners[i]).value();
            EXPECT_NEAR(uv.u, c.uvs[i].u, 1e-9);
            EXPECT_NEAR(uv.v, c.uvs[i].v, 1e-9);
        }
    }
}

TEST(SkpMapping, ShowsOnePointOrALineOfTheTexture) {
    const Texture texture{{}, {}, 2, 4};
    const std::vector<Vector> corners = {{0, 5, 0}, {2, 5, 0}, {2, 5, 2}};
    for (const std::vector<UV>& uvs : {std::vector<UV>(3, {7.25, 1}), {{0, 0}, {1, 0}, {3, 0}}}) {
        const std::optional<Mapping> mapping = FitMapping({0, -1, 0}, corners, uvs, texture);
        ASSERT_TRUE(mapping);
        for (size_t i = 0; i < uvs.size(); i++) {
            const UV uv = CUVHelper({0, -1, 0}, *mapping, texture).GetUV(corners[i]).value();
            // Coordinates on one point or line leave no matrix that can be inverted, so the fit
            // may be a little off, but only upwards.
            for (const double distance : {uv.u - uvs[i].u, uv.v - uvs[i].v}) {
                EXPECT_GE(distance, -1e-9) << "would show the pixel before";
                EXPECT_LE(distance, 1.1e-4);
            }
        }
    }
}
