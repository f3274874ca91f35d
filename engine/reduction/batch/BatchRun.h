#pragma once

#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/ResultNames.h"

#include <span>

class CSceneOptimizer;

/// Reduces the files of a host, one after the other, each to every level.
class CBatchRun {
public:
    /// Without sources that were found before, the host is told of each sub-folder while they are searched, and may
    /// cancel.
    explicit CBatchRun(const _BatchOmbrevaxOptions& host, std::optional<CBatchSources> sources = {});
    CBatchRun(const CBatchRun&) = delete;
    CBatchRun& operator=(const CBatchRun&) = delete;

    const CStringArray& GetFiles() const { return m_sources.GetFiles(); }
    const CResultNames& GetNames() const { return m_names; }
    void Run();

private:
    struct CLevelFile {
        double level;
        CString name;
    };

    CBatchSources GetSources(std::optional<CBatchSources> found);
    void ReduceFile(const CString& file);
    C3DScene* Load(const CString& file, CString& reason);
    void ReduceScene(C3DScene& scene, const CString& file, const CStringArray& results);
    bool MakeResults(C3DScene& scene, const CString& file, std::span<const CLevelFile> results, bool isReduced,
                     double begin, double end);
    bool Prepare(CSceneOptimizer& optimizer, const CString& file);
    void TellWarnings(const CSceneOptimizer& optimizer, const C3DScene& scene, double level, const CString& result);
    void Save(C3DScene* scene, const CString& file, const CString& result);
    bool IsCancelled();
    void TellFailure(const CString& file, const CString& reason);
    template <class... Arguments>
    void Tell(OmbrevaxProgressInfo::ELine kind, unsigned text, const Arguments&... arguments);

    const _BatchOmbrevaxOptions m_host;
    CBatchSettings m_settings;
    const bool m_hiddenNodes = m_settings.hiddenNodes; ///< as asked for; the settings have it for the file at hand
    bool m_leavesOutHidden = false;                    ///< the results of that file can't hide objects
    bool m_joinsObjects = false;                       ///< they hold all as one mesh
    bool m_cancelled = false;                          ///< perhaps while the sources are searched
    CBatchSources m_sources;
    CResultNames m_names;
    CStringArray m_replacedUnsigned; ///< most may be of earlier runs, so all are told in one warning at the end
};
