/*
 * Makes the empty objects that copies and conversions fill, and remembers which copy stands for
 * which source. The kind of the source picks one of the virtual makers, so a derived factory can
 * replace a single maker or, as C3DMeshObjectCreator does, the whole choice. SetCopyOf enters a
 * copy under the id of its source, where GetCopyOf finds it again.
 */
#include "3dzor/scene/objects/ObjectCreator.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/Patch.h"

C3DBaseObject* C3DObjectCreator::ConvertToType(const C3DSceneNode*, const C3DBaseObject* object) {
    return const_cast<C3DBaseObject*>(object);
}

C3DBaseObject* C3DObjectCreator::GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) {
    copyContent = true;
    switch (source->GetKindOf()) {
    case OBJECT_POLYGON: return GetNewPolygonalObject();
    case OBJECT_CURVE: return GetNewCurveObject();
    case OBJECT_PATCH: return GetNewPatchObject();
    case OBJECT_GROUP: return GetNewGroupObject();
    case OBJECT_DUMMY: return GetNewDummy();
    case OBJECT_CAMERA: return GetNewCamera();
    case OBJECT_LIGHT: return GetNewLight();
    // A kind without a maker gives null although copyContent is already true.
    default: return nullptr;
    }
}

C3DFaceList* C3DObjectCreator::GetNewFaceList() { return new C3DFaceList; }
C3DPointList* C3DObjectCreator::GetNewPointList() { return new C3DPointList; }

C3DObject* C3DObjectCreator::GetNewPolygonalObject() {
    return new C3DObject(GetNewPointList(), GetNewFaceList(), nullptr);
}

C3DCurve* C3DObjectCreator::GetNewCurveObject() {
    auto* curve = new C3DCurve;
    curve->SetPointList(GetNewPointList());
    return curve;
}

C3DPatch* C3DObjectCreator::GetNewPatchObject() {
    auto* patch = new C3DPatch;
    patch->SetFaceList(GetNewFaceList());
    patch->SetPointList(GetNewPointList());
    return patch;
}

C3DBaseObject* C3DObjectCreator::GetCopyOf(uint32_t sourceId, const C3DScene* destination) const {
    const auto found = m_copies.find(sourceId);
    if (found == m_copies.end()) return nullptr;
    const CRef<C3DBaseObject>& copy = found->second;
    // The table itself holds one reference, so a count of 1 means that everyone else has let the
    // copy go; 2 is the table and one user.
    return copy->GetScene() == destination && copy->GetRefCount() > 1 ? copy.Get() : nullptr;
}

void C3DObjectCreator::SetCopyOf(uint32_t sourceId, C3DBaseObject* copy) {
    // A later copy of the same source replaces the entry, so an id leads to one scene at a time.
    m_copies[sourceId] = CRef<C3DBaseObject>::Share(copy);
}

C3DBaseObject* C3DMeshObjectCreator::GetNewObjectFrom(const C3DBaseObject*, bool& copyContent) {
    copyContent = true;
    return GetNewPolygonalObject();
}
