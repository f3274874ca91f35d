#pragma once

#include "platform/core/ByteReader.h"

/// Whether a byte that the size doesn't count follows a body of odd length.
enum IffPadding : bool { IFF_UNPADDED, IFF_PADDED };

/// A four-character id, a size in the reader's byte order, and a body: what LightWave, modo, Maya, ILBM and RIFF files
/// consist of.
struct IffChunk {
    uint32_t id; ///< as `_4cc` makes it, in either byte order
    CByteReader body;
    bool isCut; ///< claims more bytes than there are; the body holds those that are there

    /// The whole body, however much of it was read.
    std::string_view GetBytes() const { return m_bytes; }

    /// The next chunk, which the reader passes. A header that isn't whole fails the reader.
    static IffChunk Read(CByteReader& in, IffPadding padding) { return ReadSized<uint32_t>(in, padding); }
    /// The same for the chunks within chunks, whose size has 16 bits.
    static IffChunk ReadSub(CByteReader& in, IffPadding padding) { return ReadSized<uint16_t>(in, padding); }
    /// The same where id and size take 64 bits each.
    static IffChunk ReadWide(CByteReader& in, IffPadding padding) { return ReadSized<uint64_t>(in, padding); }

private:
    IffChunk(uint32_t id, const CByteReader& body, bool isCut)
        : id(id), body(body), isCut(isCut), m_bytes(CByteReader(body).Text(body.BytesLeft())) {}

    template <class Size> static IffChunk ReadSized(CByteReader& in, IffPadding padding) {
        const uint32_t id = CByteReader(in.Bytes(sizeof id), std::endian::big).U32();
        if constexpr (sizeof(Size) > sizeof id) in.Skip(sizeof(Size) - sizeof id);
        const uint64_t size = in.Read<Size>(), present = std::min<uint64_t>(size, in.BytesLeft());
        const IffChunk chunk(id, in.Sub(present), present < size);
        if (padding == IFF_PADDED && size % 2 && in.BytesLeft()) in.Skip(1);
        return chunk;
    }

    std::string_view m_bytes;
};
