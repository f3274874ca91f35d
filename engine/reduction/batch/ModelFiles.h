#pragma once

#include "3dzor/scene/tree/Scene.h"
#include "platform/core/Wnd.h"

#include <functional>
#include <map>

class CIoOptions;

// How our own programs read and write the models that they reduce: silently, and whatever options the user has stored
// for a format.

/// By the extension alone.
bool CanWriteModel(const CString& fileName);

/// Whether the file is there, may be read, and has the extension of a format that can be; false with the reason.
bool CanReadModel(const CString& fileName, CString& reason);

/// The extensions that can be read, for FILE_READABLE, or written, for FILE_WRITABLE; with blanks between.
CString ListModelFormats(unsigned ability);

/// Whether one of our writers made the file. Some formats have no place to say so.
bool IsOurModel(const CString& fileName);

/// Whether something is there that does not bear that mark; in some formats nothing does.
bool IsModelOfOthers(const CString& fileName);

/// Whether files with that extension have such a place, so that any other was made by another program.
bool TellsItsMaker(const CString& fileName);

/// The files in a folder and its sub-folders that some 3D format claims to read, as paths, in the order of their names.
/// `enters` is asked before each folder, and false passes that over. So it can show the search and stop it. Links,
/// pipes, and hidden files and folders are left alone. `unread` receives the folders that could not be read, each with
/// the reason.
CStringArray FindModels(CString folder, const std::function<bool(const CString& folder)>& enters,
                        std::map<CString, CString>& unread);

/// A scene of engine objects; null with the reason. `log` receives what the reader had to say.
CRef<C3DScene> ReadModel(const CString& fileName, CIoOptions& log, CString& reason);

/// False with the reason; the scene keeps its name. Its own file, or a copy of that, is updated where that can be, see
/// `C3DIo::Foresee`. With a window, the user is first shown the format's options, and a cancel there has no reason. The
/// log is empty when they have seen it as the conversion report.
bool WriteModel(const CString& fileName, C3DScene& scene, CSceneExportOptions& options, CString& reason,
                CWnd* askingWindow = nullptr);

/// Where the file would show the objects that the model hides, since its format can't hide any, takes the wish for them
/// from the options and returns the warning about it. Not where the file is the model's own, which would lose them, nor
/// where the model shows nothing else.
CString LeaveOutHidden(const C3DScene& scene, const CString& source, const CString& fileName,
                       CSceneExportOptions& options);

/// Whether the file would hold all objects as one mesh: its format has no other way, or the flags ask for that.
bool JoinsObjects(const CString& fileName, unsigned exportFlags);

/// The remarks that `WriteModel` would leave, such as what gets lost, found by a trial in another place.
CString TryWriting(const CString& fileName, C3DScene& scene, unsigned exportFlags);

/// The warnings and errors of a log, one a line.
CString GetRemarks(const CIoOptions& log);
