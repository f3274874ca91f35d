#pragma once

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/points/3DPointList.h"

class CSpecNormalChannel;

using CNormalFace = CFace;

/// Its corners are indices of normal vectors.
class CNormalFaceList : public CFaceList {
    DECLARE_SERIAL(CNormalFaceList)
public:
    using CFaceList::CFaceList;
};

/// Channels whose values are directions, which turn with the mesh.
class CNormalChannel : public CChannel {
public:
    C3DVectorList* GetNormalVectorList() const { return static_cast<C3DVectorList*>(GetPointList()); }
    bool SwapCoordinates(unsigned code) override { return GetNormalVectorList()->SwapCoordinates(code); }
    bool MatrixTransform(const C4x4TMatrix<float>& matrix) override {
        return GetNormalVectorList()->MatrixTransform(matrix);
    }

protected:
    using CChannel::CChannel;
};

/// One unit normal for each mesh face.
class CFaceNormalChannel : public CNormalChannel {
    DECLARE_SERIAL(CFaceNormalChannel)
public:
    explicit CFaceNormalChannel(uint32_t id = kNewID);

    /// Computes the normals when they are out of date.
    void InitNormals(const CGeomInfo* geom);
    /// The bundle's source channel of face normals, up to date; one of its own when the bundle has no channels.
    static CRef<CFaceNormalChannel> GetNormalsOf(const CGeomInfo* geom);

    /// Computed anew rather than cleaned: false.
    bool Clean(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap) override;
    bool CanBeRecomputed() const override { return true; }
};

/// Smooth normals at the corners of faces. Around each mesh point the faces form groups by the smoothing angle; the
/// corners of a group share the weighted sum of its normals. Equal normals are stored once.
class CPointNormalChannel : public CNormalChannel {
    DECLARE_SERIAL(CPointNormalChannel)
public:
    explicit CPointNormalChannel(uint32_t id = kNewID);

    CNormalFaceList* GetNormalFaceList() const { return static_cast<CNormalFaceList*>(GetFaceList()); }
    /// Computes the normals when they are out of date or were made for another angle (radians). Mesh points with
    /// several groups get POINT_SMOOTH_SPLIT.
    void InitNormals(const CGeomInfo* geom, float angle);

    /// How a normal was found.
    enum NormalKind : unsigned { NONE = 0, SPECIFIED = 2, GENERATED = 5, SMOOTHED = 9 };

    /// Before the two getters: lets the normals of `specified` (may be null) go first. It must outlive their use.
    void PrepareSmoothing(const CGeomInfo* geom, CSpecNormalChannel* specified);
    C3DTVector<float>* GetSmoothNormalByCorner(int face, int corner, unsigned* kind = nullptr) const;
    /// Null when the mesh face does not use the mesh point.
    C3DTVector<float>* GetSmoothNormalByIndex(int face, int point, unsigned* kind = nullptr) const;

    /// Computed anew rather than cleaned: false.
    bool Clean(const CGeomInfo* geom, const CUIntArray* faceMap, const CUIntArray* pointMap) override;
    bool CanBeRecomputed() const override { return true; }

private:
    float m_angle = 1;
    const CNormalFaceList* m_specifiedFaces = nullptr; // not owned
    C3DVectorList* m_specifiedNormals = nullptr;
    const CFaceList* m_meshFaces = nullptr;
};
