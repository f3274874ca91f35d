/*
 * Joins a colour bitmap and a mask of equal size into a new RGBA bitmap, which the caller owns.
 */
#include "bitmapzor/image/pixels/TypedBitmaps.h"

rgbaBitmap* rgbaBitmap::CreateRGBABitmap(const rgbBitmap* color, const Bitmap* alpha, bool invert) {
    if (!color || !alpha || !(alpha->GetType() & (BITMAP_G8 | BITMAP_ALPHA))) return nullptr;
    if (color->GetWidth() != alpha->GetWidth() || color->GetHeight() != alpha->GetHeight()) return nullptr;

    auto* result = new rgbaBitmap(color->GetWidth(), color->GetHeight());
    // Equal sizes let both spans run in step. With invert, a mask of 0 becomes an alpha of 255.
    std::ranges::transform(color->GetPixels(), static_cast<const g8Bitmap*>(alpha)->GetPixels(),
                           result->GetPixels().begin(), [=](rgbPixel pixel, g8Pixel mask) {
                               return rgbaPixel{pixel.r, pixel.g, pixel.b, uint8_t(invert ? 255 - mask.g : mask.g)};
                           });
    return result;
}
