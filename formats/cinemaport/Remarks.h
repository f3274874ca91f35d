#pragma once

#include "platform/core/Text.h"

#include <map>
#include <vector>

class CIoOptions;
namespace c4d {
class Node;
}

namespace cinema {

enum Text : unsigned {
    TEXT_OTHER_FILE = 14700,
    TEXT_DAMAGED_FILE,
    TEXT_UNTRIED,
    TEXT_TOO_DEEP,
    // These take a list of names.
    TEXT_NO_CACHE,
    TEXT_DEFORMERS,
    TEXT_MISPLACED,
    TEXT_DAMAGED_MESH,
    TEXT_DAMAGED_TAG,
    TEXT_JOINED_SEGMENTS,
    TEXT_NO_TARGET,
    TEXT_SPLINES_NOT_SHOWN,
    TEXT_TOO_LARGE,
    TEXT_OTHER_MATERIALS,
    TEXT_COLORS_LOST,
    TEXT_TAGS_DROPPED,
};

/// Gathers what was left out or changed, for one warning of each kind that names the objects.
class CRemarks {
public:
    void Add(Text text, const CString& name);
    void Add(Text text, const c4d::Node& node);

    bool Has(Text text) const { return m_names.contains(text); }
    CString GetText(Text text) const;
    void Log(CIoOptions& options) const;

private:
    std::map<Text, std::vector<CString>> m_names;
};

}
