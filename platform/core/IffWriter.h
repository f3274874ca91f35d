#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// A number to be written as an index of two or four bytes.
struct IffIndex {
    static constexpr uint32_t kLimit = 1 << 24;
    size_t value;
};

/// Bytes to be written as they are.
struct IffBytes {
    std::string_view bytes;
};

/// Puts a file of `IffChunk`s together in memory. A field's type says how it is written: numbers big-endian in their
/// own width, texts ended and padded.
class CIffWriter {
public:
    /// Opens a chunk within those that are open; `End` closes the innermost.
    void Begin(uint32_t id) { Open(id, sizeof(uint32_t)); }
    void BeginSub(uint32_t id) { Open(id, sizeof(uint16_t)); }
    void End();

    template <class... Fields> void Put(const Fields&... fields) { (PutField(fields), ...); }
    template <class... Fields> void Chunk(uint32_t id, const Fields&... fields) { Begin(id), Put(fields...), End(); }
    template <class... Fields> void SubChunk(uint32_t id, const Fields&... fields) {
        BeginSub(id), Put(fields...), End();
    }

    /// Adds the finished chunks of another writer.
    void Append(const CIffWriter& other) {
        m_bytes += other.m_bytes;
        m_overflowed |= other.m_overflowed;
    }
    /// Closes what is still open and gives the file.
    std::string_view Finish();

    /// Whether something was too large for its field, which leaves the file of no use.
    bool HasOverflowed() const { return m_overflowed; }
    /// The number as a field of 16 bits that must stay below `limit`.
    uint16_t ToShort(size_t number, size_t limit = 0xFFFF);

private:
    struct OpenChunk {
        size_t bodyStart;
        size_t sizeWidth;
    };

    void Open(uint32_t id, size_t sizeWidth);

    void PutField(uint8_t value) { m_bytes += char(value); }
    void PutField(uint16_t value) {
        const char bytes[] = {char(value >> 8), char(value)};
        m_bytes.append(bytes, sizeof bytes);
    }
    void PutField(uint32_t value) {
        const char bytes[] = {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
        m_bytes.append(bytes, sizeof bytes);
    }
    void PutField(int32_t value) { PutField(uint32_t(value)); }
    void PutField(float value) { PutField(std::bit_cast<uint32_t>(value)); }
    void PutField(IffIndex index) {
        m_overflowed |= index.value >= IffIndex::kLimit;
        index.value < 0xFF00 ? PutField(uint16_t(index.value)) : PutField(uint32_t(index.value) | 0xFF000000);
    }
    void PutField(std::span<const float> values) {
        for (const float value : values) PutField(value);
    }
    void PutField(std::string_view text);
    void PutField(IffBytes raw) { m_bytes += raw.bytes; }

    std::string m_bytes;
    std::vector<OpenChunk> m_open;
    bool m_overflowed = false;
};
