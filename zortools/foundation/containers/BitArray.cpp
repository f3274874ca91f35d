/*
 * Sets, tests and hands over whole 32-bit words. Bits of the last word beyond the size may hold
 * anything, so they must be masked out.
 */
#include "zortools/foundation/containers/BitArray.h"

#include <utility>

void CBitArray::SetSize(uint32_t bits, bool fill) {
    m_words.assign(WordsFor(bits), fill ? 0xFFFFFFFF : 0);
    m_size = bits;
}

bool CBitArray::IsOneSet(bool value) const {
    const uint32_t unwanted = value ? 0 : 0xFFFFFFFF;
    for (uint32_t word = 0; word < m_size / 32; ++word)
        if (m_words[word] != unwanted) return true;
    // For 40 bits this is 0xFF. For a multiple of 32 it is 0, which also keeps `back()` off an
    // empty vector.
    const uint32_t mask = (1u << m_size % 32) - 1; // of the bits in the last word
    return mask != 0 && ((m_words.back() ^ unwanted) & mask) != 0;
}

std::vector<uint32_t> CBitArray::DetachBuffer() {
    m_size = 0;
    return std::exchange(m_words, {});
}

bool CBitArray::SetBuffer(std::vector<uint32_t> words, uint32_t bits) {
    const bool fits = words.size() == WordsFor(bits);
    m_words = fits ? std::move(words) : std::vector<uint32_t>();
    m_size = fits ? bits : 0;
    return fits;
}
