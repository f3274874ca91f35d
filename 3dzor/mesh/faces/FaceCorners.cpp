/*
 * Stores the corners of all faces in one of two layouts, and m_triangular tells which is in use.
 * Triangles take three slots per face, with kNoCorner filling the unused ones at the end; polygons
 * are lists of any length. Growing a face past three corners converts the whole store, while
 * shrinking it does not convert back: FreeExtra does that once all faces fit.
 */
#include "3dzor/mesh/faces/FaceCorners.h"

#include "zortools/foundation/containers/ParallelFill.h"

size_t CFaceCorners::GetCornerCount() const {
    if (!m_triangular) return m_polygons.GetValueCount();
    // Faces with 3 and 2 corners fill 6 slots, one of them unused, which gives 5.
    return m_triangles.size() - size_t(std::count(m_triangles.begin(), m_triangles.end(), kNoCorner));
}

void CFaceCorners::SetSize(size_t faces, size_t room) {
    if (faces == 0) {
        *this = {};
        return;
    }
    if (GetSize() == 0 && room > 3) {
        m_triangular = false;
        m_polygons.Reserve(faces, faces * room);
    }
    if (m_triangular)
        ParallelResize(m_triangles, 3 * faces, int(kNoCorner));
    else
        m_polygons.SetSize(faces);
}

void CFaceCorners::SetTriangles(size_t faces) {
    *this = {};
    // Zeros make each face a full triangle on point 0, whereas the kNoCorner in SetSize makes new
    // faces empty.
    ParallelResize(m_triangles, 3 * faces, 0);
}

void CFaceCorners::SetCornerCounts(std::span<const uint32_t> counts) {
    *this = {};
    m_triangular = std::all_of(counts.begin(), counts.end(), [](uint32_t count) { return count <= 3; });
    if (!m_triangular) {
        m_polygons.SetSizes(counts);
        return;
    }
    ParallelResize(m_triangles, 3 * counts.size(), 0);
    // A count of 2 marks only slot 2 as unused.
    for (size_t i = 0; i < counts.size(); i++)
        for (size_t corner = counts[i]; corner < 3; corner++) m_triangles[3 * i + corner] = kNoCorner;
}

void CFaceCorners::Reserve(size_t faces, size_t corners) {
    m_triangular = corners <= 3 * faces;
    if (m_triangular)
        m_triangles.reserve(3 * faces);
    else
        m_polygons.Reserve(faces, corners);
}

void CFaceCorners::Move(size_t to, size_t from) {
    if (!m_triangular) return m_polygons.Move(to, from);
    std::copy_n(&m_triangles[3 * from], 3, &m_triangles[3 * to]);
    std::fill_n(&m_triangles[3 * from], 3, kNoCorner);
}

void CFaceCorners::Reorder(std::span<const uint32_t> order) {
    if (!m_triangular) return m_polygons.Reorder(order);
    CLargeArray<int> triangles(m_triangles.size());
    // Widened before multiplying, as 3 times an index wraps in 32 bits from 1431655766 on.
    for (size_t i = 0; i < order.size(); i++) std::copy_n(&m_triangles[3 * size_t(order[i])], 3, &triangles[3 * i]);
    m_triangles = std::move(triangles);
}

std::span<int> CFaceCorners::SetCornerCount(size_t face, size_t corners) {
    if (corners > 3 && m_triangular) BecomePolygons();
    if (!m_triangular) return m_polygons.SetElementSize(face, corners);
    int* first = m_triangles.data() + 3 * face;
    // Keeps the unused slots at the end and the points already there: 5, 8, none becomes 5, 8, 0
    // for three corners and 5, none, none for one.
    for (size_t i = 0; i < 3; i++) {
        if (i >= corners)
            first[i] = kNoCorner;
        else if (first[i] == kNoCorner)
            first[i] = 0;
    }
    return {first, corners};
}

void CFaceCorners::RemoveCorner(size_t face, size_t position) {
    const std::span<int> corners = (*this)[face];
    // Closes the gap before the face shrinks, since shrinking cuts off the last corner: without
    // position 0, 5, 8, 9 becomes 8, 9, 9 and then 8, 9.
    std::move(corners.begin() + position + 1, corners.end(), corners.begin() + position);
    SetCornerCount(face, corners.size() - 1);
}

void CFaceCorners::FreeExtra() {
    if (!m_triangular) {
        const size_t faces = GetSize();
        for (size_t i = 0; i < faces; i++)
            if (m_polygons[i].size() > 3) return m_polygons.FreeExtra();
        CLargeArray<int> triangles(3 * faces, kNoCorner);
        for (size_t i = 0; i < faces; i++) std::copy(m_polygons[i].begin(), m_polygons[i].end(), &triangles[3 * i]);
        *this = {};
        m_triangles = std::move(triangles);
    }
    m_triangles.shrink_to_fit();
}

void CFaceCorners::BecomePolygons() {
    const size_t faces = GetSize();
    CLargeArray<CSimpleCollection<int>::CRun> runs(faces);
    // Lets the triangle block serve as the value block without copying it. Face 2 with two corners
    // becomes the run at 6 of length 2, and slot 8 is left as a gap. The lengths are read while
    // the triangle layout is still in force.
    for (size_t i = 0; i < faces; i++) runs[i] = {uint32_t(3 * i), uint32_t((*this)[i].size())};
    m_polygons = CSimpleCollection<int>(std::move(m_triangles), std::move(runs));
    m_triangles = {};
    m_triangular = false;
}
