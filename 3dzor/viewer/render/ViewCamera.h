#pragma once

#include "3dzor/mesh/math/Matrix.h"

struct CDrawScene;

/// Where a view looks from: it circles a target, and the fitted scene stays upright.
class CViewCamera {
public:
    using Point = C3DTPoint<double>;

    /// Keeps the direction, and comes as near as a view of that width to height still shows all of the scene.
    void Fit(const CDrawScene& scene, double aspect);
    /// Radians round the upright axis, from the front, and above the horizon.
    void SetDirection(double heading, double elevation);
    /// Looks along the third row of a rotation from the upright scene, with y up, to the view.
    void SetDirection(const C4x4TMatrix<float>& rotation);
    void Turn(double heading, double elevation) { SetDirection(m_heading + heading, m_elevation + elevation); }

    // Places and ways in the view count from its middle, to the right and upwards, in heights of the view.

    /// The model follows.
    void Pan(double right, double up);
    /// Enlarges by the factor; what lies at that place, as far away as the target, stays there.
    void Zoom(double factor, double right, double up);

    /// From the scene to the eye's space, where the view goes along −z.
    C4x4TMatrix<float> GetViewMatrix() const;
    /// From there to clipping coordinates, with all of the fitted scene between the near and the far plane.
    C4x4TMatrix<float> GetProjection(double aspect) const;

    bool operator==(const CViewCamera&) const = default;

private:
    Point ToScene(const Point& upright) const { return m_isZUp ? Point(upright.x, -upright.z, upright.y) : upright; }
    Point GetRight() const;
    Point GetUp() const { return Cross(GetBack(), GetRight()); }
    Point GetBack() const;
    Point GetEye() const { return m_target + GetBack() * m_distance; }

    Point m_target, m_middle;
    double m_radius = 1; // of the fitted scene, round its middle
    double m_distance = 4;
    bool m_isZUp = false;
    double m_heading = 0.6, m_elevation = 0.35;
};
