#pragma once

#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/BatchSettings.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FileSet.h"

#include <map>
#include <optional>
#include <set>

class CSceneOptimizer;

/// Reduces the files of a host, one after the other, each to every level.
class CBatchRun {
public:
    /// Searches the folders among the sources; the host is told of each sub-folder and may cancel.
    explicit CBatchRun(const _BatchOmbrevaxOptions& host);
    /// Keeps what was found, for a host with other settings of the reduction and the results.
    void SetHost(const _BatchOmbrevaxOptions& host);
    void Run();

    /// The host's files and those of its album.
    static CStringArray GetSelectedFiles(const _BatchOmbrevaxOptions& host);
    /// Those, or the models of the settings' source folder.
    const CStringArray& GetFiles() const { return m_files; }
    /// Of the results of one of these files.
    CString GetResultFolder(const CString& file) const;
    /// Of all results, whatever sub-folders they go to; of the first ones if each lies beside its model.
    CString GetCommonFolder() const;
    /// One for each level, all with the same number. They count as taken from then on, during a run for other
    /// processes, too. Then none is of a file that a source is read from.
    CStringArray MakeResultNames(const CString& file);

private:
    /// The names that a result may get.
    struct CNumberedName {
        CString start, extension;
        CString Get(int number) const;
    };
    std::vector<CNumberedName> GetResultNames(const CString& file) const;
    void ClaimNames();
    void ReduceFile(const CString& file);
    C3DScene* Load(const CString& file, CString& reason);
    void ReduceScene(C3DScene& scene, const CString& file);
    void TellPreparation(CSceneOptimizer& optimizer, const CString& file);
    bool Reduce(CSceneOptimizer& optimizer, const C3DScene& scene, double level, const CString& result);
    /// What the user named: a file, or a folder with the models in it.
    struct CSource {
        CString name, root; ///< the root is the folder, with "/" at its end
        CStringArray files;
    };
    CSource FindFiles(const CString& folder);
    void TakeFiles();
    void DropRepeatedFiles();
    CString GetResultFolder(const CString& file, const CString& root) const;
    bool IsOfResults(const CString& folder, const CString& root, std::map<CString, bool>& known) const;
    bool IsResultNamed() const;
    void Protect(const CStringArray& files);
    bool IsProtected(const CString& path);
    bool IsCancelled();
    template <class... Arguments>
    void Tell(OmbrevaxProgressInfo::ELine kind, unsigned text, const Arguments&... arguments);

    _BatchOmbrevaxOptions m_host;
    CBatchSettings m_settings;
    std::vector<CSource> m_sources;
    CStringArray m_files;               ///< of the sources, but for earlier results
    std::map<CString, CString> m_roots; ///< of the files that were found in a folder: that folder
    CStringArray m_emptyFolders;
    std::map<CString, CString> m_unreadFolders; ///< with the reasons
    std::map<CString, int> m_nameCounts;        ///< how many models have asked for each name
    CFileSet m_results;                         ///< no result replaces another one, or what was written with it
    std::optional<CNameClaims> m_claims; ///< of the run, to its end: another one started with it may still come to them
    CFileSet m_companions;               ///< the sources and what they are read with, such as material libraries
    std::set<CString> m_unreadFiles;     ///< of this run, whose companions are not known yet
    bool m_cancelled = false;
};
