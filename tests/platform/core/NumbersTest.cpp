/*
 * Checks ParseNumber for float and double, both the value it yields and how far into the text it
 * gets. Parse turns the returned end pointer into a length, so one comparison covers both. Fixed
 * texts go through both types, while pseudo-random numbers are written by FormatNumber and must
 * come back as the very same value.
 */
#include "platform/core/Numbers.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstring>
#include <random>

namespace {

/// The number and how many characters it took.
template <class T> std::pair<T, size_t> Parse(std::string_view text) {
    // Shows through when nothing is parsed: "-" must leave 77 and give length 0.
    T value = 77;
    // The pair's constructor takes value by reference and copies it only after ParseNumber has
    // run, although value stands first.
    return {value, static_cast<size_t>(ParseNumber(text.data(), text.data() + text.size(), value) - text.data())};
}

}

TEST(Numbers, ParsesWhatFilesHold) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    const struct {
        const char* text;
        double value;
        size_t length;
    } cases[] = {
        {"0.5", 0.5, 3},
        {"-12.25 x", -12.25, 6},
        {"+3", 3, 2},
        {".5", 0.5, 2},
        {"5.", 5, 2},
        {"1e3", 1000, 3},
        {"1.5E-2,", 0.015, 6},
        {"1e", 1, 1},
        {"2,5", 2, 1},
        {"-", 77, 0},
        {".", 77, 0},
        {"", 77, 0},
        {"x", 77, 0},
        {"+-1", 77, 0},
        {"-+1", 77, 0},
        {"1e999", kInfinity, 5},
        {"-1e-999", 0, 7},
        {"1.2.3", 1.2, 3},
        {"007", 7, 3},
        {"1-2", 1, 1},
        {"12345/678/901234", 12345, 5}, // neighbours of the digits in ASCII, and one beyond it
        {"1234567:890123456", 1234567, 7},
        {"0.25\xFF\xFF-234567", 0.25, 4},
        {"12345678.5 1234567", 12345678.5, 10},
        {"123456789012345678901234567890", 123456789012345678901234567890.0, 30},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Parse<double>(c.text), std::pair(c.value, c.length)) << c.text;
        EXPECT_EQ(Parse<float>(c.text), std::pair(static_cast<float>(c.value), c.length)) << c.text;
    }
    // -0.0 == 0 holds, so only the sign bit tells that the minus was kept.
    EXPECT_TRUE(std::signbit(Parse<float>("-0.0").first));
}

TEST(Numbers, ParsesTheNearestNumber) {
    // Their nearest double lies right between two floats, but they do not.
    EXPECT_EQ(Parse<float>("9.01051950454712").first, 9.01051998f);
    EXPECT_EQ(Parse<float>("9.88214635848999").first, 9.88214588f);

    std::mt19937 random(1);
    for (int i = 0; i < 100000; i++) {
        const float value = std::bit_cast<float>(static_cast<uint32_t>(random()));
        if (!std::isfinite(value)) continue;
        ASSERT_EQ(Parse<float>(FormatNumber(value)).first, value) << value;
        // Runs from -100 to about 329.5, as the largest random number, 4294967295, gives
        // 429.4967295 - 100.
        const double small = static_cast<double>(random()) / 1e7 - 100;
        ASSERT_EQ(Parse<double>(FormatNumber(small)).first, small) << small;
    }
}
