/*
 * Ties crash reports to the file being optimised, and at installation makes a report for those
 * returned by StartOptimizedFileNotes that still exist.
 */
#include "engine/reduction/Ombrevax.h"
#include "engine/window/OmbrevaxUi.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/shell/crash/CrashHandler.h"

namespace {

int AddOptimizedFile(CCrashHandler* handler) {
    const CString file = GetCurrentOptimizedFile();
    // The name was copied above, since this clears it.
    SetCurrentOptimizedFile({});
    handler->SetFlags(fileExists(file) ? CCrashHandler::kFileFlags : CCrashHandler::kCrashFlags);
    handler->AddFiles({file});
    return 1;
}

}

void SetupOmbrevaxCrashHandler(bool install) {
    if (!install) return CrashUninstall();
    CrashInstall(AddOptimizedFile, nullptr, nullptr, CCrashHandler::kCrashFlags);
    CStringArray files = StartOptimizedFileNotes();
    std::erase_if(files, [](const CString& file) { return !fileExists(file); });
    // With no file left there is nothing to report, and the flags stay as installed.
    if (files.IsEmpty()) return;
    CrashGenerateFilesErrorReport(files, nullptr, true);
    CrashGetHandler()->SetFlags(CCrashHandler::kCrashFlags);
}
