#pragma once

#include "3dzor/scene/objects/BaseObject.h"
#include "zortools/foundation/containers/HashTable.h"

#include <memory>

class C3DFilter;
class C3DScene;
class C3DSceneNode;

/// A place in a depth-first walk over a scene's nodes, made by `C3DScene::GetFirstNode`. False when the walk is over.
class C3DNodePos {
public:
    C3DNodePos() = default;

    explicit operator bool() const { return m_node != nullptr; }

    /// The walk goes on with the nodes that the filter takes; the current one is tested too.
    void SetFilter(const C3DFilter* filter);
    /// In a walk that visits shared objects once: whether one was met, and to mark one as met.
    bool CheckObjectID(uint32_t id) const { return m_visited && m_visited->IsFound(id); }
    void AddObjectID(uint32_t id);

private:
    friend class C3DScene;

    void Advance();
    bool Accepts(const C3DSceneNode* node) const;

    const C3DFilter* m_filter = nullptr;
    unsigned m_kinds = OBJECT_ALL;
    bool m_last = false; // the current node is the only one left
    C3DSceneNode* m_node = nullptr;
    const C3DSceneNode* m_limit = nullptr;
    std::shared_ptr<CHashTable<uint32_t>> m_visited; // ids of shared objects; one set for all copies of the place
};
