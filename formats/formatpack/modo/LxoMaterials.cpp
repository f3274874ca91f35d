/*
 * Converts materials between a file's records and the scene, with the placement of one diffuse
 * picture. Placing a texture is the inverse of mapping points into it, so both directions invert
 * the rotation, negate the translation and take reciprocal scales with z mirrored. A change to one
 * of them needs its counterpart in the other, or textures shift when a file is read and saved.
 */
#include "formats/formatpack/modo/LxoMaterials.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/scene/materials/Material.h"
#include "3dzor/scene/materials/TextureProjection.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/iff/SceneTools.h"

namespace {

// The axis order in which ToLxoMaterial gives its angles; when reading, each locator brings its
// own.
constexpr IffAxisOrder kOrderOfLocators = {0, 2, 1};

CRGBColor ToColor(const IffVector& color) { return {color[0], color[1], color[2], 255.f}; }
// A component of 255 is written as 1 and one of 51 as 0.2; alpha is dropped.
IffVector ToVector(const CRGBColor& color) { return {color.r / 255.f, color.g / 255.f, color.b / 255.f}; }
// The conjugate, which is the inverse only for quaternions of length 1.
CQuaternion Invert(const CQuaternion& q) { return {-q.x, -q.y, -q.z, q.w}; }

}

// A name such as asset:wood.png becomes ./wood.png. GetMovedStills uses the same conversion, so
// that its paths match those of the scene's maps.
CString GetLxoPicturePath(std::string_view name) {
    CString path = FromNarrowText(name);
    path.Replace(L"asset:", L"./");
    return ToSlashedPath(path);
}

// A locator places the texture in the world, a map the world in the texture; and points are mirrored in between.

void SetFromLxoMaterial(C3DMaterial& material, const LXtMaterialData& source, unsigned uvChannel) {
    material.SetName(FromNarrowText(source.tagName));
    material.SetFlag(MATERIAL_GLOWS);
    material.SetFlag(MATERIAL_UNTINTED, source.hidesColor);
    material.SetAmbientColor(0, ToColor(source.lumiColor));
    material.SetDiffuseColor(0, ToColor(source.diffColor));
    material.SetSpecularColor(0, ToColor(source.specColor));
    material.SetAmbientFactor(0, source.radiance / kLxoRadiancePerLumen);
    material.SetDiffuseFactor(0, source.diffuseAmount);
    material.SetSpecularFactor(0, source.specularAmount);
    material.SetTransparencyFactor(0, source.transparencyAmount);
    material.SetBumpFactor(0, source.bump);
    material.SetSmoothAngle(0, source.GetSmoothAngle());

    const LXtTextureLocator& locator = source.locator;
    if (CTextureProjection::IsGenerated(locator.projectionType))
        uvChannel = CChannel::kNewID; // stored ones stay as they are
    CMaterialMap* map =
        material.AddMaterialMap(GetLxoPicturePath(source.imageFile), uvChannel, MAP_DIFFUSE, locator.projectionType);
    if (!map) return;
    map->SetFlag(MAP_IGNORE_ALPHA, !source.hasOpacityMap);
    // Relies on the order of the projections: those up to PROJECTION_UV are placed by their
    // repeats alone, the later ones by the locator.
    if (locator.projectionType <= PROJECTION_UV) {
        map->SetScale(0, {locator.wrapU, locator.wrapV, 1});
        // With a wrapV of 3, v becomes 3v - 2, so v = 1 stays at 1.
        return map->SetTranslation(0, {0, 1 - locator.wrapV, 0}); // the picture's bottom stays at the bottom
    }
    map->SetTile(0, {locator.wrapU, locator.wrapV, 0});
    // The cast makes negative values huge, so they fall back to the X axis like those that are too
    // large.
    map->SetAxis(unsigned(locator.projectionAxis) <= MAP_AXIS_Z ? MapAxis(locator.projectionAxis) : MAP_AXIS_X);
    const auto [x, y, z] = locator.transform.position;
    const IffVector& size = locator.transform.scale;
    // A size of (2, 2, 4) gives scales of 0.5, 0.5 and -0.25.
    TexturePlacement{Invert(GetRotationQuaternion(locator.transform.rotation, locator.transform.rotationOrder)),
                     {-x, -y, -z},
                     {GetReciprocal(size[0]), GetReciprocal(size[1]), -GetReciprocal(size[2])}}
        .ApplyTo(*map);
}

LXtMaterial ToLxoMaterial(const C3DMaterial& material, const C3DScene& scene, const CString& fileName) {
    LXtMaterial record{{}, ToVector(material.GetDiffuseColor())};
    record.luminousColor = ToVector(material.GetAmbientColor());
    record.specularColor = ToVector(material.GetSpecularColor());
    record.luminosity = material.IsFlagSet(MATERIAL_GLOWS) ? material.GetAmbientFactor() : 0;
    record.diffuseAmount = material.GetDiffuseFactor();
    record.specularAmount = material.GetSpecularFactor();
    record.transparencyAmount = material.GetTransparencyFactor();
    record.bump = material.GetBumpFactor();
    bool isInherited;
    // An angle that isn't the material's own is left out, and the record keeps its default.
    if (const float angle = material.GetSmoothAngle(0, &isInherited); !isInherited) record.smoothAngle = angle;
    const CMaterialMap* map = material.GetDiffuseMaps();
    if (!map) return record;

    LxoTextureLayerRecord& layer = record.textureLayers.emplace_back();
    layer.fileName = ToUtf8(GetTextureName(scene, *map, fileName));
    // A projection outside the table, negative ones included through the cast, leaves the layer's
    // default.
    if (size_t(map->GetProjection()) < std::size(kLxoProjections))
        layer.projection = kLxoProjections[map->GetProjection()];
    layer.projectionAxis = map->GetAxis();
    C3DTVector<float> tile;
    map->GetTile(0, tile);
    layer.wrapU = tile.x;
    layer.wrapV = tile.y;
    const auto [rotation, translation, scale] = TexturePlacement::Of(*map);
    layer.rotation = GetRotationAngles(Invert(rotation), kOrderOfLocators);
    // Subtracting from 0 gives a plain 0 for 0, where a minus sign would give -0.
    layer.translation = {0 - translation.x, 0 - translation.y, 0 - translation.z};
    // Undoes the scales of reading: a z of -0.25 becomes 4 again.
    layer.scale = {GetReciprocal(scale.x), GetReciprocal(scale.y), -GetReciprocal(scale.z)};
    return record;
}
