#pragma once

#include "3dzor/scene/materials/MaterialMap.h"
#include "formats/cinemaport/Conversions.h"
#include "platform/c4d/Tags.h"

class C3DMaterial;

/// How a picture is laid on: a texture tag says it in a document, the material's maps in a scene.
namespace cinema {

/// What maps have of a texture tag.
struct CMapping {
    MapProjection projection = PROJECTION_UV;
    unsigned uvChannel = 0;
    CMatrix matrix{}; ///< of the points or, for PROJECTION_UV, of their texture coordinates
    C3DTVector<float> tile{1, 1, 1};
    bool onceU = false, onceV = false;

    static CMapping Of(const c4d::Texture& texture, unsigned uvChannel);
    void ApplyTo(C3DMaterial& material) const;
    bool operator==(const CMapping&) const = default;
};

/// The material's first map, by which a tag lays on all of them; null when it has none.
const CMaterialMap* GetLeadingMap(const C3DMaterial& material);
/// Whether a tag can project the material's textures as its maps do: it scales along its own axes, not along those of
/// the object.
bool CanTagProject(const C3DMaterial& material);
/// Whether one tag can say how all maps lie on texture coordinates: alike, and not turned.
bool FitsTextureTag(const C3DMaterial& material);
/// How a texture tag lays the material on; without the link and the restriction.
c4d::Texture ExportMapping(const C3DMaterial& material);

}
