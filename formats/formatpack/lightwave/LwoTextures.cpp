#include "formats/formatpack/lightwave/LwoTextures.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/scene/materials/Material.h"
#include "formats/formatpack/iff/Placement.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "zortools/foundation/files/FilePath.h"

namespace {

constexpr IffAxisOrder kBankHeadingPitch = {2, 1, 0};

/// In the order of LwoProjection.
constexpr MapProjection kProjections[] = {PROJECTION_PLANAR, PROJECTION_CYLINDRICAL, PROJECTION_SPHERICAL,
                                          PROJECTION_CUBIC,  PROJECTION_NONE,        PROJECTION_UV};

}

void AddLwoTexture(C3DMaterial& material, const LwoTexture& texture, std::string_view image, unsigned uvChannel) {
    CString path = ToSlashedPath(FromNarrowText(image));
    if (path.Find(L':') < 0 && fileIsPathRelative(path)) path = L"./" + path;
    const MapProjection projection = texture.projection <= LWO_UV ? kProjections[texture.projection] : PROJECTION_NONE;
    CMaterialMap* map = material.AddMaterialMap(path, projection == PROJECTION_UV ? uvChannel : CChannel::kNewID,
                                                MAP_DIFFUSE, projection);
    if (projection == PROJECTION_UV) return; // those coordinates are used as they are
    const auto [heading, pitch, bank] = texture.rotation;
    const auto [x, y, z] = texture.centre;
    const IffVector& size = texture.size;
    TexturePlacement{GetRotationQuaternion({pitch, -heading, bank}, kBankHeadingPitch),
                     {-x, -y, -z},
                     {GetReciprocal(size[0]), GetReciprocal(size[1]), GetReciprocal(size[2])}}
        .ApplyTo(*map);
    map->SetTile(0, {texture.widthRepeats, texture.heightRepeats, 0});
    map->SetAxis(texture.axis <= MAP_AXIS_Z ? MapAxis(texture.axis) : MAP_AXIS_X);
}

LwoTexture ToLwoTexture(const CMaterialMap& map) {
    LwoTexture texture;
    const auto found = std::ranges::find(kProjections, map.GetProjection());
    if (found != std::end(kProjections) && *found != PROJECTION_NONE)
        texture.projection = uint16_t(found - kProjections);
    texture.axis = uint16_t(map.GetAxis());
    C3DTVector<float> tile;
    map.GetTile(0, tile);
    texture.widthRepeats = tile.x;
    texture.heightRepeats = tile.y;

    const auto [rotation, translation, scale] = TexturePlacement::Of(map);
    const IffVector angles = GetRotationAngles(rotation, kBankHeadingPitch);
    texture.rotation = {0 - angles[1], angles[0], angles[2]};
    texture.centre = {0 - translation.x, 0 - translation.y, 0 - translation.z};
    texture.size = {GetReciprocal(scale.x), GetReciprocal(scale.y), GetReciprocal(scale.z)};
    return texture;
}

std::string ToLwoPath(CString path) {
    path.Replace(L":/", L":");
    while (path.Find(L"./") == 0) path.Delete(0, 2);
    return ToUtf8(path);
}
