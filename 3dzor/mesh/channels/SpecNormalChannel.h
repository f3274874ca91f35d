#pragma once

#include "3dzor/mesh/channels/NormalChannels.h"
#include "3dzor/mesh/channels/NormalContribution.h"

struct C3DEdge;

/// Normals given with the imported mesh. Those that were not given are POINT_UNSET; those to be computed from the faces
/// that use them are POINT_GENERATED. Angles are in radians.
class CSpecNormalChannel : public CNormalChannel {
    DECLARE_SERIAL(CSpecNormalChannel)
public:
    explicit CSpecNormalChannel(uint32_t id = kNewID);

    CNormalFaceList* GetNormalFaceList() const { return static_cast<CNormalFaceList*>(GetFaceList()); }

    /// The tolerance is an angle as a fraction of pi.
    bool Compare(const CPt* a, const CPt* b, double tolerance) const override;

    /// Brings the generated normals up to date. The mesh object decides how faces weigh, not the mode.
    void ComputeNormals(const CGeomInfo* geom, _NormalSmoothMode mode = NORMAL_SMOOTH_DEFAULT);

    enum GenerateFlags : unsigned {
        GENERATE_EMPTY_FACES = 0x1, // also for faces that have no normals at all
        GENERATE_IF_UNSET = 0x2,    // only when some normal is unset
        GENERATE_SHARED = 0x4,      // corners at a point whose faces all lie within the angle share one normal
        GENERATE_FLAT = 0x8,        // the normal of the face rather than a smooth one
    };
    /// Fills in missing normals; without one of the first two flags there is nothing to fill.
    void GenerateNormals(const CGeomInfo* geom, unsigned flags, double angle,
                         _NormalSmoothMode mode = NORMAL_SMOOTH_DEFAULT);

    /// Marks the mesh points where normals differ by more than the angle or some are missing, and the normals used
    /// there, with POINT_NORMAL_BREAK. `clearMesh` first clears earlier marks.
    void InitNormalBreakFlag(const CGeomInfo* geom, double angle, bool clearMesh,
                             _NormalSmoothMode mode = NORMAL_SMOOTH_DEFAULT);
    /// Whether normals break at an edge between two mesh faces, or within them beside it.
    bool IsNormalFrontier(const CGeomInfo* geom, double angle, const C3DEdge& edge, int faceA, int faceB) const;

    /// Gives every normal the length 1. Zero vectors become unset, and faces with no other lose their corners; false
    /// when no face keeps a normal, and the channel is invalid.
    bool Normalize();
};
