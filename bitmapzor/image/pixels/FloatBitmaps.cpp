/*
 * Measures channels of floats and draws them as greys, colours or masks. Measure finds the range
 * of a channel, Share places a value within it, and Render applies a function to the pixels of a
 * new bitmap that the caller owns. The range is computed when first asked for and kept until the
 * pixels are opened for writing, so code that writes must not hold on to a reference to it.
 */
#include "bitmapzor/image/pixels/FloatBitmaps.h"

#include <cmath>

namespace {

// The background must be known before the second pass can find the largest value below it. A NaN
// loses each comparison and so leaves the range alone.
template <class Pixel> ChannelRange Measure(std::span<const Pixel> pixels, float Pixel::*channel) {
    ChannelRange range{.minimum = INFINITY, .background = -INFINITY};
    for (const Pixel& pixel : pixels) {
        range.minimum = std::min(range.minimum, pixel.*channel);
        range.background = std::max(range.background, pixel.*channel);
    }
    // The infinities are still in place when there are no pixels or only NaNs; the range is then
    // all zeros.
    if (range.minimum > range.background) return {}; // no pixel holds a number

    range.maximum = range.minimum;
    for (const Pixel& pixel : pixels)
        if (pixel.*channel != range.background) range.maximum = std::max(range.maximum, pixel.*channel);
    // For 1, 5 and 1000 the maximum stays 5 and 1000 is set apart. For 0.2, 0.9 and 1 the gap is
    // only 0.1, so the maximum becomes 1.
    if (range.background - range.maximum < 1) range.maximum = range.background;
    return range;
}

/// Where a value lies in the range, from 0 to 1; the background counts as 1.
float Share(const ChannelRange& range, float value) {
    const float span = range.maximum - range.minimum;
    // With only 3 and 1000 in the channel, minimum and maximum are both 3. Dividing by 1 then
    // gives 0 for the 3 and 997 for the background, which is capped to 1.
    const float share = (value - range.minimum) / (span == 0 ? 1 : span);
    // Written so that a NaN fails the test and gives 0, which keeps the later casts to integers in
    // range.
    return share > 0 ? std::min(share, 1.f) : 0;
}

template <class Result, class Source, class Convert> Result* Render(const Source& source, Convert convert) {
    auto* result = new Result(source.GetWidth(), source.GetHeight());
    std::ranges::transform(source.GetPixels(), result->GetPixels().begin(), convert);
    return result;
}

auto IsWithin(float from, float to) {
    return [=](floatPixel pixel) { return from <= pixel.value && pixel.value <= to; };
}

}

floatBitmap* floatBitmap::Create(BitmapType type, const Bitmap* model) {
    if (!model || GetBaseClass(type) != BITMAP_FLOAT) return nullptr;
    return static_cast<floatBitmap*>(CreateBitmap(type, model->GetWidth(), model->GetHeight()));
}

const ChannelRange& floatBitmap::GetRange() const {
    if (!m_range) m_range = Measure(GetPixels(), &floatPixel::value);
    return *m_range;
}

float floatBitmap::GetPixelDepth(unsigned x, unsigned y) const {
    // A negative coordinate arrives as a huge unsigned number and fails the same test as one past
    // the edge.
    return x < unsigned(m_width) && y < unsigned(m_height) ? GetLine(int(y))[x].value : 0;
}

size_t floatBitmap::GetPixelNumberInDepthInterval(float from, float to) const {
    return size_t(std::ranges::count_if(GetPixels(), IsWithin(from, to)));
}

g8Bitmap* floatBitmap::GetBitmapInterval(float from, float to) const {
    const auto isWithin = IsWithin(from, to);
    return Render<g8Bitmap>(*this, [=](floatPixel pixel) { return g8Pixel{uint8_t(isWithin(pixel) ? 0 : 255)}; });
}

Bitmap* floatBitmap::GetFloatBitmap(BitmapType type, bool linear, float power) const {
    power = power > 0 ? std::min(power, 1.f) : 0.01f;
    // The range is copied into the function, so it is looked up once and not for each pixel.
    const auto level = [=, range = GetRange()](floatPixel pixel) {
        const float share = Share(range, pixel.value);
        return linear ? share : std::pow(share, power);
    };
    if (type == BITMAP_G8)
        return Render<g8Bitmap>(*this, [&](floatPixel pixel) { return g8Pixel{uint8_t(level(pixel) * 255)}; });
    // A share of 0.5 gives 0x7FFFFF, that is red 255, green 255 and blue 127: blue holds the
    // coarse steps, red the finest.
    if (type == BITMAP_RGB)
        return Render<rgbBitmap>(*this,
                                 [&](floatPixel pixel) { return UnpackColor(uint32_t(level(pixel) * 0xFFFFFF)); });
    return nullptr;
}

void floatBitmap::ReplaceBackgroundDepth(float value) {
    // This must be a copy taken before the loop, because opening the pixels for writing drops the
    // stored range. It is put back with the new background.
    ChannelRange range = GetRange();
    for (floatPixel& pixel : GetPixels())
        if (pixel.value == range.background) pixel.value = value;
    range.background = value;
    m_range = range;
}

// The range is measured anew afterwards: 1, 5 and 1000 become -1, -5 and -1000, and the background
// is then -1.
void floatBitmap::Negative() {
    for (floatPixel& pixel : GetPixels()) pixel.value = -pixel.value;
}

void floatBitmap::CleanFloatBuffer() {
    // Reading through a const view keeps the stored range when nothing needs to be negated.
    const auto pixels = std::as_const(*this).GetPixels();
    const auto first = std::ranges::find_if(pixels, [](floatPixel pixel) { return pixel.value != 0; });
    if (first != pixels.end() && !(first->value > 0)) Negative();
}

// Grey 0 becomes 1 and 255 becomes 256, or with `invert` 256 and 1, so no depth is 0.
zBitmap* zBitmap::CreateZBitmap(const Bitmap* source, bool invert) {
    if (!source || source->IsEmpty()) return nullptr;
    return Render<zBitmap>(*source->As<g8Bitmap>(),
                           [=](g8Pixel pixel) { return floatPixel{float(invert ? 256 - pixel.g : pixel.g + 1)}; });
}

const uvBitmap::Ranges& uvBitmap::GetRanges() const {
    if (!m_ranges) m_ranges = Ranges{Measure(GetPixels(), &uvPixel::u), Measure(GetPixels(), &uvPixel::v)};
    return *m_ranges;
}

// The maximum leaves out the largest value when that lies 1 or more above the next.
void uvBitmap::GetUInterval(float& minimum, float& maximum) const {
    minimum = GetRanges().u.minimum;
    maximum = GetRanges().u.maximum;
}

void uvBitmap::GetVInterval(float& minimum, float& maximum) const {
    minimum = GetRanges().v.minimum;
    maximum = GetRanges().v.maximum;
}

Bitmap* uvBitmap::GetUVBitmap(BitmapType type) const {
    if (type != BITMAP_RGB) return nullptr;
    // Each channel is stretched over its own range: with U from 0.25 to 0.75, a U of 0.5 gives red
    // 127.
    return Render<rgbBitmap>(*this, [ranges = GetRanges()](uvPixel pixel) {
        return rgbPixel{uint8_t(255 * Share(ranges.u, pixel.u)), 0, uint8_t(255 * Share(ranges.v, pixel.v))};
    });
}
