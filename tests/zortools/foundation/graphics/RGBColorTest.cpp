/*
 * Checks how colours are built, clamped, changed and converted, mainly through a table of computed
 * and expected values.
 */
#include "zortools/foundation/graphics/RGBColor.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Works on its own copy and returns it, so that methods returning void fit into the table below.
CRGBColor Changed(CRGBColor color, void (CRGBColor::*change)(float), float value) {
    (color.*change)(value);
    return color;
}

TEST(RGBColor, ClampsAndTruncates) {
    const uint8_t bytes[] = {1, 2, 3, 4};
    // Fractions are cut, not rounded: 0.5 * 255 = 127.5 gives 127. Hue wraps by whole turns, so
    // -1.25 is 0.75, halfway between blue and magenta. The + and * operators set alpha to 255,
    // while *= scales it: 8 * 1.5 = 12.
    const struct {
        const char* name;
        CRGBColor made, expected;
    } cases[] = {
        {"top byte ignored", CRGBColor(0x7F336699u), {0x99, 0x66, 0x33, 255}},
        {"reals", {0.5f, 1.2f, -0.1f, 255.f}, {127, 255, 0, 255}},
        {"no number", {NAN, 0.f, 0.f, 255.f}, {0, 0, 0, 255}},
        {"integers", {300, -5, 128}, {255, 0, 128, 255}},
        {"three bytes", {bytes, 3}, {1, 2, 3, 255}},
        {"four bytes", {bytes, 4}, {1, 2, 3, 4}},
        {"sum", CRGBColor(200, 100, 0, 1) + CRGBColor(100, 100, 100, 1), {255, 200, 100, 255}},
        {"difference", CRGBColor(50, 100, 0) - CRGBColor(100, 50, 0), {0, 50, 0, 255}},
        {"product", CRGBColor(3, 200, 0, 8) * 1.5, {4, 255, 0, 255}},
        {"scaled with alpha", CRGBColor(3, 200, 0, 8) *= 1.5f, {4, 255, 0, 12}},
        {"saturated grey", Changed({128, 128, 128, 9}, &CRGBColor::SetSaturation, 2), {128, 0, 0, 9}},
        {"lit black", Changed({}, &CRGBColor::SetLuminance, 0.5f), {127, 127, 127}},
        {"hue below 0", Changed({255, 0, 0}, &CRGBColor::SetHue, -1.25f), {127, 0, 255}},
        {"hue 1", Changed({0, 255, 0}, &CRGBColor::SetHue, 1), {255, 0, 0}},
        {"too dark", Changed({9, 9, 9, 7}, &CRGBColor::Darken, 0.5f), {0, 0, 0, 7}},
        {"too light", Changed({255, 0, 0}, &CRGBColor::Lighten, 3), {255, 0, 0}},
    };
    for (const auto& c : cases) EXPECT_EQ(c.made, c.expected) << c.name;
    // Compares the last 14 characters, so the start of the string is left open.
    EXPECT_EQ(CRGBColor(255, 128, 0).GetRGBAString().Right(14), L" 255 128 0 255");
}

TEST(RGBColor, HueSaturationAndLuminanceLeadBackInEverySector) {
    EXPECT_FLOAT_EQ(CRGBColor(255, 255, 0).GetHue(), 1.f / 6);
    for (int i = 0; i < 6 * 6 * 6; i++) {
        // Each channel takes six values in steps of 51, from 0 to 255. Cut fractions may cost 1 on
        // the way back.
        const CRGBColor color(i % 6 * 51, i / 6 % 6 * 51, i / 36 * 51);
        CRGBColor back;
        back.InitFromHSL(color.GetHue(), color.GetSaturation(), color.GetLuminance());
        for (int c = 0; c < 3; c++) EXPECT_NEAR(back[c], color[c], 1) << i;
    }
}

TEST(RGBColor, SumsAverage) {
    CRGB32Color sum;
    sum = CRGBColor(200, 10, 0);
    sum += CRGBColor(255, 21, 0, 1);
    // Channels add up beyond a byte: 455 / 2 = 227, 31 / 2 = 15, and alpha (255 + 1) / 2 = 128.
    // Divided by 1, 455 does not fit and wraps to 199.
    EXPECT_EQ(sum.ConvertToRGBColor(2), CRGBColor(227, 15, 0, 128));
    EXPECT_EQ(sum.ConvertToRGBColor(1).r, 455 - 256);
}

}
