#pragma once

#include <cstdint>

/// The tags of Exif 2.2 that are read or shown in a way of their own.
enum class ExifTag : uint16_t {
    Compression = 259,
    PhotometricInterpretation = 262,
    Orientation = 274,
    XResolution = 282,
    YResolution = 283,
    PlanarConfiguration = 284,
    ResolutionUnit = 296,
    WhitePoint = 318,
    PrimaryChromaticities = 319,
    ReferenceBlackWhite = 532,
    ExposureTime = 33434,
    FNumber = 33437,
    ExifOffset = 34665,
    ExposureProgram = 34850,
    ISOSpeedRatings = 34855,
    ComponentsConfiguration = 37121,
    ShutterSpeedValue = 37377,
    ApertureValue = 37378,
    BrightnessValue = 37379,
    ExposureBiasValue = 37380,
    MaxApertureValue = 37381,
    MeteringMode = 37383,
    LightSource = 37384,
    Flash = 37385,
    FocalLength = 37386,
    TiffFlashEnergy = 37387,
    SubjectArea = 37396,
    ColorSpace = 40961,
    InteroperabilityOffset = 40965,
    FlashEnergy = 41483,
    FocalPlaneXResolution = 41486,
    FocalPlaneYResolution = 41487,
    FocalPlaneResolutionUnit = 41488,
    SubjectLocation = 41492,
    SensingMethod = 41495,
    FileSource = 41728,
    SceneType = 41729,
    ExposureMode = 41986,
    WhiteBalance = 41987,
    SceneCaptureType = 41990,
    GainControl = 41991,
    Contrast = 41992,
    Saturation = 41993,
    Sharpness = 41994,
};

/// The code of the image attribute that holds a tag: "EX" and the tag's number.
constexpr unsigned ExifAttribute(ExifTag tag) { return 0x45580000u | static_cast<unsigned>(tag); }
