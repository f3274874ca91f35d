#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/containers/InstanciatedObject.h"
#include "zortools/foundation/containers/ObjectEx.h"
#include "zortools/foundation/records/CustomData.h"

#include <cstdint>

template <class T> class C4x4TMatrix;
class C3DCamera;
class C3DCurve;
class C3DDummy;
class C3DGeomObject;
class C3DGroup;
class C3DLight;
class C3DObject;
class C3DObjectCreator;
class C3DPatch;
class C3DScene;

/// Single bits, so that walks and filters can take several.
enum _OBJECT_KINDOF : unsigned {
    OBJECT_POLYGON = 1,
    OBJECT_CURVE = 2,
    OBJECT_PATCH = 4,
    OBJECT_GROUP = 8,
    OBJECT_DUMMY = 16,
    OBJECT_CAMERA = 32,
    OBJECT_LIGHT = 64,
    OBJECT_GEOMETRY = OBJECT_POLYGON | OBJECT_CURVE | OBJECT_PATCH,
    OBJECT_ALL = 0xFFFFFFFF,
};

enum _OBJECT_PROPERTIES : unsigned {
    OBJECT_EMPTY = 0x10, ///< neither faces nor points remain; geometry operations pass over it
};

/// What a change touched, as `Invalidate` is told, and what must be computed anew, as the object remembers it.
enum _OBJECT_UPDATE_PROPERTIES : unsigned {
    UPDATE_PLACE = 0x1,
    UPDATE_POINTS = 0x2,
    UPDATE_FACES = 0x4,
    UPDATE_LOOK = 0x8,
    UPDATE_CHANNELS = 0x10,
    UPDATE_EVERYTHING = 0xFFFF,

    INVALID_POINT_BOX = 0x10000,
    INVALID_FACE_BOX = 0x20000,
    INVALID_GENERATED_UV = 0x40000,
    INVALID_DISPLAY = 0x10000000,
};

/// Bits of `Copy`, besides those that only subclasses read.
enum _OBJECT_COPY_FLAGS : int {
    COPY_INSTANCE = 0x10, ///< the same object once more instead of a copy
};

/// What a scene node carries. Several nodes may show one object: each holds a reference and counts as an instance.
/// Nodes release with `Delete(true)`, every other holder with `DeleteMe`.
class C3DBaseObject : public CObjectEx, public CInstanciatedObject {
    DECLARE_SERIAL(C3DBaseObject)
public:
    /// A new object of that kind; geometry comes without lists. Null for anything but one kind.
    static C3DBaseObject* Create(_OBJECT_KINDOF kind);

    C3DBaseObject(const C3DBaseObject&) = delete;
    C3DBaseObject& operator=(const C3DBaseObject&) = delete;

    /// A copy made by the factory (or the default one), or another instance of this object with `COPY_INSTANCE`.
    /// Null when the factory refuses. The caller owns the reference.
    C3DBaseObject* Copy(int flags = 0, C3DObjectCreator* creator = nullptr) const;

    _OBJECT_KINDOF GetKindOf() const { return m_kind; }
    bool IsGeomObject() const { return m_kind & OBJECT_GEOMETRY; }
    /// The kind in the user's words; empty for dummies, cameras and lights.
    CString GetTypeString() const;

    /// The object as its own class, or null when it is of another kind. `ObjectAs` also takes a null pointer.
    operator C3DObject*() const;
    operator C3DCurve*() const;
    operator C3DPatch*() const;
    operator C3DGroup*() const;
    operator C3DDummy*() const;
    operator C3DCamera*() const;
    operator C3DLight*() const;
    operator C3DGeomObject*() const;

    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(unsigned flags, bool on = true) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

    bool IsInvalidate(unsigned flags) const { return (m_invalid & flags) == flags; }
    /// Tells what changed (the low bits); everything made from it is computed anew when next asked for.
    virtual void Invalidate(unsigned request, bool on = true);

    uint32_t GetObjectID() const { return m_id; }
    /// For an object that came with the id of another.
    void RenewObjectID();
    int GetInstanceCount() const { return m_instances; }
    bool IsInstanciated() const { return m_instances > 1; }
    C3DScene* GetScene() const { return m_scene; }
    void SetScene(C3DScene* scene) { m_scene = scene; }
    CCustomData& GetCustomData() { return m_data; }
    const CCustomData& GetCustomData() const { return m_data; }

    using CInstanciatedObject::Delete;
    /// Releases one reference and, for a node, the instance with it; true when the object is gone.
    virtual bool Delete(bool instance);

    /// Brings derived data up to date.
    virtual bool Update(C3DScene* /*scene*/, unsigned /*flags*/ = 0) { return true; }
    /// What stands for this object when it is drawn or written. With `detach` a result that isn't the object itself
    /// passes to the caller.
    virtual C3DBaseObject* GetFinalObject(bool /*detach*/ = false) { return this; }
    /// Takes the other's flags, user data and settings, but neither its geometry nor its identity.
    virtual void InheritFlags(const C3DBaseObject& source);
    /// Moves the geometry; false when there was nothing to move.
    virtual bool MatrixTransform(const C4x4TMatrix<float>& /*matrix*/) { return false; }

    void Serialize(CArchiveEx& archive) override;
    /// For each node that shows the object, before its scene is written; `isFirst` at the scene's first node.
    virtual void PreSerialize(CArchiveEx& /*archive*/, bool /*isFirst*/) {}
    /// The same after the scene was written or read. An object that was read computes everything derived anew.
    virtual void PostSerialize(CArchiveEx& archive, bool isLast);

protected:
    explicit C3DBaseObject(_OBJECT_KINDOF kind = {});
    ~C3DBaseObject() override = default;

    void SetInvalidateFlag(unsigned request, bool on);
    /// Fills `destination`, which it makes first when it is null. The caller releases it after a failure.
    virtual bool InternalCopy(C3DBaseObject*& destination, int flags, C3DObjectCreator& creator) const;

private:
    friend struct RuntimeClassOf<C3DBaseObject>;

    _OBJECT_KINDOF m_kind;
    unsigned m_flags = 0;
    unsigned m_invalid = INVALID_POINT_BOX | INVALID_FACE_BOX;
    uint32_t m_id;
    mutable int m_instances = 1;
    C3DScene* m_scene = nullptr; // not owned
    CCustomData m_data;
};

/// The object as `Class`, or null when there is none or it is of another kind.
template <class Class> Class* ObjectAs(const C3DBaseObject* object) {
    return object ? object->operator Class*() : nullptr;
}
