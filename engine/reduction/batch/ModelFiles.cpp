#include "engine/reduction/batch/ModelFiles.h"

#include "3dzor/scene/exchange/BridgeIo.h"
#include "3dzor/scene/io/3DIo.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/WaitCursor.h"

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

/// Apart from the save, which stays silent: it would answer a cancel with a warning, and a failure without its reason.
/// The choice for a new file is remembered; an update leaves most of that as it is.
bool AskForOptions(C3DIo& io, CSceneExportOptions& options) {
    const bool isUpdate = options.m_flags & EXPORT_UPDATE, isRemembered = !isUpdate && io.GetCustomData().HasData();
    if (isRemembered) {
        const unsigned asked = options.m_flags;
        options.InitFromData(io.GetCustomData());
        options.m_flags = (options.m_flags & ~EXPORT_UPDATE) | asked;
    }
    io.GetParser()->SaveDefaultOptions(options);
    options.m_flags |= options.m_forcedFlags | (isRemembered ? 0 : options.m_defaultFlags);
    if (!io.GetParser()->SaveOptionsDialog(options)) return false;
    CCustomData& choice = options.SaveToData(); // also keeps the format's proposals from coming back
    if (!isUpdate) io.SaveIoParameters(false, choice, io.GetClass());
    return true;
}

}

bool CanWriteModel(const CString& fileName) {
    return fileFindParser(fileName, FILE_3D | FILE_WRITABLE) && !IsOnlyReadByBridge(fileName);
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
    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS | IMPORT_KEEP_FOR_UPDATE);
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    CRef<C3DScene> scene(io.Read(false, &options));
    log = options;
    if (!scene) {
        reason = GetReason(io, options);
        return {};
    }
    scene->SetFilename(CFileNameSpec(fileName, io.GetClass())); // of several with one extension, the one that fitted
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene->ConvertToType(nullptr, &creator);
    return scene;
}

bool IsUpdate(const CString& fileName, C3DScene& scene) {
    return fileIsSameFile(fileName, scene.GetFilename().GetFileName()) && !scene.HasFileChanged() &&
           C3DIo::CanUpdate(fileFindParser(fileName, FILE_WRITABLE), &scene);
}

bool HasChangedMeanwhile(const CString& fileName, C3DScene& scene) {
    return fileIsSameFile(fileName, scene.GetFilename().GetFileName()) && scene.HasFileChanged();
}

bool WriteModel(const CString& fileName, C3DScene& scene, CSceneExportOptions& options, CString& reason,
                CWnd* askingWindow) {
    if (HasChangedMeanwhile(fileName, scene) && !options.m_replacesChangedFile) {
        reason = LoadStringW(9167);
        return false;
    }
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)),
             askingWindow ? 0u : unsigned(FILE_PARSER_DEFAULT_OPTIONS), askingWindow);
    if (IsUpdate(fileName, scene)) options.m_flags |= EXPORT_UPDATE;
    if (askingWindow && io.PrepareSaving() && !AskForOptions(io, options)) return false;
    io.SetSilentMode(true);
    {
        const CExWaitCursor wait(askingWindow != nullptr);
        const CFileNameSpec source = scene.GetFilename(); // textures are still found from there at the next level
        if (!io.Save(false, &scene, &options)) {
            reason = GetReason(io, options);
            return false;
        }
        scene.SetFilename(source);
    }
    if (io.IsFlagSet(FILE_PARSER_SHOW_LOG)) {
        options.DisplayLog(IoLogInfo::information | IoLogInfo::warning | IoLogInfo::error, askingWindow);
        options.CutLog(0);
    }
    return true;
}

CString GetLossesOfReplacing(const CString& fileName, C3DScene& scene, const CString& remarks) {
    const CFileNameSpec source = scene.GetFilename();
    if (!fileIsSameFile(fileName, source.GetFileName()) || IsUpdate(fileName, scene)) return {};
    const unsigned newFormat = fileFindParser(fileName, FILE_3D | FILE_WRITABLE);
    CString losses = remarks;
    CFileExt before, after;
    if (newFormat != source.GetClass() && fileGetExtensionInfo(source.GetClass(), before) &&
        fileGetExtensionInfo(newFormat, after))
        losses += L"\n" + FormatString(3198, before.GetDescription(), after.GetDescription());
    constexpr unsigned kOfWholeScenes[] = {"CN4D"_4cc, "LXOI"_4cc, "MAYA"_4cc, "MYAS"_4cc,
                                           "SKET"_4cc, "TRUE"_4cc, "VRML"_4cc, "XSI "_4cc};
    if (std::ranges::count(kOfWholeScenes, newFormat) > 0) losses += L"\n" + LoadStringW(3199);
    return losses.TrimLeft(L'\n');
}

CString TryWriting(const CString& fileName, C3DScene& scene, unsigned exportFlags) {
    CSceneExportOptions options(IsUpdate(fileName, scene) ? exportFlags | EXPORT_UPDATE : exportFlags);
    CString reason;
    const CString folder = fileCreateTmpFolder(L"trial", true);
    const bool isWritten = WriteModel(folder + fileStripPath(fileName), scene, options, reason);
    fileRemoveDirectory(folder, true, true);
    return isWritten ? GetRemarks(options) : CString(); // a failure will be told anyway
}

CString GetRemarks(const CIoOptions& log) {
    return log.GetLogText(IoLogInfo::warning | IoLogInfo::error).TrimRight(L'\n');
}
