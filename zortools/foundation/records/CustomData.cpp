/*
 * Keeps a record of identified values in one byte block, m_block, as packed chunks: a head with
 * identifier, size and kind, then the value, without gaps. Lookups walk the block from its start
 * and trust the sizes in it, so it must consist of whole chunks; Adopt checks this for blocks that
 * are taken over, and the setters preserve it. A new value of the same size is written in place,
 * another size moves it to the end, and size zero removes it. Chunks handed around inside are
 * views into the block and do not survive a change to it. m_legacyMode says how values without a
 * kind, from older streams, are to be read.
 */
#include "zortools/foundation/records/CustomData.h"

#include "zortools/foundation/containers/HashMap.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <tuple>

namespace {

// Streams with either signature are read alike; only the first is written.
constexpr uint32_t kStreamSignature = "CUS5"_4cc, kOlderSignature = "CUS4"_4cc;
constexpr uint32_t kUntypedWideSignature = "CUSU"_4cc, kUntypedNarrowSignature = "CUST"_4cc;
constexpr uint32_t kUntyped = "    "_4cc;
constexpr uint32_t kWideText = "UNIC"_4cc, kNarrowText = "ANSI"_4cc;
constexpr uint32_t kWideTexts = "USTR"_4cc, kNarrowTexts = "ASTR"_4cc;
constexpr uint32_t kPointer = "PTR6"_4cc;
constexpr uint32_t kRecord = "CDA2"_4cc, kRecordWithHeader = "CDAT"_4cc;

// Twelve bytes that go into streams as they are, so order and widths are fixed. The kind stands
// last, right before the value, where ReplaceCustom overwrites it.
struct ChunkHead { // before each value
    uint32_t id;
    uint32_t size; // of the value
    uint32_t kind;
};

// Twenty bytes. Reading relies on version and legacyMode alone; the counts are only written.
struct StreamHead { // before the chunks of a stream
    uint16_t version = 1;
    uint16_t padding = 0;
    uint32_t chunkCount;
    uint32_t valueBytes;
    uint32_t legacyMode;
    uint32_t reserved = 0;
};

// Copied out because chunks are packed and a head may lie at any address. The caller makes sure
// that enough bytes follow the offset.
template <class Head> Head HeadAt(std::span<const std::byte> bytes, size_t offset = 0) {
    Head head;
    std::memcpy(&head, bytes.data() + offset, sizeof head);
    return head;
}

// True only when the chunks fill the block exactly; an empty block passes. A chunk with a 4 byte
// value takes 16 bytes, so a block of 20 leaves 4 over and fails.
bool AreChunks(std::span<const std::byte> block) {
    while (block.size() >= sizeof(ChunkHead)) {
        const size_t size = HeadAt<ChunkHead>(block).size;
        // Compared with what is left after the head, so a huge size cannot overflow a sum.
        if (size > block.size() - sizeof(ChunkHead)) return false;
        block = block.subspan(sizeof(ChunkHead) + size);
    }
    return block.empty();
}

/// An address means nothing outside the process: it becomes null, in nested records too.
void ForgetPointers(std::span<std::byte> block) {
    // A list of work in place of recursion, so that deeply nested records cannot exhaust the
    // stack.
    std::vector<std::span<std::byte>> records = {block};
    while (!records.empty()) {
        std::span<std::byte> rest = records.back();
        records.pop_back();
        // The walk below trusts the sizes, so a nested value that is not made of whole chunks is
        // left untouched.
        if (!AreChunks(rest)) continue;
        while (!rest.empty()) {
            const auto head = HeadAt<ChunkHead>(rest);
            const auto value = rest.subspan(sizeof head, head.size);
            // Only the bytes are cleared; the chunk keeps its size, and the block its layout.
            if (head.kind == kPointer) std::fill(value.begin(), value.end(), std::byte());
            if (head.kind == kRecord) records.push_back(value);
            rest = rest.subspan(sizeof head + head.size);
        }
    }
}

/// Zeros in the text stay.
std::wstring Decode(std::span<const std::byte> bytes, bool wide) {
    if (wide) {
        // An odd byte at the end is dropped: 5 bytes give 2 units.
        std::u16string units(bytes.size() / sizeof(char16_t), u'\0');
        std::memcpy(units.data(), bytes.data(), units.size() * sizeof(char16_t));
        return FromUtf16(units);
    }
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return FromNarrowText(text).Str();
}

template <class Text> Text UpToZero(const Text& text) { return text.substr(0, text.find(typename Text::value_type())); }

} // namespace

/// Collects the chunks of a record that is put together from several, in time linear in their number.
class CCustomData::CMerger {
public:
    // The chunks point into the record's block, so the record must stay unchanged until GetBlock
    // has been called.
    explicit CMerger(const CCustomData& record) {
        for (size_t at = 0; at < record.m_block.size();) {
            const Chunk chunk = record.ChunkAt(at);
            m_chunks.Insert(chunk.id, chunk);
            at += chunk.GetPackedSize();
        }
    }

    const Chunk* Find(uint32_t id) const { return m_chunks.Find(id); }

    /// In the place of a value of the same size, else at the end. An empty value removes the identifier.
    void Set(const Chunk& chunk) {
        Chunk* present = m_chunks.Find(chunk.id);
        // The same rule as in SetCustom, so a merge orders the values as single calls would.
        if (present && present->value.size() == chunk.value.size()) {
            *present = chunk;
            return;
        }
        m_chunks.Remove(chunk.id);
        if (!chunk.value.empty()) m_chunks.Insert(chunk.id, chunk);
    }

    /// The chunk list of streams that stored no kinds.
    void SetUntypedChunks(std::span<const std::byte> list) {
        // As long as ChunkHead, but the third field tells whether another chunk follows instead of
        // naming a kind.
        struct UntypedHead {
            uint32_t id;
            uint32_t size;
            uint32_t isFollowed;
        };
        constexpr size_t kPadding = 3; // after each value
        while (list.size() >= sizeof(UntypedHead)) {
            const auto head = HeadAt<UntypedHead>(list);
            list = list.subspan(sizeof head);
            // A list that is cut short ends here; the chunks before it are kept.
            if (head.size > list.size()) return;
            Set({head.id, kUntyped, list.first(head.size)});
            // The last value needs no padding after it. Otherwise the next head starts 3 bytes
            // behind the value, whatever its size: after 5 bytes of value, at offset 8.
            if (!head.isFollowed || list.size() - head.size < kPadding) return;
            list = list.subspan(head.size + kPadding);
        }
    }

    std::vector<std::byte> GetBlock() const {
        std::vector<std::byte> block;
        for (const auto& [id, chunk] : m_chunks) AppendChunk(block, chunk);
        return block;
    }

    static void AppendChunk(std::vector<std::byte>& block, const Chunk& chunk) {
        const ChunkHead head = {chunk.id, uint32_t(chunk.value.size()), chunk.kind};
        const auto bytes = std::as_bytes(std::span(&head, 1));
        block.insert(block.end(), bytes.begin(), bytes.end());
        block.insert(block.end(), chunk.value.begin(), chunk.value.end());
    }

private:
    CHashMap<uint32_t, Chunk> m_chunks;
};

size_t CCustomData::Chunk::GetPackedSize() const { return sizeof(ChunkHead) + value.size(); }

// The offset must be the start of a chunk. The value returned is a view that any change to m_block
// makes invalid.
CCustomData::Chunk CCustomData::ChunkAt(size_t offset) const {
    const auto head = HeadAt<ChunkHead>(m_block, offset);
    return {head.id, head.kind, std::span(m_block).subspan(offset + sizeof head, head.size)};
}

// Takes time linear in the number of chunks. Without a match the result is an empty chunk, which
// the callers recognize by IsPresent or by its empty value.
CCustomData::Chunk CCustomData::FindChunk(uint32_t id) const {
    for (size_t at = 0; at < m_block.size();) {
        const Chunk chunk = ChunkAt(at);
        if (chunk.id == id) return chunk;
        at += chunk.GetPackedSize();
    }
    return {};
}

// Numbers and pointers

template <class T> bool CCustomData::GetValue(uint32_t id, uint32_t kind, T& value, T fallback) const {
    const Chunk chunk = FindChunk(id);
    // The size must match exactly, so an 8 byte number is not cut down to 4 bytes but gives the
    // fallback.
    const bool found = chunk.value.size() == sizeof value && IsOfKind(chunk, kind);
    if (found)
        std::memcpy(&value, chunk.value.data(), sizeof value);
    else
        value = fallback;
    return found;
}

bool CCustomData::GetBool(uint32_t id, int32_t& value, int32_t fallback) const {
    return GetValue(id, "BOOL"_4cc, value, fallback);
}
bool CCustomData::GetBool(uint32_t id, bool& value, bool fallback) const {
    // Truth values are stored as 4 bytes, so a bool goes through the wider form in both
    // directions. The fallback comes back through the number too, which is therefore set in either
    // case.
    int32_t number;
    const bool found = GetBool(id, number, fallback);
    value = number != 0;
    return found;
}
bool CCustomData::GetInt(uint32_t id, int32_t& value, int32_t fallback) const {
    return GetValue(id, " INT"_4cc, value, fallback);
}
bool CCustomData::GetUInt(uint32_t id, uint32_t& value, uint32_t fallback) const {
    return GetValue(id, "UINT"_4cc, value, fallback);
}
bool CCustomData::GetLong(uint32_t id, int32_t& value, int32_t fallback) const {
    return GetValue(id, "LONG"_4cc, value, fallback);
}
bool CCustomData::GetULong(uint32_t id, uint32_t& value, uint32_t fallback) const {
    return GetValue(id, "ULON"_4cc, value, fallback);
}
bool CCustomData::GetLongLong(uint32_t id, int64_t& value, int64_t fallback) const {
    return GetValue(id, "LLON"_4cc, value, fallback);
}
bool CCustomData::GetULongLong(uint32_t id, uint64_t& value, uint64_t fallback) const {
    return GetValue(id, "ULLO"_4cc, value, fallback);
}
bool CCustomData::GetFloat(uint32_t id, float& value, float fallback) const {
    return GetValue(id, "FLOA"_4cc, value, fallback);
}
bool CCustomData::GetDouble(uint32_t id, double& value, double fallback) const {
    return GetValue(id, "DOUB"_4cc, value, fallback);
}

void CCustomData::SetBool(uint32_t id, bool value) {
    const int32_t number = value;
    SetCustom(id, &number, sizeof number, "BOOL"_4cc);
}
void CCustomData::SetInt(uint32_t id, int32_t value) { SetCustom(id, &value, sizeof value, " INT"_4cc); }
void CCustomData::SetUInt(uint32_t id, uint32_t value) { SetCustom(id, &value, sizeof value, "UINT"_4cc); }
void CCustomData::SetLong(uint32_t id, int32_t value) { SetCustom(id, &value, sizeof value, "LONG"_4cc); }
void CCustomData::SetULong(uint32_t id, uint32_t value) { SetCustom(id, &value, sizeof value, "ULON"_4cc); }
void CCustomData::SetLongLong(uint32_t id, int64_t value) { SetCustom(id, &value, sizeof value, "LLON"_4cc); }
void CCustomData::SetULongLong(uint32_t id, uint64_t value) { SetCustom(id, &value, sizeof value, "ULLO"_4cc); }
void CCustomData::SetFloat(uint32_t id, float value) { SetCustom(id, &value, sizeof value, "FLOA"_4cc); }
void CCustomData::SetDouble(uint32_t id, double value) { SetCustom(id, &value, sizeof value, "DOUB"_4cc); }

bool CCustomData::GetPtr(uint32_t id, void*& pointer) const {
    pointer = nullptr;
    // The kind must be exactly kPointer, so that bytes without a kind are not taken for an
    // address.
    return GetDataKindOf(id) == kPointer && GetValue<void*>(id, kPointer, pointer, nullptr);
}
void* CCustomData::GetPtr(uint32_t id) const {
    void* pointer;
    GetPtr(id, pointer);
    return pointer;
}
void CCustomData::SetPtr(uint32_t id, const void* pointer) {
    // Widened to 64 bits, so that the stored size does not depend on the platform.
    const auto address = uint64_t(reinterpret_cast<uintptr_t>(pointer));
    SetCustom(id, &address, sizeof address, kPointer);
}

// Texts

bool CCustomData::IsWide(const Chunk& chunk) const {
    // A value without a kind does not tell its own width; the signature of its stream did, and
    // m_legacyMode keeps that.
    return chunk.kind == kWideText || chunk.kind == kWideTexts ||
           (chunk.kind == kUntyped && m_legacyMode == untypedWide);
}

bool CCustomData::GetText(uint32_t id, uint32_t kind, CString& text, const CString& fallback) const {
    const Chunk chunk = FindChunk(id);
    const bool isText =
        chunk.kind == kWideText || chunk.kind == kNarrowText || (chunk.kind == kUntyped && m_legacyMode != typed);
    if (chunk.value.empty() || !isText || !IsOfKind(chunk, kind))
        text = fallback;
    else
        text = UpToZero(Decode(chunk.value, IsWide(chunk)));
    // Tells whether the identifier has bytes, which is also true when they are no text of this
    // kind and the fallback was given.
    return !chunk.value.empty();
}

bool CCustomData::GetString(uint32_t id, CString& text, const CString& fallback) const {
    // Passes the value's own kind, so that wide and narrow texts are both accepted.
    return GetText(id, GetDataKindOf(id), text, fallback);
}
bool CCustomData::GetStringW(uint32_t id, CStringW& text, const CStringW& fallback) const {
    return GetText(id, kWideText, text, fallback);
}
bool CCustomData::GetStringA(uint32_t id, CStringA& text, const CStringA& fallback) const {
    CString wide;
    const bool found = GetText(id, kNarrowText, wide, FromUtf8(fallback));
    text = ToUtf8(wide);
    return found;
}

void CCustomData::SetString(uint32_t id, const CString& text) {
    const std::u16string units = ToUtf16(text);
    // The closing zero is stored too: "ab" takes 6 bytes. An empty text thus takes 2 and stays
    // present, where size zero would remove it.
    SetCustom(id, units.c_str(), uint32_t((units.size() + 1) * sizeof(char16_t)), kWideText);
}
void CCustomData::SetStringA(uint32_t id, const CStringA& text) {
    SetCustom(id, text.GetString(), uint32_t(text.GetLength() + 1), kNarrowText);
}

int CCustomData::GetStringArray(uint32_t id, CStringArray& texts) const {
    texts.RemoveAll();
    const Chunk chunk = FindChunk(id);
    const bool isList =
        chunk.kind == kWideTexts || chunk.kind == kNarrowTexts || (chunk.kind == kUntyped && m_legacyMode != typed);
    if (!isList || chunk.value.empty()) return 0;
    const std::wstring all = Decode(chunk.value, IsWide(chunk));
    // Steps over each text and its zero: "a", zero, "bc", zero has size 5 and is read at 0 and 2.
    // A missing last zero does no harm, as the string ends with one itself.
    for (size_t start = 0; start < all.size(); start += size_t(texts.back().GetLength()) + 1)
        texts.Add(all.c_str() + start);
    return texts.GetSize();
}
void CCustomData::SetStringArray(uint32_t id, const CStringArray& texts) {
    std::u16string units;
    // Every text brings its own zero, so empty texts keep their place. An empty list has no bytes
    // at all and removes the identifier.
    for (const CString& text : texts) units += ToUtf16(text) + u'\0';
    SetCustom(id, units.data(), uint32_t(units.size() * sizeof(char16_t)), kWideTexts);
}

// Raw values

bool CCustomData::GetBinary(uint32_t id, void* bytes, uint32_t size) const {
    return GetCustom(id, bytes, size, " BIN"_4cc) != 0;
}
void CCustomData::SetBinary(uint32_t id, const void* bytes, uint32_t size) { SetCustom(id, bytes, size, " BIN"_4cc); }

// Returns the stored kind, or 0 with the buffer untouched when value and request differ in size or
// kind. Asking for kUntyped accepts whatever kind is stored.
uint32_t CCustomData::GetCustom(uint32_t id, void* bytes, uint32_t size, uint32_t kind) const {
    const Chunk chunk = FindChunk(id);
    if (chunk.value.size() != size || size == 0 || !(kind == kUntyped || IsOfKind(chunk, kind))) return 0;
    std::memcpy(bytes, chunk.value.data(), size);
    return chunk.kind;
}

bool CCustomData::ReplaceCustom(uint32_t id, const void* bytes, uint32_t size, uint32_t kind) {
    const Chunk chunk = FindChunk(id);
    if (size == 0 || chunk.value.size() != size) return false;
    // The chunk is a read-only view, so its offset is used to reach the same bytes for writing.
    std::byte* value = m_block.data() + (chunk.value.data() - m_block.data());
    // The source may overlap the value itself, which memcpy would not allow.
    std::memmove(value, bytes, size);
    std::memcpy(value - sizeof kind, &kind, sizeof kind);
    return true;
}

// Writes over a value of the same size; otherwise the new chunk is built first, the old one
// removed and the new one appended. With size zero only the removal is left.
void CCustomData::SetCustom(uint32_t id, const void* bytes, uint32_t size, uint32_t kind) {
    if (ReplaceCustom(id, bytes, size, kind)) return;
    std::vector<std::byte> added; // the bytes may be this record's own
    if (size) CMerger::AppendChunk(added, {id, kind, {static_cast<const std::byte*>(bytes), size}});
    RemoveCustom(id);
    m_block.insert(m_block.end(), added.begin(), added.end());
}

// The pointer leads into the block: it holds until the next change, and the value may lie at an
// unaligned address.
const void* CCustomData::GetCustomPtr(uint32_t id, uint32_t& size) const {
    const Chunk chunk = FindChunk(id);
    size = uint32_t(chunk.value.size());
    return chunk.value.data();
}

bool CCustomData::HasData(uint32_t id) const { return FindChunk(id).IsPresent(); }
uint32_t CCustomData::GetDataSize(uint32_t id) const { return uint32_t(FindChunk(id).value.size()); }
uint32_t CCustomData::GetDataKindOf(uint32_t id) const { return FindChunk(id).kind; }

uint32_t CCustomData::GetIDCount() const {
    uint32_t count = 0;
    for (size_t at = 0; at < m_block.size(); at += ChunkAt(at).GetPackedSize()) ++count;
    return count;
}

// Counts the index down while walking. The kind is set at each chunk on the way and so has to be
// cleared again when the index lies past the end.
uint32_t CCustomData::GetIDByIndex(uint32_t index, uint32_t& kind) const {
    kind = 0;
    for (size_t at = 0; at < m_block.size(); --index) {
        const Chunk chunk = ChunkAt(at);
        kind = chunk.kind;
        if (index == 0) return chunk.id;
        at += chunk.GetPackedSize();
    }
    kind = 0;
    return 0xFFFFFFFF;
}

bool CCustomData::RemoveCustom(uint32_t id) {
    const Chunk chunk = FindChunk(id);
    if (!chunk.IsPresent()) return false;
    const auto value = m_block.begin() + (chunk.value.data() - m_block.data());
    m_block.erase(value - sizeof(ChunkHead), value + ptrdiff_t(chunk.value.size()));
    // With no value left, nothing needs the older reading, and what is added next starts a typed
    // record.
    if (m_block.empty()) m_legacyMode = typed;
    return true;
}

void CCustomData::RemoveAll() { *this = CCustomData(); }

bool CCustomData::ChangeID(uint32_t from, uint32_t to) {
    // Handled apart, since the removal below would delete the very value that is to be renamed.
    if (from == to) return HasData(from);
    // Keeps the identifier unique. It must come before the search, because erasing shifts the
    // block under the chunk that is found.
    RemoveCustom(to);
    const Chunk chunk = FindChunk(from);
    if (!chunk.IsPresent()) return false;
    // The identifier is the first field of the head, 12 bytes before the value.
    std::memcpy(m_block.data() + (chunk.value.data() - m_block.data()) - sizeof(ChunkHead), &to, sizeof to);
    return true;
}

// Whole records

bool CCustomData::GetCustomData(uint32_t id, CCustomData& record) const {
    const Chunk chunk = FindChunk(id);
    CCustomData nested; // apart, since `record` may be this one
    bool found = !chunk.value.empty();
    if (found && chunk.kind == kRecord) {
        // Adopt and not SetData: the record was set in this process or cleared on loading, so its
        // pointers can stay.
        found = nested.Adopt(chunk.value);
    } else if (found && chunk.kind == kRecordWithHeader) {
        found = chunk.value.size() >= sizeof(StreamHead) && HeadAt<StreamHead>(chunk.value).legacyMode == typed &&
                nested.SetData(chunk.value.subspan(sizeof(StreamHead)));
    } else if (m_legacyMode == typed) {
        found = false;
    } else if (found && chunk.kind == kUntyped) {
        // The list inside was written by the same older stream, so it inherits the way of reading
        // from this record.
        nested.SetUntyped(chunk.value, m_legacyMode);
    } else if (found) {
        found = nested.SetData(chunk.value);
    }
    // Replaced in any case: after a failure the caller gets an empty record, not its former
    // content.
    record = std::move(nested);
    return found;
}

void CCustomData::SetCustomData(uint32_t id, const CCustomData& record) {
    // An empty record has no bytes, so storing one removes the identifier.
    SetCustom(id, record.m_block.data(), uint32_t(record.m_block.size()), kRecord);
}

void CCustomData::AddToCustomData(uint32_t id, const CCustomData& record, bool keep) {
    CCustomData nested;
    // The result does not matter: without a nested record the merge starts from an empty one.
    GetCustomData(id, nested);
    nested.Copy(record, keep ? keepPresent : overwritePresent);
    SetCustomData(id, nested);
}

bool CCustomData::GetCustomClass(uint32_t id, CCustomDataClass& object) const {
    CCustomData record;
    // Defaults are set only when there is no record; if ReadFrom fails, the object is as ReadFrom
    // left it.
    if (GetCustomData(id, record)) return object.ReadFrom(record);
    object.SetDefaults();
    return false;
}

void CCustomData::SetCustomClass(uint32_t id, const CCustomDataClass& object) {
    CCustomData record;
    object.WriteTo(record);
    SetCustomData(id, record);
}

void CCustomData::Copy(const CCustomData& source, CopyMode mode) {
    CMerger merger(*this);
    for (size_t at = 0; at < source.m_block.size();) {
        Chunk chunk = source.ChunkAt(at);
        at += chunk.GetPackedSize();
        const Chunk* present = merger.Find(chunk.id);
        if (present && mode == keepPresent) continue;
        // A value without a kind takes the kind of the one it replaces. With none there, it comes
        // along only if both records read such values alike.
        if (chunk.kind == kUntyped) {
            if (present && present->kind != 0)
                chunk.kind = present->kind;
            else if (m_legacyMode == source.m_legacyMode)
                chunk.kind = 0;
            else
                continue; // nothing says what it is
        }
        merger.Set(chunk);
    }
    // GetBlock builds a new block before the old one, into which the merged chunks still point, is
    // given up.
    m_block = merger.GetBlock();
}

int CCustomData::CopyID(const CCustomData& source, std::initializer_list<uint32_t> ids) {
    int count = 0;
    for (const uint32_t id : ids) {
        const Chunk chunk = source.FindChunk(id);
        if (!chunk.IsPresent()) continue;
        SetCustom(id, chunk.value.data(), uint32_t(chunk.value.size()), chunk.kind);
        ++count;
    }
    return count;
}

bool CCustomData::IsEqual(const CCustomData& other) const {
    // Order does not count: the values are sorted by identifier, kind and bytes before they are
    // compared. m_legacyMode takes no part.
    const auto sorted = [](const CCustomData& record) {
        std::vector<std::tuple<uint32_t, uint32_t, std::string_view>> values;
        for (size_t at = 0; at < record.m_block.size();) {
            const Chunk chunk = record.ChunkAt(at);
            values.emplace_back(
                chunk.id, chunk.kind,
                std::string_view(reinterpret_cast<const char*>(chunk.value.data()), chunk.value.size()));
            at += chunk.GetPackedSize();
        }
        std::ranges::sort(values);
        return values;
    };
    return m_block.size() == other.m_block.size() && sorted(*this) == sorted(other);
}

// All or nothing: a block that is not made of whole chunks leaves the record empty. The bytes must
// not lie in this record's own block, which is overwritten.
bool CCustomData::Adopt(std::span<const std::byte> block) {
    const bool areChunks = AreChunks(block);
    m_block.assign(block.begin(), areChunks ? block.end() : block.begin());
    m_legacyMode = typed;
    return areChunks;
}

// For bytes that come from a stream, where stored addresses no longer mean anything.
bool CCustomData::SetData(std::span<const std::byte> block) {
    const bool adopted = Adopt(block);
    ForgetPointers(m_block);
    return adopted;
}

void CCustomData::SetUntyped(std::span<const std::byte> list, uint32_t legacyMode) {
    CMerger merger{CCustomData()};
    merger.SetUntypedChunks(list);
    m_block = merger.GetBlock();
    m_legacyMode = m_block.empty() ? uint32_t(typed) : legacyMode;
}

void CCustomData::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        // The size in the stream is a 32 bit number that includes the head.
        if (m_block.size() > UINT32_MAX - sizeof(StreamHead)) throw CFileException(CFileException::genericException);
        archive << kStreamSignature;
        if (m_block.empty()) {
            archive << uint32_t(0);
            return;
        }
        const uint32_t chunkCount = GetIDCount();
        // For two 4 byte values the block has 32 bytes, of which 24 are heads, so valueBytes is 8
        // and the size written below is 20 + 32 = 52.
        const StreamHead head = {.chunkCount = chunkCount,
                                 .valueBytes = uint32_t(m_block.size() - chunkCount * sizeof(ChunkHead)),
                                 .legacyMode = m_legacyMode};
        // A copy, so that the record in memory keeps its pointers.
        std::vector<std::byte> block = m_block;
        ForgetPointers(block);
        archive << uint32_t(sizeof head + block.size());
        archive.Write(&head, sizeof head);
        archive.Write(block.data(), block.size());
        return;
    }

    // Loading replaces the content, and each failure below leaves an empty record behind.
    RemoveAll();
    uint32_t signature, size;
    try {
        archive >> signature >> size;
    } catch (const CArchiveException&) { // it ends before
        throw CFileException(CFileException::genericException);
    }
    const bool isTyped = signature == kStreamSignature || signature == kOlderSignature;
    if (!isTyped && signature != kUntypedWideSignature && signature != kUntypedNarrowSignature)
        throw CFileException(CFileException::genericException);
    if (size == 0) return;
    // The size is held against what the archive still has before memory is taken, so a damaged
    // number cannot ask for gigabytes. Too large a size leaves the buffer empty and throws.
    std::vector<std::byte> bytes(size <= archive.BytesLeft() ? size : 0);
    if (bytes.empty() || archive.Read(bytes.data(), size) != size)
        throw CFileException(CFileException::genericException);
    if (isTyped) {
        const bool hasHead = size >= sizeof(StreamHead) && HeadAt<StreamHead>(bytes).version == 1;
        if (!hasHead || !SetData(std::span(bytes).subspan(sizeof(StreamHead))))
            throw CFileException(CFileException::genericException);
        // Set after SetData, which resets the mode to typed. An empty record stays typed whatever
        // the head says.
        if (!m_block.empty()) m_legacyMode = HeadAt<StreamHead>(bytes).legacyMode;
    } else {
        SetUntyped(bytes, signature == kUntypedWideSignature ? untypedWide : untypedNarrow);
    }
}
