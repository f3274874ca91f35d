/*
 * Holds a file's contents as a tree of tokens, in which chunks own lists of items and other tokens
 * keep their raw bytes. ReadTokens builds the tree and WriteTokens turns it back into bytes,
 * copying values unchanged. Numbers and texts are decoded only when a getter is called, and a
 * token of an unsuitable kind reads as zero or empty. PackItems writes parts of a tree to bytes
 * ahead of time, after which Find no longer sees the chunks in them.
 */
#include "platform/c4d/Token.h"

#include "platform/core/Text.h"

#include <limits>
#include <stdexcept>
#include <utility>
#include <vector>

namespace c4d {
namespace {

/// Of the values that have no size before them; 0 for a byte that starts no such value.
size_t GetValueSize(uint8_t kind, size_t real) {
    switch (kind) {
    case 0x0B:
    case Token::BYTE:
    case Token::BOOL: return 1;
    case 0x0D:
    case 0x0E: return 2;
    case Token::INT:
    case Token::UINT:
    case 0x1D: return 4;
    case 0x11:
    case 0x12:
    case 0x14: return 8;
    // Only these four depend on the size of reals in the file; the kinds below them have fixed
    // widths.
    case Token::REAL: return real;
    case Token::TIME: return 2 * real;
    case Token::VECTOR: return 3 * real;
    case Token::MATRIX: return 12 * real;
    case 0x18: return 3 * sizeof(double);
    case 0x1A: return 12 * sizeof(double);
    case 0x1B: return 3 * sizeof(float);
    case 0x1C: return 12 * sizeof(float);
    default: return 0;
    }
}

Token Reals(Token::Kind kind, std::initializer_list<double> values) {
    Token token{kind};
    // Each number takes eight bytes, so a vector made here has 24.
    for (const double value : values) token.Put(value);
    return token;
}

}

const Token* Token::Find(int32_t chunkId) const {
    // Looks at direct items only, not inside nested chunks, and takes the first of several with
    // the same id.
    const auto found = std::ranges::find_if(items, [&](const Token& item) { return item.IsChunk(chunkId); });
    return found == items.end() ? nullptr : &*found;
}

Token* Token::Find(int32_t chunkId) { return const_cast<Token*>(std::as_const(*this).Find(chunkId)); }

const Token* Token::FindValue(Kind valueKind, size_t rank) const {
    for (const Token& item : items)
        if (item.kind == valueKind && rank-- == 0) return &item;
    return nullptr;
}

Token* Token::FindValue(Kind valueKind, size_t rank) {
    return const_cast<Token*>(std::as_const(*this).FindValue(valueKind, rank));
}

const Token& Token::GetValue(Kind valueKind, size_t rank) const {
    // Shared by all calls, so the reference stays valid and callers need no test for null.
    static const Token none;
    const Token* found = FindValue(valueKind, rank);
    return found ? *found : none;
}

double Token::GetReal() const {
    CByteReader in = GetReader();
    switch (kind) {
    case BYTE:
    case BOOL: return in.U8();
    case INT:
    case UINT: return in.I32();
    // The number of bytes tells a float from a double, so values of both widths can be read
    // without knowing the file's setting.
    case REAL: return bytes.size() == sizeof(float) ? in.F32() : in.F64();
    default: return 0;
    }
}

int32_t Token::GetInt() const {
    using Limits = std::numeric_limits<int32_t>;
    const double value = GetReal();
    // Fractions are cut off, so 2.9 gives 2. NaN fails both comparisons and gives 0, as do values
    // out of range, whose conversion would be undefined.
    return value >= Limits::min() && value <= Limits::max() ? int32_t(value) : 0;
}

Vector Token::GetVector() const {
    if (kind != VECTOR) return {};
    CByteReader in = GetReader();
    if (bytes.size() == 3 * sizeof(float)) return {in.F32(), in.F32(), in.F32()};
    return {in.F64(), in.F64(), in.F64()};
}

std::wstring Token::GetText() const {
    if (kind != STRING && kind != FILE_NAME) return {};
    CByteReader in = GetReader();
    std::u16string text(bytes.size() / 2, 0);
    for (char16_t& unit : text) unit = in.U16();
    return FromUtf16(text);
}

Token Int(int32_t value, Token::Kind kind) {
    Token token{kind};
    token.Put(value);
    return token;
}

Token Bool(bool value, Token::Kind kind) { return {.kind = kind, .bytes = std::string(1, char(value))}; }
Token Real(double value) { return Reals(Token::REAL, {value}); }
Token Time(double numerator, double denominator) { return Reals(Token::TIME, {numerator, denominator}); }
Token Value(const Vector& v) { return Reals(Token::VECTOR, {v.x, v.y, v.z}); }

Token Value(const Matrix& m) {
    // The offset comes before the three axes.
    return {.kind = Token::MATRIX,
            .bytes = Value(m.offset).bytes + Value(m.x).bytes + Value(m.y).bytes + Value(m.z).bytes};
}

Token Text(std::wstring_view text, Token::Kind kind) {
    Token token{kind};
    for (const char16_t unit : ToUtf16(text)) token.Put(unit);
    return token;
}

void PackItems(Token& chunk, const std::function<bool(const Token&)>& isKept) {
    std::list<Token>& items = chunk.items;
    // Each run between kept items becomes one packed token: a, K, b, c turns into (a), K, (b c).
    // Kept items stay at their addresses, but pointers to the others dangle afterwards.
    for (auto first = items.begin(); first != items.end();) {
        const auto last = std::find_if(first, items.end(), isKept);
        Token packed{Token::PACKED}, part;
        part.items.splice(part.items.end(), items, first, last);
        // Tokens that were packed before are copied as bytes, so packing again does no harm.
        WriteTokens(part, packed.bytes);
        packed.bytes.shrink_to_fit();
        items.insert(last, std::move(packed));
        first = last == items.end() ? last : std::next(last);
    }
}

bool ReadTokens(CByteReader& in, size_t realSize, Token& chunk) {
    // The chunks being filled, innermost last, with the caller's at the bottom. The pointers hold
    // while items are added because a list does not move its elements.
    std::vector<Token*> open{&chunk};
    while (in.BytesLeft() > 0) {
        const auto kind = in.Read<Token::Kind>();
        if (kind == Token::END) {
            open.pop_back();
            if (open.empty()) return in.Fail("end without a chunk");
            continue;
        }
        Token& token = open.back()->items.emplace_back(Token{kind});
        if (kind == Token::CHUNK) {
            // Bounds the depth of the tree, and with it the recursion of WriteTokens.
            if (open.size() > kDeepestChunk) return in.Fail("chunks nested too deeply");
            token.id = in.I32();
            token.version = in.I32();
            open.push_back(&token);
        } else if (kind >= Token::BLOCK) {
            token.bytes = in.Text(in.U32());
        } else if (const size_t size = GetValueSize(kind, realSize)) {
            token.bytes = in.Text(size);
        } else {
            return in.Fail("unknown token");
        }
    }
    // Only the caller's chunk may be left open. After a failure it still holds the tokens read so
    // far.
    return !in.Failed() && (open.size() == 1 || in.Fail("chunk without an end"));
}

void WriteTokens(const Token& chunk, std::string& out) {
    for (const Token& token : chunk.items) {
        // Packed bytes already contain the kinds and sizes of their tokens, so nothing is put
        // before them.
        if (token.kind == Token::PACKED) {
            out += token.bytes;
            continue;
        }
        out += char(token.kind);
        if (token.kind == Token::CHUNK) {
            out += Int(token.id).bytes + Int(token.version).bytes;
            WriteTokens(token, out);
            out += char(Token::END);
            continue;
        }
        if (token.bytes.size() > UINT32_MAX) throw std::length_error("array too large for the file");
        // Sizes from 2 GB up turn negative in the cast but keep their bits, and ReadTokens reads
        // them as unsigned.
        if (token.kind >= Token::BLOCK) out += Int(int32_t(token.bytes.size())).bytes;
        out += token.bytes;
    }
}

}
