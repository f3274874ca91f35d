#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// A fixed number of bits. Bit n is bit n % 32 of word n / 32.
class CBitArray {
public:
    /// Every bit becomes `fill`.
    void SetSize(uint32_t bits, bool fill = false);
    void RemoveAll() { SetSize(0); }
    uint32_t GetSize() const { return m_size; }

    /// False past the end.
    bool GetAt(uint32_t bit) const { return bit < m_size && (m_words[bit / 32] >> bit % 32 & 1); }
    bool operator[](uint32_t bit) const { return GetAt(bit); }
    /// Does nothing past the end.
    void SetAt(uint32_t bit, bool value) {
        if (bit >= m_size) return;
        const uint32_t mask = 1u << bit % 32;
        if (value)
            m_words[bit / 32] |= mask;
        else
            m_words[bit / 32] &= ~mask;
    }
    /// Whether at least one bit has the value.
    bool IsOneSet(bool value) const;

    std::span<const uint32_t> GetBuffer() const { return m_words; }
    /// Gives the words away; no bit remains.
    std::vector<uint32_t> DetachBuffer();
    /// Takes words over; false, and no bit remains, unless there are as many as the bits need.
    bool SetBuffer(std::vector<uint32_t> words, uint32_t bits);

private:
    static uint32_t WordsFor(uint32_t bits) { return bits / 32 + (bits % 32 != 0); }

    std::vector<uint32_t> m_words;
    uint32_t m_size = 0;
};
