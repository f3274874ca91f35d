/*
 * Moves bytes between a CFile and one buffer, and builds counts, strings and object graphs on top
 * of that. m_used marks the place in the buffer in both directions, while m_filled matters only
 * when loading. Class records and objects share one numbering that starts at 1: m_stored hands the
 * numbers out when writing and m_loaded resolves them when reading, so both sides must register
 * entries in the same order. Close has to run while the file is still open, because it writes the
 * buffered rest or moves the file back.
 */
#include "platform/core/Archive.h"

#include "platform/core/Lookup.h"

#include <string>
#include <utility>

namespace {

constexpr uint16_t kNullTag = 0;
constexpr uint16_t kNewClassTag = 0xFFFF;
constexpr uint16_t kClassTag = 0x8000; // set in a 16-bit reference to a class
constexpr uint16_t kBigTag = 0x7FFF;   // the reference follows in 32 bits
constexpr uint32_t kBigClassTag = 0x80000000;
constexpr size_t kLongestClassName = 63;
// Nested objects make ReadObject call itself through Serialize, so this bounds the recursion that
// a stream can cause.
constexpr int kDeepestObject = 1000;

} // namespace

// Any mode but load stores. With at least 128 bytes, an emptied buffer has room for any single
// number.
CArchive::CArchive(CFile* file, unsigned mode, int bufferSize)
    : m_file(file), m_loading(mode == load), m_buffer(static_cast<size_t>(std::max(bufferSize, 128))) {}

CArchive::~CArchive() {
    try {
        Close();
    } catch (const std::exception&) { // heard of by those who call Close themselves
    }
}

void CArchive::Flush() {
    if (m_loading || !m_file) return;
    // Reset before the write, so that if it throws, the destructor's Close does not write the same
    // bytes again.
    const size_t count = std::exchange(m_used, 0);
    m_file->Write(m_buffer.data(), count);
    m_file->Flush();
}

void CArchive::Close() {
    Flush();
    if (m_loading && m_file && m_filled > m_used) // leave the file where reading stopped
        m_file->Seek(-static_cast<int64_t>(m_filled - m_used), CFile::current);
    m_used = m_filled = 0;
    m_file = nullptr;
}

// Empties the buffer first. A remainder of at least a buffer's size is read straight into the
// target, a smaller one through a refilled buffer: with 100 bytes buffered, a request for 300
// copies 100, refills and copies up to 200 more.
size_t CArchive::Read(void* bytes, size_t count) {
    if (!m_loading) throw CArchiveException(CArchiveException::writeOnly);
    auto* target = static_cast<std::byte*>(bytes);
    size_t done = std::min(count, m_filled - m_used);
    if (done) std::memcpy(target, m_buffer.data() + m_used, done);
    m_used += done;
    if (done == count) return done;
    if (count - done >= m_buffer.size()) return done + m_file->Read(target + done, count - done);
    m_filled = m_file->Read(m_buffer.data(), m_buffer.size());
    m_used = std::min(count - done, m_filled);
    std::memcpy(target + done, m_buffer.data(), m_used);
    return done + m_used;
}

void CArchive::ReadExactly(void* bytes, size_t count) {
    if (Read(bytes, count) != count) throw CArchiveException(CArchiveException::endOfFile);
}

void CArchive::Write(const void* bytes, size_t count) {
    if (m_loading) throw CArchiveException(CArchiveException::readOnly);
    // Older bytes must reach the file before a large block bypasses the buffer, or the order would
    // be lost.
    if (m_used + count > m_buffer.size()) {
        m_file->Write(m_buffer.data(), std::exchange(m_used, 0));
        if (count >= m_buffer.size()) return m_file->Write(bytes, count);
    }
    if (count) std::memcpy(m_buffer.data() + m_used, bytes, count);
    m_used += count;
}

uint64_t CArchive::BytesLeft() const {
    // The file's position is already behind everything buffered, so the unread part of the buffer
    // is added to what the file still has.
    const uint64_t length = m_file->GetLength(), position = m_file->GetPosition();
    return m_filled - m_used + (length > position ? length - position : 0);
}

void CArchive::CheckCount(uint64_t count, uint64_t itemSize) const {
    // Dividing avoids the overflow that multiplying count by itemSize could cause. With 4000 bytes
    // left and items of 8 bytes, at most 500 pass.
    if (count && count > BytesLeft() / std::max<uint64_t>(itemSize, 1))
        throw CArchiveException(CArchiveException::endOfFile);
}

// The highest value of each width announces the next width: 70000 becomes 0xFFFF followed by
// 0x00011170 in 32 bits.
void CArchive::WriteCount(uint64_t count) {
    if (count < 0xFFFF) {
        *this << static_cast<uint16_t>(count);
        return;
    }
    *this << uint16_t(0xFFFF) << static_cast<uint32_t>(std::min<uint64_t>(count, 0xFFFFFFFF));
    if (count >= 0xFFFFFFFF) *this << count;
}

uint64_t CArchive::ReadCount() {
    uint16_t small;
    *this >> small;
    if (small != 0xFFFF) return small;
    uint32_t medium;
    *this >> medium;
    if (medium != 0xFFFFFFFF) return medium;
    uint64_t large;
    *this >> large;
    return large;
}

void CArchive::WriteStringLength(uint64_t length, bool wide) {
    if (wide) *this << uint8_t(0xFF) << uint16_t(0xFFFE);
    // 0xFFFE in the 16-bit place marks wide text, so a length of 65534 already takes the 32-bit
    // form. A narrow text of 300 bytes gets 0xFF and then 0x012C.
    if (length < 0xFF)
        *this << static_cast<uint8_t>(length);
    else if (length < 0xFFFE)
        *this << uint8_t(0xFF) << static_cast<uint16_t>(length);
    else if (length < 0xFFFFFFFF)
        *this << uint8_t(0xFF) << uint16_t(0xFFFF) << static_cast<uint32_t>(length);
    else
        throw CArchiveException(CArchiveException::genericException);
}

uint64_t CArchive::ReadStringLength(bool& wide) {
    wide = false;
    for (;;) {
        uint8_t small;
        *this >> small;
        if (small != 0xFF) return small;
        uint16_t medium;
        *this >> medium;
        // The mark is accepted once; the length itself follows it and starts again with one byte.
        if (medium == 0xFFFE && !wide) {
            wide = true;
            continue;
        }
        if (medium != 0xFFFF) return medium;
        uint32_t large;
        *this >> large;
        return large;
    }
}

void CArchive::WriteString(const CStringA& text) {
    WriteStringLength(text.Str().size(), false);
    Write(text.Str().data(), text.Str().size());
}

void CArchive::WriteString(const CStringW& text) {
    const std::u16string units = ToUtf16(text);
    WriteStringLength(units.size(), true);
    Write(units.data(), units.size() * sizeof(char16_t));
}

void CArchive::ReadString(CStringW& text) {
    bool wide;
    const uint64_t length = ReadStringLength(wide);
    // Checked before the allocation, so that a false length cannot claim memory for data that is
    // not there.
    CheckCount(length, wide ? 2 : 1);
    if (wide) {
        std::u16string units(length, u'\0');
        ReadExactly(units.data(), length * sizeof(char16_t));
        text = FromUtf16(units);
    } else {
        std::string bytes(length, '\0');
        ReadExactly(bytes.data(), length);
        text = FromNarrowText(bytes);
    }
}

void CArchive::ReadString(CStringA& text) {
    CStringW wide;
    ReadString(wide);
    text = ToUtf8(wide);
}

void CArchive::WriteReference(uint32_t index, bool isClass) {
    // Short class references end at 0xFFFE, so they never look like kNewClassTag. Class 5 is
    // written as 0x8005, class 40000 as 0x7FFF and then 0x80009C40.
    if (index < kBigTag)
        *this << static_cast<uint16_t>(isClass ? kClassTag | index : index);
    else
        *this << kBigTag << (isClass ? kBigClassTag | index : index);
}

void CArchive::WriteClass(const CRuntimeClass* runtimeClass) {
    const auto [entry, isNew] = m_stored.try_emplace(runtimeClass, static_cast<uint32_t>(m_stored.size() + 1));
    if (!isNew) return WriteReference(entry->second, true);
    const std::string_view name = runtimeClass->name;
    *this << kNewClassTag << runtimeClass->schema << static_cast<uint16_t>(name.size());
    Write(name.data(), name.size());
}

void CArchive::WriteObject(CObject* object) {
    if (!object) {
        *this << kNullTag;
        return;
    }
    if (const uint32_t* known = FindValue(m_stored, object)) return WriteReference(*known, false);
    WriteClass(object->GetRuntimeClass());
    // Registered before Serialize, so that a member pointing back here becomes a reference and not
    // an endless recursion. In a new archive the first object's class is 1 and the object 2.
    m_stored.emplace(object, static_cast<uint32_t>(m_stored.size() + 1));
    object->Serialize(*this);
}

// Returns a class for a new object. Null means that `reference` holds the number of an earlier
// object, or 0 for a null pointer.
const CRuntimeClass* CArchive::ReadClassOrReference(const CRuntimeClass* required, uint32_t& reference) {
    uint16_t tag;
    *this >> tag;
    reference = 0;
    const CRuntimeClass* found;
    if (tag == kNewClassTag) {
        uint16_t schema, length;
        *this >> schema >> length;
        char name[kLongestClassName];
        if (length > kLongestClassName) throw CArchiveException(CArchiveException::badClass);
        ReadExactly(name, length);
        found = CRuntimeClass::Find({name, length});
        if (!found || !found->create) throw CArchiveException(CArchiveException::badClass);
        if (found->schema != schema) throw CArchiveException(CArchiveException::badSchema);
        m_loaded.push_back({found, nullptr});
    } else {
        // Moves the class bit from bit 15 to bit 31, so that short and long references share the
        // checks below: 0x8005 becomes 0x80000005.
        uint32_t index = (tag & kClassTag) ? kBigClassTag | (tag & ~kClassTag) : tag;
        if (tag == kBigTag) *this >> index;
        if (!(index & kBigClassTag)) {
            if (index > m_loaded.size()) throw CArchiveException(CArchiveException::badIndex);
            reference = index;
            return nullptr;
        }
        index &= ~kBigClassTag;
        if (index == 0 || index > m_loaded.size() || !m_loaded[index - 1].runtimeClass)
            throw CArchiveException(CArchiveException::badIndex);
        found = m_loaded[index - 1].runtimeClass;
    }
    if (required && !found->IsDerivedFrom(required)) throw CArchiveException(CArchiveException::badClass);
    return found;
}

const CRuntimeClass* CArchive::ReadClass(const CRuntimeClass* required) {
    uint32_t reference;
    const CRuntimeClass* found = ReadClassOrReference(required, reference);
    if (!found) throw CArchiveException(CArchiveException::badClass);
    return found;
}

CObject* CArchive::ReadObject(const CRuntimeClass* required) {
    uint32_t reference;
    const CRuntimeClass* runtimeClass = ReadClassOrReference(required, reference);
    if (!runtimeClass) {
        if (reference == 0) return nullptr;
        CObject* known = m_loaded[reference - 1].object;
        // The number belongs to a class record, or to an object whose reading failed.
        if (!known) throw CArchiveException(CArchiveException::badIndex);
        if (required && !known->IsKindOf(required)) throw CArchiveException(CArchiveException::badClass);
        return known;
    }
    if (m_depth >= kDeepestObject) throw CArchiveException(CArchiveException::genericException);
    CObject* object = runtimeClass->create();
    const size_t index = m_loaded.size();
    // Entered before Serialize, as in WriteObject, to keep the numbers equal and let inner
    // references find this object, though it is still incomplete. The index is kept because nested
    // objects can move the entries.
    m_loaded.push_back({nullptr, object});
    m_depth++;
    try {
        object->Serialize(*this);
    } catch (...) {
        // The number stays taken, but a later reference can no longer reach the destroyed object.
        m_loaded[index].object = nullptr;
        runtimeClass->destroy(object);
        throw;
    }
    m_depth--;
    return object;
}
