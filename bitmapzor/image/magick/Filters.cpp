/*
 * Runs ImageMagick's effects on a Bitmap: a method packs an operation and its arguments into a
 * function on a Magick::Image, hands it to a Change helper and returns that helper's success. Edge
 * finding takes the detour of ChangeWithoutAlpha, the rank filters share FilterByRank, and the
 * watermark is written bit by bit in HideMark. MagickMorphology stands apart: it takes and returns
 * raw images, and its caller owns the result.
 */
#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"

using Magick::Image;
using MagickCore::PixelPacket;

namespace {

/// ImageMagick takes the side of the neighbourhood, not its radius.
bool FilterByRank(Bitmap& bitmap, MagickCore::StatisticType rank, double radius) {
    // The cut to the longer side keeps a huge radius from overflowing size_t, and no wider square
    // would reach more pixels. A radius of 1.2 gives 2 * 2 + 1 = 5; zero, a negative or NaN gives
    // 3.
    const double reach = std::min<double>(radius, std::max(bitmap.GetWidth(), bitmap.GetHeight()));
    const size_t side = reach > 0 ? 2 * size_t(std::ceil(reach)) + 1 : 3;
    return ChangeImage(bitmap, [=](Image& image) { Transform(image, MagickCore::StatisticImage, rank, side, side); });
}

/// For finding edges: ImageMagick would divide by the sum of the neighbours' alpha, which such a kernel makes 0.
bool ChangeWithoutAlpha(Bitmap& bitmap, const ImageChange& change) {
    return ChangeColors(bitmap, [&](Image& image) {
        if (!image.matte()) return change(image);
        // This copy shares the pixels until the image is written, and so keeps the old opacities
        // for the end.
        const Image original = image;
        image.matte(false);
        change(image);
        // Has to come before the rows are written, as switching alpha on makes every pixel opaque.
        // The change must keep the size, because old and new pixels are paired by place.
        image.matte(true);
        ChangeRows(image, [&](std::span<PixelPacket> row, int y) {
            const auto before = ReadPixels(original, y);
            for (size_t x = 0; x < row.size(); x++) row[x].opacity = before[x].opacity;
        });
    });
}

/// Pixel after pixel, and in red, green and blue by turns, takes one bit of the mark's greys, the highest bits first.
/// When the picture is used up, its next higher bit follows. ImageMagick's own would use bits that no byte keeps.
void HideMark(Image& image, std::span<const g8Pixel> mark) {
    // At most one grey for each pixel, so neither shift below passes 7. An empty mark gives 0
    // bits, and the loop that divides by its size is never entered.
    const size_t pixelCount = image.columns() * image.rows(), bitCount = 8 * std::min(mark.size(), pixelCount);
    ChangeRows(image, [&](std::span<PixelPacket> row, int y) {
        for (size_t x = 0; x < row.size(); x++) {
            Magick::Quantum* const components[] = {&row[x].red, &row[x].green, &row[x].blue};
            // With 100 pixels and 30 greys there are 240 bits, and pixel 5 takes n = 5, 105 and
            // 205: into blue, red and green, at places 0, 1 and 2. Bit 105 is bit 4 of grey 15, as
            // 105 / 30 = 3 and 7 - 3 = 4.
            for (size_t n = size_t(y) * row.size() + x; n < bitCount; n += pixelCount) {
                const unsigned bit = mark[n % mark.size()].g >> (7 - n / mark.size()) & 1;
                const size_t place = n / pixelCount;
                Magick::Quantum& component = *components[n % 3];
                // Works on the 8-bit value, of which just one bit is replaced: 200 with a 1 at
                // place 0 becomes 201.
                component = WidenSample(uint8_t((NarrowSample(component) & ~(1u << place)) | bit << place));
            }
        }
    });
}

}

bool Bitmap::AddNoise(NoiseType noise) {
    // The cast needs both enumerations to number their kinds of noise alike.
    return ChangeImage(*this, Call(&Image::addNoise, static_cast<MagickCore::NoiseType>(noise)));
}

bool Bitmap::Blur(double radius, double sigma) { return ChangeImage(*this, Call(&Image::blur, radius, sigma)); }

bool Bitmap::Charcoal(double radius, double sigma) {
    return ChangeWithoutAlpha(*this, Call(&Image::charcoal, radius, sigma));
}

bool Bitmap::Despeckle() { return ChangeImage(*this, &Image::despeckle); }
bool Bitmap::Edge(double radius) { return ChangeWithoutAlpha(*this, Call(&Image::edge, radius)); }
bool Bitmap::Emboss(double radius, double sigma) { return ChangeColors(*this, Call(&Image::emboss, radius, sigma)); }
bool Bitmap::Enhance() { return ChangeColors(*this, &Image::enhance); }

bool Bitmap::GaussianBlur(double radius, double sigma) {
    return ChangeImage(*this, Call(&Image::gaussianBlur, radius, sigma));
}

bool Bitmap::Implode(double factor) { return ChangeImage(*this, Call(&Image::implode, factor)); }
bool Bitmap::MedianFilter(double radius) { return FilterByRank(*this, MagickCore::MedianStatistic, radius); }
bool Bitmap::OilPaint(unsigned radius) { return ChangeColors(*this, Call(&Image::oilPaint, radius)); }

bool Bitmap::Raise(bool raised) {
    // ImageMagick refuses a picture that is not larger than both bevels together, here 12 pixels
    // each way.
    constexpr size_t kBevel = 6;
    return ChangeColors(*this, [=](Image& image) { image.raise(Magick::Geometry(kBevel, kBevel), raised); });
}

// The order serves as a radius: 0 and 1 give a square of 3 pixels, 2 gives one of 5.
bool Bitmap::ReduceNoise(unsigned order) { return FilterByRank(*this, MagickCore::NonpeakStatistic, order); }

bool Bitmap::Segment(double clusterThreshold, double smoothingThreshold) {
    return ChangeColors(*this, [=](Image& image) {
        // Must precede segment, which reads this setting.
        image.quantizeColorSpace(MagickCore::sRGBColorspace);
        image.segment(clusterThreshold, smoothingThreshold);
    });
}

bool Bitmap::Shade(double azimuth, double elevation, bool grayOnly) {
    return ChangeColors(*this, Call(&Image::shade, azimuth, elevation, grayOnly));
}

bool Bitmap::Sharpen(double radius, double sigma) { return ChangeImage(*this, Call(&Image::sharpen, radius, sigma)); }

bool Bitmap::Sketch(float radius, float sigma, float angle) {
    return ChangeColors(*this, [=](Image& image) { Transform(image, MagickCore::SketchImage, radius, sigma, angle); });
}

bool Bitmap::Spread(unsigned amount) { return ChangeImage(*this, Call(&Image::spread, amount)); }

bool Bitmap::Stereo(const Bitmap* right) {
    constexpr ssize_t kEyeDistance = 5;
    return ChangeColors(*this, [=, this](Image& image) {
        Image other = image;
        // Without a second picture the right eye sees this one rolled by five pixels, with the
        // columns pushed out coming in again on the other side.
        if (right && right != this) {
            const CRef colors(right->CopyAsType(right->HasAlpha() ? BITMAP_RGBA : BITMAP_RGB));
            if (colors->IsEmpty()) throw Magick::Error("no picture for the right eye");
            // The assignment shares the pixels by count, so they outlive the converted bitmap
            // released at the end of this block.
            other = *colors->As<magickBitmap>()->GetMagickImage();
        } else {
            Transform(other, MagickCore::RollImage, kEyeDistance, 0);
        }
        // ImageMagick wants both pictures to be of the same size.
        image.stereo(other);
    });
}

bool Bitmap::Swirl(double degrees) { return ChangeImage(*this, Call(&Image::swirl, degrees)); }

bool Bitmap::UnsharpMask(double radius, double sigma, double amountPercent, double thresholdPercent) {
    // ImageMagick takes shares: 150 percent becomes 1.5.
    return ChangeImage(*this, Call(&Image::unsharpmask, radius, sigma, amountPercent / 100, thresholdPercent / 100));
}

bool Bitmap::Watermark(const Bitmap* mark) {
    if (!mark || mark->IsEmpty()) return false;
    // What As returns lasts until HideMark is done, so the span stays valid. Just the run of greys
    // is hidden, without the mark's width and height.
    return ChangeImage(*this, [=](Image& image) { HideMark(image, mark->As<g8Bitmap>()->GetPixels()); });
}

bool Bitmap::Wave(double amplitude, double waveLength, uint32_t uncoveredColor) {
    // The picture grows in height by twice the amplitude, and the background colour shows where
    // the wave leaves gaps.
    return ChangeOnBackground(*this, uncoveredColor, [=](Image& image) { image.wave(amplitude, waveLength); });
}

MagickCore::Image* MagickMorphology(const MagickCore::Image* image, const CString& kernel,
                                    MagickCore::ChannelType channel, MagickCore::MorphologyMethod method,
                                    int64_t iterations) {
    if (!image || kernel.Find(L'@') == 0) return nullptr; // which would name a file
    const std::unique_ptr<MagickCore::KernelInfo, decltype(&MagickCore::DestroyKernelInfo)> parsed(
        MagickCore::AcquireKernelInfo(ToUtf8(kernel).c_str()), MagickCore::DestroyKernelInfo);
    if (!parsed) return nullptr;
    // Has to exist before the operation starts, to notice a stop during it.
    const CMagickStopWatcher watcher;
    auto* result =
        MagickCore::MorphologyImageChannel(image, channel, method, iterations, parsed.get(), CMagickErrors());
    // A stopped operation may still hand back an unfinished image. DestroyImage frees it and
    // returns null, so the caller sees a failure.
    return result && watcher.WasStopped() ? MagickCore::DestroyImage(result) : result;
}
