#pragma once

#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/UserTexts.h"

#include <map>
#include <set>

/// Tells what is left out: each sentence once, and no more of a kind than somebody would read.
class CWarnings {
public:
    explicit CWarnings(CIoOptions& log) : m_log(log) {}

    /// Goes to the log at once.
    template <class... Arguments> void Add(unsigned text, const Arguments&... arguments) {
        std::set<CString>& told = m_told[text];
        if (told.size() == kMostOfAKind) return;
        const auto [sentence, isNew] = told.insert(FormatString(text, arguments...));
        if (isNew) m_log.AddLogInfo(IoLogInfo::warning, *sentence);
    }

    /// For a part that belongs to the scene and could not be read, so that nothing may replace the file.
    template <class... Arguments> void AddFailure(unsigned text, const Arguments&... arguments) {
        m_log.AddLogInfo(IoLogInfo::error, FormatString(text, arguments...));
    }

    /// These gather for `Report`, which gives each text one sentence: with the sum, or with the list of names.
    void Count(unsigned text, size_t count = 1);
    void List(unsigned text, const CString& name);
    /// The sentence for the names so far; empty without any.
    CString GetListSentence(unsigned text) const;
    void Report();

private:
    static constexpr size_t kMostOfAKind = 20;

    CIoOptions& m_log;
    std::map<unsigned, std::set<CString>> m_told;
    std::map<unsigned, size_t> m_counts;
    std::map<unsigned, std::vector<CString>> m_names;
};
