#pragma once

#include <string_view>
#include <vector>

class CLayerBitmap;

/// Pictures without a profile are taken for sRGB, so one that shows the same colours is no loss, whatever its name. Nor
/// is a damaged one, which programs pass over.
bool IsUsualColorProfile(std::string_view profile);

/// The texts for what the picture has beside its pixels and will lose where only `kept`, a mask of PictureData, stays.
/// Exif data that came without their profile, as from a TIFF file, are for showing alone.
std::vector<unsigned> ListLostData(const CLayerBitmap& image, unsigned kept);
