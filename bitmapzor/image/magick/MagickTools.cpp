/*
 * Wraps ImageMagick calls so that a failure throws, and runs changes on bitmaps through them.
 * ChangeOnBackground builds on ChangeColors, which builds on ChangeImage. There the change works
 * on a converted copy, and standard exceptions end as false. The bitmap itself is written in the
 * last step, by TakeOver.
 */
#include "bitmapzor/image/magick/MagickTools.h"

#include "bitmapzor/image/magick/MagickProgress.h"

Magick::Color ToMagickColor(uint32_t color) {
    MagickCore::PixelPacket pixel{};
    SetRgb(pixel, UnpackColor(color));
    return {pixel.red, pixel.green, pixel.blue};
}

void CMagickErrors::Throw() const {
    // Not throwException, which would destroy them.
    if (m_info->severity >= MagickCore::ErrorException)
        Magick::throwExceptionExplicit(m_info->severity, m_info->reason, m_info->description);
    // Reached when the report is empty or a mere warning, so Check does not return null in that
    // case either.
    throw Magick::Error("ImageMagick gave no result");
}

// The span points into ImageMagick's own pixel cache and holds until the next access to the image,
// so a row must be used up before another is asked for.
std::span<const MagickCore::PixelPacket> ReadPixels(const Magick::Image& image, int y, int rows) {
    const CMagickErrors errors;
    return {errors.Check(MagickCore::GetVirtualPixels(image.constImage(), 0, y, image.columns(), size_t(rows), errors)),
            image.columns() * size_t(rows)};
}

void DropPalette(Magick::Image& image) {
    // Copies of a Magick::Image share one core, and SetImageStorageClass works on that core
    // directly. Without this line the copies would change too.
    image.modifyImage();
    // Not classType, which would take the transparency from the palette once more.
    if (image.classType() == MagickCore::PseudoClass)
        MagickCore::SetImageStorageClass(image.image(), MagickCore::DirectClass);
}

void ChangeRows(Magick::Image& image, const std::function<void(std::span<MagickCore::PixelPacket>, int y)>& change) {
    DropPalette(image);
    const CMagickErrors errors;
    for (int y = 0; y < int(image.rows()); y++) {
        change({errors.Check(image.getPixels(0, y, image.columns(), 1)), image.columns()}, y);
        image.syncPixels();
    }
}

bool IsGrayColorspace(MagickCore::ColorspaceType space) {
    return space == MagickCore::GRAYColorspace || space == MagickCore::LinearGRAYColorspace;
}

bool IsScreenColorspace(MagickCore::ColorspaceType space) {
    return space == MagickCore::sRGBColorspace || space == MagickCore::RGBColorspace || IsGrayColorspace(space) ||
           space == MagickCore::TransparentColorspace || space == MagickCore::UndefinedColorspace;
}

void TakeOver(Bitmap& bitmap, Bitmap& changed) {
    bitmap.GetPixelsFrom(&changed);
    bitmap.Inherit(&changed);
}

bool ChangeImage(Bitmap& bitmap, const ImageChange& change) try {
    const CMagickStopWatcher watcher;
    std::unique_ptr<Magick::Image> image(magickBitmap::ConvertFromBitmap(&bitmap, nullptr, false));
    if (!image) return false;
    image->modifyImage();
    image->quiet(true); // a warning is no failure
    change(*image);
    // The watcher is asked here and again after the conversion back, since a stop need not raise
    // an exception for the catch below.
    if (watcher.WasStopped() || image->columns() == 0 || image->rows() == 0) return false;

    const CRef changed(new magickBitmap(image.release()));
    const CRef result(bitmap.GetBaseClass() == BITMAP_MAGICK
                          ? changed->Copy()
                          : Bitmap::CreateFrom(&bitmap, changed->GetWidth(), changed->GetHeight()));
    // `true` lets an alpha bitmap take back its grey values, not the image's transparency.
    changed->ConvertToType(result.Get(), true);
    if (watcher.WasStopped()) return false;
    TakeOver(bitmap, *result);
    return true;
} catch (const std::exception&) {
    return false;
}

bool ChangeColors(Bitmap& bitmap, const ImageChange& change) {
    return ChangeImage(bitmap, [&](Magick::Image& image) {
        // A CMYK picture is changed as sRGB and then returned to CMYK; a grey one stays in its
        // space on both sides of the change.
        const MagickCore::ColorspaceType space = image.colorSpace();
        if (!IsScreenColorspace(space)) image.colorSpace(MagickCore::sRGBColorspace);
        change(image);
        if (!IsScreenColorspace(space)) image.colorSpace(space);
    });
}

bool ChangeOnBackground(Bitmap& bitmap, uint32_t background, const ImageChange& change) {
    return ChangeColors(bitmap, [&](Magick::Image& image) {
        // The former background is put back because the image may live on in the bitmap with its
        // settings. If the change throws, the copy is discarded anyway.
        const Magick::Color former = image.backgroundColor();
        image.backgroundColor(ToMagickColor(background));
        change(image);
        image.backgroundColor(former);
    });
}
