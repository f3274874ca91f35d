#pragma once

#include "bitmapzor/image/pixels/Bitmap.h"
#include "bitmapzor/image/pixels/SPix.h"

#include <span>

/// A bitmap whose pixels are plain values of one kind. Keep bitmaps as the class of their storage, not of their
/// channel: a type may have been given to a bitmap of another class.
template <class PixelType, BitmapType storage> class CTypedBitmap : public Bitmap {
public:
    using Pixel = PixelType;
    static constexpr BitmapType kType = storage;

    CTypedBitmap() : CTypedBitmap(0, 0) {}
    CTypedBitmap(int width, int height) : Bitmap(storage, sizeof(Pixel)) { Bitmap::InitBitmap(width, height); }

    const Pixel* GetLine(int y) const { return static_cast<const Pixel*>(Bitmap::GetLine(y)); }
    Pixel* GetLine(int y) { return static_cast<Pixel*>(Bitmap::GetLine(y)); }
    /// All rows, one after the other.
    std::span<const Pixel> GetPixels() const { return {GetLine(0), GetPixelCount()}; }
    std::span<Pixel> GetPixels() { return {GetLine(0), GetPixelCount()}; }

    /// For storages of colours and greys.
    void ToSPixel(const Pixel* pixel, SPix& value) const { value = pixel; }
    void FromSPixel(SPix& value, Pixel* pixel) const { value.Store(*pixel); }

protected:
    ~CTypedBitmap() override = default;

private:
    size_t GetPixelCount() const { return Bitmap::GetLine(0) ? size_t(m_width) * size_t(m_height) : 0; }
};

/// A storage under another meaning.
template <class Storage, BitmapType type> class CChannelBitmap : public Storage {
public:
    static constexpr BitmapType kType = type;

    CChannelBitmap() : CChannelBitmap(0, 0) {}
    CChannelBitmap(int width, int height) : Storage(width, height) { this->SetType(type); }

protected:
    ~CChannelBitmap() override = default;
};

template <class Pixel, BitmapType storage> class CTypedBitmapWithAlpha : public CTypedBitmap<Pixel, storage> {
public:
    using CTypedBitmap<Pixel, storage>::CTypedBitmap;

    bool HasAlpha() const override { return true; }
    bool InvertAlpha() override {
        for (Pixel& pixel : this->GetPixels()) pixel.a = 255 - pixel.a;
        return true;
    }
    /// These are true without pixels.
    bool CheckAlphaValue(unsigned value) const {
        return std::ranges::all_of(this->GetPixels(), [=](const Pixel& pixel) { return pixel.a == value; });
    }
    bool IsFullyOpaque() const { return CheckAlphaValue(0); }
    bool IsFullyTransparent() const { return CheckAlphaValue(255); }
};

using rgbBitmap = CTypedBitmap<rgbPixel, BITMAP_RGB>;
using rgbShortBitmap = CTypedBitmap<rgbShortPixel, BITMAP_RGBSHORT>;
using cmykBitmap = CTypedBitmap<cmykPixel, BITMAP_CMYK>;
using g16Bitmap = CTypedBitmap<g16Pixel, BITMAP_G16>;
using gaBitmap = CTypedBitmapWithAlpha<gaPixel, BITMAP_GA>;

class g8Bitmap : public CTypedBitmap<g8Pixel, BITMAP_G8> {
public:
    using CTypedBitmap::CTypedBitmap;
};

class rgbaBitmap : public CTypedBitmapWithAlpha<rgbaPixel, BITMAP_RGBA> {
public:
    using CTypedBitmapWithAlpha::CTypedBitmapWithAlpha;

    /// Joins colours and a mask of type BITMAP_G8 or BITMAP_ALPHA; null for another type or size.
    static rgbaBitmap* CreateRGBABitmap(const rgbBitmap* color, const Bitmap* alpha, bool invert);
};

/// A mask: 0 is opaque.
class alphaBitmap : public CChannelBitmap<g8Bitmap, BITMAP_ALPHA> {
public:
    using CChannelBitmap::CChannelBitmap;
};

using nonclampedBitmap = CChannelBitmap<rgbaBitmap, BITMAP_NONCLAMPED>;
using materialBitmap = CChannelBitmap<g8Bitmap, BITMAP_MATERIAL>;
using coverageBitmap = CChannelBitmap<g8Bitmap, BITMAP_COVERAGE>;
using objectBitmap = CChannelBitmap<g16Bitmap, BITMAP_OBJECT>;
using coverage16Bitmap = CChannelBitmap<g16Bitmap, BITMAP_COVERAGE16>;
using backgroundBitmap = CChannelBitmap<rgbBitmap, BITMAP_BACKGROUND>;
using materialcolorBitmap = CChannelBitmap<rgbBitmap, BITMAP_MATERIALCOLOR>;
using transparencyBitmap = CChannelBitmap<rgbBitmap, BITMAP_TRANSPARENCY>;
using weightBitmap = CChannelBitmap<rgbBitmap, BITMAP_WEIGHT>;
