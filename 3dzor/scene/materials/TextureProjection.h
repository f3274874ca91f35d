#pragma once

#include "3dzor/mesh/channels/UVWChannel.h"
#include "3dzor/scene/materials/MaterialMap.h"

#include <span>

/// Texture coordinates from positions, for a texture that is projected onto the mesh.
class CTextureProjection {
public:
    static bool IsGenerated(MapProjection projection) {
        return projection >= PROJECTION_PLANAR && projection <= PROJECTION_CUBIC;
    }

    /// As the map has it at time 0.
    explicit CTextureProjection(const CMaterialMap& map);

    /// The side of the box that a face with this normal is projected from; the map's axis for other projections.
    int GetAxis(const C3DTVector<float>& normal) const;
    /// `axis` comes from `GetAxis`.
    CUVWPoint Project(const C3DTPoint<float>& point, int axis) const;
    /// Moves the coordinates of one face's corners, as `Project` gave them, to the same turn around the axis.
    void CloseSeam(std::span<const C3DTPoint<float>> points, std::span<CUVWPoint> values) const;

private:
    bool IsAround() const { return m_projection == PROJECTION_CYLINDRICAL || m_projection == PROJECTION_SPHERICAL; }
    /// Two axes that span the plane around the map's, and the height above it.
    C3DTPoint<float> Turn(const C3DTPoint<float>& point, int axis) const;

    MapProjection m_projection;
    int m_axis;
    C3DTVector<float> m_tile;
    C3DTPoint<float> m_offset;
    C4x4TMatrix<float> m_matrix; // without its translation, which is the offset
    C4x4TMatrix<float> m_axisExchange;
};
