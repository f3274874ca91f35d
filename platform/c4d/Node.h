#pragma once

#include "platform/c4d/Token.h"
#include "platform/c4d/Types.h"

#include <vector>

namespace c4d {

class Document;
class Node;

/// The lists that nodes hold. Children of the document are its top objects.
enum ListKind { CHILDREN, TAGS, MATERIALS, SHADERS, DEFORMED_CACHE, GENERATOR_CACHE, LIST_KINDS };

/// The document, an object, a tag, a material or a shader: a view of its chunk, which reads and changes the tokens in
/// place. Nodes live as long as their document.
class Node {
public:
    /// For the document alone; takes in the nodes of the chunk's lists too.
    Node(Document& document, Token& chunk, Node* parent);
    Node(const Node&) = delete;

    Token& GetChunk() const { return m_chunk; }
    int32_t GetType() const { return m_type; }
    /// Gives the node another chunk id and type; links to it stay.
    void SetType(int32_t chunkId, int32_t type, std::wstring_view typeName);
    /// In the language of whoever made the file; may be empty, as the name may.
    std::wstring GetTypeName() const;
    std::wstring GetName() const;
    void SetName(std::wstring_view name);
    /// Whether the object makes polygons of parameters or of other objects, or is the input of one that does.
    bool IsGeneratorOrInput() const;

    /// For the objects of a cache the object that owns it; null for top objects and materials.
    Node* GetParent() const { return m_parent; }
    const std::vector<Node*>& GetList(ListKind kind) const { return m_lists[kind]; }
    /// The first tag of a type, or null.
    Node* FindTag(int32_t type) const;
    /// Adds a new node at the end of a list that is no cache.
    Node& Append(ListKind kind, int32_t chunkId, std::wstring_view name = {});
    /// The tags must not be used afterwards.
    void RemoveTags(const std::vector<Node*>& tags);

    /// An empty token, which reads as zero, for a parameter that the node lacks.
    const Token& Get(int32_t key) const;
    bool Has(int32_t key) const { return FindParameter(key); }
    /// `type` is needed for a chunk; other values tell their own.
    void Set(int32_t key, Token value, int32_t type = 0);
    /// Of the keys first to last.
    void RemoveParameters(int32_t first, int32_t last);

    /// The node that a link leads to; null for none.
    Node* Follow(const Token& link) const;
    /// A link to this node.
    Token MakeLink();
    /// Saves memory when a new node is complete with its children: from now on it can only be linked to.
    void Pack();

private:
    void TakeList(ListKind kind, Token* list);
    void TakeCaches();
    Token* GetParameters() const { return m_head ? m_head->Find(CHUNK_PARAMETERS) : nullptr; }
    Token* FindParameter(int32_t key) const;
    Token* FindMark() const;

    Document& m_document;
    Token& m_chunk;
    Token* m_head; // null in a damaged node
    Node* m_parent;
    int32_t m_type;
    std::array<std::vector<Node*>, LIST_KINDS> m_lists;
};

/// The chunk of parameters, without any.
Token EmptyParameters();

}
