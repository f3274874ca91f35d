#pragma once

#include "3dzor/mesh/channels/Channel.h"

struct CWeightPoint : CPt {
    float weight = 0;

    CWeightPoint() = default;
    explicit CWeightPoint(float weight) : weight(weight) {}

    void SetWeight(float w) { weight = w; }
    float* ValPtr() { return &weight; }
    /// Compares the weights alone.
    friend bool operator==(const CWeightPoint& a, const CWeightPoint& b) { return a.weight == b.weight; }

    void To4DPoint(C4DPoint& p) const {
        p.Init(1);
        p.v[0] = weight;
    }
    CWeightPoint& operator=(const C4DPoint& p) { return weight = float(p.v[0]), *this; }
};

class CWeightPointMethods : public CPointMethods<CWeightPoint, "WGPT"_4cc> {
    DECLARE_SERIAL(CWeightPointMethods)
};

class CWeightPointList : public CTypedPointList<CWeightPoint, CWeightPointMethods> {
    DECLARE_SERIAL(CWeightPointList)
public:
    explicit CWeightPointList(const CWeightPointList* layoutFrom = nullptr) : CTypedPointList(layoutFrom) {}
};

using CWeightFace = CFace;

class CWeightFaceList : public CFaceList {
    DECLARE_SERIAL(CWeightFaceList)
public:
    using CFaceList::CFaceList;
};

/// One weight for each mesh point or, with a face list, for corners of faces.
class CWeightChannel : public CChannel {
    DECLARE_SERIAL(CWeightChannel)
public:
    explicit CWeightChannel(uint32_t id = kNewID, bool perPoint = true);

    CWeightPointList* GetWeightPointList() const { return static_cast<CWeightPointList*>(GetPointList()); }
    /// Null when the weights belong to points.
    CWeightFaceList* GetWeightFaceList() const { return static_cast<CWeightFaceList*>(GetFaceList()); }

    /// The tolerance is the largest difference.
    bool Compare(const CPt* a, const CPt* b, double tolerance) const override;

    /// Both 0 without weights.
    void GetLimits(float& min, float& max) const;
    /// Spreads the weights over 0 .. 1 or, inverted, 1 .. 0.
    void Normalize(bool invert);
    /// One weight for each mesh point, the mean over its corners; the caller gets a reference. It is the channel's own
    /// list when the weights belong to points.
    CWeightPointList* GetWeightPointOnlyList(const CGeomInfo* geom);
};
