#pragma once

#include <string>

// A thumbnail shows the photograph as it was taken, and file managers go on showing it when the picture has changed.

/// `segment`: from "Exif\0\0" on.
void RemoveExifThumbnail(std::string& segment);
/// `resources`: a list of "8BIM" blocks.
void RemovePhotoshopThumbnail(std::string& resources);
