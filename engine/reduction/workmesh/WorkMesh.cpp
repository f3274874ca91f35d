/*
 * Tests whether corner values count as one, by a measure for each kind of channel, and blends
 * three values into a new one.
 */
#include "engine/reduction/workmesh/WorkMesh.h"

#include <algorithm>
#include <cmath>

namespace {

double SquaredDistance(const CWorkChannel::CValue& v, const CWorkChannel::CValue& w) {
    const double x = v[0] - w[0], y = v[1] - w[1], z = v[2] - w[2];
    return x * x + y * y + z * z;
}

}

bool CWorkChannel::AreClose(uint32_t a, uint32_t b) const {
    if (a == kNoValue || b == kNoValue) return false;
    const CValue &v = values[a], &w = values[b];
    // The cosine must exceed the tolerance, so equality is asked as well: at a tolerance of 1,
    // equal unit normals would otherwise fail.
    if (kind == Normal) return v[0] * w[0] + v[1] * w[1] + v[2] * w[2] > tolerance || v == w;
    if (kind == Texture) return SquaredDistance(v, w) <= tolerance * tolerance;
    for (int i = 0; i < 3; ++i)
        if (std::fabs(v[i] - w[i]) > tolerance) return false;
    return true;
}

// Both must be real values, not kNoValue, as they are looked up unchecked.
bool CWorkChannel::Match(uint32_t a, uint32_t b) const {
    constexpr double kHardlyApart = 0.005;
    if (kind == Colour) return AreAlike(a, b) && std::fabs(values[a][3] - values[b][3]) <= tolerance;
    return AreAlike(a, b) || SquaredDistance(values[a], values[b]) < kHardlyApart * kHardlyApart;
}

CWorkChannel::CValue CWorkChannel::Mix(const uint32_t (&of)[3], std::array<float, 3> weights) const {
    if (kind != Texture) { // these change no further than from corner to corner
        // Weights of 1.2, -0.2 and 0 become 1, 0 and 0. As they make up 1 on entry, the sum after
        // this can't be 0.
        for (float& weight : weights) weight = std::max(weight, 0.0f);
        const float sum = weights[0] + weights[1] + weights[2];
        for (float& weight : weights) weight /= sum;
    }
    const CValue &a = values[of[0]], &b = values[of[1]], &c = values[of[2]];
    if (a == b && a == c) return a;
    CValue mixed = a;
    for (int i = 0; i < 4; ++i) {
        mixed[i] += (b[i] - a[i]) * weights[1] + (c[i] - a[i]) * weights[2];
        mixed[i] = std::min(std::max(mixed[i], lowest[i]), highest[i]);
    }
    if (kind == Normal) {
        const float length = std::sqrt(mixed[0] * mixed[0] + mixed[1] * mixed[1] + mixed[2] * mixed[2]);
        // Opposite normals may cancel out; what is left is then too short to divide by and stays
        // as it is.
        if (length > 1e-15f)
            for (int i = 0; i < 3; ++i) mixed[i] /= length;
    }
    return mixed;
}
