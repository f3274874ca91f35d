/*
 * Converts between the program's bitmaps and QImage, copying the pixels row by row in both
 * directions. A bitmap's alpha counts transparency, 0 being opaque, while Qt's counts opacity, so
 * it is turned round on the way. ToQImage and FromQImage do the conversion, and the remaining
 * functions combine them for icons, for drawing and for resizing.
 */
#include "bitmapzor/dialogs/display/QtImage.h"

#include "bitmapzor/image/dib/Dib.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"

namespace {

// The return type of `convert` sets the size of a written pixel, so it must match `format`: one
// byte for Indexed8, a QRgb for the 32-bit formats.
template <class Source, class Convert> QImage MakeImage(const Source& source, QImage::Format format, Convert convert) {
    QImage image(source.GetWidth(), source.GetHeight(), format);
    for (int y = 0; y < image.height(); y++)
        std::ranges::transform(std::span(source.GetLine(y), size_t(image.width())),
                               reinterpret_cast<decltype(convert({}))*>(image.scanLine(y)), convert);
    return image;
}

/// `format` has the layout of the result's pixels.
template <class Result> CRef<Result> MakeBitmap(const QImage& image, QImage::Format format) {
    const QImage rows = image.convertToFormat(format);
    CRef bitmap(new Result(rows.width(), rows.height()));
    // Qt pads its rows to a multiple of four bytes, so three RGB888 pixels take 12 bytes and not
    // 9. One copy of the whole image would shift the rows.
    for (int y = 0; y < rows.height(); y++)
        std::memcpy(bitmap->GetLine(y), rows.constScanLine(y), size_t(rows.width()) * sizeof(typename Result::Pixel));
    return bitmap;
}

CRef<Bitmap> MakeNearestBitmap(const QImage& image) {
    // Asked before the palette, so that an indexed image with transparent entries becomes RGBA and
    // does not lose them. RGBA8888 is not premultiplied, so the conversion also undoes
    // premultiplied colours.
    if (image.hasAlphaChannel()) {
        auto rgba = MakeBitmap<rgbaBitmap>(image, QImage::Format_RGBA8888);
        rgba->InvertAlpha();
        return rgba;
    }
    if (image.colorCount() == 0) return MakeBitmap<rgbBitmap>(image, QImage::Format_RGB888);

    auto indexed = MakeBitmap<indexedBitmap>(image, QImage::Format_Indexed8);
    // Runs up to the count that SetColorNbr returns, not the one asked for.
    for (int i = 0, count = indexed->SetColorNbr(uint16_t(image.colorCount())); i < count; i++)
        indexed->SetColor(i, uint8_t(qRed(image.color(i))), uint8_t(qGreen(image.color(i))),
                          uint8_t(qBlue(image.color(i))));
    return indexed;
}

}

QImage ToQImage(const Bitmap& bitmap, bool keepAlpha, bool premultiply) {
    if (bitmap.IsEmpty()) return {};
    switch (GetDibDepth(bitmap, keepAlpha)) {
    case 32:
        return MakeImage(*bitmap.As<rgbaBitmap>(),
                         premultiply ? QImage::Format_ARGB32_Premultiplied : QImage::Format_ARGB32, [=](rgbaPixel p) {
                             // Without premultiplying, the colours get the fade of an opaque
                             // pixel, 0, and pass as they are. The alpha is still turned round: a
                             // stored 0 becomes 255.
                             const uint8_t fade = premultiply ? p.a : 0;
                             return qRgba(Premultiply(p.r, fade), Premultiply(p.g, fade), Premultiply(p.b, fade),
                                          255 - p.a);
                         });
    case 8: {
        const auto indexed = bitmap.As<indexedBitmap>();
        QImage image = MakeImage(*indexed, QImage::Format_Indexed8, [](indexedPixel p) { return p.index; });
        // Pixels may use an index beyond the declared colours: with 16 colours and a pixel of
        // index 20 the table gets 21 entries. The maximum needs at least one pixel, which the
        // IsEmpty check above ensures.
        const int highest = std::ranges::max(indexed->GetPixels(), {}, &indexedPixel::index).index;
        QList<QRgb> table;
        for (const rgbPixel entry :
             std::span(indexed->GetLut(), size_t(std::max<int>(indexed->GetColorNbr(), highest + 1))))
            table.append(qRgb(entry.r, entry.g, entry.b));
        image.setColorTable(table);
        return image;
    }
    default:
        return MakeImage(*bitmap.As<rgbBitmap>(), QImage::Format_RGB32, [](rgbPixel p) { return qRgb(p.r, p.g, p.b); });
    }
}

Bitmap* FromQImage(const QImage& image, BitmapType type) {
    if (image.isNull()) return nullptr;
    CRef<Bitmap> bitmap = MakeNearestBitmap(image);
    // The caller owns the result either way. Detach gives up the reference held here, while after
    // CopyAsType the intermediate bitmap is released on return.
    return type == BITMAP_NONE || type == bitmap->GetType() ? bitmap.Detach() : bitmap->CopyAsType(type);
}

Bitmap* BitmapFromHIcon(const QImage& icon) {
    // The cast holds because FromQImage was asked for RGBA. A null image passes through as null.
    CRef rgba(static_cast<rgbaBitmap*>(FromQImage(icon, BITMAP_RGBA)));
    return rgba && rgba->IsFullyOpaque() ? rgba->CopyAsType(BITMAP_RGB) : rgba.Detach();
}

bool MakeCBitmap(QImage& image, const Bitmap* bitmap) {
    image = bitmap ? ToQImage(*bitmap, true, true) : QImage();
    return !image.isNull();
}

bool StretchCBitmap(QImage& image, int width, int height) {
    // An image that already has the size keeps its format and its alpha, as it skips the detour
    // through RGB.
    if (image.size() == QSize(width, height)) return true;
    const CRef rgb(FromQImage(image, BITMAP_RGB));
    // The image is replaced last, so it is unchanged when the conversion or the resize fails.
    return rgb && rgb->Resize(width, height, true) && MakeCBitmap(image, rgb.Get());
}
