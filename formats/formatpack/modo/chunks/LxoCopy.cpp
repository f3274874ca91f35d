/*
 * Rewrites a file chunk by chunk, as the reader hands the chunks over. LxoCopy passes them on
 * unchanged, while LxoUpdater puts new geometry behind the start of a replaced layer and drops the
 * old geometry chunks that follow. Which layer is being replaced is state that lasts from one
 * layer start to the next, so the order of the chunks decides what is dropped.
 */
#include "formats/formatpack/modo/chunks/LxoCopy.h"

#include "platform/core/WriterName.h"

LxoResult LxoCopy::Run() {
    const LxoResult result = Parse();
    return result != LXO_OK ? result : m_writer.GetStatus();
}

LxoResult LxoCopy::OnChunk(IffChunk& chunk) {
    // A chunk that the source cuts short stops the copy, so that no partial chunk is written.
    if (chunk.isCut) return LXO_ERR_READ;
    if (chunk.id == "CHNM"_4cc) m_writer.SetChannelNames(GetChannelNames());
    m_writer.Chunk(chunk.id, IffBytes{chunk.GetBytes()});
    return LXO_OK;
}

void LxoCopy::OnItemBegin(std::string_view type, std::string_view name, uint32_t id) {
    m_writer.Begin("ITEM"_4cc);
    m_writer.Put(type, name, id); // 0 is an id as any other
}

LxoResult LxoCopy::OnItemSubChunk(IffChunk& chunk) {
    m_writer.SubChunk(chunk.id, IffBytes{chunk.GetBytes()});
    // Evens out the length: a CHNC of 7 bytes gets an eighth.
    if (chunk.id == "CHNC"_4cc && chunk.GetBytes().size() % 2) m_writer.Put(IffBytes{{"", 1}});
    return LXO_OK;
}

LxoResult LxoUpdater::OnChunk(IffChunk& chunk) {
    if (chunk.isCut) return LXO_ERR_READ;
    if (chunk.id == "LAYR"_4cc) {
        const LxoLayerRecord record = ReadLayerRecord(chunk.body);
        m_lastLayerIndex = record.index;
        const bool isReplaced = StartLayer(record.referenceId);
        LxoCopy::OnChunk(chunk);
        if (isReplaced) m_writer.WriteGeometry(*m_replacement);
    } else if (chunk.id == "3GRP"_4cc) {
        // The top bit is no part of the id: 0x80000005 looks for the replacement of 5.
        constexpr uint32_t kIdMask = 0x7FFFFFFF;
        chunk.body.U32(); // number of surfaces
        if (!StartLayer(chunk.body.U32() & kIdMask)) return LxoCopy::OnChunk(chunk);
        // A replaced group turns into a layer, whose index follows that of the last one.
        m_writer.WriteLayerRecord({++m_lastLayerIndex, m_replacement->id});
        m_writer.WriteGeometry(*m_replacement);
    } else if (chunk.id == "TAGS"_4cc && GetTagNames().size() == m_presentTags) {
        WriteNewTags(chunk.GetBytes());
    } else if (chunk.id == "VRSN"_4cc && m_isMoved) {
        WriteVersion(chunk);
    } else if (!m_stills.empty() && LxoStillNames::IsStill(chunk)) {
        return LxoReader::OnChunk(chunk);
    } else if (!m_replacement || !NoteLoss(chunk)) {
        return LxoCopy::OnChunk(chunk);
    }
    return LXO_OK;
}

LxoResult LxoUpdater::OnItemSubChunk(IffChunk& chunk) {
    // The name is empty for sub-chunks other than the picture's, which are therefore copied as
    // long as the map has no empty key.
    const std::string* still = FindValue(m_stills, LxoStillNames::GetName(chunk));
    if (!still) return LxoCopy::OnItemSubChunk(chunk);
    m_writer.SubChunk(chunk.id, ReadIffString(chunk.body), std::string_view(*still));
    return LXO_OK;
}

void LxoUpdater::WriteVersion(IffChunk& chunk) {
    const uint32_t major = chunk.body.U32(), minor = chunk.body.U32();
    std::string comment(ReadIffString(chunk.body));
    // Looking for the name first keeps repeated copies from lengthening the comment each time.
    if (comment.find(WRITER_NAME) == comment.npos) comment += ", changed by " WRITER_NAME;
    m_writer.Chunk(chunk.id, major, minor, std::string_view(comment));
}

bool LxoUpdater::StartLayer(uint32_t id) {
    // A source without tags has no list to lengthen, so the new one goes out before the first
    // layer. Writing empties m_newTags, and later layers don't repeat it.
    if (m_presentTags == 0 && !m_newTags.empty()) WriteNewTags({});
    m_replacement = GetValueOr(m_replacements, id, nullptr);
    return m_replacement != nullptr;
}

void LxoUpdater::WriteNewTags(std::string_view present) {
    m_writer.Begin("TAGS"_4cc);
    m_writer.Put(IffBytes{present});
    for (const std::string& tag : std::exchange(m_newTags, {})) m_writer.Put(tag);
    m_writer.End();
}

bool LxoUpdater::NoteLoss(const IffChunk& chunk) {
    // Reads through a copy, so that the chunk's own reader stays where it is for whoever copies
    // the chunk afterwards.
    CByteReader in = chunk.body;
    const uint32_t type = in.U32();
    switch (chunk.id) {
    case "POLS"_4cc:
        // Faces of another type count as lost only if the replacement has no run of that type.
        if (LXtGeomData::AreFaces(type) && type != "FACE"_4cc &&
            std::ranges::find(m_replacement->runs, type, &IffPolygonRun::type) == m_replacement->runs.end())
            m_losses.polygonTypes.insert(type);
        return true;
    case "PTAG"_4cc:
        if (type != "MATR"_4cc && in.BytesLeft()) m_losses.tagTypes.insert(type);
        return true;
    case "VMAP"_4cc:
    case "VMAD"_4cc:
    case "VMED"_4cc:
        in.U16(); // dimension
        ReadIffString(in);
        if (type != "TXUV"_4cc && type != "NORM"_4cc && type != "RGB "_4cc && type != "RGBA"_4cc && in.BytesLeft())
            m_losses.mapTypes.insert(type);
        return true;
    case "VMPA"_4cc: // the settings of the map behind it
    case "3SRF"_4cc:
    case "PART"_4cc:
    case "PNTS"_4cc:
    case "TRIS"_4cc:
    case "TTGS"_4cc:
    case "VRTS"_4cc:
    case "VVEC"_4cc: return true;
    default: return false;
    }
}

bool LxoStillNames::IsStill(const IffChunk& item) {
    CByteReader in = item.body;
    return item.id == "ITEM"_4cc && ReadIffString(in) == "videoStill";
}

std::string LxoStillNames::GetName(const IffChunk& subChunk) {
    CByteReader in = subChunk.body;
    const bool isName = subChunk.id == "CHNS"_4cc && ReadIffString(in) == "filename";
    return std::string(isName ? ReadIffString(in) : std::string_view());
}
