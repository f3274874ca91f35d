/*
 * Tests nodes by their flags, or by the materials of their object, and faces by their material.
 */
#include "3dzor/scene/tree/Filter.h"

#include "3dzor/mesh/faces/3DFace.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/SceneNode.h"

bool C3DFilter::ProcessNode(unsigned flags, const C3DSceneNode* node) {
    if (flags & FILTER_SKIP_EMPTY && node->GetBaseObject() && node->GetBaseObject()->IsFlagSet(OBJECT_EMPTY))
        return false;
    if (flags & FILTER_SKIP_HIDDEN && node->IsFlagSet(NODE_HIDDEN)) return false;
    return !(flags & FILTER_ONLY_SELECTED) || node->IsFlagSet(NODE_SELECTED);
}

// Replaces the flag test. Nodes without a geometric object or a material map are rejected, and
// `keep` has no say: with false, too, the object must use the material.
bool C3DFilterByMaterial::ProcessNode(const C3DSceneNode* node) const {
    const C3DGeomObject* geom = node->GetGeomObject();
    const auto* materials = geom ? geom->GetMaterialsHashMap(true) : nullptr;
    return materials && materials->IsFound(m_material);
}

bool C3DFilterByMaterial::ProcessFace(const C3DBaseObject*, const C3DFace* face) const {
    return (face->GetMaterialID() == m_material) == m_keep;
}
