#include "engine/reduction/Ombrevax.h"

#include "engine/reduction/batch/BatchRun.h"
#include "platform/core/Settings.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"

#include <unistd.h>

namespace {
int g_useCount = 0;
bool (*g_runWithWindows)(const _BatchOmbrevaxOptions&) = nullptr;
}

void InitOmbrevax(unsigned) {
    if (g_useCount++ > 0) return;
    if (fileExists(GetApplicationPath(true) + L"OmbrevaxEnglishCheck.txt")) SetTextLanguage(TextLanguage::English);
    int major = 1, minor = 0;
    IsFirstLaunch(&major, &minor);
}

void CloseOmbrevax(unsigned) {
    if (g_useCount > 0) --g_useCount;
}

void SetCurrentOptimizedFile(const CString& file) {
    const CString path = file.IsEmpty() ? file : fileMakeAbsolutePath(fileGetCurrentDirectory(), file);
    CSettings::GetUserSettings().SetValues(
        GetProfileKey(L"settings"),
        {{L"CurrentOptimizedFile", path}, {L"CurrentOptimizedProcess", uint32_t(getpid())}});
}

void SetBatchWindows(bool (*run)(const _BatchOmbrevaxOptions&)) { g_runWithWindows = run; }

bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool) {
    if (!options.settings || !options.load || !options.save) return false;
    if (g_runWithWindows) return g_runWithWindows(options);
    if (!(options.flags & BATCH_WITHOUT_WIZARD)) return false;
    CBatchRun(options).Run();
    return true;
}
