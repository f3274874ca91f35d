/*
 * Holds one pixel as four 32-bit components with a scale in kind, so that a pixel of one storage
 * can be written as another. Assignment sets the components and the scale; a conversion or Store
 * first shifts the value itself to the scale of its target, and so changes it. Arithmetic works on
 * the raw components and compares no scales: both operands of a sum must already have the same
 * one.
 */
#include "bitmapzor/image/pixels/SPix.h"

namespace {

constexpr float kFullScale = 4294967296.f;

// Casting a float of 2^32 or more to uint32_t is undefined, so 1.0 times kFullScale is caught and
// gives UINT32_MAX. Negative values and NaN give 0.
uint32_t Truncate(float value) { return value >= kFullScale ? UINT32_MAX : value > 0 ? uint32_t(value) : 0; }

template <class Change> SPix& ChangeComponents(SPix& pixel, Change change) {
    for (uint32_t* component : {&pixel.r, &pixel.g, &pixel.b, &pixel.a}) *component = change(*component);
    return pixel;
}

}

SPix& SPix::SetColor(rgbPixel color) {
    // Without kAlpha here, a later Store keeps the alpha of the bitmap, whatever a holds.
    kind = kColor | kScale8;
    r = color.r;
    g = color.g;
    b = color.b;
    return *this;
}

SPix SPix::WithoutKind() const {
    SPix copy = *this;
    // Kind 0 keeps a result from being rescaled: a sum of 600 would lose its high bits in
    // Normalize32.
    copy.kind = 0;
    return copy;
}

SPix& SPix::operator=(uint8_t gray) {
    a = 0;
    return SetColor({gray, gray, gray});
}

SPix& SPix::operator=(const g16Pixel* pixel) {
    kind = kColor | kScale32;
    r = g = b = uint32_t(pixel->g) << 16;
    return *this;
}

SPix& SPix::operator=(const rgba64Pixel* pixel) {
    kind = kColor | kAlpha | kScale32;
    r = uint32_t(pixel->r) << 16;
    g = uint32_t(pixel->g) << 16;
    b = uint32_t(pixel->b) << 16;
    a = uint32_t(pixel->a) << 16;
    return *this;
}

SPix& SPix::operator=(const rgbaFloatPixel* pixel) {
    kind = kColor | kAlpha | kScale32;
    r = Truncate(pixel->r * kFullScale);
    g = Truncate(pixel->g * kFullScale);
    b = Truncate(pixel->b * kFullScale);
    a = Truncate(pixel->a * kFullScale);
    return *this;
}

void SPix::Normalize8() {
    if (!(kind & kScale32)) return;
    ChangeComponents(*this, [](uint32_t component) { return component >> 24; });
    kind = (kind & ~kScale32) | kScale8;
}

void SPix::Normalize32() {
    if (!(kind & kScale8)) return;
    // 255 becomes 0xFF000000, not UINT32_MAX; Normalize8 gives 255 back.
    ChangeComponents(*this, [](uint32_t component) { return component << 24; });
    kind = (kind & ~kScale8) | kScale32;
}

SPix::operator g8Pixel() {
    Normalize8();
    return {uint8_t(kind & kGrayIsAlpha ? a : Mean())};
}

SPix::operator rgbPixel() {
    Normalize8();
    return {uint8_t(r), uint8_t(g), uint8_t(b)};
}

SPix::operator rgbaPixel() {
    Normalize8();
    return {uint8_t(r), uint8_t(g), uint8_t(b), uint8_t(a)};
}

SPix::operator rgba64Pixel() {
    Normalize32();
    return {uint16_t(r >> 16), uint16_t(g >> 16), uint16_t(b >> 16), uint16_t(a >> 16)};
}

SPix::operator rgbaFloatPixel() {
    Normalize32();
    // As a float, UINT32_MAX rounds to 2^32 and gives exactly 1.
    return {float(r) / kFullScale, float(g) / kFullScale, float(b) / kFullScale, float(a) / kFullScale};
}

void SPix::Store(g8Pixel& pixel) {
    Normalize8();
    pixel.g = uint8_t(Mean());
}

void SPix::Store(gaPixel& pixel) {
    Normalize8();
    pixel = {uint8_t(Mean()), kind & kAlpha ? uint8_t(a) : pixel.a};
}

void SPix::Store(g16Pixel& pixel) {
    Normalize32();
    pixel.g = uint16_t(Mean() >> 16);
}

void SPix::Store(rgbaPixel& pixel) {
    Normalize8();
    pixel = {uint8_t(r), uint8_t(g), uint8_t(b), kind & kAlpha ? uint8_t(a) : pixel.a};
}

SPix& SPix::operator*=(float factor) {
    return ChangeComponents(*this, [=](uint32_t component) { return Truncate(float(component) * factor); });
}

SPix& SPix::operator/=(float divisor) {
    return ChangeComponents(*this, [=](uint32_t component) { return Truncate(float(component) / divisor); });
}

SPix& SPix::operator+=(const SPix& other) {
    r += other.r;
    g += other.g;
    b += other.b;
    a += other.a;
    return *this;
}
