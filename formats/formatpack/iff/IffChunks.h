#pragma once

#include "platform/core/IffChunk.h"
#include "platform/core/Text.h"

// The fields within the big-endian chunks of LightWave and modo files.

using IffVector = std::array<float, 3>;

/// No index, id or tag.
constexpr uint32_t kIffNone = 0xFFFFFFFF;

/// An index of two bytes, or of three behind a byte 0xFF.
inline uint32_t ReadIffIndex(CByteReader& in) {
    const uint32_t first = in.U16();
    return first < 0xFF00 ? first : (first & 0xFF) << 16 | in.U16();
}

/// A text that ends with a zero byte and is padded to an even length.
inline std::string_view ReadIffString(CByteReader& in) {
    const std::string_view text = in.ZeroEnded();
    if (text.size() % 2 == 0 && in.BytesLeft()) in.Skip(1);
    return text;
}

inline IffVector ReadIffVector(CByteReader& in) { return {in.F32(), in.F32(), in.F32()}; }

/// An id as the user reads it.
inline CString GetIffIdText(uint32_t id) {
    CString text;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const wchar_t letter = id >> shift & 0xFF;
        text += letter >= L' ' && letter <= L'~' ? letter : L'?';
    }
    return text;
}
