#pragma once

#include "platform/skp/Model.h"

#include <string_view>

namespace skp {

struct ReadResult {
    enum Outcome { DONE, NO_MODEL, TOO_OLD, DAMAGED, ENDLESS_NESTING };
    Outcome outcome = DONE;
    std::string reason{};       ///< what is damaged, for developers
    size_t damagedAt = 0;       ///< the byte; in the zip form that at which the archive begins
    size_t damagedElements = 0; ///< edges, faces and placements that were left out of a model that could be read
};

/// Reads a file of either form, from version 6 on, into an empty model. When that is done, all that the lists of
/// entities lead to exists and has usable numbers, and the definitions can be put in order.
ReadResult ReadModel(std::string_view file, Model& model);

/// The file, in the archive form of version 17. Nothing when the definitions can't be put in order. Pictures must be of
/// the kinds that can be stored; materials of one name get numbers.
std::optional<std::string> WriteModel(const Model& model);

}
