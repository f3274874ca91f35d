#pragma once

#include "bitmapzor/image/pixels/Pixels.h"
#include "zortools/foundation/containers/InstanciatedObject.h"

#include <span>

class Bitmap;

/// Fills a bitmap from another of its size and any storage, as that one looks: depths and coordinates are rendered.
/// With `takeTransparency` an 8-bit grey target receives the alpha of a source that has one, instead of its greys.
void ConvertPixels(const Bitmap& source, Bitmap& target, bool takeTransparency = false);

/// The bitmap itself, or its rendering when it holds depths, coordinates or 16-bit values.
CRef<const Bitmap> GetVisibleForm(const Bitmap& source);

// Conversions meet in rows of 16-bit components, so that each storage needs one way there and one back. A float travels
// as its four bytes. These two serve every storage but ImageMagick's; UV cannot be read, nor a palette written.

void ReadRow(const Bitmap& source, int y, std::span<rgba64Pixel> row);
void WriteRow(std::span<const rgba64Pixel> row, Bitmap& target, int y);
