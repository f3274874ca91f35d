/*
 * Checks gamma correction at both ends and at a middle value, and that an exponent of 1 changes
 * nothing.
 */
#include "bitmapzor/image/Gamma.h"

#include <gtest/gtest.h>

TEST(Gamma, AppliesAPowerLawAndItsInverse) {
    CGamma gamma;
    const CRGBColor color{0, 128, 255, 7};
    // An exponent near 1.3 fits both results: 255 * (128 / 255)^1.3 is about 104, and with 1 / 1.3
    // it is about 150.
    EXPECT_EQ(gamma.GetGammaColor(color), (CRGBColor{0, 104, 255}));
    EXPECT_EQ(gamma.GetDegammaColor(color), (CRGBColor{0, 150, 255}));
    gamma.Init(1);
    for (int value = 0; value < 256; value++) {
        const CRGBColor grey{uint8_t(value), uint8_t(value), uint8_t(value)};
        EXPECT_EQ(gamma.GetGammaColor(grey), grey);
        EXPECT_EQ(gamma.GetDegammaColor(grey), grey);
    }
}
