#pragma once

#include "platform/core/File.h"
#include "platform/core/Object.h"

#include <cstring>
#include <type_traits>
#include <unordered_map>
#include <vector>

/// A stream of numbers, texts and objects over a file, little-endian. Everything read is a claim of the stream:
/// counts are checked against the bytes left before they are believed.
class CArchive {
public:
    enum Mode { store, load };

    CArchive(CFile* file, unsigned mode, int bufferSize = 65536);
    CArchive(const CArchive&) = delete;
    CArchive& operator=(const CArchive&) = delete;
    /// Writes what is still buffered; call `Close` before to hear of failures.
    virtual ~CArchive();

    bool IsLoading() const { return m_loading; }
    bool IsStoring() const { return !m_loading; }
    CFile* GetFile() const { return m_file; }
    void Flush();
    void Close();

    /// Returns how many bytes there were, at most `count`.
    size_t Read(void* bytes, size_t count);
    void Write(const void* bytes, size_t count);
    /// As `Read`, but throws when there are fewer.
    void ReadExactly(void* bytes, size_t count);

    uint64_t BytesLeft() const;
    /// Throws unless `count` items of at least `itemSize` bytes can still follow.
    void CheckCount(uint64_t count, uint64_t itemSize = 1) const;

    template <class T>
    requires std::is_arithmetic_v<T> CArchive& operator<<(T value) {
        if (m_used + sizeof value <= m_buffer.size() && !m_loading) {
            std::memcpy(m_buffer.data() + m_used, &value, sizeof value);
            m_used += sizeof value;
        } else {
            Write(&value, sizeof value);
        }
        return *this;
    }
    template <class T>
    requires std::is_arithmetic_v<T> CArchive& operator>>(T& value) {
        if (m_used + sizeof value <= m_filled) {
            std::memcpy(&value, m_buffer.data() + m_used, sizeof value);
            m_used += sizeof value;
        } else {
            ReadExactly(&value, sizeof value);
        }
        return *this;
    }

    /// 2 bytes for small counts, 6 or 14 for larger ones.
    void WriteCount(uint64_t count);
    uint64_t ReadCount();

    /// Bytes with their length; wide text as UTF-16. Reading takes either kind and converts it.
    void WriteString(const CStringA& text);
    void WriteString(const CStringW& text);
    void ReadString(CStringA& text);
    void ReadString(CStringW& text);

    /// An object with its class's name the first time; one written before is only referred to. Null is allowed.
    void WriteObject(CObject* object);
    /// The caller owns a new object; null when null was written. `required` is what the class must derive from.
    CObject* ReadObject(const CRuntimeClass* required = nullptr);
    void WriteClass(const CRuntimeClass* runtimeClass);
    const CRuntimeClass* ReadClass(const CRuntimeClass* required = nullptr);

private:
    struct Loaded { // what an earlier class record or object may be referred to as
        const CRuntimeClass* runtimeClass;
        CObject* object;
    };

    uint64_t ReadStringLength(bool& wide);
    void WriteStringLength(uint64_t length, bool wide);
    const CRuntimeClass* ReadClassOrReference(const CRuntimeClass* required, uint32_t& reference);
    void WriteReference(uint32_t index, bool isClass);

    CFile* m_file;
    bool m_loading;
    std::vector<std::byte> m_buffer;
    size_t m_used = 0;   // read or written so far
    size_t m_filled = 0; // loading: bytes in the buffer
    int m_depth = 0;     // objects being read within one another
    std::unordered_map<const void*, uint32_t> m_stored;
    std::vector<Loaded> m_loaded;
};
