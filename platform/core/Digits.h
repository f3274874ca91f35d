#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

/// Appends the decimal digits at the start of the text to those that `value` holds, and returns the place behind them.
/// Takes eight at a time, since how many there are is hard to foresee for a processor.
inline const char* ParseDigits(const char* first, const char* last, uint64_t& value) {
    constexpr uint64_t kPowers[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000, 100000000};
    constexpr uint64_t kEachByte = 0x0101010101010101, kEachPair = 0x000000FF000000FF;
    while (std::endian::native == std::endian::little && last - first >= 8) {
        uint64_t digits;
        std::memcpy(&digits, first, sizeof(digits));
        digits ^= '0' * kEachByte;
        const uint64_t others = ((digits + (0x80 - 10) * kEachByte) | digits) & 0x80 * kEachByte;
        const int count = std::countr_zero(others) / 8; // carries only reach bytes behind the first that is no digit
        if (count == 0) return first;
        digits <<= 64 - 8 * count; // now there are eight, with zeros in front
        digits = digits * 10 + (digits >> 8);
        digits = ((digits & kEachPair) * (100 + (uint64_t(1000000) << 32)) +
                  (digits >> 16 & kEachPair) * (1 + (uint64_t(10000) << 32))) >>
                 32;
        value = value * kPowers[count] + uint32_t(digits);
        first += count;
        if (count < 8) return first;
    }
    for (; first != last && static_cast<unsigned char>(*first - '0') < 10; first++)
        value = value * 10 + static_cast<uint64_t>(*first - '0');
    return first;
}
