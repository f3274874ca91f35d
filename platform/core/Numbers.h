#pragma once

#include <charconv>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

/// Four characters as one 32-bit code, the first in the most significant byte.
constexpr uint32_t operator""_4cc(const char* text, size_t) {
    return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 | uint32_t(uint8_t(text[2])) << 8 |
           uint8_t(text[3]);
}

/// Reads the number at the start of the text, whatever the process's locale, and returns the place behind it, or
/// `first` when there is none. A leading "+" is allowed; a value out of range becomes infinite or zero.
const char* ParseNumber(const char* first, const char* last, double& value);
const char* ParseNumber(const char* first, const char* last, float& value);
const char* ParseNumber(const char* first, const char* last, int32_t& value);
const char* ParseNumber(const char* first, const char* last, int64_t& value);

/// The number that the whole text is, blanks around it aside.
std::optional<double> ParseDouble(std::string_view text);
std::optional<float> ParseFloat(std::string_view text);
std::optional<int32_t> ParseInt(std::string_view text);

/// Appends the shortest text that reads back as the same number.
template <class T> void AppendNumber(std::string& text, T value) {
    char digits[64];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}
template <class T> std::string FormatNumber(T value) {
    std::string text;
    AppendNumber(text, value);
    return text;
}

/// The one way from a real number to an integer: towards zero, clamped to the type's range, 0 for not-a-number.
template <class Int = int32_t> constexpr Int ToInt(double value) {
    if (!(value == value)) return 0;
    if (value <= static_cast<double>(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
    if (value >= static_cast<double>(std::numeric_limits<Int>::max())) return std::numeric_limits<Int>::max();
    return static_cast<Int>(value);
}
