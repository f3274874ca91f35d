#pragma once

#include "engine/reduction/batch/BatchRun.h"

#include <atomic>
#include <fstream>
#include <optional>

/// Runs a batch for a user who watches: stands between the run and its host, counts what is done, adds a line for each
/// result and each remark on a file, and writes the lines to the log file. A line that only tells what is going on is
/// replaced by the next.
class CBatchMonitor {
public:
    /// The messages go to the host's callback, if it has one. Without sources, `Run` searches them.
    explicit CBatchMonitor(const _BatchOmbrevaxOptions& host, std::optional<CBatchSources> sources = {});
    void SetProgressCallback(ProgressCallback callback, void* userData);
    void Run();

    /// After the run; empty when none is written.
    const CString& GetLogFile() const { return m_logFile; }
    /// What this run has written there.
    CString ReadLog() const;
    CString GetSummary(bool isCancelled) const;

    // These may be asked from another thread meanwhile.
    int GetFileCount() const { return m_fileCount; }
    int GetFilesBegun() const { return m_filesBegun; }
    double GetShareDone() const { return m_shareDone; }

private:
    void OpenLog(const CString& folder);
    C3DScene* Load(bool skipHidden, const CString& file, CString& errorText);
    void TellSaved(const CString& file, const CSceneExportOptions& options);
    bool Receive(unsigned message, const OmbrevaxProgressInfo& info);
    void TellRemarks(const CString& file, const CString& remarks);
    void Tell(const CString& text, int kind, bool isStep = false, int operation = PROGRESS_OP_BATCH);
    void Advance(double shareOfFile);

    const _BatchOmbrevaxOptions m_host;
    _BatchOmbrevaxOptions m_options; // what the run gets
    std::optional<CBatchSources> m_sources;
    ProgressCallback m_callback;
    void* m_userData;
    CString m_logFile;
    std::ofstream m_log;
    std::streamoff m_logStart = 0;
    CStringArray m_failures;
    bool m_lastWasStep = false;
    std::atomic<int> m_fileCount = 0, m_filesBegun = 0, m_results = 0, m_errors = 0;
    std::atomic<double> m_shareDone = 0;
};
