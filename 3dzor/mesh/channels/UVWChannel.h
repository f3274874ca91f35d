#pragma once

#include "3dzor/mesh/channels/Channel.h"

struct C3DEdge;

/// A texture coordinate.
struct CUVWPoint : CPt {
    float u = 0, v = 0, w = 0;

    CUVWPoint() = default;
    CUVWPoint(float u, float v, float w) : u(u), v(v), w(w) {}

    float* ValPtr() { return reinterpret_cast<float*>(this) + 1; } // past the flags
    float& operator[](int i) { return i == 0 ? u : i == 1 ? v : w; }
    /// Compares the coordinates alone. Results of operators have no flags.
    friend bool operator==(const CUVWPoint& a, const CUVWPoint& b) { return a.u == b.u && a.v == b.v && a.w == b.w; }
    friend CUVWPoint operator+(const CUVWPoint& a, const CUVWPoint& b) { return {a.u + b.u, a.v + b.v, a.w + b.w}; }
    friend CUVWPoint operator-(const CUVWPoint& a, const CUVWPoint& b) { return {a.u - b.u, a.v - b.v, a.w - b.w}; }
    CUVWPoint& operator+=(const CUVWPoint& p) { return u += p.u, v += p.v, w += p.w, *this; }
    CUVWPoint& operator-=(const CUVWPoint& p) { return u -= p.u, v -= p.v, w -= p.w, *this; }
    CUVWPoint& operator*=(float s) { return u *= s, v *= s, w *= s, *this; }

    explicit operator C3DTVector<float>() const { return {u, v, w}; }
    void To4DPoint(C4DPoint& p) const {
        p.Init(3);
        p.v[0] = u, p.v[1] = v, p.v[2] = w;
    }
    CUVWPoint& operator=(const C4DPoint& p) { return u = float(p.v[0]), v = float(p.v[1]), w = float(p.v[2]), *this; }

    /// The two coordinates that a texture is looked up with.
    void GetUVCoordinate(float& s, float& t) const {
        s = w == 0 || v == 0 ? u : v;
        t = w == 0 ? v : w;
    }
};

class CUVWPointMethods : public CPointMethods<CUVWPoint, "UVWP"_4cc> {
    DECLARE_SERIAL(CUVWPointMethods)
};

class CUVWPointList : public CTypedPointList<CUVWPoint, CUVWPointMethods> {
    DECLARE_SERIAL(CUVWPointList)
public:
    explicit CUVWPointList(const CUVWPointList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
};

using CUVWFace = CFace;

class CUVWFaceList : public CFaceList {
    DECLARE_SERIAL(CUVWFaceList)
public:
    using CFaceList::CFaceList;
};

/// Texture coordinates at the corners of faces.
class CUVWChannel : public CChannel {
    DECLARE_SERIAL(CUVWChannel)
public:
    explicit CUVWChannel(uint32_t id = kNewID);

    CUVWPointList* GetUVWPointList() const { return static_cast<CUVWPointList*>(GetPointList()); }
    CUVWFaceList* GetUVWFaceList() const { return static_cast<CUVWFaceList*>(GetFaceList()); }

    /// The tolerance is a distance in texture space.
    bool Compare(const CPt* a, const CPt* b, double tolerance) const override;

    /// Marks the mesh points where different coordinates meet, or corners with and without one (POINT_UV_SEAM; three or
    /// more: also POINT_UV_SEAM_MULTIPLE), and the coordinates used there. `clearMesh` first clears earlier marks.
    void InitShareUVFlag(const CGeomInfo* geom, float tolerance, bool clearMesh);
    /// Whether the texture breaks at an edge between two mesh faces. Tolerance 0 finds only faces with and without
    /// coordinates.
    bool IsUVFrontier(const CGeomInfo* geom, float tolerance, const C3DEdge& edge, int faceA, int faceB) const;
};
