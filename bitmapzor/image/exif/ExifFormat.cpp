/*
 * Turns the raw value of an Exif attribute into the form a caller wants. FormatExifAttribute is
 * the way in: for a text it asks Describe, which chooses a wording or a number format by tag and,
 * for resolutions, looks up the unit as a second attribute of the record. Where Describe returns
 * nothing, the value's own text stays. A wanted resolution goes past Describe and is only
 * rescaled. The helpers keep no state; the wordings come from the text table by id.
 */
#include "bitmapzor/image/exif/ExifFormat.h"

#include "bitmapzor/image/exif/ExifTags.h"
#include "bitmapzor/image/exif/Texts.h"
#include "zortools/foundation/text/Decimals.h"

#include <cmath>
#include <optional>

namespace {

using enum ExifTag;

constexpr uint32_t kPerInch = 2, kPerCentimetre = 3;
constexpr float kMillimetresPerMetre = 1000; // Exif files have metres, lengths are in millimetres
// As a float this is 4294967296. A stored 0xFFFFFFFF over 1 is rounded to the same float, so the
// test with >= meets it.
constexpr float kInfinitelyFar = 0xFFFFFFFFu;

/// The tag that holds the unit of a resolution.
std::optional<ExifTag> GetUnitTag(ExifTag tag) {
    if (tag == XResolution || tag == YResolution) return ResolutionUnit;
    if (tag == FocalPlaneXResolution || tag == FocalPlaneYResolution) return FocalPlaneResolutionUnit;
    return std::nullopt;
}

// Unit 2 takes field 0, per inch, and unit 3 takes field 1, per centimetre, so the fields must
// keep that order.
CString NameUnit(uint32_t unit) { return ExtractString(TEXT_EXIF_RESOLUTION_UNITS, unit - kPerInch); }

/// One of the first `count` fields of a text; the first one stands for every other index.
CString FieldOrFirst(unsigned textId, uint32_t index, uint32_t count) {
    // The index is unsigned: a caller's `v - 1` with v = 0 wraps to a huge number and so ends at
    // the first field as well.
    return ExtractString(textId, index < count ? index : 0);
}

template <class Values> CString Join(const wchar_t* format, const Values& values) {
    CString text;
    for (const auto value : values) text += FormatDecimals(format, value) + L' ';
    return text.TrimRight();
}

// Only for the four tags that GetUnitTag knows, as its result is used without a test. The number
// is shown in the unit of the file, not converted; without a stored unit it stands alone.
CString DescribeResolution(const CCustomData& record, ExifTag tag, float resolution) {
    uint32_t unit;
    const bool hasUnit = record.GetUInt(ExifAttribute(*GetUnitTag(tag)), unit);
    return FormatDecimals(L"%.2f %s", resolution, hasUnit ? NameUnit(unit) : CString());
}

CString DescribeExposure(float seconds) {
    // The lower bound keeps 1 / seconds small enough for a 32-bit long. Outside the bounds there
    // are 0 parts, which fail the next test, so the time is shown as a decimal number.
    const long parts = seconds > 1e-9f && seconds <= 1 ? std::lround(1 / seconds) : 0;
    // 0.004 s gives 250 parts, and 250 * 0.004 is 1, so the text has 1/250 s. 0.3 s gives 3 parts,
    // but 3 * 0.3 is 0.1 short of 1, so it stays decimal.
    const bool isOnePart = std::abs(float(parts) * seconds - 1) < 0.05f; // 2/3 s is none
    return isOnePart ? FormatDecimals(L"1/%u s (%.3f s)", parts, seconds) : FormatDecimals(L"%.3f s", seconds);
}

CString DescribeShutterSpeed(float apex) {
    // An APEX step halves the time: 8 gives 1/256 s, which is below 0.01 and shown as a fraction,
    // while 5 gives 0.031 s.
    const float seconds = std::exp2(-apex);
    if (seconds > 1e-9f && seconds < 0.01f)
        return FormatDecimals(L"1/%u s (%.2f APEX)", std::lround(1 / seconds), apex);
    return FormatDecimals(L"%.3f s (%.2f APEX)", seconds, apex);
}

/// Nothing for a distance that was measured.
std::optional<CString> DescribeUnmeasured(float metres) {
    if (metres >= kInfinitelyFar) return LoadStringW(TEXT_EXIF_INFINITELY_FAR);
    // Zero, negative numbers and NaN all fail this comparison, so each of them is unknown.
    return metres > 0 ? std::nullopt : std::optional(LoadStringW(TEXT_EXIF_UNKNOWN));
}

CString NameComponents(const CUIntArray& components) {
    constexpr const wchar_t* kNames[] = {L"", L"Y", L"Cb", L"Cr", L"R", L"G", L"B"};
    CString text;
    // The components 1, 2, 3, 0 give "YCbCr", and 4, 5, 6, 0 give "RGB". A 0 adds an empty name,
    // and numbers past the table are passed over.
    for (const uint32_t component : components)
        if (component < std::size(kNames)) text += kNames[component];
    return text;
}

CString NameLight(uint32_t source) {
    constexpr std::pair<uint32_t, unsigned> kTexts[] = {
        {1, TEXT_EXIF_DAYLIGHT}, {2, TEXT_EXIF_FLUORESCENT}, {3, TEXT_EXIF_TUNGSTEN},
        {17, TEXT_EXIF_LIGHT_A}, {18, TEXT_EXIF_LIGHT_B},    {19, TEXT_EXIF_LIGHT_C},
        {20, TEXT_EXIF_D55},     {21, TEXT_EXIF_D65},        {22, TEXT_EXIF_D75}};
    for (const auto& [known, textId] : kTexts)
        if (known == source) return LoadStringW(textId);
    return LoadStringW(TEXT_EXIF_UNKNOWN_LIGHT);
}

CString DescribeFlash(uint32_t bits) {
    // Bit 0 tells whether the flash fired, bits 1 and 2 the return light, bits 3 and 4 the mode,
    // bit 6 the red-eye reduction. So 0x10 has mode 2 and reads "Flash did not fire (Compulsory
    // flash suppression)". "No flash function" needs exactly 0x20, with no other bit set.
    constexpr uint32_t kFired = 0x1, kNoFlash = 0x20;
    CString details = bits == kNoFlash ? LoadStringW(TEXT_EXIF_NO_FLASH) : CString();
    details += ExtractString(TEXT_EXIF_FLASH_RETURNS, (bits >> 1) & 3); // return light
    details += ExtractString(TEXT_EXIF_FLASH_MODES, (bits >> 3) & 3);   // mode
    if (bits & kFired) details += ExtractString(TEXT_EXIF_RED_EYE_REDUCTION, (bits >> 6) & 1);
    return ExtractString(TEXT_EXIF_FLASH_FIRED, bits & kFired) + L" (" + details + L")";
}

CString NameSensor(uint32_t method) {
    constexpr uint32_t kUnassigned = 6; // the standard's numbers leave it out
    if (method == kUnassigned) return ExtractString(TEXT_EXIF_SENSORS, 0);
    // Methods 1 to 5 take fields 0 to 4, and 7 and 8 take fields 5 and 6, one less because of the
    // gap. Method 0 wraps and gets the first field.
    return FieldOrFirst(TEXT_EXIF_SENSORS, method - (method < kUnassigned ? 1 : 2), 7);
}

/// Nothing when the value's own text serves.
std::optional<CString> Describe(const CCustomData& record, ExifTag tag, const CTagValue& value) {
    const uint32_t v = value.GetUInt();
    const float real = value.GetFloat();
    if (!std::isfinite(real)) return LoadStringW(TEXT_EXIF_UNKNOWN); // a fraction of nothing
    switch (tag) {
    case Compression:
        // Other numbers have no wording here and are shown as they are.
        return v == 1 || v == 6 ? std::optional(LoadStringW(v == 1 ? TEXT_EXIF_UNCOMPRESSED : TEXT_EXIF_JPEG))
                                : std::nullopt;
    case PhotometricInterpretation:
        return v == 2 || v == 6 ? std::optional<CString>(v == 2 ? L"RGB" : L"YCbCr") : std::nullopt;
    case Orientation: return FieldOrFirst(TEXT_EXIF_ORIENTATIONS, v - 1, 8);
    case XResolution:
    case YResolution:
    case FocalPlaneXResolution:
    case FocalPlaneYResolution: return DescribeResolution(record, tag, real);
    case PlanarConfiguration: return ExtractString(TEXT_EXIF_PLANES, v - 1);
    case ResolutionUnit:
    case FocalPlaneResolutionUnit: return NameUnit(v);
    case WhitePoint:
    case PrimaryChromaticities:
    case ReferenceBlackWhite: return Join(L"%.2f", value.GetFloatArray());
    case ExposureTime: return DescribeExposure(real);
    case FNumber: return FormatDecimals(L"F-%.1f", real);
    case ExposureProgram: return FieldOrFirst(TEXT_EXIF_EXPOSURE_PROGRAMS, v, 9);
    case ISOSpeedRatings: return Join(L"%d", value.GetUIntArray()) + L" ISO";
    case SubjectArea:
    case SubjectLocation: return Join(L"%d", value.GetUIntArray());
    case ComponentsConfiguration: return NameComponents(value.GetUIntArray());
    case ShutterSpeedValue: return DescribeShutterSpeed(real);
    case ApertureValue:
    // The f-number is 2 to the power of half the APEX value: 4 gives F-4.0 and 5 gives F-5.7.
    case MaxApertureValue: return FormatDecimals(L"F-%.1f (%.2f APEX)", std::exp2(real / 2), real);
    case BrightnessValue:
    case ExposureBiasValue: return FormatDecimals(L"%.3f APEX", real);
    case MeteringMode: return FieldOrFirst(TEXT_EXIF_METERING_MODES, v, 7);
    case LightSource: return NameLight(v);
    case Flash: return DescribeFlash(v);
    case FocalLength: return FormatDecimals(L"%.2f mm", real);
    case TiffFlashEnergy: // kept as text
    case FlashEnergy: {
        // The conversion changes the value it works on, so it is done on a copy; the caller's
        // value is const here.
        CTagValue energy = value;
        energy.HandleParametersAndConvertToType(TAGDATA_FLOAT, {});
        return FormatDecimals(L"%.2f BPCS", energy.GetFloat());
    }
    case ColorSpace: return ExtractString(TEXT_EXIF_COLOR_SPACES, v == 1 ? 0 : 1);
    case SensingMethod: return NameSensor(v);
    case FileSource: return LoadStringW(v == 3 ? TEXT_EXIF_CAMERA : TEXT_EXIF_UNKNOWN);
    case SceneType: return LoadStringW(v == 1 ? TEXT_EXIF_PHOTOGRAPHED : TEXT_EXIF_UNKNOWN);
    case ExposureMode: return FieldOrFirst(TEXT_EXIF_EXPOSURE_MODES, v, 3);
    case WhiteBalance: return FieldOrFirst(TEXT_EXIF_WHITE_BALANCES, v, 2);
    case SceneCaptureType: return ExtractString(TEXT_EXIF_SCENES, v);
    case GainControl: return FieldOrFirst(TEXT_EXIF_GAINS, v, 5);
    case Contrast: return FieldOrFirst(TEXT_EXIF_CONTRASTS, v, 4);
    case Saturation: return FieldOrFirst(TEXT_EXIF_SATURATIONS, v, 4);
    case Sharpness: return FieldOrFirst(TEXT_EXIF_SHARPNESSES, v, 4);
    default: return std::nullopt;
    }
}

}

int FormatExifAttribute(const CCustomData& record, unsigned code, CTagValue& value, _TAGDATA_INFO wanted) {
    // Takes the "EX" prefix off the attribute code, which leaves the tag's number.
    const auto tag = static_cast<ExifTag>(code & 0xFFFF);
    if (tag == SubjectDistance && (wanted == TAGDATA_TEXT || wanted == TAGDATA_LENGTH)) {
        // Read before SetLength puts millimetres in its place, as DescribeUnmeasured compares in
        // metres. A measured distance goes on as a length, and Describe has no case for it.
        const float metres = value.GetFloat();
        value.SetLength(metres * kMillimetresPerMetre);
        if (const auto text = DescribeUnmeasured(metres); text && wanted == TAGDATA_TEXT)
            return value.SetText(*text), 1;
    }
    if (wanted == TAGDATA_TEXT) {
        if (const auto text = Describe(record, tag, value)) value.SetText(*text);
        value.TrimText();
    } else if (const auto unitTag = GetUnitTag(tag); unitTag && wanted == TAGDATA_RESOLUTION) {
        uint32_t unit;
        // A picture without a stored unit is taken to be counted per inch.
        record.GetUInt(ExifAttribute(*unitTag), unit, kPerInch);
        // An inch has 2.54 cm, so 100 pixels per cm become 254 per inch.
        value.SetResolution(value.GetFloat() * (unit == kPerCentimetre ? 2.54f : 1));
    }
    return 1;
}
