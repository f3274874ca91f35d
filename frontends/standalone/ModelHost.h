#pragma once

#include "3dzor/scene/tree/Scene.h"
#include "engine/reduction/Ombrevax.h"
#include "frontends/standalone/CommandLine.h"
#include "frontends/standalone/ProgressLine.h"
#include "zortools/foundation/io/IoOptions.h"

#include <chrono>
#include <set>

/// Gives the files of a command to the engine's batch run, writes what it makes of them, and tells the user.
class CModelHost {
public:
    explicit CModelHost(const CCommandLine& line) : m_line(line) {}
    /// False when a file could not be written.
    bool Run();

private:
    using CClock = std::chrono::steady_clock;

    C3DScene* Load(const CString& fileName, CString& errorText);
    bool Save(const CString& fileName, CSceneExportOptions& options, C3DScene& scene, CString& errorText);
    bool ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info);
    bool Freeze(CString& errorText);
    void TellLog(const CString& fileName, const CIoOptions& options);
    void Complain(CString text);

    const CCommandLine& m_line;
    CProgressLine m_progress;
    bool m_hasFailed = false;
    int m_models = 0, m_failedFolders = 0;
    std::set<CString> m_failedModels;

    // The file at hand
    CRef<C3DScene> m_scene;
    CString m_fileName;
    int64_t m_faces = 0, m_points = 0;
    int m_objects = 0, m_materials = 0;
    CClock::time_point m_start;
};
