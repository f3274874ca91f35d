#include "bitmapzor/image/io/LostData.h"

#include "bitmapzor/image/io/2DParser.h"
#include "bitmapzor/image/io/Texts.h"
#include "bitmapzor/image/layers/Profiles.h"

namespace {

bool HasAny(const CLayerBitmap& image, std::initializer_list<uint16_t> exifTags) {
    return std::ranges::any_of(exifTags, [&](uint16_t tag) { return image.HasImageAttribute(ExifAttribute(tag)); });
}

/// Pictures without a profile are taken for sRGB, so that one is no loss.
bool IsUsualColorProfile(std::string_view profile) {
    using namespace std::string_view_literals;
    return profile.find("sRGB"sv) != profile.npos || profile.find("s\0R\0G\0B"sv) != profile.npos;
}

/// Whether it has more than the version of its kind, which programs leave in every file.
bool IsIptcOfPhotographer(std::string_view iptc) {
    constexpr std::string_view kEntry = "\x1C\x02"; // then its number; 0 is the version
    for (size_t at = iptc.find(kEntry); at != iptc.npos; at = iptc.find(kEntry, at + 1))
        if (at + kEntry.size() < iptc.size() && iptc[at + kEntry.size()] != 0) return true;
    return false;
}

/// Most XMP data are what a program noted about its own work.
bool IsXmpOfPhotographer(std::string_view xmp) {
    constexpr std::string_view kTexts[] = {"dc:creator", "dc:description",     "dc:rights",       "dc:subject",
                                           "dc:title",   "photoshop:Headline", "photoshop:Credit"};
    return std::ranges::any_of(kTexts, [=](std::string_view text) { return xmp.find(text) != xmp.npos; });
}

}

std::vector<unsigned> ListLostData(const CLayerBitmap& image, unsigned kept) {
    constexpr uint16_t kDocumentName = 269, kDescription = 270, kMake = 271, kModel = 272, kArtist = 315,
                       kCopyright = 33432, kExposureTime = 33434, kGpsInfo = 34853, kDateTimeOriginal = 36867;
    unsigned present = image.HasImageAttribute(ATTRIBUTE_COMMENT) ? DATA_COMMENT : 0u;
    for (const auto& [name, profile] : GetProfiles(image)) {
        if (name == "exif") present |= DATA_EXIF;
        if (name == "iptc" && IsIptcOfPhotographer(profile)) present |= DATA_IPTC;
        if (name == "xmp" && IsXmpOfPhotographer(profile)) present |= DATA_XMP;
        if ((name == "icc" || name == "icm") && !IsUsualColorProfile(profile)) present |= DATA_COLOR_PROFILE;
    }
    const unsigned lost = present & ~kept, stays = present & kept;
    const bool hasCaption = present & (DATA_IPTC | DATA_XMP) ||
                            (!(stays & DATA_EXIF) && HasAny(image, {kDocumentName, kDescription, kArtist, kCopyright}));
    std::vector<unsigned> texts;
    if (!(stays & DATA_EXIF) && HasAny(image, {kMake, kModel, kExposureTime, kGpsInfo, kDateTimeOriginal}))
        texts.push_back(ImageIoText::kPhotoData);
    if (hasCaption && !(stays & (DATA_IPTC | DATA_XMP))) texts.push_back(ImageIoText::kCaption); // they say the same
    if (lost & DATA_COMMENT) texts.push_back(ImageIoText::kComment);
    if (lost & DATA_COLOR_PROFILE) texts.push_back(ImageIoText::kColorProfile);
    return texts;
}
