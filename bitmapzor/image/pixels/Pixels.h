#pragma once

#include <algorithm>
#include <cstdint>

// Pixels as they lie in memory. Every `a` is a transparency: 0 is opaque, the highest value invisible.

struct rgbPixel {
    uint8_t r, g, b;
    bool operator==(const rgbPixel&) const = default;
};
struct rgbaPixel {
    uint8_t r, g, b, a;
    bool operator==(const rgbaPixel&) const = default;
};
struct g8Pixel {
    uint8_t g;
    bool operator==(const g8Pixel&) const = default;
};
struct gaPixel {
    uint8_t g, a;
    bool operator==(const gaPixel&) const = default;
};
struct g16Pixel {
    uint16_t g;
    bool operator==(const g16Pixel&) const = default;
};
/// Six bits of red at the top, five of green, five of blue.
struct rgbShortPixel {
    uint16_t rgb;
    bool operator==(const rgbShortPixel&) const = default;
};
struct indexedPixel {
    uint8_t index;
    bool operator==(const indexedPixel&) const = default;
};
/// Amounts of ink: all 0 is white.
struct cmykPixel {
    uint8_t c, m, y, k;
    bool operator==(const cmykPixel&) const = default;
};
struct floatPixel {
    float value;
};
struct uvPixel {
    float u, v;
};
struct rgba64Pixel {
    uint16_t r, g, b, a;
    bool operator==(const rgba64Pixel&) const = default;
};
/// Components from 0 to 1.
struct rgbaFloatPixel {
    float r, g, b, a;
};

/// A colour value has its red in the low byte, then green, then blue.
constexpr rgbPixel UnpackColor(uint32_t color) { return {uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)}; }
constexpr uint32_t PackColor(rgbPixel pixel) { return uint32_t(pixel.r | pixel.g << 8 | pixel.b << 16); }

constexpr rgbPixel ToRgb(rgbShortPixel pixel) {
    return {uint8_t(pixel.rgb >> 8 & 0xFC), uint8_t(pixel.rgb >> 2 & 0xF8), uint8_t(pixel.rgb << 3)};
}
constexpr rgbShortPixel ToRgbShort(rgbPixel pixel) {
    return {uint16_t(pixel.r >> 2 << 10 | pixel.g >> 3 << 5 | pixel.b >> 3)};
}

/// Each ink lets through its share of what the black leaves; ToCmyk is the inverse, with as much black as can be.
constexpr rgbPixel ToRgb(cmykPixel pixel) {
    const auto light = [&](int ink) { return uint8_t(((255 - ink) * (255 - pixel.k) + 127) / 255); };
    return {light(pixel.c), light(pixel.m), light(pixel.y)};
}
constexpr cmykPixel ToCmyk(rgbPixel pixel) {
    const int brightest = std::max({pixel.r, pixel.g, pixel.b});
    if (brightest == 0) return {0, 0, 0, 255};
    const auto ink = [&](int light) { return uint8_t(((brightest - light) * 255 + brightest / 2) / brightest); };
    return {ink(pixel.r), ink(pixel.g), ink(pixel.b), uint8_t(255 - brightest)};
}

constexpr int SquaredDistance(rgbPixel a, rgbPixel b) {
    return (a.r - b.r) * (a.r - b.r) + (a.g - b.g) * (a.g - b.g) + (a.b - b.b) * (a.b - b.b);
}

/// The grey level of a colour (Rec. 601), truncated, in the scale of its components.
constexpr unsigned Luma(unsigned r, unsigned g, unsigned b) { return (299 * r + 587 * g + 114 * b) / 1000; }

/// Between samples of 8 and of 16 bits; a byte survives the round trip.
constexpr uint16_t WidenSample(uint8_t sample) { return uint16_t(sample * 257); }
constexpr uint8_t NarrowSample(unsigned sample) { return uint8_t((sample + 128 - ((sample + 128) >> 8)) >> 8); }

/// A component weighed by the pixel's opacity.
constexpr uint8_t Premultiply(uint8_t component, uint8_t transparency) {
    return uint8_t((255 - transparency) * component / 255);
}
