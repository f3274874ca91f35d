#include "bitmapzor/image/exif/ExifFormat.h"

#include "bitmapzor/image/exif/ExifTags.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cmath>
#include <optional>

namespace {

using enum ExifTag;

constexpr uint32_t kPerInch = 2, kPerCentimetre = 3;
constexpr float kMillimetresPerMetre = 1000; // Exif files have metres, lengths are in millimetres

/// The tag that holds the unit of a resolution.
std::optional<ExifTag> GetUnitTag(ExifTag tag) {
    if (tag == XResolution || tag == YResolution) return ResolutionUnit;
    if (tag == FocalPlaneXResolution || tag == FocalPlaneYResolution) return FocalPlaneResolutionUnit;
    return std::nullopt;
}

CString NameUnit(uint32_t unit) { return ExtractString(7220, unit - kPerInch); }

/// One of the first `count` fields of a text; the first one stands for every other index.
CString FieldOrFirst(unsigned textId, uint32_t index, uint32_t count) {
    return ExtractString(textId, index < count ? index : 0);
}

template <class Values> CString Join(const wchar_t* format, const Values& values) {
    CString text;
    for (const auto value : values) text += FormatString(format, value) + L' ';
    return text.TrimRight();
}

CString DescribeResolution(const CCustomData& record, ExifTag tag, float resolution) {
    uint32_t unit;
    const bool hasUnit = record.GetUInt(ExifAttribute(*GetUnitTag(tag)), unit);
    return FormatString(L"%.2f %s", resolution, hasUnit ? NameUnit(unit) : CString());
}

CString DescribeExposure(float seconds) {
    if (seconds > 1e-9f && seconds <= 1) return FormatString(L"1/%u s (%.3f s)", std::lround(1 / seconds), seconds);
    return FormatString(L"%.3f s", seconds);
}

CString NameComponents(const CUIntArray& components) {
    constexpr const wchar_t* kNames[] = {L"", L"Y", L"Cb", L"Cr", L"R", L"G", L"B"};
    CString text;
    for (const uint32_t component : components)
        if (component < std::size(kNames)) text += kNames[component];
    return text;
}

CString NameLight(uint32_t source) {
    constexpr std::pair<uint32_t, unsigned> kTexts[] = {{1, 7208},  {2, 7212},  {3, 7216},  {17, 7209}, {18, 7210},
                                                        {19, 7211}, {20, 7213}, {21, 7214}, {22, 7215}};
    for (const auto& [known, textId] : kTexts)
        if (known == source) return LoadStringW(textId);
    return LoadStringW(7207);
}

CString DescribeFlash(uint32_t bits) {
    constexpr uint32_t kFired = 0x1, kNoFlash = 0x20;
    CString details = bits == kNoFlash ? LoadStringW(7205) : CString();
    details += ExtractString(7203, (bits >> 1) & 3); // return light
    details += ExtractString(7204, (bits >> 3) & 3); // mode
    if (bits & kFired) details += ExtractString(7206, (bits >> 6) & 1);
    return ExtractString(7202, bits & kFired) + L" (" + details + L")";
}

CString NameSensor(uint32_t method) {
    constexpr uint32_t kUnassigned = 6; // the standard's numbers leave it out
    if (method == kUnassigned) return ExtractString(7221, 0);
    return FieldOrFirst(7221, method - (method < kUnassigned ? 1 : 2), 7);
}

/// Nothing when the value's own text serves.
std::optional<CString> Describe(const CCustomData& record, ExifTag tag, const CTagValue& value) {
    const uint32_t v = value.GetUInt();
    const float real = value.GetFloat();
    switch (tag) {
    case Compression: return v == 1 || v == 6 ? std::optional(LoadStringW(v == 1 ? 7194 : 7195)) : std::nullopt;
    case PhotometricInterpretation:
        return v == 2 || v == 6 ? std::optional<CString>(v == 2 ? L"RGB" : L"YCbCr") : std::nullopt;
    case Orientation: return FieldOrFirst(7218, v - 1, 8);
    case XResolution:
    case YResolution:
    case FocalPlaneXResolution:
    case FocalPlaneYResolution: return DescribeResolution(record, tag, real);
    case PlanarConfiguration: return ExtractString(7348, v - 1);
    case ResolutionUnit:
    case FocalPlaneResolutionUnit: return NameUnit(v);
    case WhitePoint:
    case PrimaryChromaticities:
    case ReferenceBlackWhite: return Join(L"%.2f", value.GetFloatArray());
    case ExposureTime: return DescribeExposure(real);
    case FNumber: return FormatString(L"F-%.1f", real);
    case ExposureProgram: return FieldOrFirst(7200, v, 9);
    case ISOSpeedRatings: return Join(L"%d", value.GetUIntArray()) + L" ISO";
    case SubjectArea:
    case SubjectLocation: return Join(L"%d", value.GetUIntArray());
    case ComponentsConfiguration: return NameComponents(value.GetUIntArray());
    case ShutterSpeedValue: return FormatString(L"%.3f s (%.2f APEX)", std::exp2(-real), real);
    case ApertureValue:
    case MaxApertureValue: return FormatString(L"F-%.1f (%.2f APEX)", std::exp2(real / 2), real);
    case BrightnessValue:
    case ExposureBiasValue: return FormatString(L"%.3f APEX", real);
    case MeteringMode: return FieldOrFirst(7217, v, 7);
    case LightSource: return NameLight(v);
    case Flash: return DescribeFlash(v);
    case FocalLength: return FormatString(L"%.2f mm", real);
    case TiffFlashEnergy: // kept as text
    case FlashEnergy: {
        CTagValue energy = value;
        energy.HandleParametersAndConvertToType(TAGDATA_FLOAT, {});
        return FormatString(L"%.2f BPCS", energy.GetFloat());
    }
    case ColorSpace: return ExtractString(7193, v == 1 ? 0 : 1);
    case SensingMethod: return NameSensor(v);
    case FileSource: return LoadStringW(v == 3 ? 7197 : 7223);
    case SceneType: return LoadStringW(v == 1 ? 7198 : 7223);
    case ExposureMode: return FieldOrFirst(7199, v, 3);
    case WhiteBalance: return FieldOrFirst(7325, v, 2);
    case SceneCaptureType: return ExtractString(7314, v);
    case GainControl: return FieldOrFirst(7297, v, 5);
    case Contrast: return FieldOrFirst(7276, v, 4);
    case Saturation: return FieldOrFirst(7312, v, 4);
    case Sharpness: return FieldOrFirst(7317, v, 4);
    default: return std::nullopt;
    }
}

}

int FormatExifAttribute(const CCustomData& record, unsigned code, CTagValue& value, _TAGDATA_INFO wanted) {
    const auto tag = static_cast<ExifTag>(code & 0xFFFF);
    if (tag == SubjectDistance && (wanted == TAGDATA_TEXT || wanted == TAGDATA_LENGTH))
        value.SetLength(value.GetFloat() * kMillimetresPerMetre);
    if (wanted == TAGDATA_TEXT) {
        if (const auto text = Describe(record, tag, value)) value.SetText(*text);
        value.TrimText();
    } else if (const auto unitTag = GetUnitTag(tag); unitTag && wanted == TAGDATA_RESOLUTION) {
        uint32_t unit;
        record.GetUInt(ExifAttribute(*unitTag), unit, kPerInch);
        value.SetResolution(value.GetFloat() * (unit == kPerCentimetre ? 2.54f : 1));
    }
    return 1;
}
