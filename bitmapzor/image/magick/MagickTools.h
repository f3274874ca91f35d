#pragma once

// What the operations that ImageMagick carries out have in common.

#include "bitmapzor/image/magick/MagickBitmap.h"

#include <functional>
#include <span>

/// ImageMagick's steps in one level of 0 to 255.
constexpr double kQuantaPerLevel = 257;
constexpr double kQuantumRange = 65535;
constexpr double kCentimetresPerInch = 2.54;

Magick::Color ToMagickColor(uint32_t color);
inline rgbPixel ToRgb(const MagickCore::PixelPacket& p) {
    return {NarrowSample(p.red), NarrowSample(p.green), NarrowSample(p.blue)};
}
inline void SetRgb(MagickCore::PixelPacket& p, rgbPixel color) {
    p.red = WidenSample(color.r);
    p.green = WidenSample(color.g);
    p.blue = WidenSample(color.b);
}

/// Takes the errors of one call of ImageMagick's C interface.
class CMagickErrors {
public:
    operator MagickCore::ExceptionInfo*() const { return m_info.get(); }
    /// Throws when the call made nothing.
    template <class T> T* Check(T* result) const {
        if (!result) Throw();
        return result;
    }

private:
    [[noreturn]] void Throw() const;

    std::unique_ptr<MagickCore::ExceptionInfo, decltype(&MagickCore::DestroyExceptionInfo)> m_info{
        MagickCore::AcquireExceptionInfo(), MagickCore::DestroyExceptionInfo};
};

/// Replaces an image by what a function of the C interface makes of it.
template <class Function, class... Arguments>
void Transform(Magick::Image& image, Function function, Arguments... arguments) {
    const CMagickErrors errors;
    image.replaceImage(errors.Check(function(image.constImage(), arguments..., errors)));
}

std::span<const MagickCore::PixelPacket> ReadPixels(const Magick::Image& image, int y, int rows = 1);
/// Hands over each row for writing. A palette is given up.
void ChangeRows(Magick::Image& image, const std::function<void(std::span<MagickCore::PixelPacket>, int y)>& change);
/// Keeps every pixel's colour and transparency.
void DropPalette(Magick::Image& image);

bool IsGrayColorspace(MagickCore::ColorspaceType space);
/// Whether the components are red, green and blue, or grey. Those that a file calls linear are taken as they are, too:
/// they are written as they are, so a conversion would lighten the picture with every saving.
bool IsScreenColorspace(MagickCore::ColorspaceType space);

using ImageChange = std::function<void(Magick::Image&)>;

/// The change that one of the image's own functions makes.
template <class... Arguments>
ImageChange Call(void (Magick::Image::*function)(Arguments...), std::type_identity_t<Arguments>... arguments) {
    return [=](Magick::Image& image) { (image.*function)(arguments...); };
}

/// Lets `change` work on a copy of the pixels, which takes their place unless it throws or is stopped.
bool ChangeImage(Bitmap& bitmap, const ImageChange& change);
/// The same, for a change that speaks of red, green and blue: it does not see the picture's own colour space.
bool ChangeColors(Bitmap& bitmap, const ImageChange& change);
/// The same, with the image's background set for the time of the change.
bool ChangeOnBackground(Bitmap& bitmap, uint32_t background, const ImageChange& change);

/// Gives a bitmap the size, pixels and palette of another of its storage.
void TakeOver(Bitmap& bitmap, Bitmap& changed);
