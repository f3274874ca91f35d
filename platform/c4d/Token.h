#pragma once

#include "platform/c4d/Matrix.h"
#include "platform/core/ByteReader.h"

#include <functional>
#include <list>

namespace c4d {

/// A value of a file, or a chunk of them. Values keep the bytes they were read from, so that what nobody changes or
/// understands is written back as it was. Asked for a value of another kind, a token gives zero or nothing.
struct Token {
    /// The first byte in the file. From BLOCK on, a size follows.
    enum Kind : uint8_t {
        PACKED = 0x00, ///< only in memory: tokens as they will be written
        CHUNK = 0x01,
        END = 0x02,
        BYTE = 0x0C,
        INT = 0x0F,
        UINT = 0x10,
        REAL = 0x13,
        BOOL = 0x15,
        TIME = 0x16,
        VECTOR = 0x17,
        MATRIX = 0x19,
        BLOCK = 0x80,
        PICTURE = 0x81,
        STRING = 0x82,
        FILE_NAME = 0x83,
        OLD_FLOATS = 0x85, ///< the arrays of release 11
        OLD_INDICES = 0x86,
        ARRAY = 0x8C,
    };

    Kind kind = CHUNK;
    int32_t id = 0, version = 0; ///< of a chunk
    std::string bytes{};         ///< of a value, big-endian
    std::list<Token> items{};    ///< of a chunk; they stay at their addresses

    bool IsChunk(int32_t chunkId) const { return kind == CHUNK && id == chunkId; }
    /// The first chunk of that id inside, or null.
    const Token* Find(int32_t chunkId) const;
    Token* Find(int32_t chunkId);
    /// The value of that kind inside which has `rank` others of its kind before it, or null.
    const Token* FindValue(Kind valueKind, size_t rank = 0) const;
    Token* FindValue(Kind valueKind, size_t rank = 0);
    /// The same, with an empty token for a missing one.
    const Token& GetValue(Kind valueKind, size_t rank = 0) const;

    CByteReader GetReader() const { return CByteReader(bytes, std::endian::big); }
    /// Numbers of all kinds convert to one another.
    double GetReal() const;
    int32_t GetInt() const;
    Vector GetVector() const;
    std::wstring GetText() const;

    template <class... Items> Token& Add(Items&&... added) {
        (items.push_back(std::forward<Items>(added)), ...);
        return *this;
    }
    /// Appends a number to the bytes.
    template <class T> void Put(T number) {
        auto raw = std::bit_cast<std::array<char, sizeof(T)>>(number);
        if (std::endian::native != std::endian::big) std::reverse(raw.begin(), raw.end());
        bytes.append(raw.data(), raw.size());
    }
};

// New tokens, with reals of 64 bits.
template <class... Items> Token Chunk(int32_t id, int32_t version = 0, Items&&... items) {
    Token chunk{Token::CHUNK, id, version};
    chunk.Add(std::forward<Items>(items)...);
    return chunk;
}
Token Int(int32_t value, Token::Kind kind = Token::INT);
Token Bool(bool value, Token::Kind kind = Token::BOOL);
Token Real(double value);
Token Time(double numerator, double denominator);
Token Value(const Vector& vector);
Token Value(const Matrix& matrix);
Token Text(std::wstring_view text, Token::Kind kind = Token::STRING);

/// Joins the items beside the kept ones into packed tokens, which take a tenth of the memory but can only be written.
void PackItems(Token& chunk, const std::function<bool(const Token&)>& isKept);

/// Chunks within chunks; a file that has more is refused.
constexpr int kDeepestChunk = 1000;

/// Reads all that is left into the chunk's items; false, with the reader at the fault, for damaged data.
bool ReadTokens(CByteReader& in, size_t realSize, Token& chunk);
/// Appends the chunk's items.
void WriteTokens(const Token& chunk, std::string& out);

}
