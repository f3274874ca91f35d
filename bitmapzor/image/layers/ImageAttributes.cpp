/*
 * Builds the table that describes each known picture attribute and answers questions about its
 * rows. Small constexpr helpers turn short entries into full rows, and two source lists, one of
 * bare tag and name pairs and one of detailed rows, are joined into a single array during
 * compilation. Callers walk that array through a span or look up one row by its code, then ask the
 * row for its label or its menu group. Nothing here changes at run time, so there is no set-up
 * call and no order to keep.
 */
#include "bitmapzor/image/layers/ImageAttributes.h"

#include "bitmapzor/image/layers/Texts.h"
#include "zortools/foundation/tags/TagParameters.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <array>

namespace {

// The numbers leave this file in the group field of the rows, where they set the order in which
// attributes are listed: kSize is 1 and comes first, kEncoding is 8 and comes last. Moving an
// enumerator therefore reorders the listing. A group added here also needs a case in
// GetGroupNameId, or it falls under the technical text, and the range given in the header has to
// grow with it.
enum Group : uint32_t { kSize = 1, kDescription, kShooting, kCamera, kSensor, kSamples, kOther, kEncoding };

/// A flag of the tags, beside their TagFlags.
constexpr uint32_t kFromExif = 0x8000000;

// Makes a row for an attribute with a code of its own rather than a TIFF or Exif tag number. The
// type parameter is the enum and not an integer, so a tag flag cannot be mixed in: OR-ing one to
// the type gives an integer, which does not convert back by itself. Exif takes an integer for just
// that purpose.
constexpr _AttributeInfo General(const char* name, ImageAttribute code, _TAGDATA_INFO type) {
    // Such a row is hidden from the start, with flags 0x1 | 0x100 = 0x101. The label number 0
    // makes GetLabel fall back on the name, and kSize merely fills the group field with a valid
    // value.
    return {name, ATTRIBUTE_IS_GENERAL | ATTRIBUTE_IS_HIDDEN, type, code, 0, kSize};
}

// Makes a row for a TIFF or Exif tag. The defaults are what a plain tag gets: text, the group
// kOther and no label text. The type is an integer so that a row can add tag flags to it, as
// DateTimeOriginal does with TAGFLAG_NOEXPANDWRITABLE. The tag is 16 bits wide, so adding it to
// 0x45580000 never carries into the upper half: Make, tag 271 or 0x10F, gets the code 0x4558010F.
constexpr _AttributeInfo Exif(const char* name, uint16_t tag, uint32_t type = TAGDATA_TEXT, Group group = kOther,
                              uint32_t labelId = 0) {
    // The type field now holds more than a type, because kFromExif is OR-ed in for each Exif row.
    // Compare types through GetValueType, which masks the flags off; comparing the raw field with
    // TAGDATA_UINT would fail here.
    return {name, ATTRIBUTE_IS_EXIF, type | kFromExif, ExifAttribute(tag), labelId, group};
}

// Works on a copy of the row and adds one flag, so it can wrap a call of Exif inside the table:
// flags 0x2 become 0x102. The row stays in the table and FindAttribute still returns it; whoever
// lists attributes has to test the flag.
constexpr _AttributeInfo Hidden(_AttributeInfo row) {
    row.flags |= ATTRIBUTE_IS_HIDDEN;
    return row;
}

/// Exif tags that are told as they are, under the standard's own names.
// clang-format off
constexpr std::pair<uint16_t, const char*> kPlainTags[] = {
    {285, "PageName"}, {286, "XPosition"}, {287, "YPosition"}, {280, "MinSampleValue"}, {281, "MaxSampleValue"},
    {288, "FreeOffsets"}, {289, "FreeByteCounts"}, {290, "GrayResponseUnit"}, {291, "GrayResponseCurve"},
    {292, "T4Options"}, {293, "T6Options"}, {320, "ColorMap"}, {321, "HalfToneHints"}, {322, "TileWidth"},
    {323, "TileLength"}, {324, "TileOffsets"}, {325, "TileByteCounts"}, {330, "SubIFD"}, {332, "InkSet"},
    {333, "InkNames"}, {334, "NumberOfInks"}, {336, "DotRange"}, {337, "TargetPrinter"}, {338, "ExtraSample"},
    {339, "SampleFormat"}, {340, "SMinSampleValue"}, {341, "SMaxSampleValue"}, {343, "ClipPath"},
    {344, "XClipPathUnits"}, {345, "YClipPathUnits"}, {346, "Indexed"}, {347, "JPEGTables"}, {351, "OPIProxy"},
    {512, "JPEGProc"}, {515, "JPEGRestartInterval"}, {517, "JPEGLosslessPredictors"}, {518, "JPEGPointTransforms"},
    {519, "JPEGQTables"}, {520, "JPEGDCTables"}, {521, "JPEGACTables"}, {700, "ExtensibleMetadataPlatform"},
    {769, "Gamma"}, {770, "ICCProfileDescriptor"}, {771, "SRGBRenderingIntent"}, {800, "ImageTitle"},
    {20481, "ResolutionXUnit"}, {20482, "ResolutionYUnit"}, {20483, "ResolutionXLengthUnit"},
    {20484, "ResolutionYLengthUnit"}, {20485, "PrintFlags"}, {20486, "PrintFlagsVersion"}, {20487, "PrintFlagsCrop"},
    {20488, "PrintFlagsBleedWidth"}, {20489, "PrintFlagsBleedWidthScale"}, {20490, "HalftoneLPI"},
    {20491, "HalftoneLPIUnit"}, {20492, "HalftoneDegree"}, {20493, "HalftoneShape"}, {20494, "HalftoneMisc"},
    {20495, "HalftoneScreen"}, {20496, "JPEGQuality"}, {20497, "GridSize"}, {20498, "ThumbnailFormat"},
    {20499, "ThumbnailWidth"}, {20500, "ThumbnailHeight"}, {20501, "ThumbnailColorDepth"}, {20502, "ThumbnailPlanes"},
    {20503, "ThumbnailRawBytes"}, {20504, "ThumbnailSize"}, {20505, "ThumbnailCompressedSize"},
    {20506, "ColorTransferFunction"}, {20507, "ThumbnailData"}, {20512, "ThumbnailImageWidth"},
    {20513, "ThumbnailImageHeight"}, {20514, "ThumbnailBitsPerSample"}, {20515, "ThumbnailCompression"},
    {20516, "ThumbnailPhotometricInterp"}, {20517, "ThumbnailImageDescription"}, {20518, "ThumbnailEquipMake"},
    {20519, "ThumbnailEquipModel"}, {20520, "ThumbnailStripOffsets"}, {20521, "ThumbnailOrientation"},
    {20522, "ThumbnailSamplesPerPixel"}, {20523, "ThumbnailRowsPerStrip"}, {20524, "ThumbnailStripBytesCount"},
    {20525, "ThumbnailResolutionX"}, {20526, "ThumbnailResolutionY"}, {20527, "ThumbnailPlanarConfig"},
    {20528, "ThumbnailResolutionUnit"}, {20529, "ThumbnailTransferFunction"}, {20530, "ThumbnailSoftwareUsed"},
    {20531, "ThumbnailDateTime"}, {20532, "ThumbnailArtist"}, {20533, "ThumbnailWhitePoint"},
    {20534, "ThumbnailPrimaryChromaticities"}, {20535, "ThumbnailYCbCrCoefficients"},
    {20536, "ThumbnailYCbCrSubsampling"}, {20537, "ThumbnailYCbCrPositioning"}, {20538, "ThumbnailRefBlackWhite"},
    {20539, "ThumbnailCopyRight"}, {20624, "LuminanceTable"}, {20625, "ChrominanceTable"}, {20736, "FrameDelay"},
    {20737, "LoopCount"}, {20752, "PixelUnit"}, {20753, "PixelPerUnitX"}, {20754, "PixelPerUnitY"},
    {20755, "PaletteHistogram"}, {4096, "RelatedImageFileFormat"}, {4097, "RelatedImageLength"},
    {4098, "RelatedImageWidth"}, {32781, "ImageID"}, {32995, "Matteing"}, {32996, "DataType"}, {32997, "ImageDepth"},
    {32998, "TileDepth"}, {33723, "IPTC/NAA"}, {34019, "IT8RasterPadding"}, {34021, "IT8ColorTable"},
    {34377, "ImageResourceInformation"}, {34857, "Interlace"}, {34858, "TimeZoneOffset"}, {34859, "SelfTimerMode"},
    {36864, "ExifVersion"}, {37387, "FlashEnergy"}, {37389, "Noise"}, {37393, "ImageNumber"},
    {37394, "SecurityClassification"}, {37395, "ImageHistory"}, {37397, "ExposureIndex"}, {37398, "TIFF/EPStandardID"},
    {40091, "WinXP-Title"}, {40092, "WinXP-Comments"}, {40093, "WinXP-Author"}, {40094, "WinXP-Keywords"},
    {40095, "WinXP-Subject"}, {40964, "RelatedSoundFile"}, {40965, "InteroperabilityOffset"}, {41485, "Noise"},
    {41494, "TIFF-EPStandardID"}, {42016, "ImageUniqueID"}, {50341, "PrintImageMatching"},
};
// clang-format on

constexpr _AttributeInfo kOtherAttributes[] = {
    General("Alpha", ATTRIBUTE_ALPHA, TAGDATA_UINT),
    General("AnimationDelay", ATTRIBUTE_ANIMATION_DELAY, TAGDATA_UINT),
    General("AnimationIteration", ATTRIBUTE_ANIMATION_ITERATION, TAGDATA_UINT),
    General("BackgroundColor", ATTRIBUTE_BACKGROUND_COLOR, TAGDATA_COLOR),
    General("RedChromaX", ATTRIBUTE_RED_CHROMA_X, TAGDATA_FLOAT),
    General("RedChromaY", ATTRIBUTE_RED_CHROMA_Y, TAGDATA_FLOAT),
    General("GreenChromaX", ATTRIBUTE_GREEN_CHROMA_X, TAGDATA_FLOAT),
    General("GreenChromaY", ATTRIBUTE_GREEN_CHROMA_Y, TAGDATA_FLOAT),
    General("BlueChromaX", ATTRIBUTE_BLUE_CHROMA_X, TAGDATA_FLOAT),
    General("BlueChromaY", ATTRIBUTE_BLUE_CHROMA_Y, TAGDATA_FLOAT),
    General("WhiteChromaX", ATTRIBUTE_WHITE_CHROMA_X, TAGDATA_FLOAT),
    General("WhiteChromaY", ATTRIBUTE_WHITE_CHROMA_Y, TAGDATA_FLOAT),
    General("Colorspace", ATTRIBUTE_COLORSPACE, TAGDATA_UINT),
    General("Comment", ATTRIBUTE_COMMENT, TAGDATA_TEXT),
    General("Compress", ATTRIBUTE_COMPRESS, TAGDATA_UINT),
    General("Depth", ATTRIBUTE_DEPTH, TAGDATA_UINT),
    General("FPXView", ATTRIBUTE_FPX_VIEW, TAGDATA_TEXT),
    General("FileClass", ATTRIBUTE_FILE_CLASS, TAGDATA_UINT),
    General("FileName", ATTRIBUTE_FILE_NAME, TAGDATA_FILENAME),
    General("FrameNbr", ATTRIBUTE_FRAME_NBR, TAGDATA_UINT),
    General("CurrentFrame", ATTRIBUTE_CURRENT_FRAME, TAGDATA_UINT),
    General("Gamma", ATTRIBUTE_GAMMA, TAGDATA_FLOAT),
    General("GifDisposal", ATTRIBUTE_GIF_DISPOSAL, TAGDATA_UINT),
    General("Interlace", ATTRIBUTE_INTERLACE, TAGDATA_UINT),
    General("Label", ATTRIBUTE_LABEL, TAGDATA_TEXT),
    General("PageX", ATTRIBUTE_PAGE_X, TAGDATA_UINT),
    General("PageY", ATTRIBUTE_PAGE_Y, TAGDATA_UINT),
    General("PageWidth", ATTRIBUTE_PAGE_WIDTH, TAGDATA_UINT),
    General("PageHeight", ATTRIBUTE_PAGE_HEIGHT, TAGDATA_UINT),
    General("Orient", ATTRIBUTE_ORIENTATION, TAGDATA_UINT),
    General("Quality", ATTRIBUTE_QUALITY, TAGDATA_UINT),
    General("UserQuality", ATTRIBUTE_USER_QUALITY, TAGDATA_BOOL),
    General("RenderingIntent", ATTRIBUTE_RENDERING_INTENT, TAGDATA_UINT),
    General("ResX", ATTRIBUTE_RES_X, TAGDATA_RESOLUTION),
    General("ResY", ATTRIBUTE_RES_Y, TAGDATA_RESOLUTION),
    General("ResUnit", ATTRIBUTE_RES_UNIT, TAGDATA_UINT),
    General("ProfileName", ATTRIBUTE_PROFILE_NAME, TAGDATA_CUSTOMDATA),
    General("ProfileData", ATTRIBUTE_PROFILE_DATA, TAGDATA_CUSTOMDATA),
    Hidden(Exif("InteroperabilityIndex", 1)),
    Hidden(Exif("InteroperabilityVersion", 2)),
    Hidden(Exif("ImageWidth", 256, TAGDATA_UINT, kSize, TEXT_LABEL_IMAGE_WIDTH)),
    Hidden(Exif("ImageLength", 257, TAGDATA_UINT, kSize, TEXT_LABEL_IMAGE_LENGTH)),
    Exif("BitsPerSample", 258, TAGDATA_UINTARRAY, kSamples, TEXT_LABEL_BITS_PER_SAMPLE),
    Exif("Compression", 259, TAGDATA_UINT, kSamples, TEXT_LABEL_COMPRESSION),
    Exif("PhotometricInterpretation", 262, TAGDATA_UINT, kSensor),
    Exif("FillOrder", 266, TAGDATA_TEXT, kSensor),
    Exif("DocumentName", 269, TAGDATA_TEXT, kDescription, TEXT_LABEL_DOCUMENT_NAME),
    Exif("ImageDescription", 270, TAGDATA_TEXT, kDescription, TEXT_LABEL_IMAGE_DESCRIPTION),
    Exif("Make", 271, TAGDATA_TEXT, kCamera, TEXT_LABEL_MAKE),
    Exif("Model", 272, TAGDATA_TEXT, kCamera, TEXT_LABEL_MODEL),
    Exif("StripOffsets", 273, TAGDATA_UINT, kOther),
    Exif("Orientation", 274, TAGDATA_UINT, kOther, TEXT_LABEL_ORIENTATION),
    Exif("SamplesPerPixel", 277, TAGDATA_UINT, kSamples, TEXT_LABEL_SAMPLES_PER_PIXEL),
    Exif("RowsPerStrip", 278, TAGDATA_UINT, kOther),
    Exif("StripByteCounts", 279, TAGDATA_UINT, kOther),
    Exif("XResolution", 282, TAGDATA_RESOLUTION, kSize, TEXT_LABEL_X_RESOLUTION),
    Exif("YResolution", 283, TAGDATA_RESOLUTION, kSize, TEXT_LABEL_Y_RESOLUTION),
    Exif("PlanarConfiguration", 284, TAGDATA_UINT, kOther),
    Exif("ResolutionUnit", 296, TAGDATA_UINT, kSize, TEXT_LABEL_RESOLUTION_UNIT),
    Exif("TransferFunction", 301, TAGDATA_UINTARRAY, kEncoding),
    Exif("Software", 305, TAGDATA_TEXT, kOther, TEXT_LABEL_SOFTWARE),
    Exif("DateTime", 306, TAGDATA_DATE, kSize, TEXT_LABEL_DATE_TIME),
    Exif("Artist", 315, TAGDATA_TEXT, kDescription, TEXT_LABEL_ARTIST),
    Exif("WhitePoint", 318, TAGDATA_FLOATARRAY, kSensor),
    Exif("PrimaryChromaticities", 319, TAGDATA_FLOATARRAY, kSensor),
    Exif("TransferRange", 342, TAGDATA_TEXT, kEncoding),
    Exif("JPEGInterchangeFormat", 513, TAGDATA_UINT, kOther),
    Exif("JPEGInterchangeFormatLength", 514, TAGDATA_UINT, kOther),
    Exif("YCbCrCoefficients", 529, TAGDATA_FLOATARRAY, kEncoding),
    Exif("YCbCrSubSampling", 530, TAGDATA_UINTARRAY, kEncoding),
    Exif("YCbCrPositioning", 531, TAGDATA_UINT, kEncoding),
    Exif("ReferenceBlackWhite", 532, TAGDATA_FLOATARRAY, kEncoding),
    Exif("CFARepeatPatternDim", 33421, TAGDATA_TEXT, kSensor),
    Exif("CFAPattern2", 33422, TAGDATA_TEXT, kSensor),
    Exif("BatteryLevel", 33423, TAGDATA_TEXT, kSensor),
    Exif("Copyright", 33432, TAGDATA_TEXT, kDescription, TEXT_LABEL_COPYRIGHT),
    Exif("ExposureTime", 33434, TAGDATA_DURATION, kShooting, TEXT_LABEL_EXPOSURE_TIME),
    Exif("FNumber", 33437, TAGDATA_FLOAT, kShooting, TEXT_LABEL_F_NUMBER),
    Exif("ExifOffset", 34665, TAGDATA_UINT, kOther),
    Exif("InterColorProfile", 34675, TAGDATA_TEXT, kEncoding),
    Exif("ExposureProgram", 34850, TAGDATA_UINT, kShooting, TEXT_LABEL_EXPOSURE_PROGRAM),
    Exif("SpectralSensitivity", 34852, TAGDATA_TEXT, kSensor),
    Exif("GPSInfo", 34853, TAGDATA_TEXT, kSensor, TEXT_LABEL_GPS_INFO),
    Exif("ISOSpeedRatings", 34855, TAGDATA_UINTARRAY, kShooting, TEXT_LABEL_ISO_SPEED_RATINGS),
    Exif("OECF", 34856, TAGDATA_CUSTOMINFO, kOther),
    Exif("DateTimeOriginal", 36867, TAGDATA_DATE | uint32_t{TAGFLAG_NOEXPANDWRITABLE}, kShooting,
         TEXT_LABEL_DATE_TIME_ORIGINAL),
    Exif("DateTimeDigitized", 36868, TAGDATA_DATE | uint32_t{TAGFLAG_NOEXPANDWRITABLE}, kShooting,
         TEXT_LABEL_DATE_TIME_DIGITIZED),
    Exif("ComponentsConfiguration", 37121, TAGDATA_UINTARRAY, kEncoding),
    Exif("CompressedBitsPerPixel", 37122, TAGDATA_FLOAT, kEncoding),
    Exif("ShutterSpeedValue", 37377, TAGDATA_DURATION, kShooting, TEXT_LABEL_SHUTTER_SPEED_VALUE),
    Exif("ApertureValue", 37378, TAGDATA_FLOAT, kShooting, TEXT_LABEL_APERTURE_VALUE),
    Exif("BrightnessValue", 37379, TAGDATA_FLOAT, kCamera, TEXT_LABEL_BRIGHTNESS_VALUE),
    Exif("ExposureBiasValue", 37380, TAGDATA_FLOAT, kSensor),
    Exif("MaxApertureValue", 37381, TAGDATA_FLOAT, kCamera, TEXT_LABEL_MAX_APERTURE_VALUE),
    Exif("SubjectDistance", 37382, TAGDATA_LENGTH, kCamera, TEXT_LABEL_SUBJECT_DISTANCE),
    Exif("MeteringMode", 37383, TAGDATA_UINT, kShooting, TEXT_LABEL_METERING_MODE),
    Exif("LightSource", 37384, TAGDATA_UINT, kShooting, TEXT_LABEL_LIGHT_SOURCE),
    Exif("Flash", 37385, TAGDATA_UINT, kCamera, TEXT_LABEL_FLASH),
    Exif("FocalLength", 37386, TAGDATA_FLOAT, kShooting, TEXT_LABEL_FOCAL_LENGTH),
    Exif("SpatialFrequencyResponse", 37388, TAGDATA_CUSTOMINFO, kOther),
    Exif("SubjectArea", 37396, TAGDATA_UINTARRAY, kOther, TEXT_LABEL_SUBJECT_AREA),
    Exif("MakerNote", 37500, TAGDATA_TEXT, kDescription, TEXT_LABEL_MAKER_NOTE),
    Exif("UserComment", 37510, TAGDATA_TEXT, kDescription, TEXT_LABEL_USER_COMMENT),
    Exif("SubSecTime", 37520, TAGDATA_TEXT, kSensor),
    Exif("SubSecTimeOriginal", 37521, TAGDATA_DURATION, kSensor),
    Exif("SubSecTimeDigitized", 37522, TAGDATA_DURATION, kSensor),
    Exif("FlashPixVersion", 40960, TAGDATA_TEXT, kOther, TEXT_LABEL_FLASH_PIX_VERSION),
    Exif("ColorSpace", 40961, TAGDATA_UINT, kEncoding),
    Exif("ExifImageWidth", 40962, TAGDATA_UINT, kSize, TEXT_LABEL_IMAGE_WIDTH),
    Exif("ExifImageLength", 40963, TAGDATA_UINT, kSize, TEXT_LABEL_IMAGE_LENGTH),
    Exif("FlashEnergy", 41483, TAGDATA_FLOAT, kSensor),
    Exif("SpatialFrequencyResponse", 41484, TAGDATA_TEXT, kSensor),
    Exif("FocalPlaneXResolution", 41486, TAGDATA_RESOLUTION, kSensor, TEXT_LABEL_FOCAL_PLANE_X_RESOLUTION),
    Exif("FocalPlaneYResolution", 41487, TAGDATA_RESOLUTION, kSensor, TEXT_LABEL_FOCAL_PLANE_Y_RESOLUTION),
    Exif("FocalPlaneResolutionUnit", 41488, TAGDATA_UINT, kSensor, TEXT_LABEL_FOCAL_PLANE_RESOLUTION_UNIT),
    Exif("SubjectLocation", 41492, TAGDATA_UINTARRAY, kSensor, TEXT_LABEL_SUBJECT_LOCATION),
    Exif("ExposureIndex", 41493, TAGDATA_FLOAT, kSensor),
    Exif("SensingMethod", 41495, TAGDATA_UINT, kSensor, TEXT_LABEL_SENSING_METHOD),
    Exif("FileSource", 41728, TAGDATA_UINT, kSensor),
    Exif("SceneType", 41729, TAGDATA_UINT, kSensor),
    Exif("CFAPattern", 41730, TAGDATA_CUSTOMINFO, kOther),
    Exif("CustomRendered", 41985, TAGDATA_UINT, kOther),
    Exif("ExposureMode", 41986, TAGDATA_UINT, kShooting, TEXT_LABEL_EXPOSURE_MODE),
    Exif("WhiteBalance", 41987, TAGDATA_UINT, kShooting, TEXT_LABEL_WHITE_BALANCE),
    Exif("DigitalZoomRatio", 41988, TAGDATA_BOOL, kShooting, TEXT_LABEL_DIGITAL_ZOOM_RATIO),
    Exif("FocalLengthIn35mmFilm", 41989, TAGDATA_UINT, kShooting, TEXT_LABEL_FOCAL_LENGTH_IN35MM_FILM),
    Exif("SceneCaptureType", 41990, TAGDATA_UINT, kShooting, TEXT_LABEL_SCENE_CAPTURE_TYPE),
    Exif("GainControl", 41991, TAGDATA_UINT, kShooting, TEXT_LABEL_GAIN_CONTROL),
    Exif("Contrast", 41992, TAGDATA_UINT, kShooting, TEXT_LABEL_CONTRAST),
    Exif("Saturation", 41993, TAGDATA_UINT, kShooting, TEXT_LABEL_SATURATION),
    Exif("Sharpness", 41994, TAGDATA_UINT, kShooting, TEXT_LABEL_SHARPNESS),
    Exif("DeviceSettingDescription", 41995, TAGDATA_CUSTOMINFO, kOther),
    Exif("SubjectDistanceRange", 41996, TAGDATA_UINT, kShooting, TEXT_LABEL_SUBJECT_DISTANCE_RANGE),
};

// Joins the two lists in a lambda that is called on the spot, so the finished array is a
// compile-time constant. The order matters, because the header promises that of two rows with one
// name the newer standard's comes later. FlashEnergy shows it: tag 37387 is a plain tag and tag
// 41483 is in the other list, so the plain tags must go first. Within a list the same rule is kept
// by the order of its entries.
constexpr auto kAttributes = [] {
    // The size is the sum of both lists, so a new entry in either is counted without further
    // change and no empty row is left over. The rows are created blank first because the
    // algorithms below assign to existing elements.
    std::array<_AttributeInfo, std::size(kPlainTags) + std::size(kOtherAttributes)> all{};
    // The pair holds the tag first and the name second, while Exif wants them the other way round.
    // {285, "PageName"} becomes a text row in kOther with flags 0x2, label number 0 and the code
    // 0x4558011D.
    const auto toRow = [](const auto& tag) { return Exif(tag.second, tag.first); };
    // The inner call is an argument, so it runs first and fills the front of the array. Its out
    // member points just past the last plain tag, which is where the copy of the detailed rows
    // begins; they fill the array exactly to its end.
    std::ranges::copy(kOtherAttributes, std::ranges::transform(kPlainTags, all.begin(), toRow).out);
    return all;
}();

}

// A label number of 0 means that there is no text to load, and the name, read as UTF-8, is shown
// instead. Labels do not identify a row: ImageWidth (256) and ExifImageWidth (40962) share
// TEXT_LABEL_IMAGE_WIDTH. Use the id for that.
CString _AttributeInfo::GetLabel() const { return labelId ? LoadStringW(labelId) : CString(FromUtf8(name)); }

// Folds the eight listing groups into four menu texts, so the menu is coarser than the list.
// XResolution in group 1 and BitsPerSample in group 6 are listed apart, yet both come under
// TEXT_GROUP_SIZE.
unsigned _AttributeInfo::GetGroupNameId() const {
    switch (group) {
    case kSize:
    case kSamples: return TEXT_GROUP_SIZE;
    case kDescription: return TEXT_GROUP_DESCRIPTION;
    case kShooting:
    case kCamera: return TEXT_GROUP_SHOOTING;
    // Takes kSensor, kOther and kEncoding, and with kOther each plain tag. Since group is a plain
    // integer, a value outside the enum also ends here instead of failing, and the compiler does
    // not report a missing case.
    default: return TEXT_GROUP_TECHNICAL;
    }
}

// The span refers to a constant with static storage, so it stays valid for the whole run and needs
// no copy. It includes the hidden rows, and it is sorted neither by group nor by code: callers
// that list attributes must filter and group them themselves.
std::span<const _AttributeInfo> GetAttributeTable() { return kAttributes; }

// Searches by code because names can repeat. The code must be complete: a bare tag number such as
// 271 finds nothing, while ExifAttribute(271) finds Make. The pointer leads into the static table,
// so the caller may keep it but must not delete it.
const _AttributeInfo* FindAttribute(uint32_t code) {
    // A linear scan, since the rows are not in order of their codes. The first match wins, so a
    // second row with the same code would never be returned; each new row needs a code of its own.
    const auto* row = std::ranges::find(kAttributes, code, &_AttributeInfo::id);
    return row == kAttributes.end() ? nullptr : row;
}
