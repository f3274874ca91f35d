#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"

/// A mesh that is shown and written subdivided. Only the control mesh is kept and edited; any change of it discards
/// the subdivided one.
class C3DPatch : public C3DGeomObject {
    DECLARE_SERIAL(C3DPatch)
public:
    static constexpr int kHighestLevel = 8;

    C3DPatch() : C3DGeomObject(OBJECT_PATCH) {}

    /// Subdivides every triangle and quadrangle into 4^level faces.
    void SetLevel(int level);
    /// -1 before anything was subdivided.
    int GetLevel() const { return m_level; }
    /// The subdivided mesh, at the preferred level when there is none yet.
    C3DBaseObject* GetFinalObject(bool detach = false) override;
    /// A copy of the control mesh; the caller owns it.
    C3DObject* GetSourceObject() const;
    /// How many faces the object's triangles and quadrangles give at that level.
    static int EstimateLevel(const C3DObject* object, unsigned level);

    void Invalidate(unsigned request, bool on = true) override;

protected:
    ~C3DPatch() override;
    friend struct RuntimeClassOf<C3DPatch>;

    bool InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const override;

private:
    void ReleasePatch();
    void Build(int level);
    C3DObject* Subdivide(int level) const;

    int m_level = -1;
    C3DBaseObject* m_subdivided = nullptr; // owned
};
