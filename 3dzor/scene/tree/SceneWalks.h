#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/containers/Walk.h"

// The parts of a scene as ranges: `for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON))`. They refer to
// what they are given, which has to outlive the loop.
//
// The loop's body may change the scene. It must not remove what comes next, which the walk knows already: a node may go
// if it has none below it that the walk would meet. `C3DScene::RemoveNode` with a position removes whole subtrees.

/// What a walk meets: a node with the object that it carries.
template <class Object> struct CNodeWithObject {
    C3DSceneNode* node;
    Object* object;

    explicit operator bool() const { return node != nullptr; }
};

/// See `C3DScene::GetFirstNode`.
template <class Object = C3DBaseObject>
auto WalkNodes(const C3DScene& scene, unsigned kinds = OBJECT_ALL, unsigned flags = 0,
               const C3DSceneNode* start = nullptr) {
    return CWalk([&scene, position = scene.GetFirstNode(kinds, flags, start)]() mutable {
        CNodeWithObject<Object> met;
        met.node = scene.GetNextNode(met.object, position);
        return met;
    });
}

inline auto WalkGeometry(const C3DScene& scene, unsigned kinds = OBJECT_GEOMETRY, unsigned flags = 0,
                         const C3DSceneNode* start = nullptr) {
    return WalkNodes<C3DGeomObject>(scene, kinds, flags, start);
}

inline auto WalkMaterials(const C3DScene& scene) {
    return CWalk([&scene, position = scene.GetFirstMaterial()]() mutable {
        return position == CMaterials::kEnd ? nullptr : scene.GetNextMaterial(position);
    });
}

/// Those that the object's faces show. The loop's body may change the faces.
inline std::vector<C3DMaterial*> WalkMaterials(const C3DScene& scene, const C3DGeomObject& object) {
    std::vector<C3DMaterial*> shown;
    if (const auto* faceCounts = object.GetMaterialsHashMap())
        for (const auto& [id, faceCount] : *faceCounts)
            if (C3DMaterial* material = scene.GetMaterialByID(id)) shown.push_back(material);
    return shown;
}

/// The textures that the material has.
inline auto WalkMaps(const C3DMaterial& material) {
    return CWalk([&material, type = int(MAP_DIFFUSE)]() mutable {
        CMaterialMap* map = nullptr;
        while (!map && type <= MAP_BUMP) map = material.GetMaterialMap(MapType(type++));
        return map;
    });
}
