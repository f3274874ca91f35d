/*
 * Checks that numbers written in English and French are read back, that other text is refused, and
 * that a percentage becomes an exact share.
 */
#include "engine/window/common/NumberField.h"
#include "tests/windows/DialogCheck.h"

#include <gtest/gtest.h>

TEST(NumberField, ReadsWhatEitherLanguageWrites) {
    for (const TextLanguage language : {TextLanguage::English, TextLanguage::French}) {
        const CLook look(language, 9);
        EXPECT_EQ(ParseTypedNumber(FormatNumber(1234500), true), 1234500);
        for (const double value : {0.0, 0.005, 12.5, 100.0})
            EXPECT_EQ(ParseTypedNumber(FormatNumber(value, 6), false), value);
        EXPECT_EQ(FormatNumber(2.5, 3), language == TextLanguage::French ? "2,5" : "2.5");
    }
    EXPECT_EQ(ParseTypedNumber(" 7 %", false), 7);
    // Repeated commas fit neither a decimal fraction nor groups of three digits.
    for (const char* text : {"", "many", "nan", "inf", "1,2,3"}) EXPECT_FALSE(ParseTypedNumber(text, false)) << text;
    EXPECT_EQ(PercentToShare(1.1), 0.011);
}
