#pragma once

#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <array>

template <class Key> class CHashTable;

/// How indexedBitmap::Create finds a palette.
enum IndexedFlags : unsigned {
    INDEXED_QUANTIZE = 0x01,   ///< choose colours when no exact palette is made
    INDEXED_EXACT_ONLY = 0x02, ///< the picture's own colours, or nothing
    INDEXED_DITHER = 0x10,     ///< choose by median cut and diffuse the error, instead of by least variance
    INDEXED_TRY_EXACT = 0x20,
    INDEXED_MONOCHROME = 0x40, ///< black and white
};

/// One index a pixel into a palette of at most 256 colours. Entries that were never set are black.
class indexedBitmap : public Bitmap {
public:
    using Pixel = indexedPixel;
    static constexpr BitmapType kType = BITMAP_INDEXED;
    static constexpr int kMaxColors = 256;

    indexedBitmap() : indexedBitmap(0, 0) {}
    indexedBitmap(int width, int height) : indexedBitmap(BITMAP_INDEXED, width, height) {}

    /// A palette picture of any bitmap; null when the flags or more than 256 `colors` allow none. A source that is the
    /// answer already is copied, or with `keep` returned itself, without a further reference.
    static indexedBitmap* Create(Bitmap* source, bool keep, int colors, unsigned flags);
    /// The source's own colours, from dark to bright; null for more than 256, or than 2 with INDEXED_MONOCHROME.
    static indexedBitmap* ExactReduce(const rgbBitmap* source, unsigned flags);
    /// The number of different colours, which are added to the table when one is given. With `stopAbove256`, -1 when
    /// there are more. A palette picture answers with the size of its palette.
    static int GetColorNbr(const Bitmap* source, bool stopAbove256, CHashTable<uint32_t>* colors = nullptr);

    const Pixel* GetLine(int y) const { return static_cast<const Pixel*>(Bitmap::GetLine(y)); }
    Pixel* GetLine(int y) { return static_cast<Pixel*>(Bitmap::GetLine(y)); }
    std::span<const Pixel> GetPixels() const { return {GetLine(0), GetLine(0) ? GetMemorySize() : 0}; }
    std::span<Pixel> GetPixels() { return {GetLine(0), GetLine(0) ? GetMemorySize() : 0}; }
    void ToSPixel(const Pixel* pixel, SPix& value) const { value = &m_palette[pixel->index]; }
    void FromSPixel(SPix& value, Pixel* pixel) const { pixel->index = FindNearestColor(value); }

    /// All 256 entries, of which GetColorNbr are in use.
    const rgbPixel* GetLut() const { return m_palette.data(); }
    rgbPixel* GetLut() { return m_palette.data(); }
    /// Ignored for more than 256 entries; the palette gets at least two.
    void SetLut(const rgbPixel* table, int count);
    void SetColor(int index, uint8_t r, uint8_t g, uint8_t b) { m_palette[size_t(index)] = {r, g, b}; }
    uint16_t GetColorNbr() const { return m_colorCount; }
    uint16_t SetColorNbr(uint16_t count) { return m_colorCount = std::min<uint16_t>(count, kMaxColors); }
    /// The largest power of two within the palette's size, and its exponent.
    uint16_t GetFormatedColorNbr(uint8_t& bits) const;
    /// INDEXED_QUANTIZE or INDEXED_EXACT_ONLY as the palette came about; 0 when it was given.
    int GetIndexedMode() const { return int(m_mode & 0xF); }
    /// The first of the nearest entries.
    uint8_t FindNearestColor(rgbPixel color) const;

    void GetTypeName(CString& name) const override;
    void Inherit(const Bitmap* model) override;
    /// Clears the palette too, unless the size is empty.
    void InitBitmap(int width, int height) override;

protected:
    indexedBitmap(BitmapType type, int width, int height);
    ~indexedBitmap() override = default;

private:
    std::array<rgbPixel, kMaxColors> m_palette{};
    uint16_t m_colorCount = 0;
    unsigned m_mode = 0;
};

/// Indices 0 and 1, normally black and white; still a byte each.
class monochromeBitmap : public indexedBitmap {
public:
    static constexpr BitmapType kType = BITMAP_MONOCHROME;

    monochromeBitmap() : monochromeBitmap(0, 0) {}
    monochromeBitmap(int width, int height) : indexedBitmap(BITMAP_MONOCHROME, width, height) {}
};
