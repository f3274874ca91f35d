#pragma once

#include "3dzor/scene/animation/Keyframe.h"
#include "formats/formatpack/iff/IffChunks.h"

#include <map>
#include <optional>
#include <vector>

class C3DKeyframable;

/// The keys of an item: position, rotation (heading, pitch, bank) and scale, each in three channels of their own.
class CLwsMotion {
public:
    /// Channels beyond those nine are passed over.
    void SetKey(int channel, int frame, float value, const std::optional<C3DTCBCurve>& curve);
    /// Where only some channels of a kind have a key, the others keep their course.
    void AddKeysTo(C3DKeyframable& node) const;

private:
    static constexpr int kKinds = 3, kChannels = 3 * kKinds;

    float Evaluate(int channel, int frame) const;

    std::map<std::pair<int, int>, float> m_values;                      // by channel and frame
    std::map<std::pair<int, int>, std::optional<C3DTCBCurve>> m_curves; // by frame and kind
};

/// An object, a null or a bone of a scene.
struct LwsItem {
    CString name;
    std::optional<CString> objectFile; ///< as the scene names it
    std::optional<int> layer;          ///< counted from 1; nothing for the whole file
    uint32_t parent = kIffNone;        ///< index of an item
    bool isHidden = false;
    bool hasPivot = false;
    CLwsMotion motion;
};

/// What the text of a LightWave scene says; lights, cameras and the data of plug-ins are passed over.
struct LwsScript {
    explicit LwsScript(std::string_view text);

    std::vector<LwsItem> items;
    bool hasOldMotion = false; ///< in a form that is not read
    bool endsInPlugin = false;
};
