#pragma once

#include "3dzor/mesh/collections/SimpleCollection.h"

#include <climits>
#include <utility>

/// The corners (point indices) of all faces of a list. As long as no face has more than three, face i stands at 3 i and
/// takes 12 bytes; the first larger one turns the storage into a collection of polygons. Faces may be written from
/// several threads while none changes its number of corners.
class CFaceCorners {
public:
    /// Fills the places that a face of fewer than three corners leaves in a storage of triangles.
    static constexpr int kNoCorner = INT_MIN;

    size_t GetSize() const { return m_triangular ? m_triangles.size() / 3 : size_t(m_polygons.GetSize()); }
    std::span<const int> operator[](size_t face) const {
        if (!m_triangular) return m_polygons[face];
        const int* corners = m_triangles.data() + 3 * face;
        return {corners, CountCorners(corners)};
    }
    std::span<int> operator[](size_t face) {
        const auto corners = std::as_const(*this)[face];
        return {const_cast<int*>(corners.data()), corners.size()};
    }

    bool IsTriangular() const { return m_triangular; }
    /// Three places for each face when the storage is triangular, else nothing.
    std::span<int> GetTriangles() { return m_triangles; }
    std::span<const int> GetTriangles() const { return m_triangles; }
    /// Corners of all faces together.
    size_t GetCornerCount() const;

    /// New faces have no corners; an empty storage makes room for `room` corners in each.
    void SetSize(size_t faces, size_t room = 3);
    /// Starts over with triangles, all corners 0.
    void SetTriangles(size_t faces);
    /// Starts over with faces of these corner counts, all corners 0.
    void SetCornerCounts(std::span<const uint32_t> counts);
    /// Makes room in an empty storage.
    void Reserve(size_t faces, size_t corners);
    /// Gives one face the corners of another, which loses them.
    void Move(size_t to, size_t from);
    /// Puts face `order[i]` at i.
    void Reorder(std::span<const uint32_t> order);
    /// Keeps the corners there are; new ones are 0.
    std::span<int> SetCornerCount(size_t face, size_t corners);
    void RemoveCorner(size_t face, size_t position);
    /// Gives spare memory back.
    void FreeExtra();

private:
    static size_t CountCorners(const int* corners) {
        return corners[2] != kNoCorner ? 3 : corners[1] != kNoCorner ? 2 : corners[0] != kNoCorner ? 1 : 0;
    }
    void BecomePolygons();

    bool m_triangular = true;
    CLargeArray<int> m_triangles;
    CSimpleCollection<int> m_polygons;
};
