#pragma once

#include "engine/reduction/workmesh/WorkMesh.h"

/// Three floats and nothing else, or three times four floats for four vectors side by side.
template <class Number> struct TSmallVector { Number x, y, z; };
template <class N> TSmallVector<N> operator-(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
template <class N> N Dot(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class N> TSmallVector<N> Cross(const TSmallVector<N>& a, const TSmallVector<N>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline TSmallVector<float> Position(const CWorkPoint& p) { return {p.x, p.y, p.z}; }
