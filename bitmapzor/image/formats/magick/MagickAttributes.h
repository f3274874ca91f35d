#pragma once

namespace Magick {
class Image;
}
class CLayerBitmap;

/// Makes attributes of what ImageMagick knows about an image that it read from a file of that class.
void InheritFromMagickImage(CLayerBitmap& image, const Magick::Image& source, unsigned fileClass);

/// The way back, for an image about to be written.
void InheritFromLayerBitmap(Magick::Image& target, const CLayerBitmap& image);
