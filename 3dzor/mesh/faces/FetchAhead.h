#pragma once

#include "3dzor/mesh/faces/FaceList.h"

/// Has the memory look for the values at the corners of a face further on. That pays where neighbouring faces have
/// theirs far apart, as in the levels of a reduction, whose points lie in the order in which they go.
template <class Value> void FetchAhead(const CFaceList& faces, size_t face, const Value* values) {
    constexpr size_t kAhead = 12;
    if (face + kAhead >= size_t(faces.GetSize())) return;
    for (const int corner : faces.GetCorners(face + kAhead)) __builtin_prefetch(values + corner);
}
