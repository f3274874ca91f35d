#include "formats/formatpack/lightwave/LwsScript.h"

#include "3dzor/scene/animation/Keyframable.h"
#include "platform/core/Lookup.h"
#include "platform/core/Words.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"

namespace {

/// An item's id has its type in the top four bits; that of a bone then its own number, and its object's in the low 16.
enum ItemType : uint32_t { PLAIN_INDEX = 0, OBJECT = 1, BONE = 4 };
constexpr uint32_t kIndexMask = 0x0FFFFFFF, kObjectOfBoneMask = 0xFFFF, kBoneNumberMask = 0xFFF;
constexpr int kFirstVersionWithIds = 4;

constexpr uint32_t GetType(uint32_t id) { return id >> 28; }
constexpr uint32_t MakeBoneId(uint32_t bone, uint32_t object) {
    return BONE << 28 | (bone & kBoneNumberMask) << 16 | (object & kObjectOfBoneMask);
}

class CScriptReader {
public:
    CScriptReader(std::string_view text, LwsScript& script) : m_words(text), m_script(script) {}
    void Run();

private:
    /// In lower case, good until the next one; empty at the end.
    const std::string& NextToken();
    CString ReadRestOfLine();
    /// kIffNone when it is none.
    uint32_t ReadItemId();

    void Obey(const std::string& keyword);
    /// Reads its id where the version has one, and makes it the current item.
    LwsItem& AddObjectItem();
    void AddBone();
    void ReadChannel();
    void ReadPivotPosition();
    LwsItem* GetItem() { return m_hasItem ? &m_script.items.back() : nullptr; }

    CWordReader<> m_words;
    std::string m_token;
    LwsScript& m_script;
    int m_version = 0, m_framesPerSecond = 60;
    uint32_t m_objects = 0, m_bones = 0;
    bool m_hasItem = false;
    std::map<uint32_t, uint32_t> m_itemOfId; // objects by their plain index
};

const std::string& CScriptReader::NextToken() {
    m_token = m_words.NextWord();
    for (char& letter : m_token) letter = ToAsciiLower(letter);
    return m_token;
}

CString CScriptReader::ReadRestOfLine() {
    const std::string_view line = m_words.RestOfLine();
    CString rest = FromNarrowText(line);
    rest.Trim();
    return rest;
}

uint32_t CScriptReader::ReadItemId() {
    const std::string& token = NextToken();
    uint32_t id = kIffNone;
    std::from_chars(token.data(), token.data() + std::min<size_t>(token.size(), 8), id, 16);
    return id;
}

void CScriptReader::Run() {
    int pluginDepth = 0;
    while (!NextToken().empty() && !ShouldCancelThread()) {
        if (m_token == "plugin")
            pluginDepth++;
        else if (m_token == "endplugin")
            pluginDepth = std::max(pluginDepth - 1, 0);
        else if (pluginDepth == 0)
            Obey(m_token);
    }
    m_script.endsInPlugin = pluginDepth > 0;
    for (LwsItem& item : m_script.items) item.parent = GetValueOr(m_itemOfId, item.parent, kIffNone);
}

void CScriptReader::Obey(const std::string& keyword) {
    int number = 0;
    if (keyword == "lwsc") {
        if (m_words.ReadNumber(number)) m_version = number;
    } else if (keyword == "framespersecond") {
        if (m_words.ReadNumber(number)) m_framesPerSecond = number;
    } else if (keyword == "loadobjectlayer") {
        m_words.ReadNumber(number); // layer 0 doesn't exist
        LwsItem& item = AddObjectItem();
        item.layer = number;
        item.objectFile = ReadRestOfLine();
    } else if (keyword == "loadobject") {
        LwsItem& item = AddObjectItem();
        item.objectFile = ReadRestOfLine();
    } else if (keyword == "addnullobject") {
        LwsItem& item = AddObjectItem();
        item.name = LowerCaseString(ReadRestOfLine());
    } else if (keyword == "addbone") {
        AddBone();
    } else if (keyword == "addlight" || keyword == "addcamera") {
        m_hasItem = false;
    } else if (keyword == "channel") {
        ReadChannel();
    } else if (keyword == "bonename") {
        const CString name = LowerCaseString(ReadRestOfLine());
        if (GetItem()) GetItem()->name = name;
    } else if (!GetItem()) {
        return;
    } else if (keyword == "parentitem") {
        const uint32_t id = ReadItemId();
        if (GetType(id) == BONE) GetItem()->parent = id;
        if (GetType(id) == OBJECT || GetType(id) == PLAIN_INDEX) GetItem()->parent = id & kIndexMask;
    } else if (keyword == "showobject") {
        if (int color; m_words.ReadNumber(number) && m_words.ReadNumber(color) && number == 0)
            GetItem()->isHidden = true;
    } else if (keyword == "pivotposition") {
        ReadPivotPosition();
    } else if (keyword == "objectmotion" || keyword == "parentobject") {
        const std::string_view next = CWordReader(m_words).NextWord();
        m_script.hasOldMotion |= !IsSameWord(next, "NumChannels") && !IsSameWord(next, "Channel");
    }
}

LwsItem& CScriptReader::AddObjectItem() {
    uint32_t index = m_objects++;
    if (const uint32_t id = m_version >= kFirstVersionWithIds ? ReadItemId() : kIffNone; id != kIffNone)
        index = id & (GetType(id) == BONE ? kObjectOfBoneMask : kIndexMask);
    m_itemOfId[index] = uint32_t(m_script.items.size());
    m_bones = 0;
    m_hasItem = true;
    return m_script.items.emplace_back();
}

void CScriptReader::AddBone() {
    const uint32_t counted = MakeBoneId(m_bones++, m_objects - 1);
    const uint32_t id = m_version >= kFirstVersionWithIds ? ReadItemId() : kIffNone;
    if (id == kIffNone || GetType(id) == BONE)
        m_itemOfId[id == kIffNone ? counted : id] = uint32_t(m_script.items.size());
    m_hasItem = true;
    m_script.items.emplace_back();
}

void CScriptReader::ReadChannel() {
    int channel = 0;
    if (!m_words.ReadNumber(channel)) return;
    while (!NextToken().empty() && m_token != "}") {
        if (m_token != "key" || !GetItem()) continue;
        float value = 0, seconds = 0, shape = 0, unused = 0;
        C3DTCBCurve curve;
        for (float* field : {&value, &seconds, &shape, &curve.tension, &curve.continuity, &curve.bias, &curve.easeTo,
                             &curve.easeFrom, &unused})
            if (!m_words.ReadNumber(*field)) return;
        constexpr int kLastFrame = 1 << 29; // so that frames can be subtracted
        const int frame = std::clamp(ToInt(float(m_framesPerSecond) * seconds), -kLastFrame, kLastFrame);
        if (std::isfinite(value))
            GetItem()->motion.SetKey(channel, frame, value, shape == 0 ? std::optional(curve) : std::nullopt);
    }
}

void CScriptReader::ReadPivotPosition() {
    float coordinate = 0;
    for (int axis = 0; axis < 3 && m_words.ReadNumber(coordinate); axis++) GetItem()->hasPivot |= coordinate != 0;
}

}

void CLwsMotion::SetKey(int channel, int frame, float value, const std::optional<C3DTCBCurve>& curve) {
    if (channel < 0 || channel >= kChannels) return;
    m_values[{channel, frame}] = value;
    std::optional<C3DTCBCurve>& kept = m_curves[{frame, channel / 3}];
    if (curve) kept = curve;
}

float CLwsMotion::Evaluate(int channel, int frame) const {
    const auto next = m_values.lower_bound({channel, frame});
    const auto previous = next == m_values.begin() ? m_values.end() : std::prev(next);
    const auto exists = [&](auto key) { return key != m_values.end() && key->first.first == channel; };
    if (exists(next) && (next->first.second == frame || !exists(previous))) return next->second;
    if (!exists(previous)) return channel / 3 == kKinds - 1 ? 1 : 0;
    if (!exists(next)) return previous->second;
    const int from = previous->first.second, to = next->first.second;
    return std::lerp(previous->second, next->second, float(double(frame - from) / (to - from)));
}

void CLwsMotion::AddKeysTo(C3DKeyframable& node) const {
    for (const auto& [place, curve] : m_curves) {
        const auto [frame, kind] = place;
        const C3DTVector<float> v(Evaluate(3 * kind, frame), Evaluate(3 * kind + 1, frame),
                                  Evaluate(3 * kind + 2, frame));
        std::unique_ptr<C3DKeyframe> key;
        if (kind == 0) {
            key = std::make_unique<C3DTranslateKey>(v);
        } else if (kind == 1) {
            auto rotation = std::make_unique<C3DRotateKey>();
            if (const CQuaternion turn(-double(v.x), -double(v.y), -double(v.z)); turn.IsValid())
                rotation->SetQuaternion(turn);
            key = std::move(rotation);
        } else {
            key = std::make_unique<C3DScaleKey>(v);
        }
        if (curve) key->SetKeyCurve(*curve);
        node.AddKey(frame, std::move(key));
    }
}

LwsScript::LwsScript(std::string_view text) { CScriptReader(text, *this).Run(); }
