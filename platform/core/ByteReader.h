#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

/// Reads binary data that nobody vouches for. A read past the end fails the reader for good and gives zeros, so a
/// format's code can read on and ask `Failed` where it matters. The first reason is kept with its byte offset.
class CByteReader {
public:
    explicit CByteReader(std::span<const std::byte> bytes, std::endian order = std::endian::little)
        : m_bytes(bytes), m_order(order) {}
    explicit CByteReader(std::string_view bytes, std::endian order = std::endian::little)
        : CByteReader(std::as_bytes(std::span(bytes)), order) {}

    bool Failed() const { return m_failed; }
    /// For developers; users are told the place alone.
    const std::string& Reason() const { return m_reason; }
    size_t FailedAt() const { return m_failedAt; }
    /// Always false, for `return in.Fail("...")`.
    bool Fail(std::string_view reason) {
        if (m_failed) return false;
        m_failed = true;
        m_failedAt = m_origin + m_position;
        m_reason = std::string(reason) + " at byte " + std::to_string(m_failedAt);
        return false;
    }

    size_t Position() const { return m_position; }
    size_t Size() const { return m_bytes.size(); }
    size_t BytesLeft() const { return m_failed ? 0 : m_bytes.size() - m_position; }
    /// True when `count` records of `recordSize` bytes can still follow; fails the reader otherwise.
    bool CheckCount(uint64_t count, size_t recordSize, std::string_view what = "count exceeds the data") {
        return count <= BytesLeft() / (recordSize ? recordSize : 1) || Fail(what);
    }

    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T> T Read() {
        std::array<std::byte, sizeof(T)> raw{};
        if (!CheckCount(raw.size(), 1, "data ends too early")) return T{};
        std::memcpy(raw.data(), m_bytes.data() + m_position, raw.size());
        if (m_order != std::endian::native) std::reverse(raw.begin(), raw.end());
        m_position += raw.size();
        return std::bit_cast<T>(raw);
    }
    uint8_t U8() { return Read<uint8_t>(); }
    uint16_t U16() { return Read<uint16_t>(); }
    uint32_t U32() { return Read<uint32_t>(); }
    int16_t I16() { return Read<int16_t>(); }
    int32_t I32() { return Read<int32_t>(); }
    float F32() { return Read<float>(); }
    double F64() { return Read<double>(); }

    /// The next bytes in place; empty after a failure.
    std::span<const std::byte> Bytes(size_t count) {
        if (!CheckCount(count, 1, "data ends too early")) return {};
        m_position += count;
        return m_bytes.subspan(m_position - count, count);
    }
    std::string_view Text(size_t count) {
        const auto bytes = Bytes(count);
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }
    /// Text up to a zero byte, which is passed.
    std::string_view ZeroEnded() {
        const auto rest = m_bytes.subspan(m_failed ? m_bytes.size() : m_position);
        const void* zero = rest.empty() ? nullptr : std::memchr(rest.data(), 0, rest.size());
        if (!zero) return Fail("text without an end"), std::string_view();
        const auto text = Text(static_cast<size_t>(static_cast<const std::byte*>(zero) - rest.data()));
        m_position++;
        return text;
    }
    bool Skip(size_t count) { return CheckCount(count, 1, "data ends too early") && ((m_position += count), true); }
    bool Seek(size_t position) {
        if (position > m_bytes.size()) return Fail("place outside the data");
        m_position = position;
        return !m_failed;
    }
    /// A reader of the next `count` bytes, which this one passes; offsets it reports count from the file's start.
    CByteReader Sub(size_t count) {
        const size_t start = m_position;
        CByteReader sub(Bytes(count), m_order);
        sub.m_origin = m_origin + start;
        sub.m_failed = m_failed;
        sub.m_failedAt = m_failedAt;
        sub.m_reason = m_reason;
        return sub;
    }

private:
    std::span<const std::byte> m_bytes;
    size_t m_position = 0;
    size_t m_origin = 0;
    std::endian m_order;
    bool m_failed = false;
    size_t m_failedAt = 0;
    std::string m_reason;
};
