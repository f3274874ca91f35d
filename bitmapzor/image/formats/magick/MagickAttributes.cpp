/*
 * Carries what belongs to a picture besides its pixels between ImageMagick and the attributes of a
 * CLayerBitmap. InheritFromMagickImage enters the single values, then the resolution and the
 * profiles with their Exif tags, and last fills in a missing orientation from those tags.
 * InheritFromLayerBitmap goes the other way, leaving ImageMagick's own value in place where an
 * attribute is missing or, for most enumerations, out of range. There the profiles follow the
 * orientation, which they need, and the resolution comes last. Set and Get pack each value into a
 * CTagValue for both directions.
 */
#include "bitmapzor/image/formats/magick/MagickAttributes.h"

#include "bitmapzor/image/exif/ExifReader.h"
#include "bitmapzor/image/exif/ExifTags.h"
#include "bitmapzor/image/exif/Thumbnails.h"
#include "bitmapzor/image/formats/magick/MagickFormats.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/layers/Profiles.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "platform/core/ByteReader.h"

#include <cmath>
#include <optional>
#include <strings.h>

namespace {

using MagickCore::ChromaticityInfo;

// Members are named by pointer, so that reading and writing go through the same table and cannot
// differ in which attribute belongs to which point.
constexpr struct {
    MagickCore::PrimaryInfo ChromaticityInfo::*point;
    uint32_t x, y;
} kPrimaries[] = {
    {&ChromaticityInfo::red_primary, ATTRIBUTE_RED_CHROMA_X, ATTRIBUTE_RED_CHROMA_Y},
    {&ChromaticityInfo::green_primary, ATTRIBUTE_GREEN_CHROMA_X, ATTRIBUTE_GREEN_CHROMA_Y},
    {&ChromaticityInfo::blue_primary, ATTRIBUTE_BLUE_CHROMA_X, ATTRIBUTE_BLUE_CHROMA_Y},
    {&ChromaticityInfo::white_point, ATTRIBUTE_WHITE_CHROMA_X, ATTRIBUTE_WHITE_CHROMA_Y},
};
constexpr std::pair<const char*, uint32_t> kTextProperties[] = {{"comment", ATTRIBUTE_COMMENT},
                                                                {"label", ATTRIBUTE_LABEL}};

/// What TIFF and PNG files say in ways of their own, and the names of the same in Exif.
constexpr std::pair<const char*, const char*> kTextsOfOthers[] = {
    {"tiff:artist", "Artist"}, {"tiff:copyright", "Copyright"},
    {"tiff:make", "Make"},     {"tiff:model", "Model"},
    {"Author", "Artist"},      {"Copyright", "Copyright"},
    {"Title", "DocumentName"}, {"Description", "ImageDescription"}};

// Converts the value to what the setter takes, so enumerations, sizes and doubles can be given as
// they are. The conversion is explicit, so a value that does not fit is changed without a warning.
template <class Parameter, class Value>
void Set(CLayerBitmap& image, uint32_t code, void (CTagValue::*setter)(Parameter), const Value& given) {
    CTagValue value;
    (value.*setter)(static_cast<std::remove_cvref_t<Parameter>>(given));
    image.SetImageAttribute(code, value);
}

// Empty if the image lacks the attribute. The result of FindAttribute is used unchecked, so the
// code must be one that it knows.
std::optional<CTagValue> Get(const CLayerBitmap& image, uint32_t code) {
    CTagValue value;
    if (!image.GetImageAttribute(code, value, FindAttribute(code)->GetValueType())) return std::nullopt;
    return value;
}

/// The bits that each channel needs. Readers of drawings, and of formats that have no depth, name the highest.
size_t GetDepth(const MagickCore::Image& source, unsigned fileClass) {
    constexpr std::string_view kDeepFormats =
        "CIN DCM DPX EXR FITS FTS J2C JNG JP2 JPC MNG PAM PGM PNG PNM PPM PSB PSD PTIF SGI TIF6 TIFF";
    // Outside the list a depth of 16 becomes 8, and a depth of 1 stays 1. A deep format that names
    // more than 8 has its pixels looked through for the depth they really use, which takes time
    // and is therefore tried last.
    if (source.depth <= 8 || !IsAmongClasses(fileClass, kDeepFormats)) return std::min<size_t>(source.depth, 8);
    return MagickCore::GetImageDepth(&source, CMagickErrors());
}

void ReadResolution(CLayerBitmap& image, const MagickCore::Image& source) {
    double x = source.x_resolution, y = source.y_resolution;
    // One missing value is taken from the other: 0 by 300 becomes 300 by 300. If both are missing,
    // both stay below 1 and get the 72 below.
    if (x < 1) x = y;
    if (y < 1) y = x;
    const double scale = source.units == MagickCore::PixelsPerCentimeterResolution ? kCentimetresPerInch : 1;
    // Stored per inch whatever the unit of the file, so 118.11 per centimetre becomes 300. The 72
    // is per inch already and is not scaled.
    Set(image, ATTRIBUTE_RES_X, &CTagValue::SetResolution, x < 1 ? 72 : x * scale);
    Set(image, ATTRIBUTE_RES_Y, &CTagValue::SetResolution, y < 1 ? 72 : y * scale);
}

/// As JPEG files have it, from "Exif\0\0" on. ImageMagick gives that of other files without a header, and puts what it
/// finds among a JPEG's Photoshop resources before it.
std::string TakeExifSegment(std::string_view profile) {
    // The length is given because the header ends in two zero bytes, and a plain literal would
    // stop at the first.
    constexpr std::string_view kHeader("Exif\0\0", 6);
    const size_t header = profile.find(kHeader);
    return header == profile.npos ? std::string(kHeader).append(profile) : std::string(profile.substr(header));
}

/// Among a JPEG's Photoshop resources may be the same profile, and ImageMagick joins the two.
void TakeOneColorProfile(std::string& profiles) {
    constexpr size_t kHeaderSize = 128;
    // A colour profile begins with its own length, as a big-endian number of 32 bits.
    const size_t size = CByteReader(profiles, std::endian::big).U32();
    // Cuts, but never lengthens: if 6000 bytes begin with a length of 3000, the second half goes.
    // A length that is smaller than a header or reaches past the end is not believed, and the
    // bytes stay as they are.
    if (size >= kHeaderSize && size < profiles.size()) profiles.resize(size);
}

void ReadProfiles(CLayerBitmap& image, const MagickCore::Image* source) {
    std::vector<ImageProfile> profiles;
    bool hasExif = false;
    // The position of the walk is kept in the image itself, so it has to be set back before each
    // one.
    MagickCore::ResetImageProfileIterator(source);
    while (const char* name = MagickCore::GetNextImageProfile(source)) {
        const MagickCore::StringInfo* profile = MagickCore::GetImageProfile(source, name);
        if (!profile || profile->length == 0) continue;
        profiles.push_back({name, std::string(reinterpret_cast<const char*>(profile->datum), profile->length)});
        // A reference to the stored copy, so that what is cut or added below also reaches
        // SetProfiles. It holds until the next push_back.
        std::string& bytes = profiles.back().bytes;
        if (strcasecmp(name, "icc") == 0) TakeOneColorProfile(bytes);
        if (strcasecmp(name, "exif") != 0) continue;
        hasExif = true;
        bytes = TakeExifSegment(bytes);
        ReadExifAttributes(image, bytes.data(), bytes.size());
    }
    if (!profiles.empty()) SetProfiles(image, profiles);
    // The Exif profile has given its tags already. The texts and properties below stand in for it
    // where there is none.
    if (hasExif) return;

    // Two properties can lead to one tag, such as "tiff:artist" and "Author". They are entered in
    // the order of the table, and empty texts are passed over.
    for (const auto& [property, tag] : kTextsOfOthers)
        if (const char* text = MagickCore::GetImageProperty(source, property); text && *text)
            SetExifAttributeFromProperty(&image, tag, text);
    // The names are copied before any is looked up, so that the lookups cannot disturb the walk
    // through the same properties.
    std::vector<std::string> properties;
    MagickCore::ResetImagePropertyIterator(source);
    while (const char* name = MagickCore::GetNextImageProperty(source))
        if (strncasecmp(name, "exif:", 5) == 0) properties.emplace_back(name);
    // The tag's name starts after the five characters of the prefix: "exif:Model" is entered as
    // "Model".
    for (const std::string& name : properties)
        if (const char* text = MagickCore::GetImageProperty(source, name.c_str()))
            SetExifAttributeFromProperty(&image, name.c_str() + 5, text);
}

void WriteResolution(MagickCore::Image& target, const CLayerBitmap& image) {
    // Comes first, because inUnits asks the target for its unit. A number above the last known
    // unit is ignored, and the target keeps the unit it has.
    if (const auto unit = Get(image, ATTRIBUTE_RES_UNIT);
        unit && unit->GetUInt() <= MagickCore::PixelsPerCentimeterResolution)
        target.units = MagickCore::ResolutionType(unit->GetUInt());
    const auto x = Get(image, ATTRIBUTE_RES_X), y = Get(image, ATTRIBUTE_RES_Y);
    // Both or neither, so that one new value is not paired with an old one.
    if (!x || !y) return;
    const auto inUnits = [&](double perInch) {
        // Whole numbers per inch, but two decimals per centimetre, where rounding to whole ones
        // would lose too much: 300 per inch is 118.11, and 118 would come back as 299.72.
        if (target.units != MagickCore::PixelsPerCentimeterResolution) return std::round(perInch);
        return std::round(perInch / kCentimetresPerInch * 100) / 100;
    };
    target.x_resolution = inUnits(x->GetResolution());
    target.y_resolution = inUnits(y->GetResolution());
}

/// Whether this is a colour profile of another kind of colours than the image has, since it was converted.
bool IsForOtherColors(const std::string& name, std::string_view profile, const MagickCore::Image& image) {
    if (strcasecmp(name.c_str(), "icc") != 0 && strcasecmp(name.c_str(), "icm") != 0) return false;
    // The kind of colours stands in bytes 16 to 19 of the profile. A shorter one gives an empty
    // text here, where substr would throw if it were asked to start past the end.
    const std::string_view colors = profile.substr(std::min(profile.size(), size_t(16)), 4);
    // CMYK has to agree both ways, while a grey profile needs a grey image. An RGB profile on a
    // grey image is kept.
    return (colors == "CMYK") != (image.colorspace == MagickCore::CMYKColorspace) ||
           (colors == "GRAY" && image.colorspace != MagickCore::GRAYColorspace);
}

void WriteProfiles(Magick::Image& target, const CLayerBitmap& image) {
    const auto orientation = Get(image, ATTRIBUTE_ORIENTATION); // goes with a turn
    // An orientation of 0 was entered as unknown on reading. The target then has 1 all the same,
    // and writing that into the XMP data would claim more than is known.
    const bool isUnknown = orientation && orientation->GetUInt() == 0;
    // Each pair is a copy, so the changes below do not reach the profiles that the image keeps.
    for (auto [name, profile] : GetProfiles(image)) {
        if (IsForOtherColors(name, profile, *target.constImage())) continue;
        if (name == "dpx:user.data") continue; // of Cineon files, whose pixels would not lie where the header says
        if (name == "exif") RemoveExifThumbnail(profile);
        if (name == "8bim") // else ImageMagick takes the old ones out of it again
            RemovePhotoshopResources(
                profile, {PHOTOSHOP_OLD_THUMBNAIL, PHOTOSHOP_THUMBNAIL, PHOTOSHOP_COLOR_PROFILE, PHOTOSHOP_EXIF});
        // The digit must agree with the target, or programs that go by XMP would turn the picture
        // by its former orientation. One character is enough, as the target's orientation is
        // between 1 and 8 here.
        if (const size_t digit = FindXmpOrientation(profile); name == "xmp" && digit != profile.npos && !isUnknown)
            profile[digit] = char('0' + target.constImage()->orientation);
        try {
            target.profile(name, Magick::Blob(profile.data(), profile.size()));
        } catch (const Magick::Error&) {
            // A colour profile is damaged. Programs show such a picture without it, so it can be saved without it.
        }
    }
}

}

void InheritFromMagickImage(CLayerBitmap& image, const Magick::Image& magick, unsigned fileClass) {
    const MagickCore::Image& source = *magick.constImage();
    const auto setNumber = [&](uint32_t code, auto number) { Set(image, code, &CTagValue::SetUInt, number); };
    // For values whose zero means undefined: no attribute is entered, and on writing the target
    // keeps its own.
    const auto setUnlessZero = [&](uint32_t code, auto number) {
        if (number != 0) setNumber(code, number);
    };

    if (fileClass == "GIF "_4cc) {
        setUnlessZero(ATTRIBUTE_ANIMATION_DELAY, source.delay);
        setUnlessZero(ATTRIBUTE_ANIMATION_ITERATION, source.iterations);
        if (source.dispose != MagickCore::NoneDispose) setNumber(ATTRIBUTE_GIF_DISPOSAL, source.dispose);
    }
    Set(image, ATTRIBUTE_BACKGROUND_COLOR, &CTagValue::SetColor, PackColor(ToRgb(source.background_color)));
    for (const auto& primary : kPrimaries) {
        Set(image, primary.x, &CTagValue::SetFloat, (source.chromaticity.*primary.point).x);
        Set(image, primary.y, &CTagValue::SetFloat, (source.chromaticity.*primary.point).y);
    }
    setNumber(ATTRIBUTE_COLORSPACE, source.colorspace);
    for (const auto& [property, code] : kTextProperties)
        if (const char* text = MagickCore::GetImageProperty(&source, property); text && *text)
            Set(image, code, &CTagValue::SetText, FromUtf8(text));
    // Lossless JPEG is entered as plain JPEG, so that is what a later save asks for.
    setUnlessZero(ATTRIBUTE_COMPRESS, source.compression == MagickCore::LosslessJPEGCompression
                                          ? MagickCore::JPEGCompression
                                          : source.compression);
    setNumber(ATTRIBUTE_DEPTH, GetDepth(source, fileClass));
    if (fileClass == "FPX "_4cc) Set(image, ATTRIBUTE_FPX_VIEW, &CTagValue::SetText, FromUtf8(magick.view()));
    Set(image, ATTRIBUTE_GAMMA, &CTagValue::SetFloat, source.gamma);
    setUnlessZero(ATTRIBUTE_INTERLACE, source.interlace);
    // Offsets can be negative but are stored unsigned: -3 becomes 4294967293, which
    // InheritFromLayerBitmap turns back into -3.
    setNumber(ATTRIBUTE_PAGE_X, source.page.x);
    setNumber(ATTRIBUTE_PAGE_Y, source.page.y);
    setNumber(ATTRIBUTE_PAGE_WIDTH, source.page.width);
    setNumber(ATTRIBUTE_PAGE_HEIGHT, source.page.height);
    // Entered even if it is 0, unlike the values around it, because WriteProfiles tells an unknown
    // orientation from a missing attribute.
    setNumber(ATTRIBUTE_ORIENTATION, source.orientation);
    setUnlessZero(ATTRIBUTE_QUALITY, source.quality);
    setUnlessZero(ATTRIBUTE_RENDERING_INTENT, source.rendering_intent);
    setUnlessZero(ATTRIBUTE_RES_UNIT, source.units);
    ReadResolution(image, source);
    // Has to come before the lookup below, which finds the Exif orientation among the tags entered
    // here.
    ReadProfiles(image, &source);
    // Which ImageMagick doesn't take from Exif data without a header. Those of a JPEG without one are no photo's own.
    if (source.orientation == MagickCore::UndefinedOrientation && fileClass != "JPEG"_4cc)
        if (const auto value = Get(image, ExifAttribute(uint16_t(ExifTag::Orientation))))
            setNumber(ATTRIBUTE_ORIENTATION, value->GetUInt());
}

void InheritFromLayerBitmap(Magick::Image& magick, const CLayerBitmap& image) {
    // Eight bits for each channel, whatever ATTRIBUTE_DEPTH says of the file that was read.
    magick.depth(8);
    if (const auto value = Get(image, ATTRIBUTE_BACKGROUND_COLOR))
        magick.backgroundColor(ToMagickColor(value->GetColor()));
    if (const auto value = Get(image, ATTRIBUTE_FPX_VIEW)) magick.view(ToUtf8(value->GetText()));
    // At least 1, since ImageMagick takes 0 as no quality given and chooses one itself.
    if (const auto value = Get(image, ATTRIBUTE_QUALITY)) magick.quality(std::max(value->GetUInt(), 1u));

    // Gives this image a copy of its own if it shares one. The reference below must be taken
    // afterwards, or it would lead to the shared image.
    magick.modifyImage();
    MagickCore::Image& target = *magick.image();
    // A value above the highest counts as missing, so that no number outside an enumeration is
    // cast to it: a disposal of 5 is dropped, as PreviousDispose is 3.
    const auto number = [&](uint32_t code, uint32_t highest = UINT32_MAX) -> std::optional<uint32_t> {
        const auto value = Get(image, code);
        return value && value->GetUInt() <= highest ? std::optional(value->GetUInt()) : std::nullopt;
    };
    if (const auto n = number(ATTRIBUTE_ANIMATION_DELAY)) target.delay = *n;
    if (const auto n = number(ATTRIBUTE_ANIMATION_ITERATION)) target.iterations = *n;
    if (const auto n = number(ATTRIBUTE_COMPRESS, MagickCore::JBIG2Compression))
        magick.compressType(MagickCore::CompressionType(*n));
    if (const auto n = number(ATTRIBUTE_GIF_DISPOSAL, MagickCore::PreviousDispose))
        target.dispose = MagickCore::DisposeType(*n);
    if (const auto n = number(ATTRIBUTE_INTERLACE, MagickCore::PNGInterlace)) // partitions would be files of their own
        magick.interlaceType(*n == MagickCore::PartitionInterlace ? MagickCore::PlaneInterlace
                                                                  : MagickCore::InterlaceType(*n));
    const auto orientation = number(ATTRIBUTE_ORIENTATION, MagickCore::LeftBottomOrientation); // goes with a turn
    // Missing, 0 and anything above 8 all become 1, so the target always names an orientation.
    target.orientation =
        orientation.value_or(0) > 0 ? MagickCore::OrientationType(*orientation) : MagickCore::TopLeftOrientation;
    if (const auto n = number(ATTRIBUTE_RENDERING_INTENT, MagickCore::RelativeIntent))
        target.rendering_intent = MagickCore::RenderingIntent(*n);
    if (const auto value = Get(image, ATTRIBUTE_GAMMA)) target.gamma = value->GetFloat();
    // A point is set when both its coordinates are there, as half a point would mix two colour
    // spaces.
    for (const auto& primary : kPrimaries)
        if (const auto x = Get(image, primary.x), y = Get(image, primary.y); x && y)
            target.chromaticity.*primary.point = {x->GetFloat(), y->GetFloat(), 0};
    for (const auto& [property, code] : kTextProperties)
        if (const auto value = Get(image, code))
            MagickCore::SetImageProperty(&target, property, ToUtf8(value->GetText()).c_str());

    // The page is replaced as a whole or not at all, so a size is not joined with offsets from
    // elsewhere.
    const auto x = number(ATTRIBUTE_PAGE_X), y = number(ATTRIBUTE_PAGE_Y);
    const auto width = number(ATTRIBUTE_PAGE_WIDTH), height = number(ATTRIBUTE_PAGE_HEIGHT);
    if (x && y && width && height) target.page = {*width, *height, int32_t(*x), int32_t(*y)};
    // Must follow the orientation set above, which it writes into the XMP data.
    WriteProfiles(magick, image);
    WriteResolution(*magick.image(), image); // after the Photoshop resources, from which ImageMagick takes the old one
}
