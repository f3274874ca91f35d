#pragma once

#include "3dzor/mesh/collections/AssociationMap.h"
#include "3dzor/mesh/points/PointList.h"

class CIntCoordMap;
class C3DPointSymetryMap;
enum _AXIS_INFO : int;

/// The element kinds of the lists below, as streams name them.
class C3DPointMethods : public CPointMethods<C3DTPoint<float>, "3DPT"_4cc> {
    DECLARE_SERIAL(C3DPointMethods)
};
class C3DVectorMethods : public CPointMethods<C3DTVector<float>, "3DVE"_4cc> {
    DECLARE_SERIAL(C3DVectorMethods)
};
class C2DPointMethods : public CPointMethods<C2DTPoint<float>, "2DPT"_4cc> {
    DECLARE_SERIAL(C2DPointMethods)
};

/// The vertices of a mesh.
class C3DPointList : public CTypedPointList<C3DTPoint<float>, C3DPointMethods> {
    DECLARE_SERIAL(C3DPointList)
public:
    explicit C3DPointList(const C3DPointList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
    static C3DPointList* Create(const C3DPointList* layoutFrom = nullptr) { return new C3DPointList(layoutFrom); }
    C3DPointList& operator=(const CPointList& other) override;
    C3DPointList& operator=(const C3DPointList& other) { return *this = static_cast<const CPointList&>(other); }

    bool UpdateList(const CGeomInfo* info) override;
    void RemoveAll() override;

    /// Box of the points for which "any bit of the mask is set" is `value`, of all points when the mask is 0. It is
    /// (0, 0, 0) when no point takes part, and left as it was when there are no points.
    void GetBoundingBox(C3DTPoint<float>& min, C3DTPoint<float>& max, unsigned mask = 0, bool value = true) const;
    C3DTPoint<float> GetCenterOfBoudingBox() const;

    /// False, and nothing changes, for the identity.
    bool MatrixTransform(const C4x4TMatrix<float>& m);
    /// By an axis-swap code (see GetXYZSwap); false for an invalid one.
    bool SwapCoordinates(unsigned code);
    /// Replaces the points for which "all bits of the mask are set" is `value` by their NoisyWaveFunc.
    void NoisyWaveFunc(const C3DTPoint<float>& centre, const C3DTVector<float>& direction, double amplitude,
                       double frequency, double phase, _POINT_PROPERTIES mask, bool value);

    /// A grid for the searches below; null for an empty list, else the caller deletes it. A tolerance that is not
    /// `absolute` is a fraction of the smallest extent that is not flat; 0 stands for 0.001 of that.
    CIntCoordMap* InitIntCoordMap(double tolerance, bool absolute) const;
    /// The other points no farther from point i than the grid's distance, nearest cells in no particular order.
    std::vector<int> Get3DProximityPoints(int i, const CIntCoordMap& map) const;
    /// The same for all points: list i holds the points near point i.
    CSimpleCollection<int> Get3DProximityPoints(const CIntCoordMap& map) const;
    /// Pairs each point with its mirror image across the middle of the bounding box. The tolerance is a fraction of a
    /// twentieth of the extent along the axis. Null for an empty list, else the caller owns it.
    C3DPointSymetryMap* InitSymetryMap(_AXIS_INFO axis, double tolerance) const;

    /// The materials around the points where several meet. Every InitPointMaterialGraph goes with a
    /// DeletePointMaterialGraph, the last of which frees the graph.
    void InitPointMaterialGraph(const CGeomInfo* info);
    void DeletePointMaterialGraph();
    /// The material of every face corner at the point, null and 0 when there is only one material.
    const uint32_t* GetMaterialsConnectedToPoint(int i, int& count) const;
    int GetNumberOfMaterialsConnectedToPoint(int i) const;
    /// Needs the point-material graph; true when a point was flagged.
    bool InitShareSeveralMaterialsFlag();

    /// Flags the points whose faces (two or more) lie in one plane within the angle; 0 stands for 0.0001 degrees.
    /// Leaves the point-to-face graph in use for the caller.
    void InitShareCoplanarFacesFlag(const CGeomInfo* info, double angle);
    /// Flags the points where the open border turns by more than the angle; returns the number of such turns.
    int Set2DCornerPointsStatus(const CEdgeGraph& edges, double angle);
    /// Flags the points whose faces bend by more than the angle from the first one; returns their number.
    int Set3DCornerPointsStatus(CFaceList* faces, double angle);

private:
    void CreatePointMaterialGraph(const CGeomInfo* info);

    CAssociationMap<int, uint32_t> m_materials;
    int m_materialUsers = 0;
};

/// Directions: normals and axes.
class C3DVectorList : public CTypedPointList<C3DTVector<float>, C3DVectorMethods> {
    DECLARE_SERIAL(C3DVectorList)
public:
    explicit C3DVectorList(const C3DVectorList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
    static C3DVectorList* Create(const C3DVectorList* layoutFrom = nullptr) { return new C3DVectorList(layoutFrom); }
    using CTypedPointList::operator=;
    C3DVectorList& operator=(const C3DVectorList& other) { return CPointList::operator=(other), *this; }

    /// Turns the vectors as normals of a surface that the matrix moves; they keep their lengths. False when they stay
    /// as they are.
    bool MatrixTransform(const C4x4TMatrix<float>& m);
    bool SwapCoordinates(unsigned code);
};

class C2DPointList : public CTypedPointList<C2DTPoint<float>, C2DPointMethods> {
    DECLARE_SERIAL(C2DPointList)
public:
    explicit C2DPointList(const CPointList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
    using CTypedPointList::operator=;
    C2DPointList& operator=(const C2DPointList& other) { return CPointList::operator=(other), *this; }
};
