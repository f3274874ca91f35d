/*
 * Builds nested chunks in one buffer: each size field starts as zeros and is filled in when its
 * chunk ends, innermost first.
 */
#include "platform/core/IffWriter.h"

void CIffWriter::Open(uint32_t id, size_t sizeWidth) {
    PutField(id);
    m_bytes.append(sizeWidth, '\0');
    m_open.push_back({m_bytes.size(), sizeWidth});
}

void CIffWriter::End() {
    const auto [bodyStart, sizeWidth] = m_open.back();
    m_open.pop_back();
    size_t size = m_bytes.size() - bodyStart;
    // Lowest byte last; whatever remains after the shifts didn't fit, as 1 does from 0x12345 in
    // two bytes.
    for (size_t i = 1; i <= sizeWidth; i++, size >>= 8) m_bytes[bodyStart - i] = char(size);
    m_overflowed |= size != 0;
}

std::string_view CIffWriter::Finish() {
    while (!m_open.empty()) End();
    return m_bytes;
}

uint16_t CIffWriter::ToShort(size_t number, size_t limit) {
    m_overflowed |= number >= limit;
    return uint16_t(number);
}

void CIffWriter::PutField(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    m_bytes += text;
    m_bytes.append(2 - text.size() % 2, '\0');
}
