#pragma once

#include "bitmapzor/image/pixels/Pixels.h"

#include <span>
#include <vector>

// Both choose a palette of at most `colors` (2 to 256) entries, and give `indices` one entry for each pixel. They keep
// nothing between calls, so any number may run at once.

/// Heckbert's median cut, with the error diffused in a serpentine; pixels that are near their entry keep it.
std::vector<rgbPixel> QuantizeByMedianCut(std::span<const rgbPixel> pixels, int width, int colors,
                                          std::span<indexedPixel> indices);

/// Wu's cuts of least variance, without dithering.
std::vector<rgbPixel> QuantizeByMoments(std::span<const rgbPixel> pixels, int colors, std::span<indexedPixel> indices);
