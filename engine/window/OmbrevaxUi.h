#pragma once

#include "engine/window/optimizer/OptimizerWnd.h"

// The engine's windows, as a host uses them. All is called on the thread of the QApplication.

/// Follows `InitOmbrevax` and `Init3DZorUi`: from now on `DoBatchOptimization` has its wizard and its list of messages.
/// Calls nest; each is ended by `CloseOmbrevaxUi`.
void InitOmbrevaxUi();
void CloseOmbrevaxUi();

/// Installs or removes the crash handler, whose reports carry the file under optimisation. When a run was killed over
/// a file, installing first offers a report with that file.
void SetupOmbrevaxCrashHandler(bool install);

/// The loader's handle of this library, which holds the windows with their pictures and texts.
void* OmbrevaxResourceHandle();

/// One optimizer window, from `InitOptimizer` to `StopOptimizer`.
struct _OmbrevaxInfo {
    COptimizerWnd* window;
    CSceneOptimizer* optimizer;
    COmbrevaxSheet* sheet;
    unsigned flags;                       ///< _OPTIMIZER_FLAGS
    QList<QPointer<QWidget>> hiddenHosts; ///< to be shown again
};

/// Makes the window for a scene of engine objects, and hides `host` (which may be null) with the windows that belong to
/// it. The caller's reference to the scene passes to the window, unless the result is null: for a scene without nodes.
_OmbrevaxInfo* InitOptimizer(C3DScene* scene, const CFileNameSpec& file, CWnd* host, unsigned flags);
/// Returns when the user has applied or cancelled. The ratio is the first level that is shown.
void StartOptimizer(_OmbrevaxInfo* info, float ratio);
/// The scene at the level that the user applied, named after the file that the window wrote; it lives until
/// `StopOptimizer`. Null after a cancel.
C3DScene* GetOptimizerResult(_OmbrevaxInfo* info);
/// Frees the handle with its window and scenes, and shows the host again.
void StopOptimizer(_OmbrevaxInfo* info, CWnd* = nullptr);
