/*
 * Turns the bitmap of a material map into RGBA pixels ready for the graphics card. It reads
 * through a copy of the map, shrinks a picture with a side longer than 2048 and notes whether any
 * of it lets light through.
 */
#include "3dzor/viewer/render/DrawTexture.h"

#include "3dzor/scene/materials/MaterialMap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"

std::shared_ptr<const CDrawTexture> ReadDrawTexture(const C3DScene& scene, const CMaterialMap& map) {
    constexpr int kLongestSide = 2048;
    CMaterialMap reader = map; // reading would change the names in the scene's own
    Bitmap* const picture = reader.GetBitmap(&scene, {kLongestSide, kLongestSide});
    if (!picture || picture->IsEmpty()) return nullptr;
    const bool hasAlpha = picture->HasAlpha() && !map.IsFlagSet(MAP_IGNORE_ALPHA);
    if (std::max(picture->GetWidth(), picture->GetHeight()) > kLongestSide) {
        picture->InvertAlpha(); // to the way round that scaling knows, and back
        if (!picture->Scale(kLongestSide, kLongestSide, true)) return nullptr;
        picture->InvertAlpha();
    }

    const auto texture = std::make_shared<CDrawTexture>();
    texture->width = picture->GetWidth();
    texture->height = picture->GetHeight();
    const CRef<const rgbaBitmap> pixels = picture->As<rgbaBitmap>();
    texture->pixels.reserve(pixels->GetPixels().size());
    for (const rgbaPixel& pixel : pixels->GetPixels()) {
        texture->pixels.emplace_back(pixel.r, pixel.g, pixel.b, hasAlpha ? pixel.a : 255);
        // Only a pixel below 255 sets it, so a picture whose alpha channel is opaque throughout
        // doesn't send its material to the blended passes.
        texture->hasAlpha |= texture->pixels.back().a < 255;
    }
    return texture;
}
