#pragma once

#include "engine/reduction/scene/OmbrevaxProgress.h"
#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

#include <chrono>
#include <optional>

class C3DScene;
class CCustomData;
class CSceneExportOptions;

/// For programs that show the engine's texts, before the first of them: has these in English where the installation
/// asks for that, and notes which version has run. The engine works without it. Only the first call does the work.
void InitOmbrevax(unsigned flags);
void CloseOmbrevax(unsigned flags);

/// Lets this process note the file under optimisation among the user's files, for the report of a crash. Returns the
/// files that killed processes have left noted, and takes those notes away.
CStringArray StartOptimizedFileNotes();
/// Notes the file, if the process makes notes; empty for none.
void SetCurrentOptimizedFile(const CString& file);
/// What this process has noted.
CString GetCurrentOptimizedFile();

enum _BATCH_FLAGS : unsigned {
    BATCH_PROPOSES_FOLDER = 0x3, ///< either bit: the wizard starts on the source folder
    BATCH_MAY_SELECT = 0x4,      ///< it lets the user select other files
    BATCH_WITH_ALBUM = 0x8,      ///< the album's files are reduced, too
    BATCH_WITHOUT_LIST = 0x20,   ///< no window lists the messages
    BATCH_WITHOUT_WIZARD = 0x40, ///< runs at once with the settings it is given
    BATCH_OWNS_SCENES = 0x80,    ///< loaded scenes pass to the run, which releases them
    BATCH_NAMES_OPTIONS = 0x100, ///< messages may name options of the command line
    BATCH_MAY_REPLACE = 0x200,   ///< the user knows which files there are in the place of results
};

/// Reads a file into a new scene of engine objects, or returns null and says why. What it says beside a scene are
/// warnings, one a line, for the window that lists the messages. `skipHidden` leaves hidden nodes out.
using BatchLoadCallback = C3DScene* (*)(bool skipHidden, const CString& fileName, CString& errorText, void* userData);

/// Writes a result, or says why it could not. With `release` it frees what the last load returned instead: there is no
/// scene then, and the answer does not count.
using BatchSaveCallback = bool (*)(bool release, bool skipHidden, const CString& fileName, CSceneExportOptions& options,
                                   C3DScene* scene, CString& errorText, void* userData);

/// What a host gives to a batch run. The callbacks are called on the thread that runs it, which is one of its own while
/// a window lists the messages.
struct _BatchOmbrevaxOptions {
    CCustomData* settings = nullptr; ///< the record of a CBatchSettings
    unsigned flags = 0;              ///< _BATCH_FLAGS
    CWnd* parent = nullptr;
    BatchSaveCallback save = nullptr;
    BatchLoadCallback load = nullptr;
    /// Receives the progress of each reduction, and the run's messages on the channel PROGRESS_CHANNEL_BATCH. Without
    /// it a window does, and without windows nobody learns what has failed.
    ProgressCallback progress = nullptr;
    void* userData = nullptr; ///< passed to the callbacks
    CString sourceFolder;     ///< also of the album
    CStringArray files;       ///< to be reduced
    CStringArray albumFiles;
    /// What others have written since then is not replaced. Without it that is when the run begins.
    std::optional<std::chrono::system_clock::time_point> start;
};

/// Reduces each file to each level of the settings. A file that fails is told as an error message and does not stop the
/// others; a cancel does. False when no batch ran: the user cancelled the wizard, or there are no windows to show it.
bool DoBatchOptimization(const _BatchOmbrevaxOptions& options, bool = false);

/// Lets the library of windows run all batches, with its wizard and its list of messages; null ends that.
void SetBatchWindows(bool (*run)(const _BatchOmbrevaxOptions& options));
