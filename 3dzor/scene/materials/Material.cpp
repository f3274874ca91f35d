/*
 * Holds what a surface looks like. Colors, factors and the smooth angle are keys that the base
 * class evaluates at a time, each with a default for when there is none; maps sit in one slot per
 * type. A material may have an owner that keeps it in a hash, so the setters of the name and the
 * diffuse color take it out first and put it back after. Ids come from one counter for the whole
 * program, which loading raises by the ids it reads.
 */
#include "3dzor/scene/materials/Material.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/scene/materials/Materials.h"
#include "3dzor/scene/objects/IdCounter.h"
#include "3dzor/scene/settings/3DPreferences.h"

#include <algorithm>
#include <numbers>

IMPLEMENT_SERIAL(C3DMaterial, CObject, 1)

namespace {

CIdCounter materialIds;

// The first half names the type, and GetValue and SetValue must be used with it: CRGBColor for
// COLO, float for FLOA.
constexpr uint64_t kAmbientColor = KeyId("COLO"_4cc, "MTAR"_4cc);
constexpr uint64_t kDiffuseColor = KeyId("COLO"_4cc, "MTDR"_4cc);
constexpr uint64_t kSpecularColor = KeyId("COLO"_4cc, "MTSR"_4cc);
constexpr uint64_t kAmbientFactor = KeyId("FLOA"_4cc, "MTAF"_4cc);
constexpr uint64_t kDiffuseFactor = KeyId("FLOA"_4cc, "MTDF"_4cc);
constexpr uint64_t kSpecularFactor = KeyId("FLOA"_4cc, "MTSF"_4cc);
constexpr uint64_t kTransparency = KeyId("FLOA"_4cc, "MTTY"_4cc);
constexpr uint64_t kBumpFactor = KeyId("FLOA"_4cc, "MTBM"_4cc);
constexpr uint64_t kSmoothAngle = KeyId("FLOA"_4cc, "MTSM"_4cc);
constexpr uint64_t kVertexColorFactor = KeyId("FLOA"_4cc, "MTVC"_4cc);

constexpr CRGBColor kDefaultAmbient{30, 30, 30, 255};
constexpr CRGBColor kDefaultColor{192, 192, 192, 255};

// Written so that NaN, for which the comparison is false, becomes 0 as well.
float Clamp(float factor) { return factor > 0 ? std::min(factor, 1.0f) : 0; }

// The casts drop the fraction: 30 * 0.25 is 7.5 and becomes 7. Factors have to lie within 0 and 1,
// or the result might not fit into a byte.
CRGBColor Multiply(const CRGBColor& color, float factor, float alphaFactor = 1) {
    return {uint8_t(color.r * factor), uint8_t(color.g * factor), uint8_t(color.b * factor),
            uint8_t(color.a * alphaFactor)};
}

void ToFloats(const CRGBColor& color, float factor, float alphaFactor, float out[4]) {
    out[0] = color.r / 255.0f * factor;
    out[1] = color.g / 255.0f * factor;
    out[2] = color.b / 255.0f * factor;
    out[3] = color.a / 255.0f * alphaFactor;
}

}

C3DMaterial::C3DMaterial() : m_id(CreateID()) {}

uint32_t C3DMaterial::CreateID() { return materialIds.Next(); }

C3DMaterial& C3DMaterial::operator=(const C3DMaterial& other) {
    if (&other == this) return *this;
    // Removed while the old values still stand, as the new ones would lead to another hash. The id
    // and the owner are not copied: both belong to this object.
    if (m_owner) m_owner->HashRemove(this);
    C3DKeyframable::operator=(other);
    m_name = other.m_name;
    m_extras = other.m_extras;
    m_flags = other.m_flags & ~MATERIAL_CHANGES;
    m_vertexColorChannel = other.m_vertexColorChannel;
    for (size_t i = 0; i < m_maps.size(); i++)
        if (other.m_maps[i]) m_maps[i] = std::make_unique<CMaterialMap>(*other.m_maps[i]);
    if (m_owner) m_owner->HashInsert(this);
    return *this;
}

bool C3DMaterial::operator==(const C3DMaterial& other) const {
    return m_name == other.m_name && HasSameParameters(other);
}

// Name, id and flags don't count here. Maps are compared by content, and two empty slots are
// equal.
bool C3DMaterial::HasSameParameters(const C3DMaterial& other) const {
    return m_vertexColorChannel == other.m_vertexColorChannel && C3DKeyframable::operator==(other) &&
           m_extras.statements == other.m_extras.statements &&
           std::ranges::equal(m_maps, other.m_maps,
                              [](const auto& a, const auto& b) { return a && b ? *a == *b : !a && !b; });
}

void C3DMaterial::SetName(const CString& name) {
    if (name == m_name) return;
    if (m_owner) m_owner->HashRemove(this);
    m_name = name;
    if (m_owner) m_owner->HashInsert(this);
}

template <class T> T C3DMaterial::GetValue(int t, uint64_t id, T missing) const {
    C3DTypeKey<T> key(id, missing);
    Evaluate(t, key);
    return key.GetValue();
}

template <class T> void C3DMaterial::SetValue(int t, uint64_t id, T value) {
    CreateKey<C3DTypeKey<T>>(t, id).SetValue(value);
}

CRGBColor C3DMaterial::GetAmbientColor(int t, bool factor) const {
    const CRGBColor color = GetValue(t, kAmbientColor, kDefaultAmbient);
    return factor ? Multiply(color, GetAmbientFactor(t)) : color;
}
CRGBColor C3DMaterial::GetDiffuseColor(int t, bool factor) const {
    const CRGBColor color = GetValue(t, kDiffuseColor, kDefaultColor);
    // Transparency lowers the alpha only: 255 with a transparency of 0.25 gives 191.25, cut to
    // 191.
    return factor ? Multiply(color, GetDiffuseFactor(t), 1 - GetTransparencyFactor(t)) : color;
}
CRGBColor C3DMaterial::GetSpecularColor(int t, bool factor) const {
    const CRGBColor color = GetValue(t, kSpecularColor, kDefaultColor);
    return factor ? Multiply(color, GetSpecularFactor(t)) : color;
}

void C3DMaterial::SetAmbientColor(int t, const CRGBColor& color) { SetValue(t, kAmbientColor, color); }
void C3DMaterial::SetSpecularColor(int t, const CRGBColor& color) { SetValue(t, kSpecularColor, color); }
// Unlike the other two, this color takes part in the owner's hash, so the entry is removed under
// the old color and inserted under the new one.
void C3DMaterial::SetDiffuseColor(int t, const CRGBColor& color) {
    if (m_owner) m_owner->HashRemove(this);
    SetValue(t, kDiffuseColor, color);
    if (m_owner) m_owner->HashInsert(this);
}

void C3DMaterial::FloatGetAmbientColor(int t, float color[4]) const {
    ToFloats(GetAmbientColor(t), GetAmbientFactor(t), 1, color);
}
void C3DMaterial::FloatGetDiffuseColor(int t, float color[4]) const {
    ToFloats(GetDiffuseColor(t), GetDiffuseFactor(t), 1 - GetTransparencyFactor(t), color);
}
void C3DMaterial::FloatGetSpecularColor(int t, float color[4]) const {
    ToFloats(GetSpecularColor(t), GetSpecularFactor(t), 1, color);
}

float C3DMaterial::GetAmbientFactor(int t) const { return GetValue(t, kAmbientFactor, 1.0f); }
float C3DMaterial::GetDiffuseFactor(int t) const { return GetValue(t, kDiffuseFactor, 1.0f); }
float C3DMaterial::GetSpecularFactor(int t) const { return GetValue(t, kSpecularFactor, 1.0f); }
float C3DMaterial::GetTransparencyFactor(int t) const { return GetValue(t, kTransparency, 0.0f); }
float C3DMaterial::GetBumpFactor(int t) const { return GetValue(t, kBumpFactor, 1.0f); }
void C3DMaterial::SetAmbientFactor(int t, float factor) { SetValue(t, kAmbientFactor, Clamp(factor)); }
void C3DMaterial::SetDiffuseFactor(int t, float factor) { SetValue(t, kDiffuseFactor, Clamp(factor)); }
void C3DMaterial::SetSpecularFactor(int t, float factor) { SetValue(t, kSpecularFactor, Clamp(factor)); }
void C3DMaterial::SetTransparencyFactor(int t, float factor) { SetValue(t, kTransparency, Clamp(factor)); }
void C3DMaterial::SetBumpFactor(int t, float factor) { SetValue(t, kBumpFactor, Clamp(factor)); }

bool C3DMaterial::IsTransparent(int t) const { return GetTransparencyFactor(t) > 0 || GetDiffuseColor(t).a < 255; }

float C3DMaterial::GetSmoothAngle(int t, bool* inherited) const {
    // SetSmoothAngle stores -1 unchanged, so the tests for equality can rely on it. The
    // preferences then decide, and `inherited` says so.
    const float radians = GetValue(t, kSmoothAngle, -1.0f);
    if (inherited) *inherited = radians == -1;
    return radians == -1 ? C3DPreferences::Get3DPreferences().GetSmoothAngle() : radians;
}
void C3DMaterial::SetSmoothAngle(int t, float radians) {
    // -1 must pass by the clamp, as it means that the angle is inherited. Other values end within
    // 0 and pi: -0.5 becomes 0, and 4 becomes pi.
    SetValue(t, kSmoothAngle, radians == -1 ? radians : std::clamp(radians, 0.0f, std::numbers::pi_v<float>));
}

unsigned C3DMaterial::GetVertexColor(int t, float& factor) const {
    factor = GetValue(t, kVertexColorFactor, 1.0f);
    return m_vertexColorChannel;
}
void C3DMaterial::SetVertexColor(int t, unsigned channelId, float factor) {
    SetValue(t, kVertexColorFactor, Clamp(factor));
    // The factor can change over time, the channel can't: a call for one time sets it for the
    // others, too.
    m_vertexColorChannel = channelId;
}

CMaterialMap* C3DMaterial::GetMaterialMap(MapType type) const {
    // Slots start at type 1. Type 0 wraps to the largest size_t and fails the range check like a
    // type that is too high.
    const size_t slot = size_t(type) - 1;
    return slot < m_maps.size() ? m_maps[slot].get() : nullptr;
}

CMaterialMap* C3DMaterial::AddMaterialMap(const CString& file, unsigned channelId, MapType type,
                                          MapProjection projection) {
    const size_t slot = size_t(type) - 1;
    if (file.IsEmpty() || slot >= m_maps.size()) return nullptr;
    // A slot that is taken keeps its map; the caller gets that one back, and `file`, `channelId`
    // and `projection` are ignored.
    if (!m_maps[slot]) m_maps[slot] = CMaterialMap::Create(file, channelId, type, projection);
    return m_maps[slot].get();
}

bool C3DMaterial::RemoveTextures() {
    // Asked before the slots are emptied. The result tells of maps only, not of statements that
    // go.
    const bool hasMaps = std::ranges::any_of(m_maps, [](const auto& map) { return map != nullptr; });
    m_maps = {};
    std::erase_if(m_extras.statements, [](const CMaterialExtras::CStatement& statement) {
        // A statement goes if it names a file or if its arguments begin with a dash; one without a
        // keyword stays in either case.
        const bool isOption = statement.arguments.Find(L'-') == 0;
        return !statement.keyword.IsEmpty() && (isOption || !statement.file.IsEmpty());
    });
    return hasMaps;
}

void C3DMaterial::ChangeChannelID(const CChannelRenumbering& renumbering) {
    if (const auto* info = renumbering.Find({m_vertexColorChannel, CHANNEL_VC})) m_vertexColorChannel = info->id;
    for (const auto& map : m_maps)
        if (map) map->ChangeChannelID(renumbering);
}

void C3DMaterial::Serialize(CArchiveEx& archive) {
    SerializeKeys(archive);
    if (archive.IsStoring()) {
        // Reading takes the values in just this order, so both branches must change together.
        archive << m_flags << m_name;
        // Cleared after the flags are written, so the archive still holds them as they were.
        SetFlags(MATERIAL_CHANGES, false);
        for (const auto& map : m_maps) {
            archive << uint32_t(map != nullptr);
            if (map) map->Serialize(archive);
        }
        archive << m_vertexColorChannel << m_id;
        return;
    }
    archive >> m_flags >> m_name;
    for (auto& map : m_maps) {
        uint32_t hasMap;
        archive >> hasMap;
        // A slot without a stored map is emptied, whatever it held before.
        map = hasMap ? std::make_unique<CMaterialMap>() : nullptr;
        if (map) map->Serialize(archive);
    }
    archive >> m_vertexColorChannel >> m_id;
    // Otherwise CreateID could give a new material an id that was just read.
    materialIds.Raise(m_id);
}
