#pragma once

#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/UserTexts.h"

#include <map>
#include <set>

/// Tells what is left out: each sentence once, and no more of a kind than somebody would read.
class CWarnings {
public:
    explicit CWarnings(CIoOptions& log) : m_log(log) {}

    template <class... Arguments> void Add(unsigned text, const Arguments&... arguments) {
        std::set<CString>& told = m_told[text];
        if (told.size() == kMostOfAKind) return;
        const auto [sentence, isNew] = told.insert(FormatString(text, arguments...));
        if (isNew) m_log.AddLogInfo(IoLogInfo::warning, *sentence);
    }

private:
    static constexpr size_t kMostOfAKind = 20;

    CIoOptions& m_log;
    std::map<unsigned, std::set<CString>> m_told;
};
