/*
 * Copies the items and envelopes of a material preset into an LxoWriter, once or once per UV set.
 * WriteMaterialFromPreset first lets LxpTest look for a UV projection, then runs one LxpImport per
 * copy. While the base classes walk through the preset, its overrides replace ids by new ones and
 * put the material's tag on the first mask. Import finally adds a default shader if the preset
 * brought none. All state belongs to one pass, so a reader object serves for a single copy.
 */
#include "formats/formatpack/modo/chunks/LxoPreset.h"

#include "formats/formatpack/modo/chunks/LxoCopy.h"
#include "formats/formatpack/modo/chunks/LxoItems.h"
#include "zortools/foundation/files/IoFile.h"

namespace {

class LxpTest : public LxoReader {
public:
    using LxoReader::LxoReader;
    // Parse's result is of no interest, as finding the projection ends it with LXO_ABORT.
    bool HasUvProjection() { return Parse(), m_usesUvProjection; }

private:
    LxoResult OnItemSubChunk(IffChunk& chunk) override {
        CByteReader& in = chunk.body;
        LxoValue value;
        if (chunk.id == "CHNL"_4cc && ReadIffString(in) == "projType") ReadValue(in, in.U16(), value);
        // Reset at each sub-chunk, yet a hit survives because the abort ends the reading at once.
        m_usesUvProjection = value.text == "uv";
        return m_usesUvProjection ? LXO_ABORT : LXO_OK;
    }

    bool m_usesUvProjection = false;
};

class LxpImport : public LxoCopy {
public:
    LxpImport(std::string_view preset, LxoWriter& target, const std::string& material, bool perUvSet, int uvSet)
        : LxoCopy(preset, target), m_material(material), m_perUvSet(perUvSet), m_uvSet(uvSet) {}

    LxoResult Import();

private:
    LxoResult OnChunk(IffChunk& chunk) override;
    void OnItemBegin(std::string_view type, std::string_view name, uint32_t id) override;
    LxoResult OnItemSubChunk(IffChunk& chunk) override;
    void OnItemEnd() override;

    void CopyLink(CByteReader& in);
    void CopyText(CByteReader& in);
    void CopyGradient(CByteReader& in);
    LxoResult CopyChannel(CByteReader& in);
    std::string GetTag() const { return m_perUvSet ? LxoWriter::UvSetName(m_material, m_uvSet) : m_material; }
    std::string_view GetTagType() const { return m_perUvSet ? "Part" : "Material"; }
    uint32_t MapItem(uint32_t id);
    uint32_t MapEnvelope(uint32_t index);

    // A reference, so the material's name has to outlive the import.
    const std::string& m_material;
    bool m_perUvSet;
    int m_uvSet;
    // From the preset's ids to the writer's. A 0 marks an entry just created, so new ids must not
    // be 0.
    std::map<uint32_t, uint32_t> m_itemIds, m_envelopeIds;
    uint32_t m_firstMaskId = 0, m_maxChildIndex = 0;
    bool m_isInFirstMask = false, m_hasTag = false, m_hasDefaultShader = false;
};

LxoResult LxpImport::Import() {
    const uint32_t firstId = m_writer.GetItemCount() + 1;
    const LxoResult result = Run();
    // The shader goes behind the mask's other children: if their highest index is 3, it gets 4.
    // Without a mask, its parent is the id following the item count from before the copy.
    if (result == LXO_OK && !m_hasDefaultShader)
        WriteShaderItem(m_writer, "LxpShader", {m_firstMaskId ? m_firstMaskId : firstId, m_maxChildIndex + 1}, nullptr);
    return result;
}

// Gives a new id at the first mention, be it a link or the item itself, so links may point
// forwards as well as back.
uint32_t LxpImport::MapItem(uint32_t id) {
    uint32_t& mapped = m_itemIds[id];
    return mapped ? mapped : mapped = m_writer.TakeItemId();
}

uint32_t LxpImport::MapEnvelope(uint32_t index) {
    uint32_t& mapped = m_envelopeIds[index];
    return mapped ? mapped : mapped = m_writer.TakeEnvelopeIndex();
}

LxoResult LxpImport::OnChunk(IffChunk& chunk) {
    constexpr uint32_t kFirstVersionWithEnvelopeTypes = 2;
    if (chunk.isCut) return LXO_ERR_READ;
    if (chunk.id != "ENVL"_4cc) return LxoReader::OnChunk(chunk);
    CByteReader& in = chunk.body;
    const uint32_t index = MapEnvelope(ReadIffIndex(in));
    // Older files have no type field; reading one would eat the first four bytes of the envelope's
    // data.
    const uint32_t type = GetVersion() >= kFirstVersionWithEnvelopeTypes ? in.U32() : 0;
    m_writer.WriteEnvelope(type, index, in.Text(in.BytesLeft()));
    return LXO_OK;
}

void LxpImport::OnItemBegin(std::string_view type, std::string_view name, uint32_t id) {
    m_hasDefaultShader |= type == "defaultShader";
    // True for one mask at most, since its mapped id is stored in the next line. The id also tells
    // CopyLink which links lead to its children.
    m_isInFirstMask = type == "mask" && m_firstMaskId == 0;
    if (m_isInFirstMask) m_firstMaskId = MapItem(id);
    m_writer.BeginItem(type, m_isInFirstMask && m_perUvSet ? LxoWriter::UvSetName(name, m_uvSet) : name, MapItem(id));
}

LxoResult LxpImport::OnItemSubChunk(IffChunk& chunk) {
    switch (chunk.id) {
    case "LINK"_4cc: CopyLink(chunk.body); return LXO_OK;
    case "CHNS"_4cc: CopyText(chunk.body); return LXO_OK;
    case "GRAD"_4cc: CopyGradient(chunk.body); return LXO_OK;
    case "CHAN"_4cc: return CopyChannel(chunk.body);
    default: return LxoCopy::OnItemSubChunk(chunk);
    }
}

void LxpImport::OnItemEnd() {
    // A mask whose texts held no "ptag" would not be bound to the material, so both texts are
    // added before the item is closed.
    if (m_isInFirstMask && !m_hasTag) m_writer.Add({{"ptag", LxoText{GetTag()}}, {"ptyp", LxoText{GetTagType()}}});
    m_writer.End();
}

void LxpImport::CopyLink(CByteReader& in) {
    const std::string_view name = ReadIffString(in);
    const uint32_t target = in.U32(), index = in.U32();
    if (target == kIffNone) return;
    // The first mask is the root of the copy: its links are redirected to a place given by the
    // writer, while the others keep their index below the mapped parent.
    const LxoLink link = m_isInFirstMask ? m_writer.TakeShaderPlace() : LxoLink{MapItem(target), index};
    if (link.id == m_firstMaskId) m_maxChildIndex = std::max(m_maxChildIndex, index);
    m_writer.Add({{name, link}});
}

void LxpImport::CopyText(CByteReader& in) {
    const std::string_view name = ReadIffString(in);
    std::string text(ReadIffString(in));
    // Applies even to a preset copied once, which then gets the name of set 1.
    if (name == "uvMap") text = LxoWriter::UvSetName(m_material, m_uvSet);
    if (m_isInFirstMask && name == "ptyp") text = GetTagType();
    if (m_isInFirstMask && name == "ptag") text = GetTag(), m_hasTag = true;
    m_writer.Add({{name, LxoText{text}}});
}

void LxpImport::CopyGradient(CByteReader& in) {
    const std::string_view name = ReadIffString(in);
    // The fields behind the envelope are optional, from the back. Braces keep the two reads in
    // order.
    LxoGradient gradient{MapEnvelope(ReadIffIndex(in)), in.BytesLeft() ? in.U32() : 0};
    if (in.BytesLeft()) gradient.first = ReadIffString(in);
    if (in.BytesLeft()) gradient.second = ReadIffString(in);
    m_writer.Add({{name, gradient}});
}

/// Its index is that of the preset's list, which is not copied, so it goes by its name.
LxoResult LxpImport::CopyChannel(CByteReader& in) {
    std::string_view name;
    LxoValue value;
    const LxoResult result = ReadChannel(in, name, value);
    // The value is passed on in its own type; what is neither integer nor float goes as text.
    const LxoNamed named = value.type == LXO_INTEGER ? LxoNamed{value.integer}
                           : value.type == LXO_FLOAT ? LxoNamed{value.real}
                                                     : LxoNamed{value.text};
    m_writer.Add({{name, named, !name.empty()}});
    return result;
}

}

LxoResult WriteMaterialFromPreset(LxoWriter& writer, const LXtMaterial& material) {
    IoFile file;
    if (!file.OpenFile(FromUtf8(material.presetPath), true)) return LXO_ERR_NOT_OPEN;
    const std::string_view preset = file.GetText();
    // A material with 3 UV sets gets 3 copies if the preset projects by UV, otherwise one. The
    // test is skipped when there is a single set.
    const bool perUvSet = material.uvSetCount > 1 && LxpTest(preset).HasUvProjection();
    LxoResult result = LXO_OK;
    // Each copy has a new LxpImport and thus fresh id maps, or the second would reuse the items of
    // the first. The first failure ends the loop.
    for (int set = 1; set <= (perUvSet ? material.uvSetCount : 1) && result == LXO_OK; set++)
        result = LxpImport(preset, writer, material.name, perUvSet, set).Import();
    return result;
}
