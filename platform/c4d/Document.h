#pragma once

#include "platform/c4d/Node.h"

#include <memory>
#include <random>
#include <unordered_map>

/// Reads and writes Cinema 4D files. Generators and deformers are not evaluated.
namespace c4d {

struct UnitScale {
    double scale = 1;
    int32_t unit = 0; ///< 1 to 10: km, m, cm, mm, micrometre, nanometre, mile, yard, foot, inch
};

/// All tokens of a file, and the nodes among them.
class Document {
public:
    /// Without objects and materials.
    static std::unique_ptr<Document> Create();
    static bool IsDocument(std::string_view bytes);
    /// Null for a damaged file; `faultAt` then tells the byte.
    static std::unique_ptr<Document> Load(std::string_view bytes, size_t& faultAt);
    /// The file. What was not changed since Load has the same bytes.
    std::string Save() const;
    /// A document that can be changed apart from this one, which nobody has changed since Load. `copyOfNode` receives
    /// all nodes.
    std::unique_ptr<Document> Copy(std::unordered_map<const Node*, Node*>& copyOfNode) const;

    /// Holds the top objects and the materials.
    Node& GetRoot() const { return *m_root; }
    bool IsSavedWithCaches() const;
    /// Not so in files of release 11, whose reals and arrays have other shapes than those we write, nor where stored
    /// caches would go on showing the old meshes.
    bool CanChangeMeshes() const;

    UnitScale GetUnitScale() const;
    void SetUnitScale(const UnitScale& unitScale);

private:
    friend class Node;
    Document() = default;
    /// False when the tokens hold no document.
    bool TakeNodes();

    Node& AddNode(Token& chunk, Node* parent);
    Token MakeNodeChunk(int32_t id, std::wstring_view name);
    Token MakeSettings();

    // A link holds the eight bytes of the mark of the node that it leads to.
    static bool IsMark(const Token& block);
    static Token MakeLink(const Token* mark);
    Token MakeMark();
    void Register(const Token& mark, Node& node);
    void Unregister(const Token& mark, const Node& node);
    Node* Follow(const Token& link) const;

    std::string m_header;
    Token m_tokens;
    std::vector<std::unique_ptr<Node>> m_nodes;
    Node* m_root = nullptr;
    std::unordered_map<std::string, Node*> m_nodeOfMark;
    std::mt19937_64 m_random; // never seeded: the same scene gives the same file
};

}
