#pragma once

#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/BatchSettings.h"

#include <set>
#include <string>

class CSceneOptimizer;

/// Reduces the files of a host, one after the other, each to every level.
class CBatchRun {
public:
    explicit CBatchRun(const _BatchOmbrevaxOptions& host);
    void Run();

    /// The host's files and those of its album.
    static CStringArray GetSelectedFiles(const _BatchOmbrevaxOptions& host);
    /// Those, or the models of the settings' source folder.
    const CStringArray& GetFiles() const { return m_files; }
    /// The name counts as taken from then on. During a run it is none of a file that a source is read from.
    CString MakeResultName(const CString& file, double level);

private:
    void ReduceFile(const CString& file);
    C3DScene* Load(const CString& file, CString& reason);
    void ReduceScene(C3DScene& scene, const CString& file);
    void TellPreparation(CSceneOptimizer& optimizer, const CString& file);
    bool Reduce(CSceneOptimizer& optimizer, const C3DScene& scene, double level, const CString& result);
    bool IsResultNamed() const;
    void Protect(const CStringArray& files);
    bool IsProtected(const CString& path);
    bool IsCancelled();
    template <class... Arguments>
    void Tell(OmbrevaxProgressInfo::ELine kind, unsigned text, const Arguments&... arguments);

    const _BatchOmbrevaxOptions& m_host;
    const CBatchSettings m_settings;
    CStringArray m_files;
    std::set<std::string> m_takenNames; ///< no result replaces another one
    std::set<std::string> m_companions; ///< the sources and what they are read with, such as material libraries
    std::set<CString> m_unreadFiles;    ///< of this run, whose companions are not known yet
    bool m_cancelled = false;
};
