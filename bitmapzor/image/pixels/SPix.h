#pragma once

#include "bitmapzor/image/pixels/Pixels.h"

/// A pixel of no particular storage: four components, in a scale of 8 or of 32 bits. Assigning a pixel without alpha
/// keeps the alpha component.
class SPix {
public:
    enum Kind : uint8_t {
        kColor = 0x1,
        kAlpha = 0x2,
        kScale8 = 0x4,
        kScale32 = 0x8,
        kGrayIsAlpha = 0x10, ///< the conversion to a grey byte gives the alpha component
    };

    uint8_t kind = 0;
    uint32_t r = 0, g = 0, b = 0, a = 0;

    SPix() = default;
    explicit SPix(uint8_t gray) { *this = gray; }
    SPix(uint8_t red, uint8_t green, uint8_t blue) { SetColor({red, green, blue}); }
    SPix(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha)
        : kind(kColor | kAlpha | kScale8), r(red), g(green), b(blue), a(alpha) {}
    explicit SPix(uint32_t color) { *this = color; }
    template <class Pixel> explicit SPix(const Pixel* pixel) { *this = pixel; }

    SPix& operator=(uint8_t gray);
    SPix& operator=(uint32_t color) { return SetColor(UnpackColor(color)); }
    SPix& operator=(const g8Pixel* pixel) { return SetColor({pixel->g, pixel->g, pixel->g}); }
    SPix& operator=(const gaPixel* pixel) { return *this = SPix(pixel->g, pixel->g, pixel->g, pixel->a); }
    SPix& operator=(const g16Pixel* pixel);
    SPix& operator=(const rgbPixel* pixel) { return SetColor(*pixel); }
    SPix& operator=(const rgbaPixel* pixel) { return *this = SPix(pixel->r, pixel->g, pixel->b, pixel->a); }
    SPix& operator=(const rgbShortPixel* pixel) { return SetColor(ToRgb(*pixel)); }
    SPix& operator=(const cmykPixel* pixel) { return SetColor(ToRgb(*pixel)); }
    SPix& operator=(const rgba64Pixel* pixel);
    SPix& operator=(const rgbaFloatPixel* pixel);

    void Init() { *this = SPix(); }
    /// These change the scale; a value of kind 0 has none, and stays as it is.
    void Normalize8();
    void Normalize32();

    // Each conversion first brings this value to the scale of its target.
    operator g8Pixel();
    operator rgbPixel();
    operator rgbaPixel();
    operator rgbShortPixel() { return ToRgbShort(*this); }
    operator cmykPixel() { return ToCmyk(*this); }
    operator rgba64Pixel();
    operator rgbaFloatPixel();

    /// Write a bitmap's pixel. Its alpha stays unless this value has one; a grey is always the mean of the colours.
    void Store(g8Pixel& pixel);
    void Store(gaPixel& pixel);
    void Store(g16Pixel& pixel);
    void Store(rgbaPixel& pixel);
    template <class Pixel> void Store(Pixel& pixel) { pixel = this->operator Pixel(); }

    /// Products and quotients are truncated, sums wrap. A new value has kind 0.
    SPix operator*(float factor) const { return WithoutKind() *= factor; }
    SPix operator/(float divisor) const { return WithoutKind() /= divisor; }
    SPix operator+(const SPix& other) const { return WithoutKind() += other; }
    SPix& operator*=(float factor);
    SPix& operator/=(float divisor);
    SPix& operator+=(const SPix& other);

private:
    SPix& SetColor(rgbPixel color);
    SPix WithoutKind() const;
    uint32_t Mean() const { return uint32_t((uint64_t(r) + g + b) / 3); }
};
