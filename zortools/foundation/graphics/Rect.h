/*
 * Provides the whole-number geometry: a rectangle is kept as four sides, and its size, centre and
 * emptiness are worked out from them on each call. Points and sizes are separate types, so moving
 * a point by a size gives a point, while the difference of two points gives a size. Nothing guards
 * against integer overflow; coordinates must stay small enough for their sums and differences.
 */
#pragma once

#include <algorithm>
#include <cmath>

// Sizes, points and rectangles in whole pixels; y grows downwards.

/// The nearest whole number; halves go down.
inline int NearestInt(float x) { return static_cast<int>(std::clamp(std::ceil(x - 0.5), -0x1p31, 0x1p31 - 1)); }

struct CSize {
    int cx = 0, cy = 0;

    constexpr CSize() = default;
    constexpr CSize(int cx, int cy) : cx(cx), cy(cy) {}

    bool operator==(const CSize&) const = default;
    constexpr CSize operator+(CSize s) const { return {cx + s.cx, cy + s.cy}; }
    constexpr CSize operator-(CSize s) const { return {cx - s.cx, cy - s.cy}; }
    constexpr CSize operator-() const { return {-cx, -cy}; }
};

struct CPoint {
    int x = 0, y = 0;

    constexpr CPoint() = default;
    constexpr CPoint(int x, int y) : x(x), y(y) {}

    bool operator==(const CPoint&) const = default;
    constexpr void Offset(int dx, int dy) { x += dx, y += dy; }
    constexpr CPoint operator+(CSize s) const { return {x + s.cx, y + s.cy}; }
    constexpr CPoint operator-(CSize s) const { return {x - s.cx, y - s.cy}; }
    constexpr CPoint operator+(CPoint p) const { return {x + p.x, y + p.y}; }
    // The distance from `p` to this point, negative where this one lies further left or higher up.
    constexpr CSize operator-(CPoint p) const { return {x - p.x, y - p.y}; }
    constexpr CPoint operator-() const { return {-x, -y}; }
};

/// `right` and `bottom` lie just outside. A rectangle may be inverted; it is empty then, until it is normalised.
struct CRect {
    // Any order of the sides is accepted and kept; only `Normalized` and `NormalizeRect` swap
    // them.
    int left = 0, top = 0, right = 0, bottom = 0;

    constexpr CRect() = default;
    constexpr CRect(int left, int top, int right, int bottom) : left(left), top(top), right(right), bottom(bottom) {}
    constexpr CRect(CPoint topLeft, CPoint bottomRight) : CRect(topLeft.x, topLeft.y, bottomRight.x, bottomRight.y) {}
    // (10, 20) with a size of 5 by 5 reaches to 15 and 25, so the last pixel inside is (14, 24).
    constexpr CRect(CPoint topLeft, CSize size) : CRect(topLeft, topLeft + size) {}

    bool operator==(const CRect&) const = default;
    constexpr int Width() const { return right - left; }
    constexpr int Height() const { return bottom - top; }
    constexpr CSize Size() const { return {Width(), Height()}; }
    constexpr CPoint TopLeft() const { return {left, top}; }
    constexpr CPoint BottomRight() const { return {right, bottom}; }
    // The division cuts towards zero: 0..5 gives 2, and −5..0 gives −2.
    constexpr CPoint CenterPoint() const { return {(left + right) / 2, (top + bottom) / 2}; }
    constexpr bool IsRectEmpty() const { return right <= left || bottom <= top; }
    // Stricter than empty: (3, 3, 3, 3) is empty but not null.
    constexpr bool IsRectNull() const { return *this == CRect(); }
    // Of two rectangles that share an edge, only one holds a point on it: 10 is outside 0..10 but
    // inside 10..20. An empty rectangle holds no point.
    constexpr bool PtInRect(CPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    /// Whether no side of `r` lies beyond this one's.
    constexpr bool Contains(const CRect& r) const {
        // Only the sides count, so an empty `r` can be contained as well.
        return r.left >= left && r.top >= top && r.right <= right && r.bottom <= bottom;
    }
    constexpr CRect Normalized() const {
        return {std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom)};
    }

    constexpr void SetRect(int l, int t, int r, int b) { *this = {l, t, r, b}; }
    constexpr void SetRectEmpty() { *this = {}; }
    constexpr void NormalizeRect() { *this = Normalized(); }
    constexpr void OffsetRect(int dx, int dy) { SetRect(left + dx, top + dy, right + dx, bottom + dy); }
    constexpr void OffsetRect(CPoint by) { OffsetRect(by.x, by.y); }
    constexpr void OffsetRect(CSize by) { OffsetRect(by.cx, by.cy); }
    // Negative amounts shrink. A width of 10 with `dx` −6 becomes −2, so the rectangle is inverted
    // and counts as empty.
    constexpr void InflateRect(int dx, int dy) { SetRect(left - dx, top - dy, right + dx, bottom + dy); }

    /// Becomes what both cover; false, and all 0, when that is nothing.
    constexpr bool IntersectRect(const CRect& a, const CRect& b) {
        // All four values are computed before they are stored, so `a` or `b` may be this
        // rectangle. Neighbours such as 0..10 and 10..20 give 10..10, which is empty.
        SetRect(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                std::min(a.bottom, b.bottom));
        // Clears leftover sides, so every empty result equals `CRect()`.
        if (IsRectEmpty()) SetRectEmpty();
        return !IsRectEmpty();
    }
    /// Becomes the smallest rectangle around both, of which an empty one doesn't count; false when it is empty.
    constexpr bool UnionRect(const CRect& a, const CRect& b) {
        // Empty inputs are sorted out first, since their sides would otherwise stretch the result:
        // (0, 0, 0, 0) with (5, 5, 9, 9) stays (5, 5, 9, 9). Two empty ones give all 0.
        if (a.IsRectEmpty())
            *this = b.IsRectEmpty() ? CRect() : b;
        else if (b.IsRectEmpty())
            *this = a;
        else
            SetRect(std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                    std::max(a.bottom, b.bottom));
        return !IsRectEmpty();
    }
};
