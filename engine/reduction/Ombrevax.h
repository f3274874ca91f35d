#pragma once

#include "engine/reduction/scene/OmbrevaxProgress.h"
#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

class C3DScene;
class CCustomData;
class CSceneExportOptions;

/// Called once before the first use of the engine, after the start of the libraries below it. Each call needs its
/// CloseOmbrevax; only the first of a process does the work.
void InitOmbrevax(unsigned flags);
void CloseOmbrevax(unsigned flags);

enum _BATCH_FLAGS : unsigned {
    BATCH_WITHOUT_WIZARD = 0x40, ///< runs at once with the settings it is given
    BATCH_OWNS_SCENES = 0x80,    ///< loaded scenes pass to the run, which releases them
};

/// Reads a file into a new scene of engine objects, or returns null and says why. `skipHidden` leaves hidden nodes out.
using BatchLoadCallback = C3DScene* (*)(bool skipHidden, const CString& fileName, CString& errorText, void* userData);

/// Writes a result, or says why it could not. With `release` it frees what the last load returned instead: there is no
/// scene then, and the answer does not count.
using BatchSaveCallback = bool (*)(bool release, bool skipHidden, const CString& fileName, CSceneExportOptions& options,
                                   C3DScene* scene, CString& errorText, void* userData);

/// What a host gives to a batch run. The callbacks are called on the thread that runs it.
struct _BatchOmbrevaxOptions {
    CCustomData* settings = nullptr; ///< the record of a CBatchSettings
    unsigned flags = 0;              ///< _BATCH_FLAGS
    CWnd* parent = nullptr;
    BatchSaveCallback save = nullptr;
    BatchLoadCallback load = nullptr;
    /// Receives the progress of each reduction, and the run's messages on the channel PROGRESS_CHANNEL_BATCH.
    ProgressCallback progress = nullptr;
    void* userData = nullptr; ///< passed to the callbacks
    CString sourceFolder;
    CStringArray files; ///< to be reduced
    CStringArray albumFiles;
};

/// Reduces each file to each level of the settings. A file that fails is told as an error message and does not stop the
/// others; a cancel does. False when no batch ran: without BATCH_WITHOUT_WIZARD the user would have to be asked first,
/// and there is no wizard yet.
bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool = false);
