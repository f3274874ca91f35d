#pragma once

#include <vector>

class CLayerBitmap;

/// The texts for what the picture has beside its pixels and will lose where only `kept`, a mask of PictureData, stays.
/// Exif data that came without their profile, as from a TIFF file, are for showing alone.
std::vector<unsigned> ListLostData(const CLayerBitmap& image, unsigned kept);
