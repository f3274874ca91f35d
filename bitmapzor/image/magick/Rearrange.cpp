/*
 * Builds a picture of a new size by fetching each new pixel from its place in the old one. For
 * each row, MovePixels asks findOrigins for the source positions and has Gather copy the bytes of
 * each plane. Plain bitmaps have one plane; ImageMagick images go through RearrangeImage and may
 * have two. ChooseFill prepares the bytes for pixels from outside before the rows start. TakeOver
 * comes after the last row, so a stop or an exception leaves the bitmap as it was.
 */
#include "bitmapzor/image/magick/Rearrange.h"

#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"

#include <cstring>

using MagickCore::IndexPacket;
using MagickCore::PixelPacket;

namespace {

/// Values of one size, one for each pixel. ImageMagick has a second such array for indices or black ink.
struct Plane {
    const void* from;
    void* to;
    size_t valueSize;
    // Stays zero when no fill colour is given. Eight bytes hold the widest value that Gather
    // copies.
    std::array<std::byte, 8> fill{};
};

// Rows must lie end to end without padding. In an old picture 10 pixels wide with 3-byte values,
// the pixel at x 4, y 2 has origin 24 and starts at byte 72. Origins other than kOutside must lie
// within the old picture.
template <size_t size> void Gather(const Plane& plane, std::span<const ptrdiff_t> origins, int y) {
    const auto* from = static_cast<const std::byte*>(plane.from);
    auto* to = static_cast<std::byte*>(plane.to) + size_t(y) * origins.size() * size;
    for (const ptrdiff_t origin : origins) {
        std::memcpy(to, origin == kOutside ? plane.fill.data() : from + size_t(origin) * size, size);
        to += size;
    }
}

bool MovePixels(std::span<const Plane> planes, CSize size, const char* step, const RowOrigins& findOrigins) {
    std::vector<ptrdiff_t> origins(size_t(size.cx));
    for (int y = 0; y < size.cy; y++) {
        if (!ReportMagickRow(step, y, size.cy)) return false;
        // One set of origins serves all planes, so an index or black value moves along with its
        // pixel.
        findOrigins(y, origins);
        for (const Plane& plane : planes) {
            // Sizes other than 1 to 4 are copied as 8 bytes, so a plane's valueSize must be 1, 2,
            // 3, 4 or 8.
            switch (plane.valueSize) {
            case 1: Gather<1>(plane, origins, y); break;
            case 2: Gather<2>(plane, origins, y); break;
            case 3: Gather<3>(plane, origins, y); break;
            case 4: Gather<4>(plane, origins, y); break;
            default: Gather<8>(plane, origins, y);
            }
        }
    }
    return true;
}

uint32_t ToGray(uint32_t color) {
    const rgbPixel rgb = UnpackColor(color);
    // The multiplication spreads the grey over three bytes: 0x80 becomes 0x808080.
    return Luma(rgb.r, rgb.g, rgb.b) * 0x010101;
}

void ChooseFill(const Bitmap& bitmap, uint32_t color, Plane& plane) {
    const BitmapType storage = bitmap.GetBaseClass();
    if (storage & (BITMAP_FLOAT | BITMAP_UV)) return;
    if (const auto* indexed = dynamic_cast<const indexedBitmap*>(&bitmap)) {
        plane.fill[0] = std::byte{indexed->FindNearestColor(UnpackColor(color))};
        return;
    }
    // A picture of one pixel goes through the usual conversion, so the fill gets the bytes that a
    // pixel of this colour would have in that storage.
    const CRef sample(new rgbBitmap(1, 1));
    *sample->GetLine(0) = UnpackColor(storage & (BITMAP_G8 | BITMAP_GA | BITMAP_G16) ? ToGray(color) : color);
    std::memcpy(plane.fill.data(), CRef(sample->CopyAsType(storage))->GetLine(0), plane.valueSize);
}

void ChooseFill(const Magick::Image& image, uint32_t color, Plane& pixels, Plane& indices) {
    const MagickCore::Image& core = *image.constImage();
    if (IsGrayColorspace(core.colorspace)) color = ToGray(color);
    const std::unique_ptr<Magick::Image> sample(magickBitmap::NewMagickImage({1, 1}, ToMagickColor(color)));
    if (!IsScreenColorspace(core.colorspace)) sample->colorSpace(core.colorspace);
    PixelPacket pixel = ReadPixels(*sample, 0)[0];
    IndexPacket index = core.colorspace == MagickCore::CMYKColorspace ? *sample->getConstIndexes() : 0;

    // In a palette image, colour and index have to agree, so both come from the nearest entry.
    // Opacity 0 makes the fill opaque.
    if (core.storage_class == MagickCore::PseudoClass) {
        const std::span palette(core.colormap, core.colors);
        const auto nearest = std::ranges::min_element(
            palette, {}, [&](const PixelPacket& entry) { return SquaredDistance(ToRgb(entry), ToRgb(pixel)); });
        index = IndexPacket(nearest - palette.begin());
        pixel = *nearest;
        pixel.opacity = 0;
    }
    std::memcpy(pixels.fill.data(), &pixel, sizeof pixel);
    std::memcpy(indices.fill.data(), &index, sizeof index);
}

bool RearrangeImage(magickBitmap& bitmap, CSize size, const char* step, const RowOrigins& findOrigins,
                    std::optional<uint32_t> fillColor) {
    const Magick::Image& source = *bitmap.GetMagickImage();
    const size_t width = size_t(size.cx), height = size_t(size.cy);
    Magick::Image target = source;
    // Given a size, CloneImage keeps the settings but not the pixels, which are written below.
    Transform(target, MagickCore::CloneImage, width, height, MagickCore::MagickTrue);

    const CMagickErrors errors;
    PixelPacket* to = errors.Check(MagickCore::QueueAuthenticPixels(target.image(), 0, 0, width, height, errors));
    // The braces are evaluated from left to right, and this order is needed: GetVirtualIndexQueue
    // refers to the region that ReadPixels has just read. Both images are opened as one block
    // because Gather counts from the first pixel.
    Plane planes[] = {
        {ReadPixels(source, 0, bitmap.GetHeight()).data(), to, sizeof(PixelPacket)},
        {MagickCore::GetVirtualIndexQueue(source.constImage()), MagickCore::GetAuthenticIndexQueue(target.image()),
         sizeof(IndexPacket)},
    };
    if (fillColor) ChooseFill(source, *fillColor, planes[0], planes[1]);
    // The second plane is left out unless both images have an index channel.
    if (!MovePixels(std::span(planes, planes[1].from && planes[1].to ? 2 : 1), size, step, findOrigins)) return false;
    target.syncPixels();
    TakeOver(bitmap, *CRef(new magickBitmap(new Magick::Image(target))));
    return true;
}

}

bool Rearrange(Bitmap& bitmap, CSize size, const char* step, const RowOrigins& findOrigins,
               std::optional<uint32_t> fillColor) try {
    if (bitmap.IsEmpty() || size.cx <= 0 || size.cy <= 0) return false;
    if (auto* held = dynamic_cast<magickBitmap*>(&bitmap))
        return RearrangeImage(*held, size, step, findOrigins, fillColor);

    const CRef result(Bitmap::CreateFrom(&bitmap, size.cx, size.cy));
    Plane plane{std::as_const(bitmap).GetLine(0), result->GetLine(0), size_t(bitmap.GetPixelMemorySize())};
    if (fillColor) ChooseFill(bitmap, *fillColor, plane);
    // On a stop, `result` is dropped half filled.
    if (!MovePixels({&plane, 1}, size, step, findOrigins)) return false;
    TakeOver(bitmap, *result);
    return true;
} catch (const std::exception&) {
    return false;
}
