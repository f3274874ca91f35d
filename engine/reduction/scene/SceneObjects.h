#pragma once

#include "3dzor/scene/tree/NodeTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/levels/SceneShares.h"

#include <algorithm>
#include <unordered_map>

template <class Object> struct TSceneEntry {
    Object* object;
    C3DSceneNode* node; ///< the first that shows it, a hidden one only if all are
    int instances;      ///< nodes that count for it
};

/// The objects of a class in a scene, each once, in the scene's order; none without a scene. Calls visit(index, node)
/// for every node that counts: with the hidden ones, or only those that are not.
template <class Object, class Visitor>
std::vector<TSceneEntry<Object>> FindObjects(const C3DScene* scene, bool withHidden, Visitor visit) {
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
        if (node->IsFlagSet(NODE_HIDDEN) && !withHidden) continue;
        ++found.instances;
        visit(entry->second, node);
    }
    return objects;
}
template <class Object> std::vector<TSceneEntry<Object>> FindObjects(const C3DScene* scene, bool withHidden = true) {
    return FindObjects<Object>(scene, withHidden, [](size_t, const C3DSceneNode*) {});
}

/// The same objects as they stand in the scene, still without their curves.
template <class Object> std::vector<CSceneMember> FindMembers(const C3DScene* scene, bool withHidden) {
    std::vector<CSceneMember> members;
    CNodeTransforms transforms(0, true);
    const auto objects = FindObjects<Object>(scene, withHidden, [&](size_t index, const C3DSceneNode* node) {
        members.resize(std::max(members.size(), index + 1));
        ++members[index].instances;
        members[index].weight += CSceneMember::GetWeight(transforms.GetNodeTM(node));
    });
    members.resize(objects.size());
    return members;
}
