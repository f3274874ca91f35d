#pragma once

#include <cstddef>
#include <cstdint>

// An ILBM file is big-endian: "FORM", its size, "ILBM", then chunks of a name, a length and data padded to an even
// length. BODY holds, for each row from the top, one row of bits for each plane, the least significant plane first.

enum class IlbmCompression : uint8_t { none, byteRun };

/// The bytes of one plane's row: whole words of 16 bits.
constexpr size_t GetIlbmRowSize(int width) { return (size_t(width) + 15) / 16 * 2; }
