/*
 * Tests the channels that hang on a mesh: texture coordinates, colours, weights and normals, and
 * the set that holds them. A channel has its own value list and, if it goes by corners, a face
 * list that runs parallel to the mesh faces and points into those values. Most tests build a small
 * CMesh, add channels with chosen corner indices, call one operation through the mesh's geom and
 * then look at the corner indices, the values or the flags left on the mesh points.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/collections/Edge.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

/// A mesh with a set of channels.
struct CMesh {
    CRef<C3DFaceList> faces;
    CRef<C3DPointList> points;
    CRef<CDependentChannels> channels{new CDependentChannels};
    // Has to be declared after faces and points, because its initializer reads both and members
    // are initialised in order of declaration.
    CGeomInfo geom{faces.Get(), points.Get()};

    CMesh(const Corners& corners, CRef<C3DPointList> positions)
        : faces(MakeFaces<C3DFaceList>(corners)), points(std::move(positions)) {
        // Channels added later are found too, as geom refers to the set itself.
        geom.SetChannels(channels.Get(), nullptr, 0);
    }
    /// Adds a channel that uses these values at the corners; faces without corners have none.
    template <class Channel, class List, class Value>
    Channel& Add(const Corners& corners, std::initializer_list<Value> values) {
        // The set keeps the channel alive, so the returned reference is good for as long as the
        // channel stays in it. List must be the type of Channel's own value list, because the cast
        // below is not checked.
        auto* channel = new Channel;
        channels->AddChannel(channel);
        channel->SetFaceList(channel->GetType(), MakeFaces<CNormalFaceList>(corners).Detach());
        // An empty corner list alone does not say that a mesh face has no values; the flag does.
        for (size_t i = 0; i < corners.size(); i++)
            if (corners[i].empty()) channel->GetFaceList()->GetFlags()[i] = FACE_SKIPPED;
        for (const Value& value : values) static_cast<List*>(channel->GetPointList())->Add(value);
        return *channel;
    }
    CUVWChannel& AddUV(const Corners& corners, std::initializer_list<CUVWPoint> values) {
        return Add<CUVWChannel, CUVWPointList>(corners, values);
    }
    CVCChannel& AddColors(const Corners& corners, std::initializer_list<CVCPoint> values) {
        return Add<CVCChannel, CVCPointList>(corners, values);
    }
    CSpecNormalChannel& AddNormals(const Corners& corners, std::initializer_list<C3DTVector<float>> values) {
        return Add<CSpecNormalChannel, C3DVectorList>(corners, values);
    }
    // Looks at the mesh points, not at the values of a channel, and returns the indices in
    // ascending order.
    std::vector<int> PointsWith(unsigned flag) const {
        std::vector<int> found;
        for (int i = 0; i < points->GetSize(); i++)
            if ((*points)[i]->IsOneFlagSet(flag)) found.push_back(i);
        return found;
    }
};

/// Two triangles that make the unit square; 1 and 2 are the ends of the inner edge.
CMesh MakeSquare() { return {{{0, 1, 2}, {2, 1, 3}}, MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}})}; }

// The index of a point is x + 2y + 4z, so 7 is the corner at (1, 1, 1). Faces 0 and 1 are the
// sides at z = 0 and z = 1, 2 and 3 those at y, 4 and 5 those at x.
CMesh MakeCube() {
    return {{{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}},
            MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}})};
}

using Ints = std::vector<int>;

}

TEST(Channel, IdsAreUniqueAmongTheLiving) {
    {
        // The given id 7 does not disturb the numbering, which starts at 10000 and runs on across
        // channel types. The test relies on no other channel being alive when it starts.
        const CRef first(new CUVWChannel), given(new CUVWChannel(7));
        const CRef second(new CVCChannel);
        EXPECT_EQ(first->GetChannelID(), 10000u);
        EXPECT_EQ(second->GetChannelID(), 10001u);
        EXPECT_EQ(given->GetChannelID(), 7u);

        const CRef stored(new CUVWChannel(20000));
        CRef<CUVWChannel> loaded(new CUVWChannel);
        Load(*loaded, Store(*stored));
        // Loading replaced the id that the new channel had drawn with the stored 20000, and the
        // next free one follows the highest in use.
        EXPECT_EQ(CRef(new CUVWChannel)->GetChannelID(), 20001u);
    }
    // All channels of the block are gone, so the numbering starts again.
    EXPECT_EQ(CRef(new CUVWChannel)->GetChannelID(), 10000u);
}

TEST(Channel, GraphTellsValuesAroundPoints) {
    // Point 1 has three corners, of which face 1 carries no value and face 2 an unset one.
    CMesh mesh({{0, 1, 2}, {2, 1, 3}, {1, 4, 3}}, MakePoints(5));
    C3DTVector<float> unset;
    unset.SetFlag(POINT_UNSET, true);
    CSpecNormalChannel& channel = mesh.AddNormals({{0, 1, 1}, {}, {2, 0, 0}}, {{0, 0, 1}, {1, 0, 0}, unset});
    channel.InitGraph(&mesh.geom);
    int count, corners;
    // The second count covers all corners at the point, with or without a value: faces 0, 1 and 2
    // make three. The first covers the values, and here only value 1 of face 0 is left.
    const auto* connections = channel.GetChannelPointsConnectedToPoint(1, count, corners);
    ASSERT_EQ(count, 1);
    EXPECT_EQ(corners, 3);
    EXPECT_EQ(connections[0].point, 1);
    EXPECT_EQ(connections[0].face, 0);
    EXPECT_EQ(channel.GetChannelPointIndex(0, 2), channel.GetPointList()->ElementAt(1));
    EXPECT_EQ(channel.GetChannelPointIndex(1, 2), nullptr);
    // An index beyond the mesh points gives no list and sets the count of corners to 0.
    EXPECT_EQ(channel.GetChannelPointsConnectedToPoint(99, count, corners), nullptr);
    EXPECT_EQ(corners, 0);
    channel.DeleteGraph();

    // The graph is built anew after the flag changes. Now the unset value of face 2 counts as
    // well, which makes two values at point 1.
    channel.SetFlag(CHANNEL_SKIP_UNSET_VALUES, false);
    channel.InitGraph(&mesh.geom);
    EXPECT_NE(channel.GetChannelPointsConnectedToPoint(1, count, corners), nullptr);
    EXPECT_EQ(count, 2);
    channel.DeleteGraph();
}

TEST(Channel, WeldJoinsEqualValuesAtOnePoint) {
    // At point 1: values 1 and 3, equal; at point 2: 2 and 4, near. Value 5 equals 0 but is used at another point.
    CMesh mesh = MakeSquare();
    // Makes a fresh channel on each call, since welding changes both the values and the corner
    // indices.
    const auto addUV = [&]() -> CUVWChannel& {
        return mesh.AddUV({{0, 1, 2}, {4, 3, 5}},
                          {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 0, 0}, {0, 1.01f, 0}, {0, 0, 0}});
    };
    CUVWChannel& exact = addUV();
    EXPECT_TRUE(exact.Weld(&mesh.geom, 2)); // no sensible tolerance
    // Value 3 is replaced by 1, and the values behind it move up, 4 to 3 and 5 to 4. The values at
    // point 2 differ by 0.01 and stay apart, so the tolerance of 2 did not join them.
    EXPECT_EQ(GetCorners(*exact.GetFaceList()), (Corners{{0, 1, 2}, {3, 1, 4}}));
    EXPECT_EQ(exact.GetPointList()->GetSize(), 5);
    EXPECT_FALSE(exact.Weld(&mesh.geom, 0));

    CUVWChannel& near = addUV();
    EXPECT_TRUE(near.Weld(&mesh.geom, 0.1));
    // Now 4 joins 2 as well, and the old value 5 ends up as 3. It still does not join value 0, its
    // equal at another point.
    EXPECT_EQ(GetCorners(*near.GetFaceList()), (Corners{{0, 1, 2}, {2, 1, 3}}));
}

// All faces meet at point 0, where 50000 different values are in use, each by two faces. Comparing
// every pair of them would take about 1.25 billion comparisons.
TEST(Channel, WeldAtAHubOfManyFaces) {
    constexpr int faces = 100000;
    Corners corners, values;
    for (int i = 0; i < faces; i++) {
        corners.push_back({0, i + 1, i + 2});
        values.push_back({i % 50000 + 2 * faces, i, i + faces});
    }
    CMesh mesh(corners, MakePoints(faces + 2));
    CUVWChannel& channel = mesh.AddUV(values, {});
    channel.GetPointList()->SetSize(3 * faces);
    // The values at the hub start at index 200000, a multiple of 25000, so their coordinates run
    // through 0 to 24999 twice and 25000 different ones remain.
    for (int i = 0; i < 3 * faces; i++) channel.GetUVWPointList()->GetPoints()[i] = {float(i % 25000), 0, 0};
    EXPECT_TRUE(channel.Weld(&mesh.geom, 0));
    std::vector<int> atHub;
    for (int i = 0; i < faces; i++) atHub.push_back(std::as_const(*channel.GetFaceList()).GetCorners(i)[0]);
    std::ranges::sort(atHub);
    // unique() moves the distinct indices to the front of the sorted range, so the distance is
    // their number.
    EXPECT_EQ(std::ranges::unique(atHub).begin() - atHub.begin(), 25000);
}

TEST(Channel, WeldsNumbersAmongOthers) {
    constexpr int faces = 1000;
    Corners corners, values;
    for (int i = 0; i < faces; i++) {
        corners.push_back({0, i + 1, i + 2});
        values.push_back({i, faces, faces});
    }
    CMesh mesh(corners, MakePoints(faces + 2));
    CUVWChannel& channel = mesh.AddUV(values, {});
    channel.GetPointList()->SetSize(faces + 1);
    for (int i = 0; i < faces; i++) channel.GetUVWPointList()->GetPoints()[i].u = i % 3 ? float(i % 5) : NAN;
    EXPECT_TRUE(channel.Weld(&mesh.geom, 0));
    // Of the numbers 0 to 999, 334 are divisible by 3 and get NaN. The others take the five values
    // 0 to 4, and the last value serves the corners away from the hub.
    EXPECT_EQ(channel.GetPointList()->GetSize(), 334 + 5 + 1); // no two NaN are equal
}

TEST(Channel, CleanFollowsTheMesh) {
    CMesh mesh({{0, 1, 2}, {2, 1, 3}, {3, 1, 4}}, MakePoints(5));
    CUVWChannel& channel = mesh.AddUV({{0, 1, 2}, {3, 4, 5}, {5, 1, 0}},
                                      {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}, {5, 0, 0}});
    CWeightChannel& weights = mesh.Add<CWeightChannel, CWeightPointList, CWeightPoint>(
        {}, {CWeightPoint(0), CWeightPoint(1), CWeightPoint(2), CWeightPoint(3), CWeightPoint(4)});
    // Weights here go by point, so the empty face list that Add() made is taken away again.
    weights.SetFaceList(CHANNEL_WEIGHT, nullptr);
    weights.GetPointList()->ElementAt(2)->SetFlag(POINT_REMOVED, true); // its mesh point stays
    mesh.faces->SetFaceFlag(0, FACE_INVALID, true);
    EXPECT_TRUE(mesh.faces->Clean(&mesh.geom));
    // With face 0 gone nothing uses value 2. Values 3, 4 and 5 move down by one, which turns 3, 4,
    // 5 into 2, 3, 4 and 5, 1, 0 into 4, 1, 0.
    EXPECT_EQ(GetCorners(*channel.GetFaceList()), (Corners{{2, 3, 4}, {4, 1, 0}}));
    // Point 0 was used by the removed face alone, so its weight goes with it and weight 1 comes
    // first.
    EXPECT_EQ(weights.GetWeightPointList()->GetPoints()[0].weight, 1);
    EXPECT_EQ(weights.GetPointList()->GetSize(), 4);

    channel.GetFaceList()->SetFaceFlag(1, FACE_SKIPPED, true); // without values, whatever its corners say
    EXPECT_TRUE(channel.Clean(&mesh.geom, nullptr, nullptr));
    // Values 0 and 1 were used by the skipped face alone and go. The face itself stays, without
    // corners, to keep the list parallel to the two mesh faces.
    EXPECT_EQ(GetCorners(*channel.GetFaceList()), (Corners{{0, 1, 2}, {}}));
    EXPECT_FALSE(channel.GetFaceList()->IsValid(1));
    EXPECT_FALSE(channel.GetFaceList()->IsFaceFlagSet(1, FACE_INVALID));

    // One channel face for two mesh faces cannot be matched, so Clean() gives up and marks the
    // channel invalid.
    channel.GetFaceList()->SetSize(1, 3);
    EXPECT_FALSE(channel.Clean(&mesh.geom, nullptr, nullptr));
    EXPECT_TRUE(channel.IsFlagSet(CHANNEL_INVALID));
}

TEST(UVWChannel, MarksSeams) {
    // Point 1 is corner 1 of the first two faces and corner 0 of the third, so the case of two
    // values compares 1, 1 and 5, that is, 1.0 with 1.1. Values join only when they are closer
    // than the tolerance: a distance of 0.5 at a tolerance of 0.5 is a seam. A face without values
    // makes a seam but does not count as another value.
    const struct {
        const char* name;
        Corners values; // of three faces around point 1
        float tolerance;
        bool isSeam, isMultiple;
    } cases[] = {
        {"one value", {{0, 1, 2}, {2, 1, 3}, {1, 4, 3}}, 0, false, false},
        {"two", {{0, 1, 2}, {2, 1, 3}, {5, 4, 3}}, 0, true, false},
        {"two, near", {{0, 1, 2}, {2, 1, 3}, {5, 4, 3}}, 0.2f, false, false},
        {"two, exactly as far as the tolerance", {{0, 1, 2}, {2, 1, 3}, {6, 4, 3}}, 0.5f, true, false},
        {"three", {{0, 1, 2}, {2, 6, 3}, {5, 4, 3}}, 0, true, true},
        {"one and a face without values", {{0, 1, 2}, {}, {1, 4, 3}}, 0, true, false},
    };
    for (const auto& c : cases) {
        CMesh mesh({{0, 1, 2}, {2, 1, 3}, {1, 4, 3}}, MakePoints(5));
        CUVWChannel& channel =
            mesh.AddUV(c.values, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {2, 0, 0}, {1.1f, 0, 0}, {1.5f, 0, 0}});
        channel.InitShareUVFlag(&mesh.geom, c.tolerance, true);
        EXPECT_EQ((*mesh.points)[1]->IsFlagSet(POINT_UV_SEAM), c.isSeam) << c.name;
        EXPECT_EQ((*mesh.points)[1]->IsFlagSet(POINT_UV_SEAM_MULTIPLE), c.isMultiple) << c.name;
        // The flag is set on the channel's values too. Index 1 here is value 1, which the first
        // face uses at point 1 in every case.
        EXPECT_EQ((*channel.GetPointList())[1]->IsFlagSet(POINT_UV_SEAM), c.isSeam) << c.name;
    }
}

TEST(UVWChannel, FindsSeamsAtEdges) {
    CMesh mesh = MakeSquare();
    const std::initializer_list<CUVWPoint> values = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1.3f, 0, 0}};
    const C3DEdge edge(1, 2);
    const CUVWChannel& smooth = mesh.AddUV({{0, 1, 2}, {2, 1, 3}}, values);
    EXPECT_FALSE(smooth.IsUVFrontier(&mesh.geom, 0.001f, edge, 0, 1));
    EXPECT_TRUE(smooth.IsUVFrontier(&mesh.geom, 0, {0, 1}, 0, 1)); // not an edge of face 1
    // At point 1 the faces use values 1 and 4, which lie 0.3 apart: a seam at a tolerance of 0.2
    // but not at 0.4. A tolerance of 0 does not report this gap, while it does report an edge that
    // one face lacks or a single face without values.
    const CUVWChannel& broken = mesh.AddUV({{0, 1, 2}, {2, 4, 3}}, values);
    EXPECT_TRUE(broken.IsUVFrontier(&mesh.geom, 0.2f, edge, 0, 1));
    EXPECT_FALSE(broken.IsUVFrontier(&mesh.geom, 0.4f, edge, 0, 1));
    EXPECT_FALSE(broken.IsUVFrontier(&mesh.geom, 0, edge, 0, 1));
    EXPECT_TRUE(mesh.AddUV({{0, 1, 2}, {}}, values).IsUVFrontier(&mesh.geom, 0, edge, 0, 1));
    EXPECT_FALSE(mesh.AddUV({{}, {}}, values).IsUVFrontier(&mesh.geom, 0, edge, 0, 1));
}

TEST(UVWChannel, PicksTextureCoordinates) {
    // Each row has the three coordinates and then the two expected. If the last is 0, the first
    // two are taken; if the middle one is 0, the outer two; with none of them 0, the last two.
    const float cases[][5] = {{.2f, .5f, 0, .2f, .5f}, {.2f, 0, .7f, .2f, .7f}, {.2f, .5f, .7f, .5f, .7f}};
    for (const auto& c : cases) {
        float s, t;
        CUVWPoint(c[0], c[1], c[2]).GetUVCoordinate(s, t);
        EXPECT_EQ(s, c[3]);
        EXPECT_EQ(t, c[4]);
    }
}

TEST(VCChannel, ComparesColors) {
    const CRef channel(new CVCChannel);
    const CVCPoint gray(CRGBColor{10, 10, 10, 255}), glassy(CRGBColor{10, 10, 10, 128});
    const CVCPoint near(CRGBColor{12, 9, 10, 255}), far(CRGBColor{13, 10, 10, 255});
    // The tolerance is a fraction of the full range of 255. 0.003 comes to 0.77 of a level,
    // whereas 0.01 comes to 2.55, which lets a difference of 2 pass but not one of 3, and leaves
    // alpha out.
    EXPECT_FALSE(channel->Compare(&gray, &glassy, 0.003)); // less than one level: exact, with alpha
    EXPECT_TRUE(channel->Compare(&gray, &glassy, 0.01));
    EXPECT_TRUE(channel->Compare(&gray, &near, 0.01));
    EXPECT_FALSE(channel->Compare(&gray, &far, 0.01));

    C4DPoint p(4);
    // The conversion cuts off the fraction and wraps around at 256: 300 becomes 44 and -1 becomes
    // 255.
    p.v[0] = 300, p.v[1] = 1.9, p.v[2] = -1, p.v[3] = 255;
    CVCPoint converted;
    converted = p;
    EXPECT_EQ(converted.color, (CRGBColor{44, 1, 255, 255}));
}

TEST(VCChannel, MarksBoundaries) {
    const CVCPoint black(CRGBColor{}), red(CRGBColor{255, 0, 0, 255}), dark(CRGBColor{5, 0, 0, 255});
    // The tolerance of 10 is in colour levels, so the step of 5 to the dark red passes. Where the
    // colour changes along the edges of a face, both ends of these edges are marked. The red
    // corner at point 0 therefore marks 1 and 2 as well, and edge 1-2 counts as a frontier
    // although both faces are black along it.
    const struct {
        const char* name;
        Corners colors;
        Ints marked;
        bool isFrontier;
    } cases[] = {
        {"one colour", {{0, 0, 0}, {0, 0, 0}}, {}, false},
        {"within the tolerance", {{0, 0, 0}, {2, 2, 2}}, {}, false},
        {"a colour for each face", {{0, 0, 0}, {1, 1, 1}}, {1, 2}, true},
        {"a change along edges", {{1, 0, 0}, {0, 0, 0}}, {0, 1, 2}, true},
        {"one face without colours", {{0, 0, 0}, {}}, {1, 2}, true},
    };
    for (const auto& c : cases) {
        CMesh mesh = MakeSquare();
        CVCChannel& channel = mesh.AddColors(c.colors, {black, red, dark});
        channel.InitVCFrontierFlag(&mesh.geom, 10, true);
        EXPECT_EQ(mesh.PointsWith(POINT_VC_BOUNDARY), c.marked) << c.name;
        EXPECT_EQ(channel.IsVCFrontier(&mesh.geom, 10, {1, 2}, 0, 1), c.isFrontier) << c.name;
    }
}

TEST(WeightChannel, LimitsNormalizeAndMeans) {
    CMesh mesh({{0, 1, 2}, {2, 1, 3}, {1, 4, 3}}, MakePoints(6));
    CWeightChannel& corners = mesh.Add<CWeightChannel, CWeightPointList>({{0, 0, 0}, {1, 0, 1}, {1, 1, 1}},
                                                                         {CWeightPoint(0.2f), CWeightPoint(0.8f)});
    const CRef means(corners.GetWeightPointOnlyList(&mesh.geom));
    // Each corner at the point counts once: (0.2 + 0.2 + 0.8) / 3 = 0.4. No face uses point 5,
    // which gets 0.
    EXPECT_FLOAT_EQ(means->GetPoints()[1].weight, 0.4f);
    EXPECT_EQ(means->GetPoints()[5].weight, 0);

    const CRef points(new CWeightChannel);
    float min, max;
    points->GetLimits(min, max);
    // An empty channel has to give defined limits.
    EXPECT_EQ(max, 0);
    for (const float weight : {0.25f, 0.75f, 0.5f}) points->GetWeightPointList()->Add(CWeightPoint(weight));
    // A channel without corner indices already has one weight for each point, so its own list is
    // returned and not a new one.
    EXPECT_EQ(CRef(points->GetWeightPointOnlyList(&mesh.geom)).Get(), points->GetPointList());
    // Stretches the range from 0.25 to 0.75 over 0 to 1, and true turns it around: the smallest
    // weight becomes 1 and the largest 0.
    points->Normalize(true);
    const auto weights = points->GetWeightPointList()->GetPoints();
    EXPECT_EQ(weights[0].weight, 1);
    EXPECT_EQ(weights[1].weight, 0);
    EXPECT_EQ(weights[2].weight, 0.5f);
}

TEST(PointNormalChannel, GroupsFacesByAngle) {
    CMesh mesh = MakeCube();
    CPointNormalChannel& channel = *mesh.channels->GetPointNormalChannel();
    // The angle is in radians. The sides of the cube meet at 1.57, so with 1 each keeps its own
    // normal and all eight points are split.
    channel.InitNormals(&mesh.geom, 1);
    EXPECT_EQ(channel.GetNormalVectorList()->GetSize(), 6);
    EXPECT_EQ(mesh.PointsWith(POINT_SMOOTH_SPLIT).size(), 8u);
    channel.PrepareSmoothing(&mesh.geom, nullptr);
    unsigned kind;
    // The second argument is a mesh point and not a corner number: 4 is a point of face 1, though
    // a quadrangle has no corner 4. Point 0 is not in that face, so the next call finds nothing.
    EXPECT_EQ(*channel.GetSmoothNormalByIndex(1, 4, &kind), (C3DTVector<float>(0, 0, 1)));
    EXPECT_EQ(kind, 9u);
    EXPECT_EQ(channel.GetSmoothNormalByIndex(1, 0, &kind), nullptr);
    EXPECT_EQ(kind, 0u);

    // Another angle is enough to have the normals computed again, without a call to Invalidate().
    // With 2 the sides join, and one normal for each point remains.
    channel.InitNormals(&mesh.geom, 2);
    EXPECT_EQ(channel.GetNormalVectorList()->GetSize(), 8);
    EXPECT_TRUE(mesh.PointsWith(POINT_SMOOTH_SPLIT).empty());
    const C3DTVector<float> corner = *channel.GetSmoothNormalByIndex(1, 4);
    // Point 4 lies at (0, 0, 1), where the sides that face -x, -y and +z meet, and their normals
    // have equal shares in the result.
    EXPECT_NEAR(Distance(corner, C3DTVector<float>(-1, -1, 1) / std::sqrt(3.0)), 0, 1e-6);

    // Nothing is computed again until the channel is out of date.
    channel.GetNormalVectorList()->GetPoints()[0] = {5, 5, 5};
    // Same mesh and same angle, so the overwritten normal has to survive this call.
    channel.InitNormals(&mesh.geom, 2);
    EXPECT_EQ(channel.GetNormalVectorList()->GetPoints()[0].x, 5);
    mesh.channels->Invalidate(CHANNEL_POINT_NORMAL);
    channel.InitNormals(&mesh.geom, 2);
    // Every computed normal here has components of about 0.58 in size, so a value below 1 shows
    // that the 5 has been replaced.
    EXPECT_LT(channel.GetNormalVectorList()->GetPoints()[0].x, 1);
}

TEST(PointNormalChannel, FlatRegionsShareOneNormal) {
    CRef<CFaceList> grid;
    CRef<C3DPointList> points;
    MakeGrid(200, grid, points);
    // MakeGrid() fills a plain CFaceList, so the mesh builds its C3DFaceList from the corners. The
    // points are shared with the grid.
    CMesh mesh(GetCorners(*grid), points);
    CPointNormalChannel& channel = *mesh.channels->GetPointNormalChannel();
    channel.InitNormals(&mesh.geom, 0.5f);
    // All 201 x 201 points refer to a single stored normal, not to one each.
    EXPECT_EQ(channel.GetNormalVectorList()->GetSize(), 1);
    EXPECT_TRUE(mesh.PointsWith(POINT_SMOOTH_SPLIT).empty());
}

TEST(PointNormalChannel, DegenerateFacesWeighNothing) {
    // Face 1 has no area; its neighbours are flat.
    CMesh mesh({{0, 1, 2}, {2, 1, 4}, {2, 4, 3}},
               MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {.5, .5, 0}}));
    CPointNormalChannel& channel = *mesh.channels->GetPointNormalChannel();
    channel.InitNormals(&mesh.geom, 0.5f);
    // Points 1, 4 and 2 lie on one line, so face 1 has no direction of its own. A single normal in
    // the list shows that it took that of its neighbours and split no point.
    ASSERT_EQ(channel.GetNormalVectorList()->GetSize(), 1);
    EXPECT_EQ(channel.GetNormalVectorList()->GetPoints()[0], (C3DTVector<float>(0, 0, 1)));
}

TEST(SpecNormalChannel, Compares) {
    const CRef channel(new CSpecNormalChannel);
    const C3DTVector<float> up(0, 0, 1), tilted(std::sin(kPi / 18), 0, std::cos(kPi / 18));
    // The vectors are 10 degrees apart. The limits fit a tolerance in parts of a half turn, with
    // 0.05 standing for 9 degrees and 0.06 for 10.8.
    EXPECT_FALSE(channel->Compare(&up, &tilted, 0.05));
    EXPECT_TRUE(channel->Compare(&up, &tilted, 0.06));
    C3DTVector<float> unset, other;
    unset.SetFlag(POINT_UNSET, true);
    // An unset normal does not equal a set one, even at a tolerance of 1. Two unset ones are equal
    // whatever their coordinates are.
    EXPECT_FALSE(channel->Compare(&up, &unset, 1));
    other = unset;
    other.x = 1;
    EXPECT_TRUE(channel->Compare(&unset, &other, 0.01));
}

TEST(SpecNormalChannel, GeneratesMissingNormals) {
    // Runs GenerateNormals() on a new cube and returns the normals that faces 1, 3 and 5 then have
    // at point 7. The three corners start out sharing one unset value, so a result with different
    // normals also needs new values and new corner indices.
    const auto fill = [](unsigned flags, double angle) {
        CMesh mesh = MakeCube();
        C3DTVector<float> given(0, 0, 1), unset;
        unset.SetFlag(POINT_UNSET, true);
        // Point 7 is unset in the three faces around it, face 4 has no normals.
        CSpecNormalChannel& channel =
            mesh.AddNormals({{0, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 0}, {0, 0, 1, 0}, {}, {0, 0, 1, 0}}, {given, unset});
        channel.GenerateNormals(&mesh.geom, flags, angle);
        std::vector<C3DTVector<float>> normals;
        // Point 7 is corner 2 in each of these faces.
        for (const int face : {1, 3, 5})
            normals.push_back(
                channel.GetNormalVectorList()->GetPoints()[channel.GetNormalFaceList()->GetCorners(face)[2]]);
        // Bit 1 alone decides whether the face without normals gets some. Unset values are filled
        // in as soon as bit 1 or bit 2 is given.
        EXPECT_EQ(channel.GetNormalFaceList()->IsValid(4), (flags & 1) != 0);
        EXPECT_EQ(channel.GetNormalVectorList()->GetNumberOfPoints(POINT_UNSET, true), flags & 3 ? 0 : 1);
        return normals;
    };
    using Normals = std::vector<C3DTVector<float>>;
    const Normals flat = {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}};
    EXPECT_EQ(fill(0x6, 1), flat);
    // An angle of 2 would join the sides, as in the smooth case below, but with bit 8 added each
    // face keeps its own direction.
    EXPECT_EQ(fill(0xE, 2), flat);
    EXPECT_EQ(fill(0x7, 1), flat);
    const Normals smooth = fill(0x6, 2);
    EXPECT_NEAR(smooth[0].x, 1 / std::sqrt(3.f), 1e-6);
    EXPECT_EQ(smooth[0], smooth[1]);
    EXPECT_EQ(smooth[1], smooth[2]);
    // With no flags nothing may be filled in; the checks inside fill() test this, so the result is
    // not needed.
    fill(0, 1);
}

TEST(SpecNormalChannel, GeneratesNoNormalFromBehind) {
    // A small face, and a large one that is turned away from it by 120 degrees; both are smooth up to 135.
    CMesh mesh({{0, 1, 2}, {1, 0, 3}},
               MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 10 * std::cos(kPi / 3), 10 * std::sin(kPi / 3)}}));
    CSpecNormalChannel& channel = mesh.AddNormals({{}, {}}, {});
    // Weighted by their areas of 0.5 and 5, the mean of the two normals would be about (0, 0.91,
    // -0.42), which points away from the front of face 0. That face therefore has to keep its own
    // normal, while face 1 may still lean a little towards it.
    channel.GenerateNormals(&mesh.geom, CSpecNormalChannel::GENERATE_EMPTY_FACES | CSpecNormalChannel::GENERATE_SHARED,
                            0.75 * kPi);
    const auto getNormal = [&](size_t face) {
        return channel.GetNormalVectorList()->GetPoints()[channel.GetNormalFaceList()->GetCorners(face)[0]];
    };
    EXPECT_EQ(getNormal(0), (C3DTVector<float>(0, 0, 1)));
    EXPECT_LT(getNormal(1).z, -0.4f);
}

TEST(SpecNormalChannel, MarksBreaks) {
    const C3DTVector<float> up(0, 0, 1), tilted(std::sin(kPi / 9), 0, std::cos(kPi / 9));
    C3DTVector<float> unset;
    unset.SetFlag(POINT_UNSET, true);
    // The two normals are 20 degrees apart and the limit is 10. Unlike a colour, a normal that
    // changes at point 0 marks that point alone, yet the edge 1-2 still counts as a frontier. An
    // unset corner or a face without normals is a break against any neighbour that has one.
    const struct {
        const char* name;
        Corners normals;
        Ints marked;
        bool isFrontier;
    } cases[] = {
        {"smooth", {{0, 0, 0}, {0, 0, 0}}, {}, false},
        {"a normal for each face", {{0, 0, 0}, {1, 1, 1}}, {1, 2}, true},
        {"a change within a face", {{1, 0, 0}, {0, 0, 0}}, {0}, true},
        {"one corner unset", {{0, 2, 0}, {0, 0, 0}}, {1}, true},
        {"one face without normals", {{0, 0, 0}, {}}, {1, 2}, true},
    };
    for (const auto& c : cases) {
        CMesh mesh = MakeSquare();
        CSpecNormalChannel& channel = mesh.AddNormals(c.normals, {up, tilted, unset});
        channel.InitNormalBreakFlag(&mesh.geom, kPi / 18, true);
        EXPECT_EQ(mesh.PointsWith(POINT_NORMAL_BREAK), c.marked) << c.name;
        EXPECT_EQ(channel.IsNormalFrontier(&mesh.geom, kPi / 18, {1, 2}, 0, 1), c.isFrontier) << c.name;
    }
}

TEST(SpecNormalChannel, NormalizeUnsetsZeroVectors) {
    CMesh mesh = MakeSquare();
    CSpecNormalChannel& some = mesh.AddNormals({{0, 0, 0}, {1, 1, 1}}, {{0, 0, 5}, {0, 0, 0}});
    // A zero vector cannot be scaled to length 1, so it becomes unset, and face 1, which uses
    // nothing else, is left without values. The call succeeds because one usable normal remains.
    EXPECT_TRUE(some.Normalize());
    EXPECT_EQ(some.GetNormalVectorList()->GetPoints()[0].z, 1);
    EXPECT_FALSE(some.GetNormalFaceList()->IsValid(1));
    CSpecNormalChannel& none = mesh.AddNormals({{0, 0, 0}, {0, 0, 0}}, {{0, 0, 0}});
    // With no usable normal left, the call fails and marks the whole channel invalid.
    EXPECT_FALSE(none.Normalize());
    EXPECT_TRUE(none.IsFlagSet(CHANNEL_INVALID));
}

TEST(DependentChannels, FindsChannels) {
    const CRef set(new CDependentChannels);
    EXPECT_EQ(set->AddChannel(nullptr), -1);
    auto *invalid = new CUVWChannel(1), *uv = new CUVWChannel(2), *last = new CUVWChannel(3);
    auto* colors = new CVCChannel(2);
    for (CChannel* channel : std::initializer_list<CChannel*>{invalid, uv, colors, last}) set->AddChannel(channel);
    invalid->SetFlag(CHANNEL_INVALID, true);
    // Without a type the first channel with the id wins. The texture and the colour channel share
    // id 2, so a type is needed to reach the second.
    EXPECT_EQ(set->GetChannelByID(2, CHANNEL_NONE), uv);
    EXPECT_EQ(set->GetChannelByID(2, CHANNEL_VC), colors);
    EXPECT_EQ(set->GetChannelByID(3, CHANNEL_VC), nullptr);
    // With true the invalid channels are passed over in counting. This works together with a type
    // only: the next call gives none and gets the invalid channel.
    EXPECT_EQ(set->GetChannelByIndex(0, CHANNEL_UVW, true), uv);
    EXPECT_EQ(set->GetChannelByIndex(0, 0, true), invalid);
    EXPECT_EQ(set->GetChannelByIndex(4, 0, false), nullptr);
    // The index counts channels of the given type, so the colours in between do not matter: 2 with
    // the invalid channel, 1 without it.
    EXPECT_EQ(set->GetChannelIndex(3, CHANNEL_UVW, false), 2);
    EXPECT_EQ(set->GetChannelIndex(3, CHANNEL_UVW, true), 1);
    EXPECT_EQ(set->GetChannelIndex(1, CHANNEL_UVW, true), -1);
    CUVWFaceList* faces;
    CUVWPointList* points;
    EXPECT_EQ(set->GetUVWChannelByIndex(1, faces, points), last);
    EXPECT_EQ(points, last->GetUVWPointList());

    // Creates the channel on the first call, which makes five, and returns the same one
    // afterwards.
    CFaceNormalChannel* normals = set->GetFaceNormalChannel();
    EXPECT_EQ(set->GetSize(), 5);
    EXPECT_EQ(set->GetFaceNormalChannel(), normals);
    // Removes just the first match, so the colours with the same id are still there.
    set->RemoveChannelByID(2, CDependentChannels::kAllTypes);
    EXPECT_EQ(set->GetChannelByID(2, CHANNEL_NONE), colors);
    // Takes the channels of these types that do not have the flag, here the colours and the last
    // texture channel. The invalid one and the face normals stay.
    EXPECT_EQ(set->RemoveChannels(CHANNEL_UVW | CHANNEL_VC, CHANNEL_INVALID, false), 2);
    EXPECT_EQ(set->GetSize(), 2);
}

TEST(DependentChannels, CopiesAndShares) {
    CMesh mesh = MakeSquare();
    const CUVWChannel& uv = mesh.AddUV({{0, 0, 0}, {0, 0, 0}}, {{1, 2, 3}});
    mesh.channels->GetPointNormalChannel();
    using Set = CDependentChannels;

    const CRef copies(new Set), shared(new Set);
    // The derived point normals are left out, so one of the two channels is copied, as a new
    // object with the old id.
    EXPECT_EQ(copies->CopyChannels(*mesh.channels, Set::kAllTypes, Set::COPY_ID | Set::COPY_SKIP_DERIVED), 1);
    EXPECT_NE(copies->GetAt(0), &uv);
    EXPECT_EQ(copies->GetAt(0)->GetChannelID(), uv.GetChannelID());
    EXPECT_EQ(GetCorners(*copies->GetAt(0)->GetFaceList()), GetCorners(*uv.GetFaceList()));
    // Without COPY_ID the copy draws an id of its own, and without the lists it starts empty.
    EXPECT_EQ(copies->CopyChannels(*mesh.channels, CHANNEL_UVW, Set::COPY_APPEND | Set::COPY_NO_LISTS), 1);
    EXPECT_EQ(copies->GetAt(1)->GetPointList()->GetSize(), 0);
    EXPECT_NE(copies->GetAt(1)->GetChannelID(), uv.GetChannelID());
    // Unless COPY_APPEND is given, the set is emptied first, so copying no types clears it.
    EXPECT_EQ(copies->CopyChannels(*mesh.channels, 0, 0), 0);
    EXPECT_EQ(copies->GetSize(), 0);

    EXPECT_EQ(shared->CopyChannels(*mesh.channels, Set::kAllTypes, Set::COPY_SHARE), 2);
    EXPECT_EQ(shared->GetAt(0), &uv);
    mesh.channels->RemoveAll();
    // The channel outlives the set it came from, and the shared set is now its one holder.
    EXPECT_EQ(shared->GetAt(0)->GetRefCount(), 1);
}

TEST(DependentChannels, StreamsKeepWhatCannotBeComputed) {
    CMesh mesh = MakeSquare();
    mesh.AddUV({{0, 1, 2}, {2, 1, 0}}, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}).GetCustomData().SetInt("NAME"_4cc, 5);
    mesh.channels->GetPointNormalChannel();
    mesh.AddColors({{0, 1, 0}, {}}, {CVCPoint(CRGBColor{1, 2, 3, 4}), CVCPoint()});
    mesh.AddNormals({{0, 0, 0}, {0, 0, 0}}, {{0, 0, 1}});
    mesh.channels->AddChannel(new CWeightChannel(55));
    mesh.channels->AddChannel(new CWeightChannel(56, false));

    const std::vector<std::byte> bytes = Store(*mesh.channels);
    const CRef loaded(new CDependentChannels);
    Load(*loaded, bytes);
    // Six channels went in. The colours now come second, although the point normals stood before
    // them in the mesh.
    ASSERT_EQ(loaded->GetSize(), 5);
    int32_t name;
    EXPECT_TRUE(loaded->GetAt(0)->GetCustomData().GetInt("NAME"_4cc, name));
    EXPECT_EQ(static_cast<CUVWChannel*>(loaded->GetAt(0))->GetUVWPointList()->GetPoints()[1], CUVWPoint(4, 5, 6));
    EXPECT_EQ(GetCorners(*loaded->GetAt(0)->GetFaceList()), (Corners{{0, 1, 2}, {2, 1, 0}}));
    EXPECT_EQ(static_cast<CVCChannel*>(loaded->GetAt(1))->GetVCPointList()->GetPoints()[0].color,
              (CRGBColor{1, 2, 3, 4}));
    EXPECT_FALSE(loaded->GetAt(1)->GetFaceList()->IsValid(1));
    EXPECT_TRUE(loaded->GetAt(2)->IsFlagSet(CHANNEL_TO_RECOMPUTE));
    EXPECT_EQ(loaded->GetAt(3)->GetFaceList(), nullptr);
    // Storing the loaded set must give the same bytes, which also covers whatever the checks above
    // do not look at.
    EXPECT_EQ(Store(*loaded), bytes);
    LoadDamaged<CDependentChannels>(bytes);
}

TEST(DependentChannels, MarksAllBreaksAtOnce) {
    CMesh mesh = MakeSquare();
    // Without a channel to look at there is nothing to mark.
    EXPECT_FALSE(mesh.channels->InitBreakFlags(&mesh.geom));
    mesh.AddUV({{0, 1, 2}, {2, 0, 0}}, {{1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    mesh.AddColors({{0, 0, 0}, {0, 1, 0}}, {CVCPoint(), CVCPoint(CRGBColor{9, 9, 9, 255})});
    mesh.AddNormals({{0, 0, 0}, {0, 0, 1}}, {{0, 0, 1}, {1, 0, 0}});
    EXPECT_TRUE(mesh.channels->InitBreakFlags(&mesh.geom));
    // At point 1 the faces use values 1 and 0, at point 2 both use value 2, so only the first is a
    // seam.
    EXPECT_EQ(mesh.PointsWith(POINT_UV_SEAM), (Ints{1}));
    // Only face 1 has another colour, at point 1. The change runs along its edges to 2 and 3, so
    // these are marked as well.
    EXPECT_EQ(mesh.PointsWith(POINT_VC_BOUNDARY), (Ints{1, 2, 3}));
    EXPECT_EQ(mesh.PointsWith(POINT_NORMAL_BREAK), (Ints{1, 3}));
}
