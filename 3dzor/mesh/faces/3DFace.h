#pragma once

#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/mesh/math/Point.h"

class C2DPointList;
class CGeomInfo;

/// A cursor onto one polygon of a mesh. Positions come from the source point list of the bundle.
class C3DFace : public CFace {
public:
    unsigned GetMaterialID() const { return m_list->GetMaterials()[m_index]; }
    void SetMaterialID(unsigned id) { m_list->GetMaterials()[m_index] = id; }
    void SetInvalidFlag(bool invalid) { SetFlag(FACE_INVALID, invalid); }

    /// Of the triangle on the first three corners.
    double Area(const CGeomInfo* geom) const;
    void GetCenter(const CGeomInfo* geom, C3DTPoint<double>& center) const;
    void GetCenter(const CGeomInfo* geom, C3DTPoint<float>& center) const;
    /// Of the first three corners: 1 for an equilateral triangle, 0 for a degenerate one.
    double GetCompacityFactor(const CGeomInfo* geom) const;
    /// Outward for corners that run counter-clockwise seen from outside; (1, 0, 0) when the polygon spans no plane.
    /// Fewer than 3 corners leave `normal` alone.
    void GetNormal(const CGeomInfo* geom, C3DTVector<float>& normal, bool unit) const;
    /// Through the first three corners.
    C4DVector GetPlane(const CGeomInfo* geom) const;
    /// Whether all corners turn the same way.
    bool IsConvex(const CGeomInfo* geom) const;
    bool IsPlane(const CGeomInfo*) const { return true; }
    /// The corners in the polygon's own plane, counter-clockwise about its normal.
    void Get2DCoordinates(const CGeomInfo* geom, C2DPointList& points) const;

    /// Splits the polygon into triangles and writes them, with the matching corners of every channel, to the
    /// destination lists from `position` on; -1 sizes those lists first. `face` is the polygon's place in the source
    /// lists. Returns the number of triangles, which is 2 less than the corners unless some point repeats.
    int Triangulate(const CGeomInfo* geom, int face, int position) const;
};
