#pragma once

#include "platform/core/Numbers.h"
#include "zortools/foundation/records/CustomData.h"

// What the parsers of pictures and their dialogs agree on. Keys and numbers are stored in the user's options.

enum ImageDialog : unsigned {
    DIALOG_ANIMATED_GIF = 7134,
    DIALOG_AVI = 7135,
    DIALOG_COMPRESSION = 7137,
    DIALOG_ZPIC = 7138,
    DIALOG_GIF = 7139,
    DIALOG_JPEG = 7141,
    DIALOG_AVI_COMPRESSOR = 7148,
};

/// Values are UInt unless another kind is named.
enum ImageOption : uint32_t {
    OPTION_FRAMES = "2DFR"_4cc, ///< pointer to the CFrameBitmap being saved, for as long as a dialog is shown

    // Animations and movies
    OPTION_WIDTH = "WIDY"_4cc, ///< Int for a movie, as is the height
    OPTION_HEIGHT = "HEIG"_4cc,
    OPTION_KEEP_PROPORTIONS = "KPPR"_4cc, ///< Bool
    OPTION_KEEP_SIZE = "KPSZ"_4cc,        ///< 1: frames are cropped or centred, not resized
    OPTION_BACKGROUND = "BACK"_4cc,       ///< ULong: the colour around smaller frames
    OPTION_COLOR_COUNT = "CONB"_4cc,
    OPTION_PALETTE_MODE = "MODE"_4cc, ///< 0 exact if possible, 1 exact only, 2 adaptive
    OPTION_DITHER = "DITH"_4cc,

    // Animations
    OPTION_TRANSPARENT = "TRSP"_4cc,       ///< Bool
    OPTION_TRANSPARENT_COLOR = "TRCL"_4cc, ///< ULong
    OPTION_DELAY = "DELA"_4cc,             ///< Float, in seconds
    OPTION_DISPOSAL = "DISP"_4cc,
    OPTION_LOOPS = "ITER"_4cc,
    OPTION_LZW = "LZWC"_4cc, ///< Bool

    // Movies; see MovieSettings
    OPTION_RATE = "RATE"_4cc, ///< Int
    OPTION_REDUCE_COLORS = "256C"_4cc,
    OPTION_COMPRESSOR = "COMP"_4cc,         ///< ULong
    OPTION_COMPRESSOR_QUALITY = "QUAL"_4cc, ///< Long, as are the next two
    OPTION_DATA_RATE = "AVIR"_4cc,
    OPTION_KEY_FRAMES = "KEYF"_4cc,
    OPTION_BITS = "DEPH"_4cc, ///< Int
};

// Values of attributes that the dialogs set.
constexpr uint32_t kDefaultQuality = 75;
constexpr uint32_t kNotInterlaced = 1, kProgressive = 3;
constexpr uint32_t kNotCompressed = 1, kCompressedByLzw = 11;
/// Of ATTRIBUTE_ALPHA, which the dialogs set to one of the first two. A reader notes only that there is transparency;
/// that stays until the user gives it up.
constexpr uint32_t kGifOpaque = 1, kGifTransparent = 2, kHasTransparency = 3;
/// Of ATTRIBUTE_COLORSPACE, for CMYK.
constexpr uint32_t kInkColorspace = 12;

inline uint32_t GetUIntOr(const CCustomData& record, uint32_t key, uint32_t fallback) {
    record.GetUInt(key, fallback, fallback);
    return fallback;
}
