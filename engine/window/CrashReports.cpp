#include "engine/reduction/Ombrevax.h"
#include "engine/window/OmbrevaxUi.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/shell/crash/CrashHandler.h"

namespace {

/// The file under optimisation, unless that is the business of another program that still runs.
CString GetOptimizedFile(const CCrashHandler& handler) {
    int owner = 0;
    const CString file = GetCurrentOptimizedFile(owner);
    return owner > 0 && owner != handler.GetProcessId() && kill(owner, 0) == 0 ? CString() : file;
}

int AddOptimizedFile(CCrashHandler* handler) {
    const CString file = GetOptimizedFile(*handler);
    if (!file.IsEmpty()) SetCurrentOptimizedFile({});
    handler->SetFlags(fileExists(file) ? CCrashHandler::kFileFlags : CCrashHandler::kCrashFlags);
    handler->AddFiles({file});
    return 1;
}

}

void SetupOmbrevaxCrashHandler(bool install) {
    if (!install) return CrashUninstall();
    CrashInstall(AddOptimizedFile, nullptr, nullptr, CCrashHandler::kCrashFlags);
    if (const CString file = GetOptimizedFile(*CrashGetHandler()); fileExists(file)) {
        CrashGenerateFilesErrorReport({file}, nullptr, false);
        CrashGetHandler()->SetFlags(CCrashHandler::kCrashFlags);
    }
}
