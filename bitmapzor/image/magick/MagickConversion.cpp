/*
 * Carries pixels between the program's bitmaps and ImageMagick images. On the way out,
 * ConvertFromBitmap copies an image that is already there or has WriteImage fill a new one row by
 * row. On the way back, ConvertToType picks a reader by the target's storage and the image's
 * colour space, while ConvertToLayer first picks a storage and then adds transparency as a layer
 * if the first one lacks it. Opacity keeps its sense throughout, with 0 for opaque. Index and
 * black values belong to the row last read or queued, so the call for the row comes first.
 */
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "bitmapzor/image/pixels/Conversion.h"

using MagickCore::IndexPacket;
using MagickCore::PixelPacket;

namespace {

constexpr uint32_t kGrayStorages = BITMAP_G8 | BITMAP_GA | BITMAP_G16;
constexpr uint32_t kPaletteStorages = BITMAP_INDEXED | BITMAP_MONOCHROME;

// The palette gets the larger of the source's colour count and the highest index plus one: 16
// colours and a pixel with index 200 make 201 entries. AcquireImageColormap also turns the image
// into a palette one, which gives it an index channel.
void MakeColormap(MagickCore::Image& image, const indexedBitmap& source) {
    // An index beyond the palette would be read past ImageMagick's.
    const int highest = std::ranges::max(source.GetPixels(), {}, &indexedPixel::index).index;
    if (!MagickCore::AcquireImageColormap(&image, size_t(std::max<int>(source.GetColorNbr(), highest + 1))))
        throw Magick::ErrorCache("no room for the pixels of a palette");
    for (size_t i = 0; i < image.colors; i++) SetRgb(image.colormap[i], source.GetLut()[i]);
}

MagickCore::ImageType ChooseImageType(BitmapType storage, bool alpha) {
    if (storage == BITMAP_CMYK) return MagickCore::ColorSeparationType;
    if (storage & kGrayStorages) return alpha ? MagickCore::GrayscaleMatteType : MagickCore::GrayscaleType;
    if (storage & kPaletteStorages) return alpha ? MagickCore::PaletteMatteType : MagickCore::PaletteType;
    return alpha ? MagickCore::TrueColorMatteType : MagickCore::TrueColorType;
}

/// Black lies in the index channel.
void WriteInks(std::span<const cmykPixel> inks, PixelPacket* pixels, IndexPacket* black) {
    for (const cmykPixel ink : inks) {
        pixels->opacity = 0;
        SetRgb(*pixels++, {ink.c, ink.m, ink.y});
        *black++ = WidenSample(ink.k);
    }
}

void WriteImage(const Bitmap& source, const g8Bitmap* mask, Magick::Image& image) {
    const BitmapType storage = source.GetBaseClass();
    const size_t width = size_t(source.GetWidth());
    // With these storages a mask has no say, and `matte` below follows HasAlpha alone.
    if (storage == BITMAP_GA || storage == BITMAP_CMYK || storage == BITMAP_FLOAT) mask = nullptr;

    MagickCore::Image& core = *image.image();
    core.columns = core.magick_columns = width;
    core.rows = core.magick_rows = size_t(source.GetHeight());
    core.depth = storage == BITMAP_MONOCHROME ? 1 : storage == BITMAP_G16 ? 16 : 8;
    core.matte = mask || source.HasAlpha() ? MagickCore::MagickTrue : MagickCore::MagickFalse;
    // Size, colour space and palette must be settled before the first row is queued. ImageMagick
    // keeps an index channel for palette and CMYK images, and the loop writes through that pointer
    // for both.
    if (storage & kGrayStorages) core.colorspace = MagickCore::GRAYColorspace;
    if (storage == BITMAP_CMYK) core.colorspace = MagickCore::CMYKColorspace;
    const auto* indexed = dynamic_cast<const indexedBitmap*>(&source);
    if (indexed) MakeColormap(core, *indexed);

    const CMagickErrors errors;
    std::vector<rgba64Pixel> row(width);
    for (int y = 0; y < source.GetHeight(); y++) {
        // Queued pixels come without their old contents, so the loop must write all four fields.
        // The index pointer belongs to this row and is fetched anew after it.
        PixelPacket* pixels = errors.Check(MagickCore::QueueAuthenticPixels(&core, 0, y, width, 1, errors));
        IndexPacket* indices = MagickCore::GetAuthenticIndexQueue(&core);
        if (storage == BITMAP_CMYK) {
            WriteInks({static_cast<const cmykPixel*>(source.GetLine(y)), width}, pixels, indices);
        } else {
            ReadRow(source, y, row);
            for (size_t x = 0; x < width; x++) {
                pixels[x].red = row[x].r;
                pixels[x].green = row[x].g;
                pixels[x].blue = row[x].b;
                pixels[x].opacity = row[x].a;
            }
        }
        if (indexed) std::ranges::transform(std::span(indexed->GetLine(y), width), indices, &indexedPixel::index);
        // The mask replaces the opacity that came with the row. In a palette picture it is all or
        // nothing: 40 counts as 255 there, but stays 40 elsewhere before it is widened.
        if (const g8Pixel* gray = mask ? mask->GetLine(y) : nullptr)
            for (size_t x = 0; x < width; x++) pixels[x].opacity = WidenSample(indexed && gray[x].g ? 255 : gray[x].g);
        image.syncPixels();
    }
    core.type = ChooseImageType(storage, core.matte);
}

// The parameter is a copy that shares its pixels until colorSpace changes it, so the caller's
// image keeps its own space.
Magick::Image InScreenColors(Magick::Image image) {
    const CMagickHandlerScope unstoppable(nullptr); // a conversion has no way to say that it is half done
    if (!IsScreenColorspace(image.colorSpace())) image.colorSpace(MagickCore::sRGBColorspace);
    return image;
}

// ReadIndices depends on this check, because it narrows indices to a byte and copies the colours
// into a table of kMaxColors. ImageMagick's palettes can be longer.
bool HasSmallPalette(const MagickCore::Image& image) {
    return image.storage_class == MagickCore::PseudoClass && image.colors <= size_t(indexedBitmap::kMaxColors);
}

void ReadIndices(const Magick::Image& image, indexedBitmap& target) {
    const MagickCore::Image& core = *image.constImage();
    for (int y = 0; y < target.GetHeight(); y++) {
        // ReadPixels is needed for more than the width: it makes this row the one that
        // getConstIndexes points to.
        const size_t width = ReadPixels(image, y).size();
        std::ranges::transform(std::span(image.getConstIndexes(), width), target.GetLine(y),
                               [](IndexPacket index) { return indexedPixel{uint8_t(index)}; });
    }
    std::array<rgbPixel, indexedBitmap::kMaxColors> palette{};
    for (size_t i = 0; i < core.colors; i++) palette[i] = ToRgb(core.colormap[i]);
    target.SetLut(palette.data(), int(core.colors));
}

void ReadInks(const Magick::Image& image, Bitmap& target) {
    for (int y = 0; y < target.GetHeight(); y++) {
        const auto pixels = ReadPixels(image, y);
        const IndexPacket* black = image.getConstIndexes();
        // Cyan, magenta and yellow sit in the red, green and blue fields. The black pointer moves
        // on once per pixel, so the row must be walked from left to right.
        std::ranges::transform(pixels, static_cast<cmykPixel*>(target.GetLine(y)), [&](const PixelPacket& pixel) {
            const rgbPixel inks = ToRgb(pixel);
            return cmykPixel{inks.r, inks.g, inks.b, NarrowSample(*black++)};
        });
    }
}

void ReadTransparency(const Magick::Image& image, Bitmap& target) {
    for (int y = 0; y < target.GetHeight(); y++)
        std::ranges::transform(ReadPixels(image, y), static_cast<uint8_t*>(target.GetLine(y)), NarrowSample,
                               &PixelPacket::opacity);
}

void ReadColors(const Magick::Image& image, Bitmap& target) {
    if (target.GetBaseClass() == BITMAP_RGB) { // every photograph comes this way, so it takes no detour
        for (int y = 0; y < target.GetHeight(); y++)
            std::ranges::transform(ReadPixels(image, y), static_cast<rgbPixel*>(target.GetLine(y)),
                                   [](const PixelPacket& pixel) { return ToRgb(pixel); });
        return;
    }
    // Without matte the opacity field means nothing to ImageMagick, so masking it with 0 makes the
    // pixel opaque. A float target takes the field as it stands.
    const uint16_t opacityBits = image.matte() || target.GetBaseClass() == BITMAP_FLOAT ? 0xFFFF : 0;
    std::vector<rgba64Pixel> row(image.columns());
    for (int y = 0; y < target.GetHeight(); y++) {
        std::ranges::transform(ReadPixels(image, y), row.begin(), [=](const PixelPacket& pixel) {
            return rgba64Pixel{pixel.red, pixel.green, pixel.blue, uint16_t(pixel.opacity & opacityBits)};
        });
        WriteRow(row, target, y);
    }
}

bool IsBlackAndWhite(const MagickCore::Image& image) {
    if (image.colors != 2) return false;
    const uint32_t first = PackColor(ToRgb(image.colormap[0])), second = PackColor(ToRgb(image.colormap[1]));
    // Taking the smaller and the larger makes the order of the entries irrelevant: white then
    // black gives 0 and 0xFFFFFF and passes, black twice gives 0 and 0 and fails.
    return std::min(first, second) == 0 && std::max(first, second) == 0xFFFFFF;
}

BitmapType ChooseStorage(const Magick::Image& image, bool withAlpha) {
    const MagickCore::Image& core = *image.constImage();
    if (IsGrayColorspace(core.colorspace)) return withAlpha ? BITMAP_GA : BITMAP_G8;

    // Identifying the type means examining pixels, so it is done just for palette images whose
    // type is unknown.
    MagickCore::ImageType type = core.type;
    if (type == MagickCore::UndefinedType && core.storage_class == MagickCore::PseudoClass)
        type = MagickCore::IdentifyImageType(&core, CMagickErrors());
    if (type == MagickCore::GrayscaleType || type == MagickCore::GrayscaleMatteType) return BITMAP_G8;
    if (type == MagickCore::BilevelType) return BITMAP_MONOCHROME;
    if (HasSmallPalette(core)) return IsBlackAndWhite(core) ? BITMAP_MONOCHROME : BITMAP_INDEXED;
    return withAlpha ? BITMAP_RGBA : BITMAP_RGB;
}

}

// The caller owns the result, which is null for a missing or empty source. A mask of another size
// is dropped, since its rows are read at the source's width and height.
Magick::Image* magickBitmap::ConvertFromBitmap(const Bitmap* source, const g8Bitmap* mask, bool visual) {
    if (!source || source->IsEmpty()) return nullptr;
    if (mask && (mask->GetWidth() != source->GetWidth() || mask->GetHeight() != source->GetHeight())) mask = nullptr;

    if (const auto* held = dynamic_cast<const magickBitmap*>(source)) {
        // The wrapper lends SetAlpha to a copy, and release() takes the image out before the
        // wrapper is destroyed.
        const CRef copy(new magickBitmap(new Magick::Image(*held->m_image)));
        if (mask) copy->SetAlpha(true, mask);
        return copy->m_image.release();
    }
    std::unique_ptr<Magick::Image> image(NewMagickImage());
    WriteImage(visual || source->GetBaseClass() == BITMAP_UV ? *GetVisibleForm(*source) : *source, mask, *image);
    return image.release();
}

void magickBitmap::ConvertToType(Bitmap* target, bool gray) const {
    if (auto* held = dynamic_cast<magickBitmap*>(target)) return held->Adopt(ConvertFromBitmap(this, nullptr, true));
    if (IsEmpty()) return;
    // With `gray` set, as ChangeImage does, an alpha bitmap counts as a picture of its own and
    // receives the colours as grey instead of the transparency.
    if (!gray && target->GetType() == BITMAP_ALPHA && HasAlpha()) return ReadTransparency(*m_image, *target);
    // Inks go straight across; the step to screen colours below would take them through RGB and
    // back.
    if (target->GetBaseClass() == BITMAP_CMYK && GetColorSpace() == MagickCore::CMYKColorspace)
        return ReadInks(*m_image, *target);

    const Magick::Image image = InScreenColors(*m_image);
    auto* indexed = dynamic_cast<indexedBitmap*>(target);
    if (!indexed) return ReadColors(image, *target);

    const MagickCore::Image& core = *image.constImage();
    // Indices are kept for an indexed target or a palette of two. A palette of 200 meant for
    // monochrome storage goes through RGB instead, and ConvertPixels finds the new indices.
    if (HasSmallPalette(core) && (target->GetBaseClass() == BITMAP_INDEXED || core.colors == 2))
        return ReadIndices(image, *indexed);
    const CRef rgb(new rgbBitmap(m_width, m_height));
    ReadColors(image, *rgb);
    ConvertPixels(*rgb, *target);
}

CLayerBitmap* magickBitmap::ConvertToLayer(bool separateAlpha) const {
    if (IsEmpty()) return nullptr;
    const CRef shown(new magickBitmap(new Magick::Image(InScreenColors(*m_image))));
    auto picture = std::make_unique<CLayerBitmap>();
    picture->AddLayer(shown->CopyAsType(ChooseStorage(*shown->m_image, HasAlpha() && !separateAlpha)));
    // A true-colour image with alpha becomes one BITMAP_RGBA layer, or with `separateAlpha` a
    // BITMAP_RGB layer followed by this one.
    if (HasAlpha() && !picture->GetLayer(0)->HasAlpha()) picture->AddLayer(CopyAsType(BITMAP_ALPHA));
    return picture.release();
}
