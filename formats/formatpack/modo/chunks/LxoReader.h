#pragma once

#include "formats/formatpack/iff/IffChunks.h"

#include <vector>

enum LxoResult : uint32_t {
    LXO_OK = 0,
    LXO_ERR_VALUE_TYPE = 0x80000003, ///< a channel of an unknown type or, when writing, name
    LXO_ABORT = 0x80000007,
    LXO_ERR_NOT_OPEN = 0x80000009,
    LXO_ERR_READ = 0x80000015,
    LXO_ERR_WRITE = 0x84000001,
};

enum LxoValueType : uint16_t {
    LXO_INTEGER = 1,
    LXO_FLOAT = 2,
    LXO_STRING = 3,
    LXO_DATA = 4,
    LXO_WITH_ENVELOPE = 0x10, ///< added to one of the first three
};

/// Only the field of its type is set.
struct LxoValue {
    LxoValueType type = LXO_INTEGER;
    int32_t integer = 0;
    float real = 0;
    std::string_view text;
};

/// The chunk that starts a layer, with the values of a new one.
struct LxoLayerRecord {
    uint16_t index = 0;
    uint32_t referenceId = 0; ///< of the item that shows it
    std::string_view name{};
    IffVector pivot{};
};

/// One pass over a modo file in memory, for classes that decode what they need of it. Texts stay in the file's bytes.
class LxoReader {
public:
    explicit LxoReader(std::string_view file) : m_file(file) {}
    virtual ~LxoReader() = default;

    /// Stops at the first result that is not LXO_OK, and when the thread is asked to.
    LxoResult Parse();

    /// Those of all chunks so far.
    const std::vector<std::string_view>& GetTagNames() const { return m_tagNames; }

protected:
    /// Every chunk but the file's own header. One whose body the override fails ends the pass with LXO_ERR_READ. This
    /// one takes items apart for the three below.
    virtual LxoResult OnChunk(IffChunk& chunk);
    virtual void OnItemBegin(std::string_view /*type*/, std::string_view /*name*/, uint32_t /*id*/) {}
    virtual LxoResult OnItemSubChunk(IffChunk&) { return LXO_OK; }
    virtual void OnItemEnd() {}

    uint32_t GetVersion() const { return m_version; }
    const std::vector<std::string_view>& GetChannelNames() const { return m_channelNames; }

    static LxoLayerRecord ReadLayerRecord(CByteReader& in);
    static LxoResult ReadValue(CByteReader& in, unsigned type, LxoValue& value);
    /// A channel that is named by its index; the name is empty for an index that the file doesn't list.
    LxoResult ReadChannel(CByteReader& in, std::string_view& name, LxoValue& value) const;

private:
    /// False for a damaged one of those that the other chunks depend on.
    bool ReadTable(const IffChunk& chunk);

    std::string_view m_file;
    uint32_t m_version = 0;
    std::vector<std::string_view> m_channelNames, m_tagNames;
};
