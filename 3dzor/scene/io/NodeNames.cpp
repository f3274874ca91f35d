/*
 * Collects nodes and wanted names side by side, has GetUniqueNames settle the clashes in one go,
 * and pairs them up again by index.
 */
#include "3dzor/scene/io/NodeNames.h"

#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/text/StringTools.h"

std::unordered_map<const C3DSceneNode*, CString>
GetUniqueNodeNames(const C3DScene& scene, CHashTable<CString>& used,
                   const std::function<CString(const C3DSceneNode&)>& getWanted, int maxLength, bool noDash) {
    std::vector<const C3DSceneNode*> nodes;
    std::vector<CString> names;
    for (const unsigned kinds : {unsigned(OBJECT_GEOMETRY), unsigned(OBJECT_ALL & ~OBJECT_GEOMETRY)})
        for (const auto& [node, object] : WalkNodes(scene, kinds)) {
            nodes.push_back(node);
            names.push_back(getWanted(*node));
        }
    // The answer must keep the order and number of the names, since the loop below matches them to
    // nodes by index.
    names = GetUniqueNames(used, std::move(names), maxLength, noDash);
    std::unordered_map<const C3DSceneNode*, CString> nameOfNode;
    for (size_t i = 0; i < nodes.size(); i++) nameOfNode.emplace(nodes[i], std::move(names[i]));
    return nameOfNode;
}
