#include "engine/reduction/Ombrevax.h"

#include "engine/reduction/batch/BatchRun.h"
#include "platform/core/File.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/files/FileSystem.h"

#include <fstream>
#include <unistd.h>

namespace {
int g_useCount = 0;
bool (*g_runWithWindows)(const _BatchOmbrevaxOptions&) = nullptr;

/// Apart from the settings, since replacing these takes longer than a small model.
CString GetNotePath() { return GetUserApplicationDataPath() + L"current-model"; }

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

void SetCurrentOptimizedFile(const CString& file) {
    const CString path = file.IsEmpty() ? file : fileMakeAbsolutePath(fileGetCurrentDirectory(), file);
    const std::string text = std::to_string(getpid()) + ' ' + ToUtf8(path);
    fileCreateDirectory(GetUserApplicationDataPath(), true);
    CFile note;
    if (!note.Open(GetNotePath(), CFile::modeWrite | CFile::modeCreate | CFile::modeNoTruncate)) return;
    try {
        note.Write(text.data(), text.size());
        note.SetLength(text.size());
    } catch (const CFileException&) { // the work matters more
    }
}

CString GetCurrentOptimizedFile(int& process) {
    std::ifstream note(ToUtf8(GetNotePath()));
    std::string path;
    process = 0;
    note >> process;
    note.ignore();
    std::getline(note, path, '\0');
    return FromUtf8(path);
}

void SetBatchWindows(bool (*run)(const _BatchOmbrevaxOptions&)) { g_runWithWindows = run; }

bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool) {
    if (!options.settings || !options.load || !options.save) return false;
    if (g_runWithWindows) return g_runWithWindows(options);
    if (!(options.flags & BATCH_WITHOUT_WIZARD)) return false;
    CBatchRun(options).Run();
    return true;
}
