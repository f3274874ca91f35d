/*
 * Checks the normals that ApplySharpEdges gives small meshes from a list of edges and a limiting
 * angle. The meshes are simple enough to count by hand the corners whose normal leans away from
 * its face. The first test also asks whether the outcome could be told by smoothing groups or by
 * an angle alone.
 */
#include "formats/common/SharpEdges.h"
#include "formats/common/SmoothingGroups.h"
#include "tests/3dzor/scene/TinyScene.h"

#include <gtest/gtest.h>

namespace {

constexpr float kDegree = std::numbers::pi_v<float> / 180;

}

TEST(SharpEdges, PartTheNormalsOfASurface) {
    // Two folds have two points each, shared by two faces, so 8 of the 12 corners lean when
    // nothing is sharp and 4 when one fold is. An angle of 45 degrees parts the fold of 60 and
    // spares the one of 30. No angle does the reverse, so the lesser fold alone can't be told by
    // one.
    const struct {
        const char* name;
        std::vector<C3DEdge> sharp;
        float angle;
        int bent;     ///< corners whose normal leans
        bool isAngle; ///< some angle would say as much
    } cases[] = {
        {"none", {}, kWidestSmoothAngle, 8, true},
        {"the lesser fold", {{2, 3}}, kWidestSmoothAngle, 4, false},
        {"the greater one", {{4, 5}}, kWidestSmoothAngle, 4, true},
        {"by the angle", {}, 45 * kDegree, 4, true},
        {"by both, turned round", {{3, 2}}, 45 * kDegree, 0, true},
        {"both, twice and with edges that no face has", {{4, 5}, {2, 3}, {2, 3}, {0, 5}, {-1, 99}}, 3, 0, true},
    };
    for (const auto& [name, sharp, angle, bent, isAngle] : cases) {
        SCOPED_TRACE(name);
        // Three squares that bend by 30 and by 60 degrees.
        const CRef<C3DObject> sheet(MakeMesh({{0, 0, 0},
                                              {0, 1, 0},
                                              {1, 0, 0},
                                              {1, 1, 0},
                                              {1.866f, 0, 0.5f},
                                              {1.866f, 1, 0.5f},
                                              {1.866f, 0, 1.5f},
                                              {1.866f, 1, 1.5f}},
                                             {{0, 2, 3, 1}, {2, 4, 5, 3}, {4, 6, 7, 5}}));
        ApplySharpEdges(*sheet, sharp, angle);
        EXPECT_EQ(GetLeans(*sheet).size(), 12u);
        EXPECT_EQ(CountBent(*sheet), bent);
        EXPECT_TRUE(SaysOnlyGroups(*sheet->GetChannels()->GetSpecNormalChannel()));
        EXPECT_EQ(SaysOnlyAngle(*sheet->GetChannels()->GetSpecNormalChannel()), isAngle);
    }
}

TEST(SharpEdges, PartNothingWhereTheSurfaceGoesRoundThem) {
    const TinyFaces sides{{0, 1, 2}, {0, 2, 3}, {0, 3, 4}, {0, 4, 1}}; // of a pyramid
    const CRef<C3DObject> pyramid(MakeMesh({{0, 0, 1}, {1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}}, sides));
    ApplySharpEdges(*pyramid, {{0, 1}});
    const CSpecNormalChannel& normals = *pyramid->GetChannels()->GetSpecNormalChannel();
    const std::span<const C3DTVector<float>> values = normals.GetNormalVectorList()->GetPoints();
    // Round the tip the faces still hang together by the other three edges, so it keeps one
    // normal. The lower end has no other way round and gets two; the remaining three points have
    // one each: 1 + 2 + 3 = 6.
    EXPECT_EQ(values.size(), 6u) << "one at the tip, two at the lower end of the edge";
    // The triangles begin with the tip, where the slopes cancel out and the normal points straight
    // up.
    for (size_t face = 0; face < sides.size(); face++)
        EXPECT_NEAR(values[size_t(normals.GetFaceList()->GetCorners(face)[0])].z, 1, 1e-6);
}

TEST(SharpEdges, GiveAFlatSurfaceNoNormals) {
    const CRef<C3DObject> square(MakeSquare());
    ApplySharpEdges(*square, {{0, 2}});
    EXPECT_TRUE(GetLeans(*square).empty());
}

TEST(SharpEdges, LeaveFacetsOneNormalEach) {
    // The first two squares differ by about 0.6 degrees, and that fold isn't in the list.
    const CRef<C3DObject> sheet(
        MakeMesh({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, 1, 0}, {2, 0, 0.01f}, {2, 1, 0.01f}, {2, 0, 1}, {2, 1, 1}},
                 {{0, 2, 3, 1}, {2, 4, 5, 3}, {4, 6, 7, 5}}));
    ApplySharpEdges(*sheet, {{4, 5}});
    const CFaceList& faces = *sheet->GetChannels()->GetSpecNormalChannel()->GetFaceList();
    // The corners of a face all refer to the normal with the face's own number, so nothing was
    // blended across the slight fold either.
    for (size_t face = 0; face < 3; face++)
        for (const int corner : faces.GetCorners(face)) EXPECT_EQ(corner, int(face));
}
