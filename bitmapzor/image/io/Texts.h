/*
 * Numbers the texts, so that code can ask for one without knowing the language or the wording.
 */
#pragma once

/// The texts of the readers and writers of pictures.
namespace ImageIoText {
enum : unsigned {
    kNoFlashPlayer = 7162,
    kFlashPreview = 7163,
    kNoGifFrames = 7185,
    kConvertingImages = 7186,
    kConvertingGifFrame = 7187,
    kCompressorLosesColors = 7224,
    kCompressorLacksPalette = 7225,
    kFormatSupport = 7232,
    kGhostscriptNeeded = 7250,
    kAlphaOption = 7262,
    kQualityOption = 7263,
    kCompressionOption = 7264,
    kProgressiveOption = 7265,
    kNoParameters = 7366,
    kUnknownException = 7376,
    kAskConversion = 7381,
    kCannotExport = 7383,
    kSaveFailed = 7386,
    kAskLosses = 7400,
    // Counted on from 7400: this is 7401 and `kInks` 7409. A name put in between renumbers those
    // behind it.
    kTransparency,
    kFineColors,
    kForeignColors,
    kOtherImages,
    kHalfTransparency,
    kOtherSize,
    kOrientation,
    kBeyondLimits,
    kInks,
};
}
