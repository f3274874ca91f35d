#pragma once

#include <cstdint>

class CLayerBitmap;

/// Stores the known tags of an Exif segment as attributes of the image. Where the photograph and its thumbnail have the
/// same tag, the photograph's counts. False when the bytes hold no Exif header and first directory.
bool ReadExifAttributes(CLayerBitmap& image, const void* segment, uint64_t length);

/// Sets the attribute of the tag of that name, in any letter case, from a text. False without an image or such a tag.
bool SetExifAttributeFromProperty(CLayerBitmap* image, const char* name, const char* value);
