#pragma once

#include "3dzor/mesh/channels/Channel.h"
#include "zortools/foundation/graphics/RGBColor.h"

struct C3DEdge;

/// A vertex colour.
struct CVCPoint : CPt {
    CRGBColor color;

    CVCPoint() = default;
    CVCPoint(const CRGBColor& color) : color(color) {}

    CRGBColor& GetColor() { return color; }
    void SetColor(const CRGBColor& c) { color = c; }
    operator CRGBColor() const { return color; }
    uint8_t* ValPtr() { return reinterpret_cast<uint8_t*>(&color); }
    uint8_t& operator[](int i) { return ValPtr()[i]; }
    /// Compares the colours alone, alpha included.
    friend bool operator==(const CVCPoint& a, const CVCPoint& b) { return a.color == b.color; }

    void To4DPoint(C4DPoint& p) const {
        p.Init(4);
        p.v[0] = color.r, p.v[1] = color.g, p.v[2] = color.b, p.v[3] = color.a;
    }
    /// Takes the low eight bits of the truncated components; the flags stay.
    CVCPoint& operator=(const C4DPoint& p);
};

class CVCPointMethods : public CPointMethods<CVCPoint, "VCPT"_4cc> {
    DECLARE_SERIAL(CVCPointMethods)
};

class CVCPointList : public CTypedPointList<CVCPoint, CVCPointMethods> {
    DECLARE_SERIAL(CVCPointList)
public:
    explicit CVCPointList(const CVCPointList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
};

using CVCFace = CFace;

class CVCFaceList : public CFaceList {
    DECLARE_SERIAL(CVCFaceList)
public:
    using CFaceList::CFaceList;
};

/// Colours at the corners of faces. Tolerances are levels of 0 to 255; alpha takes part in exact comparisons alone.
class CVCChannel : public CChannel {
    DECLARE_SERIAL(CVCChannel)
public:
    explicit CVCChannel(uint32_t id = kNewID);

    CVCPointList* GetVCPointList() const { return static_cast<CVCPointList*>(GetPointList()); }
    CVCFaceList* GetVCFaceList() const { return static_cast<CVCFaceList*>(GetFaceList()); }

    /// Here the tolerance is a fraction of the colour range.
    bool Compare(const CPt* a, const CPt* b, double tolerance) const override;

    /// Marks the mesh points where colours differ, at the point or along an edge of a face, or where only some corners
    /// have one (POINT_VC_BOUNDARY), and the colours used there. `clearMesh` first clears earlier marks.
    void InitVCFrontierFlag(const CGeomInfo* geom, int tolerance, bool clearMesh);
    /// Whether colours change at an edge between two mesh faces, or within them beside it.
    bool IsVCFrontier(const CGeomInfo* geom, int tolerance, const C3DEdge& edge, int faceA, int faceB) const;
};
