#pragma once

#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/levels/SceneShares.h"

#include <unordered_map>

template <class Object> struct TSceneEntry {
    Object* object;
    C3DSceneNode* node; ///< the first that shows it, a hidden one only if all are
    int instances;      ///< nodes that show it
};

/// The objects of a class in a scene, each once, in the scene's order; none without a scene. Calls visit(index, node)
/// for every node that shows one.
template <class Object, class Visitor>
std::vector<TSceneEntry<Object>> FindObjects(const C3DScene* scene, Visitor visit) {
    std::vector<TSceneEntry<Object>> objects;
    std::unordered_map<const Object*, size_t> known;
    if (!scene) return objects;
    for (const auto& [node, geom] : WalkGeometry(*scene)) {
        auto* const object = dynamic_cast<Object*>(geom);
        if (!object) continue;
        const auto [entry, isNew] = known.try_emplace(object, objects.size());
        if (isNew) objects.push_back({object, node, 0});
        TSceneEntry<Object>& found = objects[entry->second];
        if (found.node->IsFlagSet(NODE_HIDDEN) && !node->IsFlagSet(NODE_HIDDEN)) found.node = node;
        ++found.instances;
        visit(entry->second, node);
    }
    return objects;
}
template <class Object> std::vector<TSceneEntry<Object>> FindObjects(const C3DScene* scene) {
    return FindObjects<Object>(scene, [](size_t, const C3DSceneNode*) {});
}

/// The same objects as they stand in the scene, still without their curves.
template <class Object> std::vector<CSceneMember> FindMembers(const C3DScene* scene) {
    std::vector<CSceneMember> members;
    CNodeTransforms transforms(0, true);
    FindObjects<Object>(scene, [&](size_t index, const C3DSceneNode* node) {
        if (index == members.size()) members.emplace_back();
        ++members[index].instances;
        members[index].weight += CSceneMember::GetWeight(transforms.GetNodeTM(node));
    });
    return members;
}
