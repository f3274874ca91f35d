#pragma once

#include <string>
#include <vector>

class CLayerBitmap;

/// What a picture's file has beside the pixels, as a block of bytes: "exif", "iptc", "xmp", "icc", ...
struct ImageProfile {
    std::string name, bytes;
};
/// Those of the picture's attributes that are not empty.
std::vector<ImageProfile> GetProfiles(const CLayerBitmap& image);
void SetProfiles(CLayerBitmap& image, const std::vector<ImageProfile>& profiles);
