/*
 * Turns text into numbers by two routes. Short plain decimals take a quick division of exact
 * doubles; exponents, longer numbers, a leading plus and anything unreadable fall through to
 * `from_chars`, wrapped so that out-of-range values still count as read. The whole-text functions
 * trim blanks, use the second route alone and demand that it reaches the end.
 */
#include "platform/core/Numbers.h"

#include "platform/core/Digits.h"

#include <bit>

namespace {

/// from_chars leaves the value alone when it is out of range: tell overflow from underflow by the exponent.
template <class T> T OutOfRange(const char* first, const char* last) {
    const bool negative = *first == '-';
    const std::string_view text(first, static_cast<size_t>(last - first));
    const size_t exponent = text.find_first_of("eE");
    // The exponent's sign decides, so "1e-400" becomes 0 and "1e400" infinite. Without an
    // exponent, a first nonzero digit behind the point means too small.
    bool small = exponent != text.npos && exponent + 1 < text.size() && text[exponent + 1] == '-';
    if (exponent == text.npos) small = text.find_first_of("123456789") > text.find('.');
    const T value = small ? T(0) : std::numeric_limits<T>::infinity();
    return negative ? -value : value;
}

/// Reads plain digits with or without a point, such as most files hold. With few enough of them, dividing two doubles
/// that are exact gives the nearest double. Null for every other number.
const char* ParseShort(const char* at, const char* last, double& value) {
    static constexpr double kPowers[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                         1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const bool isNegative = at != last && *at == '-';
    if (isNegative) at++;
    uint64_t digits = 0;
    const auto readDigits = [&] {
        const char* const start = at;
        at = ParseDigits(start, last, digits);
        return at - start;
    };
    ptrdiff_t count = readDigits(), decimals = 0;
    if (at != last && *at == '.') {
        at++;
        decimals = readDigits();
        count += decimals;
    }
    // Fifteen digits stay below 2^53 and so are exact in a double; the limit also keeps `decimals`
    // inside the table. "12.50" becomes 1250 / 100.
    if (count == 0 || count > 15 || (at != last && (*at | 0x20) == 'e')) return nullptr;
    value = static_cast<double>(digits) / kPowers[decimals];
    if (isNegative) value = -value;
    return at;
}

template <class T> const char* Parse(const char* first, const char* last, T& value) {
    const char* start = first;
    if (start != last && *start == '+') start++;
    // `from_chars` takes no plus, hence the skip above, but "+-5" must not slip through as -5.
    if (start == last || (start != first && *start == '-')) return first;
    const auto end = std::from_chars(start, last, value);
    if (end.ec == std::errc::invalid_argument) return first;
    if (end.ec == std::errc::result_out_of_range) {
        if constexpr (std::is_floating_point_v<T>)
            value = OutOfRange<T>(start, end.ptr);
        else
            value = *start == '-' ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
    }
    return end.ptr;
}

template <class T> std::optional<T> ParseWhole(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t start = text.find_first_not_of(kBlanks);
    // Needed because `Parse` returns `first` on failure, which for an empty text equals `last` and
    // would pass for success.
    if (start == text.npos) return {};
    text = text.substr(start, text.find_last_not_of(kBlanks) - start + 1);
    T value{};
    const char* last = text.data() + text.size();
    if (Parse(text.data(), last, value) != last) return {};
    return value;
}

} // namespace

const char* ParseNumber(const char* first, const char* last, double& value) {
    double number;
    const char* const end = ParseShort(first, last, number);
    if (!end) return Parse(first, last, value);
    value = number;
    return end;
}
const char* ParseNumber(const char* first, const char* last, float& value) {
    double number;
    const char* const end = ParseShort(first, last, number);
    // Right between two floats, only the digits themselves tell which one is nearer.
    constexpr uint64_t kBeyondFloat = (1 << 29) - 1, kMiddle = 1 << 28;
    // The double is already rounded, so one exactly midway may stand for digits slightly to either
    // side, and rounding again could go wrong. The 29 low bits are those a float lacks: 16777217
    // lies midway between 16777216 and 16777218 and is parsed anew.
    if (!end || (std::bit_cast<uint64_t>(number) & kBeyondFloat) == kMiddle) return Parse(first, last, value);
    value = static_cast<float>(number);
    return end;
}
const char* ParseNumber(const char* first, const char* last, int32_t& value) { return Parse(first, last, value); }
const char* ParseNumber(const char* first, const char* last, int64_t& value) { return Parse(first, last, value); }

std::optional<double> ParseDouble(std::string_view text) { return ParseWhole<double>(text); }
std::optional<float> ParseFloat(std::string_view text) { return ParseWhole<float>(text); }
std::optional<int32_t> ParseInt(std::string_view text) { return ParseWhole<int32_t>(text); }
