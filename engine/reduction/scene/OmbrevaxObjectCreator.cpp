/*
 * Chooses which class of object a scene conversion or copy ends up with. One creator turns polygon
 * meshes and patches into C3DExtObject, with shared or duplicated points depending on its mode.
 * The other looks each source up in a prepared map and hands over the multiresolution object found
 * there, or leaves the source to the base class. Through copyContent the caller learns whether the
 * new object still has to be filled.
 */
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"

#include "engine/reduction/levels/MultiresolutionObject.h"
#include "engine/reduction/scene/ExtObject.h"
#include "platform/core/Lookup.h"

C3DBaseObject* C3DOmbrevaxObjectCreator::ConvertToType(const C3DSceneNode*, const C3DBaseObject* object) {
    auto* const same = const_cast<C3DBaseObject*>(object);
    const auto* mesh =
        object->GetKindOf() & (OBJECT_POLYGON | OBJECT_PATCH) ? ObjectAs<C3DGeomObject>(object) : nullptr;
    // The argument itself comes back, not a copy, when there is nothing to convert, which includes
    // an object that is a C3DExtObject already.
    if (!mesh || m_mode == OBJECTCREATOR_PLAIN || dynamic_cast<const C3DExtObject*>(object)) return same;
    CRef<C3DPointList> points = CRef<C3DPointList>::Share(mesh->GetPointList());
    if (m_mode == OBJECTCREATOR_COPY_POINTS && points) {
        points = CRef(new C3DPointList);
        *points = *mesh->GetPointList();
    }
    auto* converted = new C3DExtObject(points.Detach(), CRef<C3DFaceList>::Share(mesh->GetFaceList()).Detach(),
                                       CRef<CDependentChannels>::Share(mesh->GetChannels()).Detach());
    converted->InheritFlags(*object);
    // The new object was given this same face list, so the flags are set on the list that the
    // source mesh holds as well.
    if (mesh->GetKindOf() == OBJECT_PATCH && mesh->GetFaceList())
        mesh->GetFaceList()->SetFacesFlags(FACE_SUBDIVIDED, true);
    return converted;
}

C3DBaseObject* C3DOmbrevaxObjectCreator::GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) {
    if (!(source->GetKindOf() & (OBJECT_POLYGON | OBJECT_PATCH)))
        return C3DObjectCreator::GetNewObjectFrom(source, copyContent);
    copyContent = true;
    return GetNewPolygonalObject();
}

C3DObject* C3DOmbrevaxObjectCreator::GetNewPolygonalObject() {
    if (m_mode == OBJECTCREATOR_PLAIN) return C3DObjectCreator::GetNewPolygonalObject();
    return new C3DExtObject(GetNewPointList(), GetNewFaceList(), nullptr);
}

C3DBaseObject* CMultiresolutionCreator::GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) {
    CRef<CMultiresolutionObject> object = GetValueOr(m_objects, source, {});
    if (!object) return C3DObjectCreator::GetNewObjectFrom(source, copyContent);
    copyContent = false;
    // The map keeps its own reference; the caller gets the one held here.
    return object.Detach();
}
