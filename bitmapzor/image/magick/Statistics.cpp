/*
 * Takes the statistics of a Magick image channel by channel, scales them from quanta to pixel
 * levels, and compares two such sets within a tolerance. GetStats fills the structure that
 * CompareImageStats reads, and both go through the same four channels in kChannels.
 */
#include "bitmapzor/image/magick/MagickTools.h"

using Statistics = Magick::Image::ImageStatistics;

namespace {

constexpr Magick::Image::ImageChannelStatistics Statistics::*kChannels[] = {&Statistics::red, &Statistics::green,
                                                                            &Statistics::blue, &Statistics::opacity};

}

bool magickBitmap::GetStats(Statistics& statistics) const try {
    if (IsEmpty()) return false;
    m_image->statistics(&statistics);
    // Zeroed, so that two pictures without alpha can't differ in this channel.
    if (!HasAlpha()) statistics.opacity = {};
    for (const auto member : kChannels) {
        auto& channel = statistics.*member;
        for (double* level : {&channel.minimum, &channel.maximum, &channel.mean, &channel.standard_deviation})
            *level /= kQuantaPerLevel;
        // Variance is in squared units, so it is taken anew from the scaled deviation rather than
        // divided once.
        channel.variance = channel.standard_deviation * channel.standard_deviation;
    }
    return true;
} catch (const std::exception&) {
    return false;
}

void InitImageStats(Statistics& statistics) { statistics = {}; }

bool CompareImageStats(const Statistics& a, const Statistics& b, double tolerance) {
    tolerance = std::clamp(tolerance, 0.005, 1.0);
    return std::ranges::none_of(kChannels, [&](auto member) {
        const auto &first = a.*member, &second = b.*member;
        // The mean has ten times the room of the rest: a tolerance of 0.5 lets it differ by 5
        // levels.
        return std::abs(first.mean - second.mean) > 10 * tolerance ||
               std::abs(first.standard_deviation - second.standard_deviation) > tolerance ||
               std::abs(first.kurtosis - second.kurtosis) > tolerance ||
               std::abs(first.skewness - second.skewness) > tolerance;
    });
}

void InitMagickPixelPacket(const MagickCore::Image* image, MagickCore::MagickPixelPacket* pixel) {
    MagickCore::GetMagickPixelPacket(image, pixel);
}

bool IsColorSimilar(const MagickCore::MagickPixelPacket* a, const MagickCore::MagickPixelPacket* b) {
    return MagickCore::IsMagickColorSimilar(a, b);
}
