#pragma once

#include "formats/common/Warnings.h"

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
    TEXT_BUMPS_LEFT_OUT,
    TEXT_COLORS_LEFT_OUT,
    TEXT_COLORS_LOST,
    TEXT_TAGS_DROPPED,
    TEXT_DETAIL_LOST,
    TEXT_NOT_IN_DOCUMENT,
    TEXT_AMBIENT_TEXTURES, ///< takes nothing
    TEXT_NOW_POLYGONS,
};

/// What warnings call it: its name, else its kind.
CString GetLabel(const c4d::Node& node);

}
