#pragma once

#include "platform/core/Array.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/containers/ArchiveEx.h"

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

class CCustomData;

/// A class that keeps itself in a nested record.
class CCustomDataClass {
public:
    virtual ~CCustomDataClass() = default;
    virtual void SetDefaults() = 0;
    virtual void WriteTo(CCustomData& record) const = 0;
    virtual bool ReadFrom(const CCustomData& record) = 0;
};

/// A record of typed values under four-character identifiers, each of which occurs once. It is a value, and keeps its
/// chunks packed as they are stored.
///
/// Getters give `fallback` and false unless a value of just that kind is there.
class CCustomData {
public:
    bool GetBool(uint32_t id, bool& value, bool fallback = false) const;
    bool GetBool(uint32_t id, int32_t& value, int32_t fallback = 0) const;
    bool GetInt(uint32_t id, int32_t& value, int32_t fallback = 0) const;
    bool GetUInt(uint32_t id, uint32_t& value, uint32_t fallback = 0) const;
    bool GetLong(uint32_t id, int32_t& value, int32_t fallback = 0) const;
    bool GetULong(uint32_t id, uint32_t& value, uint32_t fallback = 0) const;
    bool GetLongLong(uint32_t id, int64_t& value, int64_t fallback = 0) const;
    bool GetULongLong(uint32_t id, uint64_t& value, uint64_t fallback = 0) const;
    bool GetFloat(uint32_t id, float& value, float fallback = 0) const;
    bool GetDouble(uint32_t id, double& value, double fallback = 0) const;
    void SetBool(uint32_t id, bool value);
    void SetInt(uint32_t id, int32_t value);
    void SetUInt(uint32_t id, uint32_t value);
    void SetLong(uint32_t id, int32_t value);
    void SetULong(uint32_t id, uint32_t value);
    void SetLongLong(uint32_t id, int64_t value);
    void SetULongLong(uint32_t id, uint64_t value);
    void SetFloat(uint32_t id, float value);
    void SetDouble(uint32_t id, double value);

    /// Pointers live in this record and its copies; streams and raw blocks carry null in their place.
    bool GetPtr(uint32_t id, void*& pointer) const;
    void* GetPtr(uint32_t id) const;
    void SetPtr(uint32_t id, const void* pointer);

    /// True for any text; a text getter gives the fallback, and true, for a value that is no text.
    bool GetString(uint32_t id, CString& text, const CString& fallback = {}) const;
    /// As GetString, for wide or for narrow text only.
    bool GetStringW(uint32_t id, CStringW& text, const CStringW& fallback = {}) const;
    bool GetStringA(uint32_t id, CStringA& text, const CStringA& fallback = {}) const;
    void SetString(uint32_t id, const CString& text);
    void SetStringA(uint32_t id, const CStringA& text);
    /// Returns the number of texts.
    int GetStringArray(uint32_t id, CStringArray& texts) const;
    void SetStringArray(uint32_t id, const CStringArray& texts);

    /// Only for a value of exactly that size.
    bool GetBinary(uint32_t id, void* bytes, uint32_t size) const;
    void SetBinary(uint32_t id, const void* bytes, uint32_t size);

    bool GetCustomData(uint32_t id, CCustomData& record) const;
    void SetCustomData(uint32_t id, const CCustomData& record);
    /// Merges a record into the nested one; with `keep`, values that are there stay.
    void AddToCustomData(uint32_t id, const CCustomData& record, bool keep);
    bool GetCustomClass(uint32_t id, CCustomDataClass& object) const;
    void SetCustomClass(uint32_t id, const CCustomDataClass& object);

    /// Copies the value when its size and kind fit ("    " stands for any kind) and returns its kind, else 0.
    uint32_t GetCustom(uint32_t id, void* bytes, uint32_t size, uint32_t kind) const;
    /// A size of 0 removes the identifier.
    void SetCustom(uint32_t id, const void* bytes, uint32_t size, uint32_t kind);
    /// Overwrites a value of the same size; false when there is none.
    bool ReplaceCustom(uint32_t id, const void* bytes, uint32_t size, uint32_t kind);
    /// The value in place, until the record changes.
    const void* GetCustomPtr(uint32_t id, uint32_t& size) const;

    bool HasData() const { return !m_block.empty(); }
    bool HasData(uint32_t id) const;
    uint32_t GetDataSize(uint32_t id) const;
    uint32_t GetDataKindOf(uint32_t id) const;
    uint32_t GetIDCount() const;
    /// 0xFFFFFFFF, of kind 0, past the end.
    uint32_t GetIDByIndex(uint32_t index, uint32_t& kind) const;

    bool RemoveCustom(uint32_t id);
    void RemoveAll();
    /// Replaces what `to` holds, also when `from` does not exist, which returns false.
    bool ChangeID(uint32_t from, uint32_t to);

    enum CopyMode { keepPresent = 3, overwritePresent = 2 };
    /// Merges the values of another record.
    void Copy(const CCustomData& source, CopyMode mode);
    /// Copies the listed values; returns how many there were.
    int CopyID(const CCustomData& source, std::initializer_list<uint32_t> ids);
    /// Whether both hold the same values, in any order.
    bool IsEqual(const CCustomData& other) const;

    /// The packed chunks.
    std::span<const std::byte> GetData() const { return m_block; }
    /// False, and the record is empty, when the bytes are no chunks.
    bool SetData(std::span<const std::byte> block);

    /// Throws CFileException for a stream that is no record, and leaves this one empty.
    void Serialize(CArchiveEx& archive);

    /// Preference files hold many records, each under a pair of keys. False, and an empty record, when the file or the
    /// pair is missing.
    bool LoadFromPrefs(const CString& path, uint32_t key1, uint32_t key2);
    /// Replaces the pair's record and keeps the others; false when that failed, and then the file is as it was.
    bool SaveToPrefs(const CString& path, uint32_t key1, uint32_t key2) const;

private:
    /// Untyped values came from streams that stored no kinds; their texts are wide or narrow.
    enum Legacy : uint32_t { typed, untypedWide, untypedNarrow };

    struct Chunk {
        uint32_t id = 0;
        uint32_t kind = 0;
        std::span<const std::byte> value; // in the block; null when there is no such chunk

        size_t GetPackedSize() const;
        bool IsPresent() const { return value.data() != nullptr; }
    };
    class CMerger;

    Chunk ChunkAt(size_t offset) const;
    Chunk FindChunk(uint32_t id) const;
    bool IsOfKind(const Chunk& chunk, uint32_t kind) const { return m_legacyMode != typed || chunk.kind == kind; }
    template <class T> bool GetValue(uint32_t id, uint32_t kind, T& value, T fallback) const;
    bool GetText(uint32_t id, uint32_t kind, CString& text, const CString& fallback) const;
    bool IsWide(const Chunk& chunk) const;
    bool Adopt(std::span<const std::byte> block);
    void SetUntyped(std::span<const std::byte> list, uint32_t legacyMode);

    std::vector<std::byte> m_block;
    uint32_t m_legacyMode = typed;
};
