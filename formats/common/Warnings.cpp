/*
 * Gathers counts and names by text, so that a repeated problem becomes one sentence in the log
 * when `Report` writes and then forgets them.
 */
#include "formats/common/Warnings.h"

#include "zortools/foundation/text/StringTools.h"

#include <algorithm>

void CWarnings::Count(unsigned text, size_t count) {
    if (count > 0) m_counts[text] += count;
}

void CWarnings::List(unsigned text, const CString& name) {
    constexpr size_t kMostNames = 12;
    constexpr int kLongestName = 60;
    std::vector<CString>& names = m_names[text];
    const CString shown = name.Left(kLongestName);
    // The thirteenth different name is stored as "...", and with 13 entries any further one is
    // dropped. Names are compared after shortening.
    if (names.size() > kMostNames || std::ranges::count(names, shown) > 0) return;
    names.push_back(names.size() < kMostNames ? shown : CString(L"..."));
}

CString CWarnings::GetListSentence(unsigned text) const {
    const auto names = m_names.find(text);
    return names == m_names.end() ? CString() : FormatString(text, Join(names->second));
}

void CWarnings::Report() {
    for (const auto& [text, names] : m_names) m_log.AddLogInfo(IoLogInfo::warning, GetListSentence(text));
    for (const auto& [text, count] : m_counts) m_log.AddLogInfo(IoLogInfo::warning, FormatString(text, count));
    m_names.clear();
    m_counts.clear();
}
