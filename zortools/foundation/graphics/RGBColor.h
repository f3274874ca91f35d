#pragma once

#include "zortools/foundation/containers/ArchiveEx.h"

#include <algorithm>
#include <concepts>
#include <cstdint>

/// A colour as one number: red in the low byte, then green, then blue.
using COLORREF = uint32_t;

constexpr COLORREF RGB(uint8_t r, uint8_t g, uint8_t b) { return r | g << 8 | b << 16; }
constexpr uint8_t GetRValue(COLORREF color) { return color & 0xFF; }
constexpr uint8_t GetGValue(COLORREF color) { return color >> 8 & 0xFF; }
constexpr uint8_t GetBValue(COLORREF color) { return color >> 16 & 0xFF; }
/// No colour: what it stands for is left unpainted, or takes the desktop's colour.
constexpr COLORREF CLR_NONE = 0xFFFFFFFF;

/// The hexcone model, all values in 0..1: the luminance is the largest component, and hue 0 is red.
void ConvertRGBToHSL(float r, float g, float b, float& h, float& s, float& l);
/// A hue outside the circle leaves the outputs as they are.
void ConvertHSLToRGB(float h, float s, float l, float& r, float& g, float& b);

/// A colour of four bytes, in memory and in archives in this order; opaque black at first. Numbers that don't fit a
/// byte are clamped, and fractions cut off.
struct CRGBColor {
    uint8_t r = 0, g = 0, b = 0, a = 255;

    // Before the constructors, or Clang 16 takes them for no constant expressions.
    template <class Number> static constexpr uint8_t ToByte(Number value) {
        return value > 0 ? static_cast<uint8_t>(std::min<decltype(value + 0)>(value, 255)) : 0;
    }

    constexpr CRGBColor() = default;
    constexpr CRGBColor(std::integral auto r, std::integral auto g, std::integral auto b) : CRGBColor(r, g, b, 255) {}
    constexpr CRGBColor(std::integral auto r, std::integral auto g, std::integral auto b, std::integral auto a)
        : r(ToByte(r)), g(ToByte(g)), b(ToByte(b)), a(ToByte(a)) {}
    constexpr explicit CRGBColor(COLORREF color) : r(GetRValue(color)), g(GetGValue(color)), b(GetBValue(color)) {}
    /// Components in 0..1 want a scale of 255.
    constexpr CRGBColor(float r, float g, float b, float scale)
        : r(ToByte(r * scale)), g(ToByte(g * scale)), b(ToByte(b * scale)) {}
    constexpr CRGBColor(float r, float g, float b, float a, float scale)
        : r(ToByte(r * scale)), g(ToByte(g * scale)), b(ToByte(b * scale)), a(ToByte(a * scale)) {}
    /// From 3 or 4 bytes.
    constexpr CRGBColor(const uint8_t* bytes, int count)
        : r(bytes[0]), g(bytes[1]), b(bytes[2]), a(count == 3 ? 255 : bytes[3]) {}

    /// Takes what the constructors take.
    constexpr void SetColor(auto... components) { *this = CRGBColor(components...); }
    /// Leaves alpha as it is.
    void SetColor3(const std::floating_point auto* rgb, float scale) {
        for (int i = 0; i < 3; i++) (*this)[i] = ToByte(rgb[i] * scale);
    }
    void SetColor4(const std::floating_point auto* rgba, float scale) {
        for (int i = 0; i < 4; i++) (*this)[i] = ToByte(rgba[i] * scale);
    }
    void SetColor4(const uint8_t* rgba) { *this = CRGBColor(rgba, 4); }

    void GetColor4(std::integral auto* out) const { std::copy_n(ValPtr(), 4, out); }
    void GetColor4(std::floating_point auto* out, float divisor) const {
        for (int i = 0; i < 4; i++) out[i] = (*this)[i] / divisor;
    }
    float* GetColor4f(float* out, float divisor) const { return GetColor4(out, divisor), out; }
    double* GetColor4d(double* out, float divisor) const { return GetColor4(out, divisor), out; }
    /// The components in 0..1.
    void Normalize(float& red, float& green, float& blue) const {
        red = r / 255.f, green = g / 255.f, blue = b / 255.f;
    }
    void Normalize(float& red, float& green, float& blue, float& alpha) const {
        Normalize(red, green, blue);
        alpha = a / 255.f;
    }

    uint8_t* ValPtr() { return reinterpret_cast<uint8_t*>(this); }
    const uint8_t* ValPtr() const { return reinterpret_cast<const uint8_t*>(this); }
    uint8_t& operator[](int i) { return ValPtr()[i]; }
    const uint8_t& operator[](int i) const { return ValPtr()[i]; }

    bool operator==(const CRGBColor&) const = default;
    constexpr explicit operator COLORREF() const { return RGB(r, g, b); }

    // Sums, differences and products are opaque; only `*=` scales alpha too.
    constexpr CRGBColor operator+(const CRGBColor& c) const { return {r + c.r, g + c.g, b + c.b}; }
    constexpr CRGBColor operator-(const CRGBColor& c) const { return {r - c.r, g - c.g, b - c.b}; }
    constexpr CRGBColor operator*(float f) const { return {ToByte(r * f), ToByte(g * f), ToByte(b * f)}; }
    constexpr CRGBColor operator*(double f) const { return {float(r * f), float(g * f), float(b * f), 1.f}; }
    constexpr CRGBColor& operator*=(float f) { return *this = {float(r), float(g), float(b), float(a), f}; }

    // Hue, saturation and luminance, each in 0..1. Alpha stays.
    void ConvertToHSL(float& h, float& s, float& l) const;
    void InitFromHSL(float h, float s, float l);
    float GetHue() const;
    float GetSaturation() const;
    float GetLuminance() const;
    /// Any hue goes round the circle.
    void SetHue(float hue);
    void SetSaturation(float saturation);
    void SetLuminance(float luminance);
    void Lighten(float amount) { SetLuminance(GetLuminance() + amount); }
    void Darken(float amount) { Lighten(-amount); }

    /// "RGB: 255 128 0" in the user's language.
    CString GetRGBString() const;
    CString GetRGBAString() const;
    void GetRGBString(CString& text) const { text = GetRGBString(); }
    void GetRGBAString(CString& text) const { text = GetRGBAString(); }

    void Serialize(CArchiveEx& ar);
};

CArchiveEx& operator<<(CArchiveEx& ar, const CRGBColor& color);
CArchiveEx& operator>>(CArchiveEx& ar, CRGBColor& color);

/// A sum of colours. Its components wrap around.
struct CRGB32Color {
    static constexpr uint32_t kDefaultAlpha = 0xFFFFFF;
    uint32_t r = 0, g = 0, b = 0, a = kDefaultAlpha;

    void SetColor(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha = kDefaultAlpha) {
        r = red, g = green, b = blue, a = alpha;
    }
    CRGB32Color& operator=(const CRGBColor& c) { return SetColor(c.r, c.g, c.b, c.a), *this; }
    CRGB32Color& operator+=(const CRGBColor& c) { return SetColor(r + c.r, g + c.g, b + c.b, a + c.a), *this; }
    CRGB32Color& operator-=(const CRGBColor& c) { return SetColor(r - c.r, g - c.g, b - c.b, a - c.a), *this; }
    CRGB32Color& operator*=(float factor);
    /// The average of `count` summed colours: the low byte of each quotient.
    CRGBColor ConvertToRGBColor(float count) const;

    constexpr CRGB32Color() = default;
    constexpr CRGB32Color(uint32_t r, uint32_t g, uint32_t b, uint32_t a = kDefaultAlpha) : r(r), g(g), b(b), a(a) {}
};
