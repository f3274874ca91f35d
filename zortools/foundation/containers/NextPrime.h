#pragma once

#include <cstdint>

/// The first prime from `number` on; 1 for 0.
uint32_t NextPrime(uint32_t number);
