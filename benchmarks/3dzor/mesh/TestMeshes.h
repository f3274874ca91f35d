/*
 * Builds a repeatable triangle mesh for benchmarks, so that runs can be compared.
 */
#pragma once

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"

#include <cmath>

/// A wavy surface of about that many triangles, in rows.
inline void MakeSurface(int64_t triangles, CRef<C3DFaceList>& faces, CRef<C3DPointList>& points) {
    // For 10000 triangles the side is 70, which gives 9800 triangles and 5041 points. The least is
    // one field of two.
    const int side = std::max(1, int(std::sqrt(double(triangles) / 2)));
    points = CRef(new C3DPointList);
    points->SetSize((side + 1) * (side + 1));
    int i = 0;
    for (C3DTPoint<float>& p : points->GetPoints()) {
        const int x = i % (side + 1), y = i / (side + 1);
        p = {x, y, 10 * std::sin(x * 0.01) * std::cos(y * 0.02)};
        i++;
    }
    faces = CRef(new C3DFaceList);
    int* corner = faces->SetTriangles(size_t(side) * size_t(side) * 2).data();
    for (int y = 0; y < side; y++) {
        for (int x = 0; x < side; x++) {
            // The corners go round the field; with a side of 70 the first has 0, 1, 72 and 71.
            const int a = y * (side + 1) + x, b = a + 1, c = a + side + 2, d = a + side + 1;
            for (int point : {a, b, c, a, c, d}) *corner++ = point;
        }
    }
}
