/*
 * Numbers the messages of the IFF formats and passes warnings on to the log of an import or
 * export. Add turns an id and its arguments into a sentence, and a set for each id drops repeats.
 */
#pragma once

#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/UserTexts.h"

#include <map>
#include <set>

// The values behind TEXT_OTHER_FORM count up from 41200, so an id put in the middle shifts those
// after it.
enum IffText : unsigned {
    TEXT_DAMAGED_PART = 9160,
    TEXT_OTHER_FORM = 41200,
    TEXT_TOO_LARGE,
    TEXT_MISSING_POINTS,
    TEXT_POINTS_AND_LINES,
    TEXT_MAPS_OF_TYPE,
    TEXT_NORMAL_MAP,
    TEXT_UNUSED_UV_MAP,
    TEXT_UNUSED_COLOR_MAP,
    TEXT_OLD_MOTION,
    TEXT_PIVOT,
    TEXT_OBJECT_NOT_FOUND,
    TEXT_OBJECT_NOT_READ,
    TEXT_LAYER_NOT_FOUND,
    TEXT_TOO_MANY_NODES,
    TEXT_SEVERAL_TRANSFORMS,
    TEXT_POLYGONS_OF_TYPE,
    TEXT_ITEMS_OF_TYPE,
    TEXT_FURTHER_MAPS,
    TEXT_UPDATE_SUBDIVISION,
    TEXT_UPDATE_TAGS,
    TEXT_UPDATE_MAPS,
    TEXT_UPDATE_NEW_OBJECT,
};

/// Tells what is left out: each sentence once, and no more of a kind than somebody would read.
class CWarnings {
public:
    explicit CWarnings(CIoOptions& log) : m_log(log) {}

    template <class... Arguments> void Add(IffText text, const Arguments&... arguments) {
        std::set<CString>& told = m_told[text];
        // Leaves before formatting, so a 21st different sentence of a kind goes unsaid and costs
        // next to nothing.
        if (told.size() == kMostOfAKind) return;
        const auto [sentence, isNew] = told.insert(FormatString(text, arguments...));
        if (isNew) m_log.AddLogInfo(IoLogInfo::warning, *sentence);
    }

private:
    static constexpr size_t kMostOfAKind = 20;

    // Must outlive this object.
    CIoOptions& m_log;
    std::map<IffText, std::set<CString>> m_told;
};
