#pragma once

#include "bitmapzor/image/magick/MagickBitmap.h"

#include <span>

// ImageMagick's readers and writers take some formats otherwise than other programs do.

/// Whether the colours of this file may be those of a picture that was laid on white. ImageMagick would take the white
/// from all such files.
bool MayLieOnWhite(const std::string& format, std::span<const std::byte> file);
/// The file as ImageMagick understands it; empty when it does as it is.
std::vector<std::byte> MendFile(const std::string& format, std::span<const std::byte> file);
/// Gives pictures that were just decoded the colours, rows and data that their file means.
void MendDecoded(std::vector<Magick::Image>& images, const std::string& format, std::span<const std::byte> file);

/// ImageMagick writes no larger icons.
inline constexpr CSize kLargestIcon(256, 256);
/// Of wider ones, other programs cannot read the colours.
inline constexpr CSize kLargestPict(4095, 0);
/// Short rows lie there as they are, but ImageMagick takes and writes them for runs.
inline constexpr int kNarrowestPict = 8;

/// Changes what would make ImageMagick write a file that is read otherwise, or not at all.
void AvoidWriterFaults(Magick::Image& image, const std::string& format);
/// A JPEG file has no other place for the orientation, and ImageMagick writes it only where there is Exif data already.
void KeepOrientation(Magick::Image& image);
