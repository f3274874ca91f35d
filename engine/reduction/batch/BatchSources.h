#pragma once

#include "engine/reduction/batch/BatchSettings.h"
#include "zortools/foundation/files/FileSet.h"

#include <functional>
#include <map>
#include <vector>

struct _BatchOmbrevaxOptions;

/// The host's files and those of its album.
CStringArray GetSelectedFiles(const _BatchOmbrevaxOptions& host);

/// The models that a batch run reduces: files that were named, and what folders hold, but for earlier results.
class CBatchSources {
public:
    /// Searches the settings' source folder, or else the folders among the names. `entersNext` is told of each
    /// sub-folder, and may end the search.
    CBatchSources(const CBatchSettings& settings, const CStringArray& names,
                  const std::function<bool(const CString& folder)>& entersNext);
    /// Follows settings that put results elsewhere: what lies there is left out.
    void LeaveOutResults(const CBatchSettings& settings);

    const CStringArray& GetFiles() const { return m_files; }
    /// Whatever name leads to the file.
    bool Contains(const CString& path) const { return m_known.Contains(path); }
    /// The folder in which the search has found a file, with "/" at its end; else empty.
    CString GetRoot(const CString& file) const;
    /// The folders without a model and those that could not be read, each with the reason.
    std::vector<std::pair<CString, CString>> GetFailures() const;

private:
    /// What the user named: a file, or a folder with the models in it.
    struct CSource {
        CString name, root;
        CStringArray files;
    };
    static CStringArray GetModels(const CSource& source, const CBatchSettings& settings);
    void DropRepeatedFiles();

    std::vector<CSource> m_sources;
    CStringArray m_files; ///< of the sources, but for earlier results
    CFileSet m_known;     ///< the same
    std::map<CString, CString> m_roots;
    CStringArray m_emptyFolders;
    std::map<CString, CString> m_unreadFolders; ///< with the reasons
};
