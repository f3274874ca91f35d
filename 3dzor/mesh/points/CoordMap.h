#pragma once

#include "3dzor/mesh/math/Point.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <cstdint>
#include <span>

/// A cell of the grid below.
struct IntCoord {
    int x = 0, y = 0, z = 0;
    auto operator<=>(const IntCoord&) const = default;
};

/// The points of a list by the cells of a cubic grid, for finding what lies near a place. Cells are twice as
/// wide as the distance that counts as near.
class CIntCoordMap {
public:
    CIntCoordMap(std::span<const C3DTPoint<float>> points, double distance);

    IntCoord GetCell(const C3DTPoint<double>& place) const;
    /// Indices of the points in a cell, ascending.
    std::span<const int> GetPointsInCell(const IntCoord& cell) const;

    /// Calls body(point, distance) for every point no farther from the place than the map's distance. `points` is the
    /// list the map was built of.
    template <class Body>
    void ForAllNear(const C3DTPoint<float>& place, std::span<const C3DTPoint<float>> points, Body body) const {
        const C3DTPoint<double> centre(place), reach(m_distance, m_distance, m_distance);
        const IntCoord low = GetCell(centre - reach), high = GetCell(centre + reach);
        for (int64_t x = low.x; x <= high.x; x++)
            for (int64_t y = low.y; y <= high.y; y++)
                for (int64_t z = low.z; z <= high.z; z++)
                    for (int point : GetPointsInCell({int(x), int(y), int(z)}))
                        if (const double d = Distance(place, points[size_t(point)]); d <= m_distance) body(point, d);
    }

    /// The distance that a fraction of the smallest extent stands for. Extents up to 1e-6 are flat and don't count;
    /// 0.001 when all are.
    static double GetAbsoluteDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max);
    /// The diagonal of a cell of the grid for that fraction.
    static double GetMaxDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max);

private:
    size_t GetBucket(const IntCoord& cell) const;

    double m_distance;
    size_t m_blocks;                       // of 64 buckets
    CLargeArray<uint32_t> m_firstOfBucket; // cells are hashed into buckets; one more at the end
    CLargeArray<IntCoord> m_cells;         // of m_points, cell after cell
    CLargeArray<int> m_points;
};
