#pragma once

#include "3dzor/scene/objects/ObjectCreator.h"

#include <unordered_map>

class CMultiresolutionObject;

enum _OmbrevaxObjectCreatorFlags {
    OBJECTCREATOR_COPY_POINTS = 1,  ///< engine objects with point lists of their own
    OBJECTCREATOR_SHARE_POINTS = 2, ///< engine objects on the points that are there
    OBJECTCREATOR_PLAIN = 3,        ///< no engine objects
};

/// Makes objects that can be reduced of all polygon meshes and patches, when a scene is converted, copied or read.
class C3DOmbrevaxObjectCreator : public C3DObjectCreator {
public:
    explicit C3DOmbrevaxObjectCreator(_OmbrevaxObjectCreatorFlags mode) : m_mode(mode) {}

    C3DBaseObject* ConvertToType(const C3DSceneNode* node, const C3DBaseObject* object) override;
    C3DBaseObject* GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) override;
    C3DObject* GetNewPolygonalObject() override;
    C3DPatch* GetNewPatchObject() override { return nullptr; }

private:
    _OmbrevaxObjectCreatorFlags m_mode;
};

/// Copies a scene with multiresolution objects in place of the objects they were made of.
class CMultiresolutionCreator : public C3DObjectCreator {
public:
    using CMap = std::unordered_map<const C3DBaseObject*, CRef<CMultiresolutionObject>>;
    explicit CMultiresolutionCreator(const CMap& objects) : m_objects(objects) {}

    C3DBaseObject* GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) override;

private:
    const CMap& m_objects;
};
