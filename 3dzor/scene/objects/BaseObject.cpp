/*
 * Makes, copies, marks and saves the objects that scene nodes carry. The kind given at
 * construction decides which conversion operators succeed, so it must match the real class. A
 * change arrives as request bits, which turn into stored INVALID bits that stay set until they are
 * cleared by a call with `on` false. `Copy` either counts the same object once more or runs the
 * virtual `InternalCopy`, whose base step sets the scene and inherits flags. Ids come from one
 * counter that new, renumbered and loaded objects share.
 */
#include "3dzor/scene/objects/BaseObject.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/objects/IdCounter.h"
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/objects/Patch.h"
#include "zortools/foundation/text/UserTexts.h"

#include <optional>

IMPLEMENT_ABSTRACT(C3DBaseObject, CObject)

namespace {

CIdCounter objectIds;

/// What must be computed anew after a change.
unsigned GetInvalidated(unsigned request) {
    // The results of several request bits add up. `UPDATE_POINTS` (0x2) gives 0x10070000, that is
    // display, both boxes and generated coordinates; `UPDATE_CHANNELS` alone gives 0x40000 and
    // leaves the boxes valid.
    unsigned invalid = 0;
    if (request & (UPDATE_PLACE | UPDATE_LOOK)) invalid |= INVALID_DISPLAY | INVALID_FACE_BOX;
    if (request & UPDATE_POINTS)
        invalid |= INVALID_DISPLAY | INVALID_POINT_BOX | INVALID_FACE_BOX | INVALID_GENERATED_UV;
    if (request & UPDATE_FACES) invalid |= INVALID_DISPLAY | INVALID_FACE_BOX | INVALID_GENERATED_UV;
    if (request & UPDATE_CHANNELS) invalid |= INVALID_GENERATED_UV;
    return invalid;
}

// The cast is unchecked and relies on the kind alone. `kinds` may hold several bits: a curve (2)
// passes the geometry mask (7).
template <class Class> Class* As(const C3DBaseObject* object, unsigned kinds) {
    return object->GetKindOf() & kinds ? static_cast<Class*>(const_cast<C3DBaseObject*>(object)) : nullptr;
}

}

C3DBaseObject::C3DBaseObject(_OBJECT_KINDOF kind) : m_kind(kind), m_id(objectIds.Next()) {}

void C3DBaseObject::RenewObjectID() { m_id = objectIds.Next(); }

C3DBaseObject* C3DBaseObject::Create(_OBJECT_KINDOF kind) {
    switch (kind) {
    case OBJECT_POLYGON: return new C3DObject;
    case OBJECT_CURVE: return new C3DCurve;
    case OBJECT_PATCH: return new C3DPatch;
    case OBJECT_GROUP: return new C3DGroup;
    case OBJECT_DUMMY: return new C3DDummy;
    case OBJECT_CAMERA: return new C3DCamera;
    case OBJECT_LIGHT: return new C3DLight;
    default: return nullptr;
    }
}

C3DBaseObject::operator C3DObject*() const { return As<C3DObject>(this, OBJECT_POLYGON); }
C3DBaseObject::operator C3DCurve*() const { return As<C3DCurve>(this, OBJECT_CURVE); }
C3DBaseObject::operator C3DPatch*() const { return As<C3DPatch>(this, OBJECT_PATCH); }
C3DBaseObject::operator C3DGroup*() const { return As<C3DGroup>(this, OBJECT_GROUP); }
C3DBaseObject::operator C3DDummy*() const { return As<C3DDummy>(this, OBJECT_DUMMY); }
C3DBaseObject::operator C3DCamera*() const { return As<C3DCamera>(this, OBJECT_CAMERA); }
C3DBaseObject::operator C3DLight*() const { return As<C3DLight>(this, OBJECT_LIGHT); }
C3DBaseObject::operator C3DGeomObject*() const { return As<C3DGeomObject>(this, OBJECT_GEOMETRY); }

CString C3DBaseObject::GetTypeString() const {
    switch (m_kind) {
    case OBJECT_POLYGON: return LoadStringW(TEXT_POLYGONAL_OBJECT, L"Polymesh");
    case OBJECT_CURVE: return LoadStringW(TEXT_CURVE, L"Curve");
    case OBJECT_PATCH: return LoadStringW(TEXT_PATCH, L"Patch");
    case OBJECT_GROUP: return LoadStringW(TEXT_OBJECTS_GROUP, L"Group");
    default: return {};
    }
}

C3DBaseObject* C3DBaseObject::Copy(int flags, C3DObjectCreator* creator) const {
    // An instance takes one reference and one count, which `Delete(true)` gives back. The creator
    // plays no part here.
    if (flags & COPY_INSTANCE) {
        AddRef();
        ++m_instances;
        return const_cast<C3DBaseObject*>(this);
    }
    // Built only when the caller brings no factory; it must outlive the call to `InternalCopy`.
    std::optional<C3DObjectCreator> ownCreator;
    C3DBaseObject* copy = nullptr;
    if (InternalCopy(copy, flags, creator ? *creator : ownCreator.emplace())) return copy;
    // `InternalCopy` can fail after it has made the object, so what it left here is released.
    DeleteMe(copy);
    return nullptr;
}

bool C3DBaseObject::InternalCopy(C3DBaseObject*& destination, int, C3DObjectCreator& creator) const {
    if (!destination) {
        bool copyContent = true;
        destination = creator.GetNewObjectFrom(this, copyContent);
        if (!destination) return false;
    }
    // Both steps also run for a destination that an override has already made. `InheritFlags` is
    // virtual, so the destination's class takes over its own settings too; the id stays its own.
    destination->SetScene(m_scene);
    destination->InheritFlags(*this);
    return true;
}

void C3DBaseObject::Invalidate(unsigned request, bool on) {
    SetInvalidateFlag(request & (UPDATE_EVERYTHING | INVALID_DISPLAY), on);
}

void C3DBaseObject::SetInvalidateFlag(unsigned request, bool on) {
    // Low bits are translated and high INVALID bits pass unchanged, so a caller can set or clear a
    // single one of them.
    const unsigned invalid = (request & ~UPDATE_EVERYTHING) | GetInvalidated(request);
    m_invalid = on ? m_invalid | invalid : m_invalid & ~invalid;
}

bool C3DBaseObject::Delete(bool instance) {
    // The count stops at 1 for the last instance; from there the references alone decide when the
    // object goes.
    if (instance && m_instances > 1) --m_instances;
    return CInstanciatedObject::Delete();
}

void C3DBaseObject::InheritFlags(const C3DBaseObject& source) {
    m_flags = source.m_flags;
    m_data = source.m_data;
}

void C3DBaseObject::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        archive << m_flags << m_id;
    } else {
        archive >> m_flags >> m_id;
        // The id just read replaces the one drawn at construction, so the counter that serves
        // later objects has to learn of it.
        objectIds.Raise(m_id);
    }
    m_data.Serialize(archive);
}

void C3DBaseObject::PostSerialize(CArchiveEx& archive, bool) {
    // The call is virtual, so geometry also drops its derived channels.
    if (archive.IsLoading()) Invalidate(UPDATE_EVERYTHING);
}
