/*
 * Converts colours between bytes and hue, saturation and luminance, and handles their text, their
 * storage and their averages. Each setter for one HSL value reads all three, replaces one and
 * converts back through `InitFromHSL`, which leaves alpha alone. Such a round trip ends in bytes,
 * so small losses can add up over repeated changes.
 */
#include "zortools/foundation/graphics/RGBColor.h"

#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cmath>

namespace {

struct Hsl {
    float h, s, l;
    explicit Hsl(const CRGBColor& color) { color.ConvertToHSL(h, s, l); }
};

/// The low 32 bits of the whole part; 0 for what has none.
uint32_t Truncate(float value) {
    // The cast is defined only within the 64-bit range, and NaN fails the comparison as well.
    // Going through a signed number makes −1 wrap to 0xFFFFFFFF.
    return std::abs(value) < 0x1p63f ? static_cast<uint32_t>(static_cast<int64_t>(value)) : 0;
}

}

void ConvertRGBToHSL(float r, float g, float b, float& h, float& s, float& l) {
    const auto [min, max] = std::minmax({r, g, b});
    l = max;
    h = s = 0;
    // Black and greys keep hue and saturation 0; going on would divide by zero.
    if (max == 0 || max <= min) return;

    s = 1 - min / max;
    const float rc = (max - r) / (max - min), gc = (max - g) / (max - min), bc = (max - b) / (max - min);
    // Orange (1, 0.5, 0) has `gc` 0.5 and `b` as its minimum, so h is 1 − 0.5 = 0.5 sixths of the
    // circle, about 0.083.
    if (r == max)
        h = g == min ? 5 + bc : 1 - gc;
    else if (g == max)
        h = b == min ? 1 + rc : 3 - bc;
    else
        h = r == min ? 3 + gc : 5 - rc;
    h /= 6;
    // Pure red comes out as 5 + 1 = 6 sixths, which is hue 0 again.
    if (h >= 1) h -= 1;
}

void ConvertHSLToRGB(float h, float s, float l, float& r, float& g, float& b) {
    const auto set = [&](float red, float green, float blue) { r = red, g = green, b = blue; };
    if (l <= 0) return set(0, 0, 0);
    // Written so that NaN is refused too. Hues a little above 1 pass, and `sector % 6` takes them
    // back to red.
    if (!(h >= 0 && h * 6 < 7)) return;

    const int sector = static_cast<int>(h * 6);
    // For hue 1/12 with s and l at 1, the sector is 0, `low` 0 and `step` 0.5, which gives (1,
    // 0.5, 0).
    const float low = (1 - s) * l, step = (l - low) / l * l * (h * 6 - sector);
    const float up = low + step, down = l - step;
    switch (sector % 6) {
    case 0: return set(l, up, low);
    case 1: return set(down, l, low);
    case 2: return set(low, l, up);
    case 3: return set(low, down, l);
    case 4: return set(up, low, l);
    default: return set(l, low, down);
    }
}

void CRGBColor::ConvertToHSL(float& h, float& s, float& l) const {
    ConvertRGBToHSL(r / 255.f, g / 255.f, b / 255.f, h, s, l);
}

void CRGBColor::InitFromHSL(float h, float s, float l) {
    // Starts at zero because a hue that the conversion refuses leaves the array untouched; the
    // colour is black then.
    float rgb[3] = {};
    ConvertHSLToRGB(h, s, l, rgb[0], rgb[1], rgb[2]);
    SetColor3(rgb, 255);
}

float CRGBColor::GetHue() const { return Hsl(*this).h; }
float CRGBColor::GetSaturation() const { return Hsl(*this).s; }
float CRGBColor::GetLuminance() const { return Hsl(*this).l; }

void CRGBColor::SetHue(float hue) {
    const Hsl old(*this);
    // Keeps the part within one turn: 1.25 and −0.75 both become 0.25.
    InitFromHSL(hue - std::floor(hue), old.s, old.l);
}

void CRGBColor::SetSaturation(float saturation) {
    const Hsl old(*this);
    // A grey has hue 0, so giving it saturation turns it red.
    InitFromHSL(old.h, std::clamp(saturation, 0.f, 1.f), old.l);
}

void CRGBColor::SetLuminance(float luminance) {
    const Hsl old(*this);
    // At 0 the colour is black and its hue and saturation are lost; raising the luminance again
    // gives a grey.
    InitFromHSL(old.h, old.s, std::clamp(luminance, 0.f, 1.f));
}

CString CRGBColor::GetRGBString() const { return FormatString(TEXT_RGB, r, g, b); }
CString CRGBColor::GetRGBAString() const { return FormatString(TEXT_RGBA, r, g, b, a); }

void CRGBColor::Serialize(CArchiveEx& ar) {
    if (ar.IsStoring())
        ar << *this;
    else
        ar >> *this;
}

CArchiveEx& operator<<(CArchiveEx& ar, const CRGBColor& color) {
    ar << color.r << color.g << color.b << color.a;
    return ar;
}

CArchiveEx& operator>>(CArchiveEx& ar, CRGBColor& color) {
    ar >> color.r >> color.g >> color.b >> color.a;
    return ar;
}

CRGB32Color& CRGB32Color::operator*=(float factor) {
    SetColor(Truncate(r * factor), Truncate(g * factor), Truncate(b * factor), Truncate(a * factor));
    return *this;
}

CRGBColor CRGB32Color::ConvertToRGBColor(float count) const {
    // A red sum of 600 over 3 colours gives 200. A count of 0 yields infinity or NaN, which
    // `Truncate` turns into 0.
    const auto average = [&](uint32_t sum) { return Truncate(sum / count) & 0xFF; };
    return {average(r), average(g), average(b), average(a)};
}
