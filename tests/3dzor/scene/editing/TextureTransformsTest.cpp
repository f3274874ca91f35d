/*
 * Checks that scale, shift and turn of textures go into the texture coordinates when a scene is
 * prepared for export, and that the picture still lies the same on the mesh. A square of two
 * triangles gets one material for each half, with textures that lie differently. GetPlaces works
 * out where the corners fall in their pictures, for the source and for the scene that InitExport
 * returns, and the two lists must agree. The source itself has to stay unchanged.
 */
#include "3dzor/scene/editing/TextureTransforms.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr unsigned kChannel = 77;

// How a texture lies on the mesh, and the ID of the coordinates it uses.
struct CLie {
    MapType type;
    C3DTVector<float> scale, offset;
    float angle;
    unsigned channel = kChannel;
};

// Sets three keys at time 0 even where the values change nothing. Their absence after the export
// thus shows that the transform was really taken out.
void AddTexture(C3DMaterial& material, const CLie& lie) {
    CMaterialMap& map = *material.AddMaterialMap(L"a.png", lie.channel, lie.type, PROJECTION_UV);
    map.SetScale(0, lie.scale);
    map.SetTranslation(0, lie.offset);
    map.SetRotation(0, CQuaternion({0, 0, 1}, lie.angle));
}

/// Where in its picture every corner of the scene's only mesh lies, with all textures of its material. Whole pictures
/// don't count.
std::vector<std::pair<float, float>> GetPlaces(const C3DScene& scene, MapType last) {
    std::vector<std::pair<float, float>> places;
    C3DGeomObject* const object = WalkGeometry(scene, OBJECT_POLYGON).begin()->object;
    for (int face = 0; face < object->GetFaceNbr(); face++)
        for (const auto* map : WalkMaps(*scene.GetMaterialByID(object->GetFaceList()->GetMaterials()[face]))) {
            // Relies on the order of the map types: those after `last` are left out of the
            // comparison.
            if (map->GetType() > last) continue;
            const CChannel* channel = object->GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
            // A map may name coordinates that the mesh lacks. The first set stands in for them, in
            // both scenes alike.
            if (!channel) channel = object->GetChannelByIndex(0, CHANNEL_UVW);
            for (const int corner : std::as_const(*channel->GetFaceList()).GetCorners(size_t(face))) {
                const auto& value = *static_cast<const CUVWChannel*>(channel)->GetUVWPointList()->ElementAt(corner);
                const Position place(Position(value.u, value.v, 0), GetTextureMatrix(*map, 0));
                // Keeps the part after the point, rounded to four places. The small shift before
                // rounding down makes 0.99999 and 2.00001 both come out as 0, so that rounding
                // errors at a picture's edge don't count as a difference.
                const auto getPart = [](float x) { return std::round((x - std::floor(x + 1e-4f)) * 1e4f) / 1e4f; };
                places.emplace_back(getPart(place.x), getPart(place.y));
            }
        }
    return places;
}

}

TEST(TextureTransforms, ComeInTheCoordinatesWhereTheWriterHasNoPlaceForThem) {
    constexpr float kTurn = float(std::numbers::pi / 6);
    const CLie plain{MAP_DIFFUSE, {1, 1, 1}, {0, 0, 0}, 0}, turned{MAP_DIFFUSE, {2, 3, 0}, {0.25f, 0.5f, 0}, kTurn},
        bumps{MAP_BUMP, {4, 4, 1}, {0, 0, 0}, 0};
    const struct {
        const char* name;
        std::vector<CLie> upper, lower; // textures of the two halves
        unsigned flags;
        MapType last; // of those that still lie as they did
        // Sets of coordinates after the export. Bumps scaled unlike the diffuse texture need a
        // second one.
        int channels;
        // Values in the first set. The halves share two corners, so 4 are enough while both lie
        // alike. Where they differ, the shared corners need a value for each half, which makes 3 +
        // 3 = 6.
        size_t values;
    } cases[] = {
        {"nothing to do", {plain}, {plain}, 0, MAP_BUMP, 1, 4},
        {"by whole pictures", {{MAP_DIFFUSE, {1, 1, 0}, {0, -1, 0}, 0}}, {plain}, 0, MAP_BUMP, 1, 4},
        {"one material of two", {turned}, {plain}, 0, MAP_BUMP, 1, 6},
        {"bumps apart", {turned, bumps}, {plain, bumps}, 0, MAP_BUMP, 2, 6},
        {"bumps with coordinates of their own",
         {turned, {MAP_BUMP, {4, 4, 1}, {0, 0, 0}, 0, kChannel + 1}},
         {plain},
         0,
         MAP_BUMP,
         2,
         6},
        {"one set for all", {turned, bumps}, {plain}, EXPORT_GLOBAL_CHANNELS, MAP_DIFFUSE, 1, 6},
    };
    for (const auto& c : cases) {
        const CRef<C3DScene> scene(new C3DScene);
        C3DGeomObject* square = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
        AddNode(*scene, nullptr, square, L"Square");
        for (const auto* lies : {&c.upper, &c.lower}) {
            C3DMaterial& material = *scene->CreateNewMaterial();
            material.SetName(lies == &c.upper ? L"upper" : L"lower");
            for (const CLie& lie : *lies) AddTexture(material, lie);
            square->GetFaceList()->GetMaterials()[lies == &c.upper ? 0 : 1] = material.GetMaterialID();
        }
        // Only the case whose bumps use the next ID gets a second set. Its v is shifted by a half,
        // so reading the wrong set would give other places.
        for (int i = 0; i < (c.upper.back().channel == kChannel ? 1 : 2); i++) {
            auto* channel = new CUVWChannel(kChannel + unsigned(i));
            *static_cast<CFaceList*>(channel->GetFaceList()) = *square->GetFaceList();
            for (const auto& [u, v] : {std::pair(0.0f, 0.0f), {0.7f, 0.1f}, {1.0f, 0.9f}, {0.2f, 1.0f}})
                channel->GetUVWPointList()->Add({u, v + float(i) / 2, 0});
            square->AddChannel(channel);
        }
        const std::string before = CSceneDescription::Of(*scene);

        CSceneExportOptions options(c.flags);
        const C3DScene& written = *scene->InitExport(options);
        EXPECT_EQ(GetPlaces(written, c.last), GetPlaces(*scene, c.last)) << c.name;
        EXPECT_EQ(CSceneDescription::Of(*scene), before) << c.name;
        const C3DGeomObject& mesh = *static_cast<C3DSceneNode*>(written.GetChildNode())->GetGeomObject();
        EXPECT_EQ(mesh.GetChannels()->GetChannelsNumber(CHANNEL_UVW, true), c.channels) << c.name;
        EXPECT_EQ(size_t(mesh.GetChannelByIndex(0, CHANNEL_UVW)->GetPointList()->GetSize()), c.values) << c.name;
        // The transform is in the coordinates now. If keys remained on the maps, it would be
        // applied twice.
        for (const C3DMaterial* material : WalkMaterials(written))
            EXPECT_EQ(material->GetDiffuseMaps()->GetKeyNbr(), 0) << c.name;
        // A loss is reported exactly where the bumps have to give up their own placement, because
        // one set must serve all textures.
        EXPECT_EQ(options.m_losses.GetSentence(false).IsEmpty(), c.last == MAP_BUMP) << c.name;

        // A writer that can store transforms asks to keep them, and then the keys stay on the map.
        CSceneExportOptions keeping;
        keeping.m_keepsTextureTransforms = true;
        const C3DMaterial* upper =
            scene->InitExport(keeping)->GetMaterialByID(square->GetFaceList()->GetMaterials()[0]);
        EXPECT_GT(upper->GetDiffuseMaps()->GetKeyNbr(), 0) << c.name;
    }
}
