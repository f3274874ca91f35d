#include "engine/reduction/Ombrevax.h"

#include "engine/reduction/batch/BatchRun.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"

namespace {
int g_useCount = 0;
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

bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool) {
    if (!(options.flags & BATCH_WITHOUT_WIZARD) || !options.settings || !options.load || !options.save) return false;
    CBatchRun(options).Run();
    return true;
}
