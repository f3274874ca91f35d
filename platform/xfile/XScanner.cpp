/*
 * Opens a .x file and picks a scanner from the form named in its header: the text scanner for
 * text, the binary one here for coded records. Packed forms are first inflated block by block into
 * the caller's string, behind a copy of the header, so the scanners can skip the same 16 bytes
 * either way. Faults in the data are thrown as CBlockError.
 */
#include "platform/xfile/XScanner.h"

#include "platform/core/ByteReader.h"
#include "platform/core/Unpacking.h"

#define ZLIB_CONST
#include <zlib.h>

namespace {

constexpr size_t kHeaderSize = 16; // "xof ", version, form, bits of a float

// Number lists are handed out one value at a time, with m_code and m_numbersLeft carrying the open
// list between calls. A FLOATS record with a count of 3 gives three NUMBER tokens before the next
// code is read.
class CBinaryScanner : public CBlockScanner {
public:
    CBinaryScanner(std::string_view file, bool hasDoubles) : m_in(file), m_hasDoubles(hasDoubles) {
        m_in.Skip(kHeaderSize);
    }

    BlockToken Scan() override {
        const BlockToken token = Read();
        // One check after each token covers all its reads, so Read itself need not test for a
        // short file.
        if (m_in.Failed()) throw CBlockError(BlockFault::EndsEarly);
        return token;
    }
    size_t Position() const override { return m_in.Position(); }
    // An upper bound: no number takes less than four bytes.
    size_t MostValuesLeft() const override { return m_in.BytesLeft() / sizeof(uint32_t); }

private:
    enum Code : uint16_t {
        NAME = 1,
        STRING = 2,
        INTEGER = 3,
        GUID = 5,
        INTEGERS = 6,
        FLOATS = 7,
        OPEN = 10,
        CLOSE = 11,
        TEMPLATE = 31,
    };

    BlockToken Read() {
        // Goes round again for records that yield no token: GUIDs, separators and lists with a
        // count of 0.
        while (m_numbersLeft == 0) {
            // Without room for another code the default token is returned, so a single byte left
            // over is ignored.
            if (m_in.BytesLeft() < sizeof(Code)) return {};
            switch (m_code = m_in.U16()) {
            case NAME: return {BlockToken::WORD, m_in.Text(m_in.U32())};
            case STRING: return {BlockToken::STRING, m_in.Text(m_in.U32())};
            case TEMPLATE: return {BlockToken::WORD, "template"};
            case OPEN: return {BlockToken::OPEN};
            case CLOSE: return {BlockToken::CLOSE};
            case GUID: m_in.Skip(16); break;
            case INTEGER: m_numbersLeft = 1; break;
            case INTEGERS:
            case FLOATS: m_numbersLeft = m_in.U32(); break;
            default: break; // separators, and the words of templates
            }
        }
        m_numbersLeft--;
        // A double holds each 32-bit integer exactly. The size of a float set in the header does
        // not affect integers.
        if (m_code != FLOATS) return {BlockToken::NUMBER, {}, static_cast<double>(m_in.U32())};
        return {BlockToken::NUMBER, {}, m_hasDoubles ? m_in.F64() : m_in.F32()};
    }

    CByteReader m_in;
    bool m_hasDoubles;
    uint16_t m_code = 0;
    uint32_t m_numbersLeft = 0; // lists ignore the borders of members
};

/// Appends one deflate stream, which may point back into what was unpacked before it.
bool Inflate(std::string_view packed, uint16_t length, std::string& file) {
    constexpr size_t kWindow = 32768;
    // Deflate can point back at most 32768 bytes, and the header was never part of the packed
    // data. With 1016 bytes in the file 1000 are known; with 40016 it is 32768.
    const size_t start = file.size(), known = std::min(start - kHeaderSize, kWindow);
    // Must come before the pointer is taken, since growing the string can move its bytes.
    file.resize(start + length);
    Bytef* const out = reinterpret_cast<Bytef*>(file.data()) + start;
    z_stream stream{};
    // Negative window bits select raw deflate data without a zlib header.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    inflateSetDictionary(&stream, out - known, static_cast<uInt>(known));
    stream.next_in = reinterpret_cast<const Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    stream.next_out = out;
    stream.avail_out = length;
    const int result = inflate(&stream, Z_SYNC_FLUSH);
    inflateEnd(&stream);
    // Z_OK is accepted too, as a block need not end with a final mark; what counts is that it
    // filled its stated length.
    return (result == Z_STREAM_END || result == Z_OK) && stream.avail_out == 0;
}

std::string Unpack(std::string_view packed) {
    CByteReader in(packed);
    std::string file(in.Text(kHeaderSize));
    // The total includes the header, because it is compared with a string that already starts with
    // it.
    const uint32_t total = in.U32();
    if (total > GetMostUnpacked(packed.size())) throw CBlockError(BlockFault::TooMuchPacked);
    while (file.size() < total) {
        // Each block has its unpacked length, its packed size and then the data. The packed size
        // counts the two letters "CK", which are cut off before inflating.
        const uint16_t length = in.U16();
        const std::string_view block = in.Text(in.U16());
        if (in.Failed()) throw CBlockError(BlockFault::EndsEarly);
        if (!block.starts_with("CK") || !Inflate(block.substr(2), length, file))
            throw CBlockError(BlockFault::BadPacking, in.Position());
    }
    return file;
}

}

std::unique_ptr<CBlockScanner> OpenXFile(std::string_view file, std::string& unpacked) {
    if (file.size() < kHeaderSize || !file.starts_with("xof ")) throw CBlockError(BlockFault::NotThisFormat);
    // In "xof 0303bin 0064" the form is "bin " and the bits are "0064"; other bits mean floats of
    // four bytes.
    const std::string_view form = file.substr(8, 4), bits = file.substr(12, 4);
    // The view now points into the caller's string rather than a temporary, so the scanner can
    // keep it after the return.
    if (form == "tzip" || form == "bzip") file = unpacked = Unpack(file);
    if (form == "txt " || form == "tzip") return std::make_unique<CTextScanner>(file, kHeaderSize);
    if (form == "bin " || form == "bzip") return std::make_unique<CBinaryScanner>(file, bits == "0064");
    throw CBlockError(BlockFault::NotThisFormat);
}
