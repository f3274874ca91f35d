/*
 * Finds the first prime from a number on by trial division through the odd divisors, so 8 becomes
 * 9 and then 11.
 */
#include "zortools/foundation/containers/NextPrime.h"

namespace {

bool HasOddDivisor(uint32_t number) {
    // In 64 bits the square can't wrap, even for numbers near the top of the 32-bit range.
    for (uint64_t divisor = 3; divisor * divisor <= number; divisor += 2)
        if (number % divisor == 0) return true;
    return false;
}

}

uint32_t NextPrime(uint32_t number) {
    if (number == 0) return 1;
    if (number <= 2) return 2;
    number |= 1;
    while (HasOddDivisor(number)) number += 2;
    return number;
}
