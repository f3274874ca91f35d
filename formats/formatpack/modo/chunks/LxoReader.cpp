/*
 * Walks through the chunks of a modo file and hands them to virtual methods that derived classes
 * override. Parse keeps the version and the tag and channel names for later lookups, then calls
 * OnChunk, which splits an ITEM into OnItemBegin, OnItemSubChunk and OnItemEnd. Any result but
 * LXO_OK stops the walk and is returned.
 */
#include "formats/formatpack/modo/chunks/LxoReader.h"

#include "platform/core/Numbers.h"
#include "zortools/foundation/threads/ThreadMarks.h"

LxoResult LxoReader::Parse() {
    constexpr std::string_view kForm = "FORM";
    constexpr size_t kFormHeaderSize = 12;
    if (!m_file.starts_with(kForm)) return LXO_ERR_READ;
    CByteReader in(m_file, std::endian::big);
    while (in.BytesLeft()) {
        if (ShouldCancelThread()) return LXO_ABORT;
        // Only the header is skipped, so the chunks inside nested forms are read as one flat
        // sequence.
        if (m_file.substr(in.Position()).starts_with(kForm)) { // neither its size nor its type counts
            in.Skip(kFormHeaderSize);
            continue;
        }
        IffChunk chunk = IffChunk::Read(in, IFF_UNPADDED);
        if (in.Failed() || !ReadTable(chunk)) return LXO_ERR_READ;
        if (const LxoResult result = OnChunk(chunk); result != LXO_OK) return result;
        if (chunk.body.Failed()) return LXO_ERR_READ;
    }
    return in.Failed() ? LXO_ERR_READ : LXO_OK;
}

bool LxoReader::ReadTable(const IffChunk& chunk) {
    // Works on a copy, so OnChunk still gets the body unread.
    CByteReader in = chunk.body;
    if (chunk.id == "VRSN"_4cc) {
        m_version = in.U32();
    } else if (chunk.id == "TAGS"_4cc) {
        while (in.BytesLeft()) m_tagNames.push_back(ReadIffString(in));
    } else if (chunk.id == "CHNM"_4cc) {
        // The bytes left limit the loop too, whatever count the file claims.
        for (uint32_t count = in.U32(); count > 0 && in.BytesLeft(); count--)
            m_channelNames.push_back(ReadIffString(in));
    }
    return !in.Failed();
}

LxoResult LxoReader::OnChunk(IffChunk& chunk) {
    if (chunk.id != "ITEM"_4cc) return LXO_OK;
    CByteReader& in = chunk.body;
    const std::string_view type = ReadIffString(in), name = ReadIffString(in);
    const uint32_t id = in.U32();
    if (in.Failed()) return LXO_ERR_READ;
    OnItemBegin(type, name, id);
    while (in.BytesLeft()) {
        IffChunk sub = IffChunk::ReadSub(in, IFF_UNPADDED);
        if (in.Failed() || sub.isCut) return LXO_ERR_READ;
        // Of all sub-chunks this one alone is padded.
        if (sub.id == "CHNC"_4cc && sub.body.Size() % 2 && in.BytesLeft()) in.Skip(1);
        const LxoResult result = OnItemSubChunk(sub);
        // Checked before the result, so a damaged body is reported as a read error. OnItemEnd is
        // reached only if all sub-chunks went well.
        if (sub.body.Failed()) return LXO_ERR_READ;
        if (result != LXO_OK) return result;
    }
    OnItemEnd();
    return LXO_OK;
}

LxoLayerRecord LxoReader::ReadLayerRecord(CByteReader& in) {
    constexpr size_t kSettingsSize = 22, kFirstTailSize = 24;
    LxoLayerRecord record;
    record.index = in.U16();
    in.U16(); // flags
    record.pivot = ReadIffVector(in);
    record.name = ReadIffString(in);
    in.Skip(kSettingsSize);
    // The parts at the end are optional; without the last, referenceId keeps its default.
    if (in.BytesLeft()) in.Skip(kFirstTailSize);
    if (in.BytesLeft()) record.referenceId = in.U32();
    return record;
}

LxoResult LxoReader::ReadValue(CByteReader& in, unsigned type, LxoValue& value) {
    constexpr unsigned kIgnored = 0x20, kAlsoFloat = 0x4E56;
    // kAlsoFloat doesn't contain this bit, so it is still recognised afterwards.
    type &= ~kIgnored;
    value = {};
    value.type = type == kAlsoFloat ? LXO_FLOAT : LxoValueType(type & ~unsigned(LXO_WITH_ENVELOPE));
    switch (value.type) {
    case LXO_INTEGER: value.integer = in.I32(); return LXO_OK;
    case LXO_FLOAT: value.real = in.F32(); return LXO_OK;
    case LXO_STRING: value.text = ReadIffString(in); return LXO_OK;
    // The size of an unknown type is unknown as well, so reading can't go on behind it.
    default: return LXO_ERR_VALUE_TYPE;
    }
}

LxoResult LxoReader::ReadChannel(CByteReader& in, std::string_view& name, LxoValue& value) const {
    const uint32_t index = ReadIffIndex(in);
    // An index beyond the list gives an empty name, not an error.
    name = index < m_channelNames.size() ? m_channelNames[index] : std::string_view();
    const uint16_t type = in.U16();
    // The envelope's index stands before the value and must be read to get there.
    if (type & LXO_WITH_ENVELOPE) ReadIffIndex(in);
    return ReadValue(in, type, value);
}
