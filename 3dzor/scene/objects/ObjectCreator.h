#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "zortools/foundation/records/CustomData.h"

#include <cstdint>
#include <unordered_map>

class C3DPatch;
class C3DSceneNode;

/// Makes the objects and lists that readers, copies and conversions ask for. Every result is owned by the caller.
/// One factory serves a whole copy: it remembers what became of shared objects, so that they stay shared.
class C3DObjectCreator {
public:
    C3DObjectCreator() = default;
    C3DObjectCreator(const C3DObjectCreator&) = default;
    C3DObjectCreator& operator=(const C3DObjectCreator&) = default;
    virtual ~C3DObjectCreator() = default;

    /// What is to stand for the object in a converted scene; the object itself when it stays.
    virtual C3DBaseObject* ConvertToType(const C3DSceneNode* node, const C3DBaseObject* object);
    /// An empty object to copy the source into, or with `copyContent` false one that is complete.
    virtual C3DBaseObject* GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent);
    /// Whether scene copies take the node.
    virtual bool CanProcess(const C3DSceneNode* /*node*/, const C3DBaseObject* /*object*/) { return true; }
    virtual C3DFaceList* GetNewFaceList();
    virtual C3DPointList* GetNewPointList();
    virtual C3DObject* GetNewPolygonalObject();
    virtual C3DCurve* GetNewCurveObject();
    virtual C3DPatch* GetNewPatchObject();
    virtual C3DGroup* GetNewGroupObject() { return new C3DGroup; }
    virtual C3DDummy* GetNewDummy() { return new C3DDummy; }
    virtual C3DCamera* GetNewCamera() { return new C3DCamera; }
    virtual C3DLight* GetNewLight() { return new C3DLight; }

    CCustomData& GetCustomData() { return m_data; }

    /// What became of an object in that scene; null when it wasn't copied there, or the copy has gone since.
    C3DBaseObject* GetCopyOf(uint32_t sourceId, const C3DScene* destination) const;
    void SetCopyOf(uint32_t sourceId, C3DBaseObject* copy);

private:
    CCustomData m_data;
    std::unordered_map<uint32_t, CRef<C3DBaseObject>> m_copies;
};

/// Makes a polygon mesh of whatever it copies.
class C3DMeshObjectCreator : public C3DObjectCreator {
public:
    C3DBaseObject* GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) override;
};
