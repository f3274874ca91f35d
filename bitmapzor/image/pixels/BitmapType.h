#pragma once

#include <cstdint>

/// What the pixels of a bitmap mean: one bit each, so that types combine into masks. The numbers are stored in files.
enum BitmapType : uint32_t {
    BITMAP_NONE = 0,

    // Pictures
    BITMAP_RGB = 0x1,
    BITMAP_RGBA = 0x2,
    BITMAP_G8 = 0x4,
    BITMAP_GA = 0x8,
    BITMAP_RGBSHORT = 0x10,
    BITMAP_INDEXED = 0x20,
    BITMAP_MONOCHROME = 0x40,
    BITMAP_CMYK = 0x80,
    BITMAP_MAGICK = 0x100,

    // Channels
    BITMAP_ALPHA = 0x1000,
    BITMAP_Z = 0x2000,
    BITMAP_MATERIAL = 0x4000,
    BITMAP_OBJECT = 0x8000,
    BITMAP_UV = 0x10000,
    BITMAP_NORMAL = 0x20000,
    BITMAP_NONCLAMPED = 0x40000,
    BITMAP_COVERAGE = 0x80000,
    BITMAP_COVERAGE16 = 0x100000,
    BITMAP_BACKGROUND = 0x200000,
    BITMAP_MATERIALCOLOR = 0x400000,
    BITMAP_TRANSPARENCY = 0x800000,
    BITMAP_VELOCITY = 0x1000000,
    BITMAP_WEIGHT = 0x2000000,
    BITMAP_FLOAT = 0x4000000, ///< the storage of depths and normals; no bitmap is made of this type
    BITMAP_G16 = 0x8000000,
};

constexpr uint32_t BITMAP_PICTURE_TYPES = 0xFFF;
constexpr uint32_t BITMAP_ALL_TYPES = 0xFFFFFFF;
