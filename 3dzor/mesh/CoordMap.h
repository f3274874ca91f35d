#pragma once

#include "3dzor/mesh/Point.h"

#include <cstdint>
#include <span>
#include <vector>

/// A cell of the grid below.
struct IntCoord {
    int x = 0, y = 0, z = 0;
    auto operator<=>(const IntCoord&) const = default;
};

/// The points of a list by the cells of a cubic grid, for finding what lies near a point.
class CIntCoordMap {
public:
    /// Points nearer than the distance lie in the same cell or in cells that touch.
    CIntCoordMap(std::span<const C3DTPoint<float>> points, const C3DTPoint<float>& origin, double distance);

    double GetDistance() const { return m_distance; }
    IntCoord GetCell(const C3DTPoint<float>& point) const;
    /// The cell's coordinate on an axis (0 to 2) for a coordinate of a point.
    int GetCellIndex(int axis, float value) const;
    /// Indices of the points in a cell, ascending.
    std::span<const int> GetPointsInCell(const IntCoord& cell) const;

    /// The distance that a fraction of the smallest extent stands for; extents up to 1e-6 are flat and don't count. At
    /// least 0.001.
    static double GetAbsoluteDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max);
    /// The longest distance between points in touching cells.
    double GetMaxNeighbourDistance() const;
    static double GetMaxDistance(double factor, const C3DTPoint<float>& min, const C3DTPoint<float>& max);

private:
    size_t GetBucket(const IntCoord& cell) const;

    C3DTPoint<float> m_origin;
    double m_distance;
    std::vector<uint32_t> m_firstOfBucket; // cells are hashed into buckets; one more at the end
    std::vector<IntCoord> m_cells;         // of m_points, cell after cell
    std::vector<int> m_points;
};
