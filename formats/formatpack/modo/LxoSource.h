#pragma once

#include "platform/core/Numbers.h"
#include "platform/core/Text.h"

#include <set>
#include <string>

/// In the user data of a UV channel: the name of its map.
constexpr uint32_t kLxoMapNameKey = "ORNM"_4cc;
/// In the user data of an object: the type of its subdivided polygons.
constexpr uint32_t kLxoSubdivisionKey = "SUBD"_4cc;
/// In the user data of a node: the program's views don't show it, but rendered pictures do.
constexpr uint32_t kLxoOnlyRenderedKey = "RNDR"_4cc;

/// What a scene keeps of its file for an update.
struct LxoSource {
    /// In the user data of an object: the address of its layer's entry in `layers`, which tells it from the objects of
    /// other files.
    static constexpr uint32_t kLayerKey = "PLXO"_4cc;
    /// In the user data of a node: where it places its object, as a matrix.
    static constexpr uint32_t kPlaceKey = "PLCE"_4cc;

    CString name;
    std::string file; ///< its bytes, as later updates start from them again
    std::set<uint32_t> layers;
};
