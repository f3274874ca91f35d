/*
 * Gives access to one object, tag, material or shader by way of its chunk in the document's
 * tokens. Building a node reads its type, registers its mark and builds the nodes in its lists, so
 * a whole tree arises from the root. Changes go straight into the tokens, and those that touch the
 * lists of nodes must keep both in step. The document owns the nodes; the lists hold plain
 * pointers.
 */
#include "platform/c4d/Node.h"

#include "platform/c4d/Document.h"

#include <unordered_set>

namespace c4d {
namespace {

constexpr int32_t kGeneratorBit = 0x200;

/// The chunk around a node's list; 0 when the list lies in the node itself.
int32_t GetHolderId(ListKind kind, const Token& owner) {
    switch (kind) {
    case TAGS: return CHUNK_TAGS;
    case MATERIALS: return CHUNK_MATERIALS;
    case SHADERS: return CHUNK_SHADERS;
    default: return owner.id == CHUNK_DOCUMENT ? CHUNK_OBJECTS : 0;
    }
}

/// A missing chunk is made where files have it: children before tags, and both before the placement.
Token& FindOrAdd(Token& owner, int32_t id) {
    // The type chunk must also come before the children's list. When none of these chunks is
    // there, the new one goes to the end.
    if (Token* found = owner.Find(id)) return *found;
    const auto place = std::ranges::find_if(owner.items, [&](const Token& item) {
        return item.IsChunk(CHUNK_TAGS) || item.IsChunk(CHUNK_PLACEMENT) ||
               (id == CHUNK_TYPE && item.IsChunk(CHUNK_LIST));
    });
    return *owner.items.insert(place, Chunk(id));
}

int32_t GetParameterType(const Token& value) {
    constexpr int32_t kLinkType = 133;
    return value.kind == Token::BLOCK ? kLinkType : value.kind; // the others are numbered as their tokens
}

/// Calls visit(key, value) with the places of each parameter until it returns true. The type lies between them.
template <class Visit> void VisitParameters(Token* parameters, const Visit& visit) {
    // One leading item comes first, then triples of key, type and value. An incomplete triple at
    // the end is ignored: 8 items give (8 - 1) / 3 = 2 parameters.
    if (!parameters || parameters->items.empty()) return;
    auto next = std::next(parameters->items.begin());
    for (size_t left = (parameters->items.size() - 1) / 3; left > 0; left--) {
        const auto key = next;
        // Moves on before the visit, so that the visitor may erase the triple it is given.
        std::advance(next, 3);
        if (visit(key, std::prev(next))) return;
    }
}

// Lists can lie within lists, which `TakeList` flattens; the chunks to remove may therefore be at
// any depth. They are told apart by address.
void RemoveFromList(Token& list, const std::unordered_set<const Token*>& chunks) {
    list.items.remove_if([&](const Token& item) { return chunks.contains(&item); });
    for (Token& item : list.items)
        if (item.IsChunk(CHUNK_LIST)) RemoveFromList(item, chunks);
}

}

Token EmptyParameters() { return Chunk(CHUNK_PARAMETERS, 1, Int(-1)); }

Node::Node(Document& document, Token& chunk, Node* parent)
    : m_document(document), m_chunk(chunk), m_head(chunk.Find(CHUNK_HEAD)), m_parent(parent), m_type(chunk.id) {
    // The type chunk, where there is one, outranks the id of the chunk.
    if (const Token* type = chunk.Find(CHUNK_TYPE)) m_type = type->GetValue(Token::INT).GetInt();
    // Before the inner nodes are built, so that an outer node wins when marks repeat.
    if (const Token* mark = FindMark()) document.Register(*mark, *this);
    for (const ListKind kind : {CHILDREN, TAGS, MATERIALS, SHADERS}) {
        const int32_t holderId = GetHolderId(kind, chunk);
        if (Token* holder = holderId ? chunk.Find(holderId) : &chunk) TakeList(kind, holder->Find(CHUNK_LIST));
    }
    if (m_type != TYPE_SPLINE) TakeCaches(); // that of a spline is no spline
}

// Nested lists add to the same list of the node. Chunks without a head are no nodes and stay
// untouched in the tokens. Nodes directly under the document get no parent.
void Node::TakeList(ListKind kind, Token* list) {
    if (!list) return;
    for (Token& item : list->items) {
        if (item.IsChunk(CHUNK_LIST))
            TakeList(kind, &item);
        else if (item.kind == Token::CHUNK && item.Find(CHUNK_HEAD))
            m_lists[kind].push_back(&m_document.AddNode(item, m_chunk.id == CHUNK_DOCUMENT ? nullptr : this));
    }
}

// The number of switches passed tells the caches apart: after matrix, bool, cache, bool, cache the
// first is met at 1 and is the deformed one, the second at 2 and is the generator's.
void Node::TakeCaches() {
    Token* placement = m_chunk.Find(CHUNK_PLACEMENT);
    if (!placement) return;
    int switches = 0; // behind the last matrix: each announces one cache
    for (Token& item : placement->items) {
        if (item.kind == Token::MATRIX) switches = 0;
        if (item.kind == Token::BOOL) switches++;
        if (item.IsChunk(CHUNK_CACHE))
            TakeList(switches == 1 ? DEFORMED_CACHE : GENERATOR_CACHE, item.Find(CHUNK_LIST));
    }
}

void Node::SetType(int32_t chunkId, int32_t type, std::wstring_view typeName) {
    m_chunk.id = chunkId;
    // `m_type` was read when the node was built and would otherwise keep the old type.
    m_type = type;
    FindOrAdd(m_chunk, CHUNK_TYPE) = Chunk(CHUNK_TYPE, 0, Int(type), Int(0), Text(typeName));
}

std::wstring Node::GetTypeName() const {
    const Token* type = m_chunk.Find(CHUNK_TYPE);
    return type ? type->GetValue(Token::STRING).GetText() : std::wstring();
}

std::wstring Node::GetName() const {
    const std::wstring name = m_head ? m_head->GetValue(Token::STRING).GetText() : std::wstring();
    // A material may have its name in a chunk of its own; it is used only when the head has none.
    const Token* ofMaterial = name.empty() ? m_chunk.Find(CHUNK_MATERIAL_NAME) : nullptr;
    return ofMaterial ? ofMaterial->GetValue(Token::STRING).GetText() : name;
}

void Node::SetName(std::wstring_view name) {
    if (Token* text = m_head ? m_head->FindValue(Token::STRING) : nullptr) *text = Text(name);
}

bool Node::IsGeneratorOrInput() const { return m_head && m_head->GetValue(Token::INT).GetInt() & kGeneratorBit; }

Node* Node::FindTag(int32_t type) const {
    const auto found = std::ranges::find(m_lists[TAGS], type, &Node::GetType);
    return found == m_lists[TAGS].end() ? nullptr : *found;
}

// Makes the holder and the list when they are missing, adds a chunk and builds a node on it. The
// node goes into `m_lists` too, since these are filled only during construction.
Node& Node::Append(ListKind kind, int32_t chunkId, std::wstring_view name) {
    const int32_t holderId = GetHolderId(kind, m_chunk);
    Token& list = FindOrAdd(holderId ? FindOrAdd(m_chunk, holderId) : m_chunk, CHUNK_LIST);
    list.Add(m_document.MakeNodeChunk(chunkId, name));
    return *m_lists[kind].emplace_back(
        &m_document.AddNode(list.items.back(), m_chunk.id == CHUNK_DOCUMENT ? nullptr : this));
}

// The tags must belong to this node, for the last line takes its chunk of tags for granted. Their
// `Node` objects stay in the document, but their chunks are destroyed, so they must not be used
// afterwards.
void Node::RemoveTags(const std::vector<Node*>& tags) {
    if (tags.empty()) return;
    std::unordered_set<const Token*> chunks;
    for (const Node* tag : tags) chunks.insert(&tag->m_chunk);
    std::erase_if(m_lists[TAGS], [&](const Node* tag) { return chunks.contains(&tag->m_chunk); });
    // Goes through the inner nodes as well, and must run before the chunks are erased, because the
    // marks are read from them.
    const auto forget = [&](const auto& self, const Node& node) -> void {
        if (const Token* mark = node.FindMark()) m_document.Unregister(*mark, node);
        for (const auto& list : node.m_lists)
            for (const Node* inner : list) self(self, *inner);
    };
    for (const Node* tag : tags) forget(forget, *tag);
    RemoveFromList(*m_chunk.Find(CHUNK_TAGS)->Find(CHUNK_LIST), chunks);
}

Token* Node::FindParameter(int32_t key) const {
    Token* found = nullptr;
    VisitParameters(GetParameters(), [&](auto each, auto value) {
        if (each->GetInt() == key) found = &*value;
        return found != nullptr;
    });
    return found;
}

// A missing parameter gives a shared empty token, so the result can be asked for a value without a
// test.
const Token& Node::Get(int32_t key) const {
    static const Token none;
    const Token* value = FindParameter(key);
    return value ? *value : none;
}

// The new parameter goes to the end, after all with the same key are gone. `value` is a copy and
// so survives even if it came from the parameter being replaced. Without a chunk of parameters
// nothing is stored.
void Node::Set(int32_t key, Token value, int32_t type) {
    RemoveParameters(key, key);
    if (type == 0) type = GetParameterType(value);
    if (Token* parameters = GetParameters()) parameters->Add(Int(key), Int(type), std::move(value));
}

void Node::RemoveParameters(int32_t first, int32_t last) {
    Token* parameters = GetParameters();
    VisitParameters(parameters, [&](auto key, auto value) {
        // Both bounds are included; returning false keeps the search going, so repeated keys go
        // too.
        if (key->GetInt() >= first && key->GetInt() <= last) parameters->items.erase(key, std::next(value));
        return false;
    });
}

// Only the first block of the head is looked at; in a head without a mark this can be another
// block, which `IsMark` refuses.
Token* Node::FindMark() const {
    Token* block = m_head ? m_head->FindValue(Token::BLOCK) : nullptr;
    return block && Document::IsMark(*block) ? block : nullptr;
}

Node* Node::Follow(const Token& link) const { return m_document.Follow(link); }

// May change the node: one without a mark gets one now, is registered, and can then be followed.
// Without a head, or a byte in it, the link leads nowhere.
Token Node::MakeLink() {
    Token* mark = FindMark();
    if (!mark && m_head) {
        // The mark stands behind the byte that announces it.
        const auto announcer = std::ranges::find(m_head->items, Token::BYTE, &Token::kind);
        if (announcer != m_head->items.end()) {
            *announcer = Bool(true, Token::BYTE);
            mark = &*m_head->items.insert(std::next(announcer), m_document.MakeMark());
            m_document.Register(*mark, *this);
        }
    }
    return Document::MakeLink(mark);
}

// The predicates single out the tokens that are still pointed at: the head, the lists with the
// chunks of inner nodes, and the mark. Afterwards `m_lists` is empty, so children and tags can no
// longer be reached through this node.
void Node::Pack() {
    const Token* mark = FindMark();
    PackItems(m_chunk, [&](const Token& item) { return &item == m_head || item.IsChunk(CHUNK_LIST); });
    if (m_head) PackItems(*m_head, [&](const Token& item) { return &item == mark; });
    m_lists = {};
}

}
