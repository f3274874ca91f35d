#pragma once

#include "platform/core/ByteReader.h"
#include "platform/core/Text.h"

// The container of LightWave and modo files: big-endian chunks behind a four-character id and a size.

using IffVector = std::array<float, 3>;

/// No index, id or tag.
constexpr uint32_t kIffNone = 0xFFFFFFFF;

/// Whether a byte that the size doesn't count follows a body of odd length.
enum IffPadding : bool { IFF_UNPADDED, IFF_PADDED };

struct IffChunk {
    uint32_t id;
    CByteReader body;
    bool isCut; ///< claims more bytes than there are; the body holds those that are there

    /// The whole body, however much of it was read.
    std::string_view GetBytes() const { return m_bytes; }

    /// The next chunk, which the reader passes. A header that isn't whole fails the reader.
    static IffChunk Read(CByteReader& in, IffPadding padding) { return ReadSized<uint32_t>(in, padding); }
    /// The same for the chunks within chunks, whose size has 16 bits.
    static IffChunk ReadSub(CByteReader& in, IffPadding padding) { return ReadSized<uint16_t>(in, padding); }

private:
    IffChunk(uint32_t id, const CByteReader& body, bool isCut)
        : id(id), body(body), isCut(isCut), m_bytes(CByteReader(body).Text(body.BytesLeft())) {}

    template <class Size> static IffChunk ReadSized(CByteReader& in, IffPadding padding) {
        const uint32_t id = in.U32();
        const size_t size = in.Read<Size>(), present = std::min(size, in.BytesLeft());
        const IffChunk chunk(id, in.Sub(present), present < size);
        if (padding == IFF_PADDED && size % 2 && in.BytesLeft()) in.Skip(1);
        return chunk;
    }

    std::string_view m_bytes;
};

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
