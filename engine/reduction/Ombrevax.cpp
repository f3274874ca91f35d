#include "engine/reduction/Ombrevax.h"

#include "engine/reduction/batch/BatchRun.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <unistd.h>

namespace {
int g_useCount = 0;
bool (*g_runWithWindows)(const _BatchOmbrevaxOptions&) = nullptr;

constexpr const wchar_t* kNotes = L"current-model.";

/// Apart from the settings, since replacing these takes longer than a small model. The note goes with a process that
/// ends by itself, as it does when it loses its display.
struct CNote {
    ~CNote() { SetCurrentOptimizedFile({}); }
    CString path; ///< ends with the number of the process; empty for one without notes
} g_note;

CString ReadNote(const CString& path) {
    std::ifstream note(ToUtf8(path));
    return FromUtf8(std::string(std::istreambuf_iterator<char>(note), {}));
}

}

void InitOmbrevax(unsigned) {
    if (g_useCount++ > 0) return;
    // So that one installation can be looked at in English, whatever the system speaks.
    if (fileExists(GetApplicationPath(true) + L"OmbrevaxEnglishCheck.txt")) SetTextLanguage(TextLanguage::English);
    int major, minor;
    GetProductVersionNumbers(major, minor);
    IsFirstLaunch(&major, &minor); // notes in the settings which build has run last; the answer matters to nobody here
}

void CloseOmbrevax(unsigned) {
    if (g_useCount > 0) --g_useCount;
}

CStringArray StartOptimizedFileNotes() {
    const CString folder = GetUserApplicationDataPath();
    fileCreateDirectory(folder, true);
    CStringArray files;
    for (const CString& path : fileFindFiles(folder, kNotes + CString(L"*"))) {
        const int process = std::atoi(ToUtf8(fileGetExtension(path).Mid(1)).c_str());
        const bool isRunning = process > 0 && process != getpid() && (kill(process, 0) == 0 || errno != ESRCH);
        if (isRunning || path == g_note.path) continue;
        const CString file = ReadNote(path);
        const bool isTaken = unlink(ToUtf8(path).c_str()) == 0; // else another start has it
        if (isTaken && std::ranges::find(files, file) == files.end()) files.Add(file);
    }
    g_note.path = folder + kNotes + FormatString(L"%d", getpid());
    return files;
}

void SetCurrentOptimizedFile(const CString& file) {
    if (g_note.path.IsEmpty()) return;
    if (file.IsEmpty())
        unlink(ToUtf8(g_note.path).c_str());
    else
        std::ofstream(ToUtf8(g_note.path)) << ToUtf8(fileMakeAbsolutePath(fileGetCurrentDirectory(), file));
}

CString GetCurrentOptimizedFile() { return ReadNote(g_note.path); }

void SetBatchWindows(bool (*run)(const _BatchOmbrevaxOptions&)) { g_runWithWindows = run; }

bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool) {
    if (!options.settings || !options.load || !options.save) return false;
    if (g_runWithWindows) return g_runWithWindows(options);
    if (!(options.flags & BATCH_WITHOUT_WIZARD)) return false;
    CBatchRun(options).Run();
    return true;
}
