/*
 * Holds a file as a tree of tokens and lays nodes over it that refer to their chunks in place.
 * Loading reads the tokens and then builds the nodes from the document chunk down; creating
 * assembles that chunk first and goes the same way. Saving writes the header and the tokens, so a
 * change counts only once it is in the tokens. Links between nodes run through one map from marks
 * to nodes, which nodes enter when they are built.
 */
#include "platform/c4d/Document.h"

#include "platform/core/Lookup.h"

namespace c4d {
namespace {

constexpr std::string_view kSignature = "QC4DC4D6", kOldSignature = "XC4DC4D6";
// Signature, format number and a zero byte, as `Create` writes them: 8 + 5 = 13 bytes. The old
// form has the signature alone.
constexpr size_t kHeaderSize = kSignature.size() + 5;
constexpr int32_t kWrittenFormat = 13000, kWrittenRelease = 17050;
constexpr int32_t kUnitScaleType = 200000275;

constexpr std::string_view kMarkStart = "agoal1", kLinkStart = "alias2";
constexpr size_t kMarkSize = 8;

Token Block(std::string_view start) { return {.kind = Token::BLOCK, .bytes = std::string(start)}; }
// Serves marks and links alike only because both starts have six characters.
std::string GetKey(const Token& markOrLink) { return markOrLink.bytes.substr(kMarkStart.size()); }

// A valid block has 6 + 8 = 14 bytes and a key that is not all zeros; such zeros stand for a link
// that leads nowhere.
bool IsBlockOf(const Token& block, std::string_view start) {
    return block.kind == Token::BLOCK && block.bytes.size() == start.size() + kMarkSize &&
           block.bytes.starts_with(start) && block.bytes.find_first_not_of('\0', start.size()) != std::string::npos;
}

/// A bool for each 'T' or 'F'.
Token& AddSwitches(Token& chunk, std::string_view switches) {
    for (const char each : switches) chunk.Add(Bool(each == 'T'));
    return chunk;
}

Token MakeTimeSettings() {
    Token chunk = Chunk(CHUNK_TIME_SETTINGS, 4, Int(0), Int(30), Time(0, 1), Time(3, 1), Time(0, 1), Time(3, 1));
    AddSwitches(chunk, "TTTT").Add(Real(1));
    return AddSwitches(chunk, "FFF");
}

}

std::unique_ptr<Document> Document::Create() {
    std::unique_ptr<Document> document(new Document);
    document->m_header = std::string(kSignature) + Int(kWrittenFormat).bytes + '\0';
    Token chunk = document->MakeNodeChunk(CHUNK_DOCUMENT, {});
    // Both switches are off, so `IsSavedWithCaches` is false for a new document.
    chunk.items.push_front(Chunk(CHUNK_RELEASE, 2, Int(kWrittenRelease), Bool(false), Bool(false)));
    chunk.Add(Chunk(CHUNK_LIST));
    // `Node::Append` later finds the holders of objects and materials here, each with its empty
    // list.
    for (const int32_t id :
         {CHUNK_MATERIALS, CHUNK_OBJECTS, CHUNK_RENDER_SETTINGS, CHUNK_VIEWS, CHUNK_FURTHER_SETTINGS})
        chunk.Add(Chunk(id, 0, Chunk(CHUNK_LIST)));
    chunk.Add(MakeTimeSettings(), document->MakeSettings());
    // The chunk must lie in `m_tokens` before the node is built, for nodes keep references to
    // their tokens.
    document->m_root = &document->AddNode(document->m_tokens.Add(std::move(chunk)).items.back(), nullptr);
    return document;
}

/// The state of the editor, with the values of a new document; what they mean is not known.
Token Document::MakeSettings() {
    const Token noFile = Text({}, Token::FILE_NAME), zero = Value(Vector());
    Token chunk = Chunk(CHUNK_DOCUMENT, 14, Time(0, 1), Int(11), Int(12574));
    AddSwitches(chunk, "TTTFTTTFTTTFTTTF");
    AddSwitches(chunk, std::string(16, 'F')).Add(noFile, Bool(false), Int(0), noFile, Int(0));
    chunk.Add(Int(7), EmptyParameters(), zero, zero, zero, MakeNodeChunk(0, {}).Add(Chunk(CHUNK_LIST)));
    chunk.Add(Bool(false), Int(0), Int(0), Real(0.5), Real(0.5), Bool(false), Bool(false), Int(0), Bool(false));
    chunk.Add(EmptyParameters(), Int(200000088), Int(1));
    AddSwitches(chunk, "FFTFTFFFFFFF").Add(EmptyParameters(), Int(1));
    return AddSwitches(chunk, "FTF");
}

bool Document::IsDocument(std::string_view bytes) {
    return bytes.starts_with(kSignature) || bytes.starts_with(kOldSignature);
}

// `faultAt` stays 0 when the signature is unknown. Otherwise it receives the position where
// reading stopped, also after success, so only the null result tells of a failure.
std::unique_ptr<Document> Document::Load(std::string_view bytes, size_t& faultAt) {
    faultAt = 0;
    if (!IsDocument(bytes)) return nullptr;
    const bool isOld = bytes.starts_with(kOldSignature);
    std::unique_ptr<Document> document(new Document);
    CByteReader in(bytes, std::endian::big);
    document->m_header = in.Text(isOld ? kOldSignature.size() : kHeaderSize);
    // Reals take 4 bytes in the old form and 8 in the new one.
    const bool isWhole = ReadTokens(in, isOld ? sizeof(float) : sizeof(double), document->m_tokens);
    faultAt = in.Position();
    return isWhole && document->TakeNodes() ? std::move(document) : nullptr;
}

// The constructor of the root node builds all nodes below it.
bool Document::TakeNodes() {
    Token* chunk = m_tokens.Find(CHUNK_DOCUMENT);
    if (chunk) m_root = &AddNode(*chunk, nullptr);
    return chunk;
}

std::string Document::Save() const {
    std::string bytes = m_header;
    WriteTokens(m_tokens, bytes);
    return bytes;
}

// Pairs the nodes by their index, which works only while `m_nodes` is in the order in which the
// tokens are walked. `Append` puts new nodes last wherever their chunk lies, and `RemoveTags`
// leaves nodes without a chunk behind; after either the pairs would be wrong or `at` would throw.
std::unique_ptr<Document> Document::Copy(std::unordered_map<const Node*, Node*>& copyOfNode) const {
    std::unique_ptr<Document> copy(new Document);
    copy->m_header = m_header;
    copy->m_tokens = m_tokens;
    copy->TakeNodes(); // in the same order
    for (size_t i = 0; i < m_nodes.size(); i++) copyOfNode[m_nodes[i].get()] = copy->m_nodes.at(i).get();
    return copy;
}

bool Document::IsSavedWithCaches() const {
    const Token* release = m_root->GetChunk().Find(CHUNK_RELEASE);
    return release && release->GetValue(Token::BOOL).GetInt();
}

// A node does not take the caches of a spline, so these don't count here.
bool Document::CanChangeMeshes() const {
    return m_header.starts_with(kSignature) && !IsSavedWithCaches() &&
           std::ranges::all_of(m_nodes, [](const auto& node) {
               return node->GetList(DEFORMED_CACHE).empty() && node->GetList(GENERATOR_CACHE).empty();
           });
}

UnitScale Document::GetUnitScale() const {
    const Token& value = m_root->Get(DOCUMENT_UNIT);
    // A document without this parameter gets the defaults, scale 1 and unit 0.
    if (!value.FindValue(Token::REAL)) return {};
    return {value.GetValue(Token::REAL).GetReal(), value.GetValue(Token::INT).GetInt()};
}

void Document::SetUnitScale(const UnitScale& unitScale) {
    // The type is given because `Set` would otherwise derive it from the kind of token, here a
    // chunk.
    m_root->Set(DOCUMENT_UNIT, Chunk(0, 0, Real(unitScale.scale), Int(unitScale.unit)), kUnitScaleType);
}

// The constructor adds the inner nodes before this one is stored, so after a load children stand
// before their parents and the root is last.
Node& Document::AddNode(Token& chunk, Node* parent) {
    auto node = std::make_unique<Node>(*this, chunk, parent);
    return *m_nodes.emplace_back(std::move(node));
}

// The byte before the mark announces it; `Node::MakeLink` relies on that order. The mark becomes
// known to the document only when a node is built on the chunk.
Token Document::MakeNodeChunk(int32_t id, std::wstring_view name) {
    const Token present = Bool(true, Token::BYTE);
    Token identity = Block({});
    identity.Put(m_random());
    identity.Put(m_random());
    return Chunk(id, 0,
                 Chunk(CHUNK_HEAD, 8, Int(0), Int(0), EmptyParameters(), present, MakeMark(), Text(name), Int(0),
                       Int(1), Int(0), MakeLink(nullptr), present, identity, Bool(false), Int(1), Int(0)),
                 Chunk(CHUNK_HEAD_EXTRA, 2, Int(4), Int(0), Int(0), Int(0), Int(0), Bool(false, Token::BYTE)));
}

bool Document::IsMark(const Token& block) { return IsBlockOf(block, kMarkStart); }

Token Document::MakeLink(const Token* mark) {
    return Block(std::string(kLinkStart) + (mark ? GetKey(*mark) : std::string(kMarkSize, '\0')));
}

// Draws again when the key is all zeros or already taken, also by a node that has been removed.
Token Document::MakeMark() {
    for (;;) {
        Token mark = Block(kMarkStart);
        mark.Put(m_random());
        if (IsMark(mark) && !m_nodeOfMark.contains(GetKey(mark))) return mark;
    }
}

// When several nodes bear the same mark, the first one keeps it and links lead there.
void Document::Register(const Token& mark, Node& node) { m_nodeOfMark.try_emplace(GetKey(mark), &node); }

void Document::Unregister(const Token& mark, const Node& node) {
    Node** const known = FindValue(m_nodeOfMark, GetKey(mark));
    // A later node with the same mark was never entered, so its removal must not cut the links to
    // the first.
    if (known && *known == &node) *known = nullptr; // stays taken: old links remain
}

// Null for a block that is no link, for an unknown key and for a removed node.
Node* Document::Follow(const Token& link) const {
    return IsBlockOf(link, kLinkStart) ? GetValueOr(m_nodeOfMark, GetKey(link), nullptr) : nullptr;
}

}
