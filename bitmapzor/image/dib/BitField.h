#pragma once

#include <bit>
#include <cstdint>

/// The bits of one component in a pixel of up to 32 bits.
class CBitField {
public:
    CBitField(uint32_t mask = 0) : m_shift(mask ? std::countr_zero(mask) : 0), m_highest(mask >> m_shift) {}

    bool Exists() const { return m_highest != 0; }
    uint8_t Read(uint32_t pixel) const {
        const uint64_t value = pixel >> m_shift & m_highest;
        return uint8_t(m_highest == 255 || value == 0 ? value : (value * 255 + m_highest / 2) / m_highest);
    }

private:
    int m_shift;
    uint32_t m_highest;
};
