/*
 * Numbers the texts of the log messages and logs a counted one as a warning.
 */
#pragma once

#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/UserTexts.h"

// The numbers count up from the first, so TEXT_UNREADABLE is 41651; a text put in between moves
// those after it.
enum SkpText : unsigned {
    TEXT_TOO_OLD = 41650,
    TEXT_UNREADABLE,
    TEXT_ENDLESS_NESTING,
    TEXT_DAMAGED_ELEMENTS,
    TEXT_TOO_MANY_COPIES,
    TEXT_LOOSE_EDGES,
    TEXT_IMAGES,
    TEXT_ANNOTATIONS,
    TEXT_BACK_COLORS,
    TEXT_BROKEN_MAPPINGS,
    TEXT_TEXTURE_NOT_UNPACKED,
    TEXT_GROUP_NOT_WRITTEN,
    TEXT_SHAPES_NOT_WRITTEN,
    TEXT_UVS_NOT_WRITTEN,
    TEXT_TEXTURE_NOT_WRITTEN,
    TEXT_OBJECTS_NOT_WRITTEN,
};

/// Warns of how many things of a kind were left out, if any.
inline void ReportCount(CIoOptions& log, SkpText text, size_t count) {
    if (count > 0) log.AddLogInfo(IoLogInfo::warning, FormatString(text, count));
}
