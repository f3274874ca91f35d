#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// A thumbnail shows the photograph as it was taken, and file managers go on showing it when the picture has changed.
// Other data that programs leave beside the pixels go on telling how it was, too.

/// `segment`: from "Exif\0\0" on.
void RemoveExifThumbnail(std::string& segment);
/// What the resources of Photoshop tell of a picture, beside its own thumbnail, profile and Exif data.
enum PhotoshopResource : uint16_t {
    PHOTOSHOP_OLD_THUMBNAIL = 1033,
    PHOTOSHOP_THUMBNAIL = 1036,
    PHOTOSHOP_COLOR_PROFILE = 1039,
    PHOTOSHOP_EXIF = 1058,
};
/// `resources`: a list of "8BIM" blocks.
void RemovePhotoshopResources(std::string& resources, std::initializer_list<PhotoshopResource> which);
/// Where XMP data have the digit that is the orientation; `npos` without one.
size_t FindXmpOrientation(std::string_view xmp);
