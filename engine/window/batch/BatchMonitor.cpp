/*
 * Puts its own load, save and progress functions into a copy of the host's options, so that what
 * the run asks of its host passes through here first. `Run` opens the log, lets `CBatchRun` work
 * and ends the log with a summary. Meanwhile the functions count files and results, and their
 * lines all go through `Tell`, which numbers the errors, writes the log and calls the callback.
 * The counts and the share are atomic, as a window reads them while the run goes on.
 */
#include "engine/window/batch/BatchMonitor.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/window/batch/Texts.h"
#include "engine/window/common/NumberField.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

constexpr wchar_t kLogName[] = L"ombrevax.log";
using Line = OmbrevaxProgressInfo;

}

CBatchMonitor::CBatchMonitor(const _BatchOmbrevaxOptions& host, std::optional<CBatchSources> sources)
    : m_host(host), m_options(host), m_sources(std::move(sources)), m_callback(host.progress),
      m_userData(host.userData) {
    // The functions below capture nothing and find the monitor through this pointer. The host's
    // own data is still in `m_host` and is handed over whenever the host's functions are called.
    m_options.userData = this;
    m_options.load = [](bool skipHidden, const CString& file, CString& errorText, void* monitor) {
        return static_cast<CBatchMonitor*>(monitor)->Load(skipHidden, file, errorText);
    };
    m_options.save = [](bool release, bool skipHidden, const CString& file, CSceneExportOptions& options,
                        C3DScene* scene, CString& errorText, void* data) {
        CBatchMonitor& monitor = *static_cast<CBatchMonitor*>(data);
        const _BatchOmbrevaxOptions& host = monitor.m_host;
        const bool isSaved = host.save(release, skipHidden, file, options, scene, errorText, host.userData);
        // A call with `release` goes to the host like the others, but adds neither a result nor a
        // line.
        if (isSaved && !release) monitor.TellSaved(file, options);
        return isSaved;
    };
    m_options.progress = [](unsigned message, const OmbrevaxProgressInfo& info, void* monitor) {
        return static_cast<CBatchMonitor*>(monitor)->Receive(message, info);
    };
}

// To be called before `Run`, which reads both members without a lock.
void CBatchMonitor::SetProgressCallback(ProgressCallback callback, void* userData) {
    m_callback = callback;
    m_userData = userData;
}

void CBatchMonitor::Run() {
    CBatchRun run(m_options, std::move(m_sources));
    // Known only now that the run has its files; until then the count is 0.
    m_fileCount = run.GetFiles().GetSize();
    if (m_fileCount > 0 && CBatchSettings(*m_host.settings).writesLog) OpenLog(run.GetNames().GetCommonFolder());
    run.Run();
    if (m_logFile.IsEmpty()) return;
    // Once more what failed, which is hard to find among hundreds of lines.
    m_log << ToUtf8(Join({GetSummary(Receive(PROGRESS_CANCEL, {})), Join(m_failures, L"\n")}, L"\n")) << "\n"
          << std::endl;
    // Closing writes out what is still buffered and sets the fail state if that does not succeed,
    // so the stream is tested only afterwards.
    m_log.close();
    Tell(FormatString(m_log ? TEXT_LOG_WRITTEN : TEXT_LOG_FAILED, m_logFile),
         m_log ? Line::LineInfo : Line::LineWarning, false, PROGRESS_OP_BATCH_LOG);
}

// The plus signs turn the atomics into plain numbers for formatting.
CString CBatchMonitor::GetSummary(bool isCancelled) const {
    return m_errors > 0
               ? FormatString(isCancelled ? TEXT_CANCELLED_WITH_ERRORS : TEXT_DONE_WITH_ERRORS, +m_results, +m_errors)
               : FormatString(isCancelled ? TEXT_CANCELLED : TEXT_ALL_DONE, +m_results);
}

/// Without those of earlier runs.
CString CBatchMonitor::ReadLog() const {
    std::ifstream log(ToUtf8(m_logFile));
    log.seekg(m_logStart);
    return FromUtf8(std::string(std::istreambuf_iterator(log), {}));
}

void CBatchMonitor::OpenLog(const CString& folder) {
    if (!folder.IsEmpty()) fileCreateDirectory(folder, true);
    m_logFile = folder + kLogName;
    if (!fileIsPlainOrFree(m_logFile)) m_logFile = fileCreateUniqueName(m_logFile);
    // `ate` moves to the end at once, so `tellp` gives the length of what earlier runs have left;
    // `app` alone would move there only on writing.
    m_log.open(ToUtf8(m_logFile), std::ios::app | std::ios::ate);
    m_logStart = m_log.tellp();
    m_log << ToUtf8(FormatString(TEXT_LOG_HEADING, GetFileDateString(CTime::GetCurrentTime(), true, true, false)))
          << std::endl;
}

// The file counts as begun before `Advance`, which subtracts it again: the third of 10 files
// starts at a share of 0.2. When there is a scene, `errorText` can only hold remarks, which become
// warnings; without one it goes back to the run as it is.
C3DScene* CBatchMonitor::Load(bool skipHidden, const CString& file, CString& errorText) {
    ++m_filesBegun;
    Advance(0);
    C3DScene* const scene = m_host.load(skipHidden, file, errorText, m_host.userData);
    if (scene) TellRemarks(file, errorText);
    return scene;
}

void CBatchMonitor::TellSaved(const CString& file, const CSceneExportOptions& options) {
    ++m_results;
    Tell(FormatString(TEXT_RESULT_LINE, file, FormatCount(options.m_writtenFaces)), Line::LineInfo);
    TellRemarks(file, GetRemarks(options));
}

// Lines of the run are told anew: information becomes a step that the next line replaces, and a
// note becomes information that stays. Other messages go on to the callback, whose answer, such as
// a wish to cancel, is returned to the run.
bool CBatchMonitor::Receive(unsigned message, const OmbrevaxProgressInfo& info) {
    if (message & PROGRESS_CHANNEL_BATCH) {
        Tell(info.status, info.lineKind == Line::LineNote ? int(Line::LineInfo) : info.lineKind,
             info.lineKind == Line::LineInfo);
        return false;
    }
    if (message & (PROGRESS_POS | PROGRESS_MESH_POS)) Advance(info.GetShareDone(message));
    return m_callback && m_callback(message, info, m_userData);
}

// With the second of 4 files half done this is (2 - 1 + 0.5) / 4 = 0.375. The maximum keeps the
// share from falling when a file reports several passes.
void CBatchMonitor::Advance(double shareOfFile) {
    m_shareDone = std::max<double>(m_shareDone, (m_filesBegun - 1 + shareOfFile) / std::max(+m_fileCount, 1));
}

void CBatchMonitor::TellRemarks(const CString& file, const CString& remarks) {
    for (const CString& remark : Split(remarks, L"\n"))
        Tell(FormatString(TEXT_REMARK_LINE, file, remark), Line::LineWarning);
}

void CBatchMonitor::Tell(const CString& text, int kind, bool isStep, int operation) {
    Line line;
    line.status = text;
    line.operation = operation;
    line.lineKind = kind;
    // The line before decides, not this one: a result replaces the step that led to it, and the
    // step after that result gets a new row.
    line.replaceLine = std::exchange(m_lastWasStep, isStep);
    if (kind == Line::LineError) {
        ++m_errors;
        m_failures.Add(text);
    }
    // Steps are logged as well, each on a line of its own, though the list shows them only until
    // the next. Each line is flushed, so the file is up to date during the run.
    if (m_log.is_open() && operation == PROGRESS_OP_BATCH)
        m_log << ToUtf8(kind == Line::LineInfo
                            ? text
                            : FormatString(kind == Line::LineError ? TEXT_LOG_ERROR : TEXT_LOG_WARNING, text))
              << std::endl;
    if (m_callback) m_callback(PROGRESS_CHANNEL_BATCH | PROGRESS_STATUS, line, m_userData);
}
