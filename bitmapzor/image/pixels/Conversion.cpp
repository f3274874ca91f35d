/*
 * Fills one bitmap from another, with rows of 16-bit colour and transparency as the common form
 * between storages. ConvertPixels chooses the way: ImageMagick pictures, palette targets and equal
 * storage have short cuts, and what is left is first made visible, then read and written row by
 * row through one buffer. ReadRow and WriteRow switch on the storage, not on the type, so a
 * channel travels like the picture whose layout it shares. Sizes are not compared, so the caller
 * must pass a target as large as the source.
 */
#include "bitmapzor/image/pixels/Conversion.h"

#include "bitmapzor/image/magick/MagickBitmap.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"

#include <cassert>
#include <cstring>

namespace {

// Without a given transparency the pixel comes out opaque, since 0 means opaque.
rgba64Pixel Widen(rgbPixel p, uint8_t a = 0) {
    return {WidenSample(p.r), WidenSample(p.g), WidenSample(p.b), WidenSample(a)};
}
rgba64Pixel Widen(rgbaPixel p) { return Widen({p.r, p.g, p.b}, p.a); }
rgbPixel NarrowColor(rgba64Pixel p) { return {NarrowSample(p.r), NarrowSample(p.g), NarrowSample(p.b)}; }
rgbaPixel Narrow(rgba64Pixel p) { return {NarrowSample(p.r), NarrowSample(p.g), NarrowSample(p.b), NarrowSample(p.a)}; }
uint16_t Gray(rgba64Pixel p) { return uint16_t(Luma(p.r, p.g, p.b)); }

template <class Pixel, class Convert> void Read(const void* line, std::span<rgba64Pixel> row, Convert convert) {
    std::ranges::transform(std::span(static_cast<const Pixel*>(line), row.size()), row.begin(), convert);
}

// The return type of `convert` fixes how far the output advances, so it has to be exactly as large
// as a pixel of the target's storage.
template <class Convert> void Write(std::span<const rgba64Pixel> row, void* line, Convert convert) {
    std::ranges::transform(row, static_cast<decltype(convert(row[0]))*>(line), convert);
}

// One copy covers the picture because rows lie without padding; both sides must have the same
// storage and size.
void CopyBytes(const Bitmap& source, Bitmap& target) {
    std::memcpy(target.GetLine(0), source.GetLine(0), source.GetMemorySize());
}

void ConvertToPalette(const Bitmap& source, indexedBitmap& target) {
    const bool monochrome = target.GetBaseClass() == BITMAP_MONOCHROME;
    const auto* indexed = dynamic_cast<const indexedBitmap*>(&source);
    // Indices can be kept when the palette suits the target. A monochrome target needs exactly 2
    // colours, so a source with 16 is reduced further down.
    if (indexed && (!monochrome || indexed->GetColorNbr() == 2)) {
        CopyBytes(source, target);
        // Inherit brings the source's type along with its palette, so the target's own is put
        // back; a 2-colour indexed source thus leaves a monochrome target monochrome.
        const BitmapType type = target.GetType();
        target.Inherit(indexed);
        target.SetType(type);
        return;
    }
    constexpr unsigned kBest = INDEXED_TRY_EXACT | INDEXED_QUANTIZE | INDEXED_DITHER;
    const CRef rgb(source.CopyAsType(BITMAP_RGB));
    const CRef reduced(indexedBitmap::Create(rgb.Get(), false, indexedBitmap::kMaxColors,
                                             monochrome ? kBest | INDEXED_MONOCHROME : kBest));
    // The pixels change hands first, then the palette that their indices refer to.
    target.GetPixelsFrom(reduced.Get());
    target.Inherit(reduced.Get());
}

}

// A rendering is a new bitmap whose one reference the CRef takes over, while the last line shares
// the source, so callers release both alike.
CRef<const Bitmap> GetVisibleForm(const Bitmap& source) {
    if (const auto* depths = dynamic_cast<const floatBitmap*>(&source))
        return CRef(depths->GetFloatBitmap(BITMAP_RGB, true, 1));
    if (const auto* coordinates = dynamic_cast<const uvBitmap*>(&source))
        return CRef(coordinates->GetUVBitmap(BITMAP_RGB));
    if (const auto* deep = dynamic_cast<const g16Bitmap*>(&source)) {
        CRef gray(new g8Bitmap(source.GetWidth(), source.GetHeight()));
        // The high byte is cut off, not rounded: 0x12FF gives 0x12, where NarrowSample would give
        // 0x13.
        std::ranges::transform(deep->GetPixels(), gray->GetPixels().begin(),
                               [](g16Pixel p) { return g8Pixel{uint8_t(p.g >> 8)}; });
        return gray;
    }
    return CRef<const Bitmap>::Share(&source);
}

void ReadRow(const Bitmap& source, int y, std::span<rgba64Pixel> row) {
    const void* line = source.GetLine(y);
    switch (source.GetBaseClass()) {
    case BITMAP_RGB: return Read<rgbPixel>(line, row, [](auto p) { return Widen(p); });
    case BITMAP_RGBA:
    // The four bytes of a float pass as r, g, b and a. Widening and narrowing returns each byte,
    // so WriteRow can restore the value bit for bit.
    case BITMAP_FLOAT: return Read<rgbaPixel>(line, row, [](auto p) { return Widen(p); });
    case BITMAP_G8: return Read<g8Pixel>(line, row, [](auto p) { return Widen({p.g, p.g, p.g}, 0); });
    case BITMAP_GA: return Read<gaPixel>(line, row, [](auto p) { return Widen({p.g, p.g, p.g}, p.a); });
    case BITMAP_G16: return Read<g16Pixel>(line, row, [](auto p) { return rgba64Pixel{p.g, p.g, p.g, 0}; });
    case BITMAP_RGBSHORT: return Read<rgbShortPixel>(line, row, [](auto p) { return Widen(ToRgb(p)); });
    case BITMAP_CMYK: return Read<cmykPixel>(line, row, [](auto p) { return Widen(ToRgb(p)); });
    case BITMAP_INDEXED:
    case BITMAP_MONOCHROME: {
        const rgbPixel* palette = static_cast<const indexedBitmap&>(source).GetLut();
        // Indices are not checked, so they must lie within the palette.
        return Read<indexedPixel>(line, row, [=](auto p) { return Widen(palette[p.index]); });
    }
    default: assert(false && "this storage has no rows of colours");
    }
}

void WriteRow(std::span<const rgba64Pixel> row, Bitmap& target, int y) {
    void* line = target.GetLine(y);
    switch (target.GetBaseClass()) {
    case BITMAP_RGB: return Write(row, line, [](auto p) { return NarrowColor(p); });
    case BITMAP_RGBA:
    case BITMAP_FLOAT: return Write(row, line, [](auto p) { return Narrow(p); });
    // Grey is computed from the 16-bit components and rounded to a byte once, at the end.
    case BITMAP_G8: return Write(row, line, [](auto p) { return g8Pixel{NarrowSample(Gray(p))}; });
    case BITMAP_GA: return Write(row, line, [](auto p) { return gaPixel{NarrowSample(Gray(p)), NarrowSample(p.a)}; });
    case BITMAP_G16: return Write(row, line, [](auto p) { return g16Pixel{Gray(p)}; });
    case BITMAP_RGBSHORT: return Write(row, line, [](auto p) { return ToRgbShort(NarrowColor(p)); });
    case BITMAP_CMYK: return Write(row, line, [](auto p) { return ToCmyk(NarrowColor(p)); });
    // Red and blue carry U and V, as in GetUVBitmap; 65535 becomes 1, and green is lost.
    case BITMAP_UV: return Write(row, line, [](auto p) { return uvPixel{p.r / 65535.f, p.b / 65535.f}; });
    default: assert(false && "this storage takes no rows of colours");
    }
}

void ConvertPixels(const Bitmap& source, Bitmap& target, bool takeTransparency) {
    if (source.IsEmpty()) return;
    // This has to come before the ways that use GetLine, which is null for a magickBitmap.
    if (const auto* image = dynamic_cast<const magickBitmap*>(&source))
        return image->ConvertToType(&target, !takeTransparency);
    if (target.GetBaseClass() == BITMAP_MAGICK) return target.GetPixelsFrom(CRef(new magickBitmap(&source)).Get());
    // Palettes are handled before equal storage, because bytes copied alone would be indices
    // without their colours.
    if (auto* indexed = dynamic_cast<indexedBitmap*>(&target)) return ConvertToPalette(source, *indexed);
    // Equal storage ends here, before anything is rendered, so depths and coordinates keep their
    // exact values.
    if (source.GetBaseClass() == target.GetBaseClass()) return CopyBytes(source, target);

    const auto visible = GetVisibleForm(source);
    takeTransparency = takeTransparency && source.HasAlpha() && target.GetBaseClass() == BITMAP_G8;
    std::vector<rgba64Pixel> row(size_t(source.GetWidth()));
    for (int y = 0; y < source.GetHeight(); y++) {
        ReadRow(*visible, y, row);
        if (takeTransparency)
            Write(row, target.GetLine(y), [](auto p) { return NarrowSample(p.a); });
        else
            WriteRow(row, target, y);
    }
}
