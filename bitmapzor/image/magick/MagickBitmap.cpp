/*
 * Keeps a Magick::Image in step with the Bitmap around it, and carries other bitmaps to
 * ImageMagick and back. Every new or replaced image passes through Adopt, which takes ownership,
 * copies the size and attaches the progress monitor. Images share pixels by count, so code that
 * writes into the raw structure first calls modifyImage. Changing a foreign bitmap starts with
 * PrepareChanges and ends with either ReleaseChanges or CancelChanges, which free the working
 * copy.
 */
#include "bitmapzor/image/magick/MagickBitmap.h"

#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/pixels/Texts.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "zortools/foundation/text/UserTexts.h"

#include <Magick++/Functions.h>

using MagickCore::PixelPacket;

// The answer decides whether work goes on: ImageMagick breaks off an operation when its monitor
// returns false.
MagickCore::MagickBooleanType MagickProgressDispatch(const char* text, MagickCore::MagickOffsetType offset,
                                                     MagickCore::MagickSizeType span, void*) {
    return ReportMagickProgress(text, offset, span) ? MagickCore::MagickTrue : MagickCore::MagickFalse;
}

namespace {

void WatchProgress(Magick::Image& image) {
    // Leaving early matters beyond speed, as modifyImage would give a shared image a copy of its
    // own for nothing.
    if (image.constImage()->progress_monitor == MagickProgressDispatch) return;
    image.modifyImage();
    MagickCore::SetImageProgressMonitor(image.image(), MagickProgressDispatch, nullptr);
}

}

// Once the other constructor is done the object counts as built, so the destructor runs even if
// InitBitmap throws.
magickBitmap::magickBitmap(int width, int height, uint32_t color) : magickBitmap(static_cast<Magick::Image*>(nullptr)) {
    InitBitmap(width, height, color);
}

magickBitmap::magickBitmap(Magick::Image* image) : Bitmap(BITMAP_MAGICK, sizeof(PixelPacket)) { Adopt(image); }

// Keeps the rule that without an image both sides are 0, and that an image held has pixels. One
// without columns or rows is deleted at once, so the lines after that must test m_image, not the
// pointer passed in.
void magickBitmap::Adopt(Magick::Image* image) {
    m_image.reset(image);
    if (image && (image->columns() == 0 || image->rows() == 0)) m_image.reset();
    m_width = m_image ? int(image->columns()) : 0;
    m_height = m_image ? int(image->rows()) : 0;
    if (m_image) WatchProgress(*image);
}

Magick::Image* magickBitmap::NewMagickImage() {
    if (!MagickCore::IsMagickCoreInstantiated()) Magick::InitializeMagick(nullptr); // else no limits are in force
    auto image = std::make_unique<Magick::Image>();
    WatchProgress(*image);
    return image.release();
}

Magick::Image* magickBitmap::NewMagickImage(const Magick::Geometry& size, const Magick::Color& color) {
    std::unique_ptr<Magick::Image> image(NewMagickImage());
    // Size and depth have to stand before ChangeRows, which goes by them to make the pixels.
    image->image()->columns = size.width();
    image->image()->rows = size.height();
    image->image()->depth = 8;
    const PixelPacket pixel = color;
    // Opacity 0 is opaque, so an opaque colour makes an image without alpha.
    image->image()->matte = pixel.opacity ? MagickCore::MagickTrue : MagickCore::MagickFalse;
    ChangeRows(*image, [=](std::span<PixelPacket> row, int) { std::ranges::fill(row, pixel); });
    return image.release();
}

void magickBitmap::InitBitmap(int width, int height, uint32_t color) {
    if (width < 0 || height < 0) throw std::bad_alloc();
    // The new image is made before Adopt lets the old one go, so a throw leaves the bitmap
    // unchanged.
    Adopt(width && height ? NewMagickImage({size_t(width), size_t(height)}, ToMagickColor(color)) : nullptr);
}

bool magickBitmap::ReplaceImage(MagickCore::Image* image) {
    if (!image) return false;
    // Replacing the image by itself would free it while it is still in use.
    if (image == GetConstImage()) return true;
    if (!m_image) m_image.reset(NewMagickImage());
    m_image->replaceImage(image);
    // Adopts again for the size and monitor of the new image. It must be released first, as reset
    // with the pointer already held would delete it.
    Adopt(m_image.release());
    return true;
}

PixelPacket* magickBitmap::GetPixels(int x, int y, int columns, int rows) {
    return m_image->getPixels(x, y, size_t(columns), size_t(rows));
}

const PixelPacket* magickBitmap::GetReadOnlyPixels(int x, int y, int columns, int rows) const {
    return m_image->getConstPixels(x, y, size_t(columns), size_t(rows));
}

uint32_t magickBitmap::GetBackgroundColor() const { return PackColor(ToRgb(GetConstImage()->background_color)); }

uint32_t magickBitmap::SetBackgroundColor(uint32_t color) {
    const uint32_t former = GetBackgroundColor();
    m_image->backgroundColor(ToMagickColor(color));
    return former;
}

uint32_t magickBitmap::GetBorderColor() const { return PackColor(ToRgb(GetConstImage()->border_color)); }

uint32_t magickBitmap::SetBorderColor(uint32_t color) {
    const uint32_t former = GetBorderColor();
    m_image->borderColor(ToMagickColor(color));
    return former;
}

// ImageMagick measures the root mean square of the differences, so black and white are one range apart.
float magickBitmap::GetFuzz() const { return float(m_image->colorFuzz() / kQuantumRange); }

float magickBitmap::SetFuzz(float share) {
    const float former = GetFuzz();
    m_image->colorFuzz(share * kQuantumRange);
    return former;
}

int magickBitmap::SetIOQuality(int quality) {
    const int former = GetIOQuality();
    m_image->quality(size_t(quality));
    return former;
}

MagickCore::ColorspaceType magickBitmap::SetColorSpace(MagickCore::ColorspaceType space) {
    const MagickCore::ColorspaceType former = GetColorSpace();
    // Copies that share this image keep their own label thanks to this call. Image::colorSpace is
    // avoided because it would convert the pixels.
    m_image->modifyImage();
    MagickCore::SetImageColorspace(m_image->image(), space);
    m_image->image()->colorspace = space;
    return former;
}

void magickBitmap::GetTypeName(CString& name) const {
    // Without an image the undefined space leads to the default, the name given by Bitmap.
    switch (m_image ? GetColorSpace() : MagickCore::UndefinedColorspace) {
    case MagickCore::sRGBColorspace:
    case MagickCore::RGBColorspace:
        name = IsIndexedBitmap() ? FormatString(TEXT_PIXELS_INDEXED, GetConstImage()->colors)
                                 : LoadStringW(TEXT_PIXELS_RGB);
        break;
    case MagickCore::LinearGRAYColorspace:
    case MagickCore::GRAYColorspace: name = LoadStringW(TEXT_PIXELS_GRAY); break;
    case MagickCore::CMYKColorspace: name = LoadStringW(TEXT_PIXELS_CMYK); break;
    default: Bitmap::GetTypeName(name);
    }
}

void magickBitmap::DeleteExtraInfo() {
    // Detaches the image first, or copies sharing it would lose their profiles too.
    m_image->modifyImage();
    MagickCore::DestroyImageProfiles(m_image->image());
}

bool magickBitmap::InvertAlpha() {
    if (!HasAlpha()) return false;
    ChangeRows(*m_image, [](std::span<PixelPacket> row, int) {
        // The complement is an int and is cut back to 16 bits: 0 becomes 65535, and 1000 becomes
        // 64535.
        for (PixelPacket& pixel : row) pixel.opacity = Magick::Quantum(~pixel.opacity);
    });
    return true;
}

void magickBitmap::SetAlpha(bool on, const Bitmap* mask) {
    // Goes first, since switching alpha makes every pixel opaque and would wipe out the mask. A
    // mask that is null or of another size is ignored, and the switch still holds.
    EnableAlpha(on);
    if (!on || !mask || mask->GetWidth() != m_width || mask->GetHeight() != m_height) return;
    const auto grays = mask->As<g8Bitmap>();
    ChangeRows(*m_image, [&](std::span<PixelPacket> row, int y) {
        const g8Pixel* gray = grays->GetLine(y);
        // Grey 0 makes a pixel opaque, 255 transparent.
        for (PixelPacket& pixel : row) pixel.opacity = WidenSample(gray++->g);
    });
}

bool magickBitmap::CheckAlphaValue(unsigned value) const {
    if (!HasAlpha()) return false;
    for (int y = 0; y < m_height; y++)
        for (const PixelPacket& pixel : ReadPixels(*m_image, y))
            if (NarrowSample(pixel.opacity) != value) return false;
    return true;
}

magickBitmap* magickBitmap::ConvertIfNeeded(Bitmap* source, bool& converted) {
    return static_cast<magickBitmap*>(source->ConvertIfNeeded(BITMAP_MAGICK, converted));
}

magickBitmap* magickBitmap::PrepareChanges(Bitmap* bitmap, const g8Bitmap* mask) {
    if (bitmap->GetBaseClass() == BITMAP_MAGICK) return static_cast<magickBitmap*>(bitmap);
    // Converts with `visual` off, so that floats and 16-bit values can be restored by
    // ReleaseChanges.
    return new magickBitmap(ConvertFromBitmap(bitmap, mask, false));
}

Bitmap* magickBitmap::ReleaseChanges(Bitmap* bitmap, magickBitmap* changed, bool intoNew) {
    // Here the working bitmap was the bitmap itself, so there is nothing to convert or free, and
    // `intoNew` has no effect.
    if (bitmap->GetBaseClass() == BITMAP_MAGICK) return changed;
    // These free both on every way out, even by an exception. When they are one and the same, the
    // second stays null, or it would be released twice.
    const CRef working(this), other(changed == this ? nullptr : changed);
    CRef result(CreateBitmap(bitmap->GetType(), changed->m_width, changed->m_height));
    changed->ConvertToType(result.Get(), true);
    if (intoNew) return result.Detach();
    // Moves the result into the caller's bitmap, so pointers to it stay good.
    TakeOver(*bitmap, *result);
    return bitmap;
}

Bitmap* magickBitmap::CancelChanges(Bitmap* bitmap, magickBitmap* working) {
    // A magickBitmap was worked on directly: it must not be deleted, and changes already made to
    // it remain.
    if (bitmap->GetBaseClass() != BITMAP_MAGICK) DeleteMe(working);
    return bitmap;
}
