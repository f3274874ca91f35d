#pragma once

#include <cstdint>

/// The most bytes that are believed of a compressed model: real ones shrink to a tenth or so, and small files with no
/// end would fill the memory.
constexpr uint64_t GetMostUnpacked(uint64_t packedSize) { return (uint64_t(32) << 20) + 100 * packedSize; }
