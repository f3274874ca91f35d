/*
 * Works out which texts to show about data that a format would drop. `ListLostData` first gathers
 * what the picture has, letting the helpers pass over profiles that say nothing of their own, then
 * compares that with what the format keeps. Captions and photo data get special rules, because the
 * same facts may stand in several places.
 */
#include "bitmapzor/image/io/LostData.h"

#include "bitmapzor/image/io/2DParser.h"
#include "bitmapzor/image/io/Texts.h"
#include "bitmapzor/image/layers/Profiles.h"

#include <lcms2.h>
#include <memory>

namespace {

bool HasAny(const CLayerBitmap& image, std::initializer_list<uint16_t> exifTags) {
    return std::ranges::any_of(exifTags, [&](uint16_t tag) { return image.HasImageAttribute(ExifAttribute(tag)); });
}

/// Whether it has more than the version of its kind, which programs leave in every file.
bool IsIptcOfPhotographer(std::string_view iptc) {
    constexpr std::string_view kEntry = "\x1C\x02"; // then its number; 0 is the version
    // The search goes on after a version entry: 1C 02 00 is passed over, while a following 1C 02
    // 05 gives true. A marker cut off at the very end counts for nothing.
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

bool IsUsualColorProfile(std::string_view profile) {
    constexpr int kSteps = 6, kNearly = 3;
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    const Profile given(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())), cmsCloseProfile),
        usual(cmsCreate_sRGBProfile(), cmsCloseProfile);
    if (!given) return true;
    const bool isGray = cmsGetColorSpace(given.get()) == cmsSigGrayData;
    const std::unique_ptr<void, decltype(&cmsDeleteTransform)> transform(
        cmsCreateTransform(given.get(), isGray ? TYPE_GRAY_8 : TYPE_RGB_8, usual.get(), TYPE_RGB_8,
                           INTENT_RELATIVE_COLORIMETRIC, 0),
        cmsDeleteTransform);
    if (!transform) return false; // of inks
    // Tries 216 colours, every mix of the levels 0, 51, 102, 153, 204 and 255. Number 8 is 2, 1, 0
    // in base 6, lowest digit first, and so the colour 102, 51, 0. A channel may move by 3; a move
    // of 4 makes the profile unusual.
    for (int i = 0; i < kSteps * kSteps * kSteps; i++) {
        const int levels[] = {i % kSteps, i / kSteps % kSteps, i / kSteps / kSteps};
        uint8_t color[3], shown[3];
        std::ranges::transform(levels, color, [](int level) { return uint8_t(level * 255 / (kSteps - 1)); });
        // The transform reads one byte of a gray colour; the other two are set for the comparison
        // with the three channels shown.
        if (isGray) color[1] = color[2] = color[0];
        cmsDoTransform(transform.get(), color, shown, 1);
        for (int c = 0; c < 3; c++)
            if (std::abs(color[c] - shown[c]) > kNearly) return false;
    }
    return true;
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
    // `stays` needs data to be both present and kept. A format that keeps Exif therefore still
    // loses the camera's notes when the picture has them as attributes without a profile.
    const unsigned lost = present & ~kept, stays = present & kept;
    const bool hasCaption = present & (DATA_IPTC | DATA_XMP) ||
                            (!(stays & DATA_EXIF) && HasAny(image, {kDocumentName, kDescription, kArtist, kCopyright}));
    std::vector<unsigned> texts;
    if (!(stays & DATA_EXIF) && HasAny(image, {kMake, kModel, kExposureTime, kGpsInfo, kDateTimeOriginal}))
        texts.push_back(ImageIoText::kPhotoData);
    // One surviving carrier is enough: a picture with IPTC and XMP saved where XMP alone is kept
    // reports no lost caption.
    if (hasCaption && !(stays & (DATA_IPTC | DATA_XMP))) texts.push_back(ImageIoText::kCaption); // they say the same
    if (lost & DATA_COMMENT) texts.push_back(ImageIoText::kComment);
    if (lost & DATA_COLOR_PROFILE) texts.push_back(ImageIoText::kColorProfile);
    return texts;
}
