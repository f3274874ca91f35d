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
    OPTION_FRAMES = FourCC("2DFR"), ///< pointer to the CFrameBitmap being saved, for as long as a dialog is shown

    // Animations and movies
    OPTION_WIDTH = FourCC("WIDY"), ///< Int for a movie, as is the height
    OPTION_HEIGHT = FourCC("HEIG"),
    OPTION_KEEP_PROPORTIONS = FourCC("KPPR"), ///< Bool
    OPTION_KEEP_SIZE = FourCC("KPSZ"),        ///< 1: frames are cropped or centred, not resized
    OPTION_BACKGROUND = FourCC("BACK"),       ///< ULong: the colour around smaller frames
    OPTION_COLOR_COUNT = FourCC("CONB"),
    OPTION_PALETTE_MODE = FourCC("MODE"), ///< 0 exact if possible, 1 exact only, 2 adaptive
    OPTION_DITHER = FourCC("DITH"),

    // Animations
    OPTION_TRANSPARENT = FourCC("TRSP"),       ///< Bool
    OPTION_TRANSPARENT_COLOR = FourCC("TRCL"), ///< ULong
    OPTION_DELAY = FourCC("DELA"),             ///< Float, in seconds
    OPTION_DISPOSAL = FourCC("DISP"),
    OPTION_LOOPS = FourCC("ITER"),
    OPTION_LZW = FourCC("LZWC"), ///< Bool

    // Movies; see MovieSettings
    OPTION_RATE = FourCC("RATE"), ///< Int
    OPTION_REDUCE_COLORS = FourCC("256C"),
    OPTION_COMPRESSOR = FourCC("COMP"),         ///< ULong
    OPTION_COMPRESSOR_QUALITY = FourCC("QUAL"), ///< Long, as are the next two
    OPTION_DATA_RATE = FourCC("AVIR"),
    OPTION_KEY_FRAMES = FourCC("KEYF"),
    OPTION_BITS = FourCC("DEPH"), ///< Int
};

// Values of attributes that the dialogs set.
constexpr uint32_t kDefaultQuality = 75;
constexpr uint32_t kNotInterlaced = 1, kProgressive = 3;
constexpr uint32_t kNotCompressed = 1, kCompressedByLzw = 11;
constexpr uint32_t kGifOpaque = 1, kGifTransparent = 2;

inline uint32_t GetUIntOr(const CCustomData& record, uint32_t key, uint32_t fallback) {
    record.GetUInt(key, fallback, fallback);
    return fallback;
}
