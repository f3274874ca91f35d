/*
 * Runs the optimiser window on a scene for a host and hands back the result. InitOptimizer makes
 * the info that StartOptimizer, GetOptimizerResult and StopOptimizer work on in that order, and
 * the last one frees it. InitOmbrevaxUi and CloseOmbrevaxUi share a use count, so their calls must
 * pair up.
 */
#include "engine/window/OmbrevaxUi.h"

#include "engine/window/batch/BatchSheet.h"
#include "engine/window/common/MainMenu.h"
#include "engine/window/optimizer/OmbrevaxSheet.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/shell/update/OnlineUpgrade.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QApplication>

#include <dlfcn.h>

namespace {

int g_useCount = 0;

// Lists only windows that are visible now, so that StopOptimizer shows no others. The guarded
// pointers turn null if a window is destroyed in the meantime.
QList<QPointer<QWidget>> HideWindowsOf(const CWnd* host) {
    QList<QPointer<QWidget>> hidden;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (host && window->isVisible() && IsDescendant(host, window)) hidden.append(window);
    for (QWidget* window : hidden) window->hide();
    return hidden;
}

}

void InitOmbrevaxUi() {
    if (g_useCount++ > 0) return;
    InitOnlineUpgrade();
    SetBatchWindows([](const _BatchOmbrevaxOptions& options) {
        OnlineCheckUpgrade(false, false);
        return CBatchSheet(options).Execute();
    });
}

void CloseOmbrevaxUi() {
    // With two users, the first to close takes the count from 2 to 1 and leaves everything
    // running. A call at 0 does nothing.
    if (g_useCount == 0 || --g_useCount > 0) return;
    SetBatchWindows(nullptr);
    CloseOnlineUpgrade();
}

void* OmbrevaxResourceHandle() {
    static void* const handle = [] {
        Dl_info library;
        // The address of a variable defined here leads to the library that holds this code;
        // RTLD_NOLOAD opens it only if it is already loaded.
        return dladdr(&g_useCount, &library) ? dlopen(library.dli_fname, RTLD_LAZY | RTLD_NOLOAD) : nullptr;
    }();
    return handle;
}

_OmbrevaxInfo* InitOptimizer(C3DScene* scene, const CFileNameSpec& file, CWnd* host, unsigned flags) {
    if (!scene || scene->GetNodeNbr() == 0) return nullptr;
    const CExWaitCursor wait;
    if (flags & OPTIMIZER_SPLASH) ShowSplash(true);
    auto window = std::make_unique<COptimizerWnd>();
    window->InitScene(CRef<C3DScene>::Share(scene).Detach(), file, flags);
    if (!window->Create()) return nullptr;
    // Comes after Create, so that a null result leaves the caller's hold on the scene as it was.
    DeleteMe(scene);
    OnlineCheckUpgrade(false, false);
    SetCurrentOptimizedFile(file.GetFileName());
    COmbrevaxSheet& sheet = window->GetSheet();
    // The info owns the window from here on, until StopOptimizer deletes both.
    return new _OmbrevaxInfo{window.release(), &sheet.GetOptimizer(), &sheet, flags, HideWindowsOf(host)};
}

void StartOptimizer(_OmbrevaxInfo* info, float ratio) {
    info->window->DoModal(ratio);
    if (info->optimizer->OptimizerHandleDeletion()) info->flags |= OPTIMIZER_OWNS_SCENE;
    if (info->optimizer->IsNewScene()) info->flags |= OPTIMIZER_NEW_SCENE;
}

C3DScene* GetOptimizerResult(_OmbrevaxInfo* info) {
    if (info->window->GetModalResult() != COptimizerWnd::kApplied) return nullptr; // only levels can be applied
    return info->optimizer->GetScene(GETSCENE_MULTIRES | GETSCENE_RELEASE_WORKING);
}

void StopOptimizer(_OmbrevaxInfo* info, CWnd*) {
    SetCurrentOptimizedFile({});
    info->window->DestroyWindow();
    delete info->window;
    for (QWidget* window : info->hiddenHosts)
        if (window) window->show();
    delete info;
}
