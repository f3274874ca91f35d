#pragma once

#include "bitmapzor/image/exif/ExifTags.h"

#include <bit>
#include <functional>
#include <span>

/// The field types of TIFF 6.0.
enum class ExifType : uint16_t {
    None,
    Byte,
    Ascii,
    Short,
    Long,
    Rational,
    SByte,
    Undefined,
    SShort,
    SLong,
    SRational,
    Float,
    Double
};

struct ExifEntry {
    ExifTag tag;
    ExifType type;
    uint32_t count;
    std::span<const std::byte> value; ///< in place in the segment
    std::endian order;
    bool ofThumbnail;
};

/// Visits the entries of the TIFF structure that follows "Exif\0\0" in the bytes: those of the picture, then those of
/// its thumbnail. Links are followed, not visited; what lies outside the bytes is passed over, and the work stays in
/// proportion to their number. False when there is no such structure.
bool VisitExifEntries(std::span<const std::byte> segment, const std::function<void(const ExifEntry&)>& visit);
