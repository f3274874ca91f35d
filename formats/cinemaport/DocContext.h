#pragma once

#include "platform/c4d/Document.h"
#include "platform/core/Numbers.h"

#include <unordered_map>

/// In the custom data of a node: the document's object that its mesh or curve was made from.
constexpr uint32_t kSourceObjectKey = "pc4d"_4cc;
/// In the custom data of a weight channel: the name of its vertex map.
constexpr uint32_t kMapNameKey = "VMNM"_4cc;

/// A document, and what ties it to a scene.
struct CinemaDocContext {
    std::unique_ptr<c4d::Document> document;
    /// The material that a scene's material was made from, or was written as.
    std::unordered_map<unsigned, c4d::Node*> materialOfId{};
    /// The material of a texture tag, and the channel of a tag with texture coordinates or weights.
    std::unordered_map<const c4d::Node*, unsigned> idOfTag{};

    struct CSource {
        bool isHidden = false;   ///< the node, when it was read
        bool isReplaced = false; ///< the document no longer has the mesh that was read
    };
    /// What nodes name by kSourceObjectKey. A node that came in from another scene names none of these.
    std::unordered_map<const void*, CSource> sourceObjects{};
};
