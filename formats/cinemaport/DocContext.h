#pragma once

#include "platform/c4d/Document.h"
#include "platform/core/Numbers.h"
#include "platform/core/Text.h"

#include <unordered_map>

/// In the custom data of a node: the document's object that its mesh or curve was made from.
constexpr uint32_t kSourceObjectKey = "pc4d"_4cc;
/// In the custom data of a weight channel: the name of its vertex map.
constexpr uint32_t kMapNameKey = "VMNM"_4cc;

/// A document, and what ties it to a scene.
struct CinemaDocContext {
    std::unique_ptr<c4d::Document> document;
    CString fileName{}; ///< of the file that the document was read from
    /// The material that a scene's material was made from, or was written as.
    std::unordered_map<unsigned, c4d::Node*> materialOfId{};
    /// The material of a texture tag, and the channel of a tag with texture coordinates or weights.
    std::unordered_map<const c4d::Node*, unsigned> idOfTag{};

    /// What nodes name by kSourceObjectKey, and whether such a node was hidden when it was read. One that came in from
    /// another scene names none of these.
    std::unordered_map<const void*, bool> sourceObjects{};

    /// In a copy: its nodes, by those that it was made from.
    std::unordered_map<const c4d::Node*, c4d::Node*> copyOfNode{};
    /// With a document that can be changed; this one serves the next save.
    CinemaDocContext Copy() const;
};
