/*
 * Changes the colours and opacity of bitmaps through ImageMagick, and makes masks from a key
 * colour. Most methods wrap their operation in a function that ChangeColors runs on an Image;
 * where the library's own call does not do the job, ChangeRows goes over the pixels row by row.
 * Callers give levels from 0 to 255, percentages or fractions, which are scaled to ImageMagick's
 * quantum range on the way. Opacity in these pixels counts transparency, so 0 is opaque.
 */
#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"

using Magick::Image;
using MagickCore::PixelPacket;

namespace {

// Clamps, then drops the fraction: 254.9 gives 254. A value that is not a number fails the
// comparison and gives 0.
uint8_t ToLevel(double value) { return value > 0 ? uint8_t(std::min(value, 255.0)) : 0; }

/// `wholeShare` truncates the colour's share on its own.
void Blend(PixelPacket& pixel, rgbPixel color, double amount, bool wholeShare = false) {
    // The two ways can differ by one level. For own 101, other 51 and amount 0.5, the sum 50.5 +
    // 25.5 gives 76; with the share cut to 25 first, it is 75.5 and gives 75.
    const auto mix = [=](uint8_t own, uint8_t other) {
        return ToLevel(own * (1 - amount) + (wholeShare ? std::trunc(other * amount) : other * amount));
    };
    const rgbPixel own = ToRgb(pixel);
    SetRgb(pixel, {mix(own.r, color.r), mix(own.g, color.g), mix(own.b, color.b)});
}

bool Flood(magickBitmap& bitmap, const CPoint& seed, float fuzz, const ImageChange& fill) {
    // The right and bottom edges are outside, so a seed at x equal to the width is refused before
    // the image is touched.
    if (!CRect(0, 0, bitmap.GetWidth(), bitmap.GetHeight()).PtInRect(seed)) return false;
    return ChangeColors(bitmap, [&](Image& image) {
        // The tolerance is a fraction here: 1 spans the whole quantum range.
        image.colorFuzz(fuzz * kQuantumRange);
        fill(image);
    });
}

}

bool Bitmap::Colorize(uint32_t color, float amount, const g8Bitmap* mask) {
    if (mask && (mask->GetWidth() != m_width || mask->GetHeight() != m_height)) return false;
    return ChangeColors(*this, [=](Image& image) {
        const bool matte = image.matte();
        ChangeRows(image, [=](std::span<PixelPacket> row, int y) {
            const g8Pixel* grays = mask ? mask->GetLine(y) : nullptr;
            for (size_t x = 0; x < row.size(); x++) {
                // The mask takes precedence over the image's own opacity. Its grey counts as
                // transparency: 255 leaves a pixel alone, and 51 with an amount of 0.5 blends (1 -
                // 0.2) * 0.5 = 0.4 of the colour in.
                const uint8_t transparency = grays ? grays[x].g : matte ? NarrowSample(row[x].opacity) : 0;
                Blend(row[x], UnpackColor(color), (1 - transparency / 255.0) * amount, !grays && !matte);
            }
        });
    });
}

bool Bitmap::Contrast(unsigned sharpen) { return ChangeColors(*this, Call(&Image::contrast, sharpen != 0)); }
bool Bitmap::Equalize() { return ChangeColors(*this, &Image::equalize); }

bool Bitmap::Gamma(double gamma) {
    return ChangeColors(*this, [=](Image& image) { image.gamma(gamma); });
}

bool Bitmap::Gamma(double red, double green, double blue) {
    return ChangeColors(*this, [=](Image& image) { image.gamma(red, green, blue); });
}

bool Bitmap::Invert(bool onlyGrays) { return ChangeColors(*this, Call(&Image::negate, onlyGrays)); }

bool Bitmap::Modulate(double luminosityPercent, double saturationPercent, double hue) {
    const auto modulate = [=](PixelPacket& pixel) {
        constexpr double kPercent = 0.010001; // a little more, so that rounding does not darken
        double h, s, l;
        MagickCore::ConvertRGBToHSL(pixel.red, pixel.green, pixel.blue, &h, &s, &l);
        h += hue;
        // Hue is a circle from 0 to 1, so only its fraction counts: 0.9 + 0.3 becomes 0.2, and 0.1
        // - 0.2 becomes 0.9. Saturation and luminosity have ends and are clamped instead.
        MagickCore::ConvertHSLToRGB(h - std::floor(h), std::clamp(s * saturationPercent * kPercent, 0.0, 1.0),
                                    std::clamp(l * luminosityPercent * kPercent, 0.0, 1.0), &pixel.red, &pixel.green,
                                    &pixel.blue);
    };
    return ChangeColors(*this, [=](Image& image) {
        // In an image with a palette it is enough to change the palette entries; SyncImage then
        // carries them over to the pixels. Going over the pixels as well would apply the change
        // twice.
        if (MagickCore::Image* core = image.image(); core->storage_class == MagickCore::PseudoClass) {
            std::ranges::for_each(std::span(core->colormap, core->colors), modulate);
            MagickCore::SyncImage(core);
            return;
        }
        ChangeRows(image, [&](std::span<PixelPacket> row, int y) {
            // Throwing is the way out of the row loop when the progress report asks to stop.
            if (!ReportMagickRow("Modulate/Image", y, int(image.rows()))) throw Magick::Error("stopped");
            std::ranges::for_each(row, modulate);
        });
    });
}

// The factor scales transparency: 0 makes the picture opaque, 1.5 takes a level of 100 to 150, and
// results above 255 stay at 255.
bool Bitmap::ModulateMatte(float factor) {
    return HasAlpha() && ChangeImage(*this, [=](Image& image) {
               ChangeRows(image, [=](std::span<PixelPacket> row, int) {
                   for (PixelPacket& pixel : row)
                       pixel.opacity = WidenSample(ToLevel(NarrowSample(pixel.opacity) * factor));
               });
           });
}

bool Bitmap::Normalize() { return ChangeColors(*this, &Image::normalize); }

bool Bitmap::ReplaceColor(uint32_t from, uint32_t to, unsigned tolerancePercent) {
    return ChangeColors(*this, [=](Image& image) {
        // The image keeps its fuzz as a setting, so the former value is put back for later
        // operations.
        const double fuzz = image.colorFuzz();
        image.colorFuzz(kQuantumRange * tolerancePercent / 100);
        image.opaque(ToMagickColor(from), ToMagickColor(to));
        image.colorFuzz(fuzz);
    });
}

bool Bitmap::Sepia(float thresholdLevel) {
    return ChangeColors(
        *this, [=](Image& image) { Transform(image, MagickCore::SepiaToneImage, thresholdLevel * kQuantaPerLevel); });
}

bool Bitmap::SigmoidalContrast(bool sharpen, double contrast, double midLevel) {
    return ChangeColors(*this,
                        [=](Image& image) { image.sigmoidalContrast(sharpen, contrast, midLevel * kQuantaPerLevel); });
}

bool Bitmap::Solarize(double level) { return ChangeColors(*this, Call(&Image::solarize, level * kQuantaPerLevel)); }

bool Bitmap::Threshold(double level) {
    // Half a level more, so that a grey of just that level is not lifted over it by rounding.
    return ChangeColors(*this, [=](Image& image) { image.threshold((ToLevel(level) + 0.5) * kQuantaPerLevel); });
}

alphaBitmap* Bitmap::ExtractAlpha(uint32_t key, unsigned tolerancePercent) const try {
    if (IsEmpty()) return nullptr;
    // The limit is squared because it is compared with a squared distance. The farthest two
    // colours can be apart is 3 * 255 * 255 = 195075; 10 percent of that distance gives 195075 *
    // 0.01 = 1950.75. At 0 percent only the key colour itself matches.
    const double share = tolerancePercent / 100.0, limit = 3 * 255 * 255 * share * share;
    const auto rgb = As<rgbBitmap>();
    // The caller receives the mask's reference; pixels near the key get 255, all others 0.
    auto* mask = new alphaBitmap(m_width, m_height);
    std::ranges::transform(rgb->GetPixels(), mask->GetPixels().begin(), [=](rgbPixel pixel) {
        return g8Pixel{uint8_t(SquaredDistance(pixel, UnpackColor(key)) <= limit ? 255 : 0)};
    });
    return mask;
} catch (const std::exception&) {
    return nullptr;
}

bool magickBitmap::FillMatte(uint32_t color) {
    return HasAlpha() && ChangeColors(*this, [=](Image& image) {
               ChangeRows(image, [=](std::span<PixelPacket> row, int) {
                   for (PixelPacket& pixel : row)
                       if (pixel.opacity) Blend(pixel, UnpackColor(color), NarrowSample(pixel.opacity) / 255.0);
               });
           });
}

// With `toBorder` the fill spreads until it meets the border colour; otherwise it covers connected
// pixels that resemble the one at the seed, within the tolerance.
bool magickBitmap::Fill(const CPoint& seed, uint32_t color, float fuzz, bool toBorder, uint32_t borderColor) {
    return Flood(*this, seed, fuzz, [&](Image& image) {
        if (toBorder)
            image.floodFillColor(seed.x, seed.y, ToMagickColor(color), ToMagickColor(borderColor), true);
        else
            image.floodFillColor(seed.x, seed.y, ToMagickColor(color));
    });
}

bool magickBitmap::Fill(const CPoint& seed, const Bitmap* texture, float fuzz, bool toBorder, uint32_t borderColor) {
    if (!texture || texture->IsEmpty()) return false;
    return Flood(*this, seed, fuzz, [&](Image& image) {
        // The converted texture is held for the length of the fill, as the call works on the image
        // inside it.
        const auto tile = texture->As<magickBitmap>();
        if (toBorder)
            image.floodFillTexture(seed.x, seed.y, *tile->GetMagickImage(), ToMagickColor(borderColor), true);
        else
            image.floodFillTexture(seed.x, seed.y, *tile->GetMagickImage());
    });
}
