/*
 * Precomputes a power curve and its reciprocal for the 256 levels of a component, so that
 * converting a colour takes three table lookups.
 */
#pragma once

#include "zortools/foundation/graphics/RGBColor.h"

#include <array>
#include <cmath>

/// Applies a power law to colours, and its inverse.
class CGamma {
public:
    explicit CGamma(float exponent = 1.3f) { Init(exponent); }

    void Init(float exponent) {
        Fill(m_gamma, exponent);
        // The inverse is approximate: with 1.3 the levels 1 to 3 all become 0 and cannot be told
        // apart again.
        Fill(m_degamma, 1 / exponent);
    }

    CRGBColor GetGammaColor(const CRGBColor& color) const { return Apply(m_gamma, color); }
    CRGBColor GetDegammaColor(const CRGBColor& color) const { return Apply(m_degamma, color); }

private:
    using Table = std::array<uint8_t, 256>;

    static void Fill(Table& table, float exponent) {
        // The cast cuts off fractions, so 99.99999 would become 99 without this.
        constexpr float kRounding = 1e-3f; // so that an exponent of 1 changes nothing
        for (size_t i = 0; i < table.size(); i++)
            table[i] = static_cast<uint8_t>(255 * std::pow(static_cast<float>(i) / 255, exponent) + kRounding);
    }
    static CRGBColor Apply(const Table& table, const CRGBColor& color) {
        return {table[color.r], table[color.g], table[color.b]};
    }

    Table m_gamma;
    Table m_degamma;
};
