#pragma once

#include "zortools/foundation/graphics/RGBColor.h"

#include <memory>
#include <vector>

class C3DScene;
class CMaterialMap;

/// The picture of a material, top row first; an alpha of 255 is opaque.
struct CDrawTexture {
    int width = 0, height = 0;
    bool hasAlpha = false;
    std::vector<CRGBColor> pixels;
};

/// The map's picture, no larger than a graphics card takes; null when it can't be read.
std::shared_ptr<const CDrawTexture> ReadDrawTexture(const C3DScene& scene, const CMaterialMap& map);
