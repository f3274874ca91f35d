#pragma once

#include "3dzor/mesh/math/Point.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <cstdint>
#include <span>

class CFaceList;
class CGeomInfo;

/// How much the faces around a point weigh in its normal.
enum _NormalSmoothMode : uint32_t {
    NORMAL_SMOOTH_DEFAULT = 0,  // the scene's
    NORMAL_SMOOTH_UNWEIGHT = 1, // all the same
    NORMAL_SMOOTH_AREA = 2,     // by area; so does every value not named here
    NORMAL_SMOOTH_EDGE = 3,     // by area, divided by the squared lengths of the corner's edges
    NORMAL_SMOOTH_ANGLE = 4,    // by the corner's angle
};

/// What each face of a mesh contributes to the normal at one of its corners, weighted as the mesh object asks.
/// Degenerate faces contribute nothing.
class CFaceNormalContributionInfo {
public:
    /// The source faces and points of the bundle, and one unit normal for each face; all must outlive this object.
    CFaceNormalContributionInfo(const CGeomInfo* geom, std::span<const C3DTVector<float>> unitNormals);

    const C3DTVector<float>& GetFaceNormal(int face) const { return m_unitNormals[face]; }
    bool IsDegenerate(int face) const { return m_areas[face] == 0; }
    C3DTVector<double> GetContribution(int face, int corner) const;
    /// The same for the face's first corner at a mesh point.
    C3DTVector<double> GetContributionAt(int face, int point) const;

private:
    const CFaceList& m_faces;
    std::span<const C3DTPoint<float>> m_points;
    std::span<const C3DTVector<float>> m_unitNormals;
    CLargeArray<float> m_areas; // twice the area of each face
    _NormalSmoothMode m_mode;
};
