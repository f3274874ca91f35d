#include "engine/reduction/batch/ModelFiles.h"

#include "3dzor/scene/io/3DIo.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace {

/// Why an import or export failed: what the format says, else the result's own text.
CString GetReason(const CFileIo& io, const CIoOptions& options) {
    const CString result = io.GetIoErrorTxt();
    if (io.GetIoError() == IO_NO_INFORMATION) {
        CString reason = LoadStringW(3196); // and what was left out, which tells why
        for (const IoLogInfo& entry : options.GetLog())
            if (entry.level == IoLogInfo::warning && entry.text != result) reason += L"; " + entry.text;
        return reason;
    }
    CString reason = result;
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level == IoLogInfo::error && entry.text != result) reason = entry.text;
    reason.Replace(io.GetCompleteName() + L": ", L""); // the name stands before the reason anyway
    return reason;
}

}

CStringArray FindModels(CString folder) {
    fileSlashTerminate(folder);
    CStringArray models;
    for (const CString& entry : fileFindFiles(folder))
        if (!fileIsSlashTerminated(entry) && fileFindParser(entry, FILE_3D | FILE_READABLE)) models.Add(entry);
    return models;
}

CRef<C3DScene> ReadModel(const CString& fileName, CIoOptions& log, CString& reason) {
    if (access(ToUtf8(fileName).c_str(), R_OK) != 0) {
        reason = FromUtf8(std::strerror(errno));
        return {};
    }
    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS);
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    CRef<C3DScene> scene(io.Read(false, &options));
    log = options;
    if (!scene) {
        reason = GetReason(io, options);
        return {};
    }
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene->ConvertToType(nullptr, &creator);
    return scene;
}

bool WriteModel(const CString& fileName, C3DScene& scene, CSceneExportOptions& options, CString& reason,
                CWnd* askingWindow) {
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)), FILE_PARSER_DEFAULT_OPTIONS,
             askingWindow);
    io.SetSilentMode(!askingWindow);
    const CFileNameSpec source = scene.GetFilename(); // textures are still found from there at the next level
    const bool isSaved = io.Save(askingWindow != nullptr, &scene, &options);
    scene.SetFilename(source);
    if (!isSaved && !askingWindow) reason = GetReason(io, options);
    return isSaved;
}

CString GetRemarks(const CIoOptions& log) {
    return log.GetLogText(IoLogInfo::warning | IoLogInfo::error).TrimRight(L'\n');
}
