#pragma once

#include "engine/reduction/batch/BatchSources.h"
#include "platform/core/SafeFile.h"

#include <optional>
#include <set>

/// With its dot. Where the file's own format can only be read, and the settings name no other, it is that of the
/// closest one which can be written; the file's own if there is none.
CString GetResultExtension(const CBatchSettings& settings, const CString& file);

/// Chooses the names of a batch run's results, none of which replaces another one or a source.
class CResultNames {
public:
    /// Both are needed for as long as this lives.
    CResultNames(const CBatchSources& sources, const CBatchSettings& settings)
        : m_sources(sources), m_settings(settings) {}
    /// For a run, which keeps its names from processes that reduce other models. What has such a name now may be
    /// replaced, but not what was written since the start. From here on no name is that of a file that a source is read
    /// along with.
    void Claim(std::chrono::system_clock::time_point start);

    /// One for each level, all with the same number. They count as taken from then on.
    CStringArray Make(const CString& file);
    /// Whether the user has named the only result, and may mean any file.
    bool IsGivenByUser() const;
    /// Leaves a source that failed its number, or other models of its name would replace its earlier results.
    void Skip(const CString& file) { ++m_counts[GetNumbered(file)[0].Get(1)]; }
    /// Of the results of one of the sources.
    CString GetFolder(const CString& file) const;
    /// Of all results, whatever sub-folders they go to; of the first ones if each lies beside its model.
    CString GetCommonFolder() const;

    /// What a source has turned out to be read with, such as material libraries.
    void AddCompanions(const CString& source, const CStringArray& files);
    /// Whether that is a result, or whatever a source is read from, also one that is still to come.
    bool IsTaken(const CString& path) { return m_results.Contains(path) || IsProtected(path); }
    /// A free name that was taken has a file now.
    void AddResult(const CString& path) { m_results.Add(path); }

private:
    /// The names that a result may get.
    struct CNumberedName {
        CString start, extension;
        CString Get(int number) const;
    };
    std::vector<CNumberedName> GetNumbered(const CString& file) const;
    bool IsProtected(const CString& path);

    const CBatchSources& m_sources;
    const CBatchSettings& m_settings;
    std::map<CString, int> m_counts;     ///< how many models have asked for each name
    CFileSet m_results;                  ///< and what was written with them
    std::optional<CNameClaims> m_claims; ///< to the end of the run: one started with it may still come to them
    CFileSet m_companions;
    std::set<CString> m_unreadFiles; ///< whose companions are not known yet
};
