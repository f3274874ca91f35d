/*
 * Does arithmetic on points, sizes and rectangles in floating point and converts them from and to
 * the whole-pixel types. The conversions are implicit in both directions, so a value can lose its
 * fraction just by being passed on. Scaling by a single number goes through the operators that
 * take a `CFSize`, and the conversions between inches and millimetres build on those.
 */
#pragma once

#include "zortools/foundation/graphics/Rect.h"

// Points, sizes and rectangles in inches, millimetres or printer dots.

struct CFPoint {
    float x = 0, y = 0;

    CFPoint() = default;
    CFPoint(float x, float y) : x(x), y(y) {}
    // A float holds whole numbers exactly only up to 16777216; larger coordinates may be rounded.
    CFPoint(const CPoint& p) : x(p.x), y(p.y) {}

    bool operator==(const CFPoint&) const = default;
    // For values from 0 up, adding a half before the cut gives the nearest whole number: 2.4
    // becomes 2 and 2.5 becomes 3.
    operator CPoint() const { return {int(x + 0.5f), int(y + 0.5f)}; }
};

struct CFSize {
    float cx = 0, cy = 0;

    CFSize() = default;
    CFSize(float cx, float cy) : cx(cx), cy(cy) {}
    CFSize(const CSize& s) : cx(s.cx), cy(s.cy) {}
    // An inverted rectangle gives negative sizes.
    CFSize(const CRect& r) : CFSize(r.Size()) {}

    bool operator==(const CFSize&) const = default;
    operator CSize() const { return {int(cx + 0.5f), int(cy + 0.5f)}; }
    operator CFPoint() const { return {cx, cy}; }

    CFSize operator+(const CFSize& s) const { return {cx + s.cx, cy + s.cy}; }
    CFSize operator-(const CFSize& s) const { return {cx - s.cx, cy - s.cy}; }
    CFSize operator*(const CFSize& s) const { return {cx * s.cx, cy * s.cy}; }
    // Nothing checks for a zero in `s`; callers have to rule it out.
    CFSize operator/(const CFSize& s) const { return {cx / s.cx, cy / s.cy}; }
    CFSize operator*(float f) const { return *this * CFSize(f, f); }
    CFSize operator/(float f) const { return *this / CFSize(f, f); }
    // The product is complete before it is assigned, so a size may be multiplied by itself.
    CFSize& operator*=(const CFSize& s) { return *this = *this * s; }
    CFSize& operator/=(const CFSize& s) { return *this = *this / s; }
    CFSize& operator*=(float f) { return *this = *this * f; }
    CFSize& operator/=(float f) { return *this = *this / f; }
};

/// Holds its horizontal sides first, but takes them in the order of `CRect`.
struct CFRect {
    float left = 0, right = 0, top = 0, bottom = 0;

    CFRect() = default;
    CFRect(float left, float top, float right, float bottom) : left(left), right(right), top(top), bottom(bottom) {}
    CFRect(const CRect& r) : CFRect(r.left, r.top, r.right, r.bottom) {}

    // Compares exactly, without tolerance, so a rectangle converted to another unit and back may
    // come out unequal.
    bool operator==(const CFRect&) const = default;
    /// Halves go away from zero.
    operator CRect() const {
        return {int(std::lround(left)), int(std::lround(top)), int(std::lround(right)), int(std::lround(bottom))};
    }

    // Scales the coordinates, not just the extent, so a rectangle away from the origin moves as
    // well.
    CFRect operator*(const CFSize& s) const { return {left * s.cx, top * s.cy, right * s.cx, bottom * s.cy}; }
    CFRect operator/(const CFSize& s) const { return {left / s.cx, top / s.cy, right / s.cx, bottom / s.cy}; }
    CFRect operator*(float f) const { return *this * CFSize(f, f); }
    CFRect operator/(float f) const { return *this / CFSize(f, f); }
    CFRect& operator*=(const CFSize& s) { return *this = *this * s; }
    CFRect& operator/=(const CFSize& s) { return *this = *this / s; }
    CFRect& operator*=(float f) { return *this = *this * f; }
    CFRect& operator/=(float f) { return *this = *this / f; }

    float Width() const { return right - left; }
    float Height() const { return bottom - top; }
    bool IsNormalized() const { return right >= left && bottom >= top; }
    bool IsNull() const { return *this == CFRect(); }
    // Inverted rectangles are empty too. One from (2, 2) to (2, 5) is normalised and empty but not
    // null.
    bool IsEmpty() const { return Width() <= 0 || Height() <= 0; }

    void SetRect(float l, float t, float r, float b) { *this = {l, t, r, b}; }
    void NormalizeRect() {
        if (left > right) std::swap(left, right);
        if (top > bottom) std::swap(top, bottom);
    }
    // Negative amounts shrink, and can invert a small rectangle.
    void InflateRect(float dx, float dy) { SetRect(left - dx, top - dy, right + dx, bottom + dy); }
    void OffsetRect(float dx, float dy) { SetRect(left + dx, top + dy, right + dx, bottom + dy); }
    /// Empty rectangles count like any other.
    void UnionRect(const CFRect& a, const CFRect& b) {
        // An all-zero rectangle therefore pulls in the origin: with (5, 5, 9, 9) the result is (0,
        // 0, 9, 9). The sides are worked out before any is stored, so `a` or `b` may be this
        // rectangle.
        SetRect(std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                std::max(a.bottom, b.bottom));
    }
    /// Rectangles that only touch do intersect. After false, some sides may have been set.
    bool IntersectRect(CFRect a, CFRect b) {
        const auto side = [&](float CFRect::*which, float CFRect::*low, float CFRect::*high) {
            // A side is taken from whichever rectangle has it within the other's range. For 0..10
            // and 5..20 the low side is 5, from `b`, and the high side 10, from `a`. For 0..3 and
            // 5..9 neither low side fits, so there is no intersection.
            const bool aInB = b.*low <= a.*which && a.*which <= b.*high;
            if (!aInB && !(a.*low <= b.*which && b.*which <= a.*high)) return false;
            this->*which = aInB ? a.*which : b.*which;
            return true;
        };
        const auto axis = [&](auto low, auto high) { return side(low, low, high) && side(high, low, high); };
        return axis(&CFRect::left, &CFRect::right) && axis(&CFRect::top, &CFRect::bottom);
    }
};

constexpr float kMillimetresPerInch = 25.4f;

inline float InchToMM(float inches) { return inches * kMillimetresPerInch; }
inline CFSize InchToMM(const CFSize& inches) { return inches * kMillimetresPerInch; }
inline CFRect InchToMM(const CFRect& inches) { return inches * kMillimetresPerInch; }
inline float MMToInch(float millimetres) { return millimetres / kMillimetresPerInch; }
inline CFSize MMToInch(const CFSize& millimetres) { return millimetres / kMillimetresPerInch; }
inline CFRect MMToInch(const CFRect& millimetres) { return millimetres / kMillimetresPerInch; }
