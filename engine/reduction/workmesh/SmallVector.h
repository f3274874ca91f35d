#pragma once

/// Three numbers and nothing else, or three times four for four vectors side by side.
template <class Number> struct TSmallVector { Number x, y, z; };
template <class N> TSmallVector<N> operator-(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
template <class N> TSmallVector<N> operator*(const TSmallVector<N>& a, N factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
}
template <class N> N Dot(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class N> TSmallVector<N> Cross(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
