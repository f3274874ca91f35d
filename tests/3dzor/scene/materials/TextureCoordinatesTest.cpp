/*
 * Checks texture coordinates that are computed from a map's projection instead of being stored
 * with the mesh. The first test projects single points; the others let Update fill a cube's
 * channels and then read them. A map made with channel unsigned(-1) has its channel looked up by
 * GetChannelID after Update. The last test also follows these channels through merging,
 * invalidation and removal.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include "3dzor/scene/materials/TextureProjection.h"

#include <gtest/gtest.h>

#include <set>

namespace {

CMaterialMap MakeMap(MapProjection projection, MapAxis axis, float tile = 1) {
    CMaterialMap map(L"a.png", unsigned(-1), MAP_DIFFUSE, projection);
    map.SetAxis(axis);
    if (tile != 1) map.SetTile(0, {tile, tile, 1.0f});
    return map;
}

}

TEST(TextureCoordinates, FollowTheProjection) {
    const struct {
        const char* name;
        CMaterialMap map;
        Position point;
        float u, v;
    } cases[] = {
        {"plane across z", MakeMap(PROJECTION_PLANAR, MAP_AXIS_Z), {-0.5f, 0.25f, 9}, 0, 0.25f},
        {"plane across x", MakeMap(PROJECTION_PLANAR, MAP_AXIS_X), {9, 0.25f, -0.5f}, 0, 0.25f},
        {"cylinder, seam", MakeMap(PROJECTION_CYLINDRICAL, MAP_AXIS_Y), {0, 0.5f, 1}, 1, 0},
        {"cylinder, quarter", MakeMap(PROJECTION_CYLINDRICAL, MAP_AXIS_Y), {-1, 0, 0}, 0.25f, 0.5f},
        {"cylinder, tiled", MakeMap(PROJECTION_CYLINDRICAL, MAP_AXIS_Y, 2), {1, 0, 0}, 1.5f, 0.5f},
        {"sphere, pole", MakeMap(PROJECTION_SPHERICAL, MAP_AXIS_Y), {0, 1, 0}, 1, 0},
        {"sphere, below", MakeMap(PROJECTION_SPHERICAL, MAP_AXIS_Z), {-1, 0, -1}, 0.25f, 0.75f},
        {"sphere, centre", MakeMap(PROJECTION_SPHERICAL, MAP_AXIS_X), {0, 0, 0}, 1, 0.5f},
    };
    for (const auto& c : cases) {
        const CTextureProjection projection(c.map);
        // The coordinate along the axis plays no part for planes, so the 9 drops out. For the
        // tiled cylinder, (1, 0, 0) lies at 0.75 of a turn, and 0.75 * 2 = 1.5. The sphere's
        // centre has no direction at all, yet it must give a definite value, here (1, 0.5).
        const CUVWPoint value = projection.Project(c.point, projection.GetAxis({}));
        EXPECT_NEAR(value.u, c.u, 1e-6) << c.name;
        EXPECT_NEAR(value.v, c.v, 1e-6) << c.name;
    }
}

// The cube's front lies across the seam; its lid would have its own seam at any turn.
TEST(TextureCoordinates, DoNotSmearAcrossTheSeam) {
    for (const MapProjection projection : {PROJECTION_CYLINDRICAL, PROJECTION_SPHERICAL})
        for (const float tile : {1.0f, 3.0f}) {
            const CRef<C3DScene> scene(new C3DScene);
            C3DMaterial* label = scene->CreateNewMaterial();
            CMaterialMap* map = label->AddMaterialMap(L"a.png", unsigned(-1), MAP_DIFFUSE, projection);
            map->SetAxis(MAP_AXIS_Z);
            if (tile != 1) map->SetTile(0, {tile, 1.0f, 1.0f});
            C3DSceneNode* node = CreateCube({}, 1, 1, 1, false, label->GetMaterialID(), 0);
            scene->AddNode(nullptr, node);
            C3DGeomObject& cube = *node->GetGeomObject();
            // Update makes the projected channel, so the lookup below has to come after it.
            cube.Update(scene.Get());
            const auto* texture = static_cast<CUVWChannel*>(cube.GetChannelByID(map->GetChannelID(), CHANNEL_UVW));
            ASSERT_TRUE(texture);
            int sides = 0;
            for (int face = 0; face < 6; face++) {
                std::set<float> heights, turns;
                for (const int point : std::as_const(*cube.GetFaceList()).GetCorners(face))
                    heights.insert(cube.GetPointList()->GetPoints()[point].z);
                for (const int value : std::as_const(*texture->GetUVWFaceList()).GetCorners(face))
                    turns.insert(texture->GetUVWPointList()->GetPoints()[value].u);
                // The lid and the bottom have their four corners at one z and are left out, as
                // they surround the axis. The four sides remain.
                if (heights.size() == 1) continue;
                sides++;
                // A side covers a quarter turn, so u spans 0.25 with tile 1 and 0.75 with tile 3.
                // On the side across the seam, corners left at 0.875 and 0.125 would span 0.75
                // with tile 1 and squeeze most of the picture into it.
                EXPECT_NEAR(*turns.rbegin() - *turns.begin(), tile / 4, 1e-5) << projection << " face " << face;
            }
            EXPECT_EQ(sides, 4);
        }
}

TEST(TextureCoordinates, AreMadeForEachMaterialAndMerged) {
    const CRef<C3DScene> scene(new C3DScene);
    C3DMaterial* box = scene->CreateNewMaterial();
    C3DMaterial* plane = scene->CreateNewMaterial();
    CMaterialMap* boxMap = box->AddMaterialMap(L"a.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_CUBIC);
    plane->AddMaterialMap(L"b.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_PLANAR);
    C3DSceneNode* node = CreateCube({}, 1, 1, 1, false, box->GetMaterialID(), 0);
    scene->AddNode(nullptr, node);
    C3DGeomObject& cube = *node->GetGeomObject();
    // This has to precede Update, which makes coordinates for the faces of each map's material.
    // Face 5, the bottom, thus has no valid entry in the box's channel.
    cube.GetFaceList()->GetMaterials()[5] = plane->GetMaterialID();

    cube.Update(scene.Get());
    // Channels are looked up anew after each step, because merging and updating may replace them.
    const auto getTexture = [&](unsigned id) {
        return static_cast<CUVWChannel*>(cube.GetChannelByID(id, CHANNEL_UVW));
    };
    const CUVWChannel* texture = getTexture(boxMap->GetChannelID());
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->GetPointList()->GetSize(), 20); // three sides at the upper corners, two at the lower ones
    EXPECT_FALSE(texture->GetFaceList()->IsValid(5));

    const unsigned global = cube.GlobalizeChannels(scene.Get(), true);
    ASSERT_TRUE(getTexture(global));
    EXPECT_EQ(cube.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), 1);
    // The merged channel holds the box's 20 values and the 4 of the bottom. Merging again has
    // nothing to do and returns the same id.
    EXPECT_EQ(getTexture(global)->GetPointList()->GetSize(), 24);
    EXPECT_EQ(cube.GlobalizeChannels(scene.Get(), true), global);
    // Projected coordinates are made anew after a change, merged ones stay.
    cube.Invalidate(UPDATE_POINTS);
    EXPECT_TRUE(getTexture(global));
    cube.Update(scene.Get());
    EXPECT_TRUE(getTexture(boxMap->GetChannelID()));
    // This removes merged coordinates too, which Invalidate had left in place.
    cube.CleanChannels(CHANNEL_UVW, false);
    EXPECT_EQ(cube.GetChannels()->GetChannelsNumber(CHANNEL_UVW, false), 0);
}
