#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/containers/HashTable.h"

#include <functional>
#include <unordered_map>

class C3DScene;
class C3DSceneNode;

/// A name for every node that no other one has. Where several want the same, meshes come before groups, which many
/// readers name after what they hold. The other parameters are those of `GetUniqueNames`.
std::unordered_map<const C3DSceneNode*, CString>
GetUniqueNodeNames(const C3DScene& scene, CHashTable<CString>& used,
                   const std::function<CString(const C3DSceneNode&)>& getWanted, int maxLength, bool noDash);
